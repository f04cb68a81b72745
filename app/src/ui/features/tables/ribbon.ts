// The ribbon's tab for the table at the active cell.
import { big, check, column, type RibbonTab, small } from '../../frame/ribbon/items.ts'

export const tabs: readonly RibbonTab[] = [
  {
    id: 'tableDesign',
    label: 'Table Design',
    ctx: true,
    hidden: app => app.tableHere() === null,
    groups: app => [
      { label: 'Properties', items: [{ t: 'tableName' }, small('tblResize')] },
      {
        label: 'Tools',
        items: [column(small('pivotTable'), small('tblRemoveDup'), small('tblConvert')), big('tblSlicer')],
      },
      ...(app.queryHere()
        ? [{ label: 'External Table Data', items: [big('tblQRefresh'), column(small('tblUnlink'), small('qProps'))] }]
        : []),
      {
        label: 'Table Style Options',
        items: [
          column(check('tblHeader'), check('tblTotals'), check('tblBandRows')),
          column(check('tblFirstCol'), check('tblLastCol'), check('tblBandCols')),
          column(check('tblFilterBtn')),
        ],
      },
      { label: 'Table Styles', items: [big('tblStyles', { drop: true })] },
    ],
  },
]
