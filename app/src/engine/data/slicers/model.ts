// What slicers and timelines show: the items and periods of what they filter, and which of them pass.
import { foldCase } from '../../core/index.ts'
import type { Table } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import {
  findPivot,
  isControl,
  itemNameOf,
  type PivotOnSheet,
  type Slicer,
  slicerItems,
  type Timeline,
  timelineDates,
} from '../pivot/index.ts'
import { tableItems } from './columns.ts'
import { type Days, type Periods, periodsFor } from './periods.ts'

/** A button of a slicer. */
export interface SlicerButton {
  label: string
  /** What its pivot table calls it, where that isn't its label. */
  name?: string
  /** It stands for blank cells. */
  blank: boolean
  /** Choosing it would show something. */
  has: boolean
  selected: boolean
}

export interface SlicerModel {
  /** The buttons in the order in which they show. */
  items: readonly SlicerButton[]
  /** Every item, also those that are left out for having no data, in the order of their values. */
  all: readonly SlicerButton[]
  /** Some item is not selected. */
  filtered: boolean
  /** Why there is nothing to show. */
  error?: string
}

export interface TimelineModel {
  periods: Periods
  /** The days that pass; null for all. */
  sel: Days | null
  error?: string
}

/** A column of a table that a slicer filters. */
export interface SlicedColumn {
  sheet: Sheet
  t: Table
  /** Column of the sheet. */
  c: number
}

const BLANK = '(blank)'

/** The column that a slicer of a table filters; null for other slicers, and when it is gone. */
export function slicedColumn(wb: Workbook, slicer: Slicer): SlicedColumn | null {
  const { src } = slicer
  const found = !isControl(slicer) || src.table === undefined ? null : wb.getTable(src.table)
  const name = foldCase(src.col ?? '')
  const at = found?.t.columns.findIndex(column => foldCase(column.name) === name) ?? -1
  return found && at >= 0 ? { ...found, c: found.t.c1 + at } : null
}

/** The pivot table that a slicer or timeline filters, the first one of several; null when there is none. */
export const slicedPivot = (wb: Workbook, control: Slicer | Timeline): PivotOnSheet | null =>
  isControl(control) && control.src.pivot ? findPivot(wb, control.src.pivot) : null

const failed = (error: string): SlicerModel => ({ items: [], all: [], filtered: false, error })
const noField = (field = ''): string => `The PivotTable has no field named ${field}.`

/** The items of a slicer in ascending order, or why there are none. */
function itemsFor(wb: Workbook, slicer: Slicer): SlicerButton[] | string {
  const { src, hiddenItems = [] } = slicer
  if (isControl(slicer) && src.table !== undefined) {
    const column = slicedColumn(wb, slicer)
    if (!column) return 'The table or column this slicer used is gone.'
    return tableItems(column.sheet, column.t, column.c).map(({ text, ...item }) => ({
      label: text || BLANK,
      blank: text === '',
      ...item,
    }))
  }
  const found = slicedPivot(wb, slicer)
  if (!found && Array.isArray(slicer.saved)) {
    return slicer.saved.map(({ label, selected, has }) => ({ label, blank: label === BLANK, selected, has }))
  }
  if (!found) return 'The PivotTable this slicer used is gone.'
  const items = slicerItems(wb, found.pv, src.field ?? '', slicer.id)
  if (!items) return noField(src.field)
  // Items that differ only in letter case are one.
  const hidden = new Set(hiddenItems.map(foldCase))
  return items.map(({ label, sort: [kind], has }) => {
    const name = itemNameOf(found.pv, src.field ?? '', label)
    const selected = !hidden.has(foldCase(label))
    return { label, ...(name !== undefined && { name }), blank: kind === 2, has, selected }
  })
}

/** What a slicer shows now. */
export function slicerModel(wb: Workbook, slicer: Slicer): SlicerModel {
  const found = itemsFor(wb, slicer)
  if (typeof found === 'string') return failed(found)
  const all = slicer.sort === 'desc' ? found.reverse() : found
  const filled = all.filter(({ has }) => has)
  const isInOrder = slicer.noDataLast === false || filled.length === all.length
  const items = slicer.hideNoData ? filled : isInOrder ? all : [...filled, ...all.filter(({ has }) => !has)]
  return { items, all, filtered: all.some(({ selected }) => !selected) }
}

/** What a timeline shows now. Its periods take in the selected days, wherever the dates end. */
export function timelineModel(wb: Workbook, timeline: Timeline): TimelineModel {
  const { src, sel = null, level = 'months' } = timeline
  const none = (error: string): TimelineModel => ({ periods: [], sel, error })
  const found = slicedPivot(wb, timeline)
  const { saved } = timeline
  if (!found && saved) return { periods: periodsFor(saved.from, saved.to, level), sel }
  if (!found) return none('The PivotTable this timeline used is gone.')
  const dates = timelineDates(wb, found.pv, src.field ?? '')
  if (!dates) return none(noField(src.field))
  const { lo, hi } = dates
  if (lo === null || hi === null) return none(`${src.field} has no dates to show.`)
  const [first, last] = [Math.min(lo, sel?.from ?? lo), Math.max(hi, sel?.to ?? hi)]
  return { periods: periodsFor(first, last, level), sel }
}
