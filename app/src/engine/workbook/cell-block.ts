// Cells as file readers hand them over by the million: lists side by side instead of a record for each.
import { KEY } from '../core/index.ts'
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

/** What a cell of a file holds; null for one that is only formatted. For a formula the saved result, undefined without one. */
export type CellContent = CellValue | undefined

/** Cells in the order in which the sheet will store them. One item per cell in each list. */
export class CellBlock {
  keys: number[] = []
  /** Places in the sheet's list of styles, -1 for none. */
  styles: number[] = []
  contents: CellContent[] = []
  formulas: (ReadFormula | null)[] = []

  add(r: number, c: number, style: number, content: CellContent, formula: ReadFormula | null = null): void {
    this.keys.push(KEY(r, c))
    this.styles.push(style)
    this.contents.push(content)
    this.formulas.push(formula)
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
    for (const list of [keys, styles, contents, formulas]) list.length = kept
  }
}
