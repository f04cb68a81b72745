// Formulas of .xls files. They are stored as tokens, operands before their operators, and become the text that
// packages would hold: the same reader takes it from there.
import { colToName, MAX_COLS, MAX_ROWS } from '../../core/index.ts'
import { inApostrophes, inQuotes } from '../../core/texts.ts'
import type { CellValue } from '../../types.ts'
import { XLS_FUNCS } from './functions.ts'
import { Damage, errorText, Fields, readItem } from './records.ts'

/** A defined name of the file. */
export interface BookName {
  name: string
  /** Number of the sheet that it belongs to, from 1; 0 for the workbook. */
  scope: number
  /** Number of a name that is a setting of a sheet, such as its print area. */
  builtIn: number | null
  hidden: boolean
  /** It stands for a macro or a younger function, not for a formula. */
  isFunction: boolean
  tokens: Uint8Array
  extra: Uint8Array
}

/** What formulas refer to: this workbook, a library of functions, another file, or data of a running program. */
export interface SupportingBook {
  kind: 'own' | 'functions' | 'other' | 'program'
  /** Number of another file among the others, from 1. */
  number: number
  target: string
  sheets: string[]
  names: string[]
  /** The values that cells of another file had, by the numbers of its sheets. */
  values: Map<number, OtherCell[]>
}
export interface OtherCell {
  r: number
  c: number
  value: CellValue
}

/** What formulas refer to by number. */
export interface FormulaBook {
  /** Those without a kind are not read. */
  sheets: readonly { name: string; kind?: string | null }[]
  names: readonly BookName[]
  books: readonly SupportingBook[]
  /** Sheets as references name them: first and last one of a book. */
  places: readonly { book: number; first: number; last: number }[]
}

/** Where a formula stands. */
export interface Place {
  r: number
  c: number
  /** Number of its sheet, from 0. */
  sheet?: number
  /** References to other sheets count from here, as in formulas that several cells share. */
  relative?: boolean
  /** It gives one value: of a range that it computes with, it takes the cell in its own row or column. */
  isSingle?: boolean
  /** The formula is that of a name: it is written for the first cell, and may reach over the edges of the sheet. */
  isName?: boolean
}

const ROWS = 0x10000
const COLUMNS = 0x100
/** Marks of a column's number. */
const RELATIVE_COLUMN = 0x4000
const RELATIVE_ROW = 0x8000

const OPERATORS: ReadonlyMap<number, string> = new Map(
  ['+', '-', '*', '/', '^', '&', '<', '<=', '=', '>=', '>', '<>', ' ', ',', ':'].map((sign, i) => [i + 3, sign]),
)
/** Its sign divides arguments, too. */
const UNION = 16
const PERCENT = 20
/**
 * How tightly operators bind, by their tokens; what is none binds tightest. Most writers store the parentheses of a
 * formula as well, but they compute without them.
 */
const BINDS: ReadonlyMap<number, number> = new Map([
  ...[9, 10, 11, 12, 13, 14].map((token): [number, number] => [token, 1]),
  [8, 2],
  ...[3, 4].map((token): [number, number] => [token, 3]),
  ...[5, 6].map((token): [number, number] => [token, 4]),
  [7, 5],
  ...[18, 19, PERCENT].map((token): [number, number] => [token, 6]),
  [UNION, 7],
  [15, 8],
  [17, 9],
])
const TIGHTEST = 10
/** Names and areas where a single value is wanted. */
const TAKEN_SINGLY: ReadonlySet<number> = new Set([0x43, 0x45, 0x4d, 0x5b])
const SINGLE = 11

/** A call of a function that is named, not numbered. */
const NAMED = 255

function numberText(value: number): string {
  if (!Number.isFinite(value)) throw new Damage('A number that is none.')
  return String(value)
}

const BARE = /^[A-Za-z_][\w.]*$/
const LIKE_CELL = /^(?:[A-Za-z]{1,3}\d+|R\d*C\d*)$/i

const isBare = (name: string): boolean => BARE.test(name) && !LIKE_CELL.test(name)
/** A sheet's name as it stands in front of "!". */
export const quoteSheet = (name: string): string => (isBare(name) ? name : inApostrophes(name))

/** What stands in front of a reference to another sheet; empty where none is meant. */
function refName({ places, books, sheets: own }: FormulaBook, place: number): string {
  const found = places[place]
  if (!found) throw new Damage('A sheet that is missing.')
  const book = books[found.book]
  if (book?.kind === 'functions' || book?.kind === 'program') throw new Damage('No workbook.')
  const sheets = book?.kind === 'other' ? book.sheets : own.map(({ name }) => name)
  const start = book?.kind === 'other' ? `[${book.number}]` : ''
  const { first, last } = found
  if (first === -2) return start && `${start}!`
  const name = sheets[first]
  if (name === undefined) return '#REF!'
  const other = last !== first ? sheets[last] : undefined
  const isLost = book?.kind !== 'other' && other !== undefined && [first, last].some(i => own[i]?.kind === null)
  if (isLost) return '#REF!'
  const named = start + (other === undefined ? name : `${name}:${other}`)
  return `${!start && isBare(name) && isBare(other ?? name) ? named : inApostrophes(named)}!`
}

interface Corner {
  r: number
  c: number
  isRowFree: boolean
  isColumnFree: boolean
}

/** Files of old programs with functions that belong to all workbooks now. */
const FUNCTION_FILE = /(?:^|[\\/])(?:atpvba\w*|funcres)\.xla$/i

class Decoder {
  private readonly tokens: Fields
  private readonly extra: Fields
  private readonly book: FormulaBook
  private readonly place: Place
  private readonly stack: string[] = []
  /** How tightly each of the texts is bound. */
  private readonly binds: number[] = []

  constructor(tokens: Uint8Array, extra: Uint8Array, book: FormulaBook, place: Place) {
    this.tokens = new Fields([tokens])
    this.extra = new Fields([extra])
    this.book = book
    this.place = place
  }

  text(): string {
    while (this.tokens.left > 0) this.token(this.tokens.u8())
    if (this.stack.length !== 1) throw new Damage('A formula of several values.')
    return this.stack[0]!
  }

  private pop(): string {
    const text = this.stack.pop()
    if (text === undefined) throw new Damage('An operator without a value.')
    this.binds.pop()
    return text
  }
  /** The last value, in parentheses when it is bound less tightly. */
  private operand(least: number): string {
    const binds = this.binds.at(-1) ?? TIGHTEST
    const text = this.pop()
    if (binds === SINGLE && least <= BINDS.get(PERCENT)!) return `_xlfn.SINGLE(${text})`
    return binds < least ? `(${text})` : text
  }
  private push(text: string, token: number): void {
    this.stack.push(text)
    const isSingle = this.place.isSingle && TAKEN_SINGLY.has(token)
    this.binds.push(isSingle ? SINGLE : (BINDS.get(token) ?? TIGHTEST))
  }

  private token(byte: number): void {
    const sign = OPERATORS.get(byte)
    if (sign !== undefined) {
      const own = BINDS.get(byte)!
      const right = this.operand(own + 1)
      this.push(this.operand(own) + sign + right, byte)
      return
    }
    // The same token says in three ways what its value is used as.
    const read = TOKENS[byte < 0x40 ? byte : (byte & 0x1f) | 0x20]
    if (!read) throw new Damage(`Token ${byte}.`)
    const text = read(this)
    if (text !== null) this.push(text, byte)
  }

  // ---- what the table of tokens is made of ----

  /** Puts something around the last value. */
  around(before: string, behind = '', token = 0): string {
    const own = BINDS.get(token)
    return before + (own === undefined ? this.pop() : this.operand(own)) + behind
  }
  /** Passes over bytes that add nothing to the text. */
  pass(count: number, text: string | null = null): string | null {
    this.tokens.skip(count)
    return text
  }

  attribute(): string | null {
    const flags = this.tokens.u8()
    const word = this.tokens.u16()
    if (flags & 4) this.tokens.skip(2 * (word + 1))
    return flags & 16 ? this.around('SUM(', ')') : null
  }

  string(): string {
    const count = this.tokens.u8()
    return inQuotes(this.tokens.characters(count, (this.tokens.u8() & 1) === 1))
  }
  number = (): string => numberText(this.tokens.f64())
  whole = (): string => String(this.tokens.u16())
  flag = (): string => (this.tokens.u8() ? 'TRUE' : 'FALSE')
  error = (): string => errorText(this.tokens.u8())

  /** An array constant, whose values stand behind the tokens. */
  constant(): string {
    this.tokens.skip(7)
    const columns = this.extra.u8() + 1
    const rows = this.extra.u16() + 1
    const list = (count: number, item: () => string, between: string): string => {
      const items: string[] = []
      for (let i = 0; i < count; i++) items.push(item())
      return items.join(between)
    }
    return `{${list(rows, () => list(columns, () => this.item(), ','), ';')}}`
  }
  private item(): string {
    const value = readItem(this.extra)
    if (typeof value === 'string') return inQuotes(value)
    if (typeof value === 'number') return numberText(value)
    return value === null ? '' : typeof value === 'boolean' ? String(value).toUpperCase() : value.code
  }

  call(number: number, count: number): string {
    const args: string[] = []
    for (let i = number === NAMED ? 1 : 0; i < count; i++) {
      args.push(this.binds.at(-1) === BINDS.get(UNION) ? `(${this.pop()})` : this.pop())
    }
    const name = number === NAMED ? this.pop() : XLS_FUNCS.get(number)?.name
    if (name === undefined) throw new Damage(`Function ${number}.`)
    return `${name}(${args.reverse().join(',')})`
  }
  fixedCall(): string {
    const number = this.tokens.u16()
    const count = XLS_FUNCS.get(number)?.count
    if (count === undefined) throw new Damage(`Function ${number} without its arguments.`)
    return this.call(number, count)
  }
  freeCall(): string {
    const count = this.tokens.u8() & 0x7f
    return this.call(this.tokens.u16() & 0x7fff, count)
  }

  private nameAt(number: number): string {
    const found = this.book.names[number - 1]
    if (!found || found.builtIn !== null) throw new Damage('A name that is missing.')
    const { name, scope } = found
    const sheet = this.book.sheets[scope - 1]
    // Each sheet may have a name of its own that is called the same.
    return sheet && scope - 1 !== this.place.sheet ? `${quoteSheet(sheet.name)}!${name}` : name
  }
  name(): string {
    const number = this.tokens.u16()
    this.tokens.skip(2)
    return this.nameAt(number)
  }
  otherName(): string {
    const place = this.book.places[this.tokens.u16()]
    const number = this.tokens.u16()
    this.tokens.skip(2)
    const book = place && this.book.books[place.book]
    if (!book || book.kind === 'own') return this.nameAt(number)
    const name = book.names[number - 1]
    if (!name || book.kind === 'program') throw new Damage('A name that is missing.')
    return book.kind === 'other' && !FUNCTION_FILE.test(book.target) ? `[${book.number}]!${name}` : name
  }

  // ---- references ----

  /** A corner of a reference. Its row and column are fixed or count from the formula's cell. */
  private corner(row: number, column: number, relative: boolean): Corner {
    const isRowFree = (column & RELATIVE_ROW) !== 0
    const isColumnFree = (column & RELATIVE_COLUMN) !== 0
    const r = relative && isRowFree ? (row + this.place.r) % ROWS : row
    const c = relative && isColumnFree ? ((column & 0xff) + this.place.c) % COLUMNS : column & 0xff
    return { r, c, isRowFree, isColumnFree }
  }

  /** Sheets have more rows and columns now: what lies left of the first cell is found at another end. */
  private rowText({ r, isRowFree }: Corner): string {
    const isBefore = this.place.isName && isRowFree && r >= ROWS / 2
    return (isRowFree ? '' : '$') + (isBefore ? r + MAX_ROWS - ROWS + 1 : r + 1)
  }
  private columnText({ c, isColumnFree }: Corner): string {
    const isBefore = this.place.isName && isColumnFree && c >= COLUMNS / 2
    return (isColumnFree ? '' : '$') + colToName(isBefore ? c + MAX_COLS - COLUMNS : c)
  }

  cell(relative = false): string {
    const row = this.tokens.u16()
    const corner = this.corner(row, this.tokens.u16(), relative)
    return this.columnText(corner) + this.rowText(corner)
  }

  area(relative = false): string {
    const { tokens } = this
    const [r1, r2, c1, c2] = [tokens.u16(), tokens.u16(), tokens.u16(), tokens.u16()]
    const a = this.corner(r1, c1, relative)
    const b = this.corner(r2, c2, relative)
    const columns = (): string[] => [a, b].map(corner => this.columnText(corner))
    const rows = (): string[] => [a, b].map(corner => this.rowText(corner))
    if (a.r === 0 && b.r === ROWS - 1) return columns().join(':')
    if (a.c === 0 && b.c === COLUMNS - 1) return rows().join(':')
    const [row1, row2] = rows()
    const [column1, column2] = columns()
    return `${column1}${row1}:${column2}${row2}`
  }

  /** A reference behind its sheet. */
  onSheet(reference: 'cell' | 'area'): string {
    const sheet = refName(this.book, this.tokens.u16())
    const text = this[reference](this.place.relative)
    return sheet === '#REF!' ? sheet : sheet + text
  }
  lostOnSheet(size: number): string {
    const sheet = refName(this.book, this.tokens.u16())
    this.tokens.skip(size)
    return sheet === '#REF!' ? sheet : `${sheet}#REF!`
  }

  /** The areas of a union were computed when the file was saved; the tokens behind say them again. */
  memory(): null {
    this.tokens.skip(6)
    if (this.extra.left > 0) this.extra.skip(8 * this.extra.u16())
    return null
  }
}

/** Each kind of token: what it adds to the text. */
const TOKENS: Readonly<Record<number, (read: Decoder) => string | null>> = {
  18: read => read.around('+', '', 18),
  19: read => read.around('-', '', 19),
  20: read => read.around('', '%', 20),
  21: read => read.around('(', ')'),
  22: () => '',
  23: read => read.string(),
  25: read => read.attribute(),
  28: read => read.error(),
  29: read => read.flag(),
  30: read => read.whole(),
  31: read => read.number(),
  32: read => read.constant(),
  33: read => read.fixedCall(),
  34: read => read.freeCall(),
  35: read => read.name(),
  36: read => read.cell(),
  37: read => read.area(),
  38: read => read.memory(),
  39: read => read.pass(6),
  40: read => read.pass(6),
  41: read => read.pass(2),
  42: read => read.pass(4, '#REF!'),
  43: read => read.pass(8, '#REF!'),
  44: read => read.cell(true),
  45: read => read.area(true),
  57: read => read.otherName(),
  58: read => read.onSheet('cell'),
  59: read => read.onSheet('area'),
  60: read => read.lostOnSheet(4),
  61: read => read.lostOnSheet(8),
}

const NOTHING = new Uint8Array()

/**
 * The text of a formula without "=", as packages write it. Throws `Damage` where no text can say it. `extra` is what
 * stands behind the tokens: the values of array constants.
 */
export const decodeFormula = (
  tokens: Uint8Array,
  extra: Uint8Array | null,
  book: FormulaBook,
  place: Place = { r: 0, c: 0 },
): string => new Decoder(tokens, extra ?? NOTHING, book, place).text()
