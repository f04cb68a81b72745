// Arrays of macros. They are values: assigning one copies it. The elements themselves are only copied when one of the
// two is written to, so handing on a large array costs nothing.
import { decimalNumber } from '../../core/index.ts'
import { coerceTo, converting, defaultFor } from './convert.ts'
import { fail } from './errors.ts'
import type { Runtime } from './host.ts'
import { EMPTY, type MacroValue, VDate } from './macro-values.ts'

/** Lower and upper bound of one dimension, both included. An array without elements has [0, -1]. */
export type Bounds = readonly [lo: number, hi: number]

const MOST_ELEMENTS = 50_000_000

const lengthOf = ([lo, hi]: Bounds): number => Math.max(0, hi - lo + 1)

function sizeOf(bounds: readonly Bounds[]): number {
  const size = bounds.reduce((n, pair) => n * lengthOf(pair), 1)
  if (!(size <= MOST_ELEMENTS)) throw fail.memory()
  return size
}

function filled(size: number, fill: MacroValue): MacroValue[] {
  const data: MacroValue[] = []
  for (let i = 0; i < size; i++) data.push(fill)
  return data
}

/** An index as a whole number; what is no number is out of range. */
function indexOf(v: MacroValue): number {
  if (typeof v === 'number') return Math.floor(v + 0.5)
  if (typeof v === 'boolean') return v ? 1 : 0
  if (v === EMPTY || v === null) return 0
  if (v instanceof VDate) return Math.floor(v.v + 0.5)
  if (typeof v === 'string') {
    const text = v.trim()
    const n = text === '' ? 0 : decimalNumber(text)
    if (n !== null) return Math.floor(n + 0.5)
  }
  throw fail.subscript()
}

export class VArray {
  bounds: readonly Bounds[]
  /** Elements in column-major order: the first index runs fastest. Only to be read; write through `set` or `own`. */
  data: MacroValue[]
  #elemType: string | undefined
  /** The declared type when values are converted to it. */
  converts: string | undefined
  /** Lower bound and length of the first dimension, kept for quick access. */
  lo: number
  len: number
  /** The number of dimensions. */
  dims: number
  /** False for Dim a() until it gets elements: asking for its bounds fails, which macros count on. */
  hasBounds = true
  /** Whether another array may use the same list of elements. */
  #shared = false

  constructor(bounds: readonly Bounds[], fill: MacroValue = EMPTY, elemType?: string) {
    this.bounds = bounds.map(([lo, hi]) => [lo, hi])
    this.data = filled(sizeOf(bounds), fill)
    this.#elemType = elemType
    this.converts = converting(elemType)
    this.lo = bounds[0]![0]
    this.len = lengthOf(bounds[0]!)
    this.dims = bounds.length
  }

  /** Lower-case name of the declared type of the elements, if there is one: what is stored is converted to it. */
  get elemType(): string | undefined {
    return this.#elemType
  }
  set elemType(type: string | undefined) {
    this.#elemType = type
    this.converts = converting(type)
  }

  /** An array over a list that the caller gives away. */
  static #over(bounds: readonly Bounds[], data: MacroValue[]): VArray {
    const array = new VArray([[0, -1]])
    array.#take(bounds, data)
    return array
  }
  static from1D(list: readonly MacroValue[], lo = 0): VArray {
    return VArray.#over([[lo, lo + list.length - 1]], list.slice())
  }
  /** Rows of equal length, as a block of cells has them. */
  static from2D(rows: readonly (readonly MacroValue[])[], lo = 1): VArray {
    const columns = rows[0]?.length ?? 0
    const bounds: Bounds[] = [
      [lo, lo + rows.length - 1],
      [lo, lo + columns - 1],
    ]
    sizeOf(bounds)
    const data: MacroValue[] = []
    for (let c = 0; c < columns; c++) for (const row of rows) data.push(row[c]!)
    return VArray.#over(bounds, data)
  }

  #take(bounds: readonly Bounds[], data: MacroValue[]): void {
    this.bounds = bounds
    this.data = data
    this.hasBounds = true
    this.#shared = false
    this.lo = bounds[0]![0]
    this.len = lengthOf(bounds[0]!)
    this.dims = bounds.length
  }

  /** The elements to write to. */
  own(): MacroValue[] {
    if (this.#shared) {
      this.data = this.data.slice()
      this.#shared = false
    }
    return this.data
  }

  /** Position of an element in `data`. */
  offset(index: readonly MacroValue[]): number {
    if (index.length !== this.bounds.length) throw fail.subscript()
    let at = 0
    let weight = 1
    for (let d = 0; d < index.length; d++) {
      const [lo, hi] = this.bounds[d]!
      const i = indexOf(index[d]!)
      if (!(i >= lo && i <= hi)) throw fail.subscript()
      at += (i - lo) * weight
      weight *= hi - lo + 1
    }
    return at
  }
  get(index: readonly MacroValue[]): MacroValue {
    return this.data[this.offset(index)]!
  }
  /** Stores a value as a macro does: converted to the declared type. */
  store(at: number, value: MacroValue, rt: Runtime): void {
    this.own()[at] = this.converts === undefined || value instanceof VArray ? value : coerceTo(this.converts, value, rt)
  }
  /** Stores a value as it is. */
  set(index: readonly MacroValue[], value: MacroValue): void {
    const at = this.offset(index)
    this.own()[at] = value
  }

  /** The elements row by row, as a block of cells takes them. */
  rows2D(): MacroValue[][] {
    if (this.dims > 2) throw fail.subscript()
    if (this.dims === 1) return [this.data.slice()]
    const columns = lengthOf(this.bounds[1]!)
    const rows: MacroValue[][] = []
    for (let r = 0; r < this.len; r++) {
      const row: MacroValue[] = []
      for (let c = 0; c < columns; c++) row.push(this.data[r + c * this.len]!)
      rows.push(row)
    }
    return rows
  }

  /** Gives the array new bounds; `preserve` keeps the elements that lie within both. */
  redim(bounds: readonly Bounds[], preserve: boolean): void {
    const size = sizeOf(bounds)
    const fill = defaultFor(this.elemType)
    const old = this.bounds
    if (!preserve || old.length !== bounds.length) {
      this.#take(bounds, filled(size, fill))
      return
    }
    const last = bounds.length - 1
    const grows = bounds.every(([lo, hi], d) => lo === old[d]![0] && (d === last || hi === old[d]![1]))
    if (grows) {
      // Only the last upper bound moved: the elements stay where they are.
      const data = this.own()
      while (data.length < size) data.push(fill)
      data.length = size
      this.#take(bounds, data)
      return
    }
    const data = filled(size, fill)
    const from = this.data
    const copy = (d: number, at: number, weight: number, to: number, toWeight: number): void => {
      if (d < 0) {
        data[to] = from[at]!
        return
      }
      const [oldLo] = old[d]!
      const [lo] = bounds[d]!
      const inner = weight / Math.max(1, lengthOf(old[d]!))
      const toInner = toWeight / Math.max(1, lengthOf(bounds[d]!))
      const end = Math.min(old[d]![1], bounds[d]![1])
      for (let i = Math.max(oldLo, lo); i <= end; i++) {
        copy(d - 1, at + (i - oldLo) * inner, inner, to + (i - lo) * toInner, toInner)
      }
    }
    if (size > 0 && from.length > 0) copy(last, 0, from.length, 0, size)
    this.#take(bounds, data)
  }

  /** Makes every element what it was at first; the bounds stay. */
  clear(): void {
    if (this.hasBounds) this.#take(this.bounds, filled(this.data.length, defaultFor(this.elemType)))
  }

  /** An array of its own with the same elements; objects and arrays in it are the same ones. */
  copy(): VArray {
    const twin = VArray.#over(this.bounds, this.data)
    twin.elemType = this.elemType
    twin.hasBounds = this.hasBounds
    twin.#shared = true
    this.#shared = true
    return twin
  }
}
