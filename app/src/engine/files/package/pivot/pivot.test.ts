import assert from 'node:assert/strict'
import { test } from 'node:test'
import { addToModel } from '../../../data/model/index.ts'
import {
  allPivots,
  computePivot,
  filterAt,
  findPivot,
  followPivot,
  newPivot,
  newPivotChart,
  type Pivot,
  type PivotResult,
  pivotOf,
  planPivot,
  refreshPivots,
  writePivot,
} from '../../../data/pivot/index.ts'
import { formatValue } from '../../../format/index.ts'
import { Workbook } from '../../../index.ts'
import { cellsDigest } from '../../../workbook/kept-pivots.ts'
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
      order: { Region: ['North', '(blank)', 'east'] },
      names: { Region: 'Area', Product: 'Goods' },
      labels: { Region: { '(blank)': '-', east: 'The east' }, Product: { 'Milk & <more>': 'Dairy' } },
    }),
    pivotOf({
      id: 'p2',
      name: 'Plain',
      src: { s: data.uid, r1: 0, c1: 0, r2: 4, c2: 3 },
      anchor: { r: 20, c: 1 },
      rows: ['Region', 'Product'],
      cols: [],
      vals: [{ f: 'Sales', fn: 'max', fmt: '0.0 "k"' }],
      sort: { Region: { v: 0, desc: true } },
      folded: { Region: ['east'] },
      captions: { rows: 'Where', total: 'All' },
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
    hidden: true,
    level: 'quarters',
    placement: 'absolute',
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
/** Something in each of two pivot tables. */
const CELLS = '<sheetData><row r="1"><c r="A1"><v>1</v></c></row><row r="21"><c r="B21"><v>2</v></c></row></sheetData>'
/** Records without what opening makes again. */
const settled = (records: readonly object[], ids: ReadonlyMap<unknown, string>): unknown =>
  JSON.parse(JSON.stringify(records), (key, value) => {
    // What the program writes asks to be laid out again.
    if (key === 'stale' || key === 'kept' || key === 'keptCache' || key === 'top') return undefined
    return key === 'id' || key === 'pivot' ? (ids.get(value) ?? 0) : value
  })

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
  const again = (await savedParts(back)).get('xl/workbook.xml')!
  assert.match(again, /<x14:slicerCaches>.*<x15:slicerCaches /, 'those of tables are listed apart')
})

test('items that come after a file was saved are known as new', async () => {
  const parts = await savedParts(withPivots())
  const cache = 'xl/pivotCache/pivotCacheDefinition1.xml'
  parts.set(cache, parts.get(cache)!.replace(' refreshOnLoad="1"', ''))
  const back = await openParts(Object.fromEntries(parts))
  back.setInput(back.sheets[0]!, 4, 1, 'Coffee')
  refreshPivots(allPivots(back))
  assert.deepEqual(back.sheets[1]!.pivots[0]!.added, { Product: ['Coffee'] })
})

test('charts follow their pivot tables after saving and opening, also those over the data model', async () => {
  const wb = withPivots()
  const [data, report] = wb.sheets
  addToModel(wb, 'Sales')
  const fields = { rows: ['Sales[Region]'], vals: [{ f: 'Sales[Sales]' }] }
  report!.pivots = [report!.pivots[1]!, newPivot(wb, { model: true }, { r: 0, c: 0 }, fields)]
  for (const pivot of report!.pivots) {
    const plan = planPivot(report!, pivot)
    writePivot(plan)
    data!.charts.push(newPivotChart(report!, pivot, 'column', {}))
    followPivot(report!, pivot, plan.result)
  }
  const back = await reopened(wb)
  const names = back.sheets[0]!.charts.map(({ pivot }) => findPivot(back, pivot)?.pv.name)
  assert.deepEqual(names, ['Plain', 'PivotTable1'])
})

test('a chart over several levels of labels shows no subtotals', async () => {
  const wb = withPivots()
  const report = wb.sheets[1]!
  const pivot = report.pivots[1]!
  Object.assign(pivot, { sort: {}, folded: {} })
  report.pivots = [pivot]
  const plan = planPivot(report, pivot)
  writePivot(plan)
  report.charts.push(newPivotChart(report, pivot, 'column'))
  followPivot(report, pivot, plan.result)
  const shown = structuredClone(report.charts[0]!.series.map(({ cat, val }) => [cat, val]))

  // Other programs name all cells, and list the rows of the table.
  const parts = await savedParts(wb)
  const edit = (part: string, from: string | RegExp, to: string): void => {
    assert.match(parts.get(part)!, new RegExp(from))
    parts.set(
      part,
      parts.get(part)!.replace(from, () => to),
    )
  }
  const outer = '<i><x/></i>'
  const inner = '<i r="1"><x/></i>'
  const rows = [outer, inner, inner, outer, inner, outer, inner, '<i t="grand"><x/></i>'].join('')
  edit('xl/pivotCache/pivotCacheDefinition1.xml', ' refreshOnLoad="1"', '')
  edit('xl/pivotTables/pivotTable1.xml', '</rowFields>', `</rowFields><rowItems>${rows}</rowItems>`)
  const chart = 'xl/charts/chart1.xml'
  const cells = (column: string): string => `<c:f>'Bob''s report'!$${column}$22:$${column}$29</c:f>`
  edit(
    chart,
    /<c:cat>.*?<\/c:cat>/,
    `<c:cat><c:multiLvlStrRef>${cells('B')}<c:multiLvlStrCache/></c:multiLvlStrRef></c:cat>`,
  )
  edit(chart, /(?<=<c:val>.*?)<c:f>.*?<\/c:f>/, cells('C'))
  const [back] = (await openParts(Object.fromEntries(parts))).sheets[1]!.charts
  assert.deepEqual(
    back!.series.map(({ cat, val }) => [cat, val]),
    shown,
  )
  assert.deepEqual((await savedParts(await openParts(Object.fromEntries(parts)))).get(chart), parts.get(chart))
})

test('a chart shows the points that its file keeps, whatever cells it names, until its table is laid out again', async () => {
  const wb = withPivots()
  const report = wb.sheets[1]!
  const pivot = newPivot(wb, { table: 'Sales' }, { r: 0, c: 0 }, { rows: ['Product'], vals: [{ f: 'Sales' }] })
  report.pivots = [pivot]
  const show = (on: Workbook): void => {
    const [own] = on.sheets[1]!.pivots
    const plan = planPivot(on.sheets[1]!, own!)
    writePivot(plan)
    followPivot(on.sheets[1]!, own!, plan.result)
  }
  report.charts.push(newPivotChart(report, pivot, 'column'))
  show(wb)
  const parts = await savedParts(wb)
  const chart = 'xl/charts/chart1.xml'
  const one = (cell: string): string =>
    parts.get(chart)!.replace(/<c:f>.*?<\/c:f>/g, `<c:f>'Bob''s report'!${cell}</c:f>`)
  parts.set(chart, one('$A$1'))
  const back = await openParts(Object.fromEntries(parts))
  const shown = ({ sheets }: Workbook) => sheets[1]!.charts[0]!.series.map(({ val, ownVal }) => [val, ownVal?.values])
  assert.deepEqual(shown(back), [[null, [20, 17.5]]])
  back.insertRows(back.sheets[1]!, 0, 2)
  const moved = (await savedParts(back)).get(chart)
  assert.equal(moved, one('$A$3'))

  back.setInput(back.sheets[0]!, 1, 3, '11')
  show(back)
  const after = (await savedParts(back)).get(chart)!
  assert.match(after, /<c:f>'Bob''s report'!\$B\$4:\$B\$5<.*?<c:v>20<.*?<c:v>18</)
})

test('charts of other programs keep their looks when their pivot table gets more or fewer columns', async () => {
  const wb = withPivots()
  const report = wb.sheets[1]!
  const pivot = newPivot(wb, { table: 'Sales' }, { r: 0, c: 0 }, { cols: ['Product'], vals: [{ f: 'Sales' }] })
  report.pivots = [pivot]
  const show = (on: Workbook): void => {
    const sheet = on.sheets[1]!
    for (const pivot of sheet.pivots) {
      const plan = planPivot(sheet, pivot)
      writePivot(plan)
      followPivot(sheet, pivot, plan.result)
    }
  }
  report.charts.push(newPivotChart(report, pivot, 'column'))
  show(wb)
  const parts = await savedParts(wb)
  const chart = 'xl/charts/chart1.xml'
  parts.set(chart, parts.get(chart)!.replace('<c:plotArea>', '<c:plotArea foreign="1">'))
  const open = () => openParts(Object.fromEntries(parts))
  const seriesAfter = async (change: (on: Workbook) => void) => {
    const on = await open()
    change(on)
    show(on)
    const text = (await savedParts(on)).get(chart)!
    assert.match(text, /<c:plotArea foreign="1">/)
    return [...text.matchAll(/<c:idx val="(\d)"\/>.*?<c:v>(.*?)<.*?<c:f>[^<]*<.*?<c:f>([^<]*)</g)].map(found =>
      found.slice(1),
    )
  }
  const cells = (column: string): string => `'Bob''s report'!$${column}$3`
  const before = [
    ['0', 'Milk &amp; &lt;more&gt;', cells('B')],
    ['1', 'Tea', cells('C')],
  ]
  assert.deepEqual(await seriesAfter(() => {}), before)
  const more = await seriesAfter(on => on.setInput(on.sheets[0]!, 1, 1, 'Water'))
  assert.deepEqual(more, [...before, ['2', 'Water', cells('D')]])
  const fewer = await seriesAfter(on => void (on.sheets[1]!.pivots[0]!.hidden = { Product: ['Tea'] }))
  assert.deepEqual(fewer, before.slice(0, 1))
})

test('a slicer over a field that its pivot table filters too leaves that filter to the table', async () => {
  const wb = withPivots()
  const report = wb.sheets[1]!
  const [, plain] = report.pivots
  const other = { ...plain!, id: 'p3', name: 'All', anchor: { r: 40, c: 1 }, out: { r1: 40, c1: 1, r2: 45, c2: 2 } }
  report.pivots = [{ ...plain!, hidden: { Region: ['east', 'North'] } }, other]
  report.objects = [{ ...controls[0]!, src: { pivot: 'p2', also: ['p3'], field: 'Region' }, hiddenItems: ['North'] }]
  const told: string[] = []
  const back = (await reopened(wb, { onLoss: sentence => told.push(sentence) })).sheets[1]!
  assert.match(told.join(), /^In other programs the PivotTables "Plain" and "All" will hide the same items of "Region"/)
  const shown = (on: Workbook, pivot: Pivot) => (computePivot(on, pivot) as PivotResult).cells.map(({ v }) => v)
  assert.deepEqual(shown(back.wb, back.pivots[0]!), shown(wb, report.pivots[0]!))
  assert.deepEqual(back.objects[0]!.hiddenItems, ['North'])
  assert.deepEqual(
    back.pivots.map(({ hidden }) => hidden),
    [{ Region: ['east', 'North'] }, {}],
  )
})

test('a report whose data is blank or has other names keeps its cells, fields and slicers', async () => {
  const wb = withPivots()
  const [data, report] = wb.sheets
  report!.pivots = [{ ...report!.pivots[1]!, out: { r1: 20, c1: 1, r2: 25, c2: 2 } }]
  wb.setInput(report!, 21, 2, '42')
  report!.objects = [{ ...controls[0]!, src: { pivot: 'p2', field: 'Region' }, hiddenItems: ['North'] }]
  for (const other of ['New ', '']) {
    for (const c of [0, 1, 3]) wb.setInput(data!, 0, c, other && other + c)
    const told: string[] = []
    const back = await reopened(wb, { onLoss: sentence => told.push(sentence) })
    const [source, shown] = back.sheets
    const { src, rows, vals } = shown!.pivots[0]!
    assert.deepEqual([shown!.getValue(21, 2), src.s, src.r2, rows], [42, source!.uid, 4, ['Region', 'Product']])
    assert.deepEqual([vals, shown!.objects[0]?.hiddenItems], [report!.pivots[0]!.vals, ['North']])
    assert.deepEqual(told, [
      'Other programs will only show the last values of the PivotTable "Plain": its source data is gone or has other columns, or there is no room for it.',
    ])
  }
})

test('a chart of a pivot table without fields comes back as one that follows it', async () => {
  const wb = withPivots()
  const [, report] = wb.sheets
  report!.pivots = [{ ...report!.pivots[1]!, rows: [], cols: [], vals: [], filters: [] }]
  report!.charts = [newPivotChart(report!, report!.pivots[0]!, 'column')]
  const back = (await reopened(wb)).sheets[1]!
  assert.deepEqual([back.charts.map(({ series }) => series), back.objects], [[[]], []])
  assert.equal(back.charts[0]!.pivot, back.pivots[0]!.id)
})

test('the cells of a report filter are its own while another one, whose column is gone, still shows', async () => {
  for (const [gone, left] of [
    [1, [null, 'Day']],
    [2, ['Product', null]],
  ] as const) {
    const wb = withPivots()
    const [data, sheet] = wb.sheets
    const pivot = { ...sheet!.pivots[0]!, cols: [], filters: ['Product', 'Day'], names: {}, group: {}, hidden: {} }
    sheet!.pivots = [pivot]
    refreshPivots([{ sheet: sheet!, pv: pivot }])
    wb.deleteCols(data!, gone, 1)
    for (const on of [wb, await reopened(wb)]) {
      const own = on.sheets[1]!
      const found = [0, 1].map(r => filterAt(own, r, 1)?.f ?? null)
      assert.deepEqual([own.getValue(0, 0), own.getValue(1, 0), found], ['Product', 'Day', left])
    }
  }
})

test('slicers whose column or report is gone are left out with a word', async () => {
  const wb = withPivots()
  const [data, report] = wb.sheets
  report!.pivots = []
  const slicer = (caption: string, src: ObjectRecord['src']): ObjectRecord => ({ ...controls[0]!, caption, src })
  report!.objects = [
    slicer('Report', { pivot: 'p2', field: 'Region' }),
    slicer('Table', { table: 'Sales', col: 'Day' }),
  ]
  data!.tables = []
  const told: string[] = []
  const back = await reopened(wb, { onLoss: sentence => told.push(sentence) })
  assert.deepEqual(back.sheets[1]!.objects, [])
  assert.deepEqual(told, [
    'The slicer "Report" was left out: its field is gone, or its PivotTable was saved as its values.',
    'The slicer "Table" was left out: its column is gone, or its table has no header row.',
  ])
})

test('odd fields, captions and places give files that other programs take, and come back', async () => {
  const wb = new Workbook()
  const data = wb.sheets[0]!
  const rows = [
    ['Unit\nPrice', 'Sales', 'sales', 'Time'],
    ['a\nb', '1', '2', '10:30'],
    ['_x0041_', '3', '4', '0:00'],
  ]
  for (const [r, row] of rows.entries()) for (const [c, text] of row.entries()) wb.setInput(data, r, c, text)
  const settings = { layout: 'tabular', subtotals: true, grandRows: true, grandCols: true, style: null } as const
  const common = { ...settings, src: { s: data.uid, r1: 0, c1: 0, r2: 2, c2: 3 }, cols: [], filters: [], group: {} }
  const report = wb.addSheet('Report')
  report.pivots = [
    pivotOf({
      ...common,
      id: 'p1',
      name: 'Above',
      anchor: { r: 0, c: 0 },
      rows: ['Unit\nPrice', 'Time'],
      vals: [
        { f: 'Sales', fn: 'sum' },
        { f: 'sales', fn: 'sum' },
        { f: 'Sales', fn: 'max', name: 'Sales' },
      ],
      hidden: { 'Unit\nPrice': ['a\nb'], Time: ['0:00'] },
      // It had fewer rows when it was laid out: now it would reach into the next one.
      out: { r1: 0, c1: 0, r2: 1, c2: 4 },
    }),
    pivotOf({
      ...common,
      id: 'p2',
      name: 'Filters alone',
      anchor: { r: 2, c: 0 },
      rows: [],
      vals: [],
      filters: ['Time'],
      hidden: {},
      out: { r1: 2, c1: 0, r2: 19, c2: 2 },
    }),
  ]
  report.objects = [{ ...controls[0]!, src: { pivot: 'p1', field: 'sales' }, hiddenItems: ['4'] }]
  const parts = await savedParts(wb)
  const namesIn = (part: string, element: string) =>
    [...parts.get(part)!.matchAll(new RegExp(`<${element} name="([^"]*)"`, 'g'))].map(([, name]) => name)
  const fields = namesIn('xl/pivotCache/pivotCacheDefinition1.xml', 'cacheField')
  assert.deepEqual(fields, ['Unit_x000A_Price', 'Sales', 'sales2', 'Time'])
  const captions = namesIn('xl/pivotTables/pivotTable1.xml', 'dataField')
  assert.deepEqual(captions, ['Sum of Sales', 'Sum of sales ', 'Sales '])
  assert.match(
    parts.get('xl/pivotCache/pivotCacheDefinition1.xml')!,
    /<d v="1899-12-30T10:30:00"\/><d v="1899-12-30T00/,
  )
  assert.match(parts.get('xl/pivotTables/pivotTable1.xml')!, /<location ref="A1:E2"/)

  const back = await reopened(wb)
  const sheet = back.sheets[1]!
  const ids = new Map(sheet.pivots.map(({ id }, i) => [id, `p${i + 1}`]))
  const expected = report.pivots.map(pivot => ({ ...pivot, src: { ...pivot.src, s: back.sheets[0]!.uid } }))
  assert.deepEqual(settled(sheet.pivots, ids), JSON.parse(JSON.stringify(expected)))
  const { src, hiddenItems } = sheet.objects[0]!
  assert.deepEqual([src, hiddenItems], [{ pivot: sheet.pivots[0]!.id, field: 'sales' }, ['4']])
})

test('pivot tables that the program could not build again keep their cells and say why', async () => {
  const source = withPivots()
  source.defineName('Recent', `=OFFSET(${source.sheets[0]!.name}!$A$1,0,0,4,3)`)
  const parts = await savedParts(source)
  const changed = async (part: string, from: string | RegExp, to: string) => {
    const text = parts.get(part)!
    assert.notEqual(text.replace(from, to), text, `${part} has ${String(from)}`)
    const wb = await openParts(Object.fromEntries(new Map(parts).set(part, text.replace(from, to))))
    const told = [...wb.importWarnings, ...wb.importRemarks]
    return told.map(sentence => /(?:because|here:) (.*)\.$/.exec(sentence)?.[1] ?? sentence)
  }
  const OUTSIDE = 'it gets its data from outside this workbook'
  const cache = 'xl/pivotCache/pivotCacheDefinition1.xml'
  const table = 'xl/pivotTables/pivotTable1.xml'
  const outer = 'xl/pivotTables/pivotTable2.xml'
  const FORM = "it is laid out in a form Quintabel doesn't have yet"
  for (const [part, from, to, reason] of [
    [cache, 'type="worksheet"', 'type="external"', OUTSIDE],
    [cache, 'name="Sales"/></cacheSource>', 'name="Sales" r:id="rId2"/></cacheSource>', OUTSIDE],
    [cache, 'name="Sales"/></cacheSource>', 'name="Gone"/></cacheSource>', "its source data can't be found"],
    [cache, 'name="Sales"/></cacheSource>', 'name="Recent"/></cacheSource>', 'its source is a formula'],
    [cache, '<cacheField name="Sales"', '<cacheField formula="1" name="Sales"', 'it has calculated fields'],
    [cache, '<extLst>', '<calculatedItems count="1"/><extLst>', 'it has calculated items'],
    [cache, 'groupBy="months"', 'groupBy="days"', "it groups items in a way Quintabel can't show yet"],
    [table, 'subtotal="count"', 'subtotal="var"', "it sums with var, which Quintabel doesn't have yet"],
    [table, /<location[^>]*>/, '', "its place on the sheet can't be read"],
    [table, '<field x="2"/><field x="-2"/>', '<field x="-2"/><field x="2"/>', FORM],
    [outer, '<pivotField axis="axisRow"', '<pivotField insertBlankRow="1" axis="axisRow"', FORM],
    [outer, '<pivotField axis="axisRow"', '<pivotField subtotalTop="0" axis="axisRow"', FORM],
    [outer, '<pivotField axis="axisRow"', '<pivotField avgSubtotal="1" axis="axisRow"', FORM],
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

test('a refresh changes nothing of what another program has laid out; what it would change is kept', async () => {
  const wb = withPivots()
  const report = wb.sheets[1]!
  const [, plain] = report.pivots
  Object.assign(plain!, {
    anchor: { r: 2, c: 0 },
    layout: 'tabular',
    folded: {},
    sort: {},
    rows: ['Region', 'Day'],
    vals: [{ f: 'Sales', fn: 'max' }],
  })
  report.pivots = [plain!]
  writePivot(planPivot(report, plain!))
  // People have formatted its cells, not its field.
  const { r1, r2, c2 } = plain!.out!
  for (let r = r1 + 1; r <= r2; r++) wb.setStyle(report, r, c2, { ...report.getStyle(r, c2), numFmt: '0%' })
  const parts = await savedParts(wb)
  const cache = 'xl/pivotCache/pivotCacheDefinition1.xml'
  const table = 'xl/pivotTables/pivotTable1.xml'
  parts.set(cache, parts.get(cache)!.replace(' refreshOnLoad="1"', ''))
  const look = ({ sheets }: Workbook): string[] => {
    const found: string[] = []
    sheets[1]!.eachValue({ r1: 0, c1: 0, r2: 30, c2: 9 }, (value, r, c) => {
      if (value !== null) found.push(`${r},${c} ${formatValue(value, sheets[1]!.getStyle(r, c).numFmt).text}`)
    })
    return found
  }
  const refreshed = async (part: string, from: string | RegExp, to: string): Promise<string | undefined> => {
    const text = parts.get(part)!.replace(from, to)
    assert.ok(from === '' || text !== parts.get(part), `${part} has ${String(from)}`)
    const own = await openParts(Object.fromEntries(new Map(parts).set(part, text)))
    const before = look(own)
    refreshPivots(allPivots(own))
    assert.deepEqual(look(own), before)
    return own.importRemarks[0]?.replace(/^.*here: /, '')
  }
  const scope = (more: string): string =>
    `<autoSortScope><pivotArea><references><reference field="4294967294"><x v="0"/></reference>${more}</references></pivotArea></autoSortScope></pivotField>`
  const byValue = (more: string): [RegExp, string] => [
    /(<pivotField axis="axisRow")( .*?)<\/pivotField>/,
    `$1 sortType="descending"$2${scope(more)}`,
  ]
  assert.equal(await refreshed(table, '', ''), undefined)
  assert.equal(await refreshed(table, /(<pivotField[^>]*) compact="0"/g, '$1'), undefined)
  assert.equal(
    await refreshed(cache, /(name="Day".*?)<\/cacheField>/, '$1<fieldGroup par="4"/></cacheField>'),
    undefined,
  )
  const FORM = "it is laid out in a form Quintabel doesn't have yet."
  assert.equal(await refreshed(table, 'firstDataRow="1"', 'firstDataRow="2"'), FORM)
  assert.equal(
    await refreshed(table, ...byValue('<reference field="1"><x v="0"/></reference>')),
    "it sorts items by the values of one column or row, which Quintabel can't do yet.",
  )
})

test('pivot tables over the same cells share their records, and a slicer filters several', async () => {
  const wb = withPivots()
  const report = wb.sheets[1]!
  const [, plain] = report.pivots
  const place = (r: number) => ({ anchor: { r, c: 0 }, out: { r1: r, c1: 0, r2: r + 3, c2: 1 } })
  const byDay = { ...plain!, rows: ['Day'], sort: {}, folded: {} }
  report.pivots = [
    { ...plain!, ...place(0) },
    { ...byDay, id: 'p3', name: 'Days', ...place(20) },
    // One blank day keeps other programs from grouping: they see the days, the program its months.
    { ...byDay, id: 'p4', name: 'Months', group: { Day: 'months' }, hidden: { Day: ['Feb'] }, ...place(40) },
  ]
  wb.setInput(wb.sheets[0]!, 4, 2, '')
  report.objects = [{ ...controls[0]!, src: { pivot: 'p2', also: ['p3', 'p4'], field: 'Region' } }]
  const parts = await savedParts(wb)
  const caches = [...parts.keys()].filter(name => name.startsWith('xl/pivotCache/pivotCacheDefinition'))
  assert.equal(caches.length, 2)
  const back = (await reopened(wb)).sheets[1]!
  const [first, second, third] = back.pivots
  assert.deepEqual(back.objects[0]!.src, { pivot: first!.id, also: [second!.id, third!.id], field: 'Region' })
  assert.deepEqual([third!.group, third!.hidden], [{ Day: 'months' }, { Day: ['Feb'] }])
})

test('pivot tables of other programs go back as they came, until they or their cells are changed', async () => {
  const own = await savedParts(withPivots())
  const table = 'xl/pivotTables/pivotTable2.xml'
  // Another program doesn't ask for a refresh, and has the table's cells and things the program knows nothing of.
  const parts = new Map(own)
  const edit = (part: string, from: string | RegExp, to: string): void => {
    assert.notEqual(parts.get(part)!.replace(from, to), parts.get(part), part)
    parts.set(part, parts.get(part)!.replace(from, to))
  }
  for (const n of [1, 2]) {
    const cache = `xl/pivotCache/pivotCacheDefinition${n}.xml`
    if (parts.has(cache)) edit(cache, ' refreshOnLoad="1"', '')
  }
  edit('xl/worksheets/sheet2.xml', /<sheetData\/>|<sheetData><\/sheetData>/, CELLS)
  edit(
    table,
    '<pivotTableStyleInfo',
    '<chartFormats count="1"><chartFormat chart="3" format="1"/></chartFormats><pivotTableStyleInfo',
  )
  const file = (more: [string, string][] = []) => openParts(Object.fromEntries(new Map([...parts, ...more])))
  const chartFormats = async (wb: Workbook): Promise<string[]> => {
    const told: string[] = []
    const saved = [...(await savedParts(wb, { onLoss: sentence => told.push(sentence) }))]
    const found = saved.filter(
      ([name, text]) => name.startsWith('xl/pivotTables/pivot') && text.includes('chartFormats'),
    )
    return [...found.map(([, text]) => /<location ref="([^"]*)"/.exec(text)![1]!), ...told]
  }
  const wb = await file()
  const sheet = wb.sheets[1]!
  assert.deepEqual(await chartFormats(wb), ['B21:C27'])
  wb.insertRows(sheet, 5, 2)
  assert.deepEqual(await chartFormats(Workbook.deserialize(structuredClone(wb.serialize()))), ['B23:C29'])
  writePivot(planPivot(sheet, sheet.pivots[1]!))
  assert.deepEqual(await chartFormats(wb), [])

  // The records that go back are those of a column that is called otherwise now.
  const renamed = await file()
  renamed.renameTableColumn(renamed.sheets[0]!.tables[0]!, 0, "Bob's area")
  const [again] = (await reopened(renamed)).sheets[1]!.pivots
  assert.deepEqual([again!.kept !== undefined, again!.rows], [true, ["Bob's area"]])
  // A new column stands where the renamed one was.
  const grown = await file()
  grown.insertCols(grown.sheets[0]!, 1, 1)
  grown.renameTableColumn(grown.sheets[0]!.tables[0]!, 2, 'Article')
  grown.setInput(grown.sheets[0]!, 0, 2, 'Article')
  const reports = (await reopened(grown)).sheets[1]!.pivots
  assert.deepEqual(reports.find(({ name }) => name === 'By region')!.filters, ['Article'])

  const lacking = await file([[table, parts.get(table)!.replace('subtotal="max"', 'subtotal="var"')]])
  assert.deepEqual(lacking.importRemarks, [
    'The PivotTable "Plain" is kept in the file, but can\'t be used here: it sums with var, which Quintabel doesn\'t have yet.',
  ])
  assert.deepEqual(await chartFormats(lacking), ['B21:C27'])
  const asValues = ['The PivotTable "Plain" was saved as its values, because its cells were changed.']
  const [, report] = lacking.sheets
  const [plain] = report!.keptPivots
  lacking.setInput(report!, 26, 1, 'Total')
  plain!.cells = cellsDigest(report!, plain!.out)
  lacking.insertRows(report!, 23, 1)
  assert.deepEqual(await chartFormats(lacking), asValues)
  lacking.deleteRows(report!, 23, 1)
  assert.deepEqual(await chartFormats(lacking), ['B21:C27'])
  lacking.setInput(report!, 21, 2, '5')
  assert.deepEqual(await chartFormats(lacking), asValues)
})

test('records that a file kept go back only while their list has the same columns', async () => {
  const steps: ((wb: Workbook) => unknown)[] = [
    () => {},
    wb => wb.insertCols(wb.sheets[0]!, 1, 1),
    wb => wb.deleteCols(wb.sheets[0]!, 2, 1),
  ]
  for (const [added, step] of steps.entries()) {
    const made = new Workbook()
    const [data] = made.sheets
    for (const [r, row] of ROWS.entries()) for (const [c, text] of row.entries()) made.setInput(data!, r, c, text)
    const source = { s: data!.uid, r1: 0, c1: 0, r2: 4, c2: 3 }
    const fields = { rows: ['Region'], vals: [{ f: 'Sales', fn: 'sum' }] }
    const report = made.addSheet('Report')
    report.pivots = [newPivot(made, source, { r: 0, c: 0 }, fields)]
    made.batch(() => writePivot(planPivot(report, report.pivots[0]!)))
    const path = 'xl/pivotCache/pivotCacheDefinition1.xml'
    const parts = await savedParts(made)
    // Other programs don't ask for a refresh.
    parts.set(path, parts.get(path)!.replace(' refreshOnLoad="1"', ''))
    const wb = await openParts(Object.fromEntries(parts))
    assert.ok(wb.sheets[1]!.pivots[0]!.kept)
    step(wb)
    const [, cache = ''] = [...(await savedParts(wb))].find(([name]) => name.startsWith('xl/pivotCache/pivotCacheDef'))!
    const last = ['D', 'E', 'C'][added]
    assert.match(cache, new RegExp(`ref="A1:${last}5"`))
    assert.equal(cache.match(/<cacheField /g)?.length, [4, 5, 3][added])
  }
})

test('groups of dates keep their order and what is folded, also beside a blank that only the program can group', async () => {
  for (const last of ['12/31/2024', '']) {
    const wb = withPivots()
    const [data, report] = wb.sheets
    wb.setInput(data!, 4, 2, last)
    const order = last ? ['May', 'Feb', 'Jan', 'Dec'] : ['May', '(blank)', 'Feb', 'Jan']
    const [pivot] = report!.pivots
    report!.pivots = [pivot!]
    Object.assign(pivot!, {
      rows: ['Day', 'Region'],
      cols: [],
      hidden: {},
      folded: { Day: ['Feb', 'Jan'] },
      order: { Day: order },
    })
    wb.batch(() => writePivot(planPivot(report!, pivot!)))
    const [again] = (await reopened(wb)).sheets[1]!.pivots
    const shownOrder = again!.order?.['Day']?.filter(label => order.includes(label))
    assert.deepEqual([shownOrder, again!.folded?.['Day']?.toSorted()], [order, ['Feb', 'Jan']])
  }
})

test('values without a format come back so, although their source has one', async () => {
  const wb = withPivots()
  const [data, report] = wb.sheets
  wb.setStyle(data!, 1, 3, { numFmt: '0.00' })
  const vals = [
    { f: 'Sales', fn: 'sum', fmt: 'General' },
    { f: 'Sales', fn: 'max' },
  ]
  report!.pivots = [newPivot(wb, { table: 'Sales' }, { r: 0, c: 0 }, { rows: ['Region'], vals })]
  assert.deepEqual((await reopened(wb)).sheets[1]!.pivots[0]?.vals, vals)
})
