import assert from 'node:assert/strict'
import { test } from 'node:test'
import { modelOf } from './model.ts'
import { ModelError } from './problem.ts'
import { beginSolving, MSG, solveModel } from './run.ts'
import { type Cells, MIX, MIX_MODEL, modelWith, sheetWith, valueAt, type Wanted } from './solver-fixture.ts'

type Expected = { message?: keyof typeof MSG; obj?: number; x?: readonly number[] }

/** A sum of squares between a curve and measured values. */
const DECAY: Cells = Object.fromEntries([
  ...[92.3, 68, 51.9, 40.5, 31.6].flatMap((y, i) => [
    [`A${i + 1}`, i],
    [`B${i + 1}`, y],
    [`C${i + 1}`, `=(B${i + 1}-$F$1-$F$2*EXP(-$F$3*A${i + 1}))^2`],
  ]),
  ['F4', '=SUM(C1:C5)'],
])

const CASES: readonly [what: string, cells: Cells, model: Wanted, expected: Expected][] = [
  ['a plan', MIX, MIX_MODEL, { message: 'optimal', obj: 2200, x: [24, 14] }],
  [
    'a linear plan with the usual method is exact, too',
    MIX,
    { ...MIX_MODEL, method: 'grg' },
    { obj: 2200, x: [24, 14] },
  ],
  [
    'whole numbers',
    MIX,
    { ...MIX_MODEL, cons: [...MIX_MODEL.cons!, '$B$2 <= 21.5', '$B$2 int'] },
    { message: 'intTol' },
  ],
  [
    'a variable that limits another one is no fixed limit',
    { A1: 10, B1: 10, C1: '=18*A1+9*B1', D1: '=A1+B1' },
    { obj: 'C1', vars: 'A1:B1', cons: ['B1 <= A1', 'D1 <= 60', 'A1 <= 40'], method: 'simplex' },
    { obj: 900, x: [40, 20] },
  ],
  [
    'a target',
    { B1: '=2*A1+3' },
    { obj: 'B1', vars: 'A1', goal: 'value', value: 100, method: 'simplex' },
    { message: 'optimal', x: [48.5] },
  ],
  ['not linear', { B1: '=A1*A2' }, { obj: 'B1', vars: 'A1:A2', method: 'simplex' }, { message: 'nonlinear' }],
  [
    'linear only for the first hours',
    { B1: '=12*A1-MAX(0,A1-40)*30' },
    { obj: 'B1', vars: 'A1', cons: ['A1 <= 100'], method: 'simplex' },
    { message: 'nonlinear' },
  ],
  ['an error', { B1: '=A1/C1' }, { obj: 'B1', vars: 'A1', method: 'simplex' }, { message: 'error' }],
  ['an error that stays', { B1: '=A1/C1' }, { obj: 'B1', vars: 'A1' }, { message: 'error' }],
  ['no end', { B1: '=A1^2' }, { obj: 'B1', vars: 'A1' }, { message: 'unbounded' }],
  ['no end before the largest number', { B1: '=EXP(A1)' }, { obj: 'B1', vars: 'A1' }, { message: 'unbounded' }],
  [
    'no solution on a curve',
    { B1: '=A1^2+5' },
    { obj: 'B1', vars: 'A1', goal: 'value', value: 1 },
    { message: 'infeasible' },
  ],
  [
    'two variables that play the same part',
    { B1: '=A1^2+A2^2', B2: '=A1*A2' },
    { obj: 'B1', vars: 'A1:A2', goal: 'value', value: 25, cons: ['B2 = 12'] },
    { message: 'converged', obj: 25 },
  ],
  [
    'blank cells under a division',
    { B1: '=72000/A1+A1*1.25' },
    { obj: 'B1', vars: 'A1', goal: 'min' },
    { message: 'converged', obj: 600, x: [240] },
  ],
  ['a curve through measured values', DECAY, { obj: 'F4', vars: 'F1:F3', goal: 'min' }, { message: 'converged' }],
  [
    'whole numbers on a curve',
    { B1: '=(A1-3.4)^2+(A2-2.7)^2' },
    { obj: 'B1', vars: 'A1:A2', goal: 'min', cons: ['A1:A2 int'], opts: { intTol: 0 } },
    { message: 'optimal', x: [3, 3] },
  ],
  [
    'the largest product that a budget allows, from blank cells',
    { B1: '=A1*A2*A3', B2: '=A1+2*A2+3*A3' },
    { obj: 'B1', vars: 'A1:A3', cons: ['B2 <= 18'] },
    { message: 'converged', obj: 36, x: [6, 3, 2] },
  ],
  [
    'the same in whole numbers',
    { B1: '=A1*A2*A3', B2: '=A1+2*A2+3*A3' },
    { obj: 'B1', vars: 'A1:A3', cons: ['B2 <= 20', 'A1:A3 int'], opts: { intTol: 0 } },
    { message: 'optimal', obj: 48, x: [8, 3, 2] },
  ],
  [
    'the cheapest way to make enough, from amounts that are far too small',
    { A1: 1, A2: 1, B1: '=20*A1+5*A2', B2: '=10*A1^0.5*A2^0.5' },
    { obj: 'B1', vars: 'A1:A2', goal: 'min', cons: ['B2 >= 100000'] },
    { message: 'converged', obj: 200_000, x: [5_000, 20_000] },
  ],
  [
    'steps need the method for any formula',
    { B1: '=IF(A1>=500,7,8)*A1' },
    {
      obj: 'B1',
      vars: 'A1',
      goal: 'min',
      cons: ['A1 >= 460', 'A1 <= 2000'],
      method: 'evolutionary',
      opts: { seed: 7, noImprove: 0.5 },
    },
    { message: 'noImprove', obj: 3500 },
  ],
  ['which needs limits', { B1: '=A1' }, { obj: 'B1', vars: 'A1', method: 'evolutionary' }, { message: 'bounds' }],
]

test('models end with their best solution, or with the kind of no', () => {
  for (const [what, cells, wanted, { message, obj, x }] of CASES) {
    const sheet = sheetWith(cells)
    const run = solveModel(modelWith(wanted), sheet)
    const isNear = (found: unknown, value: number): boolean =>
      typeof found === 'number' && Math.abs(found - value) <= 1e-4 * Math.max(1, Math.abs(value))
    if (message) assert.equal(run.message, MSG[message], what)
    if (obj !== undefined) assert.ok(isNear(run.finalObj, obj), `${what}: ${run.finalObj}`)
    for (const [j, value] of (x ?? []).entries()) assert.ok(isNear(run.x?.[j], value), `${what}: ${run.x}`)
    // The sheet is as it was, also where a variable cell didn't exist.
    for (const { r, c } of run.problem.vars) {
      const name = `${String.fromCharCode(65 + c)}${r + 1}`
      assert.equal(sheet.getCell(r, c)?.value, cells[name], what)
    }
  }
})

test('measured values are fitted alike in every unit, from kiloamperes to picoamperes', () => {
  for (const unit of [1e3, 1, 1e-3, 1e-6, 1e-9, 1e-12]) {
    for (const [amount, rate] of [
      [unit, 0.1],
      [1, 0.1],
      ['', 0.1],
    ]) {
      const values = [5, 4.06, 3.38, 2.88, 2.52, 2.25]
      const rows = values.map((value, i) => [
        [`A${i + 1}`, i],
        [`B${i + 1}`, value * unit],
        [`C${i + 1}`, `=(B${i + 1}-$F$1*EXP(-$F$2*A${i + 1})-$F$3)^2`],
      ])
      const cells: Cells = { ...Object.fromEntries(rows.flat()), F1: amount, F2: rate, F4: '=SUM(C1:C6)' }
      const { x } = solveModel(modelWith({ obj: 'F4', vars: 'F1:F3', goal: 'min' }), sheetWith(cells))
      const found = x!.map((value, j) => (j === 1 ? value : value / unit).toFixed(3))
      assert.deepEqual(found, ['3.461', '0.316', '1.538'], `unit ${unit}, start ${amount}`)
    }
  }
})

test('the evolutionary method finds who does which task best, though no cell can change alone', () => {
  const people = [0, 1, 2, 3, 4, 5]
  const cells: { [address: string]: string | number } = {
    J1: '=SUMPRODUCT(A1:F6,A11:F16)-MAX(A8:F8)^2',
  }
  for (const i of people) {
    for (const j of people) {
      const at = String.fromCharCode(65 + j)
      cells[`${at}${i + 1}`] = 0
      cells[`${at}${i + 11}`] = j === (i * 5 + 2) % 6 ? 9 : (i * 7 + j * 3) % 8
      cells[`${at}8`] = `=SUM(${at}1:${at}6)`
    }
    cells[`H${i + 1}`] = `=SUM(A${i + 1}:F${i + 1})`
  }
  const model = modelWith({
    obj: 'J1',
    vars: 'A1:F6',
    cons: ['H1:H6 = 1', 'A1:F6 bin'],
    method: 'evolutionary',
    opts: { seed: 1, noImprove: 1 },
  })
  assert.equal(solveModel(model, sheetWith(cells)).finalObj, 53)
})

test('a linear model takes one trial for each variable, three others and the solution', () => {
  assert.equal(solveModel(modelWith(MIX_MODEL), sheetWith(MIX)).trials, 2 + 4)
})

test('a run that was stopped does not pass for one that is done', () => {
  const ends = [true, false].map(stopped => {
    const watch = { deadline: Number.POSITIVE_INFINITY, stopped }
    const model = modelWith({ obj: 'F4', vars: 'F1:F3', goal: 'min' })
    const { isGood, isCutShort } = solveModel(model, sheetWith({ ...DECAY, F1: 1, F2: 100, F3: 0.5 }), watch)
    return { isGood, isCutShort }
  })
  assert.deepEqual(ends, [
    { isGood: true, isCutShort: true },
    { isGood: true, isCutShort: false },
  ])
})

test('what keeps a model from being solved is said in a sentence', () => {
  for (const [wanted, trouble] of [
    [{ obj: '' }, /^Objective Cell must be a single cell/],
    [{ obj: 'B3' }, /^Objective Cell \$B\$3 has no formula\./],
    [{ vars: 'B2:D3' }, /^Variable cell \$D\$3 has a formula\./],
    [{ vars: '' }, /^By Changing Variable Cells must be a reference/],
    [{ cons: ['D5:D6 <= F5:F7'] }, /^In "D5:D6 <= F5:F7" the two sides have different numbers of cells\.$/],
    [{ cons: ['D5 <= "much"'] }, /^Constraint must be a number/],
    [{ cons: ['D5 int'] }, /^The integer constraint "D5 = integer" must use variable cells\.$/],
    [{ vars: 'A1:Z100' }, /^There are too many variable cells/],
  ] as const) {
    assert.throws(
      () => beginSolving(modelWith({ ...MIX_MODEL, ...wanted }), sheetWith(MIX)),
      (failure: unknown) => failure instanceof ModelError && trouble.test(failure.message),
    )
  }
})

test('a run that rests shows nothing of its trials, and goes on', () => {
  const sheet = sheetWith(MIX)
  const { steps, probe } = beginSolving(modelWith(MIX_MODEL), sheet)
  for (;;) {
    const { done, value } = steps.next()
    if (done) {
      assert.deepEqual(value.x, [24, 14])
      return
    }
    probe.rest()
    assert.deepEqual([valueAt(sheet, 'B2'), valueAt(sheet, 'D3')], [null, 0])
  }
})

test('a limit on another sheet is still that one after sheets changed', () => {
  const sheet = sheetWith(MIX)
  const { wb } = sheet
  const limits = wb.addSheet('Limits')
  wb.setInput(limits, 2, 1, 45)
  sheet.solver = { ...modelWith({ ...MIX_MODEL, cons: ['D5 <= Limits!$B$3'] }) }
  wb.insertRows(limits, 0, 2)
  wb.renameSheet(limits, 'Most of all')
  wb.insertRows(sheet, 0, 1)
  const model = modelOf(sheet.solver)
  assert.deepEqual(model.cons, [{ lhs: 'D6', rel: '<=', rhs: "'Most of all'!$B$5" }])
  assert.deepEqual([model.obj, solveModel(model, sheet).finalObj], ['$D$4', 405])
})
