// Conditional formats of an .xls file. The old records know formats for cells that pass a test; colour scales, data
// bars, icon sets and ranks came later in records of their own.
import { viewOf } from '../../core/bytes.ts'
import { ruleBorders } from '../../rules/shown-style.ts'
import type { Rect } from '../../types.ts'
import type { RuleStyle } from '../../workbook/records.ts'
import { fromExcelFormula, parseFileFormula } from '../package/formula.ts'
import { type DrawnRule, readDrawnRule } from './drawn-rules.ts'
import { decodeFormula, type Place } from './formula.ts'
import type { Globals } from './globals.ts'
import { type Fields, fieldsOf } from './records.ts'
import type { RecordReaders, SheetReading } from './sheet-reading.ts'
import type { StyleTables } from './styles.ts'

const UNREAD = 'Some conditional formatting rules could not be read and were left out.'
const UNREAD_NEWER = 'Some newer conditional formatting rules in this .xls file could not be read and were left out.'
const NO_FORMULA = "Some conditional formatting rules use formulas Quintabel can't read and were left out."

const LAST_COLUMN = 255

/** A list of areas behind their number. */
export function readAreas(fields: Fields): Rect[] {
  const areas: Rect[] = []
  for (let count = fields.u16(); count > 0 && fields.left >= 8; count--) {
    const [r1, r2, c1, c2] = [fields.u16(), fields.u16(), fields.u16(), Math.min(fields.u16(), LAST_COLUMN)]
    if (r1 <= r2 && c1 <= c2) areas.push({ r1, c1, r2, c2 })
  }
  return areas
}

type Changing<T> = { -readonly [K in keyof T]: T[K] }

// ---- the format of a rule ----

const BOLD = 600
const NO_WEIGHT = 0xffff
const NO_COLOR = 0xffffffff

/** Parts that a format may have, by the bits that tell them. */
const HAS = { numFmt: 25, font: 26, alignment: 27, border: 28, pattern: 29, protection: 30 }
/** Bits that say what a pattern leaves as it is. */
const KEEPS = { pattern: 16, front: 17, back: 18 }

function readNumberFormat(fields: Fields, isOwn: boolean, { fmtCode }: StyleTables): string {
  if (!isOwn) return fmtCode(fields.skip(1).u8())
  const size = fields.u16()
  const part = fields.take(size - 2)
  return part.length < 3 ? 'General' : fieldsOf(part).text()
}

function readFont(fields: Fields, { colorHex }: StyleTables): RuleStyle {
  const font = fields.take(118)
  const view = viewOf(font)
  const marks = view.getUint32(68, true) & ~view.getUint32(88, true)
  const weight = view.getUint16(72, true)
  const line = view.getUint32(96, true) ? 0 : view.getUint8(76) & 3
  const color = view.getUint32(80, true)
  const hex = color === NO_COLOR ? undefined : colorHex(color)
  return {
    ...(marks & 2 && { italic: true }),
    ...(marks & 0x80 && { strike: true }),
    ...(line && { underline: line === 2 ? 'double' : 'single' }),
    ...(!view.getUint32(100, true) && weight >= BOLD && weight !== NO_WEIGHT && { bold: true }),
    ...(hex && { color: hex }),
  }
}

function readPattern(fields: Fields, changes: (bit: number) => boolean, { colorHex }: StyleTables): RuleStyle {
  const pattern = fields.u16() >> 10
  const colors = fields.u16()
  if (pattern === 0 && changes(KEEPS.pattern)) return {}
  const back = changes(KEEPS.back) ? colorHex((colors >> 7) & 0x7f) : undefined
  const fill = back ?? (changes(KEEPS.front) ? colorHex(colors & 0x7f) : undefined)
  return fill ? { fill } : {}
}

function readStyle(fields: Fields, tables: StyleTables): RuleStyle {
  const flags = fields.u32()
  const isOwnFormat = (fields.u16() & 1) === 1
  const has = (bit: number): boolean => ((flags >>> bit) & 1) === 1
  const style: Changing<RuleStyle> = {}
  if (has(HAS.numFmt)) {
    const code = readNumberFormat(fields, isOwnFormat, tables)
    if (code && code !== 'General') style.numFmt = code
  }
  if (has(HAS.font)) Object.assign(style, readFont(fields, tables))
  if (has(HAS.alignment)) fields.skip(8)
  if (has(HAS.border)) Object.assign(style, ruleBorders(tables.borders(fields.u32(), fields.u32())))
  if (has(HAS.pattern))
    Object.assign(
      style,
      readPattern(fields, bit => !has(bit), tables),
    )
  if (has(HAS.protection)) fields.skip(2)
  return style
}

// ---- rules ----

/** When a rule counts: the lowest number first, and whether none counts behind it where it fits. */
interface Order {
  place?: number
  stop?: boolean
}

/** A rule as it was read; its formulas are decoded for the first cell of its areas. */
interface FormulaRule extends Order {
  kind: 'formulas'
  isFormula: boolean
  op: string
  formulas: Uint8Array[]
  style: RuleStyle
}
export interface RuleBlock {
  areas: Rect[]
  rules: (FormulaRule | (DrawnRule & Order))[]
}

const OPERATORS = ['eq', 'between', 'notBetween', 'eq', 'ne', 'gt', 'lt', 'ge', 'le']
const CELL_VALUE = 1
const FORMULA = 2

interface RuleHead {
  type: number
  op: string
  sizes: [number, number]
}
const readHead = (fields: Fields): RuleHead => ({
  type: fields.u8(),
  op: OPERATORS[fields.u8()] ?? 'eq',
  sizes: [fields.u16(), fields.u16()],
})

const formulaRule = (fields: Fields, { type, op, sizes }: RuleHead, style: RuleStyle): FormulaRule => ({
  kind: 'formulas',
  isFormula: type === FORMULA,
  op,
  formulas: sizes.map(size => fields.take(size)),
  style,
})

function readRule(fields: Fields, tables: StyleTables): FormulaRule {
  const head = readHead(fields)
  return formulaRule(fields, head, readStyle(fields, tables))
}

const STOPS = 2

/** Reads a newer rule; null for one that can't be shown. */
function readNewerRule(
  fields: Fields,
  tables: StyleTables,
  formulaOf: (tokens: Uint8Array) => string,
): FormulaRule | (DrawnRule & Order) | null {
  const head = readHead(fields.skip(12))
  const size = fields.u32()
  let style: RuleStyle = {}
  try {
    if (size > 0) style = readStyle(fieldsOf(fields.take(size)), tables)
    else fields.skip(2)
  } catch {
    // The rule without its format still counts, and so do its neighbours.
  }
  const plain = formulaRule(fields, head, style)
  const isPlain = head.type === CELL_VALUE || head.type === FORMULA
  if (isPlain && fields.left < 7) return plain
  fields.skip(fields.u16())
  const stop = (fields.u8() & STOPS) !== 0
  const order: Order = { place: fields.u16(), ...(stop && { stop }) }
  if (isPlain) return { ...plain, ...order }
  fields.skip(2)
  if (fields.u8()) fields.skip(16)
  const drawn = readDrawnRule(fields, head.type, { style, tables, limitOf: tokens => limitOf(formulaOf(tokens)) ?? 0 })
  return drawn && { ...drawn, ...order }
}

const add = ({ rules }: SheetReading, rule: RuleBlock['rules'][number] | null): void => {
  if (rule) rules.at(-1)?.rules.push(rule)
}

/**
 * What newer programs add to a block that older ones read: another rule, which follows, or the order of one that it
 * has.
 */
function extendBlock(fields: Fields, { rules, blocks }: SheetReading): void {
  const bringsRule = fields.skip(12).u32() === 1
  const block = blocks.get(fields.u16())
  if (bringsRule) {
    rules.push({ areas: block?.areas ?? [], rules: [] })
    return
  }
  const rule = block?.rules[fields.u16()]
  const place = fields.skip(2).u16()
  if (rule) Object.assign(rule, { place, stop: (fields.u8() & STOPS) !== 0 })
}

export const CONDITION_RECORDS: RecordReaders = [
  [
    0x01b0,
    (fields, { rules, blocks }) => {
      const id = fields.skip(2).u16() >> 1
      const block: RuleBlock = { areas: readAreas(fields.skip(8)), rules: [] }
      rules.push(block)
      blocks.set(id, block)
    },
  ],
  [0x087b, extendBlock],
  [0x0879, (fields, { rules }) => rules.push({ areas: readAreas(fields.skip(24)), rules: [] })],
  [
    0x01b1,
    (fields, sheet) => {
      const { warnings, tables } = sheet.globals
      const rule = warnings.guard(UNREAD, () => readRule(fields, tables))
      // The programs that these rules are for look no further than to the first that fits.
      const before = rule && sheet.rules.at(-1)?.rules.at(-1)
      if (before && before.place === undefined) before.stop = true
      add(sheet, rule)
    },
  ],
  [
    0x087a,
    (fields, sheet) => {
      const { globals, index, rules } = sheet
      const { r1: r = 0, c1: c = 0 } = rules.at(-1)?.areas[0] ?? {}
      const formulaOf = (tokens: Uint8Array): string => ruleFormula(globals, tokens, { r, c, sheet: index })
      add(
        sheet,
        globals.warnings.guard(UNREAD_NEWER, () => readNewerRule(fields, globals.tables, formulaOf)),
      )
    },
  ],
]

// ---- once the sheet is read ----

/** The text of a rule's formula for a cell; empty without one. Throws when nothing can read it. */
export function ruleFormula(globals: Globals, tokens: Uint8Array, place: Place): string {
  if (tokens.length === 0) return ''
  const text = decodeFormula(tokens, null, globals, { ...place, relative: true })
  parseFileFormula(text)
  return fromExcelFormula(text)
}

/** A limit: a text, a number or a formula. */
function limitOf(formula: string): string | number | undefined {
  if (formula === '') return undefined
  if (/^"(?:[^"]|"")*"$/.test(formula)) return formula.slice(1, -1).replaceAll('""', '"')
  const number = Number(formula)
  return Number.isNaN(number) ? `=${formula}` : number
}

function finished(
  { place: _, ...rule }: RuleBlock['rules'][number],
  areas: readonly Rect[],
  globals: Globals,
  sheet: number,
): DrawnRule {
  if (!('formulas' in rule)) return rule
  const { r1: r, c1: c } = areas[0]!
  const [first = '', second = ''] = rule.formulas.map(tokens => ruleFormula(globals, tokens, { r, c, sheet }))
  const { op } = rule
  const shown = { style: rule.style, ...(rule.stop && { stop: true }) }
  if (rule.isFormula) return { type: 'formula', formula: `=${first || 'FALSE'}`, ...shown }
  const [v1, v2] = [limitOf(first), limitOf(second)]
  return { type: 'cellIs', op, ...shown, ...(v1 !== undefined && { v1 }), ...(v2 !== undefined && { v2 }) }
}

/** Gives the sheet its conditional formats. */
export function finishConditions({ rules, data, globals, index }: SheetReading): void {
  const all = rules.flatMap(({ areas, rules: own }) => (areas.length > 0 ? own.map(rule => ({ areas, rule })) : []))
  for (const { areas, rule } of all.sort((a, b) => (a.rule.place ?? 0) - (b.rule.place ?? 0))) {
    const own = globals.warnings.guard(NO_FORMULA, () => finished(rule, areas, globals, index))
    if (own) data.condFormats!.push({ id: String(Math.random()), ranges: areas.map(area => ({ ...area })), ...own })
  }
}
