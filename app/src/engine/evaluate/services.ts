// What the worksheet functions are written with: the registry and the readers of arguments.
export * from './args.ts'
export * from './numbers.ts'
export * from './registry.ts'
