// What the ribbon calls of queries, connections and XML maps.
import type { Query } from '../../../engine/data/query/records.ts'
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
  /** `isNew`: the workbook doesn't hold the query yet. `then` opens the dialog of a first step. */
  openQueryEditor(query: Query, how?: { isNew?: boolean; then?: 'join' | 'append' }): void {},
  queryProperties(query: Query): void {},
  deleteQuery(query: Query): void {},
  refreshQueries(queries: readonly Query[], label?: string): void {},
  changeQueryLoad(query: Query): void {},
  /** Makes a query that copies another, or starts from its result. */
  duplicateQuery(query: Query, reference?: boolean): void {},
  unlinkQueryTable(): void {},

  // XML
  xmlSourcePane(map?: string): void {},
  xmlMapPropsDialog(map?: string): void {},
  xmlImport(): void {},
  xmlExport(map?: string): void {},
}
