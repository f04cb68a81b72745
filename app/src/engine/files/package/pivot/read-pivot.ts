// Reads pivot tables of other programs. One that the program can't build again stays what its cells show, with the
// reason for it.
import { foldCase, isErr, toStr } from '../../../core/index.ts'
import {
  groupOf,
  labeler,
  type Pivot,
  type PivotGroup,
  type PivotValue,
  sourceHead,
  valCaption,
} from '../../../data/pivot/index.ts'
import { uniqueColumnNames } from '../../../tables/index.ts'
import type { CellValue, Rect } from '../../../types.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import type { Workbook } from '../../../workbook/workbook.ts'
import { kid, kids, unx, type XmlNode } from '../../../xml.ts'
import { isOff, isOn } from '../reading.ts'
import { decodeRange, nameRange } from '../references.ts'
import { fromIsoDate } from './dates.ts'
import { FROM_SHOW_DATA_AS, isGroup, SUBTOTALS, styleFromPivot } from './mappings.ts'

/** A field of a cache. */
export interface CacheField {
  name: string
  /** Its name in the file, where no two fields have one. */
  fileName: string
  /** The source has another field of its name further left, which is the one that the name means. */
  isSecond?: boolean
  /** The values of its items. */
  items: CellValue[]
  isCalculated: boolean
  isInDatabase: boolean
  group?: {
    base: number | null
    hasParent: boolean
    by: string | undefined
    start: number | null
    isDiscrete: boolean
    labels: CellValue[]
  }
}

function sharedValue({ name, attrs }: XmlNode): CellValue {
  const v = attrs.get('v')
  switch (name) {
    case 'm':
      return null
    case 'n':
      return Number(v)
    case 'b':
      return isOn(v)
    case 'd':
      return fromIsoDate(v)
    default:
      return unx(v ?? '')
  }
}

function cacheField(element: XmlNode): CacheField {
  const { attrs } = element
  const group = kid(element, 'fieldGroup')
  const range = kid(group, 'rangePr')?.attrs
  const base = group?.attrs.get('base')
  const name = unx(attrs.get('name') ?? '')
  return {
    name,
    fileName: name,
    items: kid(element, 'sharedItems')?.children.map(sharedValue) ?? [],
    isCalculated: attrs.has('formula'),
    isInDatabase: !isOff(attrs.get('databaseField')),
    ...(group && {
      group: {
        base: base === undefined ? null : Number(base),
        hasParent: group.attrs.has('par'),
        by: range?.get('groupBy'),
        start: fromIsoDate(range?.get('startDate')),
        isDiscrete: kid(group, 'discretePr') !== undefined,
        labels: kid(group, 'groupItems')?.children.map(sharedValue) ?? [],
      },
    }),
  }
}

/** The fields by the names that their columns have in the source; files number those that are alike. */
function namedAsSource(fields: readonly CacheField[], source: readonly string[]): CacheField[] {
  const fileNames = uniqueColumnNames(source)
  return fields.map((field, i) => {
    const name = source[i]
    if (name === undefined || fileNames[i]!.toLowerCase() !== field.fileName.toLowerCase()) return field
    return { ...field, name, isSecond: source.indexOf(name) < i }
  })
}

/** Why a pivot table stays what its cells show. */
export class PivotRefusal extends Error {}
const refuse = (reason: string): never => {
  throw new PivotRefusal(reason)
}
const GROUPS_OTHERWISE = "it groups items in a way Quintabel can't show yet"

/** The attributes that name a cache's source. */
function sourcePlace(cache: XmlNode): XmlNode['attrs'] {
  const holder = kid(cache, 'cacheSource')
  if (!holder || (holder.attrs.get('type') ?? 'worksheet') !== 'worksheet') {
    return refuse('it gets its data from outside this workbook')
  }
  const place = kid(holder, 'worksheetSource')?.attrs ?? refuse("its source can't be read")
  // A relationship leads to another workbook.
  return place.has('id') ? refuse('it gets its data from outside this workbook') : place
}

function sourceOf(wb: Workbook, sheet: Sheet, place: XmlNode['attrs']): Pivot['src'] {
  const name = place.get('name')
  if (name !== undefined) {
    const table = wb.getTable(name)?.t.name
    if (table !== undefined) return { table }
    const range = nameRange(wb, name)
    if (range) return { s: range.sheet.uid, r1: range.r1, c1: range.c1, r2: range.r2, c2: range.c2 }
  }
  const sheetName = place.get('sheet')
  const from = sheetName === undefined ? sheet : wb.getSheet(sheetName)
  const range = name === undefined ? decodeRange(place.get('ref') ?? '') : null
  return from && range ? { s: from.uid, ...range } : refuse("its source data can't be found")
}

const nameIn = (fields: readonly CacheField[], i: number): string | undefined =>
  fields[i]?.isSecond ? undefined : fields[i]?.name

function valueFrom(element: XmlNode, fields: readonly CacheField[]): PivotValue {
  const { attrs } = element
  const fn = attrs.get('subtotal') ?? 'sum'
  if (!SUBTOTALS.has(fn)) return refuse(`it sums with ${fn}, which Quintabel doesn't have yet`)
  const show = FROM_SHOW_DATA_AS.get(attrs.get('showDataAs') ?? 'normal')
  const newer = kids(kid(element, 'extLst'), 'ext').flatMap(ext => kids(ext, 'dataField'))
  if (!show || newer.some(own => (own.attrs.get('pivotShowAs') ?? 'normal') !== 'normal')) {
    return refuse("it shows values in a way Quintabel can't yet")
  }
  const f = nameIn(fields, Number(attrs.get('fld') ?? Number.NaN)) ?? refuse('a value field is missing')
  // Blanks at the end tell captions and fields apart.
  const name = unx(attrs.get('name') ?? '').trimEnd()
  return {
    f,
    fn,
    ...(show !== 'normal' && { show }),
    ...(name && name !== valCaption({ f, fn }) && { name }),
  }
}

/** A timeline's filter comes back with the timeline; any other would silently be lost. */
const isOfTimeline = (filter: XmlNode): boolean =>
  filter.attrs.get('type') === 'dateBetween' &&
  kids(kid(filter, 'extLst'), 'ext').some(ext => kid(ext, 'pivotFilter') !== undefined)

interface Place {
  anchor: { r: number; c: number }
  out: Rect
}
function placeOf(table: XmlNode, filters: number): Place {
  const location = kid(table, 'location')?.attrs
  const area = decodeRange(location?.get('ref') ?? '')
  if (!location || !area) return refuse("its place on the sheet can't be read")
  const rowPages = Number(location.get('rowPageCount') ?? 0)
  if (filters > 0 && (Number(location.get('colPageCount') ?? 0) > 1 || rowPages !== filters)) {
    return refuse('its report filters are laid out across columns')
  }
  const r = area.r1 - (filters > 0 ? filters + 1 : 0)
  if (r < 0) return refuse('its report filters are above the top of the sheet')
  const c2 = filters > 0 ? Math.max(area.c2, area.c1 + 1) : area.c2
  return { anchor: { r, c: area.c1 }, out: { r1: r, c1: area.c1, r2: area.r2, c2 } }
}

/** Places of the hidden items of a field among the cache's items. */
function hiddenItems(field: XmlNode, page: XmlNode | undefined): number[] {
  const items = kids(kid(field, 'items'), 'item').filter(({ attrs }) => (attrs.get('t') ?? 'data') === 'data')
  const x = ({ attrs }: XmlNode): number => Number(attrs.get('x') ?? 0)
  const hidden = items.filter(({ attrs }) => isOn(attrs.get('h')))
  const only = page?.attrs.get('item')
  if (hidden.length > 0 || only === undefined) return hidden.map(x)
  return items.filter((_, i) => i !== Number(only)).map(x)
}

export interface ReadPivot {
  pivot: Pivot
  fields: readonly CacheField[]
  /** Places of hidden items, by field. */
  hidden: ReadonlyMap<string, readonly number[]>
}

/** A pivot table of a file; throws a refusal that says why it can't be one. */
export function readPivotPart(wb: Workbook, sheet: Sheet, table: XmlNode, cache: XmlNode | null): ReadPivot {
  if (!cache) return refuse('its data is missing')
  const place = sourcePlace(cache)
  const inFile = kids(kid(cache, 'cacheFields'), 'cacheField').map(cacheField)
  if (inFile.some(({ isCalculated }) => isCalculated)) return refuse('it has calculated fields')
  if (kid(cache, 'calculatedItems')) return refuse('it has calculated items')
  if (inFile.some(({ isInDatabase, group }) => !isInDatabase || group?.isDiscrete || group?.hasParent)) {
    return refuse(GROUPS_OTHERWISE)
  }
  const src = sourceOf(wb, sheet, place)
  const fields = namedAsSource(inFile, sourceHead(wb, { src })?.fields ?? [])
  if (!kids(kid(table, 'filters'), 'filter').every(isOfTimeline)) return refuse('it has label or value filters')
  const places = (name: string): number[] => kids(kid(table, name), 'field').map(({ attrs }) => Number(attrs.get('x')))
  if (places('rowFields').includes(-2)) return refuse('its values are shown as rows')
  const vals = kids(kid(table, 'dataFields'), 'dataField').map(element => valueFrom(element, fields))
  const nameAt = (i: number): string => nameIn(fields, i) ?? refuse('a field is missing')
  const rows = places('rowFields').map(nameAt)
  const cols = places('colFields')
    .filter(i => i !== -2)
    .map(nameAt)
  const pages = kids(kid(table, 'pageFields'), 'pageField')
  const filters = pages.map(({ attrs }) => nameAt(Number(attrs.get('fld') ?? Number.NaN)))
  const { anchor, out } = placeOf(table, filters.length)

  const group: { [field: string]: PivotGroup } = {}
  const hidden = new Map<string, number[]>()
  // Without any field, only the table itself tells how fields will be laid out.
  let isTabular = rows.length + cols.length === 0 && isOff(table.attrs.get('compact'))
  let subtotals = true
  for (const [x, element] of kids(kid(table, 'pivotFields'), 'pivotField').entries()) {
    const field = fields[x]
    if (!field || field.isSecond) continue
    const { name } = field
    const isOnAxis = rows.includes(name) || cols.includes(name)
    if ((isOnAxis || filters.includes(name)) && isOff(element.attrs.get('compact'))) isTabular = true
    if (isOnAxis && isOff(element.attrs.get('defaultSubtotal'))) subtotals = false
    if (field.group) {
      if (field.group.base !== x || !isGroup(field.group.by)) return refuse(GROUPS_OTHERWISE)
      group[name] = field.group.by
    }
    const places = hiddenItems(element, pages[filters.indexOf(name)])
    if (places.length > 0) hidden.set(name, places)
  }
  const pivot: Pivot = {
    id: `p${Math.random().toString(36).slice(2, 9)}`,
    name: unx(table.attrs.get('name') ?? 'PivotTable1'),
    src,
    anchor,
    rows,
    cols,
    vals,
    filters,
    hidden: {},
    group,
    layout: isTabular ? 'tabular' : 'compact',
    subtotals,
    grandRows: !isOff(table.attrs.get('colGrandTotals')),
    grandCols: !isOff(table.attrs.get('rowGrandTotals')),
    style: styleFromPivot(kid(table, 'pivotTableStyleInfo')?.attrs.get('name')),
    out,
  }
  return { pivot, fields, hidden }
}

// ---- labels, once the cells are there ----

const textOfValue = (value: CellValue): string => (isErr(value) ? value.code : String(toStr(value)))

/** The labels of a field's items in a cache, in their order; null without the field. */
export function cacheItemLabels(wb: Workbook, { pivot, fields }: ReadPivot, name: string): string[] | null {
  const source = sourceHead(wb, pivot)
  const field = fields.find(own => own.name === name)
  if (!source || !field) return null
  if (field.group && groupOf(pivot, name)) return field.group.labels.map(textOfValue)
  const label = labeler(source, name)
  return field.items.map(value => label(value).label)
}

/** Hides the items of a pivot table that its file hides. */
export function finishPivotLabels(wb: Workbook, read: ReadPivot): void {
  const { pivot, fields, hidden } = read
  const source = sourceHead(wb, pivot)
  for (const [name, places] of hidden) {
    const labels = source?.fields.includes(name) ? cacheItemLabels(wb, read, name) : null
    if (!labels) continue
    const isGrouped = groupOf(pivot, name) !== null
    const group = fields.find(own => own.name === name)?.group
    // What lies before and behind the dates of a group is no item of the program.
    const isItem = (label: string): boolean =>
      !isGrouped || !(/^[<>]/.test(label) || (group?.by === 'years' && group.start === null))
    const found = new Map<string, string>()
    for (const x of places) {
      const label = labels[x]
      if (label !== undefined && isItem(label)) found.set(foldCase(label), label)
    }
    if (found.size > 0) pivot.hidden![name] = [...found.values()]
  }
}
