// What was recorded so far, as the lines of a macro. Every entry knows which cells were selected when
// its command began. Selecting is written only here, where a command needs it: an entry whose command
// was undone leaves nothing behind.
import { addr, isWholeCol, isWholeRow } from '../../../../engine/core/index.ts'
import type { Rect } from '../../../../engine/types.ts'
import { type CellPos, copySelection, type Selection } from '../../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../../engine/workbook/sheet.ts'
import type { UndoStep } from '../../../window/undo/index.ts'
import { addressesOf, colsText, relativeRange, rowsText, textLiteral } from './writing.ts'

/** What is selected on a sheet that shows. The sheet has the name that it had then. */
export interface Place {
  readonly uid: number
  readonly sheet: string
  readonly ranges: readonly Readonly<Rect>[]
  readonly active: Readonly<CellPos>
  /** How a macro finds it from another place, where it isn't the same cells every time. */
  readonly way?: Way
  /** It was selected before the recording: the macro takes what is selected when it begins. */
  readonly isGiven?: true
}
export interface Way {
  readonly from: Place
  /** The lines that lead there; null where it is too many cells away. */
  readonly lines: readonly string[] | null
  /** The data end there: it is another row, or another column, each time. */
  readonly end?: 'row' | 'column'
}

export interface Entry {
  /** The step that takes the lines back when it is undone. */
  readonly step: UndoStep | null
  /** What is selected when the lines run. */
  readonly at: Place
  readonly lines: readonly string[]
  /** What is selected afterwards, when the lines change that; null when that is unknown. */
  after?: Place | null
  /** References are counted from the active cell. */
  readonly relative: boolean
  /** Only the sheet matters: someone went there. */
  readonly isArrival?: boolean
  /** Grouped sheets that get the same, except for the active one. */
  readonly others?: readonly Place[]
  /** The sheet that the lines add. It has another name the next time. */
  readonly added?: Place
  isUndone?: boolean
}

export const placeOf = (sheet: Sheet, selection: Selection): Place => {
  const { ranges, active } = copySelection(selection)
  return { uid: sheet.uid, sheet: sheet.name, ranges, active }
}

const sameRanges = (a: Place, b: Place): boolean =>
  a.uid === b.uid &&
  a.ranges.length === b.ranges.length &&
  a.ranges.every((own, i) => {
    const { r1, c1, r2, c2 } = b.ranges[i]!
    return own.r1 === r1 && own.c1 === c1 && own.r2 === r2 && own.c2 === c2
  })
const sameActive = (a: Place, b: Place): boolean => a.active.r === b.active.r && a.active.c === b.active.c
export const samePlace = (a: Place, b: Place): boolean => sameRanges(a, b) && sameActive(a, b)

/** The place from which the way to another one begins. */
function startOf(place: Place): Place {
  let start = place
  while (start.way) start = start.way.from
  return start
}
/** The last row or column of the data below or beside which a place was found; null for other places. */
export function endOf(place: Place, end: 'row' | 'column'): number | null {
  for (let at = place; at.way; at = at.way.from) {
    if (at.way.end === end) return Math.max(...at.ranges.map(({ r2, c2 }) => (end === 'row' ? r2 : c2)))
  }
  return null
}
/** Whether a place is the same cells every time. */
export const isFixed = (place: Place): boolean => !place.way && !place.isGiven

export const sheetNamed = (name: string): string => `Sheets(${textLiteral(name)})`

/**
 * The same lines for another sheet: what they do to the selected cells happens there. `cells` names those, without it
 * they are where they are on the active sheet.
 */
export const onSheet = (lines: readonly string[], sheet: string, cells?: string): string[] =>
  lines.map(line =>
    line.replace(/^(With )?(Selection|ActiveCell)\b/, (_, start = '', selected) => {
      return `${start}${sheetNamed(sheet)}.Range(${cells === undefined ? `${selected}.Address` : `"${cells}"`})`
    }),
  )

// ---- selecting ----

/** Whether the active cell is the first one that is selected. */
export const isCorner = ({ ranges: [first], active }: Place): boolean => first?.r1 === active.r && first.c1 === active.c

/** The line that makes another cell than the first one active. */
const activating = (place: Place): string[] =>
  isCorner(place) ? [] : [`Range("${addr(place.active.r, place.active.c)}").Activate`]

function absoluteSelection(place: Place): string[] {
  const { ranges } = place
  const rows = ranges.every(isWholeRow)
  const cols = ranges.every(isWholeCol)
  if (rows && cols) return ['Cells.Select', ...activating(place)]
  if (rows) return [`Rows("${ranges.map(({ r1, r2 }) => rowsText(r1, r2)).join(',')}").Select`, ...activating(place)]
  if (cols) return [`Columns("${ranges.map(({ c1, c2 }) => colsText(c1, c2)).join(',')}").Select`, ...activating(place)]
  return [`Range("${addressesOf(ranges)}").Select`, ...activating(place)]
}

function relativeSelection(to: Place, from: Readonly<CellPos>): string[] {
  const { ranges, active } = to
  const [first] = ranges
  if (!first) return []
  if (isWholeRow(first) && isWholeCol(first)) return ['Cells.Select', ...activating(to)]
  const isInOrder =
    isWholeRow(first) || isWholeCol(first) || !ranges.some(({ r1, c1 }) => r1 < first.r1 || c1 < first.c1)
  if (!isInOrder) return absoluteSelection(to)
  const select = `${linesFrom(first, from) ?? relativeRange(ranges, from)}.Select`
  return isCorner(to)
    ? [select]
    : [select, `ActiveCell.Offset(${active.r - first.r1}, ${active.c - first.c1}).Activate`]
}
/** Whole rows or columns, counted from the active cell; null for other cells. */
function linesFrom(first: Readonly<Rect>, from: Readonly<CellPos>): string | null {
  const [dr, dc] = [first.r1 - from.r, first.c1 - from.c]
  if (isWholeRow(first)) {
    if (dr >= 0) return `ActiveCell.Rows("${rowsText(dr, first.r2 - from.r)}").EntireRow`
    return `ActiveCell.Offset(${dr}, 0).Resize(${first.r2 - first.r1 + 1}).EntireRow`
  }
  if (!isWholeCol(first)) return null
  if (dc >= 0) return `ActiveCell.Columns("${colsText(dc, first.c2 - from.c)}").EntireColumn`
  return `ActiveCell.Offset(0, ${dc}).Resize(, ${first.c2 - first.c1 + 1}).EntireColumn`
}

/** The lines for a selection that was made larger or smaller at its end; null for any other. */
function resizing(from: Place, to: Place): string[] | null {
  const [before, ...others] = from.ranges
  const [after, ...more] = to.ranges
  if (!before || !after || others.length > 0 || more.length > 0 || !isCorner(from) || !isCorner(to)) return null
  const isLarger = before.r2 > before.r1 || before.c2 > before.c1
  if (!isLarger || before.r1 !== after.r1 || before.c1 !== after.c1 || isWholeRow(after) || isWholeCol(after))
    return null
  const count = (lines: string, by: number): string =>
    `Selection.${lines}.Count${by === 0 ? '' : by > 0 ? ` + ${by}` : ` - ${-by}`}`
  return [`Selection.Resize(${count('Rows', after.r2 - before.r2)}, ${count('Columns', after.c2 - before.c2)}).Select`]
}

/** The lines that lead from one selection to another on the same sheet; from null, whatever was selected before. */
function selecting(from: Place | null, to: Place, relative: boolean): string[] {
  if (from && samePlace(from, to)) return []
  if (relative && from) {
    if (!sameRanges(from, to)) return relativeSelection(to, from.active)
    return [`ActiveCell.Offset(${to.active.r - from.active.r}, ${to.active.c - from.active.c}).Activate`]
  }
  const lines = absoluteSelection(to)
  return from && sameRanges(from, to) && !isCorner(to) ? lines.slice(-1) : lines
}

// ---- the lines ----

/** A sheet that the macro added, at the line behind which it is the active one. */
interface Added {
  readonly uid: number
  readonly name: string
  readonly variable: string
  readonly line: number
  isUsed: boolean
}

class Writer {
  readonly lines: string[] = []
  private readonly added = new Map<number, Added>()
  private uid: number
  private place: Place | null
  /** What the macro left selected on the sheets that it went away from. */
  private readonly left = new Map<number, Place | null>()
  /** The macro has said which sheet it means, or need not: it can be another one each time. */
  private hasSheet: boolean

  constructor(start: Place, namesSheet: boolean) {
    this.uid = start.uid
    this.place = start
    this.hasSheet = !namesSheet
  }

  add(entry: Entry): void {
    const { at, lines, after, relative, others = [], added } = entry
    if (relative) this.goTo(at, relative, false)
    for (const other of others) {
      if (relative) this.write(onSheet(lines, other.sheet))
      else {
        this.goTo(other, relative, false)
        this.write(lines)
      }
    }
    this.goTo(at, relative, entry.isArrival === true)
    this.write(lines)
    if (added) {
      const variable = `newSheet${this.added.size || ''}`
      this.added.set(added.uid, { uid: added.uid, name: added.sheet, variable, line: this.lines.length, isUsed: false })
    }
    if (after === undefined) return
    this.hasSheet ||= after?.uid !== at.uid
    this.place = after
    this.uid = after?.uid ?? -1
  }

  private goTo(to: Place, relative: boolean, isArrival: boolean): void {
    const start = startOf(to)
    const namesSheet = !this.hasSheet && !relative && isFixed(start)
    if (this.uid !== to.uid || namesSheet) {
      if (this.uid !== to.uid) this.left.set(this.uid, this.place)
      this.write([`${sheetNamed(to.sheet)}.Select`])
      const left = this.left.get(to.uid)
      this.uid = to.uid
      this.hasSheet = true
      // It goes on from cells that the data decided. Those counted from the active one need no more: wherever it is.
      this.place = left && !isFixed(left) ? left : relative ? start : null
    }
    if (!isArrival) this.leadTo(to, relative)
  }

  private isHere(place: Place): boolean {
    const here = this.place
    return here === place || (here !== null && isFixed(here) && isFixed(place) && samePlace(here, place))
  }
  /** Selects a place, on the way that leads there. */
  private leadTo(to: Place, relative: boolean): void {
    const steps: Place[] = []
    let start = to
    for (; start.way && !this.isHere(start); start = start.way.from) steps.unshift(start)
    // What was selected before the recording is other cells each time: chosen cells are named, also when they are the
    // same.
    const known = relative || (this.place && isFixed(this.place)) ? this.place : null
    if (!this.isHere(start)) this.lines.push(...selecting(known, start, relative))
    let from = start
    for (const [i, step] of steps.entries()) {
      const lines = step.way!.lines
      // Steps that are counted from each other are one.
      if (!lines && steps[i + 1]?.way?.lines === null) continue
      this.lines.push(...(lines ?? resizing(from, step) ?? selecting(from, step, true)))
      from = step
    }
    this.place = to
  }

  /** Sheets that the macro added itself are called by what they are: their names are others the next time. */
  private write(lines: readonly string[]): void {
    for (let line of lines) {
      for (const sheet of this.added.values()) {
        const name = sheetNamed(sheet.name)
        if (!line.includes(name)) continue
        if (sheet.uid !== this.uid) sheet.isUsed = true
        line = line.replaceAll(name, sheet.uid === this.uid ? 'ActiveSheet' : sheet.variable)
      }
      this.lines.push(line)
    }
  }

  /** All lines, with those that keep hold of added sheets. */
  get all(): string[] {
    const used = [...this.added.values()].filter(({ isUsed }) => isUsed)
    if (used.length === 0) return this.lines
    const lines = [...this.lines]
    for (const { variable, line } of used.toReversed()) lines.splice(line, 0, `Set ${variable} = ActiveSheet`)
    return [...used.map(({ variable }) => `Dim ${variable} As Worksheet`), ...lines]
  }
}

/** The lines of a growing list of entries: each is written once. */
export class Script {
  private readonly start: Place
  private readonly isForAll: boolean
  private writer: Writer
  private written = 0
  private namesSheet = false

  /** A macro for all workbooks names no sheet before someone goes there. */
  constructor(start: Place, isForAll: boolean) {
    this.start = start
    this.isForAll = isForAll
    this.writer = new Writer(start, false)
  }
  /** Call it after entries went, or changed. */
  restart(): void {
    this.writer = new Writer(this.start, this.namesSheet)
    this.written = 0
  }
  /**
   * The lines of a macro that does what the entries say, beginning at the first selection. One that works on a single
   * sheet is for any sheet, such as next week's, unless its tab was clicked. One that goes to others comes back first.
   */
  linesOf(entries: readonly Entry[]): string[] {
    const namesSheet =
      !this.isForAll &&
      entries.some(({ isUndone, isArrival, at }) => !isUndone && (isArrival || at.uid !== this.start.uid))
    if (namesSheet !== this.namesSheet) {
      this.namesSheet = namesSheet
      this.restart()
    }
    for (const entry of entries.slice(this.written)) if (!entry.isUndone) this.writer.add(entry)
    this.written = entries.length
    return this.writer.all
  }
}
