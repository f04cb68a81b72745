// Pivot tables, slicers and timelines in packages. Their parts are planned before any sheet is written, since cells,
// drawings and the workbook part depend on them.
import { EPOCH, MS_DAY } from '../../../core/index.ts'
import { tag } from '../../../core/xml.ts'
import type { Slicer, Timeline } from '../../../data/pivot/index.ts'
import type { BookFeature, PackageWriting, SheetFeature, SheetWriting } from '../features.ts'
import { X14, X15 } from '../namespaces.ts'
import { RelationshipList, relativeTo } from '../relationships.ts'
import { type ControlKind, EXT, slicersPartXml, timelinesPartXml } from './control-xml.ts'
import { importPivots } from './import.ts'
import { type ControlJob, numFmtIdOf, planPivots } from './jobs.ts'

const TYPES = 'application/vnd.openxmlformats-officedocument.spreadsheetml.'
const OFFICE_2007 = 'http://schemas.microsoft.com/office/2007/relationships/'
const OFFICE_2011 = 'http://schemas.microsoft.com/office/2011/relationships/'

const WORKBOOK = 'xl/workbook.xml'

const jobsOf = ({ pivotJobs }: PackageWriting, kind: ControlKind): ControlJob[] =>
  [...pivotJobs.controls.values()].filter(job => job.kind === kind)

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
  const { caches, pivots, back, controls } = out.pivotJobs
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
  for (const { path, xml, kind } of controls.values()) {
    out.addPart(path, xml, `application/vnd.ms-excel.${kind === 'timeline' ? 'timeline' : 'slicer'}Cache+xml`)
  }
  for (const { path } of back.caches) out.rels.add('pivotCacheDefinition', relativeTo(WORKBOOK, path))
  const slicers = [...controls.values()].filter(({ kind }) => kind !== 'timeline')
  for (const job of slicers) out.rels.add(`${OFFICE_2007}slicerCache`, targetOf(job))
  for (const job of jobsOf(out, 'timeline')) out.rels.add(`${OFFICE_2011}timelineCache`, targetOf(job))
}

const relTo = ({ rels }: PackageWriting, target: string): string | undefined =>
  rels.list.find(rel => rel.target === target)?.id

/** The extension of the workbook part that lists caches of one kind. */
function cacheList(out: PackageWriting, kind: ControlKind, uri: string, list: string, entry: string): string {
  const entries = jobsOf(out, kind).map(job => tag(entry, { 'r:id': relTo(out, targetOf(job)) }))
  if (entries.length === 0) return ''
  const space = kind === 'pivot' ? { 'xmlns:x14': X14 } : { 'xmlns:x15': X15 }
  const inner = tag(list, kind === 'table' ? { 'xmlns:x14': X14 } : {}, entries.join(''))
  return tag('ext', { uri, ...space }, inner)
}

export const pivotTablesAndSlicers: BookFeature = {
  read: importPivots,
  prepare(out) {
    out.pivotJobs = planPivots(out)
    for (const { cache } of out.pivotJobs.controls.values()) {
      out.names.push(tag('definedName', { name: cache }, '#N/A'))
    }
  },
  addParts,
  write: {
    pivotCaches(out) {
      const { caches: own, back } = out.pivotJobs
      const caches = [
        ...own.map(({ n }) => ({ cacheId: n, path: `xl/pivotCache/pivotCacheDefinition${n}.xml` })),
        ...back.caches,
      ].map(({ cacheId, path }) => tag('pivotCache', { cacheId, 'r:id': relTo(out, relativeTo(WORKBOOK, path)) }))
      return caches.length > 0 ? tag('pivotCaches', {}, caches.join('')) : ''
    },
    'x14:slicerCaches': out => cacheList(out, 'pivot', EXT.wbSlicers, 'x14:slicerCaches', 'x14:slicerCache'),
    'x15:slicerCaches': out => cacheList(out, 'table', EXT.wbTableSlicers, 'x15:slicerCaches', 'x14:slicerCache'),
    'x15:timelineCacheRefs': out =>
      cacheList(out, 'timeline', EXT.wbTimelines, 'x15:timelineCacheRefs', 'x15:timelineCacheRef'),
  },
}
