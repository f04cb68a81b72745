// The formats of single words in a cell's text: they follow the letters when some of the text changes, and any stretch
// of it can get a look of its own.
import type { Style, StylePatch, WordFormats } from '../types.ts'
import type { Sheet } from '../workbook/sheet.ts'
import { asLetters, EMPTY_STYLE, lettersOf, mergeStyle } from '../workbook/style.ts'

type Runs = WordFormats['runs']
type Run = Runs[number]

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

/** The formats of a text's words after one stretch of it was changed; null when it is another text altogether. */
export function followedWords(before: WordFormats, now: string): WordFormats | null {
  const { text, runs } = before
  if (now === text) return before
  const shorter = Math.min(text.length, now.length)
  let from = 0
  while (from < shorter && text[from] === now[from]) from++
  let same = 0
  while (same < shorter - from && text.at(-1 - same) === now.at(-1 - same)) same++
  if (now === '' || from + same === 0) return null
  return { text: now, runs: runsAfter(runs, from, text.length - same, now.length - same - from), xml: '' }
}

/** Gives a cell the formats that its words had before one stretch of its text was changed. */
export function keepWords(sheet: Sheet, r: number, c: number, before: WordFormats | null | undefined): void {
  const cell = sheet.getCell(r, c)
  const now = cell?.value
  if (!cell || !before || typeof now !== 'string') return
  const words = followedWords(before, now)
  if (!words || words === cell.style?.words) return
  const [first] = words.runs
  const isOne = first?.look && words.runs.every(({ look }) => look === first.look)
  // A look that all words have is that of the cell.
  if (isOne) sheet.wb.setStyle(sheet, r, c, asLetters(first.look))
  else sheet.wb.setStyle(sheet, r, c, { words })
}

/** The formats of a cell's words, if they are those of its text. */
export function wordsAt(sheet: Sheet, r: number, c: number): WordFormats | undefined {
  const cell = sheet.getCell(r, c)
  const words = cell?.style?.words
  return words && words.text === cell.value ? words : undefined
}

/** Runs cut where a stretch begins and ends, each with the place of its first letter. */
function cutRuns(runs: Runs, from: number, to: number): (Run & { at: number })[] {
  const cut: (Run & { at: number })[] = []
  let start = 0
  for (const run of runs) {
    const end = start + run.n
    const places = [start, ...[from, to].filter(place => place > start && place < end), end]
    for (const [i, at] of places.slice(0, -1).entries()) cut.push({ ...run, n: places[i + 1]! - at, at })
    start = end
  }
  return cut
}

/** Runs side by side that look the same as one. */
function joined(runs: Runs): Runs {
  const found: Run[] = []
  for (const run of runs) {
    const last = found.at(-1)
    if (last && last.look === run.look) found[found.length - 1] = { ...last, n: last.n + run.n }
    else found.push(run)
  }
  return found
}

/** The look of the first letter of a stretch; undefined where it is that of the cell. */
export const lookAt = ({ runs }: WordFormats, from: number, to: number): Style | undefined =>
  cutRuns(runs, from, to).find(({ at }) => at === from)?.look

/**
 * The same text with some letters changed. `own` is the style of its cell, from which those start that have no other.
 */
export function formatStretch(
  { text, runs }: WordFormats,
  from: number,
  to: number,
  own: Style,
  change: (letters: Style) => StylePatch | null | undefined,
): WordFormats {
  const changed = cutRuns(runs, from, to).map(({ n, look, at }): Run => {
    if (at < from || at >= to) return look ? { n, look } : { n }
    const letters = look ?? lettersOf(own)
    const patch = change(letters)
    return { n, look: (patch && mergeStyle(letters, patch)) ?? EMPTY_STYLE }
  })
  return { text, runs: joined(changed), xml: '' }
}

/** Puts a text in the place of the letters from `from` to `to` of a cell that holds a text. */
export function replaceStretch(sheet: Sheet, r: number, c: number, from: number, to: number, by: string): void {
  const text = sheet.getValue(r, c)
  if (typeof text !== 'string') return
  const words = wordsAt(sheet, r, c)
  sheet.wb.setValue(sheet, r, c, text.slice(0, from) + by + text.slice(to))
  keepWords(sheet, r, c, words)
}
