// Tools for lists and models: subtotals cost what the list holds, and a data table only what its formulas read.

import { findInsights } from '../app/src/engine/analysis/insights/index.ts'
import { fillDataTable } from '../app/src/engine/analysis/what-if/data-tables.ts'
import { pivotSource } from '../app/src/engine/data/pivot/index.ts'
import { addSubtotals } from '../app/src/engine/edit/lists/subtotals.ts'
import { Workbook } from '../app/src/engine/index.ts'
import type { Sheet } from '../app/src/engine/workbook/sheet.ts'
import { expect, time } from './measure.ts'

/** Records of this many teams, four for each. */
function teams(count: number): Sheet {
  const sheet = new Workbook().sheets[0]!
  sheet.wb.batch(() => {
    sheet.wb.setValue(sheet, 0, 0, 'Team')
    sheet.wb.setValue(sheet, 0, 1, 'Points')
    for (let r = 1; r <= count * 4; r++) {
      sheet.wb.setValue(sheet, r, 0, `Team ${Math.ceil(r / 4)}`)
      sheet.wb.setValue(sheet, r, 1, r % 97)
    }
  })
  return sheet
}
const subtotal = (sheet: Sheet): void => {
  const list = { r1: 0, c1: 0, r2: sheet.usedBounds().r2, c2: 1 }
  sheet.wb.batch(() => addSubtotals(sheet, list, { by: 0, fn: 'sum', columns: [1], replace: true }))
}
const subtotals = (groups: number): number => time(subtotal, () => teams(groups))
subtotals(5000)
expect('subtotals over 5,000 groups, against 2,500', subtotals(5000) / subtotals(2500), 2.5)

const look = (sheet: Sheet): void => {
  const src = { s: sheet.uid, r1: 0, c1: 0, r2: sheet.usedBounds().r2, c2: 1 }
  findInsights(pivotSource(sheet.wb, { src })!)
}
const looks = (groups: number): number => time(look, () => teams(groups))
looks(20_000)
expect('what stands out in 80,000 records, against 40,000', looks(20_000) / looks(10_000), 2.8)

/** A formula over two cells with a table of 20 × 20 around it, and formulas that it has nothing to do with. */
function model(others: number): Sheet {
  const sheet = new Workbook().sheets[0]!
  const { wb } = sheet
  wb.batch(() => {
    for (const [r, input] of ['0.05', '120', '90000'].entries()) wb.setInput(sheet, r, 0, input)
    wb.setInput(sheet, 4, 0, '=PMT(A1/12,A2,A3)')
    for (let i = 1; i <= 20; i++) {
      wb.setValue(sheet, 4, i, 12 * i)
      wb.setValue(sheet, 4 + i, 0, i / 200)
    }
    for (let i = 0; i < others; i++) wb.setInput(sheet, i, 30, `=${i}*AC1+1`)
  })
  return sheet
}
const table = { r1: 4, c1: 0, r2: 24, c2: 20, row: { r: 1, c: 0 }, col: { r: 0, c: 0 } }
const fills = (others: number): number => {
  const sheet = model(others)
  const fill = (): void => {
    for (let i = 0; i < 50; i++) fillDataTable(sheet, table)
  }
  fill()
  return time(fill)
}
const alone = fills(0)
expect('a data table beside 100,000 formulas, against alone', fills(100_000) / alone, 1.5)
