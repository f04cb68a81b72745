// The pictures of an .xls workbook, which all sheets share. Those that can't be shown are drawings of a kind that
// packages hold, too: they are taken along as files of their own.
import { viewOf } from '../../../core/bytes.ts'
import { concat } from '../../../encryption/bytes.ts'
import type { KeptPart } from '../../../workbook/kept.ts'
import { crc32, deflateRaw, inflateRaw } from '../../package/zip.ts'
import { type ArtRecord, kidOf, officeArt } from './art.ts'

/** A stored picture: its bytes, or a part of packages when its format can't be shown. */
export type StoredPicture = { ext: string; bytes: Uint8Array } | { part: KeptPart }

const WORKBOOK = 0xf000
const STORE = 0xf001
const ENTRY = 0xf007

const SHOWN: ReadonlyMap<number, string> = new Map([
  [0xf01d, 'jpeg'],
  [0xf01e, 'png'],
  [0xf01f, 'bmp'],
  [0xf02a, 'jpeg'],
])
const TIFF = 0xf029
const OTHERS: ReadonlyMap<number, { ext: string; type: string; head?: (about: DataView) => Uint8Array }> = new Map([
  [0xf01a, { ext: 'emf', type: 'image/x-emf' }],
  [0xf01b, { ext: 'wmf', type: 'image/x-wmf', head: wmfHead }],
  [0xf01c, { ext: 'pict', type: 'image/pict', head: () => new Uint8Array(512) }],
  [TIFF, { ext: 'tiff', type: 'image/tiff' }],
])

/** Drawings may unpack to this much, all together. */
const MOST_UNPACKED = 2 ** 28

/** A bitmap as a file of its own: older drawings leave out the file's head. */
function dibToBmp(bitmap: Uint8Array): Uint8Array | null {
  if (bitmap.length < 40) return null
  const view = viewOf(bitmap)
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

const EMU_INCH = 914_400

/** What stands in front of a drawing of this kind in a file of its own: its place, and how many units make an inch. */
function wmfHead(about: DataView): Uint8Array {
  const edges = [4, 8, 12, 16].map(at => about.getInt32(at, true))
  const [left = 0, , right = 0] = edges
  const inch = Math.round(((right - left) * EMU_INCH) / (about.getInt32(20, true) || EMU_INCH))
  const words = [0xcdd7, 0x9ac6, 0, ...edges, Math.min(0xffff, Math.max(1, inch)), 0, 0]
  const head = new DataView(new ArrayBuffer(22))
  for (const [i, word] of [...words, words.reduce((sum, word) => sum ^ word)].entries())
    head.setUint16(2 * i, word, true)
  return new Uint8Array(head.buffer)
}

/** How many bytes of check values stand in front of a picture. */
const checked = ({ instance }: ArtRecord): number => (instance % 2 ? 32 : 16)

/** The bytes of a drawing as a file of its own. */
async function unpacked(picture: ArtRecord, room: number): Promise<Uint8Array> {
  const at = checked(picture)
  if (picture.type === TIFF) return picture.body.subarray(at + 1)
  const { buffer, byteOffset } = picture.body
  const about = new DataView(buffer, byteOffset + at, 34)
  const packed = picture.body.subarray(at + 34)
  const isPacked = about.getUint8(32) === 0
  // Two bytes in front and four behind belong to the way of packing.
  const bytes = isPacked ? await inflateRaw(packed.subarray(2, -4), packed.length * 4, room) : packed
  const head = OTHERS.get(picture.type)?.head?.(about)
  return head ? concat(head, bytes) : bytes
}

async function partOf(picture: ArtRecord, number: number, room: number): Promise<KeptPart> {
  const { ext, type } = OTHERS.get(picture.type)!
  const bytes = await unpacked(picture, room)
  const data = (await deflateRaw(bytes)).toBase64()
  return {
    path: `xl/media/image${number}.${ext}`,
    type,
    packed: { data, method: 8, crc: crc32(bytes), size: bytes.length },
  }
}

/** The pictures by their places in the file; null for what is none. */
export async function readPictureStore(bytes: Uint8Array): Promise<(StoredPicture | null)[]> {
  const store = officeArt(bytes)
    .filter(({ type }) => type === WORKBOOK)
    .map(record => kidOf(record, STORE))
    .find(Boolean)
  const pictures: (StoredPicture | null)[] = []
  let room = MOST_UNPACKED
  for (const { type, body } of store?.children ?? []) {
    const [picture] = type === ENTRY && body.length >= 36 ? officeArt(body.subarray(36 + body[33]!)) : []
    const ext = picture && SHOWN.get(picture.type)
    if (ext) {
      // A mark stands between the check values and the picture.
      const own = picture.body.subarray(checked(picture) + 1)
      const shown = ext === 'bmp' ? dibToBmp(own) : own
      pictures.push(shown && { ext, bytes: shown })
    } else if (picture && OTHERS.has(picture.type)) {
      const part = await partOf(picture, pictures.length + 1, room).catch(() => null)
      room -= part?.packed?.size ?? 0
      pictures.push(part && { part })
    } else pictures.push(null)
  }
  return pictures
}
