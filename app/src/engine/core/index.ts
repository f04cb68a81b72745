// Values, addresses, dates and typed input: what every other module of the engine speaks in.
export * from './address.ts'
export * from './coerce.ts'
export * from './dates.ts'
export * from './letter-case.ts'
export * from './numbers.ts'
export * from './rects.ts'
export * from './typed-input.ts'
export * from './values.ts'
