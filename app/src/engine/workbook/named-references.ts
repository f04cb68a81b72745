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

/** The cells that the name of a reference stands for at the moment; null when it has none, or that stands for none. */
export function cellsNamed(wb: Workbook, { name, namedOn }: SheetRef): RangeRef | null {
  const from = name === undefined || namedOn === undefined ? null : wb.sheetByUid(namedOn)
  return from && areaNamed(from, name!)
}

const isNamed = (ref: unknown): ref is SheetRef => isRecord(ref) && ref.name !== undefined

/** Has what names its cells show those that the name stands for now, on whichever sheet they are. */
export function followNames(wb: Workbook): void {
  // What formulas have left for later is told when it is there.
  if (wb.left) return
  // This follows every entry, and many charts may share the name of their categories.
  const known = new Map<string, RangeRef | null>()
  const follow = (home: Sheet, ref: unknown): void => {
    if (!isNamed(ref)) return
    const key = `${ref.namedOn} ${ref.name}`
    if (!known.has(key)) known.set(key, cellsNamed(wb, ref))
    const area = known.get(key)
    if (!area) return
    const { r1, c1, r2, c2, sheet } = area
    Object.assign(ref, { r1, c1, r2, c2, s: sheet === home ? null : sheet.uid })
  }
  for (const home of wb.sheets) {
    for (const chart of home.charts) for (const ref of chartReferences(chart)) follow(home, ref)
    for (const { src, dates } of home.sparklines) {
      follow(home, src)
      follow(home, dates)
    }
  }
}
