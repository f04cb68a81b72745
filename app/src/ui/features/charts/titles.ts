// Titles of charts as people type them: a text of their own, or "=Sheet1!$A$1" for what a cell says.
import { quoteSheet, rangeToString } from '../../../engine/core/index.ts'
import type { Chart } from '../../../engine/drawing/records.ts'
import { changeAxisTitle } from '../../../engine/edit/charts/index.ts'
import type { SheetRef } from '../../../engine/types.ts'
import type { App } from '../../app.ts'
import { textIn, typedLink } from '../drawing/linked-text.ts'

export type Title = string | SheetRef
export type TitlePart = 'title' | 'xTitle' | 'yTitle'

/** The title that a typed text means; null for one that names no cell after "=". */
export const titleIn = (app: App, typed: string): Title | null => textIn(app, typed.trim())

/** What is wrong with a typed title; null for usable ones. */
export const titleComplaint = (app: App, typed: string): string | null =>
  titleIn(app, typed) === null ? 'Enter a text, or a cell such as =Sheet1!$A$1.' : null

/** A title as it is typed; empty for automatic and missing ones. */
function typedTitle(app: App, title: Title | null | undefined): string {
  if (typeof title === 'string') return title === 'auto' ? '' : title
  return title ? typedLink(app, title) : ''
}

/** The title of a chart or of one of its axes as it is typed. */
export function titleOfPart(app: App, { title, axisTitles }: Chart, part: TitlePart): string {
  return typedTitle(app, part === 'title' ? title : axisTitles?.[part === 'xTitle' ? 'x' : 'y'])
}

/** The heading of some cells in a column or row, as a reference that follows it; null without one. */
function headingOf(app: App, ref: SheetRef | null | undefined): SheetRef | null {
  if (!ref) return null
  const { s, r1, c1, r2 } = ref
  const [r, c] = r2 > r1 ? [r1 - 1, c1] : [r1, c1 - 1]
  return textAt(app, { s, r1: r, c1: c, r2: r, c2: c })
}
function textAt(app: App, ref: SheetRef): SheetRef | null {
  const { s, r1, c1 } = ref
  const sheet = s === null || s === undefined ? app.sheet : app.wb.sheetByUid(s)
  const value = sheet && r1 >= 0 && c1 >= 0 ? sheet.getValue(r1, c1) : null
  return typeof value === 'string' && value.trim() !== '' ? ref : null
}

/** Titles for the axes of a chart that has none: what its data are called, such as "Time [s]", where that is known. */
export function newAxisTitles(app: App, { series, type, pivot }: Chart): { x: Title; y: Title } {
  // Above the names of a pivot table stands "Row Labels".
  const first = pivot ? undefined : series[0]
  const name = series.length === 1 ? first?.name : null
  const across = headingOf(app, first?.cat) ?? 'Axis Title'
  const up = (name && 'r1' in name && textAt(app, name)) || 'Axis Title'
  return type === 'bar' ? { x: up, y: across } : { x: across, y: up }
}

/** Gives a chart or one of its axes another title. Without one a chart makes its own again, and an axis has none. */
export function setTitle(chart: Chart, part: TitlePart, title: Title): void {
  if (part === 'title') chart.title = title || 'auto'
  else changeAxisTitle(chart, part === 'xTitle' ? 'x' : 'y', title)
}

/** A reference as people write it; with its sheet when that is another one than the active one. */
export function refText(app: App, ref: SheetRef | null | undefined): string {
  if (!ref) return ''
  const { s, r1, c1, r2, c2 } = ref
  const other = s === null || s === undefined || s === app.sheet.uid ? null : app.wb.sheetByUid(s)
  const cells = rangeToString(r1, c1, r2, c2)
  return other ? `${quoteSheet(other.name)}!${cells}` : cells
}
