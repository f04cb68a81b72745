import assert from 'node:assert/strict'
import { test } from 'node:test'
import { dateToSerial } from '../../../engine/core/index.ts'
import { type SeriesOptions, stepOver } from '../../../engine/edit/fill/progression.ts'
import { formatValue } from '../../../engine/format/index.ts'
import { keep } from '../../../engine/parser/index.ts'
import type { CellValue } from '../../../engine/types.ts'
import type { SparklineRecord } from '../../../engine/workbook/records.ts'
import type { App } from '../../app.ts'
import { messagesOf } from '../../testing/headless.ts'
import { appWithRows, inputsOf, rect } from '../../testing/sheet-fixture.ts'
import { notices } from '../../widgets/index.ts'

/** What a column or row of cells shows. */
function shown(app: App, area: string): string[] {
  const { r1, c1, r2, c2 } = rect(area)
  const texts: string[] = []
  for (let r = r1; r <= r2; r++) {
    for (let c = c1; c <= c2; c++)
      texts.push(formatValue(app.sheet.getValue(r, c), app.sheet.getStyle(r, c).numFmt).text)
  }
  return texts
}

test('dragging the fill handle down continues what the cells begin', () => {
  const cases: [typed: string[], continued: string[], ctrl?: boolean][] = [
    [['7'], ['7', '7']],
    [['7'], ['8', '9'], true],
    [
      ['1', '3'],
      ['5', '7', '9'],
    ],
    [
      ['1', '2', '4'],
      ['5.333333333', '6.833333333'],
    ],
    [
      ['0.1', '0.2'],
      ['0.3', '0.4'],
    ],
    [
      ['$1', '$1.50', '$2'],
      ['$2.50', '$3.00', '$3.50'],
    ],
    [['1/30/2024'], ['1/31/2024', '2/1/2024']],
    [['1/30/2024'], ['1/31/2024', '2/1/2024'], true],
    [
      ['1/31/2023', '2/28/2023'],
      ['3/31/2023', '4/30/2023', '5/31/2023'],
    ],
    [
      ['1/31/2023', '3/31/2023'],
      ['5/31/2023', '7/31/2023', '9/30/2023', '11/30/2023', '1/31/2024'],
    ],
    [['2/29/2020', '2/28/2021'], ['2/28/2022']],
    [
      ['1/30/2023', '2/28/2023', '3/30/2023'],
      ['4/30/2023', '5/30/2023'],
    ],
    [['6/30/2026', '9/30/2026'], ['12/31/2026']],
    [['Nov 2026'], ['Dec-26', 'Jan-27']],
    [['9:30'], ['10:30', '11:30']],
    [
      ['22:00', '0:00'],
      ['2:00', '4:00'],
    ],
    [
      ['2:00', '0:00'],
      ['22:00', '20:00'],
    ],
    [['26:00', '28:00'], ['30:00']],
    [['24:00', '48:00', '96:00'], ['128:00']],
    [['10:15:30 PM'], ['11:15:30 PM', '12:15:30 AM']],
    [['Item 9'], ['Item 10', 'Item 11']],
    [['Item 007', 'Item 009'], ['Item 011']],
    [['1st team'], ['2nd team', '3rd team', '4th team']],
    [['10th', '11th'], ['12th']],
    [
      ['Item 2', 'Item 1'],
      ['Item 0', 'Item 0'],
    ],
    [['No 99999999999999999999'], ['No 100000000000000000000']],
    [["'007"], ['008']],
    [["'1/2"], ['1/3']],
    [
      ['a1', 'b2'],
      ['a1', 'b2', 'a1'],
    ],
    [['Q3'], ['Q4', 'Q5']],
    [['mon'], ['tue', 'wed']],
    [
      ['MAR', 'MAY'],
      ['JUL', 'SEP'],
    ],
    [['May'], ['Jun']],
    [['Saturday'], ['Sunday', 'Monday']],
    [['Friday', 'Wednesday'], ['Monday']],
    [
      ['red', 'green', '5'],
      ['red', 'green', '5', 'red'],
    ],
    [['TRUE'], ['TRUE']],
  ]
  for (const [typed, continued, ctrl = false] of cases) {
    const app = appWithRows(...typed)
    const { length } = typed
    const source = rect(`A1:A${length}`)
    app.fillDrag(source, { ...source, r2: length + continued.length - 1 }, ctrl)
    assert.deepEqual(shown(app, `A${length + 1}:A${length + continued.length}`), continued, typed.join())
  }
})

test('dates that are not evenly apart go on with whole days', () => {
  const app = appWithRows('3/2/2027', '3/4/2027', '3/9/2027', '3/11/2027')
  app.fillDrag(rect('A1:A4'), rect('A1:A9'), false)
  const serials = [...app.sheet.iterValues(rect('A5:A9'))].map(([, , serial]) => serial)
  assert.deepEqual([serials.length, serials.filter(Number.isInteger).length], [5, 5])
})

test('a lap time is repeated, with no hours or days that its cell would hide', () => {
  const app = appWithRows('4:25.6')
  for (const ctrl of [false, true]) {
    app.fillDrag(rect('A1'), rect('A1:A3'), ctrl)
    assert.deepEqual(
      [1, 2].map(r => app.sheet.getValue(r, 0)),
      [265.6 / 86_400, 265.6 / 86_400],
    )
  }
})

test('runs are read from their far end upward and to the left, and lines go on by themselves', () => {
  const app = appWithRows('', '', '', 'Item 1|5|=A4', 'Item 2|7|=A5')
  app.fillDrag(rect('A4:C5'), rect('A1:C5'), false)
  assert.deepEqual(inputsOf(app, 'A1:C3'), ['Item 0|-1|=A1', 'Item 0|1|=A2', 'Item 0|3|=A3'])
  assert.deepEqual(app.range, rect('A1:C5'))
  // Whole columns are filled as far as they are used, and stay selected.
  const columns = rect('A1:B1048576')
  app.fillDrag(rect('A1:A1048576'), columns, false)
  assert.deepEqual([inputsOf(app, 'B4:B6'), app.range], [['Item 2', 'Item 3', ''], columns])
  const row = appWithRows('||Item 2')
  row.fillDrag(rect('C1'), rect('A1:C1'), false)
  assert.deepEqual(inputsOf(row, 'A1:C1'), ['Item 4|Item 3|Item 2'])
})

test('formulas and formats come along; texts stay texts; what a filter hides or a merged cell covers stays', () => {
  const app = appWithRows("=B1*$C$1|2|10|'=1+1|007", '', 'kept', '', '', '|x||||')
  const { wb, sheet } = app
  wb.setStyle(sheet, 0, 1, { bold: true })
  wb.setStyle(sheet, 0, 4, { numFmt: '@' })
  wb.setInput(sheet, 0, 4, '=x(')
  wb.setStyle(sheet, 3, 1, { italic: true })
  sheet.filteredRows.add(2)
  sheet.merges.push(rect('E4:E5'))
  app.fillDrag(rect('A1:E1'), rect('A1:E6'), false)
  assert.deepEqual(inputsOf(app, 'A2:E6'), [
    "=B2*$C$1|2|10|'=1+2|'=x(",
    'kept||||',
    "=B4*$C$1|2|10|'=1+3|'=x(",
    "=B5*$C$1|2|10|'=1+4|",
    "=B6*$C$1|2|10|'=1+5|'=x(",
  ])
  assert.equal(sheet.getValue(1, 0), 20)
  assert.deepEqual([sheet.getStyle(3, 1), sheet.getStyle(5, 4).numFmt], [{ bold: true }, '@'])
  app.doUndo()
  assert.deepEqual(inputsOf(app, 'A2:E6'), ['||||', 'kept||||', '||||', '||||', '|x|||'])
  assert.deepEqual(sheet.getStyle(3, 1), { italic: true })
})

test('merged months go on like others, down and up', () => {
  const app = appWithRows('', '', '', '', 'Jan 2028')
  const { sheet } = app
  sheet.merges.push(rect('A1:A2'), rect('A3:A4'), rect('A5:A6'), rect('A7:A8'), rect('A9:A10'))
  app.fillDrag(rect('A5:A6'), rect('A5:A10'), false)
  app.fillDrag(rect('A5:A6'), rect('A1:A6'), false)
  const months = [0, 2, 4, 6, 8].map(r => sheet.getValue(r, 0))
  assert.deepEqual(
    months,
    [3, 2, 1, 2, 3].map(m => dateToSerial(2028, m, 1)),
  )
})

test('arrays spread from their copied formulas', () => {
  const app = appWithRows('=SEQUENCE(2,2)')
  app.fillDrag(rect('A1:B2'), rect('A1:B4'), false)
  assert.deepEqual([inputsOf(app, 'A3:B4'), app.sheet.getValue(3, 1)], [['=SEQUENCE(2,2)|', '|'], 4])
})

test('dragging back into the selection clears the rest of it, formats stay', () => {
  const app = appWithRows('1', '2', '3', '4')
  app.wb.setStyle(app.sheet, 3, 0, { bold: true })
  app.fillDrag(rect('A1:A4'), { ...rect('A1:A2'), shrink: true }, false)
  assert.deepEqual(inputsOf(app, 'A1:A4'), ['1', '2', '', ''])
  assert.deepEqual([app.range, app.sheet.getStyle(3, 0)], [rect('A1:A2'), { bold: true }])
  app.doUndo()
  assert.deepEqual(inputsOf(app, 'A1:A4'), ['1', '2', '3', '4'])
})

test('a double click fills down as far as the longer column beside it', () => {
  const app = appWithRows('a|=LEN(A1)|1', 'b||2', 'c', '', 'e')
  app.setSelection(rect('B1'))
  app.fillDownDoubleClick()
  assert.deepEqual(inputsOf(app, 'B1:B5'), ['=LEN(A1)', '=LEN(A2)', '=LEN(A3)', '', ''])
  app.setSelection(rect('A5'))
  app.fillDownDoubleClick()
  assert.equal(app.undo.undos.length, 1)
})

test('a double click beside a column with gaps fills down to the end of the list, over nothing', () => {
  const app = appWithRows('1|note|=A1|=A1', '2', '3||x')
  for (const cell of ['C1', 'D1']) {
    app.setSelection(rect(cell))
    app.fillDownDoubleClick()
  }
  assert.deepEqual(inputsOf(app, 'C1:D3'), ['=A1|=A1', '=A2|=A2', 'x|=A3'])
  // A cash book: its column of expenses has gaps further down, too, and none in the last record.
  const book = appWithRows('Day|In|Out|Left', '1|50||=B2-C2', '2||3|=D2+B3-C3', '3||4', '4|9', '5||1', '6|7')
  book.setSelection(rect('D3'))
  book.fillDownDoubleClick()
  assert.deepEqual(inputsOf(book, 'D6:D8'), ['=D5+B6-C6', '=D6+B7-C7', ''])
})

test('a double click on a changed formula replaces those below it, and no totals or entries', () => {
  const list = ['Price|Qty|Sum', '2|3|=A2*B2*2', '4|5|=A3*B3', '6|7|=A4*B4', '8|9|=A5*B5', 'Total||=SUM(C2:C5)']
  const cases: [row: number, now: string, last: string][] = [
    [4, '=A5*B5', '=A5*B5*2'],
    [3, '9.99', '=A5*B5'],
  ]
  for (const [row, changed, last] of cases) {
    const app = appWithRows(...list.with(row, `${list[row]!.split('|', 2).join('|')}|${changed}`))
    app.setSelection(rect('C2'))
    app.fillDownDoubleClick()
    assert.deepEqual(inputsOf(app, 'C5:C6'), [last, '=SUM(C2:C5)'], changed)
  }
  const short = appWithRows('1|=A1*2', '2|=A2', '3|=SUM(B1:B2)')
  short.setSelection(rect('B1'))
  short.fillDownDoubleClick()
  assert.deepEqual(inputsOf(short, 'B2:B3'), ['=A2', '=SUM(B1:B2)'])
})

test('Fill Down and its kin copy, and a single row or column takes what its neighbour has', () => {
  const cases: [direction: 'down' | 'up' | 'right' | 'left', selected: string, result: string[]][] = [
    ['down', 'A1:B3', ['1|=C1', '1|=C2', '1|=C3']],
    ['down', 'A2', ['1|=C1', '1|', '3|5']],
    ['down', 'A1:B1', ['1|=C1', '2|', '3|5']],
    ['up', 'A1:B3', ['3|5', '3|5', '3|5']],
    ['up', 'B1:B2', ['1|', '2|', '3|5']],
    ['right', 'A1:B3', ['1|1', '2|2', '3|3']],
    ['left', 'A1:B3', ['=B1|=C1', '|', '5|5']],
    ['right', 'A1:A3', ['1|=C1', '2|', '3|5']],
  ]
  for (const [direction, selected, result] of cases) {
    const app = appWithRows('1|=C1', '2|', '3|5')
    app.setSelection(rect(selected))
    app.fillDir(direction)
    assert.deepEqual(inputsOf(app, 'A1:B3'), result, `${direction} ${selected}`)
  }
  const app = appWithRows('1')
  app.setSelection(rect('A1048576'))
  app.fillDir('up')
  assert.equal(app.undo.undos.length, 0)
})

test('formulas that read other workbooks keep their own values when they are filled again; new copies are told', t => {
  const told = t.mock.method(notices, 'show', () => null)
  const app = appWithRows('Price|2', 'a', 'b', 'c')
  const { sheet, wb } = app
  for (const r of [1, 2]) {
    const place = { kind: 'cell', r1: r, c1: 0, r2: r, c2: 0, ar1: false, ac1: false, ar2: false, ac2: false } as const
    wb.setFormulaAst(sheet, r, 1, keep({ t: 'ref', sheet: '[1]Prices', ...place }, r * 10))
  }
  const fill = (r2: number): unknown[] => {
    app.setSelection({ r1: 1, c1: 1, r2, c2: 1 })
    app.fillDir('down')
    return [1, 2, 3].map(r => sheet.getValue(r, 1))
  }
  assert.deepEqual(fill(2), [10, 20, null])
  assert.equal(sheet.getCell(2, 1)?.input, '=[1]Prices!A3')
  assert.equal(told.mock.callCount(), 0)
  assert.deepEqual(fill(3), [10, 20, 10])
  assert.match(String(told.mock.calls.at(-1)?.arguments), /^The formula in B2 .* hold the same value/)
})

test('series from the first cells', () => {
  const linear: SeriesOptions = { rows: false, type: 'linear', step: '1', stop: '' }
  const date: SeriesOptions = { ...linear, type: 'date' }
  const cases: [first: string, selected: string, options: SeriesOptions, result: string[]][] = [
    ['1', 'A1:A3', { ...linear, step: '0.1' }, ['1.1', '1.2', '']],
    ['1', 'A1:A3', { ...linear, step: 'x' }, ['2', '3', '']],
    ['5', 'A1', { ...linear, step: '-2', stop: '0' }, ['3', '1', '']],
    ['2', 'A1', { ...linear, type: 'growth', step: '3', stop: '100' }, ['6', '18', '54', '']],
    ['100', 'A1', { ...linear, type: 'growth', step: '0.5', stop: '20' }, ['50', '25', '']],
    ['2', 'A1:A2', { ...linear, type: 'growth', step: '1', stop: '9' }, ['2', '']],
    ['1', 'A1:A2', { ...linear, stop: 'never' }, ['2', '']],
    ['1/30/2024', 'A1', { ...date, stop: '2/1/2024' }, ['1/31/2024', '2/1/2024', '']],
    ['1/31/2024', 'A1:A4', { ...date, unit: 'month' }, ['2/29/2024', '3/31/2024', '4/30/2024', '']],
    ['2/29/2024', 'A1:A3', { ...date, unit: 'year', step: '2' }, ['2/28/2026', '2/29/2028', '']],
    ['3/1/2024', 'A1:A3', { ...date, unit: 'weekday' }, ['3/4/2024', '3/5/2024', '']],
    ['3/2/2024', 'A1:A3', { ...date, unit: 'weekday' }, ['3/4/2024', '3/5/2024', '']],
    ['3/4/2024', 'A1:A3', { ...date, unit: 'weekday', step: '-1' }, ['3/1/2024', '2/29/2024', '']],
    ['3/3/2024', 'A1:A2', { ...date, unit: 'weekday', step: '-1' }, ['3/1/2024', '']],
    ['Item 1', 'A1:A3', { ...linear, type: 'autofill' }, ['Item 2', 'Item 3', '']],
    ['Item 1', 'A1:A3', linear, ['', '']],
  ]
  for (const [first, selected, options, result] of cases) {
    const app = appWithRows(first)
    app.setSelection(rect(selected))
    app.fillSeries(options)
    assert.deepEqual(shown(app, `A2:A${result.length + 1}`), result, `${first} ${JSON.stringify(options)}`)
  }
  const app = appWithRows('1', '10')
  app.wb.setStyle(app.sheet, 1, 0, { bold: true })
  app.setSelection(rect('A1:C2'))
  app.fillSeries({ ...linear, rows: true })
  assert.deepEqual(inputsOf(app, 'A1:D2'), ['1|2|3|', '10|11|12|'])
  assert.deepEqual(app.sheet.getStyle(1, 2), { bold: true })
  app.setSelection(rect('A1'))
  app.wb.setInput(app.sheet, 150_000, 0, 'below')
  app.wb.setInput(app.sheet, 1, 0, '')
  app.fillSeries({ ...linear, stop: '150000' })
  assert.equal(app.sheet.getValue(149_999, 0), 150_000)
  assert.equal(app.sheet.getValue(150_000, 0), 'below')
})

test('a series over a gap between two readings leads to the second one', () => {
  for (const [rows, selected, step, result] of [
    [['102', '', '', '', '', '120', '121'], 'A1:A6', 3.6, ['102', '105.6', '109.2', '112.8', '116.4', '120', '121']],
    [['1384220.4', '', '', '1384400.1'], 'A1:A4', 59.9, null],
    [['5', '', '', '9'], 'A1:A3', 1, null],
    [['5', '6', '', '9'], 'A1:A4', 1, null],
    [['5||', '||9'], 'A1:C2', 1, null],
    [['5', '', 'x'], 'A1:A3', 1, null],
  ] as const) {
    const app = appWithRows(...rows)
    app.setSelection(rect(selected))
    const proposed = stepOver(app.sheet, app.range)
    assert.ok(Math.abs(proposed - step) < 1e-6, String(proposed))
    if (proposed === 1) continue
    const last = app.sheet.getValue(app.range.r2, 0)
    app.fillSeries({ rows: false, type: 'linear', step: String(proposed), stop: '' })
    assert.equal(app.sheet.getValue(app.range.r2, 0), last)
    if (result) assert.deepEqual(shown(app, `A1:A${rows.length}`), result)
  }
})

test('rows that a filter hides count neither as a pattern nor on its way', async () => {
  const linear: SeriesOptions = { rows: false, type: 'linear', step: '1', stop: '' }
  const cases: [does: string, selected: string, fill: (app: App) => void, result: string[]][] = [
    [
      'pulled down',
      'B2:B4',
      app => app.fillDrag(rect('B2:B4'), rect('B2:B8'), false),
      ['1', 'x', '2', 'x', 'x', '3', '4'],
    ],
    [
      'pulled up',
      'B7:B8',
      app => app.fillDrag(rect('B7:B8'), rect('B2:B8'), false),
      ['5', 'x', '6', 'x', 'x', '7', '8'],
    ],
    ['a series', 'B2:B8', app => app.fillSeries(linear), ['1', 'x', '2', 'x', 'x', '3', '4']],
    ['up to a value', 'B2', app => app.fillSeries({ ...linear, stop: '3' }), ['1', 'x', '2', 'x', 'x', '3', '8']],
    ['from above', 'B7', app => app.fillDir('down'), ['1', 'x', '2', 'x', 'x', '2', '8']],
    ['from below', 'B4', app => app.fillDir('up'), ['1', 'x', '7', 'x', 'x', '7', '8']],
    ['only hidden ones down', 'B5:B6', app => app.fillDir('down'), ['1', 'x', '2', 'x', 'x', '7', '8']],
    ['only hidden ones up', 'B5:B6', app => app.fillDir('up'), ['1', 'x', '2', 'x', 'x', '7', '8']],
  ]
  for (const [does, selected, fill, result] of cases) {
    const app = appWithRows('Item|No', 'a|1', 'b|x', 'c|2', 'd|x', 'e|x', 'f|7', 'g|8')
    app.sheet.filteredRows.add(2).add(4, 5)
    app.dialogs.confirm = async () => true
    app.setSelection(rect(selected))
    fill(app)
    await app.dialogs.confirm('')
    assert.deepEqual(inputsOf(app, 'B2:B8'), result, does)
  }
})

test('nothing is filled over locked cells', () => {
  const app = appWithRows('1')
  app.wb.setStyle(app.sheet, 0, 0, { locked: false })
  app.sheet.protection = {}
  app.fillDrag(rect('A1'), rect('A1:A3'), false)
  assert.deepEqual(inputsOf(app, 'A1:A3'), ['1', '', ''])
  assert.equal(messagesOf(app).length, 1)
})

test('the cell above is typed as it was typed, or as the value that it has', () => {
  const cases: [above: string, formula: string, value: CellValue][] = [
    ['=1/4', '=1/4', '0.25'],
    ['4006381333931', '4006381333931', '4006381333931'],
    ['3/14/2024', '3/14/2024', '3/14/2024'],
    ['=DATE(2024,3,14)', '=DATE(2024,3,14)', '45365'],
    ['=1=1', '=1=1', 'TRUE'],
    ['', '', ''],
  ]
  for (const [above, formula, value] of cases) {
    const app = appWithRows(above)
    const initials: unknown[] = []
    app.editor.begin = ({ initial } = {}) => initials.push(initial) > 0
    app.copyFromAbove(true)
    app.setSelection(rect('A2'))
    app.copyFromAbove(true)
    app.copyFromAbove(false)
    assert.deepEqual(initials, [formula, value])
  }

  const app = appWithRows('1|=A1+$A$1')
  app.options = { ...app.options, r1c1: true }
  app.editor.begin = ({ initial } = {}) => app.commitEdit({ uid: app.sheet.uid, r: 1, c: 1 }, initial ?? '')
  app.setSelection(rect('B2'))
  app.copyFromAbove(true)
  assert.deepEqual(inputsOf(app, 'B2:B2'), ['=A1+$A$1'])
})

test('drop-down lists, conditional formats and sparklines are filled along; each rule stays one', () => {
  const app = appWithRows('Item|Status|Jan|Feb', 'a|open|1|2', 'b|done|3|4')
  const { sheet } = app
  const areas = (): unknown => [
    sheet.validations.map(({ range }) => range),
    sheet.condFormats.map(({ ranges }) => ranges),
    sheet.sparklines.map(({ r, c, src }) => [r, c, src.r1, src.c1, src.c2]),
  ]
  sheet.validations = [{ type: 'list', source: 'open,done', range: rect('B2:B3') }]
  sheet.condFormats = [{ type: 'iconSet', ranges: [rect('C2:C3')] }]
  sheet.sparklines = [{ r: 1, c: 4, type: 'line', src: rect('C2:D2') } as SparklineRecord]
  const before = areas()
  app.fillDrag(rect('B2:E3'), rect('B2:E8'), false)
  assert.deepEqual(areas(), [[rect('B2:B8')], [[rect('C2:C8')]], [1, 3, 5, 7].map(r => [r, 4, r, 2, 3])])
  app.doUndo()
  assert.deepEqual(areas(), before)
  app.setSelection(rect('C2:C5'))
  app.fillSeries({ rows: false, type: 'linear', step: '1', stop: '' })
  assert.deepEqual(
    sheet.condFormats.map(({ ranges }) => ranges),
    [[rect('C2:C5')]],
  )
  app.setSelection(rect('E2:E4'))
  app.fillDir('down')
  assert.deepEqual(
    sheet.sparklines.map(({ r, src }) => [r, src.r1]),
    [1, 2, 3].map(r => [r, r]),
  )
})
