import assert from 'node:assert/strict'
import { test } from 'node:test'
import { parseDelimited, toDelimited } from './delimited.ts'

const cases: [text: string, records: string[][], delimiter?: string][] = [
  ['a,"b,c",d', [['a', 'b,c', 'd']]],
  ['"say ""hi""",5"', [['say "hi"', '5"']]],
  ['"two\r\nlines",x\r\ny\n', [['two\r\nlines', 'x'], ['y']]],
  ['a,b\n\nc,', [['a', 'b'], [''], ['c', '']]],
  ['"open,\nto the end', [['"open', ''], ['to the end']]],
  ['"a"b,"""",""\n', [['"a"b', '"', '']]],
  ['"a" ,"b, c" \n', [['a', 'b, c']]],
  ['a\rb;\r"q;r"\r;', [['a'], ['b', ''], ['q;r'], ['', '']], ';'],
  ['a\r\r\nb', [['a'], ['b']]],
  // Pasted remarks and names: a mark without its partner swallows nothing.
  [
    '1\t"see letter\n2\t\n3\t12"\tx',
    [
      ['1', '"see letter'],
      ['2', ''],
      ['3', '12"', 'x'],
    ],
    '\t',
  ],
  ['"Zur Linde" GmbH\t"two\nlines"', [['"Zur Linde" GmbH', 'two\nlines']], '\t'],
  ['', []],
  ['\n', [['']]],
  ['""', [['']]],
]

test('delimited text falls into records and fields', () => {
  for (const [text, records, delimiter] of cases) {
    assert.deepEqual(parseDelimited(text, delimiter), records, JSON.stringify(text))
  }
})

test('written text quotes only what needs it and reads back as it was', () => {
  const rows = [
    ['a,b', 'say "hi"', 'two\nlines', '\r', 'tab\t'],
    [1.5, true, null, undefined, ''],
  ]
  const text = toDelimited(rows, ',')
  assert.equal(text, '"a,b","say ""hi""","two\nlines","\r",tab\t\r\n1.5,true,,,')
  assert.equal(toDelimited([['a,b', 'c\td']], '\t'), 'a,b\t"c\td"')
  const words = [
    ['Müller; Söhne', '"', 'x\n"y",\r\nz'],
    ['', 'last'],
  ]
  assert.deepEqual(parseDelimited(toDelimited(words, ';'), ';'), words)
})
