// The Data Validation dialog: what may be typed into the selected cells, and what is said about it. Formulas are
// shown and taken as the active cell sees them.

import { decimalNumber, isErr, parseInput } from '../../../engine/core/index.ts'
import { typedNumber } from '../../../engine/format/index.ts'
import { ruleSeenFrom } from '../../../engine/rules/placing.ts'
import { evalRel } from '../../../engine/rules/relative-formula.ts'
import type { Validation } from '../../../engine/workbook/records.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { chk, chosenIn, complain, Dialogs, field, fields, inp, refPicker, sel, tabs } from '../../widgets/dialogs.ts'
import { $, el } from '../../widgets/index.ts'
import { COMPARISONS } from '../../window/messages.ts'
import { settingOf } from '../../window/undo/index.ts'
import { mistakeIn } from './typed-text.ts'

const TYPES = [
  ['any', 'Any value'],
  ['whole', 'Whole number'],
  ['decimal', 'Decimal'],
  ['list', 'List'],
  ['date', 'Date'],
  ['time', 'Time'],
  ['textLength', 'Text length'],
  ['custom', 'Custom'],
] as const
const STYLES = [
  ['stop', 'Stop'],
  ['warning', 'Warning'],
  ['information', 'Information'],
] as const

type Rule = Omit<Validation, 'range'>

/** Fields of a pane, and the part of the rule that they say. */
interface Pane {
  element: HTMLElement
  read(): Partial<Rule>
}
interface Settings extends Pane {
  type: HTMLSelectElement
  /** Whether the rule can work; says below its field what is missing. */
  check(): boolean
}

const hasLimits = (type = 'any'): boolean => !['any', 'list', 'custom'].includes(type)

/**
 * A limit as it would be typed: files hold dates and times as numbers, and other things in its place for rules
 * without limits.
 */
function typedLimit(type: string | undefined, limit: number | string = ''): string {
  if (!hasLimits(type)) return ''
  const number = type === 'date' || type === 'time' ? decimalNumber(String(limit)) : null
  return number === null ? String(limit) : typedNumber(number, 'm/d/yyyy')
}

/** What is wrong with a limit: it must be a number, a date or a formula. */
function faultOf({ sheet, sel: { active } }: App, text: string): string | null {
  if (text === '') return 'Type a value, or choose a cell that holds it.'
  if (typeof parseInput(text).value === 'number') return null
  const mistake = mistakeIn(text.startsWith('=') ? text : `=${text}`)
  if (mistake !== null) return mistake
  const found = evalRel(sheet, text, active, active)
  return isErr(found) && found.code === '#NAME?' ? 'Type a number, a date, a time or a formula.' : null
}

/** The entries of a list that were typed; semicolons part them when there is no comma. */
const entriesIn = (source: string): string =>
  source.startsWith('=') || source.includes(',') ? source : source.split(';').join(',')

function settingsOf(dialogs: Dialogs, rule: Partial<Rule>): Settings {
  const formulaField = (text = '', hint = ''): [HTMLElement, HTMLInputElement] => {
    const [element, box] = refPicker(dialogs.app, text, { formula: true })
    box.placeholder = hint
    return [element, box]
  }
  const type = sel(TYPES, rule.type ?? 'any')
  const operator = sel(COMPARISONS, rule.op ?? 'between')
  const [first, firstBox] = formulaField(typedLimit(rule.type, rule.v1))
  const [second, secondBox] = formulaField(typedLimit(rule.type, rule.v2))
  const [source, sourceBox] = formulaField(rule.source, 'e.g. Yes,No,Maybe or =$A$1:$A$5')
  const [formula, formulaBox] = formulaField(rule.formula)
  const [dropdown, hasDropdown] = chk('In-cell dropdown', rule.inCellDropdown !== false)
  const [blank, ignoresBlank] = chk('Ignore blank', rule.ignoreBlank !== false)

  const operatorField = field('Data:', operator)
  const firstField = field('Minimum:', first)
  const secondField = field('Maximum:', second)
  const sourceField = field('Source:', source)
  const formulaLine = field('Formula:', formula)
  const show = (): void => {
    const compares = hasLimits(type.value)
    const hasTwo = operator.value === 'between' || operator.value === 'notBetween'
    operatorField.hidden = firstField.hidden = !compares
    secondField.hidden = !compares || !hasTwo
    sourceField.hidden = dropdown.hidden = type.value !== 'list'
    formulaLine.hidden = type.value !== 'custom'
    $('label', firstField)!.textContent = hasTwo ? 'Minimum:' : 'Value:'
  }
  for (const list of [type, operator]) list.addEventListener('change', show)
  show()

  // Files may hold formulas that can't be read here; those stay as they are.
  const known = new Set([firstBox.value, secondBox.value].filter(text => text !== ''))
  const checkLimits = (): boolean => {
    const boxes = secondField.hidden ? [firstBox] : [firstBox, secondBox]
    for (const box of boxes) {
      const fault = known.has(box.value) ? null : faultOf(dialogs.app, box.value.trim())
      if (fault !== null) return complain(box, fault)
    }
    const [low, high] = boxes.map(({ value }) => parseInput(value.trim()).value)
    const isReversed = typeof low === 'number' && typeof high === 'number' && low > high
    return !isReversed || complain(secondBox, 'The maximum must not be less than the minimum.')
  }
  const check = (): boolean => {
    if (hasLimits(type.value)) return checkLimits()
    if (type.value === 'list' && sourceBox.value.replace(/^=|[\s,;]/g, '') === '') {
      return complain(sourceBox, 'Type the entries with commas between them, or choose the cells that hold them.')
    }
    if (type.value !== 'custom') return true
    const text = formulaBox.value.trim()
    const mistake = text === '' ? 'Type a formula that is true for what may be typed.' : null
    const found = mistake ?? (text === rule.formula ? null : mistakeIn(text.startsWith('=') ? text : `=${text}`))
    return found === null || complain(formulaBox, found)
  }

  const lines = [operatorField, firstField, secondField, sourceField, dropdown, formulaLine, blank]
  return {
    element: fields(field('Allow:', type), ...lines),
    type,
    check,
    read: () => ({
      op: operator.value,
      v1: firstBox.value,
      v2: secondBox.value,
      source: entriesIn(sourceBox.value.trim()),
      formula: formulaBox.value,
      ignoreBlank: ignoresBlank.checked,
      inCellDropdown: hasDropdown.checked,
    }),
  }
}

function textBox(text: string | undefined): HTMLTextAreaElement {
  const box = el('textarea', { rows: 4 })
  box.value = text ?? ''
  return box
}

function inputMessageOf(rule: Partial<Rule>): Pane {
  const [show, isShown] = chk('Show input message when cell is selected', rule.showInput !== false)
  const title = inp(rule.inputTitle)
  const message = textBox(rule.inputMessage)
  return {
    element: fields(show, field('Title:', title), field('Input message:', message)),
    read: () => ({ showInput: isShown.checked, inputTitle: title.value, inputMessage: message.value }),
  }
}

function errorAlertOf(rule: Partial<Rule>): Pane {
  const [show, isShown] = chk('Show error alert after invalid data is entered', rule.showError !== false)
  const style = sel(STYLES, rule.errorStyle ?? 'stop')
  const title = inp(rule.errorTitle)
  const message = textBox(rule.errorMessage)
  return {
    element: fields(show, field('Style:', style), field('Title:', title), field('Error message:', message)),
    read: () => ({
      showError: isShown.checked,
      errorStyle: chosenIn(style, STYLES),
      errorTitle: title.value,
      errorMessage: message.value,
    }),
  }
}

const operations = {
  /** Shows the rule for what may be typed into the active cell, and gives it to all selected ones. */
  async dataValidation(this: Dialogs): Promise<void> {
    const { app } = this
    if (app.refusesChange(settingOf(app.sheet, 'validations'))) return
    const { r, c } = app.sel.active
    const rule = ruleSeenFrom(app.validationFor(r, c) ?? {}, { r, c })
    const settings = settingsOf(this, rule)
    const input = inputMessageOf(rule)
    const error = errorAlertOf(rule)
    const body = tabs([
      ['Settings', settings.element],
      ['Input Message', input.element],
      ['Error Alert', error.element],
    ])
    const run = (): false | undefined => (settings.check() ? undefined : false)
    const buttons = [{ label: 'Clear All' }, { label: 'OK', primary: true, run }, { label: 'Cancel', value: null }]
    const answer = await this.modal('Data Validation', body, buttons, { width: 460 }).promise
    if (answer === 'Clear All') app.setValidation()
    if (answer !== 'OK') return
    const type = settings.type.value
    const wanted = { type, ...settings.read(), ...input.read(), ...error.read() }
    const saysNothing = type === 'any' && !wanted.inputTitle && !wanted.inputMessage
    app.setValidation(saysNothing ? undefined : wanted)
  },
}
type ValidationDialog = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends ValidationDialog {}
}

export function installValidationDialog(): void {
  extend(Dialogs, operations)
}
