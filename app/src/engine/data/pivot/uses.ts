// What formulas make of the ranges of a report that they read. When totals or inner items come between the items of such
// a range, a sum counts these twice, and the lowest one is another item, but a lookup finds the same one as before.
import { BY_NUMBER, functionNumber, NUMBERED_FUNCTIONS } from '../../core/numbered-functions.ts'
import { FUNCS } from '../../evaluate/registry.ts'
import { CATALOG } from '../../functions/catalog/index.ts'
import { isComparison, mapAst, someNode } from '../../parser/index.ts'
import type { Node, RefNode } from '../../types.ts'

/**
 * What totals and the items in them do to a formula: a sum would count both, and is the same without totals. The highest
 * of several items is found among totals, too, and so is the figure of one that is sought by its name. Anything else,
 * such as an average, is about the items alone.
 */
export type Use = 'added' | 'highest' | 'sought' | 'compared'
const USES: ReadonlyMap<string, Use> = new Map([
  ['SUM', 'added'],
  ['SUMPRODUCT', 'added'],
  ['MAX', 'highest'],
])

type Call = Extract<Node, { t: 'fn' }>

const NUMERIC: ReadonlySet<string | undefined> = new Set(['Financial', 'Math & Trig', 'Statistical', 'Compatibility'])
/** Whether a function makes one result of many numbers. Others look one up, hand them on, or take each by itself. */
const sumsUp = ({ name }: Call): boolean => NUMERIC.has(CATALOG.get(name)?.cat) && FUNCS.get(name)?.lift !== 'all'

/** The ranges that a function works with, but for those of which others inside it make one result. */
function rangesOf(call: Call): RefNode[] {
  const ranges: RefNode[] = []
  const look = (node: Node): Node | null => {
    if (node.t === 'ref' && node.kind === 'range') ranges.push(node)
    return node.t === 'fn' && sumsUp(node) ? node : null
  }
  for (const arg of call.args) mapAst(arg, look)
  return ranges
}

/** The function that a call stands for. */
function calledBy({ name, args: [code] }: Call): string {
  const isNumbered = BY_NUMBER.has(name) && code?.t === 'num'
  return (isNumbered && NUMBERED_FUNCTIONS[(code.v % 100) - 1]) || name
}

/** What a function makes of ranges that hold names of items, figures, or both. */
function useOf(call: Call, hasNames: boolean, hasFigures: boolean): Use | undefined {
  if (hasNames && hasFigures) return 'sought'
  const called = calledBy(call)
  // COUNTA counts names as COUNT does figures. Others seek some of them, which are there in any case.
  const isOfAll = hasNames ? functionNumber(called) > 0 && call.args.some(({ t }) => t === 'ref') : sumsUp(call)
  if (!isOfAll) return undefined
  return someNode(call, isComparison) ? 'compared' : (USES.get(called) ?? 'compared')
}

/**
 * What a formula makes of ranges of a report, where others between their items would matter. `areNames` tells of a range
 * whether it holds names of items or their figures, and null of those elsewhere.
 */
export function usesIn(tree: Node, areNames: (range: RefNode) => boolean | null): ReadonlyMap<Node, Use> {
  const uses = new Map<Node, Use>()
  someNode(tree, node => {
    if (node.t !== 'fn') return false
    const ranges = rangesOf(node)
    const hold = ranges.map(areNames)
    const use = useOf(node, hold.includes(true), hold.includes(false))
    if (use) for (const range of ranges) uses.set(range, use)
    return false
  })
  return uses
}
