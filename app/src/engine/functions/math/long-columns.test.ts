// Formulas over long columns go on from each other and share what they read; an edit must reach each of them.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { addr } from '../../core/index.ts'
import { ERR, Workbook } from '../../index.ts'
import type { CellValue } from '../../types.ts'

const ROWS = 600

/** Numbers, texts and numbers, with a blank, a text and a boolean among the last. */
function table() {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const columns: [number[], string[], CellValue[]] = [[], [], []]
  wb.batch(() => {
    for (let r = 0; r < ROWS; r++) {
      columns[0].push(((r * 7919) % 1009) / 64)
      columns[1].push(r % 2 === 0 ? `Group ${r % 5}` : `group ${r % 5}`)
      columns[2].push(r === 300 ? 'x' : r === 310 ? null : r === 320 ? true : ((r * 31) % 97) - 40)
      for (const [c, column] of columns.entries()) wb.setValue(sheet, r, c, column[r])
    }
  })
  return { wb, sheet, columns }
}
const numberIn = (v: CellValue | undefined): number => (typeof v === 'number' ? v : 0)

function medianOf(list: readonly number[]): number {
  const order = [...list].sort((a, b) => a - b)
  const half = order.length / 2
  return Number.isInteger(half) ? (order[half - 1]! + order[half]!) / 2 : order[Math.floor(half)]!
}

test('products and medians that reach further in every row, in whatever order they are asked for', () => {
  const { wb, sheet, columns } = table()
  const [amounts, , others] = columns
  const expected = (r: number) => {
    let total = 0
    for (let i = 0; i <= r; i++) total += amounts[i]! * numberIn(others[i])
    return [total, medianOf(amounts.slice(0, r + 1)), medianOf(amounts.slice(Math.max(0, r - 299), r + 1))]
  }
  wb.later(() => {
    for (let r = 0; r < ROWS; r++) {
      wb.setInput(sheet, r, 4, `=SUMPRODUCT(A$1:A${r + 1},C$1:C${r + 1})`)
      wb.setInput(sheet, r, 5, `=MEDIAN(A$1:A${r + 1})`)
      wb.setInput(sheet, r, 6, `=MEDIAN(A${Math.max(1, r - 298)}:A${r + 1})`)
    }
  })
  const shown = (r: number) => [4, 5, 6].map(c => sheet.getValue(r, c))
  for (const r of [599, 250, 251, 599, 400, 210]) assert.deepEqual(shown(r), expected(r))
  wb.recalc()
  for (let r = 0; r < ROWS; r++) assert.deepEqual(shown(r), expected(r))
  amounts[230] = -5
  wb.setValue(sheet, 230, 0, -5)
  for (let r = 0; r < ROWS; r++) assert.deepEqual(shown(r), expected(r))
  wb.setInput(sheet, 400, 2, '=1/0')
  assert.deepEqual([shown(399), shown(400)[0], shown(599)[0]], [expected(399), ERR.DIV0, ERR.DIV0])
})

test('operators go along long columns as they do along short ones', () => {
  const { wb, sheet, columns } = table()
  const [amounts, groups, others] = columns
  const total = (term: (r: number) => number): number => amounts.reduce((sum, _, r) => sum + term(r), 0)
  const inGroup = (r: number): boolean => groups[r]!.toLowerCase() === 'group 1'
  const formulas: [string, CellValue][] = [
    ['=SUMPRODUCT((B1:B600="GROUP 1")*A1:A600)', total(r => (inGroup(r) ? amounts[r]! : 0))],
    ['=SUMPRODUCT((B:B="group 1")*A:A)', total(r => (inGroup(r) ? amounts[r]! : 0))],
    ['=SUMPRODUCT(--(B1:B600<>"group 1"),A1:A600)', total(r => (inGroup(r) ? 0 : amounts[r]!))],
    [
      '=SUMPRODUCT((A1:A600>5)*(C1:C600>0))',
      total(r => (amounts[r]! > 5 && (r === 300 || r === 320 || numberIn(others[r]) > 0) ? 1 : 0)),
    ],
    ['=SUMPRODUCT(--(C1:C600=0))', total(r => (others[r] === null || others[r] === 0 ? 1 : 0))],
    ['=SUMPRODUCT(A1:A600*C1:C600)', ERR.VALUE],
    ['=SUMPRODUCT(A1:A299,C1:C300)', ERR.VALUE],
    ['=ROWS(A1:A600*2)', 600],
    ['=INDEX(A1:A300*C1:C400,301)', ERR.NA],
    ['=SUM(FILTER(A1:A600,B1:B600="group 1"))', total(r => (inGroup(r) ? amounts[r]! : 0))],
    ['=SUM(IF(B1:B600="group 1",A1:A600,-1))', total(r => (inGroup(r) ? amounts[r]! : -1))],
    ['=SUM(IF(B:B="group 1",1,A:A))', total(r => (inGroup(r) ? 1 : amounts[r]!))],
    ['=SUM(IF(A1:A600>5,A1:A600,C1:C200))', ERR.NA],
    ['=SUM(IFNA(IF(A1:A600>5,1,A1:A300),0))', total(r => (amounts[r]! > 5 ? 1 : r < 300 ? amounts[r]! : 0))],
    ['=INDEX(IF(C1:C600,1,2),301)', ERR.VALUE],
    ['=ROWS(FILTER(A:A,B:B="group 1"))', total(r => Number(inGroup(r)))],
    ['=COUNT(UNIQUE(A:A))', new Set(amounts).size],
  ]
  const round = (v: CellValue) => (typeof v === 'number' ? Number(v.toPrecision(12)) : v)
  for (const [i, [formula]] of formulas.entries()) wb.setInput(sheet, i, 5, formula)
  const check = (): void => {
    for (const [i, [formula, value]] of formulas.entries()) {
      assert.deepEqual(round(sheet.getValue(i, 5)), round(value), formula)
    }
  }
  check()
  wb.setInput(sheet, 0, 7, '=A1:A600*2')
  assert.deepEqual([sheet.getValue(599, 7), sheet.getValue(600, 7)], [amounts[599]! * 2, null])
  wb.setValue(sheet, 599, 0, 1)
  assert.equal(sheet.getValue(599, 7), 2)
})

test('what functions give for a long column is shared by the formulas that ask for the same, until a cell changes', () => {
  const { wb, sheet, columns } = table()
  const [amounts] = columns
  const total = (term: (n: number, r: number) => number): number => amounts.reduce((sum, n, r) => sum + term(n, r), 0)
  const formulas: [string, () => CellValue][] = [
    ['=SUMPRODUCT(ROUND(A1:A600,0))', () => total(n => Math.round(n))],
    ['=SUMPRODUCT(ROUND(A1:A600,F1))', () => total(n => Math.round(n))],
    ['=SUMPRODUCT(ROUND(A1:A600,-1))', () => total(n => Math.round(n / 10) * 10)],
    ['=SUMPRODUCT(INT(A1:A600))', () => total(Math.floor)],
    ['=SUMPRODUCT(INT(A:A)*(B:B="group 1"))', () => total((n, r) => (r % 5 === 1 ? Math.floor(n) : 0))],
    ['=ROWS(INT(A1:A700))', () => 700],
    ['=ROWS(INT(A1:A600))', () => 600],
    ['=COUNT(A1:A600+A1:A200000)', () => 600],
    ['=COUNT(A1:A200000+A1:A200000)', () => 200_000],
    ['=SUMPRODUCT(--(LEFT(B1:B600,1)="G"))', () => 600],
    ['=SUMPRODUCT(--(LEFT(B1:B600)="G"))', () => 600],
    ['=SUMPRODUCT(--(LEFT(B1:B600,2)="G"))', () => 0],
    ['=COUNT(FIND("G",B1:B600))', () => 300],
    ['=COUNT(FIND(B1:B600,"G"))', () => 0],
    ['=MATCH(1,INDEX((INT(A1:A600)=3)*(B1:B600="group 2"),0),0)', () => firstOf3() + 1],
    ['=MATCH("group 2|"&A3,INDEX(B:B&"|"&A:A,0),0)', () => 3],
    ['=XLOOKUP(A3&"group 2",A:A&B:B,A:A)', () => amounts[2]!],
    ['=COUNT(XMATCH("group 2"&A3,A:A&B:B))', () => 0],
    ['=SUMPRODUCT(A1:A600*A1:A600)', () => total(n => n * n)],
    ['=SUMPRODUCT(A1:A600-A1:A600)', () => 0],
    ['=SUMSQ(A:A)', () => total(n => n * n)],
    ['=PRODUCT(A1:A600,0)', () => 0],
    ['=PRODUCT(H1:H600)', () => 0],
  ]
  const firstOf3 = (): number => amounts.findIndex((n, r) => Math.floor(n) === 3 && r % 5 === 2)
  for (const [i, [formula]] of formulas.entries()) wb.setInput(sheet, i, 6, formula)
  const check = (): void => {
    for (const [i, [formula, expected]] of formulas.entries()) assert.equal(sheet.getValue(i, 6), expected(), formula)
  }
  check()
  amounts[2] = 3.75
  wb.setValue(sheet, 2, 0, 3.75)
  check()
})

test('a long column that many formulas compare with values of their own gives each what single comparisons give', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const values = [1, 'a', 'A', null, '1', true, 0, 0.3, 0.1 + 0.2, 'ä', 'Ä', '', -1, ERR.NA, 2 ** 40, 2 ** 40 + 1]
  const ROUNDS = 20
  wb.batch(() => {
    for (let r = 0; r < ROUNDS * values.length; r++) wb.setValue(sheet, r, 0, values[r % values.length])
    // The first formulas compare each cell, the later ones look their values up.
    for (let c = 20; c < 50; c++) wb.setInput(sheet, 450, c, `=COUNT(1/(A1:A${ROUNDS * values.length}=9))`)
    for (const [i, value] of values.entries()) {
      wb.setValue(sheet, 0, i + 2, value)
      wb.setInput(sheet, 1, i + 2, `=A1:A${ROUNDS * values.length}=${addr(0, i + 2)}`)
      wb.setInput(sheet, 400, i + 2, `=SUMPRODUCT(--IFERROR(${addr(0, i + 2)}=A:A,FALSE))`)
    }
  })
  for (const [i, value] of values.entries()) {
    const single = values.map((_, r) => {
      wb.setInput(sheet, 500, 20, `=A${r + 1}=${addr(0, i + 2)}`)
      return sheet.getValue(500, 20)
    })
    const spilled = values.map((_, r) => sheet.getValue(r + 1 + values.length, i + 2))
    assert.deepEqual(spilled, single, `= ${value}`)
    // Also the blank cells below equal 0, FALSE and blanks.
    const equal = single.filter(v => v === true).length * ROUNDS
    if (value && value !== ERR.NA) assert.equal(sheet.getValue(400, i + 2), equal, `${value} =`)
  }
})
