// Conditional formats. Their order is their priority. Three icon sets are newer than the format and stand in an
// extension of it.
import { addr, parseInput } from '../../../core/index.ts'
import { inQuotes } from '../../../core/texts.ts'
import { escText, kid, kids, tag, textOf, type XmlNode } from '../../../core/xml.ts'
import { moveNameAst } from '../../../parser/index.ts'
import { BAR_COLOR } from '../../../rules/conditions.ts'
import { defaultThresholds, iconSetName, iconSetOf, XLS_ICON_SETS } from '../../../rules/icon-sets.ts'
import type { Rect } from '../../../types.ts'
import type { ChosenIcon, ConditionalFormat, IconThreshold, RuleStyle, ScaleLimit } from '../../../workbook/records.ts'
import { mapConditionFormulas } from '../../../workbook/rule-formulas.ts'
import type { SheetFeature, SheetReading, SheetWriting } from '../features.ts'
import { fromExcelFormula, type NameLookup, ruleFormula, UnfitFormula } from '../formula.ts'
import { saidBy } from '../kept/said.ts'
import { cutOut, namespacesAt } from '../kept/text.ts'
import { X14, XM } from '../namespaces.ts'
import { isOff, isOn } from '../reading.ts'
import { areasOf, cornerOf, encodeRange } from '../references.ts'
import { rgb } from '../styles/pools.ts'
import { differenceOf } from '../styles/read.ts'

const UNKNOWN = 'Some conditional formatting rules were not brought in.'
const NO_RULE =
  "Some conditional formats were left out: files can't hold their formulas, such as one with too many arguments or a range like A2:9."
/** What a rule says besides its cells and its place among the others; of one that formats cells only the format. */
const saidOf = (rule: ConditionalFormat): string => (rule.style ? saidBy(rule.style) : saidBy(rule, 'ranges', 'stop'))

/**
 * Changes the colours of a rule, and those in what its file had for it; `change` returns false when that can't go back.
 */
export function recolorRule(rule: ConditionalFormat, change: () => boolean, recolored: (xml: string) => string): void {
  const { kept } = rule
  const isAsRead = kept?.said === saidOf(rule)
  if (!change() || !kept || !isAsRead) return
  const { dxf, xml, newer } = kept
  rule.kept = {
    said: saidOf(rule),
    ...(dxf !== undefined && { dxf: recolored(dxf) }),
    ...(xml !== undefined && { xml: recolored(xml) }),
    ...(newer !== undefined && { newer: recolored(newer) }),
  }
}

/** Files hold no rule about more cells at the top or bottom. */
const MOST_RANKS = 1000
/** Rules without a number come last. */
const LAST = 999

const both = (
  pairs: readonly (readonly [string, string])[],
): [ReadonlyMap<string, string>, ReadonlyMap<string, string>] => [
  new Map(pairs),
  new Map(pairs.map(([own, file]) => [file, own])),
]
export const [OPERATOR_TO, OPERATOR_FROM] = both([
  ['between', 'between'],
  ['notBetween', 'notBetween'],
  ['eq', 'equal'],
  ['ne', 'notEqual'],
  ['gt', 'greaterThan'],
  ['lt', 'lessThan'],
  ['ge', 'greaterThanOrEqual'],
  ['le', 'lessThanOrEqual'],
])
const [TEXT_TO, TEXT_FROM] = both([
  ['contains', 'containsText'],
  ['notContains', 'notContainsText'],
  ['begins', 'beginsWith'],
  ['ends', 'endsWith'],
])
const [PLAIN_TO, PLAIN_FROM] = both([
  ['dup', 'duplicateValues'],
  ['unique', 'uniqueValues'],
  ['blanks', 'containsBlanks'],
  ['noBlanks', 'notContainsBlanks'],
  ['errors', 'containsErrors'],
  ['noErrors', 'notContainsErrors'],
])

/** Periods with their name in files and the formula that tells their days; "@" stands for the first cell. */
const PERIODS: ReadonlyMap<string, readonly [file: string, formula: string]> = new Map([
  ['today', ['today', 'FLOOR(@,1)=TODAY()']],
  ['yesterday', ['yesterday', 'FLOOR(@,1)=TODAY()-1']],
  ['tomorrow', ['tomorrow', 'FLOOR(@,1)=TODAY()+1']],
  ['last7', ['last7Days', 'AND(TODAY()-FLOOR(@,1)<=6,FLOOR(@,1)<=TODAY())']],
  [
    'thisWeek',
    ['thisWeek', 'AND(TODAY()-ROUNDDOWN(@,0)<=WEEKDAY(TODAY())-1,ROUNDDOWN(@,0)-TODAY()<=7-WEEKDAY(TODAY()))'],
  ],
  [
    'lastWeek',
    ['lastWeek', 'AND(TODAY()-ROUNDDOWN(@,0)>=(WEEKDAY(TODAY())),TODAY()-ROUNDDOWN(@,0)<(WEEKDAY(TODAY())+7))'],
  ],
  [
    'nextWeek',
    ['nextWeek', 'AND(ROUNDDOWN(@,0)-TODAY()>(7-WEEKDAY(TODAY())),ROUNDDOWN(@,0)-TODAY()<(15-WEEKDAY(TODAY())))'],
  ],
  ['thisMonth', ['thisMonth', 'AND(MONTH(@)=MONTH(TODAY()),YEAR(@)=YEAR(TODAY()))']],
  ['lastMonth', ['lastMonth', 'AND(MONTH(@)=MONTH(EDATE(TODAY(),0-1)),YEAR(@)=YEAR(EDATE(TODAY(),0-1)))']],
  ['nextMonth', ['nextMonth', 'AND(MONTH(@)=MONTH(EDATE(TODAY(),0+1)),YEAR(@)=YEAR(EDATE(TODAY(),0+1)))']],
])
const PERIOD_FROM: ReadonlyMap<string, string> = new Map([...PERIODS].map(([own, [file]]) => [file, own]))

/** Tests of texts and of what a cell holds: "@" stands for the first cell, "$" for the text in quotes. */
const TESTS: ReadonlyMap<string, string> = new Map([
  ['containsText', 'NOT(ISERROR(SEARCH($,@)))'],
  ['notContainsText', 'ISERROR(SEARCH($,@))'],
  ['beginsWith', 'LEFT(@,LEN($))=$'],
  ['endsWith', 'RIGHT(@,LEN($))=$'],
  ['containsBlanks', 'LEN(TRIM(@))=0'],
  ['notContainsBlanks', 'LEN(TRIM(@))>0'],
  ['containsErrors', 'ISERROR(@)'],
  ['notContainsErrors', 'NOT(ISERROR(@))'],
])

const testOf = (kind: string, first: string, wanted: string): string =>
  (TESTS.get(kind) ?? '').replace(/[@$]/g, sign => (sign === '@' ? first : wanted))

/** The formula in the place of the text that such a test looks for; null when the test is another one. */
function wantedIn(test: string, kind: string, first: string): string | null {
  const parts = testOf(kind, first, '\n').split('\n')
  const around = parts.reduce((sum, part) => sum + part.length, 0)
  const wanted = test.substr(parts[0]!.length, (test.length - around) / (parts.length - 1))
  return wanted !== '' && testOf(kind, first, wanted) === test ? wanted : null
}

interface CellPlace {
  r: number
  c: number
}
/** The cell that the program writes a rule's formulas for. */
const firstCell = ([first]: readonly Rect[]): CellPlace => ({ r: first?.r1 ?? 0, c: first?.c1 ?? 0 })

/** The same rule with formulas written for another cell. */
function writtenFor(rule: ConditionalFormat, from: CellPlace, to: CellPlace): ConditionalFormat {
  const [down, right] = [to.r - from.r, to.c - from.c]
  if (down === 0 && right === 0) return rule
  const moved = { ...rule }
  if (rule.thresholds) moved.thresholds = rule.thresholds.map(limit => ({ ...limit }))
  if (rule.limits) moved.limits = rule.limits.map(limit => ({ ...limit }))
  mapConditionFormulas(moved, tree => moveNameAst(tree, down, right))
  return moved
}

// ---- writing ----

const formulaXml = (text: string): string => (text === '' ? '' : tag('formula', {}, escText(text)))
/** A limit as a formula: a number, a formula or a text. Without one, cells are compared with nothing. */
function limitOf(value: number | string | undefined, names: NameLookup): string {
  if (value === undefined) return inQuotes('')
  if (typeof value === 'number') return String(value)
  if (value.startsWith('=')) return ruleFormula(value, names)
  const typed = parseInput(value).value
  return typeof typed === 'number' || typeof typed === 'boolean' ? String(typed).toUpperCase() : inQuotes(value)
}

/** How files name a comparison of texts. */
function kindOfText(op = ''): { type: string; operator: string } {
  const type = TEXT_TO.get(op) ?? 'containsText'
  return { type, operator: type === 'notContainsText' ? 'notContains' : type }
}

/** Attributes and content of a rule that formats cells; null for another kind of rule. */
function highlight(
  rule: ConditionalFormat,
  first: string,
  names: NameLookup,
): [attributes: Record<string, string | boolean | undefined>, inner: string] | null {
  const { type, op = '', text = '', n, percent } = rule
  const test = (kind: string): string => formulaXml(testOf(kind, first, inQuotes(text)))
  const plain = PLAIN_TO.get(type)
  if (plain) return [{ type: plain }, test(plain)]
  switch (type) {
    case 'cellIs': {
      const isRange = op === 'between' || op === 'notBetween'
      const limits = formulaXml(limitOf(rule.v1, names)) + (isRange ? formulaXml(limitOf(rule.v2, names)) : '')
      return [{ type, operator: OPERATOR_TO.get(op) ?? 'equal' }, limits]
    }
    case 'formula':
      return [{ type: 'expression' }, formulaXml(ruleFormula(rule.formula || 'FALSE', names))]
    case 'top':
    case 'bottom':
      return [
        {
          type: 'top10',
          percent,
          bottom: type === 'bottom',
          rank: String(Math.min(Math.max(Math.round(n || 10), 1), MOST_RANKS)),
        },
        '',
      ]
    case 'aboveAvg':
    case 'belowAvg':
      return [
        {
          type: 'aboveAverage',
          aboveAverage: type === 'belowAvg' ? '0' : undefined,
          equalAverage: rule.equal === true,
          stdDev: rule.deviations ? String(rule.deviations) : undefined,
        },
        '',
      ]
    case 'text': {
      const kind = kindOfText(op)
      return [{ ...kind, text }, test(kind.type)]
    }
    case 'date': {
      const [timePeriod, formula] = PERIODS.get(rule.period ?? '') ?? PERIODS.get('today')!
      return [{ type: 'timePeriod', timePeriod }, formulaXml(formula.replaceAll('@', first))]
    }
    default:
      return null
  }
}

/** Stands for the set of an icon where there is none. */
const NO_ICONS = 'NoIcons'

const cfvo = (type: string, val?: string): string => tag('cfvo', { type, val })
const colorXml = (color: string): string => tag('color', { rgb: rgb(color) })

/** Content of a rule that draws something by the value; null for another kind of rule. */
function drawing({ type, colors = [], color, limits }: ConditionalFormat, names: NameLookup): string | null {
  const own = limits?.map(limit => scaleLimitXml('cfvo', limit, names)).join('')
  if (type === 'dataBar') {
    return tag('dataBar', {}, (own ?? cfvo('min') + cfvo('max')) + colorXml(color ?? BAR_COLOR))
  }
  if (type !== 'colorScale') return null
  const middle = colors.length === 2 ? '' : cfvo('percentile', '50')
  return tag('colorScale', {}, (own ?? cfvo('min') + middle + cfvo('max')) + colors.map(colorXml).join(''))
}

/** A limit in the format, or with its value inside in the extension. */
function scaleLimitXml(name: string, limit: ScaleLimit | IconThreshold, names: NameLookup): string {
  const { type, val } = limit
  const isFormula = typeof val === 'string' && val.startsWith('=')
  const text = val === undefined ? undefined : isFormula ? ruleFormula(val, names) : String(val)
  const kind = type === 'num' || type === 'formula' ? (isFormula ? 'formula' : 'num') : type
  const gte = 'gte' in limit && limit.gte === false ? '0' : undefined
  if (name === 'cfvo') return tag(name, { type: kind, val: text, gte })
  return tag(name, { type: kind, gte }, text === undefined ? '' : tag('xm:f', {}, escText(text)))
}

/** What only the extension says of a data bar: that it has one colour, without a gradient. */
function solidBarXml(rule: ConditionalFormat, id: string, sqref: string, names: NameLookup): string {
  const limits = rule.limits?.map(limit => scaleLimitXml('x14:cfvo', limit, names)).join('')
  const bar = tag(
    'x14:dataBar',
    { minLength: 0, maxLength: 100, gradient: '0' },
    (limits ?? tag('x14:cfvo', { type: 'autoMin' }) + tag('x14:cfvo', { type: 'autoMax' })) +
      tag('x14:negativeFillColor', { rgb: 'FFFF0000' }) +
      tag('x14:axisColor', { rgb: 'FF000000' }),
  )
  const own = tag('x14:cfRule', { type: 'dataBar', id }, bar)
  return tag('x14:conditionalFormatting', { 'xmlns:xm': XM }, own + tag('xm:sqref', {}, sqref))
}
const barLink = (id: string): string =>
  tag(
    'extLst',
    {},
    tag('ext', { uri: '{B025F937-C7B1-47D3-B67F-A62EFF666E3E}', 'xmlns:x14': X14 }, tag('x14:id', {}, id)),
  )

/** The limits of an icon set, the lowest icon's included. */
function iconLimits({ set, thresholds }: ConditionalFormat): IconThreshold[] {
  const n = iconSetOf(set).icons.length
  const own = thresholds?.length === n - 1 ? thresholds : defaultThresholds(n)
  return [{ type: 'percent', val: 0 }, ...own]
}

/** The icons and their limits, in the format or in its extension. */
function iconSetXml(prefix: '' | 'x14:', rule: ConditionalFormat, names: NameLookup): string {
  const { set, reverse, iconOnly } = rule
  const limits = iconLimits(rule).map(limit => scaleLimitXml(`${prefix}cfvo`, limit, names))
  const icons = (rule.icons ?? []).map(icon =>
    tag(`${prefix}cfIcon`, { iconSet: icon ? iconSetName(icon.set) : NO_ICONS, iconId: icon?.idx ?? 0 }),
  )
  const attributes = {
    iconSet: iconSetName(set),
    reverse,
    showValue: iconOnly ? '0' : undefined,
    custom: icons.length > 0,
  }
  return tag(`${prefix}iconSet`, attributes, limits.join('') + icons.join(''))
}

/** The number of a rule, by which its two elements find each other. */
const guidOf = (sheet: number, priority: number): string => {
  const [own, rule] = [sheet.toString(16).padStart(4, '0'), priority.toString(16).padStart(12, '0')]
  return `{5D3C7A10-${own}-4000-A000-${rule}}`.toUpperCase()
}

/** A rule of the extension as the file had it, with the number and the cells that it has now. */
function keptNewerXml(xml: string, id: string, sqref: string): string {
  const own = xml.replace(/(\sid=")[^"]*/, `$1${id}`)
  return tag('x14:conditionalFormatting', { 'xmlns:xm': XM }, own + tag('xm:sqref', {}, sqref))
}

/** A rule that looks for the text of another cell: only the extension has a place for that. */
function soughtTextXml(
  { op, formula = '', stop }: ConditionalFormat,
  first: string,
  names: NameLookup,
  { priority, id, sqref, dxf }: { priority: number; id: string; sqref: string; dxf: string },
): string {
  const kind = kindOfText(op)
  const wanted = ruleFormula(formula, names)
  const formulas = [testOf(kind.type, first, wanted), wanted].map(text => tag('xm:f', {}, escText(text))).join('')
  const format = dxf.replace(/^<(?:\w+:)?dxf\b/, '<x14:dxf').replace(/<\/(?:\w+:)?dxf>$/, '</x14:dxf>')
  const attributes = {
    type: kind.type,
    priority: String(priority),
    stopIfTrue: stop === true,
    operator: kind.operator,
    id,
  }
  const own = tag('x14:cfRule', attributes, formulas + format)
  return tag('x14:conditionalFormatting', { 'xmlns:xm': XM }, own + tag('xm:sqref', {}, sqref))
}

function newerIconSetXml(icons: string, priority: number, id: string, sqref: string): string {
  const own = tag('x14:cfRule', { type: 'iconSet', priority: String(priority), id }, icons)
  return tag('x14:conditionalFormatting', { 'xmlns:xm': XM }, own + tag('xm:sqref', {}, sqref))
}

/** The rules of a sheet as elements: those of the format, and those of its extension. */
function rulesXml({ sheet, out, index }: SheetWriting): { main: string; extension: string } {
  let main = ''
  let extension = ''
  let priority = 1
  const write = (own: ConditionalFormat): void => {
    const corner = cornerOf(own.ranges)
    const rule = writtenFor(own, firstCell(own.ranges), corner)
    const sqref = rule.ranges.map(encodeRange).join(' ')
    const add = (attributes: Record<string, string | boolean | undefined>, inner: string): void => {
      const own = tag('cfRule', { ...attributes, priority: String(priority++), stopIfTrue: rule.stop === true }, inner)
      main += tag('conditionalFormatting', { sqref }, own)
    }
    const first = addr(corner.r, corner.c)
    const names = out.ruleNamesFor(sheet, own.ranges, corner.r)
    const formatting = highlight(rule, first, names)
    const id = guidOf(index, priority)
    const kept = own.kept?.said === saidOf(own) ? own.kept : undefined
    if (rule.type === 'text' && rule.formula !== undefined) {
      const dxf = kept?.dxf ?? out.styles.dxfXml(rule.style ?? {})
      extension += soughtTextXml(rule, first, names, { priority: priority++, id, sqref, dxf })
    } else if (formatting) {
      const dxf = kept?.dxf === undefined ? out.styles.dxfOf(rule.style) : out.styles.keptDxf(kept.dxf)
      const [attributes, inner] = formatting
      add({ ...attributes, dxfId: dxf === undefined ? undefined : String(dxf) }, inner)
    } else if (kept?.xml !== undefined) {
      add({ type: rule.type }, kept.xml.replace(/(<(?:\w+:)?id>)[^<]*/, `$1${id}`))
      if (kept.newer) extension += keptNewerXml(kept.newer, id, sqref)
    } else if (kept?.newer) {
      extension += keptNewerXml(kept.newer.replace(/(\spriority=")[^"]*/, `$1${priority++}`), id, sqref)
    } else if (rule.type !== 'iconSet') {
      const drawn = drawing(rule, names)
      if (drawn === null) return
      const isSolid = rule.type === 'dataBar' && rule.gradient === false
      add({ type: rule.type }, isSolid ? drawn + barLink(id) : drawn)
      if (isSolid) extension += solidBarXml(rule, id, sqref, names)
    } else if (!rule.icons && XLS_ICON_SETS.includes(iconSetName(rule.set)))
      add({ type: rule.type }, iconSetXml('', rule, names))
    else extension += newerIconSetXml(iconSetXml('x14:', rule, names), priority++, id, sqref)
  }
  for (const rule of sheet.condFormats) {
    if (rule.ranges.length === 0) continue
    try {
      write(rule)
    } catch (failure) {
      if (!(failure instanceof UnfitFormula)) throw failure
      out.options.onLoss?.(NO_RULE)
    }
  }
  return { main, extension }
}

// ---- reading ----

/** A limit: a text, a number or a formula. */
function limitFrom(formula: string): string | number {
  if (/^"(?:[^"]|"")*"$/.test(formula)) return formula.slice(1, -1).replaceAll('""', '"')
  const number = Number(formula)
  return formula.trim() !== '' && !Number.isNaN(number) ? number : `=${formula}`
}

/** Limits of icons are numbers or formulas. */
function numberOrFormula(text: string): string | number {
  const limit = limitFrom(text)
  return typeof limit === 'string' && !limit.startsWith('=') ? 0 : limit === '=' ? 0 : limit
}

function chosenIcon({ attrs }: XmlNode): ChosenIcon | null {
  const set = attrs.get('iconSet')
  return set === NO_ICONS ? null : { set: iconSetName(set), idx: Number(attrs.get('iconId')) || 0 }
}

/** An icon-set rule from its element in the format or in the extension. */
function iconRuleFrom(
  element: XmlNode | undefined,
  textOfLimit: (limit: XmlNode) => string,
): Omit<ConditionalFormat, 'ranges'> {
  const set = iconSetName(element?.attrs.get('iconSet'))
  const thresholds = kids(element, 'cfvo')
    .slice(1)
    .map((limit): IconThreshold => {
      const type = limit.attrs.get('type') ?? 'percent'
      return {
        type: type === 'num' || type === 'percentile' ? type : type === 'formula' ? 'num' : 'percent',
        val: numberOrFormula(fromExcelFormula(textOfLimit(limit))),
        ...(isOff(limit.attrs.get('gte')) && { gte: false }),
      }
    })
  const icons = isOn(element?.attrs.get('custom')) ? kids(element, 'cfIcon').map(chosenIcon) : []
  return {
    type: 'iconSet',
    set,
    ...(icons.length === iconSetOf(set).icons.length && { icons }),
    ...(thresholds.length === iconSetOf(set).icons.length - 1 && { thresholds }),
    ...(isOn(element?.attrs.get('reverse')) && { reverse: true }),
    ...(element?.attrs.has('showValue') && !isOn(element.attrs.get('showValue')) && { iconOnly: true }),
  }
}

const limitText = (limit: XmlNode): string => textOf(kid(limit, 'f')) || (limit.attrs.get('val') ?? '')

const formulaRule = ([formula = 'FALSE']: readonly string[]): Omit<ConditionalFormat, 'ranges'> => ({
  type: 'formula',
  formula: `=${formula}`,
})

/** A rule that formats cells, without its format; null for another kind. */
function highlightFrom(rule: XmlNode, first: string): Omit<ConditionalFormat, 'ranges'> | null {
  const { attrs } = rule
  const type = attrs.get('type') ?? ''
  const formulas = [...kids(rule, 'formula'), ...kids(rule, 'f')].map(formula => fromExcelFormula(textOf(formula)))
  const plain = PLAIN_FROM.get(type)
  if (plain) return { type: plain }
  const op = TEXT_FROM.get(type)
  if (op) {
    const text = attrs.get('text')
    if (text !== undefined || !formulas[0]) return { type: 'text', op, text: text ?? '' }
    // The text of some cell is only in the formula.
    const wanted = wantedIn(formulas[0], type, first)
    return wanted === null ? formulaRule(formulas) : { type: 'text', op, formula: `=${wanted}` }
  }
  switch (type) {
    case 'cellIs': {
      const [v1, v2] = formulas.map(limitFrom)
      const own = OPERATOR_FROM.get(attrs.get('operator') ?? '') ?? 'eq'
      return { type, op: own, ...(v1 !== undefined && { v1 }), ...(v2 !== undefined && { v2 }) }
    }
    case 'expression':
      return formulaRule(formulas)
    case 'top10':
      return {
        type: isOn(attrs.get('bottom')) ? 'bottom' : 'top',
        n: Number(attrs.get('rank') ?? 10),
        percent: isOn(attrs.get('percent')),
      }
    case 'aboveAverage': {
      const deviations = Number(attrs.get('stdDev')) || 0
      return {
        type: isOff(attrs.get('aboveAverage')) ? 'belowAvg' : 'aboveAvg',
        ...(deviations > 0 && { deviations }),
        ...(isOn(attrs.get('equalAverage')) && { equal: true }),
      }
    }
    case 'timePeriod':
      return { type: 'date', period: PERIOD_FROM.get(attrs.get('timePeriod') ?? '') ?? 'today' }
    default:
      return null
  }
}

const LIMITS: ReadonlyMap<string, ScaleLimit['type']> = new Map([
  ['min', 'min'],
  ['max', 'max'],
  ['autoMin', 'min'],
  ['autoMax', 'max'],
  ['num', 'num'],
  ['formula', 'num'],
  ['percent', 'percent'],
  ['percentile', 'percentile'],
])

/** The limits of a colour scale or data bar. */
const scaleLimits = (element: XmlNode | undefined): ScaleLimit[] =>
  kids(element, 'cfvo').map(limit => {
    const type = LIMITS.get(limit.attrs.get('type') ?? '') ?? 'num'
    if (type === 'min' || type === 'max') return { type }
    return { type, val: limitFrom(fromExcelFormula(limitText(limit))) }
  })

/** A rule of the format; null when it says nothing that can be shown, undefined for an unknown kind. */
function ruleFrom(
  rule: XmlNode,
  { color, st }: SheetReading,
  newer: XmlNode | undefined,
  first: string,
): Omit<ConditionalFormat, 'ranges'> | null | undefined {
  const { attrs } = rule
  const formatting = highlightFrom(rule, first)
  if (formatting) {
    const style: RuleStyle = { ...st.dxfs[Number(attrs.get('dxfId') ?? -1)] }
    return { ...formatting, style }
  }
  switch (attrs.get('type')) {
    case 'colorScale': {
      const colors = kids(kid(rule, 'colorScale'), 'color')
        .map(color)
        .filter(own => own !== null)
      const limits = scaleLimits(kid(rule, 'colorScale'))
      const isUsual =
        limits.map(({ type, val }) => `${type}${val ?? ''}`).join() ===
        (colors.length === 2 ? 'min,max' : 'min,percentile50,max')
      return colors.length > 1
        ? { type: 'colorScale', colors, ...(!isUsual && limits.length === colors.length && { limits }) }
        : null
    }
    case 'dataBar': {
      const own = color(kid(kid(rule, 'dataBar'), 'color')) ?? BAR_COLOR
      const limits = scaleLimits(newer ?? kid(rule, 'dataBar'))
      const isUsual = limits.every(({ type }, i) => type === (i === 0 ? 'min' : 'max'))
      return {
        type: 'dataBar',
        color: own,
        gradient: !isOff(newer?.attrs.get('gradient')),
        ...(!isUsual && limits.length === 2 && { limits }),
      }
    }
    case 'iconSet':
      return iconRuleFrom(kid(rule, 'iconSet'), limitText)
    default:
      return undefined
  }
}

interface Ranked {
  rule: ConditionalFormat
  priority: number
}
function ranked(
  sheet: SheetReading,
  own: Omit<ConditionalFormat, 'ranges'>,
  ranges: readonly Rect[],
  way: readonly XmlNode[] | null,
  newerWay?: readonly XmlNode[],
): Ranked {
  const element = (way ?? newerWay)?.at(-1)
  const id = String(Math.random())
  const stop = isOn(element?.attrs.get('stopIfTrue')) && { stop: true }
  const rule = writtenFor(
    { ...own, ...stop, id, ranges: ranges.map(range => ({ ...range })) },
    cornerOf(ranges),
    firstCell(ranges),
  )
  const kept = keptOf(sheet, rule, way, newerWay)
  return {
    rule: kept ? { ...rule, kept } : rule,
    priority: Number(element?.attrs.get('priority') ?? LAST),
  }
}

/** What the file says of a rule beyond its record; the ways lead to its element and to that of the extension. */
function keptOf(
  { source, st }: SheetReading,
  rule: ConditionalFormat,
  way: readonly XmlNode[] | null,
  newerWay?: readonly XmlNode[],
): ConditionalFormat['kept'] {
  const textAt = (path: readonly XmlNode[]): string =>
    cutOut(source, path.at(-1)!, namespacesAt(source, path.slice(0, -1)))
  const said = saidOf(rule)
  const element = way?.at(-1)
  if (rule.style) {
    const dxf = st.dxfText(Number(element?.attrs.get('dxfId') ?? -1))
    return dxf ? { said, dxf } : undefined
  }
  return {
    said,
    ...(way && { xml: element!.children.map(child => textAt([...way, child])).join('') }),
    ...(newerWay && { newer: textAt(newerWay) }),
  }
}

/** A rule of the extension: an icon set, or a format with formulas that the main rules can't hold. */
function newerRuleFrom(
  rule: XmlNode,
  { color }: SheetReading,
  first: string,
): Omit<ConditionalFormat, 'ranges'> | null {
  if (rule.attrs.get('type') === 'iconSet') return iconRuleFrom(kid(rule, 'iconSet'), limitText)
  const look = kid(rule, 'dxf')
  const own = look && kid(rule, 'f') ? highlightFrom(rule, first) : null
  return own && { ...own, style: differenceOf(look!, color) }
}

/** The rules of the extension, each as the way that leads to it. */
const newerRules = ({ part }: SheetReading): XmlNode[][] => {
  const list = kid(part, 'extLst')
  return kids(list, 'ext').flatMap(extension => {
    const all = kid(extension, 'conditionalFormattings')
    return kids(all, 'conditionalFormatting').flatMap(element =>
      kids(element, 'cfRule').map(rule => [part, list!, extension, all!, element, rule]),
    )
  })
}

const cornerText = (ranges: readonly Rect[]): string => {
  const { r, c } = cornerOf(ranges)
  return addr(r, c)
}

function read(sheet: SheetReading): void {
  const rules: Ranked[] = []
  const newer = newerRules(sheet)
  const bars = new Map(
    newer.flatMap(way => (kid(way.at(-1), 'dataBar') ? [[way.at(-1)!.attrs.get('id') ?? '', way]] : [])),
  )
  for (const element of kids(sheet.part, 'conditionalFormatting')) {
    const ranges = areasOf(element.attrs.get('sqref'))
    if (ranges.length === 0) continue
    for (const own of kids(element, 'cfRule')) {
      // The extension knows more of the same bar.
      const bar = bars.get(textOf(kid(kid(kid(own, 'extLst'), 'ext'), 'id')))
      const rule = ruleFrom(own, sheet, kid(bar?.at(-1), 'dataBar'), cornerText(ranges))
      if (rule) rules.push(ranked(sheet, rule, ranges, [sheet.part, element, own], bar))
      else if (rule === undefined) sheet.warnings.add(UNKNOWN)
    }
  }
  for (const way of newer) {
    const ranges = areasOf(textOf(kid(way.at(-2), 'sqref')))
    const rule = ranges.length > 0 ? newerRuleFrom(way.at(-1)!, sheet, cornerText(ranges)) : null
    if (rule) rules.push(ranked(sheet, rule, ranges, null, way))
  }
  if (rules.length > 0) {
    sheet.data.condFormats = rules.sort((a, b) => a.priority - b.priority).map(({ rule }) => rule)
  }
}

export const conditionalFormats: SheetFeature = {
  read,
  write: {
    conditionalFormatting: sheet => rulesXml(sheet).main,
    'x14:conditionalFormattings': sheet => {
      const { extension } = rulesXml(sheet)
      const uri = '{78C0D931-6437-407d-A8EE-F0AAD7539E65}'
      return extension && tag('ext', { uri, 'xmlns:x14': X14 }, tag('x14:conditionalFormattings', {}, extension))
    },
  },
}
