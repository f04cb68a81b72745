import assert from 'node:assert/strict'
import { test } from 'node:test'
import { parse } from '../../../core/xml.ts'
import { Workbook } from '../../../index.ts'
import { openParts, openRows, reopened, savedParts } from '../package-fixture.ts'
import { colorResolver, readStyles } from './read.ts'
import { DEFAULT_THEME, INDEXED } from './tables.ts'

const color = colorResolver(DEFAULT_THEME.map(([, hex]) => hex))

test('colours come from the theme, the palette or the file itself', () => {
  const cases: [attributes: string, expected: string | null][] = [
    ['theme="4" tint="0.3999755851924192"', '#8faadc'],
    ['theme="0" tint="-0.1499984740745262"', '#d9d9d9'],
    ['theme="4" tint="-0.249977111117893"', '#2f5597'],
    ['indexed="64"', null],
    ['indexed="10"', '#ff0000'],
    ['rgb="FF00B050"', '#00b050'],
    ['rgb="red"', null],
    ['theme="99"', null],
    ['auto="1" rgb="FF00B050"', null],
  ]
  for (const [attributes, expected] of cases) assert.equal(color(parse(`<color ${attributes}/>`)), expected, attributes)
  assert.deepEqual([INDEXED.length, color(undefined)], [64, null])
})

test('formats are read as the program shows them', () => {
  const { xfs, dxfs, namedStyles } = readStyles(
    `<styleSheet><numFmts><numFmt numFmtId="170" formatCode="0.0&quot; kg&quot;"/></numFmts>
    <fonts><font><sz val="11"/><name val="Calibri"/></font>
      <font><b/><i val="0"/><u val="doubleAccounting"/><sz val="9"/><color theme="1"/><name val="Arial"/><vertAlign val="subscript"/></font></fonts>
    <fills><fill/><fill/><fill><patternFill patternType="solid"><fgColor rgb="FFFFFF00"/></patternFill></fill></fills>
    <borders><border/><border diagonalUp="1"><start style="hair"/><right style="none"/><top style="slantDashDot"><color indexed="10"/></top><diagonal style="thin"/></border></borders>
    <cellStyleXfs><xf/><xf numFmtId="170"><protection locked="0"/></xf></cellStyleXfs>
    <cellXfs><xf/><xf fontId="1" fillId="2" borderId="1" numFmtId="170"/>
      <xf><alignment horizontal="distributed" vertical="justify" wrapText="true" indent="2" textRotation="135"/><protection locked="0" hidden="1"/></xf><xf fontId="99"/><xf numFmtId="31"/></cellXfs>
    <cellStyles><cellStyle name="Normal" xfId="0" builtinId="0"/><cellStyle name="Weight" xfId="1"/><cellStyle name="Gone" xfId="1" hidden="1"/></cellStyles>
    <dxfs><dxf><font><b/><sz val="20"/></font><fill><patternFill patternType="solid"><fgColor rgb="FF000000"/><bgColor rgb="FFFF0000"/></patternFill></fill></dxf></dxfs></styleSheet>`,
    color,
  )
  assert.deepEqual(xfs, [
    null,
    {
      bold: true,
      borders: { du: { style: 'thin' }, l: { style: 'hair' }, t: { color: '#ff0000', style: 'slantDashDot' } },
      fill: '#ffff00',
      font: 'Arial',
      numFmt: '0.0" kg"',
      size: 9,
      sub: true,
      underline: 'double',
    },
    { hAlign: 'center', hidden: true, indent: 2, locked: false, rotate: -45, vAlign: 'middle', wrap: true },
    null,
    { numFmt: 'm/d/yyyy' },
  ])
  assert.deepEqual(dxfs, [{ bold: true, fill: '#ff0000' }])
  assert.deepEqual(namedStyles, [{ name: 'Weight', style: { numFmt: '0.0" kg"' } }])
})

test('a workbook whose plain text is small stays so, and its file says it once', async () => {
  const styles =
    '<styleSheet><fonts><font><sz val="10"/><name val="Arial"/></font><font><b/><sz val="10"/><name val="Arial"/></font></fonts><cellXfs><xf/><xf fontId="1"/></cellXfs></styleSheet>'
  const wb = await openRows('<row r="1"><c r="A1"><v>1</v></c><c r="B1" s="1"><v>1</v></c></row>', {
    'xl/styles.xml': styles,
  })
  const [sheet] = wb.sheets
  assert.deepEqual(
    [0, 1, 7].map(c => sheet!.getStyle(0, c)),
    [{ size: 10 }, { bold: true, size: 10 }, { size: 10 }],
  )
  assert.equal(wb.theme.fonts.minor, 'Arial')
  const parts = await savedParts(wb)
  const fonts = /<fonts count="2">(.*)<\/fonts>/.exec(parts.get('xl/styles.xml')!)?.[1]
  assert.ok(fonts?.startsWith('<font><sz val="10"/><color theme="1"/><name val="Arial"/>'))
  assert.match(parts.get('xl/worksheets/sheet1.xml')!, /<c r="A1"><v>1<\/v><\/c><c r="B1" s="1">/)
})

test('widths of columns are counted in digits of the standard font', async () => {
  // The Normal style need not have the first font.
  const fonts: [font: string, size: number, widths: number[]][] = [
    ['Calibri', 11, [33, 145, 64]],
    ['Calibri', 12, [37, 165, 72]],
    ['Arial', 11, [37, 165, 72]],
    ['Verdana', 16, [61, 285, 123]],
  ]
  for (const [font, size, widths] of fonts) {
    const digit = (widths[1]! - 5) / 20
    const styles = `<styleSheet><fonts><font/><font><sz val="${size}"/><name val="${font}"/></font></fonts><fills><fill/></fills><borders><border/></borders><cellStyleXfs><xf fontId="1"/></cellStyleXfs><cellXfs><xf fontId="1"/></cellXfs><cellStyles><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles></styleSheet>`
    const width = (digits: number): string => (Math.floor(((digits * digit + 5) / digit) * 256) / 256).toFixed(8)
    const cols = `<cols><col min="1" max="1" width="${width(4)}" customWidth="1"/><col min="2" max="2" width="${width(20)}" customWidth="1"/></cols>`
    const wb = await openParts({
      'xl/styles.xml': styles,
      'xl/worksheets/sheet1.xml': `<worksheet>${cols}</worksheet>`,
    })
    for (const each of [wb, await reopened(wb)]) {
      const sheet = each.sheets[0]!
      assert.deepEqual(
        [0, 1, 2].map(c => sheet.colWidth(c)),
        widths,
        `${font} ${size}`,
      )
    }
    const [sheet] = wb.sheets
    sheet!.colWidths.set(0, 10 * digit)
    assert.match((await savedParts(wb)).get('xl/worksheets/sheet1.xml')!, /min="1" max="1" width="10.0000"/)
  }
})

test('cells without a format hide that of their column and row', async () => {
  const wb = await openParts({
    'xl/styles.xml':
      '<styleSheet><fonts><font/><font><b/></font></fonts><cellXfs><xf/><xf fontId="1"/></cellXfs></styleSheet>',
    'xl/worksheets/sheet1.xml':
      '<worksheet><cols><col min="1" max="1" style="1"/></cols><sheetData><row r="1"><c r="A1"><v>1</v></c><c r="B1"><v>1</v></c></row><row r="2" s="1" customFormat="1"><c r="C2" s="0"/></row></sheetData></worksheet>',
  })
  const bold = (r: number, c: number): boolean => wb.sheets[0]!.getStyle(r, c).bold === true
  assert.deepEqual([bold(0, 0), bold(5, 0), bold(0, 1), bold(1, 1), bold(1, 2)], [false, true, false, true, false])
})

test('own cell styles keep their whole alignment', async () => {
  const style = { bold: true, hAlign: 'left', indent: 2, rotate: -45, shrink: true, vAlign: 'middle' } as const
  const wb = new Workbook()
  wb.props.customStyles = [{ name: 'Heading, turned', style }]
  assert.deepEqual((await reopened(wb)).props.customStyles, [{ name: 'Heading, turned', style }])
})
