// What the worksheet functions are written with: the registry, the readers of arguments, limits.
export * from './args.ts'
export * from './numbers.ts'
export * from './references.ts'
export * from './registry.ts'
export * from './stretches.ts'
export * from './takes.ts'
