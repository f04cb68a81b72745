// Decimal digits of a number, rounded as a person would round what is on the screen: 1.005 to two
// decimals is 1.01, although the stored number is a little less.
import { round15 } from '../core/index.ts'

/** From here on a number has more digits before the point than the 15 that count. */
const NO_DECIMALS = 1e15
/** 10 to a higher power is no exact number. */
const EXACT_POWER = 22

/** All digits of a number of any size, without E notation. */
function plainDigits(n: number): string {
  const text = String(n)
  if (!text.includes('e')) return text
  const [mantissa, exponent] = n.toExponential().split('e')
  const digits = mantissa!.replace('.', '')
  const point = Number(exponent) + 1
  return point > 0 ? digits.padEnd(point, '0') : `0.${'0'.repeat(-point)}${digits}`
}

/** A positive number with this many decimals, halves rounded up, as [digits before the point, digits after it]. */
export function fixedDigits(m: number, decimals: number): [whole: string, fraction: string] {
  if (m >= NO_DECIMALS) return [plainDigits(Math.min(round15(m), Number.MAX_VALUE)), '0'.repeat(decimals)]
  const scaled = decimals > 0 ? m * 10 ** decimals : m
  if (decimals > EXACT_POWER || scaled >= NO_DECIMALS) {
    const rounded = scaled >= NO_DECIMALS ? round15(m) : Number(m.toFixed(Math.min(decimals, 100)))
    const [whole, fraction = ''] = plainDigits(rounded).split('.')
    return [whole!, fraction.padEnd(decimals, '0')]
  }
  const digits = String(roundHalf(scaled))
  if (decimals === 0) return [digits, '']
  const all = digits.padStart(decimals + 1, '0')
  return [all.slice(0, -decimals), all.slice(-decimals)]
}

/** A number below 1e15 to a whole one. Only near a half do the digits behind the fifteenth matter. */
function roundHalf(n: number): number {
  const below = Math.floor(n)
  const over = n - below - 0.5
  if (Math.abs(over) <= n * 1e-14) return Math.floor(round15(n) + 0.5)
  return over > 0 ? below + 1 : below
}
