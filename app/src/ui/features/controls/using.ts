// Using controls on a sheet: what a press does, the value that it writes, and the macro or event procedure that
// follows.
import {
  behaves,
  type ControlObject,
  type ControlValue,
  captionOf,
  choose,
  chosenAt,
  ctlValue,
  entriesOf,
  isControlObject,
  isOn,
  linkOf,
  numberOf,
  optionOn,
  putValue,
} from '../../../engine/drawing/controls.ts'
import type { DrawingObject } from '../../../engine/drawing/records.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import type { Point } from '../../sheet/grid/index.ts'
import { type MenuItem, showLongMenu } from '../../widgets/index.ts'
import { followPress } from '../../widgets/press.ts'
import { besideCells, cellsOf, type Scope, WORKBOOK } from '../../window/undo/index.ts'
import { dragged, ROW, scrollPart } from './paint.ts'

const LABEL = 'Change Control'

/** What the step of a control may touch: itself, and the cells that it is tied to. */
function scopeOf(app: App, o: ControlObject, sheet: Sheet): Scope {
  const link = linkOf(o, sheet)
  if (!link) return besideCells(sheet)
  const scope = cellsOf(link.sheet, [{ r1: link.r, c1: link.c, r2: link.r, c2: link.c }])
  return link.sheet === sheet && !o.control.activeX ? scope : { ...WORKBOOK, changes: scope.changes ?? [] }
}

/** Changes a control as one step, and then runs what is meant to follow; false from `change` changes nothing. */
function change(
  app: App,
  o: ControlObject,
  events: readonly string[],
  make: (own: ControlObject, sheet: Sheet) => unknown,
): void {
  const sheet = app.sheetOfObj(o)
  const done = app.act(LABEL, scopeOf(app, o, sheet), () => {
    const own = app.findObjDeep(o.id, sheet)
    return own && isControlObject(own) ? make(own, sheet) !== false : false
  })
  app.grid.invalidate()
  if (done) void app.ctlAfter(o, ...events)
}

// ---- what a press does, by kind ----

/** A press on a control; places are pixels of the canvas from its corner. */
interface Press {
  x: number
  y: number
  w: number
  h: number
  /** Where it lies on the screen. */
  screen: { left: number; bottom: number }
  event: MouseEvent | undefined
}
type Presser = (app: App, o: ControlObject, press: Press) => boolean

/** Runs what follows a press that left a control as it was: that is no step to undo. */
const pressedAgain = (app: App, o: ControlObject, events: readonly string[]): void =>
  void app.ctlAfter(o, ...events.filter(event => event !== 'Change'))

/** Steps to a number between the limits. */
function step(app: App, o: ControlObject, events: readonly string[], next: (now: number) => number): void {
  const { min = 0, max = 100 } = o.control
  const now = ctlValue(o, app.sheetOfObj(o))
  const value = Math.min(max, Math.max(min, next(numberOf(now))))
  if (value === now) pressedAgain(app, o, events)
  else change(app, o, events, (own, sheet) => void putValue(own, sheet, value))
}

/** Has the thumb of a scroll bar follow the mouse; the value is written once, when the button is let go. */
function dragThumb(app: App, o: ControlObject, press: MouseEvent, valueAt: (dx: number, dy: number) => number): void {
  const first = valueAt(0, 0)
  const move = (event: MouseEvent): void => {
    Object.assign(dragged, { id: o.id, value: valueAt(event.clientX - press.clientX, event.clientY - press.clientY) })
    app.grid.invalidate()
  }
  const end = (): void => {
    const { id, value } = dragged
    dragged.id = null
    if (id === o.id && value !== first) step(app, o, ['Change'], () => value)
    app.grid.invalidate()
  }
  followPress({ move, end })
}

/** Counts a spin button up or down. */
export function spin(app: App, o: ControlObject, isUp: boolean): void {
  const by = (o.control.inc || 1) * (isUp ? 1 : -1)
  step(app, o, [isUp ? 'SpinUp' : 'SpinDown', ...(o.control.activeX ? ['Change'] : [])], now => now + by)
}

/** Moves a scroll bar by steps, back when negative. */
export const scrollStep = (app: App, o: ControlObject, steps: number): void =>
  step(app, o, ['Change'], now => now + (o.control.inc || 1) * steps)

/** Chooses an entry of a list, counted from 0, in the place of all others. */
export function pick(app: App, o: ControlObject, i: number): void {
  const { activeX, multi } = o.control
  const events = activeX ? ['Change', 'Click'] : ['Change']
  if (!multi && chosenAt(o, app.sheetOfObj(o)) === i) {
    pressedAgain(app, o, events)
    return
  }
  change(app, o, events, (own, sheet) => {
    if (own.control.multi) {
      own.control.selected = [i + 1]
      return
    }
    if (!activeX) {
      putValue(own, sheet, i + 1)
      return
    }
    own.control.listIndex = i
    putValue(own, sheet, entriesOf(own, sheet).at(i))
  })
}

const PRESSES: { readonly [kind in ReturnType<typeof behaves>]: Presser } = {
  button(app, o) {
    void app.ctlAfter(o, 'Click')
    return true
  },
  toggle(app, o) {
    change(app, o, ['Change', 'Click'], (own, sheet) => void putValue(own, sheet, !isOn(ctlValue(own, sheet))))
    return true
  },
  checkbox(app, o) {
    change(app, o, o.control.activeX ? ['Change', 'Click'] : ['Click'], (own, sheet) => {
      const isTicked = !isOn(ctlValue(own, sheet))
      putValue(own, sheet, linkOf(own, sheet) ? isTicked : Number(isTicked))
    })
    return true
  },
  option(app, o) {
    const events = o.control.activeX ? ['Change', 'Click'] : ['Click']
    if (optionOn(o, app.sheetOfObj(o))) pressedAgain(app, o, events)
    else change(app, o, events, (own, sheet) => void choose(own, sheet))
    return true
  },
  spin(app, o, { x, y, w, h }) {
    spin(app, o, h >= w ? y < h / 2 : x >= w / 2)
    return true
  },
  scroll(app, o, { x, y, w, h, event }) {
    const isUpright = h >= w
    const length = Math.max(w, h)
    const b = scrollPart(length, Math.min(w, h))
    const p = isUpright ? y : x
    const { min = 0, max = 100 } = o.control
    if (p < b || p > length - b) {
      scrollStep(app, o, p < b ? -1 : 1)
      return true
    }
    const way = Math.max(1, length - 3 * b)
    const valueAt = (at: number): number => {
      const share = (at - 1.5 * b) / way
      return Math.round(min + Math.min(1, Math.max(0, share)) * (max - min))
    }
    const now = Math.min(max, Math.max(min, numberOf(ctlValue(o, app.sheetOfObj(o)))))
    const middle = 1.5 * b + (max > min ? (now - min) / (max - min) : 0) * way
    // The thumb is taken where it was pressed; elsewhere it comes to the mouse.
    const isThumb = Math.abs(p - middle) <= b / 2
    if (!isThumb) step(app, o, ['Change'], () => valueAt(p))
    const from = isThumb ? middle : p
    if (event) dragThumb(app, o, event, (dx, dy) => valueAt(from + (isUpright ? dy : dx)))
    return true
  },
  list(app, o, { y }) {
    const sheet = app.sheetOfObj(o)
    const i = (o.control.top ?? 0) + Math.floor((y - 1) / (ROW * app.grid.z))
    if (i < 0 || i >= entriesOf(o, sheet).length) return true
    if (!o.control.multi) {
      pick(app, o, i)
      return true
    }
    change(app, o, ['Change'], ({ control }) => {
      const chosen = new Set(control.selected)
      if (!chosen.delete(i + 1)) chosen.add(i + 1)
      control.selected = [...chosen].sort((a, b) => a - b)
    })
    return true
  },
  combo(app, o, { screen, w }) {
    const sheet = app.sheetOfObj(o)
    const entries = entriesOf(o, sheet)
    const value = ctlValue(o, sheet)
    const isChosen = (i: number): boolean => (o.control.activeX ? entries.at(i) === value : i + 1 === numberOf(value))
    const { length } = entries
    const at = (i: number): MenuItem => ({
      label: entries.at(i) || ' ',
      checked: isChosen(i),
      run: () => pick(app, o, i),
    })
    const look = { minWidth: w, label: captionOf(o) }
    if (length > 0) showLongMenu({ length, at }, chosenAt(o, sheet), screen.left, screen.bottom, look)
    return true
  },
  textbox(app, o) {
    const now = String(ctlValue(o, app.sheetOfObj(o)) ?? o.control.text ?? '')
    void app.dialogs.prompt(o.name ?? 'Text Box', 'Text:', now).then(text => {
      if (text !== null) change(app, o, ['Change'], (own, sheet) => void putValue(own, sheet, text))
    })
    return true
  },
  group: () => false,
  label(app, o) {
    if (!o.control.activeX || !app.hasControlEvent(o, 'Click')) return false
    void app.ctlAfter(o, 'Click')
    return true
  },
}

const operations = {
  /** A click on a control selects it instead of running its macro. */
  designMode: false,

  /** A press on the body of a control that is not selected; true when it acted. */
  controlMouseDown(this: App, o: DrawingObject, point: Point, event?: MouseEvent): boolean {
    if (this.designMode || !isControlObject(o) || o.control.enabled === false) return false
    const box = this.grid.chartRect(o)
    const { left, top } = this.grid.canvas.getBoundingClientRect()
    const screen = { left: left + box.x, bottom: top + box.y + box.h }
    const press = { x: point.x - box.x, y: point.y - box.y, w: box.w, h: box.h, screen, event }
    if (PRESSES[behaves(o)](this, o, press)) return true
    if (!o.macro) return false
    void this.ctlAfter(o, 'Click')
    return true
  },
  /** Changes the value of a control as a user would: as one step, and with what follows it. */
  ctlSet(this: App, o: ControlObject, value: ControlValue): void {
    const sheet = this.sheetOfObj(o)
    const done = this.act(LABEL, scopeOf(this, o, sheet), () => {
      const own = this.findObjDeep(o.id, sheet)
      if (own && isControlObject(own)) putValue(own, sheet, value)
    })
    this.grid.invalidate()
    if (done) void this.ctlAfter(o, 'Change')
  },
  /** Whether the module of a control's sheet has a procedure for one of its events that may run now. */
  hasControlEvent(this: App, o: ControlObject, event: string): boolean {
    if (!this.macrosEnabled || !this.hasMacroCode()) return false
    return this.vbaHandlers(this.sheetOfObj(o), { sheet: `${o.name}_${event}` }).length > 0
  },
  /** Runs what follows a change: the macro of a form control, or procedures of the sheet's module. */
  async ctlAfter(this: App, o: ControlObject, ...events: readonly string[]): Promise<void> {
    if (!o.control.activeX) {
      // The change shows before.
      if (o.macro) setTimeout(() => void this.runObjectMacro(o), 0)
      return
    }
    for (const event of events) {
      if (this.hasControlEvent(o, event)) {
        await this.fireVbaEvent(this.sheetOfObj(o), { sheet: `${o.name}_${event}` }, [], { caller: o.name ?? null })
      }
    }
  },
}
type Using = typeof operations
declare module '../../app.ts' {
  interface App extends Using {}
}

export function installControlUse(app: typeof App): void {
  extend(app, operations)
}
