// Numbers that people take for the same although they were calculated in different ways: 16:00 - 8:00 and 8:00,
// 1.1 * 3 and 3.3. Comparisons, criteria, look-ups and groups all ask here.

/**
 * The part of a number's size within which another one is the same. The rounding errors of a calculation stay below
 * it, and what people tell apart is larger.
 */
const CLOSE = 1e-14
/** From here on, amounts may differ by a cent within that part: such numbers are the same only when they are equal. */
const EXACT_FROM = 2 ** 39

/** Whether two numbers are the same except for rounding errors. */
export const isSameNumber = (a: number, b: number): boolean =>
  a === b || (Math.abs(a - b) <= CLOSE * Math.abs(a) && Math.abs(a) < EXACT_FROM)

/** -1, 0 or 1; NaN, which is in no order, beside NaN. */
export const compareNumbers = (a: number, b: number): number => (isSameNumber(a, b) ? 0 : Math.sign(a - b))

const isMore = (order: number): boolean => order > 0
const isLess = (order: number): boolean => order < 0
const isAtLeast = (order: number): boolean => order >= 0
const isAtMost = (order: number): boolean => order <= 0

/** Comparisons by the order of a value and a limit, as formulas write them and as rules and filters name them. */
export const ORDER_TESTS: ReadonlyMap<string | null | undefined, (order: number) => boolean> = new Map([
  ['>', isMore],
  ['<', isLess],
  ['>=', isAtLeast],
  ['<=', isAtMost],
  ['gt', isMore],
  ['lt', isLess],
  ['ge', isAtLeast],
  ['le', isAtMost],
])

/** A number rounded down; one that misses the next whole number by a rounding error is that. */
export function wholeBelow(n: number): number {
  const above = Math.ceil(n)
  return isSameNumber(n, above) ? above : Math.floor(n)
}
/** The same upwards. */
export const wholeAbove = (n: number): number => -wholeBelow(-n)
/** A number without its decimals, for counts and places: 0.29*100, which is stored below 29, means the 29th. */
export const wholePart = (n: number): number => (n < 0 ? wholeAbove(n) : wholeBelow(n))

/** 17 of the 53 binary digits are left out. */
const SPLIT = 2 ** 17 + 1

/** A number with fewer digits. */
function coarse(n: number): number {
  const split = SPLIT * n
  return split - (split - n)
}

/**
 * What numbers are filed under that will be looked for: the same ones have the same key, unless `hasTwoKeys` says
 * otherwise of the one that is looked for. Others may have it, too.
 */
export const numberKey = (n: number): number => (Math.abs(n) < EXACT_FROM ? coarse(n) : n)

/** Whether numbers that are the same as this one may be filed under two keys. */
export const hasTwoKeys = (n: number): boolean =>
  Math.abs(n) < EXACT_FROM && coarse(n * (1 - 2 * CLOSE)) !== coarse(n * (1 + 2 * CLOSE))

/** Gives the numbers of a list that are the same one number, the first of them. */
export class SameNumbers {
  private readonly filed = new Map<number, number[]>()

  of(n: number): number {
    const whole = Math.round(n)
    if (isSameNumber(n, whole)) return whole
    const key = numberKey(n)
    const keys = hasTwoKeys(n) ? [coarse(n * (1 - 2 * CLOSE)), coarse(n * (1 + 2 * CLOSE))] : [key]
    for (const near of keys) {
      const known = this.filed.get(near)?.find(other => isSameNumber(other, n))
      if (known !== undefined) return known
    }
    const list = this.filed.get(key)
    if (list) list.push(n)
    else this.filed.set(key, [n])
    return n
  }
}
