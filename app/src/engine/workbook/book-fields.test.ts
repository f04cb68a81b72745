import assert from 'node:assert/strict'
import { test } from 'node:test'
import { inferSchema } from '../data/xml-map/schema.ts'
import { moveBlock } from '../edit/blocks/index.ts'
import type { WorkbookProps } from './records.ts'
import { Workbook } from './workbook.ts'
import { newOptions } from './xml-map-records.ts'

/** A workbook whose records name cells of its first sheet, in rows 5 and 8. */
function withRecords(): Workbook {
  const wb = new Workbook()
  const { uid, name } = wb.sheets[0]!
  const link = { sheet: name, c: 1, srcSheet: null, ref: null }
  const change = { sheet: name, c: 0, from: null, to: '1', fromInput: null, toInput: '1', who: 'Ada', at: 0 }
  const look = {
    uid,
    name,
    zoom: 100,
    view: null,
    sel: null,
    freeze: { rows: 0, cols: 0 },
    split: null,
    showGrid: true,
    showHeadings: true,
    hidden: false,
  }
  const cols = ['id', 'name'].map(rel => ({ rel, header: rel }))
  const list = { sheet: uid, r: 4, c: 2, rowPath: '/a/order', rows: 3, cols }
  const schema = inferSchema('<a><order><id/><name/></order></a>')
  const map = { name: 'M', schema, source: '', props: newOptions() }
  wb.props = {
    ...wb.props,
    watches: [4, 7].map(r => ({ s: uid, r, c: 0 })),
    links: [{ target: 'Prices.xlsx', sheets: ['A'], cells: [4, 7].map(r => ({ ...link, r })) }],
    track: { on: true, changes: [4, 7].map(r => ({ ...change, r })) },
    customViews: [{ name: 'Small', active: uid, sheets: [{ ...look, hiddenRows: [4, 7], hiddenCols: [2] }] }],
    xmlMaps: [{ ...map, cells: [{ sheet: uid, r: 7, c: 0, path: '/a' }], lists: [list] }],
  }
  return wb
}
const places = ({ watches, links, track, customViews, xmlMaps }: WorkbookProps): unknown => {
  const [map] = xmlMaps!
  const [list] = map!.lists
  return {
    watches: watches!.map(({ r }) => r),
    links: links![0]!.cells.map(({ r }) => r),
    track: track!.changes.map(({ r, isGone }) => (isGone ? 'gone' : r)),
    hidden: customViews![0]!.sheets[0]!.hiddenRows,
    cell: map!.cells[0]?.r,
    list: list && [list.r, list.rows, ...list.cols.map(({ c }) => c)],
  }
}

test('what the workbook keeps about cells follows them', () => {
  const moves: [what: string, move: (wb: Workbook) => void, expected: unknown][] = [
    [
      'a row inserted in the list',
      wb => wb.insertRows(wb.sheets[0]!, 6, 1),
      { watches: [4, 8], links: [4, 8], track: [4, 8], hidden: [4, 8], cell: 8, list: [4, 4, 2, 3] },
    ],
    [
      'rows deleted from the top',
      wb => wb.deleteRows(wb.sheets[0]!, 3, 2),
      { watches: [5], links: [5], track: ['gone', 5], hidden: [5], cell: 5, list: undefined },
    ],
    [
      'a column inserted between two of the list',
      wb => wb.insertCols(wb.sheets[0]!, 3, 1),
      { watches: [4, 7], links: [4, 7], track: [4, 7], hidden: [4, 7], cell: 7, list: [4, 3, 2, 4] },
    ],
    [
      'a block moved',
      wb => moveBlock(wb.sheets[0]!, { r1: 7, c1: 0, r2: 7, c2: 1 }, wb.sheets[0]!, { r: 17, c: 0 }),
      { watches: [4, 17], links: [4, 17], track: [4, 7], hidden: [4, 7], cell: 17, list: [4, 3, 2, 3] },
    ],
  ]
  for (const [what, move, expected] of moves) {
    const wb = withRecords()
    move(wb)
    assert.deepEqual(places(wb.props), expected, what)
  }
})

test('custom columns of queries read the same cells of sheets after these moved, and their own columns as before', () => {
  const wb = new Workbook()
  const expr = `=[Odd's [x]]*Sheet1!B2+[a#b]&"[Price]"&IF([a#b]="[",Sheet1!B2,"]")`
  wb.queries = [
    { id: 'q', name: 'Q', source: { kind: 'blank' }, steps: [{ id: 's', type: 'custom', expr }], load: null },
  ]
  wb.insertRows(wb.sheets[0]!, 0, 3)
  wb.renameSheet(wb.sheets[0]!, 'Rates 2026')
  const [step] = wb.queries[0]!.steps
  assert.equal(
    step?.type === 'custom' && step.expr,
    `=[Odd's [x]]*'Rates 2026'!B5+[a#b]&"[Price]"&IF([a#b]="[",'Rates 2026'!B5,"]")`,
  )
})

test('they go by the new name of a sheet, and are read back from a saved record', () => {
  const wb = withRecords()
  wb.renameSheet(wb.sheets[0]!, 'Data')
  const { links, track, customViews } = wb.props
  const names = [links![0]!.cells[0]!.sheet, track!.changes[0]!.sheet, customViews![0]!.sheets[0]!.name]
  assert.deepEqual(names, ['Data', 'Data', 'Data'])
  assert.deepEqual(Workbook.deserialize(JSON.parse(JSON.stringify(wb.serialize()))).props, wb.props)
  wb.addSheet('Other')
  wb.deleteSheet(wb.sheets[0]!)
  assert.deepEqual([wb.props.links![0]!.cells, wb.props.track!.changes[0]!.isGone], [[], true])
  const damaged = { links: [{ target: 'x' }], track: { changes: 3 }, xmlMaps: 5, customViews: [null], watches: {} }
  const { props } = Workbook.deserialize({ sheets: [], props: damaged as never })
  assert.deepEqual([props.links, props.track, props.xmlMaps, props.customViews], [[], { changes: [] }, undefined, []])
})
