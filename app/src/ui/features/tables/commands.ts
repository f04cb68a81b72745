// Commands on tables.

import type { App } from '../../app.ts'
import { call, dialog } from '../../window/calls.ts'
import type { CommandRow } from '../../window/commands.ts'

const inTable = (app: App): boolean => app.tableHere() !== null

export const commands: readonly CommandRow[] = [
  {
    id: 'formatTable',
    label: 'Format as Table',
    icon: 'table',
    does: app => app.formatAsTableMenu(app.ribbon.lastAnchor),
    keywords: 'table style banded rows format as table',
  },
  {
    id: 'table',
    label: 'Table',
    icon: 'table',
    kbd: 'Ctrl+T',
    does: call('newTable'),
    tip: 'Create a table to organize and analyze related data.',
    keywords: 'table format as table list structured',
  },
  {
    id: 'tblStyles',
    label: 'Table Styles',
    icon: 'table',
    does: app => app.formatAsTableMenu(app.ribbon.lastAnchor),
    enabled: inTable,
  },
  {
    id: 'tblInsertRows',
    label: 'Insert Table Rows',
    icon: 'insertCells',
    does: call('insertTableRows'),
    enabled: inTable,
  },
  {
    id: 'tblDeleteRows',
    label: 'Delete Table Rows',
    icon: 'deleteCells',
    does: call('deleteTableRows'),
    enabled: inTable,
  },
  { id: 'tblResize', label: 'Resize Table', icon: 'resize', does: call('resizeTableUI'), enabled: inTable },
  { id: 'tblConvert', label: 'Convert to Range', icon: 'convert', does: call('convertTableToRange'), enabled: inTable },
  {
    id: 'tblRemoveDup',
    label: 'Remove Duplicates',
    icon: 'removeDup',
    does: dialog('removeDuplicates'),
    enabled: inTable,
  },
  {
    id: 'tblSlicer',
    label: 'Insert Slicer',
    icon: 'slicer',
    does: call('insertSlicerDialog'),
    enabled: inTable,
    tip: 'Add buttons that filter this table with one click.',
  },
  {
    id: 'tblHeader',
    label: 'Header Row',
    icon: 'table',
    does: call('toggleHeaderRow'),
    enabled: inTable,
    check: true,
    on: app => app.tableHere()?.header !== false && inTable(app),
    tip: "Show or hide the table's header row.",
  },
  {
    id: 'tblTotals',
    label: 'Total Row',
    icon: 'autosum',
    kbd: 'Ctrl+Shift+T',
    does: call('toggleTotalRow'),
    check: true,
    on: app => app.tableHere()?.totals === true,
    keywords: 'total row table sum',
  },
  {
    id: 'tblBandRows',
    label: 'Banded Rows',
    icon: 'table',
    does: call('toggleTableProp', 'bandRows'),
    check: true,
    on: app => app.tableHere()?.bandRows === true,
  },
  {
    id: 'tblFirstCol',
    label: 'First Column',
    icon: 'table',
    does: call('toggleTableProp', 'firstCol'),
    check: true,
    on: app => app.tableHere()?.firstCol === true,
  },
  {
    id: 'tblLastCol',
    label: 'Last Column',
    icon: 'table',
    does: call('toggleTableProp', 'lastCol'),
    check: true,
    on: app => app.tableHere()?.lastCol === true,
  },
  {
    id: 'tblBandCols',
    label: 'Banded Columns',
    icon: 'table',
    does: call('toggleTableProp', 'bandCols'),
    check: true,
    on: app => app.tableHere()?.bandCols === true,
  },
  {
    id: 'tblFilterBtn',
    label: 'Filter Button',
    icon: 'filter',
    does: call('toggleTableProp', 'showFilter'),
    check: true,
    on: app => app.tableHere()?.showFilter === true,
  },
]
