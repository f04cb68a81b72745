// Values and formulas of ranges: single cells, whole blocks to and from arrays, and formulas that are filled.
import { areaOf, ERR, KEY, MAX_COLS, MAX_ROWS } from '../../../core/index.ts'
import { continuingRules } from '../../../edit/lists/continued-rules.ts'
import { writeBetween } from '../../../edit/lists/passed-over.ts'
import { formatValue } from '../../../format/index.ts'
import { fromR1C1, toR1C1 } from '../../../parser/r1c1.ts'
import { cellsIn } from '../../../snapshot/cells.ts'
import type { Rect } from '../../../types.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import {
  EMPTY,
  type MacroResult,
  type MacroValue,
  NULLV,
  type Runtime,
  scalar,
  VArray,
  VbaError,
} from '../../language/index.ts'
import { clipToUsed, fillFormula, readArray, readCell, writeBlock, writeCell } from '../cells.ts'
import { err1004, type Member, type Members, members } from '../model-object.ts'
import type { XRange } from './range.ts'

/** More cells than this are not read or filled at once. */
const MOST_AT_ONCE = 4_000_000
/** Smaller rectangles are written cell by cell. */
const FEW = 16

const WITHOUT_RECALC = { recalc: false }

// ---- reading ----

/**
 * The row where the plain value of a single cell stands while edits of rows wait (see `RowEdits`), or null in a new
 * row; undefined when none wait any more, so that the cell is where the macro says.
 */
function whileEditsWait({ om, sheet, first: { r1, c1 } }: XRange): number | null | undefined {
  if (!om.rowEdits.sheet) return undefined
  const r = om.rowEdits.sheet === sheet ? om.rowEdits.place(r1) : r1
  const cell = r !== null && r < MAX_ROWS ? sheet.getCell(r, c1) : undefined
  if (cell?.hasInput ? !cell.formula : sheet.spillCells.size === 0) return r
  om.settle()
  return undefined
}

/** The value of one cell, or those of the first rectangle as an array. `plain` leaves dates numbers. */
export function readRange(range: XRange, plain: boolean): MacroValue {
  const { om, sheet, first } = range
  const { r1, c1, r2, c2 } = first
  if (r1 === r2 && c1 === c2) {
    const waiting = whileEditsWait(range)
    if (waiting !== undefined) return waiting === null ? EMPTY : readCell(sheet, waiting, c1, plain)
    om.freshFor(sheet, r1, c1)
    return readCell(sheet, r1, c1, plain)
  }
  if (areaOf(first) > MOST_AT_ONCE) throw new VbaError(7, 'Out of memory (that range is too big to read at once)')
  om.fresh()
  return readArray(sheet, first, plain)
}

/** The inputs of one cell or of the first rectangle; `asShown` gives formulas in another notation. */
function readInputs({ sheet, first }: XRange, asShown: (text: string, r: number, c: number) => string): MacroValue {
  const { r1, c1, r2, c2 } = first
  const inputAt = (r: number, c: number): string => {
    const cell = sheet.getCell(r, c)
    if (!cell?.hasInput) {
      // Part of a spilled array: it shows that array's formula in other places, and its value here.
      const value = sheet.spillCells.size > 0 ? sheet.getValue(r, c) : null
      return value === null ? '' : String(value)
    }
    const input = cell.input ?? ''
    return cell.formula ? asShown(input, r, c) : input
  }
  if (r1 === r2 && c1 === c2) return inputAt(r1, c1)
  if (areaOf(first) > 50_000_000) throw new VbaError(7, 'Out of memory')
  const rows = r2 - r1 + 1
  const array = new VArray(
    [
      [1, rows],
      [1, c2 - c1 + 1],
    ],
    '',
  )
  const data = array.own()
  const used = sheet.usedBounds()
  for (let c = c1; c <= Math.min(c2, used.c2); c++) {
    for (let r = r1; r <= Math.min(r2, used.r2); r++) data[(c - c1) * rows + r - r1] = inputAt(r, c)
  }
  return array
}

// ---- writing ----

export type WriteKind = 'value' | 'formula' | 'r1c1'

/** Writes one value into every cell of a rectangle. */
function fillValue(sheet: Sheet, area: Readonly<Rect>, value: MacroValue, home: Readonly<Rect>, rt: Runtime): void {
  const { r1, c1, r2, c2 } = area
  if (r1 === r2 && c1 === c2 && r1 === home.r1 && c1 === home.c1) {
    writeCell(sheet, r1, c1, value, rt)
    return
  }
  if (value === EMPTY || value === NULLV || value === null || value === '') {
    clearInputs(sheet, area)
    return
  }
  const size = areaOf(area)
  if (size > MOST_AT_ONCE) throw err1004('That range is too big to fill cell by cell.')
  if (typeof value === 'string' && value.startsWith('=') && value.length > 1) {
    fillFormula(sheet, area, value, home)
  } else writeBlock(sheet, area, new Array<MacroValue>(size).fill(value), rt)
}

/** Empties cells; their formats, notes and links stay. */
export function clearInputs(sheet: Sheet, area: Readonly<Rect>): void {
  for (const cell of cellsIn(sheet, clipToUsed(sheet, area))) {
    if (cell.hasInput) sheet.wb.setLiteral(sheet, cell.r, cell.c, null, null, WITHOUT_RECALC)
  }
}

/** Writes an array into a rectangle. A single row goes into every row; what the array doesn't reach becomes #N/A. */
function writeArray(sheet: Sheet, area: Readonly<Rect>, array: VArray, kind: WriteKind, rt: Runtime): void {
  const size = areaOf(area)
  if (size > MOST_AT_ONCE) throw err1004('That range is too big to fill cell by cell.')
  const { r1, c1, r2, c2 } = area
  const source = array.dims === 1 ? [array.data] : array.rows2D()
  const values: MacroValue[] = new Array(size)
  let i = 0
  for (let r = r1; r <= r2; r++) {
    const row = source.length === 1 ? source[0]! : source[r - r1]
    for (let c = c1; c <= c2; c++) {
      const value = row?.[c - c1]
      const isFormula = kind === 'r1c1' && typeof value === 'string'
      values[i++] = value === undefined ? ERR.NA : isFormula ? fromR1C1(value, r, c, true) : value
    }
  }
  if (size < FEW) {
    for (const [at, value] of values.entries()) {
      writeCell(sheet, r1 + Math.floor(at / (c2 - c1 + 1)), c1 + (at % (c2 - c1 + 1)), value, rt)
    }
  } else writeBlock(sheet, area, values, rt)
}

/** Assigns to Value, Formula or FormulaR1C1. A range that is assigned gives its values. */
export function writeRange(range: XRange, given: MacroValue, kind: WriteKind, rt: Runtime): MacroResult {
  range.om.settle()
  const { sheet, areas } = range
  const plain = given instanceof VArray ? given : scalar(given, rt)
  const value = typeof plain === 'string' && plain.startsWith('=') ? range.om.local(plain) : plain
  const [home] = areas
  const write = (area: Readonly<Rect>): void => {
    if (value instanceof VArray) writeArray(sheet, area, value, kind, rt)
    else if (kind === 'r1c1' && typeof value === 'string') {
      // Read for the last cell: what lies above or left of it may be off the sheet for the first one.
      const r = area.r2 < MAX_ROWS - 1 ? area.r2 : area.r1
      const c = area.c2 < MAX_COLS - 1 ? area.c2 : area.c1
      fillValue(sheet, area, fromR1C1(value, r, c, true), { r1: r, c1: c, r2: r, c2: c }, rt)
    } else fillValue(sheet, area, value, home!, rt)
  }
  for (const area of areas) writeBetween(sheet, area, () => continuingRules(sheet, area, () => write(area)))
  return range.entered()
}

/** What only R1C1 notation has: distances in brackets, and cells by their numbers. C2:C5 and R2 are cells, too. */
const R1C1 = /(?<![\w.$])(?:R(?:\d+|\[-?\d+\])?C(?:\d+|\[-?\d+\])?(?![\w.(])|[RC]\[-?\d+\])/i

/** Writes an array formula: it stands in the first cell and fills the others itself. Both notations are taken. */
function writeArrayFormula(range: XRange, given: MacroValue, rt: Runtime): MacroResult {
  const { sheet, first } = range
  for (const area of range.areas) clearInputs(sheet, area)
  const plain = scalar(given, rt)
  const value = typeof plain === 'string' ? range.om.local(plain) : plain
  const isR1C1 = typeof value === 'string' && R1C1.test(value.replace(/"[^"]*"|'[^']*'/g, ''))
  const text = isR1C1 ? fromR1C1(value, first.r1, first.c1, true) : value
  writeCell(sheet, first.r1, first.c1, text, rt)
  return range.entered()
}

/** True when all cells hold formulas, False when none does, Null when some do. */
function hasFormula(range: XRange): MacroValue {
  const { sheet, areas } = range
  let formulas = 0
  let cells = 0
  for (const area of areas) {
    const used = clipToUsed(sheet, area)
    cells += areaOf(used)
    formulas += cellsIn(sheet, used).filter(cell => cell.formula).length
  }
  return formulas === 0 ? false : formulas === cells ? true : NULLV
}

function textOf(range: XRange): string {
  const { om, sheet, first } = range
  const { r1, c1 } = first
  const waiting = whileEditsWait(range)
  if (waiting === undefined) om.fresh()
  const r = waiting === undefined ? r1 : waiting
  const value = r === null ? null : sheet.getValue(r, c1)
  return r === null || value === null ? '' : formatValue(value, sheet.getStyle(r, c1).numFmt).text
}

const value: Member<XRange> = {
  // Value takes an argument that says how dates and money come; it changes nothing here.
  call: range => readRange(range, false),
  write: (range, v, rt) => writeRange(range, v, 'value', rt),
}
const formula: Member<XRange> = {
  read: range => readInputs(range, text => text),
  write: (range, v, rt) => writeRange(range, v, 'formula', rt),
}
const formulaR1C1: Member<XRange> = {
  read: range => readInputs(range, toR1C1),
  write: (range, v, rt) => writeRange(range, v, 'r1c1', rt),
}

export const VALUES: Members<XRange> = members<XRange>({
  value,
  value2: {
    read: range => readRange(range, true),
    write: (range, v, rt) => writeRange(range, v, 'value', rt),
  },
  formula,
  formula2: formula,
  formulalocal: formula,
  formular1c1: formulaR1C1,
  formular1c1local: formulaR1C1,
  formula2r1c1: formulaR1C1,
  formulaarray: { read: range => readInputs(range, text => text), write: writeArrayFormula },
  text: { read: textOf },
  prefixcharacter: {
    read: ({ sheet, first }) => (sheet.getCell(first.r1, first.c1)?.input?.startsWith("'") ? "'" : ''),
  },
  hasformula: { read: hasFormula },
  hasarray: { read: ({ sheet, first }) => sheet.spillOwnerAt(first.r1, first.c1) !== null },
  hasspill: { read: ({ sheet, first }) => sheet.spills.has(KEY(first.r1, first.c1)) },
})
