import assert from 'node:assert/strict'
import { test } from 'node:test'
import { newModel, relText, type SolverModel } from './model.ts'
import { noSheet, solverFromNames, solverToNames, splitRefs } from './saved-model.ts'

const model: SolverModel = {
  ...newModel(),
  obj: '$D$3',
  vars: '$B$2:$C$2,$E$2',
  goal: 'value',
  value: 12,
  method: 'evolutionary',
  nonNeg: false,
  cons: [
    { lhs: '$D$5:$D$6', rel: '<=', rhs: '$F$5:$F$6' },
    { lhs: '$B$2', rel: 'int', rhs: 'integer' },
    { lhs: '$C$2', rel: 'bin', rhs: 'binary' },
    { lhs: '$D$7', rel: '>=', rhs: 'B1*2' },
    { lhs: '$D$8', rel: '=', rhs: '5' },
    { lhs: '$B$2:$C$2', rel: 'dif', rhs: '"AllDifferent"' },
  ],
}
model.opts.intTol = 5

test('a model comes back from its names, whatever its sheet is called', () => {
  for (const sheet of ["'Practice'", "'Costs, Q1''s'"]) {
    const names = new Map(solverToNames(model, sheet))
    assert.equal(names.get('solver_adj'), `${sheet}!$B$2:$C$2,${sheet}!$E$2`)
    assert.equal(names.get('solver_rhs1'), `${sheet}!$F$5:$F$6`)
    assert.deepEqual(
      [names.get('solver_rhs2'), names.get('solver_tol'), names.get('solver_num')],
      ['"integer"', '0.05', '6'],
    )
    assert.deepEqual(solverFromNames(names), model)
  }
  assert.deepEqual(model.cons.map(relText).slice(0, 2), ['$D$5:$D$6 <= $F$5:$F$6', '$B$2 = integer'])
})

test('models of other programs', () => {
  const read = (names: { readonly [name: string]: string }) =>
    solverFromNames(
      new Map(Object.entries({ opt: 'Sheet1!$A$1', ...names }).map(([name, text]) => [`solver_${name}`, text])),
    )
  assert.equal(read({ lin: '1' })?.method, 'simplex')
  assert.equal(read({ tim: '2147483647' })?.opts.maxTime, 100)
  assert.deepEqual(read({ num: '2', lhs2: 'S!$A$2', rel2: '1', rhs2: '=BINARY' })?.cons, [
    { lhs: '$A$2', rel: 'bin', rhs: 'binary' },
  ])
  const limit = (rhs1: string) => read({ num: '1', lhs1: 'Sheet1!$A$2', rel1: '1', rhs1 })?.cons[0]?.rhs
  assert.deepEqual([limit('Sheet1!$F$5'), limit('Limits!$B$3')], ['$F$5', 'Limits!$B$3'])
  assert.equal(read({ itr: '100' })?.opts.iterations, 1_000_000)
  assert.equal(read({ opt: '' }), null)
  assert.deepEqual(splitRefs("'a,b'!A1, C2"), ["'a,b'!A1", ' C2'])
  assert.equal(noSheet("'a!,b'!A1, C2"), 'A1,C2')
})
