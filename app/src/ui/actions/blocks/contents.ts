// What stands in a cell, as it travels to another one: inputs together with their values and formulas as
// trees, so that a text never turns into a number on its way.
import { KC, KEY, KR, MAX_COLS, MAX_ROWS } from '../../../engine/core/index.ts'
import { shiftAst } from '../../../engine/parser/index.ts'
import type { CellValue, Node, Rect, Style } from '../../../engine/types.ts'
import type { CellNote } from '../../../engine/workbook/records.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { EMPTY_STYLE } from '../../../engine/workbook/style.ts'

/** Recalculation waits for the caller, and no input changes a format. */
export const LATER = { recalc: false, keepFormat: true }

/** A cell as it was read. */
export interface Contents {
  r: number
  c: number
  f: Node | null
  input: string | null
  /** What it shows; of a part of a spilled array there is no more than that. */
  value: CellValue
  /** It is such a part, and the array's formula is among the cells that are read: that one fills it anew. */
  isFilled: boolean
  /** The format that shows. */
  style: Style | undefined
  note: CellNote | undefined
  link: string | undefined
}

/** Reads one of some cells; `isRead` tells which ones are read. */
export function readCell(sheet: Sheet, r: number, c: number, isRead = (_key: number): boolean => false): Contents {
  const cell = sheet.getCell(r, c)
  const style = sheet.getStyle(r, c)
  const key = KEY(r, c)
  const array = cell?.hasInput ? undefined : sheet.spillCells.get(key)
  return {
    r,
    c,
    f: cell?.f ?? null,
    input: cell?.f ? null : (cell?.input ?? null),
    value: sheet.getValue(r, c),
    isFilled: array !== undefined && isRead(array),
    style: style === EMPTY_STYLE ? undefined : style,
    note: sheet.comments.get(key),
    link: sheet.links.get(key),
  }
}

/** Gives a cell a format of its own, or none. Comes before its contents: the format decides how a text is written. */
export function putStyle(sheet: Sheet, r: number, c: number, style: Style | undefined): void {
  if (sheet.getCell(r, c)?.style !== style) sheet.wb.setStyleObj(sheet, r, c, style)
}

/** Stores the input of a cell in another one, relative references moved by some rows and columns. */
export function writeInput(sheet: Sheet, r: number, c: number, from: Contents, dr: number, dc: number): void {
  const { wb } = sheet
  const { f, input, value, isFilled } = from
  if (f) wb.setFormulaAst(sheet, r, c, shiftAst(f, dr, dc), LATER)
  else if (isFilled) wb.setLiteral(sheet, r, c, null, null, LATER)
  // The format of the new place may read a text as something else.
  else if (input === null || typeof value === 'string') wb.setValue(sheet, r, c, value, LATER)
  else wb.setLiteral(sheet, r, c, input, value, LATER)
}

// ---- rectangles ----

export const WHOLE_SHEET: Rect = { r1: 0, c1: 0, r2: MAX_ROWS - 1, c2: MAX_COLS - 1 }

export const contains = (outer: Rect, inner: Rect): boolean =>
  inner.r1 >= outer.r1 && inner.r2 <= outer.r2 && inner.c1 >= outer.c1 && inner.c2 <= outer.c2
export const overlaps = (a: Rect, b: Rect): boolean => a.r1 <= b.r2 && a.r2 >= b.r1 && a.c1 <= b.c2 && a.c2 >= b.c1
export const areaOf = ({ r1, c1, r2, c2 }: Rect): number => (r2 - r1 + 1) * (c2 - c1 + 1)

/** The rectangle of some rows and columns from a cell on. */
export const areaAt = ({ r, c }: { r: number; c: number }, rows: number, cols: number): Rect => ({
  r1: r,
  c1: c,
  r2: r + rows - 1,
  c2: c + cols - 1,
})
/** The rectangle some rows down and columns to the right. */
export const movedBy = ({ r1, c1, r2, c2 }: Rect, dr: number, dc: number): Rect => ({
  r1: r1 + dr,
  c1: c1 + dc,
  r2: r2 + dr,
  c2: c2 + dc,
})
/** Whether the cell of a key lies in a rectangle. */
export function holdsKey({ r1, c1, r2, c2 }: Rect, key: number): boolean {
  const r = KR(key)
  const c = KC(key)
  return r >= r1 && r <= r2 && c >= c1 && c <= c2
}
