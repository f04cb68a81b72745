// The ribbon's tab for the query whose result is at the active cell.
import { big, column, type RibbonTab, small } from '../../frame/ribbon/items.ts'

export const tabs: readonly RibbonTab[] = [
  {
    id: 'queryTab',
    label: 'Query',
    ctx: true,
    hidden: app => app.queryHere() === null,
    groups: [
      { label: 'Edit', items: [big('qEdit'), column(small('qProps'), small('qDelete'))] },
      { label: 'Load', items: [big('qRefresh'), big('qLoadTo')] },
      { label: 'Reuse', items: [column(small('qDuplicate'), small('qReference'))] },
      { label: 'Combine', items: [column(small('qMerge'), small('qAppend'))] },
    ],
  },
]
