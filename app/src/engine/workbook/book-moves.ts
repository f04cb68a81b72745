// How each thing that the workbook keeps follows cells that moved and sheets that got another name: the cells
// of the Watch Window, links, tracked changes, custom views and XML maps.

import { renameSheetInAst } from '../parser/index.ts'
import type { Node, Rect } from '../types.ts'
import * as move from './moves.ts'
import type { CustomView, LinkRecord, SheetLook, TrackedChange, TrackRecord, WatchRecord } from './records.ts'
import { rewriteBareFormula } from './rule-formulas.ts'
import type { Sheet } from './sheet.ts'
import type { Place, Shift } from './shift.ts'
import { moveCriteria } from './table-shift.ts'
import type { XmlList, XmlMap } from './xml-map-records.ts'

/** Where the cells of a sheet went, with their rows and columns or as a block. A `Shift` is one. */
export interface Moved {
  readonly sheet: Sheet
  /** Where a cell is now; null when it is gone. */
  cell(r: number, c: number): Place | null
  /** Where a rectangle is now; null when nothing is left of it. */
  rect(rect: Readonly<Rect>): Rect | null
  /** How a formula on the sheet `host` reads now. */
  formula?(tree: Node, host: Sheet): Node
}

/** Entries that each stand for a cell, moved; those whose cells are gone are left out. */
const followCells = <T extends Place>(entries: readonly T[], moved: Moved, isOnSheet: (entry: T) => boolean): T[] =>
  entries.flatMap(entry => {
    if (!isOnSheet(entry)) return [entry]
    const now = moved.cell(entry.r, entry.c)
    if (now?.r === entry.r && now.c === entry.c) return [entry]
    return now ? [{ ...entry, r: now.r, c: now.c }] : []
  })

export const watches = (list: WatchRecord[], moved: Moved): WatchRecord[] =>
  followCells(list, moved, ({ s }) => s === moved.sheet.uid)

// ---- links to other workbooks ----

export const links = (list: LinkRecord[], moved: Moved): LinkRecord[] =>
  list.map(link => ({ ...link, cells: followCells(link.cells, moved, ({ sheet }) => sheet === moved.sheet.name) }))

/** Gives entries that name their sheet its new name. */
const renamed = <T extends { sheet: string }>(entries: readonly T[], from: string, to: string): T[] =>
  entries.map(entry => (entry.sheet === from ? { ...entry, sheet: to } : entry))

export const linksRenamed = (list: LinkRecord[], from: string, to: string): LinkRecord[] =>
  list.map(link => ({ ...link, cells: renamed(link.cells, from, to) }))

// ---- tracked changes ----

/** Has what was typed into a changed cell follow other cells, as its formula does. */
function withInputs(change: TrackedChange, rewrite: (tree: Node) => Node): TrackedChange {
  const { fromInput, toInput } = change
  const follow = (input: string | null): string | null =>
    input?.startsWith('=') ? rewriteBareFormula(input, rewrite) : input
  const now = { fromInput: follow(fromInput), toInput: follow(toInput) }
  return now.fromInput === fromInput && now.toInput === toInput ? change : { ...change, ...now }
}

/** The change of a deleted cell stays in the list, but names no cell any more. */
export const track = (record: TrackRecord, moved: Moved): TrackRecord => ({
  ...record,
  changes: record.changes.map(was => {
    const host = moved.sheet.wb.getSheet(was.sheet)
    const change = host && moved.formula ? withInputs(was, tree => moved.formula!(tree, host)) : was
    if (change.sheet !== moved.sheet.name || change.isGone) return change
    const now = moved.cell(change.r, change.c)
    if (now?.r === change.r && now.c === change.c) return change
    return now ? { ...change, ...now } : { ...change, isGone: true }
  }),
})
export const trackRenamed = (record: TrackRecord, from: string, to: string): TrackRecord => ({
  ...record,
  changes: renamed(record.changes, from, to).map(change =>
    withInputs(change, tree => renameSheetInAst(tree, from, to)),
  ),
})

// ---- custom views ----

function lookMoved(look: SheetLook, shift: Shift): SheetLook {
  const { hiddenRows, hiddenCols, filter, tables, printArea } = look
  return {
    ...look,
    ...(hiddenRows && { hiddenRows: [...move.setOfRows(new Set(hiddenRows), shift)] }),
    ...(hiddenCols && { hiddenCols: [...move.setOfCols(new Set(hiddenCols), shift)] }),
    ...(filter && { filter: move.filter(filter, shift) }),
    ...(Array.isArray(tables) && { tables: tables.map(table => moveCriteria({ ...table }, shift)) }),
    ...(printArea && { printArea: shift.rect(printArea) }),
  }
}
/** A view hides the rows and columns that it hid, wherever they are now. */
export const views = (list: CustomView[], shift: Shift): CustomView[] =>
  list.map(view => ({
    ...view,
    sheets: view.sheets.map(look => (look.uid === shift.sheet.uid ? lookMoved(look, shift) : look)),
  }))
export const viewsRenamed = (list: CustomView[], from: string, to: string): CustomView[] =>
  list.map(view => ({
    ...view,
    sheets: view.sheets.map(look => (look.name === from ? { ...look, name: to } : look)),
  }))

// ---- XML maps ----

/** A mapped list with the columns that are left of it; null without any. */
function listMoved(list: XmlList, moved: Moved): XmlList | null {
  const cols = list.cols.flatMap((col, i) => {
    const now = moved.cell(list.r, col.c ?? list.c + i)
    return now ? [{ ...col, c: now.c, r: now.r }] : []
  })
  const [first] = cols
  // A block that takes only some of its columns to another row leaves the list where it is.
  if (!first) return null
  if (cols.some(({ r }) => r !== first.r)) return list
  const { r, c, rows } = list
  const data = rows > 0 ? moved.rect({ r1: r + 1, c1: c, r2: r + rows, c2: c + list.cols.length - 1 }) : null
  return {
    ...list,
    r: first.r,
    c: first.c,
    rows: data ? data.r2 - data.r1 + 1 : 0,
    cols: cols.map(({ r: _, ...col }) => col),
  }
}
export const xmlMaps = (maps: XmlMap[], moved: Moved): XmlMap[] =>
  maps.map(map => ({
    ...map,
    cells: followCells(map.cells, moved, ({ sheet }) => sheet === moved.sheet.uid),
    lists: map.lists.flatMap(list => (list.sheet === moved.sheet.uid ? (listMoved(list, moved) ?? []) : [list])),
  }))
