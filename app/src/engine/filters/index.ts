// Which values meet a criterion: of COUNTIF and similar functions, of wildcards, and of filters.
export { type ColumnTest, columnFilter, type FilterRows, passFilter } from './column-filter.ts'
export { criterionKey, makeCriteria, type Test, valueKey } from './criteria.ts'
export { findPattern, type Matcher, wildcardRegex } from './wildcard.ts'
