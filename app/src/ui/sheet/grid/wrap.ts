// Breaking texts into lines.

/** Whether a text fits a line. */
export type Fits = (text: string) => boolean

const isBlank = (text: string): boolean => text.trim() === ''

/** Whether cutting a text before a position would halve a character. */
const halves = (text: string, at: number): boolean =>
  /[\uD800-\uDBFF]/.test(text[at - 1] ?? '') && /[\uDC00-\uDFFF]/.test(text[at] ?? '')

/**
 * Length of the longest beginning of a text that fits, at least one character. Looks only a little
 * further than that, so that breaking a very long word costs what its lines cost.
 */
function longestFitting(text: string, fits: Fits): number {
  let tooLong = 2
  while (tooLong <= text.length && fits(text.slice(0, tooLong))) tooLong *= 2
  let fitting = Math.max(1, tooLong >> 1)
  tooLong = Math.min(tooLong, text.length + 1)
  while (tooLong - fitting > 1) {
    const middle = (fitting + tooLong) >> 1
    if (fits(text.slice(0, middle))) fitting = middle
    else tooLong = middle
  }
  if (!halves(text, fitting)) return fitting
  return fitting > 1 ? fitting - 1 : fitting + 1
}

function wrapParagraph(paragraph: string, fits: Fits, lines: string[]): void {
  let line = ''
  for (const run of paragraph.match(/\s+|\S+/g) ?? []) {
    if (!isBlank(line) && !fits(line + run)) {
      lines.push(line.trimEnd())
      line = run.trimStart()
    } else line += run
    while (line.length > 1) {
      const length = longestFitting(line, fits)
      if (length >= line.length) break
      lines.push(line.slice(0, length))
      line = line.slice(length)
    }
  }
  lines.push(line)
}

/** The lines that a text needs; words break only where a line cannot hold them. */
export function wrapText(text: string, fits: Fits): string[] {
  const lines: string[] = []
  for (const paragraph of text.split('\n')) wrapParagraph(paragraph, fits, lines)
  return lines
}
