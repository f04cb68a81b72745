// The tables of a web page, found in one pass over its text: pages may be huge and badly made.
import { textIn } from '../../../core/platform.ts'
import { QueryError } from '../../../workbook/query-records.ts'
import shipped from './data/characters.json' with { type: 'json' }

export interface PageTable {
  /** "Table 1" and so on, in the order in which the tables end. */
  name: string
  caption: string | null
  /** All rows have the same length. */
  rows: string[][]
}

const { open, ended } = shipped
/** Named characters. */
const NAMED: ReadonlyMap<string, string> = new Map([...Object.entries(open), ...Object.entries(ended)])
/** Those that stand in old pages without their semicolon, also right before other letters. */
const OPEN: ReadonlySet<string> = new Set(Object.keys(open))
const LONGEST_OPEN = Math.max(...Object.keys(open).map(({ length }) => length))

function namedCharacter(name: string, isEnded: boolean): string | null {
  const whole = isEnded ? (NAMED.get(name) ?? NAMED.get(name.toLowerCase())) : undefined
  if (whole !== undefined) return whole
  for (let end = Math.min(name.length, LONGEST_OPEN); end > 1; end--) {
    const start = name.slice(0, end)
    if (OPEN.has(start)) return open[start as keyof typeof open] + name.slice(end) + (isEnded ? ';' : '')
  }
  return null
}

const LAST_CHARACTER = 0x10ffff
/** Pages number the characters of the old Western code page as if they were Unicode's. */
const WESTERN =
  textIn(
    'windows-1252',
    Uint8Array.from({ length: 32 }, (_, i) => 128 + i),
  ) ?? ''

const numberedCharacter = (code: number): string | null =>
  WESTERN[code - 128] ?? (code <= LAST_CHARACTER ? String.fromCodePoint(code) : null)

/** A text with its character references decoded, once; unknown ones stay. */
export function unEnt(text: string): string {
  if (!text.includes('&')) return text
  return text.replace(/&(?:#x([0-9a-f]+);?|#(\d+);?|([a-z][a-z\d]*)(;?))/gi, (whole, hex, decimal, name, end) => {
    if (name) return namedCharacter(name, end !== '') ?? whole
    return numberedCharacter(hex ? Number.parseInt(hex, 16) : Number(decimal)) ?? whole
  })
}

// ---- what a reader of the page never sees ----

const HIDDEN = /<(?:!--|(script|style|noscript|template)\b)/gi

/** The page without comments, scripts and the like. */
function visible(html: string): string {
  let text = ''
  let at = 0
  /** Ends that were looked for and don't come any more. */
  const missing = new Set<string>()
  for (const { index, 1: name } of html.matchAll(HIDDEN)) {
    const end = name ? `</${name.toLowerCase()}` : '-->'
    if (index < at || missing.has(end)) continue
    const close = new RegExp(name ? `${end}\\s*>` : end, 'gi')
    close.lastIndex = index
    if (!close.test(html)) {
      missing.add(end)
      continue
    }
    text += html.slice(at, index)
    at = close.lastIndex
  }
  return text + html.slice(at)
}

/** Digits right behind a number that may stand higher: those of footnotes and powers. */
const BEHIND_NUMBER = /(?<=\d(?:<[^<>]*>){0,5})<(sup|span)\b([^<>]*)>((?:<[^<>]*>|[\d\s,]){1,20}?)<\/\1\s*>/gi
const RAISED = '⁰¹²³⁴⁵⁶⁷⁸⁹'

/** Keeps raised digits apart from the number before them: 15 with its second footnote is not 152. */
const withRaisedDigits = (html: string): string =>
  html.replace(BEHIND_NUMBER, (whole, tag: string, attributes: string, inner: string) => {
    const isRaised = tag.toLowerCase() === 'sup' || /vertical-align:\s*super/i.test(attributes)
    return isRaised ? inner.replace(/<[^<>]*>/g, '').replace(/\d/g, digit => RAISED[Number(digit)]!) : whole
  })

/** Tags that begin or end a line, among them those that a page's styles give a line of their own. */
const LINES =
  /<(?:br|\/?(?:address|article|aside|blockquote|d[dlt]|div|fig(?:caption|ure)|footer|form|h[1-6r]|header|li|main|nav|[ou]l|p|pre|section|tr)|\w[^<>]*\bdisplay:\s*(?:block|flex|grid|list-item|table))\b[^<>]*>/gi
/** Tags that keep what stands on both sides of them apart within a line. */
const APART = /<(?:img|\/(?:button|option|t[dh]))\b[^<>]*>/gi
/** Styles that lay parts out beside each other: the digits of two parts are two numbers. */
const SIDE_BY_SIDE = /\bdisplay:\s*(?:flex|grid|inline-(?:flex|grid|block))\b/i
/** Blanks that show as one; a protected one between digits parts the thousands of a number. */
const BLANKS = /(?!(?<=\d)\u00a0\d{3}(?!\d))[ \t\u00a0]+/g
const BETWEEN_DIGITS = /(?<=\d)(?:<[^<>]*>)+(?=\d)/g

/**
 * The text that a piece of a page shows. Where its source goes on in another line, the text does not; soft hyphens only
 * tell where a long word may be divided.
 */
function shownText(html: string): string {
  const broken = withRaisedDigits(html)
    .replace(/[\r\n]+/g, ' ')
    .replace(LINES, '\n')
    .replace(APART, ' ')
    .replace(BETWEEN_DIGITS, SIDE_BY_SIDE.test(html) ? ' ' : '')
    .replace(/<[^<>]*>/g, '')
  return unEnt(broken)
    .replaceAll('\u00ad', '')
    .replace(BLANKS, ' ')
    .replace(/ ?[\r\n] ?/g, '\n')
    .replace(/\n+/g, '\n')
    .trim()
}

// ---- cells ----

interface Told {
  text: string
  /** Its part of the page. */
  source: string
}
interface Cell extends Told {
  holdsTable: boolean
  colspan: number
  rowspan: number
}
interface OpenTable {
  /** Where it begins and ends in the page. */
  start: number
  end: number
  /** It has other tables in its cells: pages lay their parts out like that. */
  holdsOthers: boolean
  /** Some of these have rows and columns. */
  holdsLists: boolean
  rows: Cell[][]
  caption: string | null
  captionAt: number
  row: Cell[] | null
  cell: Cell | null
  cellAt: number
}

const LARGEST_SPAN = 1000
const MOST_COLUMNS = 16_384
const MOST_CELLS = 5_000_000

function spanOf(tag: string, name: string): number {
  const digits = new RegExp(`${name}\\s*=\\s*["']?(\\d+)`, 'i').exec(tag)?.[1]
  return Math.min(Math.max(Number(digits ?? 1), 1), LARGEST_SPAN)
}

type Telling = (cell: Told) => string
const textOf: Telling = ({ text }) => text

/**
 * What is told of cells, at their places. The text of one that spans several stands in all of them, or in the first.
 */
function gridOf(
  rows: readonly Cell[][],
  cellsLeft: number,
  stands: 'everywhere' | 'once',
  tell: Telling = textOf,
): string[][] {
  const grid: string[][] = rows.map(() => [])
  let cells = 0
  rows.forEach((row, r) => {
    let c = 0
    for (const cell of row) {
      const { colspan, rowspan } = cell
      const text = tell(cell)
      while (grid[r]![c] !== undefined) c++
      const right = Math.min(c + colspan, MOST_COLUMNS)
      const below = Math.min(r + rowspan, rows.length)
      cells += (below - r) * (right - c)
      if (cells > cellsLeft) throw new QueryError('The tables on this web page are too big for Quintabel to read.')
      for (let y = r; y < below; y++) {
        for (let x = c; x < right; x++) grid[y]![x] ??= stands === 'once' && (y > r || x > c) ? '' : text
      }
      c = right
    }
  })
  const width = grid.reduce((most, row) => Math.max(most, row.length), 0)
  return grid.map(row => Array.from({ length: width }, (_, c) => row[c] ?? ''))
}

const TAG = /<(\/?)(table|tr|td|th|caption)\b/gi

/** The tables of a page, each when it ends. */
function* tablesIn(html: string): Generator<OpenTable> {
  const open: OpenTable[] = []
  const endCell = (table: OpenTable, at: number): void => {
    if (table.cell) {
      table.cell.source = html.slice(table.cellAt, at)
      table.cell.text = shownText(table.cell.source)
    }
    table.cell = null
  }
  for (const { index, 0: start, 1: slash, 2: name } of html.matchAll(TAG)) {
    const end = html.indexOf('>', index)
    if (end < 0) break
    const tag = name!.toLowerCase()
    const isEnd = slash !== ''
    const table = open.at(-1)
    if (tag === 'table' && !isEnd) {
      if (table) table.holdsOthers = true
      if (table?.cell) table.cell.holdsTable = true
      const none = { caption: null, captionAt: -1, row: null, cell: null, cellAt: 0 }
      open.push({ start: index, end: index, holdsOthers: false, holdsLists: false, rows: [], ...none })
      continue
    }
    if (!table) continue
    if (tag === 'caption') {
      if (!isEnd) table.captionAt = end + 1
      else if (table.captionAt >= 0) table.caption = shownText(html.slice(table.captionAt, index))
      continue
    }
    endCell(table, index)
    if (tag === 'table') {
      open.pop()
      table.end = end + 1
      const around = open.at(-1)
      if (around && (table.holdsLists || (table.rows.length > 1 && table.rows.some(row => row.length > 1)))) {
        around.holdsLists = true
      }
      yield table
    } else if (tag === 'tr') {
      table.row = isEnd ? null : []
      if (table.row) table.rows.push(table.row)
    } else if (!isEnd) {
      if (!table.row) table.rows.push((table.row = []))
      const attributes = html.slice(index + start.length, end)
      table.cell = {
        text: '',
        source: '',
        holdsTable: false,
        colspan: spanOf(attributes, 'colspan'),
        rowspan: spanOf(attributes, 'rowspan'),
      }
      table.row.push(table.cell)
      table.cellAt = end + 1
    }
  }
}

/** All tables of a page that hold something; those inside of others come first. */
export function htmlTables(page: string): PageTable[] {
  const tables: PageTable[] = []
  let cells = 0
  for (const { rows: found, caption } of tablesIn(visible(page))) {
    const rows = gridOf(found, MOST_CELLS - cells, 'everywhere').filter(row => row.some(text => text !== ''))
    if (rows.length === 0) continue
    cells += rows.length * rows[0]!.length
    tables.push({ name: `Table ${tables.length + 1}`, caption, rows })
  }
  return tables
}

/** Whether a table is a list of its own, and doesn't only lay out others: small ones may stand in its cells. */
function isList({ holdsOthers, holdsLists, rows }: OpenTable): boolean {
  if (!holdsOthers) return true
  const isRecord = (row: Cell[]): boolean => row.filter(cell => !cell.holdsTable && cell.text !== '').length > 1
  return !holdsLists && rows.filter(isRecord).length > 1
}

const ROW_ENDS = /<\/?tr\b[^<>]*>/i
const CELL_ENDS = /<\/t[dh]\s*>/i
const LINE_ENDS = /<br\s*\/?>|<\/(?:p|div|li|h[1-6])\s*>/i

/**
 * What stands between the tables of a page: each line of text, and the rows of tables that lay the page out. Only where
 * their cells have one line each do they keep apart: "Total" and its amount, but not an article beside its pictures.
 */
function rowsBetween(html: string): Told[][] {
  const told = (source: string): Told => ({ text: shownText(source), source })
  const filled = ({ text }: Told): boolean => text !== ''
  return html.split(ROW_ENDS).flatMap(piece => {
    const cells = piece.split(CELL_ENDS).map(told).filter(filled)
    if (cells.length > 1 && cells.every(({ text }) => !text.includes('\n'))) return [cells]
    return piece
      .split(LINE_ENDS)
      .map(told)
      .filter(filled)
      .map(line => [line])
  })
}

/**
 * The rows of something that was copied from a page, with what stood between its tables. A cell over several rows or
 * columns gives its text once. Null without a table: the plain text says as much then.
 */
export function copiedRows(page: string, tell: Telling = textOf): string[][] | null {
  const html = visible(page)
  const tables = [...tablesIn(html)].filter(isList).toSorted((a, b) => a.start - b.start)
  if (tables.length === 0) return null
  const between = (from: number, to?: number): string[][] => rowsBetween(html.slice(from, to)).map(row => row.map(tell))
  let at = 0
  let cells = 0
  const rows: string[][] = []
  for (const { start, end, rows: found } of tables) {
    // It stands in a cell of the one before.
    if (start < at) continue
    for (const row of between(at, start)) rows.push(row)
    const grid = gridOf(found, MOST_CELLS - cells, 'once', tell)
    cells += grid.length * (grid[0]?.length ?? 0)
    for (const row of grid) rows.push(row)
    at = end
  }
  return [...rows, ...between(at)]
}

const ANCHOR = /<a\s[^<>]*>/gi
const ADDRESS = /\shref\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]+))/i

/** Where the first link in a cell leads on the web; empty without one. */
function linkIn({ source }: Told): string {
  for (const [anchor] of source.matchAll(ANCHOR)) {
    const [, quoted, single, plain] = ADDRESS.exec(anchor) ?? []
    const address = unEnt(quoted ?? single ?? plain ?? '').trim()
    if (/^(?:https?:\/\/|mailto:)/i.test(address)) return address
  }
  return ''
}

/** The links of what `copiedRows` gives, at the same places; null without any. */
export const copiedLinks = (page: string): string[][] | null => (/<a\s/i.test(page) ? copiedRows(page, linkIn) : null)

/** The encoding that a web server or the page itself names; undefined when neither does. */
export function encodingOfPage(contentType: string, bytes: Uint8Array): string | undefined {
  const named = /charset\s*=\s*["']?([\w:.-]+)/i
  const start = String.fromCharCode(...bytes.subarray(0, 2048))
  return (named.exec(contentType) ?? named.exec(/<meta\b[^>]*>/gi[Symbol.match](start)?.join('') ?? ''))?.[1]
}

/** The language that a page says it is in, such as "de-AT"; undefined when it says none. */
export const languageOf = (page: string): string | undefined =>
  /<html\b[^>]*\slang\s*=\s*["']?([\w-]+)/i.exec(page.slice(0, 10_000))?.[1]
