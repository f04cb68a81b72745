// The Solver Results dialog: how a run ended, whether its solution stays, and which reports are made of it.
import { cellName, type ModelCell } from '../../../../engine/analysis/solver/problem.ts'
import type { ReportKind } from '../../../../engine/analysis/solver/report-sheet.ts'
import { beginReport, reportsFor } from '../../../../engine/analysis/solver/reports.ts'
import type { SolverRun } from '../../../../engine/analysis/solver/run.ts'
import { uncoloredText } from '../../../../engine/format/index.ts'
import type { CellValue } from '../../../../engine/types.ts'
import { formatFor, writeCalculated } from '../../../../engine/workbook/formats-of-cells.ts'
import type { App } from '../../../app.ts'
import { chk, group, radio, remark, stack } from '../../../widgets/dialogs.ts'
import { el } from '../../../widgets/index.ts'
import { besideCells, cellsOf, SHEETS } from '../../../window/undo/index.ts'
import { runCovered } from './running.ts'

/** What a good result of each method means, once its search is done. */
const NOTES = {
  simplex: 'Solver found a solution using the Simplex LP engine.',
  grg: 'When the GRG engine is used, Solver has found at least a local optimal solution. When Simplex LP is used, this means Solver has found a global optimal solution.',
  evolutionary:
    "Solver stopped after it could not find a better answer for a while. The Evolutionary engine can't be sure the answer is the very best one.",
} as const

const ONLY_WITHOUT_INTEGERS = "Sensitivity and Limits reports aren't meaningful for problems with integer constraints."

const SAVE_SCENARIO = 'Save Scenario...'

const shownAs = ({ sheet, r, c }: ModelCell, value: CellValue): string =>
  uncoloredText(value, formatFor(sheet.getStyle(r, c).numFmt, [value]) ?? 'General')

interface Choice {
  keeps: boolean
  reports: ReportKind[]
  savesScenario: boolean
  returns: boolean
}

/** Asks what to do with a run; `returns` holds however the dialog is closed. */
async function askWhatToKeep(app: App, run: SolverRun): Promise<Choice> {
  const { x, isGood, isCutShort, message, method, problem, origObj, finalObj } = run
  const hasSolution = x !== null
  const [keepLabel, keep] = radio('solverResult', 'Keep Solver Solution', hasSolution && isGood, 'keep')
  const [restoreLabel] = radio('solverResult', 'Restore Original Values', !hasSolution || !isGood, 'restore')
  keep.disabled = !hasSolution
  const reports = reportsFor(run).map(kind => {
    const [label, box] = chk(kind, false, { disabled: !hasSolution })
    return { kind, label, box }
  })
  const [backLabel, back] = chk('Return to Solver Parameters Dialog', false)
  const list = group('Reports', ...reports.map(({ label }) => label))
  if (problem.ints.size > 0 && method !== 'evolutionary') list.title = ONLY_WITHOUT_INTEGERS
  const { obj } = problem
  const result = `Objective Cell ${cellName(obj)}: ${shownAs(obj, finalObj)} (before: ${shownAs(obj, origObj)})`
  const body = stack(
    el(
      'div',
      { class: 'sv-result' },
      stack(
        el('div', { class: isGood ? 'sv-message' : 'sv-message warning', role: 'status' }, message),
        hasSolution && el('div', null, result),
        el('div', { class: 'stack', role: 'radiogroup' }, keepLabel, restoreLabel),
        backLabel,
      ),
      list,
    ),
    hasSolution && isGood && !isCutShort && remark(NOTES[method]),
  )
  const buttons = [{ label: 'OK', primary: true }, { label: 'Cancel' }, { label: SAVE_SCENARIO }]
  const answer = await app.dialogs.modal<string>('Solver Results', body, buttons, { width: 520 }).promise
  const isAccepted = hasSolution && (answer === 'OK' || answer === SAVE_SCENARIO)
  return {
    keeps: isAccepted && keep.checked,
    reports: isAccepted ? reports.filter(({ box }) => box.checked).map(({ kind }) => kind) : [],
    savesScenario: isAccepted && answer === SAVE_SCENARIO,
    returns: back.checked,
  }
}

/** Writes the solution into the variable cells as one step. */
function keepSolution(app: App, { problem, x }: SolverRun): void {
  const { sheet, vars } = problem
  const { wb } = sheet
  const rects = vars.map(({ r, c }) => ({ r1: r, c1: c, r2: r, c2: c }))
  const isKept = app.act('Solver', cellsOf(sheet, rects), () => {
    for (const [j, { r, c }] of vars.entries()) writeCalculated(sheet, r, c, x![j]!)
  })
  if (isKept) wb.recalc(true)
}

async function saveScenario(app: App, { problem, x }: SolverRun): Promise<void> {
  const { sheet, vars } = problem
  const name = await app.dialogs.prompt('Save Scenario', 'Scenario Name:', `Solution ${sheet.scenarios.length + 1}`)
  if (!name) return
  const cells = vars.map(({ r, c }, j) => ({ r, c, v: x![j]! }))
  app.act('Add Scenario', besideCells(sheet), () => {
    sheet.scenarios = [...sheet.scenarios, { name, cells, comment: 'Created by Solver' }]
  })
}

/** Makes a report in front of the model's sheet and shows it; nothing when it is stopped. */
async function makeReport(app: App, kind: ReportKind, run: SolverRun): Promise<void> {
  const search = beginReport(kind, run)
  if (!search) return
  let isStopped = false
  const steps = function* () {
    for (;;) {
      const { done, value } = search.steps.next()
      if (done) return value
      if (isStopped) return null
      yield
    }
  }
  const stop = (): void => {
    isStopped = true
  }
  const text = `Making the ${kind} report...`
  const make = await runCovered(app, { steps: steps(), probe: search.probe }, text, stop, () => 0)
  if (!make) return
  const report = app.act(`${kind} Report`, SHEETS, () => make({ fileName: app.fileName, now: new Date() }))
  if (report) app.activateSheet(report)
}

/** Shows how a run ended and does what the user chooses. */
export async function showResults(app: App, run: SolverRun): Promise<void> {
  const { keeps, reports, savesScenario, returns } = await askWhatToKeep(app, run)
  if (keeps) keepSolution(app, run)
  if (savesScenario) await saveScenario(app, run)
  for (const kind of reports) await makeReport(app, kind, run)
  app.refreshUI()
  app.grid.invalidate()
  if (!returns) return
  if (app.sheet !== run.problem.sheet) app.activateSheet(run.problem.sheet)
  setTimeout(() => void app.solverDialog(), 0)
}
