import assert from 'node:assert/strict'
import { test } from 'node:test'
import { PivotLook } from '../data/pivot/look.ts'
import type { ShapeObject } from '../drawing/records.ts'
import { newShape, shapeRecord } from '../edit/objects/adding.ts'
import { Workbook } from '../index.ts'
import { THEMES } from '../styles/themes.ts'
import type { Style } from '../types.ts'
import { readXlsx, writeXlsx } from './package/index.ts'
import { openParts, reopened } from './package/package-fixture.ts'
import { standingStyles, stylesSaid } from './package/styles/keep.ts'
import { changeTheme } from './retheme.ts'

const themeNamed = (name: string) => THEMES.find(theme => theme.name === name)!

test('what had the old theme has the new one, all else stays, and text stays readable', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const styles: readonly [before: Style, after: Style][] = [
    [
      { fill: '#4472c4', font: 'Calibri' },
      { fill: '#f4b400', font: 'Century Gothic' },
    ],
    // White on blue would be white on yellow.
    [
      { fill: '#4472c4', color: '#ffffff' },
      { fill: '#f4b400', color: '#000000' },
    ],
    [{ color: '#4472c4' }, { color: '#000000' }],
    [
      { fill: '#123456', color: '#ffffff', font: 'Arial' },
      { fill: '#123456', color: '#ffffff', font: 'Arial' },
    ],
  ]
  for (const [r, [before]] of styles.entries()) wb.setStyle(sheet, r, 0, before)
  wb.setStyle(sheet, 9, 0, { fill: '#4472c4' })
  sheet.filter = { r1: 0, c1: 0, r2: 9, c2: 0, criteria: { 0: { fill: '#4472c4' } }, sort: undefined }
  const shape: ShapeObject = {
    id: 'o1',
    kind: 'shape',
    shape: 'rect',
    anchor: { r: 0, c: 0, dx: 0, dy: 0 },
    w: 9,
    h: 9,
    fill: '#4472c4',
    font: { color: '#ffffff', name: 'Calibri' },
  }
  sheet.objects = [{ ...shape, id: 'g', kind: 'group', children: [shape] }]

  changeTheme(wb, themeNamed('Citrus'))
  assert.deepEqual(
    styles.map((_, r) => ({ ...sheet.getCell(r, 0)!.style })),
    styles.map(([, after]) => after),
  )
  assert.equal(sheet.filter.criteria[0]!.fill, '#f4b400')
  assert.deepEqual([shape.fill, shape.font], ['#f4b400', { color: '#000000', name: 'Century Gothic' }])
  assert.equal(wb.theme.name, 'Citrus')
})

test("the workbook's own cell styles go on looking like the cells that have them", () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const style: Style = { fill: '#4472c4', color: '#ffffff', font: 'Calibri' }
  const other: Style = { fill: '#123456', numFmt: '0.0 "kg"' }
  wb.props.customStyles = [
    { name: 'Mine', style },
    { name: 'Other', style: other },
  ]
  wb.setStyle(sheet, 0, 0, style)
  for (const name of ['Citrus', 'Office']) {
    changeTheme(wb, themeNamed(name))
    const looks: Style[] = wb.props.customStyles.map(own => ({ ...own.style }))
    assert.deepEqual(looks, [{ ...sheet.getStyle(0, 0) }, other], name)
  }
})

test('headings that are black in one theme are white again in the next', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.setStyle(sheet, 0, 0, { fill: '#4472c4', color: '#ffffff' })
  const colors = ['Citrus', 'Slate', 'Citrus', 'Office'].map(name => {
    changeTheme(wb, themeNamed(name))
    return sheet.getCell(0, 0)!.style!.color
  })
  assert.deepEqual(colors, ['#000000', '#ffffff', '#000000', '#ffffff'])
})

test('shapes and lines that nobody coloured look as new ones do in each theme', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const kinds = ['ellipse', 'arrow', 'line']
  sheet.objects = kinds.map(kind => shapeRecord(newShape(kind, wb.theme)))
  const own = shapeRecord({ ...newShape('rect', wb.theme), line: '#123456' })
  sheet.objects.push(own)
  const [office, ...others] = THEMES
  for (const theme of [...others, office!]) {
    changeTheme(wb, theme)
    for (const [i, kind] of kinds.entries()) {
      const { fill, line } = sheet.objects[i] as unknown as ShapeObject
      const fresh = newShape(kind, theme)
      assert.deepEqual([fill, line], [fresh.fill, fresh.line], `${kind} in ${theme.name}`)
    }
    assert.equal(own.line, '#123456')
  }
})

test('a pivot table without a style has the colours of the theme, also after it is refreshed', () => {
  for (const theme of THEMES) {
    const wb = new Workbook()
    const sheet = wb.sheets[0]!
    const heading = () => new PivotLook(sheet, {}).of(0, 0, 'corner')!
    wb.setStyle(sheet, 0, 0, heading())
    changeTheme(wb, theme)
    assert.deepEqual(sheet.getStyle(0, 0), heading(), theme.name)
  }
  // The theme of new workbooks of other programs, whose pivot tables are blue there.
  const wb = new Workbook()
  wb.theme = { ...wb.theme, colors: { ...wb.theme.colors, accent1: '156082', accent5: 'A02B93' } }
  assert.equal(new PivotLook(wb.sheets[0]!, {}).of(0, 0, 'corner')?.fill, '#C1E5F5')
})

test('a link gets its colour back after any other theme', () => {
  for (const theme of THEMES) {
    const wb = new Workbook()
    const sheet = wb.sheets[0]!
    wb.setStyle(sheet, 0, 0, { color: '#0563c1' })
    changeTheme(wb, theme)
    changeTheme(wb, themeNamed('Office'))
    assert.equal(sheet.getStyle(0, 0).color, '#0563c1', theme.name)
  }
})

test('a chart of a file goes back with all that the program has no record for', async () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.setInput(sheet, 0, 0, '5')
  const val = { r1: 0, c1: 0, r2: 0, c2: 0 }
  const anchor = { r: 0, c: 0, dx: 0, dy: 0 }
  sheet.charts = [{ id: 'c', type: 'column', anchor, w: 300, h: 200, series: [{ val, color: '#4472c4' }] }]
  const read = await readXlsx(await writeXlsx(wb))
  const part = read.sheets[0]!.charts[0]!.kept!.part
  part.text = part.text!.replace('<c:chart>', '<c:style val="7"/><c:chart>')
  changeTheme(read, themeNamed('Citrus'))
  const [chart] = (await readXlsx(await writeXlsx(read))).sheets[0]!.charts
  assert.equal(chart!.series[0]!.color!.toLowerCase(), '#f4b400')
  assert.match(chart!.kept!.part.text!, /<c:style val="7"\/>/)
})

test("cells go back with their file's cell styles under a new theme, and under the old one again", () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const office = wb.theme
  wb.setStyle(sheet, 0, 0, { fill: '#ed7d31' })
  wb.setStyle(sheet, 1, 0, { fill: '#4472c4', color: '#ffffff' })
  const lookAt = (r: number) => sheet.getCell(r, 0)!.style!
  const tables = {
    fonts: [],
    fills: ['<fill rgb="FFED7D31"/>'],
    borders: [],
    cellStyleXfs: [],
    cellXfs: [],
    cellStyles: [],
  }
  const styles = { tables, formats: [], looks: [null, lookAt(0), lookAt(1)], more: '', said: stylesSaid(wb) }
  wb.kept = { links: [], rels: [], packageRels: [], styles }

  changeTheme(wb, themeNamed('Citrus'))
  const now = standingStyles(wb)!
  assert.equal(now.looks[1], lookAt(0))
  assert.deepEqual(now.tables.fills, ['<fill rgb="FFFF7F0E"/>'])
  // Its text is black here and white in the file.
  assert.ok(!now.looks.includes(lookAt(1)))
  wb.theme = office
  assert.equal(standingStyles(wb), styles)
})

test('columns keep their width in the package under a theme with wider letters', async () => {
  const font = '<font><sz val="11"/><name val="Calibri"/><family val="2"/></font>'
  const format = '<xf numFmtId="0" fontId="0" fillId="0" borderId="0"/>'
  const received = await openParts({
    'xl/styles.xml': `<styleSheet><fonts>${font}</fonts><fills><fill/></fills><borders><border/></borders><cellXfs>${format}</cellXfs></styleSheet>`,
    'xl/worksheets/sheet1.xml': '<worksheet><cols><col min="2" max="2" width="20" customWidth="1"/></cols></worksheet>',
  })
  for (const name of ['Citrus', 'Office']) {
    changeTheme(received, themeNamed(name))
    const [back] = (await reopened(received)).sheets
    assert.equal(back!.colWidth(1), 140, name)
  }
})
