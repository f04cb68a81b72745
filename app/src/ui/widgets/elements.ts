// Page elements: finding them and building them with their attributes, handlers and children.

/** The first page element that matches a selector, or null. */
export const $ = <T extends HTMLElement = HTMLElement>(selector: string, root: ParentNode = document): T | null =>
  root.querySelector<T>(selector)

/** Every page element that matches a selector, in page order. */
export const $$ = <T extends HTMLElement = HTMLElement>(selector: string, root: ParentNode = document): T[] => [
  ...root.querySelectorAll<T>(selector),
]

/** An element of the page frame by its id. The frame holds it from the start, so it is never missing. */
export function byId<T extends HTMLElement = HTMLElement>(id: string): T {
  const element = $<T>(`#${id}`)
  if (!element) throw new Error(`The page has no element "${id}".`)
  return element
}

const ENTITIES = new Map([
  ['&', '&amp;'],
  ['<', '&lt;'],
  ['>', '&gt;'],
  ['"', '&quot;'],
  ["'", '&#39;'],
])

/** A text as markup shows it. */
export const esc = (text: unknown): string => String(text ?? '').replace(/[&<>"']/g, sign => ENTITIES.get(sign)!)

export type Child = Node | string | number | boolean | null | undefined | readonly Child[]

/**
 * Attributes of a new element. "class" and "html" set class names and markup, a `style` record single
 * styles, and names that begin with "on" add event handlers; absent, null and false ones are skipped.
 */
export type Attributes = { readonly [name: string]: unknown }

function setAttribute(element: HTMLElement, name: string, value: unknown): void {
  if (value === null || value === undefined || value === false) return
  if (name === 'class') element.className = String(value)
  else if (name === 'html') element.innerHTML = String(value)
  else if (name === 'style' && typeof value === 'object') Object.assign(element.style, value)
  else if (name.startsWith('on') && typeof value === 'function') {
    element.addEventListener(name.slice(2).toLowerCase(), event => value.call(element, event))
  } else element.setAttribute(name, value === true ? '' : String(value))
}

function append(element: HTMLElement, child: Child): void {
  if (child === null || child === undefined || child === false) return
  if (Array.isArray(child)) for (const one of child) append(element, one)
  else element.append(child instanceof Node ? child : String(child))
}

/** A new page element with its attributes and children; what is no element becomes text. */
export function el<K extends keyof HTMLElementTagNameMap>(
  tag: K,
  attributes?: Attributes | null,
  ...children: Child[]
): HTMLElementTagNameMap[K] {
  const element = document.createElement(tag)
  for (const [name, value] of Object.entries(attributes ?? {})) setAttribute(element, name, value)
  append(element, children)
  return element
}

/** Takes an element off the page after a time in milliseconds, but not from under the mouse or the keyboard. */
export function removeAfter(element: HTMLElement, ms: number): void {
  setTimeout(() => {
    if (element.matches(':hover, :focus-within')) removeAfter(element, ms)
    else element.remove()
  }, ms)
}

/** What a notice offers to do about what it says. */
export interface NoticeAction {
  label: string
  run: () => void
}

/** Where passing notices go: the lower right corner of the page. Without a page something else can take them. */
export const notices = {
  show(text: string, ms: number, action?: NoticeAction): HTMLElement | null {
    const act = (): void => {
      notice.remove()
      action?.run()
    }
    const button = action && el('button', { type: 'button', onClick: act }, action.label)
    const notice = el('div', { class: 'toast', role: 'status' }, el('span', null, text), button)
    const all = byId('toasts')
    if (!all.hasChildNodes()) all.classList.remove('high')
    // Said again, it takes the place of the first time.
    for (const shown of [...all.children]) if (shown.textContent === notice.textContent) shown.remove()
    all.append(notice)
    removeAfter(notice, ms)
    return notice
  },
  /** Has the notices step off a place on the page where the user works, which is only asked for when there are any. */
  uncover(placeOf: () => DOMRect): void {
    const all = byId('toasts')
    if (!all.hasChildNodes()) return
    const [place, box] = [placeOf(), all.getBoundingClientRect()]
    const isCovered =
      place.left < box.right && place.right > box.left && place.top < box.bottom && place.bottom > box.top
    if (isCovered) all.classList.toggle('high')
  },
}

/** Shows a passing notice for a time in milliseconds, with a button when it offers something. */
export const toast = (text: string, ms = 3200, action?: NoticeAction): void => void notices.show(text, ms, action)

const ofChanges = new Set<HTMLElement>()
/**
 * Says something about the change that was just made. It goes when that is undone: it would be untrue then, and who
 * followed its advice to undo would undo more.
 */
export function toastOfChange(text: string, ms: number, action?: NoticeAction): HTMLElement | null {
  const notice = notices.show(text, ms, action)
  if (notice) ofChanges.add(notice)
  return notice
}
/** Takes away what was said about changes; call it when one is undone. */
export function endToastsOfChanges(): void {
  for (const notice of ofChanges) notice.remove()
  ofChanges.clear()
}

let hint: HTMLElement | null = null
/** Says how to go on in a mode that has begun. The hint goes with the next one, or when its mode ends. */
export function showHint(text: string, ms = 6000): void {
  endHint()
  hint = notices.show(text, ms)
}
/** Takes the hint away; call it when a mode ends. */
export function endHint(): void {
  hint?.remove()
  hint = null
}
