// What the ribbon calls of queries, connections and XML maps.
import type { QueryRecord } from '../../../engine/workbook/records.ts'
import type { MenuItems } from '../../widgets/index.ts'

export const queries = {
  /** Gets data from a kind of source and shows it in the query editor. */
  getData(source: 'text' | 'workbook' | 'json' | 'web' | 'sqlite' | 'table' | 'enter'): void {},
  combineQueries(how: 'join' | 'append', first?: string): void {},
  recentSourcesMenu(): MenuItems {
    return []
  },
  existingConnections(): void {},
  openPowerQuery(): void {},
  toggleQueriesPane(): void {},
  /** Refresh and layout settings of the query at the active cell. */
  dataProperties(): void {},
  openQueryEditor(query: QueryRecord): void {},
  queryProperties(query: QueryRecord): void {},
  deleteQuery(query: QueryRecord): void {},
  refreshQueries(queries: readonly QueryRecord[], label?: string): void {},
  changeQueryLoad(query: QueryRecord): void {},
  /** Makes a query that copies another, or starts from its result. */
  duplicateQuery(query: QueryRecord, reference?: boolean): void {},
  unlinkQueryTable(): void {},

  // XML
  xmlSourcePane(map?: string): void {},
  xmlMapPropsDialog(map?: string): void {},
  xmlImport(): void {},
  xmlExport(map?: string): void {},
}
