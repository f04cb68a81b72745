import assert from 'node:assert/strict'
import { test } from 'node:test'
import { colToName } from '../../core/index.ts'
import { Workbook } from '../../index.ts'
import { listItems } from '../../rules/validation.ts'
import { type FormulaCase, filledWorkbook, mismatches } from '../formula-cases.ts'

const rows = [
  [1, 'apple', 10, '=B1&C1'],
  [2, 'Pear', 20, null],
  [3, 'plum', null, null],
  [null, 'a*', 40, null],
  [5, '', 50, null],
]
const check = (cases: FormulaCase[]) => assert.deepEqual(mismatches(rows, cases), [])

test('tables are searched by their first line', () => {
  check([
    ['=VLOOKUP("PEAR",B1:C5,2,FALSE)', 20],
    ['=VLOOKUP("kiwi",B1:C5,2,FALSE)', '#N/A'],
    ['=VLOOKUP(2.5,A1:C3,3)', 20],
    ['=VLOOKUP(2.5,A1:C3,3,)', '#N/A'],
    ['=VLOOKUP(0,A1:C3,3)', '#N/A'],
    ['=VLOOKUP(2,A1:C3,3,0)', 20],
    ['=VLOOKUP(3,A1:C3,3,0)', 0],
    ['=SUM(VLOOKUP(2,A1:C3,{1,3},0))', 22],
    [
      '=VLOOKUP({1;2},A1:C3,{1,3},0)',
      [
        [1, 10],
        [2, 20],
      ],
    ],
    ['=SUM(HLOOKUP(1,A1:C3,{1,2,3},0))', 6],
    ['=SUMPRODUCT(--ISFORMULA(A1:D3))', 1],
    ['=SUM(SUBTOTAL({9,4},A1:A3))', 9],
    ['=SUM(NETWORKDAYS({1;2},{3;9}))', 8],
    ['=VLOOKUP("p*m",B1:C5,2,0)', 0],
    ['=VLOOKUP("a~*",B1:C5,2,0)', 40],
    ['=VLOOKUP(1,A1:C5,0)', '#VALUE!'],
    ['=VLOOKUP(1,A1:C5,4)', '#REF!'],
    ['=VLOOKUP(1,A1:C5,2,1/0)', '#DIV/0!'],
    ['=VLOOKUP(#N/A,A1:C5,2)', '#N/A'],
    ['=VLOOKUP(A1:A2,A1:C3,2,FALSE)', [['apple'], ['Pear']]],
    ['=VLOOKUP("Pear",CHOOSE({1,2},B1:B3,A1:A3),2,FALSE)', 2],
    ['=HLOOKUP("b",{"a","b";1,2},2,FALSE)', 2],
    ['=LOOKUP(2,{1,2,3},{"a","b","c"})', 'b'],
    ['=LOOKUP(2,A1:C3)', 20],
    ['=LOOKUP(2,1/(C1:C5<>""),C1:C5)', 50],
    ['=LOOKUP(3,A1:A3,C1:C3)&"."', '.'],
  ])
})

test('positions in lists', () => {
  check([
    ['=MATCH(5,{1,3,5,7})', 3],
    ['=MATCH(6,{1,3,5,7})', 3],
    ['=MATCH(6,{1,3,5,7},)', '#N/A'],
    ['=MATCH(7,{1,9,5,7},)', 4],
    ['=MATCH(6,{7,5,3,1},-1)', 1],
    ['=MATCH(0,{1,3})', '#N/A'],
    ['=MATCH(4,A1:A5)', 3],
    ['=MATCH(D5,A1:A5,0)', 4],
    ['=MATCH("",C1:C5,0)', 3],
    ['=MATCH(1,A1:A5,#N/A)', '#N/A'],
    ['=XMATCH(D5,A1:A5)', 4],
    ['=XMATCH(D5,A1:A3)', '#N/A'],
    ['=XMATCH(D5,E:E)', 1],
    ['=XMATCH(D5,B:B,0,-1)', 1048576],
    ['=XLOOKUP(D5,A:A,C:C)', 40],
    ['=XMATCH(4,{1,3,5},-1)', 2],
    ['=XMATCH(4,{1,3,5},1)', 3],
    ['=XMATCH(3,{3,1,3},0,-1)', 3],
    ['=XMATCH("b*",{"abc","bcd"},2)', 2],
    ['=XMATCH(4,{1,3,5},3)', '#N/A'],
  ])
})

test('small letters with two forms, as in µL, are one for look-ups and comparisons as they are for SUMIF', () => {
  const units = [
    ['\u00b5L', 1],
    ['\u03bcL', 2],
    ['mL', 4],
  ]
  const cases: FormulaCase[] = [
    ['=SUMIF(A1:A3,"\u03bcL",B1:B3)', 3],
    ['=SUM((A1:A3="\u03bcL")*B1:B3)', 3],
    ['=MATCH("\u03bcL",A1:A1,0)', 1],
    ['=SUM(XLOOKUP({"\u03bcL","\u03bcL","\u03bcL","\u03bcL"},A1:A3,B1:B3))', 4],
    ['=ROWS(UNIQUE(A1:A3))', 2],
    ['=ROWS(GROUPBY(A1:A3,B1:B3,SUM,0,0))', 2],
    ['=EXACT(A1,A2)', false],
  ]
  assert.deepEqual(mismatches(units, cases), [])
})

test('a blank is found below the last entry of a column', () => {
  assert.deepEqual(
    mismatches(
      [[1], [2]],
      [
        ['=XMATCH(D5,A:A)', 3],
        ['=XLOOKUP(D5,A:A,B:B)', 0],
      ],
    ),
    [],
  )
})

test('an error that is looked up is the result, not the place of another error', () => {
  const records = [
    ['Mill', 7],
    ['Quay', '=1/0'],
  ]
  const cases: FormulaCase[] = ['MATCH(?,B1:B2,0)', 'XMATCH(?,B1:B2)', 'XLOOKUP(?,B1:B2,A1:A2,"none")'].flatMap(way => [
    [`=${way.replace('?', 'MAX(B1:B2)')}`, '#DIV/0!'],
    [`=${way.replace('?', 'B2')}`, '#DIV/0!'],
  ])
  assert.deepEqual(mismatches(records, cases), [])
})

test('a missing key names no record below the last entry of a column', () => {
  const records = filledWorkbook([
    ['V1', 10],
    ['V2', 20],
  ])
  const cases: FormulaCase[] = [
    ['=VLOOKUP(D5,A:B,2,FALSE)', '#N/A'],
    ['=VLOOKUP("",A:B,2,FALSE)', '#N/A'],
    ['=VLOOKUP(D5,A1:B50,2,FALSE)', '#N/A'],
    ['=HLOOKUP(D5,1:2,2,FALSE)', '#N/A'],
    ['=IFERROR(INDEX(B:B,MATCH(D5,A:A,0)),"missing")', 'missing'],
    ['=MATCH("",A:A,0)', 3],
    ['=MATCH(D5,A1:A5,0)', 3],
  ]
  assert.deepEqual(mismatches(records, cases), [])
})

test('XLOOKUP answers references and reads nothing outside the return range', () => {
  check([
    ['=XLOOKUP(2,A1:A3,B1:C3)', [['Pear', 20]]],
    ['=SUM(C1:XLOOKUP(2,A1:A3,C1:C3))', 30],
    ['=XLOOKUP(9,A1:A3,B1:B3,"none")', 'none'],
    ['=XLOOKUP(9,A1:A3,B1:B3)', '#N/A'],
    ['=XLOOKUP(9,A1:A3,B1:B3,)', '#N/A'],
    ['=XLOOKUP(5,A1:A5,C1:C3)', '#VALUE!'],
    ['=XLOOKUP({1;2},A1:A3,B1:B3)', [['apple'], ['Pear']]],
    ['=XLOOKUP(3,{1,2,3},{4,5,6})', 6],
  ])
})

test('references made from positions', () => {
  check([
    ['=INDEX(A1:C3,2,3)', 20],
    ['=SUM(INDEX(A1:C3,0,1))', 6],
    ['=SUM(INDEX(A1:C3,,1))', 6],
    ['=INDEX(A1:A5,3)', 3],
    ['=INDEX(A1:C1,3)', 10],
    ['=INDEX(A1:C3,4,1)', '#REF!'],
    ['=INDEX({1,2;3,4},2)', [[3, 4]]],
    ['=INDEX({1,2;3,4},2.9,1.1)', 3],
    [
      '=INDEX(A1:C3,{3;1},{2,1})',
      [
        ['plum', 3],
        ['apple', 1],
      ],
    ],
    ['=OFFSET(A1,1,1)', 'Pear'],
    ['=SUM(OFFSET(C2,0,0,-2,-3))', 33],
    ['=OFFSET(A1,-1,0)', '#REF!'],
    ['=OFFSET(A1,NA(),0)', '#N/A'],
    ['=OFFSET(A1,0,0,0)', '#REF!'],
    ['=OFFSET(A1:B2,1,1,,1)', [['Pear'], ['plum']]],
    ['=OFFSET(5,0,0)', '#VALUE!'],
    ['=INDIRECT("B2")', 'Pear'],
    ['=INDIRECT("R2C3",FALSE)', 20],
    ['=SUM(INDIRECT("sheet1!R1C1:R3C1",FALSE))', 6],
    ['=INDIRECT("R[1]C",FALSE)', '#REF!'],
    ['=INDIRECT("Nowhere!A1")', '#REF!'],
    ['=INDIRECT("1+1")', '#REF!'],
    ['=INDIRECT("(")', '#REF!'],
    ['=CHOOSE(2.9,1/0,"b")', 'b'],
    ['=CHOOSE(3,"a","b")', '#VALUE!'],
    ['=CHOOSE(1,,2)', 0],
    ['=CHOOSE({1,2},"a","b")', [['a', 'b']]],
    ['=SUM(CHOOSE(2,0,A1:A3))', 6],
  ])
})

test('places, sizes and addresses', () => {
  check([
    ['=ROW()', 20],
    ['=COLUMN()', 11],
    ['=ROW(A2:B4)', [[2], [3], [4]]],
    ['=COLUMNS(A:C)', 3],
    ['=ROWS(A:A)', 1048576],
    ['=ROWS(1/0)', '#DIV/0!'],
    ['=AREAS(A1:B2)', 1],
    ['=ADDRESS(2,3)', '$C$2'],
    ['=ADDRESS(2,3,2)', 'C$2'],
    ['=ADDRESS(2,3,4,FALSE)', 'R[2]C[3]'],
    ['=ADDRESS(2,3,1,TRUE,"My Sheet")', "'My Sheet'!$C$2"],
    ['=ADDRESS(0,1)', '#VALUE!'],
    [
      '=TRANSPOSE(A1:B2)',
      [
        [1, 2],
        ['apple', 'Pear'],
      ],
    ],
    ['=HYPERLINK("https://example.com","Go")', 'Go'],
    ['=FORMULATEXT(D1)', '=B1&C1'],
    ['=FORMULATEXT(A1)', '#N/A'],
  ])
})

test('a line long enough to be indexed answers as a shorter one does', () => {
  const sought = ['"B"', '3', '"3"', '0', 'TRUE', '"true"', '7.5', '-1', '99', '""', '#N/A', '"a?c"', '"a~?c"', 'D1']
  const ways = ['MATCH(?,0)', 'XMATCH(?)', 'XMATCH(?,0,-1)', 'XMATCH(?,-1)', 'XMATCH(?,1,-1)', 'XMATCH(?,2)']
  const line = ['x', 3, 'b', null, 'B', 0, '#N/A', true, 7, "'3", 7, 'a?c', 'abc', 1, null, 12]
  const lines: [rows: (typeof line)[], short: string, long: string][] = [
    [line.map(v => [v]), 'A1:A49', 'A1:A50'],
    [[line], 'A1:AW1', 'A1:AX1'],
  ]
  for (const [rows, short, long] of lines) {
    const cases = sought.flatMap(v =>
      // The last blank is where the range ends.
      ways
        .filter(way => v !== 'D1' || !way.endsWith(',-1)'))
        .map((way): FormulaCase => {
          const over = (range: string) => `IFERROR(${way.replace('?', () => `${v},${range}`)},"none")`
          return [`=${over(short)}=${over(long)}`, true]
        }),
    )
    const wb = filledWorkbook(rows)
    // Some indexes are only made when a line is asked for the second time.
    assert.deepEqual(mismatches(wb, [...cases, ...cases]), [])
    assert.deepEqual(
      mismatches(wb, [
        [`=MATCH("b",${long},0)`, 3],
        [`=XMATCH(8,${long},-1,-1)`, 11],
      ]),
      [],
    )
  }
})

test('the nearest value is found among blanks and texts', () => {
  const wb = filledWorkbook(Array.from({ length: 300 }, (_, r) => [r % 3 === 0 ? r : r % 3 === 1 ? null : 'text']))
  assert.deepEqual(
    mismatches(wb, [
      ['=MATCH(150,A1:A300)', 151],
      ['=MATCH(152,A1:A300)', 151],
      ['=MATCH(1000,A1:A300)', 298],
      ['=MATCH(-1,A1:A300)', '#N/A'],
      ['=MATCH("text",A1:A300)', 300],
      ['=VLOOKUP(100,A:A,1)', 99],
    ]),
    [],
  )
})

test('a remembered line follows every edit', () => {
  for (const isRow of [false, true]) {
    const wb = new Workbook()
    const sheet = wb.sheets[0]!
    const set = (i: number, line: number, value: string | number): void =>
      void wb.setInput(sheet, ...(isRow ? ([line, i] as const) : ([i, line] as const)), value)
    const [range, whole, lookup] = isRow ? ['A2:KN2', '2:2', 'HLOOKUP'] : ['B1:B300', 'B:B', 'VLOOKUP']
    wb.batch(() => {
      for (let i = 0; i < 300; i++) {
        set(i, 0, i)
        set(i, 1, isRow ? `=${colToName(i)}1*2` : `=A${i + 1}*2`)
      }
      set(0, 3, `=MATCH(590,${range},0)`)
      set(1, 3, `=${lookup}(590,${whole},1,FALSE)`)
      set(2, 3, `=XMATCH(591,${range},-1)`)
    })
    const shown = () => [0, 1, 2].map(i => String(isRow ? sheet.getValue(3, i) : sheet.getValue(i, 3)))
    assert.deepEqual(shown(), ['296', '590', '296'])
    set(295, 0, 1000)
    assert.deepEqual(shown(), ['#N/A', '#N/A', '295'])
    set(4, 1, 590)
    assert.deepEqual(shown(), ['5', '590', '5'])
    // No edit tells that this cell changes: it is computed every time.
    set(4, 1, `=INDIRECT("${isRow ? 'A6' : 'F1'}")`)
    set(0, 5, 591)
    assert.deepEqual(shown(), ['#N/A', '#N/A', '5'])
    set(0, 5, 590)
    assert.deepEqual(shown(), ['5', '590', '5'])
    // An array spills into the line.
    set(5, 1, '')
    set(4, 1, isRow ? '={1,590}' : '={1;590}')
    assert.equal(shown()[0], '6')
  }
})

test('blanks below the last filled cell count', () => {
  const wb = filledWorkbook([])
  const sheet = wb.sheets[0]!
  wb.batch(() => {
    for (let r = 0; r < 40; r++) {
      wb.setValue(sheet, r, 0, `task ${r + 1}`)
      if (r < 30) wb.setValue(sheet, r, 1, 'done')
    }
    wb.setValue(sheet, 0, 2, 5)
    for (let r = 0; r < 120; r++) wb.setValue(sheet, r, 3, 120 - r)
  })
  assert.deepEqual(
    mismatches(wb, [
      ['=XLOOKUP(TRUE,ISBLANK(B:B),A:A)', 'task 31'],
      ['=INDEX(A:A,MATCH(TRUE,B:B="",0))', 'task 31'],
      ['=INDEX(A1:A200000,MATCH("",B1:B200000,0))', 'task 31'],
      ['=XMATCH(TRUE,C:C="",0,-1)', 1048576],
      ['=SUMPRODUCT((C1:C100000="")*1)', 99999],
      ['=SUMPRODUCT((C1:C100001="")*1)', 100000],
      ['=SUMPRODUCT((C1:C150000="")*SEQUENCE(150000,,1,0))', 149999],
      ['=SUM(--(C:C=""))', 1048575],
      ['=SUM(ISBLANK(C1:C150000)*1)', 149999],
      ['=AVERAGE(IF(C1:C200000="",1,0))', 199999 / 200000],
      ['=COUNTIFS(C1:F1000000,"",G1:J1000000,"")', 3999879],
      ['=ROWS(FILTER(C1:C150000,C1:C150000=""))', 149999],
      ['=INDEX(C1:C150000+1,150000)', 1],
      ['=ROWS(C1:C150000&"")', 150000],
      ['=INDEX(SORTBY(D1:J15000,D1:D15000),1,1)', 1],
    ]),
    [],
  )
})

test('INDIRECT reaches tables and spilled results', () => {
  const wb = filledWorkbook([['Town', 'Size'], ['Bonn', 3], ['Kiel', 2], ['=SEQUENCE(3)']])
  const sheet = wb.sheets[0]!
  wb.addTable(sheet, { r1: 0, c1: 0, r2: 2, c2: 1 }, { name: 'Towns' })
  assert.deepEqual(
    mismatches(wb, [
      ['=INDIRECT("Towns[Town]")', [['Bonn'], ['Kiel']]],
      ['=COUNTA(INDIRECT("Towns"))', 4],
      ['=SUM(INDIRECT("A4#"))', 6],
      ['=INDIRECT("Towns[Nowhere]")', '#REF!'],
    ]),
    [],
  )
  const rule = { type: 'list', source: '=INDIRECT("Towns[Town]")' }
  assert.deepEqual(listItems(sheet, rule, { r: 5, c: 5 }), ['Bonn', 'Kiel'])
})

test('several places or addresses give one result for each area', () => {
  const wb = new Workbook()
  const jan = wb.addSheet('Jan')
  const feb = wb.addSheet('Feb')
  for (const [i, sheet] of [jan, feb].entries()) {
    for (const r of [0, 1, 2, 3]) {
      wb.setInput(sheet, r, 0, r % 2 ? 'Tea' : 'Milk')
      wb.setInput(sheet, r, 1, `${(r + 1) * (i ? 100 : 1)}`)
    }
    wb.setInput(jan, i, 3, sheet.name)
  }
  const cases: [formula: string, result: number | string][] = [
    [`=SUMPRODUCT(SUMIF(INDIRECT("'"&D1:D2&"'!A1:A4"),"Tea",INDIRECT("'"&D1:D2&"'!B1:B4")))`, 606],
    ['=SUM(SUMIFS(INDIRECT(D1:D2&"!B1:B4"),INDIRECT(D1:D2&"!A1:A4"),{"Tea","Milk"}))', 1010],
    ['=SUMPRODUCT(COUNTIF(INDIRECT(D1:D2&"!A1:A4"),"Tea"))', 4],
    ['=SUM(INDIRECT(D1:D2&"!B2"))', 202],
    ['=SUM(INDIRECT(D1:D2&"!B1:B4"))', '#VALUE!'],
    ['=SUMPRODUCT(SUBTOTAL(109,OFFSET(B1,ROW(B1:B4)-ROW(B1),0))*(A1:A4="Tea"))', 6],
    ['=MAX(SUBTOTAL(9,OFFSET(B1,{0,1,2},0,2)))', 7],
    ['=SUM(N(OFFSET(B1,{0,3},0)))', 5],
    ['=SUM(OFFSET(B1,{2},0,2))', 7],
  ]
  const results = (): unknown[] =>
    cases.map(([formula], i) => {
      wb.setInput(jan, i, 9, formula)
      return String(jan.getValue(i, 9))
    })
  assert.deepEqual(
    results(),
    cases.map(([, result]) => String(result)),
  )
  // Totals of each row by itself are what tells rows that show from others.
  jan.hiddenRows.add(3)
  wb.recalc(true)
  assert.equal(jan.getValue(5, 9), 2)
})
