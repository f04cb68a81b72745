import assert from 'node:assert/strict'
import { test } from 'node:test'
import { mip } from './branch-and-bound.ts'
import type { Comparison, LinearProgram } from './linear-program.ts'
import { lpLimits, lpSensitivity } from './sensitivity.ts'
import { simplex } from './simplex.ts'

const NONE = Number.POSITIVE_INFINITY
type Row = readonly [a: readonly number[], rel: Comparison, b: number]

const program = (
  way: 'max' | 'min',
  c: readonly number[],
  rows: readonly Row[],
  others: Partial<LinearProgram> = {},
) => ({
  c,
  rows: rows.map(([a, rel, b]) => ({ a, rel, b })),
  lb: c.map(() => 0),
  ub: c.map(() => NONE),
  maximize: way === 'max',
  ...others,
})

const MIX = program(
  'max',
  [45, 80],
  [
    [[5, 20], '<=', 400],
    [[10, 15], '<=', 450],
  ],
)

test('linear programs end with their best point, or with the reason why there is none', () => {
  const cases: [what: string, program: LinearProgram, status: string, x?: readonly number[]][] = [
    ['two constraints meet', MIX, 'optimal', [24, 14]],
    ['a variable without limits', program('min', [1], [[[1], '>=', -3]], { lb: [-NONE] }), 'optimal', [-3]],
    [
      'only an upper limit',
      program('max', [1, 1], [[[1, 1], '<=', 9]], { lb: [-NONE, 0], ub: [4, 2] }),
      'optimal',
      [4, 2],
    ],
    ['a fixed variable', program('max', [1, 1], [[[1, 1], '<=', 9]], { lb: [2, 0], ub: [2, NONE] }), 'optimal', [2, 7]],
    ['no end', program('max', [1, 0], [[[1, -1], '<=', 1]]), 'unbounded'],
    [
      'constraints against each other',
      program(
        'min',
        [1, 1],
        [
          [[1, 1], '=', 1],
          [[1, 1], '=', 2],
        ],
      ),
      'infeasible',
    ],
    [
      'a constraint twice',
      program(
        'min',
        [1, 2],
        [
          [[1, 1], '=', 1],
          [[2, 2], '=', 2],
        ],
      ),
      'optimal',
      [1, 0],
    ],
    ['limits against each other', program('min', [1], [], { lb: [3], ub: [2] }), 'infeasible'],
    [
      'too few places, whatever else is plenty',
      program(
        'max',
        [1, 1],
        [
          [[1e6, 2e6], '<=', 5e7],
          [[1, 1], '>=', 12],
          [[1, 1], '<=', 8],
        ],
      ),
      'infeasible',
    ],
    [
      'billions beside millionths',
      program(
        'max',
        [3e-6, 2e-6],
        [
          [[1e-7, 2e-7], '<=', 4e-7],
          [[3e9, 1e9], '<=', 6e9],
        ],
      ),
      'optimal',
      [1.6, 1.2],
    ],
    [
      'columns that go round in a circle',
      program(
        'max',
        [0.75, -150, 0.02, -6],
        [
          [[0.25, -60, -0.04, 9], '<=', 0],
          [[0.5, -90, -0.02, 3], '<=', 0],
          [[0, 0, 1, 0], '<=', 1],
        ],
      ),
      'optimal',
      [0.04, 0, 1, 0],
    ],
  ]
  for (const [what, given, status, x] of cases) {
    const found = simplex(given)
    assert.equal(found.status, status, what)
    for (const [j, value] of (x ?? []).entries()) assert.ok(Math.abs(found.x![j]! - value) < 1e-9, what)
  }
  assert.equal(simplex(MIX, { maxIter: 0 }).status, 'iters')
  assert.equal(simplex(MIX, { watch: { deadline: 0, stopped: false } }).status, 'time')
})

test('whole numbers', () => {
  const knapsack = program('max', [60, 100, 120, 35], [[[10, 20, 30, 6], '<=', 50]], { ub: [1, 1, 1, 1] })
  assert.deepEqual(mip(knapsack, [0, 1, 2, 3], { gap: 0 }).x, [0, 1, 1, 0])
  assert.deepEqual([mip(MIX, [0, 1]).nodes, mip(knapsack, [0, 1, 2, 3], { maxNodes: 1 }).status], [1, 'nodes'])
  const half = program('max', [1, 1], [[[2, 2], '=', 7]], { ub: [9, 9] })
  assert.equal(mip(half, [0, 1]).status, 'infeasible')
  // A depot that is open by a ten-millionth is not open: its cost belongs to the plan.
  const depots = program(
    'min',
    [500, 300, 2, 4],
    [
      [[-1e9, 0, 1, 0], '<=', 0],
      [[0, -1e9, 0, 1], '<=', 0],
      [[0, 0, 1, 1], '>=', 90],
    ],
    { ub: [1, 1, NONE, NONE] },
  )
  assert.equal(mip(depots, [0, 1], { gap: 0 }).obj, 660)
})

test('what a solution is worth, also where more constraints meet than needed', () => {
  const { vars, cons } = lpSensitivity(MIX, [24, 14])
  const digits = (value: number): number => Number(value.toPrecision(9))
  assert.deepEqual(
    vars.map(({ reduced, inc, dec }) => [reduced, inc, dec].map(digits)),
    [
      [0, 8.33333333, 25],
      [0, 100, 12.5],
    ],
  )
  assert.deepEqual(
    cons.map(({ shadow, inc, dec }) => [shadow, inc, dec].map(digits)),
    [
      [1, 200, 175],
      [4, 350, 150],
    ],
  )
  assert.deepEqual(lpLimits(MIX, [24, 14]), [
    { lo: 0, hi: 24 },
    { lo: 0, hi: 14 },
  ])
  const crowded = program(
    'max',
    [1, 1],
    [
      [[1, 0], '<=', 4],
      [[0, 1], '<=', 4],
      [[1, 1], '<=', 8],
    ],
  )
  const found = lpSensitivity(crowded, [4, 4])
  for (const { shadow } of found.cons) assert.ok(shadow >= 0)
  // The corner stays the best one until a coefficient is gone altogether.
  for (const { inc, dec } of found.vars) assert.deepEqual([inc, digits(dec)], [1e30, 1])
})
