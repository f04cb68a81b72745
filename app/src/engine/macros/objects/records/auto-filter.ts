// The AutoFilter object: the filter of a sheet's list, or that of a table.
import type { FilterTarget } from '../../../edit/filter/rows.ts'
import type { FilterCriterion } from '../../../types.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import { EMPTY, type MacroValue, VArray } from '../../language/index.ts'
import { bgr } from '../colors.ts'
import { XListOf } from '../list.ts'
import { err1004, type Members, ModelObject, members } from '../model-object.ts'
import type { ExcelOM } from '../root.ts'
import { XSort } from './sorting.ts'

/** A filter as the arguments of Range.AutoFilter that make it. */
interface Written {
  readonly first: MacroValue
  readonly operator: number
  readonly second?: MacroValue
}

const AND = 1
const OR = 2
const VALUES = 7
const CELL_COLOR = 8
const DYNAMIC = 11

/** How conditions are written; "v" stands for the value. */
const SIGNS: ReadonlyMap<string, string> = new Map([
  ['eq', '=v'],
  ['ne', '<>v'],
  ['gt', '>v'],
  ['ge', '>=v'],
  ['lt', '<v'],
  ['le', '<=v'],
  ['contains', '=*v*'],
  ['notContains', '<>*v*'],
  ['begins', '=v*'],
  ['notBegins', '<>v*'],
  ['ends', '=*v'],
  ['notEnds', '<>*v'],
])
const condition = (op: string, v: string): string => (SIGNS.get(op) ?? '=v').replace('v', () => v)

function writtenAs({ values, blanks, fill, top, avg, custom }: FilterCriterion): Written {
  if (top) return { first: top.n, operator: 3 + (top.bottom ? 1 : 0) + (top.percent ? 2 : 0) }
  if (avg) return { first: avg === 'above' ? 33 : 34, operator: DYNAMIC }
  if (custom) {
    const { op1, v1, op2, v2, join } = custom
    const first = condition(op1, v1)
    return op2
      ? { first, operator: join === 'or' ? OR : AND, second: condition(op2, v2 ?? '') }
      : { first, operator: 0 }
  }
  if (!values) return { first: fill ? bgr(fill) : EMPTY, operator: CELL_COLOR }
  const texts = [...values, ...(blanks ? [''] : [])].map(text => `=${text}`)
  if (texts.length > 2) return { first: VArray.from1D(texts, 1), operator: VALUES }
  const [first = '=', second] = texts
  return second === undefined ? { first, operator: 0 } : { first, operator: OR, second }
}

/** The condition of a column; an error where it has none. */
function written({ criterion }: XFilter): Written {
  if (!criterion) throw err1004()
  return writtenAs(criterion)
}

const FILTER = members<XFilter>({
  on: { read: ({ criterion }) => criterion !== undefined },
  criteria1: { read: filter => written(filter).first },
  operator: { read: ({ criterion }) => (criterion ? writtenAs(criterion).operator : 0) },
  criteria2: {
    read(filter) {
      const { second } = written(filter)
      if (second === undefined) throw err1004()
      return second
    },
  },
})

/** The filter of one column. */
class XFilter extends ModelObject {
  readonly criterion: FilterCriterion | undefined
  constructor(om: ExcelOM, criterion: FilterCriterion | undefined) {
    super(om)
    this.criterion = criterion
  }
  override get typeName(): string {
    return 'Filter'
  }
  override get members(): Members<ModelObject> {
    return FILTER
  }
}

const MEMBERS = members<XAutoFilter>({
  range: {
    read({ om, sheet, target }) {
      const { r1, c1, r2, c2 } = target
      return om.range(sheet, [{ r1, c1, r2, c2 }])
    },
  },
  filtermode: { read: ({ target }) => Object.keys(target.criteria).length > 0 },
  showalldata: {
    call({ om, sheet, target }) {
      target.criteria = {}
      om.refilter(sheet)
    },
  },
  applyfilter: { call: ({ om, sheet }) => om.refilter(sheet) },
  filters: {
    read({ om, target: { c1, c2, criteria } }) {
      const columns = Array.from({ length: c2 - c1 + 1 }, (_, i) => new XFilter(om, criteria[c1 + i]))
      return new XListOf('Filters', columns)
    },
  },
  sort: { read: ({ om, sheet, target }) => new XSort(om, sheet, target) },
})

export class XAutoFilter extends ModelObject {
  readonly sheet: Sheet
  readonly target: FilterTarget
  constructor(om: ExcelOM, sheet: Sheet, target: FilterTarget) {
    super(om)
    this.sheet = sheet
    this.target = target
  }
  override get typeName(): string {
    return 'AutoFilter'
  }
  override get members(): Members<ModelObject> {
    return MEMBERS
  }
}
