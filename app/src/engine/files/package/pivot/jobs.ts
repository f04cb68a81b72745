// Decides before any sheet is written which pivot tables, slicers and timelines a package gets, and makes their parts.

import { EPOCH, foldCase, MAX_COLS, MAX_ROWS, MS_DAY, overlaps } from '../../../core/index.ts'
import {
  computePivot,
  controlsAmong,
  fieldsHeld,
  hiddenOf,
  type Pivot,
  type PivotResult,
  type Slicer,
  type Timeline,
} from '../../../data/pivot/index.ts'
import type { Rect } from '../../../types.ts'
import type { ObjectRecord } from '../../../workbook/records.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import type { Workbook } from '../../../workbook/workbook.ts'
import type { PackageWriting } from '../writing.ts'
import { cacheXml, recordsXml } from './cache-xml.ts'
import {
  type ControlKind,
  cacheName,
  pivotSlicerCacheXml,
  tableSlicerCacheXml,
  timelineCacheXml,
} from './control-xml.ts'
import { type PivotField, pivotFields } from './fields.ts'
import { areaBelowFilters, type DateFilter, tableXml } from './table-xml.ts'

/** A pivot table that is written as such. */
export interface PivotJob {
  /** Counts them, from 1. */
  n: number
  pivot: Pivot
  /** Place of its sheet, from 1. */
  tabId: number
  cacheId: number
  fields: readonly PivotField[]
  dateFilters: readonly DateFilter[]
  cache: string
  records: readonly string[]
  table: string
  empty: boolean
  /** Its cells below the report filters. */
  area: Rect
}

/** A slicer or timeline that is written. */
export interface ControlJob {
  o: Slicer | Timeline
  sheet: Sheet
  cache: string
  /** Name of its shape. */
  name: string
  kind: ControlKind
  /** Path of its cache, and the part itself. */
  path: string
  xml: string
}

interface NamedControl {
  o: Slicer | Timeline
  sheet: Sheet
  cache: string
}

const controlsOf = (wb: Workbook, taken: Set<string>): NamedControl[] =>
  wb.sheets.flatMap(sheet =>
    controlsAmong(sheet.objects).map(o => {
      const field = o.src.field ?? ('col' in o.src ? o.src.col : undefined) ?? 'Field'
      return { o, sheet, cache: cacheName(o.kind === 'timeline' ? 'NativeTimeline_' : 'Slicer_', field, taken) }
    }),
  )

/** The days that the timelines of a pivot table leave; one per field that has dates. */
function dateFiltersOf(controls: readonly NamedControl[], fields: readonly PivotField[]): DateFilter[] {
  const filters: DateFilter[] = []
  for (const { o, cache } of controls) {
    const { field = '' } = o.src
    if (o.kind !== 'timeline' || !o.sel || filters.some(filter => filter.field === field)) continue
    if (!fields.find(({ profile }) => profile.name === field)?.profile.dates) continue
    const { from, to } = o.sel
    filters.push({ field, from: Math.floor(from), to: Math.floor(to), id: filters.length + 1, name: cache })
  }
  return filters
}

/**
 * Where a pivot table stands in the file; null when it has no place. One whose source has grown since it was laid
 * out may need more cells than are free: other programs take tables that overlap for damage, so it keeps its old ones.
 */
function placeOf(pivot: Pivot, result: PivotResult, others: readonly Rect[]): Rect | null {
  const isFree = (area: Rect): boolean =>
    area.r2 < MAX_ROWS && area.c2 < MAX_COLS && !others.some(other => overlaps(area, other))
  const area = areaBelowFilters(pivot, result)
  if (isFree(area) || !pivot.out) return isFree(area) ? area : null
  const { r2, c2 } = pivot.out
  const last = { ...area, r2: Math.max(area.r1, r2), c2: Math.max(area.c1, c2) }
  return isFree(last) ? last : null
}

function pivotJob(
  out: PackageWriting,
  record: Pivot,
  { tabId, n }: Pick<PivotJob, 'tabId' | 'n'>,
  controls: readonly NamedControl[],
  others: readonly Rect[],
): PivotJob | null {
  const result = computePivot(out.wb, record)
  if ('error' in result || result.src.fields.length === 0) return null
  const { src, empty } = result
  // All its fields are gone from the source: what it showed last says more than an empty table.
  if (empty && record.rows.length + record.cols.length + record.vals.length > 0) return null
  const pivot = fieldsHeld(record, src)
  const area = placeOf(pivot, result, others)
  if (!area) return null
  const fields = pivotFields(
    pivot,
    src,
    controls.map(({ o }) => o),
  )
  const cacheId = 1000 + n
  const numFmtId = (code: string): number => (code === 'General' ? 0 : out.styles.numFmtId(code))
  const refreshed = ((Date.now() - EPOCH) / MS_DAY).toFixed(6)
  const dateFilters = dateFiltersOf(controls, fields)
  return {
    n,
    pivot,
    tabId,
    cacheId,
    fields,
    dateFilters,
    cache: cacheXml(src, fields, { pivotCacheId: cacheId, refreshed, numFmtId, table: record.src.table }),
    records: recordsXml(src, fields),
    table: tableXml(pivot, fields, result, { cacheId: n, area, numFmtId, dateFilters }),
    empty,
    area,
  }
}

// ---- slicers and timelines ----

/** Numbers of caches; those of slicers share one row. */
interface CacheNumbers {
  slicers: number
  timelines: number
}

function pivotControl({ o, cache }: NamedControl, job: PivotJob, numbers: CacheNumbers) {
  const field = job.fields.find(({ profile }) => profile.name === o.src.field)
  if (!field) return null
  const { tabId, cacheId, pivot } = job
  const tie = { tabId, pivotName: pivot.name, pivotCacheId: cacheId, sourceName: field.profile.fileName }
  if (o.kind === 'timeline') {
    const { dates } = field.profile
    if (!dates) return null
    const filterId = job.dateFilters.find(({ name }) => name === cache)?.id
    const days = { lo: Math.floor(dates.min), hi: Math.floor(dates.max) }
    const xml = timelineCacheXml(o, cache, { ...tie, ...days, filterId })
    return { kind: 'timeline' as const, path: `xl/timelineCaches/timelineCache${++numbers.timelines}.xml`, xml }
  }
  // Files have one state for both: what the pivot table itself hides of the field is the slicer's from now on.
  const { name } = field.profile
  const isOnAxis = [pivot.rows, pivot.cols, pivot.filters].some(names => names.includes(name))
  const hidden = new Set([...(o.hiddenItems ?? []), ...(isOnAxis ? hiddenOf(pivot, name) : [])].map(foldCase))
  const { items } = field
  const xml = pivotSlicerCacheXml(o, cache, { ...tie, items, isHidden: ({ label }) => hidden.has(foldCase(label)) })
  return { kind: 'pivot' as const, path: `xl/slicerCaches/slicerCache${++numbers.slicers}.xml`, xml }
}

function tableControl(out: PackageWriting, { o, cache }: NamedControl, numbers: CacheNumbers) {
  if (o.kind !== 'slicer' || !o.src.table) return null
  const found = out.wb.getTable(o.src.table)
  const col = foldCase(o.src.col ?? '')
  const column = found?.t.header ? found.t.columns.findIndex(({ name }) => foldCase(name) === col) + 1 : 0
  const tableId = found && out.tableNumbers.get(found.t)
  if (!column || !tableId) return null
  const xml = tableSlicerCacheXml(o, cache, { tableId, column })
  return { kind: 'table' as const, path: `xl/slicerCaches/slicerCache${++numbers.slicers}.xml`, xml }
}

/** The name of a control's shape; no two have one. */
function shapeName({ o, cache }: NamedControl, taken: Set<string>): string {
  const base = o.name || cache
  let name = base
  for (let n = 2; taken.has(name.toLowerCase()); n++) name = `${base} ${n}`
  taken.add(name.toLowerCase())
  return name
}

export interface PivotJobs {
  pivots: readonly PivotJob[]
  controls: ReadonlyMap<ObjectRecord, ControlJob>
}

export function planPivots(out: PackageWriting): PivotJobs {
  const { wb, sheets } = out
  const controls = controlsOf(wb, new Set([...wb.names.values()].map(({ name }) => name.toLowerCase())))
  const pivots: PivotJob[] = []
  for (const [i, sheet] of sheets.entries()) {
    const placed: Rect[] = [...sheet.tables]
    for (const pivot of sheet.pivots) {
      // Those over the data model travel with it.
      if (pivot.src.model) continue
      const own = controls.filter(({ o }) => pivot.id && o.src.pivot === pivot.id)
      const others = sheet.pivots.flatMap(other => (other !== pivot && other.out ? [other.out] : []))
      let job: PivotJob | null = null
      try {
        job = pivotJob(out, pivot, { tabId: i + 1, n: pivots.length + 1 }, own, [...placed, ...others])
      } catch {
        // Its cells are written as any others.
      }
      if (!job) {
        out.options.onLoss?.(
          `The PivotTable "${pivot.name}" was saved as its values: its source data is gone or has other columns, or there is no room for it.`,
        )
        continue
      }
      pivots.push(job)
      placed.push(job.area)
      if (!pivot.out) continue
      const zones = out.pivotZones.get(sheet) ?? []
      out.pivotZones.set(sheet, [...zones, { ...pivot.out, empty: job.empty }])
    }
  }
  const jobs = new Map<ObjectRecord, ControlJob>()
  const taken = new Set<string>()
  const numbers = { slicers: 0, timelines: 0 }
  for (const control of controls) {
    const name = shapeName(control, taken)
    const { src } = control.o
    const job = pivots.find(({ pivot }) => pivot.id === src.pivot)
    const made = src.pivot ? job && pivotControl(control, job, numbers) : tableControl(out, control, numbers)
    if (made) jobs.set(control.o, { ...control, name, ...made })
  }
  return { pivots, controls: jobs }
}
