import assert from 'node:assert/strict'
import { test } from 'node:test'
import { parametersOf } from './parameters.ts'

test('arguments are called what the catalogue says, and further ones go on counting', () => {
  const cases: [args: string, count: number, shown: string][] = [
    ['', 0, ''],
    ['number, [digits]', 2, 'number, [digits]'],
    ['number1, [number2], ...', 2, 'number1, [number2], [number3], [number4], [number5]'],
    [
      'sum_range, criteria_range1, criteria1, ...',
      3,
      'sum_range, criteria_range1, criteria1, [criteria_range2], [criteria2]',
    ],
    ['array1, ..., lambda', 2, 'array1, lambda or array2, [lambda or array3], [lambda or array4], [lambda or array5]'],
    ['name1, value1, ..., calculation', 3, 'name1, value1, calculation or name2, [value2], [calculation or name3]'],
    ['[parameter1, ...], calculation', 2, '[parameter1], calculation or parameter2, [calculation or parameter3]'],
    ['...', 1, 'value1, [value2], [value3]'],
  ]
  for (const [args, count, shown] of cases) {
    const { at, ...parameters } = parametersOf(args)
    const names = shown.split(', ').flatMap((name, place) => {
      if (name === '') return []
      const { name: own, isOptional } = at(place)
      return [isOptional ? `[${own}]` : own]
    })
    assert.deepEqual([parameters, names.join(', ')], [{ count, isEndless: args.includes('...') }, shown], args)
  }
})
