// Tables: named rectangles with named columns, and the formula references that go by those names.

export { ITEMS, parseSref, readBracket, srefToString } from '../parser/structured-reference.ts'
export { bindImplicit, bindTableNames, hasSref, resolveSref, variablesIn } from './resolve.ts'
export { colIndex, dataR1, dataR2, inTable, TOTAL_FNS, type TotalFunction, tableAt } from './table.ts'
export { tableNameError, uniqueColumnNames } from './table-names.ts'
