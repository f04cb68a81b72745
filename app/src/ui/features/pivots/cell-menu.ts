// What the menu of the right mouse button offers on a cell of a pivot table: for an item to fold it and to show others,
// for a number to see its records and to sum up otherwise.
import { foldCase } from '../../../engine/core/index.ts'
import {
  fieldCaption,
  fieldItems,
  hasInner,
  hiddenOf,
  isDateField,
  itemAt,
  itemsAmong,
  ofField,
  type Pivot,
  type PivotItem,
  type PivotPart,
  type PivotValue,
  partAt,
  SHOW_AS,
  showAs,
  VAL_FNS,
  valCaption,
  valueAt,
} from '../../../engine/data/pivot/index.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { call } from '../../window/calls.ts'
import type { MenuLine } from '../../window/commands.ts'

/** Folds or unfolds items of a field, and leaves them out or brings them back. */
function itemLines(app: App, pivot: Pivot, part: PivotPart, { field, label }: PivotItem): readonly MenuLine[] {
  const items = fieldItems(app.wb, pivot, field)
  const chosen = new Set(itemsAmong(pivot, part, field, app.sel.ranges).map(foldCase))
  const hidden = hiddenOf(pivot, field)
  const fold = (folded: readonly string[]) => () =>
    app.updatePivot(pivot, 'Expand or Collapse', changed => {
      changed.folded = { ...changed.folded, [field]: [...folded] }
    })
  const hide = (labels: readonly string[]) => () =>
    app.updatePivot(pivot, 'Filter', changed => {
      changed.hidden = { ...changed.hidden, [field]: [...labels] }
    })
  const others = items.filter(other => !chosen.has(foldCase(other)))
  const left = others.filter(other => !hidden.some(gone => foldCase(gone) === foldCase(other)))
  const folded = ofField(pivot.folded, field) ?? []
  const isFolded = folded.some(other => foldCase(other) === foldCase(label))
  const { r, c } = app.sel.active
  const foldLines: readonly MenuLine[] = [
    { label: isFolded ? 'Expand' : 'Collapse', does: call('pivotDrill', r, c) },
    { label: 'Expand Entire Field', disabled: folded.length === 0, run: fold([]) },
    { label: 'Collapse Entire Field', disabled: folded.length >= items.length, run: fold(items) },
    '-',
  ]
  return [
    ...(hasInner(pivot, field) ? foldLines : []),
    { label: 'Keep Only Selected Items', disabled: left.length === 0, run: hide(others) },
    {
      label: 'Hide Selected Items',
      disabled: left.length === 0,
      run: hide(items.filter(other => !left.includes(other))),
    },
    { label: `Clear Filter From "${fieldCaption(pivot.src, field)}"`, disabled: hidden.length === 0, run: hide([]) },
    '-',
  ]
}

/** What can be done with the field of an item, a caption or a report filter. */
function fieldLines(app: App, pivot: Pivot, part: PivotPart, field: string): readonly MenuLine[] {
  const remove = (): void =>
    app.updatePivot(pivot, 'Remove Field', changed => {
      for (const area of ['rows', 'cols', 'filters'] as const)
        changed[area] = changed[area].filter(name => name !== field)
    })
  const isDate = isDateField(part.result.src, field)
  return [
    { label: 'Filter Items...', icon: 'filter', does: call('pivotItemFilter', pivot, field) },
    isDate && { label: 'Group Dates...', does: call('pivotFieldSettings', pivot, field) },
    { label: `Remove "${fieldCaption(pivot.src, field)}"`, icon: 'clear', run: remove },
  ]
}

const sumBy = (value: PivotValue, fn: string): void => {
  value.fn = fn
}

function valueLines(app: App, pivot: Pivot, vi: number, hasRecords: boolean): readonly MenuLine[] {
  const value = pivot.vals[vi]!
  const { fn = 'sum', show = 'normal', measure } = value
  const choices = (
    now: string,
    all: readonly (readonly [id: string, label: string])[],
    choose: (value: PivotValue, id: string) => void,
  ): readonly MenuLine[] =>
    all.map(([id, label]) => ({
      label,
      checked: id === now,
      run: () => app.updatePivot(pivot, 'Value Field Settings', changed => choose(changed.vals[vi]!, id)),
    }))
  const functions = VAL_FNS.filter(([id]) => id !== 'distinct' || pivot.src.model)
  const remove = (): void => app.updatePivot(pivot, 'Remove Field', changed => void changed.vals.splice(vi, 1))
  const { r, c } = app.sel.active
  return [
    hasRecords && { label: 'Show Details', does: call('pivotDrill', r, c) },
    '-',
    !measure && { label: 'Summarize Values By', offers: choices(fn, functions, sumBy) },
    { label: 'Show Values As', offers: choices(show, SHOW_AS, showAs) },
    { label: 'Value Field Settings...', does: call('valueFieldSettings', pivot, vi) },
    { label: `Remove "${valCaption(pivot, value)}"`, icon: 'clear', run: remove },
  ]
}

function partLines(app: App, pivot: Pivot): readonly MenuLine[] {
  const { r, c } = app.sel.active
  const part = partAt(app.sheet, pivot, r, c)
  if (!part) return []
  const vi = valueAt(pivot, part)
  if (vi !== null) return valueLines(app, pivot, vi, part.result.hitAt(part.cell.r, part.cell.c) !== null)
  const item = itemAt(part)
  const { field } = part.cell
  return [
    ...(item ? itemLines(app, pivot, part, item) : []),
    ...(field === undefined ? [] : fieldLines(app, pivot, part, field)),
  ]
}

const operations = {
  /** The entry that the menu of the active cell has for its pivot table; null outside of them. */
  pivotEntry(this: App): MenuLine {
    const pivot = this.pivotHere()
    if (!pivot) return null
    const list = this.isPaneOpen('pivot') ? 'Hide Field List' : 'Show Field List'
    const offers = (): readonly MenuLine[] => [
      'pvRefresh',
      '-',
      ...partLines(this, pivot),
      '-',
      { command: 'pvFieldList', label: list },
    ]
    return { label: 'PivotTable', icon: 'pivot', offers }
  },
}
type PivotMenu = typeof operations
declare module '../../app.ts' {
  interface App extends PivotMenu {}
}

export function installPivotMenu(app: typeof App): void {
  extend(app, operations)
}
