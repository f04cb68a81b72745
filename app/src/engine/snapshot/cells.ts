// What stands in some cells, as undo remembers it. Six lists side by side hold it, for a thousand cells at a
// time: a record for each of five million cells would take more memory than the sheet.
import { KEY, type Matrix } from '../core/index.ts'
import { areaOf, contains, holdsCell } from '../core/rects.ts'
import type { Workbook } from '../index.ts'
import { isKept } from '../parser/index.ts'
import type { CellValue, Rect, Style } from '../types.ts'
import type { Cell } from '../workbook/cell.ts'
import { BLOCK, type CellMap } from '../workbook/cell-map.ts'
import type { Formula } from '../workbook/formula.ts'
import { writeCell } from '../workbook/input.ts'
import { RowSet } from '../workbook/row-set.ts'
import type { Sheet } from '../workbook/sheet.ts'

/** The stored cells inside a rectangle. Costs the smaller of its area and the sheet's stored cells. */
export function cellsIn(sheet: Sheet, rect: Rect): Cell[] {
  const part = areaOf(rect) > MANY ? usedPart(sheet, rect) : rect
  if (areaOf(part) < sheet.cells.size) return [...walkCells(sheet, [part])]
  const found: Cell[] = []
  sheet.cells.each(cell => {
    if (holdsCell(rect, cell.r, cell.c)) found.push(cell)
  })
  return found
}

/** Of larger rectangles, such as whole rows, only the used part is looked at. */
const MANY = 1000

function usedPart(sheet: Sheet, { r1, c1, r2, c2 }: Rect): Rect {
  const used = sheet.usedBounds()
  return { r1, c1, r2: Math.min(r2, used.r2), c2: Math.min(c2, used.c2) }
}

/** The same for several rectangles, one cell after the other. */
function* walkCells(sheet: Sheet, rects: readonly Rect[]): Generator<Cell> {
  for (const whole of rects) {
    const rect = areaOf(whole) > MANY ? usedPart(sheet, whole) : whole
    const { r1, c1, r2, c2 } = rect
    if (r1 > r2 || c1 > c2) continue
    if (areaOf(rect) >= sheet.cells.size) {
      for (const cell of sheet.cells.values()) if (holdsCell(rect, cell.r, cell.c)) yield cell
      continue
    }
    for (let r = r1; r <= r2; r++) {
      for (let c = c1; c <= c2; c++) {
        const cell = sheet.getCell(r, c)
        if (cell) yield cell
      }
    }
  }
}

/** Lists of the same length. Place i of each belongs to the same cell. */
interface CellLists {
  rows: ArrayLike<number>
  cols: ArrayLike<number>
  /** Formulas, and the values of literals. */
  contents: readonly (Formula | CellValue)[]
  /** What was typed, where the value does not say it. */
  typed: readonly (string | null)[]
  styles: readonly (Style | undefined)[]
  /** What formulas gave, in workbooks whose circles go on from it; empty in others. */
  results: readonly (CellValue | Matrix | undefined)[]
}
const LISTS = ['rows', 'cols', 'contents', 'typed', 'styles', 'results'] as const

/**
 * Some cells at one moment. Lists in which nothing has changed are shared with an earlier group, and those that read
 * the same with the group beside it: most cells look alike.
 */
export class CellGroup implements CellLists {
  // All that cells need again when they move. Plain lists of numbers would take up to four times the memory.
  readonly rows: Int32Array
  readonly cols: Uint16Array
  readonly contents: CellLists['contents']
  readonly typed: CellLists['typed']
  readonly styles: CellLists['styles']
  readonly results: CellLists['results']

  constructor(now: CellLists, before: CellGroup | undefined, beside: CellGroup | undefined) {
    const listOf = <K extends keyof CellLists>(list: K, copy: (items: CellLists[K]) => CellGroup[K]): CellGroup[K] => {
      if (before && isSame(now[list], before[list])) return before[list]
      if (beside && isSame(now[list], beside[list])) return beside[list]
      return copy(now[list])
    }
    this.rows = listOf('rows', rows => Int32Array.from(rows))
    this.cols = listOf('cols', cols => Uint16Array.from(cols))
    this.contents = listOf('contents', contents => contents.slice())
    this.typed = listOf('typed', typed => typed.slice())
    this.styles = listOf('styles', styles => styles.slice())
    this.results = listOf('results', results => results.slice())
  }

  /** About how many bytes it does not share with other data. */
  weight(earlier: unknown): number {
    const before = earlier instanceof CellGroup ? earlier : null
    let bytes = 0
    for (const list of LISTS) {
      if (this[list] === before?.[list]) continue
      bytes += (list === 'cols' ? 2 : 4) * this[list].length
      if (list !== 'contents' && list !== 'typed') continue
      const items = this[list]
      // In a long list the texts of the first cells tell about all: to look at millions takes long.
      const seen = items.length < GROUP ? items.length : GROUP / 8
      if (seen === 0) continue
      let length = 0
      for (let i = 0; i < seen; i++) {
        const item = items[i]
        if (typeof item === 'string' && item !== before?.[list][i]) length += item.length
      }
      bytes += (2 * length * items.length) / seen
    }
    return bytes
  }
}

/** Cells at one moment. */
export type SavedCells = readonly CellGroup[]

/** Most cells of one group. */
const GROUP = BLOCK

const isSame = (list: ArrayLike<unknown>, earlier: ArrayLike<unknown>): boolean => {
  if (list.length !== earlier.length) return false
  for (let i = 0; i < list.length; i++) if (list[i] !== earlier[i]) return false
  return true
}

/** Whether the next calculation of a cell may go on from the result that it has. */
const goesOn = ({ formula, sheet }: Cell): boolean =>
  formula !== null && (sheet.wb.iterative.enabled || isKept(formula.tree))

/** Puts cells into groups, and shares those that are as they were earlier. */
class Saver {
  private readonly earlier: SavedCells
  private readonly groups: CellGroup[] = []
  // They are filled again and again: lists that grow each time leave much memory to clean up.
  private readonly now = { rows: [], cols: [], contents: [], typed: [], styles: [], results: [] } as {
    -readonly [list in keyof CellLists]: CellLists[list][number][]
  }
  private count = 0
  private readonly withResults: boolean

  constructor(wb: Workbook, earlier: SavedCells) {
    this.withResults = wb.goesOnFromResults
    this.earlier = earlier
  }

  add = (cell: Cell): void => {
    if (!cell.hasInput && cell.style === undefined) return
    const { now, count } = this
    now.rows[count] = cell.r
    now.cols[count] = cell.c
    now.contents[count] = cell.formula ?? cell.value
    now.typed[count] = cell.typed
    now.styles[count] = cell.style
    if (this.withResults) now.results[count] = goesOn(cell) ? cell.result : undefined
    this.count++
  }
  get isFull(): boolean {
    return this.count === GROUP
  }
  /** Ends a group; it may have no cells. */
  close(): void {
    const { now, groups } = this
    for (const list of LISTS) now[list].length = Math.min(this.count, now[list].length)
    this.count = 0
    const before = this.earlier[groups.length]
    const group = new CellGroup(now, before, groups.at(-1))
    groups.push(before && LISTS.every(list => group[list] === before[list]) ? before : group)
  }
  /** Takes over the next earlier group as it is; false when there is none. */
  keep(): boolean {
    const before = this.earlier[this.groups.length]
    if (before) this.groups.push(before)
    return before !== undefined
  }
  end(): SavedCells {
    if (this.count > 0) this.close()
    return isSame(this.groups, this.earlier) ? this.earlier : this.groups
  }
}

/** The contents and formats of the cells inside some rectangles. */
export function saveCells(sheet: Sheet, rects: readonly Rect[], earlier: SavedCells = []): SavedCells {
  const [rect] = rects
  const mayBeAll = rects.length === 1 && areaOf(rect!) >= sheet.cells.size && sheet.cells.size > GROUP
  if (mayBeAll && contains(rect!, sheet.usedBounds())) return saveAllCells(sheet, earlier)
  const saver = new Saver(sheet.wb, earlier)
  for (const cell of walkCells(sheet, rects)) {
    saver.add(cell)
    if (saver.isFull) saver.close()
  }
  return saver.end()
}

/** All cells of each sheet as they were saved last, a group for each block of them, and when that was. */
const latest = new WeakMap<CellMap, { saved: SavedCells; at: number }>()

/**
 * All cells of a sheet. Only blocks of them are looked at in which something has changed since the last time,
 * unless their results are saved, too.
 */
export function saveAllCells({ cells, wb }: Sheet, earlier: SavedCells = []): SavedCells {
  if (wb.goesOnFromResults) latest.delete(cells)
  const last = latest.get(cells)
  const at = cells.passTime()
  const saver = new Saver(wb, last?.saved ?? earlier)
  for (let block = 0; block < cells.blocks; block++) {
    if (last && !cells.hasChanged(block, last.at) && saver.keep()) continue
    cells.eachIn(block, saver.add)
    saver.close()
  }
  const saved = saver.end()
  if (!wb.goesOnFromResults) latest.set(cells, { saved, at })
  return saved
}

/** How many cells were saved. */
export const countSaved = (saved: SavedCells): number => saved.reduce((sum, { rows }) => sum + rows.length, 0)

/** Visits saved cells in their order. */
export function eachSaved(
  saved: SavedCells,
  visit: (
    r: number,
    c: number,
    content: Formula | CellValue,
    typed: string | null,
    style: Style | undefined,
    result: CellValue | Matrix | undefined,
  ) => void,
): void {
  for (const { rows, cols, contents, typed, styles, results } of saved) {
    for (let i = 0; i < rows.length; i++) visit(rows[i]!, cols[i]!, contents[i]!, typed[i]!, styles[i], results[i])
  }
}

/** The groups of saved cells that others don't share. */
function without(saved: SavedCells, others: SavedCells): SavedCells {
  const shared = new Set(others)
  return saved.filter(group => !shared.has(group))
}

/** A test whether a stored cell is where one was saved. */
function membership(sheet: Sheet, saved: SavedCells): (cell: Cell) => boolean {
  if (countSaved(saved) < GROUP) {
    const keys = new Set<number>()
    eachSaved(saved, (r, c) => void keys.add(KEY(r, c)))
    return cell => keys.has(cell.key)
  }
  // A byte for each place in the order of cells, because a set of millions is slow.
  const flags = new Uint8Array(sheet.cells.places)
  eachSaved(saved, (r, c) => {
    const cell = sheet.getCell(r, c)
    if (cell) flags[cell.place] = 1
  })
  return cell => flags[cell.place] === 1
}

/**
 * Puts the cells inside some rectangles back as they were saved; the caller recalculates. `from` is the other side of
 * the step that is undone or redone: what both sides have in common stays as it is now.
 */
export function restoreCells(
  wb: Workbook,
  sheet: Sheet,
  rects: readonly Rect[],
  saved: SavedCells,
  from?: SavedCells,
): void {
  if (saved === from) return
  // The heights of the rows are put back, too.
  const unfitted = RowSet.ofRuns(sheet.unfitted.runs)
  const wanted = from ? without(saved, from) : saved
  wb.writeMany(countSaved(wanted), () => {
    const isWanted = membership(sheet, wanted)
    // Found before any of them is removed: that may change their places.
    const others: Cell[] = []
    const note = (cell: Cell | undefined): void => {
      if (cell && !isWanted(cell)) others.push(cell)
    }
    if (from) eachSaved(without(from, saved), (r, c) => note(sheet.getCell(r, c)))
    else for (const cell of walkCells(sheet, rects)) note(cell)
    for (const { r, c } of others) writeCell(sheet, r, c, null, null, undefined)
    eachSaved(wanted, (r, c, content, typed, style, result) => writeCell(sheet, r, c, content, typed, style, result))
    sheet.formatStamp++
    sheet.noteChange()
    sheet.unfitted = unfitted
  })
}
