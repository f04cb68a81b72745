// How a code box knows what to colour: the language that it shows cuts each line into tokens. What reaches over
// the end of a line, such as a comment, is told to the next one.
import { esc } from './elements.ts'

/** A stretch of a line, in characters from its start, and its class: "hl-" and the kind. */
export interface Token {
  from: number
  to: number
  kind: 'com' | 'str' | 'kw' | 'num' | 'fn' | 'name' | 'bad'
}

export interface ColoredLine {
  /** In their order, without overlaps; what is between them is plain. */
  tokens: readonly Token[]
  /** What is still open at the end of the line; absent when nothing is. */
  open?: string
}

/** Cuts a line into tokens. `open` is what the line before left open, or empty. */
export type Colorer = (line: string, open: string) => ColoredLine

/** Markup of a line in which tokens have their colours. */
export function coloredMarkup(line: string, tokens: readonly Token[]): string {
  let markup = ''
  let at = 0
  for (const { from, to, kind } of tokens) {
    markup += `${esc(line.slice(at, from))}<span class="hl-${kind}">${esc(line.slice(from, to))}</span>`
    at = to
  }
  return markup + esc(line.slice(at))
}
