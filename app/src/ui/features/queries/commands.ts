// Commands that get data and keep it fresh.

import type { Query } from '../../../engine/workbook/query-records.ts'
import type { App } from '../../app.ts'
import { call } from '../../window/calls.ts'
import { type CommandRow, type MenuRow, menu } from '../../window/commands.ts'

/** Does something with the query that loads the table at the active cell. */
const withQuery = (run: (app: App, query: Query) => void) => (app: App) => {
  const query = app.queryHere()
  if (query) run(app, query)
}

const hasLinks = ({ wb }: App): boolean => Array.isArray(wb.props['links']) && wb.props['links'].length > 0

export const commands: readonly CommandRow[] = [
  {
    id: 'getData',
    label: 'Get Data',
    icon: 'getData',
    does: menu('getData'),
    tip: 'Get data from files, databases and the web, and shape it before it goes on a sheet.',
    keywords: 'power query import get transform data source',
  },
  {
    id: 'fromText',
    label: 'From Text/CSV',
    icon: 'csv',
    does: call('getData', 'text'),
    tip: 'Import data from a text or CSV file.',
    keywords: 'csv import text file',
  },
  {
    id: 'fromWeb',
    label: 'From Web',
    icon: 'web',
    does: call('getData', 'web'),
    tip: 'Get a table from a web page, or JSON or CSV at a web address.',
    keywords: 'web url html table json import',
  },
  {
    id: 'fromTable',
    label: 'From Table/Range',
    icon: 'fromTable',
    does: call('getData', 'table'),
    tip: 'Shape the selected table in the Power Query Editor.',
    keywords: 'power query table range',
  },
  {
    id: 'fromWorkbook',
    label: 'From Workbook',
    icon: 'workbookFile',
    does: call('getData', 'workbook'),
    tip: 'Get a table or sheet from another workbook.',
    keywords: 'import excel workbook xlsx file',
  },
  {
    id: 'fromJson',
    label: 'From JSON',
    icon: 'jsonFile',
    does: call('getData', 'json'),
    tip: 'Get a list of records from a JSON file.',
    keywords: 'json import file',
  },
  {
    id: 'fromDatabase',
    label: 'From SQLite Database',
    icon: 'database',
    does: call('getData', 'sqlite'),
    tip: 'Get a table, a view or the result of a SQL statement from a SQLite database.',
    keywords: 'sqlite database sql db import',
  },
  {
    id: 'enterData',
    label: 'Enter Data',
    icon: 'table',
    does: call('getData', 'enter'),
    tip: 'Type or paste a small table and make a query from it.',
    keywords: 'blank query enter data',
  },
  {
    id: 'combineMerge',
    label: 'Merge',
    icon: 'mergeQ',
    does: call('combineQueries', 'join'),
    tip: 'Bring columns from one query into another, for the rows that match.',
    keywords: 'merge queries join lookup',
  },
  {
    id: 'combineAppend',
    label: 'Append',
    icon: 'appendQ',
    does: call('combineQueries', 'append'),
    tip: 'Add the rows of one query below another.',
    keywords: 'append queries union stack',
  },
  {
    id: 'fromTextLegacy',
    label: 'From Text (Legacy)',
    icon: 'csv',
    does: call('importTextFile'),
    tip: 'Put a text file straight onto the sheet at the active cell.',
  },
  {
    id: 'recentSources',
    label: 'Recent Sources',
    icon: 'recentSources',
    does: menu('recentSources'),
    tip: 'Get data again from a file or web address you used lately.',
  },
  { id: 'existingConn', label: 'Existing Connections', icon: 'connections', does: call('existingConnections') },
  {
    id: 'powerQuery',
    label: 'Launch Power Query Editor',
    icon: 'queries',
    does: call('openPowerQuery'),
    keywords: 'power query editor queries',
  },
  {
    id: 'refreshAll',
    label: 'Refresh All',
    icon: 'refresh',
    kbd: 'Ctrl+Alt+F5',
    does: call('refreshAllData'),
    tip: 'Refresh every query and PivotTable in the workbook, then recalculate.',
  },
  {
    id: 'queriesPane',
    label: 'Queries & Connections',
    icon: 'queries',
    does: call('toggleQueriesPane'),
    on: app => app.isPaneOpen('queries'),
    tip: 'Show the queries in this workbook.',
  },
  {
    id: 'connProps',
    label: 'Properties',
    icon: 'properties',
    does: call('dataProperties'),
    tip: 'Refresh and layout settings for the query of the selected table.',
  },
  {
    id: 'editLinks',
    label: 'Edit Links',
    icon: 'editLinks',
    does: call('editLinks'),
    enabled: hasLinks,
    tip: 'See and update the other workbooks this one takes values from.',
    keywords: 'edit links external workbook source break link',
  },
  {
    id: 'qEdit',
    label: 'Edit',
    icon: 'queries',
    does: withQuery((app, query) => app.openQueryEditor(query)),
    enabled: app => app.queryHere() !== null,
    tip: 'Change this query in the Power Query Editor.',
  },
  {
    id: 'qProps',
    label: 'Properties',
    icon: 'properties',
    does: withQuery((app, query) => app.queryProperties(query)),
    enabled: app => app.queryHere() !== null,
  },
  {
    id: 'qDelete',
    label: 'Delete',
    icon: 'clear',
    does: withQuery((app, query) => app.deleteQuery(query)),
    enabled: app => app.queryHere() !== null,
  },
  {
    id: 'qRefresh',
    label: 'Refresh',
    icon: 'refresh',
    kbd: 'Alt+F5',
    does: withQuery((app, query) => app.refreshQueries([query])),
    enabled: app => app.queryHere() !== null,
  },
  {
    id: 'qLoadTo',
    label: 'Load To',
    icon: 'table',
    does: withQuery((app, query) => app.changeQueryLoad(query)),
    enabled: app => app.queryHere() !== null,
  },
  {
    id: 'qDuplicate',
    label: 'Duplicate',
    icon: 'dupCol',
    does: withQuery((app, query) => app.duplicateQuery(query)),
    enabled: app => app.queryHere() !== null,
  },
  {
    id: 'qReference',
    label: 'Reference',
    icon: 'connections',
    does: withQuery((app, query) => app.duplicateQuery(query, true)),
    enabled: app => app.queryHere() !== null,
    tip: 'A new query that starts from this one.',
  },
  {
    id: 'qMerge',
    label: 'Merge',
    icon: 'mergeQ',
    does: withQuery((app, query) => app.combineQueries('join', query.name)),
    enabled: app => app.queryHere() !== null,
  },
  {
    id: 'qAppend',
    label: 'Append',
    icon: 'appendQ',
    does: withQuery((app, query) => app.combineQueries('append', query.name)),
    enabled: app => app.queryHere() !== null,
  },
  {
    id: 'tblQRefresh',
    label: 'Refresh',
    icon: 'refresh',
    kbd: 'Alt+F5',
    does: call('refreshHere'),
    enabled: app => app.queryHere() !== null,
  },
  {
    id: 'tblUnlink',
    label: 'Unlink',
    icon: 'editLinks',
    does: call('unlinkQueryTable'),
    enabled: app => app.queryHere() !== null,
    tip: "Keep the table's data and remove its query.",
  },
]

export const menus: { readonly [id: string]: MenuRow } = {
  getData: [
    { label: 'From File', icon: 'csv', offers: ['fromWorkbook', 'fromText', 'fromJson'] },
    { label: 'From Database', icon: 'database', offers: ['fromDatabase'] },
    { label: 'From Other Sources', icon: 'getData', offers: ['fromTable', 'fromWeb', 'enterData'] },
    '-',
    { label: 'Combine Queries', icon: 'mergeQ', offers: ['combineMerge', 'combineAppend'] },
    { label: 'Legacy Wizards', icon: 'csv', offers: ['fromTextLegacy'] },
    '-',
    'powerQuery',
  ],
  recentSources: { lines: app => app.recentSourcesMenu() },
}
