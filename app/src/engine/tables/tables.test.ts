import assert from 'node:assert/strict'
import { test } from 'node:test'
import { isErr, rangeToString } from '../core/index.ts'
import { parse, print, printFile } from '../parser/index.ts'
import type { Table } from '../types.ts'
import { Workbook } from '../workbook/workbook.ts'
import { bindImplicit, hasSref, resolveSref, tableNameError, uniqueColumnNames } from './index.ts'

const SALES: Table = {
  name: 'Sales',
  r1: 2,
  c1: 1,
  r2: 9,
  c2: 4,
  header: true,
  totals: true,
  columns: ['Region', 'Q1', 'Q 2', 'Note [old]'].map(name => ({ name, total: 'none' })),
  style: null,
  bandRows: true,
  bandCols: false,
  firstCol: false,
  lastCol: false,
  showFilter: true,
  criteria: {},
}

function workbook() {
  const wb = new Workbook()
  const data = wb.addSheet('Data')
  data.tables.push(SALES, { ...SALES, name: 'Bare', r1: 20, r2: 22, header: false, totals: false })
  return { wb, data, other: wb.addSheet('Other') }
}

test('structured references find their cells', () => {
  const { wb, data, other } = workbook()
  /** The table is B3:E10 with a total row; formulas stand in F5 of its sheet unless a row is given. */
  const cases: [string, string, row?: number][] = [
    ['Sales[Q1]', 'C4:C9'],
    ['SALES[q1]', 'C4:C9'],
    ['Sales[]', 'B4:E9'],
    ['Sales[[Q 2]:[Region]]', 'B4:D9'],
    ["Sales[Note '[old']]", 'E4:E9'],
    ['Sales[#All]', 'B3:E10'],
    ['Sales[[#Headers],[Q1]]', 'C3'],
    ['Sales[[#Headers],[#Data],[Q1]]', 'C3:C9'],
    ['Sales[[#Data],[#Totals],[Q1]]', 'C4:C10'],
    ['Sales[[#Headers],[#Totals]]', 'B3:E10'],
    ['Sales[#Totals]', 'B10:E10'],
    ['Sales[@Q1]', 'C5'],
    ['Sales[@]', 'B5:E5'],
    ['Sales[@Q1]', '#VALUE!', 2],
    ['Sales[@Q1]', '#VALUE!', 9],
    ['Bare[]', 'B21:E23'],
    ['Bare[#Headers]', '#REF!'],
    ['Bare[#Totals]', '#REF!'],
    ['Sales[Q9]', '#REF!'],
    ['Sales[[Q1]:[Q9]]', '#REF!'],
    ['Sales[constructor]', '#REF!'],
    ['Gone[Q1]', '#REF!'],
    ['[Q1]', '#REF!'],
  ]
  for (const [formula, expected, row = 4] of cases) {
    const node = parse(formula)
    assert.ok(node.t === 'sref')
    const area = resolveSref(wb, node, data, row, 5)
    assert.equal(isErr(area) ? area.code : rangeToString(area.r1, area.c1, area.r2, area.c2), expected, formula)
    if (!isErr(area)) assert.equal(area.sheet, data)
  }
  const elsewhere = parse('Sales[@Q1]')
  assert.ok(elsewhere.t === 'sref')
  assert.equal(String(resolveSref(wb, elsewhere, other, 4, 5)), '#VALUE!')
})

test('a reference without a table name means the table around its cell', () => {
  const { data } = workbook()
  const tree = parse('[@Q1]*SUM(Sales[Q1])')
  const inside = bindImplicit(tree, data, 4, 2)
  assert.equal(print(inside), '[@Q1]*SUM(Sales[Q1])')
  assert.equal(printFile(inside), 'Sales[[#This Row],[Q1]]*SUM(Sales[Q1])')
  assert.equal(print(bindImplicit(tree, data, 30, 2)), '[@Q1]*SUM(Sales[Q1])')
  // What leaves its table still means it.
  assert.equal(print(bindImplicit(inside, data, 30, 2)), 'Sales[@Q1]*SUM(Sales[Q1])')
  const plain = parse('A1+SUM(B:B)')
  assert.equal(bindImplicit(plain, data, 4, 2), plain)
  assert.deepEqual([hasSref(tree), hasSref(plain)], [true, false])
})

test('the name of a table stands for its data, unless a name or variable is called the same', () => {
  const { wb, data } = workbook()
  const typed = (formula: string) => wb.setInput(data, 40, 20, formula).input
  assert.equal(typed('=ROWS(sales)+COUNT(Sales[Q1])'), '=ROWS(Sales)+COUNT(Sales[Q1])')
  assert.equal(typed('=LET(sales,2,sales*3)'), '=LET(sales,2,sales*3)')
  assert.equal(typed('=LET(n,Sales,ROWS(n))'), '=LET(n,Sales,ROWS(n))')
  wb.defineName('all', '=Sales')
  assert.equal(wb.getName('all', data)?.formula, 'Sales')
})

test('header values become different column names', () => {
  assert.deepEqual(uniqueColumnNames(['Sales', 'sales', null, 'Sales', 2024, true, ' ', 'sales2']), [
    'Sales',
    'sales2',
    'Column3',
    'Sales3',
    '2024',
    'true',
    'Column7',
    'sales22',
  ])
  const same = uniqueColumnNames(Array.from({ length: 16384 }, () => 'x'))
  assert.equal(same.at(-1), 'x16384')
})

test('a name that cannot be a table name is explained', () => {
  const cases: [string, RegExp | null][] = [
    ['Orders_2024.v2', null],
    ['\\x', null],
    ['', /^Enter a name/],
    ['a'.repeat(256), /up to 255/],
    ['My table', /must start with a letter/],
    ['2x', /must start with a letter/],
    ['XFD100', /cell address/],
    ['c7', /cell address/],
    ['R', /cell address/],
    ['r1c1', /cell address/],
  ]
  for (const [name, message] of cases) {
    const error = tableNameError(name)
    if (message) assert.match(error ?? '', message, name)
    else assert.equal(error, null, name)
  }
})
