// Amounts that sums leave out, because they are texts: "2 kg" with its unit, 3- with the minus
// behind it, or a number in a cell for texts.
import { numberBeforeUnit } from '../../core/amounts.ts'
import { addr, CODE, isErr, isYear, numberOfText, quoteSheet } from '../../core/index.ts'
import { holdsCell } from '../../core/rects.ts'
import { print, someNode } from '../../parser/index.ts'
import { dataR1, tableAt } from '../../tables/index.ts'
import type { CellValue, Node, SheetRect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { rectsRead } from '../../workbook/indexing.ts'
import { readersOf } from '../../workbook/readers.ts'
import type { CellAt, CellPos } from '../../workbook/selection.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { areaOf, MOST_ROWS } from './formula-parts.ts'
import { foreignAmount, type TypingHint } from './typed.ts'

/** Functions that pass over texts without a word. */
const ADDING: ReadonlySet<string> = new Set(['SUM', 'SUBTOTAL', 'AVERAGE', 'PRODUCT', 'MIN', 'MAX'])

/** What SUBTOTAL calls counting. */
const COUNTING: ReadonlySet<unknown> = new Set([2, 3, 102, 103])

/**
 * Functions that do so with one of their arguments, the others being conditions; SUMIF with its third, if it has one.
 */
const UNDER_CONDITIONS: ReadonlyMap<string, number> = new Map([
  ['SUMIFS', 0],
  ['AVERAGEIFS', 0],
  ['MAXIFS', 0],
  ['MINIFS', 0],
  ['SUMIF', 2],
  ['AVERAGEIF', 2],
])

/** The arguments of a function whose numbers it adds up or the like; none for all else. */
function addedArgs(node: Node): Node[] {
  if (node.t !== 'fn') return []
  const at = UNDER_CONDITIONS.get(node.name)
  if (at !== undefined) return [node.args[at] ?? node.args[0]!]
  const counts = node.name === 'SUBTOTAL' && node.args[0]?.t === 'num' && COUNTING.has(node.args[0].v)
  return ADDING.has(node.name) && !counts ? node.args : []
}

/**
 * The cells in which a formula needs numbers: all of them where a text makes an error of it, else those that it adds
 * up.
 */
function areasOfNumbers(cell: Cell): SheetRect[] {
  const value = cell.sheet.getValue(cell.r, cell.c)
  if (!isErr(value)) return countedAreas(cell)
  return value.code === '#VALUE!' ? rectsRead(cell) : []
}

const hintOf = (what: string, mend: string): TypingHint => ({
  kind: 'unit',
  text: `${what} is a text, which sums leave out. ${mend}`,
})

/** A whole number with its minus behind it, as some files have it; also a grade, so it stays a text. */
const MINUS_BEHIND = /^\s*([1-9]\d*)-\s*$/

/** "- 29.70", as amounts stand on printed statements. */
const MINUS_APART = /^\s*-\s+\d+(?:,\d{3})*(?:\.\d+)?\s*$/

/** Hours to take off, such as "-3:30": no cell shows times below zero. */
const TIME_OFF = /^\s*[-−]\s*(\d{1,4}:[0-5]\d(?::[0-5]\d)?)\s*$/

const typedAlone = (number: string | null): string | null => number && `For the number, type ${number}.`

/** Says how the number of an amount is typed that formulas don't count; null for numbers and all other texts. */
function countedAs(text: string): string | null {
  const [, behind] = MINUS_BEHIND.exec(text) ?? []
  if (behind !== undefined) return `For minus ${behind}, type -${behind}.`
  const [, hours] = TIME_OFF.exec(text) ?? []
  if (hours !== undefined) return `Times can't be below zero: type ${hours} in another column, and subtract that one.`
  return typedAlone(MINUS_APART.test(text) ? text.replace(/\s/g, '') : numberBeforeUnit(text))
}

/** Says that an amount was typed with its unit where a formula needs the number. */
export function uncountedAmount(text: string, sheet: Sheet, { r, c }: CellAt): TypingHint | null {
  const mend = countedAs(text)
  if (mend === null || isHeading(sheet, r, c)) return null
  const counts = (area: SheetRect): boolean => area.sheet === sheet && holdsCell(area, r, c)
  const isNeeded = readersOf(sheet, r, c).some(cell => areasOfNumbers(cell).some(counts))
  return isNeeded ? hintOf(`"${text}"`, mend) : null
}

/** Formulas, one reading the other, behind which the cause of an error is looked for. */
const MOST_STEPS = 10

/** Says that a value is an amount with its unit; null for all others. */
function unitHint(value: CellValue, sheet: Sheet, { r, c }: CellPos, where = addr(r, c)): TypingHint | null {
  if (typeof value !== 'string') return null
  const typed = countedAs(value) ?? typedAlone(foreignAmount(value))
  if (typed === null) return null
  const mend = sheet.getCell(r, c)?.f ? 'Its formula has to give the number alone.' : typed
  return { ...hintOf(`"${value}" in ${where}`, mend), of: value }
}

/**
 * Names the first amount with a unit among the cells that a formula adds up or calculates with, or that its error comes
 * from.
 */
export function uncountedIn(cell: Cell, steps = MOST_STEPS): TypingHint | null {
  let hint: TypingHint | null = null
  let failing: Cell | undefined
  for (const { sheet, ...rect } of areasOfNumbers(cell)) {
    sheet.eachValue({ ...rect, r2: Math.min(rect.r2, rect.r1 + MOST_ROWS - 1) }, (value, r, c) => {
      const found = unitHint(value, sheet, { r, c })
      if (found && !isHeading(sheet, r, c)) hint = found
      else if (isErr(value)) failing ??= sheet.getCell(r, c)
      return hint !== null
    })
    if (hint) return hint
  }
  return failing && steps > 0 ? uncountedIn(failing, steps - 1) : null
}

// ---- numbers that are texts ----

/** Results and fractions, which could also be days. */
const RESULT = /^\d+[-/]\d+$/
const isNoNumber = (text: string): boolean => CODE.test(text) || RESULT.test(text)

/** Whether a value is a text that reads as a number or a date. */
export const isNumberAsText = (value: CellValue): value is string =>
  typeof value === 'string' && !isNoNumber(value.trim()) && numberOfText(value) !== null

/** The areas whose numbers a formula adds up or the like. */
function countedAreas(cell: Cell): SheetRect[] {
  const areas: SheetRect[] = []
  const collect = (node: Node): boolean => {
    areas.push(...addedArgs(node).flatMap(arg => areaOf(arg, cell) ?? []))
    return false
  }
  if (cell.f) someNode(cell.f, collect)
  return areas
}

/**
 * Says what becomes of a number that is a text, and how to mend it: a cell with a formula has no other text to split.
 */
export function asTextHint(what: string, becomes = 'sums leave out', formula: Node | null = null): TypingHint {
  const mend = formula
    ? `To make a number of it, write ${print({ t: 'fn', name: 'VALUE', args: [formula] })} there.`
    : 'To make numbers of such cells, give them the format General and choose Text to Columns on the Data tab.'
  return { kind: 'numberAsText', text: `${what} is a text, which ${becomes}. ${mend}` }
}

/** Says that a number was typed into a cell for texts where a formula counts it; null for all others. */
export function uncountedNumber(text: string, sheet: Sheet, { r, c }: CellAt): TypingHint | null {
  const counts = (cell: Cell): boolean => countedAreas(cell).some(area => area.sheet === sheet && holdsCell(area, r, c))
  return isNumberAsText(text) && readersOf(sheet, r, c).some(counts) ? asTextHint(`"${text}"`) : null
}

/** Whether a cell is a heading, such as a year or "12 months" above its numbers: those of tables are texts. */
export function isHeading(sheet: Sheet, r: number, c: number): boolean {
  const table = tableAt(sheet, r, c)
  if (table) return r < dataR1(table)
  const above = r === 0 ? null : sheet.getValue(r - 1, c)
  if (typeof above === 'number' || typeof sheet.getValue(r + 1, c) !== 'number') return false
  const isText = (col: number): boolean => col >= 0 && typeof sheet.getValue(r, col) === 'string'
  return isYear(Number(sheet.getValue(r, c))) || (above === null && (isText(c - 1) || isText(c + 1)))
}

/** The kind of hint about numbers that are texts in a column: another column is news. */
export const numberAsTextKind = ({ uid }: Sheet, c: number): string => `numberAsText ${uid} ${c}`

/** Says that a value is a number as a text; null for all others. */
function numberHint(value: CellValue, sheet: Sheet, { r, c }: CellPos, where = addr(r, c)): TypingHint | null {
  if (!isNumberAsText(value)) return null
  const hint = asTextHint(`"${value}" in ${where}`, undefined, sheet.getCell(r, c)?.f)
  return { ...hint, kind: numberAsTextKind(sheet, c) }
}

/**
 * Says that a value, which stands on any sheet, is an amount that sums leave out because it is a text; null for all
 * others.
 */
export function uncountedValue(value: CellValue, sheet: Sheet, at: CellPos): TypingHint | null {
  const where = `${quoteSheet(sheet.name)}!${addr(at.r, at.c)}`
  return numberHint(value, sheet, at, where) ?? unitHint(value, sheet, at, where)
}

/** Names the first text among the numbers of a formula that looks like one of them. */
export function numberAsTextIn(cell: Cell): TypingHint | null {
  let hint: TypingHint | null = null
  for (const { sheet, ...rect } of countedAreas(cell)) {
    sheet.eachValue({ ...rect, r2: Math.min(rect.r2, rect.r1 + MOST_ROWS - 1) }, (value, r, c) => {
      const found = numberHint(value, sheet, { r, c })
      if (found && !isHeading(sheet, r, c)) hint = found
      return hint !== null
    })
    if (hint) return hint
  }
  return null
}
