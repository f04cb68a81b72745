// What no part of the format could carry whole: queries, the data model, pivot tables that other programs couldn't lay
// out with their slicers, designs of user forms, XML maps, controls, and which rows were inserted or hidden by hand. Each
// travels in an item of the program's own, which other programs keep untouched.

import { utf8Bytes, utf8Text } from '../../core/platform.ts'
import { HDR, parse, tag, textOf } from '../../core/xml.ts'
import { isControl as isSlicing } from '../../data/pivot/filter.ts'
import { isControlObject, withCellValue } from '../../drawing/controls.ts'
import { placesOf } from '../../drawing/pixel-places.ts'
import type { Chart } from '../../drawing/records.ts'
import { inOrder } from '../../drawing/shape/order.ts'
import { isObject } from '../../edit/objects/adding.ts'
import { runsIfAny, runsOfRows } from '../../workbook/field.ts'
import { modelRecord } from '../../workbook/model-record.ts'
import { type PivotData, pivotOf } from '../../workbook/pivot-records.ts'
import { copyOf, hasEntries, isRecord } from '../../workbook/plain-data.ts'
import { type Query, queryRecord } from '../../workbook/query-records.ts'
import type { ForeignRecord, ObjectRecord } from '../../workbook/records.ts'
import { RowSet } from '../../workbook/row-set.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { countCriteria } from '../../workbook/structure.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { xmlMapRecord } from '../../workbook/xml-map-records.ts'
import { controlsVml, readVmlControls } from './drawing/control-shapes.ts'
import type { BookFeature, BookReading, PackageWriting } from './features.ts'
import { isOwnPackage } from './properties.ts'
import { RelationshipList } from './relationships.ts'

/** Text as base64 of its UTF-8 bytes, and back. */
export const b64Utf8 = (text: string): string => utf8Bytes(text).toBase64()
const utf8B64 = (base64: string): string => utf8Text(Uint8Array.fromBase64(base64.replace(/\s/g, '')))

interface OwnItem {
  /** Number of its part. */
  n: number
  root: string
  namespace: string
  id: string
  /** What is saved; null for nothing. */
  save(out: PackageWriting): unknown
  /**
   * Takes over what was saved. A payload of another shape changes nothing, or throws. `isOwn` tells that no other
   * program has saved the file since.
   */
  restore(wb: Workbook, payload: unknown, isOwn: boolean): void
  warning: string
}

const namespace = (item: string): string => `urn:kestrelbayworkshops:quintabel:${item}`
const uidOf = (wb: Workbook, name: unknown): number | null =>
  wb.getSheet(typeof name === 'string' ? name : '')?.uid ?? null
const nameOf = (wb: Workbook, uid: unknown): string | null =>
  (typeof uid === 'number' ? wb.sheetByUid(uid)?.name : undefined) ?? null

// ---- queries ----

/** In the file, the loaded table's sheet goes by its name. */
function savedQuery(wb: Workbook, query: Query): unknown {
  if (query.load?.to !== 'table' || !query.load.sheet) return query
  const { sheet, ...load } = query.load
  return { ...query, load: { ...load, sheetName: nameOf(wb, sheet) } }
}

function restoredQuery(wb: Workbook, saved: unknown): Query[] {
  const query = queryRecord(saved)
  if (!query) return []
  if (query.load?.to !== 'table' || !('sheetName' in query.load)) return [query]
  const { sheetName, ...load } = query.load
  return [{ ...query, load: { ...load, sheet: uidOf(wb, sheetName) } }]
}

// ---- XML maps ----

/** Gives the mapped cells and lists of XML maps another way to name their sheets; those without a sheet are dropped. */
function withSheets(map: ForeignRecord, sheetOf: (sheet: unknown) => unknown, keepsLost: boolean): ForeignRecord {
  const follow = (places: unknown): ForeignRecord[] =>
    (Array.isArray(places) ? places : [])
      .filter(isRecord)
      .map(place => ({ ...place, sheet: sheetOf(place.sheet) }))
      .filter(({ sheet }) => keepsLost || sheet !== null)
  const lists = ['cells', 'lists'].filter(field => Array.isArray(map[field]))
  return { ...map, ...Object.fromEntries(lists.map(field => [field, follow(map[field])])) }
}
const mapsOf = ({ props }: Workbook): ForeignRecord[] =>
  Array.isArray(props.xmlMaps) ? props.xmlMaps.filter(isRecord) : []

// ---- the data model, and pivot tables ----

interface OwnPivot {
  sheetName: string
  /** The sheet that it reads, where that is still there. */
  sourceName?: string | null
  pv: PivotData
  /** The charts that follow it: their sheets, and their places among the charts there. */
  charts?: { sheetName: string; at: number }[]
}

/** The charts of a sheet in the order in which their file has them. */
const chartsIn = (sheet: Sheet): Chart[] => inOrder(sheet).flatMap(({ k, o }) => (k === 'chart' ? [o] : []))

const chartsFollowing = ({ sheets }: Workbook, id: string): OwnPivot['charts'] =>
  sheets.flatMap(sheet =>
    chartsIn(sheet).flatMap(({ pivot }, at) => (pivot === id ? [{ sheetName: sheet.name, at }] : [])),
  )

/**
 * The pivot tables that no other part of the package holds: those over the data model, or whose data is gone or blank.
 */
function savedPivots({ wb, pivotJobs }: PackageWriting): OwnPivot[] {
  return wb.sheets.flatMap(({ pivots, name }) =>
    pivots
      .filter(({ id }) => pivotJobs.own.has(id))
      .map(pv => ({
        sheetName: name,
        sourceName: nameOf(wb, pv.src.s),
        pv: copyOf({ ...pv, kept: undefined }),
        charts: chartsFollowing(wb, pv.id),
      })),
  )
}

/** A slicer or timeline of such pivot tables. */
interface OwnControl {
  sheetName: string
  o: ObjectRecord
}

const savedControls = ({ wb, pivotJobs: { controls, own } }: PackageWriting): OwnControl[] =>
  wb.sheets.flatMap(({ name, objects }) =>
    objects
      .filter(o => !controls.has(o) && isSlicing(o) && o.src.pivot !== undefined && own.has(o.src.pivot))
      .map(o => ({ sheetName: name, o: copyOf(o) })),
  )

/** The uid of no sheet. */
const NO_SHEET = -1

const listIn = (data: unknown): unknown[] => (Array.isArray(data) ? data : [])

const isOwnPivot = (data: unknown): data is OwnPivot =>
  isRecord(data) && isRecord(data.pv) && isRecord(data.pv.src) && isRecord(data.pv.anchor)

const isOwnControl = (data: unknown): data is OwnControl =>
  isRecord(data) && isObject(data.o) && isRecord(data.o.anchor) && isSlicing(data.o)

// ---- controls and forms ----

const isControl = (data: unknown): data is ObjectRecord =>
  isRecord(data) && data.kind === 'control' && typeof data.id === 'string' && isRecord(data.anchor)

/** What shapes tell a little differently each time, or not at all. */
const WITHOUT = Object.fromEntries(['id', 'name', 'z', 'anchor', 'w', 'h', 'vml'].map(field => [field, undefined]))

/** Whether the shapes of a sheet's controls say something else than those that were saved with them. */
function wereChanged(sheet: Sheet, saved: readonly ObjectRecord[]): boolean {
  const places = placesOf(sheet)
  const withParts = new Set(sheet.objects.filter(({ ocx }) => ocx).map(({ name }) => name))
  const drawn = controlsVml(
    saved.filter(({ name }) => !withParts.has(name)),
    places,
    1,
  )
  const told = (objects: readonly object[]): string => JSON.stringify(objects.map(o => ({ ...o, ...WITHOUT })))
  const now = sheet.objects.filter(o => isControl(o) && o.id.startsWith('vml-'))
  return told(now) !== told(readVmlControls(`<xml>${drawn}</xml>`, places))
}

/** The designs of user forms by the names of their modules. */
function formsOf({ vba }: Workbook): [name: string, form: unknown][] {
  const forms = (vba?.modules ?? []).filter(({ kind, form }) => kind === 'form' && form)
  return forms.map(({ name, form }) => [String(name), form])
}

// ---- rows ----

/** What the format doesn't tell of rows: which were inserted, and among those that a filter may hide, those hidden by hand. */
interface OwnRows {
  name: string
  inserted?: number[] | undefined
  hidden?: number[] | undefined
  /** Those of them that the filter shows. */
  passing?: number[] | undefined
}

function savedRows(sheet: Sheet): OwnRows {
  const { name, insertedRows, hiddenRows, filteredRows } = sheet
  const own = sheet.advFilter || countCriteria(sheet) > 0 ? hiddenRows : new RowSet()
  return {
    name,
    inserted: runsIfAny(insertedRows),
    hidden: runsIfAny(own),
    passing: runsIfAny(own.without(filteredRows)),
  }
}

function restoreRows(wb: Workbook, { name, inserted, hidden, passing }: ForeignRecord): void {
  const sheet = wb.getSheet(String(name))
  if (!sheet) return
  sheet.insertedRows = runsOfRows(inserted) ?? sheet.insertedRows
  const byHand = runsOfRows(hidden)
  if (!byHand) return
  sheet.hiddenRows = byHand
  sheet.filteredRows = sheet.filteredRows.without(runsOfRows(passing) ?? new RowSet())
  wb.rowsHiddenChanged(sheet)
  wb.recalc()
}

const ITEMS: readonly OwnItem[] = [
  {
    n: 1,
    root: 'quintabelQueries',
    namespace: namespace('queries'),
    id: '{6F3C7A21-5B0E-4C1D-9A7E-2D8B1F4E6C90}',
    save: ({ wb }) => (wb.queries.length > 0 ? wb.queries.map(query => savedQuery(wb, query)) : null),
    restore(wb, payload) {
      if (Array.isArray(payload)) wb.queries = payload.flatMap(query => restoredQuery(wb, query))
    },
    warning: 'The Get Data queries saved in this file could not be read.',
  },
  {
    n: 2,
    root: 'quintabelModel',
    namespace: namespace('model'),
    id: '{3B9E5D17-8C2A-4F60-B1D4-7A6E0C9F2B58}',
    save(out) {
      const { model } = out.wb
      const made = { pivots: savedPivots(out), controls: savedControls(out) }
      const hasModel = hasEntries(model?.tables) || hasEntries(model?.measures)
      // The model may stand elsewhere in the package.
      if (hasModel && !out.modelGoesBack) return { ...model, ...made }
      return made.pivots.length + made.controls.length > 0 ? made : null
    },
    restore(wb, payload) {
      if (!isRecord(payload)) return
      wb.model = modelRecord(payload) ?? wb.model
      for (const { sheetName, sourceName, pv, charts } of listIn(payload.pivots).filter(isOwnPivot)) {
        const pivot = pivotOf(pv)
        if (pivot.src.s !== undefined) pivot.src.s = uidOf(wb, sourceName) ?? NO_SHEET
        wb.getSheet(String(sheetName))?.pivots.push(pivot)
        for (const place of listIn(charts).filter(isRecord)) {
          const sheet = wb.getSheet(String(place.sheetName))
          const chart = sheet && chartsIn(sheet)[Number(place.at)]
          if (chart) chart.pivot = pivot.id
        }
      }
      for (const { sheetName, o } of listIn(payload.controls).filter(isOwnControl)) {
        wb.getSheet(String(sheetName))?.objects.push(o)
      }
    },
    warning: 'The Data Model saved in this file could not be read.',
  },
  {
    n: 4,
    root: 'quintabelXmlMaps',
    namespace: namespace('xmlmaps'),
    id: '{5A7C9E1B-2D4F-4B6A-8C0E-3F5A7B9D1C2E}',
    save({ wb }) {
      const maps = mapsOf(wb)
      return maps.length > 0 ? maps.map(map => withSheets(map, uid => nameOf(wb, uid), true)) : null
    },
    restore(wb, payload) {
      if (!Array.isArray(payload)) return
      const maps = payload.filter(isRecord).map(map => withSheets(map, name => uidOf(wb, name), false))
      wb.props.xmlMaps = maps.flatMap(map => xmlMapRecord(map) ?? [])
    },
    warning: 'The XML maps saved in this file could not be read.',
  },
  {
    n: 5,
    root: 'quintabelControls',
    namespace: namespace('controls'),
    id: '{6B8D0F2A-3C5E-4D7F-8A1B-2C4E6F8A0B1D}',
    save({ wb: { sheets } }) {
      // Parts of other programs stand in the package already.
      const plain = (o: ObjectRecord): ObjectRecord => ({ ...o, ocx: undefined, vml: undefined })
      const all = sheets.map(sheet => {
        const controls = sheet.objects.filter(isControlObject).map(o => withCellValue(o, sheet))
        return { name: sheet.name, objects: controls.map(plain) }
      })
      const some = all.filter(({ objects }) => objects.length > 0)
      return some.length > 0 ? some : null
    },
    restore(wb, payload, isOwn) {
      if (!Array.isArray(payload)) throw new Error('Not a list')
      if (!isOwn) return
      for (const { name, objects } of payload) {
        const sheet = wb.getSheet(String(name))
        const saved: ObjectRecord[] = objects.filter(isControl)
        if (!sheet || wereChanged(sheet, saved)) continue
        // What was read of the same controls from their shapes says less.
        const others = sheet.objects.filter(({ kind }) => kind !== 'control')
        const parts = new Map(
          sheet.objects.map(({ name, ocx, vml }) => [name, { ...(ocx ? { ocx } : vml ? { vml } : {}) }]),
        )
        sheet.objects = [...others, ...saved.map(o => ({ ...o, ...parts.get(o.name) }))]
      }
    },
    warning: 'The controls saved in this file could not be read.',
  },
  {
    n: 6,
    root: 'quintabelRows',
    namespace: namespace('rows'),
    id: '{7C9E1A3B-4D6F-4E80-9B2C-3D5F7A9B1C2E}',
    save({ wb: { sheets } }) {
      const all = sheets.map(savedRows)
      return all.some(({ inserted, hidden }) => inserted || hidden) ? all : null
    },
    restore(wb, payload, isOwn) {
      // In another program others may have come or gone.
      if (isOwn && Array.isArray(payload)) for (const rows of payload.filter(isRecord)) restoreRows(wb, rows)
    },
    warning: 'Which rows of this file were inserted or hidden by hand could not be read.',
  },
  {
    n: 3,
    root: 'quintabelForms',
    namespace: namespace('forms'),
    id: '{8D2F4B6A-1E3C-4A7B-9C5D-6F0E2A1B3C4D}',
    save({ wb, hasMacros }) {
      const forms = hasMacros ? formsOf(wb) : []
      return forms.length > 0 ? Object.fromEntries(forms) : null
    },
    restore({ vba }, payload, isOwn) {
      if (!vba) return
      const forms = new Map(Object.entries(payload as object))
      for (const module of vba.modules) {
        const form: unknown = forms.get(String(module.name))
        // Another program may have changed the design in the project itself.
        if (!isOwn && module.form) continue
        if (form && (module.kind === 'class' || module.kind === 'form')) Object.assign(module, { kind: 'form', form })
      }
    },
    warning: 'The UserForms saved in this file could not be read.',
  },
]

/** The parts of these items have numbers up to this one; those of other programs get later ones. */
export const OWN_ITEMS = Math.max(...ITEMS.map(({ n }) => n))

/** Whether a package holds a data model of the program's own. */
export function hasOwnModel({ rels, get }: BookReading): boolean {
  return [...rels.values()].some(({ type, target }) => {
    const text = type.endsWith('/customXml') ? get(target) : null
    if (!text?.includes(namespace('model'))) return false
    try {
      return modelRecord(JSON.parse(utf8B64(textOf(parse(text))))) !== undefined
    } catch {
      return true
    }
  })
}

/** Whether a custom item is one of the program's own. */
export const isOwnItem = (text: string): boolean => ITEMS.some(({ namespace }) => text.includes(namespace))

const OFFICE = 'http://schemas.openxmlformats.org/officeDocument/2006'

export const ownItems: BookFeature = {
  read({ wb, rels, get, warnings }) {
    const items = [...rels.values()].filter(({ type }) => type.endsWith('/customXml'))
    const texts = [...new Set(items.map(({ target }) => target))].map(get).filter(text => text !== null)
    const isOwn = isOwnPackage({ get })
    for (const { namespace, restore, warning, n } of ITEMS) {
      if (n === 3 && !wb.vba) continue
      for (const text of texts.filter(text => text.includes(namespace))) {
        try {
          restore(wb, JSON.parse(utf8B64(textOf(parse(text)))), isOwn)
        } catch (failure) {
          warnings.add(warning, failure)
        }
      }
    }
  },
  addParts(out) {
    const saved = ITEMS.map(item => ({ ...item, payload: item.save(out) }))
    const written = saved.filter(({ payload }) => payload !== null).sort((a, b) => a.n - b.n)
    for (const { n, root, namespace, id, payload } of written) {
      const item = tag(root, { xmlns: namespace, version: 1 }, b64Utf8(JSON.stringify(payload)))
      out.addPart(`customXml/item${n}.xml`, HDR + item)
      const refs = tag('ds:schemaRefs', {}, tag('ds:schemaRef', { 'ds:uri': namespace }))
      const properties = tag('ds:datastoreItem', { 'ds:itemID': id, 'xmlns:ds': `${OFFICE}/customXml` }, refs)
      const type = 'application/vnd.openxmlformats-officedocument.customXmlProperties+xml'
      out.addPart(`customXml/itemProps${n}.xml`, HDR + properties, type)
      const rels = new RelationshipList()
      rels.add('customXmlProps', `itemProps${n}.xml`)
      out.addRelationships(`customXml/item${n}.xml`, rels)
      out.rels.add('customXml', `../customXml/item${n}.xml`)
    }
  },
}
