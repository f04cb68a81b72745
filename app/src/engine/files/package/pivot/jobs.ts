// Decides before any sheet is written which pivot tables, slicers and timelines a package gets, and makes their parts.

import { foldCase, MAX_COLS, MAX_ROWS, overlaps } from '../../../core/index.ts'
import { parse, unx } from '../../../core/xml.ts'
import {
  computePivot,
  controlsAmong,
  fieldsHeld,
  type Pivot,
  type PivotResult,
  pivotsOf,
  readingsOf,
  type Slicer,
  shownRects,
  type Timeline,
} from '../../../data/pivot/index.ts'
import type { Rect } from '../../../types.ts'
import type { ObjectRecord } from '../../../workbook/records.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import type { Workbook } from '../../../workbook/workbook.ts'
import type { PackageWriting } from '../writing.ts'
import { PivotCache } from './caches.ts'
import {
  type ControlKind,
  cacheName,
  pivotSlicerCacheXml,
  tableSlicerCacheXml,
  timelineCacheXml,
} from './control-xml.ts'
import { isHidden, type PivotField, pivotFields } from './fields.ts'
import {
  addReadBack,
  controlText,
  isNumberTaken,
  type ReadBackParts,
  type ReadBackTable,
  tablesToReadBack,
} from './read-back.ts'
import { saidBy } from './read-controls.ts'
import { areaBelowFilters, type DateFilter, tableXml } from './table-xml.ts'

/** A pivot table that is written as such. */
export interface PivotJob {
  /** Counts them, from 1. */
  n: number
  pivot: Pivot
  /** Place of its sheet, from 1. */
  tabId: number
  cache: PivotCache
  fields: readonly PivotField[]
  dateFilters: readonly DateFilter[]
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

/** The name that a control's cache had in its file: formulas there may go by it. */
const nameInFile = ({ keptCache }: Slicer | Timeline): string =>
  keptCache ? unx(parse(keptCache.text).attrs.get('name') ?? '') : ''

/**
 * All slicers and timelines with the names of their caches. Slicers of one field that let the same items through have
 * one, so that a click on one shows on all.
 */
function controlsOf(wb: Workbook): NamedControl[] {
  const all = wb.sheets.flatMap(sheet => controlsAmong(sheet.objects).map(o => ({ o, sheet, known: nameInFile(o) })))
  const taken = new Set(
    [...wb.names.values(), ...all].map(one => ('known' in one ? one.known : one.name).toLowerCase()),
  )
  const names = new Map<string, string>()
  return all.map(({ o, sheet, known }) => {
    const says = JSON.stringify([o.kind, o.src, saidBy(o)])
    let cache = names.get(says)
    if (cache === undefined) {
      const field = o.src.field ?? ('col' in o.src ? o.src.col : undefined) ?? 'Field'
      const isFree = known !== '' && ![...names.values()].includes(known)
      cache = isFree ? known : cacheName(o.kind === 'timeline' ? 'NativeTimeline_' : 'Slicer_', field, taken)
      names.set(says, cache)
    }
    return { o, sheet, cache }
  })
}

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

/** A pivot table that can be written, before it has a cache. */
interface Candidate extends Pick<PivotJob, 'pivot' | 'tabId' | 'area'> {
  result: PivotResult
  controls: readonly NamedControl[]
}

/** What is written of a pivot table of the workbook; null when it can't be written as such. */
function candidateOf(
  wb: Workbook,
  record: Pivot,
  tabId: number,
  controls: readonly NamedControl[],
  others: readonly Rect[],
): Candidate | null {
  const result = computePivot(wb, record)
  if ('error' in result || result.src.fields.length === 0) return null
  const { src, empty } = result
  // All its fields are gone from the source: what it showed last says more than an empty table.
  if (empty && record.rows.length + record.cols.length + record.vals.length > 0) return null
  const pivot = fieldsHeld(record, src)
  const area = placeOf(pivot, result, others)
  return area && { pivot, tabId, area, result, controls }
}

/** Slicers know caches by numbers from this one on. */
const FIRST_NUMBER = 1001

/** The cache of a pivot table: one that is there already if possible. */
function cacheFor(out: PackageWriting, caches: PivotCache[], candidate: Candidate): PivotCache {
  const { pivot, result, controls } = candidate
  const { src } = result
  const filters = controls.map(({ o }) => o)
  const known = caches.find(cache => cache.take(pivot, src, filters))
  if (known) return known
  let id = FIRST_NUMBER + caches.length
  while (isNumberTaken(out, id)) id += FIRST_NUMBER
  const cache = new PivotCache(caches.length + 1, id, src, pivot.src.table)
  cache.take(pivot, src, filters)
  caches.push(cache)
  return cache
}

/** What a pivot table gets in the package. */
interface Cached {
  candidate: Candidate
  cache: PivotCache
}

/** Cache names of the slicers and timelines that filter a pivot table here, but can't in other programs. */
function strangersOf({ candidate, cache }: Cached, all: readonly Cached[]): string[] {
  const cacheOf = (id: string): PivotCache | undefined => all.find(other => other.candidate.pivot.id === id)?.cache
  const isElsewhere = ({ o }: NamedControl): boolean =>
    pivotsOf(o)
      .map(cacheOf)
      .find(own => own !== undefined) !== cache
  return candidate.controls.filter(isElsewhere).map(control => control.cache)
}

function jobOf(out: PackageWriting, n: number, { candidate, cache }: Cached, strangers: readonly string[]): PivotJob {
  const { pivot, tabId, area, result, controls } = candidate
  const fields = pivotFields(
    pivot,
    result.src,
    cache.profiles,
    controls.map(({ o }) => o),
  )
  const dateFilters = dateFiltersOf(controls, fields)
  const sheet = out.sheets[tabId - 1]!
  const reads = readingsOf(sheet, sheet.pivots.find(({ id }) => id === pivot.id) ?? pivot)
  const options = {
    ...{ cacheId: cache.n, area, dateFilters, strangers, reads },
    sheetName: (uid: number) => sheet.wb.sheetByUid(uid)?.name ?? '',
    numFmtId: (code: string) => numFmtIdOf(out, code),
  }
  const table = tableXml(pivot, fields, result, options)
  return { n, pivot, tabId, cache, fields, dateFilters, table, empty: result.empty, area }
}

/** Number of a number format in the package. */
export const numFmtIdOf = ({ styles }: PackageWriting, code: string): number =>
  code === 'General' ? 0 : styles.numFmtId(code)

// ---- slicers and timelines ----

/** Numbers of caches; those of slicers share one row. */
interface CacheNumbers {
  slicers: number
  timelines: number
}

/** The pivot tables that a control filters and that share the cache of the first one. */
function filteredBy(out: PackageWriting, { o }: NamedControl, pivots: readonly PivotJob[]): PivotJob[] {
  const ids = pivotsOf(o)
  const all = ids.flatMap(id => pivots.filter(({ pivot }) => pivot.id === id))
  const together = all.filter(({ cache }) => cache === all[0]!.cache)
  for (const { pivot } of all) {
    if (together.some(job => job.pivot === pivot)) continue
    const kind = o.kind === 'timeline' ? 'timeline' : 'slicer'
    out.options.onLoss?.(
      `In other programs the ${kind} "${o.caption ?? o.name ?? o.src.field}" won't filter the PivotTable "${pivot.name}", which groups its data in another way.`,
    )
  }
  tellOwnFilters(out, o, together)
  return together
}

/** Other programs have all tables of a slicer hide what one of them hides itself. */
function tellOwnFilters({ options }: PackageWriting, { src }: Slicer | Timeline, jobs: readonly PivotJob[]): void {
  const hiddenIn = ({ fields }: PivotJob): string =>
    (fields.find(({ profile }) => profile.name === src.field)?.ownHidden ?? []).map(({ label }) => label).join('\n')
  const [first, ...others] = jobs
  for (const { pivot } of first ? others.filter(job => hiddenIn(job) !== hiddenIn(first)) : []) {
    options.onLoss?.(
      `In other programs the PivotTables "${first!.pivot.name}" and "${pivot.name}" will hide the same items of "${src.field}", because one slicer filters both.`,
    )
  }
}

function pivotControl({ o, cache }: NamedControl, jobs: readonly PivotJob[], numbers: CacheNumbers) {
  const [job] = jobs
  const field = job?.fields.find(({ profile }) => profile.name === o.src.field)
  if (!job || !field) return null
  const pivots = jobs.map(({ tabId, pivot: { name } }) => ({ tabId, name }))
  const tie = { pivots, pivotCacheId: job.cache.id, sourceName: field.profile.fileName }
  if (o.kind === 'timeline') {
    const { dates } = field.profile
    if (!dates) return null
    const filterId = job.dateFilters.find(({ name }) => name === cache)?.id
    const days = { lo: Math.floor(dates.min), hi: Math.floor(dates.max) }
    const xml = timelineCacheXml(o, cache, { ...tie, ...days, filterId })
    return { kind: 'timeline' as const, path: `xl/timelineCaches/timelineCache${++numbers.timelines}.xml`, xml }
  }
  // Files have one state for both: what the pivot table itself hides of the field is the slicer's from now on.
  const { items } = field
  const xml = pivotSlicerCacheXml(o, cache, { ...tie, items, isHidden: item => isHidden(field, item) })
  return { kind: 'pivot' as const, path: `xl/slicerCaches/slicerCache${++numbers.slicers}.xml`, xml }
}

/** The part of a slicer or timeline that goes back as it was read. */
function readBackControl({ kind }: Slicer | Timeline, xml: string, numbers: CacheNumbers) {
  return kind === 'timeline'
    ? { kind, path: `xl/timelineCaches/timelineCache${++numbers.timelines}.xml`, xml }
    : { kind: 'pivot' as const, path: `xl/slicerCaches/slicerCache${++numbers.slicers}.xml`, xml }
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

/**
 * Tells that a slicer or timeline has no place in the file. Those of pivot tables in an item of
 * the program's own are there, too.
 */
function tellLeftOut(
  { options }: PackageWriting,
  { kind, caption, name, src }: Slicer | Timeline,
  own: ReadonlySet<string>,
): void {
  if (src.pivot !== undefined && own.has(src.pivot)) return
  const why = src.pivot
    ? 'its field is gone, or its PivotTable was saved as its values'
    : 'table' in src && src.table
      ? 'its column is gone, or its table has no header row'
      : 'the Data Model that it reads was changed'
  options.onLoss?.(`The ${kind} "${caption ?? name ?? src.field}" was left out: ${why}.`)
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
  caches: readonly PivotCache[]
  pivots: readonly PivotJob[]
  /** Those that go back as they were read. */
  back: ReadBackParts
  /**
   * The ids of those that other programs couldn't lay out: an item of the program's own has
   * them, and the sheets their cells.
   */
  own: ReadonlySet<string>
  controls: ReadonlyMap<ObjectRecord, ControlJob>
}

/** The pivot tables that are written as such; of each other one the user hears. */
function candidatesOf(
  out: PackageWriting,
  controls: readonly NamedControl[],
  isBack: (pivot: Pivot) => boolean,
): Candidate[] {
  const candidates: Candidate[] = []
  for (const [i, sheet] of out.sheets.entries()) {
    const placed: Rect[] = [...sheet.tables]
    for (const pivot of sheet.pivots) {
      // Those over the data model travel with it.
      if (pivot.src.model || isBack(pivot)) continue
      const own = controls.filter(({ o }) => pivot.id && pivotsOf(o).includes(pivot.id))
      const others = sheet.pivots.flatMap(other => (other !== pivot && other.out ? [other.out] : []))
      let candidate: Candidate | null = null
      try {
        candidate = candidateOf(out.wb, pivot, i + 1, own, [...placed, ...others])
      } catch {
        // Its cells are written as any others.
      }
      if (!candidate) {
        out.options.onLoss?.(
          `Other programs will only show the last values of the PivotTable "${pivot.name}": its source data is gone or has other columns, or there is no room for it.`,
        )
        continue
      }
      candidates.push(candidate)
      placed.push(candidate.area)
      const zones = out.pivotZones.get(sheet) ?? []
      const { empty } = candidate.result
      out.pivotZones.set(sheet, [...zones, ...shownRects(pivot).map(rect => ({ ...rect, empty }))])
    }
  }
  return candidates
}

type ControlCache = Pick<ControlJob, 'kind' | 'path' | 'xml'>

/** Makes the caches of slicers and timelines, each once for all that share it; `asRead` are those that go back. */
function planControls(
  out: PackageWriting,
  controls: readonly NamedControl[],
  back: readonly ReadBackTable[],
  pivots: readonly PivotJob[],
  own: ReadonlySet<string>,
): { jobs: Map<ObjectRecord, ControlJob>; asRead: string[] } {
  const jobs = new Map<ObjectRecord, ControlJob>()
  const asRead: string[] = []
  const taken = new Set<string>()
  const numbers = { slicers: 0, timelines: 0 }
  const caches = new Map<string, ControlCache | null>()
  const cacheOf = (control: NamedControl): ControlCache | null => {
    const { o, cache } = control
    const text = controlText(out, o, cache, back)
    if (text !== null) {
      asRead.push(text)
      return readBackControl(o, text, numbers)
    }
    return o.src.pivot
      ? pivotControl(control, filteredBy(out, control, pivots), numbers)
      : tableControl(out, control, numbers)
  }
  for (const control of controls) {
    const name = shapeName(control, taken)
    let made = caches.get(control.cache)
    if (made === undefined) caches.set(control.cache, (made = cacheOf(control)))
    if (made) jobs.set(control.o, { ...control, name, ...made })
    else tellLeftOut(out, control.o, own)
  }
  return { jobs, asRead }
}

export function planPivots(out: PackageWriting): PivotJobs {
  const controls = controlsOf(out.wb)
  const back = tablesToReadBack(out)
  const candidates = candidatesOf(out, controls, ({ id }) => back.some(table => table.id === id))
  const caches: PivotCache[] = []
  const cached = candidates.map(candidate => ({ candidate, cache: cacheFor(out, caches, candidate) }))
  const pivots = cached.map((own, i) => jobOf(out, i + 1, own, strangersOf(own, cached)))
  const held = new Set([...back, ...pivots.map(({ pivot }) => pivot)].map(({ id }) => id))
  const all = out.sheets.flatMap(sheet => sheet.pivots.map(({ id }) => id))
  const own = new Set(all.filter(id => !held.has(id)))
  const { jobs, asRead } = planControls(out, controls, back, pivots, own)
  return { caches, pivots, back: addReadBack(out, back, asRead, caches.length), own, controls: jobs }
}
