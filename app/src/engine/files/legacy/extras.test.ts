import assert from 'node:assert/strict'
import { test } from 'node:test'
import { utf8Text } from '../../core/platform.ts'
import type { Workbook } from '../../index.ts'
import { readXlsx, writeXlsx } from '../package/index.ts'
import { readZip } from '../package/zip.ts'
import { readXls } from './index.ts'
import {
  type Book,
  f64,
  font,
  formula,
  label,
  number,
  record,
  stream,
  text,
  u16,
  u32,
  workbookFile,
} from './xls-fixture.ts'

const open = (book: Book): Promise<Workbook> => readXls(workbookFile(book))
/** The same workbook, saved as a package and opened again. */
const again = async (wb: Workbook): Promise<Workbook> => readXlsx(await writeXlsx(wb))
const letters = (value: string): number[] => [...value].map(sign => sign.charCodeAt(0))

test('words keep their fonts', async () => {
  const wb = await open({
    fonts: [font(), font(), font(), font({ color: 10, weight: 700 })],
    globals: [record(0xfc, u32(2, 2), u16(5), [8], u16(2), letters('H2O =')), record(0x3c, u16(1, 3, 2, 0), text('x'))],
    sheets: {
      S: [
        record(0xfd, u16(0, 0, 15), u32(0)),
        record(0xfd, u16(1, 0, 15), u32(1)),
        record(0xd6, u16(2, 0, 15), text('ab'), u16(1), u16(1, 3)),
      ],
    },
  })
  const red = { size: 10, bold: true, color: '#ff0000' }
  for (const { sheets } of [wb, await again(wb)]) {
    const runs = [0, 1, 2].map(r => sheets[0]!.getStyle(r, 0).words?.runs.map(({ n, look }) => [n, look?.color]))
    assert.deepEqual(runs, [
      [
        [1, undefined],
        [1, red.color],
        [3, undefined],
      ],
      undefined,
      [
        [1, undefined],
        [1, red.color],
      ],
    ])
  }
  assert.deepEqual(wb.sheets[0]!.getStyle(0, 0).words?.runs[1]?.look, red)
})

test('what people tried out comes along', async () => {
  const inTable = [2, ...u16(3, 1)]
  const wb = await open({
    sheets: {
      S: [
        number(0, 0, 5),
        formula(2, 1, [0x44, ...u16(0, 0), 0x1e, 2, 0, 5], 10),
        number(3, 0, 1),
        number(4, 0, 4),
        formula(3, 1, inTable, 2),
        record(0x236, u16(3, 4), [1, 1], u16(0), u16(0, 0), u16(0, 0)),
        formula(4, 1, inTable, 8),
        record(0xae, u16(1, 0, 0, 0)),
        record(
          0xaf,
          u16(2),
          [0, 0, 4, 2, 2],
          [0],
          letters('Best'),
          text('Me'),
          text('So'),
          u16(0, 0, 3, 0),
          text('7'),
          text('b'),
        ),
      ],
    },
  })
  const cells = [
    { r: 0, c: 0, v: 7 },
    { r: 3, c: 0, v: 'b' },
  ]
  for (const { sheets } of [wb, await again(wb)]) {
    assert.deepEqual(sheets[0]!.scenarios, [{ name: 'Best', comment: 'So', cells }])
    const [table] = sheets[0]!.dataTables
    assert.deepEqual({ ...table }, { r1: 2, c1: 0, r2: 4, c2: 1, row: null, col: { r: 0, c: 0 } })
    assert.deepEqual([sheets[0]!.getValue(3, 1), sheets[0]!.getValue(4, 1)], [2, 8])
  }
  assert.deepEqual([wb.importWarnings, wb.importRemarks], [[], []])
})

test('a scenario that can not be read costs only itself', async () => {
  const { sheets, importWarnings } = await open({
    sheets: { S: [record(0xaf, u16(9), [0, 0, 1, 0, 0]), number(0, 0, 1)] },
  })
  assert.deepEqual([sheets[0]!.scenarios, sheets[0]!.getValue(0, 0)], [[], 1])
  assert.deepEqual(importWarnings, ['Some scenarios in this .xls file could not be read and were left out.'])
})

test('sheets keep the picture behind their cells', async () => {
  const bitmap = [...u32(12), ...u16(1, 1, 1, 24), 0, 0, 255, 0]
  const { sheets } = await open({ sheets: { S: [record(0xe9, u16(9, 1), u32(bitmap.length), bitmap)] } })
  const [, data = ''] = sheets[0]!.background!.src.split('data:image/bmp;base64,')
  const file = Buffer.from(data, 'base64')
  assert.deepEqual([file.toString('latin1', 0, 2), file.readUInt32LE(2), file.readUInt32LE(10)], ['BM', 30, 26])
})

test('formulas compute with the cell of a range that is their own, also within functions', async () => {
  const named = (name: string, tokens: number[]): Uint8Array =>
    record(0x18, u16(0), [0, name.length], u16(tokens.length, 0, 0), u32(0), [0], letters(name), tokens)
  const sum = [0x22, 1, ...u16(4)]
  const area = [...u16(0, 2, 0, 0)]
  const cases: [tokens: number[], expected: string, value: number][] = [
    // {name}-{name} within a function, an area, the same as a reference, and an area that is summed itself.
    [[0x43, ...u16(1, 0), 0x43, ...u16(2, 0), 4, ...sum], '=SUM(@Price-Fee)', 10],
    [[0x45, ...area, 0x1e, 2, 0, 5, ...sum], '=SUM(@$A$1:$A$3*2)', 40],
    [[0x65, ...area, 0x1e, 2, 0, 5, ...sum], '=SUM($A$1:$A$3*2)', 120],
    [[0x25, ...area, ...sum], '=SUM($A$1:$A$3)', 60],
  ]
  const wb = await open({
    globals: [
      record(0x1ae, u16(1, 0x0401)),
      record(0x17, u16(1, 0, 0, 0)),
      named('Price', [0x3b, ...u16(0), ...area]),
      named('Fee', [0x1e, 10, 0]),
    ],
    sheets: {
      S: [...[0, 1, 2].map(r => number(r, 0, 10 * (r + 1))), ...cases.map(([tokens], i) => formula(1, i + 1, tokens))],
    },
  })
  for (const { sheets } of [wb, await again(wb)]) {
    for (const [i, [, text, value]] of cases.entries()) {
      assert.deepEqual([sheets[0]!.getCell(1, i + 1)?.input, sheets[0]!.getValue(1, i + 1)], [text, value])
    }
  }
})

test('a formula for several cells is found wherever it stands', async () => {
  const inGroup = [1, ...u16(0, 1)]
  const left = [0x4c, ...u16(0, 0xc0ff)]
  const wb = await open({
    sheets: {
      S: [
        ...[0, 1].flatMap(r => [number(r, 0, r + 1), formula(r, 1, inGroup)]),
        record(0x4bc, u16(0, 1), [1, 1, 0, 2], u16(left.length), left),
        label(5, 5, 'end'),
      ],
    },
  })
  assert.deepEqual(
    [0, 1].map(r => wb.sheets[0]!.getValue(r, 1)),
    [1, 2],
  )
})

test('what only other programs show or ask goes on to them', async () => {
  const wb = await open({
    globals: [record(0x5b, u16(1, 0x83af, 0))],
    sheets: { S: [number(0, 0, 0), record(0x23e, u16(0x46, 0, 0))] },
  })
  const parts = await readZip(await writeXlsx(wb))
  assert.match(utf8Text(parts.get('xl/worksheets/sheet1.xml')!), /<sheetView showZeros="0" rightToLeft="1"/)
  assert.match(
    utf8Text(parts.get('xl/workbook.xml')!),
    /<fileSharing readOnlyRecommended="1" reservationPassword="83AF"\/>/,
  )
})

test('what a file has and the program does not bring along is told', async () => {
  const headers = (flags: number): Uint8Array => record(0x89c, new Uint8Array(28), u16(flags, 0, 0, 0, 0))
  const cases: [globals: Uint8Array[], sheet: Uint8Array[], said: RegExp][] = [
    [[], [headers(0x333c)], /^$/],
    [[], [headers(0x333e)], /^Headers and footers of first or even pages/],
    [[], [record(0x866)], /^Pictures in headers/],
    [[], [record(0xb0)], /^PivotTables/],
    [[record(0x1a9)], [], /^Custom views/],
  ]
  for (const [globals, sheet, said] of cases) {
    const wb = await open({ globals, sheets: { S: sheet } })
    assert.match(wb.importWarnings.join(), said)
  }
})

test('rows keep the heights that other programs found for them', async () => {
  const row = (r: number, height: number, flags = 0): Uint8Array => record(0x208, u16(r, 0, 0, height, 0, 0, flags, 15))
  const rows = [row(0, 900), row(1, 255), row(2, 255, 0x40), row(3, 900 | 0x8000), record(0x225, u16(0, 255))]
  const wb = await open({ sheets: { S: rows } })
  const { rowHeights, autoRows } = wb.sheets[0]!
  assert.deepEqual([...rowHeights, ...autoRows], [[0, 60], [2, 17], 0])
})

test('a sheet that hides its last columns shows none of those that came later', async () => {
  const columns = record(0x7d, u16(5, 255, 2340, 15, 1, 0))
  // A damaged file may say it over and over.
  const wb = await open({ sheets: { S: [...Array<Uint8Array>(20_000).fill(columns), number(3, 0, 1)] } })
  const { hiddenCols } = wb.sheets[0]!
  assert.deepEqual(
    [4, 5, 255, 256, 16_383].map(c => hiddenCols.has(c)),
    [false, true, true, true, true],
  )
})

test('a sheet may hide all rows but those that it names', async () => {
  const shown = [0, 3].map(r => record(0x208, u16(r, 0, 0, 300, 0, 0, 0, 15)))
  const wb = await open({ sheets: { S: [record(0x225, u16(2, 300)), ...shown, number(3, 0, 1)] } })
  assert.deepEqual([...wb.sheets[0]!.hiddenRows.runs], [1, 3, 4, 1_048_576])
})

test('sheets are found where a file states wrong places', async () => {
  const bytes = stream({ sheets: { S: [number(0, 0, 1)], T: [number(0, 0, 2)] } })
  const view = new DataView(bytes.buffer)
  for (let at = 0; at < bytes.length; at += 4 + view.getUint16(at + 2, true)) {
    if (view.getUint16(at, true) === 0x85) view.setUint32(at + 4, 0, true)
  }
  const { sheets, importWarnings } = await readXls(workbookFile(bytes))
  assert.deepEqual([sheets.map(sheet => sheet.getValue(0, 0)), importWarnings], [[1, 2], []])
})

test('a chart whose values are no cells shows those that were saved', async () => {
  const source = (role: number, name?: string): Uint8Array[] => [
    record(0x1051, [role, 1], u16(0, 0, 0)),
    ...(name ? [record(0x100d, u16(0), text(name, 1))] : []),
  ]
  const chartSheet = (...saved: Uint8Array[]): Uint8Array[] => [
    record(0x1003, u16(1, 1, 3, 3, 1, 0)),
    ...source(0, 'Rain'),
    ...source(1),
    ...source(2),
    record(0x1017, u16(0, 150, 0)),
    ...saved,
  ]
  const point = (r: number, value: number): Uint8Array => record(0x203, u16(r, 0, 0), f64(value))
  const saved = [
    record(0x1065, u16(2)),
    record(0x204, u16(0, 0, 0), text('May')),
    record(0x204, u16(2, 0, 0), text('July')),
    record(0x1065, u16(1)),
    point(0, 4),
    point(2, 7.5),
    point(60_000, 1),
  ]
  const open = (...values: Uint8Array[]): Promise<Workbook> =>
    readXls(workbookFile({ sheets: { Chart1: chartSheet(...values), S: [number(0, 0, 1)] }, kinds: { Chart1: 2 } }))
  const wb = await open(...saved)
  const [series] = wb.sheets[0]!.charts[0]!.series
  assert.deepEqual(
    [series!.name, series!.ownCat?.values, series!.ownVal?.values],
    [{ text: 'Rain' }, ['May', null, 'July'], [4, null, 7.5]],
  )
  assert.deepEqual([wb.activeIndex, wb.importWarnings], [0, []])
  const blank = await open()
  assert.deepEqual([blank.sheets[0]!.charts.length, blank.activeIndex, blank.importWarnings.length > 0], [0, 1, true])
})

test('chart sheets show their chart', async () => {
  const area = [0x3b, ...u16(0, 0, 1, 0, 0)]
  const source = (role: number, tokens: number[]): Uint8Array =>
    record(0x1051, [role, tokens.length ? 2 : 1], u16(0, 0), u16(tokens.length), tokens)
  const wb = await open({
    globals: [record(0x1ae, u16(2, 0x0401)), record(0x17, u16(1, 0, 0, 0))],
    sheets: {
      S: [number(0, 0, 1), number(1, 0, 2)],
      Chart1: [
        record(0x1002, u32(0, 0, 0, 0)),
        record(0x1003, u16(1, 1, 2, 2, 1, 0)),
        record(0x1033),
        source(0, []),
        source(1, area),
        record(0x1034),
        record(0x1017, u16(0, 150, 0)),
        record(0x203, u16(0, 0, 0), f64(1)),
      ],
    },
    kinds: { Chart1: 2 },
  })
  for (const { sheets } of [wb, await again(wb)]) {
    assert.deepEqual([sheets.length, sheets[1]!.cells.size, sheets[1]!.charts.length], [2, 0, 1])
    assert.equal(sheets[1]!.charts[0]!.series[0]!.val?.r2, 1)
  }
})
