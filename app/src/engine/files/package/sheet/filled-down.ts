// Formulas that were filled down a column. Most formulas of large files say what the one above them says, with row
// numbers that are one higher: to see that takes far less than to parse them.
import { MAX_ROWS } from '../../../core/index.ts'
import { esc, escInside } from '../../../core/xml.ts'
import { isDigit } from '../../../parser/characters.ts'
import type { ReadFormula } from '../../../workbook/cell-block.ts'

/** Texts, names of sheets, words with their "$", and single signs. */
const TOKENS = /"(?:[^"]|"")*"|'(?:[^']|'')*'|[\w$.]+|[\s\S]/g
/** A reference to a cell whose row moves along. */
const MOVING = /^(\$?([A-Za-z]{1,3}))([1-9]\d*)$/
/** What this doesn't follow: tables and other workbooks, spilled areas, whole rows, and areas that grow. */
const HARD = /[\][#@\\\u0080-\uffff]|(?:^|[^\w$.])\$?\d+:|:\$?\d|\$\d+:\$?[a-z]+\d|[a-z]\d+:\$?[a-z]+\$/i
/** The last column; a longer or later name is no column. */
const LAST = 'XFD'
const isColumn = (name: string): boolean => name.length < LAST.length || name.toUpperCase() <= LAST

/** A formula's text, cut around the row numbers that change from cell to cell; null when that can't be told. */
function partsOf(text: string): Parts | null {
  if (HARD.test(text)) return null
  const parts: (string | number)[] = ['']
  const say = (words: string): void => {
    parts[parts.length - 1] += words
  }
  for (const { 0: token, index } of text.matchAll(TOKENS)) {
    const next = text[index + token.length]
    const found = next === '(' || next === '!' ? null : MOVING.exec(token)
    if (!found || !isColumn(found[2]!) || Number(found[3]) > MAX_ROWS) {
      say(token)
      continue
    }
    say(found[1]!)
    parts.push(Number(found[3]), '')
  }
  return parts
}

type Parts = readonly (string | number)[]

/** How programs write a text into a file. Some escape more signs than they must. */
const WRITTEN: readonly ((text: string) => string)[] = [
  escInside,
  esc,
  text => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;'),
]

/** The formula that the cells of a column had last, from the first cell that has it. */
export class FilledDown {
  readonly formula: ReadFormula
  /** Its last row so far. */
  private last: number
  private readonly text: string
  private parts: Parts | null | undefined = undefined
  /** The parts as this file has them; null before that is known. */
  private written: Parts | null = null

  constructor(text: string, formula: ReadFormula) {
    this.last = formula.r
    this.text = text
    this.formula = formula
  }

  /** Whether the cell below the last one goes on with it. */
  goesOn(r: number, text: string): boolean {
    const parts = this.partsFor(r)
    return parts !== null && this.reaches(r, isMoved(parts, r - this.formula.r, text, 0, text.length))
  }

  /** The same for a text that stands between two places of a file. */
  goesOnIn(r: number, file: string, from: number, to: number): boolean {
    const parts = this.partsFor(r)
    if (parts === null) return false
    const down = r - this.formula.r
    if (this.written) return this.reaches(r, isMoved(this.written, down, file, from, to))
    for (const write of WRITTEN) {
      const written = parts.map(part => (typeof part === 'string' ? write(part) : part))
      if (!isMoved(written, down, file, from, to)) continue
      this.written = written
      return this.reaches(r, true)
    }
    return false
  }

  /** The parts to look for in a row; null when it isn't the next one, or where they can't be told. */
  private partsFor(r: number): Parts | null {
    if (r !== this.last + 1) return null
    if (this.parts === undefined) this.parts = partsOf(this.text)
    return this.parts
  }

  private reaches(r: number, isSame: boolean): boolean {
    if (isSame) this.last = r
    return isSame
  }
}

/** Whether a text between two places says the parts, with rows that are this much higher. */
function isMoved(parts: Parts, down: number, text: string, from: number, to: number): boolean {
  let at = from
  for (const part of parts) {
    if (typeof part === 'string') {
      if (!text.startsWith(part, at)) return false
      at += part.length
      continue
    }
    let row = 0
    for (let code = text.charCodeAt(at); isDigit(code); code = text.charCodeAt(++at)) row = row * 10 + code - 48
    if (row !== part + down || row > MAX_ROWS) return false
  }
  return at === to
}
