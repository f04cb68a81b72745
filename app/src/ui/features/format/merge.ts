// Merged areas: several cells that show as one, with the contents of the first.

import { addMerges, unmergeWhere } from '../../../engine/edit/blocks/index.ts'
import { areaOf, overlaps, sameRect } from '../../../engine/edit/rects.ts'
import { cellsIn } from '../../../engine/snapshot/cells.ts'
import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'

const WITHOUT_RECALC = { recalc: false }

/** Rows merged each for itself by one command at most. */
const MOST_ROWS = 100_000

const TOO_LARGE = 'That merge is too large. Select a smaller range.'
const IN_TABLE = "A table can't have merged cells. Unmerge them first (Home > Merge & Center)."
const LOSES_VALUES = 'Merging cells only keeps the upper-left value and discards other values.'

/** The merged area that is exactly the current range. */
export const mergedHere = ({ sheet, range }: App): Rect | undefined => sheet.merges.find(area => sameRect(area, range))

/** Rows of a range are merged each for itself, or the range as a whole. */
const blocksOf = (range: Rect, across: boolean): Rect[] =>
  across
    ? Array.from({ length: range.r2 - range.r1 + 1 }, (_, i) => ({ ...range, r1: range.r1 + i, r2: range.r1 + i }))
    : [{ ...range }]

/** Whether merging would take a value away. */
function losesValues(sheet: Sheet, range: Rect, across: boolean): boolean {
  let found = false
  sheet.eachValue(range, (_value, r, c) => {
    found = c !== range.c1 || (!across && r !== range.r1)
    return found
  })
  return found
}

/** Merges blocks that together fill a range. */
function mergeBlocks(sheet: Sheet, range: Rect, blocks: readonly Rect[]): void {
  const { wb } = sheet
  unmergeWhere(sheet, area => overlaps(area, range))
  const firsts = new Set(blocks.map(({ r1 }) => r1))
  for (const { r, c, hasInput } of cellsIn(sheet, range)) {
    if (hasInput && !(c === range.c1 && firsts.has(r))) wb.setLiteral(sheet, r, c, null, null, WITHOUT_RECALC)
  }
  addMerges(sheet, blocks)
}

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
    const blocks = blocksOf(range, across).filter(block => areaOf(block) > 1)
    if (blocks.length === 0) return
    if (sheet.tables.some(table => overlaps(table, range))) {
      await dialogs.alert(IN_TABLE)
      return
    }
    if (losesValues(sheet, range, across) && !(await dialogs.confirm(LOSES_VALUES))) return
    // The question took its time.
    if (this.sheet !== sheet) return
    const merge = (): void => {
      mergeBlocks(sheet, range, blocks)
      if (kind === 'center') for (const { r1, c1 } of blocks) this.wb.setStyle(sheet, r1, c1, { hAlign: 'center' })
      const first = { r: range.r1, c: range.c1 }
      this.sel.active = first
      this.sel.anchor = { ...first }
    }
    const label = kind === 'center' ? 'Merge & Center' : 'Merge Cells'
    this.act(label, this.selScope(), merge, () => void this.merge(kind))
  },
}
type Merging = typeof operations
declare module '../../app.ts' {
  interface App extends Merging {}
}

export function installMerging(app: typeof App): void {
  extend(app, operations)
}
