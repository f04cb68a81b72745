import assert from 'node:assert/strict'
import { test } from 'node:test'
import { validName } from '../../../engine/workbook/names.ts'
import { appWithRows } from '../../testing/sheet-fixture.ts'
import { labelledEdges } from './create.ts'
import { nameFromLabel } from './labels.ts'

test('every label gives a name that formulas can use', () => {
  const labels = ['g', 'ρ', 'T1', 'R', 'c', 'h', 'μ', 'Δp', 'V max', 'λ_1', '0.05', 'R1C1', 'true', 'Net sales']
  assert.deepEqual(
    labels.map(nameFromLabel).filter(name => !validName(name)),
    [],
  )
  assert.deepEqual(['T1', 'R', 'c', 'V max'].map(nameFromLabel), ['T1_', 'R_', 'c_', 'V_max'])
})

test('labels are looked for where texts stand beside values', () => {
  const cases: [rows: string[], edges: string][] = [
    [['Growth|0.05', 'Rate|0.19'], 'left'],
    [['Jan|Feb', '1|2', '3|4'], 'top'],
    [['|Jan|Feb', 'North|1|2', 'South|3|4'], 'top left'],
    [['1|2', '3|4', 'Jan|Feb'], 'bottom'],
    [['1|Growth', '2|Rate'], 'right'],
    [['Growth|0.05'], 'left'],
    [['Name|Town', 'Ann|Ilion'], 'top'],
    [['1|2', '3|4'], 'top'],
  ]
  for (const [rows, expected] of cases) {
    const { sheet } = appWithRows(...rows)
    const range = { r1: 0, c1: 0, r2: rows.length - 1, c2: rows[0]!.split('|').length - 1 }
    const edges = Object.entries(labelledEdges(sheet, range)).filter(([, isTicked]) => isTicked)
    assert.equal(edges.map(([edge]) => edge).join(' '), expected, rows.join(' / '))
  }
})
