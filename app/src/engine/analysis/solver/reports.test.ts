import assert from 'node:assert/strict'
import { test } from 'node:test'
import { isErr } from '../../core/index.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { nameOf, type ReportKind } from './report-sheet.ts'
import { beginReport, reportsFor } from './reports.ts'
import { type SolverRun, solveModel } from './run.ts'
import { type Cells, MIX, MIX_MODEL, modelWith, sheetWith, type Wanted } from './solver-fixture.ts'
import { finish } from './steps.ts'

const PLACE = { fileName: 'Plan.xlsx', now: new Date(2025, 2, 7, 14, 5, 9) }

const report = (kind: ReportKind, run: SolverRun): Sheet => finish(beginReport(kind, run)!.steps)(PLACE)

const runOf = (cells: Cells, wanted: Wanted) => {
  const sheet = sheetWith(cells)
  return solveModel(modelWith(wanted), sheet)
}

/** The filled cells of each row from a row on, counted from 1. */
const rowsFrom = (sheet: Sheet, first: number): string[] => {
  const { r2, c2 } = sheet.usedBounds()
  const rows: string[] = []
  for (let r = first - 1; r <= r2; r++) {
    const values = Array.from({ length: c2 + 1 }, (_, c) => sheet.getValue(r, c))
    rows.push(
      values
        .filter(value => value !== null)
        .map(value => (isErr(value) ? value.code : String(value)))
        .join(' | '),
    )
  }
  return rows
}

test('the answer report says how the run ended, and what is left of each constraint', () => {
  const run = runOf(MIX, { ...MIX_MODEL, cons: [...MIX_MODEL.cons!, '$B$2 <= 30', '$C$2 int'] })
  const made = report('Answer', run)
  assert.deepEqual([made.name, made.wb.sheets.indexOf(made)], ['Answer Report 1', 0])
  const rows = rowsFrom(made, 1)
  assert.deepEqual(rows.slice(0, 6), [
    'Quintabel Answer Report',
    'Worksheet: [Plan.xlsx]Sheet1',
    'Report Created: 3/7/2025 2:05:09 PM',
    'Result: Solver found an integer solution within tolerance. All Constraints are satisfied.',
    'Solver Engine',
    'Engine: Simplex LP',
  ])
  assert.match(rows[6]!, /^Solution Time: \d+\.\d{3} Seconds\.$/)
  assert.deepEqual(rows.slice(9), [
    'Max Time 100 sec, Iterations 1000000, Precision 0.000001, Use Automatic Scaling',
    'Max Subproblems 1000000, Integer Tolerance 1%, Assume NonNegative',
    '',
    '',
    'Objective Cell (Max)',
    'Cell | Name | Original Value | Final Value',
    '$D$3 | Profit | 0 | 2200',
    '',
    '',
    'Variable Cells',
    'Cell | Name | Original Value | Final Value | Integer',
    '$B$2 | Amount Chairs | 24 | Contin',
    '$C$2 | Amount Tables | 14 | Integer',
    '',
    '',
    'Constraints',
    'Cell | Name | Cell Value | Formula | Status | Slack',
    '$D$5 | Wood | 400 | $D$5<=$F$5 | Binding | 0',
    '$D$6 | Hours | 450 | $D$6<=$F$6 | Binding | 0',
    '$B$2 | Amount Chairs | 24 | $B$2<=30 | Not Binding | 6',
  ])
  assert.equal(report('Answer', run).name, 'Answer Report 2')
  assert.equal(nameOf({ sheet: run.problem.sheet, r: 4, c: 3 }), 'Wood')
})

test('a constraint that the solution breaks shows what is missing', () => {
  const run = runOf({ B2: '=B1*2' }, { obj: '$B$2', vars: '$B$1', cons: ['$B$2 = 10', '$B$2 <= 4'], method: 'simplex' })
  const broken = { ...run, x: [4], cons: run.problem.rows.map(row => ({ row, val: 8, rhs: row.rhs() })) }
  assert.deepEqual(rowsFrom(report('Answer', broken), 26), [
    '$B$2 | 8 | $B$2=10 | Not Binding | 2',
    '$B$2 | 8 | $B$2<=4 | Not Binding | -4',
  ])
})

test('sensitivity and limits of a linear model', () => {
  const run = runOf(MIX, MIX_MODEL)
  assert.deepEqual(reportsFor(run), ['Answer', 'Sensitivity', 'Limits'])
  assert.deepEqual(rowsFrom(report('Sensitivity', run), 6), [
    'Variable Cells',
    'Cell | Name | Final Value | Reduced Cost | Objective Coefficient | Allowable Increase | Allowable Decrease',
    '$B$2 | Amount Chairs | 24 | 0 | 45 | 8.33333333333 | 25',
    '$C$2 | Amount Tables | 14 | 0 | 80 | 100 | 12.5',
    '',
    '',
    'Constraints',
    'Cell | Name | Final Value | Shadow Price | Constraint R.H. Side | Allowable Increase | Allowable Decrease',
    '$D$5 | Wood | 400 | 1 | 400 | 200 | 175',
    '$D$6 | Hours | 450 | 4 | 450 | 350 | 150',
  ])
  assert.deepEqual(rowsFrom(report('Limits', run), 6), [
    'Objective Cell | Name | Value',
    '$D$3 | Profit | 2200',
    '',
    '',
    'Variable Cell | Name | Value | Lower Limit | Objective Result | Upper Limit | Objective Result',
    '$B$2 | Amount Chairs | 24 | 0 | 1120 | 24 | 2200',
    '$C$2 | Amount Tables | 14 | 0 | 1080 | 14 | 2200',
  ])
})

test('sensitivity and limits of a curved model come from the sheet', () => {
  const fence: Cells = { B1: 5, B2: 5, B3: '=2*(B1+B2)', B4: '=B1*B2' }
  const run = runOf(fence, { obj: '$B$4', vars: '$B$1:$B$2', cons: ['$B$3 <= 120'] })
  const [, headings, , , , , , , constraint] = rowsFrom(report('Sensitivity', run), 6)
  assert.equal(headings, 'Cell | Name | Final Value | Reduced Gradient')
  // One more metre of fence brings 15 more square metres.
  assert.ok(Math.abs(Number(constraint!.split(' | ')[2]) - 15) < 1e-3, constraint)

  const plain = runOf({ B2: '=(B1-3)^2' }, { obj: '$B$2', vars: '$B$1', goal: 'min' })
  const made = report('Limits', plain)
  assert.deepEqual([made.getValue(10, 8), rowsFrom(made, 11)[0]!.split(' | ').at(-1)], [1e30, '#N/A'])
  assert.match(rowsFrom(report('Sensitivity', plain), 13)[0]!, /^The model has no constraints other/)
  assert.equal(plain.problem.sheet.getCell(0, 1), undefined)
})

test('the population report sums up the last points', t => {
  // A busy computer would have time for few generations.
  let now = 0
  t.mock.method(Date, 'now', () => now++)
  const run = runOf(
    { B2: '=ABS(B1-4)', B3: '=B1*2' },
    {
      obj: '$B$2',
      vars: '$B$1',
      goal: 'min',
      cons: ['$B$1 <= 10', '$B$3 <= 100', '$B$1 int'],
      method: 'evolutionary',
      opts: { seed: 5, noImprove: 0.2 },
    },
  )
  assert.deepEqual(reportsFor(run), ['Answer', 'Population'])
  assert.deepEqual(rowsFrom(report('Population', run), 8), [
    '$B$1 | 4 | 4 | 0 | 4 | 4',
    '',
    '',
    'Constraints',
    'Cell | Name | Best Value | Mean Value | Standard Deviation | Maximum Value | Minimum Value',
    '$B$3 | 8 | 8 | 0 | 8 | 8',
  ])
})
