// The part that says how a pivot table is laid out.
import { foldCase } from '../../../core/index.ts'
import { HDR, markedText, tag } from '../../../core/xml.ts'
import {
  groupOf,
  itemNameOf,
  ofField,
  type Pivot,
  type PivotResult,
  type PivotSource,
  valCaption,
  valueFormat,
} from '../../../data/pivot/index.ts'
import type { Rect } from '../../../types.ts'
import type { PivotReading } from '../../../workbook/pivot-records.ts'
import { MAIN, X15 } from '../namespaces.ts'
import { encodeRange } from '../references.ts'
import { isHidden, type PivotField } from './fields.ts'
import { OWN, OWN_GROUPS, pivotStyleName, SHOW_DATA_AS, SUBTOTALS } from './mappings.ts'

/** The days that a timeline leaves of a field. */
export interface DateFilter {
  field: string
  from: number
  to: number
  id: number
  /** Cache name of the timeline. */
  name: string
}

export interface TableOptions {
  cacheId: number
  /** The cells below the report filters. */
  area: Rect
  numFmtId: (code: string) => number
  dateFilters: readonly DateFilter[]
  /** Cache names of slicers and timelines that only filter it in this program. */
  strangers: readonly string[]
  reads: readonly PivotReading[]
  /** The name of a sheet by its uid. */
  sheetName: (uid: number) => string
}

const list = (name: string, entries: readonly string[]): string =>
  entries.length > 0 ? tag(name, { count: entries.length }, entries.join('')) : ''

/** The last row of what a pivot table without fields shows, from its first. */
const NOTICE_ROWS = 17

/** The cells that a pivot table takes below its report filters. */
export function areaBelowFilters({ anchor: { r, c } }: Pivot, { empty, top, h, w }: PivotResult): Rect {
  const r1 = r + top
  const [rows, columns] = empty ? [NOTICE_ROWS, 2] : [h - 1, w - 1]
  return { r1, c1: c, r2: Math.max(r1, r + rows), c2: c + columns }
}

function locationXml({ cols, vals, filters }: Pivot, { empty, labelCols }: PivotResult, area: Rect): string {
  const levels = cols.length + (vals.length > 1 ? 1 : 0)
  const hasColumns = cols.length > 0
  const ref = encodeRange(area)
  return tag('location', {
    ref: ref.includes(':') ? ref : `${ref}:${ref}`,
    firstHeaderRow: hasColumns || vals.length < 2 ? '1' : '0',
    firstDataRow: hasColumns ? Math.min(1 + levels, area.r2 - area.r1) : 1,
    firstDataCol: empty ? '0' : labelCols,
    rowPageCount: filters.length || undefined,
    colPageCount: filters.length > 0 ? '1' : undefined,
  })
}

/** Tells that the totals of a value field decide over the order of items. */
function sortScopeXml(v: number): string {
  const reference = tag('reference', { field: '4294967294', count: '1', selected: '0' }, tag('x', { v }))
  const area = { dataOnly: '0', outline: '0', fieldPosition: '0' }
  return tag('autoSortScope', {}, tag('pivotArea', area, tag('references', { count: '1' }, reference)))
}

const marked = (text: string | undefined): string | undefined => (text ? markedText(text) : undefined)

function fieldXml(pivot: Pivot, field: PivotField): string {
  const { profile, items, hidden, folded, isSliced, isGroupedHere } = field
  const { name } = profile
  const isRowOrColumn = pivot.rows.includes(name) || pivot.cols.includes(name)
  const isFilter = !isRowOrColumn && pivot.filters.includes(name)
  const axis = pivot.rows.includes(name) ? 'axisRow' : isRowOrColumn ? 'axisCol' : isFilter ? 'axisPage' : undefined
  const isTabular = isRowOrColumn && pivot.layout === 'tabular'
  const noSubtotal = isRowOrColumn && pivot.subtotals === false
  const sort = isRowOrColumn ? ofField(pivot.sort, name) : undefined
  // Days that the table groups itself would otherwise seem to be in an order made by hand.
  const isAscending = sort ? !sort.desc : isRowOrColumn && isGroupedHere && !ofField(pivot.order, name)
  const hasItems = axis !== undefined || hidden.size > 0 || isSliced
  const entries = hasItems
    ? items.map(item =>
        tag('item', {
          h: isHidden(field, item) ? '1' : undefined,
          n: isGroupedHere ? undefined : marked(itemNameOf(pivot, name, item.label)),
          sd: folded.has(foldCase(item.label)) ? '0' : undefined,
          x: item.x,
        }),
      )
    : []
  if (hasItems && !noSubtotal) entries.push(tag('item', { t: 'default' }))
  return tag(
    'pivotField',
    {
      name: marked(ofField(pivot.names, name)),
      axis,
      dataField: pivot.vals.some(({ f }) => f === name) ? '1' : undefined,
      compact: isTabular ? '0' : undefined,
      outline: isTabular ? '0' : undefined,
      multipleItemSelectionAllowed: isFilter && hidden.size > 0 ? '1' : undefined,
      showAll: '0',
      sortType: isAscending ? 'ascending' : sort && 'descending',
      defaultSubtotal: noSubtotal ? '0' : undefined,
    },
    list('items', entries) + (sort?.v === undefined ? '' : sortScopeXml(sort.v)),
  )
}

/** A report filter; with the one item that is left, when it is one. */
function pageFieldXml(fields: readonly PivotField[], at: number): string {
  const field = fields[at]!
  const shown = [...field.items.entries()].filter(([, item]) => !item.edge && !isHidden(field, item))
  const only = field.hidden.size > 0 && shown.length === 1 ? shown[0]![0] : undefined
  return tag('pageField', { fld: at, item: only, hier: '-1' })
}

function dataFieldsXml(
  pivot: Pivot,
  fields: readonly PivotField[],
  source: PivotSource,
  numFmtId: TableOptions['numFmtId'],
): string[] {
  const taken = new Set(fields.map(({ profile }) => profile.fileName.toLowerCase()))
  return pivot.vals.map(value => {
    const { f, fn = 'sum', show = 'normal' } = value
    const fld = fields.findIndex(({ profile }) => profile.name === f)
    const format = numFmtId(valueFormat(value, source))
    // A caption may not be the name of a field or another caption. Blanks behind it tell them apart unseen.
    let name = valCaption(pivot, value)
    while (taken.has(name.toLowerCase())) name += ' '
    taken.add(name.toLowerCase())
    return tag('dataField', {
      name: markedText(name),
      fld,
      subtotal: fn !== 'sum' && SUBTOTALS.has(fn) ? fn : undefined,
      showDataAs: SHOW_DATA_AS.get(show),
      baseField: '0',
      baseItem: '0',
      // Without any, that of the source is meant.
      numFmtId: format || value.fmt ? format : undefined,
    })
  })
}

function dateFilterXml({ from, to, id, name }: DateFilter, fld: number): string {
  const limits =
    tag('customFilter', { operator: 'greaterThanOrEqual', val: from }) +
    tag('customFilter', { operator: 'lessThanOrEqual', val: to })
  const column = tag('filterColumn', { colId: '0' }, tag('customFilters', { and: '1' }, limits))
  const wholeDays = tag(
    'ext',
    { uri: '{0605FD5F-26C8-4aeb-8148-2DB25E43C511}', 'xmlns:x15': X15 },
    tag('x15:pivotFilter', { useWholeDay: '1' }),
  )
  const inner = tag('autoFilter', { ref: 'A1' }, column) + tag('extLst', {}, wholeDays)
  return tag('filter', { fld, type: 'dateBetween', evalOrder: '-1', id, name }, inner)
}

function readingXml(read: PivotReading, sheetName: TableOptions['sheetName']): string {
  const readers = Map.groupBy(read.by ?? [], ({ s }) => s!)
  const by = Array.from(readers, ([uid, cells]) =>
    tag('own:by', { sheet: markedText(sheetName(uid)), refs: cells.map(encodeRange).join(' ') }),
  )
  const records = (read.records ?? []).map(name => tag('own:record', { name: markedText(name) }))
  return tag('own:read', { ref: encodeRange(read), means: markedText(read.means) }, [...by, ...records].join(''))
}

/**
 * What the format has no place for: groups of date fields in which something is no date, where other programs see the
 * dates, items that the pivot table hides itself beside a slicer, slicers that it can't share there, the cells that it
 * shows while its data has changed since, what formulas read among them, and those that go along with its rows.
 */
function ownXml(pivot: Pivot, fields: readonly PivotField[], options: TableOptions): string {
  const { strangers, area, reads, sheetName } = options
  const groups = fields.flatMap(({ profile: { name, fileName, group, hasDateFormat } }) => {
    const own = groupOf(pivot, name)
    return own && !group && hasDateFormat ? [tag('own:group', { field: markedText(fileName), by: own })] : []
  })
  const hidden = fields.flatMap(({ profile: { fileName }, ownHidden }) =>
    ownHidden.map(({ label, isSliced }) =>
      tag('own:item', { field: markedText(fileName), label: markedText(label), sliced: isSliced ? '1' : undefined }),
    ),
  )
  const controls = strangers.map(name => tag('own:control', { name }))
  const { out, top = 0 } = pivot
  const isOther = out && (out.r1 + top !== area.r1 || out.r2 !== area.r2 || out.c2 !== area.c2)
  const shown = isOther ? tag('own:shown', { ref: encodeRange(out), top }) : ''
  const readings = reads.map(read => readingXml(read, sheetName))
  const levels = pivot.levels && readings.length > 0 ? tag('own:levels', { rows: pivot.levels }) : ''
  const lines = (pivot.lines ?? []).map(keys =>
    tag('own:lines', {}, keys.map(key => tag('own:line', { key: markedText(key) })).join('')),
  )
  const beside = (pivot.beside ?? []).map(column =>
    tag('own:column', { ref: encodeRange(column), total: column.hasTotal ? '1' : undefined }),
  )
  if (groups.length + hidden.length + controls.length + readings.length + beside.length === 0 && !shown) return ''
  const lists = list('own:groups', groups) + list('own:hidden', hidden) + list('own:controls', controls)
  const inner =
    lists + shown + levels + list('own:reads', readings) + list('own:layouts', lines) + list('own:beside', beside)
  return tag('extLst', {}, tag('ext', { uri: OWN_GROUPS, 'xmlns:own': OWN }, inner))
}

/** The part of a pivot table; `pivot` has only fields that its source has. */
export function tableXml(
  pivot: Pivot,
  fields: readonly PivotField[],
  result: PivotResult,
  options: TableOptions,
): string {
  const { cacheId, area, numFmtId, dateFilters } = options
  const { rows, cols, filters, vals, layout, grandRows, grandCols, style, captions } = pivot
  const at = (name: string): number => fields.findIndex(({ profile }) => profile.name === name)
  const axis = (names: readonly string[]): string[] => names.map(name => tag('field', { x: at(name) }))
  const isTabular = layout === 'tabular'
  const attributes = {
    xmlns: MAIN,
    name: markedText(pivot.name),
    cacheId,
    applyNumberFormats: '0',
    applyBorderFormats: '0',
    applyFontFormats: '0',
    applyPatternFormats: '0',
    applyAlignmentFormats: '0',
    applyWidthHeightFormats: '1',
    dataCaption: 'Values',
    updatedVersion: '6',
    minRefreshableVersion: '3',
    useAutoFormatting: '1',
    rowGrandTotals: grandRows === false ? '0' : undefined,
    colGrandTotals: grandCols === false ? '0' : undefined,
    itemPrintTitles: '1',
    createdVersion: '6',
    indent: '0',
    compact: isTabular ? '0' : undefined,
    compactData: isTabular ? '0' : undefined,
    outline: '1',
    outlineData: '1',
    multipleFieldFilters: '0',
    grandTotalCaption: marked(captions?.total),
    rowHeaderCaption: marked(captions?.rows),
    colHeaderCaption: marked(captions?.cols),
  }
  const styleInfo = {
    name: pivotStyleName(style),
    showRowHeaders: '1',
    showColHeaders: '1',
    showRowStripes: style && !pivot.headsOnly ? '1' : '0',
    showColStripes: '0',
    showLastColumn: '1',
  }
  const values = vals.length > 1 ? [tag('field', { x: '-2' })] : []
  const inner =
    locationXml(pivot, result, area) +
    list(
      'pivotFields',
      fields.map(field => fieldXml(pivot, field)),
    ) +
    list('rowFields', axis(rows)) +
    list('colFields', [...axis(cols), ...values]) +
    list(
      'pageFields',
      filters.map(name => pageFieldXml(fields, at(name))),
    ) +
    list('dataFields', dataFieldsXml(pivot, fields, result.src, numFmtId)) +
    tag('pivotTableStyleInfo', styleInfo) +
    list(
      'filters',
      dateFilters.filter(({ field }) => at(field) >= 0).map(own => dateFilterXml(own, at(own.field))),
    ) +
    ownXml(pivot, fields, options)
  return HDR + tag('pivotTableDefinition', attributes, inner)
}
