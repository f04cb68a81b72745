// Reads one worksheet part. Its rows may be a hundred megabytes: they are read a piece at a time, and
// the rest of the part as one tree.

import { xmlText } from '../../../core/platform.ts'
import { kid, parse, readableXml } from '../../../core/xml.ts'
import type { SheetData } from '../../../workbook/record.ts'
import type { RowSet } from '../../../workbook/row-set.ts'
import { SHEET_FEATURES } from '../features.ts'
import type { NameLookup } from '../formula.ts'
import { isOn, type PackageReading, type SheetExtras } from '../reading.ts'
import { decodeRange } from '../references.ts'
import { usualForm } from '../usual-form.ts'
import { type ArrayFormula, CellReader } from './cells.ts'
import { findSheetData, rowTexts, scanRows } from './scan.ts'
import { readColumns, readDefaultSizes } from './sizes.ts'

/** Rows between two reports of progress, at which the window paints. */
const ROWS_A_REPORT = 4096

export interface SheetSource {
  name: string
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

/** Reads a worksheet with all features. */
export async function readSheet(bytes: Uint8Array, book: PackageReading, source: SheetSource): Promise<ReadSheet> {
  const rows = findSheetData(bytes)
  const text = rows ? xmlText(bytes.subarray(0, rows.start)) + xmlText(bytes.subarray(rows.end)) : xmlText(bytes)
  const whole = usualForm(book.damage.size > 0 ? readableXml(text) : text)
  const part = parse(whole)
  const data: SheetData = emptySheet(source.name)
  readDefaultSizes(part, data, book.st.digit)
  const context = { ...book, names: source.names }
  const cells = new CellReader(data, context, isOn(kid(part, 'sheetFormatPr')?.attrs.get('zeroHeight')))
  const base = book.st.xfs[0]
  if (base) data.allStyle = base
  readColumns(part, data, book.st.digit, cells.styleAt, cells.usualAt)
  cells.startRows()
  if (rows) {
    const last = decodeRange(kid(part, 'dimension')?.attrs.get('ref') ?? '')?.r2
    const done = (): number => (last === undefined ? 0 : Math.min(1, (cells.lastRow + 1) / (last + 1)))
    let reportAt = ROWS_A_REPORT
    for (const piece of rowTexts(bytes, rows.start, rows.end)) {
      for (let at = 0; at >= 0; ) {
        try {
          at = scanRows(piece, at, cells, reportAt - cells.rows)
        } catch (failure) {
          if (book.damage.size === 0) throw failure
          break
        }
        if (cells.rows < reportAt) continue
        reportAt += ROWS_A_REPORT
        await source.progress?.(done())
      }
    }
  }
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
      await read?.({ ...book, name: source.name, part, source: whole, rels, data, extra })
    } catch (failure) {
      // A damaged note or picture must not keep the cells from opening.
      book.warnings.add(`Something on the sheet "${source.name}" could not be read and was left out.`, failure)
    }
  }
  cells.bindTables()
  return { data, extra, arrays: cells.arrays, shownRows: cells.shownRows }
}
