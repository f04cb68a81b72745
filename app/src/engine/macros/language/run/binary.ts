// How Put and Get lay values out in a file: little-endian numbers, one byte a character. A value without a declared
// type carries the number of its type before it.
import { VArray } from '../array.ts'
import { coerceTo, converting, toNumber, toStr } from '../convert.ts'
import { fail, VbaError } from '../errors.ts'
import { EMPTY, type MacroValue, NULLV, VDate, VObject } from '../macro-values.ts'

interface Layout {
  readonly size: number
  read(view: DataView, at: number): MacroValue
  write(view: DataView, v: number): void
}

const DOUBLE: Layout = {
  size: 8,
  read: (view, at) => view.getFloat64(at, true),
  write: (view, v) => view.setFloat64(0, v, true),
}
const LONG: Layout = {
  size: 4,
  read: (view, at) => view.getInt32(at, true),
  write: (view, v) => view.setInt32(0, v, true),
}
const LAYOUTS: Readonly<Record<string, Layout>> = {
  byte: { size: 1, read: (view, at) => view.getUint8(at), write: (view, v) => view.setUint8(0, v) },
  integer: { size: 2, read: (view, at) => view.getInt16(at, true), write: (view, v) => view.setInt16(0, v, true) },
  boolean: {
    size: 2,
    read: (view, at) => view.getInt16(at, true) !== 0,
    write: (view, v) => view.setInt16(0, v, true),
  },
  long: LONG,
  longptr: LONG,
  single: { size: 4, read: (view, at) => view.getFloat32(at, true), write: (view, v) => view.setFloat32(0, v, true) },
  longlong: {
    size: 8,
    read: (view, at) => Number(view.getBigInt64(at, true)),
    write: (view, v) => view.setBigInt64(0, BigInt(Math.trunc(v)), true),
  },
  currency: {
    size: 8,
    read: (view, at) => Number(view.getBigInt64(at, true)) / 10_000,
    write: (view, v) => view.setBigInt64(0, BigInt(Math.round(v * 10_000)), true),
  },
  date: { ...DOUBLE, read: (view, at) => new VDate(view.getFloat64(at, true)) },
}
const layoutOf = (type: string): Layout => LAYOUTS[type] ?? DOUBLE

/** The numbers that tell types in files. */
const TAGS: Readonly<Record<string, number>> = {
  integer: 2,
  long: 3,
  single: 4,
  double: 5,
  currency: 6,
  date: 7,
  string: 8,
  boolean: 11,
  byte: 17,
  longlong: 20,
}

const ansi = (text: string): number[] => Array.from(text, c => (c.codePointAt(0)! < 256 ? c.charCodeAt(0) : 63))
const word = (n: number): number[] => [n & 255, (n >> 8) & 255]

function numberBytes(type: string, v: number): number[] {
  const { size, write } = layoutOf(type)
  const view = new DataView(new ArrayBuffer(size))
  write(view, v)
  return [...new Uint8Array(view.buffer)]
}

/** The type that a value without a declared one is written as. */
function ownType(v: MacroValue): string {
  if (typeof v === 'boolean') return 'boolean'
  if (v instanceof VDate) return 'date'
  const n = toNumber(v)
  if (!Number.isInteger(n) || Math.abs(n) > 2_147_483_647) return 'double'
  return Math.abs(n) <= 32_767 ? 'integer' : 'long'
}

/** The bytes of a value; `sized` for files of records, where a text's length stands before it. */
export function binaryOf(v: MacroValue, declared: string | undefined, sized: boolean): number[] {
  if (v instanceof VArray) return v.data.flatMap(element => binaryOf(element, v.elemType, sized))
  if (v === null || v instanceof VObject) throw fail.mismatch()
  const type = converting(declared)
  if (type === 'string') {
    const bytes = ansi(toStr(v))
    return sized ? [...word(bytes.length), ...bytes] : bytes
  }
  if (type !== undefined) return numberBytes(type, toNumber(coerceTo(type, v)))
  if (v === EMPTY) return word(0)
  if (v === NULLV) return word(1)
  if (typeof v === 'string') {
    const bytes = ansi(v)
    return [...word(TAGS['string']!), ...word(bytes.length), ...bytes]
  }
  const own = ownType(v)
  return [...word(TAGS[own]!), ...numberBytes(own, toNumber(v))]
}

/** Reads values one after another; beyond the end there are zeros. */
export class BinaryReader {
  readonly #bytes: Uint8Array
  at: number
  constructor(bytes: Uint8Array, at: number) {
    this.#bytes = bytes
    this.at = at
  }
  #take(count: number): Uint8Array {
    const part = new Uint8Array(count)
    part.set(this.#bytes.subarray(this.at, this.at + count))
    this.at += count
    return part
  }
  #number(type: string): MacroValue {
    const layout = layoutOf(type)
    return layout.read(new DataView(this.#take(layout.size).buffer), 0)
  }
  #word(): number {
    return Number(this.#number('integer')) & 0xffff
  }
  #text(length: number): string {
    return Array.from(this.#take(length), c => String.fromCharCode(c)).join('')
  }
  /** A value of the type; a text without a stored length is as long as the one that is there. */
  read(declared: string | undefined, current: MacroValue, sized: boolean): MacroValue {
    const type = converting(declared)
    if (type === 'string' || (type === undefined && typeof current === 'string' && !sized)) {
      return this.#text(sized ? this.#word() : current === NULLV || current === null ? 0 : toStr(current).length)
    }
    if (type !== undefined) return this.#number(type)
    const tag = this.#word()
    if (tag === 0) return EMPTY
    if (tag === 1) return NULLV
    if (tag === TAGS['string']) return this.#text(this.#word())
    const own = Object.keys(TAGS).find(name => TAGS[name] === tag)
    if (!own) throw new VbaError(458, 'Variable uses an Automation type not supported in Visual Basic')
    return this.#number(own)
  }
}
