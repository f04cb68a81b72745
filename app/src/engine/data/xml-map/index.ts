// XML maps: their schemas, mapping elements to cells, importing and exporting.

export * from '../../workbook/xml-map-records.ts'
export * from './document.ts'
export * from './export.ts'
export * from './import.ts'
export * from './mapped-lists.ts'
export * from './mapping.ts'
export * from './schema.ts'
