// The Format Painter: copies how a block of cells looks onto the cells that are selected next, conditional formats
// among the rest. Whole rows and columns bring the formats that they have as such.
import { isWholeCol, isWholeRow, KEY, MAX_COLS, MAX_ROWS } from '../../../engine/core/index.ts'
import { contains, movedBy, overlaps } from '../../../engine/core/rects.ts'
import { addMerges, losesValues, mayMerge, shownParts, unmergeWhere } from '../../../engine/edit/blocks/index.ts'
import { keepsForm } from '../../../engine/edit/locked.ts'
import { type CopiedRules, pasteConditions, readRules } from '../../../engine/rules/copying.ts'
import type { Rect, Style } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { unseenRows } from '../../../engine/workbook/shown.ts'
import { EMPTY_STYLE } from '../../../engine/workbook/style.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { widenForNumbers } from '../../sheet/fitting/columns.ts'
import { endHint, showHint } from '../../widgets/index.ts'
import { cellsOf } from '../../window/undo/index.ts'

type Styles = ReadonlyMap<number, Style>

interface Painter {
  h: number
  w: number
  /** Formats of the cells that have any, by their key counted from the block's first cell. */
  styles: Styles
  /** Those of whole columns, or of whole rows, counted likewise. */
  columns: Styles | null
  rows: Styles | null
  /** Merged areas, counted from the block's first cell. */
  merges: readonly Rect[]
  rules: CopiedRules
}

const state: { painter: Painter | null } = { painter: null }

/** The formats of some rows or columns, counted from the first one. */
const layerOf = (layer: Styles, { allStyle }: Sheet, first: number, last: number): Styles => {
  const styles = new Map<number, Style>()
  for (let i = first; i <= last; i++) {
    const style = layer.get(i) ?? allStyle
    if (style) styles.set(i - first, style)
  }
  return styles
}

/** What the painter takes up of a selected range; `source` is its used part. */
function takeUp(sheet: Sheet, range: Rect, source: Rect): Painter {
  const { r1, c1, r2, c2 } = source
  const styles = new Map<number, Style>()
  for (let r = r1; r <= r2; r++) {
    for (let c = c1; c <= c2; c++) {
      const style = sheet.getStyle(r, c)
      if (style !== EMPTY_STYLE) styles.set(KEY(r - r1, c - c1), style)
    }
  }
  return {
    h: r2 - r1 + 1,
    w: c2 - c1 + 1,
    styles,
    columns: isWholeCol(range) ? layerOf(sheet.colStyles, sheet, c1, c2) : null,
    rows: isWholeRow(range) ? layerOf(sheet.rowStyles, sheet, r1, r2) : null,
    merges: sheet.merges.filter(area => contains(source, area)).map(area => movedBy(area, -r1, -c1)),
    rules: readRules(sheet, source),
  }
}

/** Gives rows or columns of a sheet the formats of others, again and again. */
function paintLayer(
  { allStyle }: Sheet,
  layer: Map<number, Style>,
  { styles, count }: { styles: Styles; count: number },
  [first, last]: readonly [number, number],
): void {
  for (let i = first; i <= last; i++) {
    const style = styles.get((i - first) % count) ?? (allStyle && EMPTY_STYLE)
    if (style) layer.set(i, style)
    else layer.delete(i)
  }
}

/** Gives the cells of an area the formats of a block, again and again; rows that a filter hides keep theirs. */
function paintCells(sheet: Sheet, { styles, h, w }: Painter, area: Rect, parts: readonly Rect[]): void {
  for (const { r1, c1, r2, c2 } of parts) {
    for (let r = r1; r <= r2; r++) {
      for (let c = c1; c <= c2; c++) {
        const style = styles.get(KEY((r - area.r1) % h, (c - area.c1) % w)) ?? EMPTY_STYLE
        if (sheet.getStyle(r, c) !== style) sheet.wb.setStyleObj(sheet, r, c, style)
      }
    }
  }
}

const operations = {
  ...state,

  /** Takes the look of the selected cells up, for the next cells that the mouse selects. */
  formatPainter(this: App): void {
    this.painter = takeUp(this.sheet, this.range, this.clipRange(this.range))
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
    const { h, w, merges, rules } = painter
    const columns = isWholeCol(range) ? painter.columns : null
    const rows = isWholeRow(range) ? painter.rows : null
    const { r1, c1 } = range
    const isOne = r1 === range.r2 && c1 === range.c2
    const used = this.clipRange(range)
    const target = {
      r1,
      c1,
      r2: isOne || columns ? Math.min(MAX_ROWS, Math.max(used.r2 + 1, r1 + h)) - 1 : used.r2,
      c2: isOne || rows ? Math.min(MAX_COLS, Math.max(used.c2 + 1, c1 + w)) - 1 : used.c2,
    }
    const parts = isOne ? [target] : shownParts(unseenRows(sheet), target)
    const paint = (): void => {
      if (columns) paintLayer(sheet, sheet.colStyles, { styles: columns, count: w }, [c1, range.c2])
      if (rows) paintLayer(sheet, sheet.rowStyles, { styles: rows, count: h }, [r1, range.r2])
      paintCells(sheet, painter, target, parts)
      if (!keepsForm(sheet)) pasteConditions(rules, sheet, { area: target, parts })
      // Values would be hidden, and still count.
      const canMerge = (area: Rect): boolean => mayMerge(sheet, area) && !losesValues(sheet, area, false)
      const added = merges.map(area => movedBy(area, r1, c1)).filter(canMerge)
      unmergeWhere(sheet, area => added.some(own => overlaps(own, area)))
      addMerges(sheet, added)
      sheet.invalidateBounds()
      widenForNumbers(this, sheet, target)
    }
    this.act('Format Painter', cellsOf(sheet, [target], merges.length > 0 ? 'contents' : 'formats'), paint, () => {
      this.painter = painter
      this.applyPainter()
    })
    this.setSelection(isOne ? target : range)
  },
}
type Painting = typeof operations
declare module '../../app.ts' {
  interface App extends Painting {}
}

export function installPainter(app: typeof App): void {
  extend(app, operations)
}
