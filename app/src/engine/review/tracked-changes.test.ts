import assert from 'node:assert/strict'
import { test } from 'node:test'
import { sortBlock } from '../edit/sort/sort-block.ts'
import { Overwritten } from '../workbook/overwritten.ts'
import { Workbook } from '../workbook/workbook.ts'
import { acceptChange, changesAmong, changesOf, listChanges, rejectChange, withChanges } from './tracked-changes.ts'

/** A workbook with some cells of column A, then typed into while changes are tracked. */
function tracked(cells: readonly (string | null)[], typed: readonly [r: number, text: string][]): Workbook {
  const wb = new Workbook()
  const [sheet] = wb.sheets
  for (const [r, text] of cells.entries()) wb.setInput(sheet!, r, 0, text)
  wb.props.track = { on: true, changes: [] }
  for (const [r, text] of typed) type(wb, r, text)
  return wb
}
function type(wb: Workbook, r: number, text: string, at = 0): void {
  wb.overwritten = new Overwritten()
  wb.setInput(wb.sheets[0]!, r, 0, text)
  wb.props.track = withChanges(wb.props.track!, changesAmong(wb.overwritten.list(), 'Ada', at), at)
  wb.overwritten = null
}
/** Rejects all changes, one by one or at once. */
const rejectAll = (wb: Workbook, atOnce: boolean): number => {
  let stayed = 0
  while (changesOf(wb).length > 0) stayed += rejectChange(wb, 0, atOnce ? changesOf(wb).length : 1)
  return stayed
}
const inputs = (wb: Workbook) => [0, 1, 2, 3].map(r => wb.sheets[0]!.getCell(r, 0)?.input ?? null)

test('rejecting brings back what was there, wherever its cell is now, and nothing else', () => {
  const cases: [what: string, wb: Workbook, then: (wb: Workbook) => void, left: (string | null)[], stayed: number][] = [
    [
      'two changes of a cell',
      tracked(
        ['1'],
        [
          [0, '2'],
          [0, '3'],
        ],
      ),
      () => {},
      ['1', null, null, null],
      0,
    ],
    ['a formula, not its value', tracked(['2', '=A1*2'], [[1, '7']]), () => {}, ['2', '=A1*2', null, null], 0],
    [
      'a row above',
      tracked(
        ['old', '=A1'],
        [
          [0, 'new'],
          [1, '=A1&"x"'],
        ],
      ),
      wb => wb.insertRows(wb.sheets[0]!, 0, 1),
      [null, 'old', '=A2', null],
      0,
    ],
    [
      'another name of the sheet',
      tracked(
        ['1', '=Sheet1!A1'],
        [
          [0, '2'],
          [1, 'x'],
        ],
      ),
      wb => wb.renameSheet(wb.sheets[0]!, 'Jan'),
      ['1', '=Jan!A1', null, null],
      0,
    ],
    [
      'sorted since',
      tracked(['30', '20', '10'], [[0, '99']]),
      wb =>
        sortBlock(
          wb.sheets[0]!,
          { r1: 0, c1: 0, r2: 2, c2: 0 },
          [{ c: 0, dir: 1 }] as never,
          { header: false } as never,
        ),
      ['10', '20', '99', null],
      1,
    ],
    ['locked since', tracked(['1'], [[0, '2']]), wb => (wb.sheets[0]!.protection = {}), ['2', null, null, null], 1],
    [
      'deleted since',
      tracked(['1', 'x'], [[0, '2']]),
      wb => wb.deleteRows(wb.sheets[0]!, 0, 1),
      ['x', null, null, null],
      1,
    ],
    [
      'a text of digits in a cell whose format has changed',
      tracked(["'007"], [[0, 'x']]),
      wb => wb.setStyle(wb.sheets[0]!, 0, 0, { numFmt: '0' }),
      ["'007", null, null, null],
      0,
    ],
  ]
  for (const [what, wb, then, left, stayed] of cases) {
    then(wb)
    const { props, protection } = wb
    const copy = Workbook.deserialize(JSON.parse(JSON.stringify({ ...wb.serialize(), props, protection })))
    assert.deepEqual([rejectAll(wb, false), inputs(wb)], [stayed, left], what)
    assert.deepEqual([rejectAll(copy, true), inputs(copy)], [stayed, left], `${what}, at once`)
  }
})

test('what is accepted stays, and old changes go when somebody said how long they are kept', () => {
  const wb = tracked(
    ['1'],
    [
      [0, '2'],
      [0, '2'],
      [0, '3'],
    ],
  )
  assert.deepEqual(
    changesOf(wb).map(({ from, to }) => [from, to]),
    [
      ['1', '2'],
      ['2', '3'],
    ],
  )
  acceptChange(wb, 0)
  rejectAll(wb, false)
  assert.equal(inputs(wb)[0], '2')
  type(wb, 0, '4')
  wb.props.track = { ...wb.props.track!, days: 1 }
  type(wb, 0, '5', 2 * 86_400_000)
  assert.deepEqual(
    changesOf(wb).map(({ to }) => to),
    ['5'],
  )
  assert.deepEqual(Workbook.deserialize(JSON.parse(JSON.stringify(wb.serialize()))).props.track, wb.props.track)
})

test('the list keeps formulas secret that were hidden since', () => {
  const wb = tracked(['5', '=A1*2'], [[1, '=A1+A1']])
  const last = (): unknown[] => [7, 8].map(c => listChanges(wb).getValue(1, c))
  assert.deepEqual(last(), ['=A1+A1', '=A1*2'])
  const [sheet] = wb.sheets
  wb.setStyle(sheet!, 1, 0, { hidden: true })
  sheet!.protection = {}
  assert.deepEqual(last(), ['<hidden formula>', '<hidden formula>'])
})

test('other texts pasted over a list go back, also when one of its rows was deleted since', () => {
  const wb = tracked(
    ['open', 'paid', 'open', 'open'],
    [
      [0, 'paid'],
      [1, 'open'],
      [2, 'paid'],
      [3, 'paid'],
    ],
  )
  wb.deleteRows(wb.sheets[0]!, 1, 1)
  assert.equal(rejectAll(wb, true), 1)
  assert.deepEqual(inputs(wb), ['open', 'open', 'open', null])
})
