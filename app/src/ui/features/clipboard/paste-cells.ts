// Pastes cells of this program: those that were cut or copied in this window, and those of another one.
import { MAX_COLS, MAX_ROWS } from '../../../engine/core/index.ts'
import { areaOf, sameRect, WHOLE_SHEET } from '../../../engine/core/rects.ts'
import { takingUpFormulas } from '../../../engine/edit/blocks/arrived-formulas.ts'
import { bringTo, type Carried, withShownValues } from '../../../engine/edit/blocks/carried.ts'
import {
  closeUp,
  copyLineStyles,
  isTransposed,
  keepsEntries,
  type PasteMode,
  type PasteOptions,
  pasteInto,
  putLines,
  readBlock,
  readLines,
  sizeOf,
  tableInWay,
} from '../../../engine/edit/blocks/index.ts'
import type { CopiedLines } from '../../../engine/edit/blocks/lines.ts'
import { moveRecords } from '../../../engine/edit/lists/written-records.ts'
import { calculateAmongOthers } from '../../../engine/edit/readers/strayed.ts'
import { showingCents } from '../../../engine/edit/readers/taken-formats.ts'
import { staysInTable, type WriteRecords } from '../../../engine/edit/tables/growing.ts'
import { tableAt } from '../../../engine/tables/index.ts'
import type { Rect } from '../../../engine/types.ts'
import { RowSet } from '../../../engine/workbook/row-set.ts'
import type { CellPos } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { areaPassing, ShownRows, unseenRows } from '../../../engine/workbook/shown.ts'
import type { Workbook } from '../../../engine/workbook/workbook.ts'
import type { App } from '../../app.ts'
import { widenForNumbers } from '../../sheet/fitting/columns.ts'
import { toastOfChange } from '../../widgets/index.ts'
import { replacing } from '../../window/hidden-cells.ts'
import { whileCovered } from '../../window/lasting.ts'
import { HIDDEN_OVERLAP, TABLES_MEET } from '../../window/messages.ts'
import { cellsOf } from '../../window/undo/index.ts'
import { keepLinks } from '../files/moved-links.ts'
import type { ClipRecord } from './copied-cells.ts'

const TOO_LARGE = 'The data cannot be pasted because the copy area and the paste area are not the same size.'

/** Whether an area lies on the sheet and may be changed; the user is told otherwise. */
export function canPasteInto(app: App, sheet: Sheet, area: Rect, mode: PasteMode = 'all'): boolean {
  // What filters and folded groups hide is passed over.
  if (app.refusesCells() || app.refusesHidden({ r: area.r1, c: area.c1 })) return false
  if (area.r2 >= MAX_ROWS || area.c2 >= MAX_COLS) {
    void app.dialogs.alert(TOO_LARGE)
    return false
  }
  return !app.refusesChange(cellsOf(sheet, [area], mode === 'formats' ? 'formats' : undefined))
}

/** What was copied, whole rows and columns as far as they go where there is room for them. */
function wholeOf({ range, areRows, areCols }: ClipRecord, { r, c }: CellPos): Rect {
  const [down, across] = [areCols && r === 0, areRows && c === 0]
  return {
    r1: down ? 0 : range.r1,
    c1: across ? 0 : range.c1,
    r2: down ? MAX_ROWS - 1 : range.r2,
    c2: across ? MAX_COLS - 1 : range.c2,
  }
}
const TORN = 'The cut cells would be torn apart by what moves down for them. Paste them somewhere else first.'

const NOTHING = new RowSet()

const countTrials = ({ sheets }: Workbook): number => sheets.reduce((sum, { dataTables }) => sum + dataTables.length, 0)
const TRIALS_END =
  'A data table needs its input cells on its own sheet. It has ended: its results stay as they are. To keep it, undo.'

/**
 * Moves what was cut to the active cell: only what shows, into the rows that show. Whole columns are moved as they are.
 */
export function pasteCut(app: App, clip: ClipRecord, source: Sheet): void {
  const { sheet } = app
  // Who selected upward has the active cell at the other end.
  const { r1: r, c1: c } = app.range
  const range = wholeOf(clip, { r, c })
  const { rows, cols } = sizeOf(range, false)
  const passed = clip.areCols ? NOTHING : unseenRows(sheet)
  const target = areaPassing(passed, { r, c }, clip.picked?.rows.length ?? rows, cols)
  if (!canPasteInto(app, sheet, target) || !canPasteInto(app, source, range)) return
  if (tableInWay(source, range, sheet, { r, c })) {
    void app.dialogs.alert(TABLES_MEET)
    return
  }
  const trials = countTrials(app.wb)
  const isSpread = clip.picked !== null || target.r2 - target.r1 >= rows
  const move: WriteRecords<Rect> = (place, now) => {
    const from = source === sheet ? now(range) : range
    if (!from) throw new Error(TORN)
    const shown = isSpread ? new ShownRows(clip.areCols ? NOTHING : unseenRows(sheet), place.r1) : undefined
    const moving = { sheet: source, rect: from, rows: clip.picked?.rows ?? null }
    if (!moveRecords(moving, sheet, place, shown)) throw new Error(HIDDEN_OVERLAP)
    widenForNumbers(app, sheet, place)
    return place
  }
  const moved = app.writeRecords('Paste', sheet, target, move, { from: { sheet: source, rect: range } })
  if (!moved) return
  if (countTrials(app.wb) < trials) toastOfChange(TRIALS_END, 8000)
  clip.active = false
  app.setSelection(moved)
}

/** Larger selections to the end of the sheet are filled as far as the used cells go. */
const MOST_CELLS = 2_000_000

/** Pastes that are asked for because of the formulas. */
const ONLY_FORMULAS: ReadonlySet<PasteMode> = new Set(['formulas', 'formulasNumFmt'])

/** Pastes that bring formulas. */
const WITH_FORMULAS: ReadonlySet<PasteMode> = new Set(['all', 'formulas', 'noBorders', 'formulasNumFmt', 'transpose'])

/** Pastes that bring rules, and sparklines. */
const WITH_RULES: ReadonlySet<PasteMode> = new Set([
  'all',
  'formats',
  'validation',
  'noBorders',
  'valuesSrcFmt',
  'transpose',
])

/** How often a block fits into the selected rows or columns, when they are a multiple of it. */
const timesIn = (selected: number, own: number): number =>
  // A filter may have hidden all that is selected.
  selected > 0 && selected % own === 0 ? selected / own : 1

/** The cells that a block of some rows and columns is pasted into: again and again where the current range is larger. */
function areaFor(app: App, rows: number, cols: number): Rect {
  const { sheet, range } = app
  const selected = areaOf(range) > MOST_CELLS ? app.clipRange(range) : range
  // A merged area counts as the one cell that it shows.
  const merged = sheet.mergeAt(range.r1, range.c1)
  const isOneCell = merged !== null && merged.r2 === range.r2 && merged.c2 === range.c2
  const passed = unseenRows(sheet)
  const shown = new ShownRows(passed, range.r1).count(selected.r1, selected.r2)
  const down = app.isWholeCol(range) || isOneCell ? 1 : timesIn(shown, rows)
  const across = app.isWholeRow(range) || isOneCell ? 1 : timesIn(sizeOf(selected, false).cols, cols)
  return areaPassing(passed, { r: range.r1, c: range.c1 }, rows * down, cols * across)
}

/** The form of the whole rows and columns that were copied; of rows only when all came along. */
function linesFor(clip: ClipRecord, source: Sheet, { r1, c1 }: Rect): CopiedLines | null {
  const whole = wholeOf(clip, { r: r1, c: c1 })
  return readLines(source, clip.picked ? { ...whole, c1: clip.range.c1, c2: clip.range.c2 } : whole)
}

/** Cells that come from another window. */
interface Arriving {
  carried: Carried
  /** Called before they are written; what it returns, when they are. */
  beginAt?: ((place: Rect) => () => void) | undefined
}

/**
 * Pastes what was copied at the current range into the rows that show, again and again where it is larger. The source
 * may be the sheet of a copy from another window.
 */
export function pasteCopy(
  app: App,
  clip: ClipRecord,
  source: Sheet,
  mode: PasteMode,
  options: PasteOptions,
  arriving?: Arriving,
): unknown {
  const { sheet } = app
  const read = readBlock(source, clip.range)
  const block = clip.picked ? closeUp(read, clip.picked, ONLY_FORMULAS.has(mode) ? 'ofRow' : 'complete') : read
  const { rows, cols } = sizeOf(block.rect, isTransposed(mode, options))
  const area = areaFor(app, rows, cols)
  if (!canPasteInto(app, sheet, area, mode)) return undefined
  const isInTable = clip.picked !== null && source === sheet && staysInTable(sheet, clip.range, area)
  const copied = clip.picked && isInTable ? closeUp(read, clip.picked, 'all') : block
  // Protection keeps sizes as they are.
  const isPlain = Object.keys(options).length === 0 && !sheet.protection
  const comesWhole = mode === 'all' && isPlain
  const lines = comesWhole ? linesFor(clip, source, area) : null

  const write = (place: Rect): Rect => {
    if (lines && sameRect(lines.area, WHOLE_SHEET)) putLines(lines, sheet, WHOLE_SHEET)
    else if (lines) putLines(lines, sheet, place, unseenRows(sheet))
    if (mode === 'formats' && isPlain && !clip.picked) {
      copyLineStyles(source, wholeOf(clip, { r: place.r1, c: place.c1 }), sheet, place)
    }
    const finish = arriving?.beginAt?.(place)
    if (arriving) clip.range = bringTo(source, clip.range, { r: place.r1, c: place.c1 })
    const coming = arriving ? withShownValues(readBlock(source, clip.range), arriving.carried) : copied
    pasteInto(coming, sheet, place, mode, { ...options, passed: unseenRows(sheet) })
    finish?.()
    if (comesWhole && place.r2 - place.r1 === rows - 1) calculateAmongOthers(sheet, place, coming)
    if (mode !== 'colWidths') widenForNumbers(app, sheet, place)
    return place
  }
  const again = (): void => void app.paste(mode, options)
  const isInPlace = source === sheet && sameRect(clip.range, area)
  // A whole table that is copied is another table, and no records of the one above; over that one its cells come alone.
  const isTable = block.tables.length > 0 && !tableAt(sheet, area.r1, area.c1)
  const bringsRecords = !isInPlace && !options.op && !keepsEntries(mode) && !isTable
  const paste = (): void => {
    const pasted = bringsRecords
      ? app.writeRecords('Paste', sheet, area, write, {
          ...(!arriving && { from: { sheet: source, rect: clip.range, isCopied: true } }),
          areCols: clip.areCols === true,
          isTransposed: isTransposed(mode, options),
          repeat: again,
        })
      : app.act('Paste', cellsOf(sheet, [area]), () => showingCents(sheet, [area], () => write(area)), again)
    if (pasted) app.setSelection(pasted)
  }
  return keepsEntries(mode) ? paste() : replacing(app, sheet, area, undefined, paste)
}

export const PASTING = 'Pasting…'

const NO_LINKS = 'Cells can only be linked within one workbook. Paste them instead.'

const CUT_STAYS = 'The cut cells were copied: they also stay in the window that they come from.'

/** Pastes what was copied in another window of the program. */
export async function pasteCarried(app: App, carried: Carried, mode: PasteMode, options: PasteOptions): Promise<void> {
  const { sheet, range, areRows, areCols, isCut, leftOut } = carried
  keepLinks(sheet.wb, carried.filePath ?? null, app.filePath)
  if (!range) {
    if (mode === 'all') app.pasteCarriedDrawings(sheet)
    return
  }
  if (mode === 'link') {
    await app.dialogs.alert(NO_LINKS)
    return
  }
  const clip = { uid: sheet.uid, range, areRows, areCols, picked: null, cut: false, active: true }
  const asksFormulas = WITH_FORMULAS.has(mode) && !options.op
  let valued = asksFormulas ? carried.valued : 0
  const bringsFormulas = asksFormulas && !isTransposed(mode, options)
  const takeUp = (place: Rect): (() => void) => {
    const finish = takingUpFormulas(carried, app.sheet, place)
    return () => {
      valued = Math.max(0, carried.valued - finish())
    }
  }
  await whileCovered(app, PASTING, Math.min(areaOf(range), sheet.cells.size), () =>
    pasteCopy(app, clip, sheet, mode, options, { carried, beginAt: bringsFormulas ? takeUp : undefined }),
  )
  const values =
    valued === 1
      ? 'A formula reads cells that were not copied: its value was pasted.'
      : valued > 1
        ? `${valued.toLocaleString('en-US')} formulas read cells that were not copied: their values were pasted.`
        : ''
  const others =
    leftOut > 0 && WITH_RULES.has(mode) && !options.op ? 'Rules and sparklines that read such cells were left out.' : ''
  const cut = isCut ? CUT_STAYS : ''
  const text = [cut, values, others].filter(Boolean).join(' ')
  if (text) toastOfChange(text, 8000)
}

/** Pastes that make values of formulas. */
const AS_VALUES: ReadonlySet<PasteMode> = new Set(['values', 'valuesNumFmt', 'valuesSrcFmt'])

/** Pastes each of the selected ranges over itself. */
export function pasteOverItself(app: App, mode: PasteMode, options: PasteOptions): void {
  if (!AS_VALUES.has(mode) && !options.op) return
  const { sheet } = app
  const areas = app.sel.ranges.map(range => app.clipRange(range))
  const scope = cellsOf(sheet, areas)
  if (app.refusesCells() || app.refusesHidden() || app.refusesChange(scope)) return
  const write = (): void => {
    const blocks = areas.map(area => readBlock(sheet, area))
    for (const [i, block] of blocks.entries()) {
      pasteInto(block, sheet, areas[i]!, mode, { ...options, unseen: unseenRows(sheet) })
    }
  }
  app.act('Paste', scope, write, () => void app.paste(mode, options))
}
