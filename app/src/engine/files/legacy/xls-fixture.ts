// Small .xls workbooks for tests, record by record.

import { writeCfb } from '../../core/compound-file-write.ts'
import { concat, le32, utf16le } from '../../encryption/bytes.ts'

export type Part = Uint8Array | number[]

export const u16 = (...values: number[]): Uint8Array =>
  Uint8Array.from(values.flatMap(value => [value & 0xff, (value >> 8) & 0xff]))
export const u32 = (...values: number[]): Uint8Array => concat(...values.map(le32))
export const f64 = (value: number): Uint8Array => new Uint8Array(new Float64Array([value]).buffer)

/** A text of two-byte characters, behind their number. */
export const text = (value: string, sizeOfCount: 1 | 2 = 2): Uint8Array =>
  concat(sizeOfCount === 1 ? Uint8Array.of(value.length) : u16(value.length), Uint8Array.of(1), utf16le(value))

export const record = (type: number, ...parts: Part[]): Uint8Array => {
  const body = concat(...parts.map(part => Uint8Array.from(part)))
  return concat(u16(type, body.length), body)
}

const START = (kind: number): Uint8Array => record(0x809, u16(0x600, kind, 0, 0), u32(0, 0))
const END = record(0x0a)

export interface FontOptions {
  name?: string
  size?: number
  color?: number
  weight?: number
}
export const font = ({ name = 'Arial', size = 10, color = 0x7fff, weight = 400 }: FontOptions = {}): Uint8Array =>
  record(0x31, u16(size * 20, 0, color, weight, 0), [0, 0, 0, 0], text(name, 1))

export interface FormatOptions {
  font?: number
  numFmt?: number
  /** The ten bytes from the alignment on. */
  look?: Part
  fill?: number
  colors?: number
}
export const format = ({ font = 0, numFmt = 0, look, fill = 0, colors = 0x20c0 }: FormatOptions = {}): Uint8Array =>
  record(0xe0, u16(font, numFmt, 1), look ?? [0x20, 0, 0, 0, 0, 0, 0, 0], u32((fill << 26) >>> 0), u16(colors))

export interface Book {
  /** Records of the workbook besides fonts and formats. */
  globals?: Uint8Array[]
  fonts?: Uint8Array[]
  /** Cell formats behind the first sixteen, which are plain. */
  formats?: Uint8Array[]
  /** The records of each sheet, by its name. */
  sheets: { [name: string]: Uint8Array[] }
  /** Kinds of sheets that are none for cells. */
  kinds?: { [name: string]: number }
}

/** The stream of a workbook. */
export function stream({ globals = [], fonts = [font()], formats = [], sheets, kinds = {} }: Book): Uint8Array {
  const plain = Array.from({ length: 16 }, () => format())
  const names = Object.keys(sheets)
  const headOf = (starts: readonly number[]): Uint8Array =>
    concat(
      START(5),
      ...fonts,
      ...plain,
      ...formats,
      ...names.map((name, i) => record(0x85, u32(starts[i] ?? 0), [0, kinds[name] ?? 0], text(name, 1))),
      ...globals,
      END,
    )
  const parts = Object.values(sheets).map(records => concat(START(0x10), ...records, END))
  let at = headOf([]).length
  const starts = parts.map(part => {
    at += part.length
    return at - part.length
  })
  return concat(headOf(starts), ...parts)
}

/** The file of a workbook. */
export const workbookFile = (book: Book | Uint8Array, name = 'Workbook'): Uint8Array =>
  writeCfb({
    name: '',
    type: 'root',
    children: [{ name, type: 'stream', data: book instanceof Uint8Array ? book : stream(book) }],
  })

// ---- cells ----

export const number = (r: number, c: number, value: number, xf = 15): Uint8Array =>
  record(0x203, u16(r, c, xf), f64(value))
export const label = (r: number, c: number, value: string, xf = 15): Uint8Array =>
  record(0x204, u16(r, c, xf), text(value))

/** A formula with the result that was saved: a number, or eight bytes. */
export const formula = (r: number, c: number, tokens: Part, saved: number | Part = 0, extra: Part = []): Uint8Array =>
  record(
    0x06,
    u16(r, c, 15),
    typeof saved === 'number' ? f64(saved) : saved,
    u16(0),
    u32(0),
    u16(tokens.length),
    tokens,
    extra,
  )
