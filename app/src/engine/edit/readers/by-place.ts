// Formulas that were pointed at single records of a list, as Prices!B12 beside the typed name Butter. When other
// records take these places, by sorting, a refresh or a new edition of the list, the two no longer belong together. The
// same goes for a formula beside it that reads the record of that name in another list, as in the overview of a year.
import { foldCase } from '../../core/index.ts'
import { holdsCell } from '../../core/rects.ts'
import { someNode } from '../../parser/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { CellValue, Rect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { readersOfRows, rectsRead } from '../../workbook/indexing.ts'
import { currentRegion } from '../../workbook/region.ts'
import type { Sheet } from '../../workbook/sheet.ts'

/** What names the record in each row of an area: its first text, or what stands first in it. */
export function namesIn(sheet: Sheet, area: Rect): Map<number, CellValue> {
  const names = new Map<number, CellValue>()
  sheet.eachValue(area, (value, r) => {
    if (!names.has(r) || (typeof value === 'string' && typeof names.get(r) !== 'string')) names.set(r, value)
    return undefined
  })
  return names
}

/** Whether two values name the same record. */
export const isSame = (a: CellValue | undefined, b: CellValue | undefined): boolean =>
  typeof a === 'string' && typeof b === 'string' ? foldCase(a.trim()) === foldCase(b.trim()) : a === b

/** What names the record in a row of a sheet, or in some of its columns. */
export const nameIn = (
  sheet: Sheet,
  r: number,
  { c1, c2 }: Pick<Rect, 'c1' | 'c2'> = { c1: 0, c2: sheet.usedBounds().c2 },
): CellValue | undefined => namesIn(sheet, { r1: r, c1, r2: r, c2 }).get(r)

/** What names the records in the list of a cell, row by row: other lists may stand beside it. */
export function namesAround(sheet: Sheet, r: number, c: number): (row: number) => CellValue | undefined {
  const list = currentRegion(sheet, r, c)
  // The names may also stand beyond a blank column.
  const columns = list && typeof nameIn(sheet, r, list) === 'string' ? list : undefined
  return row => nameIn(sheet, row, columns)
}

/**
 * Whether the formulas of a column compare each record with the one of the same name in another list of the sheet, as
 * that of last year below, and read no further rows by their distance.
 */
export function compareNamesakes(sheet: Sheet, c: number, { r1, r2 }: Pick<Rect, 'r1' | 'r2'>): boolean {
  let compares = false
  const readsOthers = (r: number): boolean => {
    const f = sheet.getCell(r, c)?.f
    return (
      !!f &&
      someNode(f, node => {
        if (node.t !== 'ref' || node.deleted || node.kind === 'cols' || node.sheet !== undefined) return false
        if ((node.ar1 || node.r1 === r) && (node.ar2 || node.r2 === r)) return false
        const isElsewhere = node.r1 === node.r2 && (node.r1 < r1 || node.r1 > r2)
        if (!isElsewhere || !isSame(nameIn(sheet, node.r1), nameIn(sheet, r))) return true
        compares = true
        return false
      })
    )
  }
  // Most columns show it in their first cells: the others aren't even looked at.
  const [column] = sheet.filled().within({ r1, c1: c, r2, c2: c })
  return !column?.rows.some(readsOthers) && compares
}

/** A formula beside entries of a record, whose row names the one that it reads. */
interface Reading {
  readonly cell: Cell
  readonly r: number
  readonly name: CellValue
  /** The name was typed, or that of a record elsewhere that is read beside it. Otherwise the formula shows it. */
  readonly isTyped: boolean
}

/** Whether a formula reads a single record that has some name, among the rows that count. */
const readsNamesake = (cell: Cell, name: CellValue, counts: (sheet: Sheet, r: number) => boolean): boolean =>
  rectsRead(cell).some(({ sheet, r1, r2 }) => r1 === r2 && counts(sheet, r1) && isSame(nameIn(sheet, r1), name))

/**
 * Whether a formula that shows a record is one of a list that shows them all, with an entry in the same row: this
 * belongs to the record then, not to its place.
 */
function isOfList({ cell: { sheet: own, r: row, c }, r }: Reading, sheet: Sheet): boolean {
  const isNext = (by: 1 | -1): boolean => {
    const next = own.getCell(row + by, c)
    return !!next?.f && rectsRead(next).some(rect => rect.sheet === sheet && rect.r1 === r + by && rect.r2 === r + by)
  }
  const list = isNext(-1) || isNext(1) ? currentRegion(own, row, c) : null
  return !!list && cellsIn(own, { ...list, r1: row, c1: c + 1, r2: row }).some(cell => cell.hasInput && !cell.isFormula)
}

function readingOf(cell: Cell, sheet: Sheet, records: Rect, r: number): Reading | null {
  const { sheet: own, r: row, c } = cell
  const isRecord = (at: number): boolean => own === sheet && holdsCell(records, row, at)
  if (isRecord(c)) return null
  const name = namesIn(sheet, { ...records, r1: r, r2: r }).get(r)
  if (name === undefined) return null
  if (own === sheet && row === r) {
    // Beside the record itself it may be compared with that of another list.
    const isElsewhere = (other: Sheet, at: number): boolean => other !== own || at < records.r1 || at > records.r2
    return readsNamesake(cell, name, isElsewhere) ? { cell, r, name, isTyped: true } : null
  }
  const beside = cellsIn(own, { r1: row, c1: 0, r2: row, c2: own.usedBounds().c2 }).filter(
    each => each.hasInput && !isRecord(each.c),
  )
  const entries = beside.filter(cell => !cell.isFormula)
  const isTyped =
    entries.some(entry => isSame(own.getValue(row, entry.c), name)) ||
    beside.some(each => each.isFormula && readsNamesake(each, name, other => other !== sheet && other !== own))
  // What stands before a name may say for which place it is, as in a list of the best ones.
  const isShown = entries.some(entry => entry.c > c) && isSame(own.getValue(row, c), name)
  return isTyped || isShown ? { cell, r, name, isTyped } : null
}

/**
 * Notes which formulas read single records by their place. What it returns gives the sheets where entries stand beside
 * other records since, once the list has changed; `now` is where its records are then.
 */
export function noteReadersByPlace(sheet: Sheet, records: Rect): (now?: Rect) => Sheet[] {
  const readings = readersOfRows(sheet, records).flatMap(([cell, r]) => readingOf(cell, sheet, records, r) ?? [])
  return (now = records) => {
    if (readings.length === 0) return []
    const names = namesIn(sheet, now)
    const moved = readings.filter(({ r, name }) => !isSame(names.get(r), name))
    // A record whose name is nowhere now may only have got another one.
    const known = new Set(Array.from(names.values(), name => foldCase(String(name).trim())))
    const astray = moved.filter(({ name }) => known.has(foldCase(String(name).trim())))
    return [...new Set(astray.map(({ cell }) => cell.sheet))].filter(own => {
      const here = astray.filter(({ cell }) => cell.sheet === own)
      if (here.some(({ isTyped }) => isTyped) || new Set(here.map(({ r }) => r)).size > 1) return true
      // A single formula may show what is on top for its own sake.
      return here.some(reading => isOfList(reading, sheet))
    })
  }
}
