// Inserting and deleting: whole rows and columns, single cells, and what was copied before.
import { MAX_COLS, MAX_ROWS } from '../../../core/index.ts'
import { moveBlock, pasteInto, readBlock, shiftCells, sizeOf } from '../../../edit/blocks/index.ts'
import { formatColsLike, formatRowsLike } from '../../../edit/inserted.ts'
import { areaAt, movedBy, overlaps } from '../../../edit/rects.ts'
import { hasRoomForCols, hasRoomForRows, isFilled } from '../../../edit/room.ts'
import type { Rect } from '../../../types.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import type { MacroArgs, MacroResult, Runtime } from '../../language/index.ts'
import { isWholeCol, isWholeRow } from '../measures.ts'
import { arg, err1004, type Members, members, num } from '../model-object.ts'
import type { MacroClip } from '../root.ts'
import { areBeside, sizeTogether } from './copying.ts'
import { clearAll } from './editing.ts'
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
  wb.later(() => {
    if (byRow || areas.every(isWholeCol)) {
      const runs = runsOf(areas, byRow)
      if (byRow && runs.length > 1) {
        wb.deleteEachRow(
          sheet,
          runs.flatMap(({ first, last }) => Array.from({ length: last - first + 1 }, (_, i) => first + i)),
        )
      } else {
        for (const { first, last } of runs.reverse()) {
          if (byRow) wb.deleteRows(sheet, first, last - first + 1)
          else wb.deleteCols(sheet, first, last - first + 1)
        }
      }
      return
    }
    const vertical = isVertical(range, args, rt)
    for (const area of fromTheEnd(areas, vertical)) shiftCells(sheet, { ...area }, vertical ? 'down' : 'right', false)
  })
  return om.moved(sheet, range.first)
}

const NO_ROOM = "Cells that aren't empty would be pushed off the sheet. Delete something at its end first."

/** What new rows and columns look like: nothing, or like those before or behind them. */
type Origin = 'none' | 'before' | 'behind'

function insertLines(sheet: Sheet, byRow: boolean, at: number, count: number, origin: Origin): void {
  const { wb } = sheet
  if (!(byRow ? hasRoomForRows(sheet, count) : hasRoomForCols(sheet, count))) throw err1004(NO_ROOM)
  if (byRow) wb.insertRows(sheet, at, count)
  else wb.insertCols(sheet, at, count)
  if (origin === 'none') return
  const formatLike = byRow ? formatRowsLike : formatColsLike
  formatLike(sheet, at, count, origin === 'behind' ? at + count : at - 1)
}

/** Moves cells down or to the right to make room at a rectangle. */
function insertCells(sheet: Sheet, area: Rect, down: boolean): void {
  const size = sizeOf(area, false)
  const pushedOff = down
    ? { ...area, r1: MAX_ROWS - size.rows, r2: MAX_ROWS - 1 }
    : { ...area, c1: MAX_COLS - size.cols, c2: MAX_COLS - 1 }
  if (isFilled(sheet, pushedOff)) throw err1004(NO_ROOM)
  shiftCells(sheet, area, down ? 'down' : 'right', true)
}

function insert(range: XRange, args: MacroArgs, rt: Runtime): MacroResult {
  const { om, sheet, areas, first } = range
  const { wb } = sheet
  const { clip } = om
  const byRow = areas.every(isWholeRow)
  const isLines = byRow || areas.every(isWholeCol)
  if (clip && om.insertsCopy && areas.length === 1) {
    wb.later(() => insertCopied(range, clip, byRow, isLines, isVertical(range, args, rt)))
    const events = om.moved(sheet, first)
    om.insertsCopy = om.clip !== null
    return events
  }
  const copyOrigin = arg(args, 1, 'copyorigin')
  const origin = copyOrigin === undefined ? 'none' : num(copyOrigin, rt) === 1 ? 'behind' : 'before'
  wb.later(() => {
    if (isLines) {
      for (const run of runsOf(areas, byRow).reverse()) {
        insertLines(sheet, byRow, run.first, run.last - run.first + 1, origin)
      }
      return
    }
    const vertical = isVertical(range, args, rt)
    for (const area of fromTheEnd(areas, vertical)) insertCells(sheet, { ...area }, vertical)
  })
  return om.moved(sheet, first)
}

/** Inserts what the macro copied, or moves in what it cut: Rows(5).Copy, then Rows(6).Insert. */
function insertCopied(range: XRange, clip: MacroClip, byRow: boolean, isLines: boolean, vertical: boolean): void {
  const { om, sheet, first } = range
  const { sheet: from, areas, whole, cut } = clip
  const { rows, cols } = sizeTogether(areas, false)
  const down = isLines ? byRow : vertical
  const count = down ? rows : cols
  const at = down ? first.r1 : first.c1
  // Read first: the new cells may come between those that are copied.
  const blocks = areas.map(area => readBlock(from, area))
  const place = isLines
    ? byRow
      ? areaAt({ r: at, c: areas[0]!.c1 }, rows, cols)
      : areaAt({ r: areas[0]!.r1, c: at }, rows, cols)
    : areaAt({ r: first.r1, c: first.c1 }, rows, cols)
  if (isLines) insertLines(sheet, byRow, at, count, 'none')
  else insertCells(sheet, place, down)

  const [source] = areas
  const start = down ? source!.r1 : source!.c1
  const isPushed = from === sheet && start >= at && (isLines || overlapsLine(source!, place, down))
  const now = movedBy(source!, isPushed && down ? count : 0, isPushed && !down ? count : 0)
  if (cut) {
    if (from === sheet) moveBlock(sheet, now, place.r1 - now.r1, place.c1 - now.c1)
    else {
      pasteInto(blocks[0]!, sheet, place, 'all')
      clearAll(om.range(from, [now]))
    }
    if (isLines && from === sheet) {
      if (byRow) sheet.wb.deleteRows(sheet, now.r1, rows)
      else sheet.wb.deleteCols(sheet, now.c1, cols)
    } else if (from === sheet) shiftCells(sheet, now, down ? 'down' : 'right', false)
    om.clip = null
    om.env.clearClip()
    return
  }
  let passed = 0
  for (const block of blocks) {
    const size = sizeOf(block.rect, false)
    const target = areBeside(areas)
      ? areaAt({ r: place.r1, c: place.c1 + passed }, size.rows, size.cols)
      : areaAt({ r: place.r1 + passed, c: place.c1 }, size.rows, size.cols)
    pasteInto(block, sheet, target, 'all')
    passed += areBeside(areas) ? size.cols : size.rows
  }
  // What is copied stays copied, wherever it is now.
  if (isPushed)
    om.clip = {
      ...clip,
      areas: areas.map(area => movedBy(area, down ? count : 0, down ? 0 : count)),
      whole: whole && now,
    }
}

/** Whether cells that are pushed away by a place take a rectangle along. */
const overlapsLine = (rect: Rect, place: Rect, down: boolean): boolean =>
  overlaps(rect, down ? { ...place, r1: 0, r2: MAX_ROWS - 1 } : { ...place, c1: 0, c2: MAX_COLS - 1 })

export const SHIFTING: Members<XRange> = members<XRange>({
  insert: { call: insert },
  delete: { call: remove },
})
