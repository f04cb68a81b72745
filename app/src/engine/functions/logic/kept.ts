// Formulas of files that the program can't calculate show the value that they had there, until it can.
import { ERR, Matrix, remembering } from '../../core/index.ts'
import { evaluate, FUNCS } from '../../evaluate/index.ts'
import { def } from '../../evaluate/services.ts'
import { follows, isElsewhere, isKept, KEPT, mapAst, someNode } from '../../parser/index.ts'
import type { EvalContext, Node } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { followed } from '../../workbook/known-sources.ts'
import type { DefinedName } from '../../workbook/names.ts'

/** Whether a formula reads other workbooks, directly or by any number of names, or is a text that can't be parsed. */
const isLost = (
  formula: Node,
  { wb, sheet }: Pick<EvalContext, 'wb' | 'sheet'>,
  seen = new Set<DefinedName>(),
): boolean =>
  formula.t === 'str' ||
  someNode(formula, node => {
    if (node.t === 'fn' && node.name === KEPT) return true
    if (node.t !== 'ref' && node.t !== 'name') return false
    if (isElsewhere(node.sheet)) return true
    const defined = node.t === 'name' ? wb.getName(node.name, sheet) : null
    if (!defined || seen.has(defined)) return false
    seen.add(defined)
    return isLost(defined.ast, { wb, sheet }, seen)
  })

/** The formula with the names that functions have once the program knows them. */
const learned = remembering((formula: Node) =>
  mapAst(formula, node => {
    if (node.t !== 'fn' || !node.name.startsWith('_XL')) return null
    return { ...node, name: node.name.replace(/^(?:_XL[A-Z]+\.)+/, '') }
  }),
)

const callsUnknown = (formula: Node): boolean => someNode(formula, node => node.t === 'fn' && !FUNCS.has(node.name))

/** The cell whose formula is computed, if it is a kept one. */
function ownCell({ sheet, row = -1, col = -1 }: EvalContext): Cell | undefined {
  const cell = sheet.getCell(row, col)
  return cell?.computing && isKept(cell.f) ? cell : undefined
}

/** Notes that a formula keeps its old result, unless it has none yet, or values are only tried. */
function noteOutdated(cell: Cell): void {
  const { wb } = cell.sheet
  if (cell.result !== null && !wb.computed) wb.outdated?.add(cell)
}

def(
  KEPT,
  (args, ctx) => {
    const [formula, value] = args
    if (formula && !isLost(formula, ctx) && (ctx.wb.udf || !callsUnknown(learned(formula)))) {
      const calls = { isUnknown: false }
      const now = evaluate(learned(formula), { ...ctx, calls })
      // =IFERROR(…,0) around an unknown function isn't 0.
      if (now !== ERR.NAME && !calls.isUnknown) return now
    }
    const cell = ownCell(ctx)
    let before = value ? evaluate(value, ctx) : ERR.NAME
    const call: Node = { t: 'fn', name: KEPT, args: [...args] }
    if (follows(call)) {
      const result = cell?.result ?? null
      if (result !== null && !(result instanceof Matrix)) before = result
      const now = followed(call, ctx, before)
      if (now !== undefined) return now
    }
    if (cell) noteOutdated(cell)
    return before
  },
  { lazy: true },
)
