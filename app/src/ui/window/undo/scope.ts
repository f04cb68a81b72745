// What a change may touch, and so what undo must be able to put back.
import type { CellChange, Change, Drawn, SettingChange } from '../../../engine/edit/obstacles.ts'
import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'

/**
 * The part of the workbook that a change may touch.
 * - "cells": contents and formats of the cells in some rectangles, with everything that the sheet keeps
 *   beside its cells (sizes, notes, merges, rules, tables, charts, objects …); no rectangles cover only that.
 * - "sheet": all of one sheet. Cheaper than "cells" for whole rows and columns.
 * - "workbook": everything. Needed where rows or columns are inserted, or several sheets change.
 *
 * Formulas and names that are rewritten elsewhere because something they refer to was renamed or moved
 * come back with every scope.
 */
export type Scope = (
  | { type: 'cells'; sheet: Sheet; rects: readonly Rect[] }
  | { type: 'sheet'; sheet: Sheet }
  | { type: 'workbook' }
) & {
  /**
   * What exactly changes, for the question whether it may. Without it, that is the contents of the rectangles, of
   * a sheet's selected cells, and of "workbook" nothing that could be refused.
   */
  changes?: readonly Change[]
}

export const WORKBOOK: Scope = { type: 'workbook' }

/** The scope of a change that lets sheets come, go, move or change their names. */
export const SHEETS: Scope = { type: 'workbook', changes: [{ type: 'sheets' }] }

/** The scope of a change that leaves the cells alone: sizes, notes, charts, page setup … */
export const besideCells = (sheet: Sheet): Scope => ({ type: 'cells', sheet, rects: [] })

/**
 * The scope of a change to sizes of rows or columns, to filters or to rules for typing, which protection may forbid.
 */
export const settingOf = (sheet: Sheet, type: SettingChange): Scope => ({
  ...besideCells(sheet),
  changes: [{ type, sheet }],
})

/** The scope of a change to charts and objects; without any, one is added. */
export const drawingsOf = (sheet: Sheet, objects: readonly Drawn[] = []): Scope => ({
  ...besideCells(sheet),
  changes: [{ type: 'objects', sheet, objects }],
})

/** The scope of a change to cells that says what is done to them. */
export const cellsOf = (sheet: Sheet, rects: readonly Rect[], type: CellChange = 'contents'): Scope => ({
  type: 'cells',
  sheet,
  rects,
  changes: [{ type, sheet, rects }],
})

/** The same where cells get other places, or become a table: protection keeps the form of a sheet. */
export const placesOf = (sheet: Sheet, rects: readonly Rect[]): Scope & { changes: readonly Change[] } => ({
  ...WORKBOOK,
  changes: [
    { type: 'contents', sheet, rects },
    { type: 'places', sheet },
  ],
})
