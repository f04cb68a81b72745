import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Workbook } from '../../../index.ts'
import type { DrawingObject } from '../../records.ts'
import { payloadOf } from '../payload.ts'
import { legendLabel } from './draw.ts'
import { matchRegions } from './names.ts'
import { mapRows } from './values.ts'

test('maps know countries and states by the names that people use', () => {
  const cases: [names: string[], region: string, found: string[], unmatched?: string[], missing?: string[]][] = [
    [['NY', 'ca', ' Texas '], 'us', ['New York', 'California', 'Texas']],
    [['DE', 'FR', 'IT'], 'world', ['Germany', 'France', 'Italy']],
    [['AL', 'CA', 'DE'], 'us', ['Alabama', 'California', 'Delaware']],
    [['Georgia', 'Armenia'], 'world', ['Georgia', 'Armenia']],
    [['Congo, Dem. Rep.', 'Korea (the Republic of)'], 'world', ['Dem. Rep. Congo', 'South Korea']],
    [['Cote d’Ivoire', 'U.K.', 'Türkiye'], 'world', ["Côte d'Ivoire", 'United Kingdom', 'Turkey']],
    [['France', 'Malta', 'Atlantis'], 'world', ['France'], ['Malta', 'Atlantis'], ['Malta']],
  ]
  for (const [names, region, found, unmatched = [], missing = []] of cases) {
    const match = matchRegions(names.map((name, i) => [name, i]))
    assert.deepEqual([match.region, [...match.data.keys()]], [region, found])
    assert.deepEqual([match.unmatched, match.missing], [unmatched, missing])
  }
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

test('numbers beside a map are short', () => {
  assert.deepEqual([1234567, 2500, 999.999, 12.5].map(legendLabel), ['1.2M', '2.5K', '1000', '12.5'])
})
