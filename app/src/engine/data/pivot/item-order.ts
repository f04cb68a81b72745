// The order of a field's items in the data, and so the place where an item would stand that a report doesn't show.
import { foldCase } from '../../core/index.ts'
import type { Pivot } from '../../workbook/pivot-records.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { itemsByPlace } from './filter.ts'
import { type Line, type Lines, type Path, pathOf } from './report-lines.ts'

/** Finds places among the items of a pivot table's data, each field of which is read once. */
export class ItemOrder {
  private readonly wb: Workbook
  private readonly pivot: Pivot
  private readonly places = new Map<string, ReadonlyMap<string, number>>()
  private readonly orders = new Map<Line, readonly (number | undefined)[] | null>()
  private readonly besides = new Map<Lines, Map<string, number | null>>()

  constructor(wb: Workbook, pivot: Pivot) {
    this.wb = wb
    this.pivot = pivot
  }

  /** Whether the data has some items; what isn't about items needs none. */
  isInData(path: Path | null): boolean {
    return !path || path.every(([field, label]) => this.placesOf(field).has(foldCase(label)))
  }
  /** The first item after one that doesn't show, or the last one before it; each is looked for once. */
  nearest(lines: Lines, line: Line, way: 1 | -1): number | null {
    let known = this.besides.get(lines)
    if (!known) this.besides.set(lines, (known = new Map()))
    const name = `${way} ${line}`
    let place = known.get(name)
    if (place === undefined) known.set(name, (place = this.findNearest(lines, line, way)))
    return place
  }
  private findNearest({ keys, first, last }: Lines, line: Line, way: 1 | -1): number | null {
    const path = pathOf(line)
    if (!path) return null
    // A total that doesn't show has nothing after it.
    if (path.length === 0) return way < 0 ? last : null
    const isBeyond = (key: Line | undefined): boolean => {
      const order = key === undefined ? null : this.compare(key, line)
      return order !== null && order * way >= 0
    }
    for (let i = way > 0 ? first : last; i >= first && i <= last; i += way) {
      if (isBeyond(keys[i])) return i
    }
    return null
  }
  /** Negative when the items of a line come before those of another one; null when the data lacks one of them. */
  private compare(line: Line, other: Line): number | null {
    const [a, b] = [this.orderOf(line), this.orderOf(other)]
    if (!a || !b) return null
    for (let i = 0; i < Math.min(a.length, b.length); i++) {
      const [x, y] = [a[i], b[i]]
      if (x === undefined || y === undefined) return null
      if (x !== y) return x - y
    }
    return a.length - b.length
  }
  /** The place of each item of a line among those of its field. */
  private orderOf(line: Line): readonly (number | undefined)[] | null {
    let order = this.orders.get(line)
    if (order === undefined) {
      order = pathOf(line)?.map(([field, label]) => this.placesOf(field).get(foldCase(label))) ?? null
      this.orders.set(line, order)
    }
    return order
  }
  private placesOf(field: string): ReadonlyMap<string, number> {
    let places = this.places.get(field)
    if (!places) {
      const labels = itemsByPlace(this.wb, this.pivot, field)
      this.places.set(field, (places = new Map(labels.map((label, i) => [foldCase(label), i]))))
    }
    return places
  }
}
