import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type FormulaCase, mismatches } from '../formula-cases.ts'

const rows = [
  ['Region', 'Kind', 'Sales', 'Units', 'Year'],
  ['East', 'A', 10, 1, 2023],
  ['West', 'B', 20, 2, 2023],
  ['east', 'B', 5, 3, 2024],
  ['West', 'A', 7, 4, 2024],
  ['East', 'A', 3, 5, 2024],
  [null, 'x', 1, null, null],
  [1, 'x', 2, null, null],
  ["'1", 'x', 4, null, null],
  ['', 'x', 8, null, null],
  ['#N/A', 'x', 16, null, null],
]
const check = (cases: FormulaCase[], digits = 14) => assert.deepEqual(mismatches(rows, cases, digits), [])

test('rows are grouped, summarised, sorted and totalled', () => {
  check([
    [
      '=GROUPBY(A1:B6,C1:C6,SUM,,2)',
      [
        ['Region', 'Kind', 'Sales'],
        ['East', 'A', 13],
        ['east', 'B', 5],
        ['East', '', 18],
        ['West', 'A', 7],
        ['West', 'B', 20],
        ['West', '', 27],
        ['Total', '', 45],
      ],
    ],
    [
      '=GROUPBY(A1:B6,C1:C6,SUM,,-2)',
      [
        ['Region', 'Kind', 'Sales'],
        ['Total', '', 45],
        ['East', '', 18],
        ['East', 'A', 13],
        ['east', 'B', 5],
        ['West', '', 27],
        ['West', 'A', 7],
        ['West', 'B', 20],
      ],
    ],
    [
      '=GROUPBY(A1:A6,C1:C6,PERCENTOF,,,-2)',
      [
        ['Region', 'Sales'],
        ['West', 0.6],
        ['East', 0.4],
        ['Total', 1],
      ],
    ],
    [
      '=GROUPBY(A1:B6,C1:C6,SUM,1,0,3,,1)',
      [
        ['east', 'B', 5],
        ['West', 'A', 7],
        ['East', 'A', 13],
        ['West', 'B', 20],
      ],
    ],
    // Numbers, texts, errors, then blanks; the number 1 and the text 1 are different keys.
    [
      '=GROUPBY(A7:A11,C7:C11,SUM,2,0)',
      [
        ['Row Field 1', 'Value'],
        [1, 2],
        ['1', 4],
        ['#N/A', 16],
        ['', 9],
      ],
    ],
    [
      '=GROUPBY(A7:A11,C7:C11,SUM,,0,-1)',
      [
        ['', 9],
        ['#N/A', 16],
        ['1', 4],
        [1, 2],
      ],
    ],
    [
      '=GROUPBY(A2:A6,C2:D6,LAMBDA(x,ROWS(x)),,0,-1)',
      [
        ['West', 2, 2],
        ['East', 3, 3],
      ],
    ],
    [
      '=GROUPBY(A2:A3,C2:C3,LAMBDA(1),,0)',
      [
        ['East', '#VALUE!'],
        ['West', '#VALUE!'],
      ],
    ],
  ])
})

test('filters and options of a summary', () => {
  const all = [
    ['East', 18],
    ['West', 27],
  ]
  check([
    ['=GROUPBY(A1:A6,C1:C6,SUM,1,0,,C2:C6>0)', all],
    ['=GROUPBY(A1:A6,C1:C6,SUM,1,0,,C1:C6<>"x")', all],
    [
      '=GROUPBY(A2:A6,C2:C6,SUM,,0,,C2:C6>9)',
      [
        ['East', 10],
        ['West', 20],
      ],
    ],
    ['=GROUPBY(A2:A6,C2:C6,SUM,,0,,C2:C5>9)', '#VALUE!'],
    ['=GROUPBY(A2:A6,C2:C6,SUM,,0,,A2:B6)', '#VALUE!'],
    ['=GROUPBY(A2:A3,C2:C3,SUM,,0,,{TRUE;"yes"})', '#VALUE!'],
    ['=GROUPBY(A2:A3,C2:C3,SUM,,0,,{TRUE;#N/A})', '#N/A'],
    ['=GROUPBY(A2:A6,C2:C6,SUM,0,0,,C2:C6>99)', '#CALC!'],
    ['=GROUPBY(A2:A6,C2:C6,SUM,0,1,,C2:C6>99)', [['Total', 0]]],
    ['=GROUPBY(A2:A6,C2:C6,SUM,4)', '#VALUE!'],
    ['=GROUPBY(A2:A6,C2:C6,SUM,,,0)', '#VALUE!'],
    ['=GROUPBY(A2:A6,C2:C6,SUM,,,"x")', '#VALUE!'],
    ['=GROUPBY(A2:A6,C2:C5,SUM)', '#VALUE!'],
    ['=GROUPBY(A2:A6,C2:C6,5)', '#VALUE!'],
    // Header, three kinds and the total.
    ['=ROWS(GROUPBY(B:B,C:C,SUM))', 5],
    ['=PERCENTOF(C1:C3,C1:C6)', 30 / 45],
    ['=PERCENTOF(A1:A3,B1:B6)', '#DIV/0!'],
    ['=PERCENTOF(3,{4,#N/A})', '#N/A'],
  ])
})

test('groups down the side and across the top', () => {
  check([
    [
      '=PIVOTBY(A1:A6,E1:E6,C1:C6,SUM)',
      [
        ['Region', 2023, 2024, 'Total'],
        ['East', 10, 8, 18],
        ['West', 20, 7, 27],
        ['Total', 30, 15, 45],
      ],
    ],
    [
      '=PIVOTBY(A1:A6,E1:E6,C1:D6,SUM,,-1)',
      [
        ['Region', 2023, '', 2024, '', 'Total', ''],
        ['', 'Sales', 'Units', 'Sales', 'Units', 'Sales', 'Units'],
        ['Total', 30, 3, 15, 12, 45, 15],
        ['East', 10, 1, 8, 8, 18, 9],
        ['West', 20, 2, 7, 4, 27, 6],
      ],
    ],
    [
      '=PIVOTBY(B2:B6,A2:A6,C2:C6,SUM,2,0,-2,0,-1)',
      [
        ['', 'West', 'East'],
        ['', 'Value', 'Value'],
        ['B', 20, 5],
        ['A', 7, 13],
      ],
    ],
    [
      '=PIVOTBY(B2:B3,A2:A3,C2:C3,SUM,0,0,,0)',
      [
        ['', 'East', 'West'],
        ['A', 10, ''],
        ['B', '', 20],
      ],
    ],
    ['=PIVOTBY(A2:A6,E2:E5,C2:C6,SUM)', '#VALUE!'],
    // Ten million meeting points are no table.
    ['=PIVOTBY(SEQUENCE(4000),SEQUENCE(4000),SEQUENCE(4000),SUM)', '#NUM!'],
  ])
  const shares = (relativeTo: number): string => `=DROP(PIVOTBY(A1:A6,E1:E6,C1:C6,PERCENTOF,,,,,,,${relativeTo}),1,1)`
  check([
    [
      shares(0),
      [
        [10 / 30, 8 / 15, 18 / 45],
        [20 / 30, 7 / 15, 27 / 45],
        [1, 1, 1],
      ],
    ],
    [
      shares(1),
      [
        [10 / 18, 8 / 18, 1],
        [20 / 27, 7 / 27, 1],
        [30 / 45, 15 / 45, 1],
      ],
    ],
    [
      shares(2),
      [
        [10 / 45, 8 / 45, 18 / 45],
        [20 / 45, 7 / 45, 27 / 45],
        [30 / 45, 15 / 45, 1],
      ],
    ],
  ])
})

test('outer groups stand by their own total where a value column decides', () => {
  const scorers = [
    ['Bell', 'Reds', 3],
    ['Frost', 'Blues', 3],
    ['Hart', 'Reds', 1],
    ['Hart', 'Blues', 2],
    ['Ruiz', 'Reds', 5],
  ]
  assert.deepEqual(
    mismatches(scorers, [
      [
        '=GROUPBY(A1:B5,C1:C5,SUM,0,0,-3)',
        [
          ['Ruiz', 'Reds', 5],
          ['Bell', 'Reds', 3],
          ['Frost', 'Blues', 3],
          ['Hart', 'Blues', 2],
          ['Hart', 'Reds', 1],
        ],
      ],
      ['=TAKE(GROUPBY(A1:B5,C1:C5,SUM,0,0,3),1)', [['Bell', 'Reds', 3]]],
      [
        '=TAKE(GROUPBY(A1:B5,C1:C5,SUM,0,0,{-1,3}),2)',
        [
          ['Ruiz', 'Reds', 5],
          ['Hart', 'Reds', 1],
        ],
      ],
    ]),
    [],
  )
})
