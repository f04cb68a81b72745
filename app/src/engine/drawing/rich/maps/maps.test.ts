import assert from 'node:assert/strict'
import { test } from 'node:test'
import { moveBlock, shiftCells } from '../../../edit/blocks/index.ts'
import { Workbook } from '../../../index.ts'
import { noteRewrites, revertRewrites } from '../../../snapshot/rewritten.ts'
import type { FormulaChange } from '../../../workbook/workbook.ts'
import type { DrawingObject } from '../../records.ts'
import { payloadOf } from '../payload.ts'
import { legendLabel } from './draw.ts'
import { mapRows } from './map-values.ts'
import { matchRegions } from './region-names.ts'

test('maps know countries and states by the names that people use', () => {
  const cases: [names: string[], region: string, found: string[], unmatched?: string[], missing?: string[]][] = [
    [['NY', 'ca', ' Texas '], 'us', ['New York', 'California', 'Texas']],
    [['DE', 'FR', 'IT'], 'world', ['Germany', 'France', 'Italy']],
    [['AL', 'CA', 'DE'], 'us', ['Alabama', 'California', 'Delaware']],
    [['Georgia', 'Armenia'], 'world', ['Georgia', 'Armenia']],
    [['Congo, Dem. Rep.', 'Korea (the Republic of)'], 'world', ['Dem. Rep. Congo', 'South Korea']],
    [['Cote d’Ivoire', 'U.K.', 'Türkiye'], 'world', ["Côte d'Ivoire", 'United Kingdom', 'Turkey']],
    [['France', 'Malta', 'Atlantis'], 'world', ['France'], ['Malta', 'Atlantis'], ['Malta']],
    [
      ['Republic of Korea', 'S. Korea, ', 'Kingdom of Spain', 'Russian Fed.'],
      'world',
      ['South Korea', 'Spain', 'Russia'],
    ],
    [
      ['Republic of China', 'Somalia, Fed. Rep.', 'Hong Kong SAR, China'],
      'world',
      ['Taiwan', 'Somalia'],
      ['Hong Kong SAR, China'],
      ['Hong Kong SAR, China'],
    ],
    [
      ['New York State', 'N. Carolina', 'W.Va.', 'Calif.'],
      'us',
      ['New York', 'North Carolina', 'West Virginia', 'California'],
    ],
  ]
  for (const [names, region, found, unmatched = [], missing = []] of cases) {
    const match = matchRegions(names.map((name, i) => [name, i]))
    assert.deepEqual([match.region, [...match.data.keys()]], [region, found])
    assert.deepEqual([match.unmatched, match.missing], [unmatched, missing])
  }
})

test('names that a list repeats are told', () => {
  const { data, repeated } = matchRegions([
    ['Spain', 1],
    ['España', 2],
    ['ES', 3],
    ['Kingdom of Spain', 4],
    ['France', 5],
  ])
  assert.deepEqual(
    [repeated, [...data]],
    [
      ['Spain'],
      [
        ['Spain', 4],
        ['France', 5],
      ],
    ],
  )
})

test('a map shows what a filter leaves of its list, and stays the map of the whole list', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  for (const [r, row] of ['Georgia|1', 'Ohio|2', 'Georgia|3', 'Texas|4'].entries()) {
    for (const [c, text] of row.split('|').entries()) wb.setInput(sheet, r, c, text)
  }
  for (const r of [1, 2, 3]) sheet.filteredRows.add(r)
  const { region, data, repeated } = matchRegions(mapRows(sheet, 'A1:B4'))
  assert.deepEqual([region, [...data], repeated], ['us', [['Georgia', 1]], []])
})

test('a map follows its cells, and the map of a copied sheet those of the copy', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  sheet.name = "Ann's"
  wb.setInput(sheet, 1, 0, 'France')
  wb.setInput(sheet, 1, 1, '5')
  const rich = { type: 'map', data: { ref: "'Ann''s'!A2:B1048576", title: '' } }
  sheet.objects = [{ id: 'm', kind: 'pic', src: '', rich, anchor: { r: 0, c: 3, dx: 0, dy: 0 }, w: 9, h: 9 }] as never
  const shown = (objects: unknown): unknown => {
    const payload = payloadOf((objects as DrawingObject[])[0]!)
    return payload?.type === 'map' && [payload.data.ref, mapRows(sheet, payload.data.ref)]
  }
  assert.deepEqual(shown(sheet.objects), ["'Ann''s'!A2:B1048576", [['France', 5]]])
  wb.renameSheet(sheet, 'Sales')
  wb.insertRows(sheet, 0, 2)
  assert.deepEqual(shown(sheet.objects), ["'Sales'!A4:B1048576", [['France', 5]]])
  const copy = wb.copySheet(sheet)
  assert.deepEqual(shown(copy.objects), ["'Sales (2)'!A4:B1048576", [['France', 5]]])
})

test('a map on another sheet follows cells that move on their own, and comes back with them', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const other = wb.addSheet('Map')
  const rich = { type: 'map', data: { ref: `'${sheet.name}'!A2:B5`, title: '' } }
  other.objects = [{ id: 'm', kind: 'pic', src: '', rich, anchor: { r: 3, c: 3, dx: 0, dy: 0 }, w: 9, h: 9 }] as never
  const place = (): unknown => {
    const payload = payloadOf(other.objects[0]!)
    return payload?.type === 'map' && payload.data.ref.split('!')[1]
  }
  const notes: FormulaChange[] = []
  noteRewrites(wb, notes, () => moveBlock(sheet, { r1: 0, c1: 0, r2: 4, c2: 1 }, sheet, { r: 10, c: 2 }))
  assert.equal(place(), 'C12:D15')
  revertRewrites(wb, notes)
  assert.equal(place(), 'A2:B5')
  moveBlock(sheet, { r1: 0, c1: 0, r2: 3, c2: 1 }, sheet, { r: 10, c: 2 })
  assert.equal(place(), 'A2:B5', 'a part of its cells does not take it along')
  shiftCells(sheet, { r1: 0, c1: 0, r2: 2, c2: 1 }, 'down', true)
  assert.equal(place(), 'A5:B8')
})

test('numbers beside a map are short', () => {
  assert.deepEqual([1234567, 2500, 999.999, 12.5].map(legendLabel), ['1.2M', '2.5K', '1000', '12.5'])
})
