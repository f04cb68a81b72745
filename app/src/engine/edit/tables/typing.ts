// What typing does to tables: a header renames its column, a formula fills its column, an entry in an emptied record
// brings the formulas back, and one right below or beside a table makes it grow.
import { isErr, KEY } from '../../core/index.ts'
import { areaOf } from '../../core/rects.ts'
import { parse, print, shiftAst } from '../../parser/index.ts'
import { dataR1, dataR2, inTable, uniqueColumnNames } from '../../tables/index.ts'
import type { Node, Table } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { adoptFormat, resultFormat } from '../../workbook/result-format.ts'
import type { CellAt, CellPos } from '../../workbook/selection.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { nextShownCol, nextShownRow, previousShownCol, previousShownRow } from '../../workbook/shown.ts'
import { headerNumber, writeHeader } from '../../workbook/table-operations.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { goesOnFrom, hasNothingBefore } from '../lists/shared-formulas.ts'
import { readsOwnColumn, saysOnlyTotal } from '../lists/totals.ts'
import { fillRecords } from './calculated.ts'
import { completeRecords, isEmptied, mayHave, tableTaking } from './growing.ts'

const WITHOUT_RECALC = { recalc: false }

/** What a typed entry means for a table beside its cell. */
export interface TableEditPlan {
  kind: 'header' | 'calc' | 'record' | 'growRow' | 'growCol'
  t: Table
  /** Column of the table. */
  i?: number
  /** How much the entry may change. */
  scope: 'workbook' | 'sheet'
  /** The cell's formula before, as it would read in the first data row. */
  prev?: string
}

/**
 * The cell that Tab leads to from the last column of a record, or Shift+Tab from its first: where the next record
 * begins, or the one before ends. After the last record that is the blank row below, which an entry adds to the
 * table. Null elsewhere.
 */
export function besideRecord(sheet: Sheet, { r, c }: CellPos, by: number): CellPos | null {
  const table = sheet.tables.find(t => inTable(t, r, c))
  if (!table || r < dataR1(table) || r > dataR2(table)) return null
  const { totals } = table
  const [c1, c2] = [nextShownCol(sheet, table.c1), previousShownCol(sheet, table.c2)]
  if (c !== (by > 0 ? c2 : c1)) return null
  if (by < 0) {
    const before = previousShownRow(sheet, r - 1)
    return before >= dataR1(table) ? { r: before, c: c2 } : null
  }
  const next = nextShownRow(sheet, r + 1)
  if (next <= dataR2(table)) return { r: next, c: c1 }
  const below = { r1: next, c1: table.c1, r2: next, c2: table.c2 }
  const isNew = !totals && next === table.r2 + 1 && mayHave(sheet, table, below) && sheet.iterValues(below).length === 0
  return isNew ? { r: next, c: c1 } : null
}

/** What typing a text into a cell does to a table; null when it does nothing. */
export function planEntry(wb: Workbook, { uid, r, c }: CellAt, text: string): TableEditPlan | null {
  const sheet = wb.sheetByUid(uid)
  if (!sheet) return null
  const around = sheet.tables.find(t => inTable(t, r, c))
  if (around) {
    const i = c - around.c1
    if (around.header && r === around.r1) return { kind: 'header', t: around, i, scope: 'workbook' }
    if (text === '' || r > dataR2(around)) return null
    if (text.startsWith('=')) return { kind: 'calc', t: around, i, scope: 'sheet' }
    return isEmptied(sheet, around, r, r) ? { kind: 'record', t: around, scope: 'sheet' } : null
  }
  if (text === '') return null
  const taking = tableTaking(sheet, { r1: r, c1: c, r2: r, c2: c })
  if (!taking || taking.moves) return null
  const { table: t, rows } = taking
  if (rows > 0) return isTotalText(sheet, t, c, text) ? null : { kind: 'growRow', t, scope: 'sheet' }
  // A formula beside the headers would have to become a name.
  const isHeaderComputed = t.header && (r === t.r1 ? text.startsWith('=') : sheet.getCell(t.r1, c)?.isFormula)
  return isHeaderComputed ? null : { kind: 'growCol', t, scope: 'sheet' }
}

/** Whether what is typed right below a table sums up its records. */
function isTotalText(sheet: Sheet, { c1 }: Table, c: number, text: string): boolean {
  if (!text.startsWith('=')) return c === c1 && saysOnlyTotal(text)
  try {
    return readsOwnColumn(sheet, c, parse(text))
  } catch {
    return false
  }
}

/** A formula as it would read in the first data row: formulas that fill a column are the same there. */
const inFirstRow = (table: Table, r: number, formula: Node): string => print(shiftAst(formula, dataR1(table) - r, 0))

/** Whether the other data cells of a column hold one formula, or nothing where `blanks` may stay. */
function holdsOnly(sheet: Sheet, table: Table, c: number, skipped: number, formula: string, blanks: boolean): boolean {
  const same = new Set<Cell['formula']>()
  for (let r = dataR1(table); r <= dataR2(table); r++) {
    if (r === skipped) continue
    const cell = sheet.getCell(r, c)
    if (!cell?.hasInput && blanks) continue
    const own = cell?.formula
    if (!own) return false
    // The cells of a column share their formula.
    if (same.has(own)) continue
    if (inFirstRow(table, r, own.treeAt(r)) !== formula) return false
    same.add(own)
  }
  return true
}

/**
 * Whether a record begins otherwise than a formula goes on that was typed below it: a balance has nothing to go on from
 * there, and what was used since the last reading of a meter would read the headings.
 */
function beginsOtherwise(sheet: Sheet, table: Table, row: number, { r, c, f }: Cell): boolean {
  const first = dataR1(table)
  if (row >= r || !f) return false
  const own = row === first ? sheet.getCell(row, c)?.f : null
  const isOpening = !!own && goesOnFrom(f, r - 1) && !goesOnFrom(own, row - 1)
  return isOpening || hasNothingBefore(sheet, { r, tree: f }, row, c, first)
}

/** Fills the column of a formula that was typed, unless the column holds something else. */
function fillColumn(sheet: Sheet, table: Table, { i = 0, prev }: TableEditPlan, r: number, c: number): void {
  const cell = sheet.getCell(r, c)
  const formula = cell?.f
  if (!formula || !holdsOnly(sheet, table, c, r, prev ?? inFirstRow(table, r, formula), true)) return
  // Only now does it know the table around it.
  adoptFormat(sheet, r, c)
  table.columns[i]!.calc = true
  const { numFmt = null } = sheet.getStyle(r, c)
  const other = dataR1(table) === r ? r + 1 : dataR1(table)
  /** The format that the others have from the formula before. */
  const taken = resultFormat(sheet, sheet.getCell(other, c)?.f, { r: other, c })
  for (let row = dataR1(table); row <= dataR2(table); row++) {
    if (row === r || beginsOtherwise(sheet, table, row, cell)) continue
    sheet.wb.setFormulaAst(sheet, row, c, shiftAst(formula, row - r, 0), WITHOUT_RECALC)
    const { numFmt: own = null } = sheet.getStyle(row, c)
    if (own !== numFmt && (own === null || own === taken)) sheet.wb.setStyle(sheet, row, c, { numFmt })
  }
}

/** What a header cell says. */
function headerOf(sheet: Sheet, r: number, c: number): string {
  const value = sheet.getValue(r, c)
  if (typeof value === 'number') return headerNumber(sheet, r, c, value)
  return value === null ? '' : isErr(value) ? value.code : typeof value === 'boolean' ? String(value) : value
}

/** Names a column by a text, with a number behind it when another column has that name. */
function nameColumn(sheet: Sheet, table: Table, i: number, text: string): void {
  const { wb } = sheet
  const others = table.columns.filter((_, at) => at !== i).map(({ name }) => name)
  const name = text.trim() === '' ? `Column${i + 1}` : text
  const free = uniqueColumnNames([...others, name]).at(-1)!
  const c = table.c1 + i
  if (sheet.getCell(table.r1, c)?.isFormula || sheet.getValue(table.r1, c) !== free) {
    writeHeader(sheet, table.r1, c, free)
  }
  if (table.columns[i]!.name !== free) wb.renameTableColumn(table, i, free)
}

/** Carries a plan out after the text was stored, inside the same step. */
export function followEntry(wb: Workbook, plan: TableEditPlan, { uid, r, c }: CellAt): void {
  const sheet = wb.sheetByUid(uid)
  const table = sheet?.tables.find(({ name }) => name === plan.t.name)
  if (!sheet || !table) return
  // A table has no room for arrays.
  const array = sheet.spills.get(KEY(r, c))
  if (array && areaOf(array) > 1 && (plan.kind === 'growRow' || plan.kind === 'growCol')) return
  if (plan.kind === 'header') nameColumn(sheet, table, plan.i ?? 0, headerOf(sheet, r, c))
  else if (plan.kind === 'calc') fillColumn(sheet, table, plan, r, c)
  else if (plan.kind === 'record') fillRecords(sheet, table, r, 1)
  else if (plan.kind === 'growCol') {
    wb.resizeTable(sheet, table, { ...table, c2: table.c2 + 1 })
    if (r >= dataR1(table) && r <= dataR2(table)) fillColumn(sheet, table, { ...plan, i: c - table.c1 }, r, c)
  } else {
    wb.resizeTable(sheet, table, { ...table, r2: table.r2 + 1 })
    completeRecords(sheet, table, table.r2, 1)
  }
}

/**
 * Whether a header cell of a sheet's tables shows a result for now: a formula was written
 * there, or an array reaches it.
 */
export const hasCalculatedHeaders = (sheet: Sheet): boolean =>
  sheet.tables.some(({ header, r1, c1, columns }) => {
    const isCalculated = (_: unknown, i: number): boolean => {
      const cell = sheet.getCell(r1, c1 + i)
      return !cell?.hasInput || cell.isFormula
    }
    return header && columns.some(isCalculated)
  })

/** Has header cells and column names agree: a changed header names its column, a cleared one gets the name back. */
export function syncHeaders(sheet: Sheet): void {
  for (const table of sheet.tables) {
    if (!table.header) continue
    const { r1, c1, columns } = table
    const changed = [...columns.keys()].filter(i => sheet.getValue(r1, c1 + i) !== columns[i]!.name)
    if (changed.length === 0) continue
    const texts = changed.map(i => {
      const text = isErr(sheet.getValue(r1, c1 + i)) ? '' : headerOf(sheet, r1, c1 + i)
      return text === '' ? columns[i]!.name : text
    })
    // Names that move on by a column are free for the next one.
    if (changed.length > 1) for (const i of changed) sheet.wb.renameTableColumn(table, i, `\u0001${i}`)
    for (const [at, i] of changed.entries()) nameColumn(sheet, table, i, texts[at]!)
  }
}
