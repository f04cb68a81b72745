// The reports of a solved model: what it answers, how it reacts, how far each variable can go, and the last population
// of the evolutionary method. Each computes in steps, which may take as long as solving, and makes its sheet then.
import { ERR, numToText, quoteSheet } from '../../core/index.ts'
import type { CellValue } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { missOf } from './descent.ts'
import type { LinearProgram } from './linear-program.ts'
import { METHODS, type SolverConstraint } from './model.ts'
import { Probe, type Shown } from './probe.ts'
import { cellName, cellsOf, type ModelCell, type RightSide, solverRefs, solverRhs } from './problem.ts'
import { addReport, isNumber, nameOf, type ReportKind, type ReportPlace, type ReportWriter } from './report-sheet.ts'
import type { SolverRun } from './run.ts'
import { lpLimits, lpSensitivitySteps, nlLimits, nlSensitivity } from './sensitivity.ts'
import type { Steps } from './steps.ts'

type Solved = SolverRun & { x: readonly number[] }
type Fill = (writer: ReportWriter) => void
/** Computes a report from a run that has a solution; the probe tries further points. */
type Compute = (run: Solved, probe: Probe) => Steps<Fill>

const GOALS = { max: 'Max', min: 'Min', value: 'Value Of' } as const

// ---- answer ----

/** How a constraint ended: what is left of it, with a minus sign when it is broken. */
function slackOf(
  { rel }: SolverConstraint,
  value: CellValue,
  limit: CellValue,
  precision: number,
): { status: string; slack: CellValue } {
  if (!isNumber(value) || !isNumber(limit)) return { status: 'Not Binding', slack: null }
  const slack = rel === '>=' ? value - limit : limit - value
  const isBinding = Math.abs(slack) <= 10 * Math.max(precision, 1e-9) * Math.max(1, Math.abs(limit))
  return isBinding ? { status: 'Binding', slack: 0 } : { status: 'Not Binding', slack }
}

/** The right side of a constraint's cell as its formula shows it. */
function limitText(right: RightSide | null, { rhs }: SolverConstraint, i: number, sheet: Sheet): string {
  if (right?.type === 'number') return numToText(right.value)
  if (right?.type !== 'cells') return rhs.trim().replace(/^=/, '')
  const cells = cellsOf([right.area])
  const cell = cells.length === 1 ? cells[0]! : cells[i]
  if (!cell) return rhs
  const isElsewhere = cell.sheet !== sheet
  return `${isElsewhere ? `${quoteSheet(cell.sheet.name)}!` : ''}${cellName(cell)}`
}

/** The lines of one constraint: cell, name, value, formula, status and slack. */
function linesOf(
  run: SolverRun,
  constraint: SolverConstraint,
): (readonly (CellValue | readonly [CellValue, ModelCell])[])[] {
  const { problem, x, cons, model } = run
  const { sheet, vars } = problem
  const right = solverRhs(constraint.rhs, sheet)
  const limits = right?.type === 'cells' ? cellsOf([right.area]) : []
  return cellsOf(solverRefs(constraint.lhs, sheet) ?? []).map((cell, i) => {
    const j = vars.findIndex(({ r, c }) => r === cell.r && c === cell.c)
    const known = cons.find(({ row }) => row.src === constraint && row.i === i)
    const value = (j >= 0 ? x?.[j] : known?.val) ?? null
    const limitCell = limits.length === 1 ? limits[0] : limits[i]
    const limitNow = limitCell ? (limitCell.sheet.getValue(limitCell.r, limitCell.c) ?? 0) : null
    const limit = right?.type === 'number' ? right.value : (known?.rhs ?? limitNow)
    const { status, slack } = slackOf(constraint, value, limit, model.opts.precision)
    const formula = `${cellName(cell)}${constraint.rel}${limitText(right, constraint, i, sheet)}`
    return [cellName(cell), nameOf(cell), [value, cell], formula, status, [slack, cell]]
  })
}

const answer: Compute = function* (run) {
  const { model, problem, x, origVals } = run
  const { opts } = model
  const { sheet, obj, vars, ints } = problem
  const binary = new Set(
    model.cons
      .filter(({ rel }) => rel === 'bin')
      .flatMap(({ lhs }) => cellsOf(solverRefs(lhs, sheet) ?? []))
      .map(cellName),
  )
  const kindOf = (j: number): string => {
    if (!ints.has(j)) return 'Contin'
    return binary.has(cellName(vars[j]!)) ? 'Binary' : 'Integer'
  }
  const lines = model.cons.filter(({ rel }) => rel !== 'int' && rel !== 'bin').flatMap(each => linesOf(run, each))
  const method = METHODS.find(([id]) => id === run.method)![1]
  return writer => {
    writer.line(`Result: ${run.message}`).line('Solver Engine')
    writer.line(`Engine: ${method}`, 1)
    writer.line(`Solution Time: ${run.secs.toFixed(3)} Seconds.`, 1)
    writer.line(`Iterations: ${run.iterations} Subproblems: ${run.subproblems}`, 1)
    writer.line('Solver Options')
    const scaling = opts.scaling ? ', Use Automatic Scaling' : ''
    writer.line(`Max Time ${opts.maxTime} sec, Iterations ${opts.iterations}, Precision ${opts.precision}${scaling}`, 1)
    const nonNeg = model.nonNeg ? ', Assume NonNegative' : ''
    writer.line(`Max Subproblems ${opts.maxSubproblems}, Integer Tolerance ${opts.intTol}%${nonNeg}`, 1)

    writer.at(14).line(`Objective Cell (${GOALS[model.goal]})`)
    writer.headings('Cell', 'Name', 'Original Value', 'Final Value')
    writer.row(cellName(obj), nameOf(obj), [run.origObj, obj], [run.finalObj, obj])

    writer.at(19).line('Variable Cells').headings('Cell', 'Name', 'Original Value', 'Final Value', 'Integer')
    for (const [j, cell] of vars.entries()) {
      writer.row(cellName(cell), nameOf(cell), [origVals[j]!, cell], [x?.[j] ?? null, cell], kindOf(j))
    }
    writer.skip(2).line('Constraints').headings('Cell', 'Name', 'Cell Value', 'Formula', 'Status', 'Slack')
    for (const line of lines) writer.row(...line)
  }
}

// ---- sensitivity ----

const NO_ROWS = 'The model has no constraints other than limits on the variable cells.'

/** A number of four columns of the report: what something is worth, what it is now, and how far it may change. */
type Figures = readonly number[]

interface Reactions {
  /** Headings behind the final values. */
  ofVars: readonly string[]
  ofRows: readonly string[]
  vars: readonly Figures[]
  rows: readonly Figures[]
}

function* linearReactions(lp: LinearProgram, { x, cons }: Solved): Steps<Reactions> {
  const found = yield* lpSensitivitySteps(lp, x)
  return {
    ofVars: ['Reduced Cost', 'Objective Coefficient', 'Allowable Increase', 'Allowable Decrease'],
    ofRows: ['Shadow Price', 'Constraint R.H. Side', 'Allowable Increase', 'Allowable Decrease'],
    vars: found.vars.map(({ reduced, c, inc, dec }) => [reduced, c, inc, dec]),
    rows: found.cons.map(({ shadow, rhs, inc, dec }, i) => {
      const known = cons[i]?.rhs ?? null
      return [shadow, isNumber(known) ? known : rhs, inc, dec]
    }),
  }
}

/** The slope between two sides of a point; at the edge of what a formula can compute, that of one side. */
function slopeOf(behind: number, here: number, ahead: number, h: number): number {
  if (Number.isFinite(ahead - behind)) return (ahead - behind) / (2 * h)
  return Number.isFinite(ahead) ? (ahead - here) / h : (here - behind) / h
}

function* curvedReactions(run: Solved, probe: Probe): Steps<Reactions> {
  const { problem, x, model } = run
  const { lb, ub, rows } = problem
  const here = probe.at(x)
  const slopes: { obj: number; left: number[] }[] = []
  for (const [j, value] of x.entries()) {
    yield
    const h = 1e-5 * Math.max(1, Math.abs(value))
    const [ahead, behind] = [probe.at(x.with(j, value + h)), probe.at(x.with(j, value - h))]
    slopes.push({
      obj: slopeOf(behind.obj, here.obj, ahead.obj, h),
      left: here.left.map((left, i) => slopeOf(behind.left[i]!, left, ahead.left[i]!, h)),
    })
  }
  const { reducedGradients, lagrange } = nlSensitivity(
    x,
    lb,
    ub,
    { f: slopes.map(({ obj }) => obj), g: rows.map((_, i) => slopes.map(({ left }) => left[i]!)) },
    rows.map(({ rel }, i) => ({ rel, val: here.left[i]!, rhs: here.right[i]! })),
    Math.max(model.opts.precision, 1e-9),
  )
  return {
    ofVars: ['Reduced Gradient'],
    ofRows: ['Lagrange Multiplier'],
    vars: reducedGradients.map(value => [value]),
    rows: lagrange.map(value => [value]),
  }
}

const sensitivity: Compute = function* (run, probe) {
  const { problem, x, cons } = run
  const { vars, rows } = problem
  const found = yield* run.lp ? linearReactions(run.lp, run) : curvedReactions(run, probe)
  return writer => {
    writer
      .at(6)
      .line('Variable Cells')
      .headings('Cell', 'Name', 'Final Value', ...found.ofVars)
    for (const [j, cell] of vars.entries()) {
      writer.row(cellName(cell), nameOf(cell), [x[j]!, cell], ...found.vars[j]!)
    }
    writer
      .skip(2)
      .line('Constraints')
      .headings('Cell', 'Name', 'Final Value', ...found.ofRows)
    for (const [i, { lhs }] of rows.entries()) {
      writer.row(cellName(lhs), nameOf(lhs), [cons[i]?.val ?? null, lhs], ...found.rows[i]!)
    }
    if (rows.length === 0) writer.row(NO_ROWS)
  }
}

// ---- limits ----

const limits: Compute = function* (run, probe) {
  const { problem, x, lp, finalObj } = run
  const { obj, vars, lb, ub, rows } = problem
  const missesAt = ({ left, right }: Shown): number[] => rows.map(({ rel }, i) => missOf(rel, left[i]! - right[i]!))
  // The solution may miss a constraint a little; no other point may miss it by more.
  const here = probe.at(x)
  const allowed = missesAt(here).map((miss, i) => miss + 1e-9 * Math.max(1, Math.abs(here.right[i]!)))
  const holds = (shown: Shown): boolean =>
    Number.isFinite(shown.obj) && missesAt(shown).every((miss, i) => miss <= allowed[i]!)
  const accepts = (point: readonly number[]): boolean =>
    point.every((value, j) => value >= lb[j]! - 1e-12 && value <= ub[j]! + 1e-12) && holds(probe.at(point))
  const spans = lp ? lpLimits(lp, x) : yield* nlLimits(x, lb, ub, accepts)
  const resultAt = (j: number, value: number): CellValue =>
    Number.isFinite(value) ? probe.at(x.with(j, value)).obj : ERR.NA
  const results: (readonly [CellValue, CellValue])[] = []
  for (const [j, { lo, hi }] of spans.entries()) {
    yield
    results.push([resultAt(j, lo), resultAt(j, hi)])
  }
  return writer => {
    writer.at(6).headings('Objective Cell', 'Name', 'Value')
    writer.row(cellName(obj), nameOf(obj), [finalObj, obj])
    const ends = ['Lower Limit', 'Objective Result', '', 'Upper Limit', 'Objective Result']
    writer.at(10).headings('Variable Cell', 'Name', 'Value', '', ...ends)
    for (const [j, cell] of vars.entries()) {
      const { lo, hi } = spans[j]!
      const [atLow, atHigh] = results[j]!
      const ends = [[lo, cell], [atLow, obj], null, [hi, cell], [atHigh, obj]] as const
      writer.row(cellName(cell), nameOf(cell), [x[j]!, cell], null, ...ends)
    }
  }
}

// ---- population ----

/** Best value, mean, standard deviation, maximum and minimum of the numbers in a list. */
function statistics(values: readonly number[], best: CellValue): CellValue[] {
  const numbers = values.filter(Number.isFinite)
  const n = numbers.length || 1
  const mean = numbers.reduce((sum, value) => sum + value, 0) / n
  const squares = numbers.reduce((sum, value) => sum + (value - mean) ** 2, 0)
  return [best, mean, Math.sqrt(squares / Math.max(1, n - 1)), Math.max(...numbers), Math.min(...numbers)]
}

const population: Compute = function* (run, probe) {
  const { problem, x, cons } = run
  const { vars, rows } = problem
  const points = run.population ?? []
  const lefts: (readonly number[])[] = []
  for (const point of points) {
    yield
    lefts.push(probe.at(point).left)
  }
  const figures = ['Best Value', 'Mean Value', 'Standard Deviation', 'Maximum Value', 'Minimum Value']
  return writer => {
    writer
      .at(6)
      .line('Variable Cells')
      .headings('Cell', 'Name', ...figures)
    for (const [j, cell] of vars.entries()) {
      const values = points.map(point => point[j]!)
      writer.row(cellName(cell), nameOf(cell), ...statistics(values, x[j]!))
    }
    writer
      .skip(2)
      .line('Constraints')
      .headings('Cell', 'Name', ...figures)
    for (const [i, { lhs }] of rows.entries()) {
      const values = lefts.map(left => left[i]!)
      writer.row(cellName(lhs), nameOf(lhs), ...statistics(values, cons[i]?.val ?? null))
    }
  }
}

// ---- making them ----

/** How many columns each report uses, and what it holds. */
const REPORTS: { readonly [kind in ReportKind]: readonly [columns: number, compute: Compute] } = {
  Answer: [7, answer],
  Sensitivity: [9, sensitivity],
  Limits: [10, limits],
  Population: [9, population],
}

/** A report that is being computed: between two steps the probe may rest, and then the workbook is as it was. */
export interface Reporting {
  /** They end in an operation that puts the report in front of the model's sheet and returns its sheet. */
  readonly steps: Steps<(place: ReportPlace) => Sheet>
  readonly probe: Probe
}

/** Begins to compute a report from a run; null when that has no solution. */
export function beginReport(kind: ReportKind, run: SolverRun): Reporting | null {
  const { x, problem } = run
  if (!x) return null
  const probe = new Probe(problem)
  const [columns, compute] = REPORTS[kind]
  const steps = function* (): Reporting['steps'] {
    try {
      const fill = yield* compute({ ...run, x }, probe)
      return place => addReport(problem.sheet, kind, place, columns, fill)
    } finally {
      probe.rest()
    }
  }
  return { steps: steps(), probe }
}

/** The reports that say something about a run. */
export function reportsFor({ method, problem, population }: SolverRun): ReportKind[] {
  if (method === 'evolutionary') return population ? ['Answer', 'Population'] : ['Answer']
  return problem.ints.size === 0 && problem.target === null ? ['Answer', 'Sensitivity', 'Limits'] : ['Answer']
}
