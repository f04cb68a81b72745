// The panes of the rule editor, one for each kind of rule. A pane starts from the rule that is edited, where it
// is of its kind, and builds a new one.
import { addr } from '../../../engine/core/index.ts'
import { BAR_COLOR } from '../../../engine/rules/conditions.ts'
import { defaultThresholds, ICON_SETS, iconSetName, iconSetOf } from '../../../engine/rules/icon-sets.ts'
import type { ConditionalFormat, IconThreshold, ScaleLimit } from '../../../engine/workbook/records.ts'
import type { App } from '../../app.ts'
import { cfIconImg } from '../../sheet/painting/iconsets.ts'
import {
  chk,
  colorField,
  complain,
  field,
  fields,
  inp,
  num,
  refPicker,
  remark,
  sel,
  sentence,
  stack,
} from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import { COMPARISONS } from '../../window/messages.ts'
import { mistakeIn } from '../entry/typed-text.ts'
import { checkLimit, formatIn, limitOf, limitText, type NewRule, PERIODS, TEXT_TESTS } from './rule.ts'
import { wantedText } from './wanted-text.ts'

export interface RulePane {
  element: HTMLElement
  /** The rule without its format. */
  build(): NewRule
  /** Whether the rule can work; says below its field what is wrong. */
  check?(): boolean
}
/** Makes the pane; `before` is the rule being edited. */
export type PaneMaker = (app: App, before: ConditionalFormat | undefined) => RulePane

// ---- cells that contain ----

const CONDITIONS = [
  ['cellIs', 'Cell Value'],
  ['text', 'Specific Text'],
  ['blanks', 'Blanks'],
  ['noBlanks', 'No Blanks'],
  ['errors', 'Errors'],
  ['noErrors', 'No Errors'],
] as const
type Part = Omit<RulePane, 'element'> & { parts: (string | HTMLElement)[] }

/** A list that starts at its first entry when it does not have the value; `name` is for screen readers. */
function choice(
  options: readonly (readonly [string, string])[],
  value: string | undefined,
  name: string,
): HTMLSelectElement {
  return sel(options, options.some(([own]) => own === value) ? value : options[0]?.[0], { 'aria-label': name })
}

function comparison(app: App, before: ConditionalFormat | undefined): Part {
  const own = before?.type === 'cellIs' ? before : undefined
  const operator = choice(COMPARISONS, own?.op, 'Comparison')
  const numFmt = formatIn(app.sheet, before?.ranges.length ? before.ranges : app.sel.ranges)
  const shown = [limitText(own?.v1, numFmt), limitText(own?.v2, numFmt)] as const
  const [first, firstBox] = refPicker(app, shown[0], { formula: true, title: 'Value' })
  const [second, secondBox] = refPicker(app, shown[1], { formula: true, title: 'Value' })
  firstBox.ariaLabel = 'First value'
  secondBox.ariaLabel = 'Second value'
  const and = el('span', null, 'and')
  const hasSecond = (): boolean => operator.value.toLowerCase().endsWith('between')
  const showSecond = (): void => {
    for (const part of [and, second]) part.hidden = !hasSecond()
  }
  operator.addEventListener('change', showSecond)
  showSecond()
  return {
    parts: [operator, first, and, second],
    // What was not touched stays exactly as it is, also when it has more digits than are shown.
    build: () => ({
      type: 'cellIs',
      op: operator.value,
      v1: own?.v1 !== undefined && firstBox.value === shown[0] ? own.v1 : limitOf(firstBox.value),
      v2: own?.v2 !== undefined && secondBox.value === shown[1] ? own.v2 : limitOf(secondBox.value),
    }),
    check() {
      const kind = ['eq', 'ne'].includes(operator.value) ? 'blank' : 'order'
      const isKnown = (box: HTMLInputElement, i: 0 | 1): boolean => box.value !== '' && box.value === shown[i]
      const isFirstGood = isKnown(firstBox, 0) || checkLimit(firstBox, kind)
      return isFirstGood && (!hasSecond() || isKnown(secondBox, 1) || checkLimit(secondBox, 'order'))
    },
  }
}

function textTest(app: App, before: ConditionalFormat | undefined): Part {
  const own = before?.type === 'text' ? before : undefined
  const operator = choice(TEXT_TESTS, own?.op, 'Comparison')
  const wanted = wantedText(app, own)
  return {
    parts: [operator, wanted.element],
    build: () => ({ type: 'text', op: operator.value, ...wanted.read() }),
    check: wanted.check,
  }
}

function dateTest(before: ConditionalFormat): Part {
  const period = choice(PERIODS, before.period, 'Period')
  return { parts: [period], build: () => ({ type: 'date', period: period.value }) }
}

const containing: PaneMaker = (app, before) => {
  // Only the short dialogs make rules for dates; one that is edited stays what it is.
  const dates = before?.type === 'date' ? ([['date', 'Dates Occurring']] as const) : []
  const condition = choice([...CONDITIONS, ...dates], before?.type, 'Condition')
  const line = sentence(condition)
  let part: Part
  const show = (): void => {
    const type = condition.value
    if (type === 'cellIs') part = comparison(app, before)
    else if (type === 'text') part = textTest(app, before)
    else if (type === 'date' && before) part = dateTest(before)
    else part = { parts: [], build: () => ({ type }) }
    line.replaceChildren(condition, ...part.parts)
  }
  condition.addEventListener('change', show)
  show()
  return {
    element: stack('Format only cells with:', line),
    build: () => part.build(),
    check: () => part.check?.() !== false,
  }
}

// ---- ranks, averages, duplicates and formulas ----

const ranked: PaneMaker = (_app, before) => {
  const end = choice(
    [
      ['top', 'Top'],
      ['bottom', 'Bottom'],
    ],
    before?.type,
    'Which end',
  )
  const count = num(before?.n ?? 10, { min: 1, step: 1, 'aria-label': 'Count' })
  const [percent, isPercent] = chk('% of the selected range', before?.percent)
  return {
    element: stack('Format values that rank in the:', sentence(end, count, percent)),
    build: () => ({ type: end.value, n: Number(count.value), percent: isPercent.checked }),
  }
}

const averaged: PaneMaker = (_app, before) => {
  const where = choice(
    [
      ['aboveAvg', 'above'],
      ['belowAvg', 'below'],
    ],
    before?.type,
    'Above or below',
  )
  return {
    element: stack('Format values that are:', sentence(where, 'the average for the selected range')),
    // Files may set the limit some standard deviations off the average.
    build: () => ({
      type: where.value,
      ...(before?.deviations !== undefined && { deviations: before.deviations }),
      ...(before?.equal !== undefined && { equal: before.equal }),
    }),
  }
}

const repeated: PaneMaker = (_app, before) => {
  const which = choice(
    [
      ['dup', 'duplicate'],
      ['unique', 'unique'],
    ],
    before?.type,
    'Kind',
  )
  return {
    element: stack('Format all:', sentence(which, 'values in the selected range')),
    build: () => ({ type: which.value }),
  }
}

const byFormula: PaneMaker = (app, before) => {
  const [element, box] = refPicker(app, before?.formula ?? '=', { formula: true, title: 'Formula' })
  const { r1, c1 } = before?.ranges[0] ?? app.range
  return {
    element: stack(
      el('label', { class: 'stack' }, 'Format values where this formula is true:', element),
      remark(`Write it for the top-left cell of the range (${addr(r1, c1)}); it adjusts for the other cells.`),
    ),
    build: () => ({ type: 'formula', formula: box.value }),
    check() {
      const formula = box.value.trim()
      // Files may hold formulas that can't be read here; those stay as they are.
      const mistake = formula === before?.formula ? null : mistakeIn(formula.startsWith('=') ? formula : `=${formula}`)
      return mistake === null || complain(box, mistake)
    },
  }
}

// ---- scales, bars and icons ----

const LIMIT_KINDS = [
  ['num', 'Number'],
  ['percent', 'Percent'],
  ['percentile', 'Percentile'],
] as const

interface LimitField {
  element: HTMLElement
  read(): ScaleLimit
  check(): boolean
}
const areGood = (limits: readonly Pick<LimitField, 'check'>[]): boolean => limits.every(limit => limit.check())

/** What was typed as a limit. Of a share of all values, "67%" and "67" are the same. */
const shareOf = (type: string, text: string): string =>
  type === 'num' || text.trim().startsWith('=') ? text.trim() : text.replace('%', '').trim()

/** A limit as its field shows it: one that is a value looks like those of the cells, such as a date. */
const shownLimit = ({ type, val }: { type: string; val?: number | string }, numFmt: string | undefined): string =>
  limitText(val, type === 'num' ? numFmt : undefined)

/** Where a scale begins, has its middle or ends: at one end of all values, or at one that is given. */
function limitField(before: ScaleLimit, numFmt: string | undefined, end?: 'min' | 'max'): LimitField {
  const ends = end ? [[end, end === 'min' ? 'Lowest Value' : 'Highest Value'] as const] : []
  const kind = sel([...ends, ...LIMIT_KINDS], before.type, { 'aria-label': 'Type' })
  const value = inp(shownLimit(before, numFmt), { 'aria-label': 'Value' })
  const shown = [value.value, kind.value]
  const isAsBefore = (): boolean => value.value === shown[0] && kind.value === shown[1]
  const show = (): void => {
    value.hidden = kind.value === end
  }
  kind.addEventListener('change', show)
  show()
  return {
    element: sentence(kind, value),
    read() {
      if (isAsBefore()) return before
      const type = [...ends, ...LIMIT_KINDS].find(([own]) => own === kind.value)?.[0] ?? before.type
      return type === end ? { type } : { type, val: limitOf(shareOf(type, value.value)) }
    },
    check: () => kind.value === end || checkLimit(value, 'number'),
  }
}

/** The limits of a scale, unless they are the usual ones. */
function limitsFrom(used: readonly LimitField[], usual: readonly ScaleLimit[]): Pick<NewRule, 'limits'> {
  const limits = used.map(limit => limit.read())
  const isUsual = limits.every(({ type, val }, i) => type === usual[i]?.type && val === usual[i]?.val)
  return isUsual ? {} : { limits }
}

function colorScale(before: ConditionalFormat | undefined, numFmt: string | undefined, count: 2 | 3): RulePane {
  const own = before?.type === 'colorScale' ? (before.colors ?? []) : []
  const [low, middle, high] = own.length === 2 ? [own[0], undefined, own[1]] : own
  const minimum = colorField(low ?? '#f8696b', null)
  const midpoint = colorField(middle ?? '#ffeb84', null)
  const maximum = colorField(high ?? '#63be7b', null)
  const used = count === 2 ? [minimum, maximum] : [minimum, midpoint, maximum]
  const usual: ScaleLimit[] =
    count === 2
      ? [{ type: 'min' }, { type: 'max' }]
      : [{ type: 'min' }, { type: 'percentile', val: 50 }, { type: 'max' }]
  const given = before?.type === 'colorScale' && before.limits?.length === count ? before.limits : usual
  const limits = given.map((limit, i) =>
    limitField(limit, numFmt, i === 0 ? 'min' : i === count - 1 ? 'max' : undefined),
  )
  const labels = count === 2 ? ['Minimum:', 'Maximum:'] : ['Minimum:', 'Midpoint:', 'Maximum:']
  return {
    element: fields(...labels.map((label, i) => field(label, sentence(limits[i]!.element, used[i]!.element)))),
    build: () => ({
      type: 'colorScale',
      colors: used.map(({ value }) => value ?? '#ffffff'),
      ...limitsFrom(limits, usual),
    }),
    check: () => areGood(limits),
  }
}

function dataBar(before: ConditionalFormat | undefined, numFmt: string | undefined): RulePane {
  const own = before?.type === 'dataBar' ? before : undefined
  const color = colorField(own?.color ?? BAR_COLOR, null)
  const [gradient, isGradient] = chk('Gradient fill', own?.gradient !== false)
  const usual: ScaleLimit[] = [{ type: 'min' }, { type: 'max' }]
  const [low, high] = own?.limits?.length === 2 ? own.limits : usual
  const limits = [limitField(low!, numFmt, 'min'), limitField(high!, numFmt, 'max')] as const
  return {
    element: fields(
      field('Shortest bar:', limits[0].element),
      field('Longest bar:', limits[1].element),
      field('Bar color:', color.element),
      gradient,
    ),
    build: () => ({
      type: 'dataBar',
      color: color.value ?? BAR_COLOR,
      gradient: isGradient.checked,
      ...limitsFrom(limits, usual),
    }),
    check: () => areGood(limits),
  }
}

interface ThresholdRow {
  element: HTMLElement
  read(): IconThreshold
  check(): boolean
}

function thresholdRow(before: IconThreshold, numFmt: string | undefined, picture: HTMLElement): ThresholdRow {
  const { type, val, gte } = before
  const compare = sel(['>=', '>'], gte === false ? '>' : '>=', { 'aria-label': 'Comparison' })
  const limit = inp(shownLimit(before, numFmt), { 'aria-label': 'Value' })
  const kinds = [
    ['percent', 'Percent'],
    ['num', 'Number'],
    ['percentile', 'Percentile'],
  ] as const
  const kind = sel(kinds, type === 'formula' ? 'num' : type, { 'aria-label': 'Type' })
  const shown = [limit.value, kind.value]
  const isAsBefore = (): boolean => limit.value === shown[0] && kind.value === shown[1]
  return {
    element: sentence(picture, 'when value is', compare, limit, kind),
    read() {
      const comparison = compare.value === '>' && { gte: false }
      if (isAsBefore()) return { type, val, ...comparison }
      const chosen = kinds.find(([own]) => own === kind.value)?.[0] ?? 'percent'
      return { type: chosen, val: limitOf(shareOf(chosen, limit.value)), ...comparison }
    },
    // Files may hold formulas that can't be read here, which stay until something else is typed.
    check: () => isAsBefore() || checkLimit(limit, 'number'),
  }
}

function iconSet(before: ConditionalFormat | undefined, numFmt: string | undefined): RulePane {
  const own = before?.type === 'iconSet' ? before : undefined
  const ownSet = own && iconSetName(own.set)
  const sets = [...ICON_SETS].map(([name, { label }]) => [name, label] as const)
  const set = sel(sets, ownSet ?? '3TrafficLights1')
  const [reverse, isReversed] = chk('Reverse Icon Order', own?.reverse)
  const [only, isOnly] = chk('Show Icon Only', own?.iconOnly)
  const lines = el('div', { class: 'stack' })
  let rows: ThresholdRow[] = []
  /** Icons that were chosen one by one stay until another set is. */
  const ownIcons = (): ConditionalFormat['icons'] => (set.value === ownSet ? own?.icons : undefined)
  const show = (): void => {
    const n = iconSetOf(set.value).icons.length
    const kept = own?.thresholds?.length === n - 1 && set.value === ownSet ? own.thresholds : undefined
    const picture = (k: number): HTMLElement => {
      const place = isReversed.checked ? n - 1 - k : k
      const icon = ownIcons() ? ownIcons()![place] : { set: set.value, idx: place }
      return icon ? el('span', { html: cfIconImg(icon.set, icon.idx, 16) }) : el('span', {}, 'No icon')
    }
    rows = (kept ?? defaultThresholds(n)).map((threshold, i) => thresholdRow(threshold, numFmt, picture(i + 1)))
    const lowest = sentence(picture(0), 'when value is below the others')
    lines.replaceChildren(...rows.map(({ element }) => element).reverse(), lowest)
  }
  for (const box of [set, isReversed]) box.addEventListener('change', show)
  show()
  return {
    element: stack(
      fields(field('Icon style:', set)),
      sentence(reverse, only),
      'Display each icon according to these rules:',
      lines,
    ),
    build: () => ({
      type: 'iconSet',
      set: set.value,
      ...(isReversed.checked && { reverse: true }),
      ...(isOnly.checked && { iconOnly: true }),
      ...(ownIcons() && { icons: ownIcons()! }),
      thresholds: rows.map(row => row.read()),
    }),
    check: () => areGood(rows),
  }
}

const GRAPHICS = new Map<string, (before: ConditionalFormat | undefined, numFmt: string | undefined) => RulePane>([
  ['2-Color Scale', (before, numFmt) => colorScale(before, numFmt, 2)],
  ['3-Color Scale', (before, numFmt) => colorScale(before, numFmt, 3)],
  ['Data Bar', dataBar],
  ['Icon Sets', iconSet],
])

function graphicOf(rule: ConditionalFormat | undefined): string {
  if (rule?.type === 'dataBar') return 'Data Bar'
  if (rule?.type === 'iconSet') return 'Icon Sets'
  return rule?.type === 'colorScale' && rule.colors?.length === 2 ? '2-Color Scale' : '3-Color Scale'
}

const byValues: PaneMaker = (app, before) => {
  const numFmt = formatIn(app.sheet, before?.ranges.length ? before.ranges : app.sel.ranges)
  const look = sel([...GRAPHICS.keys()], graphicOf(before))
  const place = el('div')
  let pane: RulePane
  const show = (): void => {
    pane = GRAPHICS.get(look.value)!(before, numFmt)
    place.replaceChildren(pane.element)
  }
  look.addEventListener('change', show)
  show()
  return {
    element: stack(fields(field('Format Style:', look)), place),
    build: () => pane.build(),
    check: () => pane.check?.() !== false,
  }
}

export interface RuleKind {
  label: string
  types: readonly string[]
  pane: PaneMaker
  /** Rules of this kind draw something of their own instead of giving cells a format. */
  hasOwnLook?: boolean
}

/** The kinds of rules in the order of the editor's list. The first one also takes the types that none names. */
export const RULE_KINDS: readonly RuleKind[] = [
  { label: 'Format only cells that contain', types: [], pane: containing },
  { label: 'Format only top or bottom ranked values', types: ['top', 'bottom'], pane: ranked },
  {
    label: 'Format only values that are above or below average',
    types: ['aboveAvg', 'belowAvg'],
    pane: averaged,
  },
  { label: 'Format only unique or duplicate values', types: ['dup', 'unique'], pane: repeated },
  { label: 'Use a formula to determine which cells to format', types: ['formula'], pane: byFormula },
  {
    label: 'Format all cells based on their values',
    types: ['colorScale', 'dataBar', 'iconSet'],
    pane: byValues,
    hasOwnLook: true,
  },
]
