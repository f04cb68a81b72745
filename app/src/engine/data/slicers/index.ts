// Slicers and timelines: what they show, what a click on them selects, and new ones.

export * from './adding.ts'
export * from './choose.ts'
export * from './model.ts'
export * from './periods.ts'
