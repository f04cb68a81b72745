// Gives the saved bytes of a control another value, so that other programs show it, too. All else stays as it was.
import { classBytes, MORPH, SCROLL, SPIN } from './form-controls.ts'
import { type Field, Mask, NARROW, PropertyReader } from './form-properties.ts'

const VALUE = 22
const POSITION = 7
/** The size of the properties is told in two bytes. */
const MOST_BYTES = 0xffff

const toFour = (length: number): number => Math.ceil(length / 4) * 4
const numberBytes = (value: number, size: number): number[] =>
  Array.from({ length: size }, (_, i) => Math.floor(value / 256 ** i) & 255)

/** A text as it is saved, with the number that tells its length. */
function savedText(text: string): [length: number, bytes: number[]] {
  const codes = Array.from({ length: text.length }, (_, i) => text.charCodeAt(i))
  const isNarrow = codes.every(code => code < 256)
  const bytes = isNarrow ? codes : codes.flatMap(code => [code & 255, code >> 8])
  const length = isNarrow ? bytes.length + NARROW : bytes.length
  return [length, [...bytes, ...Array<number>(toFour(bytes.length) - bytes.length).fill(0)]]
}

/** The properties in their order, each at a multiple of its own size. */
function written(fields: readonly Field[], values: ReadonlyMap<number, number>): number[] {
  const bytes: number[] = []
  for (const [bit, size] of fields) {
    const value = values.get(bit)
    if (value === undefined) continue
    while (bytes.length % size > 0) bytes.push(0)
    bytes.push(...numberBytes(value, size))
  }
  while (bytes.length % 4 > 0) bytes.push(0)
  return bytes
}

/** The bytes of a control that holds another value: a position as a number, all others as text. */
export function withValue(type: string, bytes: Uint8Array, value: string | number): Uint8Array | null {
  const isPosition = typeof value === 'number'
  const fields = !isPosition ? MORPH : type === 'scrollbar' ? SCROLL : SPIN
  const start = classBytes(bytes)
  const own = bytes.subarray(start)
  const end = 4 + new PropertyReader(own, 2).take(2)
  const masks = new PropertyReader(own, 4)
  const [low, high] = [masks.take(4), isPosition ? 0 : masks.take(4)]
  const mask = new Mask(low, high)
  const reader = new PropertyReader(own, masks.at)
  const values = new Map(fields.filter(([bit]) => mask.has(bit)).map(([bit, size]) => [bit, reader.take(size)]))
  reader.align(4)

  const behind = [...own.subarray(reader.at, end)]
  if (isPosition) values.set(POSITION, value >>> 0)
  else {
    const [length, text] = savedText(value)
    const before = (values.get(VALUE) ?? 0) & ~NARROW
    behind.splice(mask.has(8) ? 8 : 0, toFour(before), ...text)
    if (value === '') values.delete(VALUE)
    else values.set(VALUE, length)
  }
  const bit = 1 << (isPosition ? POSITION : VALUE)
  const all = [
    ...numberBytes((value === '' ? low & ~bit : low | bit) >>> 0, 4),
    ...(isPosition ? [] : numberBytes(high, 4)),
    ...written(fields, values),
    ...behind,
  ]
  if (all.length > MOST_BYTES) return null
  const head = [...bytes.subarray(0, start + 2), ...numberBytes(all.length, 2)]
  return Uint8Array.from([...head, ...all, ...own.subarray(end)])
}
