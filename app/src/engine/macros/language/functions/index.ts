// Importing this fills the register of built-in functions.
import './text.ts'
import './numbers.ts'
import './information.ts'
import './dates.ts'
import './format.ts'
import './surroundings.ts'
import './error-texts.ts'

export { VBCONST } from './constants.ts'
export { vbaFormat } from './format.ts'
export { type BuiltinFunction, FN } from './registry.ts'
