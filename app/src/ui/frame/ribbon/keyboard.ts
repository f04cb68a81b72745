// The ribbon without a mouse: Tab goes from group to group, arrow keys go to the next button in their direction.
// Boxes to type in need the arrow keys for themselves: from them Tab goes on inside the group.
import { $$ } from '../../widgets/index.ts'

/** What can have the focus; the arrows of boxes belong to their boxes. */
const CONTROLS = ':is(button, input, select):not(.selectBox button)'

const controlsOf = (element: ParentNode): HTMLElement[] =>
  $$(CONTROLS, element).filter(control => !control.matches(':disabled') && control.offsetParent !== null)

/** Lets Tab stop at one control of a group, the first unless told otherwise. */
export function setTabStop(group: HTMLElement, at?: HTMLElement): void {
  const controls = $$(CONTROLS, group)
  const stop = at ?? controls.find(control => !control.matches(':disabled'))
  for (const control of controls) {
    const index = control === stop ? 0 : -1
    if (control.tabIndex !== index) control.tabIndex = index
  }
}

const DIRECTIONS = new Map<string, readonly [x: number, y: number]>([
  ['ArrowLeft', [-1, 0]],
  ['ArrowRight', [1, 0]],
  ['ArrowUp', [0, -1]],
  ['ArrowDown', [0, 1]],
])

/** Pixels that a step to the side costs beside one ahead: the way goes straight on where it can. */
const ASIDE = 3

/** The control next to another one in a direction. */
function nextControl(controls: readonly HTMLElement[], from: HTMLElement, key: string): HTMLElement | null {
  const direction = DIRECTIONS.get(key)
  if (!direction) return null
  const middle = (element: HTMLElement): [number, number] => {
    const { x, y, width, height } = element.getBoundingClientRect()
    return [x + width / 2, y + height / 2]
  }
  const [dx, dy] = direction
  const [x, y] = middle(from)
  let best: HTMLElement | null = null
  let least = Number.POSITIVE_INFINITY
  for (const control of controls) {
    const [cx, cy] = middle(control)
    const ahead = (cx - x) * dx + (cy - y) * dy
    const aside = Math.abs((cx - x) * dy) + Math.abs((cy - y) * dx)
    const cost = ahead + ASIDE * aside
    if (ahead > 2 && cost < least) {
      best = control
      least = cost
    }
  }
  return best
}

const isBox = (target: HTMLElement): boolean => target.matches('input:not([type="checkbox"]), select')

/** The control after another one in its group, or before it. */
function neighbour(target: HTMLElement, by: 1 | -1): HTMLElement | null {
  const controls = controlsOf(target.closest('.ribbonGroup') ?? target)
  return controls[controls.indexOf(target) + by] ?? null
}

/** Where a key leads from a control; null where the browser does what is right. */
function leadsTo(element: HTMLElement, target: HTMLElement, { key, shiftKey }: KeyboardEvent): HTMLElement | null {
  if (!isBox(target)) return nextControl(controlsOf(element), target, key)
  return key === 'Tab' ? neighbour(target, shiftKey ? -1 : 1) : null
}

/** Moves the focus among the controls of an element with the keyboard. */
export function moveWithKeys(element: HTMLElement): void {
  element.addEventListener('keydown', event => {
    const { target, ctrlKey, altKey, metaKey } = event
    if (!(target instanceof HTMLElement) || ctrlKey || altKey || metaKey) return
    const next = leadsTo(element, target, event)
    if (!next) return
    event.preventDefault()
    next.focus()
  })
  element.addEventListener('focusin', ({ target }) => {
    const group = target instanceof HTMLElement ? target.closest<HTMLElement>('.ribbonGroup') : null
    if (group && target instanceof HTMLElement) setTabStop(group, target)
  })
}

/** The first control that can take the focus. */
export const firstControl = (element: HTMLElement): HTMLElement | null => controlsOf(element)[0] ?? null
