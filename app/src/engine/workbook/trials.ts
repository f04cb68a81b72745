// Trial runs: what would the results be if these cells held other values? Goal Seek, Solver and data tables
// ask thousands of times a second. Values are put straight into the cells, and only formulas that are
// read are computed, in the order that the trial before has found.
import { ERR, Matrix } from '../core/index.ts'
import type { CellValue, SheetRect } from '../types.ts'
import type { Cell } from './cell.ts'
import { markDirtyFrom } from './marking.ts'
import { computeAll, computeCell } from './recalc.ts'
import type { Sheet } from './sheet.ts'
import type { Workbook } from './workbook.ts'

/** A cell whose value is tried. */
export interface TrialCell {
  readonly sheet: Sheet
  readonly r: number
  readonly c: number
}

/** What a cell held before: a formula keeps its place and only shows another result for a while. */
interface Held {
  readonly cell: Cell
  readonly isNew: boolean
  readonly value: CellValue
  readonly typed: string | null
}

function hold({ sheet, r, c }: TrialCell): Held {
  const isNew = sheet.getCell(r, c) === undefined
  const cell = sheet.ensureCell(r, c)
  return { cell, isNew, value: cell.value, typed: cell.typed }
}

function changed({ sheet, r, c }: Cell): void {
  sheet.dropColCache(c, c, r)
  sheet.noteChange()
}

/** Whether a formula fills other cells, too, or has no room for them. */
const isArray = ({ result }: Cell): boolean => result instanceof Matrix || result === ERR.SPILL

const rectOf = ({ sheet, r, c }: Cell): SheetRect => ({ sheet, r1: r, c1: c, r2: r, c2: c })

/** When not even one in this many cells changes, their readers are looked up. */
const FEW = 3

/** Shows another value in a cell, exactly as it is: no text is read, no format changes. */
function show(cell: Cell, value: CellValue, typed: string | null): void {
  const wasFilled = cell.hasInput
  if (cell.formula) {
    cell.result = value
    cell.dirty = false
  } else {
    cell.value = value
    cell.input = typed
  }
  if (cell.hasInput !== wasFilled) cell.sheet.noteFilled(cell.r, cell.c)
  changed(cell)
}

/**
 * Trials with the values of a few cells. Begin one, call `write` with each set of values and read any cell of the
 * workbook; `end` puts everything back. It works in the middle of a batch and in manual mode. Between the
 * first trial and the end nothing else may change the workbook.
 */
export class Trials {
  private readonly wb: Workbook
  private readonly inputs: readonly Held[]
  private readonly inputCells: ReadonlySet<Cell>
  /** All formulas that may depend on the cells. */
  private readonly dependents: readonly Cell[]
  private readonly before: Cell[] | null
  /** The formulas that the last trial computed, each after those that it reads. */
  private computed: Cell[] = []
  private written = false
  /** Whether the readers of a cell are all known: no formula finds what it reads by itself. */
  private readonly isPlain: boolean
  /** Where circles take steps, each trial begins with the results of before: they may count, or have met an error. */
  private readonly results: ReadonlyMap<Cell, Cell['result']>

  constructor(wb: Workbook, cells: readonly TrialCell[]) {
    this.wb = wb
    wb.finishResults(true)
    this.inputs = cells.map(hold)
    this.inputCells = new Set(this.inputs.map(({ cell }) => cell))
    this.before = wb.computed
    const changing = [...this.inputCells, ...[...wb.volatileCells].filter(cell => cell.volatile === true)]
    this.isPlain = !wb.iterative.enabled && !changing.some(cell => cell.formula)
    const rects = changing.map(rectOf)
    const marked = new Set([...changing.filter(cell => cell.formula), ...markDirtyFrom(rects)])
    for (const cell of this.inputCells) marked.delete(cell)
    this.dependents = [...marked]
    const stepping = wb.iterative.enabled ? this.dependents.filter(cell => !isArray(cell)) : []
    this.results = new Map(stepping.map(cell => [cell, cell.result]))
    this.markAgain(this.dependents)
    wb.computed = this.computed
  }

  private markAgain(cells: readonly Cell[]): void {
    for (const cell of cells) {
      if (this.inputCells.has(cell)) continue
      cell.dirty = true
      cell.sheet.dropValueCache(cell)
    }
  }

  /**
   * Gives each cell a value, in the order in which the cells were named. What depends on them is right when it is read.
   */
  write(values: readonly CellValue[]): void {
    const changed: Cell[] = []
    for (const [i, { cell }] of this.inputs.entries()) {
      const value = values[i] ?? null
      if (this.written && !cell.formula && cell.value === value) continue
      show(cell, value, null)
      changed.push(cell)
    }
    const isFew = this.written && changed.length * FEW <= this.inputs.length
    if (isFew && this.isPlain && this.wb.sheets.every(({ spills }) => spills.size === 0)) this.follow(changed)
    else this.computeAgain()
    this.written = true
  }

  /** After a change of few cells only their readers are computed again, when they are read. */
  private follow(changed: readonly Cell[]): void {
    markDirtyFrom(changed.map(rectOf))
    // Formulas that are computed again stand in the list again.
    if (this.computed.length <= 4 * this.dependents.length + 1_000) return
    this.computed = [...new Set(this.computed)]
    this.wb.computed = this.computed
  }

  private computeAgain(): void {
    const { wb, computed } = this
    this.markAgain(computed)
    this.computed = []
    wb.computed = this.computed
    for (const [cell, result] of this.results) if (!isArray(cell)) cell.result = result
    if (wb.iterative.enabled) computeAll(wb, this.dependents)
    else for (const cell of computed) if (cell.dirty) computeCell(wb, cell)
  }

  /** Puts everything back as it was; volatile formulas have new results. */
  end(): void {
    const { wb } = this
    wb.computed = this.before
    for (const { cell, value, typed, isNew } of this.inputs) {
      show(cell, value, typed)
      if (cell.formula) cell.dirty = true
      if (isNew) cell.sheet.cells.delete(cell.key)
    }
    this.markAgain(this.computed)
    this.markAgain(this.dependents)
    for (const [cell, result] of this.results) {
      if (isArray(cell)) continue
      cell.result = result
      cell.dirty = false
    }
    computeAll(wb, [...this.inputCells, ...this.dependents, ...this.computed])
  }
}
