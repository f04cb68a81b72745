// Keys on a selected slicer or timeline. Enter or a click goes to its buttons: then arrows move between
// them, Space and Enter select, Ctrl+Space one more, Shift with arrows a range, and Escape leaves them.
// Until then keys move the object.
import type { Slicer, Timeline } from '../../../engine/workbook/pivot-records.ts'
import type { App } from '../../app.ts'
import { ARROWS, pressOf } from '../../sheet/keys/press.ts'
import { say } from '../../widgets/spoken.ts'
import { scrollBy } from './mouse.ts'
import { columnsOf, shownSlicer } from './slicer.ts'
import { slicerModelOf, timelineModelOf } from './state.ts'
import { firstFrom } from './timeline.ts'

/** Moves the focus to a button and shows it. */
function focusOn(app: App, o: Slicer, at: number, from = at): void {
  const { items } = slicerModelOf(app, o)
  const item = items[at]
  if (!item) return
  app.slicerFocus = { id: o.id, at, from, isShown: true }
  const { scroll, fit } = shownSlicer(app, o)
  const row = Math.floor(at / columnsOf(o))
  scrollBy(app, o, row < scroll ? row - scroll : Math.max(0, row - scroll - fit + 1))
  say(app, `${item.name ?? item.label}, ${item.selected ? 'selected' : 'not selected'}, ${at + 1} of ${items.length}`)
}

/** A key while a slicer alone is selected; true when it had a meaning for its buttons. */
export function slicerKey(app: App, o: Slicer, event: KeyboardEvent): boolean {
  const { key, ctrl, shift, alt } = pressOf(event)
  const { items } = slicerModelOf(app, o)
  if (alt || items.length === 0) return false
  const focus = app.slicerFocus?.id === o.id ? app.slicerFocus : null
  const isPick = key === 'Enter' || key === 'Space'
  if (!focus) {
    if (isPick)
      focusOn(
        app,
        o,
        Math.max(
          0,
          items.findIndex(({ selected }) => selected),
        ),
      )
    return isPick
  }
  const at = Math.min(items.length - 1, focus.at)
  if (isPick) {
    app.slicerClick(o, at, ctrl)
    // Items without data may have changed places.
    const { label } = items[at]!
    const now = app.findObj(o.id)
    const moved = now?.kind === 'slicer' ? slicerModelOf(app, now).items.findIndex(item => item.label === label) : -1
    if (now?.kind === 'slicer' && moved >= 0) focusOn(app, now, moved)
    return true
  }
  if (key === 'Escape') {
    app.slicerFocus = null
    app.grid.invalidate()
    return true
  }
  const arrow = ARROWS.get(key)
  const to = arrow
    ? at + arrow[0] * columnsOf(o) + arrow[1]
    : key === 'Home'
      ? 0
      : key === 'End'
        ? items.length - 1
        : null
  if (to === null) return false
  if (to < 0 || to >= items.length) return true
  focusOn(app, o, to, shift ? focus.from : to)
  if (shift) app.slicerRange(o, focus.from, to, false)
  return true
}

/** A key while a timeline alone is selected: Enter goes to its periods, arrows then select the next one. */
export function timelineKey(app: App, o: Timeline, event: KeyboardEvent): boolean {
  const { key, shift, ctrl, alt } = pressOf(event)
  const { periods } = timelineModelOf(app, o)
  if (alt || ctrl || periods.length === 0) return false
  const isInside = app.slicerFocus?.id === o.id
  if (key === 'Escape' && isInside) {
    app.slicerFocus = null
    return true
  }
  const first = o.sel ? firstFrom(periods, o.sel.from) : 0
  const last = o.sel ? Math.max(first, firstFrom(periods, o.sel.to)) : 0
  const step = ARROWS.get(key)?.[1] ?? 0
  if (key === 'Enter' && !isInside) {
    app.slicerFocus = { id: o.id, at: first, from: first, isShown: true }
    if (!o.sel) select(app, o, first, first)
    return true
  }
  if (!isInside || step === 0) return false
  if (shift) select(app, o, first, last + step)
  else select(app, o, first + step, first + step)
  return true
}

function select(app: App, o: Timeline, from: number, to: number): void {
  const { periods } = timelineModelOf(app, o)
  const [first, last] = [periods.at(from), periods.at(to)]
  if (!first || !last || from < 0 || to < from) return
  // It scrolls to what is selected.
  app._tlScrolled.delete(o.id)
  app._slicerScroll.delete(o.id)
  app.timelineSet(o, { from: first.from, to: last.to })
}
