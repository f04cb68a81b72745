// Records outside cells that go by the names of tables and columns: slicers, pivot tables, queries and
// the data model.

import type { Pivot } from './pivot-records.ts'
import type { TableLoad } from './query-records.ts'
import type { ObjectRecord, SheetLook, SlicerSource } from './records.ts'
import type { Workbook } from './workbook.ts'

/** How the data model follows renamed tables and columns; the module that keeps the model sets these. */
export const modelNames: {
  renameTable: (wb: Workbook, oldName: string, newName: string) => void
  renameColumn: (wb: Workbook, table: string, oldName: string, newName: string) => void
} = { renameTable: () => {}, renameColumn: () => {} }

const isSame = (name: unknown, lower: string): boolean => typeof name === 'string' && name.toLowerCase() === lower

/** Calls fn for every slicer and timeline of the workbook, those inside groups included. */
export function forEachSlicer(wb: Workbook, fn: (slicer: ObjectRecord) => void): void {
  for (const sheet of wb.sheets) eachSlicer(sheet.objects, fn)
}

/** The same for a list of drawing objects. */
export function eachSlicer(objects: readonly ObjectRecord[], fn: (slicer: ObjectRecord) => void): void {
  const waiting = [...objects].reverse()
  for (let object = waiting.pop(); object; object = waiting.pop()) {
    if (object.kind === 'slicer' || object.kind === 'timeline') fn(object)
    if (object.children) waiting.push(...[...object.children].reverse())
  }
}

/** Has slicers and timelines that filter several pivot tables go on without one. */
export function untieControls(wb: Workbook, id: string): void {
  for (const { objects } of wb.sheets) {
    eachSlicer(objects, ({ src }) => {
      if (typeof src !== 'object' || !Array.isArray(src.also)) return
      const others = src.also.filter(other => other !== id)
      if (src.pivot === id && others.length > 0) src.pivot = others.shift()
      if (others.length > 0) src.also = others
      else delete src.also
    })
  }
}

/** What a slicer filters, when that is the table of this name. */
function sourceOn(slicer: ObjectRecord, table: string): SlicerSource | null {
  const { src } = slicer
  return typeof src === 'object' && isSame(src.table, table.toLowerCase()) ? src : null
}

/** Points slicers at another table. */
export function renameSlicerTable(slicer: ObjectRecord, oldName: string, newName: string): void {
  const source = sourceOn(slicer, oldName)
  if (source) source.table = newName
}

/** Points a pivot table at another table. */
export function renamePivotTable(pivot: Pick<Pivot, 'src'>, oldName: string, newName: string): void {
  if (isSame(pivot.src.table, oldName.toLowerCase())) pivot.src.table = newName
}

/** What a view remembers of its sheets, with a table's filter under the new name. */
const renameInLooks = (looks: readonly SheetLook[], old: string, newName: string): SheetLook[] =>
  looks.map(look => {
    if (!look.tables?.some(({ name }) => isSame(name, old))) return look
    return {
      ...look,
      tables: look.tables.map(table => (isSame(table.name, old) ? { ...table, name: newName } : table)),
    }
  })

/** Has slicers, pivot tables, queries, custom views and the data model follow a table's new name. */
export function followTableName(wb: Workbook, oldName: string, newName: string): void {
  const old = oldName.toLowerCase()
  for (const { pivots, keptPivots } of wb.sheets) {
    for (const pivot of [...pivots, ...keptPivots]) renamePivotTable(pivot, oldName, newName)
  }
  forEachSlicer(wb, slicer => renameSlicerTable(slicer, oldName, newName))
  if (wb.model) modelNames.renameTable(wb, old, newName)
  for (const { source, load } of wb.queries) {
    if (source.kind === 'table' && source.item && 'table' in source.item && isSame(source.item.table, old)) {
      source.item.table = newName
    }
    if (load?.to === 'table' && isSame(load.table, old)) load.table = newName
  }
  for (const { lists } of wb.props.xmlMaps ?? []) {
    for (const list of lists) if (isSame(list.table, old)) list.table = newName
  }
  const { customViews } = wb.props
  if (customViews) {
    wb.props.customViews = customViews.map(view => ({ ...view, sheets: renameInLooks(view.sheets, old, newName) }))
  }
}

/** Has the query that fills a table know a column by its new name, or the next refresh would bring it a second time. */
function renameLoaded(load: TableLoad, oldName: string, newName: string): void {
  const { cols, types = {}, titles = {} } = load
  const at = cols?.findIndex(name => isSame(name, oldName.toLowerCase())) ?? -1
  if (!cols || at < 0) return
  const now = (name: string): string => (name === cols[at] ? newName : name)
  const given = Object.keys(titles).find(name => titles[name] === cols[at]) ?? cols[at]!
  const others = Object.entries(titles).filter(([name]) => name !== given)
  load.types = Object.fromEntries(Object.entries(types).map(([name, type]) => [now(name), type]))
  load.titles = Object.fromEntries(given === newName ? others : [...others, [given, newName]])
  load.cols = cols.map(now)
  if (Object.keys(load.titles).length === 0) delete load.titles
}

/** Has slicers, pivot tables, queries and the data model follow a column's new name. */
export function followColumnName(wb: Workbook, table: string, oldName: string, newName: string): void {
  wb.journal?.push({ table, column: oldName, now: newName })
  const old = oldName.toLowerCase()
  for (const field of wb.getTable(table)?.t.query?.fields ?? []) if (isSame(field[0], old)) field[0] = newName
  const pivots = new Set<unknown>()
  for (const sheet of wb.sheets) {
    for (const pivot of sheet.pivots) {
      if (!isSame(pivot.src.table, table.toLowerCase())) continue
      pivots.add(pivot.id)
      renamePivotFields(pivot, field => (isSame(field, old) ? newName : field))
    }
  }
  forEachSlicer(wb, slicer => {
    const { src } = slicer
    if (typeof src !== 'object') return
    if (sourceOn(slicer, table) && isSame(String(src.col), old)) src.col = newName
    if (src.pivot !== undefined && pivots.has(src.pivot) && isSame(src.field, old)) src.field = newName
  })
  for (const { load } of wb.queries) {
    if (load?.to === 'table' && isSame(load.table, table.toLowerCase())) renameLoaded(load, oldName, newName)
  }
  if (wb.model) modelNames.renameColumn(wb, table, oldName, newName)
}

/** Lists and tables of a pivot record that name source fields. */
const FIELD_LISTS = ['rows', 'cols', 'filters'] as const
const FIELD_TABLES = ['hidden', 'group', 'sort', 'order', 'folded', 'names', 'labels'] as const

/** Gives the source fields of a pivot table the names that `renamed` gives to them. */
export function renamePivotFields(pivot: Pivot, renamed: (field: string) => string): void {
  for (const area of FIELD_LISTS) {
    const fields = pivot[area]
    if (Array.isArray(fields)) pivot[area] = fields.map(renamed)
  }
  for (const area of FIELD_TABLES) {
    const byField = pivot[area]
    if (typeof byField !== 'object' || byField === null) continue
    const entries = Object.entries(byField)
    pivot[area] = Object.fromEntries(entries.map(([field, value]) => [renamed(field), value]))
  }
  if (!Array.isArray(pivot.vals)) return
  for (const value of pivot.vals) if (typeof value?.f === 'string' && !value.measure) value.f = renamed(value.f)
}
