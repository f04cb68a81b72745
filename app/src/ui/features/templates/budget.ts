// A month's budget: what was planned, what it came to, and what is left.
import type { Workbook } from '../../../engine/index.ts'
import { Draft, daysFromNow, LOOKS, MUTED, WHOLE_MONEY } from './draft.ts'

const INCOME = [
  ['Salary', 3800, 3800],
  ['Side job', 450, 520],
  ['Interest', 25, 24],
] as const
const EXPENSES = [
  ['Rent', 1250, 1250],
  ['Groceries', 560, 612],
  ['Electricity and water', 180, 164],
  ['Phone and internet', 85, 85],
  ['Transport', 210, 188],
  ['Insurance', 165, 165],
  ['Health', 90, 140],
  ['Clothes', 120, 76],
  ['Eating out', 160, 214],
  ['Leisure', 150, 132],
  ['Savings', 500, 500],
] as const

export function budget(): Workbook {
  const draft = new Draft('Budget')
  draft.widths(20, 190, 115, 115, 115, 24, 110, 110, 110, 110).height(1, 1, 40).height(4, 4, 32)
  draft.put('B1', [['Household budget']]).style('B1', LOOKS.title)
  draft.put('B2', [[daysFromNow(0)]]).style('B2', LOOKS.input, { numFmt: 'mmmm yyyy', hAlign: 'left' })

  draft
    .put('B3', [['Income', 'Expenses', null, 'Left over']])
    .put('B4', [['=D11', '=D25', null, '=D11-D25']])
    .style('B3:E3', LOOKS.caption)
    .style('B4:E4', LOOKS.figure, { numFmt: WHOLE_MONEY })

  const block = (
    first: number,
    title: string,
    lines: readonly (readonly [string, number, number])[],
    isIncome: boolean,
  ): void => {
    const [from, to] = [first + 1, first + lines.length]
    const total = to + 1
    draft.put(`B${first}`, [[title, 'Planned', 'Actual', 'Difference']])
    const difference = (r: number): string => (isIncome ? `=D${r}-C${r}` : `=C${r}-D${r}`)
    for (const [i, [name, planned, actual]] of lines.entries()) {
      draft.put(`B${from + i}`, [[name, planned, actual, difference(from + i)]])
    }
    // Not the sum of the column: a line that people add may have no difference of its own.
    draft.put(`B${total}`, [[`Total ${title.toLowerCase()}`, null, null, difference(total)]])
    draft
      .list(`B${first}:E${total}`, title, { hasTotals: true })
      .put(`C${total}`, [[`=SUM(${title}[Planned])`, `=SUM(${title}[Actual])`]])
      .style(`B${first}:E${first}`, LOOKS.head)
      .style(`C${first}:E${first}`, { hAlign: 'right' })
      .style(`B${from}:E${to}`, LOOKS.rows)
      .style(`C${from}:D${to}`, LOOKS.input)
      .style(`B${total}:E${total}`, LOOKS.total)
      .style(`C${from}:E${total}`, { numFmt: `${WHOLE_MONEY};-${WHOLE_MONEY};–` })
      .rule(`E${from}:E${total}`, { type: 'cellIs', op: 'lt', v1: 0, style: { color: '#c0392b' } })
      .height(first, total, 24)
  }
  // The head stands in row 7, so that the totals above can name the cells.
  block(7, 'Income', INCOME, true)
  block(13, 'Expenses', EXPENSES, false)

  draft
    .put('G7', [['Where the money goes']])
    .style('G7:J7', LOOKS.head)
    .chart('bar', 'clustered', 'B13:D24', 'G8', 440, 408, {
      title: null,
      legend: 'bottom',
      alt: 'Planned and actual amount of each expense, side by side',
    })
    .put('B27', [['Tinted cells are yours to fill in; everything else follows.']])
    .style('B27', { italic: true, color: MUTED })
  return draft.done()
}
