import assert from 'node:assert/strict'
import { test } from 'node:test'
import { passesFilter, type Query, type QueryEnv, rowsTable } from '../../../../engine/data/query/index.ts'
import { Workbook } from '../../../../engine/index.ts'
import type { Item } from '../../../widgets/tick-list.ts'
import { movedColumns } from './columns.ts'
import { Draft } from './draft.ts'
import { filterOf, textsOf } from './filter-menu.ts'
import { Results } from './results.ts'

const query = (path: string, steps: Query['steps'] = []): Query => ({
  id: path,
  name: path,
  source: { kind: 'text', path },
  steps,
  load: null,
})
const STEPS: Query['steps'] = [
  { id: '1', type: 'promote' },
  { id: '2', type: 'changeType', cols: { A: 'whole', B: 'whole' }, auto: true },
  { id: '3', type: 'transpose' },
]

test('steps are added after the selected one, and the selection stays with its step', () => {
  const cases: [at: number, does: (draft: Draft) => void, steps: string, selected: number][] = [
    [1, draft => draft.add({ type: 'demote' }), 'promote demote changeType transpose', 2],
    [3, draft => draft.remove(0), 'changeType transpose', 2],
    [2, draft => draft.remove(1), 'promote transpose', 1],
    [1, draft => draft.remove(2), 'promote changeType', 1],
    [3, draft => draft.remove(1, 2), 'promote', 1],
    [0, draft => draft.move(2, -1), 'promote transpose changeType', 2],
    [0, draft => draft.move(0, 1), 'changeType promote transpose', 2],
  ]
  for (const [at, does, steps, selected] of cases) {
    const draft = new Draft(query('a', STEPS), false)
    draft.cur = at
    does(draft)
    assert.deepEqual([draft.query.steps.map(({ type }) => type).join(' '), draft.cur], [steps, selected])
    assert.ok(draft.changed)
  }
  assert.equal(STEPS.length, 3, 'the query itself stays as it was')
})

test('a chosen type joins the selected step of types, whose other types still follow the data', () => {
  const draft = new Draft(query('a', STEPS), false)
  draft.cur = 2
  draft.setTypes(['A'], 'text')
  assert.deepEqual(draft.query.steps[1], {
    id: '2',
    type: 'changeType',
    cols: { A: 'text', B: 'whole' },
    auto: ['B'],
  })
  draft.rename(1, 'My types')
  draft.setTypes(['B'], 'text')
  assert.equal(draft.query.steps.length, 4)
})

test('columns move together and stop at the edge', () => {
  const cases: [moving: string, how: -1 | 1 | 'start' | 'end', order: string][] = [
    ['BD', -1, 'BADCE'],
    ['AB', -1, 'ABCDE'],
    ['BC', 1, 'ADBCE'],
    ['DB', 'start', 'BDACE'],
    ['BD', 'end', 'ACEBD'],
  ]
  for (const [moving, how, order] of cases) assert.equal(movedColumns([...'ABCDE'], [...moving], how).join(''), order)
})

test('unticked values go, and values that are new or have no room in the list stay', () => {
  const shown = textsOf(rowsTable([['b'], ['a'], [null], ['c'], ['d']]), 0, 2)
  assert.deepEqual(shown, { texts: ['a', 'b'], hasBlanks: true, isCut: true })
  const kept = (...ticked: Item[]) => {
    const filter = filterOf(shown, new Set(ticked))
    return filter && ['a', 'b', 'new', null].filter(passesFilter('text', { col: 'A', ...filter }))
  }
  assert.equal(kept('a', 'b', null, undefined), null)
  assert.deepEqual(kept('b', null, undefined), ['b', 'new', null])
  assert.deepEqual(kept('a', 'b', undefined), ['a', 'b', 'new'])
  assert.deepEqual(kept('b', null), ['b', null])
})

test('a source is read once for all steps, and one that was slow never shows in place of another', async () => {
  const reads: { path: string; finish: (bytes: Uint8Array<ArrayBuffer>) => void }[] = []
  const env = {
    readBytes: (path: string) => new Promise(finish => reads.push({ path, finish })),
  } as Partial<QueryEnv> as QueryEnv
  const results = new Results(new Workbook(), env)
  const rest = async (): Promise<void> => {}
  const text = new TextEncoder()

  const slow = results.after(query('old'), 0, rest).catch(() => null)
  const steps = query('new', STEPS.slice(0, 1))
  const both = [results.after(steps, 0, rest), results.after(steps, 1, rest)]
  await new Promise(setImmediate)
  assert.deepEqual(
    reads.map(({ path }) => path),
    ['old', 'new'],
  )
  reads[1]!.finish(text.encode('A\n1'))
  reads[0]!.finish(text.encode('Old\n2'))
  const [before, after] = await Promise.all(both)
  await slow
  assert.deepEqual([before!.table!.rows, after!.table!.rows], [[['A'], ['1']], [['1']]])
  const again = await results.after(steps, 1, rest)
  assert.equal(again.table, after!.table)
  assert.equal(reads.length, 2)
})
