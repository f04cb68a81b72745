// What a loan costs, and how it is paid back month by month.
import { dateToSerial, serialToDate } from '../../../engine/core/index.ts'
import type { Workbook } from '../../../engine/index.ts'
import { area, Draft, daysFromNow, LOOKS, MONEY, PERCENTAGE, WHOLE_MONEY } from './draft.ts'

/** Months of the longest loan: thirty years. */
const MONTHS = 360
const FIRST = 12
const LAST = FIRST + MONTHS - 1
/** Points of the chart, from the first day of the loan to its last, however long it runs. */
const POINTS = 12

export function loan(): Workbook {
  const { y, m } = serialToDate(daysFromNow(0))
  const draft = new Draft('Loan', { titleRows: `$${FIRST - 1}:$${FIRST - 1}` })
  draft.widths(20, 130, 120, 140, 110, 140, 130, 24, 110, 130).height(1, 1, 40)
  draft
    .put('B1', [['Loan calculator']])
    .style('B1', LOOKS.title)
    .put('B3', [
      ['Loan amount', 24_000],
      ['Interest per year', 0.054],
      ['Years', 5],
      ['First payment', dateToSerial(y, m + 1, 1)],
    ])
    .style('B3:B6', { color: LOOKS.caption.color })
    .style('C3:C6', LOOKS.input)
    .style('C3', { numFmt: MONEY })
    .style('C4', { numFmt: '0.00#%' })
    .style('C6', { numFmt: 'mmm d, yyyy' })
    .style('B3:C6', { vAlign: 'middle' })
    .height(3, 6, 32)
    .put('B8', [['Monthly payment', null, 'Interest in all', null, 'Cost of the loan']])
    .put('B9', [
      ['=IF(C5>0,-PMT(C4/12,C5*12,C3),0)', null, '=SUM(Payments[Interest])', null, '=SUM(Payments[Payment])'],
    ])
    .style('B8:F8', LOOKS.caption)
    .style('B9:F9', LOOKS.figure, { numFmt: WHOLE_MONEY })
    .style('B9', { numFmt: MONEY })
    .height(9, 9, 32)
  draft
    .accept('C4', PERCENTAGE, 'Enter the interest with a percent sign, such as 5.4%.')
    .accept('C5', { type: 'whole', v1: 1, v2: MONTHS / 12 }, 'Enter whole years from 1 to 30.')

  // Each row goes on from the one above it, and stays blank once the loan is paid: a larger payment that is typed into
  // a month ends it sooner.
  draft.put(`B${FIRST - 1}`, [['Month', 'Date', 'Payment', 'Interest', 'Paid back', 'Still owed']])
  for (let r = FIRST; r <= LAST; r++) {
    const owed = r === FIRST ? '$C$3' : `G${r - 1}`
    const show = (formula: string): string => `=IF(B${r}="","",${formula})`
    draft.put(`B${r}`, [
      [
        r === FIRST ? '=IF($B$9=0,"",1)' : `=IF(AND(N(B${r - 1})<$C$5*12,ROUND(N(G${r - 1}),2)>0),B${r - 1}+1,"")`,
        `=IF(OR(B${r}="",$C$6=""),"",EDATE($C$6,B${r}-1))`,
        show(`MIN($B$9,${owed}+E${r})`),
        show(`${owed}*$C$4/12`),
        show(`D${r}-E${r}`),
        show(`MAX(0,${owed}-F${r})`),
      ],
    ])
  }
  draft
    .style(`B${FIRST - 1}:G${FIRST - 1}`, LOOKS.head)
    .style(`C${FIRST - 1}:G${FIRST - 1}`, { hAlign: 'right' })
    .style(`B${FIRST}:B${LAST}`, { hAlign: 'left' })
    .style(`C${FIRST}:C${LAST}`, { numFmt: 'mmm yyyy', hAlign: 'right' })
    .style(`D${FIRST}:G${LAST}`, { numFmt: MONEY })
    .rule(`B${FIRST}:G${LAST}`, {
      type: 'formula',
      formula: `=AND($B${FIRST}<>"",MOD(N($B${FIRST}),2)=0)`,
      style: { fill: '#f7f4f1' },
    })
    .height(FIRST - 1, FIRST - 1, 24)
    .list(`B${FIRST - 1}:G${LAST}`, 'Payments')

  const end = FIRST + POINTS
  draft
    .put(`I${FIRST - 1}`, [['Until', 'Still owed']])
    .style(`I${FIRST - 1}:J${FIRST - 1}`, LOOKS.head)
    .style(`J${FIRST - 1}`, { hAlign: 'right' })
    .style(`I${FIRST}:I${end}`, { numFmt: 'mmm yyyy', hAlign: 'left' })
    .style(`J${FIRST}:J${end}`, { numFmt: MONEY })
    .list(`I${FIRST - 1}:J${end}`, 'Points')
  // Lines that are inserted beside it make more points of it.
  const months = `ROUND($C$5*12*(ROW()-ROW($I$${FIRST - 1})-1)/(ROWS(Points)-1),0)`
  for (let r = FIRST; r <= end; r++) {
    draft.put(`I${r}`, [
      [
        `=IF(OR($B$9=0,$C$6=""),"",EDATE($C$6,${months}-1))`,
        `=IF($B$9=0,"",IF(${months}=0,$C$3,ROUND(N(INDEX(Payments[Still owed],${months})),2)))`,
      ],
    ])
  }
  draft.chart('line', 'plain', `I${FIRST - 1}:J${end}`, 'E2', 366, 150, {
    title: 'Still owed',
    legend: 'none',
    alt: 'What is still owed falls to nothing by the last month',
  })
  // The table behind the chart stays off the paper.
  draft.sheet.printArea = area('A1:G1048576')
  draft.sheet.freeze = { rows: FIRST - 1, cols: 0 }
  return draft.done()
}
