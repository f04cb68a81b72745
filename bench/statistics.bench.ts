// A statistical tool over a long column takes the time that its sums take, not that of comparing all numbers.
import { rankPercentile, regression } from '../app/src/engine/analysis/toolpak/index.ts'
import { expect, time } from './measure.ts'

const ROWS = 100_000
const xs = Array.from({ length: ROWS }, (_, i) => [(i * 7919) % 10_007, (i * 104_729) % 9973, (i * 31) % 997])
const ys = xs.map(([a, b, c], i) => [3 + 2 * a! - b! + c! / 2 + (i % 13)])

/** The sums and products that the normal equations of such a regression consist of. */
function plainSums(): number {
  let [a, b, c, y, aa, bb, cc, ab, ac, bc, ay, by, cy, yy] = [0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0]
  for (let i = 0; i < ROWS; i++) {
    const row = xs[i]!
    const p = row[0]!
    const q = row[1]!
    const r = row[2]!
    const s = ys[i]![0]!
    a += p
    b += q
    c += r
    y += s
    aa += p * p
    bb += q * q
    cc += r * r
    ab += p * q
    ac += p * r
    bc += q * r
    ay += p * s
    by += q * s
    cy += r * s
    yy += s * s
  }
  return a + b + c + y + aa + bb + cc + ab + ac + bc + ay + by + cy + yy
}
for (let i = 0; i < 10; i++) {
  plainSums()
  regression(ys, xs, {})
}
const plain = time(plainSums)
const fitted = time(() => regression(ys, xs, {}))
expect('regression over 100,000 rows and 3 columns, against a loop over its sums', fitted / plain, 100)

const rank = (rows: number): number => time(() => rankPercentile(ys.slice(0, rows), {}))
expect('ranks of ten times as many numbers', rank(ROWS) / rank(ROWS / 10), 50)
