// The references of a formula that is being typed: they take the colours of their frames on the sheet, and
// clicks and arrow keys insert or replace the one at the caret.
import { addr, colToName, KEY, MAX_COLS, MAX_ROWS, quoteSheet } from '../../../engine/core/index.ts'
import { sameRect } from '../../../engine/core/rects.ts'
import type { Rect, SheetRect } from '../../../engine/types.ts'
import { dataEdge } from '../../../engine/workbook/region.ts'
import type { CellPos } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { REF_COLORS } from '../grid/index.ts'
import { stepFrom } from '../selection/steps.ts'
import { expectsReference } from './formula-text.ts'
import type { Editor } from './index.ts'
import { inkFor } from './reference-colors.ts'
import { findReferences } from './references.ts'

/** Whether a rectangle is the whole result of a formula that fills several cells. */
function isResult({ spills }: Sheet, rect: Rect): boolean {
  const area = spills.get(KEY(rect.r1, rect.c1))
  return area !== undefined && sameRect(area, rect)
}

const operations = {
  /** Finds the references of the text, for the grid to frame, and colours them as their frames. */
  computeRefs(this: Editor): void {
    const { app, home, text } = this
    const sheet = app.wb.sheetByUid(home.uid)
    const found = sheet && findReferences(app.wb, text, { sheet, r: home.r, c: home.c })
    // Cells that are named several times have one frame and one colour.
    const places = new Map<string, number>()
    const refs: SheetRect[] = []
    const parts = (found ?? []).map(({ start, end, range }) => {
      const key = [range.sheet.uid, range.r1, range.c1, range.r2, range.c2].join()
      const place = places.get(key) ?? refs.push(range) - 1
      places.set(key, place)
      return { start, end, css: { color: inkFor(REF_COLORS[place % REF_COLORS.length]!) } }
    })
    this.refs = found ? refs : null
    for (const colors of this.colored) colors.show(found ? parts : this.wordParts())
  },

  /** The reference that pointing at cells inserts. */
  refText(this: Editor, r1: number, c1: number, r2: number, c2: number, sheet: Sheet): string {
    const prefix = sheet.uid === this.home.uid ? '' : `${quoteSheet(sheet.name)}!`
    if (r1 === 0 && r2 === MAX_ROWS - 1) return `${prefix}${colToName(c1)}:${colToName(c2)}`
    if (c1 === 0 && c2 === MAX_COLS - 1) return `${prefix}${r1 + 1}:${r2 + 1}`
    if (r1 === r2 && c1 === c2) ({ r2, c2 } = this.app.sheet.mergeAt(r1, c1) ?? { r2, c2 })
    // All that a formula fills, however much that will be.
    else if (isResult(sheet, { r1, c1, r2, c2 })) return `${prefix}${addr(r1, c1)}#`
    return `${prefix}${addr(r1, c1)}${r1 === r2 && c1 === c2 ? '' : `:${addr(r2, c2)}`}`
  },

  /** Whether a click on a cell or an arrow key inserts a reference now. */
  canPoint(this: Editor): boolean {
    if (!this.active || !this.isFormula()) return false
    return this.point !== null || expectsReference(this.text, this.input.selectionStart)
  },

  /** Inserts a reference to cells of the active sheet, or puts it in the place of the one pointed at before. */
  insertPoint(this: Editor, r1: number, c1: number, r2: number, c2: number): void {
    const { app, input } = this
    const rect = app.normRange({ r1, c1, r2, c2 })
    const reference = this.refText(rect.r1, rect.c1, rect.r2, rect.c2, app.sheet)
    const again = this.point !== null
    this.point ??= { start: input.selectionStart, end: input.selectionEnd, anchor: { r: r1, c: c1 } }
    input.setRangeText(reference, this.point.start, this.point.end, 'end')
    this.point.end = this.point.start + reference.length
    this.pointRange = { sheet: app.sheet, ...rect }
    this.cursor = { r: r2, c: c2 }
    this.sync(input)
    this.remember(again)
    this.reposition()
    this.computeRefs()
    this.showCaret()
    this.hideAC()
    this.updateTip()
    app.setMode('Point')
    app.grid.invalidate()
  },

  /** Has the next reference stand beside the one pointed at, not in its place. */
  keepPoint(this: Editor): void {
    const { point, input } = this
    if (!point) return
    input.setRangeText(',', point.end, point.end, 'end')
    this.point = null
  },
  /** A cell is pressed; extending goes on from the corner pointed at first. */
  pointStart(this: Editor, r: number, c: number, extending: boolean): void {
    if (extending && this.point) {
      this.pointExtend(r, c)
      return
    }
    if (this.point) this.point.anchor = { r, c }
    this.insertPoint(r, c, r, c)
  },
  pointExtend(this: Editor, r: number, c: number): void {
    if (this.point) this.insertPoint(this.point.anchor.r, this.point.anchor.c, r, c)
  },
  /** The mouse button is released; the next press or arrow key can still replace the reference. */
  pointEnd(this: Editor): void {
    this.focus()
  },
  /** Where the arrow keys start from. */
  pointedAt(this: Editor): CellPos {
    const { app, cursor, home, point } = this
    if (point) return cursor
    return app.sheet.uid === home.uid ? home : app.sel.active
  },
  /** An arrow key points at the next cell that shows. */
  pointMove(this: Editor, dr: number, dc: number, extending: boolean): void {
    this.pointTo(stepFrom(this.app.sheet, this.pointedAt(), dr, dc), extending)
  },
  /** Ctrl and an arrow key point at the edge of the data. */
  pointEdge(this: Editor, dr: number, dc: number, extending: boolean): void {
    const from = this.pointedAt()
    this.pointTo(dataEdge(this.app.sheet, from.r, from.c, dr, dc) ?? from, extending)
  },
  pointTo(this: Editor, { r, c }: CellPos, extending: boolean): void {
    this.pointStart(r, c, extending)
    this.app.grid.scrollIntoView(r, c)
  },
  /** What was pointed at stays in the text; the next reference is a new one. */
  endPoint(this: Editor): void {
    this.point = null
    if (this.active && this.app.statusMode === 'Point') this.showMode()
  },
}
type PointingOperations = typeof operations
declare module './index.ts' {
  interface Editor extends PointingOperations {}
}
export const pointing: PointingOperations = operations
