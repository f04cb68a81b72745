// Things to do, with what is due and how far they are.
import type { Workbook } from '../../../engine/index.ts'
import { color, DAY, Draft, daysFromNow, LOOKS } from './draft.ts'

const TASKS = [
  ['Send the offer to Miller & Sons', 'High', 'Anna', -2, 'In progress'],
  ['Book the room for the workshop', 'Medium', 'Ben', 1, 'Done'],
  ['Order office supplies', 'Low', 'Carla', 3, 'Not started'],
  ['Prepare the quarterly figures', 'High', 'Anna', 4, 'In progress'],
  ['Renew the insurance', 'Medium', 'Dev', 9, 'Not started'],
  ['Update the price list', 'Medium', 'Ben', 12, 'Not started'],
  ['Plan the summer party', 'Low', 'Carla', 30, 'Not started'],
] as const
const FIRST = 7
const LAST = 45

export function toDo(): Workbook {
  const draft = new Draft('To do', { titleRows: `$${FIRST - 1}:$${FIRST - 1}` })
  draft.widths(20, 300, 90, 90, 110, 110, 110).height(1, 1, 40)
  draft
    .put('B1', [['To-do list']])
    .style('B1', LOOKS.title)
    .put('B3', [['Done', 'Open', null, 'Overdue']])
    .style('B3:E3', LOOKS.caption)
    .style('B4:E4', LOOKS.figure)
    .style('B4', { numFmt: '0%' })
    .rule('E4', { type: 'cellIs', op: 'gt', v1: 0, style: { color: '#c0392b' } })
    .height(4, 4, 32)
    .put(`B${FIRST - 1}`, [['Task', 'Priority', 'Who', 'Due', 'Status', 'Time left']])
    .put(
      `B${FIRST}`,
      TASKS.map(([task, priority, who, days, state]) => [task, priority, who, daysFromNow(days), state]),
    )
    .style(`B${FIRST - 1}:G${FIRST - 1}`, LOOKS.head)
    .style(`B${FIRST}:G${LAST}`, LOOKS.rows)
    .style(`E${FIRST}:E${LAST}`, { numFmt: DAY, hAlign: 'left' })
    .choose(`C${FIRST}:C${LAST}`, ['High', 'Medium', 'Low'])
    .choose(`F${FIRST}:F${LAST}`, ['Not started', 'In progress', 'Done'])
    .rule(`B${FIRST}:G${LAST}`, {
      type: 'formula',
      formula: `=$F${FIRST}="Done"`,
      style: { color: '#9aa0ab', strike: true },
    })
    .rule(`C${FIRST}:C${LAST}`, {
      type: 'cellIs',
      op: 'eq',
      v1: 'High',
      style: { color: color('accent1', -0.25), bold: true },
    })
    .rule(`G${FIRST}:G${LAST}`, { type: 'cellIs', op: 'eq', v1: 'Overdue', style: { color: '#c0392b', bold: true } })
    .height(FIRST - 1, LAST, 24)
  for (let r = FIRST; r <= LAST; r++) {
    const left = `E${r}-TODAY()`
    draft.put(`G${r}`, [
      [
        `=IF(OR(B${r}="",E${r}="",F${r}="Done"),"",IF(${left}<0,"Overdue",IF(${left}=0,"Today",IF(${left}=1,"1 day",${left}&" days"))))`,
      ],
    ])
  }
  draft
    .list(`B${FIRST - 1}:G${LAST}`, 'Tasks', { hasButtons: true })
    .put('B4', [
      [
        '=IF(COUNTA(Tasks[Task])=0,0,COUNTIF(Tasks[Status],"Done")/COUNTA(Tasks[Task]))',
        '=COUNTA(Tasks[Task])-COUNTIF(Tasks[Status],"Done")',
        null,
        '=COUNTIF(Tasks[Time left],"Overdue")',
      ],
    ])
  draft.sheet.freeze = { rows: FIRST - 1, cols: 0 }
  return draft.done()
}
