// The kinds of files that the window reads and writes. A format plugs in by giving its row a reader or a
// writer; a row without one is not offered in any dialog, and says so when such a file comes all the same.
import type { FileFilter, FileToWrite, OpenedFile, TextEncoding } from '../../../../bridge.ts'
import { COMMAS, TABS, type TextSigns } from '../../../engine/core/text-signs.ts'
import { encodedText } from '../../../engine/files/text/encoding.ts'
import { countFormulas } from '../../../engine/files/text/losses.ts'
import { looksBinary, NO_TEXT, partsOfFile, workbookOfText } from '../../../engine/files/text/read.ts'
import type { Workbook } from '../../../engine/index.ts'
import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { FileError } from './file-error.ts'
import { notesOf } from './load-notes.ts'
import { looksNative, type OwnFile, readNative, readOwnFile } from './native.ts'
import type { OpeningBox } from './opening-box.ts'
import { packageWriter } from './packages.ts'
import { readPacked } from './packed.ts'
import { extensionOf, fileNameOf, withoutExtension } from './paths.ts'
import { sheetText } from './text-writing.ts'

type TextFile = Extract<OpenedFile, { kind: 'csv' | 'txt' }>
export type PackedFile = Extract<OpenedFile, { base64: string }>

/**
 * Builds the workbook of a file; throws a sentence for the user when it cannot. What else it learned, such
 * as the password or what was changed on the way, goes into the workbook's `notesOf`.
 */
export type Reader<F extends OpenedFile> = (app: App, file: F, box: OpeningBox | null) => Promise<Workbook>

interface ReadableFormat<F extends OpenedFile> {
  /** As the Open dialog lists it. */
  name: string
  extensions: string[]
  read: Reader<F>
}

// ---- reading ----

const TOO_LONG =
  'This file has more rows or columns than a sheet can hold. What did not fit was left out. Quintabel opened it as a new workbook: when you save, your file is not changed.'

const LETTERS_IN_DOUBT =
  "Some letters of this file may be wrong: it doesn't say which alphabet it is written in. To choose one, close it and use From Text/CSV on the Data tab."
/** What a Greek, Russian, Japanese or Polish text looks like when it is read as a Western one, or one of an old Mac. */
const MISREAD = /[\x81\x8d\x8f\x90\x9d]|[\xc0-\xff]{4}|[‚ƒ].[‚ƒ]|\p{Ll}[§¿Ÿ]\p{Ll}|[£¯]\p{Ll}{3}/u

/**
 * A date with the day first, which is how it is written in most countries: others are no texts, but for days before
 * 1900. No cell has those as dates.
 */
const DAY_FIRST = /^\d{1,2}(?:([./-])(?:0?\d|1[0-2])\1(?:19|[2-9]\d)\d\d|\/(?:0?\d|1[0-2])\/\d\d)(?:$|[ T])/
/** Rows at the beginning of a file that are looked at, and how many such dates are a list. */
const [FIRST_ROWS, LEAST_DATES] = [100, 2]

/** Says that dates of a file have stayed texts in the cells that it fills; null when there are none. */
export function datesAsTexts(sheet: Sheet, { r1, c1, r2, c2 }: Rect): string | null {
  for (let c = c1; c <= c2; c++) {
    let count = 0
    for (let r = r1; r <= Math.min(r2, r1 + FIRST_ROWS); r++) {
      const value = sheet.getValue(r, c)
      if (typeof value !== 'string' || !DAY_FIRST.test(value) || ++count < LEAST_DATES) continue
      return `Dates like "${value}" are texts here, which sort and count as texts. From Text/CSV on the Data tab reads them as dates.`
    }
  }
  return null
}

async function readText(
  app: App,
  { path, kind, text: whole, encoding }: TextFile,
  box: OpeningBox | null,
): Promise<Workbook> {
  if (looksNative(whole)) {
    const wb = await readNative(app, whole, fileNameOf(path), box)
    notesOf(wb).untitled = true
    return wb
  }
  if (looksBinary(whole)) throw new Error(NO_TEXT)
  const { head, text, signs } = partsOfFile(whole, kind === 'csv')
  const report = (done: number) => box?.progress(done < 1 ? { sheet: 1, sheets: 1, done } : { phase: 'calc' })
  const { wb, complete } = await workbookOfText(text, signs, withoutExtension(fileNameOf(path)), report)
  const sheet = wb.sheets[0]!
  notesOf(wb).textFile = { path, head, text, signs, encoding, sheet: sheet.uid, formulas: countFormulas(sheet) }
  const warnings: string[] = []
  if (!complete) {
    warnings.push(TOO_LONG)
    notesOf(wb).untitled = true
  }
  if (encoding === 'windows-1252' && MISREAD.test(text)) warnings.push(LETTERS_IN_DOUBT)
  if (warnings.length > 0) notesOf(wb).warnings = warnings
  const hint = datesAsTexts(sheet, sheet.usedBounds())
  if (hint) notesOf(wb).hint = hint
  return wb
}

/** Readers by the kind that the host gives a file, in the order of the Open dialog. */
export const READERS: {
  quinta: ReadableFormat<OwnFile>
  xlsx: ReadableFormat<PackedFile>
  xls: ReadableFormat<PackedFile>
  csv: ReadableFormat<TextFile>
  txt: ReadableFormat<TextFile>
} = {
  quinta: { name: 'Quintabel Workbook', extensions: ['quinta'], read: readOwnFile },
  xlsx: { name: 'Excel Workbook', extensions: ['xlsx', 'xlsm', 'xltx', 'xltm'], read: readPacked },
  xls: { name: 'Excel 97-2003 Workbook', extensions: ['xls'], read: readPacked },
  csv: { name: 'CSV (Comma delimited)', extensions: ['csv'], read: readText },
  txt: { name: 'Text (Tab delimited)', extensions: ['txt', 'tsv'], read: readText },
}

function readAs(app: App, file: OpenedFile, box: OpeningBox | null): Promise<Workbook> {
  if (file.kind === 'quinta') return READERS.quinta.read(app, file, box)
  return 'text' in file ? READERS[file.kind].read(app, file, box) : READERS[file.kind].read(app, file, box)
}

export async function readFile(app: App, file: OpenedFile, box: OpeningBox | null): Promise<Workbook> {
  const wb = await readAs(app, file, box)
  for (const failure of wb.importFailures) console.error(failure)
  return wb
}

/** More warnings than this don't fit a message. */
const MOST_WARNINGS = 12

/** A name in quotes that is longer than any that people give. */
const LONG_NAME = /"([^"]{80})[^"]{20,}"/g

/** Sentences as a list, cut to a message's length. */
export function listed(warnings: readonly string[], most = MOST_WARNINGS): string {
  const isLong = warnings.length > most
  const shown = isLong ? warnings.slice(0, most - 1) : warnings
  const lines = shown.map(warning => `• ${warning.replace(LONG_NAME, '"$1…"')}`)
  if (isLong) lines.push(`• … and ${warnings.length - lines.length} more.`)
  return lines.join('\n')
}

/** What the user is told once a workbook shows; null when there is nothing to tell. */
export function noticeOf(wb: Workbook, kind: OpenedFile['kind']): { text: string; title?: string } | null {
  const { warnings = [], remarks = [] } = notesOf(wb)
  const most = Math.max(MOST_WARNINGS / 2, MOST_WARNINGS - warnings.length)
  const list = [
    warnings.length > 0 && `A few things were changed:\n\n${listed(warnings)}`,
    remarks.length > 0 && `A few things are different here:\n\n${listed(remarks, most)}`,
  ]
    .filter(Boolean)
    .join('\n\n')
  if (kind === 'xls') {
    const text =
      'This is an Excel 97-2003 workbook (.xls). Quintabel opened it as a new workbook: when you save, it becomes an .xlsx file and your .xls file is not changed.'
    return {
      text: list ? `${text}\n\n${list}` : text,
      title: 'Opened from Excel 97-2003',
    }
  }
  if (!list) return null
  if (kind !== 'xlsx') return { text: warnings.join('\n\n') }
  return {
    text: `Quintabel opened this Excel workbook. ${list}`,
    title: 'Opened from Excel',
  }
}

/** The file types of the Open dialog. */
export function openFilters(): FileFilter[] {
  const types = Object.values(READERS).map(({ name, extensions }) => ({ name, extensions }))
  const all = { name: 'All Spreadsheets', extensions: types.flatMap(({ extensions }) => extensions) }
  return [all, ...types, { name: 'All Files', extensions: ['*'] }]
}

// ---- writing ----

/** A passing notice, shown once the file is written. */
export interface Notice {
  text: string
  /** Milliseconds. */
  ms: number
  /** Later savings of the same workbook don't say it again. */
  once?: boolean
}

/** What goes on the disk, and what the user should know of it. */
export interface Written extends Omit<FileToWrite, 'path'> {
  /** The file holds the document as `sendDocument` gives it, in place of a text. */
  isDocument?: boolean
  notices?: Notice[]
}

/** Turns the document into a file. One that writes by itself returns whether it did, and tells its failures. */
export type Writer = (app: App, path: string, part: FilePart) => Promise<Written | boolean>

/** Text files can leave out what filters, folded groups and people hide. */
export type FilePart = 'all' | 'shown'

interface WritableFormat {
  /** As the Save dialog lists it. */
  name: string
  extensions: string[]
  write: Writer
}

/** A text in the encoding that its file had. What that can't hold needs the mark that tells UTF-8. */
function inEncoding(text: string, encoding: TextEncoding | undefined): Pick<Written, 'text' | 'bytes' | 'bom'> {
  if (encoding === undefined || encoding === 'utf-8-bom') return { text, bom: encoding !== undefined }
  const bytes = encodedText(text, encoding)
  return bytes ? { bytes } : { text, bom: true }
}

/** Writes the active sheet as delimited text; a file that was opened stays what it was except for the changes. */
const textWriter =
  (usual: TextSigns, bom: boolean): Writer =>
  async (app, path, part) => {
    const { wb, sheet } = app
    const { textFile } = notesOf(wb)
    const own = textFile?.path === path ? textFile : null
    const lines = await sheetText(app, own?.signs ?? usual, own?.sheet === sheet.uid ? own : null, part === 'shown')
    const text = (own?.head ?? '') + lines
    const type = extensionOf(path).toUpperCase()
    const oneSheet = `Only the active sheet ("${sheet.name}") was saved. ${type} files hold one sheet.`
    const notices = wb.sheets.length > 1 ? [{ text: oneSheet, ms: 5000 }] : []
    return { ...(own ? inEncoding(text, own.encoding) : { text, bom }), notices }
  }

const writeNative: Writer = async () => ({ isDocument: true, gzip: true })

const writePdf: Writer = (app, path) => app.printer.exportPdf(path)
const writeWebPage: Writer = async app => ({ text: await app.printer.htmlForSheet(app.sheet, { page: false }) })

/** Writers in the order of the Save dialog. */
const WRITERS: WritableFormat[] = [
  { name: 'Quintabel Workbook', extensions: ['quinta'], write: writeNative },
  { name: 'Excel Workbook', extensions: ['xlsx'], write: packageWriter(false) },
  { name: 'Excel Macro-Enabled Workbook', extensions: ['xlsm'], write: packageWriter(true) },
  { name: 'CSV UTF-8 (Comma delimited)', extensions: ['csv'], write: textWriter(COMMAS, true) },
  { name: 'Text (Tab delimited)', extensions: ['txt'], write: textWriter(TABS, false) },
  { name: 'PDF', extensions: ['pdf'], write: writePdf },
  { name: 'Web Page', extensions: ['html', 'htm'], write: writeWebPage },
]

/** Older formats that are never written. */
const REFUSED = new Map([
  ['xls', 'Excel 97-2003 (.xls)'],
  ['xlt', 'Excel 97-2003 (.xlt)'],
  ['xlsb', 'Excel Binary (.xlsb)'],
])

/** The writer for a path; names without a known extension get the program's own format. */
export function writerFor(path: string): Writer {
  const extension = extensionOf(path)
  const refused = REFUSED.get(extension)
  if (refused) {
    throw new FileError(
      `Quintabel can't save files in the ${refused} format. Save it as an Excel Workbook (.xlsx) instead. Excel and Quintabel both open .xlsx files.`,
    )
  }
  return WRITERS.find(({ extensions }) => extensions.includes(extension))?.write ?? writeNative
}

/** Whether a file of that name can be written back in its own format. */
export const canWrite = (path: string): boolean =>
  WRITERS.some(({ extensions }) => extensions.includes(extensionOf(path)))

/** Templates are saved as workbooks; their names are known all the same, or they would get a second extension. */
const NAMED_LIKE: { readonly [extension: string]: readonly string[] } = { xlsx: ['xltx'], xlsm: ['xltm'] }

/** The file types of the Save dialog. */
export const saveFilters = (): FileFilter[] =>
  WRITERS.map(({ name, extensions }) => ({
    name,
    extensions: [...extensions, ...(NAMED_LIKE[extensions[0]!] ?? [])],
  }))
