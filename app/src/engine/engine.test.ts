// A workbook's life without a window, through the front door alone.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { ERR, type Sheet, Workbook } from './index.ts'

const fill = (wb: Workbook, sheet: Sheet, rows: (string | number | null)[][], top = 0, left = 0): void =>
  wb.batch(() => {
    rows.forEach((row, r) => {
      row.forEach((text, c) => {
        if (text !== null) wb.setInput(sheet, top + r, left + c, text)
      })
    })
  })
const column = (sheet: Sheet, c: number, r1: number, r2: number): unknown[] =>
  Array.from({ length: r2 - r1 + 1 }, (_, i) => sheet.getValue(r1 + i, c))

test('a workbook is built, edited, cut through, saved and restored with every value right', () => {
  const wb = new Workbook()
  const sales = wb.sheets[0]!
  wb.renameSheet(sales, 'Sales')
  const summary = wb.addSheet('Summary')
  const notes = wb.addSheet('Notes')
  fill(wb, sales, [
    ['Region', 'Units', 'Price', 'Amount'],
    ['North', 10, 2.5, '=[@Units]*[@Price]'],
    ['South', 20, 1.5, '=[@Units]*[@Price]'],
    ['East', 5, 4, '=[@Units]*[@Price]'],
  ])
  wb.addTable(sales, { r1: 0, c1: 0, r2: 3, c2: 3 }, { name: 'Orders' })
  fill(wb, sales, [['=[@Units]*[@Price]'], ['=[@Units]*[@Price]'], ['=[@Units]*[@Price]']], 1, 3)
  wb.defineName('TaxRate', '=0.1')
  wb.defineName('Gross', '=SUM(Orders[Amount])*(1+TaxRate)')
  fill(wb, summary, [
    ['=SUM(Orders[Amount])'],
    ['=Gross'],
    ['=SORT(Orders[Region])'],
    [null],
    [null],
    ['=SUM(A3#)+COUNTA(A3#)'],
    ['=Sales!B3*2'],
    ['=SUM(Sales!B2:B4)'],
  ])
  fill(wb, notes, [['=B1+1', '=A1+1'], ['5%'], ['3/14/2024'], ["'007"], ['=Summary!A1']])

  const check = (book: Workbook): void => {
    const [first, second, third] = book.sheets as [Sheet, Sheet, Sheet]
    assert.deepEqual(column(first, 3, 1, 3), [25, 30, 20])
    assert.deepEqual(column(second, 0, 0, 7), [75, 82.5, 'East', 'North', 'South', 3, 40, 35])
    assert.deepEqual(column(third, 0, 0, 4), [0, 0.05, 45365, '007', 75])
    assert.equal(third.getStyle(2, 0).numFmt, 'm/d/yyyy')
  }
  check(wb)
  check(Workbook.deserialize(JSON.parse(JSON.stringify(wb.serialize()))))

  // Two rows through the table, one above it, and a new order in the gap.
  wb.insertRows(sales, 2, 2)
  wb.insertRows(sales, 0, 1)
  fill(wb, sales, [['West', 1, 10, '=[@Units]*[@Price]']], 3, 0)
  assert.equal(summary.getCell(6, 0)!.input, '=Sales!B6*2')
  assert.equal(summary.getCell(7, 0)!.input, '=SUM(Sales!B3:B7)')
  assert.deepEqual(column(summary, 0, 0, 1), [85, 85 * 1.1])
  // The longer list of regions, its blank row included, finds no room above the formula below it.
  assert.deepEqual([summary.getValue(2, 0), summary.getValue(5, 0)], [ERR.SPILL, ERR.REF])

  wb.deleteRows(sales, 3, 2)
  wb.deleteRows(sales, 0, 1)
  check(wb)
  const restored = Workbook.deserialize(JSON.parse(JSON.stringify(wb.serialize())))
  check(restored)
  assert.deepEqual(restored.serialize(), wb.serialize())
})
