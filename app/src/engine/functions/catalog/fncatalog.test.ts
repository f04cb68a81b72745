import assert from 'node:assert/strict'
import { test } from 'node:test'
import { FUNCS } from '../../evaluate/registry.ts'
import { CATALOG, CATEGORIES, fnsIn, sigOf } from './index.ts'

test('every function that formulas can call is described, and every described one can be called', () => {
  const undescribed = fnsIn('More')
  const missing = [...CATALOG.keys()].filter(name => !FUNCS.has(name))
  assert.deepEqual({ undescribed, missing }, { undescribed: [], missing: [] })
})

test('a function accepts as many arguments as are listed', () => {
  const differences: string[] = []
  for (const { name, args } of CATALOG.values()) {
    const { min, max } = FUNCS.get(name) ?? {}
    const listed = args === '' ? [] : args.split(', ')
    const required = listed.filter(arg => /^\w+$/.test(arg)).length
    const most = args.includes('...') ? undefined : listed.length
    if (min !== undefined && min !== required) differences.push(`${name}(${args}) takes ${min} or more`)
    if (max !== undefined && max !== most) differences.push(`${name}(${args}) takes ${max} at most`)
  }
  assert.deepEqual(differences, [])
})

test('each description fits a tip', () => {
  for (const { name, desc } of CATALOG.values()) assert.match(desc, /^.{3,97}\.$/, name)
})

test('a signature shows the argument being typed in bold', () => {
  const cases: [string, number | undefined, string | null][] = [
    ['SUM', undefined, 'SUM(number1, [number2], ...)'],
    ['SUM', 1, 'SUM(number1, <b>[number2]</b>, ...)'],
    ['SUM', 4, 'SUM(number1, [number2], <b>...</b>)'],
    ['SWITCH', 4, 'SWITCH(expression, value1, result1, <b>...</b>, <b>[default]</b>)'],
    ['SWITCH', 7, 'SWITCH(expression, value1, result1, <b>...</b>, [default])'],
    ['LAMBDA', 0, 'LAMBDA(<b>[parameter1</b>, ...], calculation)'],
    ['TODAY', 0, 'TODAY()'],
    ['constructor', undefined, null],
  ]
  for (const [name, index, expected] of cases) assert.equal(sigOf(name, index), expected)
})

test('functions are listed by category', () => {
  assert.deepEqual(fnsIn('Web'), ['ENCODEURL', 'FILTERXML'])
  assert.deepEqual(fnsIn('Math'), [])
  assert.deepEqual(fnsIn('Compatibility').slice(0, 3), ['BETADIST', 'BETAINV', 'BINOMDIST'])
  const listed = CATEGORIES.flatMap(fnsIn)
  assert.deepEqual(listed.toSorted(), [...CATALOG.keys()].toSorted())
  assert.ok(!CATALOG.has('_TRO_ALL'))
})
