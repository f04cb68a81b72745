import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Workbook } from '../../index.ts'
import type { CellValue } from '../../types.ts'
import { type FieldUse, pivotSource, recommendedPivots, recommendedTitle } from './index.ts'

/** The titles of what is recommended for a list with these columns, each a function of the record. */
function titles(
  columns: { [field: string]: (i: number) => CellValue },
  records = 40,
  useOf?: (at: number) => FieldUse,
): string[] {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  for (const [c, [field, value]] of Object.entries(columns).entries()) {
    wb.setValue(sheet, 0, c, field)
    for (let i = 0; i < records; i++) wb.setValue(sheet, i + 1, c, value(i))
    if (field === 'Date') wb.setStyle(sheet, 1, c, { numFmt: 'm/d/yyyy' })
  }
  const r = { s: sheet.uid, r1: 0, c1: 0, r2: records, c2: Object.keys(columns).length - 1 }
  return recommendedPivots(pivotSource(wb, { src: r })!, useOf).map(recommendedTitle)
}

test('summaries suit the fields of a list', () => {
  const list = {
    Product: (i: number) => `P${i % 10}`,
    Region: (i: number) => `R${i % 4}`,
    Date: (i: number) => 45_000 + i,
    Amount: (i: number) => i,
    Qty: (i: number) => i % 3,
    Same: () => 'x',
  }
  assert.deepEqual(titles(list), [
    'Sum of Amount by Region',
    'Sum of Qty by Region',
    'Sum of Amount by Product',
    'Sum of Qty by Product',
    'Sum of Amount by Date',
    'Sum of Amount by Region and Product',
    'Count of Region, Share by Region',
    'Count of Product, Share by Product',
  ])
  assert.deepEqual(titles({ A: i => i, B: i => i }), ['Sum of A'])
  // Numbers that only name something have no sum, unless there are no others.
  const numbers = (...uses: FieldUse[]) => titles({ Order: i => i, Amount: i => i }, 40, at => uses[at]!)
  assert.deepEqual([numbers(null, 'sum'), numbers(null, null)], [['Sum of Amount'], ['Sum of Order']])
  assert.deepEqual(titles({ Name: i => `n${i}`, Kind: i => (i % 2 ? 'a' : 'A') }, 100), [])
})

test('answers and codes are counted and averaged, never added up', () => {
  const answers = { Q1: (i: number) => 1 + ((i * 7) % 5), Q2: (i: number) => 1 + ((i * 3) % 5) }
  const uses: FieldUse[] = ['groups', 'answers', 'answers', 'average']
  const all = titles({ Gender: i => (i % 9 ? 1 + (i % 2) : 9), ...answers, Age: i => 18 + i }, 60, at => uses[at]!)
  assert.deepEqual(all, [
    'Count of Q1, Share by Q1',
    'Count of Q2, Share by Q2',
    'Average of Q1, Average of Q2 by Gender',
    'Share of Q1 by Q1 and Gender',
    'Average of Age by Gender',
    'Count of Gender, Share by Gender',
  ])
})
