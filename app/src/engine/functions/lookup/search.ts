// How look-ups find a value in a line. Positions count from the start of the line; -1 is nowhere. The
// indexes of long lists only make a search faster: they never change what it finds.

import { lowerBound } from '../../core/filled-rows.ts'
import { compareValues, isSameNumber, isSameText, typeRank } from '../../core/index.ts'
import { latestOfKind, positionsOf, sortedNumbers } from '../../evaluate/list-indexes.ts'
import { wildcardRegex } from '../../filters/index.ts'
import type { CellValue } from '../../types.ts'
import type { Line } from './line.ts'

const NOWHERE = -1

/** A looked-up value that is a pattern with wildcards, or null. */
const patternIn = (value: CellValue): string | null => (typeof value === 'string' && /[*?~]/.test(value) ? value : null)

/** Whether two values are equal for a look-up: the same kind and value, letter case ignored. */
function equal(a: CellValue, b: CellValue): boolean {
  if (typeof a === 'number' && typeof b === 'number') return isSameNumber(a, b)
  return typeof a === 'string' && typeof b === 'string' ? isSameText(a, b) : a === b
}

/** First (or last) position of the line that a test accepts. */
function scan({ values, from, to }: Line, test: (v: CellValue) => boolean, backward = false): number {
  if (backward) {
    for (let i = to - 1; i >= from; i--) if (test(values[i]!)) return i - from
  } else for (let i = from; i < to; i++) if (test(values[i]!)) return i - from
  return NOWHERE
}

function find(line: Line, value: CellValue, backward = false): number {
  const { from, to, behind } = line
  const isBehind = behind !== undefined && equal(behind.value, value)
  if (backward && isBehind) return to - from + behind.count - 1
  const at = findRead(line, value, backward)
  return at < 0 && isBehind ? to - from : at
}

/** The same among the values that were read. */
function findRead(line: Line, value: CellValue, backward: boolean): number {
  const { values, from, to, shared } = line
  const positions = shared ? positionsOf(values, value) : null
  if (!positions) return scan(line, v => equal(v, value), backward)
  const step = backward ? -1 : 1
  for (let i = backward ? lowerBound(positions, to) - 1 : lowerBound(positions, from); ; i += step) {
    const at = positions[i]
    if (at === undefined || at < from || at >= to) return NOWHERE
    if (equal(values[at]!, value)) return at - from
  }
}

/** First text that fits a pattern. */
function findPattern(line: Line, pattern: string, backward = false): number {
  const matcher = wildcardRegex(pattern)
  return scan(line, v => typeof v === 'string' && matcher.test(v), backward)
}

/**
 * The exact search of VLOOKUP and MATCH: texts may be patterns, a blank finds a blank among the entries, and empty text
 * finds a blank, too.
 */
export function findExact(line: Line, value: CellValue): number {
  const pattern = patternIn(value)
  if (pattern !== null) return findPattern(line, pattern)
  const at = find(line, value)
  if (value !== '') return at
  const blank = find(line, null)
  return at < 0 || (blank >= 0 && blank < at) ? blank : at
}

/**
 * The approximate search: the last value not above the one looked up, in a line sorted ascending; with
 * `descending` the last one not below it. Blanks and values of another kind are stepped over.
 */
export function findSorted(line: Line, value: CellValue, descending = false): number {
  const { values, from, to, shared } = line
  const rank = typeRank(value)
  if (rank > 4) return NOWHERE
  const sign = descending ? -1 : 1
  let lo = from
  let hi = to - 1
  let answer = NOWHERE
  while (lo <= hi) {
    const mid = (lo + hi) >>> 1
    let k = mid
    if (shared) k = latestOfKind(values, rank, mid)
    else while (k >= lo && typeRank(values[k]) !== rank) k--
    if (k < lo) lo = mid + 1
    else if (compareValues(values[k], value) * sign <= 0) {
      answer = k - from
      lo = mid + 1
    } else hi = k - 1
  }
  return answer
}

/** How XMATCH and XLOOKUP look: 0 exact, -1 or the next smaller, 1 or the next larger, 2 with wildcards. */
export interface XSearch {
  mode: number
  /** From the last value to the first. */
  backward: boolean
}

/** The search of XMATCH and XLOOKUP: a blank finds a blank. */
export function findX(line: Line, value: CellValue, { mode, backward }: XSearch): number {
  const pattern = mode === 2 ? patternIn(value) : null
  if (pattern !== null) return findPattern(line, pattern, backward)
  const at = find(line, value, backward)
  if (at >= 0 || value === null || (mode !== -1 && mode !== 1)) return at
  return findNext(line, value, mode, backward)
}

/** The largest value below one (side -1), or the smallest above it (side 1). */
function findNext(line: Line, value: CellValue, side: -1 | 1, backward: boolean): number {
  const { values, from, to } = line
  const numbers = line.shared && typeof value === 'number' ? sortedNumbers(values, from, to) : null
  if (numbers && typeof value === 'number') {
    // The value itself is not there, so the ones around it stand side by side.
    const above = lowerBound(numbers, value)
    const next = numbers[side < 0 ? above - 1 : above]
    return next === undefined ? NOWHERE : find(line, next, backward)
  }
  const rank = typeRank(value)
  let best: CellValue = null
  let answer = NOWHERE
  for (let n = 0; n < to - from; n++) {
    const i = backward ? to - 1 - n : from + n
    const v = values[i]!
    if (v === null || typeRank(v) !== rank || compareValues(v, value) !== side) continue
    if (best !== null && compareValues(v, best) !== -side) continue
    best = v
    answer = i - from
  }
  return answer
}
