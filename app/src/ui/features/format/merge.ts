// Merged areas: several cells that show as one, with the contents of the first.

import { overlaps, sameRect } from '../../../engine/core/rects.ts'
import { blocksToMerge, losesValues, mergeBlocks, unmergeWhere } from '../../../engine/edit/blocks/index.ts'
import { Formatter } from '../../../engine/edit/formatter.ts'
import { MERGED } from '../../../engine/edit/tables/making.ts'
import type { Rect } from '../../../engine/types.ts'
import { mergeStyle } from '../../../engine/workbook/style.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { losesHidden } from '../../window/hidden-cells.ts'

/** Rows merged each for itself by one command at most. */
const MOST_ROWS = 100_000

const TOO_LARGE = 'That merge is too large. Select a smaller range.'
const LOSES_VALUES = 'Merging cells only keeps the upper-left value and discards other values.'

/** The merged area that is exactly the current range. */
export const mergedHere = ({ sheet, range }: App): Rect | undefined => sheet.merges.find(area => sameRect(area, range))

function unmerge(app: App): void {
  const { sheet } = app
  const split = (): boolean => unmergeWhere(sheet, area => app.sel.ranges.some(range => overlaps(area, range)))
  app.act('Unmerge Cells', app.selScope(), split, () => unmerge(app))
}

const operations = {
  /**
   * Merges the current range: as a whole ("cells"), with its contents in the middle ("center"), or each of its
   * rows ("across"). "center" splits what is merged so already; "unmerge" splits every area that the selection
   * touches.
   */
  async merge(this: App, kind: 'center' | 'across' | 'cells' | 'unmerge'): Promise<void> {
    const { sheet, range, dialogs } = this
    if (kind === 'unmerge' || (kind === 'center' && mergedHere(this))) {
      unmerge(this)
      return
    }
    const across = kind === 'across'
    const isTooTall = across && range.r2 - range.r1 >= MOST_ROWS
    if (isTooTall || this.isWholeCol(range) || this.isWholeRow(range)) {
      await dialogs.alert(TOO_LARGE)
      return
    }
    const blocks = blocksToMerge(range, across)
    if (blocks.length === 0) return
    if (sheet.tables.some(table => overlaps(table, range))) {
      await dialogs.alert(MERGED)
      return
    }
    if (losesHidden(this, across ? { ...range, c1: range.c1 + 1 } : range)) return
    if (losesValues(sheet, range, across) && !(await dialogs.confirm(LOSES_VALUES))) return
    // The question took its time.
    if (this.sheet !== sheet) return
    const merge = (): void => {
      mergeBlocks(sheet, range, blocks)
      if (kind === 'center') new Formatter(sheet, style => mergeStyle(style, { hAlign: 'center' })).format(range)
      const first = { r: range.r1, c: range.c1 }
      this.sel.active = first
      this.sel.anchor = { ...first }
    }
    const label = kind === 'center' ? 'Merge & Center' : 'Merge Cells'
    if (this.act(label, this.selScope(), merge, () => void this.merge(kind))) this.tellOthersLeft()
  },
}
type Merging = typeof operations
declare module '../../app.ts' {
  interface App extends Merging {}
}

export function installMerging(app: typeof App): void {
  extend(app, operations)
}
