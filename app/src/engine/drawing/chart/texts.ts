// Texts of a chart cut and broken to the room they have.
import type { Measure } from './scene.ts'

const ELLIPSIS = '…'

/** A text that is no wider than a width, cut with an ellipsis when it must be. */
export function fitted(text: string, size: number, width: number, measure: Measure): string {
  if (measure(text, size) <= width) return text
  let low = 0
  let high = text.length
  while (low < high) {
    const middle = (low + high + 1) >>> 1
    if (measure(text.slice(0, middle).trimEnd() + ELLIPSIS, size) <= width) low = middle
    else high = middle - 1
  }
  return low === 0 ? '' : text.slice(0, low).trimEnd() + ELLIPSIS
}

/** A text in lines no wider than a width, broken at blanks; the last line is cut when there would be more. */
export function broken(text: string, size: number, width: number, most: number, measure: Measure): string[] {
  const lines: string[] = []
  let line = ''
  const words = text.split(/\s+/).filter(Boolean)
  for (const [i, word] of words.entries()) {
    const longer = line ? `${line} ${word}` : word
    if (!line || measure(longer, size) <= width) {
      line = longer
      continue
    }
    if (lines.length === most - 1) {
      line = `${line} ${words.slice(i).join(' ')}`
      break
    }
    lines.push(line)
    line = word
  }
  if (line) lines.push(line)
  return lines.map(one => fitted(one, size, width, measure))
}
