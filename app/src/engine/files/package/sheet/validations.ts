// Rules for what may be typed into cells.
import { parseInput } from '../../../core/index.ts'
import { withoutAll } from '../../../core/rects.ts'
import { inQuotes } from '../../../core/texts.ts'
import { escText, kid, kids, markEscapes, tag, textOf, unx, type XmlNode } from '../../../core/xml.ts'
import { moveNameAst } from '../../../parser/index.ts'
import type { Rect } from '../../../types.ts'
import { RectIndex } from '../../../workbook/dependencies.ts'
import type { Validation } from '../../../workbook/records.ts'
import { mapValidationFormulas } from '../../../workbook/rule-formulas.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import { SINCE_1904 } from '../days-1904.ts'
import type { SheetFeature, SheetWriting } from '../features.ts'
import { fromExcelFormula, type NameLookup, ruleFormula, UnfitFormula } from '../formula.ts'
import { isOn } from '../reading.ts'
import { areasOf, cornerOf, encodeRange } from '../references.ts'
import { OPERATOR_FROM, OPERATOR_TO } from './conditional-formats.ts'

/** Rules that compare with limits. */
const COMPARES = new Set(['whole', 'decimal', 'date', 'time', 'textLength'])
const TYPES = [...COMPARES, 'list', 'custom']
const IME_MODES = /^(?:off|on|disabled|hiragana|(?:full|half)(?:Katakana|Alpha|Hangul))$/
const STYLES = ['stop', 'warning', 'information'] as const

const isQuoted = (text: string): boolean => /^"(?:[^"]|"")*"$/.test(text)

function ruleFrom(element: XmlNode): Omit<Validation, 'range'> {
  const { attrs } = element
  const type = TYPES.find(known => known === attrs.get('type')) ?? 'any'
  const [v1, v2] = ['formula1', 'formula2'].map(name => fromExcelFormula(textOf(kid(element, name)))) as [
    string,
    string,
  ]
  return {
    type,
    op: OPERATOR_FROM.get(attrs.get('operator') ?? '') ?? 'between',
    v1,
    v2,
    ignoreBlank: isOn(attrs.get('allowBlank')),
    inCellDropdown: !isOn(attrs.get('showDropDown')),
    showInput: isOn(attrs.get('showInputMessage')),
    inputTitle: unx(attrs.get('promptTitle') ?? ''),
    inputMessage: unx(attrs.get('prompt') ?? ''),
    showError: isOn(attrs.get('showErrorMessage')),
    errorStyle: STYLES.find(style => style === attrs.get('errorStyle')) ?? 'stop',
    errorTitle: unx(attrs.get('errorTitle') ?? ''),
    errorMessage: unx(attrs.get('error') ?? ''),
    ...(IME_MODES.test(attrs.get('imeMode') ?? '') && { imeMode: attrs.get('imeMode')! }),
    ...(type === 'list' && { source: isQuoted(v1) ? v1.slice(1, -1).replaceAll('""', '"') : `=${v1}` }),
    ...(type === 'custom' && { formula: `=${v1}` }),
  }
}

/** A limit as files want it: what was typed as a date or an amount is its number there. */
function limitOf(value: number | string | undefined, names: NameLookup): string {
  const text = String(value ?? '').trim()
  if (text.startsWith('=')) return ruleFormula(text, names)
  const typed = parseInput(text).value
  return typeof typed === 'number' ? String(typed) : ruleFormula(text, names)
}

function formulasOf({ type, op, v1, v2, source = '', formula = '' }: Validation, names: NameLookup): string[] {
  if (type === 'list') return [source.startsWith('=') ? ruleFormula(source, names) : inQuotes(source)]
  if (type === 'custom') return [ruleFormula(formula, names)]
  if (!COMPARES.has(type)) return []
  return op === 'between' || op === 'notBetween' ? [limitOf(v1, names), limitOf(v2, names)] : [limitOf(v1, names)]
}

/** What files hold of messages and titles, and of entries that stand in the rule itself. */
const LONGEST = { message: 255, title: 32, list: 255 }
const CUT = 'Long messages of data validations were cut: files hold 255 characters, and 32 of a title.'
const NO_LIST =
  'Some lists of allowed entries were left out: files hold 255 characters. Put the entries into cells instead.'
const NO_RULE =
  "Some data validations were left out: files can't hold their formulas, such as one with too many arguments or a range like A2:9."

/** The element of a rule for some areas; empty when the file can't hold it, which is told. */
function ruleXml(rule: Validation, areas: readonly Rect[], writing: SheetWriting): string {
  try {
    return fittingXml(rule, areas, writing)
  } catch (failure) {
    if (!(failure instanceof UnfitFormula)) throw failure
    writing.out.options.onLoss?.(NO_RULE)
    return ''
  }
}

function fittingXml(rule: Validation, areas: readonly Rect[], { out, sheet }: SheetWriting): string {
  const { type, op = 'between' } = rule
  const own = formulasOf(rule, out.ruleNamesFor(sheet, [rule.range], areas.length > 0 ? cornerOf(areas).r : 0))
  const texts = out.from1904 && type === 'date' ? own.map(limit => dayFrom1904(limit, -SINCE_1904)) : own
  if (type === 'list' && texts[0]!.startsWith('"') && texts[0]!.length - 2 > LONGEST.list) {
    out.options.onLoss?.(NO_LIST)
    return ''
  }
  const fitting = (text: string | undefined, most: number): string | undefined => {
    if (text && text.length > most) out.options.onLoss?.(CUT)
    return text ? markEscapes(text.slice(0, most)) : undefined
  }
  const formulas = texts.map((text, i) => (text ? tag(`formula${i + 1}`, {}, escText(text)) : ''))
  const attributes = {
    type: type === 'any' ? 'none' : type,
    errorStyle: rule.errorStyle === 'stop' ? undefined : rule.errorStyle,
    imeMode: rule.imeMode,
    operator: COMPARES.has(type) ? OPERATOR_TO.get(op) : undefined,
    allowBlank: rule.ignoreBlank !== false,
    showDropDown: type === 'list' && rule.inCellDropdown === false,
    showInputMessage: rule.showInput !== false,
    showErrorMessage: rule.showError !== false,
    errorTitle: fitting(rule.errorTitle, LONGEST.title),
    error: fitting(rule.errorMessage, LONGEST.message),
    promptTitle: fitting(rule.inputTitle, LONGEST.title),
    prompt: fitting(rule.inputMessage, LONGEST.message),
    sqref: areas.map(encodeRange).join(' '),
  }
  return tag('dataValidation', attributes, formulas.join(''))
}

interface CellPlace {
  r: number
  c: number
}
/** The same rule with formulas written for another cell. */
function writtenFor<T extends Partial<Validation>>(rule: T, from: CellPlace, to: CellPlace): T {
  const own = { ...rule }
  const [down, right] = [to.r - from.r, to.c - from.c]
  if (down || right) mapValidationFormulas(own, tree => moveNameAst(tree, down, right))
  return own
}

/**
 * The rules of a sheet with the areas that obey them. Where rules overlap, the first one counts;
 * files know only one for each cell.
 */
function standingRules({ validations }: Sheet): { rule: Validation; areas: Rect[] }[] {
  const taken = new RectIndex<Rect>()
  return validations.map(rule => {
    const before: Rect[] = []
    taken.eachTouching(rule.range, range => before.push(range))
    taken.add(rule.range)
    return { rule, areas: withoutAll([rule.range], before) }
  })
}

/** The elements of a sheet's rules. Areas with the same rule share one, unless their file had several. */
function elementsOf(writing: SheetWriting): string[] {
  const alike = new Map<string, { first: Validation; areas: Rect[] }>()
  for (const { rule, areas } of standingRules(writing.sheet)) {
    if (areas.length === 0) continue
    const says = ruleXml(writtenFor(rule, cornerOf([rule.range]), { r: 0, c: 0 }), [], writing)
    const key = `${rule.element ?? ''}${says}`
    const known = alike.get(key)
    if (known) known.areas.push(...areas)
    else if (says) alike.set(key, { first: rule, areas })
  }
  return Array.from(alike.values(), ({ first, areas }) =>
    ruleXml(writtenFor(first, cornerOf([first.range]), cornerOf(areas)), areas, writing),
  )
}

/** A day of a file that counts from 1904, or the way back; what is worked out follows its cells. */
export const dayFrom1904 = <T extends Validation['v1']>(limit: T, days = SINCE_1904): T | string =>
  limit && Number.isFinite(Number(limit)) ? String(Number(limit) + days) : limit

/** The rules of the element at a place, one for each of its areas. */
function rulesOf(element: XmlNode, place: number, date1904: boolean): Validation[] {
  const rule = { ...ruleFrom(element), element: place }
  if (rule.type === 'date' && date1904) Object.assign(rule, { v1: dayFrom1904(rule.v1), v2: dayFrom1904(rule.v2) })
  const areas = areasOf(element.attrs.get('sqref') ?? textOf(kid(element, 'sqref')))
  const corner = cornerOf(areas)
  return areas.map(range => writtenFor({ ...rule, range }, corner, cornerOf([range])))
}

export const validations: SheetFeature = {
  read({ part, data, date1904 }) {
    // Lists from other sheets stand in an extension.
    const places = [part, ...kids(kid(part, 'extLst'), 'ext')]
    const elements = places.flatMap(place => kids(kid(place, 'dataValidations'), 'dataValidation'))
    const found = elements.flatMap((element, i) => rulesOf(element, i, date1904))
    if (found.length > 0) data.validations = found
  },
  write: {
    dataValidations(writing) {
      const rules = elementsOf(writing)
      return rules.length > 0 ? tag('dataValidations', { count: rules.length }, rules.join('')) : ''
    },
  },
}
