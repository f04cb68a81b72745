// Puts the results of a tool onto a sheet: values, formulas and formats. Asks nothing; the caller has made sure that
// the place is free or may be overwritten.
import { isErr } from '../../core/index.ts'
import { areaAt, overlaps } from '../../core/rects.ts'
import { unmergeWhere, WITHOUT_RECALC } from '../../edit/blocks/index.ts'
import { formatValue, TEXT_FORMAT } from '../../format/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { Rect } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { COLUMNS, type Entry, type FormulaCell, HEADER_LINE, Out, ROWS } from './out.ts'

const isFormula = (entry: Entry | undefined): entry is FormulaCell =>
  typeof entry === 'object' && entry !== null && !isErr(entry)

/** The cells that results take from their first cell on. */
export const areaOfOut = (row: number, col: number, { h, w }: Out): Rect =>
  areaAt({ r: row, c: col }, Math.max(1, h), Math.max(1, w))

/** Blank rows that lie between two tables of a result at most. */
const MOST_BETWEEN = 3

/**
 * The cells that results take, with those that go on below and beside them of an earlier, larger result: it has the same
 * first headings in the same row, and as many tables.
 */
export function areaToReplace(sheet: Sheet, row: number, col: number, out: Out): Rect {
  const area = areaOfOut(row, col, out)
  const headings = new Set([...out.st].flatMap(([key, { borders }]) => (borders?.t ? Number.parseInt(key, 10) : [])))
  const first = Math.min(...headings)
  const top = row + first
  const isRepeated = out.cells[first]?.every((entry, c) => entry === null || sheet.getValue(top, col + c) === entry)
  if (!isRepeated) return area
  /** Whether a column goes on with a table. Another result begins with the same heading, or the same names below it. */
  const goesOn = (c: number): boolean => {
    const name = sheet.getValue(top + 2, c)
    const isFirst =
      sheet.getValue(top, c) === sheet.getValue(top, col) ||
      (typeof name === 'string' && name === sheet.getValue(top + 2, col))
    return !isFirst && sheet.getStyle(top, c).borders?.t?.style === HEADER_LINE.borders.t.style
  }
  let { r2, c2 } = area
  while (c2 + 1 < COLUMNS && goesOn(c2 + 1)) c2++
  let tables = headings.size
  for (let r = top + 1, blank = 0; r < ROWS && (r <= r2 || blank <= MOST_BETWEEN); r++) {
    const { borders } = sheet.getStyle(r, col)
    if (borders?.b && !borders.t) tables--
    if (tables === 0) {
      r2 = Math.max(r2, r)
      break
    }
    blank = sheet.getValue(r, col) === null ? blank + 1 : 0
  }
  return { ...area, r2, c2 }
}

/** The same results with rows and columns exchanged. */
export function transposeOut(out: Out): Out {
  const turned = new Out()
  out.cells.forEach((row, r) => {
    row.forEach((entry, c) => {
      turned.set(c, r, entry)
    })
  })
  for (const [key, patch] of out.st) {
    const [r, c] = key.split(',').map(Number) as [number, number]
    turned.style(c, r, patch)
  }
  turned.charts.push(...out.charts)
  return turned
}

/** Results that hold the computed values where there were formulas. */
export function withoutFormulas(out: Out): void {
  for (const row of out.cells) {
    row.forEach((entry, c) => {
      if (isFormula(entry)) row[c] = entry.v
    })
  }
}

/** Empties cells. Formats that belonged to what they held go with it; empty cells keep theirs. */
function makeRoom(sheet: Sheet, area: Rect): void {
  unmergeWhere(sheet, merged => overlaps(merged, area))
  for (const { r, c, hasInput } of cellsIn(sheet, area)) {
    if (!hasInput) continue
    sheet.wb.setInput(sheet, r, c, null, WITHOUT_RECALC)
    sheet.wb.setStyle(sheet, r, c, { numFmt: null, italic: null, borders: null })
  }
}

const NARROW = 8
const WIDEST = 320

/** Widens columns of results that are longer than a usual column shows. */
function fitColumns(sheet: Sheet, col: number, out: Out): void {
  const lengths = Array.from({ length: out.w }, () => 0)
  out.cells.forEach((row, r) => {
    row.forEach((entry, c) => {
      const value = isFormula(entry) ? entry.v : (entry ?? null)
      const numFmt = out.st.get(`${r},${c}`)?.numFmt
      const shown = typeof value === 'number' && !numFmt ? String(Number(value.toPrecision(10))) : null
      const { length } = shown ?? formatValue(value, numFmt ?? undefined).text
      if (length > lengths[c]!) lengths[c] = length
    })
  })
  lengths.forEach((length, c) => {
    if (length > NARROW) sheet.colWidths.set(col + c, Math.min(WIDEST, Math.round(length * 7 + 12)))
  })
}

/** Writes results from a cell on, over whatever is there and all of an earlier result. `fit` widens columns as needed. */
export function writeOut(sheet: Sheet, row: number, col: number, out: Out, fit: boolean): void {
  const { wb } = sheet
  wb.batch(() => {
    makeRoom(sheet, areaToReplace(sheet, row, col, out))
    out.cells.forEach((entries, i) => {
      entries.forEach((entry, j) => {
        if (entry === null) return
        const [r, c] = [row + i, col + j]
        if (!isFormula(entry)) wb.setValue(sheet, r, c, entry, WITHOUT_RECALC)
        else {
          if (sheet.getStyle(r, c).numFmt === TEXT_FORMAT) wb.setStyle(sheet, r, c, { numFmt: 'General' })
          wb.setInput(sheet, r, c, entry.f, WITHOUT_RECALC)
        }
      })
    })
    for (const [key, patch] of out.st) {
      const [i, j] = key.split(',').map(Number) as [number, number]
      wb.setStyle(sheet, row + i, col + j, patch)
    }
  })
  if (fit) fitColumns(sheet, col, out)
}
