// The object model of macros. A window makes one `ExcelOM` over its `Env`, for good, and each program with
// `new VbaProgram(modules, om.host)`. Around a run it calls `om.startRun()` and `om.endRun()`; for a function in a cell
// it sets `om.udfMode`, `om.caller` and `om.callerCell`, and puts back what they were.
export { XWorkbook } from './book/workbook.ts'
export { XWorksheet } from './book/worksheet.ts'
export type { ChangeKind, Env, EventName, FiredEvent } from './env.ts'
export { XRange } from './range/range.ts'
export { ExcelOM } from './root.ts'
