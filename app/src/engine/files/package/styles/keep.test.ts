import assert from 'node:assert/strict'
import { test } from 'node:test'
import { THEMES } from '../../../styles/themes.ts'
import { openParts, savedParts } from '../package-fixture.ts'

const STYLES = 'xl/styles.xml'
const SHEET = 'xl/worksheets/sheet1.xml'

test('formats keep their theme colours, cell styles and places', async () => {
  const tables = [
    '<numFmts count="1"><numFmt numFmtId="170" formatCode="0.0&quot; t&quot;"/></numFmts>',
    '<fonts count="2"><font><sz val="11"/><name val="Calibri"/></font><font><sz val="11"/><color theme="5" tint="-0.25"/><name val="Calibri"/></font></fonts>',
    '<cellStyles count="2"><cellStyle name="Normal" xfId="0" builtinId="0"/><cellStyle name="Weight" xfId="1"/></cellStyles>',
  ]
  const center =
    '<xf fontId="0"><alignment horizontal="distributed"/></xf><xf fontId="0"><alignment horizontal="center"/></xf>'
  const weight = '<xf numFmtId="170" fontId="1" fillId="0" borderId="0" xfId="1"/>'
  const wb = await openParts({
    [STYLES]: `<styleSheet xmlns="main">${tables[0]}${tables[1]}<fills><fill><patternFill patternType="none"/></fill></fills><borders><border/></borders><cellStyleXfs><xf/><xf numFmtId="170" fontId="1"/></cellStyleXfs><cellXfs><xf/>${center}${weight}</cellXfs>${tables[2]}</styleSheet>`,
    [SHEET]:
      '<worksheet><sheetData><row r="1"><c r="A1" s="3"><v>1</v></c><c r="B1" s="2"><v>2</v></c></row></sheetData></worksheet>',
  })
  const [sheet] = wb.sheets
  wb.setStyle(sheet!, 0, 2, { bold: true, fill: '#ffff00', numFmt: '0.000' })
  wb.setInput(sheet!, 0, 2, '3')
  const saved = await savedParts(wb)
  const styles = saved.get(STYLES)!
  assert.ok(styles.includes(center + weight), styles)
  assert.ok(styles.includes(tables[2]!) && styles.includes('<color theme="5" tint="-0.25"/>'))
  assert.match(styles, /formatCode="0.0&quot; t&quot;"\/><numFmt numFmtId="171" formatCode="0.000"\/>/)
  assert.match(styles, /<xf numFmtId="171" fontId="2" fillId="2" borderId="0"/, 'two fills are those of every file')
  assert.match(saved.get(SHEET)!, /<c r="A1" s="3"><v>1<\/v><\/c><c r="B1" s="2"><v>2<\/v><\/c><c r="C1" s="4">/)

  wb.theme = { ...wb.theme, ...THEMES[1] }
  assert.doesNotMatch((await savedParts(wb)).get(STYLES)!, /theme="5"/, 'cells keep the colours that they show')
})

test('a sheet that is added looks like the others, and the formats of those keep their places', async () => {
  const font = '<font><sz val="12"/><name val="Calibri"/></font>'
  const styles = (fonts: string): string =>
    `<styleSheet xmlns="main"><fonts>${fonts}</fonts><cellXfs><xf fontId="0"/></cellXfs></styleSheet>`
  for (const fonts of [font, font + font]) {
    const wb = await openParts({
      [STYLES]: styles(fonts),
      [SHEET]: '<worksheet><sheetData><row r="1"><c r="A1"><v>1</v></c></row></sheetData></worksheet>',
    })
    // Whatever else a file has, such as a theme.
    wb.kept ??= { links: [], rels: [], packageRels: [] }
    wb.setInput(wb.addSheet(), 0, 0, '2')
    const saved = await savedParts(wb)
    assert.match(saved.get(STYLES)!, /<fonts[^>]*><font><sz val="12"\/>/)
    for (const n of [1, 2]) assert.match(saved.get(`xl/worksheets/sheet${n}.xml`)!, /<c r="A1"><v>/)
  }
})
