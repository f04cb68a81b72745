// Reading, writing and formatting cells for macros. Writes leave recalculation to the next read, so that a loop of
// them costs one.
import { ERR, isErr, isWholeCol, isWholeRow, parseInput } from '../../core/index.ts'
import { writeValues } from '../../edit/blocks/index.ts'
import { wrapLines } from '../../edit/entries/lines.ts'
import { Formatter } from '../../edit/formatter.ts'
import { isDateFormat, kindOfFormat, TEXT_FORMAT } from '../../format/index.ts'
import { ParseError, parse, shiftAst } from '../../parser/index.ts'
import { dataR1, dataR2 } from '../../tables/index.ts'
import type { CellValue, Rect, Style, StylePatch } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { clipToUsed } from '../../workbook/region.ts'
import { resultFormat } from '../../workbook/result-format.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { mergeStyle } from '../../workbook/style.ts'
import { EMPTY, fail, type MacroValue, MISSING, NULLV, type Runtime, scalar, VArray, VDate } from '../language/index.ts'
import { err1004 } from './model-object.ts'

export { clipToUsed }

const WITHOUT_RECALC = { recalc: false }

// ---- reading ----

/** What a macro sees of a value; numbers of cells with a date format are dates. */
function toMacro(value: CellValue, style: Style | undefined): MacroValue {
  if (value === null) return EMPTY
  return typeof value === 'number' && style?.numFmt !== undefined && isDateFormat(style.numFmt)
    ? new VDate(value)
    : value
}

/** The value of a cell, up to date or not: see `ExcelOM.fresh`. `plain` leaves dates numbers. */
export function readCell(sheet: Sheet, r: number, c: number, plain: boolean): MacroValue {
  const cell = sheet.getCell(r, c)
  const value = cell?.hasInput && !cell.formula ? cell.value : sheet.getValue(r, c)
  if (plain || typeof value !== 'number') return value === null ? EMPTY : value
  return toMacro(value, cell?.style ?? sheet.layerStyle(r, c))
}

/** Values of a rectangle as an array that counts from 1; only cells of the used area are looked at. */
export function readArray(sheet: Sheet, rect: Readonly<Rect>, plain: boolean): VArray {
  const rows = rect.r2 - rect.r1 + 1
  const array = new VArray([
    [1, rows],
    [1, rect.c2 - rect.c1 + 1],
  ])
  const data = array.own()
  const used = clipToUsed(sheet, rect)
  const r2 = Math.min(used.r2, sheet.usedBounds().r2)
  const c2 = Math.min(used.c2, sheet.usedBounds().c2)
  for (let c = rect.c1; c <= c2; c++) {
    let at = (c - rect.c1) * rows
    for (let r = rect.r1; r <= r2; r++) data[at++] = readCell(sheet, r, c, plain)
  }
  return array
}

// ---- writing ----

const usualFormat = (serial: number): string => {
  if (Number.isInteger(serial)) return 'm/d/yyyy'
  return Math.trunc(serial) === 0 ? 'h:mm:ss AM/PM' : 'm/d/yyyy h:mm'
}
/** How a date shows in a cell without a format: as the one above it, or 5/9 would mean another day than 9/5 there. */
function dateFormat(sheet: Sheet, r: number, c: number, serial: number): string {
  const usual = usualFormat(serial)
  const above = r > 0 ? sheet.getStyle(r - 1, c).numFmt : undefined
  return above && kindOfFormat(above) === kindOfFormat(usual) ? above : usual
}

const hasGeneral = (sheet: Sheet, r: number, c: number): boolean => {
  const { numFmt } = sheet.getStyle(r, c)
  return numFmt === undefined || numFmt === 'General'
}

/** Runs an edit that reads a formula; what the parser says becomes an error of the macro. */
function parsing<T>(run: () => T): T {
  try {
    return run()
  } catch (error) {
    if (error instanceof ParseError) throw err1004(`That formula has a problem: ${error.message}`)
    throw error
  }
}

/**
 * Finishes a formula that was just written, as if it had been typed: it gets a number format where it has none, and
 * where calculation is manual its first result.
 */
function finishFormula(cell: Cell, numFmt: string | null): void {
  const { sheet, r, c } = cell
  if (numFmt && hasGeneral(sheet, r, c)) sheet.wb.setStyle(sheet, r, c, { numFmt })
  if (sheet.wb.calcMode === 'manual') sheet.wb.computeCell(cell)
}

/** A formula in all records of a table belongs to the column: new records get it, too. */
function noteCalculated({ tables }: Sheet, { r1, c1, r2, c2 }: Readonly<Rect>): void {
  for (const table of tables) {
    if (r1 > dataR1(table) || r2 < dataR2(table)) continue
    for (const [i, column] of table.columns.entries()) {
      if (table.c1 + i >= c1 && table.c1 + i <= c2) column.calc = true
    }
  }
}

/** Fills a rectangle with one formula, as if it were typed into `home` and copied from there. */
export function fillFormula(sheet: Sheet, rect: Readonly<Rect>, text: string, home: Readonly<Rect>): void {
  const { wb } = sheet
  const tree = parsing(() => parse(text))
  const { r1, c1, r2, c2 } = rect
  noteCalculated(sheet, rect)
  for (let c = c1; c <= c2; c++) {
    const numFmt = resultFormat(sheet, shiftAst(tree, r1 - home.r1, c - home.c1), { r: r1, c })
    for (let r = r1; r <= r2; r++) {
      if (sheet.getStyle(r, c).numFmt === TEXT_FORMAT) wb.setInput(sheet, r, c, text, WITHOUT_RECALC)
      else {
        const own = shiftAst(tree, r - home.r1, c - home.c1)
        finishFormula(wb.setFormulaAst(sheet, r, c, own, WITHOUT_RECALC), numFmt)
      }
      wrapLines(sheet, r, c, text)
    }
  }
}

/** Writes a value as if it were typed: texts may become numbers, dates and formulas. */
export function writeCell(sheet: Sheet, r: number, c: number, given: MacroValue, rt: Runtime | null): void {
  const { wb } = sheet
  let value = typeof given === 'number' || typeof given === 'string' ? given : scalar(given, rt)
  if (value instanceof VArray) value = value.data.length === 0 ? EMPTY : scalar(value.data[0], rt)
  if (typeof value === 'number') wb.setValue(sheet, r, c, Number.isFinite(value) ? value : ERR.NUM, WITHOUT_RECALC)
  else if (typeof value === 'string') {
    const text = value
    const cell = parsing(() => wb.setInput(sheet, r, c, text, WITHOUT_RECALC))
    wrapLines(sheet, r, c, text)
    if (cell.formula) finishFormula(cell, resultFormat(sheet, cell.f, { r, c }))
  } else if (value === EMPTY || value === NULLV || value === MISSING || value === null) {
    if (sheet.getCell(r, c)?.hasInput) wb.setLiteral(sheet, r, c, null, null, WITHOUT_RECALC)
  } else if (typeof value === 'boolean' || isErr(value)) wb.setValue(sheet, r, c, value, WITHOUT_RECALC)
  else if (value instanceof VDate) {
    wb.setValue(sheet, r, c, value.v, WITHOUT_RECALC)
    if (hasGeneral(sheet, r, c)) wb.setStyle(sheet, r, c, { numFmt: dateFormat(sheet, r, c, value.v) })
  } else throw fail.mismatch()
}

/** Whether typing a text gives just that text. */
const isPlainText = (text: string): boolean =>
  text !== '' && !text.startsWith('=') && !text.startsWith("'") && parseInput(text).value === text

/**
 * Writes values into a rectangle, row after row. Numbers and plain texts go there at once, the others one by one as if
 * they were typed.
 */
export function writeBlock(sheet: Sheet, rect: Readonly<Rect>, values: readonly MacroValue[], rt: Runtime): void {
  const cols = rect.c2 - rect.c1 + 1
  const typed: number[] = []
  const plain = new Array<CellValue>(values.length)
  const known = new Map<string, boolean>()
  for (let i = 0; i < values.length; i++) {
    const value = values[i]!
    if (typeof value === 'number') plain[i] = value
    else if (typeof value === 'string') {
      let isPlain = known.get(value)
      if (isPlain === undefined) {
        isPlain = isPlainText(value)
        if (known.size < 10_000) known.set(value, isPlain)
      }
      plain[i] = isPlain ? value : null
      if (!isPlain) typed.push(i)
    } else if (value === EMPTY || value === null) plain[i] = null
    else if (typeof value === 'boolean' || isErr(value)) plain[i] = value
    else {
      plain[i] = null
      typed.push(i)
    }
  }
  sheet.wb.later(() => {
    writeValues(sheet, { r: rect.r1, c: rect.c1 }, cols, plain)
    for (const i of typed) writeCell(sheet, rect.r1 + Math.floor(i / cols), rect.c1 + (i % cols), values[i]!, rt)
  })
}

// ---- formats ----

/** More cells than this are not formatted one by one. */
const MOST_FORMATTED = 4_000_000

/** What a format becomes at a cell; undefined leaves the cell alone. */
export type PatchOf = (style: Style, r: number, c: number) => StylePatch | undefined

/** Changes formats of a rectangle; whole rows and columns are formatted as such. */
export function formatCells(sheet: Sheet, rect: Readonly<Rect>, patch: StylePatch | PatchOf): void {
  const isPlain = !isWholeCol(rect) && !isWholeRow(rect)
  if (isPlain && (rect.r2 - rect.r1 + 1) * (rect.c2 - rect.c1 + 1) > MOST_FORMATTED) {
    throw err1004('That range is too big to format cell by cell.')
  }
  if (typeof patch === 'function') {
    new Formatter(sheet, (style, r, c) => {
      const change = patch(style ?? {}, r, c)
      return change ? mergeStyle(style, change) : style
    }).format(rect)
    return
  }
  const known = new Map<Style | undefined, Style | undefined>()
  new Formatter(sheet, style => {
    if (!known.has(style)) known.set(style, mergeStyle(style, patch))
    return known.get(style)
  }).format(rect)
}
