// Patterns with "*", "?" and "~". The pieces between the stars are looked for from left to right,
// each at its first place, so that no pattern makes a long text slow.

/** Stands in a piece for any one character. */
const ANY = -1

/** Whether whole texts match a pattern. */
export interface Matcher {
  test(text: string): boolean
}

/** Text in lower case, unit by unit: matching must not move characters. */
export function fold(text: string): string {
  const lower = text.toLowerCase()
  const same = lower.length === text.length ? lower : text.replace(/./gsu, ch => sameLength(ch, ch.toLowerCase()))
  return same.includes('ς') ? same.replaceAll('ς', 'σ') : same
}
const sameLength = (ch: string, lower: string) => (lower.length === ch.length ? lower : ch)

/** The pieces between the stars, as character codes. */
function pieces(pattern: string): number[][] {
  const out: number[][] = [[]]
  const text = fold(pattern)
  for (let i = 0; i < text.length; i++) {
    const ch = text[i]
    if (ch === '*') out.push([])
    else if (ch === '?') out.at(-1)!.push(ANY)
    else {
      if (ch === '~' && i + 1 < text.length) i++
      out.at(-1)!.push(text.charCodeAt(i))
    }
  }
  return out
}

function fits(piece: readonly number[], text: string, at: number): boolean {
  for (let i = 0; i < piece.length; i++) if (piece[i] !== ANY && piece[i] !== text.charCodeAt(at + i)) return false
  return true
}

/** A pattern without "*" and "?" as the text it stands for, in lower case; null for other patterns. */
export function plainText(pattern: string): string | null {
  const [only, ...more] = pieces(pattern)
  return more.length > 0 || only!.includes(ANY) ? null : only!.map(code => String.fromCharCode(code)).join('')
}

/** A matcher of whole texts, letter case ignored: "*" any run, "?" one character, "~" takes the next one literally. */
export function wildcardRegex(pattern: string): Matcher {
  const plain = plainText(pattern)
  if (plain !== null) return { test: text => text.length === plain.length && fold(text) === plain }
  const [first, ...middle] = pieces(pattern)
  const last = middle.pop()
  const shortest = middle.reduce((sum, piece) => sum + piece.length, first!.length + (last?.length ?? 0))
  return {
    test(written) {
      if (last ? written.length < shortest : written.length !== shortest) return false
      const text = fold(written)
      if (!fits(first!, text, 0)) return false
      if (!last) return true
      const end = text.length - last.length
      let at = first!.length
      for (const piece of middle) {
        while (at + piece.length <= end && !fits(piece, text, at)) at++
        if (at + piece.length > end) return false
        at += piece.length
      }
      return fits(last, text, end)
    },
  }
}
