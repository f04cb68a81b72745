// The outline of a sheet: grouping rows and columns, and folding the groups by the signs beside them.
import { isWholeCol, isWholeRow } from '../../../engine/core/index.ts'
import { WHOLE_SHEET } from '../../../engine/core/rects.ts'
import { isSummedUpBefore } from '../../../engine/edit/lists/totals.ts'
import {
  changeLevels,
  clearOutline,
  foldOutline,
  type OutlineAxis,
  type OutlineGroup,
  outlineGroups,
  putSummaries,
} from '../../../engine/workbook/outline.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { radios } from '../../widgets/dialogs.ts'
import { $, toast } from '../../widgets/index.ts'
import { besideCells, type Scope, settingOf } from '../../window/undo/index.ts'

const MOST_LINES = 100_001
const TOO_MANY = 'Select fewer rows or columns to group.'
const NOTHING_HIDDEN = "There's no hidden detail here."
const NO_GROUP = 'Click a cell in a group first. Use Group on the Data tab to make one.'

const AXES = [
  ['row', 'Rows'],
  ['col', 'Columns'],
] as const

/** Protection keeps the groups that there are, which may still be folded and unfolded. */
const SCOPES: { readonly [axis in OutlineAxis]: (sheet: Sheet) => Scope } = {
  row: sheet => settingOf(sheet, 'formatRows'),
  col: sheet => settingOf(sheet, 'formatCols'),
}

/** Has some groups fold and unfold, as one step. */
function fold(app: App, label: string, axis: OutlineAxis, isFolded: (group: OutlineGroup) => boolean): void {
  const { sheet } = app
  // The row that sums up a group shows its detail again.
  if (app.act(label, besideCells(sheet), () => foldOutline(sheet, axis, isFolded))) app.leaveHidden()
}

/** Folds or unfolds one group. Unfolding opens also those that share its sign: they can't be told apart then. */
function toggle(app: App, axis: OutlineAxis, group: OutlineGroup): void {
  const { level, a, summary, collapsed } = group
  fold(app, collapsed ? 'Show Detail' : 'Hide Detail', axis, other =>
    collapsed
      ? other.collapsed && other.summary !== summary
      : other.collapsed || (other.level === level && other.a === a),
  )
}

/** Has the signs stand where a new group has its totals, unless other groups have theirs on the other side. */
function putSignsAtTotals(sheet: Sheet, axis: OutlineAxis, first: number, last: number): void {
  const isBefore = isSummedUpBefore(sheet, axis, first, last)
  if (isBefore === null || isBefore === (axis === 'row' ? sheet.summaryAbove : sheet.summaryLeft)) return
  const others = outlineGroups(sheet, axis).filter(({ a, b }) => b < first || a > last)
  if (!others.some(({ a, b }) => isSummedUpBefore(sheet, axis, a, b) === !isBefore)) putSummaries(sheet, axis, isBefore)
}

const operations = {
  /** The outline groups of a sheet's rows or columns, level by level. */
  outlineGroups(sheet: Sheet, axis: OutlineAxis): OutlineGroup[] {
    return outlineGroups(sheet, axis)
  },
  /** Whether a command means the selected rows or the columns; asks when cells are selected. Null when given up. */
  async groupAxisFor(this: App, kind: 'Group' | 'Ungroup'): Promise<OutlineAxis | null> {
    if (isWholeRow(this.range)) return 'row'
    if (isWholeCol(this.range)) return 'col'
    const axis = radios(AXES, 'row')
    $('input', axis.element)?.toggleAttribute('autofocus', true)
    return (await this.dialogs.form(kind, axis.element, { width: 240 })) ? axis.value : null
  },
  /** Groups the selected rows or columns, or takes them out of their innermost group. */
  async groupSel(this: App, step: 1 | -1): Promise<void> {
    const { sheet } = this
    const label = step > 0 ? 'Group' : 'Ungroup'
    const axis = await this.groupAxisFor(label)
    if (!axis || sheet !== this.sheet) return
    const { r1, c1, r2, c2 } = this.sel.ranges.at(-1)!
    const [a, b] = axis === 'row' ? [r1, r2] : [c1, c2]
    if (b - a >= MOST_LINES) {
      void this.dialogs.alert(TOO_MANY)
      return
    }
    const change = (): void => {
      changeLevels(sheet, axis, a, b, step)
      foldOutline(sheet, axis)
      if (step > 0) putSignsAtTotals(sheet, axis, a, b)
    }
    if (!this.act(label, SCOPES[axis](sheet), change, () => void this.groupSel(step))) return
    this.tellOthersLeft(axis === 'row' ? { ...WHOLE_SHEET, r1: a, r2: b } : { ...WHOLE_SHEET, c1: a, c2: b })
  },
  /** Hides and shows rows or columns again by which groups are folded; the caller's step. */
  applyOutline(sheet: Sheet, axis: OutlineAxis): void {
    foldOutline(sheet, axis)
  },
  /** Ends the outline of the active sheet and shows what had a level. */
  clearOutline(this: App): void {
    const { sheet } = this
    if (this.refusesChange(SCOPES.col(sheet))) return
    this.act('Clear Outline', SCOPES.row(sheet), () => clearOutline(sheet))
  },
  /** Folds or unfolds the groups that some rows or columns sum up. */
  setCollapsed(this: App, axis: OutlineAxis, summaries: readonly number[], on: boolean, label?: string): void {
    const named = new Set(summaries)
    fold(this, label ?? (on ? 'Hide Detail' : 'Show Detail'), axis, ({ summary, collapsed }) =>
      named.has(summary) ? on : collapsed,
    )
  },
  /** Shows the outline up to a level: deeper groups are folded. */
  outlineShowLevel(this: App, axis: OutlineAxis, n: number): void {
    fold(this, `Show Level ${n}`, axis, ({ level }) => level >= n)
  },
  /** Folds or unfolds the group whose sign stands at a row or column. */
  outlineToggleAt(this: App, axis: OutlineAxis, index: number, level: number): void {
    const groups = outlineGroups(this.sheet, axis).filter(({ summary }) => summary === index)
    const group = groups.find(own => own.level === level) ?? groups.at(-1)
    if (group) toggle(this, axis, group)
  },
  /** Shows what the active cell's row or column sums up, or hides the group around it. */
  detail(this: App, show: boolean): void {
    const { r, c } = this.sel.active
    for (const [axis, i] of [
      ['row', r],
      ['col', c],
    ] as const) {
      const groups = outlineGroups(this.sheet, axis)
      const group = show
        ? groups.find(({ summary, collapsed }) => collapsed && summary === i)
        : groups.findLast(({ summary, collapsed, a, b }) => !collapsed && (summary === i || (a <= i && i <= b)))
      if (group) {
        toggle(this, axis, group)
        return
      }
    }
    toast(show ? NOTHING_HIDDEN : NO_GROUP)
  },
}
type Outlining = typeof operations
declare module '../../app.ts' {
  interface App extends Outlining {}
}

export function installOutline(app: typeof App): void {
  extend(app, operations)
}
