// Scenarios: sets of values for some cells of a sheet, and the sheet that compares what comes of them.
import { addr, parseInput } from '../../core/index.ts'
import type { CellValue, StylePatch } from '../../types.ts'
import { formatFor, writeCalculated } from '../../workbook/formats-of-cells.ts'
import type { Scenario } from '../../workbook/records.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { freshSheetName } from '../../workbook/sheets.ts'
import { Trials } from '../../workbook/trials.ts'

export interface Place {
  r: number
  c: number
}

export type ScenarioValue = Scenario['cells'][number]['v']

/** The value that a typed text stands for, read as the grid reads it; null for none. */
export function scenarioValue(text: string): ScenarioValue {
  const { value } = parseInput(text.trim())
  return value === '' || typeof value === 'object' ? null : value
}

/** Puts the values of a scenario into its cells. Call it in a batch. */
export function showScenario(sheet: Sheet, { cells }: Scenario): void {
  for (const { r, c, v } of cells) writeCalculated(sheet, r, c, v)
}

const samePlace =
  (a: Place) =>
  (b: Place): boolean =>
    a.r === b.r && a.c === b.c

/** The cells that any of some scenarios changes, each once. */
function changingCells(scenarios: readonly Scenario[]): Place[] {
  const places = new Map(scenarios.flatMap(({ cells }) => cells).map(({ r, c }) => [addr(r, c), { r, c }]))
  return [...places.values()]
}

/** What some cells show under a scenario. The workbook is as before afterwards. */
function shownUnder(sheet: Sheet, { cells }: Scenario, asked: readonly Place[]): CellValue[] {
  // Of a cell that is listed twice, the last value stands.
  const own = changingCells([{ name: '', cells, comment: '' }]).map(place => cells.findLast(samePlace(place))!)
  const trials = new Trials(
    sheet.wb,
    own.map(({ r, c }) => ({ sheet, r, c })),
  )
  try {
    trials.write(own.map(({ v }) => v))
    return asked.map(({ r, c }) => sheet.getValue(r, c))
  } finally {
    trials.end()
  }
}

const HEADER: StylePatch = { bold: true, fill: '#DDEBF7' }
const LABEL_WIDTH = 130
const VALUE_WIDTH = 110

/** Adds a sheet behind another one with the values of its scenarios, and what some cells come to under each. */
export function addScenarioSummary(sheet: Sheet, results: readonly Place[]): Sheet {
  const { wb, scenarios } = sheet
  const changing = changingCells(scenarios)
  const asked = [...changing, ...results]
  const columns = [
    asked.map(({ r, c }) => sheet.getValue(r, c)),
    ...scenarios.map(scenario => shownUnder(sheet, scenario, asked)),
  ]

  const summary = wb.addSheet(freshSheetName(wb, 'Scenario Summary'), wb.sheets.indexOf(sheet) + 1)
  const write = (r: number, c: number, value: CellValue, style: StylePatch = {}): void => {
    if (value !== null) wb.setValue(summary, r, c, value, { recalc: false })
    if (Object.keys(style).length > 0) wb.setStyle(summary, r, c, style)
  }
  const rowOf = (i: number): number => (i < changing.length ? 4 + i : 6 + i)
  write(0, 0, 'Scenario Summary', { bold: true, size: 14 })
  write(2, 1, 'Current Values:', HEADER)
  for (const [i, { name }] of scenarios.entries()) write(2, 2 + i, name, HEADER)
  write(3, 0, 'Changing Cells:', { bold: true })
  write(5 + changing.length, 0, 'Result Cells:', { bold: true })
  for (const [i, place] of asked.entries()) {
    const r = rowOf(i)
    const own = sheet.getStyle(place.r, place.c).numFmt
    const values = columns.map(column => column[i]!)
    // A result that is shown rounded now stays so.
    const isRounded = i >= changing.length && formatFor(own, values.slice(0, 1)) !== own
    const numFmt = isRounded ? own : formatFor(own, values)
    write(r, 0, addr(place.r, place.c, true, true))
    for (const [column, value] of values.entries()) write(r, 1 + column, value, numFmt ? { numFmt } : {})
  }
  const note = 'Current Values shows what the cells held when the summary was made.'
  write(rowOf(asked.length) + 1, 0, note, { italic: true, color: '#7f7f7f' })
  summary.colWidths.set(0, LABEL_WIDTH)
  for (let c = 1; c <= columns.length; c++) summary.colWidths.set(c, VALUE_WIDTH)
  return summary
}
