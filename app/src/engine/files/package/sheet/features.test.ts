import assert from 'node:assert/strict'
import { test } from 'node:test'
import { KEY } from '../../../core/index.ts'
import { Workbook, type WorkbookData } from '../../../index.ts'
import { openParts, relationships, reopened, savedParts } from '../package-fixture.ts'
import { hfFrom, hfTo } from './print.ts'

const sheetOf = (record: WorkbookData): object => {
  const { uid, cells, styles, condFormats, ...rest } = record.sheets[0]!
  return { ...rest, condFormats: condFormats?.map(({ id, ...rule }) => rule) }
}

/** The inside of a worksheet part, read into its one sheet's record. */
async function read(inner: string, parts: { [path: string]: string } = {}): Promise<Workbook['sheets'][0]> {
  const xml = `<worksheet>${inner}</worksheet>`
  return (await openParts({ 'xl/worksheets/sheet1.xml': xml, ...parts })).sheets[0]!
}

test('what a sheet has beside its cells comes back from a package as it was', async () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const rows = [
    ['Item', 'Unit Price', 'Total'],
    ['Pen', '2', '=B2*2'],
    ['Ink', '5', '=B3*2'],
    ['Total', '', ''],
  ]
  for (const [r, row] of rows.entries()) for (const [c, text] of row.entries()) wb.setInput(sheet, r, c, text)
  const table = wb.addTable(sheet, { r1: 0, c1: 0, r2: 3, c2: 2 }, { style: 'TableStyleLight9' })
  table.totals = true
  Object.assign(table.columns[0]!, { label: 'Total' })
  Object.assign(table.columns[1]!, { total: 'sum' })
  wb.setInput(sheet, 3, 1, '=SUBTOTAL(109,[Unit Price])')
  sheet.tabColor = '#ff0000'
  sheet.freeze = { rows: 2, cols: 1 }
  sheet.zoom = 150
  sheet.showGrid = false
  sheet.merges = [{ r1: 9, c1: 0, r2: 9, c2: 3 }]
  sheet.links = new Map([
    [KEY(1, 0), 'https://example.com/a?b=1&c=2'],
    [KEY(2, 0), "#'My Sheet'!A1"],
  ])
  sheet.comments = new Map([
    [KEY(1, 1), { text: 'Check _x0041_\nthis', author: 'Auditor' }],
    [KEY(2, 1), { text: 'plain', author: '' }],
  ])
  sheet.protection = { selectLocked: true, selectUnlocked: true, editObjects: false, editScenarios: false, sort: true }
  sheet.allowRanges = [{ title: 'Budget_2024', range: { r1: 5, c1: 0, r2: 6, c2: 1 } }]
  sheet.printArea = { r1: 0, c1: 0, r2: 20, c2: 3 }
  sheet.pageSetup = {
    landscape: true,
    paper: 'A4',
    fitWide: 1,
    fitTall: null,
    titleRows: '$1:$2',
    header: 'Q&A|&[Page]|',
  }
  const range = { r1: 1, c1: 1, r2: 9, c2: 1 }
  const style = { fill: '#ffff00' }
  sheet.condFormats = [
    { type: 'cellIs', op: 'between', v1: 5, v2: 'abc', ranges: [range], style },
    { type: 'iconSet', set: '3Stars', ranges: [range], reverse: true },
    { type: 'text', op: 'begins', text: 'a"b', ranges: [range, { r1: 1, c1: 4, r2: 9, c2: 4 }], style },
    { type: 'formula', formula: '=$B2>3', ranges: [range], style },
    { type: 'colorScale', colors: ['#ff0000', '#00ff00'], ranges: [range] },
    { type: 'date', period: 'last7', ranges: [range], style: { borderColor: '#00ff00' } },
    { type: 'bottom', n: 3, percent: true, ranges: [range], style },
  ]
  const alert = { showError: true, errorStyle: 'warning', errorTitle: 'No', errorMessage: 'Not <this>' } as const
  sheet.validations = [
    { range, type: 'list', source: 'a,6",c', ...alert },
    { range: { ...range, c1: 2, c2: 2 }, type: 'whole', op: 'ge', v1: '5', ...alert },
  ]
  sheet.sparklines = [
    { r: 1, c: 5, type: 'column', src: { r1: 1, c1: 1, r2: 2, c2: 1 }, color: '#112233', negColor: '#445566' },
  ]
  const again = await reopened(wb)
  const back = again.sheets[0]!
  assert.deepEqual(JSON.parse(JSON.stringify(back.tables)), sheet.tables)
  assert.deepEqual(
    back.condFormats.map(({ type, set, v1, v2, text }) => [type, set, v1, v2, text]),
    [
      ['cellIs', undefined, 5, 'abc', undefined],
      ['iconSet', '3Stars', undefined, undefined, undefined],
      ['text', undefined, undefined, undefined, 'a"b'],
      ['formula', undefined, undefined, undefined, undefined],
      ['colorScale', undefined, undefined, undefined, undefined],
      ['date', undefined, undefined, undefined, undefined],
      ['bottom', undefined, undefined, undefined, undefined],
    ],
  )
  assert.deepEqual(
    back.validations.map(({ source, v1, errorMessage }) => [source, v1, errorMessage]),
    [
      ['a,6",c', '"a,6"",c"', 'Not <this>'],
      [undefined, '5', 'Not <this>'],
    ],
  )
  for (const field of [
    'merges',
    'links',
    'comments',
    'freeze',
    'zoom',
    'tabColor',
    'showGrid',
    'allowRanges',
    'printArea',
  ] as const) {
    assert.deepEqual(back[field], sheet[field], field)
  }
  assert.deepEqual(
    [back.protection?.sort, back.protection?.formatCells, back.protection?.editObjects],
    [true, false, false],
  )
  assert.deepEqual(
    [back.pageSetup?.paper, back.pageSetup?.header, back.pageSetup?.titleRows],
    ['A4', 'Q&A|&[Page]|', '$1:$2'],
  )
  assert.equal(back.sparklines[0]?.color, '#112233')
  // Once through a file, nothing changes any more.
  assert.deepEqual(sheetOf((await reopened(again)).serialize()), sheetOf(again.serialize()))
})

test('split panes keep their place, and frozen ones are told from them', async () => {
  const wb = new Workbook()
  wb.sheets[0]!.split = { h: 100, w: 0, top: 3, left: 0 }
  wb.sheets[0]!.view = { top: 40, left: 0 }
  const view = (await savedParts(wb)).get('xl/worksheets/sheet1.xml')!
  assert.match(view, /<pane ySplit="1800" topLeftCell="A41" activePane="bottomLeft"\/>/)
  const { split, view: back } = (await reopened(wb)).sheets[0]!
  assert.deepEqual(
    [split, back],
    [
      { h: 100, w: 0, top: 3, left: 0 },
      { top: 40, left: 0 },
    ],
  )
  const sheet = await read(
    '<sheetViews><sheetView zoomScale="500"><pane ySplit="2" state="frozenSplit"/></sheetView></sheetViews><sheetData/>',
  )
  assert.deepEqual([sheet.freeze, sheet.zoom], [{ rows: 2, cols: 0 }, 400])
})

test('headers and footers change between their two notations', () => {
  const cases: [file: string, own: string, back?: string][] = [
    ['&LPage &P of &N&RConfidential', 'Page &[Page] of &[Pages]||Confidential'],
    ['&C&"Arial,Bold"&14Sales &D', 'Sales &[Date]', '&CSales &D'],
    ['&CQ&&A', 'Q&A'],
    ['&CR&&D', 'R&D'],
    ['&LP&&L', 'P&L||'],
    ['', ''],
  ]
  for (const [file, own, back = file] of cases) {
    assert.equal(hfFrom(file), own)
    assert.equal(hfTo(own), back)
  }
})

test('filters show again what they showed, and rows that they hide come back with them', async () => {
  const rows = ['North', 'NORTH', 'South', 'East']
    .map(
      (text, i) => `<row r="${i + 2}"${i > 1 ? ' hidden="1"' : ''}><c t="inlineStr"><is><t>${text}</t></is></c></row>`,
    )
    .join('')
  const filter = (inner: string): string =>
    `<sheetData><row><c t="inlineStr"><is><t>Area</t></is></c></row>${rows}</sheetData><autoFilter ref="A1:A5"><filterColumn colId="0">${inner}</filterColumn></autoFilter>`
  const sheet = await read(filter('<filters><filter val="north"/></filters>'))
  assert.deepEqual(sheet.filter?.criteria, { 0: { values: ['north', 'North', 'NORTH'], blanks: false } })
  assert.deepEqual([...sheet.hiddenRows], [])

  const custom = await read(filter('<customFilters><customFilter val="ab~*c*"/></customFilters>'))
  assert.deepEqual(custom.filter?.criteria, { 0: { custom: { op1: 'begins', v1: 'ab*c' } } })
  assert.match((await savedParts(custom.wb)).get('xl/worksheets/sheet1.xml')!, /<customFilter val="ab~\*c\*"\/>/)

  const unknown = await read(filter('<dynamicFilter type="today"/>'))
  assert.deepEqual([unknown.filter?.criteria, [...unknown.hiddenRows]], [{}, [3, 4]])
})

test('foreign tables and notes are read as far as they make sense', async () => {
  const sheet = await read('<sheetData/><tableParts><tablePart r:id="t"/></tableParts>', {
    'xl/worksheets/_rels/sheet1.xml.rels': relationships(
      ['t', 'table', '../tables/table1.xml'],
      ['c', 'comments', '/xl/comments1.xml'],
    ),
    'xl/tables/table1.xml':
      '<table id="7" name="T" displayName="Sales" ref="A1:D3"><tableColumns><tableColumn id="1" name="Unit_x000a_Price"/></tableColumns></table>',
    'xl/comments1.xml':
      '<comments><authors><author>Ann</author></authors><commentList><comment ref="B2" authorId="0"><text><r><t>Ann:</t></r><r><t>\n[Threaded comment]\n\nOld.\n\nComment:\n    Hello</t></r></text></comment><comment ref="A1:B2"><text><t>no</t></text></comment></commentList></comments>',
  })
  assert.deepEqual(
    sheet.tables.map(({ name, columns }) => [name, ...columns.map(column => column.name)]),
    [['Sales', 'Unit\nPrice', 'Column2', 'Column3', 'Column4']],
  )
  assert.deepEqual([...sheet.comments.values()], [{ text: 'Hello', author: 'Ann' }])
})
