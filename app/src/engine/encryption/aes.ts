// AES, in the usual form with tables: each holds what one byte of a column adds to the next column. Blocks are
// chained here as files need it, and padded with zeros: the caller keeps the true length.
import { viewOf } from '../core/bytes.ts'

/** Both key schedules, for encryption and for decryption, and the number of rounds. */
export interface ExpandedKey {
  w: Uint32Array
  dw: Uint32Array
  nr: number
}

const BLOCK = 16
const double = (byte: number): number => ((byte << 1) ^ (byte & 0x80 ? 0x11b : 0)) & 0xff
const rotated = (word: number, bits: number): number => ((word >>> bits) | (word << (32 - bits))) >>> 0

const SBOX = new Uint8Array(256)
const INVERSE = new Uint8Array(256)
const ENCRYPT = Array.from({ length: 4 }, () => new Uint32Array(256))
const DECRYPT = Array.from({ length: 4 }, () => new Uint32Array(256))

function fillTables(): void {
  // `power` runs through all bytes but zero as powers of 3, `inverse` through their inverses.
  let power = 1
  let inverse = 1
  SBOX[0] = 0x63
  do {
    power ^= double(power)
    inverse ^= inverse << 1
    inverse ^= inverse << 2
    inverse ^= inverse << 4
    inverse &= 0xff
    if (inverse & 0x80) inverse ^= 0x09
    const turned = inverse * 0x101
    SBOX[power] = (inverse ^ (turned >> 7) ^ (turned >> 6) ^ (turned >> 5) ^ (turned >> 4) ^ 0x63) & 0xff
  } while (power !== 1)
  for (let byte = 0; byte < 256; byte++) {
    const s = SBOX[byte]!
    INVERSE[s] = byte
    const s2 = double(s)
    const b2 = double(byte)
    const b4 = double(b2)
    const b8 = double(b4)
    const forth = ((s2 << 24) | (s << 16) | (s << 8) | (s2 ^ s)) >>> 0
    const back = ((b8 ^ b4 ^ b2) << 24) | ((b8 ^ byte) << 16) | ((b8 ^ b4 ^ byte) << 8) | (b8 ^ b2 ^ byte)
    for (let i = 0; i < 4; i++) {
      ENCRYPT[i]![byte] = rotated(forth, 8 * i)
      DECRYPT[i]![s] = rotated(back, 8 * i)
    }
  }
}
fillTables()

const [E0, E1, E2, E3] = ENCRYPT as [Uint32Array, Uint32Array, Uint32Array, Uint32Array]
const [D0, D1, D2, D3] = DECRYPT as [Uint32Array, Uint32Array, Uint32Array, Uint32Array]

const substituted = (word: number): number =>
  (SBOX[word >>> 24]! << 24) |
  (SBOX[(word >>> 16) & 0xff]! << 16) |
  (SBOX[(word >>> 8) & 0xff]! << 8) |
  SBOX[word & 0xff]!

/** What the columns of a round key become for decryption. */
const unmixed = (word: number): number =>
  D0[SBOX[word >>> 24]!]! ^ D1[SBOX[(word >>> 16) & 0xff]!]! ^ D2[SBOX[(word >>> 8) & 0xff]!]! ^ D3[SBOX[word & 0xff]!]!

/** Prepares a key of 16, 24 or 32 bytes. */
export function expandKey(key: Uint8Array): ExpandedKey {
  if (![16, 24, 32].includes(key.length)) throw new Error('AES keys are 16, 24 or 32 bytes.')
  const length = key.length / 4
  const nr = length + 6
  const w = new Uint32Array(4 * (nr + 1))
  const view = viewOf(key)
  let constant = 1
  for (let i = 0; i < w.length; i++) {
    if (i < length) {
      w[i] = view.getUint32(4 * i)
      continue
    }
    let word = w[i - 1]!
    if (i % length === 0) {
      word = substituted(rotated(word, 24)) ^ (constant << 24)
      constant = double(constant)
    } else if (length > 6 && i % length === 4) word = substituted(word)
    w[i] = w[i - length]! ^ word
  }
  const dw = w.map((_, i) => {
    const round = nr - (i >> 2)
    const word = w[4 * round + (i & 3)]!
    return round === 0 || round === nr ? word : unmixed(word)
  })
  return { w, dw, nr }
}

const wordAt = (bytes: Uint8Array, at: number): number =>
  (bytes[at]! << 24) | (bytes[at + 1]! << 16) | (bytes[at + 2]! << 8) | bytes[at + 3]!

/**
 * Encrypts or decrypts the block of 16 bytes at `at` into the place `to` of another array. Decryption is the same
 * with other tables, once the second and the fourth column have changed places.
 */
function crypt(
  key: ExpandedKey,
  source: Uint8Array,
  at: number,
  target: Uint8Array,
  to: number,
  decrypt: boolean,
): void {
  const w = decrypt ? key.dw : key.w
  const t0 = decrypt ? D0 : E0
  const t1 = decrypt ? D1 : E1
  const t2 = decrypt ? D2 : E2
  const t3 = decrypt ? D3 : E3
  const box = decrypt ? INVERSE : SBOX
  const second = decrypt ? 3 : 1
  const fourth = 4 - second
  let a = wordAt(source, at) ^ w[0]!
  let b = wordAt(source, at + 4 * second) ^ w[second]!
  let c = wordAt(source, at + 8) ^ w[2]!
  let d = wordAt(source, at + 4 * fourth) ^ w[fourth]!
  const last = 4 * key.nr
  for (let k = 4; k < last; k += 4) {
    const nextA = t0[a >>> 24]! ^ t1[(b >>> 16) & 0xff]! ^ t2[(c >>> 8) & 0xff]! ^ t3[d & 0xff]! ^ w[k]!
    const nextB = t0[b >>> 24]! ^ t1[(c >>> 16) & 0xff]! ^ t2[(d >>> 8) & 0xff]! ^ t3[a & 0xff]! ^ w[k + second]!
    const nextC = t0[c >>> 24]! ^ t1[(d >>> 16) & 0xff]! ^ t2[(a >>> 8) & 0xff]! ^ t3[b & 0xff]! ^ w[k + 2]!
    d = t0[d >>> 24]! ^ t1[(a >>> 16) & 0xff]! ^ t2[(b >>> 8) & 0xff]! ^ t3[c & 0xff]! ^ w[k + fourth]!
    a = nextA
    b = nextB
    c = nextC
  }
  const put = (place: number, e: number, f: number, g: number, h: number): void => {
    const word = w[last + place]!
    const start = to + 4 * place
    target[start] = box[e >>> 24]! ^ (word >>> 24)
    target[start + 1] = box[(f >>> 16) & 0xff]! ^ (word >>> 16)
    target[start + 2] = box[(g >>> 8) & 0xff]! ^ (word >>> 8)
    target[start + 3] = box[h & 0xff]! ^ word
  }
  put(0, a, b, c, d)
  put(second, b, c, d, a)
  put(2, c, d, a, b)
  put(fourth, d, a, b, c)
}

/** Decrypts chained blocks; a last one that is not whole is left out. */
export function decryptChained(key: ExpandedKey, iv: Uint8Array, data: Uint8Array): Uint8Array {
  const plain = new Uint8Array(data.length - (data.length % BLOCK))
  for (let at = 0; at < plain.length; at += BLOCK) {
    crypt(key, data, at, plain, at, true)
    for (let i = 0; i < BLOCK; i++) plain[at + i]! ^= at ? data[at + i - BLOCK]! : iv[i]!
  }
  return plain
}

/** Encrypts chained blocks; the last one is filled up with zeros. */
export function encryptChained(key: ExpandedKey, iv: Uint8Array, data: Uint8Array): Uint8Array {
  const secret = new Uint8Array(Math.ceil(data.length / BLOCK) * BLOCK)
  const block = new Uint8Array(BLOCK)
  for (let at = 0; at < secret.length; at += BLOCK) {
    for (let i = 0; i < BLOCK; i++) block[i] = (data[at + i] ?? 0) ^ (at ? secret[at + i - BLOCK]! : iv[i]!)
    crypt(key, block, 0, secret, at, false)
  }
  return secret
}

export const aesCbcDecrypt = (key: Uint8Array, iv: Uint8Array, data: Uint8Array): Uint8Array =>
  decryptChained(expandKey(key), iv, data)
export const aesCbcEncrypt = (key: Uint8Array, iv: Uint8Array, data: Uint8Array): Uint8Array =>
  encryptChained(expandKey(key), iv, data)

/** Decrypts blocks that were encrypted each by itself. */
export function decryptBlocks(key: ExpandedKey, data: Uint8Array): Uint8Array {
  const plain = new Uint8Array(data.length - (data.length % BLOCK))
  for (let at = 0; at < plain.length; at += BLOCK) crypt(key, data, at, plain, at, true)
  return plain
}
export const aesEcbDecrypt = (key: Uint8Array, data: Uint8Array): Uint8Array => decryptBlocks(expandKey(key), data)
