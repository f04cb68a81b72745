// Breaking texts into lines.
import { isInSign, isSpace, mayBreak } from './line-breaks.ts'

/** Whether a part of a text fits a line; `at` is where it begins. */
export type Fits = (text: string, at: number) => boolean

/**
 * Length of the longest beginning of a text that fits, at least one sign. Looks only a little further than that, so
 * that breaking a long text costs what its lines cost. `usual` is about how much fits a line.
 */
function longestFitting(text: string, fits: (text: string) => boolean, usual: number): number {
  let fitting = 1
  let tooLong = Math.max(2, usual)
  while (tooLong <= text.length && fits(text.slice(0, tooLong))) {
    fitting = tooLong
    tooLong *= 2
  }
  if (tooLong > text.length) {
    if (fits(text)) return text.length
    tooLong = text.length
  }
  while (tooLong - fitting > 1) {
    const middle = (fitting + tooLong) >> 1
    if (fits(text.slice(0, middle))) fitting = middle
    else tooLong = middle
  }
  return fitting
}

/** Where a line ends of which this much fits: between words if it can, else between signs. */
function lineEnd(text: string, fitting: number): number {
  let end = fitting
  // What would follow are spaces, which are not seen.
  while (isSpace(text[end])) end++
  if (end > fitting) return end
  while (end > 0 && !mayBreak(text, end)) end--
  if (end > 0) return end
  end = fitting
  while (end > 1 && isInSign(text, end)) end--
  while (isInSign(text, end)) end++
  return end
}

const SPACES_AT_END = /[\t \u2000-\u200b\u3000]+$/

function wrapParagraph(paragraph: string, start: number, fits: Fits, lines: string[]): void {
  let rest = paragraph
  let usual = 2
  while (rest !== '') {
    const at = start + paragraph.length - rest.length
    const fitting = longestFitting(rest, part => fits(part, at), usual)
    const end = fitting < rest.length ? lineEnd(rest, fitting) : fitting
    if (end >= rest.length) break
    lines.push(rest.slice(0, end).replace(SPACES_AT_END, ''))
    rest = rest.slice(end)
    usual = fitting
  }
  lines.push(rest)
}

/** The lines that a text needs; words break only where a line cannot hold them. */
export function wrapText(text: string, fits: Fits): string[] {
  const lines: string[] = []
  let start = 0
  for (const paragraph of text.split('\n')) {
    wrapParagraph(paragraph, start, fits, lines)
    start += paragraph.length + 1
  }
  return lines
}
