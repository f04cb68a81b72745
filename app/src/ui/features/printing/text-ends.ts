// How far the texts of cells run on over the blank cells beside them: paper holds them whole, as the screen does.
import { MAX_COLS } from '../../../engine/core/index.ts'
import { inItsCell, type TextEnd } from '../../../engine/pages/printed-area.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { displayOf } from '../../sheet/grid/display.ts'
import { layText } from '../../sheet/grid/text-layout.ts'
import { isBlank } from '../../sheet/painting/html-cells.ts'

/** Finds the last column that a text of the sheet shows in. */
export function textEnds(app: App, sheet: Sheet): TextEnd {
  const { showFormulas, grid } = app
  return (r, c) => {
    const style = app.tableStyled(sheet, r, c, sheet.getStyle(r, c))
    const display = displayOf(sheet, r, c, style, showFormulas)
    if (!display || sheet.colWidth(c) <= 0) return inItsCell(r, c)
    const isFree = (col: number): boolean =>
      col >= 0 && col < MAX_COLS && isBlank(sheet, r, col) && !sheet.mergeAt(r, col)
    const room = (n: number): number | null => (isFree(c + n) ? sheet.colWidth(c + n) : null)
    const cell = {
      display,
      style,
      box: { x: 0, y: 0, w: sheet.colWidth(c), h: sheet.rowHeight(r) },
      merged: sheet.mergeAt(r, c) !== null,
      showFormulas,
      link: false,
      neighbours: { room, shared: () => null },
    }
    return c + (layText(cell, 1, grid.painter)?.over.right ?? 0)
  }
}
