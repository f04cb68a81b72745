// How each thing that the workbook keeps follows cells that moved and sheets that got another name: the cells
// of the Watch Window, links, tracked changes, custom views, XML maps and queries.

import { isSameName } from '../core/index.ts'
import { renameSheetInAst, shiftHere } from '../parser/index.ts'
import type { Node, Rect } from '../types.ts'
import type { Movement, Place } from './movement.ts'
import * as move from './moves.ts'
import type { BookPart, Query } from './query-records.ts'
import type { CustomView, LinkRecord, SheetLook, TrackedChange, TrackRecord, WatchRecord } from './records.ts'
import { rewriteBareFormula } from './rule-formulas.ts'
import type { Sheet } from './sheet.ts'
import { Shift } from './shift.ts'
import { moveCriteria } from './table-shift.ts'
import type { XmlList, XmlMap } from './xml-map-records.ts'

/**
 * Entries that each stand for a cell, moved; those whose cells are gone are left out. `on`
 * gives the sheet that they name.
 */
const followCells = <T extends Place>(
  entries: readonly T[],
  movement: Movement,
  isOnSheet: (entry: T) => boolean,
  on: (sheet: Sheet) => Partial<T>,
): T[] =>
  entries.flatMap(entry => {
    if (!isOnSheet(entry)) return [entry]
    const { r, c } = entry
    const now = movement.cell(r, c)
    if (!now) return []
    const to = sheetNow(movement, r, c)
    return now.r === r && now.c === c && to === movement.sheet ? [entry] : [{ ...entry, ...on(to), r: now.r, c: now.c }]
  })

/** The sheet that a cell of the moved sheet is on now. */
const sheetNow = (movement: Movement, r: number, c: number): Sheet =>
  movement.takes({ r1: r, c1: c, r2: r, c2: c }) ? movement.to : movement.sheet

export const watches = (list: WatchRecord[], movement: Movement): WatchRecord[] =>
  followCells(
    list,
    movement,
    ({ s }) => s === movement.sheet.uid,
    ({ uid }) => ({ s: uid }),
  )

// ---- links to other workbooks ----

export const links = (list: LinkRecord[], movement: Movement): LinkRecord[] =>
  list.map(link => ({
    ...link,
    cells: followCells(
      link.cells,
      movement,
      ({ sheet }) => sheet === movement.sheet.name,
      ({ name }) => ({ sheet: name }),
    ),
  }))

/** Gives entries that name their sheet its new name. */
const renamed = <T extends { sheet: string }>(entries: readonly T[], from: string, to: string): T[] =>
  entries.map(entry => (entry.sheet === from ? { ...entry, sheet: to } : entry))

export const linksRenamed = (list: LinkRecord[], from: string, to: string): LinkRecord[] =>
  list.map(link => ({ ...link, cells: renamed(link.cells, from, to) }))

// ---- tracked changes ----

type Inputs = Pick<TrackedChange, 'fromInput' | 'toInput'>

/** What was typed into a changed cell, with its formulas passed through `rewrite`. */
function inputsThrough<T extends Inputs>(inputs: T, rewrite: (tree: Node) => Node): T {
  const { fromInput, toInput } = inputs
  const follow = (input: string | null): string | null =>
    input?.startsWith('=') ? rewriteBareFormula(input, rewrite) : input
  const now = { fromInput: follow(fromInput), toInput: follow(toInput) }
  return now.fromInput === fromInput && now.toInput === toInput ? inputs : { ...inputs, ...now }
}

/** Has what was typed into a changed cell follow other cells, as its formula does. */
function withInputs(change: TrackedChange, rewrite: (tree: Node) => Node): TrackedChange {
  const { now: was } = change
  const now = was && inputsThrough(was, rewrite)
  return inputsThrough(now === was ? change : { ...change, now }, rewrite)
}

/**
 * Has changes know where their values went when cells moved without their whole rows and columns. Formulas take their
 * relative references along when records are sorted, and otherwise not.
 */
export function trackMoved(sheet: Sheet, placeOf: (rect: Rect) => Rect | null, isSort: boolean): void {
  const { wb, name } = sheet
  const { track } = wb.props
  if (!track?.on) return
  let isMoved = false
  const changes = track.changes.map((change): TrackedChange => {
    const was = change.now === undefined ? change : change.now
    if (change.sheet !== name || change.isGone || !was) return change
    const { r, c, fromInput, toInput } = was
    const to = placeOf({ r1: r, c1: c, r2: r, c2: c })
    if (to?.r1 === r && to.c1 === c) return change
    isMoved = true
    // Rejecting all changes goes through both cells, also when one got the same value from another record.
    wb.overwritten?.alwaysList(sheet, r, c)
    if (!to) return { ...change, now: null }
    wb.overwritten?.alwaysList(sheet, to.r1, to.c1)
    const inputs = { fromInput, toInput }
    const there = isSort ? inputsThrough(inputs, tree => shiftHere(tree, to.r1 - r, to.c1 - c)) : inputs
    return { ...change, now: { r: to.r1, c: to.c1, ...there } }
  })
  if (isMoved) wb.props.track = { ...track, changes }
}

/**
 * Changes and the formulas in them follow whole rows and columns. Cells that move otherwise are changes
 * of their own, and so are the formulas that follow these. The change of a deleted cell stays in the
 * list, but names no cell any more.
 */
export function track(record: TrackRecord, movement: Movement): TrackRecord {
  const { wb, sheet } = movement
  if (wb.sheets.includes(sheet) && !(movement instanceof Shift && movement.isOfLines)) return record
  const changes = record.changes.map(was => {
    const host = wb.getSheet(was.sheet)
    const change = host ? withInputs(was, tree => movement.formula(tree, host)) : was
    if (change.sheet !== sheet.name || change.isGone) return change
    const place = movement.cell(change.r, change.c)
    const sorted = change.now && movement.cell(change.now.r, change.now.c)
    // Its value is gone. Without the cell that it was typed into, it counts where it is.
    if (change.now ? !sorted : !place) return { ...change, isGone: true }
    const now = change.now && { ...change.now, ...sorted }
    if (!place) return { ...change, ...now, now }
    if (now) return { ...change, ...place, now }
    return place.r === change.r && place.c === change.c ? change : { ...change, ...place }
  })
  return { ...record, changes }
}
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
    ...(Array.isArray(tables) && {
      tables: tables.map(table => moveCriteria({ ...table }, c => (shift.axis === 'col' ? shift.index(c) : c))),
    }),
    ...(printArea && { printArea: shift.rect(printArea) }),
  }
}
/** A view hides the rows and columns that it hid, wherever they are now. */
export const views = (list: CustomView[], movement: Movement): CustomView[] =>
  movement instanceof Shift && movement.isOfLines
    ? list.map(view => ({
        ...view,
        sheets: view.sheets.map(look => (look.uid === movement.sheet.uid ? lookMoved(look, movement) : look)),
      }))
    : list
export const viewsRenamed = (list: CustomView[], from: string, to: string): CustomView[] =>
  list.map(view => ({
    ...view,
    sheets: view.sheets.map(look => (look.name === from ? { ...look, name: to } : look)),
  }))

// ---- XML maps ----

/** A mapped list with the columns that are left of it; null without any. */
function listMoved(list: XmlList, movement: Movement): XmlList | null {
  const cols = list.cols.flatMap((col, i) => {
    const now = movement.cell(list.r, col.c ?? list.c + i)
    return now ? [{ ...col, c: now.c, r: now.r }] : []
  })
  const [first] = cols
  // A block that takes only some of its columns to another row leaves the list where it is.
  if (!first) return null
  const { r, c, rows } = list
  const all = { r1: r, c1: c, r2: r + rows, c2: c + list.cols.length - 1 }
  if (cols.some(({ r }) => r !== first.r) || (movement.to !== movement.sheet && !movement.takes(all))) return list
  const data = rows > 0 ? movement.rect({ ...all, r1: r + 1 }) : null
  return {
    ...list,
    sheet: movement.takes(all) ? movement.to.uid : list.sheet,
    r: first.r,
    c: first.c,
    rows: data ? data.r2 - data.r1 + 1 : 0,
    cols: cols.map(({ r: _, ...col }) => col),
  }
}
export const xmlMaps = (maps: XmlMap[], movement: Movement): XmlMap[] =>
  maps.map(map => ({
    ...map,
    cells: followCells(
      map.cells,
      movement,
      ({ sheet }) => sheet === movement.sheet.uid,
      ({ uid }) => ({ sheet: uid }),
    ),
    lists: map.lists.flatMap(list => (list.sheet === movement.sheet.uid ? (listMoved(list, movement) ?? []) : [list])),
  }))

// ---- queries ----

type SheetPart = Extract<BookPart, { sheet: string }>

/** Passes what queries read of this workbook's own cells through a function. */
const mapRead = (queries: Query[], change: (part: SheetPart) => SheetPart): Query[] =>
  queries.map(query => {
    const { source } = query
    const part = source.kind === 'table' ? source.item : undefined
    if (source.kind !== 'table' || !part || !('sheet' in part)) return query
    const now = change(part)
    return now === part ? query : { ...query, source: { ...source, item: now } }
  })

/**
 * Passes the formulas of custom columns through `rewrite`. What stands in brackets, such as [Price], is a column of the
 * query and none of a sheet; texts may hold single brackets.
 */
function mapCustom(queries: Query[], rewrite: (tree: Node) => Node): Query[] {
  const through = (formula: string): string => {
    const kept: string[] = []
    const plain = formula.replace(/"[^"]*"|\[(?:[^[\]]|\[[^[\]]*\])*\]/g, part => `_kept${kept.push(part) - 1}_`)
    return rewriteBareFormula(plain, rewrite).replace(/_kept(\d+)_/g, (name, i) => kept[i] ?? name)
  }
  return queries.map(query => {
    const steps = query.steps.map(step => {
      // Files may lack the formula.
      if (step.type !== 'custom' || typeof step.expr !== 'string') return step
      const expr = through(step.expr)
      return expr === step.expr ? step : { ...step, expr }
    })
    return steps.some((step, i) => step !== query.steps[i]) ? { ...query, steps } : query
  })
}

/** The cell where a query is still to make its table. */
function placeMoved(query: Query, movement: Movement): Query {
  const { load } = query
  if (load?.to !== 'table' || load.at?.sheet !== movement.sheet.uid) return query
  const { r, c } = load.at
  const now = movement.cell(r, c)
  return now ? { ...query, load: { ...load, at: { sheet: sheetNow(movement, r, c).uid, r: now.r, c: now.c } } } : query
}

export const queries = (list: Query[], movement: Movement): Query[] =>
  mapRead(
    mapCustom(list, tree => movement.formula(tree, movement.wb.sheets[0]!)),
    part => {
      const { sheet, range } = part
      if (!isSameName(sheet, movement.sheet.name) || !range || !movement.takes(range)) return part
      const now = movement.rect(range)
      return now ? { ...part, sheet: movement.to.name, range: now } : part
    },
  ).map(query => placeMoved(query, movement))
export const queriesRenamed = (list: Query[], from: string, to: string): Query[] =>
  mapRead(
    mapCustom(list, tree => renameSheetInAst(tree, from, to)),
    part => (isSameName(part.sheet, from) ? { ...part, sheet: to } : part),
  )
