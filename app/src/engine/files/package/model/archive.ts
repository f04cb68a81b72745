// The archive of files that a workbook's data model is in other programs: a backup of a small database. Its start names
// a directory of the stored bytes, whose last entry is the log that gives the files their names.

import { codePageText, utf8Text } from '../../../core/platform.ts'
import { unescapeXml } from '../../../core/xml.ts'

/** Why a data model can't be read, as a sentence for the user. */
export class ModelError extends Error {}

export const DAMAGED = 'The Data Model in this file is damaged.'
export const MISSING = 'Part of the Data Model is missing from this file.'

export const utf16Text = (bytes: Uint8Array): string => codePageText(bytes, 1200)

// ---- compression ----

/** Decompresses a chunk to exactly `size` bytes. */
export function xpressDecode(input: Uint8Array, size: number): Uint8Array {
  const output = new Uint8Array(size)
  let at = 0
  let end = 0
  /** Where the half of a byte waits that belongs to the next long match; negative when there is none. */
  let half = -1
  const next = (): number => {
    if (at >= input.length) throw new ModelError(DAMAGED)
    return input[at++]!
  }
  const longLength = (): number => {
    let nibble: number
    if (half < 0) {
      half = at
      nibble = next() & 15
    } else {
      nibble = input[half]! >> 4
      half = -1
    }
    if (nibble < 15) return nibble + 10
    const byte = next()
    return byte < 255 ? byte + 25 : next() + next() * 256 + 3
  }
  while (end < size && at + 4 <= input.length) {
    let flags = input[at]! | (input[at + 1]! << 8) | (input[at + 2]! << 16) | (input[at + 3]! << 24)
    at += 4
    for (let bit = 0; bit < 32 && end < size && at < input.length; bit++, flags <<= 1) {
      if (flags >= 0) {
        output[end++] = input[at++]!
        continue
      }
      const token = next() + next() * 256
      const from = end - (token >> 3) - 1
      if (from < 0) throw new ModelError(DAMAGED)
      const length = (token & 7) < 7 ? (token & 7) + 3 : longLength()
      const stop = Math.min(size, end + length)
      for (let source = from; end < stop; ) output[end++] = output[source++]!
    }
  }
  if (end !== size) throw new ModelError(DAMAGED)
  return output
}

/** Decompresses all chunks; each begins with its two sizes. */
function xpressChunks(bytes: Uint8Array): Uint8Array {
  const chunks: Uint8Array[] = []
  let length = 0
  for (let at = 0; at + 4 <= bytes.length; ) {
    const size = bytes[at]! + bytes[at + 1]! * 256
    const packed = bytes[at + 2]! + bytes[at + 3]! * 256
    const from = at + 4
    at = from + packed
    if (at > bytes.length) throw new ModelError(DAMAGED)
    const chunk = bytes.subarray(from, at)
    chunks.push(size === packed ? chunk : xpressDecode(chunk, size))
    length += size
  }
  const all = new Uint8Array(length)
  let end = 0
  for (const chunk of chunks) {
    all.set(chunk, end)
    end += chunk.length
  }
  return all
}

// ---- files ----

/** The text of an XML file, which may have either encoding. */
export function fileText(bytes: Uint8Array): string {
  const isWide = (bytes[0] === 0xff && bytes[1] === 0xfe) || (bytes[0] === 0x3c && bytes[1] === 0)
  const text = isWide ? utf16Text(bytes).replace(/\0+$/, '') : utf8Text(bytes)
  return text.replace(/^\ufeff/, '')
}

/** What stands between a start tag and its end tag; "" without them. */
function inside(text: string, name: string): string {
  const from = text.indexOf(`<${name}>`)
  const to = text.indexOf(`</${name}>`, from)
  return from < 0 || to < 0 ? '' : text.slice(from + name.length + 2, to)
}
function allInside(text: string, name: string): string[] {
  const found: string[] = []
  for (let at = 0; ; ) {
    const from = text.indexOf(`<${name}>`, at)
    const to = text.indexOf(`</${name}>`, from)
    if (from < 0 || to < 0) return found
    found.push(text.slice(from + name.length + 2, to))
    at = to + name.length + 3
  }
}

interface Entry {
  off: number
  size: number
}
export interface Archive {
  /** Names of the files without their folders. */
  readonly names: readonly string[]
  /** The bytes of a file; null when there is none. */
  read(name: string): Uint8Array | null
}

const SIGNATURE = 'STREAM_STORAGE_SIGNATURE_)!@#$%^&*('
const HEADER = 72
const HEADER_END = 4096

/** Opens the archive. Throws a `ModelError` when it is none that can be read. */
export function abfFiles(bytes: Uint8Array): Archive {
  if (!utf16Text(bytes.subarray(0, HEADER)).includes(SIGNATURE)) {
    const isOther = /XPress9|XPrs9/.test(utf16Text(bytes.subarray(0, 102)))
    throw new ModelError(
      isOther
        ? "This Data Model was saved compressed by Power BI, which Quintabel can't read yet."
        : "Quintabel doesn't recognize the Data Model in this file.",
    )
  }
  const header = utf16Text(bytes.subarray(HEADER, HEADER_END))
  const isSet = (name: string): boolean => inside(header, name) === 'true'
  if (isSet('EncryptionFlag')) throw new ModelError('The Data Model in this file is encrypted.')
  // Files may end with a checksum.
  const extra = isSet('ErrorCode') ? 4 : 0
  const isPacked = isSet('ApplyCompression')
  const entryIn = (text: string, size: string): Entry => ({
    off: Number(inside(text, 'm_cbOffsetHeader')),
    size: Number(inside(text, size)),
  })
  const stored = ({ off, size }: Entry, less: number): Uint8Array => {
    if (!(off >= 0 && size >= less && off + size <= bytes.length)) throw new ModelError(DAMAGED)
    return bytes.subarray(off, off + size - less)
  }

  const directory = allInside(fileText(stored(entryIn(header, 'DataSize'), 0)), 'BackupFile')
  const places = new Map(directory.map(file => [unescapeXml(inside(file, 'Path')), entryIn(file, 'Size')]))
  const logPlace = entryIn(directory.at(-1) ?? '', 'Size')
  const logBytes = stored(logPlace, extra)
  const plainLog = fileText(logBytes)
  const log = isPacked && !plainLog.includes('<FileGroup>') ? fileText(xpressChunks(logBytes)) : plainLog
  const files = new Map<string, Entry>()
  for (const group of allInside(log, 'FileGroup')) {
    for (const file of allInside(group, 'BackupFile')) {
      const place = places.get(unescapeXml(inside(file, 'StoragePath')))
      const name = unescapeXml(inside(file, 'Path')).split('\\').pop()!
      if (place) files.set(name, place)
    }
  }
  return {
    names: [...files.keys()],
    read(name) {
      const place = files.get(name)
      if (!place) return null
      const found = stored(place, extra)
      return isPacked ? xpressChunks(found) : found
    },
  }
}
