// Flash Fill: finds out how the texts and numbers that a person typed follow from a column to their left, and does the
// same for the rest of their column.
import { parseInput, toStr } from '../../../engine/core/index.ts'
import { formatValue, isDateFormat } from '../../../engine/format/index.ts'
import type { CellValue } from '../../../engine/types.ts'
import { currentRegion } from '../../../engine/workbook/region.ts'
import type { CellPos } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { unseenRows } from '../../../engine/workbook/shown.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { toast } from '../../widgets/index.ts'

const NO_SOURCE = 'Flash Fill needs data in the column to the left.'
const NO_EXAMPLE = 'Type an example of the result in the first cell, then use Flash Fill.'
const NO_PATTERN = "Quintabel couldn't find a pattern to fill. Try typing one or two more examples first."

type Transform = (text: string, words: readonly string[]) => string

const initial = (word = ''): string => Array.from(word)[0] ?? ''

/** The parts of a text between commas or semicolons; none without any. */
const partsOf = (text: string): string[] => (/[,;]/.test(text) ? text.split(/[,;]/).map(part => part.trim()) : [])

const PHONE = /\(?(\d{3})\)?[\s.-]?(\d{3})[\s.-]?(\d{4})/

/** A text with one number in it, which isn't a code that begins with 0. */
const LONE_NUMBER = /^\D*?((?:(?<!\S)-)?(?:0|[1-9]\d{0,2}(?:,\d{3})+|[1-9]\d*)(?:\.\d+)?)\D*$/

/** Gives a part of a date or time that is all digits: of 12/31/2025 the first one is 12. */
const digitsAt =
  (place: number): Transform =>
  text =>
    /^\d+([/:]\d+)+$/.test(text) ? (text.split(/[/:]/)[place] ?? '') : ''

/** What a text may be turned into; the first way that fits all examples is taken. */
const TRANSFORMS: readonly Transform[] = [
  // Where commas part a text, they do it more surely than blanks: "von der Heide, Anna Lena".
  (text, words) => partsOf(text)[0] ?? words[0] ?? '',
  (text, words) => partsOf(text).at(-1) ?? words.at(-1) ?? '',
  (_, words) => words[0] ?? '',
  // Of two words the second one is rather the last: people have several first names.
  (_, words) => words.at(-1) ?? '',
  (_, words) => words[1] ?? '',
  (_, words) => words.slice(1).join(' '),
  digitsAt(0),
  digitsAt(1),
  digitsAt(2),
  text => text.toUpperCase(),
  text => text.toLowerCase(),
  text => text.replace(/\b\w/g, letter => letter.toUpperCase()),
  (_, words) => words.map(initial).join(''),
  (_, words) => words.map(word => `${initial(word)}.`).join(''),
  text => text.split('@')[0]!,
  text => text.split('@')[1] ?? '',
  // A number may have a sign and decimals: 12kg, 7.5kg.
  text => LONE_NUMBER.exec(text)?.[1] ?? text.replace(/\D/g, ''),
  text => text.replace(/\D/g, ''),
  text => text.replace(/\d/g, '').trim(),
  (_, words) => `${words.at(-1) ?? ''}, ${words[0] ?? ''}`,
  (_, words) => (initial(words[0]) + (words.at(-1) ?? '')).toLowerCase(),
  text => {
    const [, area, exchange, line] = PHONE.exec(text) ?? []
    return area ? `(${area}) ${exchange}-${line}` : ''
  },
]

const wordsOf = (text: string): string[] => text.split(/[\s,;]+/).filter(word => word !== '')

const apply = (transform: Transform, text: string): string => transform(text, wordsOf(text))

/** Whether a word of a text is a code that a number would shorten: the 01067 of "01067 Dresden". */
const isCode = (word: string, text: string): boolean => /^0\d+$/.test(word) && wordsOf(text).includes(word)

interface Example {
  source: string
  wanted: string | number
  /** The number is a day or a time. */
  isDate: boolean
}

/** What a text stands for where numbers are wanted: 5-Mar-1905 is none among years, it would be 1891. */
const numberOr = (text: string, isDate: boolean): CellValue => {
  const { value, fmt } = parseInput(text)
  return typeof value === 'number' && isDateFormat(fmt) === isDate ? value : text
}

const fits = (transform: Transform, { source, wanted, isDate }: Example): boolean => {
  const text = apply(transform, source)
  return (typeof wanted === 'number' ? numberOr(text, isDate) : text) === wanted
}

/** How results follow from their sources, and whether they are numbers, or dates. */
interface Pattern {
  transform: Transform
  areNumbers: boolean
  areDates: boolean
}

function patternOf(examples: readonly Example[]): Pattern | null {
  const transform =
    examples.length > 0 && TRANSFORMS.find(candidate => examples.every(example => fits(candidate, example)))
  if (!transform) return null
  const areNumbers = examples.every(({ wanted }) => typeof wanted === 'number')
  return { transform, areNumbers, areDates: areNumbers && examples.every(({ isDate }) => isDate) }
}

/** The same of a column that may begin with its heading, which follows from nothing, and hold other numbers. */
function patternIn(examples: readonly Example[]): Pattern | null {
  const texts = examples.filter(({ wanted }) => typeof wanted === 'string')
  return patternOf(examples) ?? patternOf(examples.slice(1)) ?? patternOf(texts) ?? patternOf(texts.slice(1))
}

/** The rows around one whose cells in a column hold something. */
function rowsOf(sheet: Sheet, row: number, source: number): [top: number, bottom: number] {
  let top = row
  let bottom = row
  while (top > 0 && sheet.getValue(top - 1, source) !== null) top--
  while (sheet.getValue(bottom + 1, source) !== null) bottom++
  return [top, bottom]
}

/** What the filled cells of a column show beside a source, and the rows that are still blank. */
function readBeside(sheet: Sheet, { r, c }: CellPos, source: number): { examples: Example[]; blanks: number[] } {
  const [top, bottom] = rowsOf(sheet, r, source)
  const examples: Example[] = []
  const blanks: number[] = []
  const unseen = unseenRows(sheet)
  for (let row = top; row <= bottom; row++) {
    if (unseen.has(row)) continue
    const value = sheet.getValue(row, c)
    if (value === null) blanks.push(row)
    else if (typeof value === 'string' || typeof value === 'number') {
      examples.push({ source: textAt(sheet, row, source), wanted: value, isDate: hasDate(sheet, row, c) })
    }
  }
  return { examples, blanks }
}

const hasDate = (sheet: Sheet, r: number, c: number): boolean =>
  typeof sheet.getValue(r, c) === 'number' && isDateFormat(sheet.getStyle(r, c).numFmt)

/** What a cell says. Of a date people know nothing but what it shows. */
function textAt(sheet: Sheet, r: number, c: number): string {
  const value = sheet.getValue(r, c)
  return hasDate(sheet, r, c) ? formatValue(value, sheet.getStyle(r, c).numFmt).text : String(toStr(value))
}

const operations = {
  /** Fills the blank cells of the active cell's column by the example of those that are filled. */
  flashFill(this: App): void {
    if (!this.editor.commit()) return
    const { sheet, wb } = this
    const { active } = this.sel
    const { r, c } = active
    if (c === 0) {
      toast(NO_SOURCE)
      return
    }
    const first = currentRegion(sheet, r, c)?.c1 ?? c - 1
    let hasExamples = false
    // The nearest column first: the others are further parts of the same list.
    for (let source = c - 1; source >= first; source--) {
      const { examples, blanks } = readBeside(sheet, active, source)
      hasExamples ||= examples.length > 0
      const pattern = patternIn(examples)
      if (!pattern) continue
      const results = blanks.flatMap(row => {
        const whole = textAt(sheet, row, source)
        const text = apply(pattern.transform, whole)
        const isNumber = pattern.areNumbers && !isCode(text, whole)
        return text === '' ? [] : [{ row, text, value: isNumber ? numberOr(text, pattern.areDates) : text }]
      })
      const rects = [{ r1: blanks[0] ?? r, c1: c, r2: blanks.at(-1) ?? r, c2: c }]
      const fill = (): true => {
        for (const { row, text, value } of results) {
          // Typed dates show as such.
          const isDate = pattern.areDates && typeof value === 'number'
          if (isDate) wb.setInput(sheet, row, c, text, { recalc: false })
          else wb.setValue(sheet, row, c, value, { recalc: false })
        }
        return true
      }
      const filled = this.act('Flash Fill', { type: 'cells', sheet, rects }, fill, () => this.flashFill())
      if (filled) toast(`Flash Fill changed ${results.length} cells.`)
      return
    }
    if (hasExamples) void this.dialogs.alert(NO_PATTERN, 'Flash Fill')
    else toast(NO_EXAMPLE)
  },
}
type FlashFill = typeof operations
declare module '../../app.ts' {
  interface App extends FlashFill {}
}

export function installFlashFill(app: typeof App): void {
  extend(app, operations)
}
