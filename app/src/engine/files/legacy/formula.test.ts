import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type BookName, decodeFormula, type FormulaBook, type Place } from './formula.ts'
import { f64, type Part, text, u16 } from './xls-fixture.ts'

const name = (own: string, more: Partial<BookName> = {}): BookName => ({
  name: own,
  scope: 0,
  builtIn: null,
  hidden: false,
  isFunction: false,
  tokens: new Uint8Array(),
  extra: new Uint8Array(),
  ...more,
})
const book: FormulaBook = {
  sheets: [...['Data', '2024 Q1', 'A1', "it's"].map(own => ({ name: own })), { name: 'Macros', kind: null }],
  names: [
    name('Rate'),
    name('Tax', { scope: 2 }),
    name('Gone', { builtIn: 6 }),
    name('_xlfn.IFERROR', { isFunction: true }),
  ],
  books: [
    { kind: 'own', number: 0, target: '', sheets: [], names: [], values: new Map() },
    { kind: 'functions', number: 0, target: '', sheets: [], names: ['EDATE'], values: new Map() },
    { kind: 'other', number: 1, target: 'b.xls', sheets: ['Sales EU'], names: ['Total'], values: new Map() },
  ],
  places: [
    [0, 0, 0],
    [0, 1, 1],
    [0, 2, 2],
    [0, 0, 1],
    [0, -2, -2],
    [0, -1, -1],
    [1, -2, -2],
    [2, 0, 0],
    [0, 0, 4],
  ].map(([of, first, last]) => ({ book: of!, first: first!, last: last! })),
}

const join = (...parts: (Part | number)[]): Uint8Array =>
  Uint8Array.from(parts.flatMap(part => (typeof part === 'number' ? [part] : [...part])))
const int = (value: number): Uint8Array => join(0x1e, u16(value))
const A1 = join(0x44, u16(0, 0xc000))

test('tokens become the text that packages hold', () => {
  const cases: [tokens: Uint8Array, text: string, place?: Place, extra?: Uint8Array][] = [
    [join(int(1), int(2), 0x03), '1+2'],
    [join(int(1), int(2), 0x03, 0x15, 0x14, 0x13), '-(1+2)%'],
    // Some writers leave out the parentheses.
    [join(int(1), int(2), 0x03, int(3), 0x05), '(1+2)*3'],
    [join(int(1), int(2), int(3), 0x04, 0x04), '1-(2-3)'],
    [join(int(1), 0x13, int(2), 0x13, 0x07, int(3), 0x05), '-1^-2*3'],
    [join(int(1), int(2), 0x07, 0x13), '-(1^2)'],
    [join(A1, A1, 0x10, int(1), 0x42, 2, u16(216)), 'RANK((A1,A1),1)'],
    [join(0x1f, f64(1e21)), '1e+21'],
    [join(0x17, text('say "no"', 1)), '"say ""no"""'],
    [join(0x1c, 99, 0x1d, 1, 0x0b), '#N/A=TRUE'],
    // Functions: of any number of arguments, of a fixed one, by name, and SUM in short.
    [join(A1, 0x16, int(2), 0x42, 3, u16(1)), 'IF(A1,,2)'],
    [join(A1, int(2), 0x41, u16(27)), 'ROUND(A1,2)'],
    [join(0x23, u16(4, 0), A1, int(0), 0x42, 3, u16(255)), '_xlfn.IFERROR(A1,0)'],
    [join(0x39, u16(6, 1, 0), A1, int(1), 0x42, 3, u16(255)), 'EDATE(A1,1)'],
    [join(A1, 0x19, 0x10, u16(0)), 'SUM(A1)'],
    [join(A1, 0x19, 0x04, u16(1, 9, 9), 0x19, 0x40, u16(0)), 'A1'],
    // References: fixed and free, whole columns and rows, and relative to a cell over the edge.
    [join(0x24, u16(4, 2)), '$C$5'],
    [join(0x25, u16(0, 65535, 0xc000, 0xc002)), 'A:C'],
    [join(0x25, u16(0, 2, 0x4000, 0x40ff)), '$1:$3'],
    [join(0x2c, u16(65535, 0xc0ff)), 'A9', { r: 9, c: 1 }],
    [join(0x2c, u16(65535, 0xc000)), 'A65536', { r: 0, c: 0 }],
    [join(0x24, u16(65535, 0xc0ff)), 'XFD1048576', { r: 0, c: 0, isName: true }],
    // Other sheets and workbooks.
    [join(0x3a, u16(0, 0, 0xc000)), 'Data!A1'],
    [join(0x3a, u16(1, 0, 0xc000)), "'2024 Q1'!A1"],
    [join(0x3b, u16(2, 0, 1, 0, 0)), "'A1'!$A$1:$A$2"],
    [join(0x3a, u16(3, 0, 0)), "'Data:2024 Q1'!$A$1"],
    [join(0x3a, u16(5, 0, 0)), '#REF!'],
    // Over sheets that are not read.
    [join(0x3a, u16(8, 0, 0)), '#REF!'],
    [join(0x3a, u16(7, 0, 0)), "'[1]Sales EU'!$A$1"],
    // Names: one of another sheet says whose it is.
    [join(0x23, u16(1, 0)), 'Rate'],
    [join(0x23, u16(2, 0)), "'2024 Q1'!Tax", { r: 0, c: 0, sheet: 0 }],
    [join(0x23, u16(2, 0)), 'Tax', { r: 0, c: 0, sheet: 1 }],
    [join(0x39, u16(7, 1, 0)), '[1]!Total'],
    [
      join(0x60, new Uint8Array(7)),
      '{1,"a";TRUE,#DIV/0!}',
      undefined,
      join(1, u16(1), 1, f64(1), 2, text('a'), 4, 1, new Uint8Array(7), 16, 7, new Uint8Array(7)),
    ],
  ]
  for (const [tokens, expected, place, extra] of cases) {
    assert.equal(decodeFormula(tokens, extra ?? null, book, place), expected)
  }
})

test('what no text can say fails', () => {
  const cases: Uint8Array[] = [
    join(0x03),
    join(int(1), int(2)),
    join(0x01, u16(0, 0)),
    join(0x18, 1),
    join(0x41, u16(1)),
    join(0x42, 0, u16(999)),
    join(0x23, u16(3, 0)),
    join(0x23, u16(9, 0)),
    join(0x60, new Uint8Array(7)),
    join(0x1e, 1),
  ]
  for (const tokens of cases) assert.throws(() => decodeFormula(tokens, null, book), tokens.toHex())
})
