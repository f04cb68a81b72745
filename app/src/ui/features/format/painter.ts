// The Format Painter: copies how a block of cells looks onto the cells that are selected next.
import { MAX_COLS, MAX_ROWS } from '../../../engine/core/index.ts'
import { contains, movedBy, overlaps } from '../../../engine/core/rects.ts'
import { addMerges, mayMerge, unmergeWhere } from '../../../engine/edit/blocks/index.ts'
import type { Rect, Style } from '../../../engine/types.ts'
import { EMPTY_STYLE } from '../../../engine/workbook/style.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { widenForNumbers } from '../../sheet/fitting/columns.ts'
import { fitRows } from '../../sheet/fitting/rows.ts'
import { endHint, showHint } from '../../widgets/index.ts'
import { cellsOf } from '../../window/undo/index.ts'

/** At most this many rows and columns are copied. */
const MOST_ROWS = 500
const MOST_COLS = 200

interface Painter {
  /** Row by row. */
  styles: readonly (readonly Style[])[]
  h: number
  w: number
  /** Merged areas, counted from the block's first cell. */
  merges: readonly Rect[]
}

const state: { painter: Painter | null } = { painter: null }

const operations = {
  ...state,

  /** Takes the look of the selected cells up, for the next cells that the mouse selects. */
  formatPainter(this: App): void {
    const { sheet } = this
    const source = this.clipRange(this.range)
    const { r1, c1, r2, c2 } = source
    const h = Math.min(MOST_ROWS, r2 - r1 + 1)
    const w = Math.min(MOST_COLS, c2 - c1 + 1)
    const styles = Array.from({ length: h }, (_, i) =>
      Array.from({ length: w }, (_, j) => sheet.getStyle(r1 + i, c1 + j)),
    )
    const merges = sheet.merges.filter(area => contains(source, area)).map(area => movedBy(area, -r1, -c1))
    this.painter = { styles, h, w, merges }
    this.grid.canvas.style.cursor = 'copy'
    showHint('Format Painter: select the cells to apply the formatting to.', 2500)
  },
  /** Applies what the painter took up to the selection; it is empty then. */
  applyPainter(this: App): void {
    const { painter, sheet, range } = this
    if (!painter) return
    this.painter = null
    endHint()
    this.grid.canvas.style.cursor = ''
    const { styles, h, w, merges } = painter
    const { r1, c1 } = range
    const isOne = range.r1 === range.r2 && range.c1 === range.c2
    const target = isOne
      ? { r1, c1, r2: Math.min(MAX_ROWS, r1 + h) - 1, c2: Math.min(MAX_COLS, c1 + w) - 1 }
      : this.clipRange(range)
    const paint = (): void => {
      for (let r = target.r1; r <= target.r2; r++) {
        for (let c = target.c1; c <= target.c2; c++) {
          const style = styles[(r - r1) % h]![(c - c1) % w]
          // Plain cells leave what the target's row or column brings.
          sheet.wb.setStyleObj(sheet, r, c, style === EMPTY_STYLE ? null : style)
        }
      }
      const added = merges.map(area => movedBy(area, r1, c1)).filter(area => mayMerge(sheet, area))
      unmergeWhere(sheet, area => added.some(own => overlaps(own, area)))
      addMerges(sheet, added)
      fitRows(this, sheet, target)
      widenForNumbers(this, sheet, target)
    }
    this.act('Format Painter', cellsOf(sheet, [target], merges.length > 0 ? 'contents' : 'formats'), paint, () => {
      this.painter = painter
      this.applyPainter()
    })
    this.setSelection(target)
  },
}
type Painting = typeof operations
declare module '../../app.ts' {
  interface App extends Painting {}
}

export function installPainter(app: typeof App): void {
  extend(app, operations)
}
