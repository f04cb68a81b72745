import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Workbook } from '../../index.ts'
import type { CellValue } from '../../types.ts'
import { itemsOf, newPivot, type Pivot, type PivotResult, planPivot, writePivot } from './index.ts'
import { itemRows, type Meaning, ReportLines } from './report-lines.ts'

const FIELDS = ['Region', 'Channel', 'Year', 'Product']

function reports(): { wb: Workbook; lay: (fields: Partial<Pivot>) => { pivot: Pivot; result: PivotResult } } {
  const wb = new Workbook()
  const data = wb.sheets[0]!
  const rows: CellValue[][] = Array.from({ length: 60 }, (_, i) => [
    ['East', 'West', 'north', null][i % 4]!,
    ['Online', 'Shop', 'West'][(i * 7) % 3]!,
    2024 + (i % 2),
    `P${(i * 5) % 3}`,
    i,
  ])
  for (const [r, row] of [[...FIELDS, 'Sales'], ...rows].entries())
    for (const [c, value] of row.entries()) wb.setValue(data, r, c, value)
  const sheet = wb.addSheet('Report')
  const src = { s: data.uid, r1: 0, c1: 0, r2: rows.length, c2: FIELDS.length }
  return {
    wb,
    lay(fields) {
      const pivot = newPivot(wb, src, { r: 2, c: 1 }, fields)
      sheet.pivots = [pivot]
      const plan = planPivot(sheet, pivot)
      wb.batch(() => writePivot(plan))
      return { pivot, result: plan.result as PivotResult }
    },
  }
}

test('the cells of a report say by their headings and labels what they sum up', () => {
  const { wb, lay } = reports()
  const sheet = wb.getSheet('Report')!
  const axes = [[], ['Region'], ['Region', 'Channel'], ['Year', 'Product', 'Region']]
  const values = [{ f: 'Sales' }, { f: 'Sales', fn: 'count' }]
  let count = 0
  for (const rows of axes) {
    for (const cols of [[], ['Year'], ['Channel', 'Product']]) {
      if (cols.some(field => rows.includes(field))) continue
      for (let n = 0; n < 16; n++) {
        const options = {
          ...{ layout: n % 2 ? ('tabular' as const) : ('compact' as const), subtotals: n % 4 < 2 },
          ...{
            grandRows: n % 8 < 4,
            grandCols: n % 3 > 0,
            filters: n % 5 ? [] : ['Gone'],
            vals: values.slice(0, 1 + (n >> 3)),
          },
          ...(n % 6 === 1 && { folded: { Region: ['East'], Channel: ['shop'] } }),
          ...(n % 7 === 1 && { labels: { Region: { West: 'The west' }, Year: { 2024: 'First' } } }),
        }
        const { pivot, result } = lay({ rows, cols, ...options })
        const lines = new ReportLines(sheet, pivot)
        const { first, last } = lines.rows
        assert.deepEqual(itemRows(sheet, pivot), rows.length > 0 ? { r1: first, r2: last } : null)
        const labels = new Map(
          [...rows, ...cols].flatMap(field =>
            itemsOf(result.src, result.src.fields.indexOf(field)).items.map(({ key, label }) => [
              `${field} ${key}`,
              label,
            ]),
          ),
        )
        for (const cell of result.cells) {
          const [r, c] = [pivot.anchor.r + cell.r, pivot.anchor.c + cell.c]
          const hit = result.hitAt(cell.r, cell.c)
          const meaning = lines.meaningAt(r, c)
          const where = JSON.stringify([rows, cols, options, r, c, cell, meaning])
          if (cell.v === null || cell.v === '') continue
          assert.ok(meaning, where)
          if (!hit) {
            const at = lines.placeOf(meaning)
            // The same caption may stand for itself twice.
            assert.equal(at && sheet.getValue(at.r, at.c), cell.v, where)
            continue
          }
          count++
          const items = [...hit.rp.map((key, i) => [rows[i], key]), ...hit.cp.map((key, i) => [cols[i], key])]
          const of = items.map(([field, key]) => [field, labels.get(`${field} ${key}`)])
          assert.deepEqual((meaning as Extract<Meaning, { value: string }>).of, of, where)
          assert.deepEqual(lines.placeOf(meaning), { r, c }, where)
        }
      }
    }
  }
  assert.ok(count > 1000)
})
