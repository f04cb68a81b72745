import assert from 'node:assert/strict'
import { test } from 'node:test'
import { parseArea } from '../core/index.ts'
import { Workbook } from '../index.ts'
import type { Sheet } from '../workbook/sheet.ts'
import { anchorAt, chartAbs } from './pixel-places.ts'
import { placeBeside } from './placing.ts'

/** Cells are 64 by 20 pixels; a page holds ten columns and 45 rows. */
const PAGE = { w: 681, h: 912 }
const [W, H] = [480, 288]

function sheetWith(areas: readonly string[]): Sheet {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  for (const text of areas) {
    const { r1, c1, r2, c2 } = parseArea(text.replace('*', ''))!
    for (let r = r1; r <= r2; r++) {
      for (let c = c1; c <= c2; c++) {
        if (text.startsWith('*')) wb.setStyle(sheet, r, c, { fill: '#ffe699' })
        else wb.setValue(sheet, r, c, r + c)
      }
    }
  }
  return sheet
}

test('a new drawing lies beside or below its cells, over nothing, and on one page', () => {
  const cases: [filled: string[], about: string, sight: [w: number, h: number], at: string][] = [
    [['A1:C8'], 'A1:C8', [1350, 600], 'below'],
    [['A1:B8'], 'A1:B8', [1350, 600], 'right'],
    // As wide as the window, or with other columns beside it.
    [['A1:O13'], 'A1:O13', [1200, 500], 'below'],
    [['A1:H7'], 'A1:C7', [980, 200], 'below'],
    [['A1:G7'], 'A1:G7', [600, 410], 'below'],
    [['A1:D2000'], 'A1:D2000', [1350, 600], 'right'],
    // Headings that wait for their numbers.
    [['A1:D8', '*A12:D12'], 'A1:D8', [1350, 600], 'below'],
    [['A1:B8', '*E3:F3'], 'A1:B8', [1350, 600], 'right'],
  ]
  for (const [areas, about, [w, h], side] of cases) {
    const sheet = sheetWith(areas)
    const cells = parseArea(about)!
    const sight = { x: 0, y: 0, w, h }
    for (let i = 0; i < 3; i++) {
      const anchor = placeBeside(sheet, cells, W, H, { sight, page: PAGE })
      const { x, y } = chartAbs(sheet, { anchor, w: W, h: H })
      const what = `${areas.join()} ${i}: ${x}, ${y}`
      const end = anchorAt(sheet, x + W, y + H)
      for (const text of areas) {
        const { r1, c1, r2, c2 } = parseArea(text.replace('*', ''))!
        assert.ok(anchor.r > r2 || end.r < r1 || anchor.c > c2 || end.c < c1, what)
      }
      for (const other of sheet.charts.map(chart => chartAbs(sheet, chart))) {
        assert.ok(x >= other.x + W || x + W <= other.x || y >= other.y + H || y + H <= other.y, what)
      }
      assert.equal(Math.floor(x / 640), Math.floor((x + W - 1) / 640), what)
      assert.equal(Math.floor(y / 900), Math.floor((y + H - 1) / 900), what)
      if (i === 0) assert.equal(x >= (cells.c2 + 1) * 64 ? 'right' : 'below', side, what)
      sheet.charts.push({ id: `c${i}`, type: 'line', anchor, w: W, h: H, series: [] })
    }
  }
})

test('a sheet that is coloured all over has room, too', () => {
  const sheet = sheetWith(['A1:B8', '*A1:AZ300'])
  const anchor = placeBeside(sheet, parseArea('A1:B8')!, W, H, { sight: { x: 0, y: 0, w: 1350, h: 600 }, page: PAGE })
  assert.ok(anchor.r < 20 && anchor.c < 15, JSON.stringify(anchor))
})
