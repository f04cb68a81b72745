import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Workbook } from '../../index.ts'
import { sortedRows } from '../sort/order.ts'
import { advancedRows } from './advanced.ts'

const LIST = [
  ['Name', 'City', 'Amount', 'Due'],
  ['Ona', 'Ilion', '500', '12/30/2025'],
  ['Per', 'Ilion North', '90', '1/2/2026'],
  ['Ula', 'ilion', '', '2/1/2026'],
  ['Tor', 'Bonn', '1200', '11/5/2025'],
  ['Ona', 'ILION', '500', '12/30/2025'],
  ['Mia', '', 'n/a', '3/9/2026'],
]

/** The names that criteria leave, from a second sheet. */
function found(criteria: string[][] | null, unique = false): string {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const other = wb.addSheet('Criteria')
  for (const [r, row] of LIST.entries()) for (const [c, text] of row.entries()) wb.setInput(sheet, r, c, text)
  for (const [r, row] of (criteria ?? []).entries())
    for (const [c, text] of row.entries()) wb.setInput(other, r, c, text)
  const area = criteria && { sheet: other, r1: 0, c1: 0, r2: criteria.length - 1, c2: criteria[0]!.length - 1 }
  const rows = advancedRows({ sheet, r1: 0, c1: 0, r2: 6, c2: 3 }, area, unique)
  return rows.map(r => LIST[r]![0]).join(' ')
}

test('letters with a second small form are the same in criteria, among unique records and in an order', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const cells = ['ΔΡΟΜΟΣ', 'οδός', 'ΟΔΌΣ', 'Straße', 'οδόΣ']
  for (const [r, text] of cells.entries()) wb.setInput(sheet, r, 0, text)
  wb.setInput(sheet, 0, 2, 'δρομος')
  wb.setInput(sheet, 1, 2, 'ΟΔΌΣ')
  const list = { sheet, r1: 0, c1: 0, r2: 4, c2: 0 }
  assert.deepEqual(advancedRows(list, { sheet, r1: 0, c1: 2, r2: 1, c2: 2 }, false), [1, 2, 4])
  assert.deepEqual(advancedRows(list, null, true), [1, 3])
  assert.deepEqual(sortedRows(sheet, [1, 2, 3, 4], [{ col: 0, list: ['STRAßE', 'Οδός'] }], false), [3, 1, 2, 4])
})

test('criteria choose records by texts, numbers, dates and blanks', () => {
  const cases: [criteria: string[][], names: string][] = [
    [[[' city '], ['Ilion']], 'Ona Per Ula Ona'],
    [[['City'], ["'=Ilion"]], 'Ona Ula Ona'],
    [[['City'], ['<>Ilion']], 'Per Tor Mia'],
    [[['City'], ["'="]], 'Mia'],
    [[['City'], ['<>']], 'Ona Per Ula Tor Ona'],
    [[['City'], ['>C']], 'Ona Per Ula Ona'],
    [[['City'], ['~*']], ''],
    [[['Amount'], ['<500']], 'Per'],
    [[['Amount'], ['>5e2']], 'Tor'],
    [[['Amount'], ['500']], 'Ona Ona'],
    [[['Amount'], ['=500*1.1/1.1']], 'Ona Ona'],
    [[['Due'], ['>=1/1/2026']], 'Per Ula Mia'],
    [
      [
        ['Amount', 'Amount'],
        ['>=90', '<=500'],
      ],
      'Ona Per Ona',
    ],
    [
      [
        ['City', 'Amount'],
        ['Ilion', '>90'],
        ['Bonn', ''],
        ['', ''],
      ],
      'Ona Tor Ona',
    ],
    [[[''], ['=OR(Sheet1!B2="Bonn",Sheet1!D2>DATE(2026,3,1))']], 'Tor Mia'],
  ]
  for (const [criteria, names] of cases) assert.equal(found(criteria), names, JSON.stringify(criteria))
  assert.equal(found(null, true), 'Ona Per Ula Tor Mia')
})

test('a column that the list does not have is an error, and never passed over', () => {
  assert.throws(() => found([['Town'], ['Ilion']]), { message: 'The list has no column named "Town".' })
  assert.throws(() => found([['Town'], ['=1+1']]), /no column named "Town"/)
})
