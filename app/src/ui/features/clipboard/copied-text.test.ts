// Cells that are copied into a letter look there as they do on the sheet.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { KEY, parseArea } from '../../../engine/core/index.ts'
import type { Rect, Style } from '../../../engine/types.ts'
import type { App } from '../../app.ts'
import { headlessApp } from '../../testing/headless.ts'
import { copiedText } from './copied-text.ts'

const area = (text: string): Rect => parseArea(text)!
const line = { style: 'thin' } as const

interface Case {
  cells: { readonly [address: string]: string | readonly [text: string, style: Style] }
  also?: (app: App) => void
  copied: string
  has: readonly RegExp[]
  lacks?: RegExp
}

const words = {
  text: 'Old 99, new 79',
  runs: [
    { n: 7, look: { strike: true } },
    { n: 7, look: { bold: true, color: '#ff0000' } },
  ],
}
const cases: { readonly [what: string]: Case } = {
  'the colour that a number format gives losses': {
    cells: { A1: ['-22000', { numFmt: '#,##0;[Red]#,##0' }] },
    copied: 'A1',
    has: [/color:#ff0000;[^>]*text-align:right[^>]*>22,000</i],
  },
  'the look of a table, with numbers at the right': {
    cells: { A1: 'Name', B1: 'Sum', A2: 'a', B2: '5', A3: 'b', B3: '6' },
    also: ({ wb, sheet }) => void wb.addTable(sheet, area('A1:B3')),
    copied: 'A1:B3',
    has: [
      /font-weight:bold;color:#ffffff[^>]*background:#[\da-f]{6}[^>]*>Name</i,
      /text-align:right[^>]*border[^>]*>5</,
    ],
  },
  'what rules make of a cell': {
    cells: { A1: '5', A2: '500', A3: '50' },
    also: ({ sheet }) => {
      sheet.condFormats = [
        { type: 'cellIs', op: 'gt', v1: 100, ranges: [area('A1:A2')], style: { color: '#9c0006', fill: '#ffc7ce' } },
        { type: 'dataBar', color: '#63be7b', gradient: false, ranges: [area('A3')] },
      ]
    },
    copied: 'A1:A3',
    has: [/color:#9c0006[^>]*background:#ffc7ce[^>]*>500</, /linear-gradient\(90deg,#63be7b,#63be7b 100%[^>]*>50</],
    lacks: /ffc7ce[^>]*>5</,
  },
  'number formats, lines and underlines of rules': {
    cells: { A1: '1500', A2: '900', A3: ['7', { borders: { t: line } }] },
    also: ({ sheet }) => {
      const ranges = [area('A1:A3')]
      const over = (v1: number, style: Style) => ({ type: 'cellIs', op: 'gt', v1, ranges, style })
      sheet.condFormats = [
        over(1000, { numFmt: '0.0,"K"', underline: 'single' }),
        over(800, { numFmt: ';;;', borders: { b: line } }),
        over(5, { borders: { b: { style: 'thick' }, l: line } }),
      ]
    },
    copied: 'A1:A3',
    has: [
      /text-decoration:underline[^>]*border-bottom:1px[^>]*border-left:1px[^>]*>1.5K</,
      /border-top:1px[^>]*border-bottom:3px[^>]*border-left[^>]*>7</,
    ],
    lacks: /1500|900/,
  },
  'merged cells, of which a filter hides a row, with the lines around them': {
    cells: { A1: ['Title', { borders: { t: line, l: line } }], C3: ['', { borders: { r: line } }], A4: 'x' },
    also: ({ wb, sheet }) => {
      sheet.merges.push(area('A1:C3'))
      sheet.filteredRows.add(1)
      wb.setStyle(sheet, 0, 2, { borders: { r: line } })
    },
    copied: 'A1:C4',
    has: [
      /<td rowspan="2" colspan="3"[^>]*border-top:1px solid #000;border-right:1px solid #000;border-left[^>]*>Title</,
    ],
  },
  'links, of formulas too, but no scripts': {
    cells: { A1: 'Shop', A2: '=HYPERLINK("mailto:a@example.com","Write")', A3: 'no' },
    also: ({ sheet }) => {
      sheet.links.set(KEY(0, 0), 'https://example.com/?a="b"')
      sheet.links.set(KEY(2, 0), 'javascript:alert(1)')
    },
    copied: 'A1:A3',
    has: [
      /<a href="https:\/\/example.com\/\?a=&quot;b&quot;"[^>]*>Shop</,
      /<a href="mailto:a@example.com"[^>]*>Write</,
    ],
    lacks: /javascript/,
  },
  'lines under and through texts, and single words': {
    cells: {
      A1: ['gone', { strike: true, underline: 'single' }],
      A2: ['Old 99, new 79', { words: { ...words, xml: '' } }],
      A3: ['other text', { words: { ...words, xml: '' } }],
    },
    copied: 'A1:A3',
    has: [
      /text-decoration:underline line-through[^>]*>gone</,
      /<span style="text-decoration:line-through">Old 99,<\/span><span style="font-weight:bold;color:#ff0000"> new 79</,
      />other text</,
    ],
  },
  'a title that runs over blank cells, which are no merged ones': {
    cells: { A1: 'A title that is wider than its column', A2: 'Another that is cut at the next', B2: 'x', C1: '3' },
    copied: 'A1:C2',
    has: [/<td colspan="2" style="[^"]*mso-ignore:colspan">A title/, /<td style="[^"]*">Another/],
  },
  'widths, and hidden columns as wide as before': {
    cells: { A1: '1', B1: '2' },
    also: ({ sheet }) => {
      sheet.colWidths.set(0, 120).set(1, 90)
      sheet.hiddenCols.add(1)
    },
    copied: 'A1:B1',
    has: [/<col width="120"><col width="90">/],
  },
}

for (const [what, { cells, also, copied, has, lacks }] of Object.entries(cases)) {
  test(`a letter gets ${what}`, () => {
    const app = headlessApp()
    const { wb, sheet } = app
    for (const [address, content] of Object.entries(cells)) {
      const { r1, c1 } = area(address)
      const [text, style] = typeof content === 'string' ? [content, null] : content
      wb.setInput(sheet, r1, c1, text)
      if (style) wb.setStyle(sheet, r1, c1, style)
    }
    also?.(app)
    const { html } = copiedText(app, sheet, area(copied))
    for (const pattern of has) assert.match(html, pattern)
    if (lacks) assert.doesNotMatch(html, lacks)
  })
}

test('plain text has a minus where only the colour tells a loss', () => {
  const app = headlessApp()
  const { wb, sheet } = app
  for (const [c, text] of ['-22000', '7', '-0.2'].entries()) {
    wb.setInput(sheet, 0, c, text)
    wb.setStyle(sheet, 0, c, { numFmt: '#,##0;[Red]#,##0' })
  }
  assert.equal(copiedText(app, sheet, area('A1:C1')).text, '-22,000\t7\t0\r\n')
})
