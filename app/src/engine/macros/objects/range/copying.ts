// Copying, cutting and pasting cells, and filling others from them.
import { isWholeCol, isWholeRow, MAX_COLS, MAX_ROWS } from '../../../core/index.ts'
import { areaAt, areaOf, contains, rectAround, sameRect } from '../../../core/rects.ts'
import {
  type Block,
  closeUp,
  keepsEntries,
  type PasteMode,
  type PasteOptions,
  type Picked,
  pasteInto,
  pickedOf,
  putLines,
  readBlock,
  readLines,
  shownIn,
  shownParts,
  sizeOf,
  tableInWay,
} from '../../../edit/blocks/index.ts'
import { seriesLines, writeSeries } from '../../../edit/fill/progression.ts'
import { fillRange } from '../../../edit/fill/write.ts'
import { continuingRules } from '../../../edit/lists/continued-rules.ts'
import { writeBetween } from '../../../edit/lists/passed-over.ts'
import { copiedInto, moveRecords, planRecords, type Writing } from '../../../edit/lists/written-records.ts'
import { calculateAmongOthers } from '../../../edit/readers/strayed.ts'
import type { WriteRecords } from '../../../edit/tables/growing.ts'
import { tableAt } from '../../../tables/index.ts'
import type { Rect } from '../../../types.ts'
import { RowSet } from '../../../workbook/row-set.ts'
import type { CellPos } from '../../../workbook/selection.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import { areaPassing, ShownRows } from '../../../workbook/shown.ts'
import { cellFollowers, followers } from '../../../workbook/structure.ts'
import type { Workbook } from '../../../workbook/workbook.ts'
import type { MacroArgs, MacroResult, Runtime } from '../../language/index.ts'
import { clipToUsed } from '../cells.ts'
import { arg, bool, err1004, type Member, type Members, members, num, refusing } from '../model-object.ts'
import type { ExcelOM, MacroClip } from '../root.ts'
import { XRange } from './range.ts'

// ---- what is copied ----

const NOT_TOGETHER = "This action won't work on multiple selections."

/**
 * The used parts of what a range copies, without rows that a filter hides, row by row. Several areas are copied as one
 * where they have the same columns or the same rows.
 */
function copiedAreas({ sheet, areas }: XRange): Rect[] {
  const used = areas.map(area => clipToUsed(sheet, area))
  const first = used[0]!
  const haveSameCols = used.every(({ c1, c2 }) => c1 === first.c1 && c2 === first.c2)
  const haveSameRows = used.every(({ r1, r2 }) => r1 === first.r1 && r2 === first.r2)
  if (!haveSameCols && !haveSameRows) throw err1004(NOT_TOGETHER)
  const shown = used.flatMap(area => shownParts(sheet.filteredRows, area))
  return (shown.length > 0 ? shown : used).sort((a, b) => a.r1 - b.r1 || a.c1 - b.c1)
}

/** Rows and columns that some areas take together. */
export function sizeTogether(areas: readonly Readonly<Rect>[], transposed: boolean): { rows: number; cols: number } {
  const first = areas[0]!
  let [rows, cols] = [0, 0]
  for (const area of areas) {
    const size = sizeOf(area, false)
    if (area.c1 === first.c1) rows += size.rows
    if (area.r1 === first.r1) cols += size.cols
  }
  return transposed ? { rows: cols, cols: rows } : { rows, cols }
}

const NOTHING = new RowSet()

/** Pastes the blocks of some areas once, joined to one as the areas are. */
export function pasteJoined(
  blocks: readonly Block[],
  sheet: Sheet,
  { r, c }: CellPos,
  mode: PasteMode,
  options: PasteOptions = {},
): void {
  const transposed = options.transpose === true
  const unseen = options.passed ?? NOTHING
  const shown = new ShownRows(unseen, r)
  let [down, across] = [0, 0]
  for (const [i, { rect }] of blocks.entries()) {
    const { rows, cols } = sizeOf(rect, transposed)
    const at = transposed ? { r: shown.at(across), c: c + down } : { r: shown.at(down), c: c + across }
    pasteInto(blocks[i]!, sheet, areaPassing(unseen, at, rows, cols), mode, options)
    const size = sizeOf(rect, false)
    if (blocks[i + 1]?.rect.r1 === rect.r1) across += size.cols
    else [down, across] = [down + size.rows, 0]
  }
}

/** What stands in one of some areas. Formulas of several are copied as values, since what they read stays behind. */
function blockAmong(sheet: Sheet, area: Rect, areas: number): Block {
  const block = readBlock(sheet, area)
  return areas === 1 ? block : closeUp(block, pickedOf([area])!.picked)
}

/** The rows that show, where areas are what a filter leaves of a rectangle; null for others. */
function pickedAmong(sheet: Sheet, rect: Rect, areas: readonly Readonly<Rect>[]): Picked | null {
  const isFiltered = areas.every(({ c1, c2 }) => c1 === rect.c1 && c2 === rect.c2)
  const picked = isFiltered ? shownIn(sheet, rect, sheet.filteredRows) : null
  return picked?.rows.length === sizeTogether(areas, false).rows ? picked : null
}

/**
 * Pastes areas into a rectangle, as often as they fit there together, and gives the cells that they took. A table takes
 * in records as it does when a person pastes them.
 */
function pasteAreas(
  { sheet: from, areas, whole }: Omit<MacroClip, 'cut'>,
  { om, sheet }: XRange,
  target: Readonly<Rect>,
  mode: PasteMode,
  options: PasteOptions,
): Rect {
  const rect = whole ? clipToUsed(from, whole) : rectAround(areas)
  const picked = pickedAmong(from, rect, areas)
  const blocks = picked
    ? [copiedInto(readBlock(from, rect), picked, sheet, target)]
    : areas.map(area => blockAmong(from, area, areas.length))
  const { rows, cols } = sizeTogether(areas, options.transpose === true)
  const write = (place: Rect): Rect => {
    if (blocks.length === 1) {
      pasteInto(blocks[0]!, sheet, place, mode, options)
      if (picked && mode === 'all' && areaOf(place) === rows * cols) calculateAmongOthers(sheet, place, blocks[0]!)
    } else {
      const shown = new ShownRows(options.passed ?? NOTHING, place.r1)
      for (let i = 0; shown.at(i) <= place.r2; i += rows) {
        for (let c = place.c1; c <= place.c2; c += cols)
          pasteJoined(blocks, sheet, { r: shown.at(i), c }, mode, options)
      }
    }
    return place
  }
  const isTable = blocks.some(({ tables }) => tables.length > 0) && !tableAt(sheet, target.r1, target.c1)
  const isInPlace = from === sheet && sameRect(rect, target)
  if (isTable || isInPlace || options.op || keepsEntries(mode)) return write({ ...target })
  const writing = {
    from: { sheet: from, rect, isCopied: true },
    areCols: isWholeCol(target),
    isTransposed: options.transpose === true,
  }
  return writeRecords(om, sheet, target, writing, write)
}

/** Writes records as a person's commands do: tables take them in, and the records around them go on from them. */
function writeRecords(
  { env }: ExcelOM,
  sheet: Sheet,
  area: Readonly<Rect>,
  writing: Writing,
  write: WriteRecords<Rect>,
): Rect {
  const { run } = planRecords(sheet, { ...area }, writing, env.tableHabits())
  const goingOn: WriteRecords<Rect> = (place, moved) => continuingRules(sheet, place, () => write(place, moved))
  return refusing(() => sheet.wb.later(() => run(goingOn)))
}

/**
 * Where a block lands: once at the first cell, or again and again where the range is a multiple
 * of it. It passes over some rows.
 */
function targetOf({ first }: XRange, rows: number, cols: number, passed = NOTHING): Rect {
  const have = sizeOf(first, false)
  const { r1: r, c1: c } = first
  const haveRows = new ShownRows(passed, r).count(r, first.r2)
  const down = !isWholeCol(first) && haveRows > 0 && haveRows % rows === 0 ? haveRows : rows
  const across = !isWholeRow(first) && have.cols % cols === 0 ? have.cols : cols
  const area = areaPassing(passed, { r, c }, down, across)
  return { ...area, r2: Math.min(MAX_ROWS - 1, area.r2), c2: Math.min(MAX_COLS - 1, area.c2) }
}

/** A range over what was pasted, whose change is told. */
const pastedRange = (target: XRange, area: Rect): XRange => target.sub([area])

/** Whether an area is made of whole rows or columns that have room from a cell on. */
const fitsWhole = (area: Readonly<Rect>, { r, c }: CellPos): boolean =>
  (isWholeRow(area) && c === 0) || (isWholeCol(area) && r === 0)

/** Makes a change as on sheets without protection, where that is only against people. */
function freely<T>(sheets: readonly Sheet[], change: () => T): T {
  const lifted = sheets.filter(({ protection }) => protection?.userInterfaceOnly === true)
  const before = lifted.map(({ protection }) => protection)
  for (const sheet of lifted) sheet.protection = null
  try {
    return change()
  } finally {
    for (const [i, sheet] of lifted.entries()) sheet.protection = before[i]!
  }
}

const OVERLAPS = 'The cells would come to lie on each other, because some rows are hidden.'
const TORN = 'The cells would be torn apart by what moves down for them.'

/** Moves cells, except for rows that a filter hides. */
function cutTo(from: Sheet, used: Readonly<Rect>, whole: Readonly<Rect> | null, range: XRange): Rect {
  const { om, sheet, first } = range
  const at = { r: first.r1, c: first.c1 }
  const area = whole && fitsWhole(whole, at) ? whole : used
  if (tableInWay(from, area, sheet, at))
    throw err1004("Cells can't be moved where their table would lie on another one.")
  const areCols = isWholeCol(area)
  const picked = areCols ? null : shownIn(from, used, from.filteredRows)
  const { rows, cols } = sizeOf(area, false)
  const move: WriteRecords<Rect> = (place, now) => {
    const rect = from === sheet ? now(area) : area
    if (!rect) throw err1004(TORN)
    const shown = picked ? new ShownRows(NOTHING, place.r1) : undefined
    if (!moveRecords({ sheet: from, rect, rows: picked?.rows ?? null }, sheet, place, shown)) throw err1004(OVERLAPS)
    return place
  }
  const target = areaAt(at, picked?.rows.length ?? rows, cols)
  const writing = { from: { sheet: from, rect: area }, areCols }
  const { r1: r, c1: c } = freely([from, sheet], () => writeRecords(om, sheet, target, writing, move))
  om.nameColumns(from, used)
  if (from !== sheet) om.env.changed(from, used)
  const size = sizeOf(used, false)
  return areaAt({ r, c }, picked?.rows.length ?? size.rows, size.cols)
}

/** What copied last from each workbook. */
const copiers = new WeakMap<Workbook, ExcelOM>()

/** Whole rows stay whole when columns come or go, and whole columns likewise. */
const stayingWhole = (before: Readonly<Rect>, now: Rect | null): Rect | null =>
  now && {
    ...now,
    ...(isWholeRow(before) && { c1: 0, c2: MAX_COLS - 1 }),
    ...(isWholeCol(before) && { r1: 0, r2: MAX_ROWS - 1 }),
  }

/** Has copied cells be found where they are now; what was taken apart is copied no longer. */
function followCopied(sheet: Sheet, now: (rect: Rect) => Rect | null): void {
  const om = copiers.get(sheet.wb)
  if (om?.clip?.sheet !== sheet) return
  const { clip } = om
  const areas = clip.areas.flatMap(area => now(area) ?? [])
  const isWhole =
    areas.length === clip.areas.length && areas.every((area, i) => areaOf(area) === areaOf(clip.areas[i]!))
  om.clip = isWhole ? { ...clip, areas, whole: clip.whole && stayingWhole(clip.whole, now(clip.whole)) } : null
}
followers.push(shift => followCopied(shift.sheet, rect => shift.rect(rect)))
cellFollowers.push(followCopied)

const copyOrCut = (cut: boolean): Member<XRange> => ({
  call(range, args) {
    const { om, sheet } = range
    const destination = arg(args, 0, 'destination')
    if (cut && range.areas.length > 1) throw err1004(NOT_TOGETHER)
    om.fresh()
    const areas = cut ? [clipToUsed(sheet, range.first)] : copiedAreas(range)
    if (destination instanceof XRange) {
      if (cut) return pastedRange(destination, cutTo(sheet, areas[0]!, range.first, destination)).wrote()
      const { rows, cols } = sizeTogether(areas, false)
      const whole = areas.length === 1 ? range.first : null
      const place = pasteAreas({ sheet, areas, whole }, destination, targetOf(destination, rows, cols), 'all', {})
      if (whole) copyLines(range, destination)
      return pastedRange(destination, place).wrote()
    }
    om.clip = { sheet, areas, whole: areas.length === 1 ? range.first : null, cut }
    copiers.set(sheet.wb, om)
    om.insertsCopy = true
    om.env.copied(sheet, areas[0]!, cut)
    return undefined
  },
})

/** Whole rows and columns bring their sizes, groups and formats. */
function copyLines({ sheet, first }: Pick<XRange, 'sheet' | 'first'>, target: XRange): void {
  const at = { r: target.first.r1, c: target.first.c1 }
  if (!fitsWhole(first, at)) return
  const { rows, cols } = sizeOf(first, false)
  putLines(readLines(sheet, first), target.sheet, areaAt(at, rows, cols))
}

// ---- pasting ----

/** What a macro copied, else what the person did before. */
function pasteSource({ om }: XRange): MacroClip {
  if (om.clip) return om.clip
  const copied = om.env.pasteSource()
  if (!copied) throw err1004('There is nothing to paste. Copy cells first (Range.Copy).')
  const { sheet, areas, cut } = copied
  return { sheet, areas, whole: areas.length === 1 ? areas[0]! : null, cut }
}

/** Pastes what was copied into a range, and selects it there. */
export function paste(range: XRange, mode: PasteMode = 'all', options: PasteOptions = {}): MacroResult {
  const { om, sheet } = range
  const { sheet: from, areas, whole, cut } = pasteSource(range)
  om.fresh()
  let area: Rect
  if (cut && mode === 'all') {
    area = cutTo(from, areas[0]!, whole, range)
    om.clip = null
    om.env.clearClip()
  } else {
    const { rows, cols } = sizeTogether(areas, options.transpose === true)
    const { r1, r2 } = range.first
    const unseen = r2 > r1 ? sheet.filteredRows : NOTHING
    // What was copied from some records goes into as many that show; else hidden ones keep what they hold.
    const shown = new ShownRows(unseen, r1).count(r1, r2)
    const passed = isWholeCol(range.first) || (shown > 0 && shown % rows === 0) ? unseen : undefined
    const place = targetOf(range, rows, cols, passed)
    area = pasteAreas({ sheet: from, areas, whole }, range, place, mode, {
      ...options,
      ...(passed ? { passed } : { unseen }),
    })
    if (mode === 'all' && whole) copyLines({ sheet: from, first: whole }, range)
  }
  if (om.activeSheet === sheet) om.env.setSel(sheet, [area], { r: area.r1, c: area.c1 })
  const events = pastedRange(range, area).wrote()
  om.insertsCopy = om.clip !== null
  return events
}

const MODES: ReadonlyMap<number, PasteMode> = new Map([
  [-4163, 'values'],
  [-4122, 'formats'],
  [-4123, 'formulas'],
  [8, 'colWidths'],
  [12, 'valuesNumFmt'],
  [11, 'formulasNumFmt'],
  [7, 'noBorders'],
  [-4144, 'notes'],
  [6, 'validation'],
])
const OPERATIONS: ReadonlyMap<number, NonNullable<PasteOptions['op']>> = new Map([
  [2, 'add'],
  [3, 'sub'],
  [4, 'mul'],
  [5, 'div'],
])

export function pasteSpecial(range: XRange, args: MacroArgs, rt: Runtime): MacroResult {
  const kind = arg(args, 0, 'paste')
  const op = OPERATIONS.get(num(arg(args, 1, 'operation') ?? 0, rt))
  return paste(range, MODES.get(num(kind ?? 0, rt)) ?? 'all', {
    ...(op && { op }),
    skipBlanks: bool(arg(args, 2, 'skipblanks') ?? false, rt),
    transpose: bool(arg(args, 3, 'transpose') ?? false, rt),
  })
}

// ---- filling ----

const DATE_UNITS: ReadonlyMap<number, 'day' | 'weekday' | 'month' | 'year'> = new Map([
  [5, 'day'],
  [6, 'weekday'],
  [7, 'month'],
  [8, 'year'],
])

function autoFill(range: XRange, args: MacroArgs, rt: Runtime): MacroResult {
  const { om, sheet, first } = range
  const destination = arg(args, 0, 'destination')
  if (!(destination instanceof XRange) || destination.sheet !== sheet) {
    throw err1004('AutoFill method of Range class failed')
  }
  const source = clipToUsed(sheet, first)
  const target = clipToUsed(sheet, destination.first)
  const isAlong =
    (source.c1 === target.c1 && source.c2 === target.c2) || (source.r1 === target.r1 && source.r2 === target.r2)
  if (!isAlong || !contains(target, source)) throw err1004('AutoFill method of Range class failed')
  om.fresh()
  const type = num(arg(args, 1, 'type') ?? 0, rt)
  const unit = DATE_UNITS.get(type)
  const rows = source.c1 !== target.c1 || source.c2 !== target.c2
  if (type === 3 || type === 4) {
    pasteInto(readBlock(sheet, source), sheet, target, type === 3 ? 'formats' : 'values')
  } else if (unit || type === 10) {
    const options = {
      rows,
      type: unit ? ('date' as const) : ('growth' as const),
      step: growthStep(range, rows, type),
      stop: '',
    }
    writeSeries(sheet, seriesLines(sheet, target, { ...options, ...(unit && { unit }) }), rows)
  } else {
    const options = { ctrl: type === 2, mode: type === 1 ? ('copy' as const) : ('series' as const) }
    writeBetween(sheet, target, () => fillRange(sheet, source, target, options))
  }
  return destination.entered()
}

/** What a growth series is multiplied by: the ratio of the first two values. */
function growthStep({ sheet, first: { r1, c1 } }: XRange, rows: boolean, type: number): string {
  const a = sheet.getValue(r1, c1)
  const b = sheet.getValue(rows ? r1 : r1 + 1, rows ? c1 + 1 : c1)
  return type === 10 && typeof a === 'number' && typeof b === 'number' && a !== 0 && b !== 0 ? String(b / a) : '1'
}

export const COPYING: Members<XRange> = members<XRange>({
  copy: copyOrCut(false),
  cut: copyOrCut(true),
  pastespecial: { call: pasteSpecial },
  autofill: { call: autoFill },
})
