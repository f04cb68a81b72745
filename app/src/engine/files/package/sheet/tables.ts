// Tables. Each has a part of its own that describes it; what stands in it are cells of the sheet.
import { uniqueColumnNames } from '../../../tables/index.ts'
import type { Table, TableColumn } from '../../../types.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import { escText, HDR, kid, kids, markedText, parse, tag, unx, type XmlNode } from '../../../xml.ts'
import type { SheetFeature, SheetReading, SheetWriting } from '../features.ts'
import { filterColumnsXml } from '../filter-columns.ts'
import { toExcelFormula } from '../formula.ts'
import { isOn, type TableExtras } from '../reading.ts'
import { decodeRange, encodeRange } from '../references.ts'

const MAIN = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main'
const CONTENT = 'application/vnd.openxmlformats-officedocument.spreadsheetml.table+xml'
const UNREADABLE = 'A table could not be read; its cells were kept as normal cells.'

/** Functions of total rows, called the same in files. */
const TOTALS = new Set(['sum', 'average', 'count', 'countNums', 'max', 'min', 'stdDev', 'var'])

// ---- reading ----

function columnOf({ attrs, children }: XmlNode): TableColumn {
  const total = attrs.get('totalsRowFunction') ?? 'none'
  const label = attrs.get('totalsRowLabel')
  return {
    name: unx(attrs.get('name') ?? ''),
    total: TOTALS.has(total) ? total : 'none',
    ...(label !== undefined && { label: unx(label) }),
    ...(children.some(({ name }) => name === 'calculatedColumnFormula') && { calc: true }),
  }
}

/** As many columns as the table is wide. */
function columnsOf(root: XmlNode, width: number): TableColumn[] {
  const columns = kids(kid(root, 'tableColumns'), 'tableColumn').map(columnOf).slice(0, width)
  while (columns.length < width) columns.push({ name: `Column${columns.length + 1}`, total: 'none' })
  const names = uniqueColumnNames(columns.map(({ name }) => name))
  return columns.map((column, i) => ({ ...column, name: names[i]! }))
}

function tableFrom(root: XmlNode, place: number): { table: Table; extras: TableExtras } | null {
  const { attrs } = root
  const range = decodeRange(attrs.get('ref') ?? '')
  if (!range) return null
  const look = kid(root, 'tableStyleInfo')?.attrs
  const filter = kid(root, 'autoFilter')
  const table: Table = {
    name: attrs.get('displayName') ?? attrs.get('name') ?? `Table${place}`,
    ...range,
    header: attrs.get('headerRowCount') !== '0',
    totals: Number(attrs.get('totalsRowCount') ?? 0) > 0,
    columns: columnsOf(root, range.c2 - range.c1 + 1),
    style: look?.get('name') ?? null,
    bandRows: !look?.has('showRowStripes') || isOn(look.get('showRowStripes')),
    bandCols: isOn(look?.get('showColumnStripes')),
    firstCol: isOn(look?.get('showFirstColumn')),
    lastCol: isOn(look?.get('showLastColumn')),
    showFilter: filter !== undefined,
    criteria: {},
  }
  const colIds = kids(kid(root, 'tableColumns'), 'tableColumn').map(column => Number(column.attrs.get('id')))
  return { table, extras: { id: attrs.get('id') ?? '', colIds, ...(filter && { spec: filter }) } }
}

function read({ part, rels, get, data, extra, warnings }: SheetReading): void {
  const tables: Table[] = []
  for (const { attrs } of kids(kid(part, 'tableParts'), 'tablePart')) {
    try {
      const xml = get(rels.get(attrs.get('id') ?? '')?.target ?? '')
      const found = xml === null ? null : tableFrom(parse(xml), tables.length + 1)
      if (!found) continue
      tables.push(found.table)
      extra.tables.push(found.extras)
    } catch {
      warnings.add(UNREADABLE)
    }
  }
  if (tables.length > 0) data.tables = tables
}

// ---- writing ----

/** The formula of a cell as files have it; empty when there is none. */
function formulaAt({ out }: SheetWriting, sheet: Sheet, r: number, c: number): string {
  const tree = sheet.getCell(r, c)?.f
  if (!tree) return ''
  try {
    return toExcelFormula(tree, out.namesFor(sheet))
  } catch {
    return ''
  }
}

function columnXml(writing: SheetWriting, table: Table, column: TableColumn, i: number): string {
  const { sheet } = writing
  const { name, total, label, calc } = column
  const c = table.c1 + i
  const formula = calc ? formulaAt(writing, sheet, table.r1 + Number(table.header), c) : ''
  const hasTotal = table.totals && TOTALS.has(total)
  const totalFormula = hasTotal ? formulaAt(writing, sheet, table.r2, c) : ''
  // What the part says of the total row must be what stands there.
  const isLabelled = table.totals && !hasTotal && label !== undefined && sheet.getValue(table.r2, c) === label
  const isCustom = totalFormula !== '' && !/^SUBTOTAL\(\d+,/.test(totalFormula)
  return tag(
    'tableColumn',
    {
      id: String(i + 1),
      name: markedText(name),
      totalsRowLabel: isLabelled ? markedText(label) : undefined,
      totalsRowFunction: hasTotal ? (isCustom ? 'custom' : total) : undefined,
    },
    (formula && tag('calculatedColumnFormula', {}, escText(formula))) +
      (isCustom ? tag('totalsRowFormula', {}, escText(totalFormula)) : ''),
  )
}

function tableXml(writing: SheetWriting, table: Table, id: number): string {
  const { header, totals, columns, style, name } = table
  const data = { ...table, r2: table.r2 - Number(totals) }
  const criteria = filterColumnsXml(table.criteria, table.c1, color => writing.out.styles.colorDxf(color))
  const filter = header && table.showFilter ? tag('autoFilter', { ref: encodeRange(data) }, criteria) : ''
  const flag = (on: boolean): string => (on ? '1' : '0')
  const inner = columns.map((column, i) => columnXml(writing, table, column, i)).join('')
  const look = tag('tableStyleInfo', {
    name: style ?? undefined,
    showFirstColumn: flag(style !== null && table.firstCol),
    showLastColumn: flag(style !== null && table.lastCol),
    showRowStripes: flag(style !== null && table.bandRows),
    showColumnStripes: flag(style !== null && table.bandCols),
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
        headerRowCount: header ? undefined : '0',
        totalsRowCount: totals ? '1' : undefined,
        totalsRowShown: totals ? undefined : '0',
      },
      filter + tag('tableColumns', { count: String(columns.length) }, inner) + look,
    )
  )
}

function write(writing: SheetWriting): string {
  const { sheet, out, rels } = writing
  const parts = sheet.tables.map(table => {
    const id = out.tableNumbers.get(table)!
    out.addPart(`xl/tables/table${id}.xml`, tableXml(writing, table, id), CONTENT)
    return tag('tablePart', { 'r:id': rels.add('table', `../tables/table${id}.xml`) })
  })
  return parts.length > 0 ? tag('tableParts', { count: String(parts.length) }, parts.join('')) : ''
}

export const tables: SheetFeature = { read, write: { tableParts: write } }
