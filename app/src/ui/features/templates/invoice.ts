// An invoice that adds itself up.
import type { Workbook } from '../../../engine/index.ts'
import { color, DAY, Draft, daysFromNow, LOOKS, MONEY, MUTED, PERCENTAGE } from './draft.ts'

const LINES = [
  ['Website design, home page', 1, 850],
  ['Further pages', 6, 120],
  ['Photographs, edited', 14, 18.5],
  ['Training on site (hours)', 3, 75],
] as const
const FIRST = 15
const LAST = 26

export function invoice(): Workbook {
  const draft = new Draft('Invoice', { footer: '', blackWhite: true, titleRows: `$${FIRST - 1}:$${FIRST - 1}` })
  draft.widths(20, 300, 80, 110, 120).height(1, 1, 44)
  draft
    .put('B1', [['Your Company']])
    .style('B1', LOOKS.title)
    .put('B2', [['12 Harbor Street, Springfield'], ['hello@yourcompany.example']])
    .style('B2:B3', LOOKS.subtitle)
    .put('E1', [['INVOICE']])
    .style('E1', { size: 22, bold: true, color: color('accent1', -0.1), hAlign: 'right' })

  draft
    .put('B6', [['Bill to'], ['Customer name'], ['Street and number'], ['City']])
    .style('B6', LOOKS.caption)
    .style('B7:B9', LOOKS.input)
    .style('B7', { bold: true })
    .put('D6', [
      ['Invoice no.', 'INV-1001'],
      ['Date', daysFromNow(0)],
      ['Days to pay', 30],
      ['Due', '=IF(E7="","",E7+E8)'],
    ])
    .style('D6:D9', LOOKS.caption)
    .style('E6:E9', { hAlign: 'right' })
    .style('E6', LOOKS.input)
    .style('E8', LOOKS.input)
    .style('E7', LOOKS.input, { numFmt: DAY })
    .style('E9', { numFmt: DAY, bold: true })

  draft
    .put('B11', [['Amount due']])
    .style('B11', LOOKS.caption)
    .put('B12', [['=E30']])
    .style('B12', LOOKS.figure, { numFmt: MONEY })
    .height(12, 12, 32)
    .put(`B${FIRST - 1}`, [['Description', 'Quantity', 'Unit price', 'Amount']])
    .style(`B${FIRST - 1}:E${FIRST - 1}`, LOOKS.head)
    .style(`C${FIRST - 1}:E${FIRST - 1}`, { hAlign: 'right' })
    .put(`B${FIRST}`, LINES)
    .style(`B${FIRST}:E${LAST}`, LOOKS.rows)
    .style(`B${FIRST}:D${LAST}`, LOOKS.input)
    .style(`D${FIRST}:E${LAST}`, { numFmt: MONEY })
    .height(FIRST - 1, LAST, 24)
  for (let r = FIRST; r <= LAST; r++) draft.put(`E${r}`, [[`=IF(C${r}*D${r}=0,"",ROUND(C${r}*D${r},2))`]])

  draft
    .put('D27', [['Subtotal']])
    .list(`B${FIRST - 1}:E27`, 'Lines', { hasTotals: true })
    .put('E27', [['=SUM(Lines[Amount])']])
    // Blank cells below the last line look like room for one more, which nothing would sum up.
    .accept('B27:C27', { type: 'custom', formula: '=FALSE' }, 'For another line, insert a row above the subtotal.')
    .put('D28', [
      ['Tax rate', 0.08],
      ['Tax', '=ROUND(E27*E28,2)'],
      ['Total', '=E27+E29'],
    ])
    .style('D27:D29', { color: MUTED })
    .style('E27:E30', { numFmt: MONEY })
    .style('E28', LOOKS.input, { numFmt: '0.0##%' })
    .accept('E28', PERCENTAGE, 'Enter the tax rate with a percent sign, such as 8%.')
    .style('D30:E30', LOOKS.total)
    .height(27, 30, 24)
    .put('B32', [['Thank you for your business. Please name the invoice number when you pay.']])
    .style('B32', { italic: true, color: MUTED })
  return draft.done()
}
