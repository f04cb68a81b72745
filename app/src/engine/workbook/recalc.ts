// Recalculation: after an edit, finds the formulas that read what changed and computes each once.
// Computation is on demand, so the order of the list only decides where it starts. Chains of any
// length run on a list of their own instead of nesting deeper and deeper.
import { ERR, Matrix, MS_DAY } from '../core/index.ts'
import { contextOf, countFrom, Endless, Exhausted, evaluate, finalize } from '../evaluate/index.ts'
import type { CellValue, SheetRect, Value } from '../types.ts'
import { type Cell, formulasOf } from './cell.ts'
import { indexAll } from './indexing.ts'
import { markDirtyFrom } from './marking.ts'
import { followNames } from './named-references.ts'
import type { Sheet } from './sheet.ts'
import { type CellList, computeAhead, computeNew, joinLeft, leave } from './slices.ts'
import { applySpill } from './spill.ts'
import { followArrays } from './spilled-references.ts'
import type { Workbook } from './workbook.ts'

/** Cell computations that may be nested; the next one waits until the others have unwound. */
const MAX_NESTED = 250
/** Rounds after which one computation gives up; what is left is computed when it is read. */
const MAX_ROUNDS = 10_000_000
/** How often one array may come or go in a calculation: one that depends on its own size would never end. */
const MAX_SPILL_CHANGES = 20
/** Steps that a circle may take, whatever a file asks for. */
const MAX_STEPS = 32_767
/** Milliseconds of calculating between two pauses, and rounds between two looks at the clock. */
const BETWEEN_PAUSES = 200
const ROUNDS_AT_ONCE = 8
/** Milliseconds after which a circle takes no further step: the next calculation goes on from there. */
const LONGEST_CIRCLE = 5_000

/** Unwinds nested computations, so that a cell can be computed from the start of the stack. */
class Defer {
  readonly cell: Cell
  constructor(cell: Cell) {
    this.cell = cell
  }
}

/** Told of failures inside worksheet functions, which show as #VALUE!. The window writes them to its log. */
export const diagnostics: { report: (cell: string, failure: unknown) => void } = { report: () => {} }

/** Number of the local calendar day. */
function localDay(): number {
  const now = new Date()
  return Math.floor((now.getTime() - now.getTimezoneOffset() * 60_000) / MS_DAY)
}

const cellRect = (cell: Cell): SheetRect => ({ sheet: cell.sheet, r1: cell.r, c1: cell.c, r2: cell.r, c2: cell.c })

/** The value of a formula; failures become values, exhaustion deep inside other cells a fresh start. */
function resultOf(wb: Workbook, cell: Cell): CellValue | Matrix {
  const calls = countFrom(0)
  try {
    const { tree, r } = cell.formula!
    return finalize(evaluate(tree, contextOf(cell, cell.r - r)))
  } catch (failure) {
    if (failure instanceof Defer) throw failure
    if (failure instanceof Endless) return ERR.CALC
    if (failure instanceof Exhausted || failure instanceof RangeError) {
      if (wb.depth > 1) throw new Defer(cell)
      return ERR.CALC
    }
    diagnostics.report(`${cell.sheet.name}!${cell.input}`, failure)
    return ERR.VALUE
  } finally {
    countFrom(calls)
  }
}

function noteCircle(wb: Workbook, cell: Cell): void {
  wb.circular ??= cell
  wb.circles.add(cell)
}

/** A cell that depends on itself by mistake: where circles may take steps, they are meant. */
export const mistakenCircle = ({ circular, iterative }: Workbook): Cell | null => (iterative.enabled ? null : circular)

/** Forgets the circles that are computed again now, and those whose cells are gone. */
function forgetCircles(wb: Workbook): void {
  for (const cell of wb.circles) {
    const isThere = wb.sheets.includes(cell.sheet) && cell.sheet.getCell(cell.r, cell.c) === cell
    if (cell.dirty || !cell.formula || !isThere) wb.circles.delete(cell)
  }
}

/** Whether a result is a text, or an array that begins with texts or ends with them: only those take several lines. */
function mayHoldText(result: CellValue | Matrix): boolean {
  if (!(result instanceof Matrix)) return typeof result === 'string'
  const { rows, cols } = result
  for (const r of [0, 1, rows - 1]) {
    for (let c = 0; c < cols && r < rows && r >= 0; c++) if (typeof result.get(r, c) === 'string') return true
  }
  return false
}

/** One step: evaluates a formula, whose reads compute what they need first. */
function compute(wb: Workbook, cell: Cell): void {
  if (cell.formula === null) {
    cell.dirty = false
    return
  }
  if (cell.computing) {
    noteCircle(wb, cell)
    return
  }
  if (wb.depth > MAX_NESTED) throw new Defer(cell)
  cell.computing = true
  const { circles } = wb
  if (circles.size > 0 && !wb.iterative.enabled) circles.delete(cell)
  wb.depth++
  let value: CellValue | Matrix
  try {
    value = resultOf(wb, cell)
  } finally {
    wb.depth--
    cell.computing = false
  }
  // It was met again while it was computed.
  const { sheet } = cell
  if (circles.size > 0 && circles.has(cell) && !wb.iterative.enabled) {
    value = 0
    if (sheet.spills.has(cell.key)) wb.stoppedArrays.add(cell)
  }
  if (value !== cell.result) {
    sheet.noteChange()
    if (mayHoldText(value) || mayHoldText(cell.result))
      sheet.unfit(cell.r, cell.r + (value instanceof Matrix ? value.rows - 1 : 0))
  }
  if (value instanceof Matrix || sheet.spills.size > 0 || sheet.blockedSpills.size > 0) applySpill(cell, value)
  else cell.result = value
  // Only now: if the call stack ended on the way here, the cell is computed once more.
  cell.dirty = false
  if (value instanceof Matrix) sheet.dropColCache(cell.c, cell.c + value.cols - 1)
  else sheet.dropColCache(cell.c, cell.c, cell.r)
  wb.computed?.push(cell)
  wb.settled?.delete(cell)
}

/** Computes one cell now, with whatever it reads. */
export function computeCell(wb: Workbook, cell: Cell): void {
  if (wb.depth > 0) {
    compute(wb, cell)
    return
  }
  const noted = wb.pendingRects.length
  computeFromStart(wb, cell)
  // Formulas that were read before an array covered their cells must be read again.
  if (wb.pendingRects.length > noted) {
    for (const reader of markDirtyFrom(wb.pendingRects.slice(noted))) wb.pendingDirty(reader)
  }
}

function computeFromStart(wb: Workbook, cell: Cell): void {
  if (!cell.dirty) return
  const needed = tryToCompute(wb, cell)
  if (!needed) return
  computeAhead(wb, cell)
  if (cell.dirty) atOnce(computingChain(wb, cell, needed))
}

function atOnce(steps: Generator<void>): void {
  while (!steps.next().done);
}

/** Computes a cell from the start of the stack; gives the cell that must be computed first, if there is one. */
function tryToCompute(wb: Workbook, cell: Cell): Cell | null {
  try {
    compute(wb, cell)
    return null
  } catch (signal) {
    if (!(signal instanceof Defer)) throw signal
    wb.depth = 0
    return signal.cell
  }
}

/**
 * Computes a cell that waits for another one, which may wait in turn: however many, each starts afresh. Pauses now and
 * then.
 */
function* computingChain(wb: Workbook, cell: Cell, first: Cell): Generator<void> {
  const stack: Cell[] = [cell]
  const waiting = new Set<Cell>(stack)
  /** Cells of long circles that take a step when the others have. */
  const steps = new Set<Cell>()
  /** Whether cells wait for all that they name, though IF may never read some of it. */
  let isAhead = true
  const waitFor = (needed: Cell): void => {
    if (!waiting.has(needed)) {
      stack.push(needed)
      waiting.add(needed)
      return
    }
    if (isAhead) {
      // That is no circle yet: from here on cells wait only for what they do read.
      isAhead = false
      stack.length = 1
      waiting.clear()
      waiting.add(cell)
      return
    }
    // It waits for itself, through more cells than may be nested.
    noteCircle(wb, needed)
    if (wb.iterative.enabled) steps.add(needed)
    else applySpill(needed, 0)
    needed.dirty = false
    needed.sheet.dropValueCache(needed)
  }
  waitFor(first)
  // Who begins with what is read needn't be stopped: that takes far longer than to compute it.
  const readFirst = ({ formula, r }: Cell): Cell | null =>
    (isAhead && formula!.index?.findRead(r, read => read.dirty && read.formula !== null && !waiting.has(read))) || null
  let since = Date.now()
  for (let round = 0; stack.length > 0 && round < MAX_ROUNDS; round++) {
    if (round % ROUNDS_AT_ONCE === 0 && Date.now() - since >= BETWEEN_PAUSES) {
      yield
      since = Date.now()
    }
    const top = stack[stack.length - 1]!
    const needed = top.dirty && top.formula !== null ? (readFirst(top) ?? tryToCompute(wb, top)) : null
    if (needed) {
      waitFor(needed)
      continue
    }
    stack.pop()
    waiting.delete(top)
  }
  for (const circular of steps) {
    circular.dirty = true
    if (tryToCompute(wb, circular)) circular.dirty = false
  }
}

/** The arrays without room on the sheets of some rectangles: what changed there may have made it. */
function* arraysWithoutRoom(wb: Workbook, changed: readonly SheetRect[]): Generator<Cell> {
  for (const sheet of wb.sheets) {
    if (sheet.blockedSpills.size > 0 && changed.some(rect => rect.sheet === sheet)) yield* [...sheet.blockedSpills]
  }
}

/** How the dirty cells of a list are computed: all at once, or with pauses. */
type Computing = (wb: Workbook, cells: CellList) => Iterable<void>

function computeDirty(wb: Workbook, cells: CellList): void {
  for (let i = 0; i < cells.length; i++) computeFromStart(wb, cells.at(i)!)
}
const inOneGo: Computing = (wb, cells) => {
  computeDirty(wb, cells)
  return []
}
const withPauses: Computing = function* (wb, cells) {
  let since = Date.now()
  for (let i = 0; i < cells.length; i++) {
    const cell = cells.at(i)!
    if (!cell.dirty) continue
    const needed = tryToCompute(wb, cell)
    if (needed) yield* computingChain(wb, cell, needed)
    if (Date.now() - since < BETWEEN_PAUSES) continue
    yield
    since = Date.now()
  }
}

/** How far a result went from an earlier one; of arrays the element that went furthest. */
function distance(result: Value, before: Value): number {
  if (result === before) return 0
  if (typeof result === 'number' && typeof before === 'number') return Math.abs(result - before)
  if (!(result instanceof Matrix && before instanceof Matrix)) return Infinity
  if (result.rows !== before.rows || result.cols !== before.cols) return Infinity
  const old = before.flat()
  return result.flat().reduce<number>((most, v, i) => Math.max(most, distance(v, old[i])), 0)
}

/** The cells that show a formula's result. */
const shownIn = (cell: Cell): SheetRect => ({ ...cellRect(cell), ...cell.sheet.spills.get(cell.key) })

/**
 * Has circles take further steps until they settle, or have taken as many as they may. When these take too long, the
 * workbook needs to be calculated again.
 */
function* settling(wb: Workbook, circles: readonly Cell[], compute: Computing): Generator<void> {
  const { max, change } = wb.iterative
  const readers = new Set<Cell>()
  const end = Date.now() + LONGEST_CIRCLE
  for (let step = 1; step < Math.min(max, MAX_STEPS); step++) {
    if (Date.now() > end) {
      wb.needsCalc = true
      break
    }
    for (const cell of circles) cell.dirty = true
    const marked = markDirtyFrom(circles.map(shownIn))
    const before = [...circles, ...marked].map(cell => [cell, cell.result] as const)
    // Whatever else reads them waits until they have settled.
    yield* compute(wb, circles)
    for (const cell of marked) if (cell.dirty) readers.add(cell)
    if (before.every(([cell, result]) => cell.dirty || distance(cell.result, result) < change)) break
  }
  yield* compute(wb, [...readers])
}

/** Computes the readers of spill areas that came or went, and whatever changes with those. True when there were any. */
function* followingSpills(wb: Workbook, changes: Map<string, number>, compute: Computing): Generator<void, boolean> {
  if (wb.pendingRects.length === 0) return false
  while (wb.pendingRects.length > 0) {
    const changed = wb.pendingRects.filter(({ sheet, r1, c1 }) => {
      const owner = `${sheet.uid} ${r1} ${c1}`
      const count = (changes.get(owner) ?? 0) + 1
      changes.set(owner, count)
      return count <= MAX_SPILL_CHANGES
    })
    wb.pendingRects = []
    const blocked = [...arraysWithoutRoom(wb, changed)]
    for (const cell of blocked) cell.dirty = true
    const readers = [...markDirtyFrom(changed)]
    // The cells that they no longer cover are blank now, and would lead them back to their array.
    for (const cell of readers) if (wb.stoppedArrays.has(cell)) cell.dirty = false
    yield* compute(wb, [...readers, ...blocked])
  }
  return true
}

/** Computes the dirty cells of a list, and all that follows from the arrays among them. */
export const computeAll = (wb: Workbook, cells: CellList): void => atOnce(computingAll(wb, cells, inOneGo))

function* computingAll(wb: Workbook, cells: CellList, compute: Computing): Generator<void> {
  wb.stoppedArrays.clear()
  // Circles that are computed again have to settle again.
  if (wb.iterative.enabled) forgetCircles(wb)
  const settled = new Set(wb.circles)
  yield* compute(wb, cells)
  if (wb.iterative.enabled && wb.circles.size !== settled.size) {
    const circles = [...wb.circles].filter(cell => !settled.has(cell))
    yield* settling(wb, circles, compute)
  }
  const changes = new Map<string, number>()
  if (!(yield* followingSpills(wb, changes, compute))) return
  // INDIRECT and OFFSET may have read cells before an array covered them: nothing tells which.
  const volatile = [...wb.volatileCells].filter(cell => cell.volatile === true)
  for (const cell of volatile) cell.dirty = true
  yield* compute(wb, [...volatile, ...markDirtyFrom(volatile.map(cellRect))])
  yield* followingSpills(wb, changes, compute)
}

/** Whether formulas with TODAY() still give an earlier day: perhaps nothing was changed since. */
const isOfEarlierDay = (wb: Workbook): boolean =>
  wb.calcMode === 'auto' && wb.volatileCells.size > 0 && wb.calcDay !== localDay()

const isPending = (wb: Workbook): boolean =>
  wb.allStale || wb.pendingRects.length > 0 || wb._extraDirty.size > 0 || isOfEarlierDay(wb)

/** Computes whatever still waits, also in the middle of a batch; in manual mode only by force. */
export function finishResults(wb: Workbook, force: boolean): void {
  if (wb.depth > 0 || !(isPending(wb) || (force && wb.needsCalc))) return
  // The end of the batch calculates what it changed, and has little left to do.
  if (wb.calcMode === 'manual' && !force && wb.batchDepth > 0) return
  const { batchDepth } = wb
  wb.batchDepth = 0
  try {
    recalc(wb, force)
  } finally {
    wb.batchDepth = batchDepth
  }
}

/** Tells that results are there, and has what shows arrays or named cells show all of them. */
export function calculated(wb: Workbook): void {
  followArrays(wb)
  followNames(wb)
  wb.emit({ type: 'calc' })
}

/** Brings every formula up to date that depends on the edits made since the last time. */
export function recalc(wb: Workbook, force: boolean): void {
  if (wb.batchDepth > 0 || wb.depth > 0) return
  if (wb.allStale) {
    fullRecalc(wb)
    if (wb.calcMode === 'auto') return
  }
  if (wb.calcMode === 'manual' && !force) {
    wb.needsCalc = true
    for (const rect of wb.pendingRects) wb.pendingRectsManual.push(rect)
    wb.pendingRects = []
    calculated(wb)
    return
  }
  const rects = wb.pendingRects.concat(wb.pendingRectsManual)
  wb.pendingRects = []
  wb.pendingRectsManual = []
  wb.needsCalc = false
  const told = wb.circular
  wb.circular = null
  // Formulas that wait because everything is computed again have no reason to have another result.
  if (!wb.left) wb.outdated ??= new Set()

  const changed: Cell[] = []
  const count = (cell: Cell): void => {
    if (!cell.formula) return
    cell.dirty = true
    cell.sheet.dropValueCache(cell)
    changed.push(cell)
    rects.push(cellRect(cell))
    const area = cell.sheet.spills.get(cell.key)
    if (area) rects.push({ sheet: cell.sheet, ...area })
  }
  for (const blocked of arraysWithoutRoom(wb, rects)) wb.pendingDirty(blocked)
  const isOrdinary = !force && wb.circles.size === 0
  const hasNew = wb._extraDirty.size > 0
  for (const cell of wb._extraDirty) count(cell)
  wb._extraDirty.clear()

  const today = localDay()
  const everyVolatile = force || today !== wb.calcDay
  wb.calcDay = today
  for (const cell of wb.volatileCells) if (!cell.dirty && (everyVolatile || cell.volatile !== 'day')) count(cell)

  const cells = markDirtyFrom(rects)
  for (const cell of changed) cells.push(cell)
  forgetCircles(wb)
  if (wb.entering) joinLeft(wb, wb.entering, cells, isOrdinary && !hasNew && rects.length <= 1 + changed.length)
  else {
    const isLeft = wb.mayLeave && isOrdinary && leave(wb, cells, false)
    if (!isLeft) computeAll(wb, cells)
    else if (hasNew) computeNew(wb, changed)
  }
  // Of several circles the one that was told goes on being told.
  wb.circular ??= told && wb.circles.has(told) ? told : ([...wb.circles].at(-1) ?? null)
  calculated(wb)
}

/**
 * Computes all formulas of some sheets again, also where calculation is manual. Circles go on from where they are,
 * until they have settled.
 */
export function recalcSheets(wb: Workbook, sheets: readonly Sheet[]): void {
  finishResults(wb, false)
  if (sheets.length === wb.sheets.length) {
    // Nothing waits any more.
    wb.pendingRects = []
    wb.pendingRectsManual = []
    wb._extraDirty.clear()
    wb.needsCalc = false
    wb.calcDay = localDay()
  }
  const formulas = formulasOf(sheets)
  for (const cell of formulas) cell.dirty = true
  for (const sheet of sheets) sheet.dropAllCache()
  wb.circular = null
  wb.outdated = null
  forgetCircles(wb)
  computeAll(wb, formulas)
  wb.circular ??= [...wb.circles].at(-1) ?? null
  calculated(wb)
}

/** Computes some formulas again, and all that depends on them. */
export function computeAgain(wb: Workbook, formulas: readonly Cell[]): void {
  finishResults(wb, false)
  wb.outdated = null
  for (const cell of formulas) {
    cell.dirty = true
    cell.sheet.dropValueCache(cell)
  }
  computeAll(wb, [...formulas, ...markDirtyFrom(formulas.map(shownIn))])
  calculated(wb)
}

/**
 * Indexes every formula again and computes everything. Right after loading, formulas that aren't dirty have the
 * results of their file: those stay wherever they still hold.
 */
export function fullRecalc(wb: Workbook, hasResults = false): void {
  const formulas = startAgain(wb, hasResults)
  if (!formulas) return
  // Circles that people have been told of are computed at once, as a new one among those left would be told.
  const mayLeave = wb.mayLeave && !hasResults && wb.circles.size === 0
  forgetAll(wb)
  if (!mayLeave || !leave(wb, formulas, true)) computeAll(wb, formulas)
  calculated(wb)
}

/** The same with pauses, for a workbook that doesn't show yet. */
export function* recalculating(wb: Workbook, hasResults: boolean): Generator<void> {
  const formulas = startAgain(wb, hasResults)
  if (!formulas) return
  forgetAll(wb)
  wb.left = null
  yield* computingAll(wb, formulas, withPauses)
  calculated(wb)
}

function forgetAll(wb: Workbook): void {
  wb.circular = null
  wb.circles.clear()
  wb._extraDirty.clear()
}

/** Indexes and marks every formula; null where they wait until the person asks for their results. */
function startAgain(wb: Workbook, hasResults: boolean): readonly Cell[] | null {
  wb.calcDay = localDay()
  wb.outdated = null
  const formulas = indexAll(wb)
  if (!hasResults) for (const cell of formulas) cell.dirty = true
  for (const sheet of wb.sheets) sheet.dropAllCache()
  wb.pendingRects = []
  wb.allStale = false
  if (hasResults) doubtResults(formulas)
  if (wb.calcMode === 'auto') return formulas
  for (const cell of formulas) if (cell.dirty) wb.pendingDirty(cell)
  wb.needsCalc = true
  return null
}

/** Marks the loaded results that depend on something that must be computed. */
function doubtResults(formulas: readonly Cell[]): void {
  const toCompute: SheetRect[] = []
  for (const cell of formulas) {
    if (cell.volatile) {
      cell.dirty = true
      // A circle goes on from it, as one that keeps the time of an entry.
      if (!cell.sheet.wb.iterative.enabled) cell.result = null
    }
    if (cell.dirty) toCompute.push(cellRect(cell))
  }
  markDirtyFrom(toCompute)
}
