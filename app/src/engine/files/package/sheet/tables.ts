// Tables. Each has a part of its own that describes it; what stands in it are cells of the sheet.

import {
  escText,
  HDR,
  kid,
  kids,
  markedText,
  parse,
  tag,
  unx,
  type XmlAttributes,
  type XmlNode,
} from '../../../core/xml.ts'
import { calculatedFormula } from '../../../edit/tables/calculated.ts'
import { parse as parseFormula, print } from '../../../parser/index.ts'
import { bindImplicit, uniqueColumnNames } from '../../../tables/index.ts'
import type { Node, Rect, Table, TableColumn, TableQuery } from '../../../types.ts'
import { standingTables } from '../../../workbook/usable.ts'
import type { SheetFeature, SheetReading, SheetWriting } from '../features.ts'
import { filterColumnsXml, sortFrom, sortStateXml, withoutButton } from '../filter-columns.ts'
import { filterWriting } from '../filters.ts'
import { fitsFile, parseFileFormula, toExcelFormula } from '../formula.ts'
import { MAIN } from '../namespaces.ts'
import { isOn, type TableExtras } from '../reading.ts'
import { decodeRange, encodeRange } from '../references.ts'
import { RelationshipList } from '../relationships.ts'
import type { StyleTables } from '../styles/tables.ts'
import { queryFor, queryOf } from './table-query.ts'

const QUERY = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/queryTable'
const CONTENT = 'application/vnd.openxmlformats-officedocument.spreadsheetml.table+xml'
const UNREADABLE = 'A table could not be read; its cells were kept as normal cells.'

/** Functions of total rows, called the same in files. */
const TOTALS = new Set(['sum', 'average', 'count', 'countNums', 'max', 'min', 'stdDev', 'var'])

/** Attributes that number the formats of a table's parts; columns have the first three. */
const FORMATS = [
  'headerRowDxfId',
  'dataDxfId',
  'totalsRowDxfId',
  'headerRowBorderDxfId',
  'tableBorderDxfId',
  'totalsRowBorderDxfId',
]

// ---- reading ----

function formatsOf({ attrs }: XmlNode, st: StyleTables): Pick<TableColumn, 'dxfs'> {
  const found = FORMATS.flatMap(name => {
    const text = attrs.has(name) ? st.dxfText(Number(attrs.get(name))) : undefined
    return text === undefined ? [] : [[name, text] as const]
  })
  return found.length > 0 ? { dxfs: Object.fromEntries(found) } : {}
}

/** A formula that a column has in an element of its own; null without one, and for what can't be read. */
function formulaIn(element: XmlNode, name: string): Node | null {
  const text = kid(element, name)?.text
  try {
    return text ? parseFileFormula(text) : null
  } catch {
    return null
  }
}

/** What a person typed into a total row that is hidden now. */
function ownTotalOf(element: XmlNode): Pick<TableColumn, 'ownTotal'> {
  const formula = formulaIn(element, 'totalsRowFormula')
  return formula ? { ownTotal: `=${print(formula)}` } : {}
}

function columnOf(element: XmlNode, st: StyleTables, totals: boolean): TableColumn {
  const { attrs, children } = element
  const total = attrs.get('totalsRowFunction') ?? 'none'
  const label = attrs.get('totalsRowLabel')
  return {
    name: unx(attrs.get('name') ?? ''),
    total: TOTALS.has(total) ? total : 'none',
    ...(label !== undefined && { label: unx(label) }),
    ...(children.some(({ name }) => name === 'calculatedColumnFormula') && { calc: true }),
    ...(!totals && ownTotalOf(element)),
    ...formatsOf(element, st),
  }
}

const columnElements = (root: XmlNode): XmlNode[] => kids(kid(root, 'tableColumns'), 'tableColumn')

/** As many columns as the table is wide. */
function columnsOf(root: XmlNode, width: number, st: StyleTables, totals: boolean): TableColumn[] {
  const elements = columnElements(root).slice(0, width)
  const columns = elements.map(element => columnOf(element, st, totals))
  while (columns.length < width) columns.push({ name: `Column${columns.length + 1}`, total: 'none' })
  const names = uniqueColumnNames(columns.map(({ name }) => name))
  return columns.map((column, i) => ({ ...column, name: names[i]! }))
}

/** Tables whose buttons were switched off keep their filter, and every column says that it has no button. */
const hidesButtons = (filter: XmlNode, width: number): boolean =>
  kids(filter, 'filterColumn').filter(({ attrs }) => isOn(attrs.get('hiddenButton'))).length === width

/** A table's part, and the cells that it is for. */
interface TablePart extends Rect {
  path: string
  xml: string
  root: XmlNode
}

function tableFrom(part: TablePart, place: number, st: StyleTables): { table: Table; extras: TableExtras } {
  const { root, r1, c1, r2, c2 } = part
  const width = c2 - c1 + 1
  const { attrs } = root
  const look = kid(root, 'tableStyleInfo')?.attrs
  const filter = kid(root, 'autoFilter')
  const sort = sortFrom(kid(root, 'sortState'))
  const totals = Number(attrs.get('totalsRowCount') ?? 0) > 0
  const table: Table = {
    name: attrs.get('displayName') ?? attrs.get('name') ?? `Table${place}`,
    r1,
    c1,
    r2,
    c2,
    header: attrs.get('headerRowCount') !== '0',
    totals,
    columns: columnsOf(root, width, st, totals),
    style: look?.get('name') ?? null,
    bandRows: !look?.has('showRowStripes') || isOn(look.get('showRowStripes')),
    bandCols: isOn(look?.get('showColumnStripes')),
    firstCol: isOn(look?.get('showFirstColumn')),
    lastCol: isOn(look?.get('showLastColumn')),
    showFilter: filter !== undefined && !hidesButtons(filter, width),
    criteria: {},
    ...(filter && !hidesButtons(filter, width) && withoutButton(filter, c1)),
    ...(sort && { sort }),
    ...formatsOf(root, st),
  }
  const elements = columnElements(root)
  const colIds = elements.map(column => Number(column.attrs.get('id')))
  const formulas = elements.slice(0, width).map(column => formulaIn(column, 'calculatedColumnFormula'))
  return { table, extras: { id: attrs.get('id') ?? '', colIds, formulas, ...(filter && { spec: filter }) } }
}

function partOf({ rels, get, taken }: SheetReading, { attrs }: XmlNode): TablePart | null {
  const path = rels.get(attrs.get('id') ?? '')?.target ?? ''
  if (taken.has(path)) return null
  taken.add(path)
  const xml = get(path)
  if (xml === null) return null
  const root = parse(xml)
  const range = decodeRange(root.attrs.get('ref') ?? '')
  return range && { ...range, path, xml, root }
}

function read(sheet: SheetReading): void {
  const { part, data, extra, warnings } = sheet
  const tables: Table[] = []
  const trying = <T>(read: () => T): T | null => {
    try {
      return read()
    } catch (failure) {
      warnings.add(UNREADABLE, failure)
      return null
    }
  }
  const parts = kids(kid(part, 'tableParts'), 'tablePart')
    .map(element => trying(() => partOf(sheet, element)))
    .filter(found => found !== null)
  const standing = standingTables(parts, ({ root }) => columnElements(root).length)
  if (standing.length < parts.length) warnings.add(UNREADABLE)
  for (const found of standing) {
    trying(() => {
      const { table, extras } = tableFrom(found, tables.length + 1, sheet.st)
      const query = queryOf(sheet, found.path, found.xml)
      tables.push(query ? { ...table, query } : table)
      extra.tables.push(extras)
    })
  }
  if (tables.length > 0) data.tables = tables
}

// ---- writing ----

/** A formula as files have it; empty without one that they can hold: its cells have their values then. */
function formulaText({ out, sheet }: SheetWriting, formula: () => Node | null | undefined): string {
  try {
    const tree = formula()
    const text = tree ? toExcelFormula(tree, out.namesFor(sheet)) : ''
    return tree && fitsFile(tree, text) ? text : ''
  } catch {
    return ''
  }
}
const formulaAt = (writing: SheetWriting, r: number, c: number): string =>
  formulaText(writing, () => writing.sheet.getCell(r, c)?.f)

/** What a part says of the total row below one column. */
interface ColumnTotal {
  label?: string | undefined
  fn?: string | undefined
  formula?: string | undefined
}

/** What stands there: something else than the column's record says may have been typed since. */
function shownTotal(writing: SheetWriting, { r2 }: Table, { total, label }: TableColumn, c: number): ColumnTotal {
  const formula = formulaAt(writing, r2, c)
  if (!formula) return label !== undefined && writing.sheet.getValue(r2, c) === label ? { label } : {}
  return TOTALS.has(total) && /^SUBTOTAL\(\d+,/.test(formula) ? { fn: total } : { fn: 'custom', formula }
}

/** What comes back with a total row that is hidden. In files, its formulas name the table that they are in. */
function hiddenTotal(writing: SheetWriting, { r1, c1 }: Table, { total, label, ownTotal }: TableColumn): ColumnTotal {
  const formula = ownTotal?.startsWith('=')
    ? formulaText(writing, () => bindImplicit(parseFormula(ownTotal), writing.sheet, r1, c1))
    : ''
  if (formula) return { fn: 'custom', formula }
  return TOTALS.has(total) ? { fn: total } : { label }
}

/** The attributes of formats, with their numbers in the file that is written. */
const formatNumbers = ({ out }: SheetWriting, dxfs: TableColumn['dxfs'], most: number): XmlAttributes =>
  Object.fromEntries(
    FORMATS.slice(0, most).flatMap(name => {
      const text = dxfs?.[name]
      return typeof text === 'string' ? [[name, out.styles.keptDxf(text)]] : []
    }),
  )

function columnXml(writing: SheetWriting, table: Table, column: TableColumn, i: number, field?: string | null): string {
  const { name, calc } = column
  const c = table.c1 + i
  const own = calc ? formulaText(writing, () => calculatedFormula(writing.sheet, table, i)) : ''
  const { label, fn, formula } = table.totals
    ? shownTotal(writing, table, column, c)
    : hiddenTotal(writing, table, column)
  return tag(
    'tableColumn',
    {
      id: String(i + 1),
      name: markedText(name),
      queryTableFieldId: field ?? undefined,
      totalsRowLabel: label === undefined ? undefined : markedText(label),
      totalsRowFunction: fn,
      ...formatNumbers(writing, column.dxfs, 3),
    },
    (own && tag('calculatedColumnFormula', {}, escText(own))) +
      (formula ? tag('totalsRowFormula', {}, escText(formula)) : ''),
  )
}

function tableXml(writing: SheetWriting, table: Table, id: number, query: TableQuery | null): string {
  const { header, totals, columns, style, name } = table
  const data = { ...table, r2: table.r2 - Number(totals) }
  const criteria = filterColumnsXml(table, filterWriting(writing, data))
  const filter = header && table.showFilter ? tag('autoFilter', { ref: encodeRange(data) }, criteria) : ''
  const flag = (on: boolean): string => (on ? '1' : '0')
  const hadTotals = columns.some(({ total, label, ownTotal }) => total !== 'none' || (label ?? ownTotal) !== undefined)
  const inner = columns.map((column, i) => columnXml(writing, table, column, i, query?.fields[i]?.[1])).join('')
  const look = tag('tableStyleInfo', {
    name: style ?? undefined,
    showFirstColumn: flag(table.firstCol),
    showLastColumn: flag(table.lastCol),
    showRowStripes: flag(table.bandRows),
    showColumnStripes: flag(table.bandCols),
  })
  return (
    HDR +
    tag(
      'table',
      {
        xmlns: MAIN,
        id: String(id),
        name,
        displayName: name,
        ref: encodeRange(table),
        tableType: query ? 'queryTable' : undefined,
        headerRowCount: header ? undefined : '0',
        totalsRowCount: totals ? '1' : undefined,
        totalsRowShown: totals || hadTotals ? undefined : '0',
        ...formatNumbers(writing, table.dxfs, FORMATS.length),
      },
      filter + sortStateXml(data) + tag('tableColumns', { count: String(columns.length) }, inner) + look,
    )
  )
}

function write(writing: SheetWriting): string {
  const { sheet, out, rels } = writing
  const parts = sheet.tables.map(table => {
    const id = out.tableNumbers.get(table)!
    const query = queryFor(table, out)
    const path = `xl/tables/table${id}.xml`
    out.addPart(path, tableXml(writing, table, id, query), CONTENT)
    if (query) {
      const own = new RelationshipList()
      out.kept.relate(path, [{ id: '', type: QUERY, part: query.part }], own)
      out.addRelationships(path, own)
    }
    return tag('tablePart', { 'r:id': rels.add('table', `../tables/table${id}.xml`) })
  })
  return parts.length > 0 ? tag('tableParts', { count: String(parts.length) }, parts.join('')) : ''
}

export const tables: SheetFeature = { read, write: { tableParts: write } }
