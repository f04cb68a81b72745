// Rules for what may be typed into cells.
import { parseInput } from '../../../core/index.ts'
import type { Validation } from '../../../workbook/records.ts'
import { escText, kid, kids, tag, textOf, type XmlNode } from '../../../xml.ts'
import type { SheetFeature } from '../features.ts'
import { fromExcelFormula, safeF } from '../formula.ts'
import { isOn } from '../reading.ts'
import { decodeRange, encodeRange } from '../references.ts'
import { OPERATOR_FROM, OPERATOR_TO } from './conditional-formats.ts'

/** Rules that compare with limits. */
const COMPARES = new Set(['whole', 'decimal', 'date', 'time', 'textLength'])
const STYLES = ['stop', 'warning', 'information'] as const

const isQuoted = (text: string): boolean => /^"(?:[^"]|"")*"$/.test(text)

function ruleFrom(element: XmlNode): Omit<Validation, 'range'> | null {
  const { attrs } = element
  const type = (attrs.get('type') ?? 'none').replace('none', 'any')
  if (type === 'any' && !attrs.has('prompt')) return null
  const [v1, v2] = ['formula1', 'formula2'].map(name => fromExcelFormula(textOf(kid(element, name)))) as [
    string,
    string,
  ]
  return {
    type,
    op: OPERATOR_FROM.get(attrs.get('operator') ?? '') ?? 'between',
    v1,
    v2,
    inCellDropdown: !isOn(attrs.get('showDropDown')),
    showInput: isOn(attrs.get('showInputMessage')),
    inputTitle: attrs.get('promptTitle') ?? '',
    inputMessage: attrs.get('prompt') ?? '',
    showError: isOn(attrs.get('showErrorMessage')),
    errorStyle: STYLES.find(style => style === attrs.get('errorStyle')) ?? 'stop',
    errorTitle: attrs.get('errorTitle') ?? '',
    errorMessage: attrs.get('error') ?? '',
    ...(type === 'list' && { source: isQuoted(v1) ? v1.slice(1, -1).replaceAll('""', '"') : `=${v1}` }),
    ...(type === 'custom' && { formula: `=${v1}` }),
  }
}

/** A limit as files want it: what was typed as a date or an amount is its number there. */
function limitOf(value: number | string | undefined): string {
  const text = String(value ?? '').trim()
  if (text.startsWith('=')) return safeF(text)
  const typed = parseInput(text).value
  return typeof typed === 'number' ? String(typed) : safeF(text)
}

function formulasOf({ type, op, v1, v2, source = '', formula = '' }: Validation): string[] {
  if (type === 'list') return [source.startsWith('=') ? safeF(source) : `"${source.replaceAll('"', '""')}"`]
  if (type === 'custom') return [safeF(formula)]
  if (!COMPARES.has(type)) return []
  return op === 'between' || op === 'notBetween' ? [limitOf(v1), limitOf(v2)] : [limitOf(v1)]
}

function ruleXml(rule: Validation): string {
  const { type, op = 'between', range } = rule
  const formulas = formulasOf(rule).map((text, i) => (text ? tag(`formula${i + 1}`, {}, escText(text)) : ''))
  const attributes = {
    type: type === 'any' ? 'none' : type,
    errorStyle: rule.errorStyle === 'stop' ? undefined : rule.errorStyle,
    operator: COMPARES.has(type) ? OPERATOR_TO.get(op) : undefined,
    allowBlank: rule.ignoreBlank !== false,
    showDropDown: type === 'list' && rule.inCellDropdown === false,
    showInputMessage: rule.showInput,
    showErrorMessage: rule.showError,
    errorTitle: rule.errorTitle || undefined,
    error: rule.errorMessage || undefined,
    promptTitle: rule.inputTitle || undefined,
    prompt: rule.inputMessage || undefined,
    sqref: encodeRange(range),
  }
  return tag('dataValidation', attributes, formulas.join(''))
}

export const validations: SheetFeature = {
  read({ part, data }) {
    const found: Validation[] = []
    for (const element of kids(kid(part, 'dataValidations'), 'dataValidation')) {
      const rule = ruleFrom(element)
      for (const area of rule ? (element.attrs.get('sqref') ?? '').trim().split(/\s+/) : []) {
        const range = decodeRange(area)
        if (rule && range) found.push({ ...rule, range })
      }
    }
    if (found.length > 0) data.validations = found
  },
  write: {
    dataValidations({ sheet }) {
      const rules = sheet.validations.map(ruleXml)
      return rules.length > 0 ? tag('dataValidations', { count: rules.length }, rules.join('')) : ''
    },
  },
}
