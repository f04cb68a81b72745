// The AutoFilter object: the filter of a sheet's list, or that of a table.
import type { FilterTarget } from '../../../edit/filter/rows.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import { XListOf } from '../list.ts'
import { type Members, ModelObject, members } from '../model-object.ts'
import type { ExcelOM } from '../root.ts'
import { XSort } from './sorting.ts'

const FILTER = members<XFilter>({ on: { read: ({ isOn }) => isOn } })

/** The filter of one column. */
class XFilter extends ModelObject {
  readonly isOn: boolean
  constructor(om: ExcelOM, isOn: boolean) {
    super(om)
    this.isOn = isOn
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
      const columns = Array.from({ length: c2 - c1 + 1 }, (_, i) => new XFilter(om, criteria[c1 + i] !== undefined))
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
