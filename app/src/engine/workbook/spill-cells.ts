// Which array covers a cell. Arrays are listed by their areas, so one of millions of cells costs no more
// than a small one.
import { areaOf, KC, KEY, KR } from '../core/index.ts'
import type { Rect } from '../types.ts'
import type { Cell } from './cell.ts'
import { RangeIndex, type RangeRecord } from './dependencies.ts'

/** The cells that spilled arrays cover, their owners' included. No two arrays cover the same one. */
export class SpillCells {
  private index = new RangeIndex()
  private readonly records = new Map<Cell, RangeRecord>()
  /** The area found last: whoever reads a cell reads its neighbours, too. */
  private last: RangeRecord | null = null
  private count = 0

  /** How many cells are covered. */
  get size(): number {
    return this.count
  }

  add(owner: Cell, area: Rect): void {
    this.records.set(owner, this.index.add(area, owner))
    this.count += areaOf(area)
  }
  delete(owner: Cell): void {
    const record = this.records.get(owner)
    if (!record) return
    this.records.delete(owner)
    this.index.remove(record, owner)
    this.count -= areaOf(record)
    this.last = null
  }
  clear(): void {
    this.index = new RangeIndex()
    this.records.clear()
    this.last = null
    this.count = 0
  }

  /** The formula whose array covers a cell. */
  ownerAt(r: number, c: number): Cell | undefined {
    let at = this.last
    if (!at || r < at.r1 || r > at.r2 || c < at.c1 || c > at.c2) {
      at = this.index.firstAt(r, c)
      if (!at) return undefined
      this.last = at
    }
    return at.readers as Cell
  }
  /** The formulas whose arrays cover a cell of an area. */
  ownersIn(area: Rect): Set<Cell> {
    const owners = new Set<Cell>()
    this.index.eachTouching(area, ({ readers }) => owners.add(readers as Cell))
    return owners
  }

  /** Key of the owner by the key of a covered cell. */
  get(key: number): number | undefined {
    return this.ownerAt(KR(key), KC(key))?.key
  }
  has(key: number): boolean {
    return this.ownerAt(KR(key), KC(key)) !== undefined
  }
  /** Keys of the covered cells, array by array. */
  *keys(): Generator<number> {
    for (const { r1, c1, r2, c2 } of this.records.values()) {
      for (let r = r1; r <= r2; r++) for (let c = c1; c <= c2; c++) yield KEY(r, c)
    }
  }
}
