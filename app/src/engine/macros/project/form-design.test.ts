import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { CfbNode } from '../../core/compound-file.ts'
import { concat, le32, utf16le } from '../../encryption/bytes.ts'
import { encodeText } from './code-pages.ts'
import { readControl, readOcxData } from './form-controls.ts'
import { readFormDesign } from './form-design.ts'

// ---- saved properties, as the format lays them out ----

type Value = number | string | readonly [number, number]
/** A property: its bit, its size (0 when it stands only in the second part), and its value. */
type Property = readonly [bit: number, size: 0 | 1 | 2 | 4, value: Value]

const aligned = (parts: readonly (readonly [number, Uint8Array])[]): Uint8Array => {
  const out: number[] = []
  for (const [size, bytes] of parts) {
    while (out.length % size) out.push(0)
    out.push(...bytes)
  }
  while (out.length % 4) out.push(0)
  return Uint8Array.from(out)
}
const number = (value: number, size: number): Uint8Array => le32(value).slice(0, size)

/** Version, length, mask and properties. Texts and pairs go to the second part. */
function saved(properties: readonly Property[], maskSize = 4, version = [0, 2]): Uint8Array {
  const mask = properties.reduce((sum, [bit]) => sum | (1n << BigInt(bit)), 0n)
  const masks = Uint8Array.from({ length: maskSize }, (_, i) => Number((mask >> BigInt(8 * i)) & 255n))
  const first = properties.flatMap(([, size, value]): [number, Uint8Array][] =>
    size === 0 ? [] : [[size, typeof value === 'string' ? le32(value.length * 2) : number(value as number, size)]],
  )
  const second = properties.flatMap(([, , value]): [number, Uint8Array][] => {
    if (typeof value === 'string') return [[4, utf16le(value)]]
    return typeof value === 'number' ? [] : [[4, concat(...value.map(le32))]]
  })
  const body = concat(masks, aligned(first), aligned(second))
  return concat(Uint8Array.from(version), number(body.length, 2), body)
}

interface Control {
  id: number
  cls: number
  name: string
  at?: [number, number]
  flags?: number
  data?: Uint8Array
}

const site = ({ id, cls, name, at = [0, 0], flags = 3, data }: Control): Uint8Array =>
  saved(
    [
      [0, 4, name],
      [2, 4, id],
      [4, 4, flags],
      [5, 4, data?.length ?? 0],
      [7, 2, cls],
      [8, 0, at],
    ],
    4,
    [0, 0],
  )

function storage(name: string, form: readonly Property[], controls: readonly Control[], more: CfbNode[] = []): CfbNode {
  const depths = aligned([[1, Uint8Array.from(controls.flatMap(() => [0, 1]))]])
  const sites = concat(depths, ...controls.map(site))
  const f = concat(
    saved([...form, [6, 4, 1 << 15]].toSorted(([a], [b]) => Number(a) - Number(b)) as Property[], 4, [0, 4]),
    le32(controls.length),
    le32(sites.length),
    sites,
  )
  const o = concat(...controls.map(({ data }) => data ?? new Uint8Array()))
  const stream = (name: string, data: Uint8Array): CfbNode => ({ name, type: 'stream', data })
  return { name, type: 'storage', children: [stream('f', f), stream('o', o), ...more] }
}

const button = (caption: string): Uint8Array =>
  saved([
    [3, 4, caption],
    [5, 0, [2540, 1270]],
  ])

test('a form with a frame, a list and pages', () => {
  const frame = storage(
    'i07',
    [[19, 4, 'Choose']],
    [{ id: 1, cls: 17, name: 'Inner', at: [159, 159], data: button('In') }],
  )
  const page = storage('i02', [], [{ id: 1, cls: 21, name: 'OnPage', data: saved([[3, 4, 'Text']]) }])
  const strip = saved([
    [4, 0, [100, 100]],
    [5, 4, 0],
  ])
  const titles = concat(le32(6), utf16le('One'), Uint8Array.of(0, 0), le32(6), utf16le('Two'), Uint8Array.of(0, 0))
  const withTitles = concat(strip, titles)
  withTitles.set(le32(titles.length), 8)
  const pages = storage(
    'i09',
    [[1, 4, 0x80000005]],
    [
      { id: 1, cls: 18, name: 'Strip', data: withTitles },
      { id: 2, cls: 7, name: 'Page1' },
      { id: 3, cls: 7, name: 'Page2' },
    ],
    [page, storage('i03', [], []), { name: 'x', type: 'stream', data: concat(le32(99), le32(3), le32(2)) }],
  )
  const list = saved(
    [
      [0, 4, 0x2c80081b],
      [6, 1, 7],
      [13, 2, 2],
      [8, 0, [5080, 600]],
    ],
    8,
  )
  const described =
    'Begin {X} F \r\n  Caption = "Say ""hi"""\r\n  ClientHeight = 3015\r\n  ClientWidth = 4560\r\n  ShowModal = 0   \'False\r\nEnd'
  const warnings = new Set<string>()
  const design = readFormDesign(
    storage(
      'F',
      [[1, 4, 0x00ff8000]],
      [
        { id: 5, cls: 17, name: 'Ok', flags: 7, data: button('OK') },
        { id: 6, cls: 25, name: 'Pick', data: list },
        { id: 7, cls: 7, name: 'Frame1', at: [318, 794] },
        { id: 8, cls: 200, name: 'Odd', flags: 1 },
        { id: 9, cls: 57, name: 'Pages' },
      ],
      [frame, pages, { name: '\x03VBFrame', type: 'stream', data: encodeText(described) }],
    ),
    'F',
    warning => warnings.add(warning),
  )
  const { controls, ...form } = design
  assert.deepEqual(form, {
    caption: 'Say "hi"',
    w: 304,
    h: 201,
    backColor: '#0080ff',
    defaultButton: 'Ok',
    cancelButton: '',
    modal: false,
  })
  const found = (name: string): Record<string, unknown> => controls.find(c => c.name === name)!
  assert.deepEqual(
    controls.map(c => c.name),
    ['Frame1', 'Pages', 'Page2', 'Page1', 'Ok', 'Pick', 'Inner', 'Odd', 'OnPage'],
  )
  assert.deepEqual([found('Inner').x, found('Inner').y, found('Inner').frame], [18, 50, 'Frame1'])
  assert.deepEqual([found('Pages').items, found('Page1').frame, found('OnPage').frame], ['One\nTwo', 'Pages', 'Page1'])
  assert.deepEqual([found('Pages').backColor, found('Frame1').backColor], ['#ffffff', undefined])
  assert.deepEqual([found('Pick').listOnly, found('Pick').columnCount, found('Pick').w], [true, 2, 192])
  assert.deepEqual([found('Odd').type, found('Odd').visible, found('Ok').caption], ['label', false, 'OK'])
  assert.equal(warnings.size, 1)
})

test('a form has the size that it says itself, not that of the screen on which it was made', () => {
  const text = 'Begin {X} F \r\n  ClientHeight = 2500\r\n  ClientWidth = 4000\r\nEnd'
  const described: CfbNode = { name: '\x03VBFrame', type: 'stream', data: encodeText(text) }
  const sizeOf = (width: number, height: number): number[] => {
    const { w, h } = readFormDesign(storage('F', [[10, 0, [width, height]]], [], [described]), 'F')
    return [w, h]
  }
  assert.deepEqual(sizeOf(10_583, 6615), [400, 250])
  // A size that no form can have.
  assert.deepEqual(sizeOf(265, 265), [267, 167])
})

test('controls of sheets', () => {
  const scroll = saved([
    [5, 4, -5],
    [7, 4, 3],
  ])
  assert.deepEqual(readOcxData('scrollbar', scroll), { type: 'spinbutton', min: -5, max: 32_767, value: 3 })
  const classId = new Uint8Array(16).fill(9)
  assert.equal(readOcxData('commandbutton', concat(classId, button('Go')))['caption'], 'Go')
  assert.deepEqual(readOcxData('unknown', scroll), {})
})

test('letters of a control are read behind its pictures, as far as they are special', () => {
  const picture = concat(le32(0x0be35204), new Uint8Array(12), le32(0x746c), le32(3), Uint8Array.of(7, 7, 7))
  const text = (name: string, bold: number): Uint8Array =>
    saved([
      [0, 4, name],
      [1, 4, bold],
      [2, 4, 240],
      [6, 1, 3],
    ])
  const properties: Property[] = [
    [3, 4, 'Go'],
    [7, 2, 0xffff],
  ]
  const read = (bytes: Uint8Array) => readOcxData('commandbutton', bytes)
  assert.deepEqual(read(concat(saved(properties), picture, text('Arial', 1))).font, {
    name: 'Arial',
    size: 12,
    bold: true,
  })
  assert.equal(read(concat(saved(properties), picture, text('Tahoma', 0))).align, 'center')
  assert.equal(read(saved(properties.slice(0, 1))).font, undefined)
})

test('images have the picture that stands behind their properties', () => {
  const gif = new TextEncoder().encode('GIF89a')
  const picture = concat(le32(0x0be35204), new Uint8Array(12), le32(0x746c), le32(gif.length), gif)
  const image = saved([
    [7, 1, 3],
    [9, 0, [2540, 1270]],
    [10, 2, 0xffff],
  ])
  const { picture: address, pictureMode, size } = readControl(concat(image, picture), 12)!
  assert.deepEqual([address, pictureMode, size?.x], [`data:image/gif;base64,${btoa('GIF89a')}`, 'zoom', 2540])
})
