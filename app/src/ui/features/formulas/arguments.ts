// The Function Arguments dialog: a box for each argument of a function, beside the sheet, whose cells can be
// pointed at meanwhile, and the result so far.
import { MAX_COLS, MAX_ROWS, Matrix } from '../../../engine/core/index.ts'
import { holdsCell } from '../../../engine/core/rects.ts'
import { CellContext, evaluate, finalize } from '../../../engine/evaluate/index.ts'
import { formatValue } from '../../../engine/format/index.ts'
import { CATALOG } from '../../../engine/functions/catalog/index.ts'
import { parse } from '../../../engine/parser/index.ts'
import { fromR1C1 } from '../../../engine/parser/r1c1.ts'
import type { Rect } from '../../../engine/types.ts'
import type { CellAt, CellPos } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { Dialogs, field, inp, stack } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import { onlyPoint, Pointing, relativeText } from '../../widgets/reference-field.ts'
import type { TypedCall } from './calls.ts'
import { type Parameters, parametersOf } from './parameters.ts'

/** Arguments that a function takes at most. */
const MOST_BOXES = 255
/** Functions of one range, which begin with the selected one. */
const TOTALS = new Set(['SUM', 'AVERAGE', 'COUNT', 'MAX', 'MIN', 'COUNTA', 'MEDIAN', 'PRODUCT'])

/** Where the formula goes, and what its first arguments are. */
interface Start {
  home: CellAt
  first: string
  args?: readonly string[]
}

/**
 * The selected numbers, and the cell below them or behind a single row that a total of all goes into: a blank last one.
 */
function totalOf(sheet: Sheet, range: Rect): { cell: CellPos; numbers: Rect } {
  const { r1, c1, r2, c2 } = range
  const isRow = r1 === r2
  const isInside = sheet.iterValues(isRow ? { ...range, c1: c2 } : { ...range, r1: r2 }).length === 0
  const [right, bottom] = [isInside && isRow ? c2 - 1 : c2, isInside && !isRow ? r2 - 1 : r2]
  return {
    cell: isRow ? { r: r1, c: right + 1 } : { r: bottom + 1, c: c1 },
    numbers: { r1, c1, r2: bottom, c2: right },
  }
}

/** A total of the selected cells goes below them or beside a single row: in one of them it would count itself. */
function startFor(app: App, name: string): Start {
  const { sheet, editor, sel } = app
  const { uid } = sheet
  const home = { uid, r: sel.active.r, c: sel.active.c }
  if (editor.active) return { home: editor.home, first: '' }
  const range = app.clipRange(app.range)
  if (!TOTALS.has(name) || (range.r1 === range.r2 && range.c1 === range.c2)) return { home, first: '' }
  const startAt = (at: CellAt, of: Rect): Start => ({ home: at, first: app.typedReference(relativeText(of), at) })
  if (!holdsCell(range, home.r, home.c)) return startAt(home, range)
  const { cell, numbers } = totalOf(sheet, range)
  const { r, c } = cell
  const isFree = r < MAX_ROWS && c < MAX_COLS && sheet.getValue(r, c) === null
  return isFree ? startAt({ uid, r, c }, numbers) : { home, first: '' }
}

/** What a formula gives in a cell, as text; empty while it has a mistake. */
function resultOf(app: App, formula: string, { uid, r, c }: CellAt): string {
  const { wb } = app
  const sheet = wb.sheetByUid(uid)
  if (!sheet) return ''
  try {
    const tree = parse(app.r1c1() ? fromR1C1(formula, r, c) : formula)
    const value = finalize(evaluate(tree, new CellContext(wb, sheet, r, c)))
    return value instanceof Matrix ? '{array}' : formatValue(value, 'General').text
  } catch {
    return ''
  }
}

/** Puts the arguments into the edited formula, behind the function's parenthesis; one that is complete is stored. */
function completeEdit({ editor }: App, name: string, args: string): void {
  const { input } = editor
  const before = input.value.slice(0, input.selectionStart)
  const after = input.value.slice(input.selectionEnd)
  const isWhole = before.toUpperCase() === `=${name}(` && /^\)?$/.test(after)
  editor.replaceSelection(input, after.startsWith(')') ? args : `${args})`)
  if (isWhole) editor.commit()
}

interface ArgumentBoxes {
  element: HTMLElement
  /** What the boxes hold, as it stands between the parentheses. */
  text(): string
}

/** A box for each argument; functions that take any number get another one whenever the last is filled. */
function boxesFor(
  dialogs: Dialogs,
  parameters: Parameters,
  { home, first, args = [first] }: Start,
  onChange: () => void,
): ArgumentBoxes {
  const boxes: HTMLInputElement[] = []
  const element = el('div', { class: 'fields arguments' })
  const add = (value = ''): void => {
    const { name, isOptional } = parameters.at(boxes.length)
    const box = inp(value)
    const pointing = new Pointing(dialogs.app, box, { pieceOf: home })
    box.addEventListener('focus', () => {
      dialogs.picker = pointing
    })
    const onFill = (): void => {
      const isFull = box !== boxes.at(-1) || box.value === '' || boxes.length === MOST_BOXES
      if (parameters.isEndless && !isFull) add()
      onChange()
    }
    box.addEventListener('input', () => {
      pointing.typed()
      onFill()
    })
    // Cells were pointed at.
    box.addEventListener('change', onFill)
    boxes.push(box)
    const line = field(isOptional ? `[${name}]` : name, box)
    line.classList.toggle('required', !isOptional)
    element.append(line)
  }
  const isMore = parameters.isEndless && args.length >= parameters.count
  const count = Math.max(parameters.count, args.length + Number(isMore))
  for (let place = 0; place < Math.min(count, MOST_BOXES); place++) add(args[place])
  const text = (): string => {
    const texts = boxes.map(({ value }) => value)
    return texts.slice(0, texts.findLastIndex(own => own.trim() !== '') + 1).join(',')
  }
  return { element, text }
}

const operations = {
  /**
   * Asks for the arguments of a function and stores the formula, or completes the one that is edited. With a call of
   * the active cell's formula it changes that one.
   */
  async functionArgs(this: Dialogs, name: string, own?: TypedCall): Promise<void> {
    const { app } = this
    const { editor } = app
    const entry = CATALOG.get(name)
    if (!entry) {
      // Ctrl+A in a formula finds the name there already.
      if (!editor.active) app.insertText(`${name}(`)
      return
    }
    const selected = app.selSnapshot()
    const { active } = app.sel
    const start: Start = own
      ? { home: { uid: app.sheet.uid, r: active.r, c: active.c }, first: '', args: own.args }
      : startFor(app, name)
    const { home } = start
    const whole = (args: string): string => `${own?.before ?? '='}${name}(${args})${own?.after ?? ''}`
    if (!editor.active && (home.r !== active.r || home.c !== active.c)) app.selectCell(home.r, home.c)

    const parameters = parametersOf(entry.args)
    const result = el('div', { class: 'formulaResult' })
    const compute = (): void => {
      const args = boxes.text()
      const isBegun = args !== '' || parameters.count === 0
      result.textContent = `Formula result = ${isBegun ? resultOf(app, whole(args), home) : ''}`
    }
    const boxes = boxesFor(this, parameters, start, compute)
    compute()

    const body = stack(el('b', null, name), boxes.element, el('div', null, entry.desc), result)
    const buttons = [
      { label: 'OK', primary: true },
      { label: 'Cancel', value: null },
    ]
    const release = onlyPoint()
    const onClose = (): void => {
      release()
      this.picker = null
      app.grid.invalidate()
    }
    const answer = await this.modal('Function Arguments', body, buttons, { width: 440, nomask: true, onClose }).promise
    // Cells may have been pointed at on other sheets.
    const sheet = app.wb.sheetByUid(home.uid)
    if (!sheet) return
    if (sheet !== app.sheet) app.activateSheet(sheet, editor.active)
    if (editor.active) {
      if (answer === 'OK') completeEdit(app, name, boxes.text())
    } else if (answer !== 'OK') app.restoreSel(selected)
    else if (editor.begin({ mode: 'edit', initial: whole(boxes.text()) })) editor.commit()
  },
}
type ArgumentsDialog = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends ArgumentsDialog {}
}

export function installArgumentsDialog(): void {
  extend(Dialogs, operations)
}
