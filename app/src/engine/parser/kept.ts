// Formulas that the program can't calculate: those of files that read other workbooks or call functions it lacks. Such
// a formula is a call of `KEPT`, which can't be typed, around the formula and the value that it had in its file. People
// and files see the formula alone; saved records have the whole call.
import { isErr } from '../core/index.ts'
import type { CellValue, Node } from '../types.ts'
import { someNode } from './walk.ts'

export const KEPT = '_KEPT'

/** Whether a tree is a formula that only keeps its value. */
export const isKept = (tree: Node | null | undefined): boolean => tree?.t === 'fn' && tree.name === KEPT

/** The formula inside such a call; a text stands for one that can't be parsed. */
export const keptFormula = (call: Node): Node => (call.t === 'fn' && call.args[0]) || { t: 'str', v: '' }

function valueNode(value: CellValue): Node {
  if (typeof value === 'number') return { t: 'num', v: value }
  if (typeof value === 'boolean') return { t: 'bool', v: value }
  return isErr(value) ? { t: 'err', v: value.code } : { t: 'str', v: value ?? '' }
}

/** Keeps a formula, or its text, with its value; rows of values for an array. */
export const keep = (formula: Node | string, value: CellValue | CellValue[][]): Node => ({
  t: 'fn',
  name: KEPT,
  args: [
    typeof formula === 'string' ? { t: 'str', v: formula } : formula,
    Array.isArray(value) ? { t: 'arr', rows: value.map(row => row.map(one => one ?? '')) } : valueNode(value),
  ],
})

/**
 * A kept formula that is worked out with what is known of other workbooks when cells change that it reads. It needs no
 * value of its own, so cells can share it; arrays keep their shape. `reading` counts how often the others were read:
 * after each time it is another formula, because it may have another result.
 */
export const following = (call: Node, reading: number): Node => {
  if (call.t !== 'fn') return call
  const [formula, value] = call.args
  return { ...call, args: [formula!, value?.t === 'arr' ? value : { t: 'err', v: '#N/A' }, { t: 'num', v: reading }] }
}

/** That count; undefined for a formula that only keeps its value. */
export function readingOf(call: Node): number | undefined {
  const count = call.t === 'fn' ? call.args[2] : undefined
  return count?.t === 'num' ? count.v : undefined
}

/** Whether a formula is kept in that way. */
export const follows = (call: Node): boolean => readingOf(call) !== undefined

/** The value that a formula is kept with. */
export const keptValue = (call: Node): Node | undefined => (call.t === 'fn' ? call.args[1] : undefined)

/** Names of sheets in other workbooks begin with the number of the workbook: [1]Prices. */
export const isElsewhere = (sheet: string | undefined): boolean => sheet !== undefined && /^\[\d+\]/.test(sheet)

/**
 * Whether a formula can go on in other rows of a list: a kept one must follow cells, and read the same rows elsewhere.
 */
export const canGoOn = (tree: Node): boolean =>
  !isKept(tree) ||
  (follows(tree) &&
    !someNode(
      tree,
      node => node.t === 'ref' && isElsewhere(node.sheet) && node.kind !== 'cols' && !(node.ar1 && node.ar2),
    ))
