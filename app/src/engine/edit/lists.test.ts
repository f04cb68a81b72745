import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Matrix } from '../core/index.ts'
import { Workbook } from '../index.ts'
import type { Sheet } from '../workbook/sheet.ts'
import { columnValues } from './filter/column-values.ts'
import { detectHeader, listAt, listBottom, recordsAt } from './lists.ts'
import { sortedRows } from './sort/order.ts'

/** A sheet with rows of inputs from A1 on, fields separated by "|"; those in stars are bold. */
function sheetOf(rows: readonly string[]): Sheet {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  for (const [r, row] of rows.entries()) {
    for (const [c, field] of row.split('|').entries()) {
      const input = field.replaceAll('*', '')
      if (input !== '') wb.setInput(sheet, r, c, input)
      if (input !== field) wb.setStyle(sheet, r, c, { bold: true })
    }
  }
  return sheet
}

test('a list has headers when a column says so and none speaks against it', () => {
  const cases: [rows: string[], hasHeaders: boolean][] = [
    [['Item|Price', 'Pen|2'], true],
    [['Pen|2.5', 'Ink|12'], false],
    [['Name|City', 'Ann|Rome'], false],
    [['*Name*|*City*', 'Ann|Rome'], true],
    [['Region|2023|2024', 'North|150|170'], true],
    [['Region|1/1/2024|2/1/2024', 'North|150|170'], true],
    [['Ann|1/1/2024|x', 'Bob|2/1/2024|'], false],
    [['*1*|*2*', '5|7'], true],
    [['Item|Price'], false],
  ]
  for (const [rows, hasHeaders] of cases) {
    const columns = rows[0]!.split('|').length
    const area = { r1: 0, c1: 0, r2: rows.length - 1, c2: columns - 1 }
    assert.equal(detectHeader(sheetOf(rows), area), hasHeaders, rows.join(' / '))
  }
})

test('titles above the headers and totals below the records are no part of a list', () => {
  const cases: [rows: string[], first: number, last: number][] = [
    [['Item|Price', 'Pen|2', 'Ink|3', 'Total|=SUM(B2:B3)'], 0, 2],
    [['Item|Price', 'Pen|2', 'Ink|3', '|=B2+B3', '|=AVERAGE(B2:B3)'], 0, 2],
    [['Sales', 'in May', 'Item|Price', 'Pen|2', 'Ink|3'], 2, 4],
    [['Sales', 'Ann|Rome', 'Bob|Oslo'], 0, 2],
    [['No|Item', '1|Pen', '=MAX(A$1:A2)+1|Ink', '=MAX(A$1:A3)+1|Cup', '=MAX(A$1:A4)+1|Pot'], 0, 4],
    [['Item|In|Sum', 'Pen|2|=SUM(B$2:B2)', 'Ink|3|=SUM(B$2:B3)'], 0, 2],
  ]
  for (const [rows, first, last] of cases) {
    const list = listAt(sheetOf(rows), 1, 0)!
    assert.deepEqual([list.r1, list.r2], [first, last], rows.join(' / '))
  }
})

test('what adds records up leaves out a total that is only typed', () => {
  const sheet = sheetOf(['Item|Price', 'Pen|2', 'Ink|3', 'Grand total|5'])
  assert.deepEqual([listAt(sheet, 1, 0)?.r2, recordsAt(sheet, 1, 0)?.r2], [3, 2])
})

test('a list grows with its records, not over a total', () => {
  const sheet = sheetOf(['Item|Price', 'Pen|2', 'Ink|3', 'Cup|4', 'Total|=SUM(Prices)'])
  sheet.wb.defineName('Prices', '=$B$2:$B$4')
  assert.equal(listBottom(sheet, { r1: 0, c1: 0, r2: 2, c2: 1 }), 3)
  assert.equal(listBottom(sheet, { r1: 0, c1: 0, r2: 4, c2: 1 }), 4)
})

test('commands, formulas and filters put words in one order', () => {
  const goods = 'Äpfel Birnen Butter Käse Nüsse Öl Orangen Pfirsich Übersee-Tee Wein Zander'.split(' ')
  const sheet = sheetOf(['Goods|Price', ...goods.map((name, i) => `${name}|${i}`).toSorted()])
  const { wb } = sheet
  const rows = goods.map((_, i) => i + 1)
  const sorted = sortedRows(sheet, rows, [{ col: 0 }], false)
  assert.deepEqual(
    sorted.map(r => sheet.getValue(r, 0)),
    goods,
  )
  const list = { r1: 0, c1: 0, r2: goods.length, c2: 1 }
  wb.batch(() =>
    sorted
      .map(r => sheet.getValue(r, 1))
      .forEach((price, i) => {
        wb.setValue(sheet, i + 1, 0, goods[i]!)
        wb.setValue(sheet, i + 1, 1, price)
      }),
  )
  const valueFor = (formula: string): unknown => {
    const { result } = wb.setInput(sheet, 0, 5, formula)
    return result instanceof Matrix ? result.flat() : result
  }
  assert.deepEqual(
    goods.map(name => valueFor(`=VLOOKUP("${name}",A2:B12,2)`)),
    goods.map((_, i) => i),
  )
  const shuffled = goods.toSorted().toReversed()
  wb.batch(() => shuffled.forEach((name, i) => void wb.setValue(sheet, i + 1, 0, name)))
  assert.deepEqual(valueFor('=SORT(A2:A12)'), goods)
  assert.deepEqual(valueFor('=SORTBY(A2:A12,A2:A12,-1)'), goods.toReversed())
  assert.deepEqual(valueFor('=TAKE(GROUPBY(A2:A12,B2:B12,SUM,0,0),,1)'), goods)
  assert.deepEqual(valueFor('=COUNTIF(A2:A12,"<Orangen")'), 6)
  assert.deepEqual(valueFor('=AND("Öl"<"Orangen","Öl">"OK","Ol"<>"Öl")'), true)
  assert.deepEqual(columnValues(sheet, { ...list, criteria: {} }, 0).texts, goods)
})
