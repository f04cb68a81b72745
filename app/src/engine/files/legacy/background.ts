// The picture behind a sheet's cells: a bitmap without the head that makes a file of it.
import { concat, le32 } from '../../encryption/bytes.ts'
import { pictureUrl } from '../package/pictures.ts'
import type { Fields } from './records.ts'
import type { RecordReaders, SheetReading } from './sheet-reading.ts'

const BITMAP = 9
const FILE_HEAD = 14

function readBackground(fields: Fields, { data, globals }: SheetReading): void {
  const kind = fields.u16()
  const size = fields.skip(2).u32()
  const bitmap = fields.take(Math.min(size, fields.left))
  const headSize = bitmap.length < 12 ? 0 : new DataView(bitmap.buffer, bitmap.byteOffset).getUint32(0, true)
  if (kind !== BITMAP || headSize < 12 || headSize > 124) {
    globals.warnings.add("A sheet background picture uses a format Quintabel can't show and was left out.")
    return
  }
  const head = concat(Uint8Array.of(0x42, 0x4d), le32(FILE_HEAD + bitmap.length), le32(0), le32(FILE_HEAD + headSize))
  const src = pictureUrl('.bmp', concat(head, bitmap))
  if (src) data.background = { src }
}

export const BACKGROUND_RECORDS: RecordReaders = [[0x00e9, readBackground]]
