// Analyze Data: what stands out in a list, and answers to questions about it.
export * from './answer.ts'
export * from './find.ts'
export type * from './insight.ts'
export * from './model.ts'
export { profile, type TableProfile } from './profile.ts'
export * from './question.ts'
export { formatShown, pct } from './shown.ts'
