// What the whole workbook of an .xls file has: the records in front of its sheets. The rows below say which records
// are read; all others are passed over.

import { Warnings } from '../../core/warnings.ts'
import { concat } from '../../encryption/bytes.ts'
import { usableCode } from '../../format/code.ts'
import { digitWidth } from '../../styles/digits.ts'
import type { Style } from '../../types.ts'
import type { ForeignRecord } from '../../workbook/records.ts'
import type { ReadTheme } from '../package/theme.ts'
import { AS_SHOWN } from '../package/workbook-part.ts'
import { readPictureStore, type StoredPicture } from './drawing/pictures.ts'
import { XlsError } from './errors.ts'
import { checksumOf, type ExactColors, readExactColors } from './exact-colors.ts'
import { type BookName, decodeFormula, type FormulaBook, type SupportingBook } from './formula.ts'
import { readOtherCells } from './other-workbooks.ts'
import { hex4 } from './protection.ts'
import { Damage, type Fields, fieldsOf, type RecordWalk } from './records.ts'
import { type Font, readFont, StyleTables } from './styles.ts'

export interface SheetEntry {
  name: string
  /** Where it begins in the stream. */
  start: number
  hidden: boolean
  veryHidden: boolean
  /** Null for macros and the like, which are not read. */
  kind: 'cells' | 'chart' | null
}

/** Number of the cell format that cells have by themselves. */
export const USUAL_FORMAT = 15

/** The tables that all sheets refer to, and the sentences that tell what could not be read. */
export class Globals implements FormulaBook {
  readonly strings: string[] = []
  /** Where the fonts of some texts change, by their places. */
  readonly stringFonts = new Map<number, Uint8Array>()
  readonly tables = new StyleTables()
  /** The style of each cell format; null for one that formats nothing. */
  styles: (Style | null)[] = []
  readonly formats: Uint8Array[] = []
  /** Records with colours beyond the palette, and the check value of the formats that they belong to. */
  readonly exactColors: Fields[] = []
  formatsChecksum: number | null = null
  /** The theme of newer programs: a package; empty for the usual one, null without any. */
  ownTheme: Uint8Array | null = null
  /** The style of cells that have no format of their own. */
  get usualStyle(): Style | null {
    return this.styles[USUAL_FORMAT] ?? null
  }
  /** Pixels of a digit in the font of the Normal style, in which the file counts the widths of columns. */
  get digit(): number {
    const [normal] = this.formats
    const { fonts, defaultFont } = this.tables
    const { name, size } = (normal && fonts[fieldsOf(normal).u16()]) || defaultFont
    return digitWidth(name, size)
  }
  /** Cell styles with the numbers of their formats; without a name those that every program has. */
  readonly namedStyles: { name: string; format: number }[] = []
  readonly sheets: SheetEntry[] = []
  readonly names: BookName[] = []
  readonly books: SupportingBook[] = []
  readonly places: { book: number; first: number; last: number }[] = []
  /** Dates count from 1904. */
  date1904 = false
  active = 0
  codeName: string | undefined
  /** The pieces of the drawing group, which holds the pictures. */
  readonly drawings: Uint8Array[] = []
  pictures: (StoredPicture | null)[] = []
  /** The saved properties of controls of the newer kind. */
  controls: Uint8Array | null = null
  /** Whether sheets and windows are protected, and the digest of the password. */
  readonly lock = { structure: false, windows: false, password: 0 }
  /** What the file says to people who might change it, as packages say it; null for nothing. */
  sharing: ForeignRecord | null = null
  calcMode: 'auto' | 'manual' = 'auto'
  readonly iterative = { enabled: false, max: 100, change: 0.001 }
  /** Bytes of long shared formulas that cells have taken over so far. */
  takenOver = 0
  readonly warnings = new Warnings()
  /** Sentences about what is kept but can't be used here. */
  readonly remarks = new Set<string>()
}

const HIDDEN = 1
const VERY_HIDDEN = 2
const KINDS: readonly (SheetEntry['kind'] | undefined)[] = ['cells', null, 'chart']

function readSheetEntry(fields: Fields): SheetEntry {
  const start = fields.u32()
  const state = fields.u8() & 3
  const kind = KINDS[fields.u8()] ?? null
  return { name: fields.text(1), start, hidden: state >= HIDDEN, veryHidden: state === VERY_HIDDEN, kind }
}

/** Texts that cells share. Some writers count them wrongly: what is there counts. */
function readStrings(fields: Fields, { strings, stringFonts }: Globals): void {
  const count = fields.skip(4).u32()
  const noteFonts = (changes: Uint8Array): unknown => stringFonts.set(strings.length, changes)
  while (fields.left > 0) {
    try {
      strings.push(fields.text(2, noteFonts))
    } catch (failure) {
      // Behind the last text may stand anything.
      if (strings.length < count) throw failure
      return
    }
  }
}

const THIS_WORKBOOK = 0x0401
const FUNCTIONS = 0x3a01

function readBook(fields: Fields, earlier: readonly SupportingBook[]): SupportingBook {
  const count = fields.u16()
  const book: SupportingBook = { kind: 'other', number: 0, target: '', sheets: [], names: [], values: new Map() }
  const start = fields.u16()
  if (start === THIS_WORKBOOK) return { ...book, kind: 'own' }
  if (start === FUNCTIONS) return { ...book, kind: 'functions' }
  const wide = (fields.u8() & 1) === 1
  const coded = fields.characters(start, wide)
  if (/^[^\u0001]+\u0003/.test(coded)) return { ...book, kind: 'program' }
  book.number = 1 + earlier.filter(({ kind }) => kind === 'other').length
  book.target = targetOf(coded)
  for (let i = 0; i < count && fields.left > 0; i++) book.sheets.push(fields.text())
  return book
}

/** The path of another workbook. Control characters stand for its drive and for the signs between folders. */
function targetOf(coded: string): string {
  if (!coded.startsWith('\u0001')) return coded
  return coded
    .slice(1)
    .replace(/^\u0001@/, '\\\\')
    .replace(/^\u0001(.)/s, '$1:\\')
    .replace(/^\u0002/, '\\')
    .replaceAll('\u0003', '\\')
    .replaceAll('\u0004', '..\\')
    .replace(/[\u0001-\u001f]/g, '')
}

const NAME_HIDDEN = 0x01
/** Names of macros and of younger functions. */
const NAME_FUNCTION = 0x0e
const NAME_BUILT_IN = 0x20

/** Reads a defined name; its formula is decoded later. */
function readName(fields: Fields): BookName {
  const options = fields.u16()
  const length = fields.skip(1).u8()
  const size = fields.u16()
  const scope = fields.skip(2).u16()
  const name = fields.skip(4).characters(length, (fields.u8() & 1) === 1)
  return {
    name,
    scope,
    builtIn: options & NAME_BUILT_IN ? name.charCodeAt(0) : null,
    hidden: (options & NAME_HIDDEN) !== 0,
    isFunction: (options & NAME_FUNCTION) !== 0,
    tokens: fields.take(size),
    extra: fields.take(fields.left),
  }
}

function readPlaces(fields: Fields, globals: Globals): void {
  const count = fields.u16()
  for (let i = 0; i < count && fields.left >= 6; i++) {
    globals.places.push({ book: fields.u16(), first: fields.i16(), last: fields.i16() })
  }
}

/** A lock at an unusual place: it was not seen when the password was asked for. */
function sayLocked(): never {
  throw new XlsError(
    'This workbook is protected with a password. Open it in Excel, remove the password (File > Info > Protect Workbook), save it, and try again.',
  )
}

/** Reads what formulas and formats refer to by its number: a damaged one still takes up its place. */
function readCounted<T>({ warnings }: Globals, read: () => T, instead: T): T {
  let found = instead
  readSafely(warnings, () => {
    found = read()
  })
  return found
}
const NO_FONT: Font = { name: '', size: 0, look: {}, color: 0 }
const NO_BOOK: SupportingBook = { kind: 'program', number: 0, target: '', sheets: [], names: [], values: new Map() }
const NO_NAME: BookName = {
  name: '',
  scope: 0,
  builtIn: null,
  hidden: true,
  isFunction: true,
  tokens: new Uint8Array(),
  extra: new Uint8Array(),
}

/** Whether people should only read the file, and the digest of a password for changing it. */
function readSharing(fields: Fields): ForeignRecord | null {
  const isRecommended = fields.u16() === 1
  const digest = fields.u16()
  if (!isRecommended && digest === 0) return null
  return {
    ...(isRecommended && { readOnlyRecommended: '1' }),
    ...(digest > 0 && { reservationPassword: hex4(digest) }),
  }
}

const BUILT_IN_STYLE = 0x8000

function readNamedStyle(fields: Fields, { namedStyles }: Globals): void {
  const format = fields.u16()
  namedStyles.push({ format: format & 0xfff, name: format & BUILT_IN_STYLE ? '' : fields.text() })
}

const END = 0x000a
const VERSION = 0x0600

/** What each record adds to the globals. */
const RECORDS: ReadonlyMap<number, (fields: Fields, globals: Globals) => unknown> = new Map<
  number,
  (fields: Fields, globals: Globals) => unknown
>([
  [0x002f, sayLocked],
  [0x0012, (fields, { lock }) => (lock.structure = fields.u16() === 1)],
  [0x0019, (fields, { lock }) => (lock.windows = fields.u16() === 1)],
  [0x0013, (fields, { lock }) => (lock.password = fields.u16())],
  [0x005b, (fields, globals) => (globals.sharing = readSharing(fields))],
  [0x0022, (fields, globals) => (globals.date1904 = fields.u16() === 1)],
  [0x000e, (fields, { warnings }) => fields.u16() === 0 && warnings.add(AS_SHOWN)],
  [0x01ba, (fields, globals) => (globals.codeName = fields.text())],
  [0x0085, (fields, globals) => globals.sheets.push(readSheetEntry(fields))],
  [0x0031, (fields, globals) => globals.tables.addFont(readCounted(globals, () => readFont(fields), NO_FONT))],
  [0x041e, (fields, { tables }) => tables.formats.set(fields.u16(), usableCode(fields.text()))],
  [0x00e0, (fields, { formats }) => formats.push(fields.take(fields.left))],
  [0x087c, (fields, globals) => (globals.formatsChecksum = fields.skip(16).u32())],
  [0x087d, (fields, { exactColors }) => exactColors.push(fields)],
  [
    0x0896,
    (fields, globals) => (globals.ownTheme = fields.skip(12).u32() === 0 ? fields.take(fields.left) : new Uint8Array()),
  ],
  [0x0293, readNamedStyle],
  // Says of the style before that every program has it by now.
  [
    0x0892,
    (fields, { namedStyles }) => {
      const style = namedStyles.at(-1)
      if (style && fields.skip(12).u8() & 1) style.name = ''
    },
  ],
  [0x01a9, (_, { warnings }) => warnings.add('Custom views in this .xls file were left out.')],
  [0x0092, (fields, { tables }) => tables.readPalette(fields)],
  [0x003d, (fields, globals) => (globals.active = fields.skip(10).u16())],
  [0x00fc, readStrings],
  [
    0x01ae,
    (fields, globals) => {
      const { books } = globals
      books.push(readCounted(globals, () => readBook(fields, books), { ...NO_BOOK, names: [], values: new Map() }))
    },
  ],
  [0x0023, (fields, { books }) => books.at(-1)?.names.push(fields.left > 7 ? fields.skip(6).text(1) : '')],
  // The values of other workbooks: which sheet follows, and its cells row by row.
  [0x0059, (fields, { books }) => books.at(-1)?.values.set(fields.skip(2).u16(), [])],
  [0x005a, (fields, { books }) => readOtherCells(fields, [...(books.at(-1)?.values.values() ?? [])].at(-1))],
  [0x0017, readPlaces],
  [0x0018, (fields, globals) => globals.names.push(readCounted(globals, () => readName(fields), NO_NAME))],
  [0x00eb, (fields, { drawings }) => drawings.push(fields.take(fields.left))],
])

export const DAMAGED = 'This file is damaged: some of it could not be read and was left out.'

/** Whether the first record of the stream says that it is of a version that this reader knows. */
export const isKnownVersion = ({ at, end, view }: RecordWalk): boolean =>
  end - at >= 4 && view.getUint16(at, true) >= VERSION

/** Reads a record with one of the readers; what a damaged one says is left out, with a word. */
export function readSafely(warnings: Warnings, read: () => unknown): void {
  try {
    read()
  } catch (failure) {
    if (!(failure instanceof Damage)) throw failure
    warnings.add(DAMAGED, failure)
  }
}

/** Reads the records from behind the first one to the end of the globals. */
export function readGlobals(walk: RecordWalk): Globals {
  const globals = new Globals()
  let isWhole = false
  while (!isWhole && walk.step()) {
    isWhole = walk.type === END
    const read = RECORDS.get(walk.type)
    if (read) readSafely(globals.warnings, () => read(walk.fields(), globals))
  }
  if (!isWhole) globals.warnings.add(DAMAGED)
  return globals
}

/** Unpacks the pictures that the sheets share. */
export async function finishPictures(globals: Globals): Promise<void> {
  try {
    globals.pictures = await readPictureStore(concat(...globals.drawings))
  } catch (failure) {
    globals.warnings.add('Pictures in this file could not be read and were left out.', failure)
  }
}

/** Gives each cell format its style, once the theme is known. */
export function finishStyles(globals: Globals, theme: ReadTheme): void {
  const { formats, exactColors, formatsChecksum, tables, warnings } = globals
  const exact = new Map<number, ExactColors>()
  const isSame = formatsChecksum !== null && formatsChecksum === checksumOf(formats)
  for (const fields of isSame ? exactColors : []) {
    readSafely(warnings, () => {
      const { format, colors } = readExactColors(fields, theme)
      exact.set(format, colors)
    })
  }
  globals.styles = formats.map((format, i) => {
    try {
      return tables.readFormat(fieldsOf(format), exact.get(i))
    } catch {
      return null
    }
  })
}

/** The text of a name's formula; throws `Damage` for one that no text can say. */
export const nameText = (globals: Globals, { tokens, extra, scope }: BookName): string =>
  decodeFormula(tokens, extra, globals, { r: 0, c: 0, sheet: scope - 1, isName: true })
