// Inserting and deleting cells by moving those beside them, and moving a block by its edge.
import { MAX_COLS, MAX_ROWS, rangeToString } from '../../../engine/core/index.ts'
import { contains, movedBy, sameRect, WHOLE_SHEET } from '../../../engine/core/rects.ts'
import {
  pasteInto,
  putLines,
  readBlock,
  readLines,
  shiftCells,
  shownIn,
  sizeOf,
  tableInWay,
  tablesWouldMeet,
  tornMerges,
  tornTable,
} from '../../../engine/edit/blocks/index.ts'
import { continuingCells } from '../../../engine/edit/lists/inserted.ts'
import { belowRepeatedHeadings } from '../../../engine/edit/lists/list.ts'
import { copiedInto, moveRecords } from '../../../engine/edit/lists/written-records.ts'
import { isFilled, showsData } from '../../../engine/edit/room.ts'
import type { WriteRecords } from '../../../engine/edit/tables/growing.ts'
import { shiftRows } from '../../../engine/edit/tables/records.ts'
import type { Rect } from '../../../engine/types.ts'
import { RowSet } from '../../../engine/workbook/row-set.ts'
import { areaPassing, ShownRows, unseenRows } from '../../../engine/workbook/shown.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { widenForNumbers } from '../../sheet/fitting/columns.ts'
import { toastOfChange } from '../../widgets/index.ts'
import { losesHidden } from '../../window/hidden-cells.ts'
import { HIDDEN_OVERLAP, OCCUPIED, TABLES_MEET } from '../../window/messages.ts'
import { cellsOf, placesOf, type Scope } from '../../window/undo/index.ts'
import { tellLeftOut } from '../notices/index.ts'
import { tellNoRoom } from './lines.ts'

const NOTHING = new RowSet()

const partOf = (table: string): string =>
  `These cells can't be moved, because only a part of the table ${table} would go along. Select cells in the table to insert or delete its rows and columns.`

/** Says which merged cells are single ones now, because only a part of them moved. */
function tellOfMerges([first, ...others]: readonly Rect[], line: 'row' | 'column'): void {
  if (!first) return
  const areas = rangeToString(first.r1, first.c1, first.r2, first.c2) + (others.length > 0 ? ' and others' : '')
  toastOfChange(
    `${areas} can't stay merged: only a part of these cells moved. To keep them merged, undo this and choose "Entire ${line}".`,
    12_000,
  )
}

const operations = {
  /**
   * Makes room for cells at a rectangle of the active sheet by moving those from there on down or to the
   * right, or takes the rectangle away and has those behind it move up. False when refused.
   */
  shiftCells(this: App, area: Rect, direction: 'down' | 'right', insert: boolean): boolean {
    const { sheet } = this
    const used = sheet.usedBounds()
    const down = direction === 'down'
    const size = down ? area.r2 - area.r1 + 1 : area.c2 - area.c1 + 1
    // Everything in these rows or columns, from the rectangle or from behind it to the end of the used area.
    const skipped = insert ? 0 : size
    const block = down
      ? { ...area, r1: area.r1 + skipped, r2: used.r2 }
      : { ...area, c1: area.c1 + skipped, c2: used.c2 }
    const pushedOff = down ? { ...block, r1: MAX_ROWS - size } : { ...block, c1: MAX_COLS - size }
    if (insert && isFilled(sheet, pushedOff)) {
      tellNoRoom(this)
      return false
    }
    if (tablesWouldMeet(sheet, area, direction, insert)) {
      void this.dialogs.alert(TABLES_MEET)
      return false
    }
    const torn = tornTable(sheet, area, direction)
    if (torn) {
      void this.dialogs.alert(partOf(torn.name))
      return false
    }
    if (!insert && down && losesHidden(this, area)) return false
    const merges = tornMerges(sheet, area, direction)
    const shift = (): void => {
      const continueLists = insert && down ? continuingCells(sheet, area) : null
      if (down) shiftRows(sheet, area, insert)
      else shiftCells(sheet, area, 'right', insert)
      continueLists?.()
    }
    // On whole rows or columns it means these, as the command does.
    const again = (): unknown => {
      if (this.isWholeRow(this.range)) return insert ? this.insertRows() : this.deleteRows()
      if (this.isWholeCol(this.range)) return insert ? this.insertCols() : this.deleteCols()
      return this.shiftCells(this.clipRange(this.range), direction, insert)
    }
    const joining = !insert && down ? belowRepeatedHeadings(sheet, area) : null
    const done = this.act(insert ? 'Insert Cells' : 'Delete Cells', placesOf(sheet, [area, block]), shift, again)
    if (done && joining && joining.c1 >= area.c1 && joining.c2 <= area.c2) tellLeftOut(this, sheet, joining)
    if (done) {
      const split = merges.filter(area => !sheet.merges.some(now => sameRect(now, area)))
      tellOfMerges(split, down ? 'row' : 'column')
      this.tellOthersLeft()
    }
    return done === true
  },

  /**
   * Moves a block of the active sheet onto another place, or copies it there; asks before replacing data. Hidden
   * rows stay, here and there, unless whole columns are moved.
   */
  async moveRange(this: App, source: Rect, onto: Rect, copy: boolean): Promise<void> {
    const { sheet } = this
    const passed = this.isWholeCol(source) ? NOTHING : unseenRows(sheet)
    const picked = this.isWholeCol(source) ? null : shownIn(sheet, this.clipRange(source))
    const { rows, cols } = sizeOf(source, false)
    const target = areaPassing(passed, { r: onto.r1, c: onto.c1 }, picked?.rows.length ?? rows, cols)
    const { changes } = cellsOf(sheet, copy ? [target] : [source, target])
    const scope: Scope = { type: 'cells', sheet, rects: [source, target], changes }
    if (this.refusesChange(scope)) {
      this.setSelection(source)
      return
    }
    if (!copy && tableInWay(sheet, source, sheet, { r: target.r1, c: target.c1 })) {
      void this.dialogs.alert(TABLES_MEET)
      this.setSelection(source)
      return
    }
    if (showsData(sheet, target, source) && !(await this.dialogs.confirm(OCCUPIED))) {
      if (this.sheet === sheet) this.setSelection(source)
      return
    }
    // The question took its time.
    if (this.sheet !== sheet) return
    const dr = target.r1 - source.r1
    const dc = target.c1 - source.c1
    const isSpread = picked !== null || !sameRect(target, onto)
    const move: WriteRecords<Rect> = (place, now) => {
      const from = now(source) ?? source
      if (copy) {
        const unseen = this.isWholeCol(source) ? NOTHING : unseenRows(sheet)
        // Protection keeps sizes as they are.
        if (!sheet.protection && !picked) putLines(readLines(sheet, from), sheet, place, unseen)
        const read = readBlock(sheet, this.clipRange(from))
        const block = copiedInto(read, picked, sheet, place)
        const size = sizeOf(block.rect, false)
        const area = areaPassing(unseen, { r: place.r1, c: place.c1 }, size.rows, size.cols)
        pasteInto(block, sheet, area, 'all', { passed: unseen })
      } else {
        const shown = isSpread ? new ShownRows(unseenRows(sheet), place.r1) : undefined
        const moving = { sheet, rect: from, rows: picked?.rows ?? null }
        if (!moveRecords(moving, sheet, place, shown)) throw new Error(HIDDEN_OVERLAP)
      }
      widenForNumbers(this, sheet, place)
      return place
    }
    const repeat = (): void => {
      const next = movedBy(this.range, dr, dc)
      if (contains(WHOLE_SHEET, next)) void this.moveRange(this.range, next, copy)
    }
    const writing = { from: { sheet, rect: source, isCopied: copy }, repeat }
    const moved = this.writeRecords(copy ? 'Copy Cells' : 'Move Cells', sheet, target, move, writing)
    if (moved && !copy && this.clip) this.clip.active = false
    this.setSelection(moved ?? source)
  },
}
type Shifting = typeof operations
declare module '../../app.ts' {
  interface App extends Shifting {}
}

export function installShifting(app: typeof App): void {
  extend(app, operations)
}
