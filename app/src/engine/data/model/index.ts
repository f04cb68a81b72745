// The data model: tables of the workbook that belong together, with measures and calculated columns.

export * from '../../workbook/model-record.ts'
export { type Model, modelFor } from './model.ts'
export type { DaxValue } from './model-values.ts'
export { type DaxNode, parseDax } from './parse.ts'
export { modelSource } from './pivot-source.ts'
export * from './rename.ts'
export * from './schema.ts'
export type { ModelTable } from './table.ts'
export * from './uses.ts'
