// Names of table columns as the text that is stored in their header cells.
import { parseInput } from '../core/index.ts'

/** Numbers in notations that typing does not read, but other programs do. */
const FOREIGN_NUMBER = /^(?:0[xX][\da-fA-F]+|0[bB][01]+|0[oO][0-7]+|[+-]?Infinity)$/

/** The input that stores a text as a table header: behind an apostrophe where it would read as something else. */
export function headerText(text: string): string {
  if (text.trim() === '') return text
  const isPlain = !/^[=+\-@']/.test(text) && !FOREIGN_NUMBER.test(text.trim()) && parseInput(text).value === text
  return isPlain ? text : `'${text}`
}
