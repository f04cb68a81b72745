// The front door of the engine: a script that imports it can build, calculate, save and restore
// workbooks. Importing it registers every worksheet function and the data model.
import './functions/index.ts'
import './data/model/index.ts'

export { ERR, isErr, Matrix, numToText, parseInput, XLError } from './core/index.ts'
export { diagnostics } from './workbook/recalc.ts'
export type { SheetData, WorkbookData } from './workbook/record.ts'
export { Sheet } from './workbook/sheet.ts'
export { Workbook } from './workbook/workbook.ts'
