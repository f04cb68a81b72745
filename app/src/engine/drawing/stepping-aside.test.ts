import assert from 'node:assert/strict'
import { test } from 'node:test'
import { absRange, addr, parseArea } from '../core/index.ts'
import { Workbook } from '../index.ts'
import type { DrawingObject } from './records.ts'
import { stepAside } from './stepping-aside.ts'

/**
 * A report at A1:C10 grows; cells are 64 by 20 pixels. Charts, labels and pictures are given by the cells that they
 * cover.
 */
test('drawings make room for a report that grows, keep their order and cover nothing else', () => {
  const cases: [
    what: string,
    grown: string,
    drawn: Record<string, string>,
    filled: string[],
    expected: Record<string, string>,
  ][] = [
    ['one that is not reached stays', 'A1:C12', { chart: 'A14:E20' }, [], { chart: 'A14' }],
    ['below stays below', 'A1:C12', { chart: 'A12:E20' }, [], { chart: 'A14' }],
    ['beside stays beside', 'A1:D10', { slicer: 'D1:F9' }, [], { slicer: 'E1' }],
    ['the next one goes along', 'A1:C12', { chart: 'A12:E20', pie: 'A22:E30' }, [], { chart: 'A14', pie: 'A24' }],
    ['one with room before it stays', 'A1:C12', { chart: 'A12:E20', pie: 'A40:E50' }, [], { chart: 'A14', pie: 'A40' }],
    [
      'a label stays on its chart',
      'A1:C12',
      { chart: 'A12:E20', shape: 'D15:D15' },
      [],
      { chart: 'A14', shape: 'D17' },
    ],
    [
      'a panel below everything stays',
      'A1:C12',
      { shape: 'A1:P50', chart: 'A12:E20' },
      [],
      { shape: 'A1', chart: 'A14' },
    ],
    ['over no other list', 'A1:C12', { chart: 'A12:E20' }, ['A22:C30'], { chart: 'A32' }],
    ['nor far away', 'A1:C12', { chart: 'A12:E20' }, ['A22:C900'], { chart: 'D12' }],
    [
      'photos of a list stay',
      'A1:C12',
      { chart: 'A12:E20', pic: 'D22:D22' },
      ['A22:C30'],
      { chart: 'A32', pic: 'D22' },
    ],
  ]
  for (const [what, grown, drawn, filled, expected] of cases) {
    const wb = new Workbook()
    const sheet = wb.sheets[0]!
    for (const text of [grown, ...filled]) {
      const { r1, c1, r2, c2 } = parseArea(text)!
      for (let r = r1; r <= r2; r++) for (let c = c1; c <= c2; c++) wb.setValue(sheet, r, c, 1)
    }
    for (const [id, text] of Object.entries(drawn)) {
      const { r1, c1, r2, c2 } = parseArea(text)!
      const place = { anchor: { r: r1, c: c1, dx: 0, dy: 0 }, w: (c2 - c1 + 1) * 64, h: (r2 - r1 + 1) * 20 }
      if (id === 'chart' || id === 'pie') sheet.charts.push({ id, type: 'line', series: [], ...place })
      else sheet.objects.push({ id, kind: id, ...place } as DrawingObject)
    }
    stepAside(sheet, [parseArea('A1:C10')!], [parseArea(grown)!])
    const places = [...sheet.charts, ...(sheet.objects as DrawingObject[])].map(({ id, anchor }) => [
      id,
      addr(anchor.r, anchor.c),
    ])
    assert.deepEqual(Object.fromEntries(places), expected, what)
  }
})

test('print areas around a report go on to its end and to what made room', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const printed = (text: string, grown: string): string => {
    const place = { anchor: { r: 11, c: 0, dx: 0, dy: 0 }, w: 320, h: 180 }
    sheet.charts = [{ id: 'chart', type: 'line', series: [], ...place }]
    sheet.printArea = parseArea(text)!
    stepAside(sheet, [parseArea('A1:C10')!], [parseArea(grown)!])
    return absRange(sheet.printArea).replaceAll('$', '')
  }
  assert.equal(printed('A1:F20', 'A1:C12'), 'A1:F22')
  assert.equal(printed('A1:F10', 'A1:C11'), 'A1:F11')
  assert.equal(printed('A1:F5', 'A1:C12'), 'A1:F5')
  assert.equal(printed('A1:F40', 'A1:C9'), 'A1:F40')
})
