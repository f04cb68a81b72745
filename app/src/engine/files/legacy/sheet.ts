// Reads one sheet of an .xls file: its records in one pass, then what only the whole sheet can tell.
import type { NameLookup } from '../package/formula.ts'
import { emptySheet } from '../package/sheet/read.ts'
import { BACKGROUND_RECORDS } from './background.ts'
import { CellReader } from './cells.ts'
import { finishChartSheet } from './chart-sheet.ts'
import { CONDITION_RECORDS, finishConditions } from './conditions.ts'
import { OBJECT_RECORDS } from './drawing/object-records.ts'
import { finishDrawing } from './drawing/objects.ts'
import { FILTER_RECORDS } from './filters.ts'
import { DAMAGED, type Globals, readSafely, type SheetEntry } from './globals.ts'
import { finishLines, LINE_RECORDS } from './lines.ts'
import { LOSS_RECORDS } from './losses.ts'
import { finishPage, PAGE_RECORDS } from './page.ts'
import { LOCK_RECORDS, sheetProtection } from './protection.ts'
import { RecordWalk } from './records.ts'
import { SheetReading } from './sheet-reading.ts'
import { finishLinks, finishNotes, SHEET_RECORDS } from './sheet-records.ts'
import { finishValidations, VALIDATION_RECORDS } from './validations.ts'
import { WHAT_IF_RECORDS } from './what-if.ts'

const READERS = new Map(
  [
    LINE_RECORDS,
    SHEET_RECORDS,
    LOCK_RECORDS,
    PAGE_RECORDS,
    FILTER_RECORDS,
    CONDITION_RECORDS,
    VALIDATION_RECORDS,
    OBJECT_RECORDS,
    WHAT_IF_RECORDS,
    BACKGROUND_RECORDS,
    LOSS_RECORDS,
  ].flat(),
)

const START = 0x0809
const END = 0x000a
/** Between these stand the settings of a custom view, which are not those of the sheet. */
const VIEW_START = 0x01aa
const VIEW_END = 0x01ab

/** Records between two pauses. */
const A_STEP = 20_000

export interface SheetSource {
  stream: Uint8Array
  /** Number of the sheet in the file, from 0. */
  index: number
  names: NameLookup
}

const isChart = ({ at, end, view }: RecordWalk): boolean => end - at >= 4 && view.getUint16(at + 2, true) === 0x20

/** Reads a sheet; pauses now and then, each time telling which part of the stream is done. */
export function* readSheet(globals: Globals, { stream, index, names }: SheetSource): Generator<number, SheetReading> {
  const { name, start, hidden, veryHidden, kind } = globals.sheets[index]!
  const data = emptySheet(name)
  const cells = new CellReader(globals, names, index)
  const sheet = new SheetReading(data, cells, globals, index)
  data.styles = cells.styles
  if (globals.usualStyle) data.allStyle = globals.usualStyle
  if (hidden) data.hidden = true
  if (veryHidden) data.veryHidden = true

  const walk = new RecordWalk(stream, start)
  walk.step()
  let depth = 0
  let isOfView = false
  let isWhole = false
  for (let count = 1; !isWhole && walk.step(); count++) {
    const { type } = walk
    if (count % A_STEP === 0) yield walk.at / stream.length
    if (type === START) {
      if (depth++ === 0 && isChart(walk)) sheet.charts.push({ start: walk.start, object: sheet.objects.length - 1 })
    } else if (type === END) isWhole = depth-- === 0
    else if (type === VIEW_START) isOfView = true
    else if (type === VIEW_END) isOfView = false
    else if (depth === 0 && !isOfView) {
      readSafely(globals.warnings, () => {
        // Chart sheets have copies of the cells that they show.
        if (kind === 'cells' && cells.read(walk)) return
        READERS.get(type)?.(walk.fields(), sheet, walk)
      })
    }
  }
  if (!isWhole) globals.warnings.add(DAMAGED)
  sheet.size = walk.end - start
  finish(sheet)
  if (kind === 'chart') finishChartSheet(sheet, stream, start)
  else finishDrawing(sheet, stream)
  return sheet
}

function finish(sheet: SheetReading): void {
  const { data, cells, lock } = sheet
  finishLines(data)
  finishPage(sheet)
  finishNotes(sheet)
  finishLinks(sheet)
  finishConditions(sheet)
  finishValidations(sheet)
  const protection = sheetProtection(lock)
  if (protection) data.protection = protection
  if (cells.dataTables.length > 0) data.dataTables = cells.dataTables
  data.block = cells.finish()
}

/** Gives sheets their places where a file states wrong ones, which it may when they stand in their order. */
export function placeSheets(stream: Uint8Array, sheets: readonly SheetEntry[]): void {
  if (sheets.every(({ start }) => beginsSheet(stream, start))) return
  const starts: number[] = []
  let depth = 0
  for (const walk = new RecordWalk(stream); walk.step(); ) {
    if (walk.type === START && depth++ === 0) starts.push(walk.start)
    else if (walk.type === END) depth--
  }
  // The first part is that of the whole workbook.
  if (starts.length === sheets.length + 1) for (const [i, sheet] of sheets.entries()) sheet.start = starts[i + 1]!
}

/** Whether a sheet begins at a place of the stream. Some programs state another version there than they wrote. */
export function beginsSheet(stream: Uint8Array, start: number): boolean {
  const walk = new RecordWalk(stream, start)
  return start > 0 && walk.step() && walk.type === START
}
