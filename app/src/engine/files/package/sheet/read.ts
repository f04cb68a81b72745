// Reads one worksheet part. Its rows may be a hundred megabytes: they are read a piece at a time, and
// the rest of the part as one tree. The rows of a part that is still arriving are read as they come: what stands
// behind them is then known last.

import { utf8Part, xmlText } from '../../../core/platform.ts'
import { kid, parse, readableXml, type XmlNode } from '../../../core/xml.ts'
import type { SheetData } from '../../../workbook/record.ts'
import type { RowSet } from '../../../workbook/row-set.ts'
import type { ArrivingPart } from '../arriving-part.ts'
import { SHEET_FEATURES } from '../features.ts'
import type { NameLookup } from '../formula.ts'
import { isOn, type PackageReading, type SheetExtras } from '../reading.ts'
import { decodeRange } from '../references.ts'
import { usualForm } from '../usual-form.ts'
import { type ArrayFormula, CellReader } from './cells.ts'
import { arrivingRows, findSheetData, rowTexts, scanRows } from './scan.ts'
import { readColumns, readDefaultSizes } from './sizes.ts'

/** Rows between two reports of progress, at which the window paints. */
const ROWS_A_REPORT = 4096

export interface SheetSource {
  name: string
  bytes: ArrivingPart
  path: string
  sheetId: string
  /** Told the part of the sheet that is read, from 0 to 1; awaited. */
  progress?: ((done: number) => unknown) | undefined
  names: NameLookup
}

export interface ReadSheet {
  data: SheetData
  extra: SheetExtras
  arrays: ArrayFormula[]
  /** The only rows that show, where the file hides all others at once; null where it doesn't. */
  shownRows: RowSet | null
}

/** The record of a sheet of which nothing was read yet. */
export const emptySheet = (name: string): SheetData => ({
  name,
  cells: [],
  styles: [],
  colWidths: [],
  rowHeights: [],
  hiddenRows: [],
  hiddenCols: [],
  colStyles: [],
  rowStyles: [],
  merges: [],
  comments: [],
  condFormats: [],
  validations: [],
  links: [],
  freeze: { rows: 0, cols: 0 },
  showGrid: true,
  showHeadings: true,
  zoom: 100,
})

/** A worksheet without its rows: its text, and that as a tree. */
interface Around {
  text: string
  part: XmlNode
}

function readAround(bytes: Uint8Array, rows: ReturnType<typeof findSheetData>, isDamaged: boolean): Around {
  const own = rows ? xmlText(bytes.subarray(0, rows.start)) + xmlText(bytes.subarray(rows.end)) : xmlText(bytes)
  const text = usualForm(isDamaged ? readableXml(own) : own)
  return { text, part: parse(text) }
}

/** Bytes in which the rows of a worksheet nearly always begin. */
const HEAD = 2 ** 16

/** What stands in front of the rows, and where they begin; null when they can't be read as they come. */
async function readHead(arriving: ArrivingPart): Promise<(Around & { start: number }) | null> {
  await arriving.first(HEAD)
  const { bytes } = arriving
  const start = findSheetData(bytes.subarray(0, HEAD))?.start
  if (start === undefined) return null
  try {
    return { ...readAround(bytes, { start, end: bytes.length }, false), start }
  } catch {
    return null
  }
}

/** The elements that say something about the rows. */
const SAY_OF_ROWS = ['sheetFormatPr', 'cols', 'dimension']

const isSame = (a: XmlNode | undefined, b: XmlNode | undefined): boolean =>
  a?.name === b?.name &&
  a?.attrs.size === b?.attrs.size &&
  a?.children.length === b?.children.length &&
  (a?.attrs.entries().every(([name, value]) => b?.attrs.get(name) === value) ?? true) &&
  (a?.children.every((child, i) => isSame(child, b?.children[i])) ?? true)

/** Reads texts of whole rows, and tells now and then how far it is. */
function rowReader(
  cells: CellReader,
  { progress }: SheetSource,
  part: XmlNode,
  damage: ReadonlySet<string>,
): (rows: string) => Promise<void> {
  const last = decodeRange(kid(part, 'dimension')?.attrs.get('ref') ?? '')?.r2
  const done = (): number => (last === undefined ? 0 : Math.min(1, (cells.lastRow + 1) / (last + 1)))
  let reportAt = ROWS_A_REPORT
  return async rows => {
    for (let at = 0; at >= 0; ) {
      try {
        at = scanRows(rows, at, cells, reportAt - cells.rows)
      } catch (failure) {
        if (damage.size === 0) throw failure
        return
      }
      if (cells.rows < reportAt) continue
      reportAt += ROWS_A_REPORT
      await progress?.(done())
    }
  }
}

/** Reads a worksheet with all features. */
export async function readSheet(source: SheetSource, book: PackageReading): Promise<ReadSheet> {
  const { bytes: arriving } = source
  const head = arriving.isWhole || book.damage.size > 0 ? null : await readHead(arriving)
  if (!head) await arriving.whole()
  const bytes = head ? arriving.bytes : utf8Part(arriving.bytes)
  let rows = head ? null : findSheetData(bytes)
  let around: Around = head ?? readAround(bytes, rows, book.damage.size > 0)

  const data: SheetData = emptySheet(source.name)
  readDefaultSizes(around.part, data, book.st.digit)
  const context = { ...book, names: source.names }
  const cells = new CellReader(data, context, isOn(kid(around.part, 'sheetFormatPr')?.attrs.get('zeroHeight')))
  const base = book.st.xfs[0]
  if (base) data.allStyle = base
  readColumns(around.part, data, book.st.digit, cells.styleAt, cells.usualAt)
  cells.startRows()

  const readRows = rowReader(cells, source, around.part, book.damage)
  let from = rows?.start ?? 0
  if (head) {
    from = head.start
    for (let next = await arrivingRows(arriving, from); next; next = await arrivingRows(arriving, from)) {
      await readRows(next.text)
      from = next.end
    }
    await arriving.whole()
    rows = findSheetData(bytes)
    around = readAround(bytes, rows, false)
    const { part } = around
    if (!SAY_OF_ROWS.every(name => isSame(kid(head.part, name), kid(part, name)))) throw arriving.spoil()
  }
  if (rows) for (const text of rowTexts(bytes, from, rows.end)) await readRows(text)
  cells.finish()

  const rels = book.relsOf(source.path)
  const targets = (kind: string): string[] => [
    ...new Set([...rels.values()].filter(({ type }) => type.endsWith(`/${kind}`)).map(({ target }) => target)),
  ]
  const extra: SheetExtras = {
    sheetId: source.sheetId,
    pivots: targets('pivotTable'),
    slicerParts: targets('slicer'),
    timelineParts: targets('timeline'),
    tables: [],
  }
  for (const { read } of SHEET_FEATURES) {
    try {
      await read?.({ ...book, name: source.name, part: around.part, source: around.text, rels, data, extra })
    } catch (failure) {
      // A damaged note or picture must not keep the cells from opening.
      book.warnings.add(`Something on the sheet "${source.name}" could not be read and was left out.`, failure)
    }
  }
  cells.bindTables()
  return { data, extra, arrays: cells.arrays, shownRows: cells.shownRows }
}
