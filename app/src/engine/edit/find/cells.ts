// Which cells hold a text: in what was typed into them, in what they show, or in their notes. Only stored
// cells are looked at, however large the area is.
import { KC, KR } from '../../core/index.ts'
import { holdsCell, WHOLE_SHEET } from '../../core/rects.ts'
import { formatValue } from '../../format/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { Rect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { finder, type SearchedText } from './pattern.ts'
import { searchedText } from './replace.ts'

export type LookIn = 'formulas' | 'values' | 'notes'

export interface CellSearch extends SearchedText {
  lookIn: LookIn
  /** Cells are listed column by column. */
  byCols?: boolean
}

export interface Hit {
  sheet: Sheet
  r: number
  c: number
  /** The text that was searched. */
  text: string
}

/** Visits the texts of a sheet, at least those in an area. */
function eachText(
  sheet: Sheet,
  lookIn: LookIn,
  area: Rect | undefined,
  visit: (r: number, c: number, text: string) => void,
): void {
  if (lookIn === 'notes') {
    for (const [key, { text }] of sheet.comments) visit(KR(key), KC(key), text)
    return
  }
  const look = (cell: Cell): void => {
    if (!cell.hasInput) return
    const { r, c } = cell
    const shown = (): string => formatValue(sheet.getValue(r, c), sheet.getStyle(r, c).numFmt).text
    visit(r, c, lookIn === 'formulas' ? searchedText(cell) : shown())
  }
  // A list made beforehand: showing a value may compute a formula whose array takes or leaves cells.
  const cells = area || lookIn === 'values' ? cellsIn(sheet, area ?? WHOLE_SHEET) : null
  if (cells) cells.forEach(look)
  else sheet.cells.each(look)
}

/** The cells of a sheet that hold a text, in order; `areas` limits where they lie. */
export function cellsHolding(sheet: Sheet, search: CellSearch, areas: readonly Rect[] | null = null): Hit[] {
  const { test } = finder(search)
  const hits: Hit[] = []
  eachText(sheet, search.lookIn, areas?.length === 1 ? areas[0] : undefined, (r, c, text) => {
    if (areas && !areas.some(area => holdsCell(area, r, c))) return
    if (test(text)) hits.push({ sheet, r, c, text })
  })
  return hits.sort((a, b) => comparePlaces(a, b, search.byCols))
}

/** The order of two cells of a sheet, row by row or column by column. */
export const comparePlaces = (
  a: { r: number; c: number },
  b: { r: number; c: number },
  byCols: boolean | undefined,
): number => (byCols ? a.c - b.c || a.r - b.r : a.r - b.r || a.c - b.c)
