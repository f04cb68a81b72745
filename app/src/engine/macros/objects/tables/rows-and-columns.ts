// The columns and the rows of a table.
import { MAX_ROWS } from '../../../core/index.ts'
import { insertColumn, insertRecords, isBlankTable, removeColumn, removeRecords } from '../../../edit/tables/records.ts'
import { writeTotal } from '../../../edit/tables/rows.ts'
import { colIndex, dataR1, dataR2 } from '../../../tables/index.ts'
import type { Rect, Table } from '../../../types.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import { writeHeader } from '../../../workbook/table-operations.ts'
import { type MacroArgs, type MacroResult, type MacroValue, type Runtime, scalar } from '../../language/index.ts'
import { arg, fail, type Members, ModelObject, members, num, refusing, str } from '../model-object.ts'
import type { XRange } from '../range/range.ts'
import type { XListObject } from './list-object.ts'

/** Some rows of one column or of all; null when there are none. */
export function part(
  { om, sheet }: XListObject,
  rows: Pick<Rect, 'r1' | 'r2'>,
  cols: Pick<Rect, 'c1' | 'c2'>,
): XRange | null {
  return rows.r1 > rows.r2 ? null : om.range(sheet, [{ r1: rows.r1, c1: cols.c1, r2: rows.r2, c2: cols.c2 }])
}
export const bodyOf = (table: Table): Pick<Rect, 'r1' | 'r2'> => ({ r1: dataR1(table), r2: dataR2(table) })

// ---- columns ----

/** Functions of total rows by their numbers. */
const TOTALS: readonly string[] = 'none sum average count countNums min max stdDev var'.split(' ')

const COLUMN = members<XListColumn>({
  name: {
    read: ({ list: { table }, i }) => table.columns[i]?.name ?? '',
    write({ list, i }, v, rt) {
      const { om, sheet, table } = list
      const name = str(v, rt)
      const c = table.c1 + i
      if (table.header) {
        writeHeader(sheet, table.r1, c, name)
        return om.wrote(sheet, { r1: table.r1, c1: c, r2: table.r1, c2: c })
      }
      sheet.wb.renameTableColumn(table, i, name)
      return list.told()
    },
  },
  index: { read: ({ i }) => i + 1 },
  totalscalculation: {
    read: ({ list, i }) => Math.max(0, TOTALS.indexOf(list.table.columns[i]?.total ?? 'none')),
    write({ list, i }, v, rt) {
      const { sheet, table } = list
      table.columns[i]!.total = TOTALS[num(v, rt)] ?? 'none'
      if (table.totals) writeTotal(sheet, table, i)
      list.told()
    },
  },
  delete: {
    call({ list, i }) {
      const { sheet, table } = list
      refusing(() => sheet.wb.later(() => removeColumn(sheet, table, i)))
      list.told()
    },
  },
  range: { read: column => part(column.list, column.list.table, column.span) },
  databodyrange: { read: column => part(column.list, bodyOf(column.list.table), column.span) },
  totalsrowrange: {
    read({ list, span }) {
      const { totals, r2 } = list.table
      return totals ? part(list, { r1: r2, r2 }, span) : null
    },
  },
  parent: { read: ({ list }) => list },
})

class XListColumn extends ModelObject {
  readonly list: XListObject
  /** Counted from 0. */
  readonly i: number
  constructor(list: XListObject, i: number) {
    super(list.om)
    this.list = list
    this.i = i
  }
  get span(): Pick<Rect, 'c1' | 'c2'> {
    const c = this.list.table.c1 + this.i
    return { c1: c, c2: c }
  }
  override get typeName(): string {
    return 'ListColumn'
  }
  override get members(): Members<ModelObject> {
    return COLUMN
  }
  override defaultGet(): MacroValue {
    return this.list.table.columns[this.i]?.name ?? ''
  }
}

const COLUMNS = members<XListColumns>({
  count: { read: ({ list }) => list.table.columns.length },
  item: { call: (columns, args, rt) => columns.defaultGet(args, rt) },
  add: {
    call({ list }, args, rt) {
      const { sheet, table } = list
      const position = arg(args, 0, 'position')
      const i = position === undefined ? table.columns.length : Math.round(num(position, rt)) - 1
      if (i < 0 || i > table.columns.length) throw fail.subscript()
      refusing(() => sheet.wb.later(() => insertColumn(sheet, table, i)))
      list.told()
      return new XListColumn(list, i)
    },
  },
  parent: { read: ({ list }) => list },
})

export class XListColumns extends ModelObject {
  readonly list: XListObject
  constructor(list: XListObject) {
    super(list.om)
    this.list = list
  }
  override get typeName(): string {
    return 'ListColumns'
  }
  override get members(): Members<ModelObject> {
    return COLUMNS
  }
  override defaultGet(args: MacroArgs, rt: Runtime | null): MacroValue {
    const { table } = this.list
    const index = scalar(arg(args, 0, 'index'), rt)
    const i = typeof index === 'string' ? colIndex(table, index) : Math.round(num(index, rt)) - 1
    if (!table.columns[i]) throw fail.subscript()
    return new XListColumn(this.list, i)
  }
  override items(): Iterable<MacroValue> {
    return this.list.table.columns.map((_, i) => new XListColumn(this.list, i))
  }
}

// ---- rows ----

const ROW = members<XListRow>({
  range: { read: ({ list, r }) => part(list, { r1: r, r2: r }, list.table) },
  index: { read: ({ index }) => index },
  delete: {
    call({ list, r }) {
      const { sheet, table } = list
      if (r < dataR1(table) || r > dataR2(table)) throw fail.subscript()
      refusing(() => sheet.wb.later(() => removeRecords(sheet, table, [r])))
      return list.told()
    },
  },
  parent: { read: ({ list }) => list },
})

class XListRow extends ModelObject {
  readonly list: XListObject
  /** Counted from 1. */
  readonly index: number
  constructor(list: XListObject, index: number) {
    super(list.om)
    this.list = list
    this.index = index
  }
  get r(): number {
    return dataR1(this.list.table) + this.index - 1
  }
  override get typeName(): string {
    return 'ListRow'
  }
  override get members(): Members<ModelObject> {
    return ROW
  }
}

/**
 * The state of the sheet in which a table's blank first row was handed out as a new one. A table can't be without rows,
 * so macros that clear one and fill it again would leave that row blank.
 */
const handedOut = new WeakMap<Table, number>()

function add(rows: XListRows, args: MacroArgs, rt: Runtime): MacroResult {
  const { list } = rows
  const { sheet, table } = list
  const position = arg(args, 0, 'position')
  if (position === undefined && isBlankTable(sheet, table) && handedOut.get(table) !== sheet.stamp) {
    handedOut.set(table, sheet.stamp)
    return new XListRow(list, 1)
  }
  const index = position === undefined ? rows.count + 1 : Math.round(num(position, rt))
  if (index < 1 || index > rows.count + 1) throw fail.subscript()
  refusing(() => sheet.wb.later(() => insertRecords(sheet, table, dataR1(table) + index - 1)))
  list.told()
  return new XListRow(list, index)
}

const ROWS = members<XListRows>({
  count: { read: ({ count }) => count },
  item: { call: (rows, args, rt) => rows.defaultGet(args, rt) },
  add: { call: add },
  parent: { read: ({ list }) => list },
})

export class XListRows extends ModelObject {
  readonly list: XListObject
  constructor(list: XListObject) {
    super(list.om)
    this.list = list
  }
  get count(): number {
    const { r1, r2 } = bodyOf(this.list.table)
    return Math.max(0, r2 - r1 + 1)
  }
  override get typeName(): string {
    return 'ListRows'
  }
  override get members(): Members<ModelObject> {
    return ROWS
  }
  override defaultGet(args: MacroArgs, rt: Runtime | null): MacroValue {
    // Rows around the table are found, too: some macros look at the one behind the last.
    const row = new XListRow(this.list, Math.round(num(arg(args, 0, 'index'), rt)))
    if (!(row.r >= 0 && row.r < MAX_ROWS)) throw fail.subscript()
    return row
  }
  override *items(): Iterable<MacroValue> {
    for (let index = 1; index <= this.count; index++) yield new XListRow(this.list, index)
  }
}

/** The sheet's own record of a table, which undo may have put in another's place. */
export const livingTable = (sheet: Sheet, table: Table): Table =>
  sheet.tables.includes(table) ? table : (sheet.tables.find(({ name }) => name === table.name) ?? table)
