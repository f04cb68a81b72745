// What changes places when a list is sorted, and what stays. Whole records move, but a formula that goes on from
// the record above keeps its place, so that a balance runs in the new order, and so do the results of arrays. A
// date that is a day after that of another record is its own record's, though, and goes along, and so does what was
// pointed at other records one by one, or compares a record with that of last year. Rows that sum up others stay between
// their groups.
import { addr, numbersFrom, rangeToString } from '../../core/index.ts'
import { overlaps, sharedPart } from '../../core/rects.ts'
import { showsDays, showsTimes } from '../../format/index.ts'
import { someNode } from '../../parser/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { CellValue, Node, Rect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import type { Formula } from '../../workbook/formula.ts'
import { sheetOf } from '../../workbook/formula-references.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { areOwnValues, type Readers, type Reading, readersIn } from '../lists/own-values.ts'
import { refsOf } from '../lists/shared-formulas.ts'
import { formulaColumns, isSum, lastTotal, readHere, repeats, summaryRows, tellsOfRecords } from '../lists/totals.ts'
import { compareNamesakes } from '../readers/by-place.ts'
import { readInRow } from '../readers/in-row.ts'

export interface SortPlan {
  /** Rows that change places among each other, list by list. */
  groups: readonly (readonly number[])[]
  /** Columns whose contents keep their places. Formats and notes go with the records all the same. */
  kept: ReadonlySet<number>
  /** Columns that go along, and whose formulas read the same records afterwards. */
  linked: ReadonlySet<number>
}

// ---- formulas that go on from the record above ----

/** What most records of a column read of others, if they do it alike; null when not. */
function runningIn(sheet: Sheet, c: number, { r1, r2 }: Rect, readers: Readers): Reading | null {
  let running: Reading | null = null
  let count = 0
  sheet.cells.eachDown(c, r1, r2, cell => {
    const reading = cell.formula && readers.get(cell.formula)
    // Of two records only one has it.
    if (!reading || !(r2 - r1 < 2 || repeats(cell, -1) || repeats(cell, 1))) return
    running = reading
    count++
  })
  return count * 2 >= r2 - r1 ? running : null
}

/** Whether a cell has a value that a balance begins with: a number that comes from no entry of its own record. */
function isOpening({ sheet, r, c, f }: Cell): boolean {
  if (typeof sheet.getValue(r, c) !== 'number') return false
  const isOwn = (node: Node): boolean =>
    node.t === 'sref' || (node.t === 'ref' && sheetOf(node, sheet) === sheet && node.r1 <= r && node.r2 >= r)
  return !f || !someNode(f, isOwn)
}

// ---- formulas that were pointed at other records ----

/** A cell that a formula reads of another record: how many rows further down it stands, and in which column. */
interface Other {
  readonly down: number
  readonly c: number
}

/** What a formula reads of rows above or below its own, one by one; null when it also reads ranges of them. */
function othersRead({ tree, r }: Formula, { c1, c2 }: Rect): readonly Other[] | null {
  const others: Other[] = []
  for (const ref of refsOf(tree)) {
    if (ref.deleted || ref.sheet !== undefined || ref.kind === 'cols' || (ref.ar1 && ref.ar2)) continue
    if (ref.r1 !== ref.r2) return null
    if (ref.r1 !== r && ref.c1 >= c1 && ref.c1 <= c2) others.push({ down: ref.r1 - r, c: ref.c1 })
  }
  return others
}

/**
 * Whether a record begins on the day or at the time when another one ends, which is calculated from when that began. The
 * date of the last visit is none of its own.
 */
function isPlanned(sheet: Sheet, r: number, c: number, others: readonly Other[]): boolean {
  const { numFmt } = sheet.getStyle(r, c)
  if (!showsDays(numFmt) && !showsTimes(numFmt)) return false
  return others.some(({ down, c: column }) => {
    const end = sheet.getCell(r + down, column)
    return !!end?.isFormula && readInRow(end).some(({ c1, c2 }) => c1 <= c && c <= c2)
  })
}

/**
 * Whether the formulas of a column mean the very records that they read, and not whatever stands above: a task or a talk
 * begins when another one ends, a car leaves with the mileage of its last trip. They stand at several distances and pass
 * over records that have such a value, too, or the column begins several times once these are sorted. A balance passes
 * over others at most by mistake, and what was typed into it is a correction.
 */
function isPointed(sheet: Sheet, c: number, records: Rect, readers: Readers): boolean {
  const read = new Map([...readers.keys()].map(formula => [formula, othersRead(formula, records)]))
  if ([...read.values()].includes(null)) return false
  const isBalance = [...readers.values()].some(({ own }) => own)
  const distances = new Set<number>()
  let count = 0
  let passing = 0
  let planned = 0
  let beginnings = 0
  /** Many cells share a formula: that of the first record may read the headings. */
  const amongRecords = (others: readonly Other[], r: number): readonly Other[] => {
    const isRecord = ({ down }: Other): boolean => r + down >= records.r1 && r + down <= records.r2
    return others.every(isRecord) ? others : others.filter(isRecord)
  }
  sheet.cells.eachDown(c, records.r1, records.r2, ({ r, formula }) => {
    const others = amongRecords((formula && read.get(formula)) ?? [], r)
    if (others.length === 0) {
      const begins = !isBalance || (formula && refsOf(formula.tree).length > 0)
      if (begins && typeof sheet.getValue(r, c) === 'number') beginnings++
      return
    }
    // It only matters whether all are planned.
    const wereAllPlanned = planned === count
    count++
    if (wereAllPlanned && isPlanned(sheet, r, c, others)) planned++
    const passesOver = ({ down, c: column }: Other): boolean =>
      Math.abs(down) > 1 && sheet.getValue(r + Math.sign(down), column) !== null
    if (others.some(passesOver)) passing++
    for (const { down } of others) distances.add(down)
  })
  if (count === 0) return false
  if (beginnings > 1 || planned === count) return true
  if (distances.size < 2) return false
  return isBalance ? passing * 4 >= count : passing > 0 || new Set([...distances].map(Math.sign)).size > 1
}

/** Whether the formulas of a column mean the records that they read, wherever these stand. */
const meansOthers = (sheet: Sheet, c: number, records: Rect, readers: Readers, by: readonly number[]): boolean =>
  areOwnValues(sheet, c, records, readers, by.includes(c)) ||
  compareNamesakes(sheet, c, records) ||
  isPointed(sheet, c, records, readers)

// ---- arrays ----

const isTall = ({ r1, r2 }: Rect): boolean => r2 > r1

/** The results of arrays that reach over several rows of some cells. */
const arraysIn = (sheet: Sheet, area: Rect): Rect[] =>
  [...sheet.spills.values()].filter(spill => isTall(spill) && overlaps(spill, area))

// ---- the plan ----

/** Records that change places, without what a filter hides. */
const movingRows = (sheet: Sheet, r1: number, r2: number): number[] =>
  numbersFrom(r1, r2).filter(r => !sheet.isRowFiltered(r))

/** Whether a row has only a text, such as the name of a chapter. */
function isTitle(sheet: Sheet, r: number, { c1, c2 }: Rect): boolean {
  let filled = 0
  for (const _ of sheet.iterValues({ r1: r, c1, r2: r, c2 })) filled++
  return filled < 2 && c1 < c2
}

/** The rows of typed texts right above what a total of a list adds up: the headings of other lists, which begin there. */
function headingsAmong(sheet: Sheet, records: Rect, summaries: readonly number[]): number[] {
  const { c1, c2 } = records
  const isWord = ([r, c, value]: readonly [number, number, CellValue]): boolean =>
    typeof value === 'string' && !sheet.getCell(r, c)?.isFormula
  const isHeading = (r: number, c: number): boolean =>
    r >= records.r1 && sheet.getValue(r, c) !== null && sheet.iterValues({ r1: r, c1, r2: r, c2 }).every(isWord)
  const totals = [...summaries, ...numbersFrom(records.r2 + 1, lastTotal(sheet, records))]
  return totals
    .flatMap(r => cellsIn(sheet, { r1: r, c1, r2: r, c2 }).filter(({ f }) => f !== null && isSum(f)))
    .flatMap(cell => readHere(cell).flatMap(({ r1 }) => (isHeading(r1 - 1, cell.c) ? r1 - 1 : [])))
}

/** The records between rows that sum up others or tell of one, and below headings and names of chapters. */
function groupsBetween(sheet: Sheet, records: Rect, summaries: readonly number[]): number[][] {
  const groups: number[][] = [[]]
  const isApart = new Set([...summaries, ...headingsAmong(sheet, records, summaries)])
  for (const r of numbersFrom(records.r1, records.r2)) {
    if (isApart.has(r) || isTitle(sheet, r, records) || tellsOfRecords(sheet, r, records)) groups.push([])
    else if (!sheet.isRowFiltered(r)) groups.at(-1)!.push(r)
  }
  return groups.filter(group => group.length > 0)
}

/**
 * How the records of a list are sorted by some columns; `inGroups` has them stay between the rows that sum up others.
 */
export function planSort(sheet: Sheet, records: Rect, inGroups: boolean, by: readonly number[] = []): SortPlan {
  const { r1, c1, r2, c2 } = records
  const filled = arraysIn(sheet, records).flatMap(area => sharedPart(area, records))
  const kept = new Set(filled.flatMap(area => numbersFrom(area.c1, area.c2)))
  const linked = new Set<number>()
  // The first record stays on top when the formulas of a column go on from its value.
  let isOpened = false
  for (const c of formulaColumns(sheet, records)) {
    const readers = kept.has(c) ? null : readersIn(sheet, c, records)
    if (!readers?.size) continue
    const running = meansOthers(sheet, c, records, readers, by) ? null : runningIn(sheet, c, records, readers)
    if (!running) {
      linked.add(c)
      continue
    }
    kept.add(c)
    // Numbers that only count go on from whatever stands first.
    const first = sheet.getCell(r1, c)
    if (running.own && first && isOpening(first)) isOpened = true
  }
  const area = isOpened ? { r1: r1 + 1, c1, r2, c2 } : records
  const groups = inGroups ? groupsBetween(sheet, area, summaryRows(sheet, area)) : [movingRows(sheet, area.r1, area.r2)]
  return { groups, kept, linked }
}

/** Why the records of a list can't be sorted by some columns, as a sentence; null when they can. */
export function sortProblem(sheet: Sheet, records: Rect, by: readonly number[]): string | null {
  const columns = sheet.filled().columnsIn(records)
  const arrays = arraysIn(sheet, records)
  const arrayAt = (c: number): Rect | undefined => arrays.find(area => area.c1 <= c && c <= area.c2)
  const moving = columns.filter(c => !arrayAt(c))
  const array = by.map(arrayAt).find(area => area && !readsColumns(sheet, area, moving))
  if (array ?? (columns.length > 0 && moving.length === 0)) {
    const { r1, c1 } = array ?? arrays[0]!
    return `A formula in ${addr(r1, c1)} gives these values, so they can't be sorted here. Put SORT around the formula: =SORT(...).`
  }
  const table = sheet.tables.find(own => own.header && overlaps({ ...own, r2: own.r1 }, records))
  if (table) return `This would sort the headings of the table ${table.name}, too. Select only the rows to sort.`
  return mergeProblem(sheet, records)
}

/** Whether the formula of an array reads some columns, row by row, so that its results follow when these are sorted. */
function readsColumns(sheet: Sheet, { r1, c1, r2 }: Rect, columns: readonly number[]): boolean {
  const tree = sheet.getCell(r1, c1)?.f
  const isRead = (c: number): boolean =>
    !!tree &&
    someNode(tree, node => node.t === 'ref' && node.r1 === r1 && node.r2 === r2 && node.c1 <= c && c <= node.c2)
  return columns.some(isRead)
}

/** Why records can't change places: the same cells have to be merged in each. Null when they can. */
export function mergeProblem({ merges }: Sheet, records: Rect): string | null {
  const own = merges.filter(area => overlaps(area, records))
  if (own.length === 0) return null
  const tall = own.find(isTall)
  const rowsOf = new Map<string, number>()
  for (const { c1, c2 } of own) rowsOf.set(`${c1} ${c2}`, (rowsOf.get(`${c1} ${c2}`) ?? 0) + 1)
  const isInAll = ({ c1, c2 }: Rect): boolean => rowsOf.get(`${c1} ${c2}`) === records.r2 - records.r1 + 1
  const odd = tall ?? own.find(area => !isInAll(area))
  if (!odd) return null
  const place = rangeToString(odd.r1, odd.c1, odd.r2, odd.c2)
  return `These rows can't change places, because the cells ${place} are merged and those of other rows aren't. Unmerge them first.`
}
