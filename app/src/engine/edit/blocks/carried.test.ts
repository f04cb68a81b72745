// What is copied into another workbook arrives as within its own, and reads nothing there but what came along.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { parseArea } from '../../core/index.ts'
import { areaAt } from '../../core/rects.ts'
import type { Chart } from '../../drawing/records.ts'
import { objectsOf } from '../../drawing/shape/order.ts'
import { Workbook } from '../../index.ts'
import type { Rect } from '../../types.ts'
import { atOnce } from '../../workbook/record.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { takingUpFormulas } from './arrived-formulas.ts'
import { bringTo, type Carried, carriedText, carryDrawings, Departure, unpack, withShownValues } from './carried.ts'
import { pasteInto, readBlock, sizeOf } from './paste.ts'

const area = (text: string): Rect => parseArea(text)!

function bookWith(cells: { readonly [address: string]: string }, name = 'Sheet1'): Sheet {
  const wb = new Workbook()
  const [sheet] = wb.sheets as [Sheet]
  if (name !== sheet.name) wb.renameSheet(sheet, name)
  for (const [address, text] of Object.entries(cells)) wb.setInput(sheet, area(address).r1, area(address).c1, text)
  return sheet
}
const inputs = (sheet: Sheet, text: string): string => {
  const { r1, c1, r2, c2 } = area(text)
  const rows: string[] = []
  for (let r = r1; r <= r2; r++) {
    rows.push(Array.from({ length: c2 - c1 + 1 }, (_, i) => sheet.getCell(r, c1 + i)?.input ?? '').join(' '))
  }
  return rows.join('/')
}
const sent = (carried: Carried): Carried => atOnce(unpack([...carriedText(carried)].join('')))!
function carriedFrom(from: Sheet, copied: string): Carried {
  const departure = new Departure(readBlock(from, area(copied)), area(copied), { areRows: false, areCols: false })
  return sent(atOnce(departure.pack()))
}
function paste(from: Sheet, copied: string, to: Sheet, at: string): Carried {
  const carried = carriedFrom(from, copied)
  const { r1: r, c1: c } = area(at)
  const { rows, cols } = sizeOf(carried.range!, false)
  const range = bringTo(carried.sheet, carried.range!, { r, c })
  pasteInto(readBlock(carried.sheet, range), to, areaAt({ r, c }, rows, cols), 'all')
  to.wb.recalc()
  return carried
}

interface Case {
  cells: { readonly [address: string]: string }
  also?: (sheet: Sheet) => void
  copied: string
  at?: string
  /** Where they are then, and what is in them. */
  result: readonly [area: string, inputs: string]
  valued?: number
}
const cases: { readonly [what: string]: Case } = {
  'exact values, and texts as they were typed': {
    cells: { A1: '12.345', B1: '1.10', C1: "'007", D1: '10:30:45', E1: '#N/A' },
    copied: 'A1:E1',
    result: ['B7:F7', "12.345 1.10 '007 10:30:45 #N/A"],
  },
  'formulas that read copied cells, fixed references too': {
    cells: { A1: '5', B1: '2', A2: '=A1*$B$1', B2: '=SUM(Offer!A1:B1)' },
    copied: 'A1:B2',
    at: 'D11',
    result: ['D11:E12', '5 2/=D11*$E$11 =SUM(D11:E11)'],
  },
  'the values of formulas that read others, also by a name or an address in a text': {
    cells: { A1: '5', A2: '7', B1: '=A1*2', B2: '=Rate*A1', B3: '=INDIRECT("A2")', B4: '=Prices!A1' },
    also({ wb }) {
      wb.defineName('Rate', '=Offer!$A$2')
      wb.setInput(wb.addSheet('Prices'), 0, 0, '99')
    },
    copied: 'A1:B4',
    at: 'A1',
    result: ['A1:B4', '5 =A1*2/7 =$A$2*A1/ 7/ 99'],
    valued: 2,
  },
  'an array over another one that becomes values': {
    cells: { A1: '=SEQUENCE(2)*Z1', B1: '=SUM(A1#)', Z1: '3' },
    copied: 'A1:B2',
    at: 'C5',
    result: ['C5:D6', '3 =SUM(C5:C6)/6 '],
    valued: 1,
  },
  'arrays, whole or as values': {
    cells: { A1: '=SEQUENCE(2)', B1: '=SEQUENCE(2)*Z1', Z1: '3' },
    copied: 'A1:B2',
    result: ['B7:C8', '=SEQUENCE(2) 3/ 6'],
    valued: 1,
  },
  'tables with the formulas that name them': {
    cells: { A1: 'n', B1: 'm', A2: '2', A3: '4' },
    also(sheet) {
      sheet.wb.addTable(sheet, area('A1:B3')).name = 'Sales'
      for (const r of [1, 2]) sheet.wb.setInput(sheet, r, 1, '=[@n]*3')
      sheet.wb.setInput(sheet, 0, 2, '=SUM(Sales[m])')
    },
    copied: 'A1:C3',
    at: 'B2',
    result: ['B2:D4', 'n m =SUM(Sales[m])/2 =[@n]*3 /4 =[@n]*3 '],
  },
  'records without their table, which read the cells beside them': {
    cells: { A1: 'n', B1: 'm', C1: 'o', A2: '2', A3: '6' },
    also(sheet) {
      sheet.wb.addTable(sheet, area('A1:C3')).name = 'Sales'
      for (const r of [1, 2]) sheet.wb.setInput(sheet, r, 1, '=[@n]*3')
      for (const r of [1, 2]) sheet.wb.setInput(sheet, r, 2, '=[@m]/SUM([m])')
    },
    copied: 'A2:C3',
    result: ['B7:D8', '2 =B7*3 0.25/6 =B8*3 0.75'],
    valued: 2,
  },
  'no secret formulas': {
    cells: { A1: '3', B1: '=A1*1.75' },
    also(sheet) {
      sheet.wb.setStyle(sheet, 0, 1, { hidden: true })
      sheet.protection = {}
    },
    copied: 'A1:B1',
    result: ['B7:C7', '3 5.25'],
  },
}

for (const [what, { cells, also, copied, at = 'B7', result, valued = 0 }] of Object.entries(cases)) {
  test(`another workbook gets ${what}`, () => {
    const from = bookWith(cells, 'Offer')
    also?.(from)
    // Cells, sheets and names of the same name must not be taken for those that stay behind.
    const to = bookWith({ A2: '1000', Z1: '1000' }, 'Prices')
    to.wb.defineName('Rate', '=1000')
    const carried = paste(from, copied, to, at)
    assert.equal(inputs(to, result[0]), result[1])
    assert.equal(carried.valued, valued)
  })
}

test('records from a copy of the workbook calculate as the list does that they come into', () => {
  /** Fees with the rank among siblings and the price of a lesson. */
  const school = (names: string): Sheet => {
    const sheet = bookWith({ A1: 'Family', B1: 'Child', C1: 'Fee', D1: 'Owed' }, 'Pupils')
    const { wb } = sheet
    wb.setInput(wb.addSheet('Prices'), 0, 0, '400')
    const last = names.length + 1
    for (const [i, name] of [...names].entries()) {
      const row = i + 2
      const inputs = [name, `=COUNTIF($A$2:$A$${last},A${row})`, `=Prices!$A$1/B${row}`, '=Prices!A1']
      for (const [c, input] of inputs.entries()) wb.setInput(sheet, i + 1, c, input)
    }
    return sheet
  }
  for (const isTable of [false, true]) {
    const [from, to] = [school('abcab'), school('abc')]
    if (isTable) to.wb.addTable(to, area('A1:D5'))
    to.wb.setInput(to.wb.getSheet('Prices')!, 0, 0, '500')
    const carried = paste(from, 'A5:D5', to, 'A5')
    assert.equal(inputs(to, 'A5:D5'), 'a 2 200 400')
    // The last column reads another cell in each row: those are not the prices of here.
    assert.equal(takingUpFormulas(carried, to, area('A5:D5'))(), 2)
    assert.equal(inputs(to, 'A5:D5'), 'a =COUNTIF($A$2:$A$4,A5) =Prices!$A$1/B5 400')
    // The whole list of the other copy over the one here.
    const finish = takingUpFormulas(carriedFrom(from, 'A1:D6'), to, area('A1:D6'))
    paste(from, 'A1:D6', to, 'A1')
    assert.equal(finish(), 5)
    const formulas = [2, 3, 4, 5, 6].map(row => `=COUNTIF($A$2:$A$6,A${row}) =Prices!$A$1/B${row}`)
    assert.equal(inputs(to, 'B2:C6'), formulas.join('/'))
  }
})

test('all photos arrive, in rows that are high enough for them', () => {
  const from = bookWith({ A1: 'Dent', A2: 'Scratch', A3: 'None' })
  for (const r of [0, 1]) {
    from.rowHeights.set(r, 50)
    const photo = { id: `p${r}`, name: `Photo ${r}`, kind: 'pic', src: 'data:,', anchor: { r, c: 1, dx: 0, dy: 0 } }
    from.objects.push({ ...photo, w: 60, h: 40 } as (typeof from.objects)[number])
  }
  const to = bookWith({})
  paste(from, 'A1:B2', to, 'A4')
  assert.deepEqual(
    objectsOf(to).map(({ name, anchor, h }) => [name, anchor.r, h]),
    [
      ['Photo 0', 3, 40],
      ['Photo 1', 4, 40],
    ],
  )
  assert.deepEqual([to.rowHeight(3), to.rowHeight(4), to.rowHeight(5)], [50, 50, to.defaultRowH])
})

test('results that are copied alone arrive, also in a column that calculates in the same way', () => {
  /** Two years beside each other: what they read, doubled, and the sums of another sheet. */
  const years = (first: number): Sheet => {
    const sheet = bookWith({})
    const sums = sheet.wb.addSheet('Sums')
    for (const r of [0, 1, 2]) {
      const row = r + 1
      const inputs = [`${first + r}`, '7', `=A${row}*2`, `=B${row}*2`, `=Sums!A${row}`, `=Sums!B${row}`]
      for (const [c, input] of inputs.entries()) sheet.wb.setInput(sheet, r, c, input)
      sheet.wb.setInput(sums, r, 0, `${first * 3}`)
    }
    return sheet
  }
  for (const [copied, at, result] of [
    ['C1:C3', 'D1:D3', '200/202/204'],
    ['E1:E3', 'F1:F3', '300/300/300'],
  ] as const) {
    const to = years(1)
    const finish = takingUpFormulas(carriedFrom(years(100), copied), to, area(at))
    paste(years(100), copied, to, at.slice(0, 2))
    assert.deepEqual([finish(), inputs(to, at)], [0, result])
  }
})

test('values are those that showed when they were copied, also of formulas that come to others elsewhere', () => {
  const from = bookWith({
    B2: '=ROW()',
    B3: '=RAND()',
    B4: '=B3*2',
    B5: '="No. "&ROW()',
    B6: '=SEQUENCE(8-ROW())',
    B8: '7',
  })
  const shown = Array.from({ length: 7 }, (_, i) => from.getValue(1 + i, 1))
  const carried = carriedFrom(from, 'B2:B8')
  const range = bringTo(carried.sheet, carried.range!, { r: 9, c: 3 })
  const to = bookWith({})
  pasteInto(withShownValues(readBlock(carried.sheet, range), carried), to, area('D10:D16'), 'values')
  assert.deepEqual(
    shown.map((_, i) => to.getValue(9 + i, 3)),
    shown,
  )
})

test('the whole list of a copy of the workbook goes on from the records that it comes below', () => {
  /** Spending with the balance up to each day, and how often there was the like. */
  const spending = (): Sheet => {
    const sheet = bookWith({ A1: 'What', B1: 'Amount', C1: 'Balance', D1: 'Times', E1: 'Cents' })
    for (let row = 2; row <= 5; row++) {
      const inputs = ['fuel', '10', `=SUM(B$2:B${row})`, `=COUNTIF(A$2:A$5,A${row})`, `=B${row}*100`]
      for (const [c, input] of inputs.entries()) sheet.wb.setInput(sheet, row - 1, c, input)
    }
    return sheet
  }
  const pasted = (copied: string, at: string): string => {
    const to = spending()
    const carried = carriedFrom(spending(), copied)
    const finish = takingUpFormulas(carried, to, area(at))
    const { r1: r, c1: c } = area(at)
    const range = bringTo(carried.sheet, carried.range!, { r, c })
    pasteInto(readBlock(carried.sheet, range), to, area(at), 'all')
    assert.equal(finish(), 0)
    to.wb.recalc()
    return inputs(to, at)
  }
  const goesOn = [6, 7, 8, 9].map(row => `=SUM(B$2:B${row}) =COUNTIF(A$2:A$5,A${row}) =B${row}*100`)
  assert.equal(pasted('A2:E5', 'A6:E9').replaceAll('fuel 10 ', ''), goesOn.join('/'))
  // With its headings it is a list of its own.
  assert.match(pasted('A1:E5', 'A6:E10'), /=SUM\(B\$7:B7\) =COUNTIF\(A\$7:A\$10,A7\)/)
})

test('another workbook gets rules, and the entries of lists that stay behind', () => {
  const from = bookWith({ A1: '5', A2: '50', C1: 'Yes', C2: '2/1/2027' })
  const green = { fill: '#00ff00' }
  from.condFormats = [
    { type: 'formula', formula: '=A1>A$1', ranges: [area('A1:A9')], style: green },
    { type: 'formula', formula: '=A1>$C$9', ranges: [area('A1:A9')], style: green },
  ]
  from.validations = [
    { type: 'list', range: area('A1:A9'), source: '=$C$1:$C$2' },
    { type: 'custom', range: area('B1:B9'), formula: '=B1<$C$9' },
  ]
  const to = bookWith({})
  const { leftOut } = paste(from, 'A1:B2', to, 'D5')
  assert.deepEqual(
    to.condFormats.map(({ formula, ranges }) => [formula, ranges]),
    [['=D5>D$5', [area('D5:D6')]]],
  )
  assert.deepEqual(
    to.validations.map(({ source, range }) => [source, range]),
    [['Yes,2/1/2027', area('D5:D6')]],
  )
  assert.equal(leftOut, 2)
})

test('a list that is another one in each row stays behind, or is that of its only cell', () => {
  const from = bookWith({ A1: 'Acids', A2: 'Salts', C1: 'HCl', C2: 'NaCl', D1: 'KCl' })
  from.wb.defineName('Acids', '=Sheet1!$C$1')
  from.wb.defineName('Salts', '=Sheet1!$C$2:$D$2')
  from.validations = [{ type: 'list', range: area('B1:B9'), source: '=INDIRECT(A1)' }]
  const to = bookWith({})
  assert.equal(paste(from, 'A1:B2', to, 'A1').leftOut, 1)
  assert.deepEqual(to.validations, [])
  paste(from, 'B1', to, 'B5')
  assert.deepEqual(
    to.validations.map(({ source }) => source),
    ['HCl'],
  )
})

test('charts keep their numbers, and objects nothing of their workbook', () => {
  const from = bookWith({ A1: 'Q1', A2: 'Q2', B1: '3', B2: '4.5', C1: 'Title' })
  const anchor = { r: 0, c: 4, dx: 0, dy: 0 }
  const place = { anchor, w: 90, h: 60 }
  const series = [{ name: null, cat: area('A1:A2'), val: area('B1:B2') }]
  const chart: Chart = { id: 'c', type: 'column', palette: 'theme', title: area('C1'), series, ...place }
  from.charts.push(chart)
  const text = {
    id: 's',
    kind: 'shape',
    shape: 'rect',
    textCell: area('B2'),
    macro: 'DeleteAll',
    link: '#Sheet1!A1',
  } as const
  const along = sent(carryDrawings(from, [chart], [{ ...text, ...place }])!)
  const [own] = along.sheet.charts
  assert.deepEqual(
    [own?.title, own?.series[0]?.ownCat, own?.series[0]?.ownVal],
    ['Title', { values: ['Q1', 'Q2'] }, { values: [3, 4.5] }],
  )
  assert.match(own?.series[0]?.color ?? '', /^#[\da-f]{6}$/i)
  const [shape] = along.sheet.objects
  assert.deepEqual([shape?.text, shape?.textCell, shape?.macro, shape?.link], ['4.5', undefined, undefined, undefined])
  // Over the cells that it shows it goes on showing them.
  const to = bookWith({})
  paste(from, 'A1:F9', to, 'A11')
  assert.deepEqual(to.charts[0]?.series[0]?.val, { ...area('B11:B12'), s: to.uid })
})

test('what a chart says of single points, and all levels of their names, come along without hidden cells', () => {
  const rows = ['North|A|9', 'North|B|2', 'South|C|3', 'South|D|14']
  const inputs = rows.flatMap((row, r) => row.split('|').map((text, c) => [`${'ABC'[c]}${r + 1}`, text]))
  const from = bookWith(Object.fromEntries(inputs))
  const place = { anchor: { r: 0, c: 4, dx: 0, dy: 0 }, w: 90, h: 60 }
  const labels = [null, 'hidden', null, 'all']
  const series = [{ name: null, cat: area('A1:B4'), val: area('C1:C4'), pointLabels: labels }]
  from.charts.push({ id: 'c', type: 'waterfall', totals: [1, 3], series, ...place })
  from.hiddenRows.add(1)
  const [own] = sent(carryDrawings(from, from.charts, [])!).sheet.charts
  assert.deepEqual(own?.totals, [2])
  assert.deepEqual(own?.series[0]?.pointLabels, [null, null, 'all'])
  assert.deepEqual(own?.series[0]?.ownCat, { values: ['North', 'A', 'South', 'C', 'South', 'D'], levels: 2 })
})

test('what another program has written is no workbook that can do more', () => {
  const sheet = {
    cells: [[0, 0, '5', -1], [0, -1, 'x'], 'y'],
    objects: [{ kind: 'shape', anchor: { r: 0, c: 0 }, w: 1, h: 1, macro: 'Run' }],
    protection: {},
  }
  const text = JSON.stringify({
    range: area('A1'),
    valued: 'many',
    book: { sheets: [sheet, sheet], vba: {}, names: [{ name: 'a', formula: '1' }] },
  })
  const got = atOnce(unpack(text))!
  assert.deepEqual(
    [got.sheet.wb.sheets.length, got.sheet.wb.names.size, got.sheet.protection, got.valued],
    [1, 0, null, 0],
  )
  assert.deepEqual([got.sheet.getValue(0, 0), got.sheet.objects[0]?.macro], [5, undefined])
  for (const damaged of ['', '{', '[]', '{"book":{"sheets":[]}}', '{"book":{"sheets":[{"cells":5}]}}']) {
    assert.equal(atOnce(unpack(damaged)), null)
  }
})
