// General: a number as short and exact as its cell is wide.
import { numToText } from '../core/index.ts'

/** Characters a General number takes in a column of the usual width. */
export const GENERAL_WIDTH = 11

const withoutZeros = (digits: string) => (digits.includes('.') ? digits.replace(/\.?0+$/, '') : digits)

/**
 * A number in at most `maxLen` characters: exact when it fits, else rounded, else in E notation.
 * E notation is given even where it is longer than that.
 */
export function generalNumber(x: number, maxLen: number = GENERAL_WIDTH): string {
  const exact = numToText(x)
  if (exact.length <= maxLen || !Number.isFinite(x)) return exact
  const sign = x < 0 ? 1 : 0
  const size = Math.abs(x)
  if (size >= 0.0001 && size < 10 ** (maxLen - sign)) {
    const whole = Math.max(Math.floor(Math.log10(size)) + 1, 1)
    const text = withoutZeros(x.toFixed(Math.min(15, Math.max(0, maxLen - sign - whole - 1))))
    if (text === '-0') return '0'
    if (text.length <= maxLen) return text
  }
  const [mantissa, exponent] = x.toExponential(Math.min(14, Math.max(0, maxLen - 6 - sign))).split('e')
  return `${withoutZeros(mantissa!)}E${exponent![0]}${exponent!.slice(1).padStart(2, '0')}`
}
