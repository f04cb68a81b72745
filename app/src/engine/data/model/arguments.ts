// How many arguments a function takes.
import { counted } from '../../core/texts.ts'
import { DaxError } from '../../workbook/model-record.ts'

/** Throws when a call has too few or too many arguments. */
export function checkCount(fn: string, count: number, min: number, max: number): void {
  if (count < min) throw new DaxError(`${fn} needs ${counted(min, 'argument')}.`)
  if (count > max) throw new DaxError(`${fn} takes at most ${counted(max, 'argument')}.`)
}
