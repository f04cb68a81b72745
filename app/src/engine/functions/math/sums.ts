// Sums and products of whole lists, and sums over pairs of them.
import { ERR, isErr, round15 } from '../../core/index.ts'
import { accumulating, def, finite, nums, sizeOf, stretchSum, toMatrices } from '../../evaluate/services.ts'
import type { WorksheetFunction } from '../../types.ts'
import { eachPair } from '../stats/pairs.ts'

const ofList =
  (f: (list: readonly number[]) => number): WorksheetFunction =>
  args => {
    const list = nums(args)
    return isErr(list) ? list : finite(f(list))
  }

const sum = accumulating(
  0,
  (total, list, from, to) => {
    for (let i = from; i < to; i++) total += list[i]!
    return total
  },
  undefined,
  stretchSum,
)
def('SUM', args => {
  const total = sum(args)
  return isErr(total) ? total : finite(round15(total))
})
def(
  'PRODUCT',
  ofList(list => (list.length === 0 ? 0 : list.reduce((total, n) => total * n, 1))),
)
def(
  'SUMSQ',
  ofList(list => list.reduce((total, n) => total + n * n, 0)),
)

def('SUMPRODUCT', args => {
  if (args.length === 0) return ERR.VALUE
  const arrays = toMatrices(args)
  const first = arrays[0]!
  const { rows, cols } = sizeOf(first)
  if (arrays.some(m => sizeOf(m).rows !== rows || sizeOf(m).cols !== cols)) return ERR.VALUE
  const { data: places } = first
  let total = 0
  for (let r = 0; r < places.length; r++) {
    for (let c = 0; c < first.cols; c++) {
      let product = 1
      for (const { data } of arrays) {
        const v = data[r]?.[c]
        if (isErr(v)) return v
        product *= typeof v === 'number' ? v : 0
      }
      total += product
    }
  }
  return finite(total)
})

/** Adds up a term of every pair of numbers at the same place in two lists. */
const ofPairs =
  (term: (x: number, y: number) => number): WorksheetFunction =>
  ([xs, ys]) => {
    let total = 0
    let pairs = 0
    const failed = eachPair(xs, ys, (x, y) => {
      total += term(x, y)
      pairs++
      return undefined
    })
    if (failed) return failed
    return pairs === 0 ? ERR.DIV0 : finite(total)
  }
def(
  'SUMX2MY2',
  ofPairs((x, y) => x * x - y * y),
)
def(
  'SUMX2PY2',
  ofPairs((x, y) => x * x + y * y),
)
def(
  'SUMXMY2',
  ofPairs((x, y) => (x - y) ** 2),
)
