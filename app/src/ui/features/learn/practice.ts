// The small workbooks that lessons are practised on. Each is made new when its lesson starts.

import type { StylePatch } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { Workbook } from '../../../engine/workbook/workbook.ts'
import type { App } from '../../app.ts'
import { area } from '../templates/draft.ts'

type Entry = string | number | null
type Rows = readonly (readonly Entry[])[]
/** Formats by the cells that have them. */
type Formats = { readonly [cells: string]: StylePatch }

const HEAD: StylePatch = { bold: true, fill: '#f3e3d6' }
const BOLD: StylePatch = { bold: true }
const DOLLARS: StylePatch = { numFmt: '$#,##0' }

function fill(wb: Workbook, sheet: Sheet, rows: Rows, widths: readonly number[], formats: Formats): void {
  for (const [r, row] of rows.entries()) {
    for (const [c, entry] of row.entries()) {
      if (entry !== null && entry !== '') wb.setInput(sheet, r, c, String(entry))
    }
  }
  for (const [c, width] of widths.entries()) sheet.colWidths.set(c, width)
  for (const [cells, patch] of Object.entries(formats)) {
    const { r1, c1, r2, c2 } = area(cells)
    for (let r = r1; r <= r2; r++) for (let c = c1; c <= c2; c++) wb.setStyle(sheet, r, c, patch)
  }
}

/** A workbook with one sheet, filled as if its rows had been typed. Widths are pixels, from column A on. */
function practice(rows: Rows, widths: readonly number[], formats: Formats = {}): Workbook {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  sheet.name = 'Practice'
  wb.batch(() => fill(wb, sheet, rows, widths, formats))
  return wb
}
/** The same with a first row that looks like headings. */
const headed = (rows: Rows, widths: readonly number[], formats: Formats = {}): Workbook =>
  practice(rows, widths, { [`A1:${'ABCDEF'[rows[0]!.length - 1]}1`]: HEAD, ...formats })

/** An entry of a list that goes round and round. */
const nth = <T>(list: readonly T[], i: number): T => list[i % list.length]!

const SUPPLIES: Rows = [
  ['Item', 'Qty', 'Price', 'Total'],
  ['Wire', 3, 89.5],
  ['Breakers', 12, 9.75],
  ['Boxes', 40, 1.2],
  ['Connectors', 100, 0.18],
  ['Tape', 6, 3.49],
]
const WITH_TOTALS = SUPPLIES.map((row, i) => (i === 0 ? row : [...row, `=B${i + 1}*C${i + 1}`]))

const JOBS = ['Service call', 'Panel upgrade', 'Lighting', 'Outlets']
const TOWNS = ['Ilion', 'Herkimer', 'Mohawk', 'Frankfort']

const DATED: Rows = [
  ['Date', 'Town', 'Job', 'Amount'],
  ['1/5/2026', 'Ilion', 'Panel upgrade', 1850],
  ['1/20/2026', 'Herkimer', 'Outlets', 240],
  ['2/3/2026', 'Ilion', 'Lighting', 615],
  ['2/14/2026', 'Mohawk', 'Service call', 125],
  ['3/2/2026', 'Herkimer', 'Generator', 1320],
  ['3/9/2026', 'Ilion', 'Outlets', 300],
  ['3/18/2026', 'Mohawk', 'Lighting', 480],
]

/** A job of the half year that is looked at for what stands out: four a month, for more money each month. */
function jobOf(k: number): Entry[] {
  const month = 1 + Math.floor(k / 4)
  const isIlion = (3 * k + (k > 11 ? 1 : 0)) % 4 === 3 && k % 2 === 1
  const amount = nth([140, 1850, 615, 240], k) + 35 * month + 20 * (k % 3)
  return [`${month}/${2 + 7 * (k % 4)}/2026`, isIlion ? 'Ilion' : nth(TOWNS, 3 * k), nth(JOBS, k), amount]
}

function twoWeeks(): Workbook {
  const head = ['Job', 'Town', 'Amount']
  const widths = [130, 100, 100]
  const first: Rows = [
    head,
    ['Panel upgrade', 'Ilion', 1850],
    ['Outlets', 'Herkimer', 240],
    ['Lighting', 'Ilion', 615],
    ['Service call', 'Mohawk', 125],
    ['Generator', 'Herkimer', 1320],
  ]
  const second: Rows = [
    head,
    ['Ceiling fans', 'Mohawk', 380],
    ['Panel upgrade', 'Frankfort', 1975],
    ['Outlets', 'Ilion', 210],
    ['Hot tub wiring', 'Herkimer', 860],
    ['Service call', 'Ilion', 140],
  ]
  const wb = practice(first, widths)
  wb.sheets[0]!.name = 'Week 1'
  fill(wb, wb.addSheet('Week 2'), second, widths, {})
  return wb
}

/** The workbooks by the ids of their lessons. */
export const BOOKS = {
  // Telephone numbers keep their zeros and plus signs as texts.
  basics: () => headed([['Name', 'Phone']], [120, 120], { 'B2:B20': { numFmt: '@' } }),
  supplies: () => headed(SUPPLIES, [110, 60, 70, 80]),
  autoSum: () => headed([...WITH_TOTALS, [null, null, 'Total']], [110, 60, 70, 80], { C7: BOLD }),
  money: () => headed(WITH_TOTALS, [110, 60, 80, 90]),
  chart: () =>
    headed(
      [
        ['Month', 'Sales', 'Costs'],
        ['Jan', 4200, 3100],
        ['Feb', 5100, 3500],
        ['Mar', 3900, 3300],
        ['Apr', 6800, 4100],
        ['May', 7400, 4600],
        ['Jun', 8100, 5000],
      ],
      [80, 80, 80],
      { 'B2:C7': DOLLARS },
    ),
  filter: () =>
    headed(
      [
        ['Job', 'Town', 'Amount'],
        ['Panel upgrade', 'Ilion', 1850],
        ['Outlets', 'Herkimer', 240],
        ['Lighting', 'Ilion', 615],
        ['Service call', 'Mohawk', 125],
        ['Generator hookup', 'Herkimer', 1320],
      ],
      [140, 90, 80],
    ),
  table: () =>
    headed(
      [
        ['Job', 'Town', 'Hours', 'Rate'],
        ['Panel upgrade', 'Ilion', 6, 85],
        ['Outlets', 'Herkimer', 2, 85],
        ['Lighting', 'Ilion', 3.5, 95],
        ['Service call', 'Mohawk', 1, 125],
        ['Generator hookup', 'Herkimer', 8, 95],
      ],
      [140, 90, 70, 70, 90],
      { 'D2:D6': DOLLARS },
    ),
  pivot: () => headed(DATED, [90, 90, 120, 80], { 'D2:D8': DOLLARS }),
  slicer: () =>
    practice(
      [
        ...DATED.slice(0, 6),
        ['3/9/2026', 'Frankfort', 'Outlets', 300],
        ...DATED.slice(7),
        ['3/27/2026', 'Ilion', 'Service call', 150],
      ],
      [90, 90, 120, 80],
      { 'D2:D9': DOLLARS },
    ),
  subtotal: () =>
    headed(
      [
        ['Town', 'Job', 'Amount'],
        ['Herkimer', 'Outlets', 240],
        ['Herkimer', 'Generator', 1320],
        ['Ilion', 'Panel upgrade', 1850],
        ['Ilion', 'Lighting', 615],
        ['Ilion', 'Outlets', 300],
        ['Mohawk', 'Service call', 125],
        ['Mohawk', 'Lighting', 480],
      ],
      [100, 120, 80],
      { 'C2:C8': DOLLARS },
    ),
  getData: () =>
    headed(
      [
        ['Job', 'Town', 'Amount', 'Notes'],
        ['Panel upgrade', 'ilion', 1850, 'call first'],
        ['Outlets', 'HERKIMER', 240],
        ['Lighting', 'ilion', 615, 'bring a ladder'],
        ['Service call', 'mohawk', 125],
        ['Generator', 'herkimer', 1320, 'key at desk'],
      ],
      [120, 90, 80, 110],
    ),
  macros: twoWeeks,
  analyzeData: () =>
    headed([['Date', 'Town', 'Job', 'Amount'], ...Array.from({ length: 24 }, (_, k) => jobOf(k))], [90, 100, 120, 90], {
      'D2:D25': DOLLARS,
    }),
  solver: () =>
    practice(
      [
        [null, 'Chairs', 'Tables'],
        ['How many', 0, 0, 'Profit'],
        ['Profit each', 45, 80, '=SUMPRODUCT(B2:C2,B3:C3)'],
        [null, null, null, 'Used', null, 'Have'],
        ['Wood (ft)', 5, 20, '=SUMPRODUCT($B$2:$C$2,B5:C5)', null, 400],
        ['Hours', 10, 15, '=SUMPRODUCT($B$2:$C$2,B6:C6)', null, 450],
      ],
      [86, 56, 56, 62, 14, 48],
      { 'B1:C1': HEAD, D2: HEAD, D4: HEAD, F4: HEAD, 'B3:D3': DOLLARS },
    ),
  evaluate: () =>
    headed(
      [
        ['Job', 'Hours', 'Rate', 'Total'],
        ['Panel upgrade', 6, 85, '=B2*C2'],
        ['Outlets', 3, 85, '=B3*C3'],
        ['Lighting', 4, 90, '=B4*C4'],
        [],
        ['Bill', null, null, '=IF(SUM(D2:D4)>1000,SUM(D2:D4)*0.9,SUM(D2:D4))'],
      ],
      [120, 70, 70, 90],
      { 'C2:C6': DOLLARS, 'D2:D6': { numFmt: '$#,##0.00' } },
    ),
  waterfall: () =>
    headed(
      [
        ['Step', 'Amount'],
        ['Start', 5000],
        ['Jobs paid', 2400],
        ['Refunds', -600],
        ['Wages', -1800],
        ['Parts', -900],
        ['End', '=SUM(B2:B6)'],
      ],
      [110, 90],
      { 'B2:B7': DOLLARS },
    ),
  shapes: () =>
    headed(
      [
        ['Job', 'Price'],
        ['Panel upgrade', 2400],
        ['New circuits', 850],
        ['Lighting', 620],
        ['Total', '=SUM(B2:B4)'],
      ],
      [130, 90],
      { 'B2:B5': DOLLARS, 'A5:B5': BOLD },
    ),
  draw: () =>
    headed(
      [
        ['Job', 'Hours', 'Price'],
        ['Panel upgrade', 6, 2400],
        ['New circuits', 3, 850],
        ['Lighting', 2, 620],
        ['Service call', 1, 150],
        ['Total', '=SUM(B2:B5)', '=SUM(C2:C5)'],
      ],
      [130, 70, 90],
      { 'C2:C6': DOLLARS, A6: BOLD, C6: BOLD },
    ),
  freeze: () => {
    const rows = Array.from({ length: 60 }, (_, k) => [
      `11/${((k + 1) % 28) + 1}/2026`,
      `Job ${k + 1}`,
      ((k + 1) % 7) + 1,
    ])
    return headed([['Date', 'Job', 'Hours'], ...rows], [90, 110, 60])
  },
  themes: () =>
    practice(
      [
        ['Job', 'Quoted', 'Billed'],
        ['Panel upgrade', 2400, 2550],
        ['Outlets', 640, 600],
        ['Lighting', 980, 1120],
        ['Service call', 300, 340],
      ],
      [120, 80, 80],
      { 'B2:C5': DOLLARS },
    ),
  iconSets: () =>
    headed(
      [
        ['Job', 'Town', 'Amount'],
        ['Panel upgrade', 'Ilion', 2400],
        ['Outlets', 'Herkimer', 240],
        ['Lighting', 'Ilion', 980],
        ['Service call', 'Mohawk', 150],
        ['Generator', 'Herkimer', 1850],
        ['Ceiling fans', 'Frankfort', 620],
      ],
      [120, 90, 90],
      { 'C2:C7': DOLLARS },
    ),
  // More than one printed page.
  pageLayout: () => {
    const rows = Array.from({ length: 60 }, (_, k) => {
      const i = k + 1
      return [`11/${Math.ceil(i / 2)}/2026`, nth(JOBS, i), nth(TOWNS, 3 * i), 100 + ((137 * i) % 1900)]
    })
    return headed([['Date', 'Job', 'Town', 'Amount'], ...rows], [90, 120, 90, 80], { 'D2:D61': DOLLARS })
  },
  controls: () =>
    headed(
      [['Job', 'Paid?', 'Amount'], ['Panel upgrade', null, 2400], [], ['Owed', null, '=IF(B2,0,C2)']],
      [120, 70, 90],
      { C2: DOLLARS, C4: DOLLARS, A4: BOLD },
    ),
  smartArt: () => headed([['How a job goes']], [160]),
} satisfies { readonly [lesson: string]: () => Workbook }

// ---- what the window adds ----

export function tableOfJobs(app: App): void {
  app.doCreateTable(area('A1:D9'), true, 'TableStyleMedium2')
}

/** A table and a chart in the colours of the theme. */
export function tableAndChart(app: App): void {
  app.doCreateTable(area('A1:C5'), true, 'TableStyleMedium2')
  app.setSelection(area('A1:C5'))
  app.insertChart('column', 'clustered')
  const chart = app.sheet.charts[0]
  if (chart) {
    Object.assign(chart, {
      palette: 'theme',
      w: 400,
      h: 230,
      title: 'Jobs this week',
      anchor: { r: 1, c: 4, dx: 0, dy: 0 },
    })
  }
  app.selectChart(null)
}
