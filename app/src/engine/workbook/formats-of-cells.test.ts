import assert from 'node:assert/strict'
import { test } from 'node:test'
import { growsEvenly } from '../../../../bench/measure.ts'
import { formatsOfCells, recordsFormat } from './formats-of-cells.ts'
import type { Sheet } from './sheet.ts'
import { Workbook } from './workbook.ts'

/** A sheet with a column of whole amounts. */
function amounts(count: number): Sheet {
  const wb = new Workbook()
  const sheet = wb.addSheet()
  for (let r = 0; r < count; r++) {
    wb.setValue(sheet, r, 0, r)
    wb.setStyle(sheet, r, 0, { numFmt: '$#,##0' })
  }
  return sheet
}

test('the status bar is as quick with amounts that are selected one by one in a long list as in a short one', () => {
  const lists = new Map([32_000, 1000].map(count => [count, amounts(count)]))
  const lookAtEach = (count: number): void => {
    const sheet = lists.get(count)!
    for (let r = 0; r < count; r++) formatsOfCells({ sheet, r1: r, c1: 0, r2: r, c2: 0 })
  }
  assert.ok(growsEvenly(lookAtEach, 32_000))
})

test('numbers such as 1,000 get the decimals of others in their column, and none of texts such as "3.10"', () => {
  const cases = [
    ["'3.10", '#,##0'],
    ['3.10', '#,##0.00'],
  ] as const
  for (const [input, format] of cases) {
    const wb = new Workbook()
    const sheet = wb.addSheet()
    for (const [r, typed] of ['1,000', '7', input].entries()) wb.setInput(sheet, r, 0, typed)
    assert.equal(recordsFormat(sheet, 0, 2, 0), format, input)
  }
})
