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

/** A number, taken modulo 2^32, as four bytes with the lowest first. */
export const le32 = (value: number): Uint8Array => Uint8Array.of(value, value >>> 8, value >>> 16, value >>> 24)

export const toB64 = (bytes: Uint8Array): string => bytes.toBase64()
/** Reads Base64, also over several lines and without its last "="; throws when it is none. */
export const fromB64 = (text: string): Uint8Array => Uint8Array.fromBase64(text)

/** Compares all bytes, wherever the first difference is, so that the time tells nothing about a secret. */
export function bytesEqual(a: Uint8Array, b: Uint8Array): boolean {
  if (a.length !== b.length) return false
  let difference = 0
  for (let i = 0; i < a.length; i++) difference |= a[i]! ^ b[i]!
  return difference === 0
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
