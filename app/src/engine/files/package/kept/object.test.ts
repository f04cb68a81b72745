import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { ShapeObject } from '../../../drawing/records.ts'
import { fontsOfLines, photoOf } from '../../../drawing/shape/index.ts'
import { objectsOf } from '../../../drawing/shape/order.ts'
import { Workbook } from '../../../index.ts'
import { withCellText } from '../../../workbook/cell-text.ts'
import { openParts, relationships, reopened, savedParts } from '../package-fixture.ts'
import { saidBy } from './said.ts'

const at = (name: string, col: number, row: number): string =>
  `<xdr:${name}><xdr:col>${col}</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>${row}</xdr:row><xdr:rowOff>0</xdr:rowOff></xdr:${name}>`
const anchor = (content: string): string =>
  `<xdr:twoCellAnchor editAs="twoCell">${at('from', 1, 1)}${at('to', 4, 9)}${content}<xdr:clientData/></xdr:twoCellAnchor>`
const place = (name: string, more = ''): string =>
  `<${name}><a:off x="609600" y="190500"/><a:ext cx="1828800" cy="1524000"/>${more}</${name}>`

const SHAPE = `<xdr:sp macro=""><xdr:nvSpPr><xdr:cNvPr id="7" name="Box"/><xdr:cNvSpPr/></xdr:nvSpPr><xdr:spPr>${place('a:xfrm')}<a:prstGeom prst="rect"/><a:gradFill><a:gsLst/></a:gradFill></xdr:spPr></xdr:sp>`
const PHOTO = '<a:blipFill><a:blip r:embed="photo"/></a:blipFill>'
const METAFILE = `<xdr:pic><xdr:nvPicPr><xdr:cNvPr id="8" name="Plan"/></xdr:nvPicPr><xdr:blipFill><a:blip r:embed="emf"/></xdr:blipFill><xdr:spPr>${place('a:xfrm')}</xdr:spPr></xdr:pic>`
const CHART_FRAME = `<xdr:graphicFrame><xdr:nvGraphicFramePr><xdr:cNvPr id="9" name="Inner"/></xdr:nvGraphicFramePr><xdr:xfrm><a:off x="609600" y="952500"/><a:ext cx="914400" cy="762000"/></xdr:xfrm><a:graphic><a:graphicData uri="chart"><c:chart xmlns:c="c" r:id="c1"/></a:graphicData></a:graphic></xdr:graphicFrame>`
const GROUP = `<xdr:grpSp><xdr:nvGrpSpPr><xdr:cNvPr id="11" name="Card"/></xdr:nvGrpSpPr><xdr:grpSpPr>${place('a:xfrm', '<a:chOff x="609600" y="190500"/><a:chExt cx="1828800" cy="1524000"/>')}</xdr:grpSpPr>${SHAPE.replace('id="7"', 'id="12"')}${CHART_FRAME}</xdr:grpSp>`

/** An anchor that older programs pass by. */
const choice = (content: string): string =>
  `<mc:AlternateContent xmlns:mc="mc"><mc:Choice xmlns:a14="a14" Requires="a14">${anchor(content)}</mc:Choice><mc:Fallback/></mc:AlternateContent>`
const CELLS =
  '<v:shape id="Cells" o:spid="_x0000_s1030" type="#_x0000_t75"><x:ClientData ObjectType="Pict"><x:Anchor>1, 0, 1, 0, 4, 0, 9, 0</x:Anchor><x:FmlaPict>Sheet1!$A$1</x:FmlaPict></x:ClientData></v:shape>'

const open = (...contents: string[]): Promise<Workbook> =>
  openParts({
    'xl/worksheets/sheet1.xml':
      '<worksheet><sheetData><row r="1"><c r="A1"><v>3</v></c></row></sheetData><drawing r:id="d1"/><legacyDrawing r:id="v1"/></worksheet>',
    'xl/worksheets/_rels/sheet1.xml.rels': relationships(
      ['d1', 'drawing', '../drawings/drawing1.xml'],
      ['v1', 'vmlDrawing', '../drawings/vmlDrawing1.vml'],
    ),
    'xl/drawings/drawing1.xml': `<xdr:wsDr xmlns:xdr="x" xmlns:a="a" xmlns:r="r">${contents.map(own => (own.startsWith('<mc:') ? own : anchor(own))).join('')}</xdr:wsDr>`,
    'xl/drawings/vmlDrawing1.vml': `<xml xmlns:v="v" xmlns:o="o" xmlns:x="x">${CELLS}</xml>`,
    'xl/drawings/_rels/drawing1.xml.rels': relationships(
      ['emf', 'image', '../media/image1.emf'],
      ['photo', 'image', '../media/image2.png'],
      ['c1', 'chart', '../charts/chart1.xml'],
      ['dm', 'diagramData', '../diagrams/data1.xml'],
      ['dw', 'diagramDrawing', '../diagrams/drawing1.xml'],
      ['place', 'hyperlink', '#Sheet1!A1'],
      ['name', 'hyperlink', '#Total'],
      ['web', 'hyperlink', 'https://shop.example/a?b=1&amp;c=2', 'external'],
      ['mail', 'hyperlink', 'mailto:ann@shop.example', 'external'],
    ),
    'xl/diagrams/data1.xml': '<dgm:dataModel><dsp:dataModelExt relId="dw"/></dgm:dataModel>',
    'xl/diagrams/drawing1.xml': '<dsp:drawing/>',
    'xl/media/image1.emf': 'plan',
    'xl/media/image2.png': 'photo',
    'xl/charts/chart1.xml':
      '<c:chartSpace><c:chart><c:plotArea><c:pieChart><c:ser><c:val><c:numRef><c:f>Sheet1!$A$1</c:f></c:numRef></c:val></c:ser></c:pieChart></c:plotArea></c:chart></c:chartSpace>',
  })
const drawingOf = async (wb: Workbook): Promise<string> => (await savedParts(wb)).get('xl/drawings/drawing1.xml')!

test('shapes and pictures that nobody edited go back as they came, whether they can be shown or not', async () => {
  const wb = await open(SHAPE, METAFILE)
  const [sheet] = wb.sheets
  assert.deepEqual(
    sheet!.objects.map(({ kind, name }) => [kind, name]),
    [
      ['shape', 'Box'],
      ['kept', 'Plan'],
    ],
  )
  const parts = await savedParts(Workbook.deserialize(structuredClone(wb.serialize())))
  const xml = parts.get('xl/drawings/drawing1.xml')!
  assert.ok(xml.includes('<a:gradFill><a:gsLst/></a:gradFill>') && xml.includes('<xdr:cNvPr id="7" name="Box"/>'))
  assert.match(xml, /<a:blip r:embed="rId1"\/>/)
  assert.equal(parts.get('xl/media/image1.emf'), 'plan')

  const [box] = sheet!.objects
  sheet!.objects.push({ ...structuredClone(box!), id: 'copy' })
  wb.insertRows(sheet!, 0, 2)
  const moved = await drawingOf(wb)
  assert.match(moved, /<a:off x="609600" y="571500"\/>/)
  const numbers = Array.from(moved.matchAll(/cNvPr id="(\d+)"/g), ([, id]) => id)
  assert.equal(new Set(numbers).size, 3)

  Object.assign(box!, { fill: '#ff0000' })
  assert.equal((await drawingOf(wb)).match(/gradFill/g)?.length, 2)
})

test('new words and colours leave the other looks of a shape as its file has them', async () => {
  const text = (words: string): string =>
    `<xdr:txBody><a:bodyPr rot="60000"/><a:p><a:r><a:rPr spc="300"/><a:t>${words}</a:t></a:r></a:p></xdr:txBody>`
  const shape = (fill: string, words: string): string =>
    SHAPE.replace(
      '<a:gradFill><a:gsLst/></a:gradFill>',
      `<a:solidFill><a:srgbClr val="${fill}"/></a:solidFill><a:effectLst><a:softEdge rad="9"/></a:effectLst>`,
    ).replace('</xdr:sp>', `${text(words)}</xdr:sp>`)
  const wb = await open(shape('00FF00', 'Old'))
  const [box] = wb.sheets[0]!.objects as ShapeObject[]
  const before = await drawingOf(wb)
  box!.text = 'New'
  assert.equal(await drawingOf(wb), before.replace('Old', 'New'))
  box!.fill = '#ff0000'
  assert.match(await drawingOf(wb), /val="FF0000".*softEdge.*rot="60000".*<a:t>New</)

  // A text in pieces stays whole when its letters change.
  const pieces = shape('00FF00', 'One').replace('</a:r>', '</a:r><a:r><a:rPr i="1"/><a:t> two</a:t></a:r>')
  const other = await open(pieces)
  const [words] = other.sheets[0]!.objects as ShapeObject[]
  words!.font = { ...words!.font, bold: true, size: 20 }
  assert.equal(((await reopened(other)).sheets[0]!.objects[0] as ShapeObject).text, 'One two')
})

test('a picture that was taken out of a shape is not in the file', async () => {
  const wb = await open(SHAPE.replace('<a:gradFill><a:gsLst/></a:gradFill>', PHOTO))
  const pictures = async (): Promise<string[]> => [...(await savedParts(wb)).keys()].filter(name => /media/.test(name))
  assert.equal((await pictures()).length, 1)
  const [box] = wb.sheets[0]!.objects
  assert.ok(photoOf(box as ShapeObject))
  Object.assign(box!, { fill: '#ff0000' })
  assert.deepEqual(await pictures(), [])
})

test('a description changes nothing else of a shape', async () => {
  const wb = await open(SHAPE)
  const [box] = wb.sheets[0]!.objects
  const before = await drawingOf(wb)
  Object.assign(box!, { alt: 'Red & round' })
  assert.equal(await drawingOf(wb), before.replace('name="Box"', 'name="Box" descr="Red &amp; round"'))
})

test('what is not printed, or not locked, stays so, and what only the file can show stays under another name', async () => {
  const wb = await open(SHAPE, METAFILE)
  const [box, plan] = wb.sheets[0]!.objects
  box!.print = false
  Object.assign(plan!, { locked: false, name: 'Ground "floor"', alt: 'Plan of the house' })
  assert.match(await drawingOf(wb), /<xdr:clientData fPrintsWithSheet="0"\/>.*<xdr:clientData fLocksWithSheet="0"\/>/)
  const again = (await reopened(wb)).sheets[0]!.objects
  assert.deepEqual(
    again.map(({ locked, print, name, alt }) => [locked, print, name, alt]),
    [
      [undefined, false, 'Box', undefined],
      [false, undefined, 'Ground "floor"', 'Plan of the house'],
    ],
  )
})

test('a chart in a group becomes one of its own at its place, also in the file', async () => {
  const wb = await open(GROUP)
  const [sheet] = wb.sheets
  const [chart] = sheet!.charts
  assert.deepEqual([chart?.name, chart?.anchor, chart?.w, chart?.h], ['Inner', { r: 5, c: 1, dx: 0, dy: 0 }, 96, 80])
  const xml = await drawingOf(wb)
  assert.equal(xml.match(/<c:chart /g)?.length, 1)
  assert.match(xml, /<xdr:grpSp .*gradFill.*<\/xdr:grpSp>.*<c:chart /)
})

test('a slicer in a group stands by itself, also in the file', async () => {
  const slicer = CHART_FRAME.replace('<c:chart xmlns:c="c" r:id="c1"/>', '<sle:slicer xmlns:sle="s" name="Region"/>')
  const inner = GROUP.replace(SHAPE.replace('id="7"', 'id="12"'), '').replace(CHART_FRAME, slicer)
  const wb = await open(GROUP.replace(CHART_FRAME, inner.replace('id="11"', 'id="30"')))
  assert.doesNotMatch(await drawingOf(wb), /slicer|id="30"/, 'nor does its group stay')
})

test('a diagram goes back with the picture that its data name, also when it is there twice', async () => {
  const wb = await open(
    '<xdr:graphicFrame><xdr:nvGraphicFramePr><xdr:cNvPr id="2" name="Steps"/></xdr:nvGraphicFramePr><dgm:relIds r:dm="dm"/></xdr:graphicFrame>',
  )
  const { objects } = wb.sheets[0]!
  objects.push({ ...structuredClone(objects[0]!), id: 'copy' })
  const parts = await savedParts(await reopened(wb))
  const [, id] = /relId="(.*?)"/.exec(parts.get('xl/diagrams/data1.xml')!)!
  const rels = parts.get('xl/drawings/_rels/drawing1.xml.rels')!
  const [, target] = new RegExp(`Id="${id}"[^>]*Target="../(.*?)"`).exec(rels)!
  assert.equal(parts.get(`xl/${target}`), '<dsp:drawing/>')
  assert.equal(rels.match(/diagramData/g)?.length, 2)
})

test('pictures of cells go back with their cells, wherever these are, also when they are edited', async () => {
  const said =
    '<xdr:cNvPicPr><a:extLst><a:ext uri="{1}"><a14:cameraTool cellRange="Sheet1!$A$1" spid="_x0000_s1030"/></a:ext></a:extLst></xdr:cNvPicPr></xdr:nvPicPr>'
  const metafile = METAFILE.replace('</xdr:nvPicPr>', said)
  const wb = await open(choice(metafile), choice(metafile.replace('"emf"', '"photo"').replace('id="8"', 'id="9"')))
  const [sheet] = wb.sheets
  assert.deepEqual(
    objectsOf(sheet!).map(({ kind }) => kind),
    ['kept', 'pic'],
  )
  wb.insertRows(sheet!, 0, 1)
  wb.renameSheet(sheet!, 'Data')
  const cells = async (): Promise<(string | undefined)[][]> => {
    const parts = await savedParts(wb)
    const xml = parts.get('xl/drawings/drawing1.xml')!
    const pictures = xml.matchAll(/Requires="a14"><xdr:two|cameraTool [^>]*cellRange="(.*?)" spid="(.*?)"/g)
    const shapes = parts.get('xl/drawings/vmlDrawing1.vml')!.matchAll(/<v:shape id="(.*?)".*?<x:FmlaPict>(.*?)</g)
    return [...pictures, ...shapes].map(([, ...found]) => found)
  }
  const none = [undefined, undefined]
  const [first, second] = [
    ['Data!$A$2', '_x0000_s1025'],
    ['Data!$A$2', '_x0000_s1026'],
  ] as const
  const shapes = [first.toReversed(), second.toReversed()]
  assert.deepEqual(await cells(), [none, first, none, second, ...shapes])
  Object.assign(sheet!.objects[1]!, { line: '#ff0000' })
  assert.deepEqual(await cells(), [none, first, second, ...shapes])
})

test('a group stays without the controls in it, which stand by themselves', async () => {
  const copy = SHAPE.replace(
    'name="Box"/>',
    'name="Go"><a:extLst><a:ext><a14:compatExt spid="_x0000_s1025"/></a:ext></a:extLst></xdr:cNvPr>',
  )
  const wb = await open(
    choice(copy),
    choice(GROUP.replace(CHART_FRAME, copy)),
    choice(GROUP.replaceAll(/<xdr:sp .*<\/xdr:graphicFrame>/g, copy)),
  )
  const [card, ...others] = objectsOf(wb.sheets[0]!)
  assert.deepEqual([card?.kind === 'group' && card.children.map(({ name }) => name), others], [['Box'], []])
  assert.doesNotMatch(await drawingOf(wb), /compatExt/)
})

test('a card shows what its cell shows, wherever the cell goes', async () => {
  const field =
    '<xdr:txBody><a:p><a:fld id="{1}" type="TxLink"><a:rPr/><a:t>3</a:t></a:fld></a:p></xdr:txBody></xdr:sp>'
  const card = SHAPE.replace('macro=""', 'macro="" textlink="Sheet1!$A$1"').replace('</xdr:sp>', field)
  const wb = await open(card)
  const [sheet] = wb.sheets
  const shape = (): string | undefined => withCellText(objectsOf(sheet!)[0] as ShapeObject, sheet!).text
  assert.equal(shape(), '3')
  wb.setInput(sheet!, 0, 0, '12')
  wb.insertRows(sheet!, 0, 1)
  assert.equal(shape(), '12')
  const xml = await drawingOf(wb)
  assert.match(xml, /textlink="Sheet1!\$A\$2".*gradFill.*<a:t>12<\/a:t>/)
  objectsOf(sheet!)[0]!.alt = 'Total'
  assert.match(await drawingOf(wb), /textlink="Sheet1!\$A\$2"/)
})

test('a card keeps the words beside what its cell says, and one with words alone shows no cell', async () => {
  const field = '<a:fld id="{1}" type="TxLink"><a:rPr/><a:t>3</a:t></a:fld>'
  const words = (text: string): string => `<a:r><a:t>${text}</a:t></a:r>`
  const cards = [`${field}${words(' people')}`, words('Our people'), `${words('Total')}</a:p><a:p>${field}`]
  const wb = await open(
    ...cards.map(text =>
      SHAPE.replace('macro=""', 'macro="" textlink="Sheet1!$A$1"').replace(
        '</xdr:sp>',
        `<xdr:txBody><a:p>${text}</a:p></xdr:txBody></xdr:sp>`,
      ),
    ),
  )
  const shown = ({ sheets: [sheet] }: Workbook): (string | undefined)[] =>
    (objectsOf(sheet!) as ShapeObject[]).map(o => withCellText(o, sheet!).text)
  assert.deepEqual(shown(wb), ['3 people', 'Our people', 'Total\n3'])
  wb.setInput(wb.sheets[0]!, 0, 0, '1200')
  const now = ['1200 people', 'Our people', 'Total\n1200']
  assert.deepEqual(shown(wb), now)
  const back = await reopened(wb)
  assert.deepEqual(shown(back), now)
  // The same for cards that the program writes itself.
  for (const o of back.sheets[0]!.objects) delete o.kept
  back.insertRows(back.sheets[0]!, 0, 1)
  const again = await reopened(back)
  again.setInput(again.sheets[0]!, 1, 0, 'No')
  assert.deepEqual(shown(again), ['No people', 'Our people', 'Total\nNo'])
})

test('links of shapes and pictures, also in groups, stay in the file and follow their cells', async () => {
  const linked = (xml: string, id: string): string =>
    xml.replace(
      /<xdr:cNvPr( id="\d+" name="\w+")\/>/,
      `<xdr:cNvPr$1><a:hlinkClick r:id="${id}" tooltip="Go"/></xdr:cNvPr>`,
    )
  const wb = await open(
    linked(SHAPE, 'place'),
    linked(METAFILE, 'web'),
    GROUP.replace('<xdr:sp ', `${linked(SHAPE, 'mail').replace('id="7"', 'id="20"')}<xdr:sp `).replace(
      SHAPE.replace('id="7"', 'id="12"'),
      linked(SHAPE.replace('id="7"', 'id="12"'), 'place'),
    ),
    linked(SHAPE.replace('id="7"', 'id="21"'), 'name'),
  )
  const [sheet] = wb.sheets
  const [box, plan, card, named] = objectsOf(sheet!)
  const members = card?.kind === 'group' ? card.children : []
  const links = (): unknown[] => [box, plan, ...members, named].map(o => o?.link)
  assert.deepEqual(links(), [
    '#Sheet1!A1',
    'https://shop.example/a?b=1&c=2',
    'mailto:ann@shop.example',
    '#Sheet1!A1',
    '#Total',
  ])
  wb.insertRows(sheet!, 0, 1)
  wb.renameSheet(sheet!, "Year's end #1")
  const targets = async (book: Workbook): Promise<string[]> => {
    const parts = await savedParts(book)
    const rels = parts.get('xl/drawings/_rels/drawing1.xml.rels')!
    return Array.from(
      parts.get('xl/drawings/drawing1.xml')!.matchAll(/hlinkClick [^>]*r:id="(\w+)" tooltip="Go"/g),
      ([, id]) => new RegExp(`Id="${id}" .*?Target="(.*?)/>`).exec(rels)![1]!.replaceAll('&apos;', "'"),
    )
  }
  const expected = [
    `#'Year''s end %231'!A2"`,
    'https://shop.example/a?b=1&amp;c=2" TargetMode="External"',
    'mailto:ann@shop.example" TargetMode="External"',
    `#'Year''s end %231'!A2"`,
    '#Total"',
  ]
  assert.deepEqual(await targets(Workbook.deserialize(structuredClone(wb.serialize()))), expected)

  // The members of a group that was edited are written by the program itself.
  Object.assign(members[0]!, { text: 'Write to us' })
  assert.deepEqual(await targets(wb), expected)
})

test('lines of a text have their own fonts and photos cover shapes, also when something else is edited', async () => {
  const line = (look: string, text: string): string => `<a:p><a:r><a:rPr ${look}/><a:t>${text}</a:t></a:r></a:p>`
  const texts = line('sz="2000" b="1"', 'Sales') + line('sz="1000"', 'in thousands')
  const wb = await open(
    SHAPE.replace(/<a:gradFill>.*<\/a:gradFill>/, PHOTO).replace(
      '</xdr:sp>',
      `<xdr:txBody><a:bodyPr/>${texts}</xdr:txBody></xdr:sp>`,
    ),
  )
  const box = wb.sheets[0]!.objects[0] as ShapeObject
  assert.match(photoOf(box)!, /^data:image\/png/)
  const sizes = (): (number | undefined)[] => fontsOfLines(box).map(font => font?.size)
  assert.deepEqual(sizes(), [20, 10])
  box.text = 'Costs\nin thousands'
  const xml = await drawingOf(wb)
  assert.match(xml, /<a:blipFill>.*sz="2000" b="1".*<a:t>Costs<.*sz="1000".*<a:t>in thousands</)

  box.font = { size: 14 }
  box.fill = '#ff0000'
  assert.deepEqual([sizes(), photoOf(box)], [[14, 14], undefined])
})

test('what a record said takes little room, also of a large picture, and tells another one', () => {
  const long = 'abcdefghij'.repeat(5000)
  const [own, same, other] = [long, `${long} `.slice(0, -1), `${long.slice(0, -2)}ji`].map(src => saidBy({ src }))
  assert.ok(own!.length < 100)
  assert.equal(same, own)
  assert.notEqual(other, own)
})
