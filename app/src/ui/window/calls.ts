// What buttons and menu entries do, as data: an operation of the window with its arguments, such as
// ['sortQuick', -1], or one of its dialogs, ['dialogs', 'sort'].
//
// One rule decides what is offered: an operation that still is the harmless default from `seams/` belongs
// to a feature that is not there, and no menu or button names it.
import type { App } from '../app.ts'
import { isStandIn } from '../compose.ts'
import type { Dialogs } from '../widgets/dialogs.ts'
import type { MenuItem } from '../widgets/index.ts'

type CallOf<T> = { [K in keyof T]: T[K] extends (...args: infer A) => unknown ? readonly [K, ...A] : never }[keyof T]

export type Call = CallOf<App> | readonly ['dialogs', ...CallOf<Dialogs>]

function operationOf(app: App, call: Call): { owner: object; run: unknown; args: readonly unknown[] } {
  const [name, ...args]: readonly unknown[] = call
  const owner = name === 'dialogs' ? app.dialogs : app
  const operation = owner === app ? name : args.shift()
  return { owner, run: Reflect.get(owner, String(operation)), args }
}

/** Whether the feature behind a call is there. */
export function canCall(app: App, call: Call): boolean {
  const { run } = operationOf(app, call)
  return typeof run === 'function' && !isStandIn(run)
}

/** Does what a call says. Operations that wait tell of their own failures. */
export function perform(app: App, call: Call): void {
  const { owner, run, args } = operationOf(app, call)
  if (typeof run === 'function') Reflect.apply(run, owner, args)
}

/** A menu entry that names what it calls, or whose submenu does. */
export interface Offer extends MenuItem {
  call?: Call
  /** Submenu whose entries are offered under the same rule. */
  offers?: readonly Offer[]
}

function offer(app: App, { call, offers, ...item }: Offer): MenuItem | null {
  if (offers) {
    const sub = offered(app, offers)
    return sub.length > 0 ? { ...item, sub } : null
  }
  if (!call) return item
  return canCall(app, call) ? { ...item, run: () => perform(app, call) } : null
}

/** The entries whose features are there; separators stay only between entries. */
export function offered(app: App, entries: readonly (Offer | null | false)[]): MenuItem[] {
  const shown: MenuItem[] = []
  let divide = false
  for (const entry of entries) {
    const item = entry && offer(app, entry)
    if (!item) continue
    if (item.sep) {
      divide = shown.length > 0
      continue
    }
    if (divide) shown.push({ sep: true })
    divide = false
    shown.push(item)
  }
  return shown
}
