// Formulas of rules. They are written for the first cell that a rule applies to and mean the same place
// beside every other one. A formula is parsed once; for each cell its references are moved where they
// stand, because a rule is asked for every visible cell at every change. What lies above or left of the first
// cell is written as the far end of the sheet, so references that leave the sheet come back on its other side.
import { ERR, MAX_COLS, MAX_ROWS, Matrix, RangeRef } from '../core/index.ts'
import { CellContext, evaluate, finalize } from '../evaluate/index.ts'
import { around, mapRefs, parse } from '../parser/index.ts'
import type { CellValue, Node, RefNode, Value } from '../types.ts'
import type { CellPos } from '../workbook/selection.ts'
import type { Sheet } from '../workbook/sheet.ts'

/** A reference of the tree, and how it was written. */
interface MovingRef {
  node: RefNode
  written: RefNode
}

interface RelativeFormula {
  tree: Node
  refs: MovingRef[]
  /** How far the references are moved from where they were written. */
  dr: number
  dc: number
}

const isRelative = ({ ar1, ac1, ar2, ac2, deleted }: RefNode): boolean => !deleted && !(ar1 && ac1 && ar2 && ac2)

function compile(text: string): RelativeFormula | null {
  try {
    const refs: MovingRef[] = []
    const tree = mapRefs(parse(text), written => {
      if (!isRelative(written)) return written
      const node = { ...written }
      refs.push({ node, written })
      return node
    })
    return { tree, refs, dr: 0, dc: 0 }
  } catch {
    return null
  }
}

/** After this many formulas all are forgotten: those that are still in use are soon parsed again. */
const MOST_COMPILED = 5000
/** Formulas by their text, null for those with a mistake. */
const compiled = new Map<string, RelativeFormula | null>()

function formulaOf(text: string): RelativeFormula | null {
  const formula = text.startsWith('=') ? text : `=${text}`
  let known = compiled.get(formula)
  if (known === undefined) {
    known = compile(formula)
    if (compiled.size >= MOST_COMPILED) compiled.clear()
    compiled.set(formula, known)
  }
  return known
}

function move(formula: RelativeFormula, dr: number, dc: number): void {
  if (formula.dr === dr && formula.dc === dc) return
  for (const { node, written } of formula.refs) {
    const down = written.kind === 'cols' ? 0 : dr
    const right = written.kind === 'rows' ? 0 : dc
    if (!written.ar1) node.r1 = around(written.r1, down, MAX_ROWS)
    if (!written.ar2) node.r2 = around(written.r2, down, MAX_ROWS)
    if (!written.ac1) node.c1 = around(written.c1, right, MAX_COLS)
    if (!written.ac2) node.c2 = around(written.c2, right, MAX_COLS)
  }
  formula.dr = dr
  formula.dc = dc
}

/**
 * What a formula written for the cell `base` means at the cell `at`, references unread. Undefined when the
 * formula has a mistake or cannot be evaluated.
 */
export function valueRel(sheet: Sheet, text: string, base: CellPos, at: CellPos): Value {
  const formula = formulaOf(text)
  if (!formula) return undefined
  try {
    move(formula, at.r - base.r, at.c - base.c)
    return evaluate(formula.tree, new CellContext(sheet.wb, sheet, at.r, at.c))
  } catch {
    return undefined
  }
}

/** The same as a single value, that of the first cell or element; null after a failure. */
export function evalRel(sheet: Sheet, text: string, base: CellPos, at: CellPos): CellValue {
  const found = valueRel(sheet, text, base, at)
  if (found === undefined) return null
  const first = found instanceof RangeRef ? found.value(0, 0) : found instanceof Matrix ? found.data[0]?.[0] : found
  const value = finalize(first)
  return value instanceof Matrix ? ERR.VALUE : value
}
