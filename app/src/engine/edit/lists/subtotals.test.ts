import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { Chart } from '../../drawing/records.ts'
import { formatValue } from '../../format/index.ts'
import { Workbook } from '../../index.ts'
import type { SheetRef } from '../../types.ts'
import { currentRegion } from '../../workbook/region.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { refilter } from '../filter/refilter.ts'
import { addSubtotals, type FunctionKey, removeSubtotals, subtotalsHoldMore } from './subtotals.ts'

const sheetOf = (...rows: string[]): Sheet => {
  const [sheet] = new Workbook().sheets
  for (const [r, row] of rows.entries()) {
    for (const [c, input] of row.split('|').entries()) if (input) sheet!.wb.setInput(sheet!, r, c, input)
  }
  return sheet!
}
/** The rows of a sheet as "level: inputs". */
const rowsOf = (sheet: Sheet): string[] =>
  Array.from({ length: sheet.usedBounds().r2 + 1 }, (_, r) => {
    const inputs = Array.from({ length: sheet.usedBounds().c2 + 1 }, (_, c) => sheet.getCell(r, c)?.input ?? '')
    return `${sheet.rowLevels.get(r) ?? 0}: ${inputs.join('|')}`
  })
function add(sheet: Sheet, by: number, fn: FunctionKey = 'sum', replace = true): void {
  const columns = [sheet.usedBounds().c2]
  sheet.wb.batch(() => addSubtotals(sheet, currentRegion(sheet, 1, 0)!, { by, fn, columns, replace }))
}

const LIST = ['Town|Job|Amount', 'Gent|a|1', 'Gent|b|2', 'Ilion|b|4']

test('groups get subtotals above the total of the list, which leaves them out from then on', () => {
  const sheet = sheetOf('Jobs', ...LIST, 'Total||=SUM(C3:C5)')
  const once = [
    '0: Jobs||',
    '0: Town|Job|Amount',
    '2: Gent|a|1',
    '2: Gent|b|2',
    '1: Gent Total||=SUBTOTAL(9,C3:C4)',
    '2: Ilion|b|4',
    '1: Ilion Total||=SUBTOTAL(9,C6:C6)',
    '0: Grand Total||=SUBTOTAL(9,C3:C7)',
    '0: Total||=AGGREGATE(9,0,C3:C6)',
  ]
  add(sheet, 0)
  assert.deepEqual(rowsOf(sheet), once)
  assert.deepEqual([sheet.getValue(7, 2), sheet.getValue(8, 2)], [7, 7])
  add(sheet, 0)
  assert.deepEqual(rowsOf(sheet), once)
  removeSubtotals(sheet, currentRegion(sheet, 1, 0)!)
  assert.deepEqual(
    rowsOf(sheet).slice(1),
    [...LIST, 'Total||=AGGREGATE(9,0,C3:C5)'].map(row => `0: ${row}`),
  )
})

test('groups that a filter hides have their subtotals hidden with them, also when it is applied again', () => {
  const sheet = sheetOf('Month|Firm|Paid', 'Mar|Acme|1', 'Mar|Zeta|2', 'Apr|Zeta|4', 'May|Zeta|8', 'May|Acme|16')
  const filter = { r1: 0, c1: 0, r2: 5, c2: 2, criteria: { 1: { values: ['Acme'], blanks: false } } }
  sheet.filter = filter
  refilter(sheet)
  add(sheet, 0)
  const shown = (): unknown[] =>
    [1, 2, 3, 4, 5, 6, 7, 8, 9]
      .filter(r => !sheet.isRowFiltered(r))
      .map(r => `${sheet.getValue(r, 0)} ${sheet.getValue(r, 2)}`)
  const rows = ['Mar 1', 'Mar Total 1', 'May 16', 'May Total 16', 'Grand Total 17']
  assert.deepEqual(shown(), rows)
  refilter(sheet)
  assert.deepEqual(shown(), rows)
  filter.criteria[1].values = ['Zeta']
  refilter(sheet)
  assert.deepEqual(shown(), ['Mar 2', 'Mar Total 2', 'Apr 4', 'Apr Total 4', 'May 8', 'May Total 8', 'Grand Total 14'])
  // The total of the last group stands below the records.
  sheet.filter = { ...filter, criteria: { 0: { values: ['Apr'] } } }
  refilter(sheet)
  assert.deepEqual(shown(), ['Apr 4', 'Apr Total 4', 'Grand Total 4'])
})

test('a total below a blank row counts nothing twice, and data beside a subtotal is noticed', () => {
  const sheet = sheetOf(...LIST, '', 'Total||=SUM(C2:C4)')
  add(sheet, 0)
  assert.equal(sheet.getValue(8, 2), 7)
  const area = currentRegion(sheet, 1, 0)!
  assert.equal(subtotalsHoldMore(sheet, area), false)
  sheet.wb.setInput(sheet, 3, 8, 'mine')
  assert.equal(subtotalsHoldMore(sheet, area), true)
})

test('without replacing, groups lie within groups, and each function has one grand total', () => {
  const sheet = sheetOf(...LIST)
  add(sheet, 0)
  add(sheet, 1, 'sum', false)
  add(sheet, 0, 'count', false)
  assert.deepEqual(rowsOf(sheet), [
    '0: Town|Job|Amount',
    '4: Gent|a|1',
    '3: Gent Count||=SUBTOTAL(3,C2:C2)',
    '2: |a Total|=SUBTOTAL(9,C2:C2)',
    '4: Gent|b|2',
    '3: Gent Count||=SUBTOTAL(3,C5:C5)',
    '2: |b Total|=SUBTOTAL(9,C5:C5)',
    '1: Gent Total||=SUBTOTAL(9,C2:C5)',
    '4: Ilion|b|4',
    '3: Ilion Count||=SUBTOTAL(3,C9:C9)',
    '2: |b Total|=SUBTOTAL(9,C9:C9)',
    '1: Ilion Total||=SUBTOTAL(9,C9:C9)',
    '0: Grand Count||=SUBTOTAL(3,C2:C12)',
    '0: Grand Total||=SUBTOTAL(9,C2:C12)',
  ])
  removeSubtotals(sheet, currentRegion(sheet, 1, 0)!)
  assert.deepEqual(
    rowsOf(sheet),
    LIST.map(row => `0: ${row}`),
  )
})

test('records that number themselves stay, and names are no formulas', () => {
  const sheet = sheetOf(
    'No|Team|Points',
    '=SUBTOTAL(3,$B$2:B2)|x|1',
    '=SUBTOTAL(3,$B$2:B3)|x|2',
    '=SUBTOTAL(3,$B$2:B4)|y|3',
  )
  sheet.wb.setValue(sheet, 3, 1, '=SUM(')
  add(sheet, 1)
  assert.equal(sheet.getValue(5, 1), '=SUM( Total')
  assert.equal(sheet.getValue(6, 2), 6)
  removeSubtotals(sheet, currentRegion(sheet, 1, 0)!)
  assert.deepEqual(
    [1, 2, 3].map(r => sheet.getValue(r, 0)),
    [1, 2, 3],
  )
})

test('letter case and blanks around names part no groups', () => {
  const sheet = sheetOf('Town|Amount', 'Ulm |1', 'ulm|2', 'Ulm|3', 'Bern|4')
  addSubtotals(sheet, currentRegion(sheet, 1, 0)!, { by: 0, fn: 'sum', columns: [1], replace: true })
  assert.deepEqual(
    [4, 6, 7].map(r => [sheet.getValue(r, 0), sheet.getCell(r, 1)?.input]),
    [
      ['Ulm Total', '=SUBTOTAL(9,B2:B4)'],
      ['Bern Total', '=SUBTOTAL(9,B6:B6)'],
      ['Grand Total', '=SUBTOTAL(9,B2:B7)'],
    ],
  )
})

test('subtotals of hours go on past 24, and counts are plain numbers', () => {
  for (const [fn, shown] of [
    ['sum', ['29:45', '57:45']],
    ['count', ['3', '6']],
  ] as const) {
    const hours = ['9:45', '10:00', '10:00', '9:00', '9:30', '9:30']
    const sheet = sheetOf('Name|Hours', ...hours.map((time, i) => `${i < 3 ? 'Anna' : 'Bert'}|${time}`))
    addSubtotals(sheet, currentRegion(sheet, 1, 0)!, { by: 0, fn, columns: [1], replace: true })
    const texts = [4, 9].map(r => formatValue(sheet.getValue(r, 1), sheet.getStyle(r, 1).numFmt).text)
    assert.deepEqual(texts, shown)
  }
})

test('what reads the records goes on reading them alone, and again as before without subtotals', () => {
  const sheet = sheetOf(
    'City|Amt|Share|So far',
    'a|1|=B2/SUM(B$2:B$5)|=SUM(B$2:B2)',
    'a|2|=B3/SUM(B$2:B$5)|=SUM(B$2:B3)',
    'b|4|=B4/SUM(B$2:B$5)|=SUM(B$2:B4)',
    'b|8|=B5/SUM(B$2:B$5)|=SUM(B$2:B5)',
  )
  const { wb } = sheet
  const other = wb.addSheet('Other')
  wb.defineName('Amounts', '=Sheet1!$B$2:$B$5')
  const formulas: [formula: string, value: number][] = [
    ['=SUM(Sheet1!B2:B5)', 15],
    ['=SUM(Sheet1!B:B)', 15],
    ['=AVERAGE(Amounts)', 3.75],
    ['=MAX(Sheet1!B2:B5)-1', 7],
    ['=SMALL(Sheet1!B2:B5,4)', 8],
    ['=COUNTA(Sheet1!A2:A5)', 4],
    ['=SUMIF(Sheet1!A2:A5,"a",Sheet1!B2:B5)', 3],
    ['=RANK(1,Sheet1!B2:B5)', 4],
  ]
  // A list that it spills has the totals in it, though not at its beginning.
  wb.setInput(other, 0, 2, '=FILTER(Sheet1!B2:B5,Sheet1!B2:B5>0)')
  for (const [r, [formula]] of formulas.entries()) wb.setInput(other, r, 0, formula)
  wb.setInput(other, 9, 0, '=SUBTOTAL(9,A1:A3)')
  const column = { r1: 1, c1: 1, r2: 4, c2: 1 }
  sheet.condFormats = [{ type: 'formula', ranges: [column], formula: '=B2=MAX(B$2:B$5)' }]
  sheet.validations = [{ type: 'custom', range: column, formula: '=SUM(B$2:B2)<=99' }]
  const values = (): unknown[] => formulas.map((_, r) => other.getValue(r, 0))
  const records = (): unknown[] => [1, 2, 3, 4, 5].map(r => [sheet.getValue(r, 2), sheet.getValue(r, 3)])
  const before = [rowsOf(sheet), records()]
  const list = wb.batch(() =>
    addSubtotals(sheet, { r1: 0, c1: 0, r2: 4, c2: 3 }, { by: 0, fn: 'sum', columns: [1], replace: true }),
  )
  assert.deepEqual(values(), [...formulas.slice(0, -1).map(([, value]) => value), 5])
  assert.deepEqual(
    list.misled().map(({ r, c }) => [r, c]),
    [
      [0, 2],
      [formulas.length - 1, 0],
    ],
  )
  assert.equal(other.getValue(9, 0), 33.75)
  assert.equal(sheet.condFormats[0]!.formula, '=B2=AGGREGATE(4,0,B$2:B$6)')
  assert.deepEqual(
    sheet.validations.map(({ formula }) => formula),
    ['=AGGREGATE(9,0,B$2:B2)<=99', '=AGGREGATE(9,0,B$2:B5)<=99'],
  )
  assert.deepEqual(records(), [
    [1 / 15, 1],
    [2 / 15, 3],
    [null, null],
    [4 / 15, 7],
    [8 / 15, 15],
  ])
  wb.batch(() => removeSubtotals(sheet, currentRegion(sheet, 1, 0)!))
  assert.deepEqual([rowsOf(sheet), records()], before)
  assert.deepEqual([sheet.validations.map(({ range }) => range), sheet.condFormats[0]!.ranges], [[column], [column]])
})

test('all subtotals go again, also where shares of the whole name a group of a single record', () => {
  const rows = [
    'Team|Points|Share',
    ...['x', 'y', 'z', 'z'].map((team, i) => `${team}|${i + 1}|=B${i + 2}/SUM(B$2:B$5)`),
  ]
  const sheet = sheetOf(...rows)
  const { wb } = sheet
  wb.batch(() => addSubtotals(sheet, currentRegion(sheet, 1, 0)!, { by: 0, fn: 'sum', columns: [1], replace: true }))
  assert.equal(sheet.getCell(1, 2)?.input, '=B2/SUM(B$2:B$2,B$4:B$4,B$6:B$7)')
  wb.batch(() => removeSubtotals(sheet, currentRegion(sheet, 1, 0)!))
  assert.deepEqual(
    rowsOf(sheet),
    rows.map(row => `0: ${row}`),
  )
})

test('charts of the records show no subtotals', () => {
  const sheet = sheetOf('City|Amt', 'a|1', 'a|2', 'b|4', 'b|8')
  const column = (c: number): SheetRef => ({ r1: 1, c1: c, r2: 4, c2: c })
  const anchor = { r: 0, c: 4, dx: 0, dy: 0 }
  const shown = Object.assign(Object.create(null) as Chart, { anchor, series: [{ cat: column(0), val: column(1) }] })
  sheet.charts = [shown]
  const { wb } = sheet
  const rows = (): unknown =>
    sheet.charts[0]!.series.map(({ val }) => val!.cells?.map(([r]) => r) ?? [val!.r1, val!.r2])
  wb.batch(() => addSubtotals(sheet, currentRegion(sheet, 1, 0)!, { by: 0, fn: 'sum', columns: [1], replace: true }))
  assert.deepEqual(rows(), [[1, 2, 4, 5]])
  wb.batch(() => removeSubtotals(sheet, currentRegion(sheet, 1, 0)!))
  assert.deepEqual(rows(), [[1, 4]])
})

test('rules stay with the records, counts are plain numbers, and totals of the list count nowhere twice', () => {
  const sheet = sheetOf('City|Due|Amt', 'a|1/5/2027|$1', 'a|1/6/2027|$2', 'Sum of a||=SUM(C2:C3)', 'b|1/7/2027|$4')
  const { wb } = sheet
  sheet.condFormats = [{ type: 'dataBar', ranges: [{ r1: 1, c1: 2, r2: 4, c2: 2 }] }]
  addSubtotals(sheet, currentRegion(sheet, 1, 0)!, { by: 0, fn: 'count', columns: [1, 2], replace: true })
  wb.recalc()
  assert.deepEqual(rowsOf(sheet).slice(3), [
    '1: a Count|=SUBTOTAL(3,B2:B3)|=SUBTOTAL(3,C2:C3)',
    '1: Sum of a||=SUM(C2:C3)',
    '2: b|1/7/2027|$4',
    '1: b Count|=SUBTOTAL(3,B6:B6)|=SUBTOTAL(3,C6:C6)',
    '0: Grand Count|=SUBTOTAL(3,B2:B4,B6:B7)|=SUBTOTAL(3,C2:C4,C6:C7)',
  ])
  const shown = (r: number): string[] =>
    [1, 2].map(c => formatValue(sheet.getValue(r, c), sheet.getStyle(r, c).numFmt).text)
  assert.deepEqual(
    [shown(3), shown(7)],
    [
      ['2', '2'],
      ['3', '3'],
    ],
  )
  assert.deepEqual(
    sheet.condFormats[0]!.ranges.map(({ r1, r2 }) => [r1, r2]),
    [
      [1, 2],
      [4, 5],
    ],
  )
})

test('a rule that begins with the second record compares each with the one above it, also below a group of one', () => {
  const sheet = sheetOf('Town|Amount', 'Gent|1', 'Ilion|2', 'Ilion|3', 'Troy|4')
  sheet.condFormats.push({ type: 'formula', ranges: [{ r1: 2, c1: 0, r2: 4, c2: 1 }], formula: '=$B3<$B2' })
  add(sheet, 0)
  assert.equal(sheet.condFormats[0]!.formula, '=$B4<$B3')
  sheet.wb.batch(() => removeSubtotals(sheet, currentRegion(sheet, 1, 0)!))
  assert.equal(sheet.condFormats[0]!.formula, '=$B3<$B2')
})
