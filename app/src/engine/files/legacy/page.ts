// How the sheets of an .xls file go on paper.
import { hfFrom } from '../../pages/header-codes.ts'
import { PAPER2 } from '../../pages/paper.ts'
import type { Fields } from './records.ts'
import type { PageValues, RecordReaders, SheetReading } from './sheet-reading.ts'

/** Inches: what margins are where a file does not say it, and what no margin can be. */
const USUAL = { top: 1, bottom: 1, left: 0.75, right: 0.75, header: 0.5, footer: 0.5 }
const WIDEST = 20

const margin =
  (edge: string) =>
  (fields: Fields, { page }: SheetReading): void => {
    page.margins[edge] = fields.f64()
  }

/** Reads an option that is on when its number is 1. */
const option =
  (name: string) =>
  (fields: Fields, { page }: SheetReading): void => {
    if (fields.u16() === 1) page.options[name] = true
  }

const text =
  (name: string) =>
  (fields: Fields, { page }: SheetReading): void => {
    const own = fields.left >= 3 ? fields.text() : ''
    if (own) page.options[name] = hfFrom(own)
  }

/** Rows or columns with which a page begins. */
const breaks =
  (lines: 'rows' | 'cols') =>
  (fields: Fields, { data }: SheetReading): void => {
    const count = fields.u16()
    data.breaks ??= { rows: [], cols: [] }
    for (let i = 0; i < count && fields.left >= 6; i++) {
      data.breaks[lines].push(fields.u16())
      fields.skip(4)
    }
  }

/** What the outline and the printed page share a record for. */
function readProperties(fields: Fields, { page, data }: SheetReading): void {
  const flags = fields.u16()
  page.fits = (flags & 0x0100) !== 0
  if ((flags & 0x0040) === 0) data.summaryAbove = true
  if ((flags & 0x0080) === 0) data.summaryLeft = true
}

export const PAGE_RECORDS: RecordReaders = [
  [0x0014, text('header')],
  [0x0015, text('footer')],
  [0x0026, margin('left')],
  [0x0027, margin('right')],
  [0x0028, margin('top')],
  [0x0029, margin('bottom')],
  [0x0083, option('centerH')],
  [0x0084, option('centerV')],
  [0x002a, option('headings')],
  [0x002b, option('gridlines')],
  [0x0081, readProperties],
  [0x00a1, (fields, { page }) => (page.setup = fields)],
  [0x001b, breaks('rows')],
  [0x001a, breaks('cols')],
]

/** The flags of a page setup. */
const OVER_THEN_DOWN = 0x01
const PORTRAIT = 0x02
const NO_PRINTER = 0x04
const BLACK_AND_WHITE = 0x08
const NO_ORIENTATION = 0x40
const NUMBERED = 0x80

function readSetup(fields: Fields, { margins, options, fits }: PageValues): void {
  const [paper, scale, first, wide, tall, flags] = [
    fields.u16(),
    fields.u16(),
    fields.i16(),
    fields.u16(),
    fields.u16(),
    fields.u16(),
  ]
  const size = PAPER2.get(paper)
  if (!(flags & NO_PRINTER)) {
    if (!(flags & (NO_ORIENTATION | PORTRAIT))) options.landscape = true
    if (size) options.paper = size
    if (scale >= 10 && scale <= 400 && scale !== 100) options[fits ? 'fittedScale' : 'scale'] = scale
  }
  if (fits) Object.assign(options, { fitWide: wide || null, fitTall: tall || null })
  if (flags & OVER_THEN_DOWN) options.order = 'over'
  if (flags & BLACK_AND_WHITE) options.blackWhite = true
  if (flags & NUMBERED) options.firstPage = String(first)
  margins.header = fields.skip(4).f64()
  margins.footer = fields.f64()
}

/** Gives the sheet its page setup once all records are read. */
export function finishPage({ data, page }: SheetReading): void {
  const { setup, margins, options } = page
  if (setup && setup.left >= 32) readSetup(setup, page)
  if (Object.keys(margins).length > 0) {
    options.margins = Object.fromEntries(
      Object.entries(USUAL).map(([edge, usual]) => {
        const own = margins[edge] ?? usual
        return [edge, own >= 0 && own < WIDEST ? Math.round(own * 1000) / 1000 : usual]
      }),
    )
  }
  if (Object.keys(options).length > 0) data.pageSetup = options
}
