// The Scenario Manager: named sets of values for some cells, to show one after the other or to compare.
import {
  addScenarioSummary,
  type Place,
  type ScenarioValue,
  scenarioValue,
  showScenario,
} from '../../../engine/analysis/what-if/scenarios.ts'
import { addr, numToText } from '../../../engine/core/index.ts'
import { formatValue, isDateFormat } from '../../../engine/format/index.ts'
import type { CellValue } from '../../../engine/types.ts'
import type { Scenario } from '../../../engine/workbook/records.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import {
  absoluteText,
  button,
  complain,
  field,
  fields,
  group,
  inp,
  labelOf,
  listBox,
  refPicker,
  stack,
  withButtons,
} from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import { besideCells, SHEETS } from '../../window/undo/index.ts'
import { isComputed } from './goal-seek-dialog.ts'

const MOST_CELLS = 32
const NONE = 'No scenarios defined. Click Add to make one.'

/** The cells that a text such as "B2,B4:B6" names on a sheet, row by row; null when a piece names none. */
function placesIn(app: App, sheet: Sheet, text: string): Place[] | null {
  const places: Place[] = []
  for (const piece of text.split(/[,;]/)) {
    const area = app.parseRefText(piece)
    if (!area || area.sheet !== sheet) return null
    // More than any scenario has: they need not be listed.
    const { r1, c1, r2, c2 } = area
    for (let r = r1; r <= r2 && places.length <= MOST_CELLS; r++) {
      for (let c = c1; c <= c2 && places.length <= MOST_CELLS; c++) places.push({ r, c })
    }
  }
  return places
}

const onlyOn = ({ name }: Sheet): string => `They have to be on "${name}".`

/** A value as a text that reads as the same value again. */
function editable(sheet: Sheet, { r, c }: Place, value: CellValue): string {
  const { numFmt } = sheet.getStyle(r, c)
  if (value === null) return ''
  if (typeof value !== 'number') return String(value)
  const shown = isDateFormat(numFmt) ? formatValue(value, numFmt).text : ''
  return scenarioValue(shown) === value ? shown : numToText(value)
}

/** Asks for the value of each changing cell; null when given up. */
async function askValues(
  app: App,
  sheet: Sheet,
  places: readonly Place[],
  known: Scenario | null,
): Promise<ScenarioValue[] | null> {
  const boxes = places.map(place => {
    const own = known?.cells.find(({ r, c }) => r === place.r && c === place.c)
    return inp(editable(sheet, place, own ? own.v : sheet.getValue(place.r, place.c)))
  })
  const rows = places.map(({ r, c }, i) => field(`${addr(r, c, true, true)}`, boxes[i]!))
  const isDone = await app.dialogs.form('Scenario Values', el('div', { class: 'scenarioValues' }, fields(...rows)))
  return isDone ? boxes.map(({ value }) => scenarioValue(value)) : null
}

/** The addresses of the cells among some that formulas fill. */
const computedAmong = (sheet: Sheet, places: readonly Place[]): string[] =>
  places.filter(({ r, c }) => isComputed({ sheet, r1: r, c1: c })).map(({ r, c }) => addr(r, c))

const operations = {
  /** Puts the values of a scenario into their cells, as one step; asks before formulas are lost. */
  async showScenario(this: App, scenario: Scenario): Promise<void> {
    const { sheet } = this
    const computed = computedAmong(sheet, scenario.cells).join(', ')
    const question = `Do you want to replace the formula in ${computed} with a value of this scenario?`
    if (computed && !(await this.dialogs.confirm(question))) return
    // The question took its time.
    if (this.sheet !== sheet) return
    const rects = scenario.cells.map(({ r, c }) => ({ r1: r, c1: c, r2: r, c2: c }))
    this.act('Show Scenario', { type: 'cells', sheet, rects }, () => showScenario(sheet, scenario))
  },
  /** Asks for a new scenario, or for changes to one; `done` gets what was stored. */
  async editScenario(this: App, scenario: Scenario | null, done: (stored: Scenario) => void = () => {}): Promise<void> {
    const { sheet, dialogs } = this
    const cells = scenario
      ? scenario.cells.map(({ r, c }) => addr(r, c, true, true)).join(',')
      : absoluteText(this.sel.ranges.at(-1)!)
    const name = inp(scenario?.name)
    const [cellsField, cellsBox] = refPicker(this, cells)
    const comment = inp(scenario?.comment)
    const body = fields(
      field('Scenario name:', name),
      field(`Changing cells (up to ${MOST_CELLS}):`, cellsField),
      field('Comment:', comment),
    )
    const check = (): boolean => {
      const places = placesIn(this, sheet, cellsBox.value)
      if (name.value.trim() === '') return complain(name, 'Give the scenario a name.')
      if (!places) return complain(cellsBox, `The changing cells aren't valid. ${onlyOn(sheet)}`)
      const [computed] = computedAmong(sheet, places)
      if (computed) return complain(cellsBox, `${computed} holds a formula. Choose the cells whose values you type.`)
      const fits = places.length >= 1 && places.length <= MOST_CELLS
      return fits || complain(cellsBox, `Pick between 1 and ${MOST_CELLS} changing cells.`)
    }
    const label = scenario ? 'Edit Scenario' : 'Add Scenario'
    if (!(await dialogs.form(label, body, { width: 420, check }))) return
    const places = placesIn(this, sheet, cellsBox.value) ?? []
    const values = await askValues(this, sheet, places, scenario)
    if (!values) return
    const stored = {
      name: name.value.trim(),
      cells: places.map((place, i) => ({ ...place, v: values[i]! })),
      comment: comment.value.trim(),
    }
    const isStored = this.act(label, besideCells(sheet), () => {
      const list = [...sheet.scenarios]
      const at = scenario ? list.indexOf(scenario) : -1
      list.splice(at < 0 ? list.length : at, at < 0 ? 0 : 1, stored)
      sheet.scenarios = list
    })
    if (isStored) done(stored)
  },
  /** Asks for result cells and adds a sheet that compares all scenarios of the active one. */
  async scenarioSummary(this: App): Promise<void> {
    const { sheet } = this
    const [resultField, box] = refPicker(this, '')
    box.placeholder = 'For example $D$10'
    const placesNow = (): Place[] | null =>
      /^[\s,;]*$/.test(box.value) ? [] : placesIn(this, sheet, box.value.replace(/^[\s,;]+|[\s,;]+$/g, ''))
    const check = (): boolean =>
      placesNow() !== null || complain(box, `The result cells aren't valid. ${onlyOn(sheet)}`)
    const body = stack(labelOf(box, 'Result cells (the totals you care about):'), resultField)
    if (!(await this.dialogs.form('Scenario Summary', body, { width: 380, check }))) return
    if (sheet.scenarios.length === 0) return
    const results = placesNow() ?? []
    const summary = this.act('Scenario Summary', SHEETS, () => addScenarioSummary(sheet, results))
    if (summary) this.activateSheet(summary)
  },
  /** Lists the scenarios of the active sheet, to add, change, show and compare them. */
  async scenarioManager(this: App): Promise<void> {
    const { sheet, dialogs } = this
    const list = listBox([], null, 8, { 'aria-label': 'Scenarios' })
    const about = el('div', { class: 'muted remark scenarioNote' })
    const chosen = (): Scenario | undefined => sheet.scenarios[list.selectedIndex]
    const tell = (): void => {
      const scenario = chosen()
      const cells = scenario?.cells.map(({ r, c }) => addr(r, c)).join(', ')
      const comment = scenario?.comment ? ` · ${scenario.comment}` : ''
      about.textContent = scenario ? `Changing cells: ${cells}${comment}` : sheet.scenarios.length > 0 ? '' : NONE
    }
    const show = (at: number): void => {
      list.replaceChildren(...sheet.scenarios.map(({ name }, i) => el('option', { value: String(i) }, name)))
      list.selectedIndex = Math.min(at, sheet.scenarios.length - 1)
      tell()
    }
    /** A summary leads to its own sheet; what is done next is meant for this one. */
    const goBack = (): void => {
      if (this.sheet !== sheet) this.activateSheet(sheet)
    }
    const edit = (scenario: Scenario | null): void => {
      goBack()
      void this.editScenario(scenario, stored => show(sheet.scenarios.indexOf(stored)))
    }
    const remove = (): void => {
      const scenario = chosen()
      const at = list.selectedIndex
      if (!scenario) return
      this.act('Delete Scenario', besideCells(sheet), () => {
        sheet.scenarios = sheet.scenarios.filter(other => other !== scenario)
      })
      show(at)
    }
    const apply = (): false => {
      const scenario = chosen()
      goBack()
      if (scenario) void this.showScenario(scenario)
      return false
    }
    list.addEventListener('change', tell)
    list.addEventListener('dblclick', apply)
    const body = stack(
      group(
        'Scenarios:',
        withButtons(
          list,
          button('Add...', () => edit(null)),
          button('Edit...', () => {
            const scenario = chosen()
            if (scenario) edit(scenario)
          }),
          button('Delete', remove),
          button('Summary...', () => {
            goBack()
            if (chosen()) void this.scenarioSummary()
          }),
        ),
      ),
      about,
    )
    show(0)
    await dialogs.modal('Scenario Manager', body, [{ label: 'Show', primary: true, run: apply }, { label: 'Close' }], {
      width: 420,
    }).promise
  },
}
type Scenarios = typeof operations
declare module '../../app.ts' {
  interface App extends Scenarios {}
}

export function installScenarios(app: typeof App): void {
  extend(app, operations)
}
