// Colours of macro code in a code box.
import { KW_LOWER } from '../../../../engine/macros/code/index.ts'
import type { ColoredLine, Token } from '../../../widgets/code-colors.ts'

const PIECES = /'.*|"(?:[^"]|"")*"?|[\p{L}_][\p{L}\p{M}\p{N}_]*|\d[\d.e]*/giu
/** A comment that ends like this goes on in the next line. */
const GOES_ON = /[ \t]_[ \t]*$/
const COMMENT = 'comment'

/** Cuts a line into comments, texts, keywords and numbers. */
export function highlight(line: string, open = ''): ColoredLine {
  const tokens: Token[] = []
  const comment = (from: number): ColoredLine => {
    tokens.push({ from, to: line.length, kind: 'com' })
    return GOES_ON.test(line) ? { tokens, open: COMMENT } : { tokens }
  }
  if (open === COMMENT) return comment(0)
  for (const { 0: piece, index: from } of line.matchAll(PIECES)) {
    const to = from + piece.length
    const before = line[from - 1] ?? ''
    if (piece.startsWith("'") || (/^rem$/i.test(piece) && !/[\p{L}\p{M}\p{N}_.]/u.test(before))) return comment(from)
    if (piece.startsWith('"')) tokens.push({ from, to, kind: 'str' })
    else if (/^\d/.test(piece)) tokens.push({ from, to, kind: 'num' })
    else if (before !== '.' && KW_LOWER.has(piece.toLowerCase())) tokens.push({ from, to, kind: 'kw' })
  }
  return { tokens }
}
