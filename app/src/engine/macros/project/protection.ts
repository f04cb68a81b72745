// The lightly scrambled values with which a macro project says whether it is protected.

const VERSION = 2
const IGNORED = 7

/** Writes bytes as hexadecimal text. The project's id is the key; the seed is any byte. */
export function encryptData(id: string, data: Uint8Array, seed: number = Math.floor(Math.random() * 256)): string {
  const key = [...id].reduce((sum, c) => (sum + c.charCodeAt(0)) & 255, 0)
  const out = [seed, VERSION ^ seed, key ^ seed]
  let plain = key
  const put = (byte: number): void => {
    out.push(byte ^ ((out.at(-2)! + plain) & 255))
    plain = byte
  }
  for (let i = 0; i < (seed & 6) / 2; i++) put(IGNORED)
  for (const shift of [0, 8, 16, 24]) put((data.length >> shift) & 255)
  for (const byte of data) put(byte)
  return Uint8Array.from(out).toHex().toUpperCase()
}

/** The bytes behind such a text; null when it holds none. */
export function decryptData(hex: string): Uint8Array | null {
  const bytes = Uint8Array.from(hex.match(/[0-9a-f]{2}/gi) ?? [], pair => Number.parseInt(pair, 16))
  if (bytes.length < 3) return null
  const seed = bytes[0]!
  if ((bytes[1]! ^ seed) !== VERSION) return null
  let plain = bytes[2]! ^ seed
  const values: number[] = []
  for (let i = 3; i < bytes.length; i++) {
    plain = bytes[i]! ^ ((bytes[i - 2]! + plain) & 255)
    values.push(plain)
  }
  const [a = 0, b = 0, c = 0, d = 0, ...data] = values.slice((seed & 6) / 2)
  const length = a | (b << 8) | (c << 16) | (d << 24)
  return length < 0 || length > bytes.length ? null : Uint8Array.from(data.slice(0, length))
}
