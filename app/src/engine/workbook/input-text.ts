// The text that, typed into a cell, would give a value: what a cell shows for editing when its value came
// from a file.
import { parseInput, type XLError } from '../core/index.ts'
import { TEXT_FORMAT } from '../format/index.ts'
import type { CellValue } from '../types.ts'

/** The shortest text of a value that reads back as the same value. */
export const valueText = (value: number | boolean | XLError): string =>
  typeof value === 'boolean' ? (value ? 'TRUE' : 'FALSE') : String(value)

/**
 * Whether a text is how its number is written shortest. Up to 15 digits that needs no comparison: they come
 * back from a number as they went in.
 */
export const isShortest = (input: string): boolean =>
  input.length < 16 && /^-?(?:[1-9]\d*|0(?=$|\.)(?!\.000000))(?:\.\d*[1-9])?$/.test(input) && input !== '-0'

/** A text with an apostrophe in front wherever typing it would give something else. */
export function guardedText(text: string, numFmt: string | undefined): string {
  if (numFmt === TEXT_FORMAT) return /^'*=/.test(text) ? `'${text}` : text
  const itself = !/^[=']/.test(text) && parseInput(text).value === text
  return itself ? text : `'${text}`
}

/** The input that gives a value in a cell of that number format. */
export const inputOf = (value: NonNullable<CellValue>, numFmt: string | undefined): string =>
  typeof value === 'string' ? guardedText(value, numFmt) : valueText(value)
