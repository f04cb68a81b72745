// The object model of macros: a window makes one `ExcelOM` over its `Env` and gives the language its `host()`.

export { XWorksheet } from './book/worksheet.ts'
export type { ChangeKind, Env, EventName, FiredEvent } from './env.ts'
export { XRange } from './range/range.ts'
export { ExcelOM } from './root.ts'
