// The reports of a solved model: what it answers, how it reacts, how far each variable can go, and the last population
// of the evolutionary method. Each computes first and makes its sheet then.
import { numToText, quoteSheet } from '../../core/index.ts'
import type { CellValue } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { missOf } from './descent.ts'
import { METHODS, type SolverConstraint } from './model.ts'
import { Probe, type Shown } from './probe.ts'
import { cellName, cellsOf, type ModelCell, type RightSide, solverRefs, solverRhs } from './problem.ts'
import { addReport, isNumber, nameOf, orNothing, type ReportKind, type ReportPlace } from './report-sheet.ts'
import type { SolverRun } from './run.ts'
import { lpLimits, lpSensitivity, nlLimits, nlSensitivity, type Span } from './sensitivity.ts'

/** Makes a report in front of the model's sheet and returns its sheet. */
export type Report = (run: SolverRun, place: ReportPlace) => Sheet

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

export const answerReport: Report = (run, place) => {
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
  return addReport(sheet, 'Answer', place, 7, writer => {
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
  })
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

function linearReactions({ lp, x, cons }: SolverRun & { x: readonly number[] }): Reactions | null {
  if (!lp) return null
  const found = lpSensitivity(lp, x)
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

/** Runs something with a probe, after which the sheet is as it was. */
function probing<T>({ problem }: SolverRun, compute: (probe: Probe) => T): T {
  const probe = new Probe(problem)
  try {
    return compute(probe)
  } finally {
    probe.rest()
  }
}

/** The slope between two sides of a point; at the edge of what a formula can compute, that of one side. */
function slopeOf(behind: number, here: number, ahead: number, h: number): number {
  if (Number.isFinite(ahead - behind)) return (ahead - behind) / (2 * h)
  return Number.isFinite(ahead) ? (ahead - here) / h : (here - behind) / h
}

function curvedReactions(run: SolverRun & { x: readonly number[] }): Reactions {
  const { problem, x, model } = run
  const { lb, ub, rows } = problem
  return probing(run, probe => {
    const here = probe.at(x)
    const slopes = x.map((value, j): { obj: number; left: number[] } => {
      const h = 1e-5 * Math.max(1, Math.abs(value))
      const [ahead, behind] = [probe.at(x.with(j, value + h)), probe.at(x.with(j, value - h))]
      return {
        obj: slopeOf(behind.obj, here.obj, ahead.obj, h),
        left: here.left.map((left, i) => slopeOf(behind.left[i]!, left, ahead.left[i]!, h)),
      }
    })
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
  })
}

/** A run with a solution; reports are only offered for these. */
const solved = (run: SolverRun): SolverRun & { x: readonly number[] } => {
  if (!run.x) throw new Error('There is no solution to report on.')
  return { ...run, x: run.x }
}

export const sensitivityReport: Report = (given, place) => {
  const run = solved(given)
  const { problem, x, cons } = run
  const { vars, rows } = problem
  const found = linearReactions(run) ?? curvedReactions(run)
  return addReport(problem.sheet, 'Sensitivity', place, 9, writer => {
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
  })
}

// ---- limits ----

/** How far each variable can go, with the objective at both ends; null where there is no end. */
function limitsOf(run: SolverRun & { x: readonly number[] }): { spans: Span[]; results: (number | null)[][] } {
  const { problem, x, lp, model } = run
  const { lb, ub, rows } = problem
  const tolerance = 10 * Math.max(model.opts.precision, 1e-9)
  const holds = ({ obj, left, right }: Shown): boolean =>
    Number.isFinite(obj) &&
    rows.every(({ rel }, i) => missOf(rel, left[i]! - right[i]!) <= tolerance * Math.max(1, Math.abs(right[i]!)))
  return probing(run, probe => {
    const accepts = (point: readonly number[]): boolean =>
      point.every((value, j) => value >= lb[j]! - 1e-12 && value <= ub[j]! + 1e-12) && holds(probe.at(point))
    const spans = lp ? lpLimits(lp, x) : nlLimits(x, lb, ub, accepts)
    const resultAt = (j: number, value: number): number | null =>
      Number.isFinite(value) ? probe.at(x.with(j, value)).obj : null
    return { spans, results: spans.map(({ lo, hi }, j) => [resultAt(j, lo), resultAt(j, hi)]) }
  })
}

export const limitsReport: Report = (given, place) => {
  const run = solved(given)
  const { problem, x, finalObj } = run
  const { obj, vars, sheet } = problem
  const { spans, results } = limitsOf(run)
  return addReport(sheet, 'Limits', place, 10, writer => {
    writer.at(6).headings('Objective Cell', 'Name', 'Value')
    writer.row(cellName(obj), nameOf(obj), [finalObj, obj])
    const ends = ['Lower Limit', 'Objective Result', '', 'Upper Limit', 'Objective Result']
    writer.at(10).headings('Variable Cell', 'Name', 'Value', '', ...ends)
    for (const [j, cell] of vars.entries()) {
      const { lo, hi } = spans[j]!
      const [atLow, atHigh] = results[j]!.map(result => [orNothing(result), obj] as const)
      writer.row(cellName(cell), nameOf(cell), [x[j]!, cell], null, [lo, cell], atLow!, null, [hi, cell], atHigh!)
    }
  })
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

export const populationReport: Report = (run, place) => {
  const { problem, x, cons } = run
  const { vars, rows, sheet } = problem
  const population = run.population ?? []
  const lefts = probing(run, probe => population.map(point => probe.at(point).left))
  const figures = ['Best Value', 'Mean Value', 'Standard Deviation', 'Maximum Value', 'Minimum Value']
  return addReport(sheet, 'Population', place, 9, writer => {
    writer
      .at(6)
      .line('Variable Cells')
      .headings('Cell', 'Name', ...figures)
    for (const [j, cell] of vars.entries()) {
      const values = population.map(point => point[j]!)
      writer.row(cellName(cell), nameOf(cell), ...statistics(values, x?.[j] ?? null))
    }
    writer
      .skip(2)
      .line('Constraints')
      .headings('Cell', 'Name', ...figures)
    for (const [i, { lhs }] of rows.entries()) {
      const values = lefts.map(left => left[i]!)
      writer.row(cellName(lhs), nameOf(lhs), ...statistics(values, cons[i]?.val ?? null))
    }
  })
}

export const REPORTS: { readonly [kind in ReportKind]: Report } = {
  Answer: answerReport,
  Sensitivity: sensitivityReport,
  Limits: limitsReport,
  Population: populationReport,
}

/** The reports that say something about a run. */
export function reportsFor({ method, problem, population }: SolverRun): ReportKind[] {
  if (method === 'evolutionary') return population ? ['Answer', 'Population'] : ['Answer']
  return problem.ints.size === 0 && problem.target === null ? ['Answer', 'Sensitivity', 'Limits'] : ['Answer']
}
