// One stored cell: what was typed into it, what that means, and for a formula its last result.
import { ERR, KEY, Matrix } from '../core/index.ts'
import type { CellValue, Node, Style } from '../types.ts'
import { Formula } from './formula.ts'
import { inputOf } from './input-text.ts'
import type { Sheet } from './sheet.ts'

const DIRTY = 1
const COMPUTING = 2

export class Cell {
  readonly sheet: Sheet
  r: number
  c: number
  /** Where the sheet's cells have it in their order. */
  place = -1
  /** Typed text of a literal, unless its value says it. */
  private text: string | null = null
  /** The value of a literal, or the last result of a formula. */
  private held: CellValue | Matrix = null
  private shared: Formula | null = null
  private look: Style | undefined = undefined
  private state = 0
  /** Rises with every indexing: readers of one cell are marked in this order. 0 when it is not indexed. */
  order = 0

  constructor(sheet: Sheet, r: number, c: number) {
    this.sheet = sheet
    this.r = r
    this.c = c
  }

  /** Own formatting; without it the row's, column's or sheet's shows. */
  get style(): Style | undefined {
    return this.look
  }
  set style(style: Style | undefined) {
    if (style === this.look) return
    this.look = style
    this.noteChange()
  }
  /** Tells the sheet's cells that it isn't what it was; results of formulas don't count. */
  private noteChange(): void {
    this.sheet.cells.noteChange(this.place)
  }

  /** The formula that it shares with other cells of its column; null for a literal. */
  get formula(): Formula | null {
    return this.shared
  }
  set formula(formula: Formula | null) {
    if ((formula === null) !== (this.shared === null)) this.held = null
    this.shared = formula
    this.text = null
    this.noteChange()
  }
  /**
   * Formula tree; a cell is a formula cell exactly when it has one. Made when it is needed: compare
   * `formula` to see whether two cells, or two moments, have the same one.
   */
  get f(): Node | null {
    return this.shared === null ? null : this.shared.treeAt(this.r)
  }
  set f(tree: Node | null) {
    this.formula = tree && this.formulaOf(tree)
  }
  /** The formula of a tree: its own, or that of a cell beside it, wherever they are the same. */
  private formulaOf(tree: Node): Formula {
    const { sheet, r, c } = this
    for (const known of [this.shared, sheet.cells.at(r - 1, c)?.shared, sheet.cells.at(r + 1, c)?.shared]) {
      if (known?.isAt(r, tree)) return known
    }
    return new Formula(sheet, r, c, tree)
  }

  /** Value of a literal cell. */
  get value(): CellValue {
    return this.shared === null ? (this.held as CellValue) : null
  }
  set value(value: CellValue) {
    if (this.shared !== null) return
    this.held = value
    this.noteChange()
  }
  /** Last computed result of a formula; an array covers the cells to its right and below. */
  get result(): CellValue | Matrix {
    return this.shared === null ? null : this.held
  }
  set result(result: CellValue | Matrix) {
    if (this.shared === null) return
    this.held = result
    if (result instanceof Matrix || result === ERR.SPILL) this.shared.hasGivenArray = true
  }

  /** The result must be computed again before it is read. */
  get dirty(): boolean {
    return (this.state & DIRTY) !== 0
  }
  set dirty(dirty: boolean) {
    this.state = dirty ? this.state | DIRTY : this.state & ~DIRTY
  }
  /** Its computation is under way. */
  get computing(): boolean {
    return (this.state & COMPUTING) !== 0
  }
  set computing(computing: boolean) {
    this.state = computing ? this.state | COMPUTING : this.state & ~COMPUTING
  }
  /** Computed at every recalculation (true), or at the first one of each day. */
  get volatile(): boolean | 'day' {
    return this.shared?.index?.reading.volatile ?? false
  }

  /** What was typed, in canonical form; "=" and the printed tree of a formula; null when blank. */
  get input(): string | null {
    if (this.shared !== null) return this.shared.inputAt(this.r)
    if (this.text === null && this.held !== null)
      return inputOf(this.held as NonNullable<CellValue>, this.style?.numFmt)
    return this.text
  }
  set input(text: string | null) {
    this.text = text
    this.noteChange()
  }
  /** Typed text of a literal; null where its value says it, and for a formula. */
  get typed(): string | null {
    return this.text
  }
  /** Whether anything was typed into the cell. */
  get hasInput(): boolean {
    return this.shared !== null || this.held !== null || this.text !== null
  }
  get key(): number {
    return KEY(this.r, this.c)
  }
  get isFormula(): boolean {
    return this.shared !== null
  }
}

/** The formula cells of some sheets. */
export function formulasOf(sheets: readonly Sheet[]): Cell[] {
  const formulas = new Array<Cell>(sheets.reduce((sum, sheet) => sum + sheet.cells.size, 0))
  let count = 0
  for (const sheet of sheets) {
    sheet.cells.each(cell => {
      if (cell.formula) formulas[count++] = cell
    })
  }
  formulas.length = count
  return formulas
}

/** A test of cells with formulas. Those of a column mostly share theirs, of which only the first cell is looked at. */
export function testOfFormulas(test: (cell: Cell, formula: Formula) => boolean): (cell: Cell) => boolean {
  const known = new Map<Formula, boolean>()
  return cell => {
    const { formula } = cell
    if (!formula) return false
    let passes = known.get(formula)
    if (passes === undefined) known.set(formula, (passes = test(cell, formula)))
    return passes
  }
}
