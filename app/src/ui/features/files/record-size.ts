// How much the record of a workbook may hold. Empty lists pack so well that a file of some hundred kilobytes could fill
// the window's memory.
import { FileError, TOO_LARGE } from './file-error.ts'

/** No window has room for the cells of a workbook with more lists and records, or more values in them. */
const MOST_LISTS = 30_000_000
const MOST_VALUES = 100_000_000

const [COMMA, LIST, RECORD] = [',', '[', '{'].map(sign => sign.charCodeAt(0))

/** Refuses the JSON text of a record that holds too much, before it is read. */
export function refuseHuge(json: string): void {
  if (json.length < 2 * MOST_LISTS) return
  let lists = 0
  let values = 0
  for (let i = 0; i < json.length; i++) {
    const sign = json.charCodeAt(i)
    if (sign === COMMA) values++
    else if (sign === LIST || sign === RECORD) lists++
  }
  if (lists > MOST_LISTS || values > MOST_VALUES) throw new FileError(TOO_LARGE)
}
