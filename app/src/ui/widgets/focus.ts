// Where Tab leads in something that has the keyboard to itself: a dialog, or a surface over the window.
import { $$ } from './elements.ts'

const FOCUSABLE = 'input, select, textarea, button, a[href], [tabindex]'

/** Whether Tab may stop at an element. */
export const canFocus = (element: HTMLElement): boolean =>
  element.tabIndex >= 0 && !element.matches(':disabled') && element.checkVisibility({ visibilityProperty: true })

/** Sends a press of Tab round in an element, and back into it from wherever the focus went. */
export function keepTabInside(event: KeyboardEvent, box: HTMLElement): void {
  const stops = $$(FOCUSABLE, box).filter(canFocus)
  const at = document.activeElement
  const [from, to] = event.shiftKey ? [stops[0], stops.at(-1)] : [stops.at(-1), stops[0]]
  if (at && at !== from && box.contains(at)) return
  event.preventDefault()
  to?.focus()
}

/** Tab stops once in a group of radio buttons: at the one that is chosen. */
function isPassed(stop: HTMLElement, box: HTMLElement): boolean {
  if (!(stop instanceof HTMLInputElement) || stop.type !== 'radio' || stop.checked) return false
  return $$<HTMLInputElement>('[type=radio]:checked', box).some(({ name }) => name === stop.name)
}

/** Takes the keyboard to the next stop in an element, or with Shift to the one before, whatever Tab does there. */
export function stepOn(event: KeyboardEvent, box: HTMLElement): void {
  event.preventDefault()
  const focused = document.activeElement
  const stops = $$(FOCUSABLE, box).filter(stop => stop === focused || (canFocus(stop) && !isPassed(stop, box)))
  const at = stops.findIndex(stop => stop === focused)
  stops.at((at + (event.shiftKey ? -1 : 1)) % stops.length)?.focus()
}

/** The first field of an element, or else its first button. */
export function firstStop(box: HTMLElement): HTMLElement | undefined {
  const stops = $$(FOCUSABLE, box).filter(canFocus)
  return stops.find(stop => stop.matches('input, select, textarea')) ?? stops[0]
}

/** Runs something that takes the keyboard, such as a dialog on top of another, and gives it back to where it was. */
export async function keepFocus<T>(run: () => Promise<T>): Promise<T> {
  const at = document.activeElement
  const result = await run()
  if (at instanceof HTMLElement && at.isConnected) at.focus()
  return result
}
