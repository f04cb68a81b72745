// Factorials, combinations and common divisors. Products are taken with exact whole numbers, so that
// a result has every digit that a number can hold; they stop as soon as no number can hold them.
import { ERR, isErr, wholePart, type XLError } from '../../core/index.ts'
import { def, finite, num, nums, ofNumbers, REQUIRED } from '../../evaluate/services.ts'
import type { Value } from '../../types.ts'

const TOO_LARGE = 1n << 1024n

/** Products 1 × 2 × 3 × … and 1 × 3 × 5 × … (or 2 × 4 × 6 × …) by their last factor, while finite. */
function products(step: 1 | 2): number[] {
  const exact = [1n, 1n]
  for (let n = 2; ; n++) {
    const next = BigInt(n) * exact[n - step]!
    if (next >= TOO_LARGE) return exact.map(Number)
    exact.push(next)
  }
}
const FACTORIALS = products(1)
const DOUBLE_FACTORIALS = products(2)

def(
  'FACT',
  ofNumbers([REQUIRED], x => (x < 0 ? ERR.NUM : (FACTORIALS[wholePart(x)] ?? ERR.NUM))),
  { lift: 'all' },
)
def(
  'FACTDOUBLE',
  ofNumbers([REQUIRED], x => {
    if (x < -1) return ERR.NUM
    return x < 0 ? 1 : (DOUBLE_FACTORIALS[wholePart(x)] ?? ERR.NUM)
  }),
  { lift: 'all' },
)

/** Ways to choose k of n things. */
function combinations(n: number, k: number): number | XLError {
  const all = BigInt(n)
  const chosen = Math.min(k, n - k)
  let ways = 1n
  for (let i = 1; i <= chosen; i++) {
    ways = (ways * (all - BigInt(chosen - i))) / BigInt(i)
    if (ways >= TOO_LARGE) return ERR.NUM
  }
  return finite(Number(ways))
}

/** Ways to line up k of n things. */
function permutations(n: number, k: number): number | XLError {
  const all = BigInt(n)
  let ways = 1n
  for (let i = 0; i < k; i++) {
    ways *= all - BigInt(i)
    if (ways >= TOO_LARGE) return ERR.NUM
  }
  return finite(Number(ways))
}

/** Counting functions of two whole numbers: whatever is no number is #NUM!. */
const counting = (f: (n: number, k: number) => number | XLError) => (args: Value[]) => {
  const n = num(args[0])
  const k = num(args[1])
  if (typeof n !== 'number' || typeof k !== 'number' || n < 0 || k < 0) return ERR.NUM
  return f(wholePart(n), wholePart(k))
}
def(
  'COMBIN',
  counting((n, k) => (k > n ? ERR.NUM : combinations(n, k))),
  { lift: 'all' },
)
def(
  'COMBINA',
  counting((n, k) => (k === 0 ? 1 : n === 0 ? 0 : combinations(n + k - 1, k))),
  { lift: 'all' },
)
def(
  'PERMUT',
  counting((n, k) => (k > n ? ERR.NUM : permutations(n, k))),
  { lift: 'all' },
)

function divisor(a: number, b: number): number {
  while (b !== 0) [a, b] = [b, a % b]
  return a
}
/** Folds the whole parts of all numbers of the arguments. */
const fold = (start: number, step: (a: number, b: number) => number) => (args: Value[]) => {
  const list = nums(args)
  if (isErr(list)) return list
  if (list.some(n => n < 0)) return ERR.NUM
  return finite(list.reduce((a, b) => step(a, wholePart(b)), start))
}
def('GCD', fold(0, divisor))
def(
  'LCM',
  fold(1, (a, b) => (a === 0 || b === 0 ? 0 : (a / divisor(a, b)) * b)),
)
