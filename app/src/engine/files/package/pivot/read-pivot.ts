// Reads pivot tables of other programs. One that the program can't build again is refused with the reason for it.

import { kid, kids, parse, unx, type XmlNode } from '../../../core/xml.ts'
import {
  type FieldSort,
  fieldCaption,
  type Pivot,
  type PivotGroup,
  type PivotValue,
  sourceHead,
  valCaption,
  valueFormat,
} from '../../../data/pivot/index.ts'
import type { Rect, SheetRef } from '../../../types.ts'
import { type FilledBeside, isReading, type PivotReading, type PivotSrc } from '../../../workbook/pivot-records.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import type { Workbook } from '../../../workbook/workbook.ts'
import { isOff, isOn } from '../reading.ts'
import { decodeRange, nameRange } from '../references.ts'
import { type CacheField, cacheField, namedAsSource } from './cache-fields.ts'
import type { OwnHidden } from './fields.ts'
import { FROM_SHOW_DATA_AS, isGroup, OWN_GROUPS, SUBTOTALS, styleFromPivot } from './mappings.ts'
import { isAll, type ModelNames, nameParts } from './model-fields.ts'

/** Why a pivot table stays what its cells show. */
export class PivotRefusal extends Error {}
const refuse = (reason: string): never => {
  throw new PivotRefusal(reason)
}
const OTHER_FORM = "it is laid out in a form Quintabel doesn't have yet"
const BY_ONE = "it sorts items by the values of one column or row, which Quintabel can't do yet"
const GROUPS_OTHERWISE = "it groups items in a way Quintabel can't show yet"

// ---- source ----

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
  if (name !== undefined && wb.getName(name, sheet)) return refuse('its source is a formula')
  const sheetName = place.get('sheet')
  const from = sheetName === undefined ? sheet : wb.getSheet(sheetName)
  const range = name === undefined ? decodeRange(place.get('ref') ?? '') : null
  return from && range ? { s: from.uid, ...range } : refuse("its source data can't be found")
}

/** What a cache reads, as far as that are cells of the workbook. */
export function sourceIn(sheet: Sheet, cache: string | null): Pivot['src'] {
  try {
    return cache === null ? {} : sourceOf(sheet.wb, sheet, sourcePlace(parse(cache)))
  } catch {
    return {}
  }
}

// ---- fields and values ----

const nameIn = (fields: readonly CacheField[], i: number): string =>
  (fields[i]?.isSecond ? undefined : fields[i]?.name) ?? refuse('a field is missing')

/** Whether a field is grouped itself: one beside whose months stand years only names these. */
const isGrouped = ({ group }: CacheField): boolean =>
  group !== undefined && (group.by !== undefined || group.isDiscrete || group.labels.length > 0)

/** Whether the program can group a field as the file does. */
const isKnownGroup = (field: CacheField, x: number): boolean => {
  const { isInDatabase, group } = field
  if (!group || !isGrouped(field)) return isInDatabase
  return isInDatabase && group.base === x && !group.isDiscrete && !group.hasParent && isGroup(group.by)
}

/** How a value field shows its values; undefined for the plain way. */
function showOf(element: XmlNode): string | undefined {
  const show = FROM_SHOW_DATA_AS.get(element.attrs.get('showDataAs') ?? 'normal')
  const newer = kids(kid(element, 'extLst'), 'ext').flatMap(ext => kids(ext, 'dataField'))
  if (!show || newer.some(own => (own.attrs.get('pivotShowAs') ?? 'normal') !== 'normal')) {
    return refuse("it shows values in a way Quintabel can't yet")
  }
  return show === 'normal' ? undefined : show
}

/** A value field with the way in which it shows its values, and the caption that it has. */
function asShown(element: XmlNode, value: PivotValue, src: PivotSrc): PivotValue {
  const show = showOf(element)
  const name = unx(element.attrs.get('name') ?? '')
  return { ...value, ...(show && { show }), ...(name && name !== valCaption({ src, vals: [] }, value) && { name }) }
}

function valueFrom(element: XmlNode, fields: readonly CacheField[]): PivotValue {
  const { attrs } = element
  const fn = attrs.get('subtotal') ?? 'sum'
  if (!SUBTOTALS.has(fn)) return refuse(`it sums with ${fn}, which Quintabel doesn't have yet`)
  showOf(element)
  const field = fields[Number(attrs.get('fld') ?? Number.NaN)]
  if (!field || field.isSecond) return refuse('a value field is missing')
  if (field.isCalculated) return refuse('it has calculated fields')
  return asShown(element, { f: field.name, fn }, {})
}

/** Over the data model a value field is a measure. */
function measureFrom(element: XmlNode, fields: readonly CacheField[], names: ModelNames): PivotValue {
  const [kind, name = ''] = nameParts(fields[Number(element.attrs.get('fld') ?? Number.NaN)]?.fileName ?? '')
  if (kind !== 'Measures' || /^(?:Dummy|Unsupported)0$/.test(name)) return refuse('a value field is missing')
  return asShown(element, names.value(name) ?? refuse('a value field is missing'), { model: true })
}

/**
 * The number formats that the cells of value fields have, from the first on: people give them to the cells alone, too.
 * None for a table whose cells aren't there.
 */
function cellFormats(sheet: Sheet, table: XmlNode): (value: number) => string | undefined {
  const location = kid(table, 'location')?.attrs
  const area = decodeRange(location?.get('ref') ?? '')
  if (!area) return () => undefined
  const [r1, c1] = [
    area.r1 + Number(location?.get('firstDataRow') ?? 1),
    area.c1 + Number(location?.get('firstDataCol') ?? 1),
  ]
  const columns = kids(kid(table, 'colItems'), 'i').map(({ attrs }) => Number(attrs.get('i') ?? 0))
  return value => {
    const c = c1 + Math.max(0, columns.indexOf(value))
    for (let r = r1; r <= area.r2; r++) {
      if (typeof sheet.getValue(r, c) === 'number') return sheet.getStyle(r, c).numFmt ?? 'General'
    }
    return undefined
  }
}

/** A timeline's filter comes back with the timeline; any other would silently be lost. */
const isOfTimeline = (filter: XmlNode): boolean =>
  filter.attrs.get('type') === 'dateBetween' &&
  kids(kid(filter, 'extLst'), 'ext').some(ext => kid(ext, 'pivotFilter') !== undefined)

/** The field number that stands for the values. */
const VALUES = 4_294_967_294

/** What decides over the order of a field's items: the totals of values, and where these stand. */
function sortScopeOf(field: XmlNode): { byValue: XmlNode | undefined; isOfOne: boolean } {
  const references = kids(kid(kid(kid(field, 'autoSortScope'), 'pivotArea'), 'references'), 'reference')
  const byValue = references.find(({ attrs }) => Number(attrs.get('field')) === VALUES)
  return { byValue, isOfOne: references.length > (byValue ? 1 : 0) }
}

/** How a field is sorted; null when its items stand as the file lists them. */
function sortOf(field: XmlNode): FieldSort | null {
  const type = field.attrs.get('sortType') ?? 'manual'
  const { byValue, isOfOne } = sortScopeOf(field)
  if ((type !== 'ascending' && type !== 'descending') || isOfOne) return null
  return {
    ...(byValue && { v: Number(kid(byValue, 'x')?.attrs.get('v') ?? 0) }),
    ...(type === 'descending' && { desc: true }),
  }
}

// ---- layout ----

/** Numbers of the fields on an axis; -2 stands for the values. */
const fieldsOn = (table: XmlNode, axis: 'rowFields' | 'colFields'): number[] =>
  kids(kid(table, axis), 'field').map(({ attrs }) => Number(attrs.get('x')))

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

/** How row fields stand: all in one column, each in its own, or in its own with the totals on top. */
function formOf({ attrs }: XmlNode): 'compact' | 'tabular' | 'outline' {
  if (isOff(attrs.get('outline'))) return 'tabular'
  return isOff(attrs.get('compact')) ? 'outline' : 'compact'
}

const hasNoSubtotals = ({ attrs }: XmlNode): boolean => isOff(attrs.get('defaultSubtotal'))

/** Subtotals that sum up otherwise than the values. */
const hasOwnSubtotals = ({ attrs }: XmlNode): boolean =>
  [...attrs].some(([name, value]) => /^[a-zA-Z]+Subtotal$/.test(name) && name !== 'defaultSubtotal' && isOn(value))

/** Whether the items of an outer row field have rows or labels that the program's own layout lacks. */
function hasOtherRows(field: XmlNode, form: ReturnType<typeof formOf>): boolean {
  const { attrs } = field
  if (isOn(attrs.get('insertBlankRow'))) return true
  if (form === 'compact') return isOff(attrs.get('subtotalTop')) && !hasNoSubtotals(field)
  const newer = kids(kid(field, 'extLst'), 'ext').flatMap(ext => kids(ext, 'pivotField'))
  return newer.some(own => isOn(own.attrs.get('fillDownLabels')))
}

// ---- items ----

/** The items of a field as the file lists them: places among the cache's items. */
export interface FileItems {
  all: readonly number[]
  hidden: readonly number[]
  folded: readonly number[]
  /** What items are called in the pivot table, where it isn't their label. */
  names: ReadonlyMap<number, string>
  /** The order is the user's own. */
  isByHand: boolean
}

function itemsFrom(field: XmlNode, page: XmlNode | undefined): FileItems {
  const items = kids(kid(field, 'items'), 'item').filter(({ attrs }) => (attrs.get('t') ?? 'data') === 'data')
  const x = ({ attrs }: XmlNode): number => Number(attrs.get('x') ?? 0)
  const hidden = items.filter(({ attrs }) => isOn(attrs.get('h')))
  const only = page?.attrs.get('item')
  const isAllButOne = hidden.length === 0 && only !== undefined
  return {
    all: items.map(x),
    hidden: (isAllButOne ? items.filter((_, i) => i !== Number(only)) : hidden).map(x),
    folded: items.filter(({ attrs }) => isOff(attrs.get('sd'))).map(x),
    names: new Map(items.flatMap(item => (item.attrs.has('n') ? [[x(item), unx(item.attrs.get('n')!)]] : []))),
    isByHand: sortOf(field) === null,
  }
}

/**
 * For each field of an axis, the places of its items that are folded wherever they stand. Pivot tables over the data
 * model say so only by the rows, or columns, that they have.
 */
function foldedOn(table: XmlNode, axis: 'row' | 'col', depth: number): Set<number>[] {
  const lines = kids(kid(table, `${axis}Items`), 'i').filter(({ attrs }) => (attrs.get('t') ?? 'data') === 'data')
  const found = Array.from({ length: depth }, () => ({ folded: new Set<number>(), open: new Set<number>() }))
  for (const [at, line] of lines.entries()) {
    const places = kids(line, 'x').map(({ attrs }) => Number(attrs.get('v') ?? 0))
    const last = Number(line.attrs.get('r') ?? 0) + places.length - 1
    if (last >= depth - 1 || places.length === 0) continue
    const isOpen = Number(lines[at + 1]?.attrs.get('r') ?? 0) > last
    found[last]![isOpen ? 'open' : 'folded'].add(places.at(-1)!)
  }
  return found.map(({ folded, open }) => new Set([...folded].filter(place => !open.has(place))))
}

/** The items of a field over the data model; what it hides stands elsewhere. */
function modelItemsFrom(field: XmlNode, folded: ReadonlySet<number>): FileItems {
  const items = itemsFrom(field, undefined)
  return { ...items, hidden: [], folded: items.all.filter((_, place) => folded.has(place)) }
}

/** A pivot table of a file, whose labels are still places among the cache's items. */
export interface ReadPivot {
  pivot: Pivot
  fields: readonly CacheField[]
  items: ReadonlyMap<string, FileItems>
  /** What the pivot table hides itself where a slicer filters a field, too. */
  ownHidden: (OwnHidden & { field: string })[]
  /** Cache names of slicers and timelines that only filter it in this program. */
  ownControls: string[]
  /** The cells that hold captions in the program's language, which other programs write as theirs. */
  captions: { rows?: Place['anchor']; cols?: Place['anchor']; total?: Place['anchor'] }
}

/** What the reader of one pivot table needs to know. */
export interface PivotPart {
  table: XmlNode
  cache: XmlNode | null
  /** Names that the file gives to the fields that slicers filter. */
  sliced: ReadonlySet<string>
  /** Number formats by their numbers. */
  formats: ReadonlyMap<number, string>
  /** What the names in the file mean, when it reads the data model. */
  names: ModelNames | null
  /** No other program has saved the file since. */
  isOwn: boolean
}

/** The captions that a table has of its own, and where it shows those that it hasn't. */
function captionsOf(table: XmlNode, { rows, cols, layout, grandRows, out }: Pivot) {
  const { attrs } = table
  const location = kid(table, 'location')!.attrs
  const area = decodeRange(location.get('ref') ?? '')!
  const own = { rows: 'rowHeaderCaption', cols: 'colHeaderCaption', total: 'grandTotalCaption' } as const
  const captions = Object.fromEntries(
    Object.entries(own).flatMap(([name, attribute]) => {
      const text = unx(attrs.get(attribute) ?? '')
      return text ? [[name, text]] : []
    }),
  )
  const isCompact = layout !== 'tabular'
  const last = kids(kid(table, 'rowItems'), 'i').at(-1)?.attrs.get('t')
  const headRow = area.r1 + Number(location.get('firstDataRow') ?? 1) - 1
  // Above the row captions stands the line of the columns, also in a table so short that its headers are cut.
  const hasHeadRow = cols.length === 0 || headRow > area.r1
  const places: ReadPivot['captions'] = {
    ...(isCompact && rows.length > 0 && hasHeadRow && !captions.rows && { rows: { r: headRow, c: area.c1 } }),
    ...(isCompact &&
      cols.length > 0 &&
      !captions.cols && { cols: { r: area.r1, c: area.c1 + Number(location.get('firstDataCol') ?? 1) } }),
    ...(rows.length > 0 && grandRows && last === 'grand' && !captions.total && { total: { r: out!.r2, c: area.c1 } }),
  }
  return { captions, places }
}

/** Whether the headers and labels of a table take the rows and columns that they would take here. */
function hasUsualHeads(table: XmlNode, rows: number, cols: number, isTabular: boolean): boolean {
  const location = kid(table, 'location')?.attrs
  const area = decodeRange(location?.get('ref') ?? '')
  const values = kids(kid(table, 'dataFields'), 'dataField').length
  if (!location || !area || rows + cols + values === 0) return true
  // A short table has no room for all of them.
  const headRows = cols === 0 ? 1 : Math.min(1 + cols + (values > 1 ? 1 : 0), area.r2 - area.r1)
  const labelCols = rows > 0 ? (isTabular ? rows : 1) : cols > 0 ? 1 : 0
  const isSame = (name: string, count: number): boolean => Number(location.get(name) ?? count) === count
  return isSame('firstDataRow', headRows) && isSame('firstDataCol', labelCols)
}

/**
 * How the fields of a pivot table stand, and whether they have subtotals; refuses what the program can't show alike.
 */
function layoutOf(
  table: XmlNode,
  elements: readonly XmlNode[],
  onRows: readonly number[],
  onCols: readonly number[],
  onPages: readonly number[],
): { isTabular: boolean; subtotals: boolean } {
  const forms = onRows.map(x => (elements[x] ? formOf(elements[x]) : 'compact'))
  // The innermost field looks the same in every form.
  const outer = new Set(forms.slice(0, -1))
  if (outer.has('outline') || outer.size > 1) return refuse(OTHER_FORM)
  const allCols = fieldsOn(table, 'colFields')
  const valuesAt = allCols.indexOf(-2)
  if (valuesAt >= 0 && valuesAt < allCols.length - 1 && kids(kid(table, 'dataFields'), 'dataField').length > 1) {
    return refuse(OTHER_FORM)
  }
  const elementsOf = (fields: readonly number[]): XmlNode[] => fields.flatMap(x => elements[x] ?? [])
  const outerRows = elementsOf(onRows.slice(0, -1))
  if (outerRows.some(field => hasOtherRows(field, forms[0]!))) return refuse(OTHER_FORM)
  // The innermost field has no subtotals, whatever it says.
  const all = [...outerRows, ...elementsOf(onCols.slice(0, -1))]
  const without = all.filter(hasNoSubtotals).length
  if (all.some(hasOwnSubtotals) || (without > 0 && without < all.length)) return refuse(OTHER_FORM)
  const used = [...onRows, ...onCols]
  return {
    isTabular:
      used.length === 0
        ? isOff(table.attrs.get('compact'))
        : elementsOf([...used, ...onPages]).some(field => formOf(field) !== 'compact'),
    subtotals: !(all.length > 0 ? all : elementsOf(used)).some(hasNoSubtotals),
  }
}

/** The cells of one sheet whose formulas read something. */
function readersIn(wb: Workbook, { attrs }: XmlNode): SheetRef[] {
  const sheet = wb.getSheet(unx(attrs.get('sheet') ?? ''))
  const cells = (attrs.get('refs') ?? '').split(' ').flatMap(ref => decodeRange(ref) ?? [])
  return sheet ? cells.map(cell => ({ s: sheet.uid, ...cell })) : []
}

/** What this program wrote beside the table, because other programs have no place for it. */
function ownOf(wb: Workbook, table: XmlNode, fields: readonly CacheField[]) {
  const hidden: ReadPivot['ownHidden'] = []
  const controls: string[] = []
  const groups: { [field: string]: PivotGroup } = {}
  const reads: PivotReading[] = []
  const lines: string[][] = []
  const beside: FilledBeside[] = []
  let shown: { out: Rect; top: number } | null = null
  let levels = ''
  for (const ext of kids(kid(table, 'extLst'), 'ext').filter(({ attrs }) => attrs.get('uri') === OWN_GROUPS)) {
    controls.push(...kids(kid(ext, 'controls'), 'control').map(({ attrs }) => unx(attrs.get('name') ?? '')))
    for (const { attrs } of kids(kid(ext, 'hidden'), 'item')) {
      const [field, label] = ['field', 'label'].map(name => unx(attrs.get(name) ?? '')) as [string, string]
      hidden.push({ field, label, isSliced: isOn(attrs.get('sliced')) })
    }
    const area = kid(ext, 'shown')?.attrs
    const out = decodeRange(area?.get('ref') ?? '')
    if (out) shown = { out, top: Number(area?.get('top')) || 0 }
    levels ||= kid(ext, 'levels')?.attrs.get('rows') ?? ''
    for (const read of kids(kid(ext, 'reads'), 'read')) {
      const rect = decodeRange(read.attrs.get('ref') ?? '')
      const by = kids(read, 'by').flatMap(readers => readersIn(wb, readers))
      const records = kids(read, 'record').map(({ attrs }) => unx(attrs.get('name') ?? ''))
      const isShared = by.length + records.length > 0
      if (rect) reads.push({ ...rect, means: unx(read.attrs.get('means') ?? ''), ...(isShared && { by, records }) })
    }
    for (const layout of kids(kid(ext, 'layouts'), 'lines')) {
      lines.push(kids(layout, 'line').map(({ attrs }) => unx(attrs.get('key') ?? '')))
    }
    for (const { attrs } of kids(kid(ext, 'beside'), 'column')) {
      const column = decodeRange(attrs.get('ref') ?? '')
      if (column) beside.push({ ...column, hasTotal: isOn(attrs.get('total')) })
    }
    for (const { attrs } of kids(kid(ext, 'groups'), 'group')) {
      const field = fields.find(({ fileName }) => fileName === unx(attrs.get('field') ?? ''))
      const by = attrs.get('by')
      if (field && isGroup(by)) groups[field.name] = by
    }
  }
  return { hidden, controls, groups, shown, levels, reads, lines, beside }
}

/** What the program itself has written of a pivot table beside what files of others have. */
function takeOwn(pivot: Pivot, { shown, levels, reads, lines, beside }: ReturnType<typeof ownOf>): void {
  Object.assign(pivot, shown)
  if (levels) pivot.levels = levels
  if (reads.length > 0) pivot.reads = reads.filter(isReading)
  if (lines.length > 0) pivot.lines = lines
  if (beside.length > 0) pivot.beside = beside
}

/** The elements of the fields that the program shows, with their places. */
const knownFields = (
  elements: readonly XmlNode[],
  fields: readonly CacheField[],
): { x: number; name: string; field: CacheField; element: XmlNode }[] =>
  elements.flatMap((element, x) => {
    const field = fields[x]
    return field && !field.isSecond && isKnownGroup(field, x) ? [{ x, name: field.name, field, element }] : []
  })

/** How fields are grouped, and how those in use are sorted and called where that isn't as usual. */
function settingsOf(
  elements: readonly XmlNode[],
  fields: readonly CacheField[],
  used: ReadonlySet<number>,
  src: Pivot['src'],
) {
  const group: { [field: string]: PivotGroup } = {}
  const sort: { [field: string]: FieldSort } = {}
  const ownNames: { [field: string]: string } = {}
  for (const { x, name, field, element } of knownFields(elements, fields)) {
    if (isGroup(field.group?.by)) group[name] = field.group.by
    if (!used.has(x)) continue
    const called = unx(element.attrs.get('name') ?? '')
    if (called && called !== fieldCaption(src, name)) ownNames[name] = called
    const how = sortOf(element)
    if (how && (how.v !== undefined || how.desc)) sort[name] = how
  }
  return { group, sort, ownNames }
}

/** A pivot table of a file; throws a refusal that says why it can't be one. */
export function readPivotPart(
  wb: Workbook,
  sheet: Sheet,
  { table, cache, sliced, formats, names, isOwn }: PivotPart,
): ReadPivot {
  if (!cache) return refuse('its data is missing')
  const src = names ? { model: true } : sourceOf(wb, sheet, sourcePlace(cache))
  const head = names?.head ?? sourceHead(wb, { src })
  const fields = names
    ? names.fields(cache)
    : namedAsSource(kids(kid(cache, 'cacheFields'), 'cacheField').map(cacheField), head?.fields ?? [])
  if (kid(cache, 'calculatedItems')) return refuse('it has calculated items')
  if (!kids(kid(table, 'filters'), 'filter').every(isOfTimeline)) return refuse('it has label or value filters')
  if (fieldsOn(table, 'rowFields').includes(-2)) return refuse('its values are shown as rows')
  const pages = kids(kid(table, 'pageFields'), 'pageField')
  const [onRows, onCols] = [fieldsOn(table, 'rowFields'), fieldsOn(table, 'colFields').filter(x => x !== -2)]
  const onPages = pages.map(({ attrs }) => Number(attrs.get('fld') ?? Number.NaN))
  const [rows, cols, filters] = [onRows, onCols, onPages].map(axis => axis.map(x => nameIn(fields, x))) as [
    string[],
    string[],
    string[],
  ]
  const used = new Set([...onRows, ...onCols, ...onPages])
  for (const [x, field] of fields.entries()) {
    if (!used.has(x) && !sliced.has(field.fileName)) continue
    if (field.isCalculated) return refuse('it has calculated fields')
    if (!isKnownGroup(field, x)) return refuse(GROUPS_OTHERWISE)
  }
  const { anchor, out } = placeOf(table, filters.length)
  // Without its cells it is laid out when the workbook opens.
  const isShown = !isOn(cache.attrs.get('refreshOnLoad')) && sheet.filledEnd(out) !== null
  const formatAt = isShown ? cellFormats(sheet, table) : () => undefined
  const vals = kids(kid(table, 'dataFields'), 'dataField').map((element, i) => {
    const value = names ? measureFrom(element, fields, names) : valueFrom(element, fields)
    const said = formats.get(Number(element.attrs.get('numFmtId') ?? Number.NaN))
    const shown = formatAt(i)
    const fmt = shown === undefined || shown === 'General' ? (said ?? shown) : shown
    return fmt && head && fmt !== valueFormat(value, head) ? { ...value, fmt } : value
  })
  const elements = kids(kid(table, 'pivotFields'), 'pivotField')
  const { isTabular, subtotals } = layoutOf(table, elements, onRows, onCols, onPages)
  if (isShown && !hasUsualHeads(table, onRows.length, onCols.length, isTabular)) return refuse(OTHER_FORM)
  if ([...onRows, ...onCols].some(x => elements[x] && sortScopeOf(elements[x]).isOfOne)) return refuse(BY_ONE)

  const { group, sort, ownNames } = settingsOf(elements, fields, used, src)
  const items = new Map<string, FileItems>()
  const [foldedRows, foldedCols] = names
    ? [foldedOn(table, 'row', onRows.length), foldedOn(table, 'col', onCols.length)]
    : [[], []]
  for (const { x, name, element } of knownFields(elements, fields)) {
    const folded = foldedRows[onRows.indexOf(x)] ?? foldedCols[onCols.indexOf(x)] ?? new Set()
    items.set(name, names ? modelItemsFrom(element, folded) : itemsFrom(element, pages[onPages.indexOf(x)]))
  }
  const own = ownOf(wb, table, fields)
  const look = kid(table, 'pivotTableStyleInfo')?.attrs
  const style = styleFromPivot(look?.get('name'))
  Object.assign(group, own.groups)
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
    ...(Object.keys(sort).length > 0 && { sort }),
    ...(Object.keys(ownNames).length > 0 && { names: ownNames }),
    layout: isTabular ? 'tabular' : 'compact',
    subtotals,
    // The names tell which totals of the rows and columns there are: the last row, and the columns at the right.
    grandRows: !isOff(table.attrs.get('rowGrandTotals')),
    grandCols: !isOff(table.attrs.get('colGrandTotals')),
    style,
    ...(style && !isOn(look?.get('showRowStripes')) && { headsOnly: true }),
    out,
    top: filters.length > 0 ? filters.length + 1 : 0,
  }
  if (isOwn) takeOwn(pivot, own)
  const { captions, places: captionCells } = captionsOf(table, pivot)
  if (Object.keys(captions).length > 0) pivot.captions = captions
  if (names) pivot.hidden = hiddenByName(table, cache, names, [...rows, ...cols, ...filters])
  return { pivot, fields, items, ownHidden: own.hidden, ownControls: own.controls, captions: captionCells }
}

/**
 * What a pivot table over the data model hides. Its hierarchies list what they show, or hide, by name; those that are
 * in none of its areas repeat what a slicer shows.
 */
function hiddenByName(table: XmlNode, cache: XmlNode, names: ModelNames, shown: readonly string[]) {
  const hidden: { [field: string]: string[] } = {}
  const hierarchies = kids(kid(cache, 'cacheHierarchies'), 'cacheHierarchy').map(({ attrs }) =>
    unx(attrs.get('uniqueName') ?? ''),
  )
  for (const [i, { attrs, children }] of kids(kid(table, 'pivotHierarchies'), 'pivotHierarchy').entries()) {
    for (const list of children.filter(({ name }) => name === 'members')) {
      const members = kids(list, 'member').map(member => unx(member.attrs.get('name') ?? ''))
      const field = names.fieldOf(hierarchies[i] ?? '', Number(list.attrs.get('level') ?? 1))
      if (field === null || !shown.includes(field) || members.length === 0) continue
      if (members.some(name => name.split('.&[').length > 2)) return refuse(GROUPS_OTHERWISE)
      hidden[field] = names.labels(field, members, isOn(attrs.get('includeNewItemsInFilter')))
    }
  }
  for (const { attrs } of kids(kid(table, 'pageFields'), 'pageField')) {
    const name = unx(attrs.get('name') ?? '')
    const field = names.fieldOf(name)
    if (field !== null && !isAll(name)) hidden[field] = names.labels(field, [name], false)
  }
  return hidden
}
