// What the columns of a table calculate, and how new and moved records come to it.
import { MAX_ROWS, numbersFrom } from '../../core/index.ts'
import { isBroken, isSameDown, mapRefs, someNode } from '../../parser/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import { dataR1, dataR2 } from '../../tables/index.ts'
import type { Node, Rect, Table } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { commonStyle } from '../../workbook/style.ts'
import { holdsRecordsOf } from '../../workbook/table-size.ts'
import { continueFormula } from '../lists/continuing.ts'
import { firstRecord, isTotalRow, listBesideTables } from '../lists/list.ts'
import {
  asIn,
  type Columns,
  calculatedIn,
  formulaIn,
  goesOnFrom,
  goingOnOfTwo,
  isAlike,
  isChained,
  type Known,
  type ListRows,
  refsOf,
  sharedFormula,
  writeFormula,
} from '../lists/shared-formulas.ts'

/** All records of a table, asked for what they share. Blank ones at its end, which may just have come, say nothing. */
function allOf(sheet: Sheet, { c1, c2, ...table }: Table): ListRows {
  const [first, end] = [dataR1(table), dataR2(table)]
  const last = sheet.filled().span({ r1: first, c1, r2: end, c2 })?.r2 ?? end
  return { at: last + 1, count: 0, first, last, isTable: true }
}

/** What the records of a table calculate in a column, as one of them has it; null where people type. */
export function columnFormula(sheet: Sheet, table: Table, i: number): Known | null {
  const [rows, c] = [allOf(sheet, table), table.c1 + i]
  // A balance stays one, however many of its records have a correction.
  const isCalculated = table.columns[i]!.calc || isChained(sheet, rows, c)
  return (isCalculated ? calculatedIn : sharedFormula)(sheet, rows, c)
}

/**
 * Whether the records of a table calculate alike in a column; an only one speaks for all. The first one may begin
 * otherwise than the others go on, as that of a balance does.
 */
export function calculatesAlike(sheet: Sheet, table: Table, i: number): boolean {
  const { first, last } = allOf(sheet, table)
  const c = table.c1 + i
  const tree = formulaIn(sheet, first, c)
  if (first === last) return tree !== null
  const known = columnFormula(sheet, table, i)
  if (!known) return false
  const goesOn = goesOnFrom(known.tree, known.r - 1) && goesOnFrom(known.tree, known.r)
  return goesOn || (tree !== null && isAlike(known, { r: first, tree }))
}

/** The formula of a calculated column as its first record has it, or would have it; null without any. */
export function calculatedFormula(sheet: Sheet, table: Table, i: number): Node | null {
  const known = calculatedIn(sheet, allOf(sheet, table), table.c1 + i)
  return known && asIn(known, dataR1(table))
}

/**
 * What each record of a table calculates, by column, as the first one has it or would have it. Null where people type,
 * and where the first record begins otherwise than the others go on.
 */
export function openingFormulas(sheet: Sheet, table: Table): (Node | null)[] {
  const rows = allOf(sheet, table)
  const { first, last } = rows
  return table.columns.map(({ calc }, i) => {
    const c = table.c1 + i
    const known = (calc || first === last ? calculatedIn : sharedFormula)(sheet, rows, c)
    if (!known) return null
    const own = formulaIn(sheet, first, c)
    if (own) return isAlike(known, { r: first, tree: own }) ? own : null
    const tree = asIn(known, first)
    const readsAbove = (node: Node): boolean =>
      node.t === 'ref' && node.kind !== 'cols' && !node.deleted && !node.ar1 && node.r1 < first
    return someNode(tree, readsAbove) ? null : tree
  })
}

/**
 * Leaves one row of a table that is about to lose all its records with nothing but their formulas. Call what it returns
 * when the records are gone: formulas that read some of them by their distance do so again.
 */
export function emptyRecord(sheet: Sheet, table: Table, r: number, formulas: readonly (Node | null)[]): () => void {
  const { wb } = sheet
  const first = dataR1(table)
  const write = (row: number, i: number, tree: Node): void =>
    writeFormula(sheet, row, table.c1 + i, asIn({ r: first, tree }, row))
  for (const [i, tree] of formulas.entries()) {
    if (tree) write(r, i, tree)
    else if (sheet.getCell(r, table.c1 + i)) wb.setInput(sheet, r, table.c1 + i, null, { recalc: false })
  }
  return () => {
    for (const [i, tree] of formulas.entries()) {
      const now = tree && formulaIn(sheet, dataR1(table), table.c1 + i)
      if (now && isBroken(now) && !isBroken(tree)) write(dataR1(table), i, tree)
    }
  }
}

/**
 * Gives the blank cells of new records, which may have been inserted, the formulas of the table's calculated columns.
 */
export function fillRecords(sheet: Sheet, table: Table, r: number, count: number, isInserted = false): void {
  const [first, last] = [dataR1(table), dataR2(table)]
  const rows = { at: r, count, first, last, c1: table.c1, c2: table.c2, isInserted, isTable: true }
  const isSecond = last - first + 1 - count === 1
  for (const [i, { calc }] of table.columns.entries()) {
    const c = table.c1 + i
    const isKnown = calc || (isSecond && calc !== false) || goingOnOfTwo(sheet, rows, c) !== null
    continueFormula(sheet, rows, c, isKnown)
  }
}

/** Gives rows below a table the formats that its last rows share, before something is written there. */
export function continueFormats(sheet: Sheet, table: Table, rows = 1): void {
  const { c1, c2 } = table
  const last = dataR2(table)
  for (let c = c1; c <= c2; c++) {
    const own = sheet.getCell(last, c)?.style
    const style = last === dataR1(table) ? own : commonStyle(own, sheet.getCell(last - 1, c)?.style)
    if (!style) continue
    for (let r = last + 1; r <= last + rows; r++) {
      if (!sheet.getCell(r, c)?.style) sheet.wb.setStyleObj(sheet, r, c, style)
    }
  }
}

/** A formula with the lists that it reads taken to the end of the sheet, whatever rows they have. */
const readingAll = (tree: Node): Node =>
  mapRefs(tree, ref =>
    ref.deleted || (ref.r1 === ref.r2 && ref.ar1 === ref.ar2) ? ref : { ...ref, r1: 0, r2: MAX_ROWS - 1 },
  )

/** Whether all that a formula reads of other rows are fixed ones, and those from a fixed one up to its own. */
const readsUpToOwn = (tree: Node, r: number): boolean =>
  refsOf(tree).every(({ kind, ar1, ar2, r1, r2 }) => kind === 'cols' || (ar2 ? ar1 : r2 === r && (ar1 || r1 === r)))

/** The list around some whole records of it that were moved there; null for all other cells. */
export function listOfMoved(sheet: Sheet, area: Rect): (ListRows & Columns) | null {
  const { r1, c1, r2, c2 } = area
  const moved = { at: r1, count: r2 - r1 + 1 }
  const table = sheet.tables.find(own => holdsRecordsOf(own, area))
  if (table) return { ...moved, first: dataR1(table), last: dataR2(table), c1: table.c1, c2: table.c2, isTable: true }
  // Formulas that moved by themselves read what they read.
  const list =
    c1 < c2 && cellsIn(sheet, area).some(({ isFormula }) => isFormula) ? listBesideTables(sheet, r1, c1) : null
  const isWhole = list && list.c1 >= c1 && list.c2 <= c2 && r1 > list.r1 && r2 <= list.r2
  return isWhole && !isTotalRow(sheet, r2, list)
    ? { ...moved, first: firstRecord(list), last: list.r2, c1: list.c1, c2: list.c2 }
    : null
}

/**
 * Records that were moved into a list, or within it, still read it as far as it went for them before: their rank, their
 * share or all so far would be that of another place. They get the formulas of its columns again, where nothing else
 * differs.
 */
export function settleRecords(sheet: Sheet, area: Rect): void {
  const list = listOfMoved(sheet, area)
  if (!list) return
  for (const c of numbersFrom(list.c1, list.c2)) {
    const known = sharedFormula(sheet, list, c)
    for (let r = area.r1; known && r <= area.r2; r++) {
      const tree = formulaIn(sheet, r, c)
      if (!tree || isAlike(known, { r, tree })) continue
      const usual = asIn(known, r)
      // Beside a table the records around may not have their new formulas yet where they read each other.
      if (!list.isTable && !readsUpToOwn(usual, r)) continue
      if (!isSameDown(readingAll(usual), readingAll(tree), 0)) continue
      writeFormula(sheet, r, c, usual)
    }
  }
}
