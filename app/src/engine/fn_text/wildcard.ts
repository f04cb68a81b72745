// Where a pattern with * and ? first fits into a text. The pieces between stars are looked for one
// after the other, each at its earliest place, so a pattern of many stars takes no longer than a plain one.

/** Stands in a piece for any one character. */
const ANY = null
type Piece = (string | typeof ANY)[]

/** The pieces between the stars of a pattern; "~" before *, ? or ~ takes that character as it is. */
function pieces(pattern: string): Piece[] {
  const out: Piece[] = [[]]
  const chars = Array.from(pattern)
  for (let i = 0; i < chars.length; i++) {
    const c = chars[i]!
    if (c === '*') out.push([])
    else if (c === '?') out.at(-1)!.push(ANY)
    else if (c === '~' && i + 1 < chars.length) out.at(-1)!.push(chars[++i]!)
    else out.at(-1)!.push(c)
  }
  return out
}

function find(piece: Piece, text: ArrayLike<string>, from: number): number {
  const last = text.length - piece.length
  for (let at = from; at <= last; at++) {
    let i = 0
    while (i < piece.length && (piece[i] === ANY || piece[i] === text[at + i])) i++
    if (i === piece.length) return at
  }
  return -1
}

/**
 * Character number (from 0) at which `pattern` first fits into `text` from character `start` on;
 * -1 when it fits nowhere. Letter case counts.
 */
export function findPattern(pattern: string, text: string, start: number): number {
  const chars = Array.from(text)
  let found = -1
  let from = start
  for (const piece of pieces(pattern)) {
    const at = find(piece, chars, from)
    if (at < 0) return -1
    if (found < 0) found = at
    from = at + piece.length
  }
  return found
}
