// Range("A1:B2"), Union and Intersect.
import { rectAround } from '../../../core/rects.ts'
import type { Rect } from '../../../types.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import { type Reference, resolveText } from '../../../workbook/written-references.ts'
import { type MacroArgs, type MacroValue, type Runtime, VbaError } from '../../language/index.ts'
import { arg, err1004, str } from '../model-object.ts'
import { XRange } from '../range/range.ts'
import type { ExcelOM } from '../root.ts'

/** An address such as A1 or $B$2:C9. */
const PLAIN = /^\$?[a-z]{1,3}\$?\d+(?::\$?[a-z]{1,3}\$?\d+)?$/i

/**
 * The cells that Range means on a sheet: one reference, or all between two. A name may lie on another sheet only where
 * no sheet stands in front of Range: `anywhere`.
 */
export function rangeOn(om: ExcelOM, sheet: Sheet, args: MacroArgs, rt: Runtime, anywhere: boolean): XRange {
  const failed = (): VbaError => err1004(`Method 'Range' of object '_${anywhere ? 'Global' : 'Worksheet'}' failed`)
  const referenceOf = (value: MacroValue): Reference => {
    // Names and tables lie where they will be.
    if (!(value instanceof XRange) && !PLAIN.test(str(value, rt))) om.settle()
    const found = value instanceof XRange ? value : resolveText(om.local(str(value, rt)), sheet)
    if (!found || (found.sheet !== sheet && !anywhere)) throw failed()
    return found
  }
  const cell1 = arg(args, 0, 'cell1')
  const cell2 = arg(args, 1, 'cell2')
  if (cell1 === undefined) throw new VbaError(450, 'Range needs an address.')
  const first = referenceOf(cell1)
  if (cell2 === undefined) return om.range(first.sheet, first.areas)
  const last = referenceOf(cell2)
  if (first.sheet !== last.sheet) throw failed()
  return om.range(first.sheet, [rectAround([...first.areas, ...last.areas])])
}

/** The ranges among some arguments, which must lie on one sheet. */
function rangesIn(args: MacroArgs, name: string): XRange[] {
  const ranges = args.filter(value => value instanceof XRange)
  if (ranges.some(({ sheet }) => sheet !== ranges[0]!.sheet)) {
    throw err1004(`Method '${name}' of object '_Global' failed`)
  }
  return ranges
}

export function union(om: ExcelOM, args: MacroArgs): XRange {
  const [first, ...others] = rangesIn(args, 'Union')
  if (!first || others.length === 0) throw err1004('Union needs at least two ranges.')
  // Macros unite thousands of cells one by one: this is the quickest way to copy a long list.
  return om.range(first.sheet, first.areas.concat(...others.map(({ areas }) => areas)))
}

const common = (a: Readonly<Rect>, b: Readonly<Rect>): Rect => ({
  r1: Math.max(a.r1, b.r1),
  c1: Math.max(a.c1, b.c1),
  r2: Math.min(a.r2, b.r2),
  c2: Math.min(a.c2, b.c2),
})

/** Nothing when the ranges share no cell. */
export function intersect(om: ExcelOM, args: MacroArgs): XRange | null {
  const [first, ...others] = rangesIn(args, 'Intersect')
  if (!first) throw err1004("Method 'Intersect' of object '_Global' failed")
  let { areas } = first
  for (const other of others) {
    areas = areas
      .flatMap(area => other.areas.map(own => common(area, own)))
      .filter(({ r1, c1, r2, c2 }) => r1 <= r2 && c1 <= c2)
  }
  return areas.length > 0 ? om.range(first.sheet, areas) : null
}
