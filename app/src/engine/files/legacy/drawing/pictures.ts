// The pictures of an .xls workbook, which all sheets share.
import { concat } from '../../../encryption/bytes.ts'
import { type ArtRecord, kidOf, officeArt } from './art.ts'

/** A stored picture. Without bytes it has a format that can't be shown. */
export interface StoredPicture {
  ext: string
  bytes: Uint8Array | null
}

const WORKBOOK = 0xf000
const STORE = 0xf001
const ENTRY = 0xf007

const SHOWN: ReadonlyMap<number, string> = new Map([
  [0xf01d, 'jpeg'],
  [0xf01e, 'png'],
  [0xf01f, 'bmp'],
  [0xf02a, 'jpeg'],
])
const OTHERS: ReadonlyMap<number, string> = new Map([
  [0xf01a, 'emf'],
  [0xf01b, 'wmf'],
  [0xf01c, 'pict'],
  [0xf029, 'tiff'],
])

/** A bitmap as a file of its own: older drawings leave out the file's head. */
export function dibToBmp(bitmap: Uint8Array): Uint8Array | null {
  if (bitmap.length < 40) return null
  const view = new DataView(bitmap.buffer, bitmap.byteOffset, bitmap.byteLength)
  const headerSize = view.getUint32(0, true)
  const bits = view.getUint16(14, true)
  const hasMasks = view.getUint32(16, true) === 3 && headerSize === 40
  const colors = view.getUint32(32, true) || (bits <= 8 ? 2 ** bits : 0)
  const head = new Uint8Array(14)
  const out = new DataView(head.buffer)
  head.set([0x42, 0x4d])
  out.setUint32(2, 14 + bitmap.length, true)
  out.setUint32(10, 14 + headerSize + 4 * colors + (hasMasks ? 12 : 0), true)
  return concat(head, bitmap)
}

function pictureOf({ type, body }: ArtRecord): StoredPicture | null {
  if (type !== ENTRY || body.length < 36) return null
  const [picture] = officeArt(body.subarray(36 + body[33]!))
  if (!picture) return null
  const other = OTHERS.get(picture.type)
  if (other) return { ext: other, bytes: null }
  const ext = SHOWN.get(picture.type)
  if (!ext) return null
  // One or two check values of 16 bytes stand in front, and a mark.
  const bytes = picture.body.subarray(picture.instance % 2 ? 33 : 17)
  return { ext, bytes: ext === 'bmp' ? dibToBmp(bytes) : bytes }
}

/** The pictures by their places in the file; null for what is none. */
export function readPictureStore(bytes: Uint8Array): (StoredPicture | null)[] {
  const store = officeArt(bytes)
    .filter(({ type }) => type === WORKBOOK)
    .map(record => kidOf(record, STORE))
    .find(Boolean)
  return store?.children.map(pictureOf) ?? []
}
