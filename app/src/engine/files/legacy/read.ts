// Opens workbooks of the .xls format, as programs have written it since 1997: a stream of records in a compound file.

import { XLError } from '../../core/index.ts'
import { isEncryptedPackage } from '../../encryption/encrypted-package.ts'
import { PasswordError } from '../../encryption/password-error.ts'
import { reconcileVba } from '../../macros/project/documents.ts'
import { takeMacros } from '../../macros/project/read.ts'
import { defaultTheme } from '../../themes.ts'
import { deserializing, type SheetData, type WorkbookData } from '../../workbook/record.ts'
import type { LinkRecord, NamedStyle } from '../../workbook/records.ts'
import { internStyle } from '../../workbook/style.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { fitArrays } from '../package/array-areas.ts'
import { readXlsx } from '../package/index.ts'
import { renameUnusable, tieDrawings } from '../package/read.ts'
import type { ReadingOptions } from '../package/reading.ts'
import { type ReadTheme, readTheme, themeOf } from '../package/theme.ts'
import { pause, utf8Text } from '../platform.ts'
import { type CfbNode, cfbFind, isCfb, readCfbTree } from './compound-file.ts'
import { writeCfb } from './compound-file-write.ts'
import { checkLock, DEFAULT_XLS_PASSWORD, decryptXlsStream, UnknownCipher, xlsFilePass } from './decryption.ts'
import { XlsError, XlsPasswordError } from './errors.ts'
import { readOwnTheme } from './exact-colors.ts'
import { finishFilter } from './filters.ts'
import { beginsPart, DAMAGED, finishStyles, type Globals, readGlobals } from './globals.ts'
import { BookNames } from './names.ts'
import { keptLinks } from './other-workbooks.ts'
import { readProperties } from './properties.ts'
import { bookProtection } from './protection.ts'
import { RecordWalk } from './records.ts'
import { beginsSheet, readSheet } from './sheet.ts'
import type { SheetReading } from './sheet-reading.ts'

const TOO_OLD = 'which is older than Quintabel can open. Open it in Excel and save it as an Excel Workbook (.xlsx).'
const UNKNOWN = 'This file is not an Excel 97-2003 workbook Quintabel can read.'
const EXCEL_95 = `This is an Excel 5.0/95 workbook, ${TOO_OLD}`

/** What begins the streams of versions 2 to 4, which stand alone. */
const isOldStream = (bytes: Uint8Array): boolean => bytes[0] === 0x09 && [0, 2, 4, 8].includes(bytes[1] ?? -1)

/** Says what a file is that is no compound file. */
function sayWhatElse(bytes: Uint8Array): never {
  if (isOldStream(bytes)) throw new XlsError(`This is an Excel 2.0-4.0 workbook, ${TOO_OLD}`)
  if (utf8Text(bytes.subarray(0, 512)).trimStart().startsWith('<')) {
    throw new XlsError(
      'This file has an .xls name but is really a web page or XML file. Open it in Excel and save it as an Excel Workbook (.xlsx), then open that in Quintabel.',
    )
  }
  throw new XlsError(UNKNOWN)
}

/** The parts of a file. */
function partsOf(bytes: Uint8Array): CfbNode {
  if (!isCfb(bytes)) sayWhatElse(bytes)
  try {
    return readCfbTree(bytes)
  } catch {
    throw new XlsError('This file is damaged: the part that lists its contents is missing. It may not be whole.')
  }
}

/** The stream that holds the workbook. */
function workbookStream(root: CfbNode): Uint8Array {
  if (cfbFind(root, 'EncryptedPackage')) {
    throw new XlsError('This is a password-protected Excel workbook (.xlsx inside an .xls name).')
  }
  const stream = cfbFind(root, 'Workbook')?.data
  if (stream) return stream
  if (cfbFind(root, 'Book')) throw new XlsError(EXCEL_95)
  throw new XlsError('This file is not an Excel workbook (it has no workbook inside).')
}

const isZip = (bytes: Uint8Array): boolean => bytes[0] === 0x50 && bytes[1] === 0x4b

/** Whether an .xls file is a workbook package by another name, which may have a password. */
export const isPackage = (bytes: Uint8Array): boolean => isZip(bytes) || isEncryptedPackage(bytes)

export interface XlsOptions extends ReadingOptions {
  password?: string | undefined
}

/** Says that no password would help, in place of the failure that says so to programs. */
function saySealed(failure: unknown): never {
  if (!(failure instanceof UnknownCipher)) throw failure
  throw new XlsError(
    "This workbook is encrypted in a way Quintabel can't open. Open it in Excel, remove the password and save it, then try again.",
  )
}

async function unlocked(stream: Uint8Array, password: string | undefined): Promise<Uint8Array> {
  const lock = xlsFilePass(stream)
  if (!lock) return stream
  try {
    return await decryptXlsStream(stream, lock, password ?? DEFAULT_XLS_PASSWORD)
  } catch (failure) {
    if (password === undefined && failure instanceof PasswordError) throw new XlsPasswordError()
    return saySealed(failure)
  }
}

/** Whether a password opens a workbook: throws a `PasswordError` for a wrong one, and returns it otherwise. */
export async function checkXlsPassword(bytes: Uint8Array, password: string): Promise<string> {
  const lock = xlsFilePass(workbookStream(partsOf(bytes)))
  if (lock) await checkLock(lock, password).catch(saySealed)
  return password
}

/**
 * Reads an .xls file. Throws an `XlsError` when it is none that can be opened, an `XlsPasswordError` when it has a
 * password and none was given, and a `PasswordError` when that is wrong.
 */
export async function readXls(bytes: Uint8Array, { progress, password }: XlsOptions = {}): Promise<Workbook> {
  if (isZip(bytes)) return readXlsx(bytes, { progress })
  const root = partsOf(bytes)
  const stream = await unlocked(workbookStream(root), password)
  const wb = await readStream(stream, cfbFind(root, 'Ctls')?.data ?? null, progress)
  readProperties(root, wb.props)
  readMacros(wb, root)
  return wb
}

/** Takes over the macro project, which is a compound file of its own in packages. */
function readMacros(wb: Workbook, root: CfbNode): void {
  const project = cfbFind(root, '_VBA_PROJECT_CUR')
  if (!project) return
  const warnings = new Set(wb.importWarnings)
  takeMacros(wb, writeCfb({ ...project, name: 'Root Entry', type: 'root' }), warnings)
  reconcileVba(wb)
  wb.importWarnings = [...warnings]
}

/** `controls` has what controls of the newer kind saved. */
async function readStream(
  stream: Uint8Array,
  controls: Uint8Array | null,
  progress: ReadingOptions['progress'],
): Promise<Workbook> {
  const walk = new RecordWalk(stream)
  if (!walk.step() || walk.type !== 0x0809) throw new XlsError(UNKNOWN)
  if (!beginsPart(walk)) throw new XlsError(EXCEL_95)
  const globals = readGlobals(walk)
  globals.controls = controls
  const theme = globals.ownTheme && (await readOwnTheme(globals.ownTheme))
  finishStyles(globals, theme ?? readTheme(null))
  const names = new BookNames(globals)
  const read: (SheetReading | null)[] = []
  for (const [index, { name, start, isWorksheet }] of globals.sheets.entries()) {
    if (!isWorksheet) globals.warnings.add('Chart sheets and macro sheets were skipped.')
    else if (!beginsSheet(stream, start)) globals.warnings.add(`The sheet "${name}" could not be read.`)
    if (!isWorksheet || !beginsSheet(stream, start)) {
      read.push(null)
      continue
    }
    const steps = readSheet(globals, { stream, index, names: names.lookup })
    let step = steps.next()
    while (!step.done) {
      await progress?.({ sheet: index + 1, sheets: globals.sheets.length, done: step.value })
      step = steps.next()
    }
    read.push(step.value)
  }
  const sheets = read.filter(sheet => sheet !== null)
  if (sheets.length === 0) throw new XlsError('The workbook has no worksheets Quintabel can open.')

  const data = recordOf(
    globals,
    names,
    read.map(sheet => sheet?.data ?? null),
    globals.ownTheme?.length ? theme : null,
  )
  await progress?.({ phase: 'calc' })
  const wb = await built(data, progress)
  finishSheets(wb, sheets, globals.warnings)
  renameUnusable(wb, globals.remarks)
  wb.kept = keptLinks(globals.books)
  const styles = namedStylesOf(globals)
  if (styles.length > 0) wb.props.customStyles = styles
  const links = linksOf(globals, sheets)
  if (links.length > 0) wb.props.links = links
  wb.isDamaged = globals.warnings.has(DAMAGED)
  wb.importRemarks = [...globals.remarks.difference(globals.warnings)]
  wb.importWarnings = [...globals.warnings]
  return wb
}

/** Builds the workbook; with a progress report the window may paint meanwhile. */
async function built(data: WorkbookData, progress: ReadingOptions['progress']): Promise<Workbook> {
  const steps = deserializing(data)
  let step = steps.next()
  while (!step.done) {
    if (progress) await pause()
    step = steps.next()
  }
  return step.value
}

/** `ownTheme` is one that the file brings along. */
function recordOf(
  globals: Globals,
  names: BookNames,
  read: readonly (SheetData | null)[],
  ownTheme: ReadTheme | null,
): WorkbookData {
  const sheets = read.filter(sheet => sheet !== null)
  if (sheets.every(({ hidden }) => hidden)) sheets[0]!.hidden = false
  const active = read[globals.active]
  const theme = defaultTheme()
  const font = globals.tables.defaultFont.name || 'Calibri'
  const data: WorkbookData = {
    app: 'Quintabel',
    version: 1,
    sheets,
    names: names.read(read, globals.warnings),
    calcMode: 'auto',
    iterative: globals.iterative,
    props: { title: '', author: '', created: new Date().toISOString() },
    active: active && !active.hidden ? sheets.indexOf(active) : sheets.findIndex(({ hidden }) => !hidden),
    theme: ownTheme ? themeOf(ownTheme, font) : { ...theme, fonts: { ...theme.fonts, major: font, minor: font } },
  }
  const protection = bookProtection(globals.lock)
  if (protection) data.protection = protection
  if (globals.codeName) data.codeName = globals.codeName
  return data
}

/** Named styles say nothing of protection, which belongs to cells. */
const namedStylesOf = ({ namedStyles, styles }: Globals): NamedStyle[] =>
  namedStyles.flatMap(({ name, format }) => {
    const { locked, hidden, ...shown } = styles[format] ?? {}
    const style = internStyle(shown)
    return name && style ? [{ name, style }] : []
  })

/** The other workbooks that formulas read, with the cells that show them. */
const linksOf = ({ books }: Globals, sheets: readonly SheetReading[]): LinkRecord[] =>
  books
    .filter(({ kind }) => kind === 'other')
    .map(({ number, target, sheets: names }) => ({
      target: target || 'Unknown workbook',
      sheets: names,
      cells: sheets.flatMap(({ data, cells }) =>
        cells.external.filter(({ n }) => n === number).map(({ n, ...cell }) => ({ sheet: data.name, ...cell })),
      ),
    }))

/** Does what needs calculated sheets. */
function finishSheets(wb: Workbook, sheets: readonly SheetReading[], warnings: Set<string>): void {
  for (const [i, reading] of sheets.entries()) {
    const { cells } = reading
    const sheet = wb.sheets[i]!
    fitArrays(sheet, cells.arrays)
    tieDrawings(wb, sheet, warnings)
    for (const { r, c, saved } of cells.doubtful) {
      // Functions that are younger than the format stand there as an error.
      if (sheet.getValue(r, c) instanceof XLError) wb.setValue(sheet, r, c, saved, { recalc: false })
    }
  }
  wb.recalc()
  for (const [i, reading] of sheets.entries()) finishFilter(wb.sheets[i]!, reading)
}
