// Format Control and, for ActiveX controls, their properties: what a control is tied to, its limits and its macro.
import {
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

const reference = (text: string): string => text.trim().replace(/^=/, '')

/** The value that a check box gets: its cell, if it has one, says #N/A for neither. */
const stateValue = (state: number, isLinked: boolean): ControlValue =>
  isLinked ? (state === 2 ? '#N/A' : state === 1) : state

const operations = {
  async formatControlDialog(this: App, o: ControlObject): Promise<void> {
    if (this.drawingsLocked([o])) return
    const sheet = this.sheetOfObj(o)
    const { control } = o
    const { activeX, min = 0, max = 100, inc = 1, page = 10 } = control
    const kind = behaves(o)
    const isOne = (...kinds: string[]): boolean => kinds.includes(kind)
    if (this.wb.vba && this.macrosEnabled) await this.connectMacros()
    const macros = this.macroNames()
    if (o.macro && !macros.includes(o.macro)) macros.unshift(o.macro)

    const name = inp(o.name)
    const caption = inp(captionOf(o))
    const [linkField, link] = refPicker(this, control.linked ?? '', { single: true })
    const [itemsField, items] = refPicker(this, control.items ?? '')
    const numbers = { min: num(min), max: num(max), inc: num(inc), page: num(page) }
    const current = num(numberOf(ctlValue(o, sheet)))
    const state = sel(STATES, numberOf(ctlValue(o, sheet)))
    const selection = sel(['Single', 'Multi'], control.multi ? 'Multi' : 'Single')
    const lines = num(control.dropLines ?? 8, { min: 1 })
    const macro = sel([['', '(none)'], ...macros.map(own => [own, own] as const)], o.macro ?? '')
    const isNumber = isOne('spin', 'scroll')
    const isList = isOne('list', 'combo')
    const hasLink = !isOne('group', 'label', 'button')
    const hasCaption = isOne('checkbox', 'option', 'group', 'label', 'button', 'toggle')

    const body = fields(
      field('Name', name),
      hasCaption && field('Caption', caption),
      hasLink && field(activeX ? 'LinkedCell' : 'Cell link', linkField),
      isList && field(activeX ? 'ListFillRange' : 'Input range', itemsField),
      isNumber && field('Minimum value', numbers.min),
      isNumber && field('Maximum value', numbers.max),
      isNumber && field('Incremental change', numbers.inc),
      kind === 'scroll' && field('Page change', numbers.page),
      isNumber && field('Current value', current),
      kind === 'checkbox' && field('Value', state),
      kind === 'list' && field('Selection type', selection),
      kind === 'combo' && field('Drop down lines', lines),
      !activeX && field('Assign macro', macro),
      remark(
        activeX
          ? `Code for this control goes in ${sheet.codeName || 'the sheet'}'s module, like Private Sub ${o.name}_Click(). Turn on Design Mode to move it.`
          : "The cell link holds the control's value, so formulas can use it.",
      ),
    )
    const check = (): boolean => {
      if (!name.value.trim()) return complain(name, 'A control needs a name.')
      if (reference(link.value) && !ctlRef(link.value, sheet)) return complain(link, BAD_LINK)
      return !reference(items.value) || ctlRef(items.value, sheet) !== null || complain(items, BAD_RANGE)
    }
    const title = activeX ? `Properties: ${o.name}` : 'Format Control'
    if (!(await this.dialogs.form(title, body, { width: 400, check }))) return

    const before = { state: numberOf(ctlValue(o, sheet)), link: control.linked ?? '' }
    this.act('Format Control', WORKBOOK, () => {
      const own = this.findObjDeep(o.id, this.sheetOfObj(o))
      if (!own || !isControlObject(own)) return false
      own.name = name.value.trim()
      if (hasCaption && textIn(caption) !== captionOf(o)) {
        own.text = textIn(caption)
        own.control.caption = own.text
      }
      const set = <K extends 'linked' | 'items'>(key: K, text: string): void => {
        if (reference(text)) own.control[key] = reference(text)
        else delete own.control[key]
      }
      if (hasLink) set('linked', link.value)
      if (isList) set('items', items.value)
      if (isNumber) {
        own.control.min = Number(numbers.min.value) || 0
        own.control.max = Number(numbers.max.value) || 0
        own.control.inc = Math.max(1, Number(numbers.inc.value) || 1)
      }
      if (kind === 'scroll') own.control.page = Math.max(1, Number(numbers.page.value) || 1)
      if (kind === 'list') {
        if (selection.value === 'Multi') own.control.multi = true
        else delete own.control.multi
      }
      if (kind === 'combo') own.control.dropLines = Math.max(1, Number(lines.value) || 8)
      if (!activeX) {
        if (macro.value) own.macro = macro.value
        else delete own.macro
      }
      return true
    })

    const own = this.findObjDeep(o.id, this.sheetOfObj(o))
    if (!own || !isControlObject(own)) return
    const isLinked = linkOf(own, sheet) !== null
    if (isNumber) {
      const { min: least = 0, max: most = 0 } = own.control
      const value = Math.max(least, Math.min(most, Number(current.value) || 0))
      if (value !== numberOf(ctlValue(own, sheet))) this.ctlSet(own, value)
    } else if (kind === 'checkbox' && Number(state.value) !== before.state) {
      this.ctlSet(own, stateValue(Number(state.value), isLinked))
    }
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
