// Finding cells: by what they hold, by what kind they are, and replacing texts in them.

import { lowerBound } from '../../../core/filled-rows.ts'
import { isErr, KC, KEY, KR, MAX_ROWS } from '../../../core/index.ts'
import { finder } from '../../../edit/find/pattern.ts'
import { replaceIn, searchedText } from '../../../edit/find/replace.ts'
import { formatValue, isDateFormat } from '../../../format/index.ts'
import type { CellValue, Rect } from '../../../types.ts'
import { filledEdge } from '../../../workbook/region.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import {
  fmtDate,
  type MacroArgs,
  type MacroResult,
  type MacroValue,
  type Runtime,
  scalar,
  VbaError,
} from '../../language/index.ts'
import { clipToUsed } from '../cells.ts'
import { arg, bool, err1004, type Members, members, num, str } from '../model-object.ts'
import { XRange } from './range.ts'

// ---- Find ----

const COMMENTS = -4144
const FORMULAS = -4123
const WHOLE = 1
const BY_COLUMNS = 2
const PREVIOUS = 2

/** A search that FindNext and FindPrevious go on with. */
export interface Search {
  readonly what: MacroValue
  readonly lookIn: number
  readonly whole: boolean
  readonly byCols: boolean
  readonly matchCase: boolean
  readonly range: XRange
}

type Position = readonly [r: number, c: number]

/** Which of two cells comes first, going down the columns or along the rows: below 0 for the first one. */
const orderOf = (a: Position, b: Position, byCols: boolean): number =>
  byCols ? a[1] - b[1] || a[0] - b[0] : a[0] - b[0] || a[1] - b[1]

/** The filled cells of a rectangle in the order of a search, from behind a position on. */
function* filledCells(
  sheet: Sheet,
  rect: Readonly<Rect>,
  byCols: boolean,
  backwards: boolean,
  from: Position | null,
): Generator<Position> {
  const columns = sheet.filled().within(rect)
  const isPassed = (r: number, c: number): boolean => {
    if (!from) return false
    const order = orderOf([r, c], from, byCols)
    return backwards ? order >= 0 : order <= 0
  }
  if (byCols || columns.length === 1) {
    for (const { c, rows } of backwards ? columns.toReversed() : columns) {
      if (from && byCols && (backwards ? c > from[1] : c < from[1])) continue
      const hasStart = from !== null && (!byCols || c === from[1])
      let i = backwards ? rows.length - 1 : 0
      if (hasStart) i = backwards ? lowerBound(rows, from[0] + 1) - 1 : lowerBound(rows, from[0])
      if (hasStart && i >= 0 && i < rows.length && isPassed(rows[i]!, c)) i += backwards ? -1 : 1
      for (; i >= 0 && i < rows.length; i += backwards ? -1 : 1) yield [rows[i]!, c]
    }
    return
  }
  // Every column waits at its next row; the one that comes first is taken.
  const start = from ? from[0] : backwards ? rect.r2 : rect.r1
  const places = columns.map(({ rows }) => (backwards ? lowerBound(rows, start + 1) - 1 : lowerBound(rows, start)))
  const step = backwards ? -1 : 1
  const order = backwards ? [...columns.keys()].reverse() : [...columns.keys()]
  for (;;) {
    let next = -1
    for (const i of order) {
      const r = columns[i]!.rows[places[i]!]
      if (r !== undefined && (next < 0 || (backwards ? r > next : r < next))) next = r
    }
    if (next < 0) return
    for (const i of order) {
      if (columns[i]!.rows[places[i]!] !== next) continue
      places[i]! += step
      if (!isPassed(next, columns[i]!.c)) yield [next, columns[i]!.c]
    }
  }
}

/** The cells with notes, in the same order. */
function notedCells(
  sheet: Sheet,
  rect: Readonly<Rect>,
  byCols: boolean,
  backwards: boolean,
  from: Position | null,
): Position[] {
  const compare = (a: Position, b: Position): number => orderOf(a, b, byCols) * (backwards ? -1 : 1)
  return [...sheet.comments.keys()]
    .map((key): Position => [KR(key), KC(key)])
    .filter(([r, c]) => r >= rect.r1 && r <= rect.r2 && c >= rect.c1 && c <= rect.c2)
    .filter(at => !from || compare(at, from) > 0)
    .sort(compare)
}

/** The text that a search looks at. Dates are written as those that are searched for. */
function textAt(sheet: Sheet, r: number, c: number, lookIn: number): string {
  if (lookIn === COMMENTS) return sheet.comments.get(KEY(r, c))?.text ?? ''
  const cell = sheet.getCell(r, c)
  const value = sheet.getValue(r, c)
  const { numFmt } = sheet.getStyle(r, c)
  if (lookIn === FORMULAS && cell?.formula) return cell.input ?? ''
  if (typeof value === 'number' && isDateFormat(numFmt)) {
    return lookIn === FORMULAS ? fmtDate(value) : formatValue(value, numFmt).text
  }
  if (lookIn === FORMULAS && value !== null)
    return typeof value === 'string' ? value : (cell?.input ?? plainText(value))
  return value === null ? '' : formatValue(value, numFmt).text
}
const plainText = (value: NonNullable<CellValue>): string => (isErr(value) ? value.code : String(value))

/** The next empty cell behind a position; the areas are passed through like those of a search for a text. */
function emptyCell(
  sheet: Sheet,
  areas: readonly Readonly<Rect>[],
  home: number,
  start: Position,
  byCols: boolean,
  backwards: boolean,
): Position | null {
  const step = backwards ? -1 : 1
  for (let i = 0; i <= areas.length; i++) {
    const { r1, c1, r2, c2 } = areas[(home + i * (backwards ? areas.length - 1 : 1)) % areas.length]!
    const [rows, cols] = [r2 - r1 + 1, c2 - c1 + 1]
    const [dr, dc] = [start[0] - r1, start[1] - c1]
    const own = byCols ? dc * rows + dr : dr * cols + dc
    const last = backwards ? 0 : rows * cols - 1
    const to = i === areas.length ? own : last
    for (let k = i === 0 ? own + step : rows * cols - 1 - last; (to - k) * step >= 0; k += step) {
      const r = r1 + (byCols ? k % rows : Math.floor(k / cols))
      const c = c1 + (byCols ? Math.floor(k / rows) : k % cols)
      if (sheet.getValue(r, c) === null) return [r, c]
      // Down a column at once to the end of its filled cells.
      const next = r + step
      const isInRun = cols === 1 && next >= 0 && next < MAX_ROWS && sheet.getValue(next, c) !== null
      if (isInRun) k = filledEdge(sheet, r, c, step, 0).r - r1
    }
  }
  return null
}

/** The next cell that a search finds behind a cell, starting over at the end; that cell itself comes last. */
function search(wanted: Search, after: XRange | null, backwards: boolean, rt: Runtime): XRange | null {
  const { range, lookIn, byCols, whole, matchCase } = wanted
  const { om, sheet } = range
  om.find = wanted
  om.fresh()
  const what = scalar(wanted.what, rt)
  const { test } = finder({ what: str(what, rt), matchEntire: whole, matchCase })
  const used = sheet.usedBounds()
  const wantsEmpty = lookIn !== COMMENTS && str(what, rt) === ''
  if (used.r2 < 0 && !wantsEmpty) return null
  const areas = range.isOneCell && used.r2 >= 0 ? [used] : range.areas
  const start: Position = after ? [after.first.r1, after.first.c1] : [areas[0]!.r1, areas[0]!.c1]
  const home = Math.max(
    0,
    areas.findIndex(({ r1, c1, r2, c2 }) => start[0] >= r1 && start[0] <= r2 && start[1] >= c1 && start[1] <= c2),
  )
  if (wantsEmpty) {
    const empty = emptyCell(sheet, areas, home, start, byCols, backwards)
    return empty && om.cellRange(sheet, empty[0], empty[1])
  }
  const positionsIn = lookIn === COMMENTS ? notedCells : filledCells
  const step = backwards ? areas.length - 1 : 1
  for (let i = 0; i <= areas.length; i++) {
    const area = areas[(home + i * step) % areas.length]!
    // The area of the starting cell is passed through twice: behind the cell, and at the end up to it.
    for (const at of positionsIn(sheet, area, byCols, backwards, i === 0 ? start : null)) {
      if (i === areas.length && orderOf(at, start, byCols) * (backwards ? -1 : 1) > 0) break
      if (test(textAt(sheet, at[0], at[1], lookIn))) return om.cellRange(sheet, at[0], at[1])
    }
  }
  return null
}

function find(range: XRange, args: MacroArgs, rt: Runtime): XRange | null {
  const what = arg(args, 0, 'what')
  if (what === undefined) throw new VbaError(449, 'Argument not optional (What)')
  const after = arg(args, 1, 'after')
  const wanted: Search = {
    what,
    lookIn: num(arg(args, 2, 'lookin') ?? FORMULAS, rt),
    whole: num(arg(args, 3, 'lookat') ?? 2, rt) === WHOLE,
    byCols: num(arg(args, 4, 'searchorder') ?? 1, rt) === BY_COLUMNS,
    matchCase: bool(arg(args, 6, 'matchcase') ?? false, rt),
    range,
  }
  const backwards = num(arg(args, 5, 'searchdirection') ?? 1, rt) === PREVIOUS
  return search(wanted, after instanceof XRange ? after : null, backwards, rt)
}

const findAgain =
  (backwards: boolean) =>
  ({ om }: XRange, args: MacroArgs, rt: Runtime): XRange | null => {
    const after = arg(args, 0, 'after')
    return om.find && search(om.find, after instanceof XRange ? after : null, backwards, rt)
  }

// ---- Replace ----

/** Replacing nothing fills the empty cells of the used area. */
function fillEmpty(range: XRange, by: string): MacroResult {
  const { sheet, areas } = range
  const used = sheet.usedBounds()
  for (const area of areas) {
    for (let r = Math.max(area.r1, used.r1); r <= Math.min(area.r2, used.r2); r++) {
      for (let c = Math.max(area.c1, used.c1); c <= Math.min(area.c2, used.c2); c++) {
        const merged = sheet.mergeAt(r, c)
        const isHidden = merged !== null && (merged.r1 !== r || merged.c1 !== c)
        if (!isHidden && sheet.getValue(r, c) === null) sheet.wb.setInput(sheet, r, c, by, { recalc: false })
      }
    }
  }
  return range.wrote() ?? true
}

function replace(range: XRange, args: MacroArgs, rt: Runtime): MacroResult {
  const { om, sheet } = range
  const what = str(arg(args, 0, 'what'), rt)
  const by = str(arg(args, 1, 'replacement'), rt)
  const matchEntire = num(arg(args, 2, 'lookat') ?? 2, rt) === WHOLE
  const { test, replace: replaced } = finder({
    what,
    matchEntire,
    matchCase: bool(arg(args, 4, 'matchcase') ?? false, rt),
  })
  om.fresh()
  if (what === '') return by === '' ? true : fillEmpty(range, by)
  const cells = range.areas.flatMap(area =>
    [...filledCells(sheet, area, false, false, null)].flatMap(([r, c]) => {
      const cell = sheet.getCell(r, c)
      return cell?.hasInput && test(searchedText(cell)) ? [cell] : []
    }),
  )
  if (replaceIn(cells, text => replaced(text, by)) === 0) return true
  return range.wrote() ?? true
}

// ---- SpecialCells ----

/** Cells side by side in a row. */
interface Strip {
  r: number
  c1: number
  c2: number
}

/** Joins strips of equal columns in neighbouring rows to rectangles, in the order of their first cells. */
function joined(strips: Iterable<Strip>): Rect[] {
  const areas: Rect[] = []
  const open = new Map<number, Rect>()
  for (const { r, c1, c2 } of strips) {
    const key = c1 * 16_384 + c2
    const above = open.get(key)
    if (above && above.r2 === r - 1) above.r2 = r
    else {
      const area = { r1: r, c1, r2: r, c2 }
      areas.push(area)
      open.set(key, area)
    }
  }
  return areas
}

/** The runs of positions in a row that pass a test. */
function* stripsWhere({ r1, c1, r2, c2 }: Rect, test: (r: number, c: number) => boolean): Generator<Strip> {
  for (let r = r1; r <= r2; r++) {
    let start = -1
    for (let c = c1; c <= c2 + 1; c++) {
      const hit = c <= c2 && test(r, c)
      if (hit && start < 0) start = c
      else if (!hit && start >= 0) {
        yield { r, c1: start, c2: c - 1 }
        start = -1
      }
    }
  }
}

const kindBit = (value: CellValue): number =>
  typeof value === 'number' ? 1 : typeof value === 'string' ? 2 : typeof value === 'boolean' ? 4 : isErr(value) ? 16 : 0

const LAST_CELL = 11
const VISIBLE = 12

/** The test that cells of a kind pass. */
function kindTest(sheet: Sheet, type: number, kinds: number): ((r: number, c: number) => boolean) | null {
  switch (type) {
    case 4:
      return (r, c) => sheet.getValue(r, c) === null
    case VISIBLE:
      return (r, c) => !sheet.hiddenCols.has(c) && !sheet.isRowHidden(r)
    case COMMENTS:
      return (r, c) => sheet.comments.has(KEY(r, c))
    case 2:
    case FORMULAS:
      return (r, c) => {
        const cell = sheet.getCell(r, c)
        if (!cell?.hasInput || (cell.formula !== null) !== (type === FORMULAS)) return false
        return (kindBit(sheet.getValue(r, c)) & kinds) !== 0
      }
    default:
      return null
  }
}

function specialCells(range: XRange, args: MacroArgs, rt: Runtime): XRange {
  const { om, sheet } = range
  om.fresh()
  const type = num(arg(args, 0, 'type') ?? 0, rt)
  const used = sheet.usedBounds()
  if (type === LAST_CELL) return om.cellRange(sheet, Math.max(0, used.r2), Math.max(0, used.c2))
  const test = kindTest(sheet, type, num(arg(args, 1, 'value') ?? 23, rt))
  const whole = { r1: 0, c1: 0, r2: Math.max(0, used.r2), c2: Math.max(0, used.c2) }
  const areas = range.isOneCell ? [whole] : range.areas.map(area => clipToUsed(sheet, area))
  const hits = test ? areas.flatMap(area => joined(stripsWhere(area, test))) : []
  if (hits.length === 0) throw err1004('No cells were found.')
  return range.sub(hits)
}

export const FINDING: Members<XRange> = members<XRange>({
  find: { call: find },
  findnext: { call: findAgain(false) },
  findprevious: { call: findAgain(true) },
  replace: { call: replace },
  specialcells: { call: specialCells },
})
