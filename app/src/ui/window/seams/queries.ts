// What the ribbon calls of XML maps.

export const queries = {
  xmlSourcePane(map?: string): void {},
  xmlMapPropsDialog(map?: string): void {},
  xmlImport(): void {},
  xmlExport(map?: string): void {},
}
