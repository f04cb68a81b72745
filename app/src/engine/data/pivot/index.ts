// Pivot tables: their records, what they read, and the cells they show.
export * from './compute.ts'
export * from './filter.ts'
export * from './records.ts'
export * from './source.ts'
export { acc, add, result } from './totals.ts'
