import assert from 'node:assert/strict'
import { test } from 'node:test'
import { parseInput, type Sheet, Workbook } from '../index.ts'
import type { Rect } from '../types.ts'
import type { ConditionalFormat } from '../workbook/records.ts'
import { CFEngine } from './conditional-formats.ts'

/** A sheet with the results of its rules. */
interface Ruled {
  wb: Workbook
  sheet: Sheet
  cf: CFEngine
}

/** A sheet whose column A holds some typed texts, with rules over it unless they bring their own ranges. */
function sheetOf(
  texts: readonly (string | number)[],
  ...rules: (Partial<ConditionalFormat> & { type: string })[]
): Ruled {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  for (const [r, text] of texts.entries()) wb.setInput(sheet, r, 0, text)
  const ranges: Rect[] = [{ r1: 0, c1: 0, r2: Math.max(0, texts.length - 1), c2: 0 }]
  sheet.condFormats = rules.map(rule => ({ ranges, ...rule }))
  const changes = { version: 0 }
  wb.onChange(() => changes.version++)
  return { wb, sheet, cf: new CFEngine(changes) }
}
const results = ({ cf, sheet }: Ruled, rows: number): unknown[] =>
  Array.from({ length: rows }, (_, r) => cf.eval(sheet, r, 0))

/** Typed texts in column A, a rule over them, and which of the cells it hits. */
const highlights: [rule: Partial<ConditionalFormat> & { type: string }, texts: (string | number)[], hits: string][] = [
  [{ type: 'cellIs', op: 'between', v1: 10, v2: 1 }, [0, 1, 5, 10, 11, 'x'], '.xxx..'],
  [{ type: 'cellIs', op: 'notBetween', v1: 1, v2: 10 }, [0, 1, '', 'x', '=1/0'], 'x....'],
  [{ type: 'cellIs', op: 'eq', v1: 0 }, ['', 0, 1, '=1/0'], 'xx..'],
  [{ type: 'cellIs', op: 'gt', v1: 5 }, ['', 5, 6, 'text', '=""', '=TRUE'], '..x...'],
  [{ type: 'cellIs', op: 'gt', v1: '=$B$1' }, [-5, 6, 'text'], '.x.'],
  [{ type: 'cellIs', op: 'lt', v1: 'm' }, ['a', 'z', 3], 'x..'],
  [{ type: 'cellIs', op: 'ne', v1: 5 }, [5, 6, 'text'], '.xx'],
  [{ type: 'cellIs', op: 'lt', v1: '1/1/2024' }, ['12/31/2023', '1/1/2024', '5/5/2025'], 'x..'],
  [{ type: 'cellIs', op: 'eq', v1: 'APPLE' }, ['apple', 'apples'], 'x.'],
  [{ type: 'cellIs', op: 'ge', v1: '=B1' }, [1, 2], 'xx'],
  [{ type: 'cellIs', op: 'ne', v1: '=1/0' }, [1, 2], '..'],
  [{ type: 'cellIs', op: 'ne', v1: '=1+' }, [1, 2], '..'],
  [{ type: 'text', op: 'contains', text: 'ea' }, ['PEAR', 'peach', 'plum', ''], 'xx..'],
  [{ type: 'text', op: 'ends', text: '5' }, [25, 52, '=TRUE'], 'x..'],
  [{ type: 'text', op: 'notContains', text: 'a' }, ['b', '', 'a'], 'x..'],
  [{ type: 'dup' }, ['Apple', 'apple', 3, '', ''], 'xx...'],
  // Two signs for micro, which look-ups take for the same.
  [{ type: 'dup' }, ['5 \u00b5g', '5 \u03bcg', '5 mg'], 'xx.'],
  [{ type: 'text', op: 'contains', text: '\u00b5g' }, ['5 \u03bcg', '5 mg'], 'x.'],
  [{ type: 'text', op: 'contains', formula: '=$A$1' }, ['ea', 'PEAR', 'plum'], 'xx.'],
  [{ type: 'text', op: 'notContains', formula: '=A2' }, ['ab', 'b', 'c'], '.x.'],
  [{ type: 'text', op: 'contains', formula: '=$B$1' }, ['a'], '.'],
  [{ type: 'dup' }, [1, "'1", 2, 2], '..xx'],
  [{ type: 'dup' }, [3.3, '=1.1*3', 3], 'xx.'],
  [{ type: 'unique' }, ['Apple', 'apple', 3, ''], '..x.'],
  [{ type: 'top', n: 3 }, [10, 9, 9, 9, 1], 'xxxx.'],
  [{ type: 'top', n: 10, percent: true }, [1, 2, 3, 4, 5], '....x'],
  [{ type: 'bottom', n: 2 }, [3, 1, 'x', 2], '.x.x'],
  [{ type: 'top' }, ['x', 'y'], '..'],
  [{ type: 'aboveAvg' }, [1, 2, 3], '..x'],
  [{ type: 'belowAvg' }, [1, 2, 3], 'x..'],
  [{ type: 'blanks' }, ['', '=""', 0], 'xx.'],
  [{ type: 'noErrors' }, ['', '=1/0', 0], 'x.x'],
  [{ type: 'formula', formula: 'MOD(A1,2)=0' }, [1, 2, 3, 4], '.x.x'],
  [{ type: 'formula', formula: '=A$1=A1' }, [1, 2, 1], 'x.x'],
  [{ type: 'formula', formula: '=COUNTIF(A:A,A1)>1' }, [1, 2, 1], 'x.x'],
  [{ type: 'formula', formula: '=SUBTOTAL(9,$A$1:$A$2)=3' }, [1, 2], 'xx'],
  [{ type: 'formula', formula: '=A1+' }, [1], '.'],
  [{ type: 'constructor' }, [1], '.'],
]
test('highlights hit the cells they describe', () => {
  for (const [rule, texts, hits] of highlights) {
    const ruled = sheetOf(texts, { ...rule, style: { bold: true } })
    const found = results(ruled, texts.length).map(result => (result ? 'x' : '.'))
    assert.equal(found.join(''), hits, JSON.stringify(rule))
  }
})

test('date rules count weeks from Sunday, and follow the calendar', t => {
  // A Wednesday.
  t.mock.timers.enable({ apis: ['Date'], now: new Date(2024, 4, 15, 12) })
  const cases: [period: string, first: string, last: string][] = [
    ['today', '5/15/2024', '5/15/2024'],
    ['last7', '5/9/2024', '5/15/2024'],
    ['thisWeek', '5/12/2024', '5/18/2024'],
    ['lastWeek', '5/5/2024', '5/11/2024'],
    ['nextWeek', '5/19/2024', '5/25/2024'],
    ['thisMonth', '5/1/2024', '5/31/2024'],
    ['lastMonth', '4/1/2024', '4/30/2024'],
  ]
  for (const [period, first, last] of cases) {
    const [from, to] = [Number(parseInput(first).value), Number(parseInput(last).value)]
    const ruled = sheetOf([from - 1, from, to + 0.9, to + 1], { type: 'date', period, style: {} })
    assert.deepEqual(results(ruled, 4), [null, {}, {}, null], period)
  }
  const ruled = sheetOf(['5/16/2024'], { type: 'date', period: 'today', style: {} })
  assert.deepEqual(results(ruled, 1), [null])
  t.mock.timers.setTime(new Date(2024, 4, 16, 0, 1).getTime())
  assert.deepEqual(results(ruled, 1), [{}])
})

test('the first rule that says something about a part of the format wins, and later ones add to it', () => {
  const ruled = sheetOf(
    [7, 4, 1],
    { type: 'cellIs', op: 'gt', v1: 5, style: { fill: '#ff0000' } },
    { type: 'cellIs', op: 'gt', v1: 3, style: { fill: '#00ff00', bold: true } },
  )
  assert.deepEqual(results(ruled, 3), [{ fill: '#ff0000', bold: true }, { fill: '#00ff00', bold: true }, null])
})

test('bars, colours and icons show how a number stands among the others', () => {
  const graphic = (texts: (string | number)[], rule: Partial<ConditionalFormat> & { type: string }): unknown[] =>
    results(sheetOf(texts, rule), texts.length)
  const bar = (pct: number) => ({ bar: { pct, color: '#638ec6', gradient: true } })
  assert.deepEqual(graphic([-5, 0, 10, 'x'], { type: 'dataBar' }), [bar(0.03), bar(1 / 3), bar(1), null])
  assert.deepEqual(graphic([4], { type: 'dataBar', color: 'blue"' }), [bar(1)])
  assert.deepEqual(graphic([0, 0], { type: 'dataBar' }), [bar(0.03), bar(0.03)], 'a list that is still empty')
  const scale = ['#f8696b', '#ffeb84', '#63be7b'].map(fill => ({ fill }))
  assert.deepEqual(graphic([1, 2, 3], { type: 'colorScale' }), scale)
  assert.deepEqual(graphic([2, 2], { type: 'colorScale' }), [scale[1], scale[1]])
  assert.deepEqual(
    graphic([0, 5, 10], { type: 'colorScale', colors: ['#000000', 'ffffff'] }),
    ['#000000', '#808080', '#ffffff'].map(fill => ({ fill })),
  )
  const num = (val: number | string) => ({ type: 'num' as const, val })
  const shares = { type: 'dataBar', limits: [num(0), num(1)] }
  assert.deepEqual(graphic([0, 0.63, 2], shares), [bar(0), bar(0.63), bar(1)])
  const signs = { type: 'colorScale', colors: scale.map(({ fill }) => fill), limits: [num(-1), num(0), num(1)] }
  assert.deepEqual(graphic([-5, 0, 3], signs), scale)
  const icon = (idx: number) => ({ icon: { set: '3Arrows', idx, only: true } })
  assert.deepEqual(graphic([0, 50, 100], { type: 'iconSet', set: 'arrows3', iconOnly: true }), [
    icon(0),
    icon(1),
    icon(2),
  ])
  const limits = { type: 'iconSet', set: '3Arrows', iconOnly: true, thresholds: [num('=40+20'), num(100)] }
  assert.deepEqual(graphic([0, 50, 100], limits), [icon(0), icon(0), icon(2)])
})

test('formulas count from the first cell of the first range, and cells in two ranges count once', () => {
  const { wb, sheet, cf } = sheetOf([])
  for (const [i, n] of [1, 0, 3].entries()) wb.setInput(sheet, i + 1, 1, n)
  const ranges = [{ r1: 1, c1: 2, r2: 3, c2: 2 }]
  sheet.condFormats = [{ type: 'formula', formula: '=B2>0', ranges, style: {} }]
  assert.deepEqual(
    [1, 2, 3].map(r => cf.eval(sheet, r, 2)),
    [{}, null, {}],
  )
  assert.equal(cf.eval(sheet, 0, 2), null)

  const column = { r1: 0, c1: 0, r2: 1_048_575, c2: 0 }
  const twice = sheetOf([1, 2], { type: 'dup', ranges: [column, { ...column, r2: 0 }], style: {} })
  assert.deepEqual(results(twice, 2), [null, null])
})

test('an edit inside the range changes what the other cells show', () => {
  const ruled = sheetOf([1, 2, 3], { type: 'top', n: 1, style: {} })
  assert.deepEqual(results(ruled, 3), [null, null, {}])
  ruled.wb.setInput(ruled.sheet, 0, 0, 9)
  assert.deepEqual(results(ruled, 3), [{}, null, null])
})

test('a rule can keep those below it from a cell, and averages can be exceeded by deviations', () => {
  const red = { type: 'cellIs', op: 'gt', v1: 5, style: { fill: '#ff0000' }, stop: true }
  const bold = { type: 'noBlanks', style: { bold: true } }
  const { sheet, cf } = sheetOf([3, 9], red)
  sheet.condFormats.push({ ...bold, ranges: sheet.condFormats[0]!.ranges })
  assert.deepEqual([cf.eval(sheet, 0, 0), cf.eval(sheet, 1, 0)], [{ bold: true }, { fill: '#ff0000' }])
  const far = sheetOf([1, 1, 1, 1, 2, 9], { type: 'aboveAvg', deviations: 2, style: { bold: true } })
  assert.deepEqual(
    [4, 5].map(r => far.cf.eval(far.sheet, r, 0)),
    [null, { bold: true }],
  )
})

test('rules that take long go on from where they were', t => {
  const rules = Array.from({ length: 100 }, (_, i) => ({
    type: 'cellIs',
    op: 'gt' as const,
    v1: i,
    style: { bold: true },
  }))
  const ruled = sheetOf([99], ...rules)
  let now = Date.now()
  t.mock.method(Date, 'now', () => now++)
  let looks = 1
  for (; ruled.cf.evalUntil(ruled.sheet, 0, 0, now + 3) === undefined; looks++) assert.ok(looks < 20)
  assert.ok(looks > 2)
  assert.deepEqual(results(ruled, 1), [{ bold: true }])
})

test('top and bottom rules take as many of thousands of numbers as they say', () => {
  const numbers = Array.from({ length: 3000 }, (_, i) => (i * 7919) % 3001)
  for (const n of [1, 100, 101, 1500]) {
    for (const type of ['top', 'bottom']) {
      const hits = results(sheetOf(numbers, { type, n, style: { bold: true } }), 3000).flatMap((hit, r) =>
        hit ? [numbers[r]!] : [],
      )
      const inOrder = numbers.toSorted((a, b) => (type === 'top' ? b - a : a - b))
      assert.deepEqual(new Set(hits), new Set(inOrder.slice(0, n)), `${type} ${n}`)
      assert.equal(hits.length, n)
    }
  }
})
