// Tracked changes: who typed what into which cell, and putting back what was there. A change is only taken back while
// its cell still holds what it left there: later changes stay.
import { addr, isErr } from '../core/index.ts'
import { obstacleTo } from '../edit/obstacles.ts'
import { isKept, parse } from '../parser/index.ts'
import type { CellValue } from '../types.ts'
import { literalValue } from '../workbook/input.ts'
import { inputOf } from '../workbook/input-text.ts'
import type { TrackedChange, TrackRecord } from '../workbook/records.ts'
import type { Sheet } from '../workbook/sheet.ts'
import type { Workbook } from '../workbook/workbook.ts'

const DAY = 24 * 60 * 60 * 1000

export const changesOf = ({ props }: Workbook): readonly TrackedChange[] => props.track?.changes ?? []

/** What a cell holds: its value as text, and the input that gives the same in a cell without a format. */
export interface CellContent {
  text: string | null
  input: string | null
}

function textOf(value: CellValue): string | null {
  if (value === null) return null
  return isErr(value) ? value.code : String(value)
}

export function contentOf(sheet: Sheet, r: number, c: number): CellContent {
  const cell = sheet.getCell(r, c)
  if (!cell) return { text: null, input: null }
  const text = textOf(sheet.getValue(r, c))
  if (cell.formula) return { text, input: cell.input }
  return { text, input: cell.value === null ? null : inputOf(cell.value, undefined) }
}

/** Takes note of what was typed into a cell, unless it is the same as before. */
export function trackEntry(
  record: TrackRecord,
  { sheet, r, c }: { sheet: Sheet; r: number; c: number },
  before: CellContent,
  who: string,
  at: number,
): TrackRecord {
  const now = contentOf(sheet, r, c)
  if (now.input === before.input) return record
  const to = sheet.getCell(r, c) ? (now.text ?? '') : null
  const { text: from, input: fromInput } = before
  const entry: TrackedChange = { sheet: sheet.name, r, c, from, to, fromInput, toInput: now.input, who, at }
  const oldest = record.days === undefined ? -Infinity : at - record.days * DAY
  const kept = record.changes.filter(change => change.at >= oldest)
  return { ...record, changes: [...kept, entry] }
}

/** Writes back what a cell held before a change; false when the cell holds something else now, or is locked. */
function putBack(wb: Workbook, { sheet: name, r, c, isGone, fromInput, toInput }: TrackedChange): boolean {
  const sheet = isGone ? null : wb.getSheet(name)
  if (!sheet || contentOf(sheet, r, c).input !== toInput) return false
  const rects = [{ r1: r, c1: c, r2: r, c2: c }]
  if (obstacleTo(wb, [{ type: 'contents', sheet, rects }]) || isKept(sheet.getCell(r, c)?.f)) return false
  if (!fromInput?.startsWith('=')) {
    wb.setValue(sheet, r, c, fromInput === null ? null : literalValue(fromInput, undefined))
    return true
  }
  try {
    wb.setFormulaAst(sheet, r, c, parse(fromInput))
    return true
  } catch {
    // A formula that only its file could bring, such as one that reads another workbook.
    return false
  }
}

const isSameCell = (a: TrackedChange, b: TrackedChange): boolean =>
  a.sheet === b.sheet && a.r === b.r && a.c === b.c && !a.isGone && !b.isGone

const setChanges = ({ props }: Workbook, changes: TrackedChange[]): void => {
  if (props.track) props.track = { ...props.track, changes }
}

/** Takes a change off the list; its cell stays as it is. */
export function acceptChange(wb: Workbook, i: number): void {
  setChanges(wb, changesOf(wb).toSpliced(i, 1))
}

/** Takes a change off the list and back; false when its cell had to stay as it is. */
export function rejectChange(wb: Workbook, i: number): boolean {
  const change = changesOf(wb)[i]
  if (!change) return false
  const changes = changesOf(wb).toSpliced(i, 1)
  const later = changes.findIndex((other, at) => at >= i && isSameCell(change, other))
  const next = changes[later]
  if (next) {
    // The cell holds what came later: rejecting that brings back what was there before both.
    const { from, fromInput } = change
    changes[later] = { ...next, from, fromInput }
    setChanges(wb, changes)
    return true
  }
  const isBack = putBack(wb, change)
  setChanges(wb, changes)
  return isBack
}

// ---- the list on a sheet ----

const HISTORY = 'History'
const COLUMNS = ['Action Number', 'Date', 'Time', 'Who', 'Change', 'Sheet', 'Range', 'New Value', 'Old Value']

/** The sheet for the list: one from before, or one of its own. Sheets that people made are left alone. */
function historySheet(wb: Workbook): Sheet {
  const before = wb.getSheet(HISTORY)
  const isOwn = before && !before.protection && before.getValue(0, 0) === COLUMNS[0]
  if (!before || (!isOwn && before.usedBounds().r2 >= 0)) {
    return wb.addSheet(before ? wb.uniqueSheetName(HISTORY) : HISTORY)
  }
  for (const { r, c } of [...before.cells.values()]) wb.setValue(before, r, c, null, { recalc: false })
  return before
}

/** Lists the changes on a sheet, with dates and times as people here write them. */
export function listChanges(wb: Workbook): Sheet {
  const rows = changesOf(wb).map(({ sheet, r, c, isGone, from, to, who, at }, i) => {
    const time = new Date(at)
    const place = isGone ? '(deleted)' : addr(r, c)
    const [date, hour] = [time.toLocaleDateString(), time.toLocaleTimeString()]
    return [String(i + 1), date, hour, who, 'Cell Change', sheet, place, to, from]
  })
  return wb.batch(() => {
    const sheet = historySheet(wb)
    for (const [r, row] of [COLUMNS, ...rows].entries()) {
      for (const [c, text] of row.entries()) if (text) wb.setValue(sheet, r, c, text, { recalc: false })
    }
    return sheet
  })
}
