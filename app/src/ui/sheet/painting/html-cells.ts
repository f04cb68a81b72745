// Which cells of a sheet become cells of an HTML table: merged areas are one, and so are those that a text is centred
// over.
import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { type CellLook, lookAt } from './cell-html.ts'

/** A cell of the table. */
export interface HtmlCell {
  r: number
  c: number
  look: CellLook
  merged: boolean
  /** The columns that it stands over, from its own on. */
  cols: readonly number[]
  /** Rows of the table that it stands over. */
  rows: number
}

export const isBlank = (sheet: Sheet, r: number, c: number): boolean => {
  const value = sheet.getValue(r, c)
  return value === null || value === ''
}

/** How far a cell reaches, as attributes of its element. */
export const spansOf = ({ rows, cols }: HtmlCell): string =>
  `${rows > 1 ? ` rowspan="${rows}"` : ''}${cols.length > 1 ? ` colspan="${cols.length}"` : ''}`

/** The cells of a table with some columns, asked for row after row. */
export class HtmlCells {
  private readonly app: App
  private readonly sheet: Sheet
  private readonly cols: readonly number[]
  private readonly countRows: (r1: number, r2: number) => number
  private readonly done = new Set<Rect>()

  /** `countRows` says how many rows of the table there are between two of the sheet. */
  constructor(app: App, sheet: Sheet, cols: readonly number[], countRows: (r1: number, r2: number) => number) {
    this.app = app
    this.sheet = sheet
    this.cols = cols
    this.countRows = countRows
  }

  /** The cells of a row up to a column. `widen` may have one stand over blank cells behind it, too. */
  *row(r: number, last: number, widen = (_cell: HtmlCell): readonly number[] | null => null): Generator<HtmlCell> {
    const { sheet, cols } = this
    for (let i = 0; i < cols.length && cols[i]! <= last; i++) {
      const merged = sheet.merges.length > 0 ? sheet.mergeAt(r, cols[i]!) : null
      if (merged && this.done.has(merged)) continue
      if (merged) this.done.add(merged)
      const cell = merged ? this.area(merged) : this.single(r, i)
      cell.cols = widen(cell) ?? cell.cols
      yield cell
      if (!merged) i += cell.cols.length - 1
    }
  }
  /** The columns behind a cell that are blank in its row, as long as a test holds for them. */
  blanksBehind(r: number, c: number, takes: (c: number) => boolean): number[] {
    const { sheet, cols } = this
    const blank: number[] = []
    for (let i = cols.indexOf(c) + 1; i < cols.length; i++) {
      const col = cols[i]!
      if (!isBlank(sheet, r, col) || sheet.mergeAt(r, col) !== null || !takes(col)) break
      blank.push(col)
    }
    return blank
  }

  private area(merged: Rect): HtmlCell {
    const { app, sheet, cols, countRows } = this
    const { r1: r, c1: c, r2, c2 } = merged
    const own = cols.filter(col => col >= c && col <= c2)
    return { r, c, look: lookAt(app, sheet, r, c, merged), merged: true, cols: own, rows: countRows(r, r2) }
  }
  private single(r: number, i: number): HtmlCell {
    const { app, sheet } = this
    const c = this.cols[i]!
    const look = lookAt(app, sheet, r, c)
    const isAcross = look.style.hAlign === 'centerAcross' && look.display !== null
    const shared = isAcross ? this.blanksBehind(r, c, col => sheet.getStyle(r, col).hAlign === 'centerAcross') : []
    return { r, c, look, merged: false, cols: [c, ...shared], rows: 1 }
  }
}
