// Queries: where data comes from, the steps that reshape it, and running both.

export * from '../../workbook/query-records.ts'
export * from './describe.ts'
export * from './environment.ts'
export * from './labels.ts'
export * from './load.ts'
export { type LoadPlan, planLoad, refreshProblem } from './load-plan.ts'
export * from './query-values.ts'
export * from './references.ts'
export * from './run.ts'
export * from './sources/index.ts'
export * from './steps/index.ts'
export * from './table-names.ts'
