// Reading delimited text into sheets: what it says is typed into the cells, except for what its columns tell to be
// text.

import { delimitedRecords } from '../../core/delimited.ts'
import { listedAmount, MAX_COLS, MAX_ROWS } from '../../core/index.ts'
import { COMMAS, NAMED_SEPARATOR, signsOf, TABS, type TextSigns, typedField } from '../../core/text-signs.ts'
import { withWholeLetters } from '../../core/texts.ts'
import { ListedColumns } from '../../edit/entries/columns.ts'
import { PhoneColumns } from '../../edit/entries/phones.ts'
import { storeListed } from '../../edit/entries/store.ts'
import { formatValue, isDateFormat, LONGEST_DATE } from '../../format/index.ts'
import type { Rect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { recalculating } from '../../workbook/recalc.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { asSheetName } from '../../workbook/sheets.ts'
import { Workbook } from '../../workbook/workbook.ts'

/** Rows whose fields decide the widths of columns. */
const MEASURED_ROWS = 200
/** Longer fields, in characters, widen their column. */
const FITTING = 9
const WIDEST = 400
/** A sheet holds no more stored cells than this; room is left for typing. */
const MOST_CELLS = 16_000_000
/** Rows between two looks at the clock. */
const ROWS_AT_ONCE = 1000
/** Milliseconds between two reports of progress. */
const REPORT_EVERY = 100

export interface TextImport {
  /** Rows written. */
  rows: number
  /** Everything found room on the sheet. */
  complete: boolean
}

/** Letters that take twice the room of others: Chinese, Japanese and Korean ones. Rarer ones count as two anyway. */
const WIDE = /[\u1100-\u115f\u2e80-\ua4cf\uac00-\ud7a3\uf900-\ufaff\uff01-\uff60\uffe0-\uffe6]/g

/**
 * Characters that a field needs room for. Numbers are never cut: one that is as long as a column shows as
 * "####". Where one date stands, longer ones may follow further down.
 */
function lengthOf({ value, sheet, r, c }: Cell, field: string): number {
  if (typeof value !== 'number') return field.length + (field.match(WIDE)?.length ?? 0)
  const { numFmt } = sheet.getStyle(r, c)
  const { length } = formatValue(isDateFormat(numFmt) ? LONGEST_DATE : value, numFmt).text
  return Math.max(field.length, length === FITTING ? FITTING + 1 : length)
}

function widenColumns(sheet: Sheet, c0: number, longest: readonly number[]): void {
  for (const [i, length] of longest.entries()) {
    if (length > FITTING) sheet.colWidths.set(c0 + i, Math.min(WIDEST, Math.round(length * 7.2 + 10)))
  }
}

/** A field as it is typed here, whatever decimal sign its text has; null for one that stays a text. */
const typedHere = (field: string, { decimal }: TextSigns): string | null =>
  decimal === '.' ? listedAmount(field) : typedField(field, decimal)

interface TextColumns {
  columns: ListedColumns
  phones: PhoneColumns
}

/** What the columns of a delimited text tell of its fields, with pauses between rows. */
export function* columnsOfText(text: string, signs: TextSigns): Generator<number, TextColumns, void> {
  const columns = new ListedColumns(signs.decimal === ',')
  const phones = new PhoneColumns()
  let seen = 0
  for (const record of delimitedRecords(text, signs.separator)) {
    for (const [i, field] of record.entries()) {
      const typed = typedHere(field, signs)
      columns.add(i, typed ?? '')
      phones.add(i, field, typed)
    }
    if (++seen % ROWS_AT_ONCE === 0) yield 0
  }
  return { columns, phones }
}

/**
 * Writes delimited text into a sheet from a cell on, without recalculation. It pauses between rows and
 * tells the share that is done, so that the caller can let the window paint.
 */
function* typing(
  wb: Workbook,
  sheet: Sheet,
  source: string,
  signs: TextSigns,
  r0: number,
  c0: number,
): Generator<number, TextImport, void> {
  const text = withWholeLetters(source)
  const { columns, phones } = yield* columnsOfText(text, signs)
  const longest: number[] = []
  const width = MAX_COLS - c0
  let complete = true
  let rows = 0
  let read = 0
  for (const record of delimitedRecords(text, signs.separator)) {
    const r = r0 + rows
    const isFull = r >= MAX_ROWS || sheet.cells.size > MOST_CELLS
    for (const [i, field] of record.entries()) {
      read += field.length + 1
      if (field === '') continue
      if (isFull || i >= width) {
        complete = false
        break
      }
      const typed = phones.has(i) ? null : typedHere(field, signs)
      const cell = storeListed(sheet, r, c0 + i, field, typed === null ? null : columns.typed(i, typed))
      if (rows < MEASURED_ROWS) longest[i] = Math.max(longest[i] ?? 0, lengthOf(cell, field))
    }
    if (isFull) {
      if (complete) continue
      break
    }
    rows++
    if (rows % ROWS_AT_ONCE === 0) yield Math.min(1, read / text.length)
  }
  widenColumns(sheet, c0, longest)
  return { rows, complete }
}

/** The cells that a text fills from a cell on. */
export function areaOfText(text: string, { separator }: TextSigns, r: number, c: number): Rect {
  let [rows, cols] = [0, 0]
  for (const { length } of delimitedRecords(text, separator)) {
    cols = Math.max(cols, length)
    if (r + ++rows >= MAX_ROWS) break
  }
  return { r1: r, c1: c, r2: Math.max(r, r + rows - 1), c2: Math.min(MAX_COLS - 1, Math.max(c, c + cols - 1)) }
}

/** Writes delimited text into a sheet, its first field into the given cell, with one recalculation. */
export function typeText(wb: Workbook, sheet: Sheet, text: string, signs: TextSigns, r0 = 0, c0 = 0): TextImport {
  return wb.batch(() => {
    const steps = typing(wb, sheet, text, signs, r0, c0)
    for (;;) {
      const step = steps.next()
      if (step.done) return step.value
    }
  })
}

/** Texts hold no such characters; pictures, archives and programs do, near their beginning. */
export const looksBinary = (text: string): boolean => text.slice(0, 100_000).includes('\0')
export const NO_TEXT = 'The file holds neither a workbook nor text.'

/**
 * The signs of a text file, and its text without a first line that only names the separator; `isCsv` says that its name
 * promises commas.
 */
export function partsOfFile(whole: string, isCsv: boolean): { head: string; text: string; signs: TextSigns } {
  const [head = '', separator] = NAMED_SEPARATOR.exec(whole) ?? []
  const text = whole.slice(head.length)
  const signs = signsOf(text, isCsv || !text.includes('\t') ? COMMAS : TABS)
  return { head, text, signs: separator === undefined ? signs : { ...signs, separator } }
}

/** A name for the sheet of a text: that of its file, as far as sheets can be called that. */
const sheetNameFor = (title: string): string => asSheetName(withWholeLetters(title), '_') || 'Sheet1'

/**
 * A workbook of one sheet that holds a text. `report` is told the share that is done, and waited for; from 1 on, the
 * formulas are calculated.
 */
export async function workbookOfText(
  text: string,
  signs: TextSigns,
  title: string,
  report?: (done: number) => Promise<void> | undefined,
): Promise<{ wb: Workbook; complete: boolean }> {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.renameSheet(sheet, sheetNameFor(title))
  const steps = typing(wb, sheet, text, signs, 0, 0)
  let reported = Date.now()
  for (;;) {
    const step = steps.next()
    if (step.done) {
      if (wb._extraDirty.size === 0) wb.recalc()
      else for (const _ of recalculating(wb, false)) await report?.(1)
      return { wb, complete: step.value.complete }
    }
    if (!report || Date.now() - reported < REPORT_EVERY) continue
    await report(step.value)
    reported = Date.now()
  }
}
