// Format Control and, for ActiveX controls, their properties: what a control is tied to, its limits and its macro.
// Each line of the dialog is a row below, with the kinds of controls that have it.

import { clamp } from '../../../engine/core/numbers.ts'
import {
  type Behaviour,
  behaves,
  type ControlObject,
  type ControlValue,
  captionOf,
  ctlRef,
  ctlValue,
  isControlObject,
  linkOf,
  numberOf,
} from '../../../engine/drawing/controls.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { complain, field, fields, inp, num, refPicker, remark, sel, textIn } from '../../widgets/dialogs.ts'
import { WORKBOOK } from '../../window/undo/index.ts'

const BAD_LINK = 'The cell link must be a cell, like $D$2.'
const BAD_RANGE = 'The input range must be a range, like $A$1:$A$10.'
const STATES = [
  ['0', 'Unchecked'],
  ['1', 'Checked'],
  ['2', 'Mixed'],
] as const

/** The default event of each kind, for which View Code makes a procedure. */
const EVENTS: Readonly<Record<string, string>> = {
  textbox: 'Change',
  spin: 'Change',
  scroll: 'Change',
  combo: 'Change',
}

/** A line of the dialog, made for one control. */
interface Line {
  field: HTMLElement
  /** Whether what stands there can be stored; the user is told what is wrong. */
  check?(): boolean
  /** Puts it into the control's record. */
  store?(o: ControlObject): void
  /** Gives the control its value once its record is stored, which may write into a cell. */
  setValue?(app: App, o: ControlObject): void
}
/** Makes a line for a control of a sheet. */
type MakeLine = (app: App, o: ControlObject, sheet: Sheet) => Line

const reference = (text: string): string => text.trim().replace(/^=/, '')

const nameLine: MakeLine = (_, { name }) => {
  const box = inp(name)
  return {
    field: field('Name', box),
    check: () => box.value.trim() !== '' || complain(box, 'A control needs a name.'),
    store(o) {
      o.name = box.value.trim()
    },
  }
}

const captionLine: MakeLine = (_, o) => {
  const before = captionOf(o)
  const box = inp(before)
  return {
    field: field('Caption', box),
    store(own) {
      if (textIn(box) === before) return
      own.text = textIn(box)
      own.control.caption = own.text
    },
  }
}

/** A line for cells that the control is tied to. */
const cellsLine =
  (key: 'linked' | 'items', label: string, activeXLabel: string, wrong: string): MakeLine =>
  (app, { control }, sheet) => {
    const [picker, box] = refPicker(app, control[key] ?? '', { single: key === 'linked' })
    return {
      field: field(control.activeX ? activeXLabel : label, picker),
      check: () => !reference(box.value) || ctlRef(box.value, sheet) !== null || complain(box, wrong),
      store(own) {
        const text = reference(box.value)
        if (text) own.control[key] = text
        else delete own.control[key]
      },
    }
  }

type NumberKey = 'min' | 'max' | 'inc' | 'page' | 'dropLines'
/** A line for a number. `usual` shows where the control has none, `blank` is stored for an empty box. */
const numberLine =
  (key: NumberKey, label: string, { usual = 0, least = -Infinity, blank = Math.max(0, least) }): MakeLine =>
  (_, { control }) => {
    const box = num(control[key] ?? usual)
    return {
      field: field(label, box),
      store(own) {
        own.control[key] = Math.max(least, Number(box.value) || blank)
      },
    }
  }

const valueLine: MakeLine = (_, o, sheet) => {
  const box = num(numberOf(ctlValue(o, sheet)))
  const before = box.value
  return {
    field: field('Current value', box),
    setValue(app, own) {
      // A cell that the control is tied to now brings its own value.
      if (box.value === before) return
      const { min = 0, max = 0 } = own.control
      const value = clamp(Number(box.value) || 0, min, max)
      if (value !== numberOf(ctlValue(own, sheet))) app.ctlSet(own, value)
    },
  }
}

/** The value that a check box gets: its cell, if it has one, says #N/A for neither. */
const stateValue = (state: number, isLinked: boolean): ControlValue =>
  isLinked ? (state === 2 ? '#N/A' : state === 1) : state

const stateLine: MakeLine = (_, o, sheet) => {
  const before = numberOf(ctlValue(o, sheet))
  const box = sel(STATES, before)
  return {
    field: field('Value', box),
    setValue(app, own) {
      const state = Number(box.value)
      if (state !== before) app.ctlSet(own, stateValue(state, linkOf(own, app.sheetOfObj(own)) !== null))
    },
  }
}

const selectionLine: MakeLine = (_, { control }) => {
  const box = sel(['Single', 'Multi'], control.multi ? 'Multi' : 'Single')
  return {
    field: field('Selection type', box),
    store(own) {
      if (box.value === 'Multi') own.control.multi = true
      else delete own.control.multi
    },
  }
}

const macroLine: MakeLine = (app, { macro = '' }) => {
  const names = app.macroNames()
  const offered = macro === '' || names.includes(macro) ? names : [macro, ...names]
  const box = sel([['', '(none)'], ...offered.map(name => [name, name] as const)], macro)
  return {
    field: field('Assign macro', box),
    store(own) {
      if (box.value) own.macro = box.value
      else delete own.macro
    },
  }
}

type Test = (o: ControlObject) => boolean
const only =
  (...kinds: Behaviour[]): Test =>
  o =>
    kinds.includes(behaves(o))
const isList = only('list', 'combo')
const isNumber = only('spin', 'scroll')
const hasNoValue = only('group', 'label', 'button')

/** The lines of the dialog from top to bottom, each with the controls that have it. */
const LINES: readonly (readonly [has: Test, make: MakeLine])[] = [
  [() => true, nameLine],
  [only('checkbox', 'option', 'group', 'label', 'button', 'toggle'), captionLine],
  [o => !hasNoValue(o), cellsLine('linked', 'Cell link', 'LinkedCell', BAD_LINK)],
  [isList, cellsLine('items', 'Input range', 'ListFillRange', BAD_RANGE)],
  [isNumber, numberLine('min', 'Minimum value', {})],
  [isNumber, numberLine('max', 'Maximum value', { usual: 100 })],
  [isNumber, numberLine('inc', 'Incremental change', { usual: 1, least: 1 })],
  [only('scroll'), numberLine('page', 'Page change', { usual: 10, least: 1 })],
  [isNumber, valueLine],
  [only('checkbox'), stateLine],
  [only('list'), selectionLine],
  [only('combo'), numberLine('dropLines', 'Drop down lines', { usual: 8, least: 1, blank: 8 })],
  [({ control }) => !control.activeX, macroLine],
]

const VALUE_LINK = "The cell link holds the control's value, so formulas can use it."
const OPTION_LINK =
  'Give the same cell link to each option button of a choice. The cell holds the number of the one that is chosen.'

const operations = {
  async formatControlDialog(this: App, o: ControlObject): Promise<void> {
    if (this.drawingsLocked([o])) return
    if (this.wb.vba && this.macrosEnabled) await this.connectMacros()
    const sheet = this.sheetOfObj(o)
    const { activeX } = o.control
    const lines = LINES.filter(([has]) => has(o)).map(([, make]) => make(this, o, sheet))
    const code = `Code for this control goes in ${sheet.codeName || 'the sheet'}'s module, like Private Sub ${o.name}_Click(). Turn on Design Mode to move it.`
    const hint = activeX ? code : behaves(o) === 'option' ? OPTION_LINK : VALUE_LINK
    const body = fields(...lines.map(line => line.field), remark(hint))
    const check = (): boolean => lines.every(line => line.check?.() !== false)
    const title = activeX ? `Properties: ${o.name}` : 'Format Control'
    if (!(await this.dialogs.form(title, body, { width: 400, check }))) return

    const stored = (): ControlObject | null => {
      const own = this.findObjDeep(o.id, this.sheetOfObj(o))
      return own && isControlObject(own) ? own : null
    }
    this.act('Format Control', WORKBOOK, () => {
      const own = stored()
      for (const line of own ? lines : []) line.store?.(own!)
      return own !== null
    })
    const own = stored()
    for (const line of own ? lines : []) line.setValue?.(this, own!)
    this.grid.invalidate()
  },
  /** Goes to the procedure that a control of the newer kind runs, and makes it when there is none. */
  async viewControlCode(this: App, o: ControlObject): Promise<void> {
    const sheet = this.sheetOfObj(o)
    await this.connectMacros()
    this.viewEventCode(sheet, `${o.name}_${EVENTS[behaves(o)] ?? 'Click'}`)
  },
}
type ControlDialog = typeof operations
declare module '../../app.ts' {
  interface App extends ControlDialog {}
}

export function installControlDialog(app: typeof App): void {
  extend(app, operations)
}
