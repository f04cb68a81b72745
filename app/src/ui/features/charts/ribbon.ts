// The ribbon's tab for the selected chart.
import { big, opens, type RibbonTab } from '../../frame/ribbon/items.ts'

export const tabs: readonly RibbonTab[] = [
  {
    id: 'chartDesign',
    label: 'Chart Design',
    ctx: true,
    drawing: true,
    hidden: app => app.findChart(app.selChart) === null,
    groups: [
      { label: 'Chart Layouts', items: [big('chartElements', opens('chartElements'))] },
      { label: 'Chart Styles', items: [big('chartColors', opens('chartColors'))] },
      { label: 'Data', items: [big('chartSwitch'), big('chartSelectData')] },
      { label: 'Type', items: [big('chartChangeType', opens('chartChangeType'))] },
      { label: 'Chart', items: [big('chartFormat'), big('chartPicture'), big('chartDelete')] },
    ],
  },
]
