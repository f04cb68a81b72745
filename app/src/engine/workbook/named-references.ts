// Charts and sparklines of files may name their cells. What a name stands for changes with the entries that it reads:
// the last twelve months, or the region that is chosen in a list.
import { RangeRef } from '../core/index.ts'
import { CellContext, evaluate } from '../evaluate/index.ts'
import { parse } from '../parser/index.ts'
import type { SheetRef } from '../types.ts'
import { chartReferences } from './chart-references.ts'
import { validName } from './names.ts'
import { isRecord } from './plain-data.ts'
import type { Sheet } from './sheet.ts'
import type { Workbook } from './workbook.ts'

/**
 * The rectangle that a reference or a name stands for at the moment, seen from a sheet; only one on the sheet `on`, if
 * that is given.
 */
export function areaNamed(home: Sheet, text: string, on?: Sheet): RangeRef | null {
  const name = text.slice(text.lastIndexOf('!') + 1)
  // Before a name may stand that of its workbook, or of a sheet that has another name now.
  for (const own of validName(name) ? [text, name] : [text]) {
    try {
      const found = evaluate(parse(`=${own}`), new CellContext(home.wb, on ?? home, 0, 0))
      if (found instanceof RangeRef && (!on || found.sheet === on)) return found
    } catch {
      // It reads another workbook, or is no formula.
    }
  }
  return null
}

const isNamed = (ref: unknown): ref is SheetRef & { name: string } => isRecord(ref) && typeof ref.name === 'string'

/** Has what names its cells show those that the name stands for now. A copy of a sheet goes on showing its own cells. */
export function followNames({ sheets, left }: Workbook): void {
  // What formulas have left for later is told when it is there.
  if (left) return
  for (const home of sheets) {
    const drawn = [
      ...home.charts.flatMap(chartReferences),
      ...home.sparklines.flatMap(({ src, dates }) => [src, dates]),
    ]
    for (const ref of drawn.filter(isNamed)) {
      const sheet = ref.s === null || ref.s === undefined ? home : home.wb.sheetByUid(ref.s)
      const area = sheet && areaNamed(home, ref.name, sheet)
      if (!area) continue
      const { r1, c1, r2, c2 } = area
      Object.assign(ref, { r1, c1, r2, c2 })
    }
  }
}
