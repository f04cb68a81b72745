// Replaces a stretch of a cell's text. Words around it that have fonts of their own keep them.
import { wordsOf } from '../files/package/styles/words.ts'
import type { WordFormats } from '../types.ts'
import type { Sheet } from '../workbook/sheet.ts'

type Runs = WordFormats['runs']

/** The runs of a text in which `by` letters took the place of those from `from` to `to`, in the font of the first. */
function runsAfter(runs: Runs, from: number, to: number, by: number): Runs {
  let end = 0
  const changed = runs.map(run => {
    const start = end
    end += run.n
    const gone = Math.max(0, Math.min(to, end) - Math.max(from, start))
    return { ...run, n: run.n - gone + (from >= start && from < end ? by : 0) }
  })
  return changed.filter(({ n }) => n > 0)
}

/** Puts a text in the place of the letters from `from` to `to` of a cell that holds a text. */
export function replaceStretch(sheet: Sheet, r: number, c: number, from: number, to: number, by: string): void {
  const { wb } = sheet
  const text = sheet.getValue(r, c)
  if (typeof text !== 'string') return
  const words = sheet.getCell(r, c)?.style?.words
  const now = text.slice(0, from) + by + text.slice(to)
  wb.setValue(sheet, r, c, now)
  if (words?.text !== text || now === '') return
  const runs = runsAfter(words.runs, from, to, by.length)
  wb.setStyle(sheet, r, c, { words: wordsOf(now, runs, wb.theme.fonts.minor) })
}
