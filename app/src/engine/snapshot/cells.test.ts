import assert from 'node:assert/strict'
import { test } from 'node:test'
import { WHOLE_SHEET } from '../core/rects.ts'
import { moveBlock } from '../edit/blocks/index.ts'
import { Workbook } from '../index.ts'
import { Formula } from '../workbook/formula.ts'
import { eachSaved, restoreCells, saveAllCells } from './cells.ts'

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

test('what was saved is what is there, however little is looked at again', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.batch(() => {
    for (let r = 0; r < 2500; r++) {
      wb.setValue(sheet, r, 0, r)
      wb.setInput(sheet, r, 1, `=A${r + 1}+1`)
    }
  })
  let state = 7
  const next = (below: number): number => {
    state = (state * 48_271) % 2_147_483_647
    return state % below
  }
  const row = (): number => next(2600)
  let kept = saveAllCells(sheet)
  const edits: readonly (() => void)[] = [
    () => wb.setValue(sheet, row(), next(3), next(9)),
    () => wb.setInput(sheet, row(), next(3), `'${next(9)}`),
    () => wb.setInput(sheet, row(), next(3), `=A${row() + 1}`),
    () => wb.setInput(sheet, row(), next(3), ''),
    () => wb.setStyle(sheet, row(), next(3), { bold: next(2) === 0 }),
    () => wb.setStyleObj(sheet, row(), next(3), null),
    () => wb.insertRows(sheet, row(), 1 + next(3)),
    () => wb.deleteRows(sheet, row(), 1 + next(3)),
    () => wb.insertCols(sheet, 1, 1),
    () => wb.deleteCols(sheet, 1, 1),
    () => moveBlock(sheet, { r1: 5, c1: 0, r2: 9, c2: 1 }, sheet, { r: row(), c: next(3) }),
    () => restoreCells(wb, sheet, [WHOLE_SHEET], kept),
    () => {
      kept = saveAllCells(sheet)
    },
    () => wb.batch(() => [...Array(1500).keys()].forEach(r => void wb.setInput(sheet, r * 2, 0, ''))),
  ]
  const lines = (each: (visit: (...cell: unknown[]) => void) => void): string => {
    const all: string[] = []
    each((...cell) => all.push(JSON.stringify(cell)))
    return all.sort().join('\n')
  }
  for (let i = 0; i < 300; i++) {
    for (let n = next(3); n >= 0; n--) edits[i % 60 === 59 ? 13 : next(13)]!()
    const saved = lines(visit =>
      eachSaved(saveAllCells(sheet), (r, c, content, typed, style) =>
        visit(r, c, content instanceof Formula ? content.inputAt(r) : content, typed, style),
      ),
    )
    const there = lines(visit =>
      sheet.cells.each(cell => visit(cell.r, cell.c, cell.formula ? cell.input : cell.value, cell.typed, cell.style)),
    )
    assert.equal(saved, there, `edit ${i}`)
    const filled = new Map<number, number[]>()
    sheet.cells.each(({ r, c, hasInput }) => {
      const rows = filled.get(c) ?? []
      filled.set(c, rows)
      if (hasInput) rows.push(r)
    })
    for (const [c, rows] of filled) {
      assert.deepEqual(
        sheet.filled().column(c),
        rows.sort((a, b) => a - b),
        `edit ${i}`,
      )
    }
  }
})
