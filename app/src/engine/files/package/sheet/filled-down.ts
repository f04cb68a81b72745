// Formulas that were filled down a column. Most formulas of large files say what the one above them says, with row
// numbers that are one higher: to see that takes far less than to parse them.
import { MAX_ROWS } from '../../../core/index.ts'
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
function partsOf(text: string): (string | number)[] | null {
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

/** The formula that the cells of a column had last, from the first cell that has it. */
export class FilledDown {
  readonly formula: ReadFormula
  /** Its last row so far. */
  private last: number
  private readonly text: string
  private parts: readonly (string | number)[] | null | undefined = undefined

  constructor(text: string, formula: ReadFormula) {
    this.last = formula.r
    this.text = text
    this.formula = formula
  }

  /** Whether the cell below the last one goes on with it. */
  goesOn(r: number, text: string): boolean {
    if (r !== this.last + 1) return false
    if (this.parts === undefined) this.parts = partsOf(this.text)
    if (this.parts === null) return false
    const down = r - this.formula.r
    let at = 0
    for (const part of this.parts) {
      if (typeof part === 'number' && part + down > MAX_ROWS) return false
      const own = typeof part === 'string' ? part : String(part + down)
      if (!text.startsWith(own, at)) return false
      at += own.length
    }
    if (at !== text.length) return false
    this.last = r
    return true
  }
}
