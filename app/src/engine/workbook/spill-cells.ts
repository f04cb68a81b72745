// Which array covers a cell. Arrays are listed by their areas, so one of millions of cells costs no more
// than a small one.
import { areaOf, KC, KEY, KR } from '../core/index.ts'
import type { Rect } from '../types.ts'
import type { Cell } from './cell.ts'
import { RectIndex } from './dependencies.ts'

/** The area of an array. */
interface Spill extends Rect {
  readonly owner: Cell
}

/** The cells that spilled arrays cover, their owners' included. No two arrays cover the same one. */
export class SpillCells {
  private index = new RectIndex<Spill>()
  private readonly spills = new Map<Cell, Spill>()
  /** The area found last: the next cell that is read is usually a neighbour. */
  private last: Spill | null = null
  private count = 0

  /** How many cells are covered. */
  get size(): number {
    return this.count
  }

  add(owner: Cell, area: Rect): void {
    const spill = { ...area, owner }
    this.spills.set(owner, spill)
    this.index.add(spill)
    this.count += areaOf(area)
  }
  delete(owner: Cell): void {
    const spill = this.spills.get(owner)
    if (!spill) return
    this.spills.delete(owner)
    this.index.delete(spill)
    this.count -= areaOf(spill)
    this.last = null
  }
  clear(): void {
    this.index = new RectIndex()
    this.spills.clear()
    this.last = null
    this.count = 0
  }

  /** The formula whose array covers a cell. */
  ownerAt(r: number, c: number): Cell | undefined {
    let at = this.last
    if (!at || r < at.r1 || r > at.r2 || c < at.c1 || c > at.c2) {
      const found: Spill[] = []
      this.index.collectAt(r, c, found)
      at = found[0] ?? null
      if (!at) return undefined
      this.last = at
    }
    return at.owner
  }
  /** The formulas whose arrays cover a cell of an area. */
  ownersIn(area: Rect): Set<Cell> {
    const owners = new Set<Cell>()
    this.index.eachTouching(area, ({ owner }) => owners.add(owner))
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
    for (const { r1, c1, r2, c2 } of this.spills.values()) {
      for (let r = r1; r <= r2; r++) for (let c = c1; c <= c2; c++) yield KEY(r, c)
    }
  }
}
