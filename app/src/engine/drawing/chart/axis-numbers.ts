// Numbers beside an axis: in the format of the cells, with the decimals that its steps need and no more.
import { adjustDecimals, generalNumber, isDateFormat, uncoloredText } from '../../format/index.ts'
import type { AxisRules } from './checked-axes.ts'
import type { Scale } from './ticks.ts'

/** Decimals that a number needs, at most ten. */
function decimalsOf(value: number): number {
  const [mantissa = '', exponent = '0'] = Number(value.toPrecision(10)).toString().split('e')
  return Math.min(10, Math.max(0, (mantissa.split('.')[1]?.length ?? 0) - Number(exponent)))
}

/** Quoted, bracketed and escaped text of a number format: no digits stand there. */
const NO_DIGITS = /"[^"]*"?|\[[^\]]*\]?|[\\_*].?/g

/** A cell format with as many decimals as steps on an axis need. */
function formatFor(format: string, step: number): string {
  const digits = format.split(';')[0]!.replace(NO_DIGITS, '')
  if (isDateFormat(format) || /[e/@]/i.test(digits) || !/[0#?]/.test(digits)) return format
  // Commas behind the last digit divide by a thousand each.
  const thousands = /[0#?](,+)(?![0#?,])/.exec(digits)?.[1]?.length ?? 0
  const scaled = (digits.includes('%') ? step * 100 : step) / 1000 ** thousands
  const wanted = decimalsOf(scaled)
  const has = /\.([0#?]+)/.exec(digits)?.[1]?.length ?? 0
  let fitted = format
  for (let i = has; i < wanted; i++) fitted = adjustDecimals(fitted, 1, step)
  for (let i = has; i > wanted; i--) fitted = adjustDecimals(fitted, -1, step)
  // Digits that may be missing would leave "2." beside "1.5".
  return fitted.replace(/\.[#?]+/g, places => `.${'0'.repeat(places.length - 1)}`)
}

const GROUPS = /\B(?=(\d{3})+(?!\d))/g

/** Numbers from here on are easier to read with their thousands set apart. */
const LONG = 10_000

/** A number without a format. */
function plainNumber(value: number, decimals: number, isGrouped = Math.abs(value) >= LONG): string {
  const size = Math.abs(value)
  if (size >= 1e15 || (size > 0 && size < 1e-6)) return generalNumber(value, 8)
  const [whole = '0', fraction] = value.toFixed(decimals).split('.')
  const grouped = isGrouped ? whole.replace(GROUPS, ',') : whole
  return fraction ? `${grouped}.${fraction}` : grouped
}

/** The texts of an axis's numbers, whose cells have a number format. Without even steps each has its own decimals. */
export function axisNumbers(values: readonly number[], step: number, format: string | undefined): string[] {
  if (!format || format === 'General') {
    const isGrouped = values.some(value => Math.abs(value) >= LONG)
    return values.map(value => plainNumber(value === 0 ? 0 : value, decimalsOf(step || value), isGrouped))
  }
  if (step === 0) return values.map(value => uncoloredText(value, formatFor(format, value)).trim())
  const fitted = formatFor(format, step)
  return values.map(value => uncoloredText(value, fitted).trim())
}

/** Texts with more characters would leave the chart no room. */
const LONGEST = 40

/** The texts of an axis's numbers, in its own format or else that of its cells. None while they are hidden. */
export function axisTexts({ ticks, step }: Scale, rules: AxisRules, ofCells: string | undefined): readonly string[] {
  const { format, hidden } = rules
  if (hidden) return []
  const texts =
    format === null || format === 'General'
      ? axisNumbers(ticks, step, format ?? ofCells)
      : ticks.map(tick => uncoloredText(tick, format).trim())
  return texts.map((text, i) => (text.length > LONGEST ? generalNumber(ticks[i]!, 8) : text))
}

/** A point's own number, as its cell shows it. */
export const valueText = (value: number, format: string | undefined): string =>
  !format || format === 'General'
    ? plainNumber(value, Math.min(decimalsOf(value), 2 + smallness(value)))
    : uncoloredText(value, format).trim()

/** Zeros between the decimal point and the first digit, which small numbers need besides their digits. */
const smallness = (value: number): number =>
  value === 0 || Math.abs(value) >= 1 ? 0 : Math.min(8, Math.ceil(-Math.log10(Math.abs(value))))
