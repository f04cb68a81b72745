// What people are told after their entry, paste or command has been carried out: that it may mean another thing
// than they think, or that something else doesn't follow it. None of this refuses or asks anything; what can be
// done about it is a button of the notice. What to look for is the engine's: `review/hints/` for a typed text
// or formula, `edit/` for lists.
export * from './hints.ts'
export * from './left-out.ts'
export * from './nearest.ts'
export { noLongerMatch, noteOlderRows } from './older-rows.ts'
export * from './summed-texts.ts'
export * from './unlisted.ts'
export * from './unmended.ts'
export * from './writing.ts'
