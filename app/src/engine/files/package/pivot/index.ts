// Pivot tables, slicers and timelines in packages. Their parts are planned before any sheet is written, since cells,
// drawings and the workbook part depend on them.
import { EPOCH, MS_DAY } from '../../../core/index.ts'
import { tag } from '../../../core/xml.ts'
import type { Slicer, Timeline } from '../../../data/pivot/index.ts'
import type { CacheReader } from '../../../workbook/kept-pivots.ts'
import type { BookFeature, PackageWriting, SheetFeature, SheetWriting } from '../features.ts'
import { X14, X15 } from '../namespaces.ts'
import { RelationshipList, relativeTo } from '../relationships.ts'
import { type ControlKind, EXT, NO_SHEET, slicersPartXml, timelinesPartXml } from './control-xml.ts'
import { importPivots } from './import.ts'
import { type ControlJob, numFmtIdOf, planPivots } from './jobs.ts'
import type { ReadBackParts } from './read-back.ts'

const TYPES = 'application/vnd.openxmlformats-officedocument.spreadsheetml.'
const OFFICE_2007 = 'http://schemas.microsoft.com/office/2007/relationships/'
const OFFICE_2011 = 'http://schemas.microsoft.com/office/2011/relationships/'

const WORKBOOK = 'xl/workbook.xml'

const jobsOf = ({ pivotJobs }: PackageWriting, kind: ControlKind): ControlJob[] =>
  [...pivotJobs.controls.values()].filter(job => job.kind === kind)

/** One job for each cache of slicers and timelines, of which some may have the same. */
const cachesOf = ({ pivotJobs }: PackageWriting): ControlJob[] => [
  ...new Map(Array.from(pivotJobs.controls.values(), job => [job.path, job])).values(),
]

// ---- what belongs to sheets ----

/** The pivot tables of a sheet are tied to it by relationships alone. */
function pivotTables({ out, index, rels }: SheetWriting): string {
  for (const { n, tabId } of out.pivotJobs.pivots) {
    if (tabId === index + 1) rels.add('pivotTable', `../pivotTables/pivotTable${n}.xml`)
  }
  for (const { tabId, path } of out.pivotJobs.back.tables) {
    if (tabId === index + 1) rels.add('pivotTable', relativeTo('xl/worksheets/sheet1.xml', path))
  }
  return ''
}

/** Adds the part with a sheet's slicers of one kind, or its timelines, and gives its relationship; null without any. */
function sheetPart({ out, sheet, rels }: SheetWriting, kind: ControlKind): string | null {
  const jobs = jobsOf(out, kind).filter(job => job.sheet === sheet)
  if (jobs.length === 0) return null
  const isTimeline = kind === 'timeline'
  const name = isTimeline ? 'timeline' : 'slicer'
  const path = `${name}s/${name}${out.next(name)}.xml`
  const xml = isTimeline
    ? timelinesPartXml(jobs.map(({ o, name, cache }) => ({ o: o as Timeline, name, cache })))
    : slicersPartXml(jobs.map(({ o, name, cache }) => ({ o: o as Slicer, name, cache })))
  out.addPart(`xl/${path}`, xml, `application/vnd.ms-excel.${name}+xml`)
  return rels.add((isTimeline ? OFFICE_2011 : OFFICE_2007) + name, `../${path}`)
}

const slicerList = (id: string): string =>
  tag('x14:slicerList', { 'xmlns:x14': X14 }, tag('x14:slicer', { 'r:id': id }))

export const sheetPivots: SheetFeature = {
  write: {
    pivotTables,
    'x14:slicerList'(writing) {
      const id = sheetPart(writing, 'pivot')
      return id ? tag('ext', { uri: EXT.wsSlicers, 'xmlns:x14': X14 }, slicerList(id)) : ''
    },
    'x15:slicerList'(writing) {
      const id = sheetPart(writing, 'table')
      return id ? tag('ext', { uri: EXT.wsTableSlicers, 'xmlns:x15': X15 }, slicerList(id)) : ''
    },
    'x15:timelineRefs'(writing) {
      const id = sheetPart(writing, 'timeline')
      const refs = id && tag('x15:timelineRefs', {}, tag('x15:timelineRef', { 'r:id': id }))
      return refs ? tag('ext', { uri: EXT.wsTimelines, 'xmlns:x15': X15 }, refs) : ''
    },
  },
}

// ---- what belongs to the workbook ----

const targetOf = ({ path }: ControlJob): string => path.replace(/^xl\//, '')

function addParts(out: PackageWriting): void {
  const { caches, pivots, back } = out.pivotJobs
  const controls = cachesOf(out)
  const link = (path: string, kind: string, target: string): void => {
    const rels = new RelationshipList()
    rels.add(kind, target)
    out.addRelationships(path, rels)
  }
  for (const { n, cache, table } of pivots) {
    const path = `xl/pivotTables/pivotTable${n}.xml`
    out.addPart(path, table, `${TYPES}pivotTable+xml`)
    link(path, 'pivotCacheDefinition', `../pivotCache/pivotCacheDefinition${cache.n}.xml`)
  }
  const refreshed = ((Date.now() - EPOCH) / MS_DAY).toFixed(6)
  for (const cache of caches) {
    const { n } = cache
    const path = `xl/pivotCache/pivotCacheDefinition${n}.xml`
    const xml = cache.xml(refreshed, code => numFmtIdOf(out, code))
    out.addPart(path, xml, `${TYPES}pivotCacheDefinition+xml`)
    link(path, 'pivotCacheRecords', `pivotCacheRecords${n}.xml`)
    out.addPart(`xl/pivotCache/pivotCacheRecords${n}.xml`, cache.records(), `${TYPES}pivotCacheRecords+xml`)
    out.rels.add('pivotCacheDefinition', `pivotCache/pivotCacheDefinition${n}.xml`)
  }
  for (const { path, xml, kind } of controls) {
    out.addPart(path, xml, `application/vnd.ms-excel.${kind === 'timeline' ? 'timeline' : 'slicer'}Cache+xml`)
  }
  for (const { path } of back.caches) out.rels.add('pivotCacheDefinition', relativeTo(WORKBOOK, path))
  for (const { path } of chartPivots(out)) out.rels.add('pivotTable', relativeTo(WORKBOOK, path))
  for (const job of controls) {
    out.rels.add(job.kind === 'timeline' ? `${OFFICE_2011}timelineCache` : `${OFFICE_2007}slicerCache`, targetOf(job))
  }
}

/** The pivot tables that stand on no sheet. */
const chartPivots = ({ pivotJobs }: PackageWriting): ReadBackParts['tables'] =>
  pivotJobs.back.tables.filter(({ tabId }) => tabId === NO_SHEET)

const relTo = ({ rels }: PackageWriting, target: string): string | undefined =>
  rels.list.find(rel => rel.target === target)?.id

/** The extension of the workbook part that lists caches of one kind. */
function cacheList(out: PackageWriting, kind: ControlKind, uri: string, list: string, entry: string): string {
  const jobs = cachesOf(out).filter(job => job.kind === kind)
  const entries = jobs.map(job => tag(entry, { 'r:id': relTo(out, targetOf(job)) }))
  if (entries.length === 0) return ''
  const space = kind === 'pivot' ? { 'xmlns:x14': X14 } : { 'xmlns:x15': X15 }
  const inner = tag(list, kind === 'table' ? { 'xmlns:x14': X14 } : {}, entries.join(''))
  return tag('ext', { uri, ...space }, inner)
}

/** Caches as the workbook part lists them; `reader` is what reads those that stand apart. */
function pivotCaches(out: PackageWriting, reader?: CacheReader): string {
  const { caches: own, back } = out.pivotJobs
  const caches = [
    ...(reader ? [] : own.map(({ n }) => ({ cacheId: n, path: `xl/pivotCache/pivotCacheDefinition${n}.xml` }))),
    ...back.caches.filter(cache => cache.reader === reader),
  ]
  return caches
    .map(({ cacheId, path }) => tag('pivotCache', { cacheId, 'r:id': relTo(out, relativeTo(WORKBOOK, path)) }))
    .join('')
}

/** An extension of the workbook part around some entries; "" without any. */
function extension(uri: string, list: string, entries: string): string {
  const space = list.startsWith('x14:') ? { 'xmlns:x14': X14 } : { 'xmlns:x15': X15 }
  return entries && tag('ext', { uri, ...space }, tag(list, {}, entries))
}

export const pivotTablesAndSlicers: BookFeature = {
  read: importPivots,
  prepare(out) {
    out.pivotJobs = planPivots(out)
    for (const { cache } of cachesOf(out)) {
      // Some programs call caches by words that don't look like names.
      if (!out.wb.names.has(cache.toLowerCase())) out.names.push(tag('definedName', { name: cache }, '#N/A'))
    }
  },
  addParts,
  write: {
    pivotCaches(out) {
      const caches = pivotCaches(out)
      return caches && tag('pivotCaches', {}, caches)
    },
    'x14:pivotCaches': out => extension(EXT.cachesOfSlicers, 'x14:pivotCaches', pivotCaches(out, 'slicers')),
    'x14:slicerCaches': out => cacheList(out, 'pivot', EXT.wbSlicers, 'x14:slicerCaches', 'x14:slicerCache'),
    'x15:slicerCaches': out => cacheList(out, 'table', EXT.wbTableSlicers, 'x15:slicerCaches', 'x14:slicerCache'),
    'x15:timelineCacheRefs': out =>
      cacheList(out, 'timeline', EXT.wbTimelines, 'x15:timelineCacheRefs', 'x15:timelineCacheRef'),
    'x15:timelineCachePivotCaches': out =>
      extension(EXT.cachesOfTimelines, 'x15:timelineCachePivotCaches', pivotCaches(out, 'timelines')),
    'x15:pivotCaches': out => extension(EXT.cachesOfCharts, 'x15:pivotCaches', pivotCaches(out, 'charts')),
    'x15:pivotTableReferences'(out) {
      const references = chartPivots(out).map(({ path }) =>
        tag('x15:pivotTableReference', { 'r:id': relTo(out, relativeTo(WORKBOOK, path)) }),
      )
      return extension(EXT.pivotsOfCharts, 'x15:pivotTableReferences', references.join(''))
    },
  },
}
