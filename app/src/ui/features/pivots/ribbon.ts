// The ribbon's tabs for the pivot table at the active cell.
import { big, check, column, type RibbonTab, small } from '../../frame/ribbon/items.ts'

export const tabs: readonly RibbonTab[] = [
  {
    id: 'pivotAnalyze',
    label: 'PivotTable Analyze',
    ctx: true,
    hidden: app => app.pivotHere() === null,
    groups: [
      { label: 'PivotTable', items: [{ t: 'pivotName' }] },
      { label: 'Active Field', items: [big('pvSettings')] },
      { label: 'Filter', items: [big('pvSlicer'), big('pvTimeline')] },
      { label: 'Data', items: [big('pvRefresh'), big('pvSource')] },
      { label: 'Actions', items: [column(small('pvClear'), small('pvDelete'))] },
      { label: 'Tools', items: [big('pivotChart'), big('recPivot')] },
      { label: 'Show', items: [check('pvFieldList')] },
    ],
  },
  {
    id: 'pivotDesign',
    label: 'Design',
    ctx: true,
    hidden: app => app.pivotHere() === null,
    groups: [
      {
        label: 'Layout',
        items: [big('pvSubtotals', { drop: true }), big('pvGrand', { drop: true }), big('pvLayout', { drop: true })],
      },
      { label: 'PivotTable Styles', items: [big('pvStyles', { drop: true })] },
    ],
  },
]
