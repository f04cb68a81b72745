// Moving a block of cells on its sheet; formulas and charts everywhere follow it.
import { KEY } from '../../core/index.ts'
import { contains, holdsCell, movedBy, overlaps, sharedPart, WHOLE_SHEET } from '../../core/rects.ts'
import { mapRefs } from '../../parser/index.ts'
import { pasteRules, readRules } from '../../rules/copying.ts'
import { clearRules } from '../../rules/placing.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { Node, Rect, RefNode } from '../../types.ts'
import { moveBookFields } from '../../workbook/book-fields.ts'
import type { Moved } from '../../workbook/book-moves.ts'
import type { Cell } from '../../workbook/cell.ts'
import { formulasReading } from '../../workbook/indexing.ts'
import type { CellNote } from '../../workbook/records.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { readCell, WITHOUT_RECALC, writeInput } from './contents.ts'
import { moveDrawn } from './drawn.ts'
import { addMerges, unmergeWhere } from './merges.ts'

/** Empties a cell and takes its format off. */
export function clearCell({ sheet, r, c }: Cell): void {
  sheet.wb.setStyleObj(sheet, r, c, null)
  sheet.wb.setLiteral(sheet, r, c, null, null, WITHOUT_RECALC)
}

/** How formulas read after a block moved. References that only reach into it stay. */
function following(sheet: Sheet, rect: Rect, dr: number, dc: number): (tree: Node, host: Sheet) => Node {
  const follow = (ref: RefNode, host: Sheet): Node => {
    if (ref.deleted || ref.kind === 'cols' || ref.kind === 'rows') return ref
    if ((ref.sheet === undefined ? host : sheet.wb.getSheet(ref.sheet)) !== sheet) return ref
    // References may be written backwards.
    const r1 = Math.min(ref.r1, ref.r2)
    const c1 = Math.min(ref.c1, ref.c2)
    const area = { r1, c1, r2: ref.r1 + ref.r2 - r1, c2: ref.c1 + ref.c2 - c1 }
    return contains(rect, area) ? { ...ref, ...movedBy(ref, dr, dc) } : ref
  }
  return (tree, host) => mapRefs(tree, ref => follow(ref, host))
}

/** Has formulas follow a block that moved. */
function repoint(sheet: Sheet, rect: Rect, dr: number, dc: number): void {
  const { wb } = sheet
  const follow = following(sheet, rect, dr, dc)
  for (const cell of formulasReading(sheet, rect)) {
    if (!cell.f) continue
    const tree = follow(cell.f, cell.sheet)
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
  formula: following(sheet, block, dr, dc),
})

/**
 * Carries what stands in a rectangle some rows and columns further, or a copy of it: contents, formats, notes and links
 * of its stored cells, and the merged areas inside it. What would leave the sheet is dropped, and nothing that refers to
 * the cells follows.
 */
export function carryCells(sheet: Sheet, rect: Rect, dr: number, dc: number, copy = false): void {
  sheet.wb.changeWithin(sheet, [rect, movedBy(rect, dr, dc)], () => carry(sheet, rect, dr, dc, copy))
}

function carry(sheet: Sheet, rect: Rect, dr: number, dc: number, copy: boolean): void {
  const { wb } = sheet
  const target = movedBy(rect, dr, dc)
  const stored = cellsIn(sheet, rect)
  // What is no formula can take its new place as it is.
  const going = copy ? [] : stored.filter(cell => !cell.formula)
  const written = copy ? stored : stored.filter(cell => cell.formula)
  const block = written.map(({ r, c, style }) => ({ ...readCell(sheet, r, c), style }))
  const merges = sheet.merges.filter(area => contains(rect, area))
  const beside = copy ? [] : takeBeside(sheet, stored)
  if (!copy) {
    for (const cell of written) clearCell(cell)
    unmergeWhere(sheet, area => contains(rect, area))
  }
  for (const cell of cellsIn(sheet, target)) if (copy || !holdsCell(rect, cell.r, cell.c)) clearCell(cell)
  unmergeWhere(sheet, area => overlaps(area, target))

  if (going.length > 0) {
    for (const { c1, c2, r1, r2 } of [rect, target]) sheet.dropColCache(c1, c2, r1, r2)
    sheet.cells.carry(going, dr, dc)
    sheet.dropFilled()
    sheet.invalidateBounds()
  }
  for (const cell of block) {
    const r = cell.r + dr
    const c = cell.c + dc
    if (!holdsCell(WHOLE_SHEET, r, c)) continue
    // The format first: it decides how a text must be written.
    if (cell.style) wb.setStyleObj(sheet, r, c, cell.style)
    if (cell.f || cell.input !== null) writeInput(sheet, r, c, cell, copy ? dr : 0, copy ? dc : 0)
    if (copy && cell.note) sheet.comments.set(KEY(r, c), { ...cell.note })
    if (copy && cell.link) sheet.links.set(KEY(r, c), cell.link)
  }
  for (const { r, c, note, link } of beside) {
    if (!holdsCell(WHOLE_SHEET, r + dr, c + dc)) continue
    if (note) sheet.comments.set(KEY(r + dr, c + dc), note)
    if (link) sheet.links.set(KEY(r + dr, c + dc), link)
  }
  const moved = merges.map(area => movedBy(area, dr, dc))
  addMerges(
    sheet,
    moved.filter(area => contains(WHOLE_SHEET, area)),
  )
  sheet.invalidateBounds()
}

/** Takes the notes and links of some cells off the sheet. */
function takeBeside(
  { comments, links }: Sheet,
  cells: readonly Cell[],
): { r: number; c: number; note: CellNote | undefined; link: string | undefined }[] {
  if (comments.size === 0 && links.size === 0) return []
  const taken = cells
    .map(({ r, c, key }) => ({ r, c, key, note: comments.get(key), link: links.get(key) }))
    .filter(({ note, link }) => note || link)
  for (const { key } of taken) {
    comments.delete(key)
    links.delete(key)
  }
  return taken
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
