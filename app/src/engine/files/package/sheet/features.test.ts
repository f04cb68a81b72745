import assert from 'node:assert/strict'
import { test } from 'node:test'
import { KEY, rangeToString } from '../../../core/index.ts'
import { sortBlock } from '../../../edit/sort/sort-block.ts'
import { Workbook, type WorkbookData } from '../../../index.ts'
import { hfFrom, hfTo } from '../../../pages/header-codes.ts'
import { choosePrintArea, printedAreas } from '../../../pages/printed-area.ts'
import { CFEngine } from '../../../rules/conditional-formats.ts'
import { firstSelection, savedSelection } from '../../../workbook/selection.ts'
import { openParts, relationships, reopened, savedParts } from '../package-fixture.ts'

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
    { range: { ...range, c1: 3, c2: 3 }, type: 'list', source: 'x' },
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
    back.validations.map(({ source, v1, errorMessage, showError }) => [source, v1, errorMessage, showError]),
    [
      ['a,6",c', '"a,6"",c"', 'Not <this>', true],
      [undefined, '5', 'Not <this>', true],
      ['x', '"x"', '', true],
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

test('sheets open where they were left, and stay so while nobody moves', async () => {
  const cells = '<selection activeCell="C7" sqref="A1 C5:D8"/>'
  const panes = (place: string): string =>
    `<pane ySplit="1" topLeftCell="${place}" activePane="bottomLeft" state="frozen"/>`
  const cases: [view: string, place: string, active: string, sqref: string, top: number][] = [
    [`<sheetView topLeftCell="B6">${cells}</sheetView>`, 'B6', 'C7', 'A1 C5:D8', 5],
    [
      `<sheetView>${panes('A90')}<selection activeCell="Z9"/><selection pane="bottomLeft" activeCell="B95" sqref="B95"/></sheetView>`,
      'A90',
      'B95',
      'B95',
      89,
    ],
    [
      `<sheetView topLeftCell="A2">${panes('A90')}<selection pane="bottomLeft" activeCell="B95" sqref="B95"/></sheetView>`,
      'A2',
      'B95',
      'B95',
      89,
    ],
    ['<sheetView topLeftCell="#" ><selection activeCell="XFE1" sqref="?"/></sheetView>', '', 'A1', 'A1', 0],
  ]
  for (const [view, place, active, sqref, top] of cases) {
    const sheet = await read(`<sheetViews>${view}</sheetViews><sheetData/>`)
    assert.equal(sheet.view?.top ?? 0, top)
    const selection = savedSelection(sheet) ?? firstSelection(sheet)
    const save = async (): Promise<string> =>
      (await savedParts(sheet.wb, { selections: new Map([[sheet.uid, selection]]) })).get('xl/worksheets/sheet1.xml')!
    const saved = await save()
    assert.equal(/topLeftCell="(\w+)"/.exec(saved)?.[1] ?? '', place)
    assert.match(saved, new RegExp(`activeCell="${active}" sqref="${sqref}"`))
    // Of a new selection only the active cell is kept.
    Object.assign(selection, { ranges: [{ r1: 1, c1: 1, r2: 3, c2: 3 }], active: { r: 2, c: 2 } })
    assert.match(await save(), /activeCell="C3" sqref="C3"/)
  }
})

test('headers and footers change between their two notations', () => {
  const cases: [file: string, own: string, back?: string][] = [
    ['&LPage &P of &N&RConfidential', 'Page &[Page] of &[Pages]||Confidential'],
    ['&C&"Arial,Bold"&14Sales &D', 'Sales &[Date]', '&CSales &D'],
    ['&CQ&&A', 'Q&A'],
    ['&CR&&D', 'R&D'],
    ['&LP&&L', 'P&L||'],
    ['&C&"Calibri"&10&K000000Internal &K01+049&G', 'Internal ', '&CInternal '],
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
  const own = await read(filter('<filters><filter val="North"/></filters>'), {
    'docProps/app.xml': '<Properties><Application>Quintabel</Application></Properties>',
  })
  assert.deepEqual(own.filter?.criteria, { 0: { values: ['North'], blanks: false } }, 'the only one that was ticked')

  const custom = await read(filter('<customFilters><customFilter val="ab~*c*"/></customFilters>'))
  assert.deepEqual(custom.filter?.criteria, { 0: { custom: { op1: 'begins', v1: 'ab*c' } } })
  assert.match((await savedParts(custom.wb)).get('xl/worksheets/sheet1.xml')!, /<customFilter val="ab~\*c\*"\/>/)

  const solid = (front: string, behind: string): string =>
    `<fill><patternFill patternType="solid"><fgColor rgb="${front}"/><bgColor rgb="${behind}"/></patternFill></fill>`
  const colored = await read(filter('<colorFilter dxfId="0"/>').replaceAll('<c t=', '<c s="1" t='), {
    'xl/styles.xml': `<styleSheet><fills>${solid('FFFFFF00', 'FFFF0000')}</fills><cellXfs><xf/><xf fillId="0"/></cellXfs><dxfs><dxf>${solid('FFFFFF00', 'FF000000')}</dxf></dxfs></styleSheet>`,
  })
  assert.deepEqual(colored.filter?.criteria, { 0: { fill: '#ffff00' } }, 'the colour that cells have')

  const unknown = await read(filter('<dynamicFilter type="today"/>'))
  assert.deepEqual([unknown.filter?.criteria, [...unknown.hiddenRows]], [{}, [3, 4]])
})

test('midnight alone stays chosen in a filter, without the other times of its day', async () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  for (const [i, value] of [45_292, 45_292.5, 45_293].entries()) {
    wb.setValue(sheet, i + 1, 0, value)
    wb.setStyle(sheet, i + 1, 0, { numFmt: 'm/d/yyyy h:mm' })
  }
  const values = ['1/1/2024 0:00', '1/2/2024 0:00']
  sheet.filter = { r1: 0, c1: 0, r2: 3, c2: 0, criteria: { 0: { values, blanks: false } } }
  assert.deepEqual((await reopened(wb)).sheets[0]!.filter?.criteria[0], { values, blanks: false })
})

test('a page break before which everything was deleted is gone, also from the file', async () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.setInput(sheet, 9, 0, '1')
  sheet.breaks = { rows: [2, 6], cols: [] }
  wb.deleteRows(sheet, 0, 2)
  assert.deepEqual(sheet.breaks, { rows: [4], cols: [] })
  sheet.breaks = { rows: [0], cols: [0] }
  const xml = (await savedParts(wb)).get('xl/worksheets/sheet1.xml')!
  assert.doesNotMatch(xml, /Breaks/)
})

test('a print area that a formula tells ends with its list, until another one is chosen', async () => {
  const formula = 'OFFSET(Sheet1!$A$1,0,0,COUNTA(Sheet1!$A$1:$A$99),2)'
  const wb = await openParts({
    'xl/workbook.xml': `<workbook><sheets><sheet name="Sheet1" sheetId="1" r:id="r1"/></sheets><definedNames><definedName name="_xlnm.Print_Area" localSheetId="0">${formula}</definedName></definedNames></workbook>`,
    'xl/worksheets/sheet1.xml':
      '<worksheet><sheetData><row r="1"><c r="A1"><v>3</v></c><c r="D1"><v>7</v></c></row></sheetData></worksheet>',
  })
  const sheet = wb.sheets[0]!
  const areas = (): string[] => printedAreas(sheet).map(({ r1, c1, r2, c2 }) => rangeToString(r1, c1, r2, c2))
  const inFile = async (): Promise<string> =>
    /Print_Area"[^>]*>([^<]*)/.exec((await savedParts(wb)).get('xl/workbook.xml')!)?.[1] ?? ''
  assert.deepEqual([areas(), await inFile()], [['A1:B1'], formula])
  wb.setInput(sheet, 1, 0, '4')
  assert.deepEqual(areas(), ['A1:B2'])
  choosePrintArea(sheet, { r1: 0, c1: 0, r2: 0, c2: 0 })
  assert.deepEqual([areas(), await inFile()], [['A1'], "'Sheet1'!$A$1"])
  choosePrintArea(sheet, null)
  assert.deepEqual([areas(), await inFile()], [['A1:D2'], ''])
})

test('a table without a style keeps what its next one will stripe', async () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const table = wb.addTable(sheet, { r1: 0, c1: 0, r2: 3, c2: 2 }, { style: null })
  Object.assign(table, { bandRows: true, firstCol: true })
  const [back] = (await reopened(wb)).sheets[0]!.tables
  assert.deepEqual([back!.style, back!.bandRows, back!.bandCols, back!.firstCol], [null, true, false, true])
})

test('foreign tables and notes are read as far as they make sense', async () => {
  const rows = '<sheetData><row><c><v>5</v></c><c r="D1"><v>2024</v></c></row></sheetData>'
  const sheet = await read(`${rows}<tableParts><tablePart r:id="t"/></tableParts>`, {
    'xl/worksheets/_rels/sheet1.xml.rels': relationships(
      ['t', 'table', '../tables/table1.xml'],
      ['c', 'comments', '/xl/comments1.xml'],
    ),
    'xl/tables/table1.xml':
      '<table id="7" name="T" displayName="Sales" ref="A1:D3"><tableColumns><tableColumn id="1" name="Unit_x000a_Price"/><tableColumn/><tableColumn name="Column3"/><tableColumn name="2024"/></tableColumns></table>',
    'xl/comments1.xml':
      '<comments><authors><author>Ann</author></authors><commentList><comment ref="B2" authorId="0"><text><r><t>Ann:</t></r><r><t>\n[Threaded comment]\n\nOld.\n\nComment:\n    Hello</t></r></text></comment><comment ref="A1:B2"><text><t>no</t></text></comment></commentList></comments>',
  })
  assert.deepEqual(
    sheet.tables.map(({ name, columns }) => [name, ...columns.map(column => column.name)]),
    [['Sales', 'Unit\nPrice', 'Column2', 'Column3', '2024']],
  )
  assert.equal(sheet.getValue(0, 3), '2024', 'headers are texts')
  assert.partialDeepStrictEqual([...sheet.comments.values()], [{ text: 'Hello', author: 'Ann' }])
})

test('rules of several areas mean the same in each, and formulas count from the corner of all', async () => {
  const xml = `<sheetData/><conditionalFormatting sqref="C13:G14 E3:E9"><cfRule type="expression" priority="1"><formula>C3=""</formula></cfRule></conditionalFormatting>
    <dataValidations><dataValidation type="custom" sqref="B5:B6 C1:C3"><formula1>B1&gt;$A1</formula1></dataValidation></dataValidations>`
  const sheet = await read(xml)
  assert.equal(sheet.condFormats[0]?.formula, '=C13=""', 'as the first cell of the first area sees it')
  assert.deepEqual(
    sheet.validations.map(({ formula }) => formula),
    ['=B5>$A5', '=C1>$A1'],
  )
  const saved = (await savedParts(sheet.wb)).get('xl/worksheets/sheet1.xml')!
  assert.match(saved, /sqref="C13:G14 E3:E9"><cfRule [^>]*><formula>C3=&quot;&quot;</)
  assert.match(saved, /sqref="B5:B6 C1:C3"><formula1>B1&gt;\$A1</)
})

test('links keep all their cells, and files their links', async () => {
  const rows = Array.from({ length: 1500 }, (_, r) => `<row r="${r + 1}"><c r="A${r + 1}"><v>1</v></c></row>`).join('')
  const link = (ref: string, id = 'h'): string => `<hyperlink ref="${ref}" r:id="${id}"/>`
  const elements = [link('A1:A1200'), link('B1:B1048576'), link('D1'), link('E1')].join('')
  const sheet = await read(`<sheetData>${rows}</sheetData><hyperlinks>${elements}</hyperlinks>`, {
    'xl/worksheets/_rels/sheet1.xml.rels': relationships(['h', 'hyperlink', 'https://shop.example/', 'external']),
  })
  const { wb, links } = sheet
  assert.deepEqual([links.size, links.has(KEY(1199, 0)), links.has(KEY(1499, 1))], [2702, true, true])
  const refs = async (): Promise<string[]> =>
    (await savedParts(wb)).get('xl/worksheets/sheet1.xml')!.match(/(?<=<hyperlink [^>]*ref=")[^"]*/g)!
  assert.deepEqual(await refs(), ['A1:A1200', 'B1:B1048576', 'D1', 'E1'])
  wb.insertRows(sheet, 5, 1)
  assert.deepEqual(await refs(), ['D1', 'E1', 'A1:A5', 'A7:A1201', 'B1:B5', 'B7:B1501'])
  links.delete(KEY(9, 0))
  assert.equal((await reopened(wb)).sheets[0]!.links.size, sheet.links.size)
})

test('rules of other programs look as there, also when they are written anew', async () => {
  const dxfs = [
    '<numFmt numFmtId="170" formatCode="#,##0.00\\ &quot;€&quot;"/>',
    '<font><u val="double"/></font><border><bottom style="medium"><color rgb="FFFF0000"/></bottom></border>',
    '<border><left style="thin"/><right style="thin"/><top style="thin"/><bottom style="thin"/></border>',
  ]
  const rules = dxfs.map(
    (_, i) =>
      `<conditionalFormatting sqref="A1:A3"><cfRule type="cellIs" dxfId="${i}" priority="${i + 2}" operator="greaterThan"><formula>${i * 10}</formula></cfRule></conditionalFormatting>`,
  )
  const icons =
    '<x14:iconSet iconSet="3TrafficLights1" custom="1"><x14:cfvo type="percent"><xm:f>0</xm:f></x14:cfvo><x14:cfvo type="num"><xm:f>15</xm:f></x14:cfvo><x14:cfvo type="num"><xm:f>25</xm:f></x14:cfvo><x14:cfIcon iconSet="3Flags" iconId="0"/><x14:cfIcon iconSet="NoIcons" iconId="0"/><x14:cfIcon iconSet="3Stars" iconId="2"/></x14:iconSet>'
  const newer = `<x14:conditionalFormatting><x14:cfRule type="cellIs" priority="1" stopIfTrue="1" operator="greaterThan" id="{1}"><xm:f>Sheet1!$C$1</xm:f><x14:dxf><font><b/></font></x14:dxf></x14:cfRule><xm:sqref>A1:A3</xm:sqref></x14:conditionalFormatting><x14:conditionalFormatting><x14:cfRule type="iconSet" priority="9" id="{2}">${icons}</x14:cfRule><xm:sqref>B1:B3</xm:sqref></x14:conditionalFormatting>`
  const row = (r: number): string => `<row r="${r}"><c r="A${r}"><v>${r}1</v></c><c r="B${r}"><v>${r}0</v></c></row>`
  const wb = await openParts({
    'xl/styles.xml': `<styleSheet><dxfs>${dxfs.map(dxf => `<dxf>${dxf}</dxf>`).join('')}</dxfs></styleSheet>`,
    'xl/worksheets/sheet1.xml': `<worksheet xmlns:xm="xm" xmlns:x14="x14"><sheetData><row r="1"><c r="A1"><v>11</v></c><c r="B1"><v>10</v></c><c r="C1"><v>30</v></c></row>${row(2)}${row(3)}</sheetData>${rules.join('')}<extLst><ext><x14:conditionalFormattings>${newer}</x14:conditionalFormattings></ext></extLst></worksheet>`,
  })
  const money = '#,##0.00\\ "€"'
  const lines = { underline: 'double', borders: { b: { style: 'medium', color: '#ff0000' } } }
  const black = { style: 'thin', color: '#000000' }
  const expected = [
    { numFmt: money, ...lines },
    { numFmt: money, underline: 'double', borders: { l: black, r: black, t: black, ...lines.borders } },
    { bold: true },
    { icon: { set: '3Flags', idx: 0, only: false } },
    {},
    { icon: { set: '3Stars', idx: 2, only: false } },
  ]
  const check = ({ sheets: [sheet] }: Workbook): void => {
    const cf = new CFEngine({ version: 0 })
    const found = [0, 1, 2, 3, 4, 5].map(i => cf.eval(sheet!, i % 3, Math.floor(i / 3)))
    assert.deepEqual(JSON.parse(JSON.stringify(found)), expected)
  }
  check(wb)
  check(await reopened(wb))
  for (const rule of wb.sheets[0]!.condFormats) delete rule.kept
  check(await reopened(wb))
  check(Workbook.deserialize(JSON.parse(JSON.stringify(wb.serialize()))))
})

test('single columns stay without a filter button', async () => {
  const filter =
    '<filterColumn colId="0" hiddenButton="1"/><filterColumn colId="1"><filters><filter val="x"/></filters></filterColumn><filterColumn colId="2" hiddenButton="1"/>'
  const rows = '<row r="1"><c r="C1"><v>1</v></c></row><row r="2"><c r="C2" t="str"><v>x</v></c></row>'
  const sheet = await read(`<sheetData>${rows}</sheetData><autoFilter ref="B1:D2">${filter}</autoFilter>`)
  assert.deepEqual(sheet.filter?.noButton, [1, 3])
  sheet.wb.insertCols(sheet, 2, 1)
  const [back] = (await reopened(sheet.wb)).sheets
  assert.deepEqual([back!.filter?.noButton, Object.keys(back!.filter!.criteria)], [[1, 4], ['3']])
})

test('what other programs write in ways of their own is read', async () => {
  const sheet = await read(
    `<x:sheetViews><x:sheetView showRowColHeaders="false" showGridLines="false"/></x:sheetViews>
    <x:sheetData><x:row hidden="1" r="2"><x:c r="A2"><x:v>5</x:v></x:c></x:row></x:sheetData>
    <x:autoFilter ref="A1:A2"><x:filterColumn hiddenButton="1" colId="0"/></x:autoFilter>
    <x:conditionalFormatting sqref="A1"><x:cfRule operator="containsText" type="containsText"><x:formula>NOT(ISERROR(SEARCH($D$1,A1)))</x:formula></x:cfRule></x:conditionalFormatting>
    <x:pageSetup blackAndWhite="1"/>
    <x:extLst><x:ext><x14:conditionalFormattings><x14:conditionalFormatting>
      <x14:cfRule type="expression" priority="2"><xm:f>Other!$A$1&gt;A1</xm:f><x14:dxf><fill><patternFill><bgColor rgb="FFFFC7CE"/></patternFill></fill></x14:dxf></x14:cfRule>
      <x14:cfRule type="dataBar"><x14:dataBar/></x14:cfRule><xm:sqref>A1:A9</xm:sqref></x14:conditionalFormatting></x14:conditionalFormattings></x:ext>
    <x:ext><x14:dataValidations><x14:dataValidation type="list" prompt="a_x000a_b"><x14:formula1><xm:f>Other!$A$1:$A$3</xm:f></x14:formula1><xm:sqref>D4:D9</xm:sqref></x14:dataValidation></x14:dataValidations></x:ext></x:extLst>`,
    {
      'xl/worksheets/_rels/sheet1.xml.rels': relationships(['c', 'comments', '../comments1.xml']),
      'xl/comments1.xml':
        '<comments><authors><author>tc={9B8A0B3C-0001-4B6E}</author></authors><commentList><comment ref="B2"><text><t>Hi</t></text></comment></commentList></comments>',
    },
  )
  assert.deepEqual([sheet.showGrid, sheet.showHeadings, sheet.pageSetup?.blackWhite], [false, false, true])
  assert.deepEqual(
    sheet.condFormats.map(({ formula, style }) => [formula, style?.fill]),
    [
      ['=Other!$A$1>A1', '#ffc7ce'],
      ['=$D$1', undefined],
    ],
  )
  assert.deepEqual(
    sheet.validations.map(({ source, inputMessage }) => [source, inputMessage]),
    [['=Other!$A$1:$A$3', 'a\nb']],
  )
  assert.partialDeepStrictEqual([...sheet.comments.values()], [{ text: 'Hi', author: '' }])
  assert.deepEqual(sheet.wb.importWarnings, [], 'a filter button that is hidden is no unknown filter')
})

test('cells obey the first of several validations in files too, and a file keeps the elements that it had', async () => {
  const wb = new Workbook()
  const [sheet] = wb.sheets
  const list = (source: string, r1: number, r2: number, c = 0) => ({
    type: 'list',
    source,
    range: { r1, c1: c, r2, c2: c },
  })
  sheet!.validations = [list('Yes,No', 0, 0, 4), list('Red,Green', 0, 3), list('Yes,No', 2, 5), list('Gone', 1, 4)]
  const rulesAt = (own: Workbook): (string | undefined)[] =>
    [0, 1, 2, 3, 4, 5, 6].map(
      r => own.sheets[0]!.validations.find(({ range }) => range.c1 === 0 && range.r1 <= r && range.r2 >= r)?.source,
    )
  assert.deepEqual(rulesAt(await reopened(wb)), rulesAt(wb))
  assert.match((await savedParts(wb)).get('xl/worksheets/sheet1.xml')!, /sqref="E1 A5:A6".*sqref="A1:A4"/)

  const one = (sqref: string): string =>
    `<dataValidation type="whole" operator="equal" sqref="${sqref}"><formula1>1</formula1></dataValidation>`
  const elements = `${one('A1 C1')}${one('B7')}<dataValidation allowBlank="1" sqref="D1"/>${one('B9')}`
  const opened = await openParts({
    'xl/worksheets/sheet1.xml': `<worksheet><sheetData/><dataValidations>${elements}</dataValidations></worksheet>`,
  })
  const saved = (await savedParts(opened)).get('xl/worksheets/sheet1.xml')!
  assert.deepEqual(saved.match(/(?<=dataValidation [^>]*sqref=")[^"]*/g), ['A1 C1', 'B7', 'D1', 'B9'])
})

test('what other programs would take for damage is not written, and the person is told', async () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const gone = wb.addSheet('Gone')
  const range = { r1: 0, c1: 0, r2: 1, c2: 0 }
  sheet.condFormats = [
    { type: 'cellIs', op: 'gt', v1: '=Gone!A1', ranges: [range] },
    { type: 'formula', formula: '=SUM(A2:9)>1', ranges: [range] },
    {
      type: 'colorScale',
      colors: ['#ff0000', '#00ff00'],
      limits: [{ type: 'num', val: '=ROUND()' }],
      ranges: [range],
    },
  ]
  sheet.validations = [
    { range, type: 'list', source: 'item,'.repeat(60) },
    { range: { ...range, c1: 2, c2: 2 }, type: 'custom', formula: '=SUM(A2:9)>1' },
    { range: { ...range, c1: 3, c2: 3 }, type: 'whole', op: 'gt', v1: '=ROUND()' },
    { range: { ...range, c1: 1, c2: 1 }, type: 'any', inputTitle: 't'.repeat(40), imeMode: 'hiragana' },
  ]
  sheet.sparklines = [{ r: 1, c: 5, type: 'line', src: { ...range, s: gone.uid } }]
  sheet.allowRanges = [
    { title: 'a b', range },
    { title: 'A-b', range },
  ]
  sheet.links = new Map([
    [KEY(1, 0), `https://example.com/${'a'.repeat(3000)}`],
    [KEY(2, 0), 'https://example.com/100%'],
    // Each of these signs takes three in the file.
    [KEY(3, 0), `https://example.com/${'%'.repeat(1000)}`],
  ])
  sheet.pageSetup = { footer: '&'.repeat(200), scale: 72.5 }
  sheet.zoom = 82.5
  wb.setStyle(sheet, 0, 0, { rotate: 33.3 })
  wb.deleteSheet(gone)
  const losses = new Set<string>()
  const parts = await savedParts(wb, { onLoss: sentence => losses.add(sentence) })
  const xml = parts.get('xl/worksheets/sheet1.xml')!
  assert.equal(losses.size, 6)
  assert.deepEqual(xml.match(/<formula>[^<]*|<xm:f>[^<]*/g), ['<formula>#REF!', '<xm:f>#REF!'])
  assert.deepEqual(xml.match(/promptTitle="t*"|name="[^"]*"/gi), [
    'name="a_b"',
    'name="A_b_2"',
    `promptTitle="${'t'.repeat(32)}"`,
  ])
  assert.match(xml, /<dataValidations count="1"><dataValidation [^>]*imeMode="hiragana"/)
  assert.match(xml, /<oddFooter>&amp;C(?:&amp;&amp;){126}</)
  assert.match(xml, /zoomScale="83" zoomScaleNormal="83".*<pageSetup [^>]*scale="73"/s)
  assert.match(parts.get('xl/styles.xml')!, /textRotation="33"/)
  const targets = parts.get('xl/worksheets/_rels/sheet1.xml.rels')!.match(/Target="https:[^"]*/g)
  assert.deepEqual(targets, ['Target="https://example.com/100%25'])
})

test('rules that name parts of tables read the same cells in files, which have no such names there', async () => {
  const wb = new Workbook()
  const [sheet] = wb.sheets
  const other = wb.addSheet('Other')
  for (const [i, name] of ['Town', 'Total'].entries()) wb.setInput(sheet!, 1, i + 1, name)
  wb.addTable(sheet!, { r1: 1, c1: 1, r2: 4, c2: 2 }, { name: 'Sales' })
  const rows = { r1: 2, c1: 1, r2: 4, c2: 2 }
  sheet!.condFormats = [
    { type: 'formula', formula: '=[@Total]>MAX(Sales[Total])/2', ranges: [rows] },
    { type: 'formula', formula: '=[@Gone]>1', ranges: [{ ...rows, r1: 3 }] },
  ]
  sheet!.validations = [{ range: rows, type: 'custom', formula: '=[@Total]>1' }]
  other.validations = [{ range: { r1: 0, c1: 0, r2: 9, c2: 0 }, type: 'list', source: '=Sales[Town]' }]
  const parts = await savedParts(wb)
  const formulas = [1, 2].flatMap(n =>
    Array.from(parts.get(`xl/worksheets/sheet${n}.xml`)!.matchAll(/<formula1?>([^<]*)/g), ([, text]) => text),
  )
  const own = ['$C3&gt;MAX($C$3:$C$5)/2', '#REF!&gt;1', '$C3&gt;1', 'Sheet1!$B$3:$B$5']
  assert.deepEqual(formulas, own)
})

test('damaged parts beside the cells keep no file from opening', async () => {
  const sheet = await read(
    '<sheetData><row><c><v>5</v></c></row></sheetData><mergeCells><mergeCell ref="C1:D1"/></mergeCells>',
    {
      'xl/worksheets/_rels/sheet1.xml.rels': relationships(['c', 'comments', '../comments1.xml']),
      'xl/comments1.xml': '<comments><authors><author>&#x110000;</author></authors></comments>',
    },
  )
  assert.deepEqual([sheet.getValue(0, 0), sheet.merges.length], [5, 1])
  assert.deepEqual(sheet.wb.importWarnings, ['Something on the sheet "Sheet1" could not be read and was left out.'])
  assert.match(String(sheet.wb.importFailures), /code point/)
})

test('a small file that says the same things again and again fills no memory', async () => {
  const many = 300
  const each = (item: (i: number) => string): string => Array.from({ length: many }, (_, i) => item(i)).join('')
  const table = (i: number, ref: string): [string, string] => [
    `xl/tables/table${i}.xml`,
    `<table id="${i}" name="T${i}" displayName="T${i}" ref="${ref}"><tableColumns/></table>`,
  ]
  const longCode = '0;'.repeat(600)
  const column = '<col min="1" max="16383" width="20" customWidth="1" hidden="1" outlineLevel="1"/>'
  const rows = '<sheetData><row><c s="1"><v>5</v></c></row></sheetData>'
  const sheet = `<worksheet><cols>${each(() => column)}</cols>${rows}<tableParts>${each(i => `<tablePart r:id="t${i}"/>`)}</tableParts></worksheet>`
  const tables = Array.from({ length: many }, (_, i) => i)
  const wb = await openParts({
    'xl/workbook.xml': `<workbook><sheets>${each(i => `<sheet name="${'N'.repeat(1e5)}${i}" sheetId="${i + 1}" r:id="r${i}"/>`)}</sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': relationships(
      ['s', 'styles', 'styles.xml'],
      ...tables.map(i => [`r${i}`, 'worksheet', `worksheets/sheet${i + 1}.xml`] as const),
    ),
    'xl/styles.xml': `<styleSheet><numFmts><numFmt numFmtId="200" formatCode="${longCode}"/></numFmts><fonts><font><name val="Arial"/></font><font><name val="${'F'.repeat(1e5)}"/></font></fonts><cellXfs><xf/><xf numFmtId="200" fontId="1"/></cellXfs></styleSheet>`,
    ...Object.fromEntries(tables.map(i => [`xl/worksheets/sheet${i + 1}.xml`, i === 0 ? sheet : '<worksheet/>'])),
    ...Object.fromEntries(
      tables.map(i => [
        `xl/worksheets/_rels/sheet${i + 1}.xml.rels`,
        relationships(
          ['c', 'comments', '../comments1.xml'],
          ...(i === 0 ? tables.map(t => [`t${t}`, 'table', `../tables/table${t}.xml`] as const) : []),
        ),
      ]),
    ),
    'xl/comments1.xml':
      '<comments><commentList><comment ref="B2"><text><t>Hello</t></text></comment></commentList></comments>',
    // Every other table lies on the one before.
    ...Object.fromEntries(tables.map(i => table(i, `A${i - (i % 2) + 1}:XFD${i - (i % 2) + 2}`))),
  })
  const [first] = wb.sheets
  assert.deepEqual([first!.colWidths.size, first!.colLevels.size, first!.hiddenCols.size], [16383, 16383, 16383])
  assert.equal(first!.tables.length, 6)
  assert.equal(wb.sheets.filter(({ comments }) => comments.size > 0).length, 1)
  assert.deepEqual([first!.getStyle(0, 0).numFmt, first!.getStyle(0, 0).font?.length], [undefined, 200])
  assert.ok(wb.importRemarks.every(sentence => sentence.length < 1000))
})

test('what a file says of rows, columns and pages goes back', async () => {
  const sheet = 'xl/worksheets/sheet1.xml'
  const styles =
    '<styleSheet><fills><fill/><fill><patternFill patternType="solid"><fgColor rgb="FFFFEE00"/></patternFill></fill></fills><cellXfs><xf/><xf fillId="1"/></cellXfs></styleSheet>'
  const wb = await openParts({
    'xl/styles.xml': styles,
    [sheet]:
      '<worksheet><cols><col min="2" max="2" width="20" customWidth="1"/><col min="4" max="16384" width="9" style="1"/></cols>' +
      '<sheetData><row r="1" ht="45"><c r="A1" s="1"><f t="array" ref="A1:A2">{1;2}</f><v>1</v></c><c r="E1"><v>5</v></c></row><row r="2"><c r="A2" s="1"><v>2</v></c></row></sheetData>' +
      '<headerFooter><oddHeader>&amp;CID R &amp;&amp; D &amp;D</oddHeader></headerFooter>' +
      '<rowBreaks><brk id="7" man="1"/><brk id="40"/></rowBreaks></worksheet>',
  })
  const [own] = wb.sheets
  const fills = [0, 2, 4, 9].map(c => own!.getStyle(6, c).fill)
  assert.deepEqual(fills, [undefined, undefined, '#ffee00', '#ffee00'])
  assert.equal(own!.getStyle(0, 4).fill, undefined)
  assert.deepEqual([own!.rowHeight(0), own!.autoRows.has(0), own!.breaks], [60, true, { rows: [7], cols: [] }])
  assert.equal(own!.pageSetup?.header, 'ID R & D &[Date]')
  const xml = (await savedParts(wb)).get(sheet)!
  for (const piece of [
    /<col min="2" max="2" width="20.0000" customWidth="1"\/>.*<col min="4" max="16384" width="[\d.]+" style="1"\/><\/cols>/,
    /<row r="1" ht="45">/,
    /<c r="A2" s="1"><v>2<\/v>/,
    /<oddHeader>&amp;CID R &amp;&amp; D &amp;D<\/oddHeader>.*<rowBreaks count="1" manualBreakCount="1"><brk id="7" max="16383" man="1"\/>/,
  ]) {
    assert.match(xml, piece)
  }
})

test('what asks for a password, filters of dates and rules for blanks go back as they were', async () => {
  const day = (r: number, serial: number): string =>
    `<row r="${r}"${r % 2 === 1 ? ' hidden="1"' : ''}><c r="A${r}" s="1"><v>${serial}</v></c></row>`
  const parts = [
    '<protectedRange sqref="B2:B4" name="Range1" password="CAFE"/>',
    '<dateGroupItem year="2024" month="2" day="18" dateTimeGrouping="day"/>',
    '<dateGroupItem year="2024" month="4" day="18" hour="12" minute="0" second="0" dateTimeGrouping="second"/>',
    '<dataValidation type="whole" operator="equal" sqref="C2"><formula1>1</formula1></dataValidation>',
  ] as const
  const wb = await openParts({
    'xl/worksheets/sheet1.xml': `<worksheet><sheetData><row r="1"><c r="A1" t="str"><v>Day</v></c></row>${day(2, 45_340)}${day(3, 45_360)}${day(4, 45_400.5)}${day(5, 45_400.75)}</sheetData><protectedRanges>${parts[0]}</protectedRanges><autoFilter ref="A1:A5"><filterColumn colId="0"><filters>${parts[1]}${parts[2]}</filters></filterColumn></autoFilter><dataValidations>${parts[3]}</dataValidations></worksheet>`,
    'xl/styles.xml': '<styleSheet><cellXfs><xf numFmtId="0"/><xf numFmtId="22"/></cellXfs></styleSheet>',
  })
  const [sheet] = wb.sheets
  assert.deepEqual([sheet!.allowRanges, [...sheet!.filteredRows]], [[], [2, 4]])
  assert.deepEqual(sheet!.filter!.criteria[0]!.values, ['2/18/2024 0:00', '4/18/2024 12:00'])
  sheet!.allowRanges = [{ title: 'Range1', range: { r1: 8, c1: 0, r2: 8, c2: 0 } }]
  const saved = (await savedParts(wb)).get('xl/worksheets/sheet1.xml')!.replaceAll(/ xmlns(?::\w+)?="[^"]*"/g, '')
  for (const part of parts) assert.ok(saved.includes(part), `${part} in ${saved}`)
  assert.ok(saved.includes('<protectedRange sqref="A9" name="Range1_2"/>'), saved)
})

test('tables without buttons have none, and totals of their own stand in the table', async () => {
  const hidden = [0, 1].map(id => `<filterColumn colId="${id}" hiddenButton="1"/>`).join('')
  const wb = await openParts({
    'xl/worksheets/sheet1.xml':
      '<worksheet><sheetData><row r="1"><c r="A1" t="str"><v>a</v></c><c r="B1" t="str"><v>b</v></c></row><row r="2"><c r="A2"><v>1</v></c><c r="B2"><f>T[[#This Row],[a]]*2</f><v>2</v></c></row><row r="3"><c r="B3"><f>MAX(T[b])</f><v>2</v></c></row></sheetData><tableParts><tablePart r:id="t"/></tableParts></worksheet>',
    'xl/worksheets/_rels/sheet1.xml.rels': relationships(['t', 'table', '../tables/table1.xml']),
    'xl/tables/table1.xml': `<table id="1" displayName="T" ref="A1:B3" totalsRowCount="1"><autoFilter ref="A1:B2">${hidden}</autoFilter><tableColumns><tableColumn id="1" name="a"/><tableColumn id="2" name="b" totalsRowFunction="custom"><totalsRowFormula>MAX(T[b])</totalsRowFormula></tableColumn></tableColumns></table>`,
  })
  assert.equal(wb.sheets[0]!.tables[0]!.showFilter, false)
  const saved = await savedParts(wb)
  const table = saved.get('xl/tables/table1.xml')!
  assert.match(table, /name="b" totalsRowFunction="custom"><totalsRowFormula>MAX\(T\[b\]\)</)
  assert.match(saved.get('xl/worksheets/sheet1.xml')!, /<c r="B2"><f>T\[\[#This Row\],\[a\]\]\*2<\/f>/)
})

test('a hidden total names its table, as formulas of files do', async () => {
  const wb = new Workbook()
  const [sheet] = wb.sheets
  wb.setInput(sheet!, 0, 0, 'Q1')
  wb.setInput(sheet!, 1, 0, '5')
  const table = wb.addTable(sheet!, { r1: 0, c1: 0, r2: 1, c2: 0 }, { name: 'Sales' })
  table.columns[0]!.ownTotal = '=SUM([Q1])/2'
  const saved = await savedParts(wb)
  assert.match(saved.get('xl/tables/table1.xml')!, /<totalsRowFormula>SUM\(Sales\[Q1\]\)\/2</)
})

test('a table has no formula that other programs take for damage', async () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  for (const [r, text] of ['Sum', '=SUM(C2:9)', '=SUM(C3:9)'].entries()) wb.setInput(sheet, r, 0, text)
  wb.addTable(sheet, { r1: 0, c1: 0, r2: 2, c2: 0 }).columns[0]!.calc = true
  const saved = await savedParts(wb)
  assert.match(saved.get('xl/tables/table1.xml')!, /<tableColumn id="1" name="Sum"\/>/)
})

test('a table without records calculates the first one, as its columns say', async () => {
  const open = (record: string): Promise<Workbook> =>
    openParts({
      'xl/worksheets/sheet1.xml': `<worksheet><sheetData><row r="1"><c r="A1" t="str"><v>a</v></c><c r="B1" t="str"><v>b</v></c></row>${record}</sheetData><tableParts><tablePart r:id="t"/></tableParts></worksheet>`,
      'xl/worksheets/_rels/sheet1.xml.rels': relationships(['t', 'table', '../tables/table1.xml']),
      'xl/tables/table1.xml':
        '<table id="1" displayName="T" ref="A1:B2"><tableColumns><tableColumn id="1" name="a"/><tableColumn id="2" name="b"><calculatedColumnFormula>T[[#This Row],[a]]*2</calculatedColumnFormula></tableColumn></tableColumns></table>',
    })
  const [blank] = (await open('')).sheets
  assert.equal(blank!.getCell(1, 1)?.input, '=[@a]*2')
  const [typed] = (await open('<row r="2"><c r="A2"><v>1</v></c></row>')).sheets
  assert.equal(typed!.getCell(1, 1)?.input ?? null, null)
})

test('a formula that reads the whole table around it can be typed again as it shows', async () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.setInput(sheet, 0, 0, 'Share')
  wb.addTable(sheet, { r1: 0, c1: 0, r2: 2, c2: 0 }, { name: 'Parts' })
  wb.setInput(sheet, 1, 0, '=1/ROWS(Parts)')
  const opened = (await openParts(Object.fromEntries(await savedParts(wb)))).sheets[0]!
  const { input } = opened.getCell(1, 0)!
  assert.equal(input, '=1/ROWS(Parts)')
  opened.wb.setInput(opened, 1, 0, `${input}*4`)
  assert.equal(opened.getValue(1, 0), 2)
})

test('clearing a filter shows all rows that it had hidden', async () => {
  const wb = await openParts({
    'xl/worksheets/sheet1.xml':
      '<worksheet><sheetData><row r="1"><c r="A1"><v>1</v></c></row><row r="2" hidden="1"><c r="A2"><v>5</v></c></row><row r="3"><c r="A3"><v>5</v></c></row><row r="9" hidden="1"/></sheetData>' +
      '<autoFilter ref="A1:A3"><filterColumn colId="0"><filters><filter val="5"/></filters></filterColumn></autoFilter></worksheet>',
  })
  const [sheet] = wb.sheets
  assert.deepEqual([[...sheet!.filteredRows], [...sheet!.hiddenRows]], [[1], [8]])
})

test('words with a format of their own keep it as long as the text stays, wherever the cell goes', async () => {
  const words = '<r><t>CO</t></r><r><rPr><vertAlign val="subscript"/><color rgb="FFFF0000"/></rPr><t>2</t></r>'
  const wb = await openParts({
    'xl/sharedStrings.xml': `<sst><si>${words}</si></sst>`,
    'xl/worksheets/sheet1.xml':
      '<worksheet><sheetData><row r="1"><c r="A1" t="s"><v>0</v></c></row></sheetData></worksheet>',
  })
  const [sheet] = wb.sheets
  const textsOf = async (): Promise<string> => (await savedParts(wb)).get('xl/sharedStrings.xml')!
  assert.deepEqual(sheet!.getStyle(0, 0).words?.runs, [{ n: 2 }, { n: 1, look: { sub: true, color: '#ff0000' } }])
  wb.insertRows(sheet!, 0, 1)
  wb.setStyle(sheet!, 1, 0, { fill: '#ffff00' })
  assert.match(await textsOf(), new RegExp(`<si>${words}</si>`))
  wb.setInput(sheet!, 1, 0, 'CO3')
  assert.match(await textsOf(), /<si><t>CO3</)
  wb.setInput(sheet!, 1, 0, 'CO2')
  wb.setStyle(sheet!, 1, 0, { bold: true })
  assert.match(
    await textsOf(),
    /<r><t>CO<\/t><\/r><r><rPr><b\/><vertAlign val="subscript"\/>.*<color rgb="FFFF0000"\/>.*<t>2<\/t>/,
  )
})

test('notes and conversations go back with their fonts and boxes, beside the cells that they have now', async () => {
  const note = (ref: string, text: string): string =>
    `<comment ref="${ref}" authorId="0"><text><r><rPr><i/></rPr><t>${text}</t></r></text></comment>`
  const box = (r: number): string =>
    `<v:shape id="a${r}" style="width:300pt"><x:ClientData ObjectType="Note"><x:Anchor>2, 15, ${r}, 4, 9, 1, ${r + 6}, 3</x:Anchor><x:Row>${r}</x:Row><x:Column>1</x:Column></x:ClientData></v:shape>`
  const thread = (ref: string): string => `<threadedComment ref="${ref}" id="{1}"><text>Why?</text></threadedComment>`
  const wb = await openParts({
    'xl/worksheets/sheet1.xml': '<worksheet xmlns:r="r"><sheetData/><legacyDrawing r:id="v"/></worksheet>',
    'xl/worksheets/_rels/sheet1.xml.rels': relationships(
      ['c', 'comments', '../comments1.xml'],
      ['v', 'vmlDrawing', '../drawings/vmlDrawing1.vml'],
      ['t', 'http://x/threadedComment', '../threadedComments/threadedComment1.xml'],
    ),
    'xl/comments1.xml': `<comments><authors><author>tc={1}</author></authors><commentList>${note('B2', 'Why?')}${note('B5', 'Now?')}</commentList></comments>`,
    'xl/drawings/vmlDrawing1.vml': `<xml xmlns:v="v" xmlns:x="x">${box(1)}${box(4)}</xml>`,
    'xl/threadedComments/threadedComment1.xml': `<ThreadedComments>${thread('B2')}${thread('B5')}</ThreadedComments>`,
  })
  const [sheet] = wb.sheets
  wb.insertRows(sheet!, 0, 2)
  sheet!.comments.get(KEY(6, 1))!.text = 'Later'
  const parts = await savedParts(wb)
  const written = parts.get('xl/comments1.xml')!
  assert.match(written, /<author>tc=\{1\}<\/author>.*ref="B4".*<i\/>.*ref="B7".*Later/)
  const boxes = parts.get('xl/drawings/vmlDrawing1.vml')!
  assert.match(boxes, /width:300pt.*<x:Anchor>2, 15, 3, 4, 9, 1, 9, 3<.*<x:Row>3</)
  assert.equal(
    parts.get('xl/threadedComments/threadedComment1.xml'),
    `<ThreadedComments>${thread('B4')}</ThreadedComments>`,
  )
  // Nor does a second round lose anything.
  const again = await savedParts(await reopened(wb))
  const plain = (path: string, from: ReadonlyMap<string, string>) => from.get(path)?.replace(/ xmlns="[^"]*"/g, '')
  for (const path of parts.keys()) {
    if (/omments|vml/.test(path)) assert.equal(plain(path, again), plain(path, parts), path)
  }
})

test('conversations name who wrote what, and go back unchanged', async () => {
  const said = (person: number, text: string): string =>
    `<threadedComment ref="B2" personId="{${person}}" id="{${text}}"><text>${text}</text></threadedComment>`
  const threads = `<ThreadedComments>${said(1, 'Why 0 &amp; not 1?')}${said(2, 'No sales')}${said(3, 'OK')}</ThreadedComments>`
  const wb = await openParts({
    'xl/_rels/workbook.xml.rels': relationships(
      ['r1', 'worksheet', 'worksheets/sheet1.xml'],
      ['p', 'http://x/person', 'persons/person.xml'],
    ),
    'xl/persons/person.xml':
      '<personList><person displayName="Ann &amp; Co" id="{1}"/><person displayName="Ben" id="{2}"/></personList>',
    'xl/worksheets/sheet1.xml': '<worksheet><sheetData/></worksheet>',
    'xl/worksheets/_rels/sheet1.xml.rels': relationships(
      ['c', 'comments', '../comments1.xml'],
      ['t', 'http://x/threadedComment', '../threadedComments/threadedComment1.xml'],
    ),
    'xl/comments1.xml':
      '<comments><authors><author>tc={1}</author></authors><commentList><comment ref="B2" authorId="0"><text><t>[Threaded comment] Comment: Why? Reply: No sales</t></text></comment></commentList></comments>',
    'xl/threadedComments/threadedComment1.xml': threads,
  })
  const told = { author: 'Ann & Co', text: 'Why 0 & not 1?\nBen: No sales\nReply: OK' }
  assert.partialDeepStrictEqual([...wb.sheets[0]!.comments.values()], [told])
  const parts = await savedParts(wb)
  assert.equal(parts.get('xl/threadedComments/threadedComment1.xml'), threads)
  assert.match(parts.get('xl/comments1.xml')!, /<author>tc=\{1\}<.*<t>\[Threaded comment\] Comment: Why\?/)
  // They stay with their cell when rows are sorted.
  const sheet = wb.sheets[0]!
  for (const [r, value] of [3, 1, 2].entries()) wb.setValue(sheet, r, 1, value)
  sortBlock(sheet, { r1: 0, c1: 1, r2: 2, c2: 1 }, [{ col: 1, dir: 1 }], { header: false })
  const sorted = await savedParts(wb)
  assert.equal(sorted.get('xl/threadedComments/threadedComment1.xml'), threads.replaceAll('"B2"', '"B1"'))
})

test('colour scales, data bars and averages keep their limits', async () => {
  const rule = (type: string, inner: string, more = ''): string =>
    `<conditionalFormatting sqref="A1:A4"><cfRule type="${type}" priority="1"${more}>${inner}</cfRule></conditionalFormatting>`
  const colors = '<color rgb="FFFF0000"/><color rgb="FFFFFFFF"/><color rgb="FF00FF00"/>'
  const limit = (type: string, val: string): string => `<cfvo type="${type}" val="${val}"/>`
  const cases: [xml: string, told: object][] = [
    [
      rule(
        'colorScale',
        `<colorScale>${limit('num', '-1')}${limit('num', '0')}${limit('formula', '$B$1')}${colors}</colorScale>`,
      ),
      {
        limits: [
          { type: 'num', val: -1 },
          { type: 'num', val: 0 },
          { type: 'num', val: '=$B$1' },
        ],
      },
    ],
    [
      rule('dataBar', `<dataBar>${limit('num', '0')}${limit('num', '1')}<color rgb="FF638EC6"/></dataBar>`),
      {
        limits: [
          { type: 'num', val: 0 },
          { type: 'num', val: 1 },
        ],
      },
    ],
    [rule('aboveAverage', '', ' stdDev="2" stopIfTrue="1"'), { deviations: 2, stop: true }],
    [
      rule('iconSet', `<iconSet>${limit('percent', '0')}${limit('formula', '$B$1')}${limit('num', '9')}</iconSet>`),
      {
        thresholds: [
          { type: 'num', val: '=$B$1' },
          { type: 'num', val: 9 },
        ],
      },
    ],
  ]
  const file = 'xl/worksheets/sheet1.xml'
  for (const [xml, told] of cases) {
    const wb = await openParts({ [file]: `<worksheet><sheetData/>${xml}</worksheet>` })
    assert.partialDeepStrictEqual(wb.sheets[0]!.condFormats[0], told)
    const own = wb.sheets[0]!.condFormats.map(({ kept, ...rule }) => rule)
    for (const rules of [wb.sheets[0]!.condFormats, own]) {
      wb.sheets[0]!.condFormats = rules
      const again = (await savedParts(wb)).get(file)!
      for (const [piece] of xml.matchAll(/<cfvo [^>]*>|stdDev="2"|stopIfTrue="1"/g))
        assert.ok(again.includes(piece), piece)
    }
  }
})

test('formats and drawings of rules go back as they came until they are changed', async () => {
  const file = 'xl/worksheets/sheet1.xml'
  const dxf =
    '<dxf><font><u val="double"/><color theme="5"/></font><fill><patternFill patternType="gray125"/></fill></dxf>'
  const bar =
    '<x14:dataBar gradient="0" direction="rightToLeft" axisPosition="middle"><x14:cfvo type="autoMin"/><x14:cfvo type="autoMax"/></x14:dataBar>'
  const wb = await openParts({
    'xl/styles.xml': `<styleSheet><dxfs>${dxf}</dxfs></styleSheet>`,
    [file]: `<worksheet><sheetData/><conditionalFormatting sqref="A1:A4"><cfRule type="duplicateValues" priority="1" dxfId="0"/><cfRule type="dataBar" priority="2"><dataBar showValue="0"><cfvo type="min"/><cfvo type="max"/><color theme="6"/></dataBar><extLst><ext xmlns:x14="x14"><x14:id>{1}</x14:id></ext></extLst></cfRule></conditionalFormatting><extLst><ext xmlns:x14="x14"><x14:conditionalFormattings><x14:conditionalFormatting xmlns:xm="xm"><x14:cfRule type="dataBar" id="{1}">${bar}</x14:cfRule><xm:sqref>A1:A4</xm:sqref></x14:conditionalFormatting></x14:conditionalFormattings></ext></extLst></worksheet>`,
  })
  const [sheet] = wb.sheets
  wb.insertRows(sheet!, 0, 1)
  const saved = await savedParts(wb)
  const xml = saved.get(file)!
  assert.ok(saved.get('xl/styles.xml')!.includes(dxf))
  assert.ok(xml.includes(bar) && xml.includes('<dataBar showValue="0">') && xml.includes('<xm:sqref>A2:A5<'), xml)
  assert.equal(new Set(xml.match(/\{[\dA-F-]{36}\}(?=<\/x14:id>|">)/g)).size, 1, 'both elements have one number')

  const [format, drawn] = sheet!.condFormats
  sheet!.condFormats = [
    { ...format!, style: { fill: '#ff0000' } },
    { ...drawn!, color: '#ff0000' },
  ]
  const after = await savedParts(wb)
  assert.doesNotMatch(after.get(file)! + after.get('xl/styles.xml')!, /rightToLeft|showValue|gray125"\/><\/fill><\/dxf/)
  assert.equal((await reopened(wb)).sheets[0]!.condFormats[1]?.gradient, false)
})

test('rules that look for the text of a cell are written where files have a place for it', async () => {
  const wb = new Workbook()
  const [sheet] = wb.sheets
  const ranges = [{ r1: 1, c1: 0, r2: 9, c2: 0 }]
  const rules = ['contains', 'notContains', 'begins', 'ends'].map(op => {
    return { type: 'text', op, formula: '=$D$1', ranges, style: { fill: '#ffff00' }, stop: true }
  })
  sheet!.condFormats = rules
  const xml = (await savedParts(wb)).get('xl/worksheets/sheet1.xml')!
  // Without its text, such a rule is damage to other programs.
  assert.doesNotMatch(xml, /<cfRule/)
  assert.equal(xml.match(/<xm:f>\$D\$1<\/xm:f><x14:dxf><fill>/g)?.length, rules.length)
  const [back] = (await reopened(wb)).sheets
  assert.deepEqual(
    back!.condFormats.map(({ id: _, ...rule }) => rule),
    rules,
  )
})

test('of two links of a cell the one that works goes back', async () => {
  const wb = await openParts({
    'xl/worksheets/sheet1.xml':
      '<worksheet><hyperlinks><hyperlink ref="A1" location="Old!A1"/><hyperlink ref="A1:B1" location="Sheet1!C1" tooltip="Go"/></hyperlinks></worksheet>',
  })
  const xml = (await savedParts(wb)).get('xl/worksheets/sheet1.xml')!
  assert.match(xml, /<hyperlinks><hyperlink ref="A1:B1" location="Sheet1!C1" tooltip="Go"[^>]*\/><\/hyperlinks>/)
})
