import assert from 'node:assert/strict'
import { test } from 'node:test'
import { inferSchema } from '../../data/xml-map/schema.ts'
import { Workbook } from '../../index.ts'
import { pivotOf } from '../../workbook/pivot-records.ts'
import type { Query } from '../../workbook/query-records.ts'
import { newOptions } from '../../workbook/xml-map-records.ts'
import { b64Utf8 } from './own-items.ts'
import { openParts, relationships, reopened, savedParts } from './package-fixture.ts'

test('queries, the data model and XML maps come back, tied to the sheets of the same names', async () => {
  const wb = new Workbook()
  const gone = wb.addSheet('Gone')
  const sales = wb.addSheet('Vent\u00e9 \u6771')
  const query = (name: string, load: Query['load']): Query => ({
    id: name,
    name,
    source: { kind: 'query', query: 'Orders' },
    steps: [],
    load,
  })
  wb.queries = [
    query('Orders', { to: 'table', sheet: sales.uid, table: 'Orders' }),
    query('Old', { to: 'table', sheet: gone.uid }),
    query('Bare', null),
  ]
  const model = { tables: ['Orders'], rels: [], measures: [], cols: [], layout: { Orders: { x: 1, y: 2 } } }
  wb.model = model
  const pivot = pivotOf({ id: 'p1', name: 'P', anchor: { r: 2, c: 3 }, src: { model: true }, rows: ['Region'] })
  sales.pivots = [pivot]
  const place = { anchor: { r: 0, c: 0, dx: 0, dy: 0 }, w: 184, h: 100 }
  const slicer = {
    id: 's',
    kind: 'slicer',
    src: { pivot: 'p1', field: 'Orders[Region]' },
    hiddenItems: ['East'],
    ...place,
  }
  sales.objects = [slicer]
  const map = { name: 'M', schema: inferSchema('<a/>'), lists: [], source: 'a.xml', props: newOptions() }
  const cell = { sheet: sales.uid, r: 1, c: 0, path: '/a' }
  wb.props.xmlMaps = [{ ...map, cells: [cell, { ...cell, sheet: gone.uid }] }]
  wb.deleteSheet(gone)

  const back = await reopened(wb)
  const { uid, pivots, objects } = back.getSheet(sales.name)!
  assert.deepEqual(back.queries, [
    query('Orders', { to: 'table', sheet: uid, table: 'Orders' }),
    query('Old', { to: 'table', sheet: null }),
    query('Bare', null),
  ])
  assert.deepEqual(back.model, model)
  assert.deepEqual([pivots, objects], [[pivot], [slicer]])
  assert.deepEqual(back.props.xmlMaps, [{ ...map, cells: [{ ...cell, sheet: uid }] }])
  assert.deepEqual(back.importWarnings, [])
  assert.ok(![...(await savedParts(new Workbook())).keys()].some(name => name.startsWith('customXml/')))
})

test('rows that were hidden by hand stay so under a filter, whether that shows them or not', async () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  for (const [r, town] of ['Town', 'Rome', 'Oslo', 'Rome', 'Oslo', 'Rome'].entries()) wb.setInput(sheet, r, 0, town)
  sheet.filter = { r1: 0, c1: 0, r2: 5, c2: 0, criteria: { 0: { values: ['Rome'] } } }
  sheet.filteredRows.add(2).add(4)
  sheet.hiddenRows.add(3, 4)
  sheet.insertedRows.add(5)
  const back = (await reopened(wb)).sheets[0]!
  const rows = [back.hiddenRows, back.filteredRows, back.insertedRows].map(set => [...set])
  assert.deepEqual(rows, [[3, 4], [2, 4], [5]])
})

test('items of other programs get names of their own beside those of this one', async () => {
  const wb = await openParts({
    'xl/_rels/workbook.xml.rels': relationships(
      ['r1', 'worksheet', 'worksheets/sheet1.xml'],
      ['r2', 'customXml', '../customXml/item1.xml'],
    ),
    'xl/worksheets/sheet1.xml': '<worksheet><sheetData/></worksheet>',
    'customXml/item1.xml': '<theirs xmlns="urn:theirs"/>',
  })
  wb.sheets[0]!.insertedRows.add(2)
  const parts = [...(await savedParts(wb))].filter(([name]) => /^customXml\/item\d/.test(name))
  assert.deepEqual(
    parts.map(([, text]) => /xmlns="([^"]*)"/.exec(text)?.[1]),
    ['urn:kestrelbayworkshops:quintabel:rows', 'urn:theirs'],
  )
})

test('a damaged item costs a warning, and one of another shape nothing', async () => {
  const item = (name: string, text: string) => `<own xmlns="urn:kestrelbayworkshops:quintabel:${name}">${text}</own>`
  const wb = await openParts({
    'xl/_rels/workbook.xml.rels': relationships(
      ['r1', 'worksheet', 'worksheets/sheet1.xml'],
      ['r2', 'customXml', '../customXml/item1.xml'],
      ['r3', 'customXml', '../customXml/item2.xml'],
      ['r4', 'customXml', '../customXml/item3.xml'],
    ),
    'xl/worksheets/sheet1.xml': '<worksheet><sheetData/></worksheet>',
    'customXml/item1.xml': item('queries', '%%%'),
    'customXml/item2.xml': item('model', b64Utf8('[1]')),
    'customXml/item3.xml': item('controls', b64Utf8('{"a":1}')),
  })
  assert.equal(wb.model, null)
  assert.deepEqual(wb.importWarnings, [
    'The Get Data queries saved in this file could not be read.',
    'The controls saved in this file could not be read.',
  ])
})
