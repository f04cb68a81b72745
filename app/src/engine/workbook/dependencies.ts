// Who reads what. Formulas that read a single cell are listed under its key; formulas that read a
// rectangle share one record per distinct rectangle, found through tiles of its own size. So a
// changed cell finds its readers in a few look-ups, and ten thousand formulas over thousands of rows
// each cost ten thousand records, not millions.
import { areaOf, KC, KEY, KR, overlaps } from '../core/index.ts'
import type { Rect } from '../types.ts'
import type { Cell } from './cell.ts'
import type { Sheet } from './sheet.ts'

/** One reader, or several in the order they were indexed. */
export type Readers = Cell | Set<Cell>

/** One listing of a formula: under a cell's key, or among the readers of a rectangle. */
export type DependencyEntry = { sheet: Sheet; key: number } | { index: RangeIndex; record: RangeRecord }

/** A rectangle that formulas read. */
export interface RangeRecord extends Readonly<Rect> {
  readers: Readers
  /** The last marking that reached it: all its readers are marked then. */
  marking: number
  /** Next record with the same hash. */
  next: RangeRecord | null
}

export function addReader(readers: Readers | undefined, cell: Cell): Readers {
  if (readers === undefined || readers === cell) return cell
  if (readers instanceof Set) return readers.add(cell)
  return new Set([readers, cell])
}
/** The readers without one of them; undefined when none is left. */
export function removeReader(readers: Readers, cell: Cell): Readers | undefined {
  if (readers === cell) return undefined
  if (!(readers instanceof Set)) return readers
  readers.delete(cell)
  return readers.size === 1 ? readers.values().next().value : readers
}
export function eachReader(readers: Readers, visit: (cell: Cell) => void): void {
  if (readers instanceof Set) for (const cell of readers) visit(cell)
  else visit(readers)
}

/** Visits the readers of each single cell of a rectangle, by the cell's key. */
export function eachCellRead(
  byCell: ReadonlyMap<number, Readers>,
  rect: Readonly<Rect>,
  visit: (readers: Readers, key: number) => void,
): void {
  const { r1, c1, r2, c2 } = rect
  if (areaOf(rect) > byCell.size) {
    for (const [key, readers] of byCell) {
      const r = KR(key)
      const c = KC(key)
      if (r >= r1 && r <= r2 && c >= c1 && c <= c2) visit(readers, key)
    }
    return
  }
  for (let r = r1; r <= r2; r++) {
    for (let c = c1; c <= c2; c++) {
      const readers = byCell.get(KEY(r, c))
      if (readers) visit(readers, KEY(r, c))
    }
  }
}

/** Tile sizes grow fourfold: a rectangle touches at most two tiles of its own size each way. */
const tileShift = (length: number): number => {
  let shift = 0
  while (1 << shift < length) shift += 2
  return shift
}

/** Tiles of one height and width, and the records that touch each. */
interface Layer {
  rowShift: number
  colShift: number
  tiles: Map<number, Set<RangeRecord>>
}

const hash = (r1: number, c1: number, r2: number, c2: number): number =>
  (Math.imul(r1, 0x9e3779b1) ^ Math.imul(r2, 0x85ebca6b) ^ Math.imul(c1, 0xc2b2ae35) ^ Math.imul(c2, 0x27d4eb2f)) | 0

/** Rectangles and their readers on one sheet. */
export class RangeIndex {
  private readonly records = new Map<number, RangeRecord>()
  private readonly layers: Layer[] = []
  /** Distinct rectangles. */
  size = 0

  add(rect: Rect, cell: Cell): RangeRecord {
    const { r1, c1, r2, c2 } = rect
    const h = hash(r1, c1, r2, c2)
    const first = this.records.get(h) ?? null
    for (let known = first; known; known = known.next) {
      if (known.r1 === r1 && known.c1 === c1 && known.r2 === r2 && known.c2 === c2) {
        known.readers = addReader(known.readers, cell)
        return known
      }
    }
    const record: RangeRecord = { r1, c1, r2, c2, readers: cell, marking: 0, next: first }
    this.records.set(h, record)
    this.size++
    const layer = this.layerFor(record)
    eachTile(layer, record, tile => {
      const listed = layer.tiles.get(tile)
      if (listed) listed.add(record)
      else layer.tiles.set(tile, new Set([record]))
    })
    return record
  }

  remove(record: RangeRecord, cell: Cell): void {
    const left = removeReader(record.readers, cell)
    if (left) {
      record.readers = left
      return
    }
    // A formula that reads the same rectangle twice is taken out twice.
    record.readers = new Set()
    this.unlink(record)
    this.size--
    const layer = this.layerFor(record)
    eachTile(layer, record, tile => {
      const listed = layer.tiles.get(tile)
      listed?.delete(record)
      if (listed?.size === 0) layer.tiles.delete(tile)
    })
  }

  private unlink(record: RangeRecord): void {
    const h = hash(record.r1, record.c1, record.r2, record.c2)
    const first = this.records.get(h)
    if (first === record) {
      if (record.next) this.records.set(h, record.next)
      else this.records.delete(h)
      return
    }
    for (let before = first; before; before = before.next ?? undefined) {
      if (before.next === record) before.next = record.next
    }
  }

  private layerFor(rect: Readonly<Rect>): Layer {
    const rowShift = tileShift(rect.r2 - rect.r1 + 1)
    const colShift = tileShift(rect.c2 - rect.c1 + 1)
    let layer = this.layers.find(known => known.rowShift === rowShift && known.colShift === colShift)
    if (!layer) {
      layer = { rowShift, colShift, tiles: new Map() }
      this.layers.push(layer)
    }
    return layer
  }

  /** A record that contains a cell. */
  firstAt(r: number, c: number): RangeRecord | null {
    for (const { rowShift, colShift, tiles } of this.layers) {
      const listed = tiles.get(KEY(r >> rowShift, c >> colShift))
      if (!listed) continue
      for (const record of listed) {
        if (r >= record.r1 && r <= record.r2 && c >= record.c1 && c <= record.c2) return record
      }
    }
    return null
  }
  /** Visits the records that contain a cell. */
  eachAt(r: number, c: number, visit: (record: RangeRecord) => void): void {
    for (const { rowShift, colShift, tiles } of this.layers) {
      const listed = tiles.get(KEY(r >> rowShift, c >> colShift))
      if (!listed) continue
      for (const record of listed) {
        if (r >= record.r1 && r <= record.r2 && c >= record.c1 && c <= record.c2) visit(record)
      }
    }
  }

  /** Visits the records that share a cell with a rectangle, some of them more than once. */
  eachTouching(rect: Readonly<Rect>, visit: (record: RangeRecord) => void): void {
    const test = (record: RangeRecord): void => {
      if (overlaps(record, rect)) visit(record)
    }
    if (areaOf(rect) >= this.size) this.each(test)
    else for (const layer of this.layers) eachTile(layer, rect, tile => layer.tiles.get(tile)?.forEach(test))
  }

  /** Visits every record. */
  each(visit: (record: RangeRecord) => void): void {
    for (const first of this.records.values()) for (let r: RangeRecord | null = first; r; r = r.next) visit(r)
  }
}

function eachTile({ rowShift, colShift }: Layer, rect: Readonly<Rect>, visit: (tile: number) => void): void {
  for (let r = rect.r1 >> rowShift; r <= rect.r2 >> rowShift; r++) {
    for (let c = rect.c1 >> colShift; c <= rect.c2 >> colShift; c++) visit(KEY(r, c))
  }
}
