// Probability distributions: their routines, which statistics reports call directly, and the
// worksheet functions, which importing this module registers.
import './functions.ts'

export { fCdf, fInv, fInvRT, fRight, tInvFull, tRight } from './continuous.ts'
export { normCdf, normInv } from './normal.ts'
