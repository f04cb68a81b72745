// Cells as file readers hand them over by the million: lists side by side instead of a record for each.
import { KEY, type Matrix } from '../core/index.ts'
import type { CellValue, Node } from '../types.ts'

/** A formula of a file. Cells below the first one that has it may share it. */
export class ReadFormula {
  /** As the cell in row `r` reads it. */
  tree: Node
  readonly r: number

  constructor(r: number, tree: Node) {
    this.r = r
    this.tree = tree
  }
}

/**
 * What a cell of a file holds; null for one that is only formatted. For a formula the saved result, that of an array
 * with the values of all its cells; undefined without one.
 */
export type CellContent = CellValue | Matrix | undefined

/** Cells in the order in which the sheet will store them. One item per cell in each list. */
export class CellBlock {
  // Lists of numbers with room for more cells than there are.
  private allKeys = new Float64Array(64)
  private allStyles = new Int32Array(64)
  readonly contents: CellContent[] = []
  readonly formulas: (ReadFormula | null)[] = []

  get size(): number {
    return this.contents.length
  }
  get keys(): Float64Array {
    return this.allKeys.subarray(0, this.size)
  }
  /** Places in the sheet's list of styles, -1 for none. */
  get styles(): Int32Array {
    return this.allStyles.subarray(0, this.size)
  }

  /** Where the cell of each key stands; of two with one key the last. */
  places(): Map<number, number> {
    return new Map(Array.from(this.keys, (key, i) => [key, i]))
  }

  add(r: number, c: number, style: number, content: CellContent, formula: ReadFormula | null = null): void {
    const { size } = this
    if (size === this.allKeys.length) this.grow()
    this.allKeys[size] = KEY(r, c)
    this.allStyles[size] = style
    this.contents.push(content)
    this.formulas.push(formula)
  }

  private grow(): void {
    const { allKeys, allStyles, size } = this
    this.allKeys = new Float64Array(size * 2)
    this.allKeys.set(allKeys)
    this.allStyles = new Int32Array(size * 2)
    this.allStyles.set(allStyles)
  }

  /** Takes out the cells that fail a test. */
  keep(passes: (i: number) => boolean): void {
    const { keys, styles, contents, formulas } = this
    let kept = 0
    for (let i = 0; i < keys.length; i++) {
      if (!passes(i)) continue
      keys[kept] = keys[i]!
      styles[kept] = styles[i]!
      contents[kept] = contents[i]
      formulas[kept++] = formulas[i]!
    }
    contents.length = kept
    formulas.length = kept
  }
}
