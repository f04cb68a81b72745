// Rows or columns of a report that are read together, and where they are once it is laid out again. They are
// known one by one: a filter hides some of them, and another order puts others between them.
import { type Line, Lines, pathOf } from './report-lines.ts'

/** Rows or columns next to each other, as they stood in some layout. */
export interface Part {
  readonly lines: Lines
  readonly from: number
  readonly to: number
}

/** Such rows or columns in one of the `lines` that a pivot table remembers. */
export type KeptPart = readonly [lines: number, from: number, to: number]

/** Rows or columns as a pivot table remembers them; blank ones stood for nothing. */
export function linesOf(kept: readonly Line[]): Lines {
  const lines = new Lines()
  for (const [i, line] of kept.entries()) if (line) lines.add(i, line, false)
  return lines
}

/** The rows and columns of earlier layouts that have to be remembered, each once. */
export class KeptLines {
  private readonly found = new Map<Lines, { n: number; first: number }>()

  add({ lines, from, to }: Part): KeptPart {
    let kept = this.found.get(lines)
    if (!kept) {
      const first = lines.keys.findIndex(line => line !== undefined)
      this.found.set(lines, (kept = { n: this.found.size, first }))
    }
    const { n, first } = kept
    return [n, Math.max(0, from - first), to - first]
  }
  list(): Line[][] {
    return Array.from(this.found, ([{ keys }, { first }]) => Array.from(keys.slice(first), line => line ?? ''))
  }
}

/** How an earlier layout and the present one find each other's rows or columns; -1 for what the other one lacks. */
interface Match {
  readonly nowOf: Int32Array
  readonly thenOf: Int32Array
  /** How many of the earlier ones don't show now. */
  readonly hidden: number
}

/** The rows or the columns of the present layout. */
export class LinesNow {
  readonly lines: Lines
  private readonly matches = new Map<Lines, Match>()
  private readonly included = new Map<Lines, Map<Lines, boolean>>()

  constructor(lines: Lines) {
    this.lines = lines
  }

  /**
   * The places from the first to the last one that shows of some parts; null when none does, or others stand between
   * them.
   */
  placeOf(parts: readonly Part[]): readonly [number, number] | null {
    let [first, last] = [Infinity, -1]
    for (const { lines, from, to } of parts) {
      const { nowOf } = this.match(lines)
      for (let i = from; i <= to; i++) {
        const place = nowOf[i]!
        if (!(place >= 0)) continue
        first = Math.min(first, place)
        last = Math.max(last, place)
      }
    }
    return last < 0 || this.hasOthers(parts, first, last) ? null : [first, last]
  }
  /**
   * Whether something stands at these places now that earlier layouts had outside of the parts. New items belong where
   * they come, unless only their totals brought them there.
   */
  hasOthers(parts: readonly Part[], first: number, last: number): boolean {
    const known = parts.map(({ lines, from, to }) => ({ thenOf: this.match(lines).thenOf, from, to }))
    for (let i = first; i <= last; i++) {
      const isHeld = known.some(({ thenOf, from, to }) => thenOf[i]! >= from && thenOf[i]! <= to)
      if (!isHeld && (this.isRanked(i) || known.some(({ thenOf }) => thenOf[i]! >= 0))) return true
    }
    return false
  }
  /**
   * The parts that have to be remembered: cells don't tell of rows and columns that don't show now. Where the parts
   * themselves don't show, cells tell nothing.
   */
  toRemember(parts: readonly Part[], areShown: boolean): Part[] {
    const saysMore = ({ lines }: Part, other: Part, isBefore: boolean): boolean =>
      this.hasAll(lines, other.lines) && (isBefore || !this.hasAll(other.lines, lines))
    return parts.filter((part, i) => {
      if (areShown && this.match(part.lines).hidden === 0) return false
      return !parts.some((other, j) => j !== i && saysMore(other, part, j < i))
    })
  }

  private isRanked(at: number): boolean {
    const { keys, ranked } = this.lines
    const line = ranked.length > 0 ? keys[at] : undefined
    const [field] = (line && pathOf(line)?.at(-1)) || []
    return field !== undefined && ranked.includes(field)
  }
  /** Whether a layout had everything that another one had. */
  private hasAll(lines: Lines, other: Lines): boolean {
    let known = this.included.get(lines)
    if (!known) this.included.set(lines, (known = new Map()))
    let hasAll = known.get(other)
    if (hasAll === undefined) {
      hasAll = other.keys.every(line => line === undefined || lines.find(line) !== undefined)
      known.set(other, hasAll)
    }
    return hasAll
  }
  private match(then: Lines): Match {
    let match = this.matches.get(then)
    if (match) return match
    const nowOf = new Int32Array(then.keys.length).fill(-1)
    const thenOf = new Int32Array(this.lines.keys.length).fill(-1)
    let hidden = 0
    for (const [i, line] of then.keys.entries()) {
      const place = line === undefined ? undefined : this.lines.find(line)
      if (place !== undefined) {
        nowOf[i] = place
        thenOf[place] = i
      } else if (line !== undefined) hidden++
    }
    this.matches.set(then, (match = { nowOf, thenOf, hidden }))
    return match
  }
}
