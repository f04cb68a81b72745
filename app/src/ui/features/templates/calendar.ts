// A month on a page, for any month and year.
import { DAY_NAMES, serialToDate } from '../../../engine/core/index.ts'
import type { Workbook } from '../../../engine/index.ts'
import { area, color, Draft, daysFromNow, LOOKS } from './draft.ts'

const WEEKS = 6
const COLUMNS = 'BCDEFGH'

const STAYS = 'What you wrote under the days stays where it is.'

/** The first day of the month. A year of two digits is one of this century. */
const MONTH = 'DATE(K5+IF(K5<100,2000,0),K3,1)'

export function calendar(): Workbook {
  const today = serialToDate(daysFromNow(0))
  const draft = new Draft('Calendar', { landscape: true, fitTall: 1, footer: '' })
  draft.widths(20, ...COLUMNS.split('').map(() => 118), 24, 100, 80).height(1, 1, 48)
  draft
    // A text, unlike a date, reaches over the next cells by itself.
    .put('B1', [[`=TEXT(${MONTH},"mmmm yyyy")`]])
    .style('B1', LOOKS.title, { size: 28, hAlign: 'left' })
    .put('J3', [['Month', today.m]])
    .put('J5', [['Year', today.y]])
    .put('J7', [['Week starts', 'Sunday']])
    .choose('K7', ['Sunday', 'Monday'], { inputMessage: `${STAYS} Choose this before you write there.` })
    .choose(
      'K3',
      Array.from({ length: 12 }, (_, i) => String(i + 1)),
      {
        inputMessage: `${STAYS} Keep a copy of this sheet for each month.`,
        errorMessage: 'Enter the number of a month, from 1 to 12.',
      },
    )
    .put('B3', [[...DAY_NAMES.keys()].map(i => `=TEXT(B$5+${i},"dddd")`)])
    .style('B3:H3', LOOKS.head, { hAlign: 'center' })
    .height(2, 2, 8)
    .height(3, 3, 26)
    // The first day shown, which the rest counts from.
    .put('B5', [[`=${MONTH}-MOD(WEEKDAY(${MONTH})-IF(K7="Monday",2,1),7)`]])
    .height(4, 4, 6)
  for (const cell of ['K3', 'K5', 'K7']) draft.style(cell, LOOKS.input, { hAlign: 'left', vAlign: 'middle' })
  for (const cell of ['J3', 'J5', 'J7']) draft.style(cell, LOOKS.caption, { vAlign: 'middle' })
  for (let week = 0; week < WEEKS; week++) {
    const r = 5 + week * 2
    const days = COLUMNS.split('').map((_, i) => (week + i === 0 ? null : `=$B$5+${week * 7 + i}`))
    draft
      .put(`B${r}`, [days])
      .style(`B${r}:H${r}`, {
        numFmt: 'd',
        bold: true,
        hAlign: 'left',
        indent: 1,
        borders: {
          t: { style: 'thin', color: color('dk2', 0.6) },
          l: { style: 'thin', color: color('dk2', 0.8) },
          r: { style: 'thin', color: color('dk2', 0.8) },
        },
      })
      .style(`B${r + 1}:H${r + 1}`, {
        wrap: true,
        vAlign: 'top',
        size: 10,
        borders: { l: { style: 'thin', color: color('dk2', 0.8) }, r: { style: 'thin', color: color('dk2', 0.8) } },
      })
      .rule(`B${r}:H${r}`, { type: 'formula', formula: `=MONTH(B${r})<>$K$3`, style: { color: '#b5b9c1' } })
      .rule(`B${r}:H${r}`, {
        type: 'formula',
        formula: `=B${r}=TODAY()`,
        style: { fill: color('accent1'), color: '#ffffff' },
      })
      .height(r, r, 24)
      .height(r + 1, r + 1, 58)
  }
  draft.style('B17:H17', { borders: { t: { style: 'thin', color: color('dk2', 0.6) } } })
  // What is chosen beside the month stays off the paper.
  draft.sheet.printArea = area('B1:H17')
  return draft.done()
}
