// What floats over the window closes when the mouse is pressed elsewhere.

/**
 * Calls `leave` at a press outside some elements and outside every menu. The press that is going on doesn't count.
 * Returns what ends the watch.
 */
export function onPressOutside(inside: () => readonly (Element | null)[], leave: () => void): () => void {
  const press = ({ target }: MouseEvent): void => {
    if (!(target instanceof Element) || target.closest('.menu')) return
    if (!inside().some(element => element?.contains(target))) leave()
  }
  const timer = setTimeout(() => addEventListener('mousedown', press, true))
  return () => {
    clearTimeout(timer)
    removeEventListener('mousedown', press, true)
  }
}
