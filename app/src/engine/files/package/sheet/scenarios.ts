// Scenarios of a sheet. Files hold at most 32 values for each, as texts, and no name twice.
import { addr, numToText } from '../../../core/index.ts'
import { kid, kids, tag } from '../../../core/xml.ts'
import type { Scenario } from '../../../workbook/records.ts'
import { LOSSES } from '../../losses.ts'
import type { SheetFeature } from '../features.ts'
import { decodeRef } from '../references.ts'

const MOST_CELLS = 32

const fits = ({ cells }: Scenario): boolean => cells.length <= MOST_CELLS

LOSSES.push(wb =>
  wb.sheets.flatMap(({ scenarios }) =>
    scenarios
      .filter(scenario => !fits(scenario))
      .map(({ name }) => `The scenario "${name}" changes more than 32 cells. Only Quintabel's own files hold it.`),
  ),
)

type ScenarioValue = Scenario['cells'][number]['v']

/** The value that a scenario's text stands for. */
export function valueIn(text: string): ScenarioValue {
  if (text === '') return null
  if (text === 'TRUE' || text === 'FALSE') return text === 'TRUE'
  const number = Number(text)
  return text.trim() !== '' && Number.isFinite(number) ? number : text
}
const textOf = (value: ScenarioValue): string => {
  if (value === null) return ''
  return typeof value === 'number' ? numToText(value) : typeof value === 'boolean' ? String(value).toUpperCase() : value
}

/** Names for the file, each only once. */
function fileNames(scenarios: readonly Scenario[]): string[] {
  const taken = new Set<string>()
  return scenarios.map(({ name }) => {
    const wanted = name || 'Scenario'
    let free = wanted
    for (let n = 2; taken.has(free.toLowerCase()); n++) free = `${wanted} (${n})`
    taken.add(free.toLowerCase())
    return free
  })
}

export const scenarios: SheetFeature = {
  read({ part, data }) {
    const found = kids(kid(part, 'scenarios'), 'scenario').map(scenario => ({
      name: scenario.attrs.get('name') ?? '',
      comment: scenario.attrs.get('comment') ?? '',
      cells: kids(scenario, 'inputCells').flatMap(({ attrs }) => {
        const place = decodeRef(attrs.get('r') ?? '')
        return place ? [{ ...place, v: valueIn(attrs.get('val') ?? '') }] : []
      }),
    }))
    if (found.length > 0) data.scenarios = found
  },
  write: {
    scenarios({ sheet }) {
      const own = sheet.scenarios.filter(scenario => fits(scenario) && scenario.cells.length > 0)
      const names = fileNames(own)
      const elements = own.map(({ comment, cells }, i) => {
        const inputs = cells.map(({ r, c, v }) => tag('inputCells', { r: addr(r, c), val: textOf(v) }))
        const attributes = { name: names[i], count: cells.length, comment: comment || undefined }
        return tag('scenario', attributes, inputs.join(''))
      })
      return elements.length > 0 ? tag('scenarios', { current: 0, show: 0 }, elements.join('')) : ''
    },
  },
}
