// Sums block by block must be those of adding one number after the other, to the last bit: also where a number lies
// halfway between two digits, and where sums change their sign or size all the time.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { RoundedSums } from './rounded-sums.ts'

const LENGTH = 10_000
/** Repeatable whole numbers that look random, from 0 up to a limit. */
const mixed = (r: number, limit: number): number => {
  const once = Math.imul(r + 1, 0x9e3779b1)
  const twice = Math.imul(once ^ (once >>> 15), 0x85ebca6b)
  return ((twice ^ (twice >>> 13)) >>> 0) % limit
}

const LISTS: Readonly<Record<string, (r: number) => number>> = {
  cents: r => mixed(r, 100_000) / 100,
  'money in and out': r => (mixed(r, 100_000) - 49_000) / 100,
  'all below zero': r => -mixed(r, 1000) / 7,
  'one large number in the middle': r => (r === 5000 ? 1e16 : mixed(r, 1000) / 100),
  'halfway between two digits': r => (r % 1000 === 0 ? 2 ** 45 : (2 * mixed(r, 1000) + 1) / 2 ** 9),
  'exactly a power of two now and then': r => (r % 2 === 0 ? 1 : -1) * 2 ** mixed(r, 9),
  'just below a power of two': r => (r < 64 ? 2 ** 24 : -1.5 * 2 ** -24),
  'large numbers back and forth': r => (r % 50 === 0 ? 3000.1 * (-1) ** (r / 50) : mixed(r, 3000) / 1000),
  'too small for any digit': r => mixed(r, 9) * 2 ** -1074,
  'too large': r => (r > 9000 ? 1e308 : mixed(r, 9)),
  'of every size': r => (mixed(r, 2) - 0.5) * 10 ** (mixed(r + 7, 40) - 20),
}

for (const [name, numberAt] of Object.entries(LISTS)) {
  test(`sums from any place to any other: ${name}`, () => {
    const list = Array.from({ length: LENGTH }, (_, r) => numberAt(r))
    const sums = new RoundedSums(list)
    for (let i = 0; i < 400; i++) {
      const from = i === 0 ? 0 : mixed(i, i % 2 === 0 ? 700 : LENGTH)
      const to = i === 0 ? LENGTH : from + mixed(i + 1000, LENGTH - from + 1)
      let expected = 0
      for (let r = from; r < to; r++) expected += list[r]!
      assert.equal(sums.sum(from, to), expected, `${from} to ${to}`)
    }
  })
}

test('long sums of money take few steps', () => {
  const sums = new RoundedSums(Array.from({ length: LENGTH }, (_, r) => LISTS.cents!(r)))
  sums.sum(3, LENGTH)
  assert.ok(sums.detours < 20, String(sums.detours))
})
