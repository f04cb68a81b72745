// Has every formula follow the cells it refers to when rows or columns come or go. A formula that moves along
// with what it reads stays the one that it shares with its neighbours: nothing is rewritten then.

import { mapRefs } from '../parser/index.ts'
import type { RefNode } from '../types.ts'
import type { Cell } from './cell.ts'
import { Formula } from './formula.ts'
import type { Sheet } from './sheet.ts'
import type { Shift } from './shift.ts'

/** A reference to rows, and how they move in the edit. */
interface RowRef {
  readonly ref: RefNode
  readonly index: (r: number) => number | null
}
const stays = (r: number): number => r

function rowRefsOf({ tree, sheet: host }: Formula, { sheet, index }: Shift): RowRef[] {
  const found: RowRef[] = []
  const name = sheet.name.toLowerCase()
  mapRefs(tree, ref => {
    const isMoved = ref.sheet === undefined ? host === sheet : ref.sheet.toLowerCase() === name
    if (!ref.deleted && ref.kind !== 'cols') found.push({ ref, index: isMoved ? index : stays })
    return ref
  })
  return found
}

class FormulaMover {
  private readonly shift: Shift
  private readonly refs = new Map<Formula, RowRef[]>()
  /** What each formula became last: its other cells mostly become the same. */
  private readonly next = new Map<Formula, Formula>()
  /** What each became in the cells that it moves along with, wherever these are. */
  private readonly along = new Map<Formula, Formula>()

  constructor(shift: Shift) {
    this.shift = shift
  }

  private refsOf(formula: Formula): RowRef[] {
    let refs = this.refs.get(formula)
    if (!refs) this.refs.set(formula, (refs = rowRefsOf(formula, this.shift)))
    return refs
  }

  /** Whether the rows that a cell reads move as the formula says: relative ones with the cell, others not at all. */
  private staysAt(formula: Formula, r: number, by: number): boolean {
    const down = r - formula.r
    for (const { ref, index } of this.refsOf(formula)) {
      const { r1, r2, ar1, ar2 } = ref
      const first = ar1 ? r1 : r1 + down
      const last = ar2 ? r2 : r2 + down
      if (index(first) !== (ar1 ? first : first + by)) return false
      if ((last !== first || ar2 !== ar1) && index(last) !== (ar2 ? last : last + by)) return false
    }
    return true
  }

  /** Whether the relative rows that a cell reads move along with it, and none of the others goes. */
  private movesAlong(formula: Formula, r: number, by: number): boolean {
    const down = r - formula.r
    const isKept = (row: number, isFixed: boolean, index: RowRef['index']): boolean =>
      isFixed ? index(row) !== null : index(row + down) === row + down + by
    return this.refsOf(formula).every(
      ({ ref: { r1, r2, ar1, ar2 }, index }) => isKept(r1, ar1, index) && isKept(r2, ar2, index),
    )
  }

  /** The formula of a cell after the edit, which takes the cell to row `r`. */
  inRows(formula: Formula, cell: Cell, r: number): Formula {
    const by = r - cell.r
    if (this.staysAt(formula, cell.r, by)) return formula
    if (!this.movesAlong(formula, cell.r, by)) return this.rewritten(formula, cell, r)
    let next = this.along.get(formula)
    if (!next) this.along.set(formula, (next = this.rewritten(formula, cell, r)))
    return next
  }
  private rewritten(formula: Formula, cell: Cell, r: number): Formula {
    const tree = this.shift.formula(formula.treeAt(cell.r), formula.sheet)
    let next = this.next.get(formula)
    if (!next?.isAt(r, tree)) this.next.set(formula, (next = new Formula(formula.sheet, r, formula.c, tree)))
    return next
  }
  /** The same for an edit of columns, which takes the cell to column `c`. */
  inCols(formula: Formula, c: number): Formula {
    let next = this.next.get(formula)
    if (!next) {
      const tree = this.shift.formula(formula.tree, formula.sheet)
      next = tree === formula.tree && c === formula.c ? formula : new Formula(formula.sheet, formula.r, c, tree)
      this.next.set(formula, next)
    }
    return next
  }
}

/** Called before the cells move. All formulas must be computed afterwards. */
export function moveFormulas(shift: Shift): void {
  const { wb, sheet, axis } = shift
  const mover = new FormulaMover(shift)
  const moveAll = (host: Sheet): void => {
    const indexOf = host === sheet ? shift.index : (i: number) => i
    host.cells.each(cell => {
      const { formula } = cell
      if (!formula) return
      cell.dirty = true
      const at = indexOf(axis === 'row' ? cell.r : cell.c)
      if (at === null) return
      const next = axis === 'row' ? mover.inRows(formula, cell, at) : mover.inCols(formula, at)
      if (next === formula) return
      wb.journal?.push({ uid: host.uid, r: cell.r, c: cell.c, was: formula })
      cell.formula = next
    })
  }
  wb.sheets.forEach(moveAll)
}
