// A pivot table shows its data as it was when it was last refreshed. Who comes to one whose figures have changed since
// is told, and can refresh it with one click: last month's report would look like this month's.
import {
  allPivots,
  computePivot,
  findPivot,
  type Pivot,
  type PivotOnSheet,
  type PivotResult,
} from '../../../engine/data/pivot/index.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { Workbook } from '../../../engine/workbook/workbook.ts'
import type { App } from '../../app.ts'
import { wrap } from '../../compose.ts'
import { keepTrue, notices } from '../../widgets/index.ts'
import { changeFollowers } from '../../window/undo/index.ts'

/** Milliseconds: long enough to go to the button. */
const SHOWN = 15_000

/** The sheets that a pivot table reads: for one over the data model, those of all its tables. */
function sourcesOf(wb: Workbook, { src }: Pivot): Sheet[] {
  const tables = src.model ? (wb.model?.tables ?? []) : src.table === undefined ? [] : [src.table]
  const own = src.s === undefined || tables.length > 0 ? null : wb.sheetByUid(src.s)
  return own ? [own] : tables.flatMap(name => wb.getTable(name)?.sheet ?? [])
}

/**
 * The stamps of all sheets before the first change in this window: what has them still is as it was opened. Pivot tables
 * that other programs laid out count as current then.
 */
const opened = new WeakMap<Workbook, ReadonlyMap<number, number>>()
changeFollowers.push({
  begin({ wb }) {
    if (!opened.has(wb)) opened.set(wb, new Map(wb.sheets.map(({ uid, stamp }) => [uid, stamp])))
  },
  end() {},
})

/** What a pivot table read, and the stamps of that, when it was looked at last. */
const looked = new WeakMap<Pivot, string>()

const FIGURES: ReadonlySet<string> = new Set(['value', 'subtotal', 'grand'])

/**
 * Whether the largest number of a result stands nowhere in a pivot table. One that still looks as another program wrote
 * it may have its cells elsewhere, but its total is the same.
 */
function lacksLargest({ sheet, pv }: PivotOnSheet, { cells }: PivotResult): boolean {
  const numbers = cells.flatMap(({ v, kind }) => (typeof v === 'number' && FIGURES.has(kind) ? [v] : []))
  const largest = numbers.reduce((most, v) => (Math.abs(v) > Math.abs(most) ? v : most), 0)
  if (largest === 0 || !pv.out) return false
  let isThere = false
  sheet.eachValue(pv.out, value => {
    isThere = typeof value === 'number' && Math.abs(value - largest) <= Math.abs(largest) * 1e-9
    return isThere
  })
  return !isThere
}

/** Whether a pivot table would show other numbers, or more or fewer cells, if it were refreshed. */
function isOutOfDate({ sheet, pv }: PivotOnSheet): boolean {
  const { anchor, out } = pv
  const result = computePivot(sheet.wb, pv)
  if ('error' in result || result.empty || !out) return false
  if (pv.kept) return lacksLargest({ sheet, pv }, result)
  if (out.r2 - out.r1 + 1 !== result.h || out.c2 - out.c1 + 1 !== result.w) return true
  return result.cells.some(({ r, c, v }) => typeof v === 'number' && sheet.getValue(anchor.r + r, anchor.c + c) !== v)
}

/** The notice of each window, the pivot table that it names, and others there whose data has changed. */
const shown = new WeakMap<App, { id: string; others: readonly string[]; notice: HTMLElement | null }>()

/** Tells of the first of some pivot tables that shows older figures than its data has. */
function tellFirstOld(app: App, changed: readonly PivotOnSheet[]): void {
  const at = changed.findIndex(isOutOfDate)
  if (at < 0) return
  const { id, name } = changed[at]!.pv
  const text = `${name} shows older figures: its data has changed since.`
  const notice = notices.show(text, SHOWN, { label: 'Refresh All', run: () => void app.refreshAllPivots() })
  shown.set(app, { id, others: changed.slice(at + 1).map(({ pv }) => pv.id), notice })
  const stampsNow = (pivot: Pivot): string =>
    sourcesOf(app.wb, pivot)
      .map(({ stamp }) => stamp)
      .join()
  let stamps = stampsNow(changed[at]!.pv)
  keepTrue(notice, () => {
    const now = findPivot(app.wb, id)
    if (!now || stampsNow(now.pv) === stamps) return now && text
    stamps = stampsNow(now.pv)
    return isOutOfDate(now) ? text : null
  })
}

/** Takes the notice away when the pivot table that it names was laid out again, and tells of the next old one. */
export function endOldNotice(app: App, laidOut: readonly Pivot[]): void {
  const last = shown.get(app)
  if (!last || !laidOut.some(({ id }) => id === last.id)) return
  last.notice?.remove()
  shown.delete(app)
  const others = last.others.filter(other => !laidOut.some(({ id }) => id === other))
  tellFirstOld(
    app,
    others.flatMap(id => findPivot(app.wb, id) ?? []),
  )
}

/** Tells of a pivot table with older figures than its data has, on the active sheet or in a chart there. */
export function tellOutOfDate(app: App): void {
  const { wb, sheet } = app
  const changed = allPivots(wb).filter(({ sheet: home, pv }) => {
    if (home !== sheet && !sheet.charts.some(({ pivot }) => pivot === pv.id)) return false
    const sources = sourcesOf(wb, pv)
    if (sources.length === 0 || pv.stale) return false
    const range = JSON.stringify(pv.src)
    const now = range + sources.map(({ stamp }) => stamp).join()
    const before = pv.kept ? opened.get(wb) : undefined
    const last = looked.get(pv) ?? (before && range + sources.map(({ uid }) => before.get(uid)).join())
    looked.set(pv, now)
    // The data may have been changed yesterday, before the workbook was saved.
    return last === undefined ? !pv.kept : last !== now
  })
  tellFirstOld(app, changed)
}

export function installOldPivots(app: typeof App): void {
  wrap(
    app,
    'activateSheet',
    'pivots',
    activate =>
      function (sheet, keepEditing) {
        const before = this.sheet
        activate.call(this, sheet, keepEditing)
        if (this.sheet !== before && !keepEditing) tellOutOfDate(this)
      },
  )
}
