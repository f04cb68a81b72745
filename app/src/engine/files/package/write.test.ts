import assert from 'node:assert/strict'
import { test } from 'node:test'
import { newModel } from '../../analysis/solver/model.ts'
import { parseAddr } from '../../core/index.ts'
import { Workbook } from '../../index.ts'
import type { StylePatch } from '../../types.ts'
import { internStyle } from '../../workbook/style.ts'
import { openParts, relationships, reopened, savedParts, withoutTimes } from './package-fixture.ts'

function bookOf(cells: { readonly [address: string]: string }): Workbook {
  const wb = new Workbook()
  wb.batch(() => {
    for (const [address, input] of Object.entries(cells)) {
      const { r, c } = parseAddr(address)!
      wb.setInput(wb.sheets[0]!, r, c, input)
    }
  })
  return wb
}
const SHEET = 'xl/worksheets/sheet1.xml'
const rowsOf = (parts: ReadonlyMap<string, string>): string =>
  /<sheetData>(.*)<\/sheetData>/s.exec(parts.get(SHEET)!)![1]!

test('a new workbook is a small package with everything that other programs ask for', async () => {
  const parts = await savedParts(new Workbook())
  assert.deepEqual(
    [...parts.keys()],
    [
      '[Content_Types].xml',
      SHEET,
      '_rels/.rels',
      'docProps/core.xml',
      'docProps/app.xml',
      'xl/workbook.xml',
      'xl/_rels/workbook.xml.rels',
      'xl/sharedStrings.xml',
      'xl/styles.xml',
      'xl/theme/theme1.xml',
    ],
  )
  assert.match(
    parts.get(SHEET)!,
    /<dimension ref="A1"\/>.*<sheetFormatPr defaultRowHeight="15"[^>]*><sheetData><\/sheetData>/,
  )
  assert.doesNotMatch(parts.get('docProps/app.xml')!, /<Company>/)
  const styles = parts.get('xl/styles.xml')!
  for (const table of [
    'fonts count="1"',
    'fills count="2"',
    'borders count="1"',
    'cellXfs count="1"',
    'dxfs count="0"',
  ]) {
    assert.ok(styles.includes(`<${table}>`), table)
  }
})

test('cells are written by what they hold', async () => {
  const cases: [input: string, element: string][] = [
    ['42', '<c r="A1"><v>42</v></c>'],
    ['1e-7', '<c r="A1" s="1"><v>1e-7</v></c>'],
    ['TRUE', '<c r="A1" t="b"><v>1</v></c>'],
    ['#DIV/0!', '<c r="A1" t="e"><v>#DIV/0!</v></c>'],
    ['text', '<c r="A1" t="s"><v>0</v></c>'],
    ['=1+1', '<c r="A1"><f>1+1</f><v>2</v></c>'],
    ['=1>2', '<c r="A1" t="b"><f>1&gt;2</f><v>0</v></c>'],
    ['=1/0', '<c r="A1" t="e"><f>1/0</f><v>#DIV/0!</v></c>'],
    ['="_x0041_"', '<c r="A1" t="str"><f>"_x0041_"</f><v>_x005F_x0041_</v></c>'],
    ['=IFNA(1,2)', '<c r="A1"><f>_xlfn.IFNA(1,2)</f><v>1</v></c>'],
    ['=LAMBDA(x,x)', '<c r="A1" t="e"><f>_xlfn.LAMBDA(_xlpm.x,_xlpm.x)</f><v>#VALUE!</v></c>'],
    ['=ROUND(2.6)', '<c r="A1"><f>ROUND(2.6,0)</f><v>3</v></c>'],
    ['=PI(1)', '<c r="A1" t="e"><v>#VALUE!</v></c>'],
    ['=Gone!A1+1', '<c r="A1" t="e"><f>#REF!+1</f><v>#REF!</v></c>'],
    ['=SUM({1,2}*B1:B2)', '<c r="A1" cm="1"><f t="array" ref="A1">SUM({1,2}*B1:B2)</f><v>0</v></c>'],
  ]
  for (const [input, element] of cases) {
    assert.equal(rowsOf(await savedParts(bookOf({ A1: input }))), `<row r="1">${element}</row>`, input)
  }
})

test('arrays that spill say so, and their cells stand in order', async () => {
  const wb = bookOf({ C1: 'x', A1: '=SEQUENCE(2,2)', D2: 'x' })
  const parts = await savedParts(wb)
  assert.equal(
    rowsOf(parts),
    '<row r="1"><c r="A1" cm="1"><f t="array" ref="A1:B2">_xlfn.SEQUENCE(2,2)</f><v>1</v></c><c r="B1"><v>2</v></c><c r="C1" t="s"><v>0</v></c></row>' +
      '<row r="2"><c r="A2"><v>3</v></c><c r="B2"><v>4</v></c><c r="D2" t="s"><v>0</v></c></row>',
  )
  assert.ok(parts.get('xl/metadata.xml')?.includes('fDynamic="1"'))
  assert.ok(parts.get('xl/_rels/workbook.xml.rels')?.includes('sheetMetadata'))
  assert.ok(parts.get('xl/sharedStrings.xml')?.includes('count="2" uniqueCount="1"'))
})

test('cells that an array fills look the same in files, and follow the formats around them afterwards', async () => {
  const wb = bookOf({ A1: '=SEQUENCE(3)', C1: '=SEQUENCE(2)*DATE(2024,1,1)', D5: '=SEQUENCE(1,2)' })
  const [sheet] = wb.sheets
  wb.setStyle(sheet!, 0, 0, { numFmt: '0.00', bold: true })
  wb.setStyle(sheet!, 1, 0, { italic: true })
  wb.setStyle(sheet!, 0, 2, { numFmt: 'yyyy' })
  sheet!.colStyles.set(0, internStyle({ fill: '#ffff00', numFmt: '0.0' })!)
  sheet!.rowStyles.set(4, internStyle({ hAlign: 'center' })!)
  const looks = ({ sheets: [first] }: Workbook) =>
    [
      [0, 0],
      [1, 0],
      [2, 0],
      [1, 2],
      [4, 4],
    ].map(([r, c]) => first!.getStyle(r!, c!))
  const again = await reopened(wb)
  assert.deepEqual(looks(again), looks(wb))
  assert.deepEqual(looks(wb)[2], { fill: '#ffff00', numFmt: '0.0' })
  assert.match(rowsOf(await savedParts(wb)), /<c r="A3" s="\d+"><v>3<.*<c r="E5" s="\d+"><v>2</)
  again.sheets[0]!.colStyles.set(0, internStyle({ bold: true })!)
  again.setStyle(again.sheets[0]!, 0, 2, { numFmt: '0' })
  assert.deepEqual(looks(again).slice(1, 4), [
    { italic: true, numFmt: '0.00' },
    { bold: true, numFmt: '0.00' },
    { numFmt: '0' },
  ])
})

test('formats are pooled, and cells show those of their column in other programs too', async () => {
  const wb = bookOf({ A1: '1', B1: '2', C1: '3' })
  const [sheet] = wb.sheets
  const paint = (c: number, patch: StylePatch) => wb.setStyle(sheet!, 0, c, patch)
  paint(0, { numFmt: '0.000', fill: '#ff0000' })
  paint(1, { numFmt: '0.00', fill: '#ff0000', rotate: -45, locked: false })
  wb.setStyle(sheet!, 5, 2, { bold: true })
  sheet!.colStyles.set(2, sheet!.getCell(5, 2)!.style!)
  const parts = await savedParts(wb)
  const styles = parts.get('xl/styles.xml')!
  assert.ok(styles.includes('<numFmts count="1"><numFmt numFmtId="164" formatCode="0.000"/></numFmts>'))
  assert.ok(styles.includes('<fills count="3">'))
  assert.ok(
    styles.includes(
      '<xf numFmtId="2" fontId="0" fillId="2" borderId="0" xfId="0" applyNumberFormat="1" applyFill="1" applyAlignment="1" applyProtection="1"><alignment textRotation="135"/><protection locked="0"/></xf>',
    ),
  )
  assert.match(rowsOf(parts), /<c r="C1" s="1"><v>3<\/v>/)
})

test('a workbook comes back as it was, and saving it again gives the same file', async () => {
  const wb = bookOf({
    A1: "'",
    A2: "'=no formula",
    A3: '  blanks ',
    A4: '_x0041_',
    A5: "'12",
    B1: '45355',
    B2: '=A1&"x"',
    B3: '=@D1:D9',
    B4: '=INDEX(D1:D9,A9)',
    B5: '=SUM(@D1:D9)',
    B6: '=Rate*2',
    B7: '=LET(a,1,a+B1)',
    D3: '7',
    E1: '=D1:D3*2',
  })
  const [sheet] = wb.sheets
  wb.defineName('Rate', '=Sheet1!$D$3')
  wb.defineName('Local', '=A1:B2', sheet, 'why')
  wb.setValue(sheet!, 8, 3, 'line\nend\r')
  wb.setStyle(sheet!, 9, 3, { font: 'Arial', size: 14, underline: 'double', color: '#123456', wrap: true, indent: 2 })
  wb.setStyle(sheet!, 9, 4, {
    borders: { t: { style: 'double' }, dd: { style: 'thin', color: '#00ff00' } },
    vAlign: 'middle',
  })
  wb.setStyle(sheet!, 9, 5, { pattern: { type: 'darkGrid', color: '#ff0000' }, fill: '#ffff00' })
  wb.setStyle(sheet!, 9, 6, {
    gradient: {
      type: 'linear',
      degree: 90,
      stops: [
        { pos: 0, color: '#000000' },
        { pos: 1, color: '#ffffff' },
      ],
    },
    fill: '#000000',
  })
  sheet!.colWidths.set(1, 120)
  sheet!.colWidths.set(2, 40)
  sheet!.autoCols.add(2)
  sheet!.rowHeights.set(2, 33)
  sheet!.hiddenRows.add(4)
  sheet!.hiddenCols.add(7)
  sheet!.colLevels.set(3, 2)
  wb.addSheet("It's & <new>").hidden = true
  wb.props.title = 'A & B'
  wb.props.created = '2024-05-06T07:08:09Z'
  wb.props.custom = [{ name: 'Client', type: 'lpwstr', value: 'Ann' }]
  wb.protection = { structure: true, legacy: 'CC1A' }
  wb.iterative = { enabled: true, max: 50, change: 0.01 }

  const again = await reopened(wb)
  const record = (book: Workbook) => {
    const { sheets, ...data } = book.serialize()
    const plain = sheets.map(({ uid, cells, styles, ...layout }) => ({
      ...layout,
      cells: cells
        .sort(([r1, c1], [r2, c2]) => r1 - r2 || c1 - c2)
        .map(([r, c, input, style]) => [r, c, input, style < 0 ? null : styles![style]]),
    }))
    return { ...data, sheets: plain }
  }
  assert.deepEqual(record(again), record(wb))
  for (const [r, c] of [
    [0, 0],
    [1, 1],
    [2, 4],
    [8, 3],
  ]) {
    assert.equal(again.sheets[0]!.getValue(r!, c!), sheet!.getValue(r!, c!))
  }
  assert.deepEqual(withoutTimes(await savedParts(again)), withoutTimes(await savedParts(wb)))
})

test('what a file cannot hold is left out of it, and told', async () => {
  const wb = bookOf({
    A1: 'x'.repeat(40_000),
    A2: `=${Array.from({ length: 2000 }, (_, i) => `$B$${i + 1}`).join('+')}`,
    A3: `=${'('.repeat(65)}7${')'.repeat(65)}`,
    A4: `="${'a'.repeat(300)}"`,
  })
  const [sheet] = wb.sheets
  wb.setStyle(sheet!, 4, 0, { size: 900, numFmt: '0;0;0;0;0' })
  sheet!.rowHeights.set(8, 2000)
  wb.props.created = 'yesterday'
  wb.props.custom = [{ name: 'Order', type: 'i4', value: 'A 12' }]
  const told = new Set<string>()
  const parts = await savedParts(wb, { onLoss: sentence => told.add(sentence) })
  assert.equal(told.size, 2)
  assert.match(parts.get('xl/sharedStrings.xml')!, /<t>x{32767}<\/t>/)
  const rows = rowsOf(parts)
  assert.match(rows, /<c r="A2"><v>0<\/v><\/c>.*<c r="A3"><v>7<\/v>.*<row r="9" ht="409"/)
  assert.match(rows, /<f>\("a{255}"&amp;"a{45}"\)<\/f>/)
  assert.match(parts.get('xl/styles.xml')!, /formatCode="0;0;0;0".*<sz val="409"/)
  assert.match(parts.get('docProps/core.xml')!, /W3CDTF">20\d\d-[\d:T-]+Z<\/dcterms:created>/)
  assert.match(parts.get('docProps/custom.xml')!, /<vt:lpwstr>A 12</)
})

test('the area of a filter is a hidden name, and a picture behind the cells is a part', async () => {
  const wb = bookOf({ A1: 'x' })
  const [sheet] = wb.sheets
  const picture = 'data:image/png;base64,AQID'
  sheet!.filter = { r1: 0, c1: 0, r2: 19, c2: 3, criteria: {} }
  sheet!.background = { src: picture }
  const parts = await savedParts(wb)
  assert.match(parts.get('xl/workbook.xml')!, /localSheetId="0" hidden="1">'Sheet1'!\$A\$1:\$D\$20</)
  assert.equal(parts.get('xl/media/image1.png'), '\x01\x02\x03')
  assert.equal((await reopened(wb)).sheets[0]!.background?.src, picture)
})

test('a Solver model is kept in names that nobody sees', async () => {
  const wb = bookOf({ A1: '=B1*2' })
  wb.sheets[0]!.solver = { ...newModel(), obj: '$A$1', vars: '$B$1' }
  const again = await reopened(wb)
  assert.deepEqual(again.sheets[0]!.solver, wb.sheets[0]!.solver)
  assert.equal(again.names.size, 0)
})

test('a Solver model names fixed cells in the file, however they were typed', async () => {
  const wb = bookOf({ A1: '=B1*2' })
  wb.addSheet('Limits')
  wb.defineName('Plan', '=Sheet1!$B$1:$B$3')
  const cons = [
    { lhs: 'Plan', rel: '<=', rhs: 'Limits!A1:A3' },
    { lhs: 'B1', rel: '>=', rhs: '=C1*2' },
    { lhs: 'b1', rel: 'int', rhs: 'integer' },
  ] as const
  wb.sheets[0]!.solver = { ...newModel(), obj: 'A1', vars: 'Plan,D1:D2', cons }
  const text = (await savedParts(wb)).get('xl/workbook.xml')!
  const filed = (name: string) => new RegExp(`"solver_${name}"[^>]*>([^<]*)<`).exec(text)?.[1]
  assert.deepEqual(['opt', 'adj', 'lhs1', 'rhs1', 'lhs2', 'rhs2', 'lhs3', 'rhs3'].map(filed), [
    "'Sheet1'!$A$1",
    "'Sheet1'!$B$1:$B$3,'Sheet1'!$D$1:$D$2",
    "'Sheet1'!$B$1:$B$3",
    "'Limits'!$A$1:$A$3",
    "'Sheet1'!$B$1",
    'Sheet1!$C$1*2',
    "'Sheet1'!$B$1",
    '&quot;integer&quot;',
  ])
})

test('rows that are hidden down to the end of the sheet take no room in the file', async () => {
  const wb = bookOf({ A1: '1', A5: '5' })
  wb.sheets[0]!.hiddenRows.add(3, 1_048_575).add(1)
  const parts = await savedParts(wb)
  assert.equal(
    rowsOf(parts),
    '<row r="1"><c r="A1"><v>1</v></c></row><row r="3"/><row r="5" hidden="1"><c r="A5"><v>5</v></c></row>',
  )
  assert.deepEqual((await reopened(wb)).sheets[0]!.hiddenRows.runs, [1, 2, 3, 1_048_576])
})

test('a macro project goes unchanged into packages that may hold one', async () => {
  const bytes = Uint8Array.of(1, 2, 3)
  const wb = await openParts({
    'xl/worksheets/sheet1.xml': '<worksheet/>',
    'xl/_rels/workbook.xml.rels':
      '<Relationships><Relationship Id="r1" Type="/worksheet" Target="worksheets/sheet1.xml"/><Relationship Id="r9" Type="/vbaProject" Target="vbaProject.bin"/></Relationships>',
    'xl/vbaProject.bin': bytes,
    'xl/_rels/vbaProject.bin.rels': relationships(['s', 'urn:vbaProjectSignature', 'signed.bin']),
    'xl/signed.bin': 'seal',
  })
  const plain = await savedParts(wb)
  assert.ok(!plain.has('xl/vbaProject.bin') && !plain.get('xl/workbook.xml')!.includes('codeName'))
  const macros = await savedParts(wb, { macros: true })
  assert.equal(macros.get('xl/vbaProject.bin'), '\x01\x02\x03')
  assert.match(macros.get('[Content_Types].xml')!, /Extension="bin".*macroEnabled/)
  // Its signature goes along until the macros change.
  assert.match(macros.get('xl/_rels/vbaProject.bin.rels')!, /vbaProjectSignature" Target="signed.bin"/)
  assert.equal(macros.get('xl/signed.bin'), 'seal')
  const module = { name: 'M', kind: 'std', code: 'Sub A()\nEnd Sub', header: [], procAttrs: {}, stream: 'M' } as const
  const changed = { ...module, header: [], doc: '', readOnly: false, private: false }
  wb.vba = { name: 'P', id: null, locked: false, dirty: true, modules: [changed], raw: null }
  const losses: string[] = []
  const unsigned = await savedParts(wb, { macros: true, onLoss: sentence => losses.push(sentence) })
  assert.ok(!unsigned.has('xl/signed.bin') && losses.some(sentence => sentence.includes('signature')))
  const without = await savedParts(new Workbook(), { macros: true })
  assert.match(without.get('[Content_Types].xml')!, /sheet\.macroEnabled\.main/)
})

test('an edit during a long save is wholly in the file or not at all', async () => {
  const wb = new Workbook()
  const [sheet] = wb.sheets
  wb.batch(() => {
    for (let r = 0; r < 9000; r++) wb.setInput(sheet!, r, 0, '1', { recalc: false })
  })
  let pauses = 0
  const parts = await savedParts(wb, {
    progress() {
      if (pauses++ > 0) return
      wb.setInput(sheet!, 0, 0, '2')
      wb.setInput(sheet!, 8999, 0, '2')
    },
  })
  assert.ok(pauses > 0)
  assert.deepEqual(rowsOf(parts).match(/<v>2<\/v>/g)?.length, 2)
})

test('a password for changing the file goes back as it came, until the file may be changed', async () => {
  const wb = bookOf({ A1: '1' })
  wb.props['readOnlyRecommended'] = true
  const sharingOf = async (book: Workbook) =>
    /<fileSharing[^>]*>/.exec((await savedParts(book)).get('xl/workbook.xml')!)?.[0]
  assert.equal(await sharingOf(wb), '<fileSharing readOnlyRecommended="1"/>')
  wb.props['fileSharing'] = { userName: 'Ann', reservationPassword: 'CC1A' }
  const again = await reopened(wb)
  assert.equal(again.props['readOnlyRecommended'], true)
  assert.equal(await sharingOf(again), '<fileSharing userName="Ann" reservationPassword="CC1A"/>')
  delete again.props['readOnlyRecommended']
  assert.equal(await sharingOf(again), undefined)
})

test('the chosen way of calculating comes back', async () => {
  for (const [calcMode, detail] of [
    ['auto', undefined],
    ['auto', 'semi'],
    ['manual', undefined],
  ] as const) {
    const wb = new Workbook()
    Object.assign(wb, { calcMode, calcModeDetail: detail })
    const back = await reopened(wb)
    assert.deepEqual([back.calcMode, back.calcModeDetail], [calcMode, detail])
  }
})
