// MD5, for old workbooks that were locked with it.

const SHIFTS = [
  [7, 12, 17, 22],
  [5, 9, 14, 20],
  [4, 11, 16, 23],
  [6, 10, 15, 21],
]
const SINES = Int32Array.from({ length: 64 }, (_, i) => Math.floor(Math.abs(Math.sin(i + 1)) * 2 ** 32))

/** How each of the four rounds mixes three words, and which word of the block its steps take. */
const ROUNDS: readonly (readonly [mix: (b: number, c: number, d: number) => number, word: (i: number) => number])[] = [
  [(b, c, d) => (b & c) | (~b & d), i => i],
  [(b, c, d) => (d & b) | (~d & c), i => 5 * i + 1],
  [(b, c, d) => b ^ c ^ d, i => 3 * i + 5],
  [(b, c, d) => c ^ (b | ~d), i => 7 * i],
]

/** The 16 bytes of a message's MD5 digest. */
export function md5(message: Uint8Array): Uint8Array {
  const padded = new Uint8Array(Math.ceil((message.length + 9) / 64) * 64)
  padded.set(message)
  padded[message.length] = 0x80
  const view = new DataView(padded.buffer)
  view.setUint32(padded.length - 8, message.length * 8, true)
  view.setUint32(padded.length - 4, Math.floor(message.length / 0x2000_0000), true)

  const state = Int32Array.of(0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476)
  for (let start = 0; start < padded.length; start += 64) {
    let [a = 0, b = 0, c = 0, d = 0] = state
    for (let i = 0; i < 64; i++) {
      const [mix, word] = ROUNDS[i >> 4]!
      const sum = a + mix(b, c, d) + SINES[i]! + view.getInt32(start + 4 * (word(i) & 15), true)
      const bits = SHIFTS[i >> 4]![i & 3]!
      a = d
      d = c
      c = b
      b = (b + ((sum << bits) | ((sum | 0) >>> (32 - bits)))) | 0
    }
    for (const [i, word] of [a, b, c, d].entries()) state[i]! += word
  }
  const digest = new Uint8Array(16)
  const out = new DataView(digest.buffer)
  for (const [i, word] of state.entries()) out.setInt32(4 * i, word, true)
  return digest
}
