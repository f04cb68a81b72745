// Opens a workbook package: the shared tables first, then one sheet after the other, then the workbook
// built from them. A feature that can't be carried costs a warning, never the file.
import { MAX_ROWS } from '../../core/index.ts'
import { pause } from '../../core/platform.ts'
import { Warnings } from '../../core/warnings.ts'
import { kid, parse, type XmlNode } from '../../core/xml.ts'
import { objectsOf } from '../../drawing/shape/order.ts'
import { unname } from '../../edit/blocks/tables.ts'
import { isFilled } from '../../edit/room.ts'
import { emptyRecord } from '../../edit/tables/calculated.ts'
import { waitOnlyForMacros } from '../../macros/calls/kept.ts'
import { takeMacros } from '../../macros/project/read.ts'
import { dataR1, dataR2 } from '../../tables/index.ts'
import type { Node, Table } from '../../types.ts'
import { allFollow, followKnown, KNOWN_VALUES } from '../../workbook/known-sources.ts'
import { labelFromProps } from '../../workbook/labels.ts'
import { deserializing, RECORD_VERSION, type SheetData, type WorkbookData } from '../../workbook/record.ts'
import type { RowSet } from '../../workbook/row-set.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { asSheetName, renameSheets } from '../../workbook/sheets.ts'
import { tieAllToArrays } from '../../workbook/spilled-references.ts'
import { writeHeader } from '../../workbook/table-operations.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { fitArrays, inheritFormats } from './array-areas.ts'
import type { UnpackBeside } from './arriving-part.ts'
import { tieDrawings } from './drawing/tying.ts'
import { BOOK_FEATURES } from './features.ts'
import { bindChart, tieToPivots } from './kept/chart.ts'
import { bindObject } from './kept/object.ts'
import { type PackageParts, partsOf } from './opened-parts.ts'
import { isOwnPackage, PROPERTY_PARTS, readAppProperties, readCoreProperties, readCustomProps } from './properties.ts'
import {
  type BookReading,
  isOn,
  type PackageReading,
  type ReadingOptions,
  type ReadingProgress,
  type Relationships,
  relationshipOf,
} from './reading.ts'
import { KEPT_VALUES } from './sheet/cells.ts'
import { readChartSheet } from './sheet/chart-sheet.ts'
import { keepErrors } from './sheet/errors.ts'
import { type ReadSheet, readSheet } from './sheet/read.ts'
import { readStrings } from './strings.ts'
import { colorResolver, readStyles } from './styles/read.ts'
import { drawingColors, readTheme, themeOf } from './theme.ts'
import {
  AS_SHOWN,
  activeSheet,
  calculationOf,
  externalLinks,
  fileSharing,
  NameReader,
  type SheetEntry,
  sheetEntries,
  workbookProtection,
} from './workbook-part.ts'

/** Tables without which cells lose their texts or formats. */
const TABLES = [
  ['sharedStrings', 'the texts of its cells'],
  ['styles', 'the formats of its cells'],
] as const

/** Says what is wrong with a damaged file, and that it stays as it is. */
function damageSentence(damage: ReadonlySet<string>): string {
  const [first, ...others] = damage
  const more = others.length > 0 ? `, and ${others.length} more ${others.length > 1 ? 'faults' : 'fault'}` : ''
  return `This file is damaged: ${first}${more}. Quintabel opened what it could read as a new workbook, in which some numbers and texts may be wrong: when you save, your file is not changed.`
}

/** Reads the sheets of a package in their order, with null in the place of one that can't be read. */
async function readSheets(
  book: PackageReading,
  entries: readonly SheetEntry[],
  names: NameReader,
  partOf: PackageParts['sheet'],
  progress: ReadingOptions['progress'],
): Promise<(ReadSheet | null)[]> {
  const read: (ReadSheet | null)[] = []
  const { taken } = book
  for (const [i, { name, sheetId, state, path, chartPath, isOther }] of entries.entries()) {
    if (isOther) book.warnings.add('Dialog sheets and macro sheets were skipped.')
    const chartSheet = chartPath === null ? null : readChartSheet(book, chartPath, name, sheetId)
    if (chartSheet) {
      if (state !== 'visible') chartSheet.data.hidden = true
      read.push(chartSheet)
      continue
    }
    const bytes = path === null ? null : partOf(path)
    if (path === null || !bytes || taken.has(path)) {
      if (!isOther) book.damage.add(`its sheet "${name}" is missing`)
      read.push(null)
      continue
    }
    taken.add(path)
    const report = progress && ((done: number) => progress({ sheet: i + 1, sheets: entries.length, done }))
    const sheet = await readSheet({ name, bytes, sheetId, path, names: names.lookup, progress: report }, book)
    if (state !== 'visible') sheet.data.hidden = true
    if (state === 'veryHidden') sheet.data.veryHidden = true
    read.push(sheet)
  }
  return read
}

/** Has every feature of workbooks read what the package holds of it. */
async function readFeatures(book: BookReading): Promise<void> {
  for (const feature of BOOK_FEATURES) {
    try {
      await feature.read?.(book)
    } catch (failure) {
      book.warnings.add('Some filters, views or PivotTables could not be read and were left out.', failure)
    }
  }
}

/** Reads a package. Throws a sentence for the user when it is no workbook that can be opened. */
export async function readXlsx(
  bytes: Uint8Array | ArrayBuffer,
  { progress, unpackBeside }: ReadingOptions = {},
): Promise<Workbook> {
  const wb = unpackBeside && (await readWhileUnpacking(bytes, unpackBeside, progress))
  return wb || readParts(await partsOf(bytes), progress)
}

/** Reads a package while its large worksheets are unpacked; null when that must be done beforehand. */
async function readWhileUnpacking(
  bytes: Uint8Array | ArrayBuffer,
  unpackBeside: UnpackBeside,
  progress: ReadingOptions['progress'],
): Promise<Workbook | null> {
  const parts = await partsOf(bytes, unpackBeside).catch(() => null)
  if (!parts) return null
  let isGivenUp = false
  const report = async (done: ReadingProgress): Promise<void> => {
    try {
      await progress?.(done)
    } catch (failure) {
      isGivenUp = true
      throw failure
    }
  }
  try {
    return await readParts(parts, progress && report)
  } catch (failure) {
    if (isGivenUp || (await parts.areSheetsSound())) throw failure
    return null
  }
}

async function readParts(parts: PackageParts, progress: ReadingOptions['progress']): Promise<Workbook> {
  const { get, relsOf, damage } = parts
  const path = relationshipOf(relsOf(''), 'officeDocument')?.target ?? 'xl/workbook.xml'
  const text = get(path)
  if (text === null) throw new Error('This file is not an Excel workbook.')
  const part = parse(text)
  const rels = relsOf(path)
  const textOfKind = (kind: string): string | null => {
    const target = relationshipOf(rels, kind)?.target
    return target === undefined ? null : get(target)
  }
  for (const [kind, what] of TABLES) {
    if (relationshipOf(rels, kind) && textOfKind(kind) === null) damage.add(`${what} are missing`)
  }

  const theme = readTheme(textOfKind('theme'))
  const color = colorResolver(theme.colors)
  const strings = readStrings(textOfKind('sharedStrings'))
  const book: PackageReading = {
    ...parts,
    sst: strings.texts,
    formatted: strings.formatted,
    readings: strings.readings,
    st: readStyles(textOfKind('styles') ?? get('xl/styles.xml'), color),
    color,
    date1904: isOn(kid(part, 'workbookPr')?.attrs.get('date1904')),
    themeMap: drawingColors(theme),
    warnings: new Warnings(),
    remarks: new Set(),
    taken: new Set(),
    extLinks: [],
  }

  const entries = sheetEntries(part, rels)
  const names = new NameReader(part, entries)
  const read = await readSheets(book, entries, names, parts.sheet, progress)
  if (!(await parts.areSheetsSound())) throw new Error('This file is damaged.')
  parts.releaseSheets()
  const sheets = read.filter(sheet => sheet !== null)
  if (sheets.length === 0) throw new Error('The workbook has no worksheets Quintabel can open.')

  const data = recordOf(
    part,
    book,
    read.map(sheet => sheet?.data ?? null),
  )
  data.theme = themeOf(theme, book.st.defaultFont.name)
  data.names = names.read(data.sheets)
  const label = readCustomProperties(book, data)
  await progress?.({ phase: 'calc' })
  const wb = await built(data, progress)
  wb.sensitivity = label
  finishSheets(wb, sheets, book)
  if (isOwnPackage(book)) {
    wb.sheets.forEach(inheritFormats)
    const size = book.st.xfs[0]?.size
    const font = commonFont(wb)
    if (font || size) wb.ownFont = { ...(font && { font }), ...(size && { size }) }
  }
  renameUnusable(wb, book.remarks)

  if (book.st.namedStyles.length > 0) wb.props.customStyles = book.st.namedStyles
  const links = externalLinks(part, rels, book, parse)
  if (links) wb.props.links = links
  readMacros(wb, book, rels)
  // Who opens the file of another program may not know that its data tables wait.
  if (isOwnPackage(book) && calculationOf(part).isWithoutTables) wb.calcModeDetail = 'semi'
  if (book.remarks.has(KEPT_VALUES) && waitOnlyForMacros(wb)) book.remarks.delete(KEPT_VALUES)
  const extras = sheets.map(({ extra }) => extra)
  await readFeatures({ ...book, wb, record: data, part, rels, extras, viewNames: names.viewNames })
  tieToPivots(wb)
  tieAllToArrays(wb)
  followKnown(wb)
  if (book.remarks.has(KEPT_VALUES) && allFollow(wb)) {
    book.remarks.delete(KEPT_VALUES)
    book.remarks.add(KNOWN_VALUES)
  }
  wb.isDamaged = damage.size > 0
  wb.importWarnings = [...(wb.isDamaged ? [damageSentence(damage)] : []), ...book.warnings]
  wb.importRemarks = [...book.remarks]
  wb.importFailures = book.warnings.failures
  return wb
}

/** Builds the workbook; with a progress report the window may paint meanwhile. */
export async function built(data: WorkbookData, progress: ReadingOptions['progress']): Promise<Workbook> {
  const steps = deserializing(data)
  let step = steps.next()
  while (!step.done) {
    if (progress) await (step.value < 1 ? pause() : progress({ phase: 'calc' }))
    step = steps.next()
  }
  return step.value
}

/** The font of every sheet's own format: files name it there, not as that of the workbook. */
function commonFont({ sheets }: Workbook): string | undefined {
  const [font, ...others] = new Set(sheets.map(({ allStyle }) => allStyle?.font))
  return others.length === 0 ? font : undefined
}

/** The saved record of the workbook, as far as the workbook part tells it. */
function recordOf(part: XmlNode, book: PackageReading, read: readonly (SheetData | null)[]): WorkbookData {
  const sheets = read.filter(sheet => sheet !== null)
  if (sheets.every(({ hidden }) => hidden)) sheets[0]!.hidden = false
  const { calcMode, iterative, fullCalcOnLoad, isAsShown } = calculationOf(part)
  if (isAsShown) book.warnings.add(AS_SHOWN)
  const props = {
    ...readCoreProperties(book.get(PROPERTY_PARTS.core)),
    ...readAppProperties(book.get(PROPERTY_PARTS.app)),
  }
  const sharing = fileSharing(part)
  if (sharing) Object.assign(props, { readOnlyRecommended: true, fileSharing: sharing })
  const data: WorkbookData = {
    app: 'Quintabel',
    version: RECORD_VERSION,
    sheets,
    calcMode,
    iterative,
    props,
    active: activeSheet(part, read),
    // Results that are dates count from 1904 in some files: those are computed.
    useCached: !book.date1904 && (isOwnPackage(book) || !fullCalcOnLoad),
  }
  const protection = workbookProtection(part)
  const codeName = kid(part, 'workbookPr')?.attrs.get('codeName')
  if (protection) data.protection = protection
  if (codeName) data.codeName = codeName
  return data
}

/** Takes over the custom properties; gives the sensitivity label among them. */
function readCustomProperties({ get, warnings }: PackageReading, data: WorkbookData): Workbook['sensitivity'] {
  try {
    const text = get(PROPERTY_PARTS.custom)
    const custom = text === null ? [] : readCustomProps(parse(text))
    if (custom.length === 0) return null
    data.props!.custom = custom
    return labelFromProps(custom)
  } catch (failure) {
    warnings.add("The file's custom properties couldn't be read.", failure)
    return null
  }
}

function readMacros(wb: Workbook, { getBin, warnings }: PackageReading, rels: Relationships): void {
  const path = relationshipOf(rels, 'vbaProject')?.target
  const raw = path === undefined ? null : getBin(path)
  if (raw) takeMacros(wb, raw, warnings)
}

// ---- what only the whole workbook knows ----

/** Has a table without records calculate the first one, as its columns say. Other programs leave that row blank. */
function beginTable(sheet: Sheet, table: Table, formulas: readonly (Node | null)[]): void {
  const r = dataR1(table)
  if (r !== dataR2(table) || formulas.every(tree => tree === null) || isFilled(sheet, { ...table, r1: r, r2: r }))
    return
  emptyRecord(sheet, table, r, formulas)
  for (let c = table.c1; c <= table.c2; c++) unname(table, sheet.getCell(r, c))
}

/** Ties the parts of the workbook together once all sheets are there. */
function finishSheets(wb: Workbook, sheets: readonly ReadSheet[], book: PackageReading): void {
  for (const [i, { arrays, shownRows, extra }] of sheets.entries()) {
    const sheet = wb.sheets[i]!
    for (const [at, table] of sheet.tables.entries()) beginTable(sheet, table, extra.tables[at]?.formulas ?? [])
    if (arrays.length > 0) fitArrays(sheet, arrays)
    if (shownRows) hideOthers(sheet, shownRows)
  }
  for (const sheet of wb.sheets) {
    tieDrawings(sheet, book)
    for (const chart of sheet.charts) bindChart(sheet, chart)
    for (const object of objectsOf(sheet)) bindObject(object)
    for (const { header, columns, r1, c1 } of sheet.tables) {
      // Some programs keep a year as a number there; others then take the table for damage.
      for (const [i, { name }] of header ? columns.entries() : []) {
        if (/^(?:number|boolean)$/.test(typeof sheet.getValue(r1, c1 + i))) writeHeader(sheet, r1, c1 + i, name)
      }
    }
  }
  wb.recalc()
  for (const [i, { data }] of sheets.entries()) if (data.block) keepErrors(wb.sheets[i]!, data.block)
}

/** Some programs allow sheet names that others, this one included, take for damage. Formulas follow the new name. */
export function renameUnusable(wb: Workbook, remarks: Set<string>): void {
  const taken = new Set(wb.sheets.map(({ name }) => name.toLowerCase()))
  const names = new Map<Sheet, string>()
  /** The number that the next sheet of a name gets. */
  const next = new Map<string, number>()
  for (const sheet of wb.sheets) {
    const { name } = sheet
    if (wb.validSheetName(name) === null) continue
    const cleaned = asSheetName(name, '_') || 'Sheet'
    let usable = cleaned
    let n = next.get(cleaned) ?? 2
    while (taken.has(usable.toLowerCase())) usable = `${cleaned.slice(0, 24)} (${n++})`
    next.set(cleaned, n)
    taken.add(usable.toLowerCase())
    names.set(sheet, usable)
    remarks.add(`The sheet "${name}" is called "${usable}" now: other programs can't open a longer or special name.`)
  }
  if (names.size > 0) renameSheets(wb, names)
}

/** Hides all rows but these. */
export function hideOthers(sheet: Sheet, { runs }: RowSet): void {
  let from = 0
  for (let i = 0; i < runs.length; i += 2) {
    if (runs[i]! > from) sheet.hiddenRows.add(from, runs[i]! - 1)
    from = runs[i + 1]!
  }
  if (from < MAX_ROWS) sheet.hiddenRows.add(from, MAX_ROWS - 1)
  sheet.wb.rowsHiddenChanged(sheet)
}
