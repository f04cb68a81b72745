import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Matrix, parseArea } from '../../core/index.ts'
import { Workbook } from '../../index.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { columnValues } from '../filter/column-values.ts'
import { sortedRows } from '../sort/order.ts'
import { areOnlyHeadings, detectHeader, gapBelow, hasLabels, listAt, listBottom, totalsAmong } from './list.ts'

/** A sheet with rows of inputs from A1 on, fields separated by "|"; those in stars are bold. */
function sheetOf(rows: readonly string[]): Sheet {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  for (const [r, row] of rows.entries()) {
    for (const [c, field] of row.split('|').entries()) {
      const input = field.replaceAll('*', '')
      if (input !== '') wb.setInput(sheet, r, c, input)
      if (input !== field) wb.setStyle(sheet, r, c, { bold: true })
    }
  }
  return sheet
}

test('a list has headers when a column says so and none speaks against it', () => {
  const cases: [rows: string[], hasHeaders: boolean][] = [
    [['Item|Price', 'Pen|2'], true],
    [['Pen|2.5', 'Ink|12'], false],
    [['*Name*|*City*', 'Ann|Rome'], true],
    [['Region|2023|2024', 'North|150|170'], true],
    [['City|2015|2020|2025', 'Rome|1400|1850|2050'], true],
    [['Ann|1900|2000|2100', 'Bob|1800|1850|1990'], false],
    [['Ann|2010|2020', 'Bob|1800|1990'], false],
    [['Region|1/1/2024|2/1/2024', 'North|150|170'], true],
    [['Region|1/1/2024|2/1/2024', 'North|2000|900'], true],
    [['Ann|1/1/2024|x', 'Bob|2/1/2024|'], false],
    [['Name|1/1/2024|1/2/2024', 'Ann|7:30|8:00'], true],
    [['Room|8:00|9:00', 'Hall|12|15'], true],
    [['Ann|7:30|8:00', 'Bob|7:00|9:00'], false],
    [['Month|19%|7%', 'Jan|120|35'], true],
    [['Ann|19%|7%', 'Bob|12%|5%'], false],
    [['Interest|3%', 'Loan|9000'], false],
    [['*1*|*2*', '5|7'], true],
    [['Item|Price'], false],
    [['Model|38|40|42|44', 'Coat|1|0|5|3', 'Vest|2|2|0|1'], true],
    [['Coat|25|50|75|100', 'Vest|20|5|10|9'], false],
    [['Room|101|102', 'Mon|Ann|Bob', 'Tue|Cy|Dan'], true],
    [['Pen|5|7', 'Ink|none|8', 'Cup|none|9'], false],
    // Texts over texts: headings differ, leave no column out and don't come again.
    [['Name|Town|E-mail', 'Meyer|Rome|m@a.b', 'Adams|Oslo|a@a.b'], true],
    [['Ann|Rome', 'Bob|rome'], false],
    [['Ann||x', 'Bob|Rome|y'], false],
    [['Ann', 'Bob'], false],
    [['|Mon|Tue', 'Ann|late|off', 'Bob|off|early'], true],
    [['|Mon|Tue', 'Ann|late|off', '|Mon|early'], false],
  ]
  for (const [rows, hasHeaders] of cases) {
    const columns = rows[0]!.split('|').length
    const area = { r1: 0, c1: 0, r2: rows.length - 1, c2: columns - 1 }
    assert.equal(detectHeader(sheetOf(rows), area), hasHeaders, rows.join(' / '))
  }
  // Before the first record all texts are headings.
  const alone: [row: string, areHeadings: boolean][] = [
    ['Item|Price', true],
    ['Name', true],
    ['Pen|5', false],
    ['Pen|=A1', false],
    ['', false],
  ]
  for (const [row, areHeadings] of alone) {
    assert.equal(areOnlyHeadings(sheetOf([row]), { r1: 0, c1: 0, r2: 0, c2: 1 }), areHeadings, row)
  }
  // Records that are selected below others.
  const selected = { r1: 1, c1: 0, r2: 3, c2: 1 }
  assert.equal(detectHeader(sheetOf(['Name|Town', 'Ann|Rome', 'Bob|Oslo', 'Cy|Gent']), selected), false)
})

test('headings above the records and totals below them are no records', () => {
  const cases: [rows: string[], first: number, last: number, merges?: string[]][] = [
    [['Item|Price', 'Pen|2', 'Ink|3', 'Total|=SUM(B2:B3)'], 0, 2],
    [['Item|Price', 'Pen|2', 'Ink|3', '|=B2+B3', '|=AVERAGE(B2:B3)'], 0, 2],
    [['Item|Price', 'Pen|2', 'Ink|3', 'Total|5'], 0, 2],
    [['Item|Price', 'Pen|2', 'Ink|3', 'Total paid|5'], 0, 2],
    // What goes on from the total of a bill, and chapters, where records follow.
    [['Item|Price', 'Pen|2', 'Ink|3', 'Net|=SUM(B2:B3)', 'Tax|=B4/5', 'Gross|=B4+B5'], 0, 2],
    [['Item|Price', 'Pen|2', 'Ink|3', 'Total|=SUM(B2:B3)', 'Prices without VAT', 'Thank you!'], 0, 2],
    [['Item|Price', 'Pen|2', 'Ink|3', 'Sum|=SUM(B2:B3)', 'A head|=B4/D1', 'A day|=B5/D2'], 0, 2],
    [['Item|Price', 'Pen|2', 'Ink|3', 'Sum|=SUM(B2:B3)', 'A head|=B4/7', 'Ink a head|=B3/7'], 0, 2],
    [['Item|Price', 'Pen|2', 'Ink|3', 'Sum|=SUM(B2:B3)', 'Pen, new|=B2*2', 'Ink, new|=B3*2', 'Sum|=SUM(B5:B6)'], 0, 5],
    [['Item|Price', 'Pen|2', 'Ink|3', 'Sum|=SUM(B2:B3)', 'Discount|-1', 'To pay|=SUM(B4:B5)'], 0, 2],
    [['Item|Price', 'Pen|2', 'Ink|3', 'A|=SUM(B2:B3)', 'Cup|4', 'Pot|5', 'B|=SUM(B5:B6)', 'Pan|1'], 0, 7],
    [['Item|Price', 'Pen|2', 'Ink|3', 'A|=SUM(B2:B3)', 'Cup|4', 'B|=SUM(B5:B5)', 'All|=B4+B6'], 0, 4],
    [['Item|Price', 'Pen|2', 'A|=SUBTOTAL(9,B2:B2)', 'Cup|4', 'B|=SUBTOTAL(9,B4:B4)', 'All|=SUBTOTAL(9,B2:B5)'], 0, 3],
    [['Firm|Paid', 'Pen & Co|2', 'Ink Ltd|3', 'Total Gas|1'], 0, 3],
    [['Sales', 'in May', 'Item|Price', 'Pen|2', 'Ink|3'], 2, 4],
    [['Sales', 'Name|Town', 'Ann|Rome', 'Bob|Oslo'], 1, 3],
    [['No|Item', '1|Pen', '=MAX(A$1:A2)+1|Ink', '=MAX(A$1:A3)+1|Cup', '=MAX(A$1:A4)+1|Pot'], 0, 4],
    [['Item|In|Sum', 'Pen|2|=SUM(B$2:B2)', 'Ink|3|=SUM(B$2:B3)'], 0, 2],
    // What all records are measured by, and headings around it.
    [['||Oral|Total', 'Points||20|', 'Last|First||', 'Ann|Adams|15|=C4/C$2', 'Bob|Baker|20|=C5/C$2'], 2, 4],
    [['||Oral|Total', 'Points||20|=C2/C$2', 'Last|First||', 'Ann|A|15|=C4/C$2', 'Bob|B|20|=C5/C$2'], 2, 4],
    [['Item|Net|0.19', 'Pen|2|=B2/C$1', 'Ink|3|=B3/C$1'], 0, 2],
    [['Year|Value|Index', '2020|80|=B2/B$2', '2021|90|=B3/B$2'], 0, 2],
    // Totals and remarks above the names, for lists that grow.
    [['Total|=SUM(B3:B9)', 'Item|Price', 'Pen|2', 'Ink|3'], 1, 3],
    [['Budget|9|Left|=B1-SUM(D3:D4)', 'Day|Who|What|Cost', '1|Ann|Pen|2', '2|Bob|Ink|3'], 1, 3],
    [['Mean||=AVERAGE(C4:C5)', 'Rows||=COUNT(C4:C5)', 'Name|Town|Fee', 'Ann|Rome|2', 'Bob|Oslo|3'], 2, 4],
    [['Opening balance||100', 'Date|Text|Amount', '1/5/2027|Pen|2', '1/6/2027|Ink|3'], 1, 3],
    [['Prices|valid from|1/1/2027|', 'Item|Size|Price|Left', 'Pen|S|2|5', 'Ink|M|3|6'], 1, 3],
    [['Item|2025|2026|', 'Ink|5|6|', 'Pen|none|few|gone', 'Cup|7|8|'], 0, 3],
    [['Budget|500', '*Item*|*Price*', 'Pen|2', 'Ink|3'], 1, 3],
    [['Client|Ann|', 'Town|Rome|', 'Due|14|', 'Item|Qty|Price', 'Pen|1|2', 'Ink|2|3'], 3, 5],
    [['Shop', 'Gate 2', '1234 Rome', 'Phone 5', 'Open', 'at 9', 'Item|Price', 'Pen|2', 'Ink|3'], 6, 8],
    [['VAT|0.19|', 'Off|0.1|', 'Item|Qty|Sum', 'Pen|1|=B4/$B$1', 'Ink|2|=B5/$B$1', 'Cup|2|=B6/$B$1'], 2, 5],
    [['Name|Phone||', 'Ann|51||', 'Bob|52||', 'Cy|none|ill|left', 'Dan|54||'], 0, 4],
    [['Ann|5', 'Bob|none', 'Cy|20', 'Dan|9'], 0, 3],
    [['Ann|Rome|5', 'Bob|Oslo|none', 'Cy|Gent|20'], 0, 2],
    // Units, and names of groups of columns.
    [['Name|Weight|Size', '|kg|cm', 'Ann|60|170', 'Bob|70|180'], 1, 3],
    [['|Plan|Actual', 'Region|Hours|Hours', 'West|5|6', 'East|1|2'], 1, 3],
    [['|Mon|Tue', 'Zoe|ill|ill', 'Max|5|6', 'Ida|1|2'], 0, 3],
    [['Name|Fee|Paid', '|a year|yes/no', 'Ann|20|yes', 'Bob|30|no'], 1, 3],
    [['Name|Fee', 'Ann|free', 'Bob|10', 'Cy|20'], 0, 3],
    // Years name columns beside a blank label; records hold years and amounts like them.
    [['Region|Sales|Sales', '|2023|2024', 'North|150|170', 'South|160|180'], 1, 3],
    [['From|To', '2010|2012', '2001|2002', '2005|2006'], 0, 3],
    [['Budget|Spent', '2000|1950', '1000|900', '3000|2900'], 0, 3],
    [['Note|Paid', '|1998', 'late|720', '|188'], 0, 3],
    [['|Q1||Q2|', 'Name|Plan|Actual|Plan|Actual', 'Ann|1|2|3|4', 'Bob|5|6|7|8'], 1, 3],
    [['Who||Months||All', 'Name|Town|Jan|Feb|Sum', 'Ann|Rome|1|2|3', 'Bob|Oslo|3|4|7'], 1, 3],
    // Weekdays over the days of a plan; the first record may have days, too.
    [['Plan', '||Fri|Mon|Tue', 'Name|Off|1/1/2027|1/4/2027|1/5/2027', 'Ann|2||H|H', 'Bob|0|S||'], 2, 4],
    [['||=TEXT(C2,"ddd")|Mon|Tue', 'Name|Off|1/1/2027|1/4/2027|1/5/2027', 'Ann|2||H|H', 'Bob|0|S||'], 1, 3],
    [['||M|T|W|T|F|S|S|M', 'Name|Off|1|2|3|4|5|6|7|8', 'Ann|1|H|||||||', 'Bob|0||S||||||'], 1, 3],
    [['|Plan|Start|End', 'Roof|1/1/2027|3/1/2027|5/1/2027', 'Wall|||'], 0, 2],
    [['Item|2026|2027|', 'Pen|none|5|new', 'Ink|3|4|old'], 0, 2],
    [['|2026||2027|', 'Name|Plan|Actual|Plan|Actual', 'Ann|1|2|3|4', 'Bob|5|6|7|8'], 1, 3],
    [['Name|Home|', '|Town|Street', 'Ann|Rome|Via 1', 'Bob|Oslo|Gate 2'], 1, 3, ['A1:A2', 'B1:C1']],
    [['Name|Home||', '|Town|Street|', 'Ann|Rome|Via 1|5', 'Bob|Oslo|Gate 2|6'], 1, 3, ['A1:A2', 'B1:C1']],
    [['Roof|Nails|5', '|Tiles|7', 'Wall|Bricks|9'], 0, 2, ['A1:A2']],
    [['Staff|Jan||Feb|', '|Hours|Rate|Hours|Rate', 'Ann|1|2|3|4', 'Bob|5|6|7|8'], 1, 3],
    [['*Last*|*First*|*Contact*|', '*Name*|*Name*|*Phone*|*Mail*', 'Ann|Lee|x|y', 'Bob|Ray|z|w'], 1, 3],
    [['*Ann*|*Rome*', '*Bob*|*Oslo*', '*Cy*|*Rome*'], 0, 2],
    [['Rate|1.25|', 'Item|Net|Gross', 'Pen|2|=B3/B$1', 'Ink|3|=B4/B$1'], 1, 3],
  ]
  for (const [rows, first, last, merges = []] of cases) {
    const sheet = sheetOf(rows)
    sheet.merges = merges.map(text => parseArea(text)!)
    const list = listAt(sheet, rows.length - 2, 0)!
    assert.deepEqual([list.r1, list.r2], [first, last], rows.join(' / '))
  }
})

test('a single name over numbers is the heading of a list, and no record', () => {
  for (const rows of [
    ['|Price', 'Pen|2', 'Ink|3'],
    ['Day|', '1/13/2027|5', '1/12/2027|7'],
  ]) {
    assert.deepEqual(listAt(sheetOf(rows), 1, 0), { r1: 0, c1: 0, r2: 2, c2: 1, hasHeader: true })
  }
})

test('a list is the same from the blank cells beside it', () => {
  const sheet = sheetOf(['', '|Item|Price', '|Pen|2', '|Ink|3', '|Total|=SUM(C3:C4)', ''])
  const list = { r1: 1, c1: 1, r2: 3, c2: 2, hasHeader: true }
  for (const [r, c] of [
    [2, 1],
    [5, 2],
    [0, 1],
    [2, 3],
    [5, 3],
  ] as const) {
    assert.deepEqual(listAt(sheet, r, c), list, `${r} ${c}`)
  }
})

test('entries beside a column with gaps belong to the records of their list, when headings join them', () => {
  const records = ['Pen|2', 'Ink|3', 'Cup|4|x', 'Pot|5', 'Tub|6||late|Ann']
  const cases: [heading: string, r: number, c: number, columns: [first: number, last: number]][] = [
    ['Item|Price|Seen|Remark|Who', 5, 3, [0, 4]],
    ['Item|Price|Seen|Remark|Who', 5, 4, [0, 4]],
    // Without a heading it may be a summary that was written there.
    ['Item|Price|Seen|Remark', 5, 4, [3, 4]],
    ['Item|Price|Seen', 5, 3, [3, 4]],
  ]
  for (const [heading, r, c, columns] of cases) {
    const list = listAt(sheetOf([heading, ...records]), r, c)!
    assert.deepEqual([list.c1, list.c2], columns, `${heading} ${r} ${c}`)
  }
  // Below days, each may have lists with names of their own.
  const days = sheetOf(['Mon|Tue|Wed|Thu', 'Ann|x||', 'Bob|||Who|Hours', 'Cy|||Dan|5', 'Eve|||Fay|7'])
  days.wb.setInput(days, 0, 4, 'Fri')
  assert.deepEqual(listAt(days, 3, 3), { r1: 2, c1: 3, r2: 4, c2: 4, hasHeader: true })
})

test('a title above the blank column between two lists does not make them one', () => {
  const sheet = sheetOf(['||Sales||', 'Name|Amount||Town|Pay', 'a|3||x|9', 'c|1||z|7', 'b|2||y|8'])
  const columns = [0, 1, 3, 4].map(c => {
    const { r1, c1, r2, c2 } = listAt(sheet, 3, c)!
    return [r1, c1, r2, c2]
  })
  const [left, right] = [
    [1, 0, 4, 1],
    [1, 3, 4, 4],
  ]
  assert.deepEqual(columns, [left, left, right, right])
})

test('a total that stands apart leads to its list', () => {
  const sheet = sheetOf(['Item|Price', 'Pen|2', 'Ink|3', '', '|=SUM(B2:B3)', ''])
  for (const r of [1, 4, 5]) assert.deepEqual(listAt(sheet, r, 1), { r1: 0, c1: 0, r2: 2, c2: 1, hasHeader: true })
})

test('what sums up a list beside it is no part of it', () => {
  const cases: [rows: string[], last: number][] = [
    [['Item|Price|Total|=SUM(B2:B4)', 'Pen|2', 'Ink|3', 'Cup|4'], 1],
    [['Item|Price|=SUM(B2:B4)', 'Pen|2', 'Ink|3', 'Cup|4'], 1],
    [['Item|Price', 'Pen|2|Sum|=SUM(B2:B4)', 'Ink|3|Mean|=AVERAGE(B2:B4)', 'Cup|4'], 1],
    [['Item|Price|Note', 'Pen|2', 'Ink|3', 'Cup|4'], 2],
    [['Item|Price|Sum', 'Pen|2|=SUM(B$2:B2)', 'Ink|3|=SUM(B$2:B3)', 'Cup|4|=SUM(B$2:B4)'], 2],
    [['Item|Price|Share', 'Pen|2|=B2/SUM(B2:B4)', 'Ink|3|', 'Cup|4|'], 2],
    [['Item|Price', 'Pen|2|Ink|=SUMIF(A:A,C2,B:B)', 'Ink|3', 'Cup|4'], 1],
    // Checks of a single record go with it, and so do remarks beside them.
    [['Item|Price', 'Pen|2|=SUMIF(A:A,A2,B:B)', 'Ink|3', 'Cup|4'], 2],
    [['Item|Price', 'Pen|2|ask|=SUMIF(A$2:A$4,A2,B$2:B$4)', 'Ink|3', 'Cup|4'], 3],
    [['Item|Price', 'Pen|2|ask|=SUMIF(A2:A4,A2,B2:B4)', 'Ink|3', 'Cup|4'], 2],
  ]
  for (const [rows, last] of cases) assert.equal(listAt(sheetOf(rows), 2, 0)?.c2, last, rows.join(' / '))
})

test('cells that are merged in each record belong to the list', () => {
  const sheet = sheetOf(['Item|Description||Price', 'Pen|Blue||2', 'Ink|Black||3', 'Cup|||4'])
  sheet.merges = [0, 1, 2, 3].map(r => ({ r1: r, c1: 1, r2: r, c2: 2 }))
  for (const c of [0, 1, 3]) assert.deepEqual(listAt(sheet, 2, c), { r1: 0, c1: 0, r2: 3, c2: 3, hasHeader: true })
  // A wide title doesn't make a list wider.
  sheet.merges = [{ r1: 0, c1: 1, r2: 0, c2: 2 }]
  assert.equal(listAt(sheet, 2, 0)?.c2, 1)
})

test('a blank row ends a list, and it is known whether records follow', () => {
  const list = ['Item|Price', 'Pen|2', 'Ink|3', '']
  const cases: [below: string[], gap: number | null][] = [
    [['Cup|4', 'Pot|5'], 3],
    [['', 'Cup|4'], 3],
    [['Total|=SUM(B2:B3)'], null],
    [['Items|=COUNTA(A2:A3)'], null],
    [['Name|Age', 'Ann|30'], null],
    [['Prices without tax'], null],
    [[], null],
  ]
  for (const [below, gap] of cases) {
    const sheet = sheetOf([...list, ...below])
    assert.equal(gapBelow(sheet, listAt(sheet, 1, 0)!), gap, below.join(' / '))
  }
  const layers = ['Layer|Material|From|To|mm', 'Skin|Glass|0|1|50', 'Core|Foam|0|1|', '']
  const wide: [below: string, gap: number | null][] = [
    ['Edge|Glass|0|1|20', 3],
    ['Edge|Glass|0', 3],
    // The title of the next list, and other data beside a blank column.
    ['Airfoil|Round', null],
    ['||0|1|20|30|40', null],
  ]
  for (const [below, gap] of wide) {
    const sheet = sheetOf([...layers, below, 'Layer|Material|From|To|mm'])
    assert.equal(gapBelow(sheet, { r1: 0, c1: 0, r2: 2, c2: 6 }), gap, below)
  }
})

test('a first column of labels is known', () => {
  const cases: [rows: string[], isNamed: boolean][] = [
    [['Item|Jan|Feb', 'Pen|1|2', 'Ink|3|4'], true],
    [['Jan|Feb', '1|2'], false],
    [['Year|Q1|Q2', '2024|1|2', '2025|3|4'], true],
    [['Name|Mon|Tue', 'Ann|7:30|8:00'], true],
    [['From|To', '7:30|8:00'], false],
    [['a|b', 'c|d'], false],
  ]
  for (const [rows, isNamed] of cases) {
    const area = { r1: 0, c1: 0, r2: rows.length - 1, c2: rows[0]!.split('|').length - 1 }
    assert.equal(hasLabels(sheetOf(rows), area), isNamed, rows.join(' / '))
  }
})

test('totals among records are found, and nothing else that reads several of them', () => {
  const cases: [rows: string[], totals: number[]][] = [
    [
      ['a|1', 'b|2', 'A|=SUM(B1:B2)', 'c|3', 'C|=SUM(B4:B4)', 'd|5', 'D|=B6'],
      [2, 4, 6],
    ],
    [
      ['A|=SUBTOTAL(9,B2:B3)', 'a|1', 'b|2', 'C|=ROUND(SUM(B5:B6),2)', 'c|3', 'd|4'],
      [0, 3],
    ],
    [
      ['a|1', 'A|=SUM(B1:B1)', 'b|2', 'B|=SUM(B3:B3)'],
      [1, 3],
    ],
    [['a|1', 'b|2', 'fee|=SUM(B1:B2)/10', 'rest|=100-SUM(B1:B3)', 'c|3'], []],
    [['1|a', '=MAX(A$1:A1)+1|b', '=MAX(A$1:A2)+1|c', 'x|d'], []],
    [['1|=SUM(A$1:A1)', '2|=SUM(A$1:A2)', '3|=SUM(A$1:A3)'], []],
    [['1|=A1', '2|=A1+A2', '3|=B2+A3', '4|=B3+A4'], []],
  ]
  for (const [rows, totals] of cases) {
    assert.deepEqual(totalsAmong(sheetOf(rows), { r1: 0, c1: 0, r2: rows.length - 1, c2: 1 }), totals, rows.join(' / '))
  }
})

test('a list grows with its records, not over a total', () => {
  const sheet = sheetOf(['Item|Price', 'Pen|2', 'Ink|3', 'Cup|4', 'Total|=SUM(Prices)'])
  sheet.wb.defineName('Prices', '=$B$2:$B$4')
  assert.equal(listBottom(sheet, { r1: 0, c1: 0, r2: 2, c2: 1 }), 3)
  assert.equal(listBottom(sheet, { r1: 0, c1: 0, r2: 4, c2: 1 }), 4)
})

test('commands, formulas and filters put words in one order', () => {
  const goods = 'Äpfel Birnen Butter Käse Nüsse Öl Orangen Pfirsich Übersee-Tee Wein Zander'.split(' ')
  const sheet = sheetOf(['Goods|Price', ...goods.map((name, i) => `${name}|${i}`).toSorted()])
  const { wb } = sheet
  const rows = goods.map((_, i) => i + 1)
  const sorted = sortedRows(sheet, rows, [{ col: 0 }], false)
  assert.deepEqual(
    sorted.map(r => sheet.getValue(r, 0)),
    goods,
  )
  const list = { r1: 0, c1: 0, r2: goods.length, c2: 1 }
  wb.batch(() =>
    sorted
      .map(r => sheet.getValue(r, 1))
      .forEach((price, i) => {
        wb.setValue(sheet, i + 1, 0, goods[i]!)
        wb.setValue(sheet, i + 1, 1, price)
      }),
  )
  const valueFor = (formula: string): unknown => {
    const { result } = wb.setInput(sheet, 0, 5, formula)
    return result instanceof Matrix ? result.flat() : result
  }
  assert.deepEqual(
    goods.map(name => valueFor(`=VLOOKUP("${name}",A2:B12,2)`)),
    goods.map((_, i) => i),
  )
  const shuffled = goods.toSorted().toReversed()
  wb.batch(() => shuffled.forEach((name, i) => void wb.setValue(sheet, i + 1, 0, name)))
  assert.deepEqual(valueFor('=SORT(A2:A12)'), goods)
  assert.deepEqual(valueFor('=SORTBY(A2:A12,A2:A12,-1)'), goods.toReversed())
  assert.deepEqual(valueFor('=TAKE(GROUPBY(A2:A12,B2:B12,SUM,0,0),,1)'), goods)
  assert.deepEqual(valueFor('=COUNTIF(A2:A12,"<Orangen")'), 6)
  assert.deepEqual(valueFor('=AND("Öl"<"Orangen","Öl">"OK","Ol"<>"Öl")'), true)
  assert.deepEqual(columnValues(sheet, { ...list, criteria: {} }, 0).texts, goods)
})
