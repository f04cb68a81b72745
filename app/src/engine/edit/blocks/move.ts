// Moving a block of cells to another place on its sheet, or to another sheet. Whatever refers to the cells follows
// them, and what was moved reads what it read before.
import { MAX_ROWS, Matrix } from '../../core/index.ts'
import { contains, holdsCell, movedBy, overlaps, sharedPart, WHOLE_SHEET } from '../../core/rects.ts'
import { moveRules, readRules } from '../../rules/copying.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { Criteria, Node, Rect, Style } from '../../types.ts'
import { trackMoved } from '../../workbook/book-moves.ts'
import type { Cell } from '../../workbook/cell.ts'
import { followCells } from '../../workbook/following.ts'
import { BlockMove, seenFrom } from '../../workbook/movement.ts'
import * as move from '../../workbook/moves.ts'
import type { DataTable } from '../../workbook/records.ts'
import { clipToUsed } from '../../workbook/region.ts'
import type { CellPos } from '../../workbook/selection.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { EMPTY_STYLE } from '../../workbook/style.ts'
import { moveCriteria } from '../../workbook/table-shift.ts'
import { refilter } from '../filter/refilter.ts'
import { hidesFormula, keepsForm } from '../locked.ts'
import { countMovedOnce } from '../readers/totals-between.ts'
import { type Beside, besideIn, besideSeenFrom, clearBeside, putBeside } from './beside.ts'
import { type Contents, putStyle, readCell, showNumber, WITHOUT_RECALC, writeInput } from './contents.ts'
import { drawingsToMove, moveDrawings } from './drawings.ts'
import { type CopiedLines, clearLines, putLines, readLines } from './lines.ts'
import { addMerges, mayMerge, unmergeWhere } from './merges.ts'
import { keepOrder, readAgain } from './moved-records.ts'
import { readersThatStay } from './own-entries.ts'
import { readBlock } from './paste.ts'
import { leaveRows, moveColumns, movedOutOfRow, moveTables, tableOfMovedColumns, tablesIn } from './tables.ts'

/** Empties a cell and takes its format off. */
export function clearCell({ sheet, r, c }: Cell): void {
  sheet.wb.setStyleObj(sheet, r, c, null)
  sheet.wb.setLiteral(sheet, r, c, null, null, WITHOUT_RECALC)
}

/**
 * Stores what was read from a cell as it is: a formula goes on reading the same cells, written for the sheet `from`.
 */
function putContents(sheet: Sheet, r: number, c: number, cell: Contents, from: Sheet): void {
  // The format first: it decides how a text must be written.
  if (cell.style) putStyle(sheet, r, c, cell.style)
  if (cell.f) {
    const moved = sheet.wb.setFormulaAst(sheet, r, c, seenFrom(cell.f, from, sheet), WITHOUT_RECALC)
    // A circle goes on from what it gave, and so does what may not be worked out here.
    if (sheet.wb.goesOnFromResults) moved.result = cell.value
  } else if (cell.input !== null) writeInput(sheet, r, c, cell, 0, 0)
}

/** The format of its own with which a cell looks the same some rows and columns further, where these have others. */
function lookThere(sheet: Sheet, { r, c, style }: Cell, dr: number, dc: number): Style | undefined {
  if (style || !holdsCell(WHOLE_SHEET, r + dr, c + dc)) return style
  const look = sheet.layerStyle(r, c)
  return look === sheet.layerStyle(r + dr, c + dc) ? undefined : (look ?? EMPTY_STYLE)
}

/** Cells that were taken up, with what stands beside their contents and the merged areas among them. */
interface TakenUp {
  readonly cells: readonly Contents[]
  readonly beside: Beside
  readonly merges: readonly Rect[]
}

/** Puts them down some rows and columns further; what would leave the sheet is dropped. */
function putCells(sheet: Sheet, { cells, beside, merges }: TakenUp, from: Sheet, dr: number, dc: number): void {
  for (const cell of cells) {
    const [r, c] = [cell.r + dr, cell.c + dc]
    if (holdsCell(WHOLE_SHEET, r, c)) putContents(sheet, r, c, cell, from)
  }
  putBeside(beside, sheet, dr, dc)
  const moved = merges.map(area => movedBy(area, dr, dc))
  addMerges(
    sheet,
    moved.filter(area => contains(WHOLE_SHEET, area)),
  )
  sheet.invalidateBounds()
}

/** Carries cells without formulas from a rectangle on their sheet: they can take their new places as they are. */
function carryPlain(sheet: Sheet, cells: readonly Cell[], rect: Rect, dr: number, dc: number): void {
  const areas = [rect, movedBy(rect, dr, dc)]
  for (const { c1, c2, r1, r2 } of areas) sheet.dropColCache(c1, c2, r1, r2)
  const { overwritten } = sheet.wb
  if (overwritten) {
    for (const cell of cells) overwritten.note(cell)
    // Only now it is known which of the places held something that goes, too.
    for (const { r, c } of cells) overwritten.noteEmpty(sheet, r + dr, c + dc)
  }
  const isLayered = sheet.rowStyles.size + sheet.colStyles.size > 0
  const looks = isLayered ? cells.map(cell => lookThere(sheet, cell, dr, dc)) : []
  sheet.cells.carry(cells, dr, dc)
  for (const [i, { r, c, style }] of isLayered ? cells.entries() : []) {
    if (looks[i] && !style) sheet.wb.setStyleObj(sheet, r, c, looks[i])
  }
  for (const { r1, r2 } of areas) sheet.unfit(Math.max(0, r1), Math.min(MAX_ROWS - 1, r2))
  sheet.dropFilled()
  sheet.invalidateBounds()
}

/** How the formula of a moved cell is written at its new place. */
type Written = (tree: Node, r: number, c: number) => Node
const asIs: Written = tree => tree

/**
 * Carries what stands in a rectangle some rows and columns further on its sheet: contents, formats, notes, links
 * and sparklines of its cells, and the merged areas inside it. What would leave the sheet is dropped, and nothing
 * that refers to the cells follows.
 */
export function carryCells(sheet: Sheet, rect: Rect, dr: number, dc: number, written: Written = asIs): void {
  sheet.wb.changeWithin(sheet, [rect, movedBy(rect, dr, dc)], () => carry(sheet, rect, dr, dc, written))
}

function carry(sheet: Sheet, rect: Rect, dr: number, dc: number, written: Written): void {
  const target = movedBy(rect, dr, dc)
  const stored = cellsIn(sheet, rect)
  const going = stored.filter(cell => !cell.formula)
  const formulas = stored.filter(cell => cell.formula)
  // Noted before any of them is asked for its value: they may wait to be computed.
  const results = formulas.map(({ result }) => (result instanceof Matrix ? null : result))
  const looks = formulas.map(cell => lookThere(sheet, cell, dr, dc))
  const block = formulas.map(({ r, c, f }, i) => {
    return { ...readCell(sheet, r, c), style: looks[i], f: written(f!, r, c), value: results[i]! }
  })
  const merges = sheet.merges.filter(area => contains(rect, area))
  const beside = besideIn(sheet, rect)
  for (const cell of formulas) clearCell(cell)
  unmergeWhere(sheet, area => contains(rect, area))
  for (const cell of cellsIn(sheet, target)) if (!holdsCell(rect, cell.r, cell.c)) clearCell(cell)
  unmergeWhere(sheet, area => overlaps(area, target))
  for (const area of [rect, target]) clearBeside(sheet, area)

  if (going.length > 0) carryPlain(sheet, going, rect, dr, dc)
  putCells(sheet, { cells: block, beside, merges }, sheet, dr, dc)
  const placeOf = (cell: Rect): Rect | null =>
    contains(rect, cell) ? movedBy(cell, dr, dc) : contains(target, cell) ? null : cell
  trackMoved(sheet, placeOf, false)
}

/** The same from one sheet to another. */
function carryOver({ sheet: from, to, block: rect, dr, dc, target }: BlockMove, written: Written): void {
  // Blank cells of whole rows and columns have the format of these.
  const { cells: read, merges } = readBlock(from, clipToUsed(from, rect))
  const cells = read.map(cell => {
    const { f, r, c } = cell
    const style = cell.style ?? (to.layerStyle(r + dr, c + dc) && EMPTY_STYLE)
    return { ...cell, f: f && written(f, r, c), style }
  })
  const beside = besideSeenFrom(besideIn(from, rect), from, to)
  for (const [sheet, area] of [
    [from, rect],
    [to, target],
  ] as const) {
    for (const cell of cellsIn(sheet, area)) clearCell(cell)
    clearBeside(sheet, area)
    unmergeWhere(sheet, merged => (sheet === from ? contains(area, merged) : overlaps(merged, area)))
  }
  putCells(to, { cells, beside, merges }, from, dr, dc)
  from.invalidateBounds()
}

/** Moves what stands in a rectangle by some rows and columns. Whatever refers to the cells follows; rules stay. */
export function moveContents(sheet: Sheet, rect: Rect, dr: number, dc: number): void {
  const movement = new BlockMove(sheet, rect, sheet, { r: rect.r1 + dr, c: rect.c1 + dc })
  carryCells(sheet, rect, dr, dc)
  followCells(movement, rect)
}

/**
 * Moves what was entered into cells, and nothing else: formats stay, and formulas go on reading the same places. Of
 * those that protection hides, only the values go to another sheet.
 */
function moveEntries(from: Sheet, rect: Rect, to: Sheet, { r, c }: CellPos): void {
  const entries = cellsIn(from, rect).map(cell => readCell(from, cell.r, cell.c))
  const target = movedBy(rect, r - rect.r1, c - rect.c1)
  for (const [sheet, area] of [
    [from, rect],
    [to, target],
  ] as const) {
    for (const cell of cellsIn(sheet, area)) from.wb.setLiteral(sheet, cell.r, cell.c, null, null, WITHOUT_RECALC)
  }
  for (const { style, ...entry } of entries) {
    const [row, col] = [entry.r + target.r1 - rect.r1, entry.c + target.c1 - rect.c1]
    if (!holdsCell(WHOLE_SHEET, row, col)) continue
    showNumber(to, row, col, { value: entry.value, style })
    if (entry.f && from !== to && hidesFormula(from, entry.r, entry.c))
      to.wb.setValue(to, row, col, entry.value, WITHOUT_RECALC)
    else putContents(to, row, col, { ...entry, style: undefined }, from)
  }
}

/**
 * Moves a rectangle of a sheet with all that belongs to its cells, so that its first cell comes to a place of a sheet.
 * Into and out of protected sheets only what was entered moves. The caller makes it a step and recalculates.
 */
export function moveBlock(from: Sheet, rect: Rect, to: Sheet, at: CellPos): void {
  if (keepsForm(from) || keepsForm(to)) {
    moveEntries(from, rect, to, at)
    return
  }
  const movement = new BlockMove(from, rect, to, at)
  const putInOrder = keepOrder(movement)
  const staying = readersThatStay(movement)
  const rules = readRules(from, rect)
  const lines = readLines(from, rect)
  const drawings = drawingsToMove(from, rect)
  const { filter } = from
  const hides = [...tablesIn(from, rect), ...(filter && movement.takes(filter) ? [filter] : [])].some(isActive)
  if (from !== to || movement.dr !== 0) leaveRows(from, rect)
  const tables = moveTables(movement)
  const around = tableOfMovedColumns(movement)
  const named = around ? [...tables, around] : tables
  const written: Written = (tree, r, c) => movedOutOfRow(tree, r, c, movement, named)
  if (from === to) carryCells(from, rect, movement.dr, movement.dc, written)
  else carryOver(movement, written)
  // Tables have no merged cells, also where they are moved into one.
  unmergeWhere(to, area => contains(movement.target, area) && !mayMerge(to, area))
  moveLines(lines, movement)
  moveDrawings(drawings, movement)
  followCells(movement, rect)
  moveRules(rules, movement)
  if (from !== to) {
    moveFilter(movement)
    moveTrials(movement)
  }
  if (around) moveColumns(around, movement)
  if (named.length > 0) from.wb.tablesChanged()
  readAgain(staying)
  if (from === to) countMovedOnce(to, movement.target)
  putInOrder()
  if (hides) for (const sheet of new Set([from, to])) refilter(sheet)
}

/** Gives whole rows and columns the form that they had where they were. */
function moveLines(lines: CopiedLines, { sheet, to, block, target }: BlockMove): void {
  if (!lines.rows && !lines.cols) return
  clearLines(sheet, block)
  const [there] = sharedPart(target, WHOLE_SHEET)
  if (there) putLines(lines, to, there)
}

/** Takes the filter of a list along that goes to another sheet, unless that one has its own. */
function moveFilter(movement: BlockMove): void {
  const { sheet, to } = movement
  const { filter } = sheet
  if (!filter || !movement.takes(filter)) return
  to.filter ??= moveCriteria({ ...filter, ...movement.rect(filter) }, move.columnsOf(movement, filter))
  sheet.filter = null
}

/**
 * Takes data tables and scenarios along that go to another sheet with all their cells. A data table ends whose input
 * cells are on another sheet now: its results stay as they are.
 */
function moveTrials(movement: BlockMove): void {
  const { sheet, to } = movement
  const goes = ({ r, c }: CellPos): boolean => movement.takes({ r1: r, c1: c, r2: r, c2: c })
  const inputsOf = ({ row, col }: DataTable): CellPos[] => [row, col].filter(input => input !== null)
  const tables = sheet.dataTables.filter(table => movement.takes(table) && inputsOf(table).every(goes))
  const scenarios = sheet.scenarios.filter(({ cells }) => cells.every(goes))
  to.dataTables = [...to.dataTables, ...move.dataTables(tables, movement)]
  to.scenarios = [...to.scenarios, ...move.scenarios(scenarios, movement)]
  sheet.dataTables = sheet.dataTables.filter(table => !movement.takes(table) && !inputsOf(table).some(goes))
  sheet.scenarios = sheet.scenarios.filter(scenario => !scenarios.includes(scenario))
}

/** Whether a filter may hide rows. */
const isActive = ({ criteria }: { criteria: Criteria }): boolean => Object.keys(criteria).length > 0
