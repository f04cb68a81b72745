// What is in stock, what it is worth, and what must be ordered.
import type { Workbook } from '../../../engine/index.ts'
import { color, Draft, LOOKS, MONEY } from './draft.ts'

const ITEMS = [
  ['A-100', 'Coffee beans, 1 kg', 'Drinks', 42, 20, 14.5],
  ['A-101', 'Green tea, 100 bags', 'Drinks', 12, 15, 6.9],
  ['A-102', 'Apple juice, 6 bottles', 'Drinks', 30, 10, 11.4],
  ['B-200', 'Paper cups, 50', 'Supplies', 85, 40, 3.2],
  ['B-201', 'Napkins, 200', 'Supplies', 22, 30, 2.75],
  ['B-202', 'Cleaning spray', 'Supplies', 9, 6, 4.1],
  ['C-300', 'Chocolate cookies', 'Snacks', 64, 25, 2.3],
  ['C-301', 'Salted almonds', 'Snacks', 18, 20, 3.95],
  ['C-302', 'Granola bars, 12', 'Snacks', 37, 15, 8.6],
  ['D-400', 'Gift box, small', 'Gifts', 14, 10, 12],
  ['D-401', 'Gift box, large', 'Gifts', 4, 8, 21.5],
] as const
const FIRST = 7
const LAST = FIRST + 39

export function inventory(): Workbook {
  const draft = new Draft('Inventory', { titleRows: `$${FIRST - 1}:$${FIRST - 1}` })
  draft.widths(20, 80, 220, 100, 90, 90, 100, 110, 100).height(1, 1, 40)
  draft
    .put('B1', [['Inventory']])
    .style('B1', LOOKS.title)
    .put('B3', [['Items', 'Value in stock', 'To order']])
    .style('B3:D3', LOOKS.caption)
    .style('B4:D4', LOOKS.figure)
    .style('C4', { numFmt: MONEY })
    .height(4, 4, 32)
    .put(`B${FIRST - 1}`, [['No.', 'Item', 'Group', 'In stock', 'At least', 'Unit price', 'Value', 'Status']])
    .put(`B${FIRST}`, ITEMS)
    .style(`B${FIRST - 1}:I${FIRST - 1}`, LOOKS.head)
    .style(`I${FIRST}:I${LAST}`, { hAlign: 'center' })
    .style(`B${FIRST}:I${LAST}`, LOOKS.rows)
    .style(`G${FIRST}:H${LAST}`, { numFmt: MONEY })
    .rule(`E${FIRST}:E${LAST}`, { type: 'dataBar', color: color('accent2', 0.5), gradient: false })
    .rule(`I${FIRST}:I${LAST}`, {
      type: 'cellIs',
      op: 'eq',
      v1: 'Order',
      style: { color: '#c0392b', fill: '#fbe4e1', bold: true },
    })
    .height(FIRST - 1, LAST, 24)
  for (let r = FIRST; r <= LAST; r++) {
    // Not everybody numbers what is on the shelf.
    const isBlank = `B${r}&C${r}=""`
    draft.put(`H${r}`, [[`=IF(${isBlank},"",E${r}*G${r})`, `=IF(${isBlank},"",IF(E${r}<F${r},"Order","OK"))`]])
  }
  draft
    .list(`B${FIRST - 1}:I${LAST}`, 'Stock', { hasButtons: true })
    .put('B4', [
      ['=SUMPRODUCT(--(Stock[No.]&Stock[Item]<>""))', '=SUM(Stock[Value])', '=COUNTIF(Stock[Status],"Order")'],
    ])
  draft.sheet.freeze = { rows: FIRST - 1, cols: 0 }
  return draft.done()
}
