// The compressed containers that hold the texts of a macro project: chunks of 4,096 bytes, each packed by itself into
// literal bytes and copies of what came before in the chunk.

const CHUNK = 4096
const SIGNATURE = 0x01
/** Header of a chunk that is stored as it is. */
const RAW_HEADER = [0xff, 0x3f]
/** How many earlier places are tried for the longest copy. */
const CANDIDATES = 512

/** A stream that unpacks to more bytes was made to fill the memory. */
const MOST_UNPACKED = 50_000_000

const damaged = (): Error => new Error('This VBA stream is damaged.')

/** Bits of a copy that tell how far back it reaches, after this many bytes of the chunk. */
function bitCountAt(produced: number): number {
  let bits = 4
  while (1 << bits < produced) bits++
  return bits
}

/** A chunk as groups of a byte of flags and up to eight literals or copies. */
function compressChunk(chunk: Uint8Array): number[] {
  const out: number[] = []
  const latest = new Map<number, number>()
  const earlier = new Int16Array(chunk.length).fill(-1)
  const keyAt = (at: number): number => (chunk[at]! << 16) | (chunk[at + 1]! << 8) | chunk[at + 2]!
  const enter = (at: number): void => {
    if (at + 3 > chunk.length) return
    const key = keyAt(at)
    earlier[at] = latest.get(key) ?? -1
    latest.set(key, at)
  }
  let at = 0
  while (at < chunk.length) {
    const flags = out.push(0) - 1
    for (let i = 0; i < 8 && at < chunk.length; i++) {
      const bits = bitCountAt(at)
      const longest = Math.min((0xffff >> bits) + 3, chunk.length - at)
      let length = 0
      let from = 0
      let candidate = at > 0 && at + 3 <= chunk.length ? (latest.get(keyAt(at)) ?? -1) : -1
      for (let tried = 0; candidate >= 0 && tried < CANDIDATES && length < longest; tried++) {
        let same = 0
        while (same < longest && chunk[candidate + same] === chunk[at + same]) same++
        if (same > length) {
          length = same
          from = candidate
        }
        candidate = earlier[candidate]!
      }
      if (length < 3) {
        out.push(chunk[at]!)
        enter(at++)
        continue
      }
      const token = ((at - from - 1) << (16 - bits)) | (length - 3)
      out.push(token & 255, token >> 8)
      out[flags]! |= 1 << i
      for (const end = at + length; at < end; at++) enter(at)
    }
  }
  return out
}

export function compress(data: Uint8Array): Uint8Array {
  const out: number[] = [SIGNATURE]
  for (let start = 0; start < data.length; start += CHUNK) {
    const chunk = data.subarray(start, start + CHUNK)
    const body = compressChunk(chunk)
    if (body.length > CHUNK) {
      out.push(...RAW_HEADER, ...chunk)
      for (let i = chunk.length; i < CHUNK; i++) out.push(0)
    } else {
      const header = (body.length - 1) | 0xb000
      out.push(header & 255, header >> 8, ...body)
    }
  }
  return Uint8Array.from(out)
}

/** The bytes of the container that begins at `start`. Throws when it is none, or is damaged. */
export function decompress(bytes: Uint8Array, start = 0): Uint8Array {
  if (bytes[start] !== SIGNATURE) throw new Error('This VBA stream is not in the expected format.')
  const out: number[] = []
  for (let at = start + 1; at + 2 <= bytes.length; ) {
    if (out.length > MOST_UNPACKED) throw damaged()
    const header = bytes[at]! | (bytes[at + 1]! << 8)
    const end = Math.min(at + (header & 0xfff) + 3, bytes.length)
    if (header & 0x8000) unpack(bytes, at + 2, end, out)
    else for (let i = at + 2; i < Math.min(at + 2 + CHUNK, bytes.length); i++) out.push(bytes[i]!)
    at = header & 0x8000 ? end : at + 2 + CHUNK
  }
  return Uint8Array.from(out)
}

function unpack(bytes: Uint8Array, from: number, end: number, out: number[]): void {
  const first = out.length
  let at = from
  while (at < end) {
    const flags = bytes[at++]!
    for (let i = 0; i < 8 && at < end; i++) {
      if (!(flags & (1 << i))) {
        out.push(bytes[at++]!)
        continue
      }
      const token = bytes[at]! | ((bytes[at + 1] ?? 0) << 8)
      at += 2
      const bits = bitCountAt(out.length - first)
      const offset = (token >> (16 - bits)) + 1
      if (offset > out.length - first) throw damaged()
      // A copy may reach into the bytes that it makes.
      for (let left = (token & (0xffff >> bits)) + 3; left > 0; left--) out.push(out[out.length - offset]!)
    }
  }
}
