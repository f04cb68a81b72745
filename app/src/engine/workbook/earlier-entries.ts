// Entries of files that were saved when fewer ways of typing gave a number. They hold the typed text alone: what was a
// text then stays one, and two digits of a year mean the year that they meant.
import { parseDate } from '../core/index.ts'
import type { CellValue } from '../types.ts'

/** Numbers, amounts, times and dates that were texts. */
const WAS_TEXT =
  /[^ -~]|CHF|^\s*[-+]?(?:\d+ \d+\/\d|\$\.|\d{1,2}\/\d{4}\s*$|\d{3,}:)|^\s*\(\$|\d-\s*$|\dT\d|(?<!:\d\d\s*)[ap]m\s*$|^\s*[a-z]+day?,? +[a-z]/i
/** Years from 1930 on, which now may be those of this century. */
const OLD_YEAR = /(?<=[/ -])(?=[3-9]\d(?:\s|$))/

/** The value of an entry that was saved without one and reads as a number now. */
export function earlierValue(input: string, value: number): CellValue {
  if (WAS_TEXT.test(input)) return input
  return parseDate(input.replace(OLD_YEAR, '19'))?.v ?? value
}
