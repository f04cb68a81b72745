import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Workbook } from '../../index.ts'
import type { CellValue } from '../../types.ts'
import {
  exportFrom,
  exportProblem,
  importInto,
  inferSchema,
  layOut,
  mapElement,
  newMap,
  newMapName,
  planMapping,
  readDocument,
  rowColumns,
  rowElement,
  textOfNode,
  typed,
  unmapElement,
  type XmlMap,
  xmlFileText,
  xmlMapsOf,
} from './index.ts'

const ORDERS = `<orders day="2024-01-15">
  <order id="007"><name>Ada &amp; Co</name><qty>2</qty><to><city>Alby</city></to></order>
  <order id="8"><name>=A1</name><qty>1.5</qty><to><city>Brand</city></to></order>
</orders>`

/** A workbook with a map of a document laid out at C3. */
function withMap(text: string): { wb: Workbook; map: XmlMap; run: (text: string, isAppending?: boolean) => unknown } {
  const wb = new Workbook()
  const map = newMap([], inferSchema(text), 'C:\\data\\Orders.XML')
  xmlMapsOf(wb).push(map)
  layOut(map, wb.sheets[0]!, { r: 2, c: 2 })
  return { wb, map, run: (next, isAppending) => importInto(wb, wb.props.xmlMaps![0]!, next, isAppending) }
}
const rowsOf = (wb: Workbook, r1: number, r2: number, c1 = 2, c2 = 5): CellValue[][] =>
  Array.from({ length: r2 - r1 + 1 }, (_, r) =>
    Array.from({ length: c2 - c1 + 1 }, (_, c) => wb.sheets[0]!.getValue(r1 + r, c1 + c)),
  )
const order = (id: number): string => `<order id="${id}"><name>N${id}</name><qty>${id}</qty></order>`
const orders = (...ids: number[]): string => `<orders>${ids.map(order).join('')}</orders>`

test('a schema is the union of what occurs', () => {
  const cases: [text: string, row: string | undefined, columns: string[]][] = [
    [
      '<orders><order id="1"><item>a</item><item>b</item></order><order id="2"><item>c</item></order></orders>',
      '/orders/order',
      ['@id'],
    ],
    ['<r><a x="1">5</a></r>', undefined, []],
    ['<r><a n="1">Lamp<!-- --></a><a n="2"/><b><c d="1">2</c>3</b></r>', '/r/a', ['@n', '.']],
    ['<r><a><p in="EUR">5</p>so<b/></a><a/></r>', '/r/a', ['p/@in', 'p', 'b']],
    ['<r><name>A</name><town>B</town></r>', undefined, []],
    [ORDERS, '/orders/order', ['@id', 'name', 'qty', 'to/city']],
    ['<r xmlns:x="u" x:id="3"><x:a xmlns:y="v" n="1"/><x:a n="2"/></r>', '/r/a', ['@n']],
  ]
  for (const [text, path, columns] of cases) {
    const row = rowElement(inferSchema(text))
    assert.equal(row?.path, path, text)
    assert.deepEqual(row ? rowColumns(row).map(({ rel }) => rel) : [], columns, text)
  }
  const { kids } = inferSchema('<r><item>a</item><item>b</item></r>')
  assert.deepEqual(rowColumns(kids[0]!), [{ rel: '.', header: 'item' }])
  const taken = ['orders_Map', 'orders_Map2', 'Orders_Map3'].map(name => ({ name }))
  assert.equal(newMapName(taken, 'orders'), 'orders_Map3')
})

test('texts become numbers only where nothing of them is lost', () => {
  const cases: [text: string, value: unknown][] = [
    ['007', '007'],
    ['-007', -7],
    ['1e5', 100_000],
    ['0.5', 0.5],
    ['True', 'True'],
    ['false', false],
    ['', ''],
    [' 12', ' 12'],
    ['+5', '+5'],
    ['5.', '5.'],
    ['1,000', '1,000'],
    ['4111111111111111234', '4111111111111111234'],
    ['0.30000000000000004', 0.30000000000000004],
    ['1e999', '1e999'],
  ]
  for (const [text, value] of cases) assert.equal(typed(text), value, text)
  const { root } = readDocument('<a>  Hello <b>big</b> world</a>')
  assert.equal(textOfNode(root), 'Hello  worldbig')
})

test('files are read in the encoding that they are in', () => {
  const text = '<?xml version="1.0" encoding="ENCODING"?>\r\n<a>Žofie é</a>'
  const utf16 = Buffer.from(text.replace('ENCODING', 'UTF-16'), 'utf16le')
  const swapped = Buffer.from(utf16).swap16()
  const cases: [what: string, bytes: Uint8Array][] = [
    ['UTF-8 with a mark', Buffer.from(`\ufeff${text.replace('ENCODING', 'utf-8')}`)],
    ['UTF-16', Buffer.concat([Buffer.from([0xff, 0xfe]), utf16])],
    ['UTF-16 without a mark', utf16],
    ['UTF-16, high byte first', Buffer.concat([Buffer.from([0xfe, 0xff]), swapped])],
    ['UTF-8 that says it were UTF-16', Buffer.from(text.replace('ENCODING', 'utf-16'))],
  ]
  for (const [what, bytes] of cases) assert.match(xmlFileText(bytes), /^<\?xml.*\n<a>Žofie é<\/a>$/, what)
  const latin = Buffer.from('<?xml version="1.0" encoding="ISO-8859-1"?><a>caf\u00e9 \u00c3\u00a9</a>', 'latin1')
  assert.match(xmlFileText(latin), /café Ã©/)
})

test('files that are broken or made to do harm are refused with a sentence', () => {
  const cases: [text: string, message: RegExp][] = [
    ['just text', /doesn't have any XML elements/],
    ['<a><b>1</b><b>2</b', /ends in the middle/],
    ['<a><b>1</b>', /ends in the middle/],
    ['<a>\n<b>1</c></a>', /line 2 ends <c> where <b> is still open/],
    ['<a/></a>', /never began/],
    ['<a/><a/>', /begins <a> behind the end/],
    ['<a>1 < 2</a>', /line 1 holds a "<"/],
    ['<a>&#x110000;</a>', /character that does not exist/],
    [`${'<a>'.repeat(100_000)}${'</a>'.repeat(100_000)}`, /more than 64 levels/],
    ['<!DOCTYPE a [<!ENTITY x "ha"><!ENTITY y "&x;&x;">]><a>&y;</a>', /entities/],
  ]
  for (const [text, message] of cases) assert.throws(() => inferSchema(text), message, text.slice(0, 40))
  const fine = '<?xml version="1.0"?><!DOCTYPE a [<!ELEMENT a (b)>]><!-- <x> --><a q="a>b"><b><![CDATA[<i>]]></b></a>'
  assert.deepEqual(
    inferSchema(fine).kids.map(({ name }) => name),
    ['@q', 'b'],
  )
})

test('a document fills its list, the next one replaces it or is added, and it goes out again', () => {
  const { wb, map, run } = withMap(ORDERS)
  assert.deepEqual(run(ORDERS), { cells: 0, rows: 2 })
  assert.deepEqual(rowsOf(wb, 2, 5), [
    ['id', 'name', 'qty', 'city'],
    ['007', 'Ada & Co', 2, 'Alby'],
    [8, '=A1', 1.5, 'Brand'],
    [null, null, null, null],
  ])
  const [sheet] = wb.sheets
  const [table] = sheet!.tables
  assert.deepEqual([table!.name, table!.r1, table!.c1, table!.r2, table!.c2], ['Table1', 2, 2, 4, 5])
  assert.equal(
    exportFrom(wb, map),
    `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>
<orders>
  <order id="007">
    <name>Ada &amp; Co</name>
    <qty>2</qty>
    <to>
      <city>Alby</city>
    </to>
  </order>
  <order id="8">
    <name>=A1</name>
    <qty>1.5</qty>
    <to>
      <city>Brand</city>
    </to>
  </order>
</orders>
`,
  )
  run(orders(1, 2, 3))
  run(orders(4), true)
  assert.deepEqual(rowsOf(wb, 3, 6, 2, 2).flat(), [1, 2, 3, 4])
  run(orders(5))
  assert.deepEqual([table!.r2, ...rowsOf(wb, 3, 6, 2, 2).flat()], [3, 5, null, null, null])
  run('<orders/>')
  assert.equal(table!.r2, 3)
  assert.match(exportFrom(wb, map), /<orders>\n<\/orders>\n$/)
  assert.throws(() => run('<customers/>'), /root element <customers> doesn't match the map's root <orders>/)
})

test('texts of elements with attributes come in and go out again', () => {
  const prices = '<r><a n="1"><p in="EUR">12.5</p></a><a n="2"><p in="USD">3</p></a></r>'
  const { wb, map, run } = withMap(prices)
  run(prices)
  assert.deepEqual(rowsOf(wb, 2, 4, 2, 4), [
    ['n', 'in', 'p'],
    [1, 'EUR', 12.5],
    [2, 'USD', 3],
  ])
  assert.match(exportFrom(wb, map), /<a n="2">\n {4}<p in="USD">3<\/p>\n/)
})

test('lists follow moved cells and keep what people added', () => {
  const { wb, run } = withMap(orders(1, 2))
  run(orders(1, 2))
  const [sheet] = wb.sheets
  const [table] = sheet!.tables
  // A column of their own between two of the list, another title, a total and a typed row.
  wb.insertCols(sheet!, 3, 1)
  wb.insertRows(sheet!, 0, 1)
  wb.setInput(sheet!, 3, 3, 'Double')
  wb.renameTableColumn(table!, 1, 'Double')
  wb.resizeTable(sheet!, table!, { ...table!, r2: 6 })
  for (const r of [4, 5, 6]) wb.setInput(sheet!, r, 3, '=[@qty]*2')
  wb.renameTableColumn(table!, 2, 'Customer')
  wb.setInput(sheet!, 3, 4, 'Customer')
  wb.setInput(sheet!, 6, 2, '9')
  assert.match(exportFrom(wb, wb.props.xmlMaps![0]!), /id="9"/)
  run(orders(5, 6), true)
  assert.deepEqual(rowsOf(wb, 3, 8, 2, 5), [
    ['id', 'Double', 'Customer', 'qty'],
    [1, 2, 'N1', 1],
    [2, 4, 'N2', 2],
    [9, 0, null, null],
    [5, 10, 'N5', 5],
    [6, 12, 'N6', 6],
  ])
})

test('a balance beside a list goes on in new rows, also after an amount that was typed to begin with', () => {
  const { wb, run } = withMap(orders(1, 2))
  run(orders(1, 2, 3))
  const sheet = wb.sheets[0]!
  const table = sheet.tables[0]!
  wb.resizeTable(sheet, table, { r1: 2, c1: 2, r2: 5, c2: 5 })
  wb.setInput(sheet, 3, 5, '100')
  wb.setInput(sheet, 4, 5, '=F4+E5')
  wb.setInput(sheet, 5, 5, '=F5+E6')
  table.columns[3]!.calc = true
  const balance = (): unknown[] => [3, 4, 5, 6].map(r => sheet.getCell(r, 5)?.input)
  run(orders(4), true)
  assert.deepEqual(balance(), ['100', '=F4+E5', '=F5+E6', '=F6+E7'])
  wb.setInput(sheet, 4, 5, '150')
  run(orders(5))
  assert.deepEqual([table.r2, ...balance()], [4, '100', '150', undefined, undefined])
})

test('an import covers nothing of others', () => {
  const cases: [what: string, put: (wb: Workbook) => void, message: RegExp][] = [
    ['data', wb => void wb.setInput(wb.sheets[0]!, 4, 3, 'mine'), /cells that aren't empty/],
    ['a table', wb => void wb.addTable(wb.sheets[0]!, { r1: 4, c1: 0, r2: 6, c2: 2 }), /another table \(Table/],
    ['protection', wb => void (wb.sheets[0]!.protection = {}), /is protected/],
  ]
  for (const [what, put, message] of cases) {
    const { wb, run } = withMap(orders(1, 2))
    put(wb)
    assert.throws(() => run(orders(1, 2)), message, what)
    assert.equal(wb.sheets[0]!.getValue(3, 2), null, what)
  }
})

test('elements are mapped one by one', () => {
  const wb = new Workbook()
  const [sheet] = wb.sheets
  const map = newMap([], inferSchema(ORDERS), '')
  xmlMapsOf(wb).push(map)
  const mapAt = (path: string, r: number, c: number): void => mapElement(planMapping(wb, map, path, sheet!, { r, c })!)
  mapAt('/orders/@day', 0, 1)
  mapAt('/orders/order/name', 3, 0)
  mapAt('/orders/order/qty', 3, 1)
  assert.throws(() => mapAt('/orders/order', 9, 0), /already mapped/)
  assert.throws(() => mapAt('/orders/order/@id', 0, 1), /B1 already shows/)
  assert.equal(map.lists.length, 1)
  assert.deepEqual(importInto(wb, map, ORDERS), { cells: 1, rows: 2 })
  assert.deepEqual(
    [sheet!.getValue(0, 1), ...rowsOf(wb, 3, 4, 0, 1).flat()],
    ['2024-01-15', 'name', 'qty', 'Ada & Co', 2],
  )
  // A typed date goes out as XML writes dates.
  wb.setInput(sheet!, 0, 1, '2/3/2024')
  assert.match(exportFrom(wb, map), /<orders day="2024-02-03">/)
  unmapElement(map, '/orders/order/name')
  assert.deepEqual(map.lists[0]!.cols, [{ rel: 'qty', header: 'qty', c: 1 }])
  unmapElement(map, '/orders/order')
  unmapElement(map, '/orders/@day')
  assert.match(exportProblem(map)!, /Nothing is mapped/)
  const list = { sheet: 1, r: 0, c: 0, cols: [], rows: 0 }
  const withLists = (...paths: string[]): XmlMap => ({ ...map, lists: paths.map(rowPath => ({ ...list, rowPath })) })
  assert.match(exportProblem(withLists('/a/b', '/a/b/c'))!, /inside another list/)
  assert.equal(exportProblem(withLists('/a/b', '/a/bc')), null)
})
