// Form controls in a sheet's drawing of the older format.
import type { SheetWriting } from '../features.ts'

/** The shapes of a sheet's form controls, numbered from `first` on; "" without any. */
export const controlShapes = (_writing: SheetWriting, _first: number): string => ''
