// Showing values is what every repaint does for every cell, and reading a worksheet parses one row
// element after the other: neither may have a cost per call that is not the work itself.

import { parse } from '../app/src/engine/core/xml.ts'
import { CUSTOM_FORMATS, formatValue } from '../app/src/engine/format/index.ts'
import { expect, time } from './measure.ts'

const MILLION = 1_000_000
const VALUES = Array.from({ length: 1000 }, (_, i) => (i * 7919.13) % 99_991)

/** Shows a million values; the sum keeps the work from being optimised away. */
function each(text: (value: number, i: number) => string): number {
  return time(() => {
    let length = 0
    for (let i = 0; i < MILLION; i++) length += text(VALUES[i % 1000]!, i).length
    if (length < MILLION) throw new Error('Values were shown as nothing.')
  })
}

const plain = each(value => value.toFixed(2))
const under = (codes: readonly string[]) => each((value, i) => formatValue(value, codes[i % codes.length]).text)
expect('a million values as 0.00, against toFixed', under(['0.00']) / plain, 4)
const mixed = under(CUSTOM_FORMATS)
expect(`a million values under ${CUSTOM_FORMATS.length} codes, against toFixed`, mixed / plain, 15)
expect('one of them', mixed / 1000, 1, ' µs')

const cells = [...'ABCDE'].map((c, i) => `<c r="${c}1" s="1"><v>${i * 1234.5}</v></c>`).join('')
const row = `<row r="1" spans="1:5">${cells}</row>`
const rows = Array.from({ length: 100_000 }, (_, i) => row.replace('1', String(i)))
const sheet = `<sheetData>${rows.join('')}</sheetData>`
const whole = time(() => void parse(sheet))
const single = time(() => {
  for (const text of rows) parse(text)
})
expect('100,000 rows parsed one by one, against one text', single / whole, 1.5)
