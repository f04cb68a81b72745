import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Workbook } from '../../../engine/index.ts'
import type { Style } from '../../../engine/types.ts'
import { displayOf } from './display.ts'
import { boxBeside, iconBeside, iconLeft } from './icons.ts'
import { type LaidText, layText, type Neighbours, type TextCell } from './text-layout.ts'
import { wrapText } from './wrap.ts'

/** Every letter is half as wide as the font is high: 8 pixels at 12 points. */
const ruler = {
  width: (text: string, font: string): number => (text.length * Number(/([\d.]+)px/.exec(font)![1])) / 2,
  surelyFits: (text: string, font: string, room: number): boolean => ruler.width(text, font) <= room,
  lines: (text: string, font: string, width: number): string[] =>
    wrapText(text, part => ruler.width(part, font) <= width),
}
const NONE: Neighbours = { room: () => null, shared: () => null }
const BLANK: Neighbours = { room: n => (Math.abs(n) <= 3 ? 64 : null), shared: () => null }

interface Around {
  box?: TextCell['box']
  merged?: boolean
  neighbours?: Neighbours
  link?: boolean
}

/** Types something into a cell of 66 × 20 pixels (60 for text) in 12 points, and lays it out. */
function lay(input: string, style: Style = {}, around: Around = {}): LaidText | null {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.setInput(sheet, 0, 0, input)
  const full = { size: 12, ...style }
  const display = displayOf(sheet, 0, 0, full)
  const box = { x: 100, y: 100, w: 66, h: 20 }
  const cell = { box, merged: false, link: false, showFormulas: false, neighbours: NONE, ...around }
  return display && layText({ display, style: full, ...cell }, 1, ruler)
}

test('numbers that are too wide are shortened, squeezed or replaced', () => {
  const cases: [input: string, numFmt: string, shown: string, squeezed: boolean][] = [
    ['1234567', 'General', '1234567', false],
    ['1234.56789', 'General', '1234.568', true],
    ['1234.56789', '0.00000', '#######', false],
    ['12345678', '0', '12345678', true],
    ['123456789', '0', '#######', false],
    ['123456789012', 'General', '1.23E+11', true],
    ['5/17/2024', 'yyyy-mm-dd', '#######', false],
  ]
  for (const [input, numFmt, shown, squeezed] of cases) {
    const [line] = lay(input, { numFmt })!.lines
    assert.deepEqual([line!.text, line!.most === 60], [shown, squeezed], `${input} under ${numFmt}`)
  }
  const narrow = lay('123', {}, { box: { x: 0, y: 0, w: 8, h: 20 } })!
  assert.equal(narrow.lines[0]!.text, '#')
  assert.ok(narrow.clip)
  assert.equal(lay('123456789', { shrink: true })!.lines[0]!.text, '123456789')
  assert.equal(lay('1234567890123', { shrink: true })!.lines[0]!.text, '1234567890123')
})

test('numbers show that just fit between the edges of their cell', () => {
  const cases: [input: string, width: number, style: Style, shown: string, squeezed: number | undefined][] = [
    ['2021', 37, {}, '2021', 31],
    ['2021', 33, {}, '2021', 31],
    ['2021', 30, {}, '###', undefined],
    ['12', 19, {}, '12', 16],
    ['1234.5', 33, {}, '1235', 31],
    ['123456', 47, {}, '123456', 45],
    ['12345678.9', 62, {}, '12345679', 60],
    ['1234567', 47, {}, '1E+06', undefined],
    ['2021', 42, { indent: 1 }, '2021', 31],
    ['2021', 33, { hAlign: 'left' }, '2021', 31],
  ]
  for (const [input, width, style, shown, squeezed] of cases) {
    const laid = lay(input, style, { box: { x: 100, y: 100, w: width, h: 20 } })!
    const { text, most, x, align } = laid.lines[0]!
    assert.deepEqual([text, most], [shown, squeezed], `${input} in ${width} pixels`)
    if (most === undefined) continue
    const start = align === 'right' ? x - most : x
    assert.ok(start > 100 && start + most < 100 + width, `${input} stays inside`)
  }
})

test('text runs over blank cells on the side it is aligned away from', () => {
  const long = 'fifteen letters' // 120 pixels, 60 more than the cell has
  const cases: [style: Style, around: Around, right: number, left: number][] = [
    [{}, { neighbours: BLANK }, 1, 0],
    [{ hAlign: 'right' }, { neighbours: BLANK }, 0, 1],
    [{ hAlign: 'center' }, { neighbours: BLANK }, 1, 1],
    [{}, {}, 0, 0],
    [{ wrap: true }, { neighbours: BLANK }, 0, 0],
    [{ hAlign: 'fill' }, { neighbours: BLANK }, 0, 0],
    [{ rotate: 45 }, { neighbours: BLANK }, 0, 0],
    [{}, { neighbours: BLANK, merged: true }, 0, 0],
  ]
  for (const [style, around, right, left] of cases) {
    assert.deepEqual(lay(long, style, around)!.over, { right, left }, JSON.stringify(style))
  }
  assert.deepEqual(lay(long, {}, { neighbours: BLANK })!.clip, { x: 101, y: 101, w: 128, h: 18 })
  assert.deepEqual(lay(long.repeat(9), {}, { neighbours: BLANK })!.over, { right: 3, left: 0 })
  assert.equal(lay('fits', {}, { neighbours: BLANK })!.clip, null)
})

test('texts stand where their alignment says', () => {
  const tall = { x: 100, y: 100, w: 66, h: 80 }
  const place = (laid: LaidText | null): unknown[] => {
    const { x, y, align } = laid!.lines[0]!
    return [align, x, Math.round(y * 100) / 100]
  }
  const cases: [input: string, style: Style, expected: unknown[]][] = [
    ['ab', {}, ['left', 103, 173.48]],
    ['12', {}, ['right', 163, 173.48]],
    ['TRUE', {}, ['center', 133, 173.48]],
    ['=1/0', {}, ['center', 133, 173.48]],
    ['ab', { indent: 2, vAlign: 'top' }, ['left', 121, 115.48]],
    ['12', { indent: 1, vAlign: 'middle' }, ['right', 154, 144.48]],
    ['a\nb', {}, ['left', 103, 153.96]],
    ['ab', { rotate: 255 }, ['center', 133, 158.4]],
    ['ab', { rotate: 30 }, ['center', 133, 145.6]],
    ['ab', { sup: true }, ['left', 103, 168.2]],
    ['ab', { sub: true }, ['left', 103, 175.72]],
  ]
  for (const [input, style, expected] of cases) {
    assert.deepEqual(place(lay(input, style, { box: tall })), expected, `${input} ${JSON.stringify(style)}`)
  }
  // In a row of one line, the first of several lines shows.
  assert.deepEqual(place(lay('a\nb')), ['left', 103, 115.48])
  assert.equal(lay('ab', { hAlign: 'fill' })!.lines[0]!.text, 'ababab')
  const shared: Neighbours = { room: () => null, shared: n => (n < 3 ? 64 : null) }
  assert.equal(lay('ab', { hAlign: 'centerAcross' }, { neighbours: shared })!.lines[0]!.x, 100 + (66 + 128) / 2)
})

test('accounting numbers keep their sign at the left, and are underlined under the number only', () => {
  const numFmt = '"$"* 0.00'
  const { lines, bars } = lay('5', { numFmt, underline: 'doubleAccounting', strike: true })!
  assert.deepEqual(
    lines.map(({ text, x, align }) => [text, x, align]),
    [
      ['$', 103, 'left'],
      ['5.00', 163, 'right'],
    ],
  )
  assert.deepEqual(
    bars.map(({ x, w }) => [x, w]),
    Array(3).fill([131, 32]),
  )
})

test('text shrinks to its cell, but not below a readable size', () => {
  const pixels = (text: string): string => /([\d.]+)px/.exec(lay(text, { shrink: true })!.font)![1]!
  assert.deepEqual([pixels('short'), pixels('x'.repeat(10)), pixels('x'.repeat(100))], ['16.00', '12.00', '4.80'])
})

test('lines break between words, and within those that are too long', () => {
  const cases: [text: string, width: number, lines: string[]][] = [
    ['one two three', 7, ['one two', 'three']],
    ['one  two ', 5, ['one', 'two ']],
    ['a\n\nb', 5, ['a', '', 'b']],
    ['abcdefghij kl', 4, ['abcd', 'efgh', 'ij', 'kl']],
    ['wide', 0, ['w', 'i', 'd', 'e']],
    ['😀😀😀', 3, ['😀', '😀', '😀']],
    ['Weight-dependent', 15, ['Weight-', 'dependent']],
    ['up to 5\u00a0kg', 8, ['up to', '5\u00a0kg']],
    ['10 to -5', 7, ['10 to', '-5']],
    ['see 2026-2027', 9, ['see 2026-', '2027']],
    ['東京都、大阪府', 4, ['東京都、', '大阪府']],
    ['価格（税込）、Model。New', 9, ['価格（税込）、', 'Model。New']],
    ['これは「本」です', 4, ['これは', '「本」で', 'す']],
    ['שלום-עולם', 6, ['שלום-', 'עולם']],
    ['naïve cafe\u0301s', 10, ['naïve', 'cafe\u0301s']],
  ]
  for (const [text, width, lines] of cases)
    assert.deepEqual(
      wrapText(text, part => part.length <= width),
      lines,
    )

  let measured = 0
  const long = 'x'.repeat(32_000)
  const fits = (part: string): boolean => {
    measured += part.length
    return part.length <= 10
  }
  assert.equal(wrapText(long, fits).length, 3200)
  assert.ok(measured < 10 * long.length)
})

test('a cell shows its value, its formula, or the format of the array it belongs to', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.setInput(sheet, 0, 0, '=SEQUENCE(2)/4')
  wb.setStyle(sheet, 0, 0, { numFmt: '0%' })
  wb.setInput(sheet, 0, 1, '1/2/2024')
  const shown = (r: number, c: number, formulas = false, style: Style = sheet.getStyle(r, c)): unknown => {
    const display = displayOf(sheet, r, c, style, formulas)
    return display && [display.text, display.align]
  }
  assert.deepEqual(shown(0, 0), ['25%', 'right'])
  assert.deepEqual(shown(1, 0), ['50%', 'right'])
  assert.deepEqual(shown(0, 0, true), ['=SEQUENCE(2)/4', 'left'])
  assert.deepEqual(shown(0, 1, true), ['1/2/2024', 'right'])
  assert.equal(shown(5, 5), null)
  assert.deepEqual(shown(0, 0, true, { hidden: true }), ['=SEQUENCE(2)/4', 'left'])
  sheet.protection = {}
  assert.equal(shown(0, 0, true, { hidden: true }), null)
})

test('words in a font of their own follow each other on their line', () => {
  const words = {
    text: 'CO2 up',
    runs: [{ n: 2 }, { n: 1, look: { size: 12, sub: true, color: '#ff0000' } }, { n: 3 }],
    xml: '',
  }
  const { lines } = lay('CO2 up', { words })!
  assert.deepEqual(
    lines.map(({ text, x, color }) => [text, Math.round(x), color]),
    [
      ['CO', 103, undefined],
      ['2', 119, '#ff0000'],
      [' up', 124, undefined],
    ],
  )
  assert.ok(lines[1]!.y > lines[0]!.y)
  assert.equal(lay('CO3 up', { words })!.lines.length, 1)
  // 56 pixels in one size, of 60; with a larger word it takes two lines, or runs on.
  const large = { text: 'ab cdef', runs: [{ n: 3 }, { n: 4, look: { size: 20 } }], xml: '' }
  const high = { x: 0, y: 0, w: 66, h: 80 }
  const texts = lay('ab cdef', { words: large, wrap: true }, { box: high })!.lines.map(({ text }) => text)
  assert.deepEqual(texts, ['ab', 'cdef'])
  assert.equal(lay('ab cdef', { words: large }, { neighbours: BLANK })!.over.right, 1)
})

test('a text stands at the side of its first letter, and each of its paragraphs is read from there', () => {
  const seen = (text: string, style: Style = {}): (string | boolean)[][] =>
    lay(text, style, { box: { x: 0, y: 0, w: 66, h: 80 }, neighbours: BLANK })!.lines.map(line => [
      line.text,
      line.align,
      line.isFromRight === true,
    ])
  assert.deepEqual(seen('שלום!'), [['שלום!', 'right', true]])
  assert.deepEqual(seen('12 שלום'), [['12 שלום', 'right', true]])
  assert.deepEqual(seen('Tel Aviv (תל אביב)'), [['Tel Aviv (תל אביב)', 'left', false]])
  assert.deepEqual(seen('שלום!', { hAlign: 'left' }), [['שלום!', 'left', true]])
  // The hyphen belongs to the X, also where its line ends.
  assert.deepEqual(
    seen('דגם חדש X-555555', { wrap: true }).map(([text]) => text),
    ['דגם חדש', 'X-\u200e', '555555'],
  )
  // The second line begins with a Latin word.
  assert.deepEqual(seen('שלום ל Müller!\nsecond!', { wrap: true }), [
    ['שלום ל', 'right', true],
    ['Müller!', 'right', true],
    ['second!', 'right', false],
  ])
  assert.deepEqual(lay('القاهرة، مصر', {}, { neighbours: BLANK })!.over, { right: 0, left: 1 })
  // In the first column there is only room on the other side.
  const atEdge: Neighbours = { room: n => (n > 0 && n <= 3 ? 64 : null), shared: () => null }
  const sides = ['القاهرة، مصر', 'القاهرة، مصر '.repeat(9)].map(text => {
    const laid = lay(text, {}, { neighbours: atEdge })!
    return [laid.lines[0]!.align, laid.over.right]
  })
  assert.deepEqual(sides, [
    ['left', 1],
    ['right', 0],
  ])
})

test('an icon leaves a number its room, and gets smaller for it', () => {
  const box = { x: 0, y: 0, w: 64, h: 20 }
  const cases: [textWidth: number, side: number, left: number][] = [
    [30, 14, 47],
    [51, 10, 51],
    [60, 8, 53],
  ]
  for (const [textWidth, side, left] of cases) {
    assert.equal(iconBeside(box, 1, textWidth), side)
    assert.equal(boxBeside(box, side).w, left)
  }
})

test('an icon that is alone in its cell stands where the cell has its contents', () => {
  const box = { x: 100, y: 0, w: 64, h: 20 }
  const lefts = [undefined, 'left', 'center', 'right'].map(align => iconLeft(box, 14, align as Style['hAlign']))
  assert.deepEqual(lefts, [103, 103, 125, 147])
})
