// Bytes as cryptography needs them.

interface Random {
  crypto: { getRandomValues(bytes: Uint8Array): Uint8Array }
}
const platform = globalThis as unknown as Random

/** Random bytes, safe enough for keys. */
export const randomBytes = (count: number): Uint8Array => platform.crypto.getRandomValues(new Uint8Array(count))

/** The code units of a text, the lower byte of each first. */
export function utf16le(text: string): Uint8Array {
  const bytes = new Uint8Array(2 * text.length)
  for (let i = 0; i < text.length; i++) {
    const unit = text.charCodeAt(i)
    bytes[2 * i] = unit
    bytes[2 * i + 1] = unit >> 8
  }
  return bytes
}

export function concat(...parts: readonly Uint8Array[]): Uint8Array {
  const whole = new Uint8Array(parts.reduce((length, part) => length + part.length, 0))
  let at = 0
  for (const part of parts) {
    whole.set(part, at)
    at += part.length
  }
  return whole
}
