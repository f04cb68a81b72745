// Cells as file readers hand them over by the million: lists side by side instead of a record for each.
import { KEY } from '../core/index.ts'
import type { CellValue, Node } from '../types.ts'

/** A formula of a file, with the result that the file saved. */
export class ReadFormula {
  tree: Node
  result: CellValue | undefined
  /** The cell above has the same formula, and `tree` is how it reads this many rows further up. */
  readonly down: number

  constructor(tree: Node, result: CellValue | undefined, down = 0) {
    this.tree = tree
    this.result = result
    this.down = down
  }
}

/** What a cell of a file holds; null for one that is only formatted. */
export type CellContent = CellValue | ReadFormula

/** Cells in the order in which the sheet will store them. One item per cell in each list. */
export class CellBlock {
  keys: number[] = []
  /** Places in the sheet's list of styles, -1 for none. */
  styles: number[] = []
  contents: CellContent[] = []

  add(r: number, c: number, style: number, content: CellContent): void {
    this.keys.push(KEY(r, c))
    this.styles.push(style)
    this.contents.push(content)
  }

  /** Takes out the cells that fail a test. */
  keep(passes: (i: number) => boolean): void {
    const { keys, styles, contents } = this
    let kept = 0
    for (let i = 0; i < keys.length; i++) {
      if (!passes(i)) continue
      keys[kept] = keys[i]!
      styles[kept] = styles[i]!
      contents[kept++] = contents[i]!
    }
    keys.length = kept
    styles.length = kept
    contents.length = kept
  }
}
