// Commands on the data model and its measures.

import type { App } from '../../app.ts'
import { call } from '../../window/calls.ts'
import { type CommandRow, type MenuRow, menu } from '../../window/commands.ts'

/** Asks for a measure, of the table at the active cell when there is one. */
function newMeasure(app: App): void {
  const { r, c } = app.sel.active
  app.measureDialog(null, app.wb.tableAt(app.sheet, r, c)?.name)
}

export const commands: readonly CommandRow[] = [
  {
    id: 'relationships',
    label: 'Relationships',
    icon: 'relationships',
    does: call('relationshipsDialog'),
    tip: 'Relate tables in the Data Model, so one PivotTable can use them together.',
    keywords: 'relationships data model power pivot relate tables join',
  },
  {
    id: 'dataModel',
    label: 'Manage Data Model',
    icon: 'dataModel',
    does: call('powerPivotWindow'),
    tip: 'Open the Power Pivot window to see the Data Model.',
    keywords: 'data model power pivot manage dax',
  },
  {
    id: 'ppManage',
    label: 'Manage',
    fullName: 'Manage Data Model in Power Pivot',
    icon: 'dataModel',
    does: call('powerPivotWindow'),
    tip: "Open the Power Pivot window: the Data Model's tables, measures and diagram.",
    keywords: 'power pivot manage data model window',
  },
  { id: 'ppMeasures', label: 'Measures', icon: 'fx', does: menu('ppMeasures'), tip: 'Make or change DAX measures.' },
  {
    id: 'ppNewMeasure',
    label: 'New Measure...',
    icon: 'fx',
    does: newMeasure,
    keywords: 'measure dax calculated field power pivot new',
  },
  {
    id: 'ppManageMeasures',
    label: 'Manage Measures...',
    icon: 'fx',
    does: call('manageMeasuresDialog'),
    keywords: 'measures dax manage power pivot',
  },
  {
    id: 'ppCalcCol',
    label: 'Calculated Column',
    icon: 'customCol',
    does: call('calcColumnDialog'),
    tip: 'Add a column worked out by a DAX formula for each row of a Data Model table.',
    keywords: 'calculated column dax power pivot',
  },
  {
    id: 'ppAddTable',
    label: 'Add to Data Model',
    icon: 'table',
    does: call('addToDataModel'),
    tip: 'Add the table the active cell is in to the Data Model.',
    keywords: 'add to data model power pivot linked table',
  },
  {
    id: 'ppDetect',
    label: 'Detect',
    fullName: 'Detect Relationships',
    icon: 'findRelationships',
    does: call('detectRelationshipsNow'),
    tip: "Find and make relationships between the Data Model's tables.",
    keywords: 'detect relationships auto power pivot',
  },
  {
    id: 'ppPivot',
    label: 'PivotTable',
    fullName: 'PivotTable from Data Model',
    icon: 'pivot',
    does: call('insertPivot', { model: true }),
    tip: 'Insert a PivotTable that uses the Data Model.',
    keywords: 'pivottable data model power pivot',
  },
]

export const menus: { readonly [id: string]: MenuRow } = {
  ppMeasures: [
    { command: 'ppNewMeasure', label: 'New Measure...' },
    { command: 'ppManageMeasures', label: 'Manage Measures...', icon: '' },
  ],
}
