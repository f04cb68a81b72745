import assert from 'node:assert/strict'
import { test } from 'node:test'
import { KEY } from '../../../core/index.ts'
import { openParts, relationships, savedParts } from '../package-fixture.ts'

const SHEET = 'xl/worksheets/sheet1.xml'

test('elements that no feature reads go back, and follow their cells', async () => {
  const header =
    '<headerFooter differentFirst="1"><oddHeader>&amp;C&amp;"Arial,Bold"&amp;14Report &amp;P</oddHeader><firstHeader>&amp;CFirst</firstHeader></headerFooter>'
  const errors = (areas: string): string =>
    `<ignoredErrors><ignoredError sqref="${areas}" numberStoredAsText="1"/></ignoredErrors>`
  const wb = await openParts({
    [SHEET]: `<worksheet xmlns:r="rels" xmlns:z="z"><sheetData><row r="3"><c r="A3"><v>1</v></c></row></sheetData>${header}<customProperties><customPr name="id" r:id="p1"/></customProperties>${errors('A3:A5 C3')}<extLst><ext uri="{1}"><z:thing/></ext></extLst></worksheet>`,
    'xl/worksheets/_rels/sheet1.xml.rels': relationships(['p1', 'customProperty', '../customProperty1.bin']),
    'xl/customProperty1.bin': 'own',
  })
  const [sheet] = wb.sheets
  wb.insertRows(sheet!, 0, 2)
  const parts = await savedParts(wb)
  const xml = parts.get(SHEET)!
  assert.ok(xml.includes(header), xml)
  assert.ok(xml.includes(errors('A5:A7 C5')), xml)
  assert.match(xml, /<customPr name="id" r:id="rId1"\/>.*<ext uri="\{1\}" xmlns:z="z"><z:thing\/><\/ext><\/extLst>/)
  assert.equal(parts.get('xl/customProperty1.bin'), 'own')

  wb.deleteRows(sheet!, 0, 20)
  sheet!.pageSetup = { ...sheet!.pageSetup, header: 'Mine' }
  const losses: string[] = []
  const after = (await savedParts(wb, { onLoss: sentence => losses.push(sentence) })).get(SHEET)!
  assert.ok(!after.includes('ignoredErrors') && !after.includes('differentFirst'))
  assert.match(losses.join(), /^Headers and footers of first or even pages were left out/)
})

test('another text in a header or footer leaves the logo and the looks of the others', async () => {
  const cases: readonly [setup: { header?: string; footer?: string }, header: string, footer: string][] = [
    [{ footer: 'Page &[page] of &[Pages]' }, '&L&G&C&"Arial,Bold"&14Acme &K4472C4Ltd&R&D', '&C&8Page &P of &N'],
    [{ header: '|2027 R&D|&[Date]' }, '&L&G&C&"Arial,Bold"&14 2027 R&&D&R&D', '&C&8Page &P'],
    [{ header: 'Shop||' }, '&L&GShop', '&C&8Page &P'],
    [{ header: '' }, '&L&G', '&C&8Page &P'],
  ]
  const escaped = (text: string): string => text.replaceAll('&', '&amp;')
  const file = `<headerFooter><oddHeader>${escaped(cases[0]![1])}</oddHeader><oddFooter>&amp;C&amp;8Page &amp;P</oddFooter></headerFooter>`
  for (const [change, header, footer] of cases) {
    const wb = await openParts({ [SHEET]: `<worksheet><sheetData/>${file}</worksheet>` })
    const sheet = wb.sheets[0]!
    sheet.pageSetup = { ...sheet.pageSetup, ...change }
    const xml = (await savedParts(wb)).get(SHEET)!.replaceAll('&quot;', '"')
    const expected = `<oddHeader>${escaped(header)}</oddHeader><oddFooter>${escaped(footer)}</oddFooter>`
    assert.ok(xml.includes(expected), `${JSON.stringify(change)}: ${xml}`)
  }
})

test('turning a page keeps what else its file says about printing', async () => {
  const setup = '<pageSetup paperSize="12" orientation="portrait" errors="blank" copies="2" r:id="p"/>'
  const wb = await openParts({
    [SHEET]: `<worksheet xmlns:r="rels"><sheetData/>${setup}</worksheet>`,
    'xl/worksheets/_rels/sheet1.xml.rels': relationships(['p', 'printerSettings', '../printer.bin']),
    'xl/printer.bin': 'portrait',
  })
  const [sheet] = wb.sheets
  const saved = async (): Promise<string> => /<pageSetup[^>]*>/.exec((await savedParts(wb)).get(SHEET)!)![0]
  sheet!.pageSetup = { ...sheet!.pageSetup, landscape: true }
  assert.equal(await saved(), '<pageSetup paperSize="12" orientation="landscape" errors="blank" copies="2"/>')
  sheet!.pageSetup = { ...sheet!.pageSetup, paper: 'A4', scale: 80 }
  assert.equal(await saved(), '<pageSetup paperSize="9" orientation="landscape" errors="blank" copies="2" scale="80"/>')
})

test('links and sparklines say all they said in the file until they are changed', async () => {
  const link = '<hyperlink ref="A1:A2" r:id="h" tooltip="Our shop" display="Shop" xr:uid="{1}"/>'
  const place = '<hyperlink ref="C1" location="Sheet1!B9" tooltip="Down there" display="More"/>'
  const file = '<hyperlink ref="E1" r:id="f" location="Sheet1!A1" tooltip="Last year"/>'
  const head = '<x14:sparklineGroup lineWeight="2.25" dateAxis="1" xmlns:x14="x14"><x14:colorSeries theme="4"/>'
  const lines =
    '<xm:f>Sheet1!A5:C5</xm:f><x14:sparklines><x14:sparkline><xm:f>Sheet1!A1:C1</xm:f><xm:sqref>D1</xm:sqref></x14:sparkline></x14:sparklines>'
  const wb = await openParts({
    [SHEET]: `<worksheet><sheetData/><hyperlinks>${link}${place}${file}</hyperlinks><extLst><ext xmlns:x14="x14"><x14:sparklineGroups xmlns:xm="xm">${head}${lines}</x14:sparklineGroup></x14:sparklineGroups></ext></extLst></worksheet>`,
    'xl/worksheets/_rels/sheet1.xml.rels': relationships(
      ['h', 'hyperlink', 'https://shop.example/', 'external'],
      ['f', 'hyperlink', '2025.xlsx', 'external'],
    ),
  })
  const [sheet] = wb.sheets
  assert.equal(sheet!.sparklines[0]?.color, '#4472c4')
  wb.insertRows(sheet!, 0, 1)
  wb.renameSheet(sheet!, 'Q 1')
  // The workbook goes to another folder.
  sheet!.links.set(KEY(1, 4), '/old/2025.xlsx#Sheet1!A1')
  const parts = await savedParts(wb)
  const saved = parts.get(SHEET)!
  const [, id] = /<hyperlink ref="E2" r:id="(\w+)" location="Sheet1!A1" tooltip="Last year"\/>/.exec(saved) ?? []
  assert.match(parts.get('xl/worksheets/_rels/sheet1.xml.rels')!, new RegExp(`Id="${id}" [^>]*Target="/old/2025.xlsx"`))
  assert.match(saved, /<hyperlink ref="C2" location="'Q 1'!B10" tooltip="Down there" display="More"\/>/)
  assert.match(saved, /<hyperlink ref="A2:A3" r:id="rId\d" tooltip="Our shop" display="Shop"\/>/)
  const moved = lines.replace('Sheet1!A5:C5', "'Q 1'!A6:C6").replace('Sheet1!A1:C1', "'Q 1'!A2:C2").replace('D1', 'D2')
  assert.ok(saved.includes(head + moved), saved)

  sheet!.links.clear()
  Object.assign(sheet!.sparklines[0]!, { color: '#123456' })
  assert.doesNotMatch((await savedParts(wb)).get(SHEET)!, /tooltip|lineWeight/)
})
