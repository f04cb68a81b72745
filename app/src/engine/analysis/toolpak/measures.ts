// Statistics that several tools share. Sums keep their digits, so that numbers which never vary have no spread.
import { ERR, type XLError } from '../../core/index.ts'
import { tInvFull } from '../../functions/dist/index.ts'
import { mean, squaredDeviations, total } from '../../functions/stats/sums.ts'
import { bad } from './out.ts'

export { mean, squaredDeviations }

/** What a cell shows in place of a result. */
export type Result = number | XLError

export const sum = (list: readonly number[]): number => total(list, x => x)

/** A number that a cell can hold, else #NUM!. */
export const num = (x: number): Result => (Number.isFinite(x) ? x : ERR.NUM)

export const div = (a: number, b: number): Result => (b === 0 ? ERR.DIV0 : num(a / b))

/** Continues with a number; an error value stays. */
export const ifNumber = (x: Result, next: (x: number) => Result): Result => (typeof x === 'number' ? next(x) : x)

/** A share as a label: 0.95 is "95.0%". */
export const pctLabel = (share: number): string => `${(Math.round(share * 1000) / 10).toFixed(1)}%`

/** Ends the tool unless alpha is a probability between 0 and 1. */
export function alphaOk(alpha: number): void {
  if (!(alpha > 0 && alpha < 1)) bad('Alpha must be greater than zero and less than 1.')
}

/** Ends the tool unless the confidence level is a probability between 0 and 1. */
export function checkConfidence(level: number): void {
  if (!(level > 0 && level < 1)) bad('The confidence level must be greater than 0% and less than 100%.')
}

/** The critical t of one tail, and of both. */
export const tCrit1 = (alpha: number, df: number): number => -tInvFull(alpha, df)
export const tCrit2 = (alpha: number, df: number): number => -tInvFull(alpha / 2, df)

/** The largest magnitude in some lists. */
export function largest(...lists: readonly (readonly number[])[]): number {
  let most = 0
  for (const list of lists) for (const x of list) if (Math.abs(x) > most) most = Math.abs(x)
  return most
}

/**
 * A sum of n squared differences between numbers of at most a size; 0 when rounding alone can have made it.
 * Without this, data that a model explains completely would be tested against noise.
 */
export const settled = (squares: number, n: number, size: number): number =>
  squares <= n * (1e-14 * size) ** 2 ? 0 : squares

/** Lists of numbers as distances from the mean of all: differences between their means keep all their digits. */
export function distances(lists: readonly (readonly number[])[]): number[][] {
  const middle = mean(lists.flat())
  return lists.map(list => list.map(x => x - middle))
}

/** How far apart the means of two lists are. */
export function meanDifference(x: readonly number[], y: readonly number[]): number {
  if (mean(x) === mean(y)) return 0
  const [a, b] = distances([x, y])
  return mean(a!) - mean(b!)
}

/** Sample variance. */
export const varS = (list: readonly number[]): Result =>
  list.length < 2 ? ERR.DIV0 : num(squaredDeviations(list) / (list.length - 1))

export function median(sorted: readonly number[]): number {
  const half = sorted.length >> 1
  return sorted.length % 2 ? sorted[half]! : mean([sorted[half - 1]!, sorted[half]!])
}

/** The most frequent value; among equals the one that was first to occur as often. */
export function mode(list: readonly number[]): Result {
  const counts = new Map<number, number>()
  let best = 1
  let result: Result = ERR.NA
  for (const x of list) {
    const count = (counts.get(x) ?? 0) + 1
    counts.set(x, count)
    if (count > best) {
      best = count
      result = x
    }
  }
  return result
}

/** Sum of the deviations from the mean, in standard deviations, raised to a power; #DIV/0! without spread. */
function standardMoment(list: readonly number[], power: number): Result {
  const middle = mean(list)
  const s = Math.sqrt(squaredDeviations(list) / (list.length - 1))
  return s === 0 ? ERR.DIV0 : total(list, x => ((x - middle) / s) ** power)
}

export function skew(list: readonly number[]): Result {
  const n = list.length
  if (n < 3) return ERR.DIV0
  return ifNumber(standardMoment(list, 3), moment => num((n / ((n - 1) * (n - 2))) * moment))
}

export function kurt(list: readonly number[]): Result {
  const n = list.length
  if (n < 4) return ERR.DIV0
  const scale = (n * (n + 1)) / ((n - 1) * (n - 2) * (n - 3))
  return ifNumber(standardMoment(list, 4), m => num(scale * m - (3 * (n - 1) ** 2) / ((n - 2) * (n - 3))))
}

/** Sum of the products of the deviations of two lists. */
function mixedDeviations(x: readonly number[], y: readonly number[]): number {
  const middleX = mean(x)
  const middleY = mean(y)
  return total(x, (a, i) => (a - middleX) * (y[i]! - middleY))
}

/** Pearson's r, never beyond 1 by a rounding error. */
export function correl(x: readonly number[], y: readonly number[]): Result {
  const spreadX = Math.sqrt(squaredDeviations(x))
  const spreadY = Math.sqrt(squaredDeviations(y))
  if (spreadX === 0 || spreadY === 0) return ERR.DIV0
  return num(Math.max(-1, Math.min(1, mixedDeviations(x, y) / spreadX / spreadY)))
}

/** Population covariance. */
export const covP = (x: readonly number[], y: readonly number[]): Result => num(mixedDeviations(x, y) / x.length)
