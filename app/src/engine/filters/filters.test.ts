import assert from 'node:assert/strict'
import { test } from 'node:test'
import { dateToSerial, ERR, Matrix } from '../core/index.ts'
import type { CellValue, CustomCriterion, FilterCriterion, Value } from '../types.ts'
import { Workbook } from '../workbook/workbook.ts'
import { columnFilter, criterionKey, makeCriteria, passFilter, valueKey, wildcardRegex } from './index.ts'

test('a criterion accepts what a person means by it', () => {
  const values: CellValue[] = [
    1,
    5,
    0.05,
    45292,
    '1',
    'a',
    'Abc',
    '*',
    '',
    null,
    true,
    false,
    ERR.NA,
    ERR.DIV0,
    ' 5 ',
    '$5',
    '5%',
    'TRUE',
  ]
  const cases: [criterion: Value, accepted: CellValue[]][] = [
    [1, [1, '1']],
    ['1', [1, '1']],
    [5, [5, ' 5 ', '$5']],
    ['=5', [5]],
    ['5%', [0.05, '5%']],
    [0.05, [0.05, '5%']],
    ['=', ['', null]],
    [undefined, ['', null]],
    [null, ['', null]],
    ['<>', values.filter(v => v !== '' && v !== null)],
    ['<>1', values.filter(v => v !== 1)],
    ['>0.5', [1, 5, 45292]],
    ['>=1/1/2024', [45292]],
    ['a', ['a']],
    ['a*', ['a', 'Abc']],
    ['<>a*', values.filter(v => v !== 'a' && v !== 'Abc')],
    ['~*', ['*']],
    ['?', ['1', 'a', '*']],
    ['>a', ['Abc', 'TRUE']],
    ['<', []],
    [true, [true]],
    ['true', [true]],
    ['<>TRUE', values.filter(v => v !== true)],
    ['#n/a', [ERR.NA]],
    ['<>#N/A', values.filter(v => v !== ERR.NA)],
    [ERR.DIV0, [ERR.DIV0]],
    [new Matrix([['a', 'b']]), ['a']],
  ]
  for (const [criterion, accepted] of cases) {
    const accepts = makeCriteria(criterion)
    assert.deepEqual(values.filter(accepts), accepted, String(criterion))
    // An index of the column finds all of them.
    const key = criterionKey(criterion)
    if (key !== null) for (const v of accepted) assert.equal(valueKey(v), key, `${criterion} in an index`)
  }
  assert.equal(criterionKey('ABC'), valueKey('abc'))
  assert.equal(criterionKey('~5'), valueKey('5'))
})

test('wildcards match whole texts', () => {
  const cases: [pattern: string, text: string, matches: boolean][] = [
    ['a*c', 'ABBC', true],
    ['a*c', 'abcd', false],
    ['*b*', 'a\nb\nc', true],
    ['a*a', 'a', false],
    ['*ab*ba*', 'aba', false],
    ['*ab*ba*', 'abba', true],
    ['??', 'ab', true],
    ['??', 'abc', false],
    ['?', '\u{1f600}', false],
    ['~?~~~*', '?~*', true],
    ['a~', 'a~', true],
    ['*', '', true],
    ['', '', true],
    ['?stanbul', 'İstanbul', true],
    ['ΟΔΟΣ*', 'οδοσα', true],
    ['a.c', 'abc', false],
  ]
  for (const [pattern, text, matches] of cases) {
    assert.equal(wildcardRegex(pattern).test(text), matches, `${pattern} on ${text}`)
  }
  // Trying all ways would take years.
  assert.equal(wildcardRegex(`${'*a'.repeat(50)}b`).test('a'.repeat(30_000)), false)
})

/** Values of A2 and down that a criterion shows; headers stand in A1. */
function shown(values: CellValue[], criterion: FilterCriterion, numFmt?: string): CellValue[] {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  values.forEach((v, i) => {
    if (v !== null) wb.setValue(sheet, i + 1, 0, v)
    if (numFmt) wb.setStyle(sheet, i + 1, 0, { numFmt })
  })
  const rows = { r1: 0, r2: values.length }
  const passes = columnFilter(sheet, criterion, 0, rows)
  return values.filter((v, i) => {
    const pass = passes(v, i + 1)
    assert.equal(passFilter(sheet, criterion, v, i + 1, 0, rows), pass)
    return pass
  })
}

test('lists, top values and averages', () => {
  assert.deepEqual(shown([0.5, 0.25, 'x', null], { values: ['50%', 'X'], blanks: true }, '0%'), [0.5, null])
  assert.deepEqual(shown([0.5, null], { values: ['0.5'], blanks: false }, '0%'), [])
  const cases: [FilterCriterion['top'], CellValue[]][] = [
    [{ n: 3 }, [5, 5, 5]],
    [{ n: 4 }, [5, 5, 5, 4]],
    [{ n: 1, bottom: true }, [1]],
    [{ n: 10, percent: true }, [5, 5, 5]],
    [{ n: 99 }, [5, 5, 5, 4, 1]],
    [{ n: 0 }, []],
  ]
  for (const [top, numbers] of cases) assert.deepEqual(shown([5, 'z', 5, 5, null, 4, 1], { top }), numbers)
  assert.deepEqual(shown([1, 2, 6, 'z', null], { avg: 'above' }), [6])
  assert.deepEqual(shown([1, 2, 6, 'z', null], { avg: 'below' }), [1, 2])
  assert.deepEqual(shown([1, null], {}), [1, null])
})

test('top values follow an edit', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const passes = (r: number) => passFilter(sheet, { top: { n: 1 } }, sheet.getValue(r, 0), r, 0, { r1: 0, r2: 2 })
  wb.setValue(sheet, 1, 0, 1)
  wb.setInput(sheet, 2, 0, '=A2*2')
  assert.deepEqual([passes(1), passes(2)], [false, true])
  wb.setValue(sheet, 1, 0, -1)
  assert.deepEqual([passes(1), passes(2)], [true, false])
})

test('fills, also those of conditional formats', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.setStyle(sheet, 1, 0, { fill: '#ff0000' })
  wb.setInput(sheet, 3, 0, '5')
  const ranges = [{ r1: 1, c1: 0, r2: 3, c2: 0 }]
  sheet.condFormats = [{ type: 'cellIs', op: 'gt', v1: 4, ranges, style: { fill: '#FF0000' } }]
  const rows = { r1: 0, r2: 3 }
  const colours = [1, 2, 3].map(r => ['#ff0000', null].map(fill => passFilter(sheet, { fill }, null, r, 0, rows)))
  assert.deepEqual(colours, [
    [true, false],
    [false, true],
    [true, false],
  ])
})

test('custom comparisons', () => {
  const values: CellValue[] = [9, 10, 11, '10', 'apple', 'Pear', null, true]
  const cases: [CustomCriterion, CellValue[]][] = [
    [{ op1: 'eq', v1: ' 10 ' }, [10]],
    [{ op1: 'eq', v1: '10' }, [10, '10']],
    [{ op1: 'ne', v1: '10' }, [9, 11, 'apple', 'Pear', null, true]],
    [{ op1: 'eq', v1: '' }, [null]],
    [{ op1: 'eq', v1: '?ea*' }, ['Pear']],
    [{ op1: 'gt', v1: '10' }, [11]],
    [{ op1: 'ge', v1: '$10' }, [10, 11]],
    [{ op1: 'gt', v1: 'b' }, ['Pear', true]],
    [{ op1: 'lt', v1: '10' }, [9]],
    [{ op1: 'le', v1: 'b' }, ['10', 'apple']],
    [{ op1: 'begins', v1: 'P' }, ['Pear']],
    [{ op1: 'notContains', v1: 'p' }, [9, 10, 11, '10', null, true]],
    [{ op1: 'ends', v1: '0' }, [10, '10']],
    [{ op1: 'gt', v1: '9', op2: 'lt', v2: '11' }, [10]],
    [{ op1: 'eq', v1: '9', op2: 'eq', v2: 'pear', join: 'or' }, [9, 'Pear']],
    [{ op1: 'eq', v1: '9', op2: '', v2: 'x', join: 'or' }, [9]],
    [{ op1: 'unknown', v1: '9' }, values],
  ]
  for (const [custom, passing] of cases) assert.deepEqual(shown(values, { custom }), passing, JSON.stringify(custom))
  assert.deepEqual(shown([45291, 45293], { custom: { op1: 'gt', v1: '1/1/2024' } }, 'm/d/yyyy'), [45293])
  // A sigma at the end of a word has another small letter.
  assert.deepEqual(shown(['οδοσήμανση', 'πόλη'], { custom: { op1: 'begins', v1: 'ΟΔΟΣ' } }), ['οδοσήμανση'])
  const goods = ['Oak\u00a0table', 'Oak table', 'Elm table']
  for (const [op1, v1] of [
    ['eq', 'oak table'],
    ['begins', 'Oak t'],
    ['eq', 'oak t*'],
    ['eq', 'Oak\u00a0table'],
  ] as const)
    assert.deepEqual(shown(goods, { custom: { op1, v1 } }), goods.slice(0, 2), v1)
  const months = [dateToSerial(2027, 12, 1), dateToSerial(2028, 1, 1)]
  assert.deepEqual(shown(months, { custom: { op1: 'ge', v1: 'Jan-28' } }, 'mmm-yy'), [months[1]])
  // The day of 1/1/2024, however it is written, and at any time.
  const days = [45291, 45292, 45292.5, 45293, 'soon']
  for (const v1 of ['1/1/24', '01/01/2024', 'Jan 1, 2024', '2024-01-01', '1/1/2024']) {
    assert.deepEqual(shown(days, { custom: { op1: 'eq', v1 } }, 'm/d/yyyy'), [45292, 45292.5], v1)
  }
  assert.deepEqual(shown(days, { custom: { op1: 'ne', v1: '2024-01-01' } }, 'm/d/yyyy'), [45291, 45293, 'soon'])
  // Midnight is a time, not a day with all its hours.
  assert.deepEqual(shown([0, 0.25, 1.5], { custom: { op1: 'eq', v1: '0:00' } }, 'h:mm'), [0])
})
