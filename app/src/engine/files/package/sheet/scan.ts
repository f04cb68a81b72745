// Finds rows and cells in the text of a worksheet without building a tree of it: a sheet of a million
// rows is read a few megabytes at a time. Cells as nearly every program writes them are read by faster code;
// anything else in a row goes through the XML reader.
import { KEY, MAX_COLS, MAX_ROWS } from '../../../core/index.ts'
import { utf8Text, xmlText } from '../../../core/platform.ts'
import { kid, kids, parse, tagEnd, textOf, unescapeXml, type XmlNode } from '../../../core/xml.ts'
import { isDigit } from '../../../parser/characters.ts'
import type { ReadFormula } from '../../../workbook/cell-block.ts'
import type { ArrivingPart } from '../arriving-part.ts'
import { stringOf, withFewRuns } from '../strings.ts'

/** A cell as the file has it. The same record is filled again for each cell. */
export interface RawCell {
  /** Where it stands; NOWHERE when the file leaves that out, OUTSIDE for a place beyond the sheet. */
  key: number
  /** Number of its cell format, -1 without one. */
  s: number
  /** Kind of value; "" for a number. */
  t: string
  /** The formula may spill. */
  cm: boolean
  /** Number of what the cell holds besides an error, 0 for nothing. */
  vm: number
  /** The saved value as a number; NaN when its text must be looked at. */
  n: number
  /** Text of the saved value; undefined without one, and where the number says it all. */
  v: string | undefined
  /** The inside of a text's element, where words in it have formats of their own; undefined elsewhere. */
  words: string | undefined
  /** Text of the formula; undefined without one. */
  f: string | undefined
  formula: FormulaAttributes | undefined
  /** The formula of the cell above, when this cell goes on with it. */
  above: ReadFormula | undefined
}
export const NOWHERE = -1
export const OUTSIDE = -2

export interface FormulaAttributes {
  t: string
  ref: string
  si: string
  /** All of them, for a what-if table. */
  table?: ReadonlyMap<string, string>
}

/** What a scan meets, in the order of the file. */
export interface RowVisitor {
  /** `r` is the row's number from 1, 0 when the file leaves it out; `attrs` may lack what says nothing. */
  row(r: number, attrs: ReadonlyMap<string, string>): void
  cell(cell: RawCell): void
  /** The formula of the cell above, when the text between two places is the same one further down. */
  formulaAbove(key: number, text: string, from: number, to: number): ReadFormula | undefined
}

// ---- the part around the rows ----

const LT = 60
const GT = 62
const SLASH = 47
const QUOTE = 34
const SPACE = 32
const EQUALS = 61

const SHEET_DATA = [...'sheetData'].map(letter => letter.charCodeAt(0))

/** Whether the name "sheetData" stands at a place, whole. */
function isSheetData(bytes: Uint8Array, at: number): boolean {
  for (let i = 0; i < SHEET_DATA.length; i++) if (bytes[at + i] !== SHEET_DATA[i]) return false
  const next = bytes[at + SHEET_DATA.length]!
  return next === GT || next === SLASH || next <= SPACE
}

/** The place behind a tag's namespace prefix, if it has one. */
function afterPrefix(bytes: Uint8Array, at: number): number {
  for (let i = at; i < at + 40; i++) {
    const byte = bytes[i]!
    if (byte === 58) return i + 1
    if (byte === GT || byte === SLASH || byte <= SPACE) break
  }
  return at
}

/** Where the rows of a worksheet stand in its bytes; null when it has none. */
export function findSheetData(bytes: Uint8Array): { start: number; end: number } | null {
  let at = bytes.indexOf(LT)
  while (at >= 0 && !isSheetData(bytes, afterPrefix(bytes, at + 1))) at = bytes.indexOf(LT, at + 1)
  if (at < 0) return null
  const start = bytes.indexOf(GT, at) + 1
  if (start === 0 || bytes[start - 2] === SLASH) return null
  let end = bytes.lastIndexOf(LT)
  while (end >= start && !(bytes[end + 1] === SLASH && isSheetData(bytes, afterPrefix(bytes, end + 2)))) {
    end = bytes.lastIndexOf(LT, end - 1)
  }
  return end >= start ? { start, end } : { start, end: bytes.length }
}

// ---- rows ----

const NO_ATTRIBUTES: ReadonlyMap<string, string> = new Map()

/** Bytes that are turned into text at a time. */
const PIECE = 2 ** 21

/** The rows between two places as texts that each hold whole rows. */
export function* rowTexts(bytes: Uint8Array, start: number, end: number): Generator<string> {
  let at = start
  while (at < end) {
    let stop = Math.min(end, at + PIECE)
    // Cut before a row begins; a row longer than a piece is taken whole.
    if (stop < end) stop = rowStart(bytes, at, stop) ?? nextRow(bytes, stop, end)
    yield xmlText(bytes.subarray(at, stop))
    at = stop
  }
}

/** Bytes behind a piece in which the end of the rows may stand that begins in it. */
const END_TAG = 64

/**
 * The next of these texts while the bytes are still coming, and where it ends; null from where it isn't certain that
 * more rows stand behind it.
 */
export async function arrivingRows(part: ArrivingPart, start: number): Promise<{ text: string; end: number } | null> {
  const { bytes } = part
  const stop = start + PIECE
  if (stop + END_TAG > bytes.length) return null
  await part.first(stop + END_TAG)
  const end = rowStart(bytes, start, stop)
  if (end === undefined) return null
  const text = xmlText(bytes.subarray(start, end))
  const behind = utf8Text(bytes.subarray(end, stop + END_TAG))
  return text.includes('sheetData') || behind.includes('sheetData') ? null : { text, end }
}

function isRowTag(bytes: Uint8Array, at: number): boolean {
  const name = afterPrefix(bytes, at + 1)
  return bytes[name] === 114 && bytes[name + 1] === 111 && bytes[name + 2] === 119 && !(bytes[name + 3]! > GT)
}

/** The last start of a row between two places, the first place left out. */
function rowStart(bytes: Uint8Array, from: number, to: number): number | undefined {
  for (let at = bytes.lastIndexOf(LT, to - 1); at > from; at = bytes.lastIndexOf(LT, at - 1)) {
    if (isRowTag(bytes, at)) return at
  }
  return undefined
}

function nextRow(bytes: Uint8Array, from: number, end: number): number {
  for (let at = bytes.indexOf(LT, from); at >= 0 && at < end; at = bytes.indexOf(LT, at + 1)) {
    if (isRowTag(bytes, at)) return at
  }
  return end
}

const SAYS_MORE = /ht=|hidden|outline|collapsed|customFormat/
const ROW = '<row r="'

/**
 * Tells a visitor of the rows and cells in a text of whole rows, from a place on and at most this many
 * rows. Gives the place to go on from, -1 at the end.
 */
export function scanRows(text: string, from: number, visitor: RowVisitor, most: number): number {
  let at = text.indexOf('<', from)
  /** What stood behind the number of a row that says nothing else: most rows have the same there. */
  let usual = '"'
  while (at >= 0 && most > 0) {
    const end = tagEnd(text, at + 1)
    if (text.startsWith(ROW, at)) {
      let r = 0
      let i = at + ROW.length
      for (let code = text.charCodeAt(i); isDigit(code); code = text.charCodeAt(++i)) r = r * 10 + code - 48
      if (end - i === usual.length && text.startsWith(usual, i)) {
        most--
        visitor.row(r, NO_ATTRIBUTES)
        at = scanCells(text, end + 1, visitor)
        continue
      }
    }
    const start = text.slice(at, end)
    if (!/^<(?:[^\s:>]+:)?row(?![^\s/])/.test(start)) {
      at = text.indexOf('<', end)
      continue
    }
    most--
    const plain = /^<row r="(\d+)"/.exec(start)
    if (plain && !SAYS_MORE.test(start)) {
      if (!start.endsWith('/')) usual = start.slice(plain[0].length - 1)
      visitor.row(Number(plain[1]), NO_ATTRIBUTES)
    } else {
      const { attrs } = parse(`${start}>`)
      visitor.row(Number(attrs.get('r') ?? 0), attrs)
    }
    at = text.charCodeAt(end - 1) === SLASH ? text.indexOf('<', end) : scanCells(text, end + 1, visitor)
  }
  return at
}

const cell: RawCell = {
  key: NOWHERE,
  s: -1,
  t: '',
  cm: false,
  vm: 0,
  n: Number.NaN,
  v: undefined,
  words: undefined,
  f: undefined,
  formula: undefined,
  above: undefined,
}

/** Visits the cells of a row from its first child on; gives the place behind the row. */
function scanCells(text: string, at: number, visitor: RowVisitor): number {
  for (;;) {
    if (text.charCodeAt(at) !== LT) at = text.indexOf('<', at)
    if (at < 0) return -1
    if (text.charCodeAt(at + 1) === SLASH) return text.indexOf('<', at + 1)
    const end = readPlainCell(text, at, visitor)
    if (end > 0) {
      visitor.cell(cell)
      at = end
      continue
    }
    const element = elementEnd(text, at)
    const source = withFewRuns(text.slice(at, element))
    const node = parse(source)
    if (node.name === 'c') {
      fillFrom(node, source)
      visitor.cell(cell)
    }
    at = element
  }
}

/** The position that an A1 text between two places stands for. */
function keyAt(text: string, at: number, end: number): number {
  let c = 0
  let code = text.charCodeAt(at) & ~32
  for (; code >= 65 && code <= 90; code = text.charCodeAt(++at) & ~32) c = c * 26 + code - 64
  let r = 0
  const digits = at
  for (; at < end && isDigit(text.charCodeAt(at)); at++) r = r * 10 + text.charCodeAt(at) - 48
  if (at < end || at === digits) return OUTSIDE
  return r >= 1 && r <= MAX_ROWS && c >= 1 && c <= MAX_COLS ? KEY(r - 1, c - 1) : OUTSIDE
}

const POWERS = Array.from({ length: 16 }, (_, i) => 10 ** i)

/** The number between two places; NaN when it is none. Most are short and need no text of their own. */
function numberAt(text: string, start: number, end: number): number {
  const negative = text.charCodeAt(start) === 45
  let at = negative ? start + 1 : start
  if (end - at <= 16 && end > at) {
    let value = 0
    let point = -1
    for (; at < end; at++) {
      const code = text.charCodeAt(at)
      if (isDigit(code)) value = value * 10 + code - 48
      else if (code === 46 && point < 0) point = at
      else break
    }
    // Fifteen digits are a whole number without loss, and dividing it rounds once, as reading the text does.
    if (at === end && (point >= 0 || end - start <= 15)) {
      if (point >= 0) value /= POWERS[end - point - 1]!
      return negative ? -value : value
    }
  }
  return end > start ? Number(text.slice(start, end)) : Number.NaN
}

/** Kinds of value by the code of their one letter. */
const KINDS: (string | undefined)[] = []
for (const kind of ['s', 'n', 'b', 'e', 'd']) KINDS[kind.charCodeAt(0)] = kind

// The pieces of a cell are a few characters long: to look at each is quicker than to have a text searched.

/** The next place of a character; the end of the text when there is none. */
function placeOf(code: number, text: string, at: number): number {
  while (text.charCodeAt(at) !== code && at < text.length) at++
  return at
}

const C = 99
const F = 102
const V = 118

/** Whether the start tag of an element with this letter as its name stands at a place, without attributes. */
const begins = (letter: number, text: string, at: number): boolean =>
  text.charCodeAt(at) === LT && text.charCodeAt(at + 1) === letter && text.charCodeAt(at + 2) === GT
/** Whether its end tag stands there. */
const ends = (letter: number, text: string, at: number): boolean =>
  text.charCodeAt(at) === LT &&
  text.charCodeAt(at + 1) === SLASH &&
  text.charCodeAt(at + 2) === letter &&
  text.charCodeAt(at + 3) === GT

/**
 * Reads a cell that has no prefix and nothing but one formula and one value. Gives the place behind it;
 * 0 when the cell is of another form.
 */
function readPlainCell(text: string, at: number, visitor: RowVisitor): number {
  if (text.charCodeAt(at + 1) !== C || text.charCodeAt(at + 2) > SPACE) return 0
  cell.key = NOWHERE
  cell.s = -1
  cell.t = ''
  cell.cm = false
  cell.vm = 0
  cell.n = Number.NaN
  cell.v = undefined
  cell.words = undefined
  cell.f = undefined
  cell.formula = undefined
  cell.above = undefined
  let i = at + 3
  // Attributes as r="A1" s="5" t="s".
  let code = text.charCodeAt(i)
  while (code !== GT && code !== SLASH) {
    if (text.charCodeAt(i + 1) !== EQUALS || text.charCodeAt(i + 2) !== QUOTE) return 0
    const start = i + 3
    const close = placeOf(QUOTE, text, start)
    if (code === 114) cell.key = keyAt(text, start, close)
    else if (code === 115) cell.s = numberAt(text, start, close)
    else if (code === 116) {
      cell.t = (close === start + 1 && KINDS[text.charCodeAt(start)]) || text.slice(start, close)
    } else return 0
    i = close + 1
    code = text.charCodeAt(i)
    if (code === SPACE) code = text.charCodeAt(++i)
  }
  if (code === SLASH) return text.charCodeAt(i + 1) === GT ? i + 2 : 0
  i++
  if (text.charCodeAt(i + 1) === F) {
    i = readFormula(text, i, visitor)
    if (i === 0) return 0
  }
  if (begins(V, text, i)) {
    const close = placeOf(LT, text, i + 3)
    if (!ends(V, text, close)) return 0
    if (cell.t === '' || cell.t === 's' || cell.t === 'n') cell.n = numberAt(text, i + 3, close)
    if (Number.isNaN(cell.n)) cell.v = unescapeXml(text.slice(i + 3, close))
    i = close + 4
  }
  return ends(C, text, i) ? i + 4 : 0
}

/** How nearly all programs begin a formula that stands elsewhere. */
const SHARED = '<f t="shared" si="'
/** What such formulas say, by the code of a number of one digit: a million cells have a few. */
const SHARED_BY_DIGIT = Array.from({ length: 58 }, (_, code) => shared(String.fromCharCode(code)))

function shared(si: string): FormulaAttributes {
  return { t: 'shared', ref: '', si }
}

/** Reads the `f` element at a place; gives the place behind it, 0 when it is of another form. */
function readFormula(text: string, at: number, visitor: RowVisitor): number {
  if (text.startsWith(SHARED, at)) {
    const from = at + SHARED.length
    const to = placeOf(QUOTE, text, from)
    const end = text.startsWith('"/>', to) ? to + 3 : text.startsWith('"></f>', to) ? to + 6 : 0
    if (end > 0) {
      cell.f = ''
      const known = to === from + 1 ? SHARED_BY_DIGIT[text.charCodeAt(from)] : undefined
      cell.formula = known ?? shared(text.slice(from, to))
      return end
    }
  }
  const start = text.indexOf('>', at)
  if (start > at + 2) {
    const tag = text.slice(at, start)
    if (!/^<f(?: \w+="[^"]*")* ?\/?$/.test(tag)) return 0
    // Most formulas have a kind of their own only when several cells share them.
    if (tag.includes(' t='))
      cell.formula = formulaAttributes(new Map(tag.matchAll(/(\w+)="([^"]*)"/g).map(found => [found[1]!, found[2]!])))
    if (tag.endsWith('/')) {
      cell.f = ''
      return start + 1
    }
  }
  const close = text.indexOf('<', start)
  if (start < 0 || !ends(F, text, close)) return 0
  if (cell.key >= 0 && !cell.formula) cell.above = visitor.formulaAbove(cell.key, text, start + 1, close)
  cell.f = cell.above ? '' : unescapeXml(text.slice(start + 1, close))
  return close + 4
}

/** The place behind an element that begins at a place, with all that is in it. */
function elementEnd(text: string, at: number): number {
  if (text.startsWith('<!--', at)) return endAt(text, '-->', at)
  if (text.startsWith('<?', at)) return endAt(text, '?>', at)
  const start = tagEnd(text, at + 1)
  if (text.charCodeAt(start - 1) === SLASH) return start + 1
  const name = /[^\s/>]+/.exec(text.slice(at + 1, start))?.[0] ?? ''
  return endAt(text, `</${name}>`, start)
}

function endAt(text: string, closing: string, from: number): number {
  const found = text.indexOf(closing, from)
  return found < 0 ? text.length : found + closing.length
}

/** The runs of a text without prefixes, as the table of texts has them. */
const wordsIn = (source: string, inline: XmlNode): string =>
  kids(inline, 'r')
    .map(({ from, to }) => source.slice(from, to).replace(/<(\/?)[\w.-]+:/g, '<$1'))
    .join('')

function fillFrom(node: XmlNode, source: string): void {
  const { attrs } = node
  const f = kid(node, 'f')
  const v = kid(node, 'v')
  const inline = kid(node, 'is')
  const place = attrs.get('r')?.replaceAll('$', '')
  cell.key = place === undefined ? NOWHERE : keyAt(place, 0, place.length)
  cell.s = Number(attrs.get('s') ?? -1)
  cell.t = attrs.get('t') ?? ''
  cell.cm = attrs.has('cm')
  cell.vm = Number(attrs.get('vm')) || 0
  // Texts are known by their number in the table.
  cell.n = cell.t === 's' && v ? Number.parseInt(textOf(v), 10) : Number.NaN
  cell.v = cell.t === 'inlineStr' ? stringOf(inline) : v && textOf(v)
  cell.words = inline && kids(inline, 'r').some(run => kid(run, 'rPr')) ? wordsIn(source, inline) : undefined
  cell.f = f && textOf(f)
  cell.formula = f && f.attrs.size > 0 ? formulaAttributes(f.attrs) : undefined
  cell.above = undefined
}

const formulaAttributes = (attrs: ReadonlyMap<string, string>): FormulaAttributes => ({
  t: attrs.get('t') ?? '',
  ref: attrs.get('ref') ?? '',
  si: attrs.get('si') ?? '',
  ...(attrs.get('t') === 'dataTable' && { table: attrs }),
})
