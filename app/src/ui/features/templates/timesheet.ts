// A week of working hours, with breaks and overtime.
import { serialToDate } from '../../../engine/core/index.ts'
import type { Workbook } from '../../../engine/index.ts'
import { color, Draft, daysFromNow, LOOKS, MONEY } from './draft.ts'

const DAYS = [
  ['8:00 AM', '4:45 PM', 0.75],
  ['8:15 AM', '5:30 PM', 0.75],
  ['8:00 AM', '4:30 PM', 0.5],
  ['9:00 AM', '6:45 PM', 1],
  ['8:00 AM', '2:00 PM', 0],
  [null, null, null],
  [null, null, null],
] as const
const FIRST = 9
const LAST = FIRST + DAYS.length - 1
const TOTAL = LAST + 1
/** Lines with hours on the date of each line; at least 1 for those that have no hours or no date. */
const LINES_A_DAY = '(COUNTIFS(Days[Date],Days[Date],Days[Hours],">0")+(Days[Hours]<=0)+(Days[Date]=""))'
/** Times are parts of a day. */
const LAST_MINUTE = 0.99999
/** Hours that are less were typed as a time: 38:30 is 1.6 days. */
const LEAST_WEEK = 3
const LEAST_BREAK = 0.1

export function timesheet(): Workbook {
  const today = daysFromNow(0)
  const monday = today - ((serialToDate(today).wd + 6) % 7)
  const draft = new Draft('Timesheet', { landscape: true })
  draft.widths(20, 130, 110, 100, 100, 100, 100, 130).height(1, 1, 40)
  draft
    .put('B1', [['Weekly timesheet']])
    .style('B1', LOOKS.title)
    .put('B3', [
      ['Name', 'Your name'],
      ['Week starting', monday],
      ['Hours per week', 40],
      ['Hourly rate', 24],
    ])
    .style('B3:B6', LOOKS.caption)
    .style('C3:C6', LOOKS.input, { hAlign: 'left' })
    .style('C4', { numFmt: 'mmm d, yyyy' })
    .style('C6', { numFmt: MONEY })
    .put('E3', [['Hours', null, 'Overtime', 'Pay']])
    .put('E4', [[`=G${TOTAL}`, null, `=IF(C5="",0,MAX(0,G${TOTAL}-C5))`, '=E4*C6+G4*C6*0.5']])
    .style('E3:H3', LOOKS.caption)
    .style('E4:H4', LOOKS.figure, { numFmt: '0.00' })
    .style('H4', { numFmt: MONEY })
    .height(3, 6, 28)
    .style('B3:H6', { vAlign: 'middle' })
    .put('E5', [['Overtime is paid one and a half times.']])
    .style('E5', LOOKS.caption)

  draft.put(`B${FIRST - 1}`, [['Day', 'Date', 'Start', 'End', 'Break (hours)', 'Hours', 'Balance']])
  for (const [i, [start, end, pause]] of DAYS.entries()) {
    const r = FIRST + i
    draft.put(`B${r}`, [
      [
        `=IF(C${r}="","",TEXT(C${r},"dddd"))`,
        `=IF($C$4="","",$C$4+${i})`,
        start,
        end,
        pause,
        `=IF(COUNT(D${r}:E${r})=2,MOD(E${r}-D${r},1)*24-F${r},0)`,
      ],
    ])
  }
  draft
    .put(`B${TOTAL}`, [['Total', null, null, null, null, null, `=IF(C5="","",G${TOTAL}-C5)`]])
    .list(`B${FIRST - 1}:H${TOTAL}`, 'Days', { hasTotals: true })
    .put(`F${TOTAL}`, [['=SUM(Days[Break (hours)])', '=SUM(Days[Hours])']])
    .accept(`D${FIRST}:E${LAST}`, { type: 'time', v1: 0, v2: LAST_MINUTE }, 'Enter a time, such as 8:30 or 5 PM.')
    .accept('C5', { type: 'decimal', v1: LEAST_WEEK, v2: 168 }, 'Enter hours as a number, such as 38.5.')
    .accept(
      `F${FIRST}:F${LAST}`,
      { type: 'custom', formula: `=OR(F${FIRST}=0,F${FIRST}>=${LEAST_BREAK})` },
      'Enter hours as a number, such as 0.5 for 30 minutes.',
    )
  // A day may have several lines: its balance counts all of them. After five days the week is done, and all is more.
  for (let r = FIRST; r <= LAST; r++) {
    // Three lines of a day are a third each, which may not add up to a whole exactly.
    const daysBefore = `SUMPRODUCT((Days[Date]<C${r})*(Days[Date]<>"")*(Days[Hours]>0)/${LINES_A_DAY})`
    const balance = `SUMIFS(Days[Hours],Days[Date],C${r})-IF(${daysBefore}<4.5,$C$5/5,0)`
    draft.put(`H${r}`, [[`=IF(OR(C${r}="",G${r}=0,$C$5=""),"",${balance})`]])
  }
  draft
    .style(`B${FIRST - 1}:H${FIRST - 1}`, LOOKS.head)
    .style(`D${FIRST - 1}:H${FIRST - 1}`, { hAlign: 'right' })
    .style(`B${FIRST}:H${LAST}`, LOOKS.rows)
    .style(`C${FIRST}:C${LAST}`, { numFmt: 'mmm d', hAlign: 'left' })
    .style(`D${FIRST}:E${LAST}`, LOOKS.input, { numFmt: 'h:mm AM/PM' })
    .style(`F${FIRST}:F${LAST}`, LOOKS.input)
    .style(`B${TOTAL}:H${TOTAL}`, LOOKS.total)
    .style(`F${FIRST}:G${TOTAL}`, { numFmt: '0.00' })
    .style(`H${FIRST}:H${TOTAL}`, { numFmt: '+0.00;-0.00;0.00', hAlign: 'right' })
    .rule(`H${FIRST}:H${TOTAL}`, { type: 'cellIs', op: 'lt', v1: 0, style: { color: '#c0392b' } })
    .rule(`G${FIRST}:G${LAST}`, {
      type: 'dataBar',
      color: color('accent1', 0.4),
      gradient: false,
      // A day off has no bar.
      limits: [{ type: 'num', val: 0 }, { type: 'max' }],
    })
    .height(FIRST - 1, TOTAL, 26)
    .put(`B${TOTAL + 3}`, [['Signature', null, null, 'Approved by']])
    .style(`B${TOTAL + 3}:C${TOTAL + 3}`, LOOKS.caption, { borders: { t: { style: 'thin' } } })
    .style(`E${TOTAL + 3}:G${TOTAL + 3}`, LOOKS.caption, { borders: { t: { style: 'thin' } } })
  return draft.done()
}
