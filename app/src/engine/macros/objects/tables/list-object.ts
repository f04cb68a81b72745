// Tables, which macros call list objects.
import { isSameName } from '../../../core/index.ts'
import { overlaps } from '../../../core/rects.ts'
import { listBesideTables } from '../../../edit/lists/list.ts'
import { dissolveTable, makeTable, nameProblem, OVERLAPS, tableProblem } from '../../../edit/tables/making.ts'
import { resize, switchHeader, switchTotals } from '../../../edit/tables/rows.ts'
import { tableAt } from '../../../tables/index.ts'
import type { Rect, Table } from '../../../types.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import {
  type MacroArgs,
  type MacroResult,
  type MacroValue,
  type Runtime,
  scalar,
  type VObject,
} from '../../language/index.ts'
import { clipToUsed } from '../cells.ts'
import {
  arg,
  bool,
  err1004,
  fail,
  type Member,
  type Members,
  type ModelObject,
  members,
  num,
  refusing,
  str,
} from '../model-object.ts'
import { clearAll } from '../range/editing.ts'
import { XRange } from '../range/range.ts'
import { XAutoFilter } from '../records/auto-filter.ts'
import { XSort } from '../records/sorting.ts'
import type { ExcelOM } from '../root.ts'
import { SheetObject } from '../sheet-object.ts'
import { bodyOf, livingTable, part, XListColumns, XListRows } from './rows-and-columns.ts'

// ---- one table ----

function rename({ om, table }: XListObject, value: MacroValue, rt: Runtime): void {
  const name = str(value, rt)
  if (name === table.name) return
  const problem = nameProblem(om.wb, table, name)
  if (problem) throw err1004(problem)
  om.wb.renameTable(table, name)
}

const name: Member<XListObject> = {
  read: ({ table }) => table.name,
  write(list, v, rt) {
    rename(list, v, rt)
    list.told()
  },
}

/** Shows or hides the header or the total row. */
const row = (key: 'header' | 'totals', change: (sheet: Sheet, table: Table) => void): Member<XListObject> => ({
  read: ({ table }) => table[key],
  write(list, v, rt) {
    const { sheet, table } = list
    if (table[key] === bool(v, rt)) return
    refusing(() => sheet.wb.later(() => change(sheet, table)))
    list.told()
  },
})

const flag = (key: 'showFilter' | 'bandRows' | 'bandCols' | 'firstCol' | 'lastCol'): Member<XListObject> => ({
  read: ({ table }) => table[key] !== false,
  write(list, v, rt) {
    list.table[key] = bool(v, rt)
    list.told()
  },
})

const STAYS =
  'The headers must remain in the same row, and the resulting table range must overlap the original table range.'

/** Makes plain cells of a table. */
function dissolve(list: XListObject): Rect {
  const { om, sheet, table } = list
  const { r1, c1, r2, c2 } = table
  sheet.wb.later(() => dissolveTable(sheet, table))
  om.refilter(sheet)
  list.told()
  return { r1, c1, r2, c2 }
}

const MEMBERS = members<XListObject>({
  name,
  displayname: name,
  range: { read: list => part(list, list.table, list.table) },
  databodyrange: { read: list => part(list, bodyOf(list.table), list.table) },
  insertrowrange: { read: () => null },
  sourcetype: { read: () => 1 },
  headerrowrange: {
    read(list) {
      const { header, r1 } = list.table
      return header ? part(list, { r1, r2: r1 }, list.table) : null
    },
  },
  totalsrowrange: {
    read(list) {
      const { totals, r2 } = list.table
      return totals ? part(list, { r1: r2, r2 }, list.table) : null
    },
  },
  showtotals: row('totals', switchTotals),
  showheaders: row('header', switchHeader),
  tablestyle: {
    read: ({ table }) => table.style ?? '',
    write(list, v, rt) {
      list.table.style = str(v, rt) || null
      list.told()
    },
  },
  showautofilter: flag('showFilter'),
  showautofilterdropdown: flag('showFilter'),
  showtablestylerowstripes: flag('bandRows'),
  showtablestylecolumnstripes: flag('bandCols'),
  showtablestylefirstcolumn: flag('firstCol'),
  showtablestylelastcolumn: flag('lastCol'),
  listcolumns: { read: list => new XListColumns(list) },
  listrows: { read: list => new XListRows(list) },
  sort: { read: ({ om, sheet, table }) => new XSort(om, sheet, table) },
  autofilter: { read: ({ om, sheet, table }) => (table.showFilter ? new XAutoFilter(om, sheet, table) : null) },
  parent: { read: ({ om, sheet }) => om.sheetObj(sheet) },
  unlist: { call: list => void dissolve(list) },
  delete: {
    call(list) {
      const { om, sheet } = list
      clearAll(om.range(sheet, [dissolve(list)]))
      om.noteChange()
      om.changed(sheet)
    },
  },
  resize: {
    call(list, args) {
      const range = arg(args, 0, 'range')
      if (!(range instanceof XRange)) throw err1004()
      const { sheet, table } = list
      const area = clipToUsed(sheet, range.first)
      if (area.r1 !== table.r1 || !overlaps(area, table)) throw err1004(STAYS)
      if (sheet.tables.some(other => other !== table && overlaps(other, area))) throw err1004(OVERLAPS)
      refusing(() => sheet.wb.later(() => resize(sheet, table, area)))
      list.told()
    },
  },
})

export class XListObject extends SheetObject {
  readonly #table: Table
  constructor(om: ExcelOM, sheet: Sheet, table: Table) {
    super(om, sheet)
    this.#table = table
  }
  get table(): Table {
    return livingTable(this.sheet, this.#table)
  }
  override get typeName(): string {
    return 'ListObject'
  }
  override get members(): Members<ModelObject> {
    return MEMBERS
  }
  override defaultGet(): MacroValue {
    return this.table.name
  }
  override same(other: VObject): boolean {
    return other instanceof XListObject && other.table === this.table
  }
  told(): undefined {
    this.om.noteChange()
    this.om.changed(this.sheet, 'table')
  }
}

/** The table at the first cell of a range, or Nothing. */
export function tableOf({ om, sheet, first }: XRange): XListObject | null {
  const table = tableAt(sheet, first.r1, first.c1)
  return table && new XListObject(om, sheet, table)
}

// ---- all of a sheet ----

const NO = 2
const STYLE = 'TableStyleMedium2'

function add({ om, sheet }: XListObjects, args: MacroArgs, rt: Runtime): MacroResult {
  om.fresh()
  const source = arg(args, 1, 'source')
  const headers = num(arg(args, 3, 'xllistobjecthasheaders') ?? 0, rt)
  const style = arg(args, 5, 'tablestylename')
  const { r, c } = om.env.getSel(sheet).active
  const area =
    source instanceof XRange
      ? clipToUsed(sheet, source.first)
      : (listBesideTables(sheet, r, c) ?? { r1: r, c1: c, r2: r, c2: c })
  const hasHeaders = headers !== NO
  const problem = tableProblem(sheet, area, hasHeaders)
  if (problem) throw err1004(problem)
  const table = refusing(() =>
    sheet.wb.later(() => makeTable(sheet, area, hasHeaders, style === undefined ? STYLE : str(style, rt) || null)),
  )
  om.refilter(sheet)
  const list = new XListObject(om, sheet, table)
  list.told()
  const { r1, c1, c2 } = table
  // The window makes room for the buttons in the headings.
  om.env.changed(sheet, { r1, c1, r2: r1, c2 }, 'table')
  return list
}

const LISTS = members<XListObjects>({
  count: { read: ({ sheet }) => sheet.tables.length },
  item: { call: (lists, args, rt) => lists.defaultGet(args, rt) },
  add: { call: add },
  parent: { read: ({ om, sheet }) => om.sheetObj(sheet) },
})

export class XListObjects extends SheetObject {
  override get typeName(): string {
    return 'ListObjects'
  }
  override get members(): Members<ModelObject> {
    return LISTS
  }
  override defaultGet(args: MacroArgs, rt: Runtime | null): MacroValue {
    const { om, sheet } = this
    const index = scalar(arg(args, 0, 'index'), rt)
    const table =
      typeof index === 'string'
        ? sheet.tables.find(own => isSameName(own.name, index))
        : sheet.tables[Math.round(num(index, rt)) - 1]
    if (!table) throw fail.subscript()
    return new XListObject(om, sheet, table)
  }
  override items(): Iterable<MacroValue> {
    return this.sheet.tables.map(table => new XListObject(this.om, this.sheet, table))
  }
}
