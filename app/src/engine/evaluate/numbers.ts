// The lists of numbers that SUM, AVERAGE, MEDIAN and similar functions work with. What the formulas down a
// table ask about one long reference is worked out once for them all: its numbers, the list of them,
// and totals that grow from row to row.

import { lowerBound } from '../core/filled-rows.ts'
import { isErr, Matrix, RangeRef, recent, remembering, toNum, type XLError } from '../core/index.ts'
import type { CellValue, Value } from '../types.ts'
import { eachArg } from './args.ts'
import { type Cells, countedAs, type NumsOptions, type Stretch } from './number-runs.ts'
import type { StretchTotal } from './stretches.ts'

export type { NumsOptions, Stretch }

/** A reference for functions of lists that see only part of its cells: the others are blank to them. */
export class PartialRef extends RangeRef {
  readonly cells: Cells
  /** The same text for all references to the sheet that leave out the same cells. */
  readonly leftOut: string
  constructor({ sheet, r1, c1, r2, c2 }: RangeRef, cells: Cells, leftOut: string) {
    super(sheet, r1, c1, r2, c2)
    this.cells = cells
    this.leftOut = leftOut
  }
  override value(r: number, c: number): CellValue {
    return this.cells.getValue(this.r1 + r, this.c1 + c)
  }
  override each(visit: (v: CellValue, r: number, c: number) => boolean | undefined): void {
    this.cells.eachPosition(this, (r, c) => visit(this.cells.getValue(r, c), r, c))
  }
  override toPart(): Matrix {
    return new Matrix([this.values()])
  }
}

/** Smaller references are read again each time, and so are very wide ones. */
const SHARED_CELLS = 200
const SHARED_COLUMNS = 64

const ONLY_NUMBERS: NumsOptions = {}

/** The numbers of a long reference, or null for any other argument. */
export function sharedNumbers(v: Value, options: NumsOptions = ONLY_NUMBERS): Stretch | null {
  if (!(v instanceof RangeRef) || v.size < SHARED_CELLS || v.cols > SHARED_COLUMNS) return null
  const { cache } = v.sheet
  const seen = v instanceof PartialRef ? cache.without(v.leftOut, v.cells) : cache
  return seen.numbers.read(v, options)
}

/** Adds the numbers of an argument to a list; ends with the first error, which it returns. */
function gather(arg: Value, options: NumsOptions, out: number[]): XLError | null {
  const shared = sharedNumbers(arg, options)
  if (shared) {
    if (!shared.firstError) for (let i = shared.from; i < shared.to; i++) out.push(shared.list[i]!)
    return shared.firstError
  }
  let failed: XLError | null = null
  eachArg(arg, (v, inRef) => {
    const n = inRef ? countedAs(v, options) : v === null ? null : toNum(v)
    if (typeof n === 'number') out.push(n)
    else failed = n
    return failed !== null
  })
  return failed
}

/**
 * The numbers of a list of arguments, or the first error met. Texts and booleans in references
 * are passed over; given directly they must read as numbers.
 */
export function nums(args: readonly Value[], options: NumsOptions = ONLY_NUMBERS): number[] | XLError {
  const out: number[] = []
  for (const arg of args) {
    const failed = gather(arg, options, out)
    if (failed) return failed
  }
  return out
}

const parts = remembering<readonly number[], { from: number; to: number; numbers: readonly number[] }[]>(() => [])

/**
 * The numbers of one argument, or the first error in it. Formulas about the same long reference get
 * the same list, under which more can be remembered; it is not to be changed.
 */
export function numbersOf(v: Value, options?: NumsOptions): readonly number[] | XLError {
  const shared = sharedNumbers(v, options)
  if (!shared) return nums([v], options)
  const { list, from, to, firstError } = shared
  if (firstError) return firstError
  return recent(
    parts(list),
    part => part.from === from && part.to === to,
    () => ({ from, to, numbers: list.slice(from, to) }),
  ).numbers
}

/** What the numbers from one place on come to, for every end that a formula has asked for. */
interface Progress<T> {
  from: number
  ends: number[]
  results: T[]
}

/**
 * Makes a function of all numbers among its arguments that takes them one after the other: `add`
 * goes on from what the numbers before came to, over list[from] up to list[to], that one left out.
 * So does a formula whose reference reaches further than the one above it. `elsewhere` is a quicker way for
 * formulas that each begin at another place.
 */
export function accumulating<T>(
  start: T,
  add: (before: T, list: readonly number[], from: number, to: number) => T,
  options?: NumsOptions,
  elsewhere?: StretchTotal<T>,
): (args: readonly Value[]) => T | XLError {
  const known = remembering((_: readonly number[]): { progress: Progress<T>[]; begun: number[] } => ({
    progress: [],
    begun: [],
  }))

  const totalOf = ({ list, from, to }: Stretch): T => {
    const { progress, begun } = known(list)
    // From a place that is asked for again, totals grow from row to row.
    if (elsewhere && !begun.includes(from) && progress.every(own => own.from !== from)) {
      recent(
        begun,
        place => place === from,
        () => from,
      )
      const total = elsewhere(list, from, to)
      if (total !== null) return total
    }
    const { ends, results } = recent(
      progress,
      own => own.from === from,
      () => ({ from, ends: [from], results: [start] }),
    )
    const before = lowerBound(ends, to + 1) - 1
    if (ends[before] === to) return results[before]!
    const result = add(results[before]!, list, ends[before]!, to)
    ends.splice(before + 1, 0, to)
    results.splice(before + 1, 0, result)
    return result
  }

  return args => {
    const shared = sharedNumbers(args[0], options)
    if (shared?.firstError) return shared.firstError
    const others = nums(shared ? args.slice(1) : args, options)
    return isErr(others) ? others : add(shared ? totalOf(shared) : start, others, 0, others.length)
  }
}
