import assert from 'node:assert/strict'
import { test } from 'node:test'
import { computePivot, type Pivot, type PivotResult, pivotOf } from '../../../data/pivot/index.ts'
import { Workbook } from '../../../index.ts'
import type { ObjectRecord } from '../../../workbook/records.ts'
import { openParts, reopened, savedParts } from '../package-fixture.ts'

const ROWS = [
  ['Region', 'Product', 'Day', 'Sales'],
  ['North', 'Tea', '1/31/2023', '10.5'],
  ['east', 'Milk & <more>', '2/1/2023', '20'],
  ['East', 'Tea', '5/9/2024', '#N/A'],
  ['', 'Tea', '12/31/2024', '7'],
]

/** A range and a table of sales, with a pivot table over each. */
function withPivots(): Workbook {
  const wb = new Workbook()
  const data = wb.sheets[0]!
  for (const [r, row] of ROWS.entries()) for (const [c, text] of row.entries()) wb.setInput(data, r, c, text)
  wb.addTable(data, { r1: 0, c1: 0, r2: 4, c2: 3 }, { name: 'Sales' })
  const report = wb.addSheet("Bob's report")
  const vals = [
    { f: 'Sales', fn: 'sum' },
    { f: 'Sales', fn: 'count', show: 'pctRow', name: 'Share' },
  ]
  report.pivots = [
    pivotOf({
      id: 'p1',
      name: 'By region',
      src: { table: 'Sales' },
      anchor: { r: 0, c: 0 },
      rows: ['Region'],
      cols: ['Day'],
      vals,
      filters: ['Product'],
      hidden: { Product: ['Tea'], Day: ['Feb'] },
      group: { Day: 'months' },
      layout: 'tabular',
      subtotals: false,
      grandRows: false,
      grandCols: true,
      style: 'TableStyleMedium3',
    }),
    pivotOf({
      id: 'p2',
      name: 'Plain',
      src: { s: data.uid, r1: 0, c1: 0, r2: 4, c2: 3 },
      anchor: { r: 20, c: 1 },
      rows: ['Region', 'Product'],
      cols: [],
      vals: [{ f: 'Sales', fn: 'max' }],
      filters: [],
      hidden: {},
      group: {},
      layout: 'compact',
      subtotals: true,
      grandRows: true,
      grandCols: true,
      style: null,
    }),
  ]
  return wb
}
const at = (r: number, z: number) => ({ anchor: { r, c: 10, dx: 2, dy: 3 }, w: 180, h: 90, z })
const controls: ObjectRecord[] = [
  {
    ...at(1, 0),
    kind: 'slicer',
    id: 's1',
    name: 'Region',
    caption: 'Where',
    src: { pivot: 'p2', field: 'Region' },
    hiddenItems: ['North'],
    cols: 2,
    noHeader: true,
    sort: 'desc',
    noDataLast: false,
    hideNoData: true,
    style: 'dark3',
  },
  {
    ...at(8, 1),
    kind: 'timeline',
    id: 't1',
    name: 'Day',
    caption: 'Day',
    src: { pivot: 'p2', field: 'Day' },
    level: 'quarters',
    sel: { from: 44927, to: 45291 },
    style: 'light2',
  },
  {
    ...at(14, 2),
    kind: 'slicer',
    id: 's2',
    name: 'Region 2',
    caption: 'Region',
    src: { table: 'Sales', col: 'Product' },
    cols: 1,
    style: 'light1',
  },
]
/** Records without what opening makes anew. */
const settled = (records: readonly object[], ids: ReadonlyMap<unknown, string>): unknown =>
  JSON.parse(JSON.stringify(records), (key, value) => (key === 'id' || key === 'pivot' ? (ids.get(value) ?? 0) : value))

test('pivot tables, slicers and timelines are the same after saving and opening', async () => {
  const wb = withPivots()
  const [data, report] = wb.sheets
  report!.objects = structuredClone(controls)
  for (const pivot of report!.pivots) {
    const { h, w } = computePivot(wb, pivot) as PivotResult
    const { r, c } = pivot.anchor
    pivot.out = { r1: r, c1: c, r2: r + h - 1, c2: c + w - 1 }
  }
  const back = await reopened(wb)
  assert.deepEqual(back.importWarnings, [])
  const sheet = back.sheets[1]!
  const ids = new Map(sheet.pivots.map(({ id }, i) => [id, `p${i + 1}`]))
  const expected = structuredClone(report!.pivots) as Pivot[]
  expected[1]!.src.s = back.sheets[0]!.uid
  assert.notEqual(data!.uid, back.sheets[0]!.uid)
  assert.deepEqual(settled(sheet.pivots, ids), JSON.parse(JSON.stringify(expected)))
  const own = settled(controls, new Map([['p2', 'p2']]))
  assert.deepEqual(settled(sheet.objects, ids), own)
  assert.equal(back.names.size, 0, 'names of caches stay in the file')
})

test('pivot tables that the program could not build again keep their cells and say why', async () => {
  const parts = await savedParts(withPivots())
  const changed = async (part: string, from: string | RegExp, to: string) => {
    const text = parts.get(part)!
    assert.notEqual(text.replace(from, to), text, `${part} has ${String(from)}`)
    const wb = await openParts(Object.fromEntries(new Map(parts).set(part, text.replace(from, to))))
    return wb.importWarnings.map(warning => /because (.*)\.$/.exec(warning)?.[1] ?? warning)
  }
  const cache = 'xl/pivotCache/pivotCacheDefinition1.xml'
  const table = 'xl/pivotTables/pivotTable1.xml'
  for (const [part, from, to, reason] of [
    [cache, 'type="worksheet"', 'type="external"', 'it gets its data from outside this workbook'],
    [cache, 'name="Sales"/></cacheSource>', 'name="Gone"/></cacheSource>', "its source data can't be found"],
    [cache, '<cacheField name="Sales"', '<cacheField formula="1" name="Sales"', 'it has calculated fields'],
    [cache, 'groupBy="months"', 'groupBy="days"', "it groups items in a way Quintabel can't show yet"],
    [table, 'subtotal="count"', 'subtotal="var"', "it sums with var, which Quintabel doesn't have yet"],
    [table, /<location[^>]*>/, '', "its place on the sheet can't be read"],
    [
      table,
      '</pivotTableDefinition>',
      '<filters><filter fld="2" type="dateBetween"/></filters></pivotTableDefinition>',
      'it has label or value filters',
    ],
  ] as const) {
    assert.deepEqual(await changed(part, from, to), [reason])
  }
})
