// The workbook stream of an .xls file is a row of records: a number, a length and a body. A body that is too long
// goes on in the records behind it. `RecordWalk` passes them one by one without copying anything, `Fields` reads a
// body from its start and runs on into its continuations.
import { viewOf } from '../../core/bytes.ts'
import { ERROR_CODES } from '../../core/index.ts'
import type { CellValue } from '../../types.ts'

const CONTINUE = 0x3c

/** A record is shorter than what it must hold. */
export class Damage extends Error {
  constructor(message = 'A record ends too early.') {
    super(message)
  }
}

/** Passes the records of a stream. What belongs to a record is valid until the next `step`. */
export class RecordWalk {
  /** Number of the record's kind. */
  type = -1
  /** Where the record begins, where its body does, and where that ends. */
  start = 0
  at = 0
  end = 0
  readonly view: DataView
  readonly stream: Uint8Array
  private next: number

  constructor(stream: Uint8Array, start = 0) {
    this.stream = stream
    this.view = viewOf(stream)
    this.next = start
  }

  /** Goes to the next record; false at the end of the stream, whether it is whole or not. */
  step(): boolean {
    while (this.stepAny()) if (this.type !== CONTINUE) return true
    return false
  }

  /** The same, with continuations as records of their own. */
  stepAny(): boolean {
    if (this.next + 4 > this.stream.length) return false
    this.start = this.next
    this.type = this.view.getUint16(this.start, true)
    this.at = this.start + 4
    this.next = this.at + this.size
    this.end = Math.min(this.next, this.stream.length)
    return true
  }

  /** How long the record says that it is. */
  get size(): number {
    return this.view.getUint16(this.start + 2, true)
  }

  /** Another walk, to look at the records behind this one. */
  ahead(): RecordWalk {
    return new RecordWalk(this.stream, this.next)
  }

  /** The record's body with its continuations. */
  fields(): Fields {
    const pieces = [this.stream.subarray(this.at, this.end)]
    let next = this.next
    while (next + 4 <= this.stream.length && this.view.getUint16(next, true) === CONTINUE) {
      const end = next + 4 + this.view.getUint16(next + 2, true)
      pieces.push(this.stream.subarray(next + 4, end))
      next = end
    }
    return new Fields(pieces)
  }
}

const LONGEST_CALL = 8192

/** Characters of one byte each, or of two. */
function decoded(bytes: Uint8Array, wide: boolean): string {
  let text = ''
  if (!wide) {
    for (let i = 0; i < bytes.length; i += LONGEST_CALL) {
      text += String.fromCharCode(...bytes.subarray(i, i + LONGEST_CALL))
    }
    return text
  }
  const units = Uint16Array.from({ length: bytes.length >> 1 }, (_, i) => bytes[2 * i]! | (bytes[2 * i + 1]! << 8))
  for (let i = 0; i < units.length; i += LONGEST_CALL)
    text += String.fromCharCode(...units.subarray(i, i + LONGEST_CALL))
  return text
}

/** Reads values one after the other, the lowest byte of each first. Throws `Damage` behind the end. */
export class Fields {
  private readonly pieces: readonly Uint8Array[]
  private place = 0
  private bytes: Uint8Array
  private view: DataView
  private at = 0
  /** How many bytes the continuations have that were not begun. */
  private later = 0

  constructor(pieces: readonly Uint8Array[]) {
    this.pieces = pieces
    for (let i = 1; i < pieces.length; i++) this.later += pieces[i]!.length
    this.bytes = pieces[0] ?? new Uint8Array()
    this.view = viewOf(this.bytes)
  }

  /** How many bytes follow, continuations included. */
  get left(): number {
    return this.bytes.length - this.at + this.later
  }

  /** Leaves out what is left of the body, or of the continuation that is read. */
  nextPiece(): this {
    this.at = this.bytes.length
    return this
  }

  /** The continuations that were not begun. */
  behind(): readonly Uint8Array[] {
    return this.pieces.slice(this.place + 1)
  }

  /** Goes to the next continuation; false when there is none. */
  private continue(): boolean {
    const next = this.pieces[this.place + 1]
    if (!next) return false
    this.place++
    this.later -= next.length
    this.bytes = next
    this.view = viewOf(next)
    this.at = 0
    return true
  }

  /** The next bytes; a copy only where they are split. */
  take(count: number): Uint8Array {
    const here = this.bytes.subarray(this.at, this.at + count)
    this.at += here.length
    if (here.length === count) return here
    if (count > here.length + this.left) throw new Damage()
    const joined = new Uint8Array(count)
    joined.set(here)
    for (let filled = here.length; filled < count; ) {
      if (!this.continue()) throw new Damage()
      const more = this.bytes.subarray(0, count - filled)
      joined.set(more, filled)
      this.at = more.length
      filled += more.length
    }
    return joined
  }

  /** The next bytes as something to read by itself. */
  piece(count: number): Fields {
    return fieldsOf(this.take(Math.max(0, count)))
  }

  skip(count: number): this {
    if (this.at + count <= this.bytes.length) this.at += count
    else this.take(count)
    return this
  }

  /** Runs `read` on the place of the next `size` bytes. */
  private number(size: number, read: (view: DataView, at: number) => number): number {
    if (this.at + size <= this.bytes.length) {
      this.at += size
      return read(this.view, this.at - size)
    }
    const bytes = this.take(size)
    return read(new DataView(bytes.buffer, bytes.byteOffset, size), 0)
  }

  u8(): number {
    return this.number(1, (view, at) => view.getUint8(at))
  }
  u16(): number {
    return this.number(2, (view, at) => view.getUint16(at, true))
  }
  i16(): number {
    return this.number(2, (view, at) => view.getInt16(at, true))
  }
  u32(): number {
    return this.number(4, (view, at) => view.getUint32(at, true))
  }
  f64(): number {
    return this.number(8, (view, at) => view.getFloat64(at, true))
  }

  /** Characters that may run on into continuations, each of which says again how wide its characters are. */
  characters(count: number, wide: boolean): string {
    let text = ''
    for (let isWide = wide; ; isWide = (this.u8() & 1) === 1) {
      const width = isWide ? 2 : 1
      const here = Math.min(count - text.length, Math.floor((this.bytes.length - this.at) / width))
      text += decoded(this.bytes.subarray(this.at, this.at + here * width), isWide)
      this.at += here * width
      if (text.length === count) return text
      if (!this.continue()) throw new Damage()
    }
  }

  /**
   * A text behind the number of its characters, which takes one byte or two. `onFonts` gets what says where its font
   * changes, when it does.
   */
  text(sizeOfCount: 1 | 2 = 2, onFonts?: (changes: Uint8Array) => void): string {
    const count = sizeOfCount === 1 ? this.u8() : this.u16()
    if (count === 0 && this.left === 0) return ''
    const options = this.u8()
    const runs = options & 8 ? this.u16() : 0
    const phonetic = options & 4 ? this.u32() : 0
    const text = this.characters(count, (options & 1) === 1)
    if (runs > 0 && onFonts) onFonts(this.take(4 * runs))
    else this.skip(4 * runs)
    this.skip(phonetic)
    return text
  }
}

export const fieldsOf = (bytes: Uint8Array): Fields => new Fields([bytes])

const double = new DataView(new ArrayBuffer(8))

/** A number packed into 30 bits and two flags. */
export function rk(value: number): number {
  let number = value >> 2
  if (!(value & 2)) {
    double.setInt32(0, value & ~3)
    number = double.getFloat64(0)
  }
  return value & 1 ? number / 100 : number
}

/** Error values by their codes. */
const ERRS: ReadonlyMap<number, string> = new Map([
  [0x00, '#NULL!'],
  [0x07, '#DIV/0!'],
  [0x0f, '#VALUE!'],
  [0x17, '#REF!'],
  [0x1d, '#NAME?'],
  [0x24, '#NUM!'],
  [0x2a, '#N/A'],
  [0x2b, '#GETTING_DATA'],
])
export const errorText = (code: number): string => ERRS.get(code) ?? '#N/A'

export const errorValue = (code: number): CellValue => ERROR_CODES.get(errorText(code)) ?? errorText(code)

/** A value of an array constant, or of a cell in another workbook. */
export function readItem(fields: Fields): CellValue {
  const kind = fields.u8()
  if (kind === 1) return fields.f64()
  if (kind === 2) return fields.text()
  const value = fields.u8()
  fields.skip(7)
  if (kind === 0) return null
  if (kind === 4) return value !== 0
  if (kind === 16) return errorValue(value)
  throw new Damage('An unknown kind of value.')
}

/** Pixels of a length in twentieths of a point. */
export const twipsPx = (twips: number): number => Math.round(twips / 15)
