import assert from 'node:assert/strict'
import { test } from 'node:test'
import { WHOLE_SHEET } from '../core/rects.ts'
import { Workbook } from '../index.ts'
import { restoreCells, saveAllCells } from './cells.ts'

test('thousands of cells come back as they were, whatever they have in common with others', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const contents = [(r: number) => r, (r: number) => `=A${r + 1}*2`, () => 'same', () => '007', () => null] as const
  const write = (first: number, last: number, shift: number): void =>
    wb.batch(() => {
      for (let r = first; r < last; r++) {
        for (let c = 0; c < 2; c++) wb.setInput(sheet, r, c, contents[(Math.floor(r / 700) + c + shift) % 5]!(r))
        if (r % 900 < 2) wb.setStyle(sheet, r, 0, { bold: true })
      }
    })
  const shown = (): string =>
    Array.from(sheet.cells.values(), ({ r, c, input, style }) => JSON.stringify([r, c, input, style]))
      .sort()
      .join('\n')
  write(0, 4000, 0)
  const before = saveAllCells(sheet)
  const shownBefore = shown()
  write(1500, 4500, 1)
  const after = saveAllCells(sheet, before)
  const shownAfter = shown()
  assert.notEqual(shownAfter, shownBefore)
  for (const [saved, expected, from] of [
    [before, shownBefore],
    [after, shownAfter],
    [before, shownBefore],
    // With the other side of the step, only what differs is written.
    [after, shownAfter, before],
    [before, shownBefore, after],
  ] as const) {
    restoreCells(wb, sheet, [WHOLE_SHEET], saved, from)
    assert.equal(shown(), expected)
  }
})
