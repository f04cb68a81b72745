import assert from 'node:assert/strict'
import { test } from 'node:test'
import { utf8Text } from '../../../core/platform.ts'
import { concat } from '../../../encryption/bytes.ts'
import type { Sheet, Workbook } from '../../../index.ts'
import { writeXlsx } from '../../package/index.ts'
import { deflateRaw, readZip } from '../../package/zip.ts'
import { readXls } from '../index.ts'
import { f64, number, type Part, record, text, u16, u32, workbookFile } from '../xls-fixture.ts'
import { freeformOf } from './shapes.ts'

/** A record of a drawing; containers hold others. */
const art = (type: number, instance: number, ...parts: Part[]): Uint8Array => {
  const body = concat(...parts.map(part => Uint8Array.from(part)))
  const isContainer = [0xf000, 0xf001, 0xf002, 0xf003, 0xf004].includes(type)
  return concat(u16((instance << 4) | (isContainer ? 15 : 0), type), u32(body.length), body)
}

type Properties = { [id: number]: number | string }
const properties = (own: Properties): Uint8Array => {
  const entries = Object.entries(own).map(([id, value]) => {
    const data = typeof value === 'string' ? concat(...[...value, '\0'].map(sign => u16(sign.charCodeAt(0)))) : null
    return { head: concat(u16(Number(id) | (data ? 0x8000 : 0)), u32(data?.length ?? Number(value))), data }
  })
  const data = entries.map(entry => entry.data ?? new Uint8Array())
  return art(0xf00b, entries.length, ...entries.map(({ head }) => head), ...data)
}

/** From the second column and row to the fourth, the first half of the second column left out. */
const PLACE = art(0xf010, 0, u16(0, 1, 512, 1, 0, 3, 0, 3, 0))
const shape = (preset: number, own: Properties = {}, place = PLACE, flags = 0): Uint8Array =>
  art(0xf004, 0, art(0xf00a, preset, u32(1, flags)), properties(own), place, art(0xf011, 0))

const object = (id: number, kind: number, ...parts: Uint8Array[]): Uint8Array =>
  record(0x5d, u16(0x15, 18, kind, id, 0x11), new Uint8Array(12), ...parts, u16(0, 0))
const part = (type: number, ...body: Part[]): Uint8Array => record(type, ...body)
const cellLink = (row: number): Uint8Array => part(0x14, u16(5), u32(0), [0x24, ...u16(row, 0)])

const objectText = (own: string, flags = 0x12): Uint8Array =>
  concat(
    record(0x1b6, u16(flags, 0, 0, 0, 0, own.length, 16, 0), u16(0)),
    record(
      0x3c,
      [0],
      [...own].map(sign => sign.charCodeAt(0)),
    ),
    record(0x3c, u16(0, 0, 0, 0, own.length, 0, 0, 0)),
  )

interface Item {
  shape: Uint8Array
  records: Uint8Array[]
}
/** The records of a sheet's drawing, each shape in a piece of its own in front of its object. */
function drawing(items: Item[]): Uint8Array[] {
  const root = art(0xf004, 0, art(0xf00a, 0, u32(0, 5)))
  const whole = art(0xf002, 0, art(0xf003, 0, root, ...items.map(item => item.shape)))
  let at = whole.length - items.reduce((sum, item) => sum + item.shape.length, 0)
  let from = 0
  return items.flatMap(item => {
    at += item.shape.length
    const piece = record(0xec, whole.subarray(from, at))
    from = at
    return [piece, ...item.records]
  })
}

const PNG = Uint8Array.of(0x89, 0x50, 0x4e, 0x47, 1, 2, 3)
const stored = (type: number, instance: number, bytes: Uint8Array): Uint8Array =>
  art(0xf007, 6, new Uint8Array(36), art(type, instance, new Uint8Array(instance % 2 ? 33 : 17), bytes))
/** A drawing of 720 units an inch: behind its check values stand its place, its size, and how it is packed. */
const HEAD = concat(u32(3, 0, 0, 720, 360, 914_400, 457_200, 11), Uint8Array.of(0, 254, 0x78, 0x9c))
const drawn = art(0xf01b, 0x216, new Uint8Array(16), HEAD, await deflateRaw(PNG), u32(0))
const PICTURES = art(0xf000, 0, art(0xf001, 2, stored(0xf01e, 0x6e1, PNG), art(0xf007, 3, new Uint8Array(36), drawn)))

const open = (items: Item[], more: Uint8Array[] = []): Promise<Workbook> =>
  readXls(
    workbookFile({
      globals: [record(0xeb, PICTURES), record(0x1ae, u16(1, 0x0401)), record(0x17, u16(1, 0, 0, 0))],
      sheets: { S: [...more, ...drawing(items)] },
    }),
  )

/** Some fields of a sheet's objects. */
const fieldsOf = ({ objects }: Sheet, ...names: string[]): unknown[] =>
  objects.map(own => Object.fromEntries(names.filter(name => name in own).map(name => [name, own[name]])))

test('shapes arrive with their place, look and text', async () => {
  const textOfCell = concat(
    record(0x1b6, u16(0x12, 0, 0, 0, 0, 2, 0, 0), u16(12, 5), u32(0), [0x24, ...u16(3, 1), 0]),
    record(0x3c, [0, 52, 50]),
  )
  const black = { 385: 0x0000ff, 448: 0x0800000b }
  const wb = await open([
    {
      shape: shape(1, { ...black, 4: 30 * 65_536, 896: 'Box' }),
      records: [object(1, 2), objectText('One\rtwo', 0x24)],
    },
    { shape: shape(202, { 447: 0x0010_0000, 511: 0x0008_0000 }), records: [object(2, 6), objectText('Text')] },
    { shape: shape(20, { 464: 1 }, PLACE, 0x40), records: [object(3, 1)] },
    { shape: shape(187, { 898: 'A link', 959: 0x0002_0002 }), records: [object(4, 30)] },
    { shape: shape(99), records: [object(5, 30)] },
    { shape: shape(202), records: [object(6, 6), textOfCell] },
  ])
  const [box, textBox, arrow, star, other, card] = wb.sheets[0]!.objects
  assert.deepEqual(box, {
    id: box!.id,
    kind: 'shape',
    name: 'Box',
    shape: 'rect',
    fill: '#ff0000',
    line: '#00ff00',
    lineW: 0.75,
    rot: 30,
    anchor: { r: 1, c: 1, dx: 32, dy: 0 },
    w: 96,
    h: 40,
    text: 'One\ntwo',
    font: { size: 10, color: '#000000' },
    align: 'c',
    valign: 'm',
    z: 0,
  })
  assert.deepEqual([textBox!.fill, textBox!.line, textBox!.textBox, textBox!.align], [null, null, true, 'l'])
  assert.deepEqual([card!.text, card!.textCell], ['42', { r1: 3, c1: 1, r2: 3, c2: 1, s: null }])
  // Names that a file leaves out are those that its macros use.
  assert.deepEqual([textBox!.name, arrow!.name, star!.name], ['Text Box 2', 'Line 3', 'AutoShape 4'])
  // It points to its start, which lies at the right.
  assert.deepEqual([arrow!.shape, arrow!.flipH, arrow!.flipV], ['arrow', undefined, true])
  assert.deepEqual([star!.shape, star!.hidden, other!.shape], ['star4', true, 'rect'])
  assert.match(wb.importWarnings.join(), /^Links of shapes.*brought over as rectangles/)
})

test('pictures, controls and members of groups arrive; what belongs to filters and notes does not', async () => {
  const group = art(
    0xf003,
    0,
    art(0xf004, 0, art(0xf009, 0, u32(0, 0, 1000, 1000)), art(0xf00a, 0, u32(9, 0x201)), PLACE, art(0xf011, 0)),
    shape(1, {}, art(0xf00f, 0, u32(250, 0, 500, 1000))),
  )
  const option = (next: number, first: number): Uint8Array => part(0x11, u16(next, first))
  const wb = await open(
    [
      { shape: shape(75, { 260: 1, 897: 'Logo' }), records: [object(1, 8)] },
      { shape: shape(201), records: [object(3, 11, part(0x12, u16(1, 0, 0, 0)), cellLink(4)), objectText('Yes?')] },
      { shape: shape(201), records: [object(4, 12, part(0x12, u16(0, 0, 0, 0)), cellLink(5), option(5, 1))] },
      { shape: shape(201), records: [object(5, 12, part(0x12, u16(1, 0, 0, 0)), option(4, 0))] },
      { shape: shape(201), records: [object(6, 17, part(0x0c, u32(0), u16(7, 1, 90, 0, 0, 1, 16, 0)))] },
      { shape: shape(201), records: [object(7, 20, part(0x13, u16(0, 8, 0, 0)))] },
      { shape: shape(202), records: [object(8, 25), objectText('A note')] },
      { shape: group, records: [object(9, 0), object(10, 2)] },
    ],
    [record(0x1c, u16(2, 1, 0, 8), text('Ann'))],
  )
  const sheet = wb.sheets[0]!
  assert.deepEqual(fieldsOf(sheet, 'kind', 'name', 'control', 'src', 'alt', 'anchor').slice(0, 5), [
    {
      kind: 'pic',
      name: 'Picture 1',
      src: `data:image/png;base64,${PNG.toBase64()}`,
      alt: 'Logo',
      anchor: { r: 1, c: 1, dx: 32, dy: 0 },
    },
    ...[
      ['Check Box 3', { type: 'checkbox', linked: '$A$5', value: 1, caption: 'Yes?' }],
      ['Option Button 4', { type: 'option', linked: '$A$6', value: 0 }],
      ['Option Button 5', { type: 'option', linked: '$A$6', value: 1 }],
      ['Scroll Bar 6', { type: 'scroll', value: 7, min: 1, max: 90, inc: 1, page: 10 }],
    ].map(([name, control]) => ({ kind: 'control', name, control, anchor: { r: 1, c: 1, dx: 32, dy: 0 } })),
  ])
  const [own] = sheet.objects.slice(5)
  assert.ok(own?.kind === 'group')
  assert.deepEqual([own.w, own.h, own.anchor], [96, 40, { r: 1, c: 1, dx: 32, dy: 0 }])
  assert.deepEqual(
    own.children?.map(({ gx, gy, gw, gh }) => [gx, gy, gw, gh]),
    [[24, 0, 24, 40]],
  )
  assert.deepEqual([...sheet.comments.values()], [{ text: 'A note', author: 'Ann', note: true }])
  assert.deepEqual(wb.importWarnings, [])
})

test('pictures keep their turn and what is cut off; those that nobody here can show go on to other programs', async () => {
  const fixed = art(0xf010, 0, u16(2, 1, 512, 5, 0, 3, 0, 7, 0))
  const wb = await open([
    { shape: shape(75, { 260: 1, 4: 90 * 65_536, 258: 0x4000 }, fixed, 0x40), records: [object(1, 8)] },
    { shape: shape(75, { 260: 2, 257: 0x8000 }), records: [object(2, 8)] },
  ])
  const [picture, other] = wb.sheets[0]!.objects
  assert.deepEqual(
    { ...picture, rot: 90, flipH: true, placement: 'oneCell', crop: { left: 0.25, top: 0, right: 0, bottom: 0 } },
    picture,
  )
  // It covers 96 by 40 pixels.
  assert.deepEqual([picture!.w, picture!.h, picture!.anchor], [40, 96, { r: 3, c: 1, dx: 60, dy: 12 }])
  assert.deepEqual([other!.kind, other!.name], ['kept', 'Picture 2'])
  assert.match(wb.importRemarks.join(), /EMF, WMF or TIFF/)
  const parts = await readZip(await writeXlsx(wb))
  const wmf = parts.get('xl/media/image2.wmf')!
  assert.deepEqual([wmf.subarray(14, 16).toHex(), wmf.subarray(22)], ['d002', PNG])
  assert.match(utf8Text(parts.get('xl/drawings/drawing1.xml')!), /<a:srcRect b="50000"\/>/)
})

test('controls of the newer kind know their cells; objects of other programs become pictures, with a word', async () => {
  const embedded = (name: string, ...more: Part[]): Uint8Array => {
    const formula = concat(u16(5), u32(0), Uint8Array.of(2, 0, 0, 0, 0, 3, name.length, 0, 0, ...Buffer.from(name)))
    return part(0x09, u16(formula.length), formula, u32(0, 0), ...more)
  }
  const cells = [u32(2), [1, 2], u16(12), u16(5), u32(0), [0x24, ...u16(4, 0)], [0], u16(0)]
  const wb = await open([
    { shape: shape(201), records: [object(1, 8, embedded('Forms.CheckBox.1', ...cells))] },
    { shape: shape(75, { 260: 1 }), records: [object(2, 8, embedded('Word.Document.8'))] },
  ])
  const [box, picture] = wb.sheets[0]!.objects
  assert.deepEqual(box!.control, { type: 'checkbox', activeX: true, linked: '$A$5' })
  assert.equal(picture!.kind, 'pic')
  assert.match(wb.importWarnings.join(), /^Objects of other programs/)
})

const source = (role: number, tokens: Part, kind = 2): Uint8Array =>
  record(0x1051, [role, kind], u16(0, 0), u16(tokens.length), tokens)
const area = (r1: number, r2: number, c: number): number[] => [0x3b, ...u16(0, r1, r2, c, c)]
const series = (c: number, group = 0, ...more: Uint8Array[]): Uint8Array[] => [
  record(0x1003, new Uint8Array(12)),
  source(0, [], 1),
  record(0x100d, u16(0), text(`Series ${c}`, 1)),
  source(1, area(0, 3, c)),
  source(2, area(0, 3, 0)),
  ...more,
  record(0x1045, u16(group)),
]
const group = (index: number, type: number, ...body: Part[]): Uint8Array[] => [
  record(0x1014, new Uint8Array(18), u16(index)),
  record(type, ...body),
]
const label = (own: string, place: number): Uint8Array[] => [
  record(0x1025, new Uint8Array(32)),
  source(0, [], 1),
  ...(own ? [record(0x100d, u16(0), text(own, 1))] : []),
  record(0x1027, u16(place, 0, 0)),
]

test('charts arrive with their series, titles and axes', async () => {
  const cases: [records: Uint8Array[], chart: { [field: string]: unknown }, warning?: RegExp][] = [
    [
      [...series(1), ...group(0, 0x1017, u16(0, 0, 6))],
      { type: 'column', sub: 'percent', title: null, legend: 'none' },
    ],
    [
      [...series(1), ...group(0, 0x1017, u16(0, 0, 1)), ...label('Sum', 2), ...label('', 1)],
      // Values run along the bottom of bars.
      { type: 'bar', title: 'auto', axisTitles: { x: 'Sum' }, axes: { category: { reversed: true } } },
    ],
    [[...series(1), ...group(0, 0x1019, u16(0, 50))], { type: 'doughnut' }],
    [
      [...series(1), ...series(2, 1), ...group(0, 0x1017, u16(0, 0, 0)), ...group(1, 0x1018, u16(0))],
      { type: 'combo', sub: 'colLineSec' },
    ],
    [
      // Both on the axes at one side.
      [
        record(0x1041, u16(0)),
        ...series(1),
        ...series(2, 1),
        ...group(0, 0x1017, u16(0, 0, 2)),
        ...group(1, 0x1018, u16(0)),
      ],
      { type: 'combo', sub: 'colLine', stacked: 'stacked' },
    ],
    [
      [...series(1), ...series(2, 1), ...group(0, 0x1019, u16(0, 0)), ...group(1, 0x1018, u16(0))],
      { type: 'pie' },
      /Combination/,
    ],
    [
      [
        ...series(1, 0, record(0x1006, u16(0xffff, 0, 0, 0)), record(0x1007, [1, 2, 3, 0], u16(0, 0, 0, 0))),
        record(0x101d, u16(1)),
        record(0x101f, f64(5), f64(50), f64(9), f64(0), f64(0), u16(0x18)),
        // Labels, but no lines across the plot.
        record(0x101e, [2, 0, 3, 1]),
        record(0x1021, u16(0)),
        record(0x1015, new Uint8Array(16), [0, 0, 0, 0]),
        ...group(0, 0x1018, u16(1)),
      ],
      { type: 'line', sub: 'stacked', legend: 'bottom', axes: { value: { min: 5, max: 50, step: 9, lines: false } } },
    ],
  ]
  for (const [records, expected, warning] of cases) {
    const chart = concat(record(0x809, u16(0x600, 0x20, 0, 0)), ...records, record(0x0a))
    const wb = await open([{ shape: shape(201), records: [object(1, 5), chart] }], [number(0, 1, 4)])
    const [own] = wb.sheets[0]!.charts
    assert.deepEqual({ ...own, ...expected }, own)
    assert.deepEqual(own!.series[0]!.val, { r1: 0, c1: 1, r2: 3, c2: 1, s: null })
    assert.deepEqual(own!.series[0]!.name, { text: 'Series 1' })
    assert.match(wb.importWarnings.join(), warning ?? /^$/)
  }
})

test('charts look as programs write them: with a plot, with formats, and with titles that were deleted', async () => {
  const formatOf = (...own: Uint8Array[]): Uint8Array[] => [
    record(0x1006, u16(0xffff, 0, 0, 0)),
    ...own,
    record(0x1034),
  ]
  const line = (kind: number): Uint8Array => record(0x1007, u32(0xff), u16(kind, 0, 0, 0))
  const markers = (kind: number): Uint8Array => record(0x1009, u32(0xff, 0), u16(kind, 0, 0, 0))
  const unlabelled = [record(0x101d, u16(0)), record(0x101e, [2, 0, 0, 1])]
  const lined = [record(0x101d, u16(1)), record(0x101f, new Uint8Array(40), u16(0x1f)), record(0x101e, [2, 0, 3, 1])]
  const axes = [...unlabelled, ...lined, record(0x1021, u16(1))]
  const deleted = [record(0x1025, new Uint8Array(24), u16(0x40), new Uint8Array(6)), record(0x1027, u16(1, 0, 0))]
  /** An empty record that stands in front of the frame around the plot. */
  const plot = record(0x1035)
  const charts: [records: Uint8Array[], chart: { [field: string]: unknown }, series: { [field: string]: unknown }][] = [
    [
      [...series(1, 0, ...formatOf(record(0x100c, u16(1)))), ...series(2), plot, ...group(0, 0x1017, u16(0, 0, 0))],
      { type: 'column', sub: 'clustered', dataLabels: 'value' },
      { labels: undefined },
    ],
    [
      [
        ...series(1, 0, ...formatOf(record(0x100a, u32(0, 0), u16(0, 0)))),
        ...axes,
        plot,
        ...group(0, 0x1017, u16(0, 50, 2)),
      ],
      { type: 'column', sub: 'stacked', gap: 0.5, axes: { category: { hidden: true } } },
      { clear: true, color: undefined },
    ],
    [
      [
        record(0x1032, u16(0, 2)),
        record(0x100a, [1, 2, 3, 0], u32(0), u16(1, 0)),
        record(0x1034),
        record(0x1044, u16(8, 0)),
        ...series(1, 0, ...formatOf(line(0), markers(0))),
        plot,
        ...group(0, 0x1018, u16(0)),
      ],
      { type: 'line', sub: 'plain', markers: false, background: '#010203', hiddenCells: true },
      { color: '#ff0000' },
    ],
    [
      [...series(1, 0, ...formatOf(line(5), markers(2))), plot, ...group(0, 0x101b, u16(100, 1, 0))],
      { type: 'scatter', sub: 'plain' },
      { color: '#ff0000' },
    ],
    [
      [...series(1, 0, ...formatOf(record(0x100c, u16(0x14)))), plot, ...group(0, 0x1019, u16(0, 0, 2))],
      { type: 'pie', dataLabels: true, legend: 'right' },
      {},
    ],
    [
      [...series(1, 0, ...formatOf(record(0x105d, u16(1)))), plot, ...group(0, 0x101b, u16(100, 1, 0))],
      { type: 'scatter', sub: 'lines' },
      { smooth: true },
    ],
  ]
  for (const [records, expected, firstSeries] of charts) {
    const chart = concat(record(0x809, u16(0x600, 0x20, 0, 0)), ...records, ...deleted, record(0x0a))
    const wb = await open([{ shape: shape(201), records: [object(1, 5), chart] }], [number(0, 1, 4)])
    const [own] = wb.sheets[0]!.charts
    assert.deepEqual({ ...own, ...expected, title: null }, own)
    const [first, second] = own!.series
    for (const [field, value] of Object.entries(firstSeries)) assert.deepEqual([field, first![field]], [field, value])
    assert.equal(second?.labels, second && false)
    assert.deepEqual(wb.importWarnings, [])
  }
})

test('trend lines and error bars belong to their series', async () => {
  const helper = (...own: Uint8Array[]): Uint8Array[] => series(2, 0, record(0x104a, u16(1)), ...own)
  const missing = new Uint8Array(8).fill(255)
  const bars = (direction: number): Uint8Array => record(0x105b, [direction, 2, 1, 1], f64(1.5), u16(4))
  const chart = concat(
    record(0x809, u16(0x600, 0x20, 0, 0)),
    ...series(1),
    ...helper(record(0x104b, [0, 1], missing, [1, 0], f64(2), f64(0))),
    ...helper(bars(3)),
    ...helper(bars(4)),
    ...group(0, 0x101b, u16(100, 1, 0)),
    record(0x0a),
  )
  const wb = await open([{ shape: shape(201), records: [object(1, 5), chart] }], [number(0, 1, 4)])
  const [own, ...others] = wb.sheets[0]!.charts[0]!.series
  assert.deepEqual(others, [])
  assert.deepEqual(own!.trends, [{ kind: 'linear', name: 'Series 2', forward: 2, equation: true }])
  assert.deepEqual(own!.errorBars, [{ amount: 'fixed', value: 1.5 }])
})

test('outlines that were drawn by hand keep their points', () => {
  const vertices = concat(u16(4, 4, 4), u16(0, 0, 10_800, 0, 21_600, 21_600, 0, 21_600))
  const segments = concat(u16(4, 4, 2), u16(0x4000, 0x0003, 0x6001, 0x8000))
  const open = freeformOf(new Map([[325, vertices]]))
  assert.deepEqual(open?.paths[0]?.cmds.map(([letter]) => letter).join(''), 'MLLL')
  assert.deepEqual(open?.paths[0]?.fill, false)
  assert.deepEqual(
    freeformOf(
      new Map([
        [325, vertices],
        [326, segments],
      ]),
    )?.paths,
    [{ cmds: [['M', 0, 0], ['L', 0.5, 0], ['L', 1, 1], ['L', 0, 1], ['Z']] }],
  )
})
