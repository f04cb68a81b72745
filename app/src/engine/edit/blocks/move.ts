// Moving a block of cells on its sheet; formulas and charts everywhere follow it.
import { KEY } from '../../core/index.ts'
import { mapRefs } from '../../parser/index.ts'
import { pasteRules, readRules } from '../../rules/copying.ts'
import { clearRules } from '../../rules/placing.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { Node, Rect, RefNode } from '../../types.ts'
import { moveBookFields } from '../../workbook/book-fields.ts'
import type { Moved } from '../../workbook/book-moves.ts'
import type { Cell } from '../../workbook/cell.ts'
import { formulasReading } from '../../workbook/indexing.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { contains, holdsCell, movedBy, overlaps, sharedPart, WHOLE_SHEET } from '../rects.ts'
import { readCell, WITHOUT_RECALC, writeInput } from './contents.ts'
import { moveDrawn } from './drawn.ts'
import { addMerges, unmergeWhere } from './merges.ts'

/** Empties a cell and takes its format off. */
export function clearCell({ sheet, r, c }: Cell): void {
  sheet.wb.setStyleObj(sheet, r, c, null)
  sheet.wb.setLiteral(sheet, r, c, null, null, WITHOUT_RECALC)
}

/** Has formulas follow a block that moved. References that only reach into it stay. */
function repoint(sheet: Sheet, rect: Rect, dr: number, dc: number): void {
  const { wb } = sheet
  const follow = (ref: RefNode, host: Sheet): Node => {
    if (ref.deleted || ref.kind === 'cols' || ref.kind === 'rows') return ref
    if ((ref.sheet === undefined ? host : wb.getSheet(ref.sheet)) !== sheet) return ref
    // References may be written backwards.
    const r1 = Math.min(ref.r1, ref.r2)
    const c1 = Math.min(ref.c1, ref.c2)
    const area = { r1, c1, r2: ref.r1 + ref.r2 - r1, c2: ref.c1 + ref.c2 - c1 }
    return contains(rect, area) ? { ...ref, ...movedBy(ref, dr, dc) } : ref
  }
  for (const cell of formulasReading(sheet, rect)) {
    if (!cell.f) continue
    const tree = mapRefs(cell.f, ref => follow(ref, cell.sheet))
    if (tree === cell.f) continue
    wb.rewriteFormula(cell, tree)
    wb.pendingDirty(cell)
  }
}

/** Where cells are after a block moved; what it covers stays named by its place. */
const movedBlock = (sheet: Sheet, block: Rect, dr: number, dc: number): Moved => ({
  sheet,
  cell(r, c) {
    const now = holdsCell(block, r, c) ? { r: r + dr, c: c + dc } : { r, c }
    return holdsCell(WHOLE_SHEET, now.r, now.c) ? now : null
  },
  rect(rect) {
    const now = contains(block, rect) ? movedBy(rect, dr, dc) : rect
    return contains(WHOLE_SHEET, now) ? now : null
  },
})

/**
 * Carries what stands in a rectangle some rows and columns further, or a copy of it: contents, formats, notes and links
 * of its stored cells, and the merged areas inside it. What would leave the sheet is dropped, and nothing that refers to
 * the cells follows.
 */
export function carryCells(sheet: Sheet, rect: Rect, dr: number, dc: number, copy = false): void {
  const { wb } = sheet
  const stored = cellsIn(sheet, rect)
  const block = stored.map(({ r, c, style }) => ({ ...readCell(sheet, r, c), style }))
  const merges = sheet.merges.filter(area => contains(rect, area))
  if (!copy) {
    for (const cell of stored) {
      sheet.comments.delete(cell.key)
      sheet.links.delete(cell.key)
      clearCell(cell)
    }
    unmergeWhere(sheet, area => contains(rect, area))
  }
  const target = movedBy(rect, dr, dc)
  for (const cell of cellsIn(sheet, target)) clearCell(cell)
  unmergeWhere(sheet, area => overlaps(area, target))

  for (const cell of block) {
    const r = cell.r + dr
    const c = cell.c + dc
    if (!holdsCell(WHOLE_SHEET, r, c)) continue
    // The format first: it decides how a text must be written.
    if (cell.style) wb.setStyleObj(sheet, r, c, cell.style)
    if (cell.f || cell.input !== null) writeInput(sheet, r, c, cell, copy ? dr : 0, copy ? dc : 0)
    if (cell.note) sheet.comments.set(KEY(r, c), { ...cell.note })
    if (cell.link) sheet.links.set(KEY(r, c), cell.link)
  }
  const moved = merges.map(area => movedBy(area, dr, dc))
  addMerges(
    sheet,
    moved.filter(area => contains(WHOLE_SHEET, area)),
  )
  sheet.invalidateBounds()
}

/**
 * Moves what stands in a rectangle by some rows and columns. Formulas, charts and the workbook's records go on meaning
 * the cells that moved; rules stay where they are.
 */
export function moveContents(sheet: Sheet, rect: Rect, dr: number, dc: number): void {
  carryCells(sheet, rect, dr, dc)
  repoint(sheet, rect, dr, dc)
  moveDrawn(sheet, rect, dr, dc)
  moveBookFields(sheet.wb, movedBlock(sheet, rect, dr, dc))
}

/** Moves a rectangle of a sheet with its rules, or copies it. The caller makes it a step and recalculates. */
export function moveBlock(sheet: Sheet, rect: Rect, dr: number, dc: number, { copy = false } = {}): void {
  const rules = readRules(sheet, rect)
  if (copy) carryCells(sheet, rect, dr, dc, true)
  else {
    moveContents(sheet, rect, dr, dc)
    clearRules(sheet, rect)
  }
  const target = movedBy(rect, dr, dc)
  pasteRules(rules, sheet, { area: target, parts: sharedPart(target, WHOLE_SHEET) })
}
