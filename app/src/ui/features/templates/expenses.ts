// Expenses of a trip, by day and by kind.
import type { Workbook } from '../../../engine/index.ts'
import { color, DAY, Draft, daysFromNow, LOOKS, MONEY } from './draft.ts'

const KINDS = ['Travel', 'Hotel', 'Meals', 'Fuel', 'Other']
const LINES = [
  [-12, 'Train to the trade fair', 'Travel', 84],
  [-12, 'Dinner with customers', 'Meals', 126.4],
  [-11, 'Hotel, two nights', 'Hotel', 298],
  [-11, 'Lunch', 'Meals', 18.9],
  [-10, 'Taxi to the station', 'Travel', 27.5],
  [-10, 'Train home', 'Travel', 84],
  [-6, 'Printed brochures', 'Other', 145],
  [-3, 'Fuel for the delivery', 'Fuel', 61.8],
] as const
const FIRST = 9
const LAST = 30

export function expenses(): Workbook {
  const draft = new Draft('Expenses', { titleRows: `$${FIRST - 1}:$${FIRST - 1}` })
  draft.widths(20, 110, 250, 100, 150, 24, 110, 110, 110).height(1, 1, 40)
  draft
    .put('B1', [['Expense report']])
    .style('B1', LOOKS.title)
    .put('B3', [
      ['Name', 'Your name'],
      ['Purpose', 'Trade fair and deliveries'],
      ['Advance paid', 200],
    ])
    .style('B3:B5', LOOKS.caption)
    .style('C3:C5', LOOKS.input, { hAlign: 'left' })
    .style('C5', { numFmt: MONEY })
    .put('D3', [[null, 'To be paid out']])
    .style('E3', LOOKS.caption, { hAlign: 'right' })
    .put('E4', [[`=E${LAST + 1}-C5`]])
    .style('E4', LOOKS.figure, { numFmt: `${MONEY};-${MONEY}`, hAlign: 'right' })
    .height(3, 2 + KINDS.length, 26)
    .style('B3:E5', { vAlign: 'middle' })

  draft
    .put(`B${FIRST - 1}`, [['Date', 'What for', 'Kind', 'Amount']])
    .put(
      `B${FIRST}`,
      LINES.map(([days, ...others]) => [daysFromNow(days), ...others]),
    )
    .put(`B${LAST + 1}`, [['Total']])
    .list(`B${FIRST - 1}:E${LAST + 1}`, 'Expenses', { hasTotals: true })
    .put(`E${LAST + 1}`, [['=SUM(Expenses[Amount])']])
    .style(`B${FIRST - 1}:E${FIRST - 1}`, LOOKS.head)
    .style(`E${FIRST - 1}`, { hAlign: 'right' })
    .style(`B${FIRST}:E${LAST}`, LOOKS.rows, LOOKS.input)
    .style(`B${FIRST}:B${LAST}`, { numFmt: DAY, hAlign: 'left' })
    .style(`B${LAST + 1}:E${LAST + 1}`, LOOKS.total)
    .style(`E${FIRST}:E${LAST + 1}`, { numFmt: MONEY })
    .height(FIRST - 1, LAST + 1, 23)

  // Above the list, so that lines inserted in it leave this whole.
  const [first, last] = [3, 2 + KINDS.length]
  draft
    .choose(`D${FIRST}:D${LAST}`, `=$G$${first}:$G$${last}`, {
      errorMessage: 'Choose one of the kinds beside the list, or change them there first.',
    })
    .put(`G${first - 1}`, [['By kind', 'Amount', 'Share']])
    .put(
      `G${first}`,
      KINDS.map((kind, i) => [
        kind,
        `=SUMIFS(Expenses[Amount],Expenses[Kind],G${first + i})`,
        `=IF($E$${LAST + 1}=0,0,H${first + i}/$E$${LAST + 1})`,
      ]),
    )
    .list(`G${first - 1}:I${last}`, 'Kinds')
    .style(`G${first - 1}:I${first - 1}`, LOOKS.head)
    .style(`H${first - 1}:I${first - 1}`, { hAlign: 'right' })
    .style(`G${first}:I${last}`, LOOKS.rows)
    .style(`G${first}:G${last}`, LOOKS.input)
    .style(`H${first}:H${last}`, { numFmt: MONEY })
    .style(`I${first}:I${last}`, { numFmt: '0%' })
    .rule(`I${first}:I${last}`, {
      type: 'dataBar',
      color: color('accent1', 0.4),
      gradient: false,
      limits: [
        { type: 'num', val: 0 },
        { type: 'num', val: 1 },
      ],
    })
    .chart('doughnut', 'plain', `G${first - 1}:H${last}`, `G${last + 2}`, 330, 300, {
      title: null,
      alt: 'Share of each kind of expense in the total',
    })
  return draft.done()
}
