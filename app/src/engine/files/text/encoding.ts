// Texts as the bytes of a file that isn't plain UTF-8.
import { textIn } from '../../core/platform.ts'

const BYTES = Uint8Array.from({ length: 256 }, (_, i) => i)

/** The byte of each character of the old Western code page. */
let western: ReadonlyMap<string, number> | undefined

function westernBytes(text: string): Uint8Array | null {
  western ??= new Map(Array.from(textIn('windows-1252', BYTES) ?? '', (sign, byte) => [sign, byte]))
  const bytes = new Uint8Array(text.length)
  for (let i = 0; i < text.length; i++) {
    const byte = western.get(text[i]!)
    if (byte === undefined) return null
    bytes[i] = byte
  }
  return bytes
}

function wideBytes(text: string): Uint8Array {
  const bytes = new Uint8Array(2 + 2 * text.length)
  bytes.set([0xff, 0xfe])
  for (let i = 0; i < text.length; i++) {
    const code = text.charCodeAt(i)
    bytes[2 + 2 * i] = code & 255
    bytes[3 + 2 * i] = code >> 8
  }
  return bytes
}

/** A text in UTF-16 with its mark, or in the old Western code page; null when that lacks one of its characters. */
export const encodedText = (text: string, encoding: 'utf-16le' | 'windows-1252'): Uint8Array | null =>
  encoding === 'utf-16le' ? wideBytes(text) : westernBytes(text)
