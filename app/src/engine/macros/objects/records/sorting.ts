// The Sort object of a sheet, which recorded macros use: sort fields are added, then it is applied.
import { type FilterTarget, filterBottom, isTableFilter } from '../../../edit/filter/rows.ts'
import type { SortKey } from '../../../edit/sort/order.ts'
import type { Rect } from '../../../types.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import { type MacroArgs, type MacroResult, type MacroValue, type Runtime, scalar } from '../../language/index.ts'
import { clipToUsed } from '../cells.ts'
import { hexOf } from '../colors.ts'
import { arg, bool, err1004, fail, type Member, type Members, ModelObject, members, num } from '../model-object.ts'
import { hasHeader, sortArea } from '../range/lists.ts'
import { XRange } from '../range/range.ts'
import type { ExcelOM } from '../root.ts'
import { SheetObject } from '../sheet-object.ts'

const NO_RANGE = "The sort reference is not valid. Make sure it's within the data you want to sort."
const NO = 2
const DESCENDING = 2
const BY_COLUMNS = 2

/** One level. Keys keep row and column: which of them counts depends on the orientation. */
interface Field extends Omit<SortKey, 'row' | 'col'> {
  readonly key: XRange
}

/** What macros set up for a sheet; it stays from one run to the next, and isn't saved. */
interface SortState {
  fields: Field[]
  range: XRange | null
  header: number
  matchCase: boolean
  orientation: number
}
const states = new WeakMap<Sheet, SortState>()

function stateOf(sheet: Sheet): SortState {
  let state = states.get(sheet)
  if (!state) {
    state = { fields: [], range: null, header: NO, matchCase: false, orientation: 1 }
    states.set(sheet, state)
  }
  return state
}

// ---- fields ----

const colorOf = (field: Field): Member<XSortField> => ({
  read: () => 0,
  write(_self, v, rt) {
    field.color = hexOf(num(v, rt))
  },
})

class XSortField extends ModelObject {
  readonly #field: Field
  constructor(om: ExcelOM, field: Field) {
    super(om)
    this.#field = field
  }
  override get typeName(): string {
    return 'SortField'
  }
  override get members(): Members<ModelObject> {
    const color = colorOf(this.#field)
    return members<XSortField>({ sortoncolor: color, sortonvalue: { read: self => self }, color })
  }
}

function addField({ om, sheet }: XSortFields, args: MacroArgs, rt: Runtime): MacroResult {
  const key = arg(args, 0, 'key')
  if (!(key instanceof XRange)) throw err1004('The sort key is not valid.')
  const sortOn = num(arg(args, 1, 'sorton') ?? 0, rt)
  const field: Field = { key, dir: num(arg(args, 2, 'order') ?? 1, rt) === DESCENDING ? -1 : 1 }
  const by = sortOn === 1 ? 'fill' : sortOn === 2 ? 'color' : undefined
  if (by) {
    field.by = by
    // Until the macro names a colour it is that of the key.
    field.color = key.style[by] ?? null
  }
  const order = scalar(arg(args, 3, 'customorder'), rt)
  if (typeof order === 'string' && order.includes(',')) {
    field.list = order.split(',').map(entry => entry.trim())
  }
  stateOf(sheet).fields.push(field)
  return new XSortField(om, field)
}

const FIELDS = members<XSortFields>({
  clear: {
    call({ sheet }) {
      stateOf(sheet).fields = []
    },
  },
  count: { read: ({ sheet }) => stateOf(sheet).fields.length },
  add: { call: addField },
  add2: { call: addField },
  item: { call: (fields, args, rt) => fields.defaultGet(args, rt) },
})

class XSortFields extends ModelObject {
  readonly sheet: Sheet
  constructor(om: ExcelOM, sheet: Sheet) {
    super(om)
    this.sheet = sheet
  }
  override get typeName(): string {
    return 'SortFields'
  }
  override get members(): Members<ModelObject> {
    return FIELDS
  }
  override defaultGet(args: MacroArgs, rt: Runtime | null): MacroValue {
    const field = stateOf(this.sheet).fields[Math.round(num(arg(args, 0, 'index'), rt)) - 1]
    if (!field) throw fail.subscript()
    return new XSortField(this.om, field)
  }
}

// ---- sorting ----

const rectOf = ({ r1, c1, r2, c2 }: Readonly<Rect>): Rect => ({ r1, c1, r2, c2 })

function apply(sort: XSort): MacroResult {
  const { om, sheet, list } = sort
  const { fields, range, header, matchCase, orientation } = stateOf(sheet)
  const chosen = list ? { ...rectOf(list), r2: filterBottom(sheet, list) } : range?.first
  if (!chosen) throw err1004(NO_RANGE)
  const target = list ? sheet : range!.sheet
  const area = clipToUsed(target, chosen)
  const byColumns = orientation === BY_COLUMNS && !list
  const keys = fields.map(
    ({ key: { first }, ...field }): SortKey => (byColumns ? { ...field, row: first.r1 } : { ...field, col: first.c1 }),
  )
  if (keys.length === 0) keys.push(byColumns ? { row: area.r1 } : { col: area.c1 })
  // Whether lists and tables have a header row is known, whatever the macro says.
  const isHeaded = list ? !isTableFilter(list) || list.header : hasHeader(target, area, header)
  sortArea(om, target, area, keys, { header: isHeaded, caseSensitive: matchCase, byColumns })
  return om.wrote(target, area)
}

const MEMBERS = members<XSort>({
  sortfields: { read: ({ om, sheet }) => new XSortFields(om, sheet) },
  header: {
    read: ({ sheet }) => stateOf(sheet).header,
    write({ sheet }, v, rt) {
      stateOf(sheet).header = num(v, rt)
    },
  },
  matchcase: {
    read: ({ sheet }) => stateOf(sheet).matchCase,
    write({ sheet }, v, rt) {
      stateOf(sheet).matchCase = bool(v, rt)
    },
  },
  orientation: {
    read: ({ sheet }) => stateOf(sheet).orientation,
    write({ sheet }, v, rt) {
      stateOf(sheet).orientation = num(v, rt)
    },
  },
  sortmethod: { read: () => 1, write: () => undefined },
  rng: { read: ({ sheet }) => stateOf(sheet).range },
  setrange: {
    call({ sheet }, args) {
      const range = arg(args, 0, 'rng')
      if (!(range instanceof XRange)) throw err1004()
      stateOf(sheet).range = range
    },
  },
  apply: { call: apply },
})

export class XSort extends SheetObject {
  /** The filtered list or table that it sorts; null for the sheet's own, which sorts the range that it is given. */
  readonly list: FilterTarget | null
  constructor(om: ExcelOM, sheet: Sheet, list: FilterTarget | null = null) {
    super(om, sheet)
    this.list = list
  }
  override get typeName(): string {
    return 'Sort'
  }
  override get members(): Members<ModelObject> {
    return MEMBERS
  }
}
