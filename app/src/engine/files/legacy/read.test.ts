import assert from 'node:assert/strict'
import { test } from 'node:test'
import { addr, parseInput, XLError } from '../../core/index.ts'
import { concat } from '../../encryption/bytes.ts'
import type { Sheet, Workbook } from '../../index.ts'
import { savedSelection } from '../../workbook/selection.ts'
import { readXls, XlsError } from './index.ts'
import {
  type Book,
  f64,
  font,
  format,
  formula,
  label,
  number,
  type Part,
  record,
  stream,
  text,
  u16,
  u32,
  workbookFile,
} from './xls-fixture.ts'

const open = (book: Book): Promise<Workbook> => readXls(workbookFile(book))
const only = async (records: Uint8Array[], more: Partial<Book> = {}): Promise<Sheet> =>
  (await open({ sheets: { Sheet1: records }, ...more })).sheets[0]!

/** What the cells of a sheet hold: the formula, or the value. */
const contents = (sheet: Sheet): { [cell: string]: unknown } =>
  Object.fromEntries(
    [...sheet.cells.values()].map(cell => {
      const { value } = cell
      return [addr(cell.r, cell.c), cell.f ? cell.input : value instanceof XLError ? value.code : value]
    }),
  )

const int = (value: number): number[] => [0x1e, ...u16(value)]
const ref = (row: number, column: number): number[] => [0x44, ...u16(row, column)]
const PENDING = [0, 0, 0, 0, 0, 0, 0xff, 0xff]

test('values arrive as they are, whatever they look like', async () => {
  const strings = record(
    0xfc,
    u32(3, 3),
    text('007'),
    text('=A1'),
    [4, 0, 8, 2, 0],
    [65, 66, 67, 68],
    new Uint8Array(8),
  )
  const sheet = await only(
    [
      number(0, 0, 0.1),
      record(0x27e, u16(0, 1, 15), u32(0x000007d3)),
      record(0xbd, u16(1, 0), u16(15), u32(0xfffffffe), u16(15), u32(0x3ff00001), u16(1)),
      ...[0, 1, 2, 9].map(i => record(0xfd, u16(2, i, 15), u32(i))),
      label(3, 0, "'quoted"),
      record(0x205, u16(3, 1, 15), [1, 0]),
      record(0x205, u16(3, 2, 15), [7, 1]),
      record(0x201, u16(4, 0, 15)),
      label(4, 1, ''),
      formula(4, 2, ref(4, 1)),
      number(0, 0, 5),
    ],
    { globals: [strings] },
  )
  assert.deepEqual(contents(sheet), {
    A1: 5,
    B1: 5,
    A2: -1,
    B2: 0.01,
    A3: '007',
    B3: '=A1',
    C3: 'ABCD',
    A4: "'quoted",
    B4: true,
    C4: '#DIV/0!',
    B5: '',
    C5: '=$B$5',
  })
  assert.equal(sheet.getValue(4, 2), '')
})

test('texts that go on in further records are whole', async () => {
  // The second half is written in narrow characters.
  const strings = [
    record(0xfc, u32(2, 1), u16(6), [1], new Uint8Array([...text('Grü').subarray(3)])),
    record(
      0x3c,
      [0],
      [...'ABC'].map(sign => sign.charCodeAt(0)),
      text('next'),
    ),
  ]
  const sheet = await only(
    [
      record(0xfd, u16(0, 0, 15), u32(0)),
      record(0xfd, u16(0, 1, 15), u32(1)),
      // A function that the program lacks: its text stands behind it, also in two pieces.
      formula(1, 0, [0x42, 0, ...u16(187)], PENDING),
      record(0x207, u16(4), [0], [97, 98]),
      record(0x3c, [0], [99, 100]),
    ],
    { globals: strings },
  )
  assert.deepEqual(contents(sheet), { A1: 'GrüABC', B1: 'next', A2: '=GET.WINDOW()' })
  assert.equal(sheet.getValue(1, 0), 'abcd')
})

test('formulas are computed anew, shared and array formulas for every cell', async () => {
  const inGroup = (row: number, column: number): number[] => [1, ...u16(row, column)]
  const twiceAbove = [0x4c, ...u16(0xffff, 0xc000), ...int(2), 5]
  const sheet = await only([
    number(0, 0, 3),
    formula(1, 0, inGroup(1, 0)),
    record(0x4bc, u16(1, 2), [0, 0, 0, 2], u16(twiceAbove.length), twiceAbove),
    formula(2, 0, inGroup(1, 0)),
    // {=A1:A3*2} over three cells, and one total over two.
    formula(0, 1, inGroup(0, 1)),
    record(0x221, u16(0, 2), [1, 1], u16(0), u32(0), u16(13), [0x25, ...u16(0, 2, 0, 0)], int(2), [5]),
    formula(1, 1, inGroup(0, 1)),
    formula(2, 1, inGroup(0, 1)),
    formula(0, 2, inGroup(0, 2)),
    record(0x221, u16(0, 1), [2, 2], u16(0), u32(0), u16(3), int(7)),
    formula(1, 2, inGroup(0, 2)),
  ])
  const values = (c: number): unknown[] => [0, 1, 2].map(r => sheet.getValue(r, c))
  assert.deepEqual(
    [values(0), values(1), values(2)],
    [
      [3, 6, 12],
      [6, 12, 24],
      [7, 7, null],
    ],
  )
  assert.equal(sheet.getCell(2, 0)?.input, '=A2*2')
})

test('a text in very many pieces is read like any other', async () => {
  const piece = record(0x3c, [0])
  const pieces = new Uint8Array(50_000 * piece.length).map((_, i) => piece[i % piece.length]!)
  const globals = [concat(record(0xfc, u32(1, 1), u16(2), [0, 65]), pieces, record(0x3c, [0, 66]))]
  const sheet = await only([record(0xfd, u16(0, 0, 15), u32(0))], { globals })
  assert.equal(sheet.getValue(0, 0), 'AB')
})

test('a workbook goes on to calculate only when asked to', async () => {
  const wb = await open({
    globals: [record(0x0e, u16(0))],
    sheets: { S: [record(0x0d, u16(0)), formula(0, 0, int(7))] },
  })
  assert.deepEqual([wb.calcMode, wb.sheets[0]!.getValue(0, 0)], ['manual', 7])
  assert.match(wb.importWarnings.join(), /calculated with the rounded numbers that cells show/)
})

test("a formula that can't be calculated keeps its last value, with a word", async () => {
  const saved = f64(12)
  const wb = await open({
    globals: [
      record(
        0x1ae,
        u16(1, 5),
        [0],
        [...'b.xls'].map(sign => sign.charCodeAt(0)),
        text('Other'),
      ),
      record(0x59, u16(1, 0)),
      record(0x5a, [2, 1], u16(4), [1], f64(12), [2], text('<x>')),
      record(0x17, u16(1, 0, 0, 0)),
    ],
    sheets: {
      S: [
        // A cell of another workbook, a what-if table, a function the program lacks, and one younger than the format.
        formula(0, 0, [0x5a, ...u16(0, 4, 1)], saved),
        formula(0, 1, [2, ...u16(0, 1)], saved),
        formula(0, 2, [0x42, 0, ...u16(187)], saved),
        formula(0, 3, [0x1c, 0x1d], saved),
        // An error that was one when the file was saved stays a formula.
        formula(0, 4, [0x1c, 0x17], [2, 0, 0x17, 0, 0, 0, 0xff, 0xff]),
      ],
    },
  })
  const sheet = wb.sheets[0]!
  wb.recalc(true)
  assert.deepEqual(contents(sheet), { A1: '=[1]Other!$B$5', B1: 12, C1: '=GET.WINDOW()', D1: 12, E1: '=#REF!' })
  assert.deepEqual([sheet.getValue(0, 0), sheet.getValue(0, 2)], [12, 12])
  assert.match(wb.importWarnings[0]!, /^Some formulas use features Quintabel can't calculate yet/)
  assert.match(
    wb.kept?.links[0]?.text ?? '',
    /<sheetName val="Other"\/>.*<row r="5"><cell r="B5"><v>12<\/v><\/cell><cell r="C5" t="str"><v>&lt;x&gt;<\/v>/,
  )
  assert.deepEqual(wb.props.links, [
    { target: 'b.xls', n: 1, sheets: ['Other'], cells: [{ sheet: 'S', r: 0, c: 0, srcSheet: 'Other', ref: 'B5' }] },
  ])
})

test('names come with their formulas; some are settings of their sheet', async () => {
  const named = (name: string, tokens: Part, { options = 0, scope = 0 } = {}): Uint8Array =>
    record(
      0x18,
      u16(options),
      [0, name.length],
      u16(tokens.length, 0, scope),
      u32(0),
      [0],
      [...name].map(sign => sign.charCodeAt(0)),
      tokens,
    )
  const area = (r1: number, r2: number, c1: number, c2: number): number[] => [0x3b, ...u16(0, r1, r2, c1, c2)]
  const wb = await open({
    globals: [
      record(0x1ae, u16(1, 0x0401)),
      record(0x17, u16(1, 0, 0, 0)),
      named('Rate', int(3)),
      named('Hidden', int(4), { options: 1 }),
      named('Unused', int(5), { options: 1 }),
      named('Lost', [0x18]),
      named('Own', int(6), { scope: 2 }),
      named('\u0006', [...area(0, 4, 0, 2), ...area(6, 7, 0, 0), 0x10], { options: 0x20, scope: 1 }),
      named('\u0007', [...area(0, 65535, 0, 0), ...area(0, 1, 0, 255), 0x10], { options: 0x20, scope: 1 }),
      named('\u000d', area(0, 9, 0, 1), { options: 0x21, scope: 1 }),
    ],
    sheets: {
      S: [
        formula(0, 0, [0x23, ...u16(1, 0), 0x23, ...u16(2, 0), 3]),
        formula(1, 0, [0x23, ...u16(4, 0)], 9),
        formula(2, 0, [0x23, ...u16(5, 0)]),
      ],
      T: [],
    },
  })
  const sheet = wb.sheets[0]!
  assert.deepEqual([...wb.names.keys()], ['rate', 'hidden', 'unused', 't!own'])
  assert.deepEqual(contents(sheet), { A1: '=Rate+Hidden', A2: '=Lost', A3: '=T!Own' })
  assert.deepEqual(
    [0, 1, 2].map(r => sheet.getValue(r, 0)),
    [7, 9, 6],
  )
  assert.deepEqual(sheet.printArea, { r1: 0, c1: 0, r2: 4, c2: 2 })
  assert.deepEqual(sheet.kept!.elements[0]!.areas, [[sheet.printArea, { r1: 6, c1: 0, r2: 7, c2: 0 }]])
  assert.deepEqual(sheet.pageSetup, { titleRows: '$1:$2', titleCols: '$A:$A' })
  assert.deepEqual([sheet.filter?.r2, sheet.filter?.c2], [9, 1])
  assert.match(wb.importWarnings.join(), /The name "Lost" uses a formula/)
})

test('cells look as they did', async () => {
  const sheet = await only(
    [0, 1, 2, 3, 4].map(i => number(0, i, 45_000, 16 + i)),
    {
      fonts: [font(), font(), font(), font(), font({ name: 'Tahoma', size: 11, color: 10, weight: 700 })],
      globals: [record(0x92, u16(3), [1, 2, 3, 0], [4, 5, 6, 0], [7, 8, 9, 0])],
      formats: [
        format({ font: 5, numFmt: 15 }),
        format({ fill: 1, colors: 64 | (10 << 7) }),
        format({ fill: 5, colors: 10 | (13 << 7) }),
        format({ look: [0x5a, 135, 0x12, 0, ...u32(0x0a0a_0061)] }),
        format(),
      ],
    },
  )
  const styles = [0, 1, 2, 3, 4].map(c => sheet.getStyle(0, c))
  assert.deepEqual(styles, [
    { font: 'Tahoma', bold: true, color: '#070809', numFmt: 'd-mmm-yy' },
    { size: 10, fill: '#070809' },
    { size: 10, fill: '#ffff00', pattern: { type: 'darkHorizontal', color: '#070809' } },
    {
      size: 10,
      hAlign: 'center',
      wrap: true,
      rotate: -45,
      indent: 2,
      shrink: true,
      borders: { l: { style: 'thin', color: '#070809' }, r: { style: 'double', color: '#800080' } },
    },
    { size: 10 },
  ])
  assert.equal(sheet.wb.theme.fonts.minor, 'Arial')
})

test('days count from 1904 in some files', async () => {
  const globals = [record(0x22, u16(1))]
  const formats = [format({ numFmt: 15 }), format({ numFmt: 46 }), format({ numFmt: 2 })]
  const noTexts = [1, 2, 3, 4].map(() => text('\0'))
  const since = record(0x1be, u32(0x0060_0004), ...noTexts, u16(3, 0), int(1), u16(0, 0), u16(1, 0, 0, 0, 0))
  const sheet = await only([...[0, 1, 2].map(i => number(0, i, 1.5, 16 + i)), since], { globals, formats })
  assert.equal(sheet.validations[0]!.v1, '1463')
  assert.deepEqual(
    [0, 1, 2].map(c => sheet.getValue(0, c)),
    [1463.5, 1.5, 1.5],
  )
  assert.equal(parseInput('2-Jan-1904').value, 1463)
})

test('rows, columns, panes and the rest of a sheet arrive', async () => {
  const sheet = await only([
    record(0x7d, u16(1, 2, 4096, 15, 0x0100, 0)),
    record(0x7d, u16(3, 3, 2340, 15, 1, 0)),
    record(0x208, u16(1, 0, 0, 600, 0, 0, 0x42, 15)),
    record(0x208, u16(2, 0, 0, 300, 0, 0, 0x20, 15)),
    record(0x225, u16(0, 255)),
    number(9, 2, 1),
    record(0xe5, u16(2), u16(0, 1, 0, 0), u16(5, 5, 5, 5)),
    record(0x23e, u16(0x0c, 1, 0)),
    record(0x41, u16(1, 1, 40, 1, 0)),
    record(0x1d, [3], u16(0, 0, 0, 0)),
    record(0x1d, [0], u16(44, 2, 0, 1, 42, 45, 0x0301)),
    record(0xa0, u16(3, 2)),
    record(0x12, u16(1)),
    record(0x13, u16(0x83af)),
    record(0x14, text('&LLeft&CPage &P')),
    record(0x1b, u16(1), u16(5, 0, 255)),
    // The settings of a custom view are not those of the sheet.
    record(0x1aa),
    record(0x14, text('&Cwrong')),
    record(0x1ab),
  ])
  assert.deepEqual(
    [...sheet.colWidths],
    [
      [1, 112],
      [2, 112],
    ],
  )
  assert.deepEqual([[...sheet.hiddenCols], [...sheet.hiddenRows], sheet.defaultRowH], [[3], [2], 17])
  assert.deepEqual(
    [[...sheet.rowHeights], [...sheet.rowLevels], [...sheet.colLevels]],
    [
      [[1, 40]],
      [[1, 2]],
      [
        [1, 1],
        [2, 1],
      ],
    ],
  )
  assert.deepEqual(sheet.merges, [{ r1: 0, c1: 0, r2: 1, c2: 0 }])
  assert.deepEqual([sheet.freeze, sheet.zoom, sheet.showGrid], [{ rows: 2, cols: 1 }, 150, false])
  // One row was scrolled away above the frozen one.
  assert.deepEqual(sheet.view, { top: 40, left: 1 })
  assert.deepEqual(savedSelection(sheet), {
    ranges: [{ r1: 42, c1: 1, r2: 45, c2: 3 }],
    active: { r: 44, c: 2 },
    anchor: { r: 44, c: 2 },
  })
  assert.equal(sheet.protection?.legacy, '83AF')
  assert.equal(sheet.pageSetup?.header, 'Left|Page &[Page]|')
  assert.deepEqual(sheet.breaks?.rows, [5])
})

test('rows that a filter hides come back with it; others stay hidden', async () => {
  const hidden = (r: number): Uint8Array => record(0x208, u16(r, 0, 0, 255, 0, 0, 0x20, 15))
  const rows = [label(0, 0, 'City'), ...['Rome', 'Oslo', 'Rome', 'Bern'].map((city, i) => label(i + 1, 0, city))]
  const filtered = record(0x18, u16(0x21), [0, 1], u16(11, 0, 1), u32(0), [0, 13], [0x3b], u16(0, 0, 4, 0, 0))
  const globals = [record(0x1ae, u16(1, 0x0401)), record(0x17, u16(1, 0, 0, 0)), filtered]
  const isRome = record(0x9e, u16(0, 4), [6, 2], u32(0), [4, 0, 0, 0], new Uint8Array(10), [0], [82, 111, 109, 101])
  const cases: [criterion: Uint8Array[], criteria: unknown, hidden: number[], filtered: number[]][] = [
    [[isRome], { 0: { custom: { op1: 'eq', v1: 'Rome' } } }, [9], [2, 4]],
    [[], {}, [9], []],
    // A list of values, whose record only says that there is one.
    [[record(0x87e, new Uint8Array(12), u16(0), u32(0))], { 0: { values: ['Rome'], blanks: false } }, [9], [2, 4]],
  ]
  for (const [criterion, criteria, others, own] of cases) {
    const sheet = await only([...rows, hidden(2), hidden(4), hidden(9), record(0x9b), ...criterion], { globals })
    assert.deepEqual(sheet.filter?.criteria, criteria)
    assert.deepEqual([[...sheet.hiddenRows], [...sheet.filteredRows]], [others, own])
  }
})

test('other files say what they are', async () => {
  const html = new TextEncoder().encode(`\ufeff\n\n<html>${' '.repeat(600)}`)
  const old = stream({ sheets: { S: [] } })
  old[5] = 5
  const cases: [file: Uint8Array, message: RegExp][] = [
    [Uint8Array.of(9, 8, 6, 0), /^This is an Excel 2\.0-4\.0 workbook/],
    [html, /really a web page or XML file/],
    [new TextEncoder().encode('a,b'), /is not an Excel 97-2003 workbook/],
    [workbookFile(old, 'Book'), /^This is an Excel 5\.0\/95 workbook/],
    [workbookFile(old), /^This is an Excel 5\.0\/95 workbook/],
    [workbookFile(old, 'WordDocument'), /it has no workbook inside/],
    [workbookFile({ sheets: {} }), /has no worksheets/],
    [workbookFile(new Uint8Array(10)), /is not an Excel 97-2003 workbook/],
  ]
  for (const [file, message] of cases) {
    await assert.rejects(readXls(file), (error: Error) => error instanceof XlsError && message.test(error.message))
  }
  const { sheets } = await readXls(workbookFile({ sheets: { S: [number(0, 0, 1)] } }, 'WORKBOOK'))
  assert.equal(sheets[0]!.getValue(0, 0), 1)
})

test('damaged files end soon, in a workbook with a word or in a sentence', async () => {
  const twice = [...int(2), 5]
  const sound = stream({
    globals: [
      record(0xfc, u32(2, 2), text('one'), text('two')),
      record(0x1ae, u16(1, 0x0401)),
      record(0x17, u16(1, 0, 0, 0)),
    ],
    sheets: {
      S: [
        ...Array.from({ length: 40 }, (_, r) => formula(r, 1, [...ref(r, 0xc000), ...twice])),
        record(0xfd, u16(50, 0, 15), u32(1)),
      ],
      T: [record(0x7d, u16(1, 2, 4096, 15, 0, 0)), record(0xe5, u16(1), u16(0, 1, 0, 0)), number(0, 0, 1)],
    },
  })
  let random = 7
  const next = (below: number): number => {
    random = (random * 48271) % 0x7fffffff
    return random % below
  }
  let opened = 0
  for (let round = 0; round < 1500; round++) {
    const damaged = round % 3 ? sound.slice() : sound.slice(0, next(sound.length))
    for (let i = 0; i < round % 5; i++) if (damaged.length) damaged[next(damaged.length)] = next(256)
    try {
      await readXls(workbookFile(damaged))
      opened++
    } catch (error) {
      assert.ok(error instanceof XlsError, `round ${round}: ${error instanceof Error ? error.stack : error}`)
    }
  }
  assert.ok(opened > 500)
  const { importWarnings } = await readXls(workbookFile(sound.slice(0, -20)))
  assert.match(importWarnings.join(), /^This file is damaged/)
})
