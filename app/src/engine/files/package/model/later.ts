// What only workbooks with a data model of another program need: it loads while such a package is read.
export { ModelError } from './archive.ts'
export { importExcelModel } from './import.ts'
export { readDataModel } from './read.ts'
