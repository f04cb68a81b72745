// The fast Fourier transform of a column of real or complex numbers. Complex numbers are texts such as 3-4i.
import { round15 } from '../../core/index.ts'
import { blank, type InputData, type InputValue, labelText, lineOf, NOT_NUMBERS } from './inputs.ts'
import { largest } from './measures.ts'
import { bad, Out } from './out.ts'

const MOST = 4096

type Complex = readonly [real: number, imaginary: number]

const DIGITS = String.raw`(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?`
/** A real part, an imaginary part with its sign, or both. */
const GENERAL = new RegExp(`^([+-]?${DIGITS})?(?:([+-])(${DIGITS})?[ij])?$`, 'i')
const IMAGINARY = new RegExp(`^([+-]?${DIGITS})?[ij]$`, 'i')

/** The complex number that a cell holds. */
export function parseComplex(value: InputValue): Complex {
  if (typeof value === 'number') return [value, 0]
  const text = typeof value === 'string' ? value.replace(/\s/g, '') : ''
  if (!text || /[IJ]$/.test(text)) bad(NOT_NUMBERS)
  const general = GENERAL.exec(text)
  if (general) {
    const [, real = '0', sign, size = '1'] = general
    return [Number(real), sign ? Number(sign + size) : 0]
  }
  const imaginary = IMAGINARY.exec(text)
  return imaginary ? [0, Number(imaginary[1] ?? 1)] : bad(NOT_NUMBERS)
}

const partText = (x: number): string => String(round15(x)).replace('e', 'E')

/** A complex number as a text. */
export function cx(real: number, imaginary: number): string {
  const re = Math.abs(real) < 1e-300 ? 0 : real
  const im = Math.abs(imaginary) < 1e-300 ? 0 : imaginary
  if (im === 0) return re === 0 ? '0' : partText(re)
  const size = partText(im)
  const text = size === '1' ? 'i' : size === '-1' ? '-i' : `${size}i`
  if (re === 0) return text
  return partText(re) + (im > 0 ? '+' : '') + text
}

/** Transforms numbers whose count is a power of 2, in place. The direction is 1 for the inverse, else -1. */
function transform(re: Float64Array, im: Float64Array, direction: 1 | -1): void {
  const n = re.length
  for (let i = 1, j = 0; i < n; i++) {
    let bit = n >> 1
    for (; j & bit; bit >>= 1) j ^= bit
    j ^= bit
    if (i >= j) continue
    for (const part of [re, im]) [part[i], part[j]] = [part[j]!, part[i]!]
  }
  for (let length = 2; length <= n; length *= 2) {
    const half = length / 2
    for (let k = 0; k < half; k++) {
      const angle = (direction * 2 * Math.PI * k) / length
      const cos = Math.cos(angle)
      const sin = Math.sin(angle)
      for (let i = k; i < n; i += length) {
        const j = i + half
        const x = re[j]! * cos - im[j]! * sin
        const y = re[j]! * sin + im[j]! * cos
        re[j] = re[i]! - x
        im[j] = im[i]! - y
        re[i]! += x
        im[i]! += y
      }
    }
  }
}

export function fourier(data: InputData, options: { labels?: boolean; inverse?: boolean }): Out {
  const line = lineOf(data)
  const values = line.slice(options.labels ? 1 : 0).filter(value => !blank(value))
  const numbers = values.map(parseComplex)
  const n = numbers.length
  if (n === 0 || n > MOST || (n & (n - 1)) !== 0) {
    bad('Input range must have 2, 4, 8, 16 ... up to 4096 cells (a power of 2).')
  }
  const re = Float64Array.from(numbers, ([real]) => real)
  const im = Float64Array.from(numbers, ([, imaginary]) => imaginary)
  transform(re, im, options.inverse ? 1 : -1)
  const scale = options.inverse ? n : 1
  // What rounding left where nothing should be.
  const least = 1e-14 * largest(Array.from(re), Array.from(im))
  const part = (x: number): number => (Math.abs(x) < least ? 0 : x / scale)

  const out = new Out()
  const from = options.labels ? 1 : 0
  if (options.labels) out.set(0, 0, labelText(line[0], 'Column1'))
  re.forEach((x, i) => {
    out.set(from + i, 0, cx(part(x), part(im[i]!)))
  })
  return out
}
