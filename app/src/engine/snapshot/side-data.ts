// Everything a sheet keeps beside its cells, as undo remembers it: sizes, hidden rows, merges, notes,
// rules, tables, charts and the rest. How a person looks at the sheet (zoom, scrolling, split) is left out.
import type { Workbook } from '../index.ts'
import { RowSet } from '../workbook/row-set.ts'
import type { Sheet } from '../workbook/sheet.ts'
import { fresh, share } from './share.ts'

/** Fields that are lists, records and single values. */
const plainOf = (s: Sheet) => ({
  merges: s.merges,
  freeze: s.freeze,
  filter: s.filter,
  condFormats: s.condFormats,
  validations: s.validations,
  tabColor: s.tabColor,
  hidden: s.hidden,
  veryHidden: s.veryHidden,
  protection: s.protection,
  showGrid: s.showGrid,
  pageSetup: s.pageSetup,
  allStyle: s.allStyle,
  defaultColW: s.defaultColW,
  defaultRowH: s.defaultRowH,
  printArea: s.printArea,
  breaks: s.breaks,
  background: s.background,
  charts: s.charts,
  objects: s.objects,
  sparklines: s.sparklines,
  tables: s.tables,
  pivots: s.pivots,
  advFilter: s.advFilter,
  scenarios: s.scenarios,
  dataTables: s.dataTables,
  allowRanges: s.allowRanges,
  solver: s.solver,
})

/** Fields that map rows, columns or cell keys to something. */
const mapsOf = (s: Sheet) => ({
  colWidths: s.colWidths,
  rowHeights: s.rowHeights,
  colStyles: s.colStyles,
  rowStyles: s.rowStyles,
  comments: s.comments,
  links: s.links,
  rowLevels: s.rowLevels,
  colLevels: s.colLevels,
})

/** Fields that are sets of rows or columns. */
const setsOf = (s: Sheet) => ({
  hiddenCols: s.hiddenCols,
  autoRows: s.autoRows,
  rowCollapsed: s.rowCollapsed,
  colCollapsed: s.colCollapsed,
})

/** Fields that are sets of rows in runs. */
const runsOf = (s: Sheet) => ({
  hiddenRows: s.hiddenRows.runs,
  filteredRows: s.filteredRows.runs,
})

/** A map's entries in order. */
interface MapCopy {
  readonly keys: readonly number[]
  readonly values: readonly unknown[]
}

/** What a sheet kept at one moment. Snapshots of moments between which nothing changed are one object. */
export interface SideData {
  readonly plain: Readonly<ReturnType<typeof plainOf>>
  readonly maps: { readonly [K in keyof ReturnType<typeof mapsOf>]: MapCopy }
  readonly sets: { readonly [K in keyof ReturnType<typeof setsOf>]: readonly number[] }
  readonly runs: ReturnType<typeof runsOf>
}

const NO_ENTRIES: MapCopy = { keys: [], values: [] }

function copyMap(live: ReadonlyMap<number, unknown>, earlier: MapCopy = NO_ENTRIES): MapCopy {
  const { keys, values } = earlier
  let i = 0
  if (live.size === keys.length) {
    for (const [key, value] of live) {
      if (keys[i] !== key || share(value, values[i]) !== values[i]) break
      i++
    }
    if (i === keys.length) return earlier
  }
  return { keys: [...live.keys()], values: [...live.values()].map((value, at) => share(value, values[at])) }
}

function copySet(live: ReadonlySet<number>, earlier: readonly number[] = []): readonly number[] {
  if (live.size !== earlier.length) return [...live]
  let i = 0
  for (const item of live) if (earlier[i++] !== item) return [...live]
  return earlier
}

/** Copies each field of a record by itself; the earlier copies come back when none changed. */
function copyEach<T extends object, C>(
  live: T,
  earlier: { readonly [K in keyof T]: C } | undefined,
  copy: (value: T[keyof T], earlier?: C) => C,
): { readonly [K in keyof T]: C } {
  const copies = { ...earlier } as { [K in keyof T]: C }
  let differs = earlier === undefined
  for (const field in live) {
    copies[field] = copy(live[field], earlier?.[field])
    differs ||= copies[field] !== earlier?.[field]
  }
  return differs ? copies : earlier!
}

/** What a sheet keeps now, sharing with an earlier snapshot whatever reads the same. */
export function sideDataOf(sheet: Sheet, earlier?: SideData): SideData {
  const plain = share(plainOf(sheet), earlier?.plain)
  const maps = copyEach(mapsOf(sheet), earlier?.maps, copyMap)
  const sets = copyEach(setsOf(sheet), earlier?.sets, copySet)
  const runs = share(runsOf(sheet), earlier?.runs)
  const isPlainSame = plain === earlier?.plain && runs === earlier.runs
  return isPlainSame && maps === earlier.maps && sets === earlier.sets ? earlier : { plain, maps, sets, runs }
}

/** The fields of a snapshot that differ from another one, as values to put on a sheet. */
function changedFields<T extends object>(from: T, to: T, revive: (copy: T[keyof T]) => unknown): Partial<Sheet> {
  const changed: { [field: string]: unknown } = {}
  for (const field in to) if (from[field] !== to[field]) changed[field] = revive(to[field])
  return changed
}

/**
 * Puts back what a sheet kept; fields that did not change stay the objects they are. Queues the formulas that
 * read hidden rows and merged areas. True when tables changed: `tablesChanged` must follow once all is back.
 */
export function restoreSideData(wb: Workbook, sheet: Sheet, saved: SideData): boolean {
  const now = sideDataOf(sheet, saved)
  if (now === saved) return false
  Object.assign(
    sheet,
    changedFields(now.plain, saved.plain, fresh),
    changedFields(now.maps, saved.maps, ({ keys, values }) => new Map(keys.map((key, i) => [key, fresh(values[i])]))),
    changedFields(now.sets, saved.sets, items => new Set(items)),
    changedFields(now.runs, saved.runs, RowSet.ofRuns),
  )
  if (now.runs !== saved.runs) wb.rowsHiddenChanged(sheet)
  if (now.plain.merges !== saved.plain.merges) {
    // A merged area takes the room of a spilled array, and gives it back.
    for (const key of sheet.spills.keys()) wb.pendingDirty(sheet.cells.get(key)!)
    for (const cell of sheet.blockedSpills) wb.pendingDirty(cell)
  }
  return now.plain.tables !== saved.plain.tables
}
