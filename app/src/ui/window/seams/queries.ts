// What the ribbon calls of queries, connections and XML maps.
import type { Query } from '../../../engine/data/query/records.ts'

export const queries = {
  openPowerQuery(): void {},
  /** `isNew`: the workbook doesn't hold the query yet. `firstStep` opens the dialog of one at once. */
  openQueryEditor(query: Query, how?: { isNew?: boolean; firstStep?: 'join' | 'append' }): void {},

  // XML
  xmlSourcePane(map?: string): void {},
  xmlMapPropsDialog(map?: string): void {},
  xmlImport(): void {},
  xmlExport(map?: string): void {},
}
