// Which cells lie where: the members of a range that lead to other ranges, or tell where it is.
import { isWholeCol, isWholeRow, MAX_COLS, MAX_ROWS } from '../../../core/index.ts'
import { rectAround } from '../../../core/rects.ts'
import type { Rect } from '../../../types.ts'
import { currentRegion, filledEdge } from '../../../workbook/region.ts'
import { resolveText } from '../../../workbook/written-references.ts'
import type { MacroArgs, MacroValue, Runtime } from '../../language/index.ts'
import { XListOf } from '../list.ts'
import { arg, err1004, fail, type Member, type Members, members, num, str } from '../model-object.ts'
import { addressOf } from './address.ts'
import { onSheet, XRange } from './range.ts'

const whole = (value: MacroValue | undefined, rt: Runtime, otherwise: number): number =>
  value === undefined ? otherwise : Math.round(num(value, rt))

function offset(range: XRange, args: MacroArgs, rt: Runtime): XRange {
  const dr = whole(arg(args, 0, 'rowoffset'), rt, 0)
  const dc = whole(arg(args, 1, 'columnoffset'), rt, 0)
  const moved = range.areas.map(({ r1, c1, r2, c2 }) => onSheet({ r1: r1 + dr, c1: c1 + dc, r2: r2 + dr, c2: c2 + dc }))
  return range.sub(moved)
}

function resize(range: XRange, args: MacroArgs, rt: Runtime): XRange {
  const { r1, c1, r2, c2 } = range.first
  const rows = whole(arg(args, 0, 'rowsize'), rt, r2 - r1 + 1)
  const cols = whole(arg(args, 1, 'columnsize'), rt, c2 - c1 + 1)
  if (rows < 1 || cols < 1) throw err1004()
  return range.sub([onSheet({ r1, c1, r2: r1 + rows - 1, c2: c1 + cols - 1 })])
}

const DIRECTIONS: ReadonlyMap<number, readonly [dr: number, dc: number]> = new Map([
  [-4162, [-1, 0]],
  [3, [-1, 0]],
  [-4121, [1, 0]],
  [4, [1, 0]],
  [-4159, [0, -1]],
  [1, [0, -1]],
])

/** Where Ctrl+arrow leads from the first cell. */
function end({ om, sheet, first }: XRange, args: MacroArgs, rt: Runtime): XRange {
  om.fresh()
  const [dr, dc] = DIRECTIONS.get(whole(arg(args, 0, 'direction'), rt, -4161)) ?? [0, 1]
  const { r, c } = filledEdge(sheet, first.r1, first.c1, dr, dc)
  return om.cellRange(sheet, r, c)
}

function region({ om, sheet, first }: XRange): XRange {
  om.fresh()
  const { r1, c1 } = first
  return om.range(sheet, [currentRegion(sheet, r1, c1) ?? { r1, c1, r2: r1, c2: c1 }])
}

function areasOf(range: XRange): XListOf {
  return new XListOf(
    'Areas',
    range.areas.map(area => range.sub([area], range.mode)),
  )
}

/** Range("B2").Range("A1:C3") counts from B2. */
function relativeRange(range: XRange, args: MacroArgs, rt: Runtime): XRange {
  const { om, sheet, first } = range
  const cornerOf = (given: MacroValue): readonly Readonly<Rect>[] => {
    if (given instanceof XRange) return given.areas
    const found = resolveText(str(given, rt), sheet)
    if (found?.sheet !== sheet) throw err1004("Method 'Range' of object 'Range' failed")
    return found.areas.map(area => {
      const { r1, c1, r2, c2 } = area
      const [dr, dc] = [first.r1, first.c1]
      return onSheet({
        r1: r1 + dr,
        c1: c1 + dc,
        r2: isWholeCol(area) ? r2 : r2 + dr,
        c2: isWholeRow(area) ? c2 : c2 + dc,
      })
    })
  }
  const cell1 = arg(args, 0, 'cell1')
  const cell2 = arg(args, 1, 'cell2')
  if (cell1 === undefined) throw fail.arguments()
  const from = cornerOf(cell1)
  return om.range(sheet, cell2 === undefined ? from : [rectAround([...from, ...cornerOf(cell2)])])
}

const beside =
  (by: 1 | -1): Member<XRange>['read'] =>
  ({ om, sheet, first }) => {
    const c = first.c1 + by
    return c < 0 || c >= MAX_COLS ? null : om.cellRange(sheet, first.r1, c)
  }

const count: Member<XRange> = { read: range => range.count }
const address: Member<XRange> = { call: addressOf }
const sheetOf: Member<XRange> = { read: ({ om, sheet }) => om.sheetObj(sheet) }

const noCells: Member<XRange> = {
  read() {
    throw err1004('No cells were found.')
  },
}

export const PLACES: Members<XRange> = members<XRange>({
  row: { read: range => range.first.r1 + 1 },
  column: { read: range => range.first.c1 + 1 },
  count,
  countlarge: count,
  cells: { read: range => (range.mode === 'cells' ? range : range.sub(range.areas)) },
  item: { call: (range, args, rt) => range.item(args, rt) },
  rows: { read: range => range.sub(range.areas, 'rows') },
  columns: { read: range => range.sub(range.areas, 'cols') },
  offset: { call: offset },
  resize: { call: resize },
  end: { call: end },
  range: { call: relativeRange },
  currentregion: { read: region },
  entirerow: {
    read: range =>
      range.sub(
        range.areas.map(area => ({ ...area, c1: 0, c2: MAX_COLS - 1 })),
        'rows',
      ),
  },
  entirecolumn: {
    read: range =>
      range.sub(
        range.areas.map(area => ({ ...area, r1: 0, r2: MAX_ROWS - 1 })),
        'cols',
      ),
  },
  address,
  addresslocal: address,
  worksheet: sheetOf,
  parent: sheetOf,
  application: { read: ({ om }) => om.app },
  areas: { read: areasOf },
  // Read through the Name objects.
  dependents: noCells,
  precedents: noCells,
  directdependents: noCells,
  directprecedents: noCells,
  pivottable: {
    read() {
      throw err1004('Unable to get the PivotTable property of the Range class')
    },
  },
  next: { read: beside(1) },
  previous: { read: beside(-1) },
})
