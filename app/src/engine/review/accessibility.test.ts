import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { Chart } from '../drawing/records.ts'
import type { Style } from '../types.ts'
import type { Sheet } from '../workbook/sheet.ts'
import { Workbook } from '../workbook/workbook.ts'
import { accessibilityIssues } from './accessibility.ts'

const put = (sheet: Sheet, r: number, text: string, style: Style = {}): void => {
  sheet.wb.setInput(sheet, r, 0, text)
  sheet.wb.setStyle(sheet, r, 0, style)
}
const chart = (id: string, more: Partial<Chart>): Chart =>
  ({ id, type: 'column', series: [], anchor: { r: 0, c: 0 }, ...more }) as Chart

test('what shows and is hard to read is found, errors first', () => {
  const cases: [what: string, build: (sheet: Sheet) => void, found: string[]][] = [
    [
      'a heading over columns',
      s => {
        put(s, 0, 'Sales')
        s.merges.push({ r1: 0, c1: 0, r2: 0, c2: 3 }, { r1: 5, c1: 0, r2: 9, c2: 3 })
      },
      ['Merged cells Sheet1!A1:D1'],
    ],
    [
      'faint text, and large text that may be fainter',
      s => {
        put(s, 0, 'x', { color: '#BFBFBF' })
        put(s, 1, 'x', { color: '#FFFFFF', fill: '#00A04A', size: 20 })
        put(s, 2, 'x', { color: '#FFFFFF', fill: '#00A04A' })
      },
      ['Hard-to-read text contrast Sheet1!A1', 'Hard-to-read text contrast Sheet1!A3'],
    ],
    [
      'cells that show nothing',
      s => {
        put(s, 0, '=""', { color: '#FF0000' })
        put(s, 1, '7', { color: '#FF0000', numFmt: ';;;' })
        put(s, 2, 'x', { color: '#FFFFFF' })
        s.hiddenRows.add(2)
      },
      [],
    ],
    [
      'charts, behind default names in the order of kinds',
      s => {
        put(s, 0, 'x')
        s.wb.addSheet()
        s.charts.push(
          chart('a', { title: 'Costs' }),
          chart('b', { alt: 'Costs rise.' }),
          chart('c', { title: 'auto', alt: '' }),
        )
      },
      ['Missing alternative text Sheet1: Costs', 'Missing alternative text Sheet1: Chart', 'Default sheet name Sheet1'],
    ],
    [
      'pictures and what is made of pictures, but no shapes',
      s => {
        const anchor = { r: 0, c: 0, dx: 0, dy: 0 }
        const place = { anchor, w: 10, h: 10 }
        const picture = { id: 'p', kind: 'pic', src: 'data:,', name: 'Map 1', ...place }
        s.objects.push(picture, { ...picture, id: 'q', alt: 'Where we sell.' })
        s.objects.push({ id: 'r', kind: 'shape', shape: 'rect', ...place })
        s.objects.push({ id: 'g', kind: 'group', name: 'Group 1', gw: 10, gh: 10, children: [picture], ...place })
      },
      ['Missing alternative text Sheet1: Map 1', 'Missing alternative text Sheet1: Group 1'],
    ],
  ]
  for (const [what, build, found] of cases) {
    const wb = new Workbook()
    build(wb.sheets[0]!)
    assert.deepEqual(
      accessibilityIssues(wb).map(({ what: name, where }) => `${name} ${where}`),
      found,
      what,
    )
  }
})

test('everything is counted, and as much as helps is listed', () => {
  const wb = new Workbook()
  const [sheet] = wb.sheets
  for (let r = 0; r < 60; r++) {
    wb.setInput(sheet!, r, 0, 'Title')
    sheet!.merges.push({ r1: r, c1: 0, r2: r, c2: 1 })
  }
  for (let r = 0; r < 1500; r++) {
    wb.setInput(sheet!, r, 5, 'pale')
    wb.setStyle(sheet!, r, 5, { color: '#eeeeee' })
  }
  const issues = accessibilityIssues(wb)
  const count = (name: string): number =>
    issues.reduce((sum, { what, others = 1 }) => sum + (what === name ? others : 0), 0)
  assert.deepEqual([count('Merged cells'), count('Hard-to-read text contrast'), issues.length], [60, 1500, 1061])
  assert.equal(issues.at(-1)!.where, 'Sheet1: 500 more')
})
