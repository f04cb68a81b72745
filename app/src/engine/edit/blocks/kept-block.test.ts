import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Workbook } from '../../index.ts'
import type { Rect } from '../../types.ts'
import { KeptBlock } from './kept-block.ts'
import { pasteInto, readBlock } from './paste.ts'

const AREA: Rect = { r1: 0, c1: 0, r2: 5, c2: 3 }

test('a kept block pastes what was copied, whatever became of the cells', () => {
  const wb = new Workbook()
  const [sheet] = wb.sheets
  const inputs = ['=B1*2', '=SEQUENCE(2)', null, "'007", '12%', '=TODAY']
  for (const [r, input] of inputs.entries()) wb.setInput(sheet!, r, 0, input)
  wb.setInput(sheet!, 0, 1, '21')
  // An array that begins outside shows its values only.
  wb.setInput(sheet!, 0, 3, '=A1')
  wb.setInput(sheet!, 3, 3, '=SEQUENCE(5,1,7)')
  sheet!.colStyles.set(2, { fill: '#ffff00' })
  sheet!.comments.set(2, { text: 'Why?', author: 'Ann' })
  sheet!.links.set(1, 'https://example.com/')
  sheet!.merges = [{ r1: 4, c1: 1, r2: 5, c2: 2 }]
  const kept = new KeptBlock(sheet!, AREA)

  const [now, later] = [wb.addSheet('Now'), wb.addSheet('Later')]
  pasteInto(readBlock(sheet!, AREA), now, AREA, 'all')
  for (let r = 0; r < 6; r++) wb.setInput(sheet!, r, 0, 'gone')
  sheet!.merges = []
  pasteInto(kept.block, later, AREA, 'all')
  wb.recalc()
  const shown = (on: typeof now) =>
    Array.from({ length: 24 }, (_, i) => {
      const [r, c] = [i >> 2, i & 3]
      return [on.getValue(r, c), on.getCell(r, c)?.input ?? null, on.getStyle(r, c)]
    })
  assert.deepEqual(shown(later), shown(now))
  assert.deepEqual([later.merges, later.comments, later.links], [now.merges, now.comments, now.links])
})
