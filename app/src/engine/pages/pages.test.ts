import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Workbook } from '../index.ts'
import { PRINT_AREAS } from '../workbook/kept.ts'
import { PAGE_DEFAULTS, type PageSetupChange } from '../workbook/page-setup.ts'
import type { Sheet } from '../workbook/sheet.ts'
import { hfFrom, hfTo } from './header-codes.ts'
import { fillCodes, headerParts, joinParts } from './header-texts.ts'
import { colSpan, layOutPages, rowSpan } from './layout.ts'
import type { TextEnd } from './printed-area.ts'
import { PageStrip } from './strip.ts'

/** A sheet with something in its last cell. Columns are 64 pixels wide, rows 20 high. */
function sheetTo(r: number, c: number, change: PageSetupChange = {}): Sheet {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.setInput(sheet, r, c, 'x')
  const { margins, ...others } = change
  sheet.pageSetup = { ...PAGE_DEFAULTS, ...others, margins: { ...PAGE_DEFAULTS.margins, ...margins } }
  return sheet
}
/** Where texts end whose letters are 8 pixels wide. */
const textEnd =
  (sheet: Sheet): TextEnd =>
  (r, c) => {
    let left = String(sheet.getValue(r, c)).length * 8 - sheet.colWidth(c)
    while (left > 0) left -= sheet.colWidth(++c)
    return c
  }
const pagesOf = (sheet: Sheet): string[] =>
  layOutPages(sheet, textEnd(sheet))!.list.map(({ r1, c1, r2, c2 }) => `${r1}-${r2} ${c1}-${c2}`)

// Letter with normal margins has room for 912 × 681.6 pixels: 45 rows and 10 columns.
const cases: { what: string; sheet: () => Sheet; pages: string[] }[] = [
  { what: 'a small sheet takes one page', sheet: () => sheetTo(9, 3), pages: ['0-9 0-3'] },
  {
    what: 'pages go down first, then to the right',
    sheet: () => sheetTo(49, 11),
    pages: ['0-44 0-9', '45-49 0-9', '0-44 10-11', '45-49 10-11'],
  },
  {
    what: 'or to the right first',
    sheet: () => sheetTo(49, 11, { order: 'over' }),
    pages: ['0-44 0-9', '0-44 10-11', '45-49 0-9', '45-49 10-11'],
  },
  { what: 'landscape turns the paper', sheet: () => sheetTo(32, 13, { landscape: true }), pages: ['0-32 0-13'] },
  {
    what: 'half the size has room for twice as much',
    sheet: () => sheetTo(90, 20, { scale: 50 }),
    pages: ['0-90 0-20'],
  },
  {
    what: 'one page wide, as many tall as it takes',
    sheet: () => sheetTo(99, 19, { fitWide: 1 }),
    pages: ['0-85 0-19', '86-99 0-19'],
  },
  {
    what: 'the size that another program has found stays where it is about the same',
    sheet: () => sheetTo(95, 19, { fitWide: 1, fittedScale: 47 }),
    pages: ['0-95 0-19'],
  },
  {
    what: 'and is left alone when the sheet has become smaller, or too wide for it',
    sheet: () => sheetTo(99, 19, { fitWide: 1, fittedScale: 40 }),
    pages: ['0-85 0-19', '86-99 0-19'],
  },
  { what: 'one page at all', sheet: () => sheetTo(99, 11, { fitWide: 1, fitTall: 1 }), pages: ['0-99 0-11'] },
  {
    what: 'repeated rows leave less room on the pages after them',
    sheet: () => sheetTo(99, 3, { titleRows: '$1:$5' }),
    pages: ['0-44 0-3', '45-84 0-3', '85-99 0-3'],
  },
  {
    what: 'but never all of it',
    sheet: () => sheetTo(99, 3, { titleRows: '$1:$60' }),
    pages: ['0-44 0-3', '45-89 0-3', '90-99 0-3'],
  },
  {
    what: 'hidden rows take no room, and a break at one counts for the next',
    sheet() {
      const sheet = sheetTo(59, 0)
      for (let r = 10; r < 30; r++) sheet.hiddenRows.add(r)
      sheet.breaks = { rows: [20], cols: [] }
      return sheet
    },
    pages: ['0-29 0-0', '30-59 0-0'],
  },
  {
    what: 'a row higher than the page has one to itself',
    sheet() {
      const sheet = sheetTo(2, 0)
      sheet.rowHeights.set(1, 1000)
      return sheet
    },
    pages: ['0-0 0-0', '1-1 0-0', '2-2 0-0'],
  },
  {
    what: 'several print areas of a file fall on pages of their own, in one size',
    sheet() {
      const sheet = sheetTo(99, 19, { fitWide: 1 })
      const areas = [
        { r1: 0, c1: 0, r2: 60, c2: 19 },
        { r1: 5, c1: 2, r2: 8, c2: 4 },
      ]
      sheet.printArea = areas[0]!
      sheet.kept = { elements: [{ name: PRINT_AREAS, element: { xml: '', rels: [] }, areas: [areas] }] }
      return sheet
    },
    pages: ['0-60 0-19', '5-8 2-4'],
  },
  {
    what: 'a print area is all that is printed',
    sheet() {
      const sheet = sheetTo(99, 19)
      sheet.printArea = { r1: 5, c1: 2, r2: 8, c2: 4 }
      return sheet
    },
    pages: ['5-8 2-4'],
  },
  {
    what: 'a print area of whole columns ends with the sheet',
    sheet() {
      const sheet = sheetTo(29, 5)
      sheet.printArea = { r1: 0, c1: 1, r2: 1_048_575, c2: 2 }
      return sheet
    },
    pages: ['0-29 1-2'],
  },
  {
    what: 'formulas without a text at the end need no paper',
    sheet() {
      const sheet = sheetTo(2, 1)
      for (let r = 3; r < 300; r++) sheet.wb.setInput(sheet, r, 3, '=""')
      return sheet
    },
    pages: ['0-2 0-1'],
  },
  {
    what: 'no blank page at the end, where the last columns have cells only further up',
    sheet() {
      const sheet = sheetTo(49, 3)
      sheet.wb.setInput(sheet, 2, 11, 'Notes')
      return sheet
    },
    pages: ['0-44 0-9', '45-49 0-9', '0-44 10-11'],
  },
  {
    what: 'nor where all that stands there is hidden',
    sheet() {
      const sheet = sheetTo(49, 3)
      for (const r of [2, 46, 47]) sheet.wb.setInput(sheet, r, 11, 'Notes')
      sheet.merges.push({ r1: 46, c1: 11, r2: 47, c2: 12 })
      for (const r of [46, 47]) sheet.hiddenRows.add(r)
      return sheet
    },
    pages: ['0-44 0-9', '45-49 0-9', '0-44 10-12'],
  },
  {
    what: 'but one for the end of a long text',
    sheet() {
      const sheet = sheetTo(49, 3)
      sheet.wb.setInput(sheet, 2, 11, 'Notes')
      sheet.wb.setInput(sheet, 48, 9, 'These goods stay ours until they are paid for')
      return sheet
    },
    pages: ['0-44 0-9', '45-49 0-9', '0-44 10-14', '45-49 10-14'],
  },
  {
    what: 'texts that run on past the last column are printed whole',
    sheet() {
      const sheet = sheetTo(2, 9)
      sheet.wb.setInput(sheet, 1, 9, 'Deliver after six')
      sheet.wb.setInput(sheet, 2, 8, 'This one ends at the x beside it')
      return sheet
    },
    pages: ['0-2 0-9', '0-2 10-11'],
  },
  {
    what: 'and make the sheet smaller where it is to fit a page',
    sheet() {
      const sheet = sheetTo(2, 9, { fitWide: 1 })
      sheet.wb.setInput(sheet, 1, 9, 'Deliver after six')
      return sheet
    },
    pages: ['0-2 0-11'],
  },
  {
    what: 'a turned shape is printed whole',
    sheet() {
      const sheet = sheetTo(2, 1)
      const arrow = { id: 'o1', kind: 'shape', type: 'rightArrow', anchor: { r: 5, c: 1, dx: 0, dy: 0 } }
      sheet.objects.push({ ...arrow, w: 160, h: 40, rot: 90 } as never)
      return sheet
    },
    // It stands from 60 pixels above its frame to 60 below it.
    pages: ['0-9 0-2'],
  },
  {
    what: 'a chart beside the cells is printed whole',
    sheet() {
      const sheet = sheetTo(2, 1)
      const anchor = { r: 4, c: 3, dx: 10, dy: 0 }
      sheet.charts.push({ id: 'c1', type: 'column', series: [], anchor, w: 120, h: 60 } as never)
      return sheet
    },
    pages: ['0-6 0-5'],
  },
]
for (const { what, sheet, pages } of cases) test(what, () => assert.deepEqual(pagesOf(sheet()), pages))

test('a blank sheet has no pages', () => {
  const wb = new Workbook()
  wb.setStyle(wb.sheets[0]!, 5, 5, { bold: true })
  assert.equal(layOutPages(wb.sheets[0]!), null)
})

test('a million rows fall into pages', () => {
  const sheet = sheetTo(1_048_575, 9, { fitWide: 1 })
  assert.equal(layOutPages(sheet)!.list.length, 23_302)
})

test('a cell in the last corner does not take all memory', () => {
  assert.throws(() => layOutPages(sheetTo(1_048_575, 16_383)), /too many pages/)
})

test('rows and columns to repeat are read as people type them', () => {
  assert.deepEqual(rowSpan('$1:$3'), { first: 0, last: 2 })
  assert.deepEqual(rowSpan('4'), { first: 3, last: 3 })
  assert.deepEqual(colSpan('b:$A'), { first: 0, last: 1 })
  for (const text of ['', 'A1', '0:3', '$1:$9999999']) assert.equal(rowSpan(text), null)
  for (const text of ['', '1:2', 'XFE:XFF']) assert.equal(colSpan(text), null)
})

test('headers have three parts and codes', () => {
  const facts = { page: 2, pages: 5, file: 'Sales & Co', sheet: 'May', now: 45_000.5 }
  assert.equal(
    fillCodes('Page &[Page] of &[Pages], R&D, &[file]/&[Sheet] &[Date] &[Time]', facts),
    'Page 2 of 5, R&D, Sales & Co/May 3/15/2023 12:00 PM',
  )
  for (const text of ['', 'Centre', 'a||c', '|b|c']) assert.equal(joinParts(headerParts(text)), text)
  assert.deepEqual(headerParts('|b|c|d'), ['', 'b', 'c|d'])
  for (const parts of [
    ['', 'Sales | Marketing', ''],
    ['|', 'a||b', '&[Page]|&[Pages]'],
    ['', '', '|'],
  ]) {
    assert.deepEqual(headerParts(joinParts(parts)), parts)
    assert.deepEqual(headerParts(hfFrom(hfTo(joinParts(parts)))), parts, 'files keep them')
  }
})

test('blank pages go on behind the printed ones', () => {
  const strip = new PageStrip({
    count: 1_048_576,
    printed: { first: 0, last: 59 },
    starts: [0, 45],
    room: 912,
    titles: null,
    titleSize: 0,
    sizeOf: i => (i === 70 ? 100 : 20),
    next: i => (i >= 5 && i < 10 ? 10 : i),
    evenFrom: 71,
  })
  const cases: [line: number, first: number, last: number, used: number][] = [
    [3, 0, 44, 800],
    [45, 45, 85, 900],
    [86, 86, 130, 900],
    [1_000_000, 999_986, 1_000_030, 900],
    [1_048_575, 1_048_541, 1_048_575, 700],
    [44, 0, 44, 800],
  ]
  for (const [line, first, last, used] of cases) {
    assert.deepEqual(strip.pageOf(line), { first, last, used, titles: 0 }, `line ${line}`)
  }
})
