// What whole rows and columns have beside their cells: sizes, outline levels, formats, and whether they are hidden. It
// goes along where whole ones are copied or moved, and with all cells of a sheet its usual sizes do.
import { isWholeCol, isWholeRow } from '../../core/rects.ts'
import type { Rect, Style } from '../../types.ts'
import { levelsChanged, type OutlineAxis } from '../../workbook/outline.ts'
import { RowSet } from '../../workbook/row-set.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { ShownRows } from '../../workbook/shown.ts'

/** Some rows, or columns, from the first to the last. */
type Lines = readonly [first: number, last: number]

/** What a sheet keeps by the numbers of its rows, or of its columns. */
interface ByLine {
  readonly maps: readonly Map<number, unknown>[]
  readonly sets: readonly (Set<number> | RowSet)[]
}
const byRow = ({ rowHeights, rowLevels, rowStyles, autoRows, rowCollapsed, hiddenRows }: Sheet): ByLine => ({
  maps: [rowHeights, rowLevels, rowStyles],
  sets: [autoRows, rowCollapsed, hiddenRows],
})
const byCol = ({ colWidths, colLevels, colStyles, autoCols, colCollapsed, hiddenCols }: Sheet): ByLine => ({
  maps: [colWidths, colLevels, colStyles],
  sets: [autoCols, colCollapsed, hiddenCols],
})

/** The same of some rows or columns, counted from the first of them; of sets the runs. */
interface Form {
  readonly maps: readonly (readonly (readonly [i: number, value: unknown])[])[]
  readonly sets: readonly (readonly Lines[])[]
}

const isIn = ([first, last]: Lines, i: number): boolean => i >= first && i <= last

function runsIn(set: Set<number> | RowSet, [first, last]: Lines): Lines[] {
  const { runs } = set instanceof RowSet ? set : new RowSet(set)
  const found: Lines[] = []
  for (let i = 0; i < runs.length; i += 2) {
    const [from, to] = [Math.max(first, runs[i]!), Math.min(last, runs[i + 1]! - 1)]
    if (from <= to) found.push([from - first, to - first])
  }
  return found
}

const read = ({ maps, sets }: ByLine, lines: Lines): Form => ({
  maps: maps.map(map => [...map].flatMap(([i, value]) => (isIn(lines, i) ? [[i - lines[0], value] as const] : []))),
  sets: sets.map(set => runsIn(set, lines)),
})

function clear({ maps, sets }: ByLine, lines: Lines): void {
  for (const map of maps) for (const i of [...map.keys()]) if (isIn(lines, i)) map.delete(i)
  for (const set of sets) {
    if (set instanceof RowSet) set.delete(...lines)
    else for (const i of [...set]) if (isIn(lines, i)) set.delete(i)
  }
}

/** Writes a form from some of the given lines on. */
function put({ maps, sets }: ByLine, form: Form, lines: ShownRows, at: number): void {
  for (const [k, map] of maps.entries()) for (const [i, value] of form.maps[k]!) map.set(lines.at(at + i), value)
  for (const [k, set] of sets.entries()) {
    for (const [from, to] of form.sets[k]!) {
      for (const [first, last] of lines.runs(at + from, at + to)) {
        if (set instanceof RowSet) set.add(first, last)
        else for (let i = first; i <= last; i++) set.add(i)
      }
    }
  }
}

/**
 * Changes the form of some rows or columns. The sign of a folded group that begins right beside them
 * stands on one of them, but belongs to the group: without it, its hidden lines would count as hidden by
 * hand, and go when others are deleted.
 */
function besideFolded(sheet: Sheet, axis: OutlineAxis, [first, last]: Lines, change: () => void): void {
  const [marks, hidden, isBefore] =
    axis === 'row'
      ? [sheet.rowCollapsed, sheet.hiddenRows, sheet.summaryAbove]
      : [sheet.colCollapsed, sheet.hiddenCols, sheet.summaryLeft]
  const [summary, line] = isBefore ? [last, last + 1] : [first, first - 1]
  const isSign = marks.has(summary) && hidden.has(line)
  change()
  if (isSign) marks.add(summary)
}

/** The form of the whole rows and columns of a rectangle, as it was when it was read. */
export interface CopiedLines {
  readonly area: Rect
  readonly rows: Form | null
  readonly cols: Form | null
  /** Of the whole sheet. */
  readonly usual: Pick<Sheet, 'defaultColW' | 'defaultRowH' | 'allStyle' | 'summaryAbove' | 'summaryLeft'> | null
}

export function readLines(sheet: Sheet, area: Rect): CopiedLines {
  const [areRows, areCols] = [isWholeRow(area), isWholeCol(area)]
  const { defaultColW, defaultRowH, allStyle, summaryAbove, summaryLeft } = sheet
  return {
    area: { ...area },
    rows: areRows ? read(byRow(sheet), [area.r1, area.r2]) : null,
    cols: areCols ? read(byCol(sheet), [area.c1, area.c2]) : null,
    usual: areRows && areCols ? { defaultColW, defaultRowH, allStyle, summaryAbove, summaryLeft } : null,
  }
}

/** Gives rows and columns only the formats of the whole ones in a rectangle, again and again from one to the last. */
export function copyLineStyles(from: Sheet, area: Rect, to: Sheet, { r1, c1, r2, c2 }: Rect): void {
  const copy = (
    own: Map<number, Style>,
    there: Map<number, Style>,
    [start, end]: Lines,
    [first, last]: Lines,
  ): void => {
    const styles = new Map(own)
    for (let i = first; i <= last; i++) {
      const style = styles.get(start + ((i - first) % (end - start + 1)))
      if (style) there.set(i, style)
      else there.delete(i)
    }
  }
  if (isWholeRow(area)) copy(from.rowStyles, to.rowStyles, [area.r1, area.r2], [r1, r2])
  if (isWholeCol(area)) copy(from.colStyles, to.colStyles, [area.c1, area.c2], [c1, c2])
}

/** Gives whole rows and columns the form that goes by itself. */
export function clearLines(sheet: Sheet, area: Rect): void {
  const { r1, c1, r2, c2 } = area
  if (isWholeRow(area)) besideFolded(sheet, 'row', [r1, r2], () => clear(byRow(sheet), [r1, r2]))
  if (isWholeCol(area)) besideFolded(sheet, 'col', [c1, c2], () => clear(byCol(sheet), [c1, c2]))
  levelsChanged(sheet)
}

const NOTHING = new RowSet()

/** Gives rows and columns of a sheet a copied form, again and again from one to the last. Passed rows keep theirs. */
export function putLines(
  { area, rows, cols, usual }: CopiedLines,
  sheet: Sheet,
  { r1, c1, r2, c2 }: Rect,
  passed: RowSet = NOTHING,
): void {
  const fill = (axis: OutlineAxis, form: Form | null, length: number, [first, last]: Lines): void => {
    if (!form) return
    const kept = axis === 'row' ? byRow(sheet) : byCol(sheet)
    const lines = new ShownRows(axis === 'row' ? passed : NOTHING, first)
    const count = lines.count(first, last)
    for (const run of lines.runs(0, count - 1)) besideFolded(sheet, axis, run, () => clear(kept, run))
    for (let at = 0; at < count; at += length) put(kept, form, lines, at)
  }
  fill('row', rows, area.r2 - area.r1 + 1, [r1, r2])
  fill('col', cols, area.c2 - area.c1 + 1, [c1, c2])
  if (usual) Object.assign(sheet, usual)
  levelsChanged(sheet)
  if (rows) sheet.wb.rowsHiddenChanged(sheet)
  sheet.invalidateBounds()
}
