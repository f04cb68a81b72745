// Calculation in slices: after an entry that very many formulas depend on, the window paints what is in view and has
// the rest computed bit by bit. Every cell is computed before it is read, so no old result is ever read. What circles
// and new arrays give depends on the order of computing: where one turns up, all is put back and computed at once.
import { ERR, Matrix, type Pieces } from '../core/index.ts'
import type { CellValue } from '../types.ts'
import type { Cell } from './cell.ts'
import { dropIfBare } from './input.ts'
import { calculated, computeAll, computeCell, finishResults } from './recalc.ts'
import type { Sheet } from './sheet.ts'
import { clearSpill, spillsHitBy } from './spill.ts'
import type { Workbook } from './workbook.ts'

/** Fewer formulas are computed at once. */
const MANY = 1000
/** After this many entries in a row, what they have left is computed first. */
const MOST_EDITS = 1000

/** Cells to compute, in order. */
export type CellList = readonly Cell[] | Pieces<Cell>

/** A cell that an edit gives a literal, and does nothing else. */
export interface Entry {
  readonly sheet: Sheet
  readonly r: number
  readonly c: number
  readonly before: CellValue
}

/** The formulas that one edit has left for later, with the results that they had before it. */
interface LeftByEdit {
  readonly cells: CellList
  readonly before: readonly Cell['result'][]
  /** Place of the first one that may still have to be computed. */
  next: number
  /** What was entered while formulas of earlier edits were left, to do it again after these. */
  readonly entry: (Entry & { readonly after: CellValue }) | null
}

/** What edits have left for later, in their order. */
export type LeftCells = LeftByEdit[]

const resultsOf = (cells: CellList): Cell['result'][] => {
  const results = new Array<Cell['result']>(cells.length)
  for (let i = 0; i < cells.length; i++) results[i] = cells.at(i)!.result
  return results
}

const hasArrayWithoutRoom = (wb: Workbook): boolean => wb.sheets.some(({ blockedSpills }) => blockedSpills.size > 0)

/** The formulas among some cells that may show their results beside them; their results so far are known. */
function arraysAmong(cells: CellList, before: LeftByEdit['before']): Cell[] {
  const arrays: Cell[] = []
  for (let i = 0; i < cells.length; i++) {
    const cell = cells.at(i)!
    const result = before[i]
    if (result instanceof Matrix || result === ERR.SPILL || cell.formula?.hasGivenArray) arrays.push(cell)
  }
  return arrays
}

/** The formulas among some cells that have no result yet; of very many only the first ones. */
function newAmong(cells: CellList, before: LeftByEdit['before']): Cell[] {
  const fresh: Cell[] = []
  for (let i = 0; i < cells.length && fresh.length < MANY; i++) if (before[i] === null) fresh.push(cells.at(i)!)
  return fresh
}

/**
 * Leaves formulas that have just been marked for later, where that can't change a result; false where it can. `isAll`
 * says that they are all of the workbook.
 */
export function leave(wb: Workbook, cells: CellList, isAll: boolean): boolean {
  wb.left = null
  const isOrdinary = !wb.iterative.enabled && !wb.computed && wb.circles.size === 0 && !hasArrayWithoutRoom(wb)
  if (cells.length < MANY || !isOrdinary) return false
  const before = resultsOf(cells)
  const arrays = arraysAmong(cells, before)
  if (arrays.length >= MANY) return false
  // It isn't known yet what new formulas give.
  const fresh = newAmong(cells, before)
  if (arrays.length + fresh.length < MANY) arrays.push(...fresh)
  wb.left = [{ cells, before, next: 0, entry: null }]
  // Cells that an array covers know nothing of it until it is there.
  if (isAll) settleArrays(wb, cells, arrays)
  computeNew(wb, arrays)
  return true
}

/**
 * Computes arrays while all formulas of the workbook wait. Where they take other areas than before, all begin again
 * with these: some may have been computed before an array covered what they read.
 */
function settleArrays(wb: Workbook, all: CellList, arrays: readonly Cell[]): void {
  for (const cell of arrays) computeCell(wb, cell)
  if (!isDisturbed(wb) || wb.circles.size > 0 || hasArrayWithoutRoom(wb)) return
  wb.pendingRects = []
  wb._extraDirty.clear()
  for (const sheet of wb.sheets) sheet.dropAllCache()
  for (let i = 0; i < all.length; i++) all.at(i)!.dirty = true
}

/** Whether a circle or an array has turned up since the formulas were left. */
const isDisturbed = (wb: Workbook): boolean =>
  wb.circles.size > 0 || wb.pendingRects.length > 0 || wb._extraDirty.size > 0 || hasArrayWithoutRoom(wb)

/** Computes everything as if nothing had been left: each edit's formulas at once, before the next edit. */
function startAgain(wb: Workbook, left: LeftCells): void {
  for (const { cells, before, entry } of left.toReversed()) {
    for (let i = 0; i < cells.length; i++) {
      const cell = cells.at(i)!
      // An array that was only marked still has its area.
      if (!(before[i] instanceof Matrix)) clearSpill(cell)
      cell.result = before[i]!
      cell.dirty = false
      cell.sheet.dropValueCache(cell)
    }
    if (entry) putValue(entry, entry.before)
  }
  wb.circles.clear()
  wb.circular = null
  const { mayLeave } = wb
  wb.mayLeave = false
  const [{ cells }, ...later] = left as [LeftByEdit, ...LeftByEdit[]]
  for (let i = 0; i < cells.length; i++) cells.at(i)!.dirty = true
  computeAll(wb, cells)
  wb.circular ??= [...wb.circles].at(-1) ?? null
  for (const { entry } of later) {
    if (!entry) continue
    putValue(entry, entry.after)
    wb._changed(entry.sheet, entry.r, entry.c, entry.r, entry.c)
    finishResults(wb, false)
  }
  wb.mayLeave = mayLeave
}

/** Gives a cell another literal value for the formulas that read it; its text stays. */
function putValue({ sheet, r, c }: Entry, value: CellValue): void {
  const cell = sheet.ensureCell(r, c)
  sheet.dropColCache(c, c, r)
  cell.value = value
  dropIfBare(cell)
}

/** Whether formulas can stay left while a cell gets a literal. */
function mayJoin(wb: Workbook, sheet: Sheet, r: number, c: number): boolean {
  const isIdle = wb.batchDepth === 0 && wb.depth === 0 && !wb.entering
  return (
    wb.left !== null &&
    wb.left.length < MOST_EDITS &&
    isIdle &&
    wb.calcMode === 'auto' &&
    !wb.iterative.enabled &&
    !isDisturbed(wb) &&
    !sheet.getCell(r, c)?.formula &&
    spillsHitBy(sheet, { r1: r, c1: c, r2: r, c2: c }).length === 0
  )
}

/**
 * Runs an edit that only gives a cell a literal. What earlier ones have left stays left, where that can't change a
 * result.
 */
export function enter<T>(wb: Workbook, sheet: Sheet, r: number, c: number, edit: () => T): T {
  if (!mayJoin(wb, sheet, r, c)) return edit()
  wb.entering = { sheet, r, c, before: sheet.getCell(r, c)?.value ?? null }
  try {
    return edit()
  } finally {
    wb.entering = null
  }
}

/** Adds the formulas marked by an entry to those that are left. */
export function joinLeft(wb: Workbook, entering: Entry, cells: CellList, isOrdinary: boolean): void {
  const left = wb.left!
  const { sheet, r, c } = entering
  const before = resultsOf(cells)
  left.push({ cells, before, next: 0, entry: { ...entering, after: sheet.getCell(r, c)?.value ?? null } })
  const arrays = arraysAmong(cells, before)
  const mayStay = isOrdinary && arrays.length < MANY && !isDisturbed(wb)
  if (mayStay) for (const cell of arrays) computeCell(wb, cell)
  if (mayStay && !isDisturbed(wb)) return
  wb.left = null
  wb.entering = null
  startAgain(wb, left)
}

/** Computes some new formulas of those that were left: one may close a circle, which people are told of at once. */
export function computeNew(wb: Workbook, formulas: readonly Cell[]): void {
  if (formulas.length >= MANY) return
  for (const cell of formulas) computeCell(wb, cell)
  if (isDisturbed(wb)) continueResults(wb, 0)
}

/** Computes formulas that were left for later, for about this many milliseconds. True when none is left. */
export function continueResults(wb: Workbook, milliseconds: number): boolean {
  const { left } = wb
  if (!left || wb.depth > 0) return true
  const end = Date.now() + milliseconds
  for (const edit of left) {
    while (edit.next < edit.cells.length && !isDisturbed(wb)) {
      computeCell(wb, edit.cells.at(edit.next++)!)
      if (Date.now() >= end) return false
    }
  }
  wb.left = null
  if (isDisturbed(wb)) startAgain(wb, left)
  // Formulas that were read before an array covered their cells.
  if (wb._extraDirty.size > 0 && wb.batchDepth === 0) wb.recalc()
  else calculated(wb)
  return true
}

/** Milliseconds that a result may take which waits for many others. */
const AHEAD = 50
let isAhead = false
/** Calculations of which that was too little: they aren't held up again. */
const slow = new WeakSet<object>()

/**
 * Computes formulas that were left for later, in their order, until one that waits for many others has its result: the
 * balance at the end of a year. From its end backwards, a window takes a hundred times as long for them.
 */
export function computeAhead(wb: Workbook, cell: Cell): void {
  const { left } = wb
  if (!left || isAhead || wb.batchDepth > 0 || wb.entering || slow.has(left)) return
  isAhead = true
  const end = Date.now() + AHEAD
  try {
    for (const edit of left) {
      while (cell.dirty && edit.next < edit.cells.length && !isDisturbed(wb)) {
        computeCell(wb, edit.cells.at(edit.next++)!)
        if (Date.now() < end) continue
        slow.add(left)
        return
      }
    }
  } finally {
    isAhead = false
  }
}

/** Of fewer formulas than one in this many, what is left is computed before the next edit: that is quicker. */
const MUCH = 10

/**
 * Has an edit that reads no results, such as undo, begin before all formulas are computed that earlier ones have left:
 * its own calculation computes everything. False where these must be computed first.
 */
export function makeWay(wb: Workbook): boolean {
  const { left } = wb
  if (!left || !wb.mayLeave || wb.batchDepth > 0 || wb.depth > 0 || isDisturbed(wb)) return false
  const waiting = left.reduce((sum, { cells, next }) => sum + cells.length - next, 0)
  if (waiting < (wb.indexOrder - wb.indexedSince) / MUCH) return false
  wb.left = null
  wb.allStale = true
  return true
}

/** Computes all formulas that were left for later, unless an entry goes on that leaves them so. */
export function finishLeft(wb: Workbook): void {
  if (wb.left && !wb.entering) continueResults(wb, Number.POSITIVE_INFINITY)
}
