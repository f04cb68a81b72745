// Commands on pivot tables, slicers and timelines.

import { isDateField, type Pivot, partAt, valueAt } from '../../../engine/data/pivot/index.ts'
import type { App } from '../../app.ts'
import { showMenuBelow } from '../../widgets/index.ts'
import { call } from '../../window/calls.ts'
import { type CommandRow, type MenuRow, menu } from '../../window/commands.ts'
import { withFirst } from '../drawing/commands.ts'
import { levelOf } from '../slicers/timeline.ts'

const inPivot = (app: App): boolean => app.pivotHere() !== null
const hasValues = (pivot: Pivot | null): boolean => pivot !== null && pivot.vals.length > 0

/** Opens the settings of the dates or the value field at the active cell, of the first value field at other cells. */
function editValueField(app: App): void {
  const { r, c } = app.sel.active
  const pivot = app.pivotHere()
  const part = pivot && partAt(app.sheet, pivot, r, c)
  const { field } = part?.cell ?? {}
  if (pivot && part && field !== undefined && isDateField(part.result.src, field)) app.pivotFieldSettings(pivot, field)
  else if (pivot && hasValues(pivot)) app.valueFieldSettings(pivot, (part && valueAt(pivot, part)) ?? 0)
}

function pickPivotStyle(app: App): void {
  const pivot = app.pivotHere()
  if (!pivot) return
  const pick = (style: string | null): void =>
    app.updatePivot(pivot, 'PivotTable Style', changed => {
      changed.style = style
      delete changed.headsOnly
    })
  const gallery = app.tableStyleGallery(pick, pivot.style ?? undefined)
  showMenuBelow(gallery, app.ribbon.lastAnchor, { x: 300, label: 'PivotTable Styles' })
}

/** What a step of the selected timeline is. */
function levelName(app: App): string {
  const [object] = app.selectedObjs()
  return object?.kind === 'timeline' ? levelOf(object).label : 'Time Level'
}

/** Entries that each give the pivot table at the active cell other settings; the present ones are ticked. */
const settings = (
  undoLabel: string,
  choices: readonly { label: string; is: (pivot: Pivot) => boolean; sets: Partial<Pivot> }[],
): MenuRow => ({
  lines: app => {
    const pivot = app.pivotHere()
    if (!pivot) return []
    return choices.map(({ label, is, sets }) => ({
      label,
      checked: is(pivot),
      run: () => app.updatePivot(pivot, undoLabel, changed => void Object.assign(changed, sets)),
    }))
  },
})
const totals = (label: string, grandRows: boolean, grandCols: boolean) => ({
  label,
  is: (pivot: Pivot) => (pivot.grandRows !== false) === grandRows && (pivot.grandCols !== false) === grandCols,
  sets: { grandRows, grandCols },
})
const isTabular = (pivot: Pivot): boolean => pivot.layout === 'tabular'
const ofSlicers = (id: string): MenuRow => ({
  lines: app => app.slicerMenuItems(id) ?? [],
})

export const commands: readonly CommandRow[] = [
  {
    id: 'pivotTable',
    label: 'PivotTable',
    icon: 'pivot',
    does: call('insertPivot'),
    tip: 'Summarize data with a PivotTable.',
    keywords: 'pivot table summarize report crosstab',
  },
  {
    id: 'recPivot',
    label: 'Recommended PivotTables',
    icon: 'recPivot',
    does: call('recommendedPivots'),
    keywords: 'pivot recommended summary',
  },
  {
    id: 'pvRefresh',
    label: 'Refresh',
    fullName: 'Refresh PivotTable',
    icon: 'refresh',
    kbd: 'Alt+F5',
    does: call('refreshPivot'),
    enabled: inPivot,
    keywords: 'update reload',
  },
  {
    id: 'pvSlicer',
    label: 'Insert Slicer',
    fullName: 'Insert Slicer for PivotTable',
    icon: 'slicer',
    does: call('insertSlicerDialog'),
    enabled: inPivot,
    tip: 'Add buttons that filter this PivotTable with one click.',
  },
  {
    id: 'pvTimeline',
    label: 'Insert Timeline',
    icon: 'timeline',
    does: call('insertTimelineDialog'),
    enabled: inPivot,
    tip: 'Add a date strip that filters this PivotTable by month, quarter, year or day.',
  },
  {
    id: 'pvSource',
    label: 'Change Data Source',
    icon: 'getData',
    does: call('changePivotSource'),
    enabled: inPivot,
    keywords: 'range pivot data',
  },
  {
    id: 'pvFieldList',
    label: 'Field List',
    icon: 'properties',
    does: call('togglePivotPane'),
    enabled: inPivot,
    check: true,
    on: app => app.isPaneOpen('pivot'),
  },
  {
    id: 'pvClear',
    label: 'Clear',
    fullName: 'Clear PivotTable',
    icon: 'clear',
    does: call('clearPivot'),
    enabled: inPivot,
  },
  { id: 'pvDelete', label: 'Delete PivotTable', icon: 'deleteCells', does: call('deletePivot'), enabled: inPivot },
  {
    id: 'pvSettings',
    label: 'Field Settings',
    icon: 'formatCells',
    does: editValueField,
    enabled: app => hasValues(app.pivotHere()),
  },
  { id: 'pvSubtotals', label: 'Subtotals', icon: 'subtotal', does: menu('pvSubtotals'), enabled: inPivot },
  { id: 'pvGrand', label: 'Grand Totals', icon: 'autosum', does: menu('pvGrand'), enabled: inPivot },
  { id: 'pvLayout', label: 'Report Layout', icon: 'table', does: menu('pvLayout'), enabled: inPivot },
  {
    id: 'pvStyles',
    label: 'PivotTable Styles',
    icon: 'cellStyles',
    does: pickPivotStyle,
    enabled: inPivot,
  },
  {
    id: 'pivotChart',
    label: 'PivotChart',
    icon: 'chartPivot',
    does: call('insertPivotChart'),
    keywords: 'pivot chart graph',
  },
  {
    id: 'slicer',
    label: 'Slicer',
    icon: 'slicer',
    does: call('insertSlicerDialog'),
    tip: 'Add buttons that filter a table or PivotTable with one click.',
    keywords: 'slicer filter buttons',
  },
  {
    id: 'timeline',
    label: 'Timeline',
    icon: 'timeline',
    does: call('insertTimelineDialog'),
    tip: 'Add a date strip that filters a PivotTable by month, quarter, year or day.',
    keywords: 'timeline date filter period',
  },
  { id: 'slicerSettings', label: 'Slicer Settings', icon: 'options', does: call('slicerSettingsDialog') },
  { id: 'slicerStyle', label: 'Slicer Styles', icon: 'cellStyles', does: menu('slicerStyles') },
  { id: 'timelineStyle', label: 'Timeline Styles', icon: 'cellStyles', does: menu('timelineStyles') },
  { id: 'timelineLevel', label: 'Time Level', icon: 'dateF', does: menu('timelineLevels'), label2: levelName },
  {
    id: 'slicerClear',
    label: 'Clear Filter',
    fullName: 'Clear Filter of Slicer',
    icon: 'clearFilter',
    does: withFirst((app, object) => app.slicerClear(object)),
  },
]

export const menus: { readonly [id: string]: MenuRow } = {
  pvSubtotals: settings('Subtotals', [
    { label: 'Do Not Show Subtotals', is: pivot => pivot['subtotals'] === false, sets: { subtotals: false } },
    { label: 'Show All Subtotals', is: pivot => pivot['subtotals'] !== false, sets: { subtotals: true } },
  ]),
  pvGrand: settings('Grand Totals', [
    totals('Off for Rows and Columns', false, false),
    totals('On for Rows and Columns', true, true),
    totals('On for Rows Only', true, false),
    totals('On for Columns Only', false, true),
  ]),
  pvLayout: settings('Report Layout', [
    { label: 'Show in Compact Form', is: pivot => !isTabular(pivot), sets: { layout: 'compact' } },
    { label: 'Show in Tabular Form', is: isTabular, sets: { layout: 'tabular' } },
  ]),
  slicerStyles: ofSlicers('slicerStyles'),
  timelineStyles: ofSlicers('timelineStyles'),
  timelineLevels: ofSlicers('timelineLevels'),
}
