// The tabs that are there only while something is selected that they are about.
import type { App } from '../../app.ts'
import { big, check, column, opens, type RibbonGroup, type RibbonTab, small } from './items.ts'
import { ARRANGE } from './tabs.ts'

const SIZE: RibbonGroup = {
  label: 'Size',
  items: [{ t: 'objSize' }, column(small('objSize'), small('objFormat'), small('objDelete'))],
}
/** Slicers and timelines can't be turned. */
const ARRANGE_UPRIGHT: RibbonGroup = {
  label: 'Arrange',
  items: [ARRANGE.items[0]!, column(small('align', opens('alignMenu')), small('groupObj', opens('groupMenu')))],
}
const ACCESSIBILITY: RibbonGroup = { label: 'Accessibility', items: [big('objAlt')] }

const FORMAT = {
  slicer: [
    { label: 'Slicer', items: [{ t: 'slicerCaption' }, column(small('slicerSettings'), small('slicerClear'))] },
    { label: 'Slicer Styles', items: [big('slicerStyle', opens('slicerStyles'))] },
    ARRANGE_UPRIGHT,
    { label: 'Buttons', items: [{ t: 'slicerCols' }] },
    SIZE,
  ],
  timeline: [
    {
      label: 'Timeline',
      items: [{ t: 'slicerCaption' }, column(small('timelineLevel', opens('timelineLevels')), small('slicerClear'))],
    },
    { label: 'Timeline Styles', items: [big('timelineStyle', opens('timelineStyles'))] },
    ARRANGE_UPRIGHT,
    SIZE,
  ],
  picture: [
    { label: 'Adjust', items: [big('changePic')] },
    {
      label: 'Picture Styles',
      items: [
        big('picStyles', opens('picStyles')),
        column(small('picBorder', opens('shapeOutline')), small('shapeEffects', opens('shapeEffects'))),
      ],
    },
    ACCESSIBILITY,
    ARRANGE,
    SIZE,
  ],
  shape: [
    {
      label: 'Insert Shapes',
      items: [big('shapes', opens('shapesGallery')), column(small('editObjText'), small('textBox'))],
    },
    {
      label: 'Shape Styles',
      items: [
        big('fmtShapeStyles', opens('shapeStyles')),
        column(
          small('shapeFill', opens('shapeFill')),
          small('shapeOutline', opens('shapeOutline')),
          small('shapeEffects', opens('shapeEffects')),
        ),
      ],
    },
    {
      label: 'WordArt Styles',
      items: [
        big('fmtWordArt', opens('wordArtGallery')),
        column(small('textFill', opens('textFill')), small('textOptions', opens('textOptions'))),
      ],
    },
    ACCESSIBILITY,
    ARRANGE,
    SIZE,
  ],
} satisfies { [kind: string]: readonly RibbonGroup[] }

/** What the selected objects have in common. */
function kindOf(app: App): keyof typeof FORMAT {
  const all = app.slicersSelected()
  if (all) return all
  return app.selectedObjs().every(({ kind }) => kind === 'pic') ? 'picture' : 'shape'
}

export const CONTEXT_TABS: readonly RibbonTab[] = [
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
  {
    id: 'chartDesign',
    label: 'Chart Design',
    ctx: true,
    hidden: app => app.findChart(app.selChart) === null,
    groups: [
      { label: 'Chart Layouts', items: [big('chartElements', opens('chartElements'))] },
      { label: 'Chart Styles', items: [big('chartColors', opens('chartColors'))] },
      { label: 'Data', items: [big('chartSwitch'), big('chartSelectData')] },
      { label: 'Type', items: [big('chartChangeType', opens('chartChangeType'))] },
      { label: 'Chart', items: [big('chartFormat'), big('chartPicture'), big('chartDelete')] },
    ],
  },
  {
    id: 'shapeFormat',
    label: 'Shape Format',
    labelFn: app => app.objFormatLabel(),
    ctx: true,
    hidden: app => app.selectedObjs().length === 0,
    groups: app => FORMAT[kindOf(app)],
  },
]
