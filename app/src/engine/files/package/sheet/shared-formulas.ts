// Formulas that were filled down a column stand in a file once: the first cell has the text and the area, those below
// it name its number. Readers move the references along.
import { isKept, someNode } from '../../../parser/index.ts'
import type { Node } from '../../../types.ts'
import type { Cell } from '../../../workbook/cell.ts'
import type { Formula } from '../../../workbook/formula.ts'
import { encodeRange } from '../references.ts'

/** Longer texts could outgrow a file's limit with the larger row numbers of cells further down. */
const LONGEST = 1000

/** Then the text is written again: the cells are looked at beforehand, which must not take long at once. */
const MOST_ROWS = 10_000

/**
 * Whether every program moves a formula along alike: some leave references to other sheets, names and tables as they
 * are.
 */
const isMovable = (tree: Node): boolean =>
  !isKept(tree) &&
  !someNode(tree, node => {
    if (node.t === 'ref') {
      return node.sheet !== undefined || node.deleted === true || node.kind === 'rows' || node.kind === 'cols'
    }
    return node.t === 'name' || node.t === 'sref' || node.t === 'spill' || node.t === 'call'
  })

/** The shared formulas of a sheet that is written from top to bottom. */
export class SharedFormulas {
  /** By columns, the one that was begun last. */
  private readonly begun = new Map<number, { formula: Formula; number: number; last: number }>()
  private count = 0

  /** The number of the formula that a cell shares with one above it; -1 when there is none. */
  numberAt({ r, c, formula }: Cell): number {
    const above = this.begun.get(c)
    return above !== undefined && above.formula === formula && r <= above.last ? above.number : -1
  }

  /** The attributes of a formula that the cells below share; "" where none does. */
  begin(cell: Cell, text: string): string {
    const { sheet, r, c, formula } = cell
    if (!formula || sheet.cells.at(r + 1, c)?.formula !== formula) return ''
    if (text.length > LONGEST || !isMovable(formula.tree)) return ''
    let last = r + 1
    while (last - r < MOST_ROWS - 1 && sheet.cells.at(last + 1, c)?.formula === formula) last++
    const number = this.count++
    this.begun.set(c, { formula, number, last })
    return ` t="shared" ref="${encodeRange({ r1: r, c1: c, r2: last, c2: c })}" si="${number}"`
  }
}
