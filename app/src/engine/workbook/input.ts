// The one place where cell contents change: typing, pasting, sorting, undo, macros and file
// readers all come through here. Each operation touches its cell, notes what changed, and leaves
// the rest to one recalculation.
import {
  datedInput,
  ERR,
  fractionFormat,
  inOrdinarySigns,
  isErr,
  KEY,
  type Matrix,
  monthIndex,
  parseInput,
  wholeYear,
  type XLError,
} from '../core/index.ts'
import {
  formatCategory,
  hoursFormat,
  isTimeFormat,
  showsDays,
  showsTimes,
  smallestPart,
  TEXT_FORMAT,
} from '../format/index.ts'
import { parse } from '../parser/index.ts'
import { bindImplicit, bindTableNames } from '../tables/index.ts'
import type { CellValue, Node, Style, StylePatch } from '../types.ts'
import type { Cell } from './cell.ts'
import { Formula } from './formula.ts'
import { indexCell, unindexCell } from './indexing.ts'
import { guardedText, valueText } from './input-text.ts'
import type { Sheet } from './sheet.ts'
import { finishLeft } from './slices.ts'
import { applySpill, clearSpill } from './spill.ts'
import { changesHeight, EMPTY_STYLE, internStyle, mergeStyle } from './style.ts'
import type { Workbook } from './workbook.ts'

export { guardedText, valueText }

export interface InputOptions {
  /** Recalculate at once; true unless switched off. */
  recalc?: boolean
  /** Leave the number format alone that the way of typing suggests. */
  keepFormat?: boolean
  /** Keep the text of a date as it is, also when it lacks the year. */
  keepText?: boolean
}

/** Typed text in a cell formatted as Text: itself, without an apostrophe that only guards "=". */
const asText = (input: string): string => (/^'+=/.test(input) ? input.slice(1) : input)

const FRACTION = /^\s*(-?\d+)\/([1-9]\d*)\s*$/

/** The value of a fraction typed into a cell that shows fractions; elsewhere 3/8 is a date. */
function fractionIn(input: string, numFmt: string | undefined): number | null {
  const [, numerator, denominator] = (numFmt?.includes('/') && FRACTION.exec(input)) || []
  return denominator && formatCategory(numFmt) === 'Fraction' ? Number(numerator) / Number(denominator) : null
}

const SHORT_MONTH = /^\s*([A-Za-z]+)[ -](\d\d)\s*$/

/** A text as it is meant for cells of a number format: where months show, Jan-28 is January 2028 and not January 28. */
export function withWholeYear(text: string, numFmt: string | undefined): string {
  const [, month, year] = (numFmt?.includes('y') && SHORT_MONTH.exec(text)) || []
  const isMonth = month !== undefined && monthIndex(month) >= 0 && showsDays(numFmt)
  return isMonth && smallestPart(numFmt) === 'month' ? `${month} ${wholeYear(Number(year))}` : text
}

/** The value that an input stands for when it is no formula. */
export function literalValue(input: string, numFmt: string | undefined): CellValue {
  if (numFmt === TEXT_FORMAT) return asText(input)
  return input.startsWith("'") ? input.slice(1) : (fractionIn(input, numFmt) ?? parseInput(input).value)
}

/** Whether a text is a formula wherever it is not kept as text. */
export const isFormulaText = (text: string): boolean => text.length > 1 && text.startsWith('=')

/** Whether an input is a formula in a cell of that number format. */
export const isFormulaInput = (input: string, numFmt: string | undefined): boolean =>
  isFormulaText(input) && numFmt !== TEXT_FORMAT

/**
 * Whether its row may be higher or lower for a changed cell. Numbers of the usual size take one line, as blank cells
 * do.
 */
function countsForHeight(cell: Cell): boolean {
  if (typeof cell.value === 'string') return true
  const { sheet, style } = cell
  if (style !== undefined && (style.size !== undefined || style.rotate !== undefined)) return true
  const { autoRows, rowStyles, colStyles, allStyle } = sheet
  if (autoRows.size > 0 && autoRows.has(cell.r)) return true
  // Most sheets have no formats of whole rows and columns.
  const hasLayers = rowStyles.size > 0 || colStyles.size > 0 || allStyle !== undefined
  return hasLayers && style === undefined && sheet.layerStyle(cell.r, cell.c)?.size !== undefined
}

/** After a cell changed: removes it if it holds neither input nor style, and notes where cells are in use. */
export function dropIfBare(cell: Cell, keepsHeight = false): void {
  const { sheet, r, c } = cell
  if (!keepsHeight && countsForHeight(cell)) sheet.unfit(r)
  if (cell.hasInput || cell.style) sheet.growBounds(r, c)
  else {
    sheet.cells.delete(KEY(r, c))
    sheet.shrinkBounds(r, c)
  }
  sheet.noteFilled(r, c)
}

/** The same for a cell that was filled before and still is: it is in use as it was. */
function noteFilledCell(cell: Cell, keepsHeight: boolean): void {
  if (!keepsHeight && countsForHeight(cell)) cell.sheet.unfit(cell.r)
  cell.sheet.noteChange()
}

/** Drops a cell's formula, result and spill area. */
export function clearFormula(wb: Workbook, cell: Cell): void {
  if (cell.formula) {
    unindexCell(wb, cell)
    cell.formula = null
    wb._extraDirty.delete(cell)
  }
  clearSpill(cell)
  cell.dirty = false
  cell.result = null
}

/** Makes a tree the cell's formula and lists what it reads; the caller queues the computation. */
export function storeTree(wb: Workbook, cell: Cell, tree: Node | Formula): void {
  if (cell.formula) unindexCell(wb, cell)
  setTree(cell, tree)
  indexCell(wb, cell)
}

/**
 * Makes a tree the cell's formula while every formula waits to be indexed again. A shared formula is taken as it is.
 */
export function setTree(cell: Cell, tree: Node | Formula): void {
  if (tree instanceof Formula) cell.formula = tree
  else cell.f = bindImplicit(tree, cell.sheet, cell.r, cell.c)
  cell.dirty = true
  cell.sheet.dropValueCache(cell)
}

function finish(wb: Workbook, cell: Cell, options: InputOptions): Cell {
  dropIfBare(cell)
  wb._changed(cell.sheet, cell.r, cell.c, cell.r, cell.c)
  if (cell.formula) wb.pendingDirty(cell)
  if (options.recalc !== false) wb.recalc()
  return cell
}

function startEdit(wb: Workbook, sheet: Sheet, r: number, c: number): Cell {
  finishLeft(wb)
  sheet.dropColCache(c, c, r)
  const cell = sheet.ensureCell(r, c)
  wb.overwritten?.note(cell)
  clearFormula(wb, cell)
  return cell
}

/** In a column, row or sheet formatted as Text, a cell takes that format before it is typed into. */
function adoptTextFormat(sheet: Sheet, r: number, c: number): void {
  const layer = sheet.layerStyle(r, c)
  if (layer?.numFmt === TEXT_FORMAT) sheet.ensureCell(r, c).style ??= layer
}

/** Styles with nothing but the number format of what was typed: columns of files ask for the same again and again. */
const hinted = new Map<string, Style | undefined>()
function hintedStyle(numFmt: string): Style | undefined {
  if (!hinted.has(numFmt)) hinted.set(numFmt, internStyle({ numFmt }))
  return hinted.get(numFmt)
}

/** The currency that a number format shows. */
const currencyIn = (code: string): string | undefined => /[$€£¥]|CHF/.exec(code.replaceAll('[$', ''))?.[0]

/** Whether an amount was typed in another currency than the one that a format shows. */
function isOtherMoney(fmt: string, own: string): boolean {
  const typed = currencyIn(fmt)
  const shown = typed && currencyIn(own)
  return shown !== undefined && shown !== typed
}

/**
 * Whether a format hides hours that were typed: 38:30 would be 14:30 as a time of day, and 30:00 where only minutes and
 * seconds show, for which one types 0:38:30.
 */
function hidesHours(fmt: string, own: string, value: number): boolean {
  const shown = isTimeFormat(own) ? 1 : showsTimes(own) ? 1 / 24 : Infinity
  return value >= shown && isTimeFormat(fmt) && !/\[[hm]+\]/i.test(own)
}

const anyFraction = (code: string): string => code.replaceAll(/\?+/g, '?')

/** Whether digits of what was typed wouldn't show: $7.50 would be $8 below $5, 3.5% be 4%, and 5 7/16 be 5 4/9. */
const hidesDigits = (fmt: string, own: string): boolean =>
  fmt.length > own.length && anyFraction(fmt.replace(/\.0+/, '')) === anyFraction(own)

/** A format of hours and minutes with the seconds that were typed, without which 0:03:45 would be 0:03; null for others. */
function withSeconds(fmt: string, own: string, value: number): string | null {
  const hasSeconds = fmt.includes('ss') && Math.round(value * 86_400) % 60 !== 0
  return hasSeconds && /^\[?hh?\]?:mm(?!:)/.test(own) ? own.replace('mm', 'mm:ss') : null
}

/** Gives a cell the number format that the way of typing asks for, unless it has one that says as much. */
function applyHint(cell: Cell, fmt: string): void {
  const base = cell.style ?? cell.sheet.layerStyle(cell.r, cell.c)
  const own = base?.numFmt ?? 'General'
  const isHidden = hidesHours(fmt, own, Number(cell.value))
  const timed = isHidden ? null : withSeconds(fmt, own, Number(cell.value))
  if (own === 'General' || isOtherMoney(fmt, own) || isHidden || timed || hidesDigits(fmt, own)) {
    // Among times with seconds 41:00 hours would look like minutes.
    const numFmt = timed ?? (isHidden && own.includes('s') ? hoursFormat(own) : fmt)
    cell.style = base ? mergeStyle(base, { numFmt }) : hintedStyle(numFmt)
  }
}

/**
 * Has a cell that shows a day without its year show an amount again. Who typed 1/2 for a half and got 2-Jan types
 * 0.5 next, which would be 0-Jan.
 */
function leaveDay(cell: Cell, value: number): void {
  if (cell.style?.numFmt !== 'd-mmm' || Math.abs(value) > 366) return
  cell.style = mergeStyle(cell.style, { numFmt: 'General' })
}

/** The text of a number or date as it is kept. */
function keptNumber(text: string, fmt: string | null): string {
  const ordinary = inOrdinarySigns(text)
  return fmt && /[dy]/.test(fmt) ? datedInput(ordinary) : ordinary
}

/** Days between two months of a list: at least one month, at most a quarter. */
const [NEXT, FARTHEST] = [28, 92]

/**
 * The number format that a cell shows a typed month in: its own, or that of a month above or before it which this one
 * goes on from. Below the heading of a month, Feb-14 is a day.
 */
function formatOfMonth({ sheet, r, c }: Cell, typed: string): string | undefined {
  const { numFmt } = sheet.getStyle(r, c)
  if (numFmt && numFmt !== 'General') return numFmt
  const goesOn = (other: Cell | undefined): boolean => {
    const code = other?.style?.numFmt
    if (typeof other?.value !== 'number' || !showsDays(code) || smallestPart(code) !== 'month') return false
    const days = Math.abs(Number(parseInput(withWholeYear(typed, code)).value) - other.value)
    return days >= NEXT && days <= FARTHEST
  }
  const [before, first] = [sheet.getCell(r, c - 1), sheet.getCell(r, c - 2)]
  // A single month before it names the record.
  const isRow = before?.style?.numFmt === first?.style?.numFmt
  return [sheet.getCell(r - 1, c), isRow ? before : undefined].find(goesOn)?.style?.numFmt
}

/** Stores a text that is no formula and not taken as it is. */
function storeTyped(cell: Cell, typed: string, { keepFormat, keepText }: InputOptions): void {
  const fraction = typed.includes('/') ? fractionIn(typed, cell.sheet.getStyle(cell.r, cell.c).numFmt) : null
  if (fraction !== null) {
    cell.input = valueText(fraction)
    cell.value = fraction
    if (!keepFormat) applyHint(cell, fractionFormat(typed.slice(typed.indexOf('/') + 1).trim()))
    return
  }
  const text = SHORT_MONTH.test(typed) ? withWholeYear(typed, formatOfMonth(cell, typed)) : typed
  const { value, fmt } = parseInput(text)
  cell.input = keepText || typeof value !== 'number' ? text : keptNumber(text, fmt)
  cell.value = value
  if (keepFormat) return
  if (fmt) applyHint(cell, fmt)
  else if (typeof value === 'number') leaveDay(cell, value)
}

/** Stores what a person typed. A formula that does not parse throws and leaves the cell as it was. */
export function setInput(
  wb: Workbook,
  sheet: Sheet,
  r: number,
  c: number,
  text: string | number | boolean | XLError | null | undefined,
  options: InputOptions = {},
): Cell {
  if (text !== null && text !== undefined && text !== '') adoptTextFormat(sheet, r, c)
  const mayBeFormula = typeof text === 'string' && text.startsWith('=')
  if (mayBeFormula && isFormulaInput(text, sheet.getCell(r, c)?.style?.numFmt)) {
    // Parsed before anything is touched, so that a mistake changes nothing.
    return setFormulaAst(wb, sheet, r, c, bindTableNames(parse(text), wb, sheet), options)
  }
  const cell = startEdit(wb, sheet, r, c)
  if (text === null || text === undefined || text === '') {
    cell.input = null
    cell.value = null
  } else if (typeof text !== 'string') {
    const value = typeof text === 'number' && !Number.isFinite(text) ? ERR.NUM : text
    cell.input = valueText(value)
    cell.value = value
  } else if (cell.style?.numFmt === TEXT_FORMAT || text.startsWith("'")) {
    cell.input = text
    cell.value = literalValue(text, cell.style?.numFmt)
  } else storeTyped(cell, text, options)
  return finish(wb, cell, options)
}

/** Stores a literal whose input and value are both known; nothing is read or formatted again. */
export function setLiteral(
  wb: Workbook,
  sheet: Sheet,
  r: number,
  c: number,
  input: string | null,
  value: CellValue,
  options: InputOptions = {},
): Cell {
  const cell = startEdit(wb, sheet, r, c)
  cell.input = input
  cell.value = input === null ? null : value
  return finish(wb, cell, options)
}

/**
 * Gives a cell what another one holds, or what it held before: a formula or a value, the text that was typed
 * where the value does not say it, and the format. The caller recalculates. With the `result` that a formula had there,
 * a circle goes on from it.
 */
export function writeCell(
  sheet: Sheet,
  r: number,
  c: number,
  content: Formula | CellValue,
  typed: string | null,
  style: Style | undefined,
  result?: CellValue | Matrix,
): void {
  const { wb } = sheet
  const cell = sheet.ensureCell(r, c)
  // Arrays note the cells that they leave.
  const wasFilled = cell.hasInput && sheet.spills.size === 0
  const own = cell.style
  cell.style = style
  const isSame = content instanceof Formula ? cell.formula === content : !cell.formula && cell.value === content
  if (!isSame || cell.typed !== typed) {
    sheet.dropColCache(c, c, r)
    wb.overwritten?.note(cell)
    clearFormula(wb, cell)
    if (content instanceof Formula) {
      cell.formula = content.sheet === sheet ? content : new Formula(sheet, r, c, content.treeAt(r))
      cell.dirty = true
      indexCell(wb, cell)
    } else {
      cell.input = typed
      cell.value = content
    }
    wb._changed(sheet, r, c, r, c)
    if (cell.formula) wb.pendingDirty(cell)
  }
  if (cell.formula && result !== undefined && cell.result !== result) {
    applySpill(cell, result)
    wb._changed(sheet, r, c, r, c)
    wb.pendingDirty(cell)
  }
  const keepsHeight = isSame && !changesHeight(own, style)
  if (wasFilled && cell.hasInput) noteFilledCell(cell, keepsHeight)
  else dropIfBare(cell, keepsHeight)
}

/** Stores a formula that is already a tree. */
export function setFormulaAst(
  wb: Workbook,
  sheet: Sheet,
  r: number,
  c: number,
  tree: Node,
  options: InputOptions = {},
): Cell {
  const cell = startEdit(wb, sheet, r, c)
  storeTree(wb, cell, tree)
  return finish(wb, cell, options)
}

/** Stores a value so that the cell holds exactly that value. */
export function setValue(
  wb: Workbook,
  sheet: Sheet,
  r: number,
  c: number,
  value: CellValue | undefined,
  options: InputOptions = {},
): Cell {
  if (typeof value !== 'string') return setInput(wb, sheet, r, c, isErr(value) ? value.code : value, options)
  adoptTextFormat(sheet, r, c)
  return setInput(wb, sheet, r, c, guardedText(value, sheet.getCell(r, c)?.style?.numFmt), options)
}

/** Gives a cell its formatting, and keeps its input reading as the value that it holds. */
function restyle(cell: Cell, style: Style | undefined): void {
  const own = cell.style
  const before = own?.numFmt
  cell.style = style
  cell.sheet.formatStamp++
  const after = style?.numFmt
  if (
    (before === TEXT_FORMAT) !== (after === TEXT_FORMAT) &&
    !cell.formula &&
    typeof cell.value === 'string' &&
    cell.input !== null
  ) {
    cell.input = guardedText(cell.value, after)
  }
  const keepsHeight = !changesHeight(own, style)
  if (cell.hasInput) noteFilledCell(cell, keepsHeight)
  else dropIfBare(cell, keepsHeight)
}

/** Changes some formatting of a cell, starting from what it shows. */
export function setStyle(sheet: Sheet, r: number, c: number, patch: StylePatch): void {
  const cell = sheet.ensureCell(r, c)
  const layer = sheet.layerStyle(r, c)
  // Taking off what the row or column brings needs a plain style of the cell's own.
  restyle(cell, mergeStyle(cell.style ?? layer, patch) ?? (layer && EMPTY_STYLE))
}

/** Replaces a cell's own formatting; with none, what its row or column brings shows. */
export function setStyleObj(sheet: Sheet, r: number, c: number, style: Style | null | undefined): void {
  const plain = style && Object.keys(style).length === 0 && sheet.layerStyle(r, c)
  const own = plain ? EMPTY_STYLE : internStyle(style)
  if (own || sheet.getCell(r, c)) restyle(sheet.ensureCell(r, c), own)
}
