// Who reads what. A formula that is filled down a column reads one rectangle per cell, each a row below
// the other: one entry stands for them all. Entries are found through tiles of their own size, so a
// changed cell finds its readers in a few look-ups.
import { areaOf, KC, KEY, KR, MAX_ROWS, overlaps } from '../core/index.ts'
import type { Rect } from '../types.ts'
import type { Cell } from './cell.ts'
import type { Formula } from './formula.ts'
import type { Sheet } from './sheet.ts'

/** What a formula reads, as one of its cells sees it. */
export interface SeenRect extends SeenRows {
  readonly sheet: Sheet
  readonly c1: number
  readonly c2: number
}

/** The first and the last row of a reference in either order, and whether each is relative. */
export interface SeenRows {
  readonly a: number
  readonly b: number
  readonly aMoves: boolean
  readonly bMoves: boolean
}

/** Rows from one to another; `to` is above `from` when there are none. */
export interface Span {
  readonly from: number
  readonly to: number
}

const NO_ROWS: Span = { from: 0, to: -1 }

/** One reference of a formula, for all its cells between two rows. */
export class Read implements Rect {
  readonly formula: Formula
  /** Where it is listed. */
  readonly sheet: Sheet
  readonly index: 'depCells' | 'bigDeps'
  /** The reader whose reference `a` and `b` are. */
  private readonly row: number
  private readonly rows: SeenRows
  /** Rows of the readers that it stands for. */
  readonly first: number
  readonly last: number
  /** All that they read. */
  readonly r1: number
  readonly r2: number
  readonly c1: number
  readonly c2: number
  /** The last marking that reached it, and the readers that are marked since then. */
  marking = 0
  marked: Span = NO_ROWS

  constructor(formula: Formula, row: number, seen: SeenRect, readers: Span, index: 'depCells' | 'bigDeps') {
    this.formula = formula
    this.sheet = seen.sheet
    this.index = index
    this.row = row
    this.rows = seen
    this.first = readers.from
    this.last = readers.to
    this.c1 = seen.c1
    this.c2 = seen.c2
    const ends = [readers.from, readers.to].map(reader => this.rowsOf(reader))
    this.r1 = Math.max(0, Math.min(ends[0]!.from, ends[1]!.from))
    this.r2 = Math.min(MAX_ROWS - 1, Math.max(ends[0]!.to, ends[1]!.to))
  }

  /** Each of its readers reads a single row. */
  get isOneRow(): boolean {
    const { a, b, aMoves, bMoves } = this.rows
    return a === b && aMoves === bMoves
  }
  /** The rows that one reader reads. */
  rowsOf(reader: number): Span {
    const { a, b, aMoves, bMoves } = this.rows
    const down = reader - this.row
    const first = aMoves ? a + down : a
    const last = bMoves ? b + down : b
    return first <= last ? { from: first, to: last } : { from: last, to: first }
  }

  /** The readers that read any of some rows. */
  readersOf(r1: number, r2: number): Span {
    const { a, b, aMoves, bMoves } = this.rows
    let from = -Infinity
    let to = Infinity
    if (aMoves && bMoves) {
      from = r1 - Math.max(a, b)
      to = r2 - Math.min(a, b)
    } else if (aMoves || bMoves) {
      const [fixed, moving] = aMoves ? [b, a] : [a, b]
      if (fixed < r1) from = r1 - moving
      else if (fixed > r2) to = r2 - moving
    } else if (Math.max(a, b) < r1 || Math.min(a, b) > r2) return NO_ROWS
    return { from: Math.max(this.first, this.row + from), to: Math.min(this.last, this.row + to) }
  }

  /** Visits the cells of the formula between two rows. */
  eachReader(from: number, to: number, visit: (cell: Cell) => void): void {
    const { sheet, c } = this.formula
    if (from === to) {
      const cell = sheet.cells.at(from, c)
      if (cell?.formula === this.formula) visit(cell)
      return
    }
    sheet.cells.eachDown(c, from, to, cell => {
      if (cell.formula === this.formula) visit(cell)
    })
  }
}

/** Tile sizes grow fourfold: a rectangle touches at most two tiles of its own size each way. */
const tileShift = (length: number): number => {
  let shift = 0
  while (1 << shift < length) shift += 2
  return shift
}

/** Tiles of one height and width, and what touches each: one thing, or several. */
interface Layer<T> {
  rowShift: number
  colShift: number
  tiles: Map<number, T | Set<T>>
}

/** Finds things by the cells that they cover. */
export class RectIndex<T extends Readonly<Rect>> {
  private readonly layers: Layer<T>[] = []
  /** Around everything that was ever added: most cells are outside. */
  private readonly reach: Rect = { r1: Infinity, c1: Infinity, r2: -1, c2: -1 }
  size = 0

  add(item: T): void {
    const { tiles, rowShift, colShift } = this.layerFor(item)
    this.size++
    const { reach } = this
    reach.r1 = Math.min(reach.r1, item.r1)
    reach.c1 = Math.min(reach.c1, item.c1)
    reach.r2 = Math.max(reach.r2, item.r2)
    reach.c2 = Math.max(reach.c2, item.c2)
    eachTile(rowShift, colShift, item, tile => {
      const listed = tiles.get(tile)
      if (listed === undefined) tiles.set(tile, item)
      else if (listed instanceof Set) listed.add(item)
      else tiles.set(tile, new Set([listed, item]))
    })
  }
  delete(item: T): void {
    const { tiles, rowShift, colShift } = this.layerFor(item)
    this.size--
    eachTile(rowShift, colShift, item, tile => {
      const listed = tiles.get(tile)
      if (listed instanceof Set && listed.size > 1) listed.delete(item)
      else tiles.delete(tile)
    })
  }

  private layerFor({ r1, c1, r2, c2 }: Readonly<Rect>): Layer<T> {
    const rowShift = tileShift(r2 - r1 + 1)
    const colShift = tileShift(c2 - c1 + 1)
    let layer = this.layers.find(known => known.rowShift === rowShift && known.colShift === colShift)
    if (!layer) {
      layer = { rowShift, colShift, tiles: new Map() }
      this.layers.push(layer)
    }
    return layer
  }

  /** Puts the things that cover a cell at the beginning of a list, and returns how many they are. */
  collectAt(r: number, c: number, found: T[]): number {
    let count = 0
    if (!covers(this.reach, r, c)) return 0
    for (const { rowShift, colShift, tiles } of this.layers) {
      const listed = tiles.get(KEY(r >> rowShift, c >> colShift))
      if (listed === undefined) continue
      if (listed instanceof Set) {
        for (const item of listed) if (covers(item, r, c)) found[count++] = item
      } else if (covers(listed, r, c)) found[count++] = listed
    }
    return count
  }

  /** Visits the things that share a cell with a rectangle, each once. */
  eachTouching(rect: Readonly<Rect>, visit: (item: T) => void): void {
    for (const { rowShift, colShift, tiles } of this.layers) {
      // A thing in several tiles is visited in the first of them.
      const visitIn = (tile: number): void => {
        const listed = tiles.get(tile)
        if (listed === undefined) return
        const r = KR(tile)
        const c = KC(tile)
        const test = (item: T): void => {
          const isFirst = r === Math.max(item.r1, rect.r1) >> rowShift && c === Math.max(item.c1, rect.c1) >> colShift
          if (isFirst && overlaps(item, rect)) visit(item)
        }
        if (listed instanceof Set) for (const item of [...listed]) test(item)
        else test(listed)
      }
      const inRect = {
        r1: rect.r1 >> rowShift,
        c1: rect.c1 >> colShift,
        r2: rect.r2 >> rowShift,
        c2: rect.c2 >> colShift,
      }
      if (areaOf(inRect) > tiles.size) {
        for (const tile of [...tiles.keys()]) if (covers(inRect, KR(tile), KC(tile))) visitIn(tile)
      } else eachTile(rowShift, colShift, rect, visitIn)
    }
  }
}

const covers = (item: Readonly<Rect>, r: number, c: number): boolean =>
  r >= item.r1 && r <= item.r2 && c >= item.c1 && c <= item.c2

function eachTile(rowShift: number, colShift: number, rect: Readonly<Rect>, visit: (tile: number) => void): void {
  const lastRow = rect.r2 >> rowShift
  const lastCol = rect.c2 >> colShift
  for (let r = rect.r1 >> rowShift; r <= lastRow; r++) {
    for (let c = rect.c1 >> colShift; c <= lastCol; c++) visit(KEY(r, c))
  }
}
