// Builds the workbook of an .xls file from its stream of records: what the whole workbook has first, then one sheet
// after the other, then what needs calculated cells.
import { XLError } from '../../core/index.ts'
import { objectsOf } from '../../drawing/shape/order.ts'
import { defaultTheme } from '../../styles/themes.ts'
import { allFollow, followKnown, KNOWN_VALUES } from '../../workbook/known-sources.ts'
import { RECORD_VERSION, type SheetData, type WorkbookData } from '../../workbook/record.ts'
import type { LinkRecord, NamedStyle } from '../../workbook/records.ts'
import { internStyle } from '../../workbook/style.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { fitArrays } from '../package/array-areas.ts'
import { tieDrawings } from '../package/drawing/tying.ts'
import { bindObject } from '../package/kept/object.ts'
import { built, hideOthers, renameUnusable } from '../package/read.ts'
import type { ReadingOptions } from '../package/reading.ts'
import { KEPT_VALUES } from '../package/sheet/cells.ts'
import { type ReadTheme, readTheme, themeOf } from '../package/theme.ts'
import { BookNames } from './defined-names.ts'
import { EXCEL_95, UNKNOWN_FILE, XlsError } from './errors.ts'
import { readOwnTheme } from './exact-colors.ts'
import { finishFilter } from './filters.ts'
import { DAMAGED, finishPictures, finishStyles, type Globals, isKnownVersion, readGlobals } from './globals.ts'
import { keptLinks } from './other-workbooks.ts'
import { bookProtection } from './protection.ts'
import { RecordWalk } from './records.ts'
import { beginsSheet, placeSheets, readSheet } from './sheet.ts'
import type { SheetReading } from './sheet-reading.ts'

/**
 * Reads the stream of a workbook. `controls` has what controls of the newer kind saved. Throws an `XlsError` when there
 * is nothing to open.
 */
export async function readStream(
  stream: Uint8Array,
  controls: Uint8Array | null,
  progress: ReadingOptions['progress'],
): Promise<Workbook> {
  const walk = new RecordWalk(stream)
  if (!walk.step() || walk.type !== 0x0809) throw new XlsError(UNKNOWN_FILE)
  if (!isKnownVersion(walk)) throw new XlsError(EXCEL_95)
  const globals = readGlobals(walk)
  globals.controls = controls
  await finishPictures(globals)
  const theme = globals.ownTheme && (await readOwnTheme(globals.ownTheme))
  finishStyles(globals, theme ?? readTheme(null))
  placeSheets(stream, globals.sheets)
  for (const sheet of globals.sheets) {
    if (!sheet.kind) globals.warnings.add('Macro sheets were skipped.')
    else if (!beginsSheet(stream, sheet.start)) {
      globals.warnings.add(`The sheet "${sheet.name}" could not be read.`)
      sheet.kind = null
    }
  }
  const names = new BookNames(globals)
  const read: (SheetReading | null)[] = []
  /** Bytes that were read for sheets. Each has its own: where several lead to the same ones, the file is damaged. */
  let size = 0
  for (const [index, { kind }] of globals.sheets.entries()) {
    if (!kind || size > stream.length) {
      if (kind) globals.warnings.add(DAMAGED)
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
    size += step.value.size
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
  finishSheets(wb, sheets, globals)
  renameUnusable(wb, globals.remarks)
  wb.kept = keptLinks(globals.books)
  const styles = namedStylesOf(globals)
  if (styles.length > 0) wb.props.customStyles = styles
  const links = linksOf(globals, sheets)
  if (links.length > 0) wb.props.links = links
  followKnown(wb)
  if (globals.warnings.has(KEPT_VALUES) && allFollow(wb)) {
    globals.warnings.delete(KEPT_VALUES)
    globals.remarks.add(KNOWN_VALUES)
  }
  wb.isDamaged = globals.warnings.has(DAMAGED)
  wb.importRemarks = [...globals.remarks.difference(globals.warnings)]
  wb.importWarnings = [...globals.warnings]
  wb.importFailures = globals.warnings.failures
  return wb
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
    version: RECORD_VERSION,
    sheets,
    names: names.read(read, globals.warnings),
    calcMode: globals.calcMode,
    iterative: globals.iterative,
    props: { title: '', author: '', created: new Date().toISOString() },
    active: active && !active.hidden ? sheets.indexOf(active) : sheets.findIndex(({ hidden }) => !hidden),
    theme: ownTheme ? themeOf(ownTheme, font) : { ...theme, fonts: { ...theme.fonts, major: font, minor: font } },
  }
  const { sharing } = globals
  if (sharing) Object.assign(data.props!, { readOnlyRecommended: true, fileSharing: sharing })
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
    .map(({ number, target, sheets: names }, i) => ({
      target: target || 'Unknown workbook',
      n: i + 1,
      sheets: names,
      cells: sheets.flatMap(({ data, cells }) =>
        cells.external.filter(({ n }) => n === number).map(({ n, ...cell }) => ({ sheet: data.name, ...cell })),
      ),
    }))

/** Does what needs calculated sheets. */
function finishSheets(wb: Workbook, sheets: readonly SheetReading[], globals: Globals): void {
  for (const [i, reading] of sheets.entries()) {
    const { cells } = reading
    const sheet = wb.sheets[i]!
    fitArrays(sheet, cells.arrays)
    if (reading.hidesOthers) hideOthers(sheet, reading.shownRows)
    tieDrawings(sheet, globals)
    for (const object of objectsOf(sheet)) bindObject(object)
    for (const { r, c, saved } of cells.doubtful) {
      // Functions that are younger than the format stand there as an error.
      if (sheet.getValue(r, c) instanceof XLError) wb.setValue(sheet, r, c, saved, { recalc: false })
    }
  }
  wb.recalc()
  for (const [i, reading] of sheets.entries()) finishFilter(wb.sheets[i]!, reading)
  if (isEmptyChart(wb, sheets, wb.activeIndex)) {
    const other = wb.sheets.findIndex(({ hidden }, i) => !hidden && !isEmptyChart(wb, sheets, i))
    if (other >= 0) wb.activeIndex = other
  }
}

/** Whether a sheet was that of a chart which can't be shown: the workbook should not open with a blank page. */
const isEmptyChart = ({ sheets }: Workbook, read: readonly SheetReading[], i: number): boolean =>
  read[i]?.globals.sheets[read[i].index]?.kind === 'chart' && sheets[i]?.charts.length === 0
