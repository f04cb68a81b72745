import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Workbook } from '../index.ts'
import { accepts, type EntryRule } from './validation.ts'

test('a limit counts as a number, also one that a formula gives; nothing is above, below or equal to a text', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.setInput(sheet, 0, 1, 'n/a')
  wb.setInput(sheet, 1, 1, '=1.1*3')
  const accepted = (limit: string): string => {
    const ops = ['gt', 'lt', 'ge', 'le', 'eq', 'ne', 'between', 'notBetween']
    const holds = (op: string): boolean =>
      accepts(sheet, { type: 'decimal', op, v1: limit, v2: limit }, '3.3', { r: 0, c: 0 })
    return ops.filter(holds).join(' ')
  }
  assert.equal(accepted('=$B$1'), 'ne notBetween')
  assert.equal(accepted('=$B$2'), 'ge le eq between')
  assert.equal(accepted('3'), 'gt ge ne notBetween')
  // Without limits, any number will do.
  assert.equal(accepted(''), 'gt lt ge le eq ne between notBetween')
})

test('of a formula its result counts', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  for (const [r, value] of [20, 25, 'Sales'].entries()) wb.setInput(sheet, r, 1, value)
  const month = { type: 'whole', v1: 1, v2: 30 }
  const list = { type: 'list', source: 'Sales,IT' }
  const cases: [rule: EntryRule, formula: string, taken: boolean][] = [
    [month, '=20+5', true],
    [month, '=20+25', false],
    [month, '=B1', true],
    [month, '=SUM(B1:B2)', false],
    [month, '=1/0', false],
    [{ type: 'whole', op: 'lt', v1: '=$B$1' }, '=B1-1', true],
    [{ type: 'whole', op: 'lt', v1: '=$B$1' }, '=B1+1', false],
    [list, '=99', false],
    [list, '=B3', true],
    [{ type: 'list', source: 'mg,\u00b5g' }, '="\u03bcg"', true],
    [{ type: 'custom', formula: '=A1>B1' }, '=B1+1', true],
    [{ type: 'custom', formula: '=A1>B1' }, '=B1', false],
    [{ type: 'textLength', op: 'le', v1: 3 }, '="ab"&"cd"', false],
    [{ type: 'any' }, '=99', true],
  ]
  for (const [rule, formula, taken] of cases) {
    assert.equal(accepts(sheet, rule, formula, { r: 0, c: 0 }), taken, `${JSON.stringify(rule)} ${formula}`)
    assert.equal(sheet.getValue(0, 0), null)
  }
})

test('a list that holds its own cell takes no others, also as files keep it', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  for (const [r, town] of ['Rome', 'Oslo'].entries()) wb.setInput(sheet, r, 1, town)
  const rule = { type: 'list', source: '=$B$1:$B$3', range: { r1: 0, c1: 1, r2: 2, c2: 1 } }
  for (const list of [rule, { ...rule, v1: '$B$1:$B$3', v2: '' }]) {
    const taken = ['Oslo', 'Cork'].map(town => accepts(sheet, list, town, { r: 2, c: 1 }))
    assert.deepEqual(taken, [true, false])
  }
})

test('a list with a name takes its entries however long people think between them', t => {
  t.mock.timers.enable({ apis: ['Date'] })
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  for (const [r, value] of ['Rent', 'Travel'].entries()) wb.setInput(sheet, r, 1, value)
  wb.defineName('Headings', '=Sheet1!$B$1:$B$2')
  const refused: number[] = []
  for (let minute = 0; minute < 50; minute++) {
    if (!accepts(sheet, { type: 'list', source: '=Headings' }, 'Travel', { r: 0, c: 0 })) refused.push(minute)
    t.mock.timers.tick(60_000)
  }
  assert.deepEqual(refused, [])
})
