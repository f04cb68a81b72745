// Pivot tables of a copied sheet. They, and the slicers, timelines and charts copied with them, are found by their ids:
// copies get ids of their own, and belong together as the originals do.
import type { ForeignRecord } from './records.ts'
import type { Sheet } from './sheet.ts'
import { eachSlicer } from './table-followers.ts'
import type { Workbook } from './workbook.ts'

const newId = (kind: string): string => kind + Date.now().toString(36) + Math.random().toString(36).slice(2, 8)

/** A name with the first number that makes it free. */
function freeName(name: unknown, taken: Set<string>): string {
  const base = String(name ?? '').replace(/\d+$/, '') || 'PivotTable'
  let n = 2
  while (taken.has((base + n).toLowerCase())) n++
  taken.add((base + n).toLowerCase())
  return base + n
}

export function separatePivots(wb: Workbook, copies: readonly Sheet[]): void {
  const all = wb.sheets.flatMap(({ pivots, keptPivots }) => [...pivots, ...keptPivots])
  const taken = new Set(all.map(({ name }) => String(name).toLowerCase()))
  const ids = new Map<unknown, string>()
  for (const pivot of copies.flatMap(({ pivots, keptPivots }) => [...pivots, ...keptPivots])) {
    const id = newId('p')
    ids.set(pivot.id, id)
    Object.assign(pivot, { id, name: freeName(pivot.name, taken) })
  }
  const follow = (record: ForeignRecord): void => {
    const id = ids.get(record.pivot)
    if (id !== undefined) record.pivot = id
    if (Array.isArray(record.also)) record.also = record.also.map(other => ids.get(other) ?? other)
  }
  for (const copy of copies) {
    eachSlicer(copy.objects, slicer => {
      slicer.id = newId('o')
      if (typeof slicer.src === 'object') follow(slicer.src)
    })
    for (const chart of copy.charts) {
      chart.id = newId('c')
      follow(chart)
    }
  }
}
