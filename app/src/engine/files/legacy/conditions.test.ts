import assert from 'node:assert/strict'
import { test } from 'node:test'
import { concat } from '../../encryption/bytes.ts'
import type { Workbook } from '../../index.ts'
import { readXls } from './index.ts'
import { f64, type Part, record, text, u16, u32, workbookFile } from './xls-fixture.ts'

const open = (...records: Uint8Array[]): Promise<Workbook> => readXls(workbookFile({ sheets: { S: records } }))

const areas = (...own: [r1: number, r2: number, c1: number, c2: number][]): Uint8Array =>
  concat(u16(own.length), ...own.map(area => u16(...area)))
const B2_B9 = areas([1, 8, 1, 1])

/** Where the parts of a format are marked. */
const FONT = 1 << 26
const PATTERN = 1 << 29
const font = ({ weight = 400, marks = 0, line = 0, color = -1 } = {}): Uint8Array => {
  const part = new DataView(new ArrayBuffer(118))
  part.setUint32(68, marks, true)
  part.setUint16(72, weight, true)
  part.setUint8(76, line)
  part.setInt32(80, color, true)
  return new Uint8Array(part.buffer)
}
const pattern = (kind: number, front: number, back: number): Uint8Array => u16(kind << 10, front | (back << 7))

const rule = (
  kind: number,
  op: number,
  first: Part,
  second: Part = [],
  format: Part = u32(0),
  parts: Part = [],
): Uint8Array => record(0x1b1, [kind, op], u16(first.length, second.length), format, u16(0), parts, first, second)
const int = (value: number): number[] => [0x1e, ...u16(value)]

test('rules for cells arrive with their limits and formats', async () => {
  const look = concat(font({ weight: 700, marks: 2, line: 1, color: 10 }), pattern(1, 64, 13))
  const cases: [rule: Uint8Array, expected: { [field: string]: unknown }][] = [
    [rule(1, 1, int(1), int(10)), { type: 'cellIs', op: 'between', v1: 1, v2: 10, style: {} }],
    [rule(1, 3, [0x17, ...text('Yes', 1)]), { op: 'eq', v1: 'Yes' }],
    [rule(1, 5, [0x44, ...u16(0, 1)]), { op: 'gt', v1: '=$B$1' }],
    // The cell to the left of each one.
    [rule(2, 0, [0x4c, ...u16(0, 0xc0ff), ...int(3), 0x0b]), { type: 'formula', formula: '=A2=3' }],
    [
      rule(2, 0, [0x1d, 1], [], u32(FONT | PATTERN), look),
      { formula: '=TRUE', style: { bold: true, italic: true, underline: 'single', color: '#ff0000', fill: '#ffff00' } },
    ],
    [rule(2, 0, [0x1d, 1], [], u32(PATTERN), pattern(0, 10, 10)), { style: {} }],
  ]
  for (const [own, expected] of cases) {
    const wb = await open(record(0x1b0, new Uint8Array(12), B2_B9), own)
    const [found] = wb.sheets[0]!.condFormats
    assert.deepEqual({ ...found, ...expected }, found)
    assert.deepEqual(found!.ranges, [{ r1: 1, c1: 1, r2: 8, c2: 1 }])
  }
})

test('scales, bars, icons and ranks arrive; what can not be read costs only itself', async () => {
  const newer = (kind: number, ...own: Part[]): Uint8Array =>
    record(0x87a, new Uint8Array(12), [kind, 0], u16(0, 0), u32(0), u16(0), u16(0), new Uint8Array(5), [0], ...own)
  const rgb = (r: number, g: number, b: number): Uint8Array => concat(u32(2), Uint8Array.of(r, g, b, 0), f64(0))
  const limit = (kind: number, value = 0): Uint8Array =>
    concat(Uint8Array.of(kind), u16(0), kind === 2 || kind === 3 ? new Uint8Array() : f64(value))
  const icon = (value: number, isEqual: number): Uint8Array =>
    concat(limit(4, value), Uint8Array.of(isEqual, 0, 0, 0, 0))
  const scale = concat(limit(2), f64(0), limit(3), f64(1), f64(0), rgb(255, 0, 0), f64(1), rgb(0, 0, 255))
  const wb = await open(
    record(0x879, new Uint8Array(24), B2_B9),
    newer(3, [0, 0, 0, 2, 2, 0], scale),
    newer(4, new Uint8Array(6), rgb(1, 2, 3)),
    newer(5, u16(0, 3), [3], u16(0)),
    newer(6, [0, 0, 0, 3, 0, 5], icon(0, 1), icon(40, 1), icon(70, 0)),
    newer(4, new Uint8Array(6), rgb(1, 2, 3), limit(1, 5), [7], u16(3), int(9)),
    newer(9),
    rule(9, 0, [0x18]),
  )
  const found = wb.sheets[0]!.condFormats.map(({ id, ranges, ...own }) => own)
  assert.deepEqual(found, [
    { type: 'colorScale', colors: ['#ff0000', '#0000ff'] },
    { type: 'dataBar', color: '#010203', gradient: true },
    { type: 'top', n: 10, percent: true, style: {} },
    {
      type: 'iconSet',
      set: '3Arrows',
      thresholds: [
        { type: 'percent', val: 40 },
        { type: 'percent', val: 70, gte: false },
      ],
      reverse: true,
      iconOnly: true,
    },
    {
      type: 'dataBar',
      color: '#010203',
      gradient: true,
      limits: [
        { type: 'num', val: 5 },
        { type: 'num', val: 9 },
      ],
    },
  ])
  assert.equal(wb.importWarnings.length, 2)
})

test('of old rules the first that fits counts; newer programs say more of them, and add others', async () => {
  const block = (id: number, own: Uint8Array): Uint8Array => record(0x1b0, u16(2, id * 2), new Uint8Array(8), own)
  const extension = (id: number, ...own: Part[]): Uint8Array =>
    record(0x87b, new Uint8Array(12), u32(own.length > 0 ? 0 : 1), u16(id), ...own)
  const order = [0, ...u16(1), 0, 0]
  const bar = concat(u32(0, 0), u16(0, 0), Uint8Array.of(...order, 0), new Uint8Array(6), u32(2, 0x030201, 0, 0))
  const wb = await open(
    block(1, B2_B9),
    rule(1, 5, int(1)),
    rule(1, 5, int(2)),
    block(2, areas([0, 0, 0, 0])),
    rule(1, 5, int(3)),
    rule(1, 5, int(4)),
    extension(2, u16(0), [0, 0], u16(4), [1]),
    extension(2, u16(1), [0, 0], u16(3), [3]),
    extension(1),
    record(0x87a, new Uint8Array(12), [4, 0], bar),
  )
  const found = wb.sheets[0]!.condFormats.map(({ type, v1, stop, ranges }) => [v1 ?? type, stop, ranges[0]!.r2])
  assert.deepEqual(found, [
    [1, true, 8],
    [2, undefined, 8],
    ['dataBar', undefined, 8],
    [4, true, 0],
    [3, undefined, 0],
  ])
})

test('rules for entries arrive, for each of their areas', async () => {
  const validation = (flags: number, messages: string[], first: Part, second: Part, own: Uint8Array): Uint8Array =>
    record(
      0x1be,
      u32(flags),
      ...messages.map(message => text(message)),
      u16(first.length, 0),
      first,
      u16(second.length, 0),
      second,
      own,
    )
  const none = ['\0', '\0', '\0', '\0']
  const left = [0x4c, ...u16(0, 0xc0ff)]
  const wb = await open(
    validation(0x000c_0083, ['Pick', 'No', 'One of two', 'Not that'], [0x17, ...text('Yes\0No', 1)], [], B2_B9),
    validation(0x0008_0011, none, int(1), left, areas([0, 0, 1, 1], [4, 4, 2, 2])),
    validation(0, none, [], [], B2_B9),
    validation(0x0070_0007, none, [0x18], [], B2_B9),
  )
  const [list, whole, second, ...others] = wb.sheets[0]!.validations
  assert.deepEqual(
    [list!.type, list!.source, list!.inputTitle, list!.errorMessage],
    ['list', 'Yes,No', 'Pick', 'Not that'],
  )
  assert.deepEqual(
    [whole!.type, whole!.errorStyle, whole!.v1, whole!.v2, second!.v2],
    ['whole', 'warning', '1', 'A1', 'B5'],
  )
  assert.deepEqual([others.length, wb.importWarnings.length], [0, 1])
})
