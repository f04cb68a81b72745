// The named constants of the object model, such as xlUp.
import type { MacroValue } from '../language/index.ts'

/** Constants by their lower-case names. */
export const XL: ReadonlyMap<string, MacroValue> = new Map<string, MacroValue>([['xlup', -4162]])
