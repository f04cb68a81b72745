// What stands in the way of a change: protection of a sheet or of the workbook, and the cells that a pivot table or a
// data table fills. Commands and queries ask here before they change anything; macros do not.
import { contains, overlaps } from '../core/rects.ts'
import type { Rect } from '../types.ts'
import { resultsOf } from '../workbook/moves.ts'
import { shownRects } from '../workbook/pivot-records.ts'
import type { Sheet } from '../workbook/sheet.ts'
import type { Workbook } from '../workbook/workbook.ts'
import { hasLockedCell } from './locked.ts'

/** What a change does to cells: it writes into them, or only changes their formats, links or notes. */
export type CellChange = 'contents' | 'formats' | 'links' | 'notes'

/** Whole rows or columns that come or go; their permissions have the same names. */
export type LineChange = 'insertRows' | 'insertCols' | 'deleteRows' | 'deleteCols'

/**
 * What a sheet keeps beside its cells and protection keeps as it is: heights of rows and widths of columns with what is
 * hidden of them, what filters show, what may be typed, and where cells have their places, which formulas and formats
 * follow. The first three permissions have the same names.
 */
export type SettingChange = 'formatRows' | 'formatCols' | 'filter' | 'validations' | 'places'

/** A chart or drawing object; one of a protected sheet may be changed when its `locked` is false. */
export interface Drawn {
  id: string
  locked?: unknown
}

/** One thing that is about to change. */
export type Change =
  | { type: CellChange; sheet: Sheet; rects: readonly Rect[] }
  | { type: LineChange; sheet: Sheet; rect: Rect }
  | { type: SettingChange; sheet: Sheet }
  /** Charts and drawing objects; none of them means that one is added. */
  | { type: 'objects'; sheet: Sheet; objects: readonly Drawn[] }
  /** A sheet's pivot tables are changed and laid out again. */
  | { type: 'pivots'; sheet: Sheet }
  /** Sheets come, go or move, or get another name, colour or visibility. */
  | { type: 'sheets' }

/**
 * The permission of a protected sheet that a change needs. Unlocked cells need it, too: what may be done with them
 * without one is to type into them.
 */
const PERMISSION: { readonly [type in Change['type']]?: string } = {
  formats: 'formatCells',
  links: 'insertLinks',
  notes: 'editObjects',
  objects: 'editObjects',
  pivots: 'pivotTables',
  insertRows: 'insertRows',
  insertCols: 'insertCols',
  deleteRows: 'deleteRows',
  deleteCols: 'deleteCols',
  formatRows: 'formatRows',
  formatCols: 'formatCols',
  filter: 'filter',
}

/** Whether the sheets of a workbook may not come, go, move or change their names. */
export const isStructureProtected = ({ protection }: Workbook): boolean =>
  protection !== null && protection.structure !== false

/** Whether rectangles reach into cells that a pivot table of the sheet fills. */
export const touchesPivot = (sheet: Sheet, rects: readonly Rect[]): boolean =>
  sheet.pivots.some(pivot => shownRects(pivot).some(own => rects.some(rect => overlaps(own, rect))))

/** Whether rows or columns that come or go would cut through what a pivot table fills. */
const cutsPivot = (sheet: Sheet, type: LineChange, { r1, c1, r2, c2 }: Rect): boolean =>
  sheet.pivots.some(({ out }) => {
    if (!out) return false
    if (type === 'insertRows') return out.r1 < r1 && r1 <= out.r2
    if (type === 'insertCols') return out.c1 < c1 && c1 <= out.c2
    return overlaps(out, { r1, c1, r2, c2 }) && !contains({ r1, c1, r2, c2 }, out)
  })

function isPivotOutput(change: Change): boolean {
  if (change.type === 'contents') return touchesPivot(change.sheet, change.rects)
  return 'rect' in change && cutsPivot(change.sheet, change.type, change.rect)
}

/** Whether a change writes into some results of a data table: they are filled together, and go only together. */
const tearsResults = (change: Change): boolean =>
  change.type === 'contents' &&
  change.sheet.dataTables.some(table => {
    const results = resultsOf(table)
    const { rects } = change
    return rects.some(rect => overlaps(rect, results)) && !rects.some(rect => contains(rect, results))
  })

function isLocked(change: Change): boolean {
  if (change.type === 'sheets') return false
  const { protection } = change.sheet
  const permission = PERMISSION[change.type]
  if (!protection || (permission && protection[permission] === true)) return false
  if (change.type === 'contents') return hasLockedCell(change.sheet, change.rects)
  // A new object is locked, as rows, columns and pivot tables are.
  if (change.type !== 'objects' || change.objects.length === 0) return true
  return change.objects.some(({ locked }) => locked !== false)
}

/** Each reason against a change: whether it holds for one. */
const OBSTACLES = {
  /** The structure of the workbook is protected. */
  structure: (wb: Workbook, change: Change): boolean => change.type === 'sheets' && isStructureProtected(wb),
  /** Cells show a pivot table, which only that table changes; formats and the like are free. */
  pivot: (_: Workbook, change: Change): boolean => isPivotOutput(change),
  /** Cells are some of the results of a data table. */
  result: (_: Workbook, change: Change): boolean => tearsResults(change),
  /** Cells or objects of a protected sheet are locked. */
  locked: (_: Workbook, change: Change): boolean => isLocked(change),
}
export type Obstacle = keyof typeof OBSTACLES

const NAMES = Object.keys(OBSTACLES) as readonly Obstacle[]

/** The first reason why some changes may not be made; null when nothing stands in their way. */
export const obstacleTo = (wb: Workbook, changes: readonly Change[]): Obstacle | null =>
  NAMES.find(name => changes.some(change => OBSTACLES[name](wb, change))) ?? null
