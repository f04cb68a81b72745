// In which order a pivot table shows the items of its fields: by their labels, by a total, or as a user has put them.
import { foldCase } from '../../core/index.ts'
import { ofField, type PivotLayout, type PivotValue } from '../../workbook/pivot-records.ts'
import type { FieldItems, Item } from './items.ts'
import type { PivotCellValue } from './layout.ts'
import type { FieldOrder } from './tree.ts'

/** For each item of a field its place among the others, the smallest first. */
export function placesOf({ items, ranks }: FieldItems, layout: PivotLayout, field: string): ArrayLike<number> {
  const sort = ofField(layout.sort, field)
  // Blank items come last in either direction.
  if (sort?.desc && sort.v === undefined) {
    return ranks.map((rank, code) => (items[code]!.sort[0] === 2 ? items.length : -rank))
  }
  const listed = sort ? undefined : ofField(layout.order, field)
  if (!listed) return ranks
  const places = new Map(listed.map((label, i) => [foldCase(label), i]))
  return ranks.map((rank, code) => places.get(foldCase(items[code]!.label)) ?? listed.length + rank)
}

/** Smaller totals first, or larger ones; blank ones last. */
const byTotal =
  (totalOf: (node: number) => PivotCellValue, desc: boolean) =>
  (a: number, b: number): number => {
    const [x, y] = [totalOf(a), totalOf(b)]
    if (typeof x !== 'number' || typeof y !== 'number')
      return Number(typeof y === 'number') - Number(typeof x === 'number')
    return desc ? y - x : x - y
  }

/** How the fields of an axis are shown; `totalOf` gives a node's total of a value field. */
export function ordersOf(
  record: PivotLayout,
  fields: readonly string[],
  found: readonly FieldItems[],
  totalOf: (node: number, value: PivotValue) => PivotCellValue,
): FieldOrder[] {
  return fields.map((field, i) => {
    const { v, desc = false } = ofField(record.sort, field) ?? {}
    const value = v === undefined ? undefined : record.vals[v]
    const folded = new Set(ofField(record.folded, field)?.map(foldCase))
    return {
      places: placesOf(found[i]!, record, field),
      compare: value ? byTotal(node => totalOf(node, value), desc) : null,
      isFolded: ({ label }: Item) => folded.size > 0 && folded.has(foldCase(label)),
    }
  })
}
