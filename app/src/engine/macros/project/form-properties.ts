// The saved properties of forms and their controls. A mask tells which properties follow; each lies at a multiple of
// its own size, and texts and sizes come in a second part behind the others.
import { viewOf } from '../../core/bytes.ts'
import { colorFrom } from '../../core/colors.ts'
import { decodeText } from './code-pages.ts'

/** One property: its bit in the mask, its size in bytes, and its name when anyone asks for it. */
export type Field = readonly [bit: number, size: 1 | 2 | 4, name?: string]

/** Width and height, or left and top, in hundredths of a millimetre. */
export interface Pair {
  readonly x: number
  readonly y: number
}

/** Texts whose characters all fit into a byte are stored so; the highest bit of the length says it. */
export const NARROW = 0x80000000

const UNICODE = 1200

/** Reads properties from a place on. What lies beyond the end of the bytes is zero. */
export class PropertyReader {
  readonly #view: DataView
  readonly #bytes: Uint8Array
  readonly #start: number
  at: number

  constructor(bytes: Uint8Array, start: number) {
    this.#bytes = bytes
    this.#view = viewOf(bytes)
    this.#start = start
    this.at = start
  }

  align(size: number): void {
    this.at = this.#start + Math.ceil((this.at - this.#start) / size) * size
  }
  take(size: 1 | 2 | 4): number {
    this.align(size)
    let value = 0
    for (let i = size - 1; i >= 0; i--) value = value * 256 + (this.#bytes[this.at + i] ?? 0)
    this.at += size
    return value
  }
  signed(): number {
    return this.take(4) | 0
  }
  pair(): Pair {
    return { x: this.signed(), y: this.signed() }
  }
  /** A text whose length and width stood among the other properties. */
  text(length: number): string {
    this.align(4)
    const count = Math.min(length & ~NARROW, Math.max(0, this.#view.byteLength - this.at))
    const bytes = this.#bytes.subarray(this.at, this.at + count)
    this.at += count
    this.align(4)
    if (length >= NARROW) return Array.from(bytes, byte => String.fromCharCode(byte)).join('')
    return decodeText(bytes.subarray(0, count & ~1), UNICODE)
  }
  /** The values of the fields whose bits are set. */
  fields(mask: Mask, list: readonly Field[]): Readonly<Record<string, number>> {
    const values: Record<string, number> = {}
    for (const [bit, size, name] of list) {
      if (!mask.has(bit)) continue
      const value = this.take(size)
      if (name) values[name] = value
    }
    return values
  }
}

/** Which properties are there. */
export class Mask {
  readonly #low: number
  readonly #high: number
  constructor(low: number, high = 0) {
    this.#low = low
    this.#high = high
  }
  has(bit: number): boolean {
    return (((bit < 32 ? this.#low : this.#high) >>> (bit & 31)) & 1) === 1
  }
}

/** Pixels of a length in hundredths of a millimetre. */
export const px = (length: number): number => Math.round((length * 96) / 2540)

/** A colour as text; colours of the system have none. */
export function colorText(value: number | undefined): string | undefined {
  if (value === undefined || value >= 0x80000000) return undefined
  return colorFrom([value & 255, (value >> 8) & 255, (value >> 16) & 255])
}

/** Colours of the system that are white: those of windows and of the light edge of buttons. */
const WHITE: ReadonlySet<number | undefined> = new Set([0x80000005, 0x80000014])

/** The colour of a ground, whose text doesn't depend on the system either. */
export const groundText = (value: number | undefined): string | undefined =>
  WHITE.has(value) ? '#ffffff' : colorText(value)

/** Passes over a font or picture. */
export function skipObject(bytes: Uint8Array, at: number): number {
  const number = (place: number, size: 2 | 4): number => new PropertyReader(bytes, place).take(size)
  const first = number(at, 4)
  const data = at + 16
  if (first === 0x0be35203) return data + 11 + (bytes[data + 10] ?? 0)
  if (first === 0x0be35204) return data + 8 + number(data + 4, 4)
  return data + 4 + number(data + 2, 2)
}

/** Kinds of pictures that pages can show, by their first bytes. */
const PICTURES: readonly (readonly [start: readonly number[], type: string])[] = [
  [[0x42, 0x4d], 'bmp'],
  [[0x47, 0x49, 0x46, 0x38], 'gif'],
  [[0xff, 0xd8], 'jpeg'],
  [[0x89, 0x50, 0x4e, 0x47], 'png'],
  [[0, 0, 1, 0], 'x-icon'],
]
/** Larger pictures would make every copy of the design slow. */
const MOST_PICTURE = 4_000_000

/** The picture behind the properties of a control, as an address; undefined for none that a page can show. */
export function readPicture(bytes: Uint8Array): string | undefined {
  const at = 4 + new PropertyReader(bytes, 2).take(2)
  const start = new PropertyReader(bytes, at)
  if (start.take(4) !== 0x0be35204) return undefined
  const length = new PropertyReader(bytes, at + 20).take(4)
  const data = bytes.subarray(at + 24, at + 24 + length)
  const type = PICTURES.find(([first]) => first.every((byte, i) => data[i] === byte))?.[1]
  return type && length <= MOST_PICTURE ? `data:image/${type};base64,${data.toBase64()}` : undefined
}

/** The letters of a control, as far as they differ from the usual ones. */
export interface FormFont {
  name?: string
  /** Points. */
  size?: number
  bold?: boolean
  italic?: boolean
  underline?: boolean
}

const TEXT: readonly Field[] = [
  [0, 4, 'name'],
  [1, 4, 'effects'],
  [2, 4, 'height'],
  [4, 1],
  [5, 1],
  [6, 1, 'align'],
  [7, 2, 'weight'],
]
const USUAL = { name: 'Tahoma', size: 8 } as const
const ALIGNMENTS = [undefined, undefined, 'right', 'center'] as const

/** Font and alignment, which stand behind all else that a control saved. `objects` are the pictures in between. */
export function readText(bytes: Uint8Array, objects: number): { font?: FormFont; align?: 'right' | 'center' } {
  let at = 4 + new PropertyReader(bytes, 2).take(2)
  for (let i = 0; i < objects; i++) at = skipObject(bytes, at)
  if (bytes[at] !== 0 || bytes[at + 1] !== 2) return {}
  const mask = new Mask(new PropertyReader(bytes, at + 4).take(4))
  const reader = new PropertyReader(bytes, at + 8)
  const { name: length, effects = 0, height = 0, align = 0, weight = 0 } = reader.fields(mask, TEXT)
  const name = length === undefined ? '' : reader.text(length)
  const size = Math.round(height / 20)
  const font: FormFont = {
    ...(name && name !== USUAL.name && { name }),
    ...(size > 0 && size !== USUAL.size && { size }),
    ...((effects & 1 || weight >= 700) && { bold: true }),
    ...(effects & 2 && { italic: true }),
    ...(effects & 4 && { underline: true }),
  }
  const side = ALIGNMENTS[align]
  return { ...(Object.keys(font).length > 0 && { font }), ...(side && { align: side }) }
}
