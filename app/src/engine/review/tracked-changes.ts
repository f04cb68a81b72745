// Tracked changes: who typed what into which cell, and putting back what was there. A change is only taken back while
// its cell still holds what it left there: later changes stay.
import { addr, KEY } from '../core/index.ts'
import { hidesFormula } from '../edit/locked.ts'
import { obstacleTo } from '../edit/obstacles.ts'
import { isKept, parse } from '../parser/index.ts'
import { literalValue } from '../workbook/input.ts'
import { type CellContent, contentOfCell, type Overwriting } from '../workbook/overwritten.ts'
import type { TrackedChange, TrackRecord } from '../workbook/records.ts'
import type { Sheet } from '../workbook/sheet.ts'
import { freshSheetName } from '../workbook/sheets.ts'
import type { Workbook } from '../workbook/workbook.ts'

const DAY = 24 * 60 * 60 * 1000

export const changesOf = ({ props }: Workbook): readonly TrackedChange[] => props.track?.changes ?? []

const SECRET = '<hidden formula>'

/** The cell that a changed value is in by now; null when it was deleted. */
export const placeOf = ({ r, c, isGone, now }: TrackedChange): { r: number; c: number } | null =>
  isGone ? null : now === undefined ? { r, c } : now

/** What a change put in the place of what, as people may read it: formulas that protection hides by now stay secret. */
export function textsOf(wb: Workbook, change: TrackedChange): [string | null, string | null] {
  const { from, to } = change
  const place = placeOf(change)
  const sheet = place && wb.getSheet(change.sheet)
  const isSecret = sheet ? hidesFormula(sheet, place.r, place.c) : false
  const shown = (text: string | null): string | null => (isSecret && text?.startsWith('=') ? SECRET : text)
  return [shown(from), shown(to)]
}

export const contentOf = (sheet: Sheet, r: number, c: number): CellContent =>
  contentOfCell(sheet.getCell(r, c), sheet.getValue(r, c))

/** The changes among cells that were written to: those that hold something else now. */
export function changesAmong(list: readonly Overwriting[], who: string, at: number): TrackedChange[] {
  const changes: TrackedChange[] = []
  for (const { sheet, r, c, before, isGone } of list) {
    const now = isGone ? null : contentOf(sheet, r, c)
    if (!isGone && !before.isListed && now?.input === before.input) continue
    // Another formula with the same result is told by what it reads.
    const isSameText = now?.text === before.text && !hidesFormula(sheet, r, c)
    changes.push({
      sheet: sheet.name,
      r,
      c,
      ...(isGone && { isGone }),
      from: isSameText ? before.input : before.text,
      to: (isSameText ? now?.input : now?.text) ?? null,
      fromInput: before.input,
      toInput: now?.input ?? null,
      who,
      at,
    })
  }
  return changes
}

/** The same changes the other way round, the last first: undoing them is a change, too. */
export const undone = (changes: readonly TrackedChange[], who: string, at: number): TrackedChange[] =>
  changes.toReversed().map(change => {
    const { from, to, fromInput, toInput } = change
    return { ...change, from: to, to: from, fromInput: toInput, toInput: fromInput, who, at }
  })

/** The same changes once more. */
export const redone = (changes: readonly TrackedChange[], who: string, at: number): TrackedChange[] =>
  changes.map(change => ({ ...change, who, at }))

/** A record with new changes at its end, and without those that are older than it keeps them. */
export function withChanges(record: TrackRecord, changes: readonly TrackedChange[], at: number): TrackRecord {
  if (changes.length === 0) return record
  const oldest = record.days === undefined ? null : at - record.days * DAY
  const kept = oldest === null ? record.changes : record.changes.filter(change => change.at >= oldest)
  return { ...record, changes: kept.concat(changes) }
}

/** Runs a change of cells that says itself what becomes of the list. */
function untracked<T>(wb: Workbook, change: () => T): T {
  const { overwritten } = wb
  wb.overwritten = null
  try {
    return change()
  } finally {
    wb.overwritten = overwritten
  }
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

const setChanges = ({ props }: Workbook, changes: TrackedChange[]): void => {
  if (props.track) props.track = { ...props.track, changes }
}

/** Takes changes off the list, the one at a place unless more are wanted; their cells stay as they are. */
export function acceptChange(wb: Workbook, i: number, count = 1): void {
  setChanges(wb, changesOf(wb).toSpliced(i, count))
}

/** For each of some changes the next one of the same cell, by their places in the list. */
function laterOnes(changes: readonly TrackedChange[], i: number, count: number): Map<number, number> {
  const wanted = new Map<string, number>()
  const later = new Map<number, number>()
  for (let at = i; at < changes.length; at++) {
    const { sheet, r, c, isGone } = changes[at]!
    if (isGone) continue
    const cell = `${KEY(r, c)} ${sheet}`
    const earlier = wanted.get(cell)
    if (earlier !== undefined) later.set(earlier, at)
    if (at < i + count) wanted.set(cell, at)
    else wanted.delete(cell)
  }
  return later
}

/**
 * The steps, by their times, that brought something away from a cell which is deleted by now, as sorting and moving do.
 * What they brought has no place to go back to, and would be lost. A text that came to more cells than it left was typed
 * or pasted.
 */
function movesOfDeleted(changes: readonly TrackedChange[]): Set<number> {
  const left = new Set<string>()
  const added = new Map<string, number>()
  const count = (key: string, by: 1 | -1): unknown => added.set(key, (added.get(key) ?? 0) + by)
  for (const { at, isGone, fromInput, toInput } of changes) {
    if (isGone && fromInput !== null) left.add(`${at} ${fromInput}`)
    count(`${at} ${fromInput}`, -1)
    count(`${at} ${toInput}`, 1)
  }
  const isMoved = (key: string): boolean => left.has(key) && added.get(key)! <= 0
  const moves = changes.filter(({ at, isGone, toInput }) => !isGone && isMoved(`${at} ${toInput}`))
  return new Set(moves.map(({ at }) => at))
}

/**
 * Takes changes off the list and back, the one at a place unless more are wanted. Returns how many cells had to stay as
 * they are.
 */
export function rejectChange(wb: Workbook, i: number, count = 1): number {
  const all = changesOf(wb)
  const wanted = all.slice(i, i + count)
  const moves = movesOfDeleted(all)
  const staying = new Set(wanted.map(({ at }) => at).filter(at => moves.has(at)))
  const isFree = ({ at }: TrackedChange): boolean => !staying.has(at)
  const changes = all.filter(isFree)
  let stayed = all.length - changes.length
  const first = all.slice(0, i).filter(isFree).length
  const end = first + wanted.filter(isFree).length
  const later = laterOnes(changes, first, end - first)
  const reject = (): void => {
    for (let at = first; at < end; at++) {
      const change = changes[at]!
      const next = later.get(at)
      if (next === undefined) {
        if (!putBack(wb, change)) stayed++
        continue
      }
      // The cell holds what came later: rejecting that brings back what was there before both, unless one between them
      // was accepted.
      const { from, fromInput, toInput } = change
      if (changes[next]!.fromInput === toInput) changes[next] = { ...changes[next]!, from, fromInput }
      else stayed++
    }
  }
  untracked(wb, () => wb.batch(reject))
  setChanges(wb, changes.toSpliced(first, end - first))
  return stayed
}

type Place = { r: number; c: number } | null | undefined
const isSamePlace = (a: Place, b: Place): boolean => Boolean(a && b && a.r === b.r && a.c === b.c)

/**
 * Rejects the change at a place alone: the old value is put back where the new one went with its record. Returns how
 * many cells had to stay as they are.
 */
export function rejectAlone(wb: Workbook, i: number): number {
  const changes = [...changesOf(wb)]
  const change = changes[i]!
  const { sheet, now, from, fromInput, toInput } = change
  if (now === undefined || change.isGone) return rejectChange(wb, i)
  const next = laterOnes(changes, i, 1).get(i) ?? -1
  const later = changes[next]?.fromInput === toInput ? changes[next] : undefined
  // Something else took its place: rejecting that brings back what was there before both.
  const isReplaced = later !== undefined && (now === null || isSamePlace(now, later.now))
  const isBack = isReplaced || (now !== null && untracked(wb, () => wb.batch(() => putBack(wb, { ...change, ...now }))))
  if (isBack && later) {
    const there = isReplaced && now && later.now ? { now: { ...later.now, fromInput: now.fromInput } } : {}
    changes[next] = { ...later, from, fromInput, ...there }
  }
  if (isBack && !isReplaced && now) {
    // It is the old value that came there then, for who rejects that, too.
    const brought = changes.findLastIndex(
      (one, at) => at > i && one.sheet === sheet && isSamePlace(one, now) && one.toInput === now.toInput,
    )
    if (brought >= 0) changes[brought] = { ...changes[brought]!, to: from, toInput: now.fromInput }
  }
  setChanges(wb, changes.toSpliced(i, 1))
  return isBack ? 0 : 1
}

// ---- the list on a sheet ----

const HISTORY = 'History'
const COLUMNS = ['Action Number', 'Date', 'Time', 'Who', 'Change', 'Sheet', 'Range', 'New Value', 'Old Value']

/** The sheet for the list: one from before, or one of its own. Sheets that people made are left alone. */
function historySheet(wb: Workbook): Sheet {
  const before = wb.getSheet(HISTORY)
  const isOwn = before && !before.protection && before.getValue(0, 0) === COLUMNS[0]
  if (!before || (!isOwn && before.usedBounds().r2 >= 0)) {
    return wb.addSheet(freshSheetName(wb, HISTORY))
  }
  for (const { r, c } of [...before.cells.values()]) wb.setValue(before, r, c, null, { recalc: false })
  return before
}

/** Lists the changes on a sheet, with dates and times as people here write them. */
export function listChanges(wb: Workbook): Sheet {
  const rows = changesOf(wb).map((change, i) => {
    const { sheet, who, at } = change
    const [from, to] = textsOf(wb, change)
    const cell = placeOf(change)
    const time = new Date(at)
    const place = cell ? addr(cell.r, cell.c) : '(deleted)'
    const [date, hour] = [time.toLocaleDateString(), time.toLocaleTimeString()]
    return [String(i + 1), date, hour, who, 'Cell Change', sheet, place, to, from]
  })
  const write = (): Sheet => {
    const sheet = historySheet(wb)
    for (const [r, row] of [COLUMNS, ...rows].entries()) {
      for (const [c, text] of row.entries()) if (text) wb.setValue(sheet, r, c, text, { recalc: false })
    }
    return sheet
  }
  return untracked(wb, () => wb.batch(write))
}
