// The sheets that reports of Solver stand on: a heading, tables from column B on, and cells called by what stands
// beside and above them. A new sheet takes each report, so that nothing is written over.
import { isErr } from '../../core/index.ts'
import type { Borders, CellValue } from '../../types.ts'
import { formatFor } from '../../workbook/formats-of-cells.ts'
import { pageSetupOf } from '../../workbook/page-setup.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { ModelCell } from './problem.ts'
import { BIG } from './sensitivity.ts'

export type ReportKind = 'Answer' | 'Sensitivity' | 'Limits' | 'Population'

/** Where a report stands and what its heading says. */
export interface ReportPlace {
  /** Of the file, as the window's title has it. */
  fileName: string
  now: Date
}

/** The nearest text in a direction. */
function textFrom({ sheet, r, c }: ModelCell, dr: number, dc: number): string {
  for (let row = r + dr, col = c + dc; row >= 0 && col >= 0; row += dr, col += dc) {
    const value = sheet.getValue(row, col)
    if (typeof value === 'string' && value.trim() !== '') return value.trim()
  }
  return ''
}

/** What a cell is called in reports: the text to its left and the one above it. */
export const nameOf = (cell: ModelCell): string =>
  [textFrom(cell, 0, -1), textFrom(cell, -1, 0)].filter(Boolean).join(' ')

const formatOf = ({ sheet, r, c }: ModelCell): string | undefined => sheet.getStyle(r, c).numFmt

const two = (value: number): string => String(value).padStart(2, '0')

/** A moment as 3/7/2025 2:05:09 PM. */
function momentText(at: Date): string {
  const hours = at.getHours()
  const time = `${hours % 12 || 12}:${two(at.getMinutes())}:${two(at.getSeconds())} ${hours < 12 ? 'AM' : 'PM'}`
  return `${at.getMonth() + 1}/${at.getDate()}/${at.getFullYear()} ${time}`
}

function freeName({ wb }: Sheet, kind: ReportKind): string {
  const taken = new Set(wb.sheets.map(({ name }) => name.toLowerCase()))
  for (let k = 1; ; k++) {
    const name = `${kind} Report ${k}`
    if (!taken.has(name.toLowerCase())) return name
  }
}

/** Pixels that a letter takes at most, and what columns may grow to for their texts. */
const LETTER = 7
const WIDEST = 320
const WIDTHS = [24, 70, 150]

/** Headings above texts; the others stand over numbers. */
const OF_TEXTS = new Set(['Cell', 'Name', 'Variable Cell', 'Objective Cell', 'Formula', 'Status', 'Integer'])

/** Writes one report, row by row. */
export class ReportWriter {
  readonly sheet: Sheet
  private r = 0

  constructor(sheet: Sheet) {
    this.sheet = sheet
  }

  /** Goes on in a row, counted from 1. */
  at(row: number): this {
    this.r = row - 1
    return this
  }
  skip(rows: number): this {
    this.r += rows
    return this
  }
  /** A line of text in column A. */
  line(text: string, indent = 0): this {
    this.put(this.r, 0, text)
    if (indent > 0) this.sheet.wb.setStyle(this.sheet, this.r, 0, { indent })
    return this.skip(1)
  }
  /** Headings from column B on. */
  headings(...texts: string[]): this {
    const { wb } = this.sheet
    for (const [i, text] of texts.entries()) {
      this.put(this.r, i + 1, text)
      const hAlign = OF_TEXTS.has(text) ? null : 'right'
      const borders: Borders = { b: { style: 'thin', color: '#000000' } }
      wb.setStyle(this.sheet, this.r, i + 1, { italic: true, hAlign, borders })
    }
    return this.skip(1)
  }
  /** Values from column B on; a cell after a value lends its number format. */
  row(...values: (CellValue | readonly [CellValue, ModelCell])[]): this {
    for (const [i, value] of values.entries()) {
      if (Array.isArray(value)) this.put(this.r, i + 1, value[0], formatFor(formatOf(value[1]), [value[0]]))
      else this.put(this.r, i + 1, value as CellValue)
    }
    return this.skip(1)
  }

  private put(r: number, c: number, value: CellValue, numFmt?: string): void {
    if (value === null || value === '') return
    const { sheet } = this
    const written = typeof value === 'number' ? readable(value) : value
    sheet.wb.setValue(sheet, r, c, written, { keepFormat: true })
    if (numFmt !== undefined && numFmt !== '@') sheet.wb.setStyle(sheet, r, c, { numFmt })
    if (typeof value !== 'string' || c === 0) return
    const width = Math.min(WIDEST, value.length * LETTER + 20)
    if (width > (sheet.colWidths.get(c) ?? 0)) sheet.colWidths.set(c, width)
  }
}

/** Numbers with 12 digits; what has no end is shown as 1E+30. */
function readable(value: number): number {
  if (Number.isFinite(value)) return Number(value.toPrecision(12))
  return value > 0 ? BIG : -BIG
}

/** Whether both sides of a constraint are numbers. */
export const isNumber = (value: CellValue): value is number =>
  typeof value === 'number' && Number.isFinite(value) && !isErr(value)

/** Puts a new report in front of the model's sheet and has it filled. */
export function addReport(
  sheet: Sheet,
  kind: ReportKind,
  { fileName, now }: ReportPlace,
  columns: number,
  fill: (writer: ReportWriter) => void,
): Sheet {
  const { wb } = sheet
  const report = wb.addSheet(freeName(sheet, kind), wb.sheets.indexOf(sheet))
  for (let c = 0; c < columns; c++) report.colWidths.set(c, WIDTHS[c] ?? 100)
  report.showGrid = false
  const setup = pageSetupOf(report)
  report.pageSetup = { ...setup, landscape: columns > 7, fitWide: 1 }
  const writer = new ReportWriter(report)
  writer.line(`Quintabel ${kind} Report`)
  writer.line(`Worksheet: [${fileName}]${sheet.name}`)
  writer.line(`Report Created: ${momentText(now)}`)
  fill(writer)
  return report
}
