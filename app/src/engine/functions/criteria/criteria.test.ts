import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type FormulaCase, filledWorkbook, mismatches } from '../formula-cases.ts'

const rows = [
  [1, 10, 'x', '=SUM(B1:B2)'],
  ["'1", 20, 'y', '=SUBTOTAL(9,B1:B2)'],
  ['a', 30, 'x', null],
  [null, 40, 'Y', null],
  [true, '#DIV/0!', null, null],
]
const check = (cases: FormulaCase[]) => assert.deepEqual(mismatches(rows, cases), [])

test('cells are counted by criteria', () => {
  check([
    ['=COUNTIF(A1:A5,1)', 2],
    ['=COUNTIF(A1:A5,"1")', 2],
    ['=COUNTIF(A1:A5,"=")', 1],
    ['=COUNTIF(A1:A5,"<>")', 4],
    ['=COUNTIF(A1:A5,">0")', 1],
    ['=COUNTIF(A1:A5,"a*")', 1],
    ['=COUNTIF(A1:A5,"<>a*")', 4],
    ['=COUNTIF(A1:A5,"TRUE")', 1],
    ['=COUNTIF(A1:B5,">=10")', 4],
    ['=COUNTIF(B1:B5,#DIV/0!)', 1],
    ['=COUNTIF(A:A,"")', 1048572],
    ['=COUNTIF({0,1,0},A4)', 2],
    ['=COUNTIF(A1:A5,A4)', 0],
    ['=COUNTIF(A1:A5,)', 1],
    ['=COUNTIFS({0,1,0},A4)', 2],
    ['=SUMPRODUCT(COUNTIF(A1:A5,A3:A4))', 1],
    ['=COUNTIF(C1:C5,{"x","y"})', [[2, 2]]],
    ['=SUMPRODUCT(1/COUNTIF(C1:C4,C1:C4))', 2],
    ['=COUNTIF({1,2,3},">1")', 2],
    ['=COUNTIF(5,5)', 1],
    ['=COUNTIF(#REF!,5)', '#REF!'],
    ['=COUNTIFS(C1:C5,"x",B1:B5,">10")', 1],
    ['=COUNTIFS(C1:C5,"<>x",B1:B5,">10")', 2],
    ['=COUNTIFS(A1:A3,">1",B1:B4,1)', '#VALUE!'],
    ['=COUNTIFS(B1:B5,">0",A1:A5)', 1],
    ['=COUNTIFS(A:B,"")', 2097152 - 9],
    ['=COUNTIFS(A:C,"")', 3145715],
    ['=COUNTIFS(C:C,"x",A:A,"<>1")', 1],
  ])
})

test('values beside matching cells are added up, to the first error', () => {
  check([
    ['=SUMIF(C1:C4,"x",B1:B4)', 40],
    ['=SUMIF(C1:C4,"x",B1)', 40],
    ['=SUMIF(A1:A5,TRUE,B1:B5)', '#DIV/0!'],
    ['=SUMIF(B1:B4,">10")', 90],
    ['=SUMIF(5,">1")', '#VALUE!'],
    ['=SUMIF(C1:C4,{"x";"y"},B1:B4)', [[40], [60]]],
    ['=SUMIF(C1:C2,"x",{5;6})', 5],
    ['=SUMIF(C1:C4,"x",5)', 10],
    ['=SUMIFS(B1:B4,C1:C4,"y",B1:B4,">20")', 40],
    ['=AVERAGEIF(C1:C4,"x",B1:B4)', 20],
    ['=AVERAGEIF(C1:C4,"z",B1:B4)', '#DIV/0!'],
    ['=SUMIFS(,B1:B4,">10")', 90],
    ['=SUMIF({0.1;0.2;0.3},">0")', 0.6],
    ['=AVERAGEIF({0.1;0.1;0.1},">0")', 0.1],
    ['=MINIFS(B1:B4,C1:C4,"y")', 20],
    ['=MAXIFS(B:B,C:C,"y")', 40],
    ['=MAXIFS(B1:B4,C1:C4,"z")', 0],
  ])
})

test('values below the last row of the criteria sheet count where blanks match', () => {
  const wb = filledWorkbook([['x'], ['y']])
  const other = wb.addSheet('Other')
  for (let r = 0; r < 5; r++) wb.setInput(other, r, 0, 10 ** r)
  assert.deepEqual(
    mismatches(wb, [
      ['=SUMIFS(Other!A:A,A:A,"<>x")', 11110],
      ['=SUMIFS(Other!A:A,A:A,"x")', 1],
      ['=SUMPRODUCT((A:A<>"x")*(Other!A:A))', 11110],
    ]),
    [],
  )
})

test('long columns give what short ones give, again after an edit', () => {
  const height = 400
  const keys = ['x', 'X', 3, "'3", '3%', 0.03, null, true, '#N/A', 'a*', '$3', -7, 12]
  const wb = filledWorkbook(
    Array.from({ length: height }, (_, r) => [keys[r % keys.length]!, (r % 17) / 10, r % 5 === 0 ? 'p' : 'q']),
  )
  const sheet = wb.sheets[0]!
  const criteria = [
    '"x"',
    '3',
    '"3"',
    '"3%"',
    '""',
    'TRUE',
    '"<>x"',
    '">=3"',
    '"<3"',
    '">-7"',
    '"<=12"',
    '#N/A',
    '"a~*"',
    '"*"',
  ]
  const picked = (c: string) => `FILTER(${c}1:${c}${height},C1:C${height}="p")`
  // An array of the same values takes no part in what is remembered of columns.
  const cases = criteria.flatMap((v): FormulaCase[] => [
    [`=COUNTIF(A1:A${height},${v})=COUNTIF(VSTACK(A1:A${height}),${v})`, true],
    [`=SUMIF(A1:A${height},${v},B1:B${height})=SUMIF(VSTACK(A1:A${height}),${v},VSTACK(B1:B${height}))`, true],
    [`=SUMIF(A1:A300,${v},B1:B300)=SUMIF(VSTACK(A1:A300),${v},VSTACK(B1:B300))`, true],
    [`=COUNTIF(A5:A${height},${v})=COUNTIF(VSTACK(A5:A${height}),${v})`, true],
    [`=SUMIFS(B1:B${height},A1:A${height},${v},C1:C${height},"p")=SUMIF(${picked('A')},${v},${picked('B')})`, true],
  ])
  assert.deepEqual(mismatches(wb, [...cases, ...cases]), [])
  wb.setInput(sheet, 7, 0, 'x')
  wb.setInput(sheet, 8, 1, 1000)
  assert.deepEqual(mismatches(wb, cases), [])
  assert.deepEqual(mismatches(wb, [[`=SUMIF(A1:A${height},"<>x",B1:B${height})>1000`, true]]), [])
})

test('formulas filled down beside a long column give what each gives alone', () => {
  const height = 250
  const wb = filledWorkbook(
    Array.from({ length: height }, (_, r) => [((r * 7919) % 997) / 100, 45_000 + (r >> 1), 'pqrp'[r % 4]!]),
  )
  const sheet = wb.sheets[0]!
  const ways = [
    'COUNTIF([A],"<="&A#)',
    'SUMIF([A],">"&A#)',
    'AVERAGEIF([A],"<"&A#+1,[B])',
    'SUMIF([B],"<="&B#,[A])',
    'COUNTIFS([B],">="&B#-7,[B],"<"&B#)',
    'SUMIFS([A],[B],">"&B#,[A],">5")',
    'SUMIF([B],B#,[A])',
    'MAXIFS([A],[C],C#)',
  ]
  wb.batch(() => {
    for (let r = 0; r < height; r++) {
      for (const [i, way] of ways.entries()) {
        const shared = way.replaceAll('#', String(r + 1)).replace(/\[(.)\]/g, `$1$$1:$1$$${height}`)
        // An array of the same values takes no part in what is prepared for many formulas.
        const alone = shared.replace(/\w\$1:\w\$\d+/g, 'VSTACK($&)')
        wb.setInput(sheet, r, 12 + i, `=${shared}=${alone}`)
      }
    }
  })
  const allAgree: FormulaCase[] = [[`=AND(M1:T${height})`, true]]
  assert.deepEqual(mismatches(wb, allAgree), [])
  wb.setInput(sheet, 100, 0, 1000)
  assert.deepEqual(mismatches(wb, allAgree), [])
})

test('a total in the column that it adds up reads only the rows that match', () => {
  const wb = filledWorkbook(Array.from({ length: 300 }, (_, r) => [r < 299 ? 'item' : 'total', r < 299 ? 1 : null]))
  const cell = wb.setInput(wb.sheets[0]!, 299, 1, '=SUMIF(A:A,"item",B:B)')
  assert.equal(cell.result, 299)
  assert.equal(wb.circular, null)
})

test('subtotals leave out hidden rows and other subtotals', () => {
  const wb = filledWorkbook([[1], [2], [4], ['=SUBTOTAL(9,A1:A3)'], [8], [16]])
  const sheet = wb.sheets[0]!
  sheet.filteredRows.add(1)
  sheet.hiddenRows.add(4)
  assert.deepEqual(
    mismatches(wb, [
      ['=SUBTOTAL(9,A1:A6)', 29],
      ['=SUBTOTAL(109,A:A)', 21],
      ['=SUBTOTAL(209,A1:A6)', 21],
      ['=SUBTOTAL(9,5,A1:A2)', 6],
      ['=SUBTOTAL(9,A2)', 0],
      ['=SUBTOTAL(12,A1:A3)', '#VALUE!'],
      ['=SUBTOTAL(100,A1:A3)', '#VALUE!'],
      ['=SUBTOTAL(NA(),A1:A3)', '#N/A'],
      ['=AGGREGATE(9,4,A1:A3)', 7],
      ['=AGGREGATE(9,5,A1:A3)', 5],
      ['=AGGREGATE(9,1,A1:A6)', 21],
      ['=AGGREGATE(9,0,A1:A6)', 31],
    ]),
    [],
  )
})

test('subtotals of long columns follow the rows that show', () => {
  const wb = filledWorkbook(Array.from({ length: 300 }, (_, r) => [r === 299 ? '=SUBTOTAL(9,A1:A299)' : 1]))
  const sheet = wb.sheets[0]!
  const formulas = ['SUBTOTAL(103,A$1:A250)', 'SUBTOTAL(9,A:A)', 'SUBTOTAL(101,A:A)', 'AGGREGATE(9,5,A1:A300)']
  for (const [i, formula] of formulas.entries()) wb.setInput(sheet, i, 1, `=${formula}`)
  const shown = () => formulas.map((_, i) => sheet.getValue(i, 1))
  assert.deepEqual(shown(), [250, 299, 1, 598])
  sheet.hiddenRows.add(0)
  wb.rowsHiddenChanged(sheet)
  wb.recalc()
  assert.deepEqual(shown(), [249, 299, 1, 597])
  wb.setInput(sheet, 1, 0, 299)
  assert.deepEqual(shown(), [249, 597, 2, 1193])
})

test('AGGREGATE leaves out errors', () => {
  check([
    ['=AGGREGATE(9,6,B1:B5)', 100],
    ['=AGGREGATE(9,4,B1:B5)', '#DIV/0!'],
    ['=AGGREGATE(14,6,B1:B5,2)', 30],
    ['=AGGREGATE(20,6,B1:B5)', '#VALUE!'],
    ['=AGGREGATE(9,6)', '#VALUE!'],
    ['=AGGREGATE(5,6,{3,#N/A,2})', 2],
    ['=AGGREGATE(9,4,"5",B1)', 10],
  ])
})

test('totals of a group from a number on, down a long table', () => {
  const wb = filledWorkbook([])
  const sheet = wb.sheets[0]!
  const records = Array.from({ length: 1200 }, (_, r) => ({ group: `g${r % 3}`, day: (r * 7919) % 1009, n: r / 4 }))
  wb.batch(() => {
    for (const [r, { group, day, n }] of records.entries()) {
      for (const [c, v] of [group, day, n].entries()) wb.setValue(sheet, r, c, v)
      wb.setInput(sheet, r, 3, `=SUMIFS(C:C,A:A,A${r + 1},B:B,">="&B${r + 1})`)
      wb.setInput(sheet, r, 4, `=COUNTIFS(B:B,"<"&B${r + 1},A:A,A${r + 1})`)
    }
  })
  const check = (): void => {
    for (const [r, { group, day }] of records.entries()) {
      const same = records.filter(other => other.group === group)
      const later = same.filter(other => other.day >= day)
      assert.equal(
        sheet.getValue(r, 3),
        later.reduce((sum, { n }) => sum + n, 0),
      )
      assert.equal(sheet.getValue(r, 4), same.length - later.length)
    }
  }
  check()
  records[700]!.day = 5000
  wb.setValue(sheet, 700, 1, 5000)
  check()
  records[701]!.group = 'g0'
  wb.setValue(sheet, 701, 0, 'g0')
  records[702]!.n = -3
  wb.setValue(sheet, 702, 2, -3)
  check()
})
