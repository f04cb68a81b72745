// Keys on a control that has the handles: they use it as the mouse does, so that forms can be filled in without one. In
// design mode they move it like any other object.
import { behaves, chosenAt, entriesOf, isControlObject } from '../../../engine/drawing/controls.ts'
import type { DrawingObject } from '../../../engine/drawing/records.ts'
import type { App } from '../../app.ts'
import { ARROWS, pressOf } from '../../sheet/keys/press.ts'
import { say } from '../../widgets/spoken.ts'
import { ROW } from './paint.ts'
import { pick, scrollStep, spin } from './using.ts'

/** Controls that Space presses, and Enter where pressing twice does no harm. */
const PRESSED: ReadonlySet<string> = new Set(['button', 'toggle', 'checkbox', 'option', 'combo', 'textbox'])

/** Chooses another entry of a list, and has it in view. */
function stepInList(app: App, id: string, by: number): void {
  const sheet = app.sheet
  const o = app.findObj(id)
  if (!o || !isControlObject(o)) return
  const entries = entriesOf(o, sheet)
  const now = o.control.multi ? (o.control.selected?.at(-1) ?? 0) - 1 : chosenAt(o, sheet)
  const next = Math.min(entries.length - 1, Math.max(0, now + by))
  if (entries.length === 0 || next === now) return
  const shown = Math.max(1, Math.floor((o.h - 2) / ROW))
  const { top = 0 } = o.control
  if (behaves(o) === 'list') o.control.top = Math.min(next, Math.max(top, next - shown + 1))
  pick(app, o, next)
  say(app, `${entries.at(next)}, ${next + 1} of ${entries.length}`)
}

/** Uses a control with a key; false when the key has no meaning for it. */
export function controlKey(app: App, o: DrawingObject, event: KeyboardEvent): boolean {
  if (app.designMode || !isControlObject(o) || o.control.enabled === false) return false
  const { key, ctrl, alt } = pressOf(event)
  if (ctrl || alt) return false
  const kind = behaves(o)
  // Who confirms a tick with Enter means to keep it.
  if (key === 'Enter' && (kind === 'checkbox' || kind === 'toggle')) return true
  if (PRESSED.has(kind) && (key === 'Space' || key === 'Enter')) {
    const { x, y, w, h } = app.grid.chartRect(o)
    return app.controlMouseDown(o, { x: x + w / 2, y: y + h / 2 })
  }
  const [down, right] = ARROWS.get(key) ?? [0, 0]
  if (down === 0 && right === 0) return false
  if (kind === 'spin') spin(app, o, right - down > 0)
  else if (kind === 'scroll') scrollStep(app, o, right + down)
  else if (kind === 'list' || kind === 'combo') stepInList(app, o.id, right + down)
  else return false
  return true
}
