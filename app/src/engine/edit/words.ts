// A changed stretch of a cell's text. Words around it that have fonts of their own keep them.
import type { WordFormats } from '../types.ts'
import type { Sheet } from '../workbook/sheet.ts'

type Runs = WordFormats['runs']

/** The runs of a text in which `by` letters took the place of those from `from` to `to`, in the font of the first. */
function runsAfter(runs: Runs, from: number, to: number, by: number): Runs {
  let end = 0
  let isPlaced = false
  // What is only added goes on like the letter before it.
  const isIn = (last: number): boolean => from < last || (from === to && from === last)
  const changed = runs.map((run, i) => {
    const start = end
    end += run.n
    const gone = Math.max(0, Math.min(to, end) - Math.max(from, start))
    const isPlace = !isPlaced && (isIn(end) || i === runs.length - 1)
    isPlaced ||= isPlace
    return { ...run, n: run.n - gone + (isPlace ? by : 0) }
  })
  return changed.filter(({ n }) => n > 0)
}

/** Gives a cell the formats that its words had before one stretch of its text was changed. */
export function keepWords(sheet: Sheet, r: number, c: number, before: WordFormats | undefined): void {
  const now = sheet.getCell(r, c)?.value
  if (!before || typeof now !== 'string' || now === '' || now === before.text) return
  const { text, runs } = before
  const shorter = Math.min(text.length, now.length)
  let from = 0
  while (from < shorter && text[from] === now[from]) from++
  let same = 0
  while (same < shorter - from && text.at(-1 - same) === now.at(-1 - same)) same++
  // Another text altogether has the format of its cell.
  if (from + same === 0) return
  const words = { text: now, runs: runsAfter(runs, from, text.length - same, now.length - same - from), xml: '' }
  sheet.wb.setStyle(sheet, r, c, { words })
}

/** The formats of a cell's words, if they are those of its text. */
export function wordsAt(sheet: Sheet, r: number, c: number): WordFormats | undefined {
  const cell = sheet.getCell(r, c)
  const words = cell?.style?.words
  return words && words.text === cell.value ? words : undefined
}

/** Puts a text in the place of the letters from `from` to `to` of a cell that holds a text. */
export function replaceStretch(sheet: Sheet, r: number, c: number, from: number, to: number, by: string): void {
  const text = sheet.getValue(r, c)
  if (typeof text !== 'string') return
  const words = wordsAt(sheet, r, c)
  sheet.wb.setValue(sheet, r, c, text.slice(0, from) + by + text.slice(to))
  keepWords(sheet, r, c, words)
}
