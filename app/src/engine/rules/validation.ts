// Data validation: whether a rule lets a typed text into a cell, and what its list offers. Formulas of a
// rule are written for the first cell of its range, and see the sheet as it will be with the new entry.
import {
  compareNumbers,
  ERR,
  foldCase,
  isErr,
  Matrix,
  numToText,
  ORDER_TESTS,
  parseInput,
  RangeRef,
  toStr,
} from '../core/index.ts'
import { sharedPart, WHOLE_SHEET } from '../core/rects.ts'
import { CellContext, evaluate, finalize } from '../evaluate/index.ts'
import { typedNumber } from '../format/index.ts'
import { parse } from '../parser/index.ts'
import { restoreCells, saveCells } from '../snapshot/cells.ts'
import { bindImplicit, bindTableNames } from '../tables/index.ts'
import type { CellValue, Rect } from '../types.ts'
import { isFormulaInput, literalValue } from '../workbook/input.ts'
import { markDependents } from '../workbook/marking.ts'
import type { Validation } from '../workbook/records.ts'
import { resultFormat } from '../workbook/result-format.ts'
import type { CellPos } from '../workbook/selection.ts'
import type { Sheet } from '../workbook/sheet.ts'
import { evalRel, valueRel } from './relative-formula.ts'

/** A data-validation rule, or a list that a pivot table's filter or a table's total row offers. */
export interface EntryRule extends Partial<Validation> {
  type: string
  /** The pivot filter whose items are offered. */
  pivotFilter?: unknown
  /** The total-row cell whose functions are offered. */
  totalsOf?: unknown
}

/** The items of lists in lower case, by where they stand. */
export type KnownLists = Map<string, ReadonlySet<string>>

/** A rule at the cell that is typed into. */
interface RuleAtCell {
  sheet: Sheet
  rule: EntryRule
  at: CellPos
  lists?: KnownLists | undefined
}

/** A value as plain text: all digits of a number, the code of an error. */
const plainText = (value: CellValue): string => String(toStr(value))

const baseOf = ({ rule, at }: RuleAtCell): CellPos => (rule.range ? { r: rule.range.r1, c: rule.range.c1 } : at)

/** A limit as written in a rule: a number, a date as it is typed, or a formula with or without its "=". */
function limitAt(place: RuleAtCell, limit: number | string | undefined): CellValue {
  if (limit === undefined || limit === null || limit === '') return null
  if (typeof limit === 'number') return limit
  if (!limit.startsWith('=')) {
    const typed = parseInput(limit).value
    if (typeof typed === 'number') return typed
  }
  return evalRel(place.sheet, limit, baseOf(place), place.at) ?? limit
}

const isMissing = (limit: unknown): boolean => limit === undefined || limit === null || limit === ''

/**
 * Whether a number keeps to the limits of a rule. One that is missing limits nothing, and a blank cell is 0; nothing is
 * equal to, above or below a text.
 */
function keepsTo(place: RuleAtCell, value: number): boolean {
  const { op = 'between', v1, v2 } = place.rule
  const isRange = op === 'between' || op === 'notBetween'
  if (isMissing(v1) && (!isRange || isMissing(v2))) return true
  const orderTo = (limit: number | string | undefined): number => {
    const found = limitAt(place, limit)
    return compareNumbers(value, found === null ? 0 : typeof found === 'number' ? found : Number.NaN)
  }
  if (isRange) {
    const isWithin = (isMissing(v1) || orderTo(v1) >= 0) && (isMissing(v2) || orderTo(v2) <= 0)
    return isWithin === (op === 'between')
  }
  const order = orderTo(v1)
  if (op === 'eq' || op === 'ne') return (order === 0) === (op === 'eq')
  return ORDER_TESTS.get(op)?.(order) ?? true
}

const isNumberWithin = (value: CellValue, place: RuleAtCell): boolean =>
  typeof value === 'number' && keepsTo(place, value)

/** Tests by the type of a rule; other types accept anything. */
const TESTS: ReadonlyMap<string, (value: CellValue, place: RuleAtCell, text: string) => boolean> = new Map([
  ['whole', (value, place) => Number.isInteger(value) && isNumberWithin(value, place)],
  ['decimal', isNumberWithin],
  ['date', isNumberWithin],
  ['time', isNumberWithin],
  ['textLength', (value, place) => keepsTo(place, plainText(value).length)],
  [
    'list',
    (value, place, text) => {
      const items = itemsAt(place)
      // A date or an amount may be typed in another way than the list shows it.
      return [text, plainText(value)].some(own => items.has(foldCase(own)))
    },
  ],
  [
    'custom',
    (_value, place) => {
      const answer = limitAt(place, place.rule.formula)
      return answer === true || (typeof answer === 'number' && answer !== 0)
    },
  ],
] satisfies [string, (value: CellValue, place: RuleAtCell, text: string) => boolean][])

const WITHOUT_RECALC = { recalc: false }

/** Looks at a sheet as it would be with a value in a cell. */
function withValue<T>(sheet: Sheet, { r, c }: CellPos, text: string, value: CellValue, look: () => T): T {
  if (sheet.getValue(r, c) === value) return look()
  const { wb } = sheet
  const cell = [{ r1: r, c1: c, r2: r, c2: c }]
  const before = saveCells(sheet, cell)
  wb.setLiteral(sheet, r, c, text, value, WITHOUT_RECALC)
  try {
    if (wb.calcMode === 'auto') markDependents(wb)
    return look()
  } finally {
    restoreCells(wb, sheet, cell, before)
    wb.recalc()
  }
}

const isComputed = (limit: unknown): boolean => typeof limit === 'string' && typeof parseInput(limit).value !== 'number'

/** What a formula would give in a cell; null for one that can't be read. */
function resultOf(sheet: Sheet, formula: string, { r, c }: CellPos): CellValue {
  try {
    const tree = bindImplicit(bindTableNames(parse(formula), sheet.wb, sheet), sheet, r, c)
    const result = evaluate(tree, new CellContext(sheet.wb, sheet, r, c))
    const first = result instanceof RangeRef ? result.value(0, 0) : result instanceof Matrix ? result.get(0, 0) : result
    const value = finalize(first)
    return value instanceof Matrix ? ERR.VALUE : value
  } catch {
    return null
  }
}

/** The number format of what a formula gives; null without one. */
function formatOf(sheet: Sheet, formula: string, at: CellPos): string | null {
  try {
    return resultFormat(sheet, bindTableNames(parse(formula), sheet.wb, sheet), at)
  } catch {
    return null
  }
}

/**
 * Whether a rule lets a text into a cell; of a formula its result counts. Give `lists` when you
 * ask for many cells of an unchanged sheet: each list is then read only once.
 */
export function accepts(sheet: Sheet, rule: EntryRule, text: string, at: CellPos, lists?: KnownLists): boolean {
  const test = TESTS.get(rule.type)
  if (!test) return true
  const { numFmt } = sheet.getStyle(at.r, at.c)
  const isFormula = isFormulaInput(text, numFmt)
  const value = isFormula ? resultOf(sheet, text, at) : literalValue(text, numFmt)
  const typed = isFormula ? plainText(value) : text
  const look = (): boolean => test(value, { sheet, rule, at, lists }, typed)
  // Files keep the source of a list as a limit, too. A list that holds its own cell doesn't offer what is typed there.
  const isCompared = rule.type !== 'list' && [rule.v1, rule.v2].some(isComputed)
  const readsCells = rule.type === 'custom' || isCompared
  return readsCells ? withValue(sheet, at, typed, value, look) : look()
}

/** The cells whose values break a rule of their sheet, or of some area. */
export function* cellsAgainstRules(sheet: Sheet, area: Rect = WHOLE_SHEET): Generator<CellPos> {
  const lists: KnownLists = new Map()
  for (const rule of sheet.validations) {
    if (rule.showError === false) continue
    for (const part of sharedPart(rule.range, area)) {
      // Listed first: looking at a value may compute others.
      for (const [r, c, value] of sheet.iterValues(part)) {
        const text = typeof value === 'number' ? numToText(value) : String(value)
        if (!accepts(sheet, rule, text, { r, c }, lists)) yield { r, c }
      }
    }
  }
}

/** An entry that a list offers. */
export interface ListItem {
  /** As it is typed. */
  text: string
  /**
   * The number format under which it stands in the list's cells: dates and percentages aren't known by their numbers.
   */
  numFmt?: string | undefined
  /** The value of its cell; undefined in a list that is written in the rule. */
  value?: CellValue
}

const itemOf = (value: CellValue, numFmt?: string | null): ListItem => ({
  text: plainText(value),
  value,
  ...(numFmt && typeof value === 'number' && { numFmt }),
})

/** The entries of a list that a formula gives, row by row. */
function itemsFrom(place: RuleAtCell, source: string): ListItem[] {
  const found = valueRel(place.sheet, source, baseOf(place), place.at)
  if (found instanceof RangeRef) {
    const { sheet } = found
    const formatAt = (r: number, c: number): string | undefined => sheet.getStyle(r, c).numFmt
    return sheet.iterValues(found).map(([r, c, v]) => itemOf(v, typeof v === 'number' ? formatAt(r, c) : null))
  }
  const single = found instanceof Matrix ? found.flat() : [found]
  const numFmt = single.some(value => typeof value === 'number') ? formatOf(place.sheet, source, place.at) : null
  return single.map(value => itemOf(isErr(value) || typeof value !== 'object' ? (value ?? null) : null, numFmt))
}

/** What the list of a rule offers at a cell. */
export function offeredItems(sheet: Sheet, rule: EntryRule, at: CellPos): ListItem[] {
  const source = (rule.source ?? '').trim()
  const items = source.startsWith('=')
    ? itemsFrom({ sheet, rule, at }, source)
    : source.split(',').map(item => ({ text: item.trim() }))
  return items.filter(({ text }) => text !== '')
}

/** The same as texts alone. */
export const listItems = (sheet: Sheet, rule: EntryRule, at: CellPos): string[] =>
  offeredItems(sheet, rule, at).map(({ text }) => text)

/** The same as a person would write them into a rule: days, hours and percentages aren't known by their numbers. */
export const typedItems = (sheet: Sheet, rule: EntryRule, at: CellPos): string[] =>
  offeredItems(sheet, rule, at).map(({ text, numFmt, value }) =>
    typeof value === 'number' && numFmt ? typedNumber(value, numFmt) : text,
  )

/** Where the list of a rule stands for a cell; null when its items must be computed. */
function placeOfList({ sheet, rule, at }: RuleAtCell): string | null {
  const { source = '' } = rule
  if (!source.trim().startsWith('=')) return source
  const found = valueRel(sheet, source.trim(), baseOf({ sheet, rule, at }), at)
  return found instanceof RangeRef ? [found.sheet.uid, found.r1, found.c1, found.r2, found.c2].join(':') : null
}

function itemsAt(place: RuleAtCell): ReadonlySet<string> {
  const { sheet, rule, at, lists } = place
  const where = lists ? placeOfList(place) : null
  const known = where === null ? undefined : lists?.get(where)
  if (known) return known
  const items = new Set(listItems(sheet, rule, at).map(foldCase))
  if (where !== null) lists?.set(where, items)
  return items
}
