// Pictures: bytes with an extension in packages, data addresses in the workbook.
import { utf8Bytes } from '../../core/platform.ts'
import type { Media } from './writing.ts'

const TYPES: readonly [extension: string, type: string][] = [
  ['png', 'image/png'],
  ['jpeg', 'image/jpeg'],
  ['jpg', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['bmp', 'image/bmp'],
  ['webp', 'image/webp'],
  ['svg', 'image/svg+xml'],
]

/** The extension of a path, in lower case and without its dot. */
const extensionOf = (path: string): string => path.slice(path.lastIndexOf('.') + 1).toLowerCase()

/** Addresses of pictures that were read: all who show one share its text, which can be very long. */
const addresses = new WeakMap<Uint8Array, string>()

/** A stored picture as a data address; null for a format that can't be shown. */
export function pictureUrl(path: string, bytes: Uint8Array): string | null {
  const known = addresses.get(bytes)
  if (known !== undefined) return known
  const type = TYPES.find(([extension]) => extension === extensionOf(path))?.[1]
  if (!type) return null
  const address = `data:${type};base64,${bytes.toBase64()}`
  addresses.set(bytes, address)
  return address
}

function percentDecoded(text: string): Uint8Array {
  const bytes = utf8Bytes(text)
  let length = 0
  for (let i = 0; i < bytes.length; i++) {
    const code = bytes[i] === 37 ? Number.parseInt(String.fromCharCode(bytes[i + 1]!, bytes[i + 2]!), 16) : Number.NaN
    bytes[length++] = Number.isNaN(code) ? bytes[i]! : code
    if (!Number.isNaN(code)) i += 2
  }
  return bytes.slice(0, length)
}

/** The bytes and extension of a data address; null when it can't be decoded. */
export function mediaOf(url: string): Media | null {
  // Only the head is searched: photos are long.
  const start = url.indexOf(',') + 1
  const found = /^data:([^;,]*)[^,]*?(;base64)?,$/.exec(url.slice(0, start))
  if (!found) return null
  const [, type = '', base64] = found
  const data = url.slice(start)
  try {
    const bytes = base64 ? Uint8Array.fromBase64(data) : percentDecoded(data)
    return { ext: TYPES.find(([, known]) => known === type.toLowerCase())?.[0] ?? 'png', bytes }
  } catch {
    return null
  }
}
