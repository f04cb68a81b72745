// Fractions such as 1 1/4. The denominator is the one written in the code, or the one of as many
// digits as the code has places that comes closest.
import { literal, type Token } from './code.ts'
import { fixedDigits } from './digits.ts'

/** Looking for a closest denominator of more digits than this takes longer than a cell may. */
const MOST_DIGITS = 4

const isDigit = (t: Token | undefined) => t?.k === 'ph' || (t?.k === 'lit' && /^[1-9]$/.test(t.v))

const literals = (tokens: readonly Token[]) => tokens.map(literal).join('')

/** The numerator and denominator closest to f; of equally close ones the smallest. */
function closest(f: number, largest: number): [numerator: number, denominator: number] {
  let best: [number, number] = [0, 1]
  let error = Number.POSITIVE_INFINITY
  for (let d = 1; d <= largest && error >= 1e-10; d++) {
    const n = Math.floor(f * d + 0.5)
    const e = Math.abs(f - n / d)
    if (e < error - 1e-12) {
      best = [n, d]
      error = e
    }
  }
  return best
}

/** The layout of a section whose "/" stands at `slash`. */
export function fractionLayout(tokens: readonly Token[], slash: number): (m: number, minus: boolean) => string {
  let numerator = slash
  while (tokens[numerator - 1]?.k === 'ph') numerator--
  const width = Math.max(1, slash - numerator)
  const first = tokens.findIndex((t, i) => t.k === 'ph' || i === slash)
  const hasWhole = first < numerator
  const lastWhole = tokens.findLastIndex((t, i) => i < numerator && t.k === 'ph')

  let end = tokens.findIndex((t, i) => i > slash && isDigit(t))
  const denominator: Token[] = []
  while (end > 0 && isDigit(tokens[end])) denominator.push(tokens[end++]!)
  const places = denominator.filter(t => t.k === 'ph').length
  const fixed = Number(denominator.map(t => ('v' in t && /\d/.test(String(t.v)) ? t.v : '')).join(''))
  const largest = 10 ** Math.min(Math.max(1, places), MOST_DIGITS) - 1

  const before = literals(tokens.slice(0, first))
  const between = literals(tokens.slice(lastWhole + 1, numerator)) || ' '
  const after = literals(tokens.slice(end < 0 ? slash : end))

  return (m, minus) => {
    let whole = hasWhole ? Math.floor(m) : 0
    const f = m - whole
    let [n, d] = fixed > 0 ? [Math.floor(f * fixed + 0.5), fixed] : closest(f, largest)
    if (n === d && hasWhole) {
      whole++
      n = 0
    }
    const digits = fixedDigits(whole, 0)[0]
    const lower = fixed > 0 ? String(d) : String(d).padEnd(places)
    const part = `${String(n).padStart(width)}/${lower}`
    const text = hasWhole && n === 0 ? digits : whole > 0 ? digits + between + part : part
    return (minus && (whole > 0 || n > 0) ? '-' : '') + before + text.trim() + after
  }
}
