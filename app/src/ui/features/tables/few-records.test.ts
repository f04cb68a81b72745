// Tables begin with headings alone, and lose most of their records at the end of a year: with one or two of them they
// calculate as they do with ten.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { numbersFrom } from '../../../engine/core/index.ts'
import type { App } from '../../app.ts'
import { appWithRows, inputsOf, rect, type, typeRows } from '../../testing/sheet-fixture.ts'

const LAST = 11

const valuesOf = (app: App, area: string): unknown[] =>
  Array.from(app.sheet.iterValues(rect(area)), ([, , value]) => value)

/** Headings and some records, as a table. */
function tableOf(count: number): App {
  const app = appWithRows('Day|In|Out|More', ...numbersFrom(1, count).map(i => `${i}|${i + 5}|${i}`))
  app.doCreateTable(rect(`A1:D${count + 1}`), true, null)
  return app
}

/** What the last column calculates in a row of the sheet, of records down to another one. */
const COLUMNS: { readonly [name: string]: (r: number, last: number) => string } = {
  balance: r => (r === 2 ? '=B2-C2' : `=D${r - 1}+B${r}-C${r}`),
  'opening balance': r => (r === 2 ? '100' : `=D${r - 1}+B${r}-C${r}`),
  'change since the record before': r => (r === 2 ? '' : `=B${r}-B${r - 1}`),
  'share of all': (r, last) => `=B${r}/SUM(B$2:B$${last})`,
}

/** Types records into the rows up to the last one, and formulas where the first two lack theirs. */
function addRecords(app: App, from: number, formula: (r: number, last: number) => string): void {
  for (const r of numbersFrom(from, LAST)) {
    for (const [c, text] of [`${r}`, `${r + 4}`, `${r - 1}`].entries()) type(app, `${'ABC'[c]}${r}`, text)
    const own = formula(r, r)
    if (r < 4 && own !== '' && inputsOf(app, `D${r}`)[0] !== own) type(app, `D${r}`, own)
  }
}

for (const [name, formula] of Object.entries(COLUMNS)) {
  const expected = numbersFrom(2, LAST).map(r => formula(r, LAST))

  test(`a table that begins with few records calculates as one of ten does: ${name}`, () => {
    for (const count of [0, 1, 2, 3]) {
      const app = tableOf(count)
      for (const r of numbersFrom(2, count + 1)) {
        const own = formula(r, count + 1)
        if (inputsOf(app, `D${r}`)[0] !== own) type(app, `D${r}`, own)
      }
      addRecords(app, count + 2, formula)
      assert.deepEqual(inputsOf(app, `D2:D${LAST}`), expected, `${count} records`)
    }
  })

  test(`a table that lost its first records, or all of them, calculates as one of ten does: ${name}`, () => {
    for (const left of [0, 1, 2, 3]) {
      const app = tableOf(10)
      for (const r of numbersFrom(2, LAST)) app.wb.setInput(app.sheet, r - 1, 3, formula(r, LAST))
      for (let count = 10; count > left; count--) {
        app.selectRows(1)
        app.deleteRows()
      }
      addRecords(app, left + 2, formula)
      const values = valuesOf(app, `D3:D${LAST}`)
      assert.ok(
        values.length === LAST - 2 && values.every(value => typeof value === 'number'),
        `${left} left: ${values}`,
      )
      assert.deepEqual(inputsOf(app, `D3:D${LAST}`), expected.slice(1), `${left} left`)
    }
  })
}

test('records that are inserted among one or two, or filled from them, calculate as among ten', () => {
  const columns: [formula: (r: number, last: number) => string, least: number][] = [
    [COLUMNS['balance']!, 2],
    [COLUMNS['change since the record before']!, 2],
    [COLUMNS['share of all']!, 1],
    [r => `=N(D${r - 1})+B${r}`, 1],
    [(r, last) => `=SUM(B${r}:B$${last})`, 1],
  ]
  const ways: { readonly [name: string]: (app: App, last: number) => unknown } = {
    'on top': app => app.selectRows(1),
    'above the last one': (app, last) => app.selectRows(last - 1),
    filled: (app, last) => app.fillDrag(rect(`A${last}:D${last}`), rect(`A${last}:D${last + 1}`), false),
  }
  for (const [formula, least] of columns) {
    for (const count of [1, 2].filter(one => one >= least)) {
      for (const [way, add] of Object.entries(ways)) {
        const last = count + 1
        const app = appWithRows('Day|In|Out|More', ...numbersFrom(2, last).map(r => `${r}|5|1|${formula(r, last)}`))
        app.doCreateTable(rect(`A1:D${last}`), true, null)
        add(app, last)
        if (way !== 'filled') app.insertRows()
        const expected = numbersFrom(2, last + 1).map(r => formula(r, last + 1))
        assert.deepEqual(inputsOf(app, `D2:D${last + 1}`), expected, `${count} and one ${way}`)
      }
    }
  }
})

test('records of a list that became a table have their formulas again when they were emptied and are typed again', () => {
  for (const [name, formula] of Object.entries(COLUMNS)) {
    const rows = numbersFrom(2, 7).map(r => `${r}|${r + 4}|${r - 1}|${formula(r, 7)}`)
    const app = appWithRows('Day|In|Out|More', ...rows)
    app.doCreateTable(rect('A1:D7'), true, null)
    app.setSelection(rect('A5:D7'))
    app.clearContents()
    for (const r of [5, 6, 7]) type(app, `B${r}`, `${r + 4}`)
    assert.deepEqual(
      inputsOf(app, 'D2:D7'),
      numbersFrom(2, 7).map(r => formula(r, 7)),
      name,
    )
  }
  // Nothing comes before the first one.
  const app = tableOf(3)
  type(app, 'D3', '=B3-B2')
  app.setSelection(rect('A2:D2'))
  app.clearContents()
  type(app, 'B2', '4')
  assert.deepEqual(inputsOf(app, 'D2:D4'), ['', '=B3-B2', '=B4-B3'])
})

test('a balance by the names of its columns counts a new first record, and none that was deleted', () => {
  const rows = numbersFrom(2, 6).map(r => `${r}|5|1|=${r === 2 ? '' : `D${r - 1}+`}[@In]-[@Out]`)
  const app = appWithRows('Day|In|Out|More')
  app.doCreateTable(rect('A1:D6'), true, null)
  typeRows(app, 'A2', rows)
  app.selectRows(1)
  app.deleteRows()
  const begun = ['=[@In]-[@Out]', '=D2+[@In]-[@Out]']
  assert.deepEqual(inputsOf(app, 'D2:D3'), begun)
  app.selectRows(1)
  app.insertRows()
  assert.deepEqual(inputsOf(app, 'D2:D3'), begun)
})

test('the second record of a new year has no balance that begins again, and the next ones go on from what is typed', () => {
  const app = appWithRows('Day|In|Out|More', ...numbersFrom(2, 7).map(r => `${r}|5|1|${COLUMNS['balance']!(r, 7)}`))
  app.doCreateTable(rect('A1:D7'), true, null)
  app.selectRows(2)
  app.selectRows(6, true)
  app.deleteRows()
  type(app, 'B3', '7')
  assert.deepEqual(inputsOf(app, 'D2:D3'), ['=B2-C2', ''])
  type(app, 'D3', '=D2+B3-C3')
  for (const r of [4, 5]) type(app, `B${r}`, '8')
  assert.deepEqual(inputsOf(app, 'D3:D5'), ['=D2+B3-C3', '=D3+B4-C4', '=D4+B5-C5'])
})

test('a formula that goes on from the record above fills its column, but for records with nothing to go on from', () => {
  const cases: [typed: [r: number, formula: string][], first: string, second: string][] = [
    [
      [
        [2, '=B2-C2'],
        [3, '=D2+B3-C3'],
      ],
      '=B2-C2',
      '=D2+B3-C3',
    ],
    [[[3, '=B3-B2']], '', '=B3-B2'],
    [[[5, '=B5-B4']], '', '=B3-B2'],
    // These can read the headings.
    [[[3, '=N(D2)+B3']], '=N(D1)+B2', '=N(D2)+B3'],
    [
      [
        [3, '=N(D2)+B3'],
        [4, '=N(D3)+B4*2'],
      ],
      '=N(D1)+B2*2',
      '=N(D2)+B3*2',
    ],
  ]
  for (const [typed, first, second] of cases) {
    const app = tableOf(6)
    for (const [r, formula] of typed) type(app, `D${r}`, formula)
    assert.deepEqual(inputsOf(app, 'D2:D3'), [first, second])
    assert.ok(
      valuesOf(app, 'D2:D7').every(value => typeof value === 'number'),
      second,
    )
  }
})

test('a record that was emptied has its formulas again when it is typed again, also where the table began with one', () => {
  const app = appWithRows('Item|Qty|Twice', 'a|1|=B2*2')
  app.doCreateTable(rect('A1:C2'), true, null)
  type(app, 'B3', '2')
  app.setSelection(rect('A3:C3'))
  app.clearContents()
  type(app, 'B3', '4')
  assert.deepEqual(inputsOf(app, 'C2:C3'), ['=B2*2', '=B3*2'])
})

test('a table that loses all rows at once reads nothing below it', () => {
  const app = tableOf(4)
  type(app, 'D2', '=B2/SUM(B$2:B$5)')
  app.wb.setInput(app.sheet, 7, 1, '=SUM(B2:B5)')
  app.selectRows(1)
  app.selectRows(4, true)
  app.deleteRows()
  assert.deepEqual(inputsOf(app, 'D2'), ['=B2/SUM(B$2:B$2)'])
  type(app, 'B2', '4')
  assert.deepEqual(valuesOf(app, 'B2:D4'), [4, 1, 4])
})

test('a table that loses all rows at once keeps its totals, and who reads them goes on doing so', () => {
  const app = appWithRows('Item|Qty|Twice', 'a|1|=B2*2', 'b|2|=B3*2')
  app.doCreateTable(rect('A1:C3'), true, null)
  app.selectCell(1, 0)
  app.toggleTotalRow()
  typeRows(app, 'H1', ['=C4|=Table1[[#Totals],[Twice]]'])
  app.selectRows(1)
  app.selectRows(2, true)
  app.deleteRows()
  type(app, 'B2', '4')
  assert.deepEqual(inputsOf(app, 'A2:C3'), ['|4|=B2*2', 'Total||=SUBTOTAL(109,[Twice])'])
  assert.deepEqual(valuesOf(app, 'H1:I1'), [8, 8])
})

test('what is drawn of the only record stays that of this one, and a chart shows the next ones beside it', () => {
  const app = appWithRows('Name|Jan|Feb|Mar', 'a|1|2|3')
  const { sheet } = app
  app.doCreateTable(rect('A1:D2'), true, null)
  app.selectCell(1, 1)
  app.insertChart('column')
  sheet.sparklines.push({ r: 1, c: 6, src: { s: sheet.uid, ...rect('B2:D2') } })
  type(app, 'A3', 'b')
  type(app, 'B3', '7')
  const { r1, r2 } = sheet.sparklines[0]!.src
  assert.deepEqual([r1, r2], [1, 1])
  const rows = sheet.charts[0]!.series.map(({ val }) => (val && 'r1' in val ? [val.r1, val.r2] : null))
  assert.deepEqual(rows, [
    [1, 1],
    [2, 2],
  ])
})

test('the total row of a table without records adds up those to come', () => {
  const app = tableOf(0)
  app.selectCell(1, 0)
  app.toggleTotalRow()
  assert.deepEqual(inputsOf(app, 'A3:D3'), ['Total|||=SUBTOTAL(109,[More])'])
})
