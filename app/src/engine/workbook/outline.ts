// The outline of a sheet: rows and columns have levels, and runs of a level or deeper are groups that fold. Groups are
// not kept. A folded one is known by its hidden lines and by a mark on the line that sums it up, which the file format
// has too. Groups that end together share that line.
import { RowSet } from './row-set.ts'
import type { Sheet } from './sheet.ts'

export type OutlineAxis = 'row' | 'col'

/** A run of rows or columns of a level or deeper. */
export interface OutlineGroup {
  level: number
  /** First and last index. */
  a: number
  b: number
  /**
   * The row or column beside it that sums it up and carries its sign: mostly the one after it. -1 before the first one.
   */
  summary: number
  collapsed: boolean
}

const DEEPEST = 7

const levelsOf = (sheet: Sheet, axis: OutlineAxis): Map<number, number> =>
  axis === 'row' ? sheet.rowLevels : sheet.colLevels

function areHidden(sheet: Sheet, axis: OutlineAxis, a: number, b: number): boolean {
  if (axis === 'row') return sheet.hiddenRows.nextOutside(a) > b
  for (let c = a; c <= b; c++) if (!sheet.hiddenCols.has(c)) return false
  return true
}

/** The levels from the first row or column on. They mostly are in order already. */
function inOrder(levels: ReadonlyMap<number, number>): [index: number, level: number][] {
  const entries = [...levels]
  const isSorted = entries.every(([index], i) => i === 0 || entries[i - 1]![0] < index)
  return isSorted ? entries : entries.sort(([a], [b]) => a - b)
}

type Run = Pick<OutlineGroup, 'level' | 'a' | 'b'>

function runsOf(levels: ReadonlyMap<number, number>): Run[] {
  const byLevel: Run[][] = []
  /** Those that the line before belongs to, the outermost first. */
  let open: Run[] = []
  for (const [index, level] of inOrder(levels)) {
    open = open[0]?.b === index - 1 ? open.slice(0, level) : []
    for (const run of open) run.b = index
    while (open.length < level) {
      const run = { level: open.length + 1, a: index, b: index }
      open.push(run)
      byLevel[run.level - 1] ??= []
      byLevel[run.level - 1]!.push(run)
    }
  }
  return byLevel.flat()
}

/**
 * The runs of levels, found once: every keystroke asks for the groups of a sheet that may have 100,000 grouped rows.
 */
const known = new WeakMap<ReadonlyMap<number, number>, { count: number; runs: readonly Run[] }>()

/** The groups of a sheet's rows or columns, level by level. */
export function outlineGroups(sheet: Sheet, axis: OutlineAxis): OutlineGroup[] {
  const levels = levelsOf(sheet, axis)
  if (levels.size === 0) return []
  let found = known.get(levels)
  if (found?.count !== levels.size) known.set(levels, (found = { count: levels.size, runs: runsOf(levels) }))
  const [marks, isBefore] =
    axis === 'row' ? [sheet.rowCollapsed, sheet.summaryAbove] : [sheet.colCollapsed, sheet.summaryLeft]
  return found.runs.map(({ level, a, b }) => {
    const summary = isBefore ? a - 1 : b + 1
    return { level, a, b, summary, collapsed: marks.has(summary) && areHidden(sheet, axis, a, b) }
  })
}

/** For others who change the levels of a sheet's rows or columns: its groups are found again. */
export function levelsChanged(sheet: Sheet): void {
  known.delete(sheet.rowLevels)
  known.delete(sheet.colLevels)
}

/** Gives a row or column a level, 0 for none. */
export function setLevel(sheet: Sheet, axis: OutlineAxis, index: number, level: number): void {
  const levels = levelsOf(sheet, axis)
  known.delete(levels)
  if (level > 0) levels.set(index, Math.min(level, DEEPEST))
  else levels.delete(index)
}

/** Moves rows or columns some levels in or out. The caller folds the outline again. */
export function changeLevels(sheet: Sheet, axis: OutlineAxis, a: number, b: number, by: number): void {
  const levels = levelsOf(sheet, axis)
  for (let i = a; i <= b; i++) setLevel(sheet, axis, i, (levels.get(i) ?? 0) + by)
}

/**
 * Hides the rows or columns of some groups and shows all others that have a level. Without a choice, the groups that
 * are folded stay so: call it after levels changed.
 */
export function foldOutline(
  sheet: Sheet,
  axis: OutlineAxis,
  isFolded: (group: OutlineGroup) => boolean = ({ collapsed }) => collapsed,
): void {
  const groups = outlineGroups(sheet, axis)
  const folded = groups.filter(isFolded)
  const marks = new Set(folded.map(({ summary }) => summary).filter(summary => summary >= 0))
  if (axis === 'row') {
    for (const { level, a, b } of groups) if (level === 1) sheet.hiddenRows.delete(a, b)
    for (const { a, b } of folded) sheet.hiddenRows.add(a, b)
    sheet.rowCollapsed = marks
    sheet.wb.rowsHiddenChanged(sheet)
    return
  }
  for (const c of sheet.colLevels.keys()) sheet.hiddenCols.delete(c)
  for (const { a, b } of folded) for (let c = a; c <= b; c++) sheet.hiddenCols.add(c)
  sheet.colCollapsed = marks
}

/** Shows some rows or columns again, except for those of groups that are still folded. */
function unfoldLines(sheet: Sheet, axis: OutlineAxis, runs: readonly (readonly [first: number, last: number])[]): void {
  const folded = outlineGroups(sheet, axis).filter(({ collapsed }) => collapsed)
  const hidden = axis === 'row' ? sheet.hiddenRows : new RowSet(sheet.hiddenCols)
  for (const [first, last] of runs) hidden.delete(first, last)
  for (const { a, b } of folded) hidden.add(a, b)
  if (axis === 'col') sheet.hiddenCols = new Set(hidden)
}

/**
 * Remembers which groups are folded. What is returned marks them again after rows or columns came or went: another line
 * may sum them up now. Those that have become one with lines that show, or have no line left for their sign, unfold:
 * they could not be found again. It is told where each line is, null for one that is gone.
 */
export function keepFolded(sheet: Sheet, axis: OutlineAxis): (placeOf: (index: number) => number | null) => void {
  const folded = outlineGroups(sheet, axis).filter(({ collapsed }) => collapsed)
  return placeOf => {
    const marks = axis === 'row' ? sheet.rowCollapsed : sheet.colCollapsed
    for (const { summary } of folded) marks.delete(placeOf(summary) ?? -1)
    const groups = folded.length > 0 ? outlineGroups(sheet, axis) : []
    const unmarked: [first: number, last: number][] = []
    // Both are in order.
    let at = 0
    for (const { level, a, b } of folded) {
      const first = firstPlace(placeOf, a, b, 1)
      if (first === null) continue
      while (
        at < groups.length &&
        (groups[at]!.level < level || (groups[at]!.level === level && groups[at]!.b < first))
      )
        at++
      const group = groups[at]
      if (group?.level === level && group.summary >= 0 && areHidden(sheet, axis, group.a, group.b))
        marks.add(group.summary)
      else unmarked.push([first, firstPlace(placeOf, b, a, -1)!])
    }
    if (unmarked.length > 0) unfoldLines(sheet, axis, unmarked)
  }
}

/** The new place of the first line that is left from one to another. */
function firstPlace(placeOf: (i: number) => number | null, from: number, to: number, step: 1 | -1): number | null {
  for (let i = from; i !== to + step; i += step) {
    const place = placeOf(i)
    if (place !== null) return place
  }
  return null
}

/** Marks the groups as folded whose rows or columns are all hidden, after those were hidden by other means. */
export function markHidden(sheet: Sheet): void {
  for (const axis of ['row', 'col'] as const) {
    const marks = axis === 'row' ? sheet.rowCollapsed : sheet.colCollapsed
    for (const { a, b, summary } of outlineGroups(sheet, axis)) {
      if (summary >= 0 && areHidden(sheet, axis, a, b)) marks.add(summary)
    }
  }
}

/** Has rows sum up the groups below them from now on, and columns those to their right; or the groups before them. */
export function putSummaries(sheet: Sheet, axis: OutlineAxis, areFirst: boolean): void {
  const side = axis === 'row' ? 'summaryAbove' : 'summaryLeft'
  if (sheet[side] === areFirst) return
  const nameOf = ({ level, a }: OutlineGroup): string => `${level} ${a}`
  const folded = new Set(
    outlineGroups(sheet, axis)
      .filter(({ collapsed }) => collapsed)
      .map(nameOf),
  )
  sheet[side] = areFirst
  foldOutline(sheet, axis, group => folded.has(nameOf(group)))
}

/** Takes all levels off rows from one to another and shows them, with the marks of groups that end there. */
export function flattenRows(sheet: Sheet, first: number, last: number): void {
  const outside = (i: number): boolean => i < first || i > last
  sheet.rowLevels = new Map([...sheet.rowLevels].filter(([r]) => outside(r)))
  sheet.rowCollapsed = new Set([...sheet.rowCollapsed].filter(outside))
  sheet.hiddenRows.delete(first, last)
  sheet.wb.rowsHiddenChanged(sheet)
}

/** Ends the outline of a sheet and shows what had a level. */
export function clearOutline(sheet: Sheet): void {
  for (const axis of ['row', 'col'] as const) foldOutline(sheet, axis, () => false)
  sheet.rowLevels.clear()
  sheet.colLevels.clear()
}
