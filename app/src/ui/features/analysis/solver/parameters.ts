// The Solver Parameters dialog. It works on a copy of the sheet's model and stores that as one step.
import { METHODS, modelOf, newModel, relText, type SolverModel } from '../../../../engine/analysis/solver/model.ts'
import { cellName, solverCheck, solverRefs } from '../../../../engine/analysis/solver/problem.ts'
import { parseInput } from '../../../../engine/core/index.ts'
import type { Sheet } from '../../../../engine/workbook/sheet.ts'
import type { App } from '../../../app.ts'
import {
  button,
  chk,
  choosesOption,
  chosenIn,
  field,
  fields,
  group,
  holdsNumber,
  inp,
  radio,
  remark,
  rowList,
  sel,
  withButtons,
} from '../../../widgets/dialogs.ts'
import { keepFocus } from '../../../widgets/focus.ts'
import { el } from '../../../widgets/index.ts'
import { besideCells, cellsOf } from '../../../window/undo/index.ts'
import { askForConstraints } from './constraint.ts'
import { askForOptions } from './options.ts'

const TITLE = 'Solver'
const GOALS = [
  ['max', 'Max'],
  ['min', 'Min'],
  ['value', 'Value Of:'],
] as const

const HELP = `Solver changes the variable cells to make the objective cell as big as it can be (Max), as small as it can be (Min), or equal to a value, while keeping to the constraints.

• The objective cell should have a formula that uses the variable cells.
• Constraints limit cells: Cell <= value, Cell = value, Cell >= value, or make cells whole numbers (int) or 0 or 1 (bin).
• Simplex LP is for models where everything is added up and multiplied by constants (linear). GRG Nonlinear is for smooth formulas. Evolutionary tries many points and works with any formulas, but needs upper and lower limits for every variable cell.

When Solver finishes, choose to keep its answer or put back the values you had, and pick the Answer, Sensitivity or Limits report to see the results on a new sheet.`

const ABOUT_METHODS =
  'Select the GRG Nonlinear engine for Solver Problems that are smooth nonlinear. Select the LP Simplex engine for linear Solver Problems, and select the Evolutionary engine for Solver problems that are non-smooth.'

/** The model that the dialog starts with: the sheet's own, or a new one for the formula in the active cell. */
function startingModel(app: App): SolverModel {
  const { sheet } = app
  const model = sheet.solver ? structuredClone(modelOf(sheet.solver)) : newModel()
  const { r, c } = app.sel.active
  if (!model.obj && sheet.getCell(r, c)?.f) model.obj = cellName({ r, c })
  return model
}

const isEmpty = ({ obj, vars, cons }: SolverModel): boolean => !obj && !vars && cons.length === 0

/** Keeps the model with its sheet. */
function store(app: App, sheet: Sheet, model: SolverModel): void {
  const before = sheet.solver && JSON.stringify(modelOf(sheet.solver))
  if ((!sheet.solver && isEmpty(model)) || before === JSON.stringify(model)) return
  const kept = structuredClone(model)
  app.act('Solver Parameters', besideCells(sheet), () => {
    sheet.solver = { ...kept }
  })
}

/** The fields of the dialog around a model, which `read` brings up to date. */
function parameterFields(app: App, sheet: Sheet, model: SolverModel) {
  const boxes = app.refBoxes(sheet)
  const objective = boxes.make(model.obj)
  const variables = boxes.make(model.vars)
  const value = boxes.other(inp(model.value, { 'aria-label': 'Value', style: { width: '90px' } }))
  const goals = GOALS.map(([goal, label]) => radio('solverGoal', label, goal === model.goal, goal))
  choosesOption(value, goals[2]![1])
  const [nonNegative, nonNeg] = chk('Make Unconstrained Variables Non-Negative', model.nonNeg)
  const method = sel(METHODS, model.method)

  const show = (): void => {
    objective.value = model.obj
    variables.value = model.vars
    value.value = String(model.value)
    for (const [i, [, choice]] of goals.entries()) choice.checked = GOALS[i]![0] === model.goal
    nonNeg.checked = model.nonNeg
    method.value = model.method
  }
  const read = (): void => {
    model.obj = objective.value.trim()
    model.vars = variables.value.trim()
    model.goal = GOALS.find((_, i) => goals[i]![1].checked)?.[0] ?? 'max'
    const wanted = parseInput(value.value).value
    model.value = typeof wanted === 'number' ? wanted : 0
    model.nonNeg = nonNeg.checked
    model.method = chosenIn(method, METHODS)
  }
  const goal = el(
    'div',
    { class: 'sentence', role: 'radiogroup', 'aria-label': 'To' },
    goals.map(([label]) => label),
    value,
  )
  const check = (): boolean => model.goal !== 'value' || holdsNumber(value)
  return { boxes, objective, variables, goal, nonNegative, method, show, read, check }
}

/** The list of constraints with the buttons that change it. */
function constraintList(app: App, sheet: Sheet, model: SolverModel, read: () => void, reset: () => void) {
  const rows = () =>
    model.cons.map((constraint, i) => [i, el('span', { class: 'mac-item' }, relText(constraint))] as const)
  const list = rowList<number>(rows(), model.cons.length > 0 ? 0 : undefined, () => {}, {
    class: 'sv-cons',
    'aria-label': 'Subject to the Constraints',
  })
  const select = (at: number): void => {
    list.value = model.cons.length > 0 ? Math.max(0, Math.min(at, model.cons.length - 1)) : undefined
    list.show(rows())
    list.element.querySelector('.row:has(:checked)')?.scrollIntoView({ block: 'nearest' })
  }
  const add = async (): Promise<void> => {
    read()
    const added = await askForConstraints(app, sheet, null)
    if (!added) return
    model.cons.push(...added)
    select(model.cons.length - 1)
  }
  const change = async (): Promise<void> => {
    const at = list.value
    if (at === undefined) return
    read()
    const changed = await askForConstraints(app, sheet, model.cons[at]!)
    if (!changed) return
    model.cons.splice(at, 1, ...changed)
    select(at)
  }
  const remove = (): void => {
    if (list.value === undefined) return
    const at = list.value
    model.cons.splice(at, 1)
    select(at)
  }
  const resetAll = async (): Promise<void> => {
    if (!(await app.dialogs.confirm('Reset all Solver options and cell selections?', TITLE))) return
    Object.assign(model, newModel())
    reset()
    select(0)
  }
  list.element.addEventListener('dblclick', () => void keepFocus(change))
  const element = withButtons(
    list.element,
    button('Add', () => void keepFocus(add)),
    button('Change', () => void keepFocus(change)),
    button('Delete', remove),
    button('Reset All', () => void keepFocus(resetAll)),
  )
  element.lastElementChild?.classList.add('mac-btns')
  return element
}

/** Why a model can't be solved now; the user has been told when it is true. */
async function isRefused(app: App, sheet: Sheet, model: SolverModel): Promise<boolean> {
  const trouble = solverCheck(model, sheet)
  if (trouble) {
    await app.dialogs.alert(trouble, TITLE)
    return true
  }
  return app.refusesChange(cellsOf(sheet, solverRefs(model.vars, sheet) ?? []))
}

/** Shows the dialog for the active sheet and solves its model when asked to. */
export async function showParameters(app: App): Promise<void> {
  if (app.editor.active && !app.editor.commit()) return
  const { sheet } = app
  const model = startingModel(app)
  const parameters = parameterFields(app, sheet, model)
  const { boxes, objective, variables, goal, nonNegative, method, show, read, check } = parameters
  const constraints = constraintList(app, sheet, model, read, show)
  const options = async (): Promise<void> => {
    read()
    await askForOptions(app, model)
  }
  const body = fields(
    field('Set Objective:', objective),
    field('To:', goal),
    field('By Changing Variable Cells:', variables),
    el('div', null, 'Subject to the Constraints:'),
    constraints,
    nonNegative,
    field(
      'Select a Solving Method:',
      method,
      button('Options', () => void keepFocus(options)),
    ),
    group('Solving Method', remark(ABOUT_METHODS)),
  )
  body.classList.add('sv-dlg')
  const solve = async (): Promise<false | 'solve'> => {
    read()
    if (!check()) return false
    if (await keepFocus(() => isRefused(app, sheet, model))) return false
    store(app, sheet, model)
    return 'solve'
  }
  const help = async (): Promise<false> => {
    await keepFocus(() => app.dialogs.alert(HELP, TITLE))
    return false
  }
  const { promise } = app.dialogs.modal<string>(
    'Solver Parameters',
    body,
    [
      { label: 'Solve', primary: true, run: solve },
      {
        label: 'Close',
        run() {
          read()
          store(app, sheet, model)
          return undefined
        },
      },
      { label: 'Help', run: help },
    ],
    { width: 560, nomask: true, onClose: boxes.release },
  )
  if ((await promise) !== 'solve') return
  setTimeout(() => void app.solveModel(sheet, model).catch(failure => app.dialogs.alertFailure(failure)), 0)
}
