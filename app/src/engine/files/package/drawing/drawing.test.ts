import assert from 'node:assert/strict'
import { test } from 'node:test'
import { VARIANTS } from '../../../drawing/chart/index.ts'
import type { Chart, DrawingObject, GroupObject, PictureObject, ShapeObject } from '../../../drawing/records.ts'
import { ALL_SHAPES, isLine, WORDART } from '../../../drawing/shape/index.ts'
import { Workbook } from '../../../index.ts'
import { openParts, relationships, reopened, savedParts } from '../package-fixture.ts'

const PIXEL =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

/** A workbook with numbers, and with every kind of thing that lies on sheets. */
function gallery(): Workbook {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  for (const [r, row] of ['Month|Sales|Costs', 'Jan|5|3', 'Feb|7|4', 'Total|12|7'].entries()) {
    for (const [c, text] of row.split('|').entries()) wb.setInput(sheet, r, c, text)
  }
  const column = (c: number) => ({ s: null, r1: 1, c1: c, r2: 3, c2: c })
  const series = [1, 2].map(c => ({ name: { s: null, r1: 0, c1: c, r2: 0, c2: c }, cat: column(0), val: column(c) }))
  const at = (i: number) => ({ anchor: { r: 5 + i, c: 2, dx: 3, dy: 4 }, w: 300, h: 200, z: i })
  sheet.charts = VARIANTS.map(
    ([type, sub], i): Chart => ({
      id: `c${i}`,
      ...at(i),
      type,
      sub,
      series: series.map((own, k) => (sub === 'colLineSec' && k === 1 ? { ...own, axis: 'secondary' } : own)),
      title: i % 3 === 0 ? 'auto' : i % 3 === 1 ? `Chart & ${i}` : null,
      legend: 'right',
      palette: 'lagoon',
      dataLabels: i % 2 === 0,
      axisTitles: { x: 'Across', y: 'Up' },
      ...(i % 2 === 1 && { hidden: true, macro: 'Go' }),
    }),
  )
  const shapes = ALL_SHAPES.map(
    (shape, i): DrawingObject => ({
      kind: 'shape',
      id: `s${i}`,
      ...at(100 + i),
      shape,
      rot: (i * 30) % 360,
      ...(isLine(shape) ? { fill: null, line: '#2f6fb5' } : { fill: '#1f4b7c', line: null, text: `${shape}\n\nlast` }),
    }),
  )
  const art = WORDART.map(
    ({ id }, i): DrawingObject => ({
      kind: 'shape',
      id: `w${i}`,
      ...at(200 + i),
      shape: 'rect',
      fill: null,
      line: null,
      text: id,
      wordart: id,
      font: { size: 40, bold: true },
    }),
  )
  const picture: DrawingObject = {
    kind: 'pic',
    id: 'p',
    ...at(300),
    src: PIXEL,
    rounded: true,
    line: '#ff0000',
    lineW: 1.5,
    crop: { left: 0.25, top: 0, right: 0.125, bottom: 0.00001 },
  }
  const strokes = [{ tool: 'pen' as const, color: '#d93025', width: 2, points: [0, 0, 50, 50, 299, 199] }]
  sheet.objects = [
    ...shapes,
    ...art,
    picture,
    { kind: 'ink', id: 'i', ...at(301), iw: 300, ih: 200, strokes, rot: 90, flipV: true },
    {
      kind: 'group',
      id: 'g',
      ...at(302),
      cw: 600,
      ch: 400,
      children: [
        { ...picture, id: 'a', gx: 0, gy: 0, gw: 100, gh: 50 },
        { ...shapes[3]!, id: 'b', gx: 300, gy: 200, gw: 300, gh: 200 },
      ],
    },
    {
      kind: 'shape',
      id: 'f',
      ...at(303),
      shape: 'freeform',
      button: true,
      fill: '#ffff00',
      fillAlpha: 0.5,
      line: '#000000',
      dash: 'dashDot',
      macro: 'Run',
      effects: { shadow: true },
      geom: { paths: [{ cmds: [['M', 0, 0], ['L', 1, 0], ['A', 0.5, 0.5, 0, 90], ['Z']], stroke: false }] },
    },
  ]
  return wb
}

test('charts, shapes, pictures and ink come back from a package, and once through it nothing changes', async () => {
  const wb = gallery()
  const back = await reopened(wb)
  const [before, after] = [wb.sheets[0]!, back.sheets[0]!]
  assert.deepEqual(
    after.charts.map(({ type, hidden, macro }) => [type, hidden, macro]),
    before.charts.map(({ type, hidden, macro }) => [type, hidden, macro]),
  )
  assert.deepEqual(
    after.charts[0]!.series,
    before.charts[0]!.series.map((own, i) => ({ ...own, color: ['#12858a', '#e8772e'][i] })),
  )
  assert.deepEqual(
    after.charts.map(({ axisTitles }) => axisTitles),
    after.charts.map(({ type }) =>
      /^(?:pie|doughnut|funnel|treemap|sunburst)$/.test(String(type)) ? undefined : { x: 'Across', y: 'Up' },
    ),
  )
  type Found = (typeof after.objects)[0]
  const placeOf = ({ anchor, w, h, kind, shape, wordart, button, rot = 0, flipV, text, crop }: Found) => [
    kind,
    shape,
    wordart,
    button,
    rot,
    flipV,
    text,
    anchor,
    w,
    h,
    crop,
  ]
  assert.deepEqual(after.objects.map(placeOf), before.objects.map(placeOf))
  assert.deepEqual([...(await savedParts(back)).keys()], [...(await savedParts(wb)).keys()])
  const again = await savedParts(await reopened(back))
  for (const [name, text] of await savedParts(back)) {
    if (!/core\.xml|media/.test(name)) assert.equal(again.get(name), text, name)
  }
})

test('icons, and ink in a group, are pictures for other programs and themselves again here', async () => {
  const wb = new Workbook()
  const at = { anchor: { r: 2, c: 2, dx: 0, dy: 0 }, w: 72, h: 72 }
  const icon: DrawingObject = { kind: 'icon', id: 'i', name: 'Phone', icon: 'phone', fill: '#ff0000', ...at }
  const strokes = [{ tool: 'pen' as const, color: '#d93025', width: 2, points: [0, 0, 50, 50] }]
  const ink: DrawingObject = { kind: 'ink', id: 'k', name: 'Tick', iw: 60, ih: 60, strokes, ...at }
  const place = { gx: 0, gy: 0, gw: 72, gh: 72 }
  const group: DrawingObject = { kind: 'group', id: 'g', cw: 72, ch: 72, children: [{ ...ink, ...place }], ...at }
  wb.sheets[0]!.objects = [icon, group]
  const options = { iconPng: () => PIXEL }
  assert.match((await savedParts(wb, options)).get('xl/drawings/drawing1.xml')!, /<xdr:pic>[\s\S]*<xdr:pic>/)
  const [first, second] = (await reopened(wb, options)).sheets[0]!.objects as [DrawingObject, GroupObject]
  assert.partialDeepStrictEqual(first, { kind: 'icon', name: 'Phone', icon: 'phone', fill: '#ff0000', ...at })
  assert.partialDeepStrictEqual(second.children[0], { kind: 'ink', name: 'Tick', iw: 60, ih: 60, strokes, ...place })
})

test('whether proportions are kept, and that an object has no effect, come back from a package', async () => {
  const wb = new Workbook()
  const at = { anchor: { r: 2, c: 2, dx: 0, dy: 0 }, w: 72, h: 72 }
  const objects = [true, false].flatMap(isOn => [
    { kind: 'pic', id: `p${isOn}`, src: PIXEL, lockAspect: isOn, effects: {}, ...at },
    { kind: 'shape', id: `s${isOn}`, shape: 'rect', ...(isOn && { lockAspect: true, effects: {} }), ...at },
  ])
  wb.sheets[0]!.objects = structuredClone(objects) as DrawingObject[]
  const looks = (list: readonly object[]): unknown[] =>
    list.map(o => ['lockAspect', 'effects'].map(field => Reflect.get(o, field)))
  assert.deepEqual(looks((await reopened(wb)).sheets[0]!.objects), looks(objects))
})

/** Opens a drawing part of these anchors. */
async function opened(anchors: string, parts: { [path: string]: string } = {}): Promise<Workbook['sheets'][0]> {
  const wb = await openParts({
    'xl/worksheets/sheet1.xml': '<worksheet><sheetData/><drawing r:id="d"/></worksheet>',
    'xl/worksheets/_rels/sheet1.xml.rels': relationships(['d', 'drawing', '../drawings/drawing1.xml']),
    'xl/drawings/drawing1.xml': `<xdr:wsDr>${anchors}</xdr:wsDr>`,
    'xl/drawings/_rels/drawing1.xml.rels': relationships(['c', 'chart', '../charts/chart1.xml']),
    ...parts,
  })
  return wb.sheets[0]!
}
const corner = (name: string, col: number, colOff: number, row: number, rowOff: number): string =>
  `<xdr:${name}><xdr:col>${col}</xdr:col><xdr:colOff>${colOff}</xdr:colOff><xdr:row>${row}</xdr:row><xdr:rowOff>${rowOff}</xdr:rowOff></xdr:${name}>`

test('a turned shape lies where its corners say, and foreign looks become the nearest', async () => {
  const shape = (inner: string, more = ''): string =>
    `<xdr:twoCellAnchor>${corner('from', 2, 285750, 0, 95250)}${corner('to', 3, 57150, 5, 95250)}<xdr:sp macro="[0]!Macro1"><xdr:nvSpPr><xdr:cNvPr id="2" name="S"/></xdr:nvSpPr><xdr:spPr>${inner}</xdr:spPr>${more}</xdr:sp></xdr:twoCellAnchor>`
  const turned =
    '<a:xfrm rot="5400000"><a:off x="1219200" y="381000"/><a:ext cx="952500" cy="381000"/></a:xfrm><a:prstGeom prst="star24"/>'
  const color =
    '<a:solidFill><a:schemeClr val="accent1"><a:lumMod val="75000"/><a:alpha val="50000"/></a:schemeClr></a:solidFill>'
  const text = '<xdr:txBody><a:bodyPr anchor="b"/><a:p><a:r><a:rPr b="1"/><a:t>Hi</a:t></a:r></a:p><a:p/></xdr:txBody>'
  const sheet = await opened(shape(turned + color, text))
  const { anchor, w, h, rot, prst, shape: preset, fill, fillAlpha, text: words, macro } = sheet.objects[0]!
  assert.deepEqual([anchor, w, h, rot], [{ r: 2, c: 2, dx: 0, dy: 0 }, 100, 40, 90])
  assert.deepEqual([prst, preset, fill, fillAlpha, words, macro], ['star24', 'rect', '#335693', 0.5, 'Hi', 'Macro1'])
})

test('charts of other programs are read as far as they show cells', async () => {
  const frame = `<xdr:oneCellAnchor>${corner('from', 1, 0, 1, 0)}<xdr:ext cx="952500" cy="476250"/><xdr:graphicFrame><a:graphic><a:graphicData uri="x"><c:chart r:id="c"/></a:graphicData></a:graphic></xdr:graphicFrame></xdr:oneCellAnchor>`
  const fill =
    '<c:spPr><a:solidFill><a:schemeClr val="accent2"><a:lumMod val="50000"/></a:schemeClr></a:solidFill></c:spPr>'
  const series = (ref: string, look = ''): string =>
    `<c:ser><c:tx><c:v>One</c:v></c:tx>${look}<c:val><c:numRef><c:f>${ref}</c:f></c:numRef></c:val></c:ser>`
  const chart = `<c:chartSpace><c:chart><c:autoTitleDeleted val="0"/><c:plotArea><c:bar3DChart><c:barDir val="bar"/>${series("'Sheet1'!$C$5:$A$1")}${series('(Sheet1!$B$2,Sheet1!$B$4)')}${series('Gone!$A$1')}${series('Sheet1!$B:$B', fill)}</c:bar3DChart></c:plotArea></c:chart></c:chartSpace>`
  const sheet = await opened(frame, { 'xl/charts/chart1.xml': chart })
  const [{ type, w, h, series: read, title, palette } = sheet.charts[0]!] = sheet.charts
  assert.deepEqual([type, w, h, title, palette], ['bar', 100, 50, null, 'theme'])
  assert.deepEqual(
    read.map(({ color }) => color),
    [undefined, undefined, '#773f19'],
  )
  assert.deepEqual(sheet.wb.importWarnings, [])
  assert.deepEqual(sheet.wb.importRemarks, [
    'Some chart types (3-D, stock, surface, bubble) were opened as the nearest flat chart.',
    'Some charts have lost the cells that they showed.',
  ])
  assert.deepEqual(
    read.map(({ val }) => [val?.r1, val?.c1, val?.r2, val?.c2, val?.cells]),
    [
      [0, 0, 4, 2, undefined],
      [
        1,
        1,
        1,
        1,
        [
          [1, 1],
          [3, 1],
        ],
      ],
      [0, 1, 1_048_575, 1, undefined],
    ],
  )
  assert.match((await savedParts(sheet.wb)).get('xl/charts/chart1.xml')!, /<c:f>'?Sheet1'?!\$B:\$B<\/c:f>/)
})

test('cropped pictures of other programs show the part that is left; room around a picture is left out', async () => {
  const picture = (cut: string): string =>
    `<xdr:oneCellAnchor>${corner('from', 1, 0, 1, 0)}<xdr:ext cx="952500" cy="476250"/><xdr:pic><xdr:blipFill><a:blip r:embed="p"/><a:srcRect ${cut}/><a:stretch/></xdr:blipFill><xdr:spPr/></xdr:pic></xdr:oneCellAnchor>`
  const cases: [cut: string, crop: PictureObject['crop']][] = [
    ['l="25000" b="12500"', { left: 0.25, top: 0, right: 0, bottom: 0.125 }],
    ['t="10%" r="-20000"', { left: 0, top: 0.1, right: 0, bottom: 0 }],
    ['l="-5000" r="x"', undefined],
  ]
  const sheet = await opened(cases.map(([cut]) => picture(cut)).join(''), {
    'xl/drawings/_rels/drawing1.xml.rels': relationships(['p', 'image', '../media/image1.png']),
    'xl/media/image1.png': 'PNG',
  })
  assert.deepEqual(
    sheet.objects.map(({ crop }) => crop),
    cases.map(([, crop]) => crop),
  )
})

test('a picture that its file shows in greys stays so when it is cropped or gets a border', async () => {
  const effects = '<a:grayscl/><a:lum bright="20000"/>'
  const xml = `<xdr:oneCellAnchor>${corner('from', 1, 0, 1, 0)}<xdr:ext cx="952500" cy="476250"/><xdr:pic><xdr:blipFill><a:blip r:embed="p">${effects}<a:extLst><a:ext uri="{1}"><z:own r:embed="p"/></a:ext></a:extLst></a:blip><a:stretch/></xdr:blipFill><xdr:spPr/></xdr:pic></xdr:oneCellAnchor>`
  const sheet = await opened(xml, {
    'xl/drawings/_rels/drawing1.xml.rels': relationships(['p', 'image', '../media/image1.png']),
    'xl/media/image1.png': 'PNG',
  })
  const picture = sheet.objects[0] as unknown as PictureObject
  picture.crop = { left: 0.5, top: 0, right: 0, bottom: 0 }
  picture.line = '#ff0000'
  const saved = (await savedParts(sheet.wb)).get('xl/drawings/drawing1.xml')!
  assert.match(saved, /<a:blip [^>]*><a:grayscl\/><a:lum bright="20000"\/><\/a:blip><a:srcRect l="50000"\/>/)
})

test('lines hold on to the same points, and drawings follow cells as before, also from hidden rows', async () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const box = (id: string, c: number, more: Partial<ShapeObject> = {}): ShapeObject => ({
    id,
    kind: 'shape',
    shape: 'rect',
    anchor: { r: 1, c, dx: 0, dy: 0 },
    w: 100,
    h: 40,
    ...more,
  })
  const inner = box('inner', 0, { gx: 20, gy: 0, gw: 60, gh: 40, shape: 'ellipse' })
  const line: Partial<ShapeObject> = { shape: 'arrow', fill: null, line: '#2f6fb5' }
  sheet.objects = [
    // The line comes before what it holds on to: from the right of a box to the left of an oval in a group.
    box('l', 2, {
      ...line,
      anchor: { r: 2, c: 2, dx: 36, dy: 0 },
      w: 176,
      h: 0,
      from: { id: 'a', point: 3 },
      to: { id: 'inner', point: 2 },
    }),
    box('a', 1),
    { id: 'g', kind: 'group', anchor: { r: 1, c: 5, dx: 0, dy: 0 }, w: 100, h: 40, cw: 100, ch: 40, children: [inner] },
    box('one', 8, { placement: 'oneCell' }),
    box('fixed', 10, { placement: 'absolute' }),
    box('gone', 12, { anchor: { r: 9, c: 12, dx: 0, dy: 0 }, h: 0, over: { r1: 5.5, r2: 7, c1: 12, c2: 13.5625 } }),
    box('moved', 15, {
      anchor: { r: 9, c: 15, dx: 0, dy: 0 },
      placement: 'oneCell',
      over: { r1: 6.5, r2: 6.5, c1: 15, c2: 15 },
    }),
  ]
  for (let r = 5; r < 9; r++) sheet.hiddenRows.add(r)
  const back = await reopened(wb)
  const [l, a, g, one, fixed, gone, moved] = back.sheets[0]!.objects as ShapeObject[]
  const member = (g as unknown as GroupObject).children[0]
  assert.deepEqual(
    [l?.from, l?.to],
    [
      { id: a?.id, point: 3 },
      { id: member?.id, point: 2 },
    ],
  )
  assert.deepEqual(
    [a, one, fixed, gone].map(o => o?.placement),
    [undefined, 'oneCell', 'absolute', 'twoCell'],
  )
  assert.deepEqual(
    back.sheets[0]!.objects.map(({ anchor, w, h }) => [anchor, w, h]),
    sheet.objects.map(({ anchor, w, h }) => [anchor, w, h]),
  )
  assert.deepEqual(gone?.over, { r1: 5.5, r2: 7, c1: 12, c2: 13.5625 })
  assert.deepEqual(moved?.over?.r1, 6.5)
})

test('drawings of other programs move and are sized with cells as those say', async () => {
  const anchor = (name: string, inner: string): string =>
    `<xdr:${name}>${inner}<xdr:sp><xdr:spPr><a:prstGeom prst="rect"/></xdr:spPr></xdr:sp></xdr:${name.split(' ')[0]}>`
  const corners = corner('from', 1, 0, 1, 0) + corner('to', 3, 0, 3, 0)
  const framed = (xml: string): string =>
    xml.replace('<xdr:spPr>', '<xdr:spPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="95250" cy="190500"/></a:xfrm>')
  const sheet = await opened(
    [
      // The size beside the corners is from before the cells were resized.
      framed(anchor('twoCellAnchor', corners)),
      anchor('twoCellAnchor editAs="oneCell"', corners),
      anchor('twoCellAnchor editAs="absolute"', corners),
      anchor('oneCellAnchor', `${corner('from', 1, 0, 1, 0)}<xdr:ext cx="1219200" cy="381000"/>`),
      anchor('absoluteAnchor', '<xdr:pos x="609600" y="190500"/><xdr:ext cx="1219200" cy="381000"/>'),
      // What keeps its size has it from there, though columns were measured otherwise.
      framed(anchor('twoCellAnchor editAs="oneCell"', corners)),
    ].join(''),
  )
  const sized = sheet.objects.pop()!
  assert.deepEqual([sized.anchor, sized.w, sized.h], [{ r: 1, c: 1, dx: 0, dy: 0 }, 10, 20])
  assert.deepEqual(
    sheet.objects.map(({ placement, w, h }) => [placement, w, h]),
    ['twoCell', 'oneCell', 'absolute', 'oneCell', 'absolute'].map(placement => [placement, 128, 40]),
  )
  const again = (await reopened(sheet.wb)).sheets[0]!.objects
  assert.deepEqual(
    again.map(({ placement }) => placement),
    sheet.objects.map(({ placement }) => placement),
  )
})

test('a picture that several objects show is stored once', async () => {
  const wb = new Workbook()
  const sheets = [wb.sheets[0]!, wb.addSheet('More')]
  const anchor = { r: 1, c: 1, dx: 0, dy: 0 }
  const src = (data: string): string => `data:image/png;base64,${data}`
  for (const sheet of sheets) {
    sheet.objects = ['AAAA', 'BBBB', 'AAAA'].map((data, i) => ({
      id: `p${i}`,
      kind: 'pic',
      anchor,
      w: 9,
      h: 9,
      src: src(data),
    }))
  }
  const media = [...(await savedParts(wb)).keys()].filter(name => name.startsWith('xl/media/'))
  assert.deepEqual(media, ['xl/media/image1.png', 'xl/media/image2.png'])
  const back = await reopened(wb)
  assert.deepEqual(
    back.sheets.map(({ objects }) => objects.map(o => o.src)),
    sheets.map(() => [src('AAAA'), src('BBBB'), src('AAAA')]),
  )
})

test('what a picture was made from is saved with it, a file as a part of its own', async () => {
  const wb = new Workbook()
  const at = { anchor: { r: 1, c: 1, dx: 0, dy: 0 }, w: 30, h: 20, src: PIXEL }
  const contents = [
    { type: 'equation', data: { src: 'a<b "c"\n\td' } },
    { type: 'embed', data: { name: 'a.pdf', base64: 'QUJD' } },
    { type: 'model3d', data: { name: 'a.stl', file: 'no base64!' } },
  ]
  wb.sheets[0]!.objects = contents.map((rich, i): PictureObject => ({ ...at, id: `p${i}`, kind: 'pic', z: i, rich }))
  const parts = await savedParts(wb)
  assert.equal(parts.get('xl/embeddings/file1.bin'), 'ABC')
  assert.doesNotMatch(parts.get('xl/drawings/drawing1.xml')!, /QUJD/)
  // Opened once, the drawing's own elements go back as they were.
  for (const again of [await reopened(wb), await reopened(await reopened(wb))]) {
    assert.deepEqual(
      again.sheets[0]!.objects.map(o => (o as PictureObject).rich),
      contents,
    )
  }
})

test('macros of lines and groups are saved; the members of a group run it unless they do something of their own', async () => {
  const wb = new Workbook()
  const place = { anchor: { r: 1, c: 1, dx: 0, dy: 0 }, w: 50, h: 40 }
  const shape = (id: string, more: Partial<ShapeObject> = {}): ShapeObject => ({
    ...{ kind: 'shape', shape: 'rect', id, name: id, ...place, gx: 0, gy: 0, gw: 50, gh: 40 },
    ...more,
  })
  const inner: GroupObject = {
    kind: 'group',
    id: 'in',
    ...place,
    children: [shape('deep'), shape('arrow', { shape: 'arrow' })],
  }
  const children = [shape('plain'), shape('own', { macro: 'Own' }), shape('link', { link: '#Sheet1!A1' }), inner]
  wb.sheets[0]!.objects = [
    shape('line', { shape: 'line', macro: 'Draw' }),
    { kind: 'group', id: 'out', ...place, macro: 'All', children },
  ]
  const macrosOf = (o: DrawingObject): unknown[] =>
    o.kind === 'group' ? o.children.flatMap(macrosOf) : [`${o.name}: ${o.macro ?? ''}`]
  const [sheet] = (await reopened(wb)).sheets
  const objects = sheet!.objects as DrawingObject[]
  assert.deepEqual(objects.flatMap(macrosOf), [
    ...['line: Draw', 'plain: All', 'own: Own', 'link: ', 'deep: All', 'arrow: All'],
  ])
})

test('links of shapes lead to the same place again, whatever signs it has, and are valid addresses in files', async () => {
  const links = ["#'Room #3 [50%]'!B7", "#'A%20B'!A1", '#Sales[Total]', 'https://example.com/a?b=%20#c']
  const changed = new Map([
    ['https://example.com/100%', 'https://example.com/100%25'],
    ['https://[::1]:80/a[1]#b#c', 'https://[::1]:80/a%5B1%5D#b%23c'],
  ])
  const wb = new Workbook()
  const place = { anchor: { r: 1, c: 1, dx: 0, dy: 0 }, w: 50, h: 40 }
  wb.sheets[0]!.objects = [...links, ...changed.keys()].map(link => ({
    kind: 'shape',
    shape: 'rect',
    id: link,
    link,
    ...place,
  }))
  const again = (await reopened(wb)).sheets[0]!.objects as DrawingObject[]
  assert.deepEqual(
    again.map(o => o.link),
    [...links, ...changed.values()],
  )
  const rels = (await savedParts(wb)).get('xl/drawings/_rels/drawing1.xml.rels')!
  assert.match(rels, /Target="#'Room %233 %5B50%25%5D'!B7"/)
})
