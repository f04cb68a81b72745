// Hyperlinks of an .xls file: an address, a file, or a place in the workbook.
import type { Fields } from './records.ts'

export interface CellLink {
  r1: number
  r2: number
  c1: number
  c2: number
  url: string
}

const HAS_TARGET = 0x01
const HAS_PLACE = 0x08
const HAS_NAME = 0x14
const HAS_FRAME = 0x80
const IS_TEXT = 0x100

/** Class numbers of the two kinds of targets, as they stand in files. */
const ADDRESS = 'e0c9ea79f9bace118c8200aa004ba90b'
const FILE = '0303000000000000c000000000000046'

const withoutEnd = (text: string): string => text.replace(/\0[\s\S]*$/, '')
const readText = (fields: Fields): string => withoutEnd(fields.characters(fields.u32(), true))

/** The path of a file. It stands there twice where the short form lacks some letters. */
function readPath(fields: Fields): string {
  const short = withoutEnd(fields.characters(fields.u32(), false))
  const size = fields.left >= 28 ? fields.skip(24).u32() : 0
  if (size === 0) return short
  const length = fields.u32() >> 1
  return withoutEnd(fields.skip(2).characters(length, true))
}

/** The address of a file. Without a drive or computer it is relative, with a step up for each level. */
function readFile(fields: Fields): string {
  const levels = fields.u16()
  const path = readPath(fields).replaceAll('\\', '/')
  if (path === '') return ''
  if (path.startsWith('//')) return `file:${path}`
  return /^[a-z]:/i.test(path) ? `file:///${path}` : '../'.repeat(Math.min(levels, 100)) + path
}

function readTarget(fields: Fields, flags: number): string | null {
  if (!(flags & HAS_TARGET)) return ''
  if (flags & IS_TEXT) return readText(fields)
  const kind = fields.take(16).toHex()
  if (kind === FILE) return readFile(fields)
  if (kind !== ADDRESS) return null
  const size = fields.u32()
  return withoutEnd(fields.characters(size >> 1, true))
}

/** Reads a link; null for one that leads nowhere. */
export function readLink(fields: Fields): CellLink | null {
  const [r1, r2, c1, c2] = [fields.u16(), fields.u16(), fields.u16(), fields.u16()]
  const flags = fields.skip(20).u32()
  if (flags & HAS_NAME) readText(fields)
  if (flags & HAS_FRAME) readText(fields)
  const target = readTarget(fields, flags)
  if (target === null) return null
  const place = flags & HAS_PLACE ? readText(fields) : ''
  const url = place ? `${target}#${place}` : target
  return url ? { r1, r2, c1, c2, url } : null
}
