// What each type of rule makes of one cell: highlights ask yes or no, graphics give a number its bar,
// colour or icon.
import { isColor, mix } from '../core/colors.ts'
import {
  compareValues,
  ERR,
  foldCase,
  isBlank,
  isErr,
  nowSerial,
  numToText,
  ORDER_TESTS,
  parseInput,
  RangeRef,
  serialToDate,
  toBool,
} from '../core/index.ts'
import type { CellValue } from '../types.ts'
import type { ChosenIcon, ConditionalFormat } from '../workbook/records.ts'
import type { Sheet } from '../workbook/sheet.ts'
import type { ConditionalResult } from './conditional-formats.ts'
import { iconIndex, iconSetName, percentile } from './icon-sets.ts'
import { evalRel, valueRel } from './relative-formula.ts'
import type { RuleStatistics } from './statistics.ts'

/** The colour of data bars whose rule names none. */
export const BAR_COLOR = '#638ec6'

/** Stands where a rule has no icon for a value, which it may hide all the same. */
const NO_ICON: ChosenIcon = { set: '', idx: -1 }

/** A rule at one of its cells. */
export interface RuleAtCell {
  sheet: Sheet
  rule: ConditionalFormat
  r: number
  c: number
  stats: () => RuleStatistics
}

/** The cell that a rule's formulas are written for. */
const baseOf = ({ ranges }: ConditionalFormat): { r: number; c: number } => ({
  r: ranges[0]?.r1 ?? 0,
  c: ranges[0]?.c1 ?? 0,
})

/** A limit of a rule at a cell: a formula's value, or what the text means when it is typed. */
function operand({ sheet, rule, r, c }: RuleAtCell, limit: number | string | undefined): CellValue {
  if (limit === undefined || limit === null || limit === '') return null
  if (typeof limit === 'number') return limit
  if (!limit.startsWith('=')) return parseInput(limit).value
  return evalRel(sheet, limit, baseOf(rule), { r, c }) ?? ERR.VALUE
}

/**
 * Whether a value can be above or below a limit: numbers are asked for numbers, texts for texts. A blank limit is 0.
 */
const isOfKind = (value: CellValue, limit: CellValue): boolean => typeof value === typeof (limit ?? 0)

function compares(value: CellValue, at: RuleAtCell): boolean {
  const { op, v1, v2 } = at.rule
  if (isErr(value) || (value === null && op !== 'eq' && op !== 'ne')) return false
  const first = operand(at, v1)
  if (isErr(first)) return false
  if (op === 'eq' || op === 'ne') return (compareValues(value, first) === 0) === (op === 'eq')
  if (!isOfKind(value, first)) return false
  const holds = ORDER_TESTS.get(op)
  if (holds) return holds(compareValues(value, first))
  if (op !== 'between' && op !== 'notBetween') return false
  const second = operand(at, v2)
  if (isErr(second) || !isOfKind(value, second)) return false
  const [low, high] = compareValues(first, second) <= 0 ? [first, second] : [second, first]
  return (compareValues(value, low) >= 0 && compareValues(value, high) <= 0) === (op === 'between')
}

const TEXT_TESTS: ReadonlyMap<string | undefined, (text: string, part: string) => boolean> = new Map([
  ['contains', (text: string, part: string) => text.includes(part)],
  ['notContains', (text: string, part: string) => !text.includes(part)],
  ['begins', (text: string, part: string) => text.startsWith(part)],
  ['ends', (text: string, part: string) => text.endsWith(part)],
])

function textOf(value: CellValue): string {
  if (typeof value === 'number') return numToText(value)
  return typeof value === 'boolean' ? String(value).toUpperCase() : String(value)
}

/** The text that a rule looks for: its own, or that of a cell. Null when the cell is blank or has an error. */
function wantedText({ sheet, rule, r, c }: RuleAtCell): string | null {
  if (rule.formula === undefined) return String(rule.text ?? '')
  const area = valueRel(sheet, rule.formula, baseOf(rule), { r, c })
  // A blank cell is blank here, and no 0.
  const found = area instanceof RangeRef ? area.value(0, 0) : evalRel(sheet, rule.formula, baseOf(rule), { r, c })
  return isBlank(found) || isErr(found) ? null : textOf(found)
}

const monthOf = (day: number): number => {
  const { y, m } = serialToDate(day)
  return y * 12 + m
}
/** The Sunday on or before a day. */
const weekOf = (day: number): number => day - serialToDate(day).wd

const PERIODS: ReadonlyMap<string | undefined, (day: number, today: number) => boolean> = new Map([
  ['today', (day: number, today: number) => day === today],
  ['yesterday', (day: number, today: number) => day === today - 1],
  ['tomorrow', (day: number, today: number) => day === today + 1],
  ['last7', (day: number, today: number) => day > today - 7 && day <= today],
  ['thisWeek', (day: number, today: number) => weekOf(day) === weekOf(today)],
  ['lastWeek', (day: number, today: number) => weekOf(day) === weekOf(today) - 7],
  ['nextWeek', (day: number, today: number) => weekOf(day) === weekOf(today) + 7],
  ['thisMonth', (day: number, today: number) => monthOf(day) === monthOf(today)],
  ['lastMonth', (day: number, today: number) => monthOf(day) === monthOf(today) - 1],
  ['nextMonth', (day: number, today: number) => monthOf(day) === monthOf(today) + 1],
])

const occurs = (value: CellValue, at: RuleAtCell): number => (value === null ? 0 : at.stats().count(value))

/** The last number that a top or bottom rule takes in; not a number when there are none. */
function lastTaken({ rule, stats }: RuleAtCell): number {
  const numbers = stats()
  const n = rule.n || 10
  const wanted = Math.floor(rule.percent ? (numbers.length * n) / 100 : n)
  const taken = Math.min(Math.max(1, wanted), numbers.length)
  return numbers.at(taken, rule.type === 'top' ? 'highest' : 'lowest')
}

function isBeyondAverage(value: CellValue, { rule, stats }: RuleAtCell, side: 1 | -1): boolean {
  if (typeof value !== 'number') return false
  const { avg, deviation } = stats()
  const beyond = (value - avg) * side - (rule.deviations ? rule.deviations * deviation : 0)
  return beyond > 0 || (rule.equal === true && beyond === 0)
}

/** Rules that give their style to the cells they hit. */
export const HIGHLIGHTS: ReadonlyMap<string, (value: CellValue, at: RuleAtCell) => boolean> = new Map([
  ['cellIs', compares],
  [
    'text',
    (value, at) => {
      const wanted = value === null ? null : wantedText(at)
      return wanted !== null && TEXT_TESTS.get(at.rule.op)?.(foldCase(textOf(value)), foldCase(wanted)) === true
    },
  ],
  ['dup', (value, at) => occurs(value, at) > 1],
  ['unique', (value, at) => occurs(value, at) === 1],
  ['top', (value, at) => typeof value === 'number' && value >= lastTaken(at)],
  ['bottom', (value, at) => typeof value === 'number' && value <= lastTaken(at)],
  ['aboveAvg', (value, at) => isBeyondAverage(value, at, 1)],
  ['belowAvg', (value, at) => isBeyondAverage(value, at, -1)],
  ['blanks', isBlank],
  ['noBlanks', value => !isBlank(value)],
  ['errors', isErr],
  ['noErrors', value => !isErr(value)],
  [
    'date',
    (value, { rule }) =>
      typeof value === 'number' && PERIODS.get(rule.period)?.(Math.floor(value), Math.floor(nowSerial())) === true,
  ],
  [
    'formula',
    (_value, { sheet, rule, r, c }) => toBool(evalRel(sheet, rule.formula ?? '', baseOf(rule), { r, c })) === true,
  ],
] satisfies [string, (value: CellValue, at: RuleAtCell) => boolean][])

const SCALE = ['#f8696b', '#ffeb84', '#63be7b']

/** How far a value lies between two numbers; the whole way when they are one. */
const partBetween = (value: number, low: number, high: number): number =>
  high === low ? 1 : (value - low) / (high - low)

/** What a limit is at the moment: a number, or what its formula gives. */
function numberOf(val: number | string | undefined, sheet: Sheet, rule: ConditionalFormat): number {
  const base = baseOf(rule)
  return Number(typeof val === 'string' && val.startsWith('=') ? evalRel(sheet, val, base, base) : val) || 0
}

/** The numbers that the limits of a scale stand for at the moment; undefined for a rule without any. */
function limitsOf({ sheet, rule, stats }: RuleAtCell): number[] | undefined {
  return rule.limits?.map(({ type, val }) => {
    const { min, max } = stats()
    if (type === 'min' || type === 'max') return type === 'min' ? min : max
    const x = numberOf(val, sheet, rule)
    if (type === 'num') return x
    return type === 'percentile' ? percentile(stats().sorted, x) : min + ((max - min) * x) / 100
  })
}

function scaleColor(number: number, colors: readonly string[], at: RuleAtCell): string {
  const [first = '', second = first, third] = colors
  const stats = at.stats()
  const own = limitsOf(at)
  const [min, mid, max] =
    own?.length === colors.length
      ? [own[0]!, own[1]!, own.at(-1)!]
      : [stats.min, third === undefined ? stats.max : stats.mid, stats.max]
  if (min === max) return third === undefined ? first : second
  const value = Math.min(Math.max(min, max), Math.max(Math.min(min, max), number))
  if (third === undefined) return mix(first, second, partBetween(value, min, max))
  return value <= mid
    ? mix(first, second, partBetween(value, min, mid))
    : mix(second, third, partBetween(value, mid, max))
}

/** Rules that show how a number stands among the others. */
export const GRAPHICS: ReadonlyMap<
  string,
  (value: number, rule: ConditionalFormat, at: RuleAtCell) => ConditionalResult
> = new Map([
  [
    'dataBar',
    (value: number, { color, gradient }: ConditionalFormat, at: RuleAtCell): ConditionalResult => {
      const { min, max } = at.stats()
      const limits = limitsOf(at)
      const [low = Math.min(0, min), high = max] = limits ?? []
      const shortest = limits && value <= low ? 0 : 0.03
      // Where nothing is counted yet, all numbers are 0: none of them is the highest.
      const part = value === 0 && low === high ? 0 : partBetween(value, low, high)
      const pct = Math.min(1, Math.max(shortest, part))
      // A file may have called anything a colour, and a canvas stops at what is none.
      return { bar: { pct, color: isColor(color) ? color : BAR_COLOR, gradient: gradient !== false } }
    },
  ],
  [
    'colorScale',
    (value: number, { colors }: ConditionalFormat, at: RuleAtCell): ConditionalResult => ({
      fill: scaleColor(value, colors?.length ? colors : SCALE, at),
    }),
  ],
  [
    'iconSet',
    (value: number, rule: ConditionalFormat, at: RuleAtCell): ConditionalResult => {
      const thresholds = rule.thresholds?.map(limit => ({ ...limit, val: numberOf(limit.val, at.sheet, rule) }))
      const idx = iconIndex({ ...rule, thresholds }, value, at.stats())
      const only = rule.iconOnly === true
      const icon = rule.icons ? (rule.icons[idx] ?? NO_ICON) : { set: iconSetName(rule.set), idx }
      return icon === NO_ICON && !only ? {} : { icon: { ...icon, only } }
    },
  ],
])
