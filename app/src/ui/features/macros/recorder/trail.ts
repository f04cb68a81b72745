// How the user of a recording gets from cell to cell. Cells that were clicked or named stay what they are.
// Where the data decided, as with Ctrl and an arrow key, the macro asks the data again, and goes on from
// there: next week's list is longer.
import { addr } from '../../../../engine/core/index.ts'
import { sameRect } from '../../../../engine/core/rects.ts'
import type { Rect } from '../../../../engine/types.ts'
import { currentRegion, filledEdge } from '../../../../engine/workbook/region.ts'
import type { Sheet } from '../../../../engine/workbook/sheet.ts'
import { nextShownRow, previousShownRow } from '../../../../engine/workbook/shown.ts'
import type { App } from '../../../app.ts'
import { isCorner, isFixed, type Place, placeOf, samePlace } from './script.ts'

/** The operations by which people select cells. */
export const SELECTING = [
  'jumpEdge',
  'jumpLast',
  'moveActive',
  'selectAll',
  'selectCell',
  'selectCols',
  'selectFirst',
  'selectRows',
  'setSelection',
] as const
type SelectingName = (typeof SELECTING)[number]

const directionOf = (dr: number, dc: number): string =>
  dr === 0 ? (dc > 0 ? 'xlToRight' : 'xlToLeft') : dr > 0 ? 'xlDown' : 'xlUp'

const around = ({ r1, c1, r2, c2 }: Readonly<Rect>, { r, c }: { r: number; c: number }): Rect => ({
  r1: Math.min(r1, r),
  c1: Math.min(c1, c),
  r2: Math.max(r2, r),
  c2: Math.max(c2, c),
})

/** Under a filter macros find hidden records, too: the last one that shows stands above them. */
const BACK_TO_SHOWN = 'Do While ActiveCell.EntireRow.Hidden: ActiveCell.Offset(-1, 0).Select: Loop'
const ON_TO_SHOWN = 'Do While ActiveCell.EntireRow.Hidden: ActiveCell.Offset(1, 0).Select: Loop'
/** One row on, past those that a filter hides. */
const nextShown = (dr: number): string =>
  `Do: ActiveCell.Offset(${dr}, 0).Select: Loop While ActiveCell.EntireRow.Hidden`

/** The lines for a jump to the edge of the data; null where macros find another cell, as with hidden rows. */
function jumpLines(sheet: Sheet, from: Place, to: Place, args: Parameters<App['jumpEdge']>): string[] | null {
  const [dr, dc, isExtending = false] = args
  const [first, ...others] = from.ranges
  const [reached] = to.ranges
  if (!first || !reached || others.length > 0) return null
  const direction = directionOf(dr, dc)
  if (!isExtending) {
    const { r, c } = filledEdge(sheet, from.active.r, from.active.c, dr, dc)
    const isHidden = sheet.filteredRows.has(r)
    if ((isHidden ? previousShownRow(sheet, r) : r) !== to.active.r || c !== to.active.c) return null
    const jump = `${isCorner(from) ? 'Selection' : 'ActiveCell'}.End(${direction}).Select`
    return sheet.filteredRows.size > 0 && dr !== 0 ? [jump, BACK_TO_SHOWN] : [jump]
  }
  const asked = around(first, filledEdge(sheet, first.r1, first.c1, dr, dc))
  // Records that a filter hides below the last one that shows: commands leave them alone.
  const areHidden = sheet.filteredRows.has(reached.r2 + 1) && nextShownRow(sheet, reached.r2 + 1) > asked.r2
  const r2 = areHidden ? Math.min(asked.r2, reached.r2) : asked.r2
  if (!sameRect({ ...asked, r2 }, reached)) return null
  const lines = [`Range(Selection, Selection.End(${direction})).Select`]
  if (isCorner(to)) return lines
  const row = to.active.r === reached.r1 ? '1' : 'Selection.Rows.Count'
  const column = to.active.c === reached.c1 ? '1' : 'Selection.Columns.Count'
  return [...lines, `Selection.Cells(${row}, ${column}).Activate`]
}

const LAST = 'ActiveCell.SpecialCells(xlLastCell)'

/** The lines for the way to the last cell of the sheet; null where macros can't make the same cell active. */
function lastLines({ filteredRows }: Sheet, from: Place, to: Place, isExtending: boolean): string[] | null {
  if (!isExtending) return filteredRows.size > 0 ? [`${LAST}.Select`, BACK_TO_SHOWN] : [`${LAST}.Select`]
  return from.ranges.length === 1 && isCorner(from) && isCorner(to) ? [`Range(Selection, ${LAST}).Select`] : null
}

/**
 * Whether the active cell of a place is the same every time, also where the data decide how much is selected with it.
 */
function hasFixedCell(place: Place): boolean {
  const { way, active } = place
  if (!way) return isFixed(place)
  const { from } = way
  return from.active.r === active.r && from.active.c === active.c && hasFixedCell(from)
}

/** The lines for the block of data around a cell, which stays the active one; null for other cells. */
function blockLines(sheet: Sheet, from: Place, { ranges: [selected], active }: Place): string[] | null {
  const block = currentRegion(sheet, active.r, active.c)
  if (!selected || !block || !sameRect(block, selected)) return null
  const select = 'ActiveCell.CurrentRegion.Select'
  if (block.r1 === active.r && block.c1 === active.c) return [select]
  if (hasFixedCell(from)) return [select, `Range("${addr(active.r, active.c)}").Activate`]
  return ['With ActiveCell', '    .CurrentRegion.Select', '    .Activate', 'End With']
}

export class Trail {
  private readonly app: App
  /** What was selected last on each sheet, with the way that led there. */
  private readonly places = new Map<number, Place>()
  private place!: Place
  private isMoving = false
  /** Keys of the grid are being handled: they go on from the active cell. */
  private isKey = false
  /** What was selected before cells were selected as a whole: a dialog shows its list so, and then gives that back. */
  private before: Place | null = null
  /** The last line of the macro selects what its command selects, such as the cells that were pasted. */
  private selectsItself = false

  constructor(app: App) {
    this.app = app
    this.last = { ...this.selected(app.sheet), isGiven: true }
  }

  /** What is selected on the sheet that shows. */
  private get last(): Place {
    return this.place
  }
  private set last(place: Place) {
    this.place = place
    this.places.set(place.uid, place)
  }
  private selected(sheet: Sheet): Place {
    const { app } = this
    return placeOf(sheet, app.selections.get(sheet.uid) ?? app.sel)
  }
  /** What is selected on a sheet, the active one unless given. */
  at(sheet: Sheet = this.app.sheet): Place {
    const now = this.selected(sheet)
    if (sheet !== this.app.sheet) return now
    // A command has selected something else, such as the cells that it filled.
    if (!samePlace(now, this.last)) {
      this.last = this.before && samePlace(now, this.before) ? this.before : this.goOn(now)
    }
    return this.last
  }
  /** A place that was reached from the last one; it is a fixed one only where that was. */
  private goOn(now: Place): Place {
    const { last, selectsItself } = this
    this.selectsItself = false
    if (now.uid !== last.uid) {
      const left = this.places.get(now.uid)
      return left && samePlace(left, now) ? left : now
    }
    if (selectsItself) return { ...now, way: { from: last, lines: [] } }
    return isFixed(last) ? now : { ...now, way: { from: last, lines: null } }
  }
  /**
   * Call it when a command was recorded; `selects` when its line selects the cells that the window is about to select.
   */
  afterCommand(selects: boolean): void {
    this.selectsItself = selects
  }

  /** What is selected now was chosen for itself, also when it was selected before. */
  choose(): void {
    this.selectsItself = false
    this.last = this.selected(this.app.sheet)
  }
  /** Runs an operation that selects cells, and takes note of what it meant. */
  follow(called: SelectingName, args: readonly unknown[], run: () => unknown): unknown {
    if (this.isMoving) return run()
    const from = this.at()
    // Home stays in its row; Ctrl+Home leads to the first record that shows.
    const name = called === 'selectFirst' && args[0] === from.active.r ? 'selectCell' : called
    this.selectsItself = false
    this.isMoving = true
    try {
      return run()
    } finally {
      this.isMoving = false
      const to = this.selected(this.app.sheet)
      this.before = name === 'setSelection' ? from : null
      const isStep = name === 'moveActive' || (this.isKey && name === 'selectCell' && to.active.r === from.active.r)
      const lines = this.linesFor(name, args, from, to)
      const end = name === 'jumpLast' ? 'row' : name !== 'jumpEdge' ? undefined : args[0] === 0 ? 'column' : 'row'
      if (lines) this.last = { ...to, way: { from, lines, ...(end && { end }) } }
      else if (!isStep && name !== 'jumpEdge' && name !== 'jumpLast') this.choose()
      else if (!samePlace(from, to)) this.last = this.goOn(to)
    }
  }
  /** How a macro finds what the data decided; null for what they didn't. */
  private linesFor(name: SelectingName, args: readonly unknown[], from: Place, to: Place): string[] | null {
    const { sheet } = this.app
    if (name === 'jumpLast') return lastLines(sheet, from, to, args[0] === true)
    if (name === 'selectFirst') {
      const [r, c, isExtending] = args
      if (isExtending === true || sheet.filteredRows.size === 0) return null
      return [`Range("${addr(Number(r), Number(c))}").Select`, ON_TO_SHOWN]
    }
    if (samePlace(from, to)) return null
    if (name === 'selectAll') return blockLines(sheet, from, to)
    if (name === 'moveActive' && this.isAmongShown(args, from)) return [nextShown(args[0] === 1 ? 1 : -1)]
    // The first cell of a row that the data decided.
    const isHome = name === 'selectCell' && this.isKey && args[2] !== true && to.active.c === 0
    if (isHome && !isFixed(from) && to.active.r === from.active.r) return ['Cells(ActiveCell.Row, 1).Select']
    // The row of such a cell, with Shift and the space bar.
    if (name === 'selectRows' && this.isKey && !isFixed(from) && to.active.r === from.active.r) {
      const select = 'ActiveCell.EntireRow.Select'
      return isCorner(to) ? [select] : [select, `Selection.Cells(1, ${to.active.c + 1}).Activate`]
    }
    if (name !== 'jumpEdge') return null
    // Only what `SELECTING` names comes here, each with its own arguments.
    return jumpLines(sheet, from, to, args as Parameters<App['jumpEdge']>)
  }
  /**
   * Whether a step leads to another row each time: records that a filter hides, not the same every time, are in its
   * way.
   */
  private isAmongShown([dr, dc, isExtending = false]: readonly unknown[], from: Place): boolean {
    const { app } = this
    const { r, c } = from.active
    if (dc !== 0 || isExtending || app.sheet.filteredRows.size === 0) return false
    return !isFixed(from) || (dr === 1 && app.filterAt(r, c)?.r1 === r)
  }
  /** Runs what a key on the grid does. */
  duringKey(run: () => void): void {
    this.isKey = true
    try {
      run()
    } finally {
      this.isKey = false
    }
  }
}
