// What is drawn on the ribbon follows the window: each part has a function that looks at what it shows and
// writes to the page only when that has changed.

/** Something drawn, with what brings each of its parts up to date. */
export interface Drawing {
  updates: (() => void)[]
}

/** Calls `write` with a value now, and again after each update that finds another one. */
export function follow<T>(drawing: Drawing, read: () => T, write: (value: T) => void): void {
  let last = read()
  write(last)
  drawing.updates.push(() => {
    const value = read()
    if (value === last) return
    last = value
    write(value)
  })
}

/** Keeps a field at a value, except while the user types in it. */
export function followField(drawing: Drawing, field: HTMLInputElement | HTMLSelectElement, read: () => string): void {
  const show = (): void => {
    const value = read()
    if (document.activeElement !== field && field.value !== value) field.value = value
  }
  show()
  drawing.updates.push(show)
}
