// Conditional formats: what the rules of a sheet make of each cell. The grid asks for every visible cell at
// every repaint, so a result is kept until the workbook changes, or the day, which date rules look at.
import { KEY } from '../core/index.ts'
import type { Borders, Rect, Style } from '../types.ts'
import type { ConditionalFormat, RuleStyle } from '../workbook/records.ts'
import type { Sheet } from '../workbook/sheet.ts'
import { GRAPHICS, HIGHLIGHTS } from './conditions.ts'
import { shownBorders, withResult } from './shown-style.ts'
import { type RuleStatistics, statisticsOf } from './statistics.ts'

export interface DataBar {
  /** Length as part of the cell's width. */
  pct: number
  color: string
  gradient: boolean
}
export interface CellIcon {
  set: string
  /** -1 for none, where the value is hidden all the same. */
  idx: number
  /** The icon stands instead of the value. */
  only?: boolean | undefined
}
/** What the rules that apply to a cell add to its own formatting. */
export interface ConditionalResult extends RuleStyle {
  readonly bar?: DataBar
  readonly icon?: CellIcon
}

/** A rule, with those of its ranges that cross some row. */
interface RuleInRow {
  rule: ConditionalFormat
  ranges: readonly Rect[]
}

/** At most this many results are kept for one sheet; then all are forgotten. */
const MOST_RESULTS = 100_000

/** How far the rules of a cell have been looked at, and what those before have given. */
interface Begun {
  next: number
  given: ConditionalResult[]
}

/** Rules of a cell between two looks at the clock. */
const RULES_AT_ONCE = 16

/** What was found out about the rules of a sheet. */
class SheetResults {
  readonly cells = new Map<number, ConditionalResult | null>()
  readonly begun = new Map<number, Begun>()
  private readonly rows = new Map<number, readonly RuleInRow[]>()
  private readonly rules: readonly ConditionalFormat[]

  constructor(sheet: Sheet) {
    this.rules = sheet.condFormats
  }
  /** Rules with a range that crosses a row, in their order. */
  inRow(r: number): readonly RuleInRow[] {
    let found = this.rows.get(r)
    if (!found) {
      found = this.rules.flatMap(rule => {
        const ranges = rule.ranges.filter(({ r1, r2 }) => r >= r1 && r <= r2)
        return ranges.length > 0 ? { rule, ranges } : []
      })
      this.rows.set(r, found)
    }
    return found
  }
}

/** Several results in one; the first that says something about a part of the format counts. */
function layered(results: readonly ConditionalResult[]): ConditionalResult {
  const merged: ConditionalResult = {}
  let borders: Borders | undefined
  for (const result of results.toReversed()) {
    Object.assign(merged, result)
    const lines = shownBorders(result)
    if (lines) borders = { ...borders, ...lines }
  }
  return borders ? { ...merged, borderColor: undefined, borders } : merged
}

const nextMidnight = (): number => new Date().setHours(24, 0, 0, 0)

/** What changes: results are kept while its `version` stays the same. */
export interface Versioned {
  readonly version: number
}

/** Finds the results of rules, and keeps them as long as what it was made for stays at one version. */
export class CFEngine {
  readonly owner: Versioned
  /** The state of the workbook for which everything below holds. */
  private version = -1
  private midnight = 0
  private stats = new Map<ConditionalFormat, RuleStatistics>()
  private results = new Map<Sheet, SheetResults>()

  constructor(owner: Versioned) {
    this.owner = owner
  }

  private forgetOld(): void {
    const { version } = this.owner
    if (this.version === version && Date.now() < this.midnight) return
    this.version = version
    this.midnight = nextMidnight()
    this.stats = new Map()
    this.results = new Map()
  }

  /** What the cells of a rule amount to: their numbers in order, average, counts. */
  ruleStats(sheet: Sheet, rule: ConditionalFormat): RuleStatistics {
    this.forgetOld()
    let stats = this.stats.get(rule)
    if (!stats) {
      stats = statisticsOf(sheet, rule.ranges)
      this.stats.set(rule, stats)
    }
    return stats
  }

  /**
   * The result for one cell, or null when no rule applies. Of two rules that say something about the same
   * part of the format, the one higher in the list counts.
   */
  eval(sheet: Sheet, r: number, c: number): ConditionalResult | null {
    return this.evalUntil(sheet, r, c, Number.POSITIVE_INFINITY) ?? null
  }

  /**
   * The same, but undefined when the result isn't known at some time of the clock. Asked again, it goes on from where
   * it was.
   */
  evalUntil(sheet: Sheet, r: number, c: number, end: number): ConditionalResult | null | undefined {
    if (sheet.condFormats.length === 0) return null
    this.forgetOld()
    let results = this.results.get(sheet)
    if (!results || results.cells.size >= MOST_RESULTS) {
      results = new SheetResults(sheet)
      this.results.set(sheet, results)
    }
    const key = KEY(r, c)
    const known = results.cells.get(key)
    if (known !== undefined) return known

    const rules = results.inRow(r)
    const { next, given } = results.begun.get(key) ?? { next: 0, given: [] }
    for (let i = next; i < rules.length; i++) {
      if (i % RULES_AT_ONCE === 0 && end < Number.POSITIVE_INFINITY && Date.now() >= end) {
        if (i > 0) results.begun.set(key, { next: i, given })
        return undefined
      }
      const { rule, ranges } = rules[i]!
      const hit = ranges.some(({ c1, c2 }) => c >= c1 && c <= c2) ? this.evalRule(sheet, rule, r, c) : null
      if (hit) given.push(hit)
      if (hit && rule.stop) break
    }
    const result = given.length > 1 ? layered(given) : (given[0] ?? null)
    results.begun.delete(key)
    results.cells.set(key, result)
    return result
  }

  /** The style of a cell with what its rules add, apart from colours: see `withResult`. */
  styleOf(sheet: Sheet, r: number, c: number): Style {
    return withResult(sheet.getStyle(r, c), this.eval(sheet, r, c))
  }

  /** The result of one rule for one of its cells, or null when it does not apply. */
  evalRule(sheet: Sheet, rule: ConditionalFormat, r: number, c: number): ConditionalResult | null {
    const value = sheet.getValue(r, c)
    const graphic = GRAPHICS.get(rule.type)
    const at = { sheet, rule, r, c, stats: () => this.ruleStats(sheet, rule) }
    if (graphic) return typeof value === 'number' ? graphic(value, rule, at) : null
    return HIGHLIGHTS.get(rule.type)?.(value, at) ? (rule.style ?? {}) : null
  }
}
