// SHA-512. Checking one password takes it a hundred thousand times, so it computes in pairs of 32-bit halves and
// keeps its work space from one call to the next.
import { concat } from './bytes.ts'

/** The whole root of a number, by Newton's steps from above. */
function rootOf(value: bigint, degree: bigint): bigint {
  let root = 1n << (BigInt(value.toString(2).length) / degree + 1n)
  for (;;) {
    const next = ((degree - 1n) * root + value / root ** (degree - 1n)) / degree
    if (next >= root) return root
    root = next
  }
}

const PRIMES: bigint[] = []
for (let n = 2n; PRIMES.length < 80; n++) if (PRIMES.every(prime => n % prime !== 0n)) PRIMES.push(n)

/** The first 64 bits behind the point of the primes' roots, as pairs of halves with the higher one first. */
const bitsOfRoots = (primes: readonly bigint[], degree: bigint): Int32Array =>
  Int32Array.from(
    primes.flatMap(prime => {
      const bits = BigInt.asUintN(64, rootOf(prime << (64n * degree), degree))
      return [Number(BigInt.asIntN(32, bits >> 32n)), Number(BigInt.asIntN(32, bits))]
    }),
  )
const K512 = bitsOfRoots(PRIMES, 3n)
const IV512 = bitsOfRoots(PRIMES.slice(0, 8), 2n)

const BLOCK = 128
let buffer = new Uint8Array(2 * BLOCK)
let view = new DataView(buffer.buffer)
const words = new Int32Array(160)
const state = new Int32Array(16)

/** Puts the end of a message with its padding into the buffer; returns the length of both. */
function pad(message: Uint8Array, messageLength: number): number {
  const length = Math.ceil((message.length + 17) / BLOCK) * BLOCK
  if (length > buffer.length) {
    buffer = new Uint8Array(2 * length)
    view = new DataView(buffer.buffer)
  }
  buffer.set(message)
  buffer.fill(0, message.length, length)
  buffer[message.length] = 0x80
  view.setUint32(length - 8, Math.floor(messageLength / 0x2000_0000))
  view.setUint32(length - 4, messageLength * 8)
  return length
}

/** Fills the 80 words of a block. */
function expand(block: DataView, start: number): void {
  for (let i = 0; i < 32; i++) words[i] = block.getInt32(start + 4 * i)
  for (let i = 32; i < 160; i += 2) {
    const ah = words[i - 30]!
    const al = words[i - 29]!
    const bh = words[i - 4]!
    const bl = words[i - 3]!
    const s0h = ((ah >>> 1) | (al << 31)) ^ ((ah >>> 8) | (al << 24)) ^ (ah >>> 7)
    const s0l = ((al >>> 1) | (ah << 31)) ^ ((al >>> 8) | (ah << 24)) ^ ((al >>> 7) | (ah << 25))
    const s1h = ((bh >>> 19) | (bl << 13)) ^ ((bl >>> 29) | (bh << 3)) ^ (bh >>> 6)
    const s1l = ((bl >>> 19) | (bh << 13)) ^ ((bh >>> 29) | (bl << 3)) ^ ((bl >>> 6) | (bh << 26))
    const low = (s0l >>> 0) + (s1l >>> 0) + (words[i - 13]! >>> 0) + (words[i - 31]! >>> 0)
    words[i + 1] = low
    words[i] = s0h + s1h + words[i - 14]! + words[i - 32]! + ((low / 0x1_0000_0000) | 0)
  }
}

function mix(): void {
  let [ah = 0, al = 0, bh = 0, bl = 0, ch = 0, cl = 0, dh = 0, dl = 0] = state
  let [eh = 0, el = 0, fh = 0, fl = 0, gh = 0, gl = 0, hh = 0, hl = 0] = state.subarray(8)
  for (let i = 0; i < 160; i += 2) {
    const s1h = ((eh >>> 14) | (el << 18)) ^ ((eh >>> 18) | (el << 14)) ^ ((el >>> 9) | (eh << 23))
    const s1l = ((el >>> 14) | (eh << 18)) ^ ((el >>> 18) | (eh << 14)) ^ ((eh >>> 9) | (el << 23))
    const choiceH = (eh & fh) ^ (~eh & gh)
    const choiceL = (el & fl) ^ (~el & gl)
    const low1 = (hl >>> 0) + (s1l >>> 0) + (choiceL >>> 0) + (K512[i + 1]! >>> 0) + (words[i + 1]! >>> 0)
    const t1h = (hh + s1h + choiceH + K512[i]! + words[i]! + ((low1 / 0x1_0000_0000) | 0)) | 0
    const t1l = low1 | 0
    const s0h = ((ah >>> 28) | (al << 4)) ^ ((al >>> 2) | (ah << 30)) ^ ((al >>> 7) | (ah << 25))
    const s0l = ((al >>> 28) | (ah << 4)) ^ ((ah >>> 2) | (al << 30)) ^ ((ah >>> 7) | (al << 25))
    const majorityH = (ah & bh) ^ (ah & ch) ^ (bh & ch)
    const majorityL = (al & bl) ^ (al & cl) ^ (bl & cl)
    const low2 = (s0l >>> 0) + (majorityL >>> 0)
    const t2h = s0h + majorityH + Math.floor(low2 / 0x1_0000_0000)
    hh = gh
    hl = gl
    gh = fh
    gl = fl
    fh = eh
    fl = el
    const lowE = (dl >>> 0) + (t1l >>> 0)
    eh = (dh + t1h + Math.floor(lowE / 0x1_0000_0000)) | 0
    el = lowE | 0
    dh = ch
    dl = cl
    ch = bh
    cl = bl
    bh = ah
    bl = al
    const lowA = (t1l >>> 0) + ((low2 | 0) >>> 0)
    ah = (t1h + t2h + Math.floor(lowA / 0x1_0000_0000)) | 0
    al = lowA | 0
  }
  const mixed = [ah, al, bh, bl, ch, cl, dh, dl, eh, el, fh, fl, gh, gl, hh, hl]
  for (let i = 0; i < 16; i += 2) {
    const low = (state[i + 1]! >>> 0) + (mixed[i + 1]! >>> 0)
    state[i] = state[i]! + mixed[i]! + ((low / 0x1_0000_0000) | 0)
    state[i + 1] = low
  }
}

function mixBlocks(blocks: DataView, length: number): void {
  for (let start = 0; start < length; start += BLOCK) {
    expand(blocks, start)
    mix()
  }
}

function digestOfState(): Uint8Array {
  const digest = new Uint8Array(64)
  const out = new DataView(digest.buffer)
  for (let i = 0; i < 16; i++) out.setInt32(4 * i, state[i]!)
  return digest
}

/** The 64 bytes of a message's SHA-512 digest. */
export function sha512(message: Uint8Array): Uint8Array {
  const length = pad(message, message.length)
  state.set(IV512)
  mixBlocks(view, length)
  return digestOfState()
}

/** The digest of a message that comes in pieces; other digests may be taken between them. */
class Sha512 {
  private readonly state = Int32Array.from(IV512)
  private rest = new Uint8Array()
  private length = 0

  add(piece: Uint8Array): this {
    this.length += piece.length
    const open = this.rest.length ? concat(this.rest, piece) : piece
    const whole = open.length - (open.length % BLOCK)
    state.set(this.state)
    mixBlocks(new DataView(open.buffer, open.byteOffset, whole), whole)
    this.state.set(state)
    this.rest = open.slice(whole)
    return this
  }

  /** The digest of all pieces. Nothing can be added afterwards. */
  digest(): Uint8Array {
    const length = pad(this.rest, this.length)
    state.set(this.state)
    mixBlocks(view, length)
    return digestOfState()
  }
}

const keyBlock = (key: Uint8Array, mark: number): Uint8Array => {
  const block = new Uint8Array(BLOCK).fill(mark)
  for (const [i, byte] of (key.length > BLOCK ? sha512(key) : key).entries()) block[i] = byte ^ mark
  return block
}

/** Proves with a key that data which come in pieces are unchanged. */
export class HmacSha512 {
  private readonly inner: Sha512
  private readonly key: Uint8Array

  constructor(key: Uint8Array) {
    this.key = key
    this.inner = new Sha512().add(keyBlock(key, 0x36))
  }
  add(piece: Uint8Array): this {
    this.inner.add(piece)
    return this
  }
  digest(): Uint8Array {
    return sha512(concat(keyBlock(this.key, 0x5c), this.inner.digest()))
  }
}

/** The 64 bytes that prove with a key that some data are unchanged. */
export const hmacSha512 = (key: Uint8Array, data: Uint8Array): Uint8Array => new HmacSha512(key).add(data).digest()
