// Conditional formats as people see them: what a rule says in words, how its format looks, and the formats and
// texts that the dialogs offer.

import { parseInput } from '../../../engine/core/index.ts'
import { typedNumber } from '../../../engine/format/index.ts'
import { iconSetOf } from '../../../engine/rules/icon-sets.ts'
import type { Rect } from '../../../engine/types.ts'
import type { ConditionalFormat, RuleStyle } from '../../../engine/workbook/records.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { iconSetPreview } from '../../sheet/painting/iconsets.ts'
import { absoluteText, complain, holdsNoForeignNumber } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import { COMPARISONS } from '../../window/messages.ts'
import { mistakeIn } from '../entry/typed-text.ts'

/** A rule before it belongs to cells. */
export type NewRule = Omit<ConditionalFormat, 'id' | 'ranges'>

/** Formats that are offered for new rules. */
export const CF_STYLES: readonly (readonly [label: string, style: RuleStyle])[] = [
  ['Light Red Fill with Dark Red Text', { fill: '#ffc7ce', color: '#9c0006' }],
  ['Yellow Fill with Dark Yellow Text', { fill: '#ffeb9c', color: '#9c5700' }],
  ['Green Fill with Dark Green Text', { fill: '#c6efce', color: '#006100' }],
  ['Light Red Fill', { fill: '#ffc7ce' }],
  ['Red Text', { color: '#9c0006' }],
  ['Red Border', { borderColor: '#ff0000' }],
]
export const FIRST_STYLE: RuleStyle = CF_STYLES[0]![1]

export const PERIODS = [
  ['yesterday', 'Yesterday'],
  ['today', 'Today'],
  ['tomorrow', 'Tomorrow'],
  ['last7', 'In the last 7 days'],
  ['lastWeek', 'Last week'],
  ['thisWeek', 'This week'],
  ['nextWeek', 'Next week'],
  ['lastMonth', 'Last month'],
  ['thisMonth', 'This month'],
  ['nextMonth', 'Next month'],
] as const

export const TEXT_TESTS = [
  ['contains', 'containing'],
  ['notContains', 'not containing'],
  ['begins', 'beginning with'],
  ['ends', 'ending with'],
] as const

/** The limit that a typed text means: a formula, a number in any way a cell takes one, or a text. */
export function limitOf(text: string): number | string {
  if (text === '' || text.startsWith('=')) return text
  const { value } = parseInput(text)
  return typeof value === 'number' ? value : text
}

/** The number format of the first number in some cells. Limits are shown in it: dates as dates, shares as percents. */
export function formatIn(sheet: Sheet, ranges: readonly Rect[]): string | undefined {
  for (const range of ranges) {
    let found: string | undefined
    sheet.eachValue(range, (value, r, c) => {
      if (typeof value !== 'number') return false
      found = sheet.getStyle(r, c).numFmt ?? 'General'
      return true
    })
    if (found !== undefined) return found
  }
  return undefined
}

/** A limit as it would be typed into a cell of a number format. */
export const limitText = (limit: number | string | undefined, numFmt: string | undefined): string =>
  typeof limit === 'number' ? typedNumber(limit, numFmt) : (limit ?? '')

/** Whether a field holds a limit that can work; says below it what is wrong. Cells are above or below one of an order. */
export function checkLimit(box: HTMLInputElement, kind: 'number' | 'order' | 'any' | 'blank' = 'any'): boolean {
  const text = box.value.trim()
  if (text.startsWith('=')) {
    const mistake = mistakeIn(text)
    return mistake === null || complain(box, mistake)
  }
  if (kind === 'number' && typeof limitOf(text) !== 'number') {
    return complain(box, 'Type a number, or a formula that begins with =.')
  }
  if (kind === 'order' && !holdsNoForeignNumber(box)) return false
  return text !== '' || kind === 'blank' || complain(box, 'Type a value, or choose a cell that holds it.')
}

/** The words of a choice; those of the first one for what is none. */
const wordsOf = (choices: readonly (readonly [string, string])[], value: string | undefined): string =>
  (choices.find(([own]) => own === value) ?? choices[0]!)[1]

/** What a rule is called in the list of rules of its sheet. */
export function describeRule(rule: ConditionalFormat, sheet: Sheet): string {
  const { type, op, v1, v2, n = 10 } = rule
  const percent = rule.percent ? '%' : ''
  switch (type) {
    case 'cellIs': {
      const hasSecond = (op === 'between' || op === 'notBetween') && v2 !== undefined && v2 !== ''
      const numFmt = formatIn(sheet, rule.ranges)
      const second = hasSecond ? ` and ${limitText(v2, numFmt)}` : ''
      return `Cell Value ${wordsOf(COMPARISONS, op)} ${limitText(v1, numFmt)}${second}`
    }
    case 'text':
      return `Cell Value ${wordsOf(TEXT_TESTS, op)} ${rule.formula ?? `"${rule.text ?? ''}"`}`
    case 'top':
      return `Top ${n}${percent}`
    case 'bottom':
      return `Bottom ${n}${percent}`
    case 'formula':
      return `Formula: ${rule.formula ?? ''}`
    case 'iconSet':
      return `Icon Set: ${iconSetOf(rule.set).label}`
    case 'date':
      return wordsOf(PERIODS, rule.period)
    default:
      return NAMES.get(type) ?? type
  }
}
const NAMES = new Map([
  ['dup', 'Duplicate Values'],
  ['unique', 'Unique Values'],
  ['aboveAvg', 'Above Average'],
  ['belowAvg', 'Below Average'],
  ['dataBar', 'Data Bar'],
  ['colorScale', 'Graded Color Scale'],
  ['blanks', 'Blanks'],
  ['noBlanks', 'No Blanks'],
  ['errors', 'Errors'],
  ['noErrors', 'No Errors'],
])

/** The cells of a rule as formulas name them. */
export const areasOf = ({ ranges }: ConditionalFormat): string =>
  ranges.map(range => `=${absoluteText(range)}`).join(',')

/** A text that looks as a format makes it. */
export function sampleOf(style: RuleStyle = {}, background: string | undefined = style.fill): HTMLElement {
  const border = style.borderColor ? `1px solid ${style.borderColor}` : ''
  const look = {
    background: background ?? '#ffffff',
    color: style.color ?? '#000000',
    fontWeight: style.bold ? '700' : '',
    fontStyle: style.italic ? 'italic' : '',
    textDecoration: style.strike ? 'line-through' : '',
    outline: border,
  }
  return el('span', { class: 'ruleSample', style: look }, 'AaBbCcYyZz')
}

/** The sample of a rule, on the colours that it gives to cells. */
export function sampleOfRule({ type, style, color, colors, set }: ConditionalFormat): HTMLElement {
  if (type === 'iconSet') return el('span', { html: iconSetPreview(set ?? '') })
  if (style?.fill) return sampleOf(style)
  if (type === 'dataBar') return sampleOf(style, color)
  const blend = type === 'colorScale' && colors && colors.length > 1
  return sampleOf(style, blend ? `linear-gradient(to right, ${colors.join(', ')})` : undefined)
}
