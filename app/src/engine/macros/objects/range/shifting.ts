// Inserting and deleting: whole rows and columns, single cells, and what was copied before.
import { isWholeCol, isWholeRow, MAX_COLS, MAX_ROWS, numbersFrom } from '../../../core/index.ts'
import { areaAt, movedBy, overlaps } from '../../../core/rects.ts'
import { moveBlock, readBlock, shiftCells, sizeOf } from '../../../edit/blocks/index.ts'
import {
  continueTables,
  continuingCells,
  continuingLists,
  formatColsLike,
  formatRowsLike,
} from '../../../edit/lists/inserted.ts'
import { writeBetween } from '../../../edit/lists/passed-over.ts'
import { hasRoomForCols, hasRoomForRows, isFilled } from '../../../edit/room.ts'
import { NO_ROOM } from '../../../edit/tables/giving-way.ts'
import {
  deleteSheetCols,
  deleteSheetRows,
  removeRecords,
  shiftRows,
  tableOfRecords,
} from '../../../edit/tables/records.ts'
import type { Rect } from '../../../types.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import type { MacroArgs, MacroResult, Runtime } from '../../language/index.ts'
import { arg, err1004, type Members, members, num, refusing } from '../model-object.ts'
import type { MacroClip } from '../root.ts'
import { pasteJoined, sizeTogether } from './copying.ts'
import type { XRange } from './range.ts'

/** First and last row (or column) of some areas, united and ascending. */
function runsOf(areas: readonly Readonly<Rect>[], byRow: boolean): { first: number; last: number }[] {
  const runs: { first: number; last: number }[] = []
  const lines = areas.map(({ r1, c1, r2, c2 }) => (byRow ? { first: r1, last: r2 } : { first: c1, last: c2 }))
  for (const line of lines.sort((a, b) => a.first - b.first)) {
    const before = runs.at(-1)
    if (before && line.first <= before.last + 1) before.last = Math.max(before.last, line.last)
    else runs.push({ ...line })
  }
  return runs
}

const DOWN_OR_UP: readonly number[] = [-4121, -4162]

function isVertical({ first }: XRange, args: MacroArgs, rt: Runtime): boolean {
  const shift = arg(args, 0, 'shift')
  if (shift !== undefined) return DOWN_OR_UP.includes(num(shift, rt))
  return first.c2 - first.c1 >= first.r2 - first.r1
}

/** The areas from the end of the sheet on, so that those before an inserted or deleted one stay where they are. */
const fromTheEnd = (areas: readonly Readonly<Rect>[], vertical: boolean): Readonly<Rect>[] =>
  areas.toSorted((a, b) => (vertical ? b.r1 - a.r1 : b.c1 - a.c1))

function remove(range: XRange, args: MacroArgs, rt: Runtime): MacroResult {
  const { om, sheet, areas } = range
  const { wb } = sheet
  const byRow = areas.every(isWholeRow)
  if (byRow && areas.length === 1 && om.editLater(range, false)) return undefined
  om.settle()
  // Records of a table go as such, unless the macro has cells move to the left.
  const goesUp = arg(args, 0, 'shift') === undefined || isVertical(range, args, rt)
  const table = goesUp && areas.length === 1 ? tableOfRecords(sheet, range.first) : undefined
  if (table) {
    const { r1, r2 } = range.first
    refusing(() => wb.later(() => removeRecords(sheet, table, numbersFrom(r1, r2))))
    return om.moved(sheet, range.first, false)
  }
  const isLines = byRow || areas.every(isWholeCol)
  wb.later(() => {
    if (isLines) {
      const runs = runsOf(areas, byRow)
      if (byRow)
        deleteSheetRows(
          sheet,
          runs.flatMap(({ first, last }) => numbersFrom(first, last)),
        )
      else for (const { first, last } of runs.reverse()) deleteSheetCols(sheet, first, last - first + 1)
      return
    }
    const vertical = isVertical(range, args, rt)
    for (const area of fromTheEnd(areas, vertical)) {
      if (vertical) shiftRows(sheet, { ...area }, false)
      else shiftCells(sheet, { ...area }, 'right', false)
    }
  })
  return om.moved(sheet, range.first, isLines)
}

/** What new rows and columns look like: nothing, or like those before or behind them. */
type Origin = 'none' | 'before' | 'behind'

function insertLines(sheet: Sheet, byRow: boolean, at: number, count: number, origin: Origin): void {
  const { wb } = sheet
  if (!(byRow ? hasRoomForRows(sheet, count) : hasRoomForCols(sheet, count))) throw err1004(NO_ROOM)
  // Who asks for the look of a neighbour wants another record.
  const continueLists = byRow && origin !== 'none' ? continuingLists(sheet, at, count) : null
  if (byRow) wb.insertRows(sheet, at, count)
  else wb.insertCols(sheet, at, count)
  const formatLike = byRow ? formatRowsLike : formatColsLike
  if (origin !== 'none') formatLike(sheet, at, count, origin === 'behind' ? at + count : at - 1)
  if (byRow) continueTables(sheet, at, count)
  continueLists?.()
}

/** Moves cells down or to the right to make room at a rectangle. */
function insertCells(sheet: Sheet, area: Rect, down: boolean, origin: Origin): void {
  const size = sizeOf(area, false)
  const pushedOff = down
    ? { ...area, r1: MAX_ROWS - size.rows, r2: MAX_ROWS - 1 }
    : { ...area, c1: MAX_COLS - size.cols, c2: MAX_COLS - 1 }
  if (isFilled(sheet, pushedOff)) throw err1004(NO_ROOM)
  const continueLists = down && origin === 'before' ? continuingCells(sheet, area) : null
  if (down) shiftRows(sheet, area, true)
  else shiftCells(sheet, area, 'right', true)
  continueLists?.()
}

function insert(range: XRange, args: MacroArgs, rt: Runtime): MacroResult {
  const { om, sheet, areas, first } = range
  const { wb } = sheet
  const { clip } = om
  const byRow = areas.every(isWholeRow)
  const isLines = byRow || areas.every(isWholeCol)
  const copyOrigin = arg(args, 1, 'copyorigin')
  if (byRow && areas.length === 1 && copyOrigin === undefined && om.editLater(range, true)) return undefined
  om.settle()
  if (clip && om.insertsCopy && areas.length === 1) {
    wb.later(() => insertCopied(range, clip, isLines ? byRow : isVertical(range, args, rt), isLines))
    const events = om.moved(sheet, first, isLines)
    om.insertsCopy = om.clip !== null
    return events
  }
  const origin = copyOrigin === undefined ? 'none' : num(copyOrigin, rt) === 1 ? 'behind' : 'before'
  wb.later(() => {
    if (isLines) {
      for (const run of runsOf(areas, byRow).reverse()) {
        insertLines(sheet, byRow, run.first, run.last - run.first + 1, origin)
      }
      return
    }
    const vertical = isVertical(range, args, rt)
    for (const area of fromTheEnd(areas, vertical)) insertCells(sheet, { ...area }, vertical, origin)
  })
  return om.moved(sheet, first, isLines)
}

/** Cells that make room: where, in which direction, and whether whole rows or columns do. */
interface Room {
  place: Rect
  down: boolean
  isLines: boolean
}

/** Whether a rectangle lies in the rows or columns that make room. */
const isInWay = ({ place, down, isLines }: Room, area: Readonly<Rect>): boolean =>
  isLines || overlaps(area, down ? { ...place, r1: 0, r2: MAX_ROWS - 1 } : { ...place, c1: 0, c2: MAX_COLS - 1 })

/** Where a rectangle is once room was made; null when it was torn apart. */
function afterwards(room: Room, area: Readonly<Rect>): Rect | null {
  const { place, down } = room
  const [first, last, at] = down ? [area.r1, area.r2, place.r1] : [area.c1, area.c2, place.c1]
  if (last < at || !isInWay(room, area)) return { ...area }
  if (first < at) return null
  const { rows, cols } = sizeOf(place, false)
  return movedBy(area, down ? rows : 0, down ? 0 : cols)
}

function makeRoom(sheet: Sheet, { place, down, isLines }: Room): void {
  const { rows, cols } = sizeOf(place, false)
  if (isLines) insertLines(sheet, down, down ? place.r1 : place.c1, down ? rows : cols, 'none')
  else insertCells(sheet, place, down, 'none')
}

/** Inserts what the macro copied, or moves in what it cut: Rows(5).Copy, then Rows(6).Insert. */
function insertCopied({ om, sheet, first }: XRange, clip: MacroClip, down: boolean, isLines: boolean): void {
  const { sheet: from, areas, cut } = clip
  const { rows, cols } = sizeTogether(areas, false)
  const { r1, c1 } = areas[0]!
  const corner = isLines ? (down ? { r: first.r1, c: c1 } : { r: r1, c: first.c1 }) : { r: first.r1, c: first.c1 }
  const room = { place: areaAt(corner, rows, cols), down, isLines }
  const now = areas.map(area => (from === sheet ? afterwards(room, area) : area))
  const moved = now.filter(area => area !== null)
  if (cut) {
    if (moved.length < now.length) throw err1004("Cut cells can't be inserted between themselves.")
    makeRoom(sheet, room)
    moveIn(om.range(from, moved), sheet, room)
    om.clip = null
    om.env.clearClip()
    return
  }
  // Cells that are torn apart are read before.
  const torn = moved.length < now.length ? areas.map(area => readBlock(from, area)) : null
  makeRoom(sheet, room)
  const blocks = torn ?? moved.map(area => readBlock(from, area))
  writeBetween(sheet, room.place, () => pasteJoined(blocks, sheet, corner, 'all'))
}

/** Moves cut cells to the place that was made for them, and closes the gap that they leave. */
function moveIn(source: XRange, sheet: Sheet, { place, down, isLines }: Room): void {
  const { sheet: from, first } = source
  moveBlock(from, first, sheet, { r: place.r1, c: place.c1 })
  if (from !== sheet) return
  if (down && isLines) deleteSheetRows(sheet, numbersFrom(first.r1, first.r2))
  else if (down) shiftRows(sheet, { ...first }, false)
  else if (!isLines) shiftCells(sheet, { ...first }, 'right', false)
  else deleteSheetCols(sheet, first.c1, first.c2 - first.c1 + 1)
}

export const SHIFTING: Members<XRange> = members<XRange>({
  insert: { call: insert },
  delete: { call: remove },
})
