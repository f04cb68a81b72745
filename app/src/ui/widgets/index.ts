// The building blocks of the interface. Everything that a person sees beside the grid's canvas is made
// of these.
export * from './elements.ts'
export * from './menus.ts'
export * from './notices.ts'
export * from './palette.ts'
