// Errors in cells of files, which know fewer of them.
import { isErr, KC, KR, type XLError } from '../../../core/index.ts'
import type { CellBlock } from '../../../workbook/cell-block.ts'
import type { Sheet } from '../../../workbook/sheet.ts'

/** The errors that files can hold; programs take others for damage. */
const FILE_ERRORS = new Set(['#NULL!', '#DIV/0!', '#VALUE!', '#REF!', '#NAME?', '#NUM!', '#N/A'])

export const errorCode = ({ code }: XLError): string => (FILE_ERRORS.has(code) ? code : '#VALUE!')

/**
 * Gives formulas the errors back that their file has for them, once they are calculated. What gives a value here shows
 * it; but programs differ in which error they name first, and saving must not bring another one.
 */
export function keepErrors(sheet: Sheet, { keys, contents, formulas }: CellBlock): void {
  for (let i = 0; i < formulas.length; i++) {
    const saved = contents[i]
    if (formulas[i] === null || !isErr(saved)) continue
    const key = keys[i]!
    const cell = sheet.getCell(KR(key), KC(key))
    const now = cell?.dirty === false ? cell.result : null
    if (cell && isErr(now) && errorCode(now) !== saved.code) cell.result = saved
  }
}
