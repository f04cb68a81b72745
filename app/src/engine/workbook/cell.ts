// One stored cell: what was typed into it, what that means, and for a formula its last result.
import { KEY, type Matrix } from '../core/index.ts'
import { print } from '../parser/index.ts'
import type { CellValue, Node, Style } from '../types.ts'
import type { DependencyEntry } from './dependencies.ts'
import { inputOf } from './input-text.ts'
import type { Sheet } from './sheet.ts'

export class Cell {
  readonly sheet: Sheet
  /** Where the sheet's cells have it in their order. */
  place = -1
  r: number
  c: number
  /** Typed text of a literal; of a formula, or of a value from a file, only once somebody asked for it. */
  private text: string | null = null
  /** Value of a literal cell. */
  value: CellValue = null
  /** Formula tree; a cell is a formula cell exactly when it has one. */
  f: Node | null = null
  /** Last computed result of a formula; an array covers the cells to its right and below. */
  result: CellValue | Matrix = null
  /** The result must be computed again before it is read. */
  dirty = false
  /** Its computation is under way. */
  computing = false
  /** Own formatting; without it the row's, column's or sheet's shows. */
  style: Style | undefined = undefined
  /** Computed at every recalculation (true), or at the first one of each day. */
  volatile: boolean | 'day' = false
  /** Where the dependency index lists this formula. */
  deps: DependencyEntry[] | null = null
  /** Rises with every indexing: readers of one cell are marked in this order. */
  order = 0

  constructor(sheet: Sheet, r: number, c: number) {
    this.sheet = sheet
    this.r = r
    this.c = c
  }

  /** What was typed, in canonical form; "=" and the printed tree of a formula; null when blank. */
  get input(): string | null {
    if (this.text === null) {
      if (this.f !== null) this.text = `=${print(this.f)}`
      else if (this.value !== null) return inputOf(this.value, this.style?.numFmt)
    }
    return this.text
  }
  set input(text: string | null) {
    this.text = text
  }
  /** Whether anything was typed into the cell. Cheaper than reading a formula's input. */
  get hasInput(): boolean {
    return this.f !== null || this.value !== null || this.text !== null
  }
  get key(): number {
    return KEY(this.r, this.c)
  }
  get isFormula(): boolean {
    return this.f !== null
  }
}
