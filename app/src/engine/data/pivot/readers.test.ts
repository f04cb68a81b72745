import assert from 'node:assert/strict'
import { test } from 'node:test'
import { ERR, parseAddr } from '../../core/index.ts'
import { reopened } from '../../files/package/package-fixture.ts'
import { Workbook } from '../../index.ts'
import type { FieldSort } from '../../workbook/pivot-records.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { newPivot, type Pivot, planPivot, readInVain, writePivot } from './index.ts'

const SALES = [
  ['Region', 'Year', 'Sales'],
  ['East', 2025, 10],
  ['North', 2025, 5],
  ['West', 2026, 20],
]

/** Lays the report of a sheet out again. */
function layOutAgain(sheet: Sheet, change: Partial<Pivot>): void {
  const [pivot] = sheet.pivots as [Pivot]
  const next = { ...pivot, ...change }
  const plan = planPivot(sheet, next, pivot)
  sheet.wb.batch(() => {
    Object.assign(pivot, next)
    writePivot({ ...plan, pivot })
  })
}

/** A report at A3 of the sheet "Report": three regions in rows 4 to 6, and their total. */
function report(fields: Partial<Pivot> = {}) {
  const wb = new Workbook()
  const data = wb.sheets[0]!
  const add = (r: number, row: (string | number)[]): void => {
    for (const [c, value] of row.entries()) wb.setValue(data, r, c, value)
  }
  for (const [r, row] of SALES.entries()) add(r, row)
  const sheet = wb.addSheet('Report')
  const src = { s: data.uid, r1: 0, c1: 0, r2: 20, c2: 2 }
  const pivot = newPivot(wb, src, { r: 2, c: 0 }, { rows: ['Region'], vals: [{ f: 'Sales' }], ...fields })
  sheet.pivots.push(pivot)
  const layOut = (change: Partial<Pivot> = {}): void => layOutAgain(sheet, change)
  layOut()
  const board = wb.addSheet('Board')
  const type = (on: Sheet, address: string, input: string): void => {
    const { r, c } = parseAddr(address)!
    wb.setInput(on, r, c, input)
  }
  const inputAt = (on: Sheet, address: string): string => {
    const { r, c } = parseAddr(address)!
    return on.getCell(r, c)?.input ?? ''
  }
  return { wb, sheet, board, pivot, layOut, add, type, inputAt }
}

test('formulas go on reading the same item, total or list; some mean whatever stands at a place', () => {
  const cases: { [name: string]: [inputs: { [address: string]: string }, now: { [address: string]: string }] } = {
    'an item, a total and what they are called': [
      { A1: '=Report!B5', A2: '=Report!$B$7', A3: '=Report!A6&": "&Report!B6' },
      { A1: '=Report!B7', A2: '=Report!$B$9', A3: '=Report!A8&": "&Report!B8' },
    ],
    'all items, some of them, and the whole table': [
      { A1: '=SUM(Report!B4:B6)', A2: '=SUM(Report!B6:B5)', A3: '=MATCH("West",Report!A3:A7,0)' },
      { A1: '=SUM(Report!B4:B8)', A2: '=SUM(Report!B7:B8)', A3: '=MATCH("West",Report!A3:A9,0)' },
    ],
    'a copy of the report with room for more rows': [
      { C4: '=Report!B4', C5: '=Report!B5', C6: '=Report!B6', C7: '=Report!B7', C8: '=Report!B8', A1: '=Report!B7' },
      { C4: '=Report!B4', C5: '=Report!B5', C6: '=Report!B6', C7: '=Report!B7', C8: '=Report!B8', A1: '=Report!B9' },
    ],
    'cells outside, and whole columns': [
      { A1: '=Report!B2', A2: '=SUM(Report!B:B)', A3: '=SUM(Report!B4:B60)' },
      { A1: '=Report!B2', A2: '=SUM(Report!B:B)', A3: '=SUM(Report!B4:B60)' },
    ],
  }
  for (const [name, [inputs, now]] of Object.entries(cases)) {
    const { board, layOut, add, type, inputAt } = report()
    for (const [address, input] of Object.entries(inputs)) type(board, address, input)
    add(4, ['Alps', 2026, 7])
    add(5, ['Far away', 2026, 8])
    layOut()
    for (const [address, input] of Object.entries(now)) assert.equal(inputAt(board, address), input, name)
  }
})

test('formulas filled beside a report are about their own rows, unless they have labels of their own', () => {
  const { sheet, layOut, add, type, inputAt } = report()
  for (const r of [4, 5, 6]) {
    type(sheet, `D${r}`, `=B${r}/$B$7`)
    type(sheet, `H${r}`, `=B${r}`)
  }
  for (const [i, name] of ['East', 'North', 'West'].entries()) type(sheet, `G${4 + i}`, name)
  type(sheet, 'F7', '=B7')
  // Shares that are filled on below the total have room for more items.
  for (const r of [4, 5, 6, 7, 8, 9]) type(sheet, `J${r}`, `=B${r}/B$7`)
  add(4, ['Alps', 2026, 7])
  layOut()
  const inputs = ['D4', 'D6', 'H4', 'H6', 'F7', 'J6', 'J7', 'J8'].map(address => inputAt(sheet, address))
  assert.deepEqual(inputs, ['=B4/$B$8', '=B6/$B$8', '=B5', '=B7', '=B8', '=B6/B$8', '=B7/B$8', '=B8/B$8'])
})

test('formulas right beside a report go along with its rows, and nothing else there does', () => {
  const all = { 4: 'East', 5: 'North', 6: 'West' }
  // What stands in rows 4 to 6 and beside the total, then with two more items, and with one alone.
  const cases: { [name: string]: [each: string, total: string, more: string[], one: string[]] } = {
    'a share': ['=B#/B$7', '=B7/B$7', ['=B4/B$9', '=B6/B$9', '=B8/B$9', '=B9/B$9'], ['=B4/B$5', '=B5/B$5']],
    'a product with a sum': [
      '=B#*2',
      '=SUM(C4:C6)',
      ['=B4*2', '=B6*2', '=B8*2', '=SUM(C4:C8)'],
      ['=B4*2', '=SUM(C4:C4)'],
    ],
    'a running total': ['=SUM(B$4:B#)', '', ['=SUM(B$4:B4)', '=SUM(B$4:B6)', '=SUM(B$4:B8)', ''], ['=SUM(B$4:B4)', '']],
    'what is left': ['=SUM(B#:B$6)', 'x', ['=SUM(B4:B$8)', '=SUM(B6:B$8)', '=SUM(B8:B$8)', 'x'], ['=SUM(B4:B$4)', 'x']],
  }
  for (const [name, [each, total, more, one]] of Object.entries(cases)) {
    const { sheet, board, layOut, add, type, inputAt } = report()
    const inputs = (...rows: number[]): string[] => rows.map(r => inputAt(sheet, `C${r}`))
    for (const r of Object.keys(all)) type(sheet, `C${r}`, each.replace('#', r))
    type(sheet, 'C7', total)
    type(sheet, 'C12', 'my own')
    type(board, 'A1', '=SUM(Report!C4:C6)')
    add(4, ['Alps', 2026, 7])
    add(5, ['Zoo', 2026, 8])
    const isMore = (): void => {
      assert.deepEqual(inputs(4, 6, 8, 9, 10, 12), [...more, '', 'my own'], name)
      assert.equal(inputAt(board, 'A1'), '=SUM(Report!C4:C8)', name)
    }
    layOut()
    isMore()
    for (const shown of ['West', 'East']) {
      layOut({ hidden: { Region: ['Alps', 'East', 'North', 'West', 'Zoo'].filter(item => item !== shown) } })
      assert.deepEqual(inputs(4, 5, 6, 9), [...one, '', ''], name)
    }
    layOut({ hidden: {} })
    isMore()
  }
})

test('formulas beside a report are all there again after any filters, also those that hid everything, and in a file', async () => {
  const { wb, sheet, board, layOut, type, inputAt } = report({ cols: ['Year'] })
  // Two years and their total are in columns B to D, below two rows of headings.
  for (const r of [5, 6, 7, 8]) type(sheet, `E${r}`, `=SUM(D$5:D${r})`)
  for (const r of [5, 6, 7]) type(sheet, `F${r}`, `=D${r}*2`)
  type(sheet, 'F8', '=SUM(F5:F7)')
  type(board, 'A1', '=Report!F8')
  wb.setStyle(sheet, 6, 5, { fill: '#FFFF00' })
  const inputs = ([, report, own] = wb.sheets): string[] =>
    [5, 6, 7, 8, 9].flatMap(r => ['E', 'F'].map(c => inputAt(report!, c + r))).concat(inputAt(own!, 'A1'))
  const before = inputs()
  const [all, one] = [
    ['East', 'North', 'West'],
    ['East', 'North'],
  ]
  const filters: Pivot['hidden'][] = [{ Region: one }, { Year: ['2025'] }, { Year: ['2025', '2026'] }, { Region: all }]
  for (const hidden of filters) {
    layOut({ hidden })
    for (const book of [await reopened(wb), Workbook.deserialize(wb.serialize())]) {
      layOutAgain(book.sheets[1]!, { hidden: {} })
      assert.deepEqual(inputs(book.sheets), before, JSON.stringify(hidden))
    }
    layOut({ grandRows: false })
    layOut({ hidden: { Region: one } })
    layOut({ hidden: {}, grandRows: true })
    assert.deepEqual(inputs(), before, JSON.stringify(hidden))
  }
  assert.equal(sheet.getStyle(6, 5).fill, '#FFFF00')
})

test('formulas beside a report stay where others read them, or where something stands below them', () => {
  for (const [address, input, left] of [
    ['F1', '=C6', '=B6*2'],
    ['C8', '=B8*2', '=B6*2'],
    ['C8', 'a remark', ''],
  ] as const) {
    const { sheet, layOut, add, type, inputAt } = report()
    for (const r of [4, 5, 6, 7]) type(sheet, `C${r}`, `=B${r}*2`)
    type(sheet, address, input)
    layOut({ hidden: { Region: ['West', 'North'] } })
    assert.equal(inputAt(sheet, 'C6'), left)
    layOut({ hidden: {} })
    add(4, ['Alps', 2026, 7])
    layOut()
    assert.equal(inputAt(sheet, address), input)
  }
})

test('formulas beside a report go down with it when filters come above, and up again', () => {
  const changes: [change: Partial<Pivot>, down: number][] = [
    [{ filters: ['Year'] }, 2],
    [{ filters: ['Year'], hidden: { Region: ['North'] } }, 2],
    [{ filters: ['Year'], hidden: {} }, 2],
    [{ filters: [] }, 0],
  ]
  const { sheet, board, layOut, type, inputAt } = report()
  for (const r of [4, 5, 6, 7]) {
    type(sheet, `C${r}`, `=B${r}/B$7`)
    type(sheet, `D${r}`, r === 7 ? '=SUM(D4:D6)' : `=SUM(B$4:B${r})+C${r}`)
  }
  type(sheet, 'C3', 'Share')
  type(board, 'A1', '=Report!C7')
  for (const [change, down] of changes) {
    layOut(change)
    const [first, last] = [4 + down, 7 + down - (change.hidden?.Region ? 1 : 0)]
    const inputs = [`C${first - 1}`, `C${first}`, `D${last - 1}`, `C${last}`, `D${last}`].map(at => inputAt(sheet, at))
    const running = `=SUM(B$${first}:B${last - 1})+C${last - 1}`
    const total = `=SUM(D${first}:D${last - 1})`
    assert.deepEqual(inputs, ['Share', `=B${first}/B$${last}`, running, `=B${last}/B$${last}`, total])
    assert.equal(inputAt(board, 'A1'), `=Report!C${last}`)
  }
  // Where something is in their way they stay.
  type(sheet, 'C9', 'mine')
  layOut({ filters: ['Year'] })
  assert.deepEqual([inputAt(sheet, 'C3'), inputAt(sheet, 'C9')], ['Share', 'mine'])
})

test('formulas beside the second of two reports are about that one', () => {
  const { wb, sheet, pivot, type, inputAt } = report()
  const other = newPivot(wb, pivot.src, { r: 2, c: 2 }, { rows: ['Region'], vals: [{ f: 'Sales' }] })
  sheet.pivots.push(other)
  wb.batch(() => writePivot(planPivot(sheet, other)))
  for (const r of [4, 5, 6, 7]) type(sheet, `E${r}`, `=D${r}*2`)
  layOutAgain(sheet, { hidden: { Region: ['East', 'West'] } })
  assert.equal(inputAt(sheet, 'E6'), '=D6*2')
})

test('the difference to the row above is that of the rows which show, and begins below the first one', () => {
  const { sheet, layOut, add, type, inputAt } = report()
  for (const r of [5, 6]) type(sheet, `C${r}`, `=B${r}-B${r - 1}`)
  add(4, ['Kent', 2026, 7])
  layOut()
  assert.deepEqual(
    [4, 5, 6, 7, 8].map(r => inputAt(sheet, `C${r}`)),
    ['', '=B5-B4', '=B6-B5', '=B7-B6', ''],
  )
})

test('shares filled beside a report stay with their rows, and go with their column', () => {
  const { sheet, layOut, type, inputAt } = report({ cols: ['Year'] })
  // Years are in columns B and C, below the two rows of their headings.
  for (const r of [5, 6, 7]) type(sheet, `G${r}`, `=B${r}/B$8`)
  const shares = (): string[] => ['G5', 'G6', 'G7'].map(address => inputAt(sheet, address))
  layOut({ sort: { Region: { desc: true }, Year: { desc: true } } })
  assert.deepEqual(shares(), ['=C5/C$8', '=C6/C$8', '=C7/C$8'])
  layOut({ hidden: { Year: ['2025'] } })
  assert.ok(shares().every(share => /^=C1\d{6}\/C\$1\d{6}$/.test(share)))
  layOut({ hidden: {} })
  assert.deepEqual(shares(), ['=C5/C$8', '=C6/C$8', '=C7/C$8'])
})

test('a copy of a report with room for more rows goes along as a whole when its figures move to another column', () => {
  const { board, layOut, type, inputAt } = report()
  const rows = Array.from({ length: 12 }, (_, i) => i + 4)
  for (const r of rows) type(board, `C${r}`, `=Report!B${r}`)
  for (const [change, column] of [
    [{ rows: ['Region', 'Year'], layout: 'tabular' }, 'C'],
    [{ rows: ['Region'], layout: 'compact' }, 'B'],
  ] as const) {
    layOut({ ...change, rows: [...change.rows] })
    const inputs = rows.map(r => inputAt(board, `C${r}`))
    assert.deepEqual(
      inputs,
      rows.map(r => `=Report!${column}${r}`),
    )
  }
})

test('a list below a report keeps its formulas, also those as far from its cells as a copy of the report is', () => {
  const { sheet, layOut, type, inputAt } = report()
  for (const r of [4, 5, 6, 7, 8, 9]) type(sheet, `H${r}`, `=B${r}*2`)
  for (const [address, input] of Object.entries({ B20: 'Amount', B21: '3', C21: '4', H21: '=B21*C21' })) {
    type(sheet, address, input)
  }
  layOut({ rows: ['Region', 'Year'], layout: 'tabular' })
  assert.deepEqual(
    ['H4', 'H9', 'H21'].map(address => inputAt(sheet, address)),
    ['=C4*2', '=C9*2', '=B21*C21'],
  )
})

test('who is first stays first in a report that is sorted by totals', () => {
  const { board, layOut, add, type, inputAt } = report({ sort: { Region: { v: 0, desc: true } } })
  type(board, 'A1', '=Report!A4')
  type(board, 'A2', '=Report!B4')
  type(board, 'F1', '=Report!B5')
  add(4, ['Alps', 2026, 700])
  layOut()
  assert.deepEqual(
    ['A1', 'A2', 'F1'].map(address => inputAt(board, address)),
    ['=Report!A4', '=Report!B4', '=Report!B6'],
  )
})

test('what is filtered out is blank until it comes back, also when rows came above meanwhile', () => {
  const { wb, sheet, board, pivot, layOut, type, inputAt } = report()
  type(board, 'A1', '=Report!B5+1')
  type(board, 'A2', '=SUM(Report!B4:B6)')
  type(board, 'A3', '=COUNT(Report!B:B)')
  layOut({ hidden: { Region: ['North', 'East'] } })
  assert.deepEqual([board.getValue(0, 0), board.getValue(1, 0), readInVain(sheet, pivot)], [1, 20, null])
  wb.insertRows(sheet, 0, 2)
  layOut({ hidden: {} })
  assert.deepEqual(
    [inputAt(board, 'A1'), inputAt(board, 'A2'), pivot.reads],
    ['=Report!B7+1', '=SUM(Report!B6:B8)', undefined],
  )
  layOut({ rows: ['Year'] })
  assert.equal(
    readInVain(sheet, pivot),
    'it no longer shows what Board!A1 and Board!A2 read, which counts as blank until it does.',
  )
  layOut({ rows: ['Region'] })
  assert.equal(inputAt(board, 'A1'), '=Report!B7+1')
})

test('a figure that is summed up otherwise while a filter hides it comes back with it', () => {
  const { wb, board, layOut, type } = report()
  type(board, 'A1', '=Report!B5')
  layOut({ hidden: { Region: ['North'] } })
  layOut({ vals: [{ f: 'Sales', fn: 'count' }] })
  layOut({ hidden: {} })
  wb.recalc()
  assert.equal(board.getValue(0, 0), 1)
})

test('lists that a filter makes the same are different ones again without it, also in a file', async () => {
  const { wb, sheet, board, layOut, type } = report()
  const inputs = ['=SUM(Report!B4:B6)', '=SUM(Report!B4:B5)', '=SUM(Report!B5:B6)', '=SUM(Report!B$4:B4)']
  for (const [i, input] of inputs.entries()) type(board, `A${i + 1}`, input)
  const val = { s: sheet.uid, r1: 3, c1: 1, r2: 5, c2: 1 }
  const place = { type: 'column', anchor: { r: 0, c: 3, dx: 0, dy: 0 }, w: 9, h: 9 } as const
  board.charts.push(
    { id: 'c', ...place, series: [{ val }] },
    { id: 'd', ...place, series: [{ val: { ...val, r2: 4 } }] },
  )
  wb.defineName('All', '=Report!$B$4:$B$6')
  wb.defineName('Some', '=Report!$B$4:$B$5')
  layOut({ hidden: { Region: ['East', 'West'] } })
  assert.deepEqual(
    [0, 1, 2].map(r => board.getValue(r, 0)),
    [5, 5, 5],
  )
  // Formulas are known by their cells, which may move meanwhile.
  wb.insertRows(board, 0, 2)
  const packed = await reopened(wb)
  for (const book of [packed, Workbook.deserialize(wb.serialize()), wb]) {
    const [, report, own] = book.sheets as [Sheet, Sheet, Sheet]
    layOutAgain(report, { hidden: {} })
    assert.deepEqual(
      inputs.map((_, i) => own.getCell(i + 2, 0)?.input),
      inputs,
    )
    // Charts have no names in packages by which they would be known again.
    const ends = own.charts.map(({ series }) => series[0]!.val!.r2)
    if (book !== packed) assert.deepEqual(ends, [5, 4])
    assert.deepEqual(
      ['All', 'Some'].map(name => book.getName(name, null)?.formula),
      ['Report!$B$4:$B$6', 'Report!$B$4:$B$5'],
    )
  }
})

test('the sum of some items is theirs, however the report is sorted and filtered, and blank while others stand between them', async () => {
  const { wb, board, layOut, add, type } = report()
  add(1, ['A', 2025, 1])
  for (const [i, sales] of [8, 4, 2, 16].entries()) add(i + 2, ['BCDE'[i]!, 2025, sales])
  layOut()
  type(board, 'A1', '=SUM(Report!B4:B5)')
  type(board, 'A2', '=SUM(Report!B6:B8)')
  type(board, 'A3', '=SUM(Report!B5:B6)')
  const hide = (labels: string): Partial<Pivot> => ({ hidden: { Region: [...labels] } })
  const sort = (sort: FieldSort): Partial<Pivot> => ({ sort: { Region: sort } })
  // What A and B, C to E, and B and C come to.
  const steps: [change: Partial<Pivot>, sums: [number, number, number]][] = [
    [sort({ desc: true }), [9, 22, 12]],
    [sort({}), [9, 22, 12]],
    // E, B, C, D, A and back.
    [sort({ v: 0, desc: true }), [0, 0, 12]],
    [sort({ v: 0 }), [0, 0, 12]],
    [sort({}), [9, 22, 12]],
    [hide('BC'), [1, 18, 0]],
    [hide('CD'), [9, 16, 8]],
    // A, B, E, and then with D and C between A and B.
    [sort({ v: 0 }), [9, 16, 8]],
    [hide(''), [0, 0, 12]],
    [sort({}), [9, 22, 12]],
  ]
  let saved = wb
  for (const [change, sums] of steps) {
    saved = await reopened(saved)
    for (const book of [wb, saved]) {
      const [, report, own] = book.sheets as [Sheet, Sheet, Sheet]
      layOutAgain(report, change)
      // Refreshing it changes nothing.
      for (const again of [false, true]) {
        if (again) layOutAgain(report, {})
        book.recalc()
        assert.deepEqual(
          [0, 1, 2].map(r => own.getValue(r, 0)),
          sums,
          JSON.stringify(change),
        )
      }
    }
  }
})

test('a new item joins a sum of its neighbours by its name, not by its total', () => {
  for (const [sort, sum] of [
    [{}, 22],
    [{ v: 0, desc: true }, 0],
  ] as const) {
    const { wb, sheet, board, pivot, layOut, add, type } = report({ sort: { Region: sort } })
    // East and North, in the other order West and East.
    type(board, 'A1', '=SUM(Report!B4:B5)')
    add(4, ['Lowlands', 2026, 7])
    if (sort.desc) add(4, ['Lowlands', 2026, 15])
    layOut()
    wb.recalc()
    assert.equal(board.getValue(0, 0), sum)
    if (sum === 0) assert.match(readInVain(sheet, pivot)!, /Board!A1/)
  }
})

test('the sum of some inner items is theirs also in a file, and without the formats of the report', async () => {
  const { wb, sheet: own, board, layOut, add, type } = report({ rows: ['Region', 'Year'] })
  add(4, ['East', 2026, 7])
  layOut()
  type(board, 'A1', '=SUM(Report!B5:B6)')
  for (let r = 0; r < 20; r++) wb.setStyleObj(own, r, 0, null)
  for (const book of [await reopened(wb), Workbook.deserialize(wb.serialize()), wb]) {
    const [, sheet, board] = book.sheets as [Sheet, Sheet, Sheet]
    layOutAgain(sheet, {})
    book.recalc()
    assert.equal(board.getValue(0, 0), 17)
  }
})

test('what is worked out from items is blank while inner items would count twice or make something else of it', () => {
  const { wb, sheet, pivot, board, layOut, type } = report()
  const NA = ERR.NA
  // With inner items in place of the regions: with subtotals, then without, when regions have no numbers of their own.
  const cases: [formula: string, before: unknown, inner: unknown, innerAlone: unknown][] = [
    ['=SUM(Report!B4:B6)', 35, 0, 35],
    ['=SUM(Report!B5:B6)/2', 12.5, 0, 0],
    ['=SUBTOTAL(109,Report!B4:B6)', 35, 0, 35],
    ['=SUMPRODUCT(Report!B4:B6*2)', 70, 0, 70],
    ['=SUMPRODUCT(--(Report!B4:B6>5))', 2, 0, 0],
    // The highest total is the highest of all.
    ['=MAX(Report!B4:B6)', 20, 20, 0],
    ['=MIN(Report!B4:B6)', 5, 0, 0],
    ['=PRODUCT(Report!B4:B6)', 1000, 0, 0],
    ['=RANK(10,Report!B4:B6)', 2, NA, NA],
    ['=COUNTIF(Report!B4:B6,">5")', 2, 0, 0],
    ['=SUMIFS(Report!B4:B6,Report!B4:B6,">5")', 30, 0, 0],
    // Names are there in any case, and their totals with subtotals.
    ['=COUNTIF(Report!A4:A6,"North")', 1, 1, 1],
    ['=SUM(COUNTIF(Report!A4:A6,{"North","West"}))', 2, 2, 2],
    ['=SUMIF(Report!A4:A6,"North",Report!B4:B6)', 5, 5, 0],
    ['=SUMPRODUCT((Report!A4:A6="North")*Report!B4:B6)', 5, 5, 0],
    ['=INDEX(Report!B4:B6,MATCH("North",Report!A4:A6,0))', 5, 5, NA],
  ]
  for (const [i, [formula]] of cases.entries()) type(board, `A${i + 1}`, formula)
  const check = (column: 1 | 2 | 3, name: string): void => {
    // Refreshing it changes nothing.
    for (const again of [false, true]) {
      if (again) layOut()
      wb.recalc()
      for (const [r, own] of cases.entries()) assert.equal(board.getValue(r, 0), own[column], `${own[0]} ${name}`)
    }
  }
  for (const layout of ['compact', 'tabular'] as const) {
    layOut({ rows: ['Region', 'Year'], layout })
    check(2, layout)
    layOut({ rows: ['Region'] })
    check(1, layout)
    layOut({ rows: ['Region', 'Year'], subtotals: false })
    check(3, layout)
    assert.match(readInVain(sheet, pivot)!, /Board!/)
    layOut({ rows: ['Region'], subtotals: true })
    check(1, layout)
  }
})

test('a sum of items is blank while the last one has its figures only in rows below its name', () => {
  const { wb, board, layOut, type } = report()
  type(board, 'A1', '=SUM(Report!B4:B5)')
  const change = { rows: ['Region', 'Year'], subtotals: false, folded: { Region: ['East'] } }
  for (const [fields, sum] of [
    [change, 0],
    [{ rows: ['Region'] }, 15],
  ] as const) {
    layOut(fields as Partial<Pivot>)
    wb.recalc()
    assert.equal(board.getValue(0, 0), sum)
  }
})

test('a sum of items takes in no other figures that come between them: it is blank, with a word, until they go', () => {
  const { wb, sheet, board, pivot, layOut, type } = report({ cols: ['Year'] })
  const formulas = ['=SUM(Report!B5:C5)', '=MAX(Report!B5:C7)', '=SUM(Report!B5:D5)', '=SUM(Report!B5:B7)']
  for (const [i, formula] of formulas.entries()) type(board, `A${i + 1}`, formula)
  const count = { f: 'Region', fn: 'count' } as const
  const cases: [Partial<Pivot>, results: number[], blank: string][] = [
    [{}, [10, 20, 20, 15], ''],
    [{ vals: [{ f: 'Sales' }, count] }, [0, 0, 0, 15], 'A1 A2 A3'],
    // One year has its figure side by side with the other one.
    [{ hidden: { Year: ['2026'] } }, [10, 10, 0, 15], 'A3'],
    [{ hidden: {} }, [0, 0, 0, 15], 'A1 A2 A3'],
    [{ vals: [{ f: 'Sales' }] }, [10, 20, 20, 15], ''],
  ]
  for (const [change, results, blank] of cases) {
    layOut(change)
    wb.recalc()
    const name = JSON.stringify(change)
    assert.deepEqual(
      formulas.map((_, r) => board.getValue(r, 0)),
      results,
      name,
    )
    const told = readInVain(sheet, pivot)?.match(/(?<=Board!)A\d/g) ?? []
    assert.equal(told.sort().join(' '), blank, name)
  }
})

test('a sum of several figures stays one of these when another one comes', () => {
  const { board, layOut, type, inputAt } = report({ vals: [{ f: 'Sales' }, { f: 'Year' }] })
  type(board, 'A1', '=SUM(Report!B4:C4)')
  type(board, 'A2', '=MATCH("x",Report!A3:C3,0)')
  layOut({ vals: [{ f: 'Sales' }, { f: 'Year' }, { f: 'Sales', fn: 'count' }] })
  assert.deepEqual([inputAt(board, 'A1'), inputAt(board, 'A2')], ['=SUM(Report!B4:C4)', '=MATCH("x",Report!A3:D3,0)'])
})

test('who sums up one column of items hears when their field goes to the rows or away', () => {
  for (const change of [{ rows: ['Region', 'Year'], cols: [] }, { rows: ['Year'], cols: ['Region'] }, { cols: [] }]) {
    const { wb, sheet, board, pivot, layOut, type } = report({ cols: ['Year'] })
    type(board, 'A1', '=SUM(Report!B5:B7)')
    const result = (): unknown => {
      wb.recalc()
      return board.getValue(0, 0)
    }
    assert.deepEqual([result(), readInVain(sheet, pivot)], [15, null])
    layOut({ hidden: { Year: ['2025'] } })
    assert.deepEqual([result(), readInVain(sheet, pivot)], [0, null])
    layOut({ hidden: {} })
    layOut(change)
    assert.equal(result(), 0)
    assert.match(readInVain(sheet, pivot) ?? '', /Board!A1/)
    layOut({ rows: ['Region'], cols: ['Year'] })
    assert.deepEqual([result(), readInVain(sheet, pivot)], [15, null])
  }
})

test('a formula that reads a column by its place is told of when another one comes to stand there, until it goes', () => {
  const vals = [{ f: 'Sales' }, { f: 'Sales', fn: 'max' as const }]
  const cases: [change: Partial<Pivot>, misled: number[]][] = [
    [{ rows: ['Region', 'Year'] }, [1, 2, 5, 6]],
    // The first one is blank until its columns are side by side again.
    [{ cols: ['Year'] }, [2, 5, 6]],
    [{ vals: vals.slice(1) }, [1, 2, 5, 6]],
    [{ vals: [...vals, { f: 'Year', fn: 'count' }] }, []],
    [{ vals: [vals[0]!, { f: 'Sales', fn: 'average' }] }, []],
  ]
  for (const [change, misled] of cases) {
    const { board, sheet, pivot, type } = report({ layout: 'tabular', vals })
    const inputs = [
      '=VLOOKUP("North",Report!A4:C7,3,FALSE)',
      '=VLOOKUP("North",Report!A:F,3,FALSE)',
      '=MATCH("North",Report!A:A,0)',
      '=Report!B5',
      '=INDEX(Report!B:B,MATCH("North",Report!A:A,0))',
      '=SUMIF(Report!$A$4:$A$60,"North",Report!$B$4:$B$60)',
      '=SUM(Report!B4:B6)',
    ]
    for (const [i, input] of inputs.entries()) type(board, `A${i + 1}`, input)
    const misledBy = (change: Partial<Pivot>): number[] => {
      const next = { ...pivot, ...change }
      const plan = planPivot(sheet, next, pivot)
      Object.assign(pivot, next)
      const found = sheet.wb.batch(() => writePivot({ ...plan, pivot }))
      return found.map(({ r }) => r + 1).sort()
    }
    const before = { rows: pivot.rows, cols: pivot.cols, vals: pivot.vals }
    for (const round of ['first', 'second']) {
      const name = `${JSON.stringify(change)} for the ${round} time`
      assert.deepEqual(misledBy(change), misled, name)
      assert.deepEqual(misledBy(before), [], `back from ${name}`)
      assert.deepEqual([board.getValue(0, 0), board.getValue(5, 0)], [5, 5], name)
    }
  }
})

test('charts and sparklines of a list show all of it again after a filter, titles one figure', () => {
  const { sheet, board, layOut } = report()
  const list = () => ({ s: sheet.uid, r1: 3, c1: 1, r2: 5, c2: 1 })
  const title = { s: sheet.uid, r1: 4, c1: 1, r2: 4, c2: 1 }
  const place = { anchor: { r: 0, c: 0, dx: 0, dy: 0 }, w: 9, h: 9 }
  board.charts.push({ id: 'c', type: 'column', ...place, title, series: [{ val: list() }] })
  board.sparklines.push({ r: 0, c: 0, type: 'line', src: list() } as (typeof board.sparklines)[0])
  const rows = (): unknown =>
    [board.charts[0]!.series[0]!.val, board.sparklines[0]!.src, title].map(ref => ref && [ref.r1, ref.r2])
  const cases: [Partial<Pivot>, unknown][] = [
    [
      { hidden: { Region: ['East', 'West'] } },
      [
        [3, 3],
        [3, 3],
        [3, 3],
      ],
    ],
    [
      { hidden: {} },
      [
        [3, 5],
        [3, 5],
        [4, 4],
      ],
    ],
    [{ rows: ['Year', 'Region'], layout: 'tabular' }, null],
    [
      { rows: ['Region'], layout: 'compact' },
      [
        [3, 5],
        [3, 5],
        [4, 4],
      ],
    ],
  ]
  for (const [change, expected] of cases) {
    layOut(change)
    if (expected) assert.deepEqual(rows(), expected, JSON.stringify(change))
  }
})

test('names, rules, charts and other pivot tables follow a report, too', () => {
  const { wb, sheet, board, layOut, add } = report()
  wb.defineName('Total', 'Report!$B$7')
  const range = { r1: 0, c1: 0, r2: 0, c2: 0 }
  board.validations.push({ range, type: 'list', source: '=Report!$A$4:$A$6' } as (typeof board.validations)[0])
  const val = { s: sheet.uid, r1: 3, c1: 1, r2: 5, c2: 1 }
  board.charts.push({ id: 'c', type: 'column', anchor: { r: 0, c: 0, dx: 0, dy: 0 }, w: 9, h: 9, series: [{ val }] })
  board.pivots.push(newPivot(wb, { s: sheet.uid, r1: 2, c1: 0, r2: 5, c2: 1 }, { r: 0, c: 5 }))
  const bars = { type: 'dataBar', ranges: [{ r1: 3, c1: 1, r2: 5, c2: 1 }] } as (typeof sheet.condFormats)[0]
  sheet.condFormats.push(bars)
  add(4, ['Alps', 2026, 7])
  layOut()
  assert.deepEqual(bars.ranges, [{ r1: 3, c1: 1, r2: 6, c2: 1 }])
  assert.equal(wb.getName('Total', null)?.formula, 'Report!$B$8')
  assert.match(JSON.stringify(board.validations[0]), /Report!\$A\$4:\$A\$7/)
  assert.deepEqual([board.charts[0]!.series[0]!.val?.r2, board.pivots[0]!.src.r2], [6, 6])
})
