// The advanced filter of a sheet. Files say only that rows are filtered; names tell the list and the criteria.
import { escText, kid, tag } from '../../../core/xml.ts'
import { LOSSES } from '../../losses.ts'
import type { SheetFeature } from '../features.ts'
import { isOn } from '../reading.ts'
import { absoluteArea, decodeRange, splitSheet } from '../references.ts'

LOSSES.push(wb =>
  wb.sheets
    .filter(({ advFilter, filter }) => advFilter && filter)
    .map(
      ({ name }) => `The advanced filter of the sheet "${name}", which has filter buttons too. Its rows stay hidden.`,
    ),
)

/** No usable range: the filter is dropped unless a name gives it one. */
const NO_LIST = { r1: 0, c1: 0, r2: -1, c2: -1 }

export const advancedFilter: SheetFeature = {
  read({ part, data }) {
    const isFiltered = isOn(kid(part, 'sheetPr')?.attrs.get('filterMode'))
    if (isFiltered && !kid(part, 'autoFilter')) data.advFilter = { ...NO_LIST, crit: null, unique: false }
  },
  readName({ advFilter }, name, text) {
    const area = advFilter && decodeRange(splitSheet(text.replace(/^=/, '')).range)
    if (!area) return false
    if (/^_xlnm\._filterdatabase$/i.test(name)) Object.assign(advFilter, area)
    else if (/^_xlnm\.criteria$/i.test(name)) advFilter.crit = area
    else return false
    return true
  },
  writeNames({ sheet, index }) {
    const { advFilter, filter, name } = sheet
    if (!advFilter || filter) return ''
    const named = (own: string, area: typeof advFilter.crit, hidden?: number): string =>
      area
        ? tag('definedName', { name: own, localSheetId: String(index), hidden }, escText(absoluteArea(name, area)))
        : ''
    return named('_xlnm._FilterDatabase', advFilter, 1) + named('_xlnm.Criteria', advFilter.crit)
  },
}
