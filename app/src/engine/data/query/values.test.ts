import assert from 'node:assert/strict'
import { test } from 'node:test'
import { ERR } from '../../core/index.ts'
import type { CellValue } from '../../types.ts'
import type { ColumnType } from '../../workbook/query-records.ts'
import { finish } from './environment.ts'
import { TypeFinder } from './found-types.ts'
import { convert, kindOf, shown } from './query-values.ts'
import { findTypes } from './steps/columns.ts'

test('texts are of the kind that they have when somebody types them, unless that would change them', () => {
  const kinds: { [kind: string]: CellValue[] } = {
    whole: ['0', '-0', '12', '1,234', ' 5 ', '123456789012345', 7],
    number: ['1,234.5', '.5', 2.5, "-1'234.50", '1,234.50-'],
    currency: ['$1.50'],
    percent: ['5%'],
    time: ['12:30', '6:00 PM'],
    duration: ['36:00'],
    date: ['1/2/2024', '2024-02-29', 'Mar 2024', 'March 5,2024', '31.12.2024', '1.2.2024'],
    datetime: ['1/2/2024 10:00', '2024-01-02T10:00:00.123+01:00'],
    bool: ['TRUE', 'true', false],
    text: [
      '007',
      '-01',
      '+44163296',
      '4111111111111111234',
      '1-4',
      'Mar 5',
      '2024-02-30',
      '0001-01-01',
      '#N/A',
      '12,5 %',
      '31.2.2024',
      "5'10",
      '2-',
      '1.2.24',
      '$1,5',
    ],
    none: [null, '', '  ', ERR.NA],
  }
  for (const [kind, values] of Object.entries(kinds)) {
    for (const value of values) assert.equal(kindOf(value) ?? 'none', kind, String(value))
  }
})

test('a column gets the type of most of its values, and the others stay as they are', () => {
  const cases: [values: CellValue[], type: ColumnType, read?: CellValue[]][] = [
    [['1', '2.5'], 'number', [1, 2.5]],
    [['1', '$2'], 'currency'],
    [['5%', '1'], 'percent', [0.05, 1]],
    [['2024-01-02', '2024-01-02 10:00'], 'datetime'],
    [[null, ''], 'any'],
    [[...Array<string>(2000).fill('1'), '0.5'], 'number'],
    [['5', 'n/a', '8', ' 3 ', '+2', '<1'], 'whole', [5, 'n/a', 8, 3, 2, '<1']],
    [['8:30', '26:15', 'ill', '7:45'], 'duration', [8.5 / 24, 26.25 / 24, 'ill', 7.75 / 24]],
    [['1/2/2024', 'Total', '1/3/2024'], 'date', [45293, 'Total', 45294]],
    [['02.01.2024', 'n/a', '1.2.2024'], 'date', [45293, 'n/a', 45323]],
    [['S', 'M', '38', 'L'], 'text'],
    [['0815', '4711', 'n/a'], 'text', ['0815', '4711', 'n/a']],
    [[4711, '0815'], 'text', ['4711', '0815']],
    [['4711', '40063813339310001234'], 'text'],
    [['12.50', '05', '7'], 'number', [12.5, '05', 7]],
    [['1.9', '1.10', '1.10.2'], 'text', ['1.9', '1.10', '1.10.2']],
    [['1 1/2', '3/4', '2'], 'number', [1.5, 0.75, 2]],
    [['4711', '12E3', '4712'], 'whole', [4711, '12E3', 4712]],
    [[1, 'a', 'b'], 'any', [1, 'a', 'b']],
  ]
  const later = new TypeFinder('any', { type: 'whole' })
  for (const text of ['17', '1/2', '2']) later.add(text)
  assert.equal(later.find().type, 'whole', 'a short file after long ones')
  for (const [values, type, expected] of cases) {
    const finder = new TypeFinder()
    for (const value of values) finder.add(value)
    const found = finder.find()
    assert.equal(found.type, type, String(values))
    if (expected) assert.deepEqual(values.map(found.read), expected, String(values))
  }
})

test('returned copies are numbers beside amounts with the minus behind them', () => {
  const rows = [
    ['12', '118.80', '2-'],
    ['3-', '29.70-', '1+'],
  ]
  const cols = ['Copies', 'Amount', 'Grade'].map(name => ({ name, type: 'any' as const }))
  const found = finish(findTypes({ cols, rows }, [0, 1, 2]))
  assert.deepEqual(
    rows[1]!.map((text, c) => found[c]!.read(text)),
    [-3, -29.7, '1+'],
  )
  assert.deepEqual(found[2]!.read('2-'), '2-')
})

test('values change their type, or become errors', () => {
  const cases: [value: CellValue, type: ColumnType, result: CellValue][] = [
    [2.5, 'whole', 2],
    ['3.5', 'whole', 4],
    [-2.5, 'whole', -2],
    ['1.23456', 'currency', 1.2346],
    [1.00005, 'currency', 1.0001],
    ['2024-01-15T12:00:00', 'date', 45306],
    ['2024-01-15 12:00:00.500', 'datetime', 45306 + 43200.5 / 86400],
    ['2024-01-15T12:00:00,125Z', 'datetime', 45306 + 43200.125 / 86400],
    [45000.75, 'time', 0.75],
    [-0.25, 'time', 0.75],
    [true, 'number', 1],
    ['50%', 'percent', 0.5],
    ['50', 'percent', 50],
    [0, 'bool', false],
    ['yes', 'bool', ERR.VALUE],
    ['abc', 'number', ERR.VALUE],
    ['1-4', 'number', ERR.VALUE],
    ['-1,234.50 €', 'currency', -1234.5],
    ['€', 'number', ERR.VALUE],
    ['12,5%', 'percent', ERR.VALUE],
    ['2.1.2024 12:00', 'datetime', 45293.5],
    ['2.13.2024', 'date', ERR.VALUE],
    ['1,234.50-', 'number', -1234.5],
    ['1’234’567.5', 'number', 1_234_567.5],
    ["CHF 1'250.50", 'currency', 1250.5],
    ['1 250.00', 'number', 1250],
    ['-89.-', 'number', -89],
    ['601 234 567', 'number', ERR.VALUE],
    ['1,250%', 'percent', 12.5],
    [441632960001, 'date', ERR.VALUE],
    ['  ', 'number', null],
    ['', 'text', ''],
    [0.1 + 0.2, 'text', '0.3'],
    [ERR.NA, 'text', ERR.NA],
  ]
  for (const [value, type, result] of cases) assert.equal(convert(value, type), result, `${value} as ${type}`)
  assert.deepEqual(
    [shown(45000, 'date'), shown(0.5, 'percent'), shown(1234.5, 'currency'), shown(ERR.NA, 'any'), shown(null, 'date')],
    ['3/15/2023', '50.00%', '1,234.50', 'Error', ''],
  )
})
