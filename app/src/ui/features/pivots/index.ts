// Pivot tables in the window: making them, changing them and keeping them up to date. What they compute and write
// is the engine's; here it becomes steps that can be undone, and the user is asked before anything of theirs goes.
import {
  allPivots,
  chartsOf,
  computePivot,
  filterAt,
  findPivot,
  followPivot,
  followValues,
  groupOf,
  isMisled,
  itemNameOf,
  type LeftPivot,
  leftAsSaved,
  leftOutOf,
  nameOf,
  newPivot,
  newPivotChart,
  noRoomFor,
  noteRemarks,
  type Pivot,
  type PivotLayout,
  type PivotOnSheet,
  type PivotPlan,
  type PivotResult,
  type PivotSrc,
  parsePivotSource,
  pivotAt,
  planPivot,
  readInVain,
  refreshPivots,
  removePivot,
  shownRects,
  summedColumns,
  writePivot,
} from '../../../engine/data/pivot/index.ts'
import { CHART_HEIGHT, CHART_WIDTH } from '../../../engine/drawing/chart/new-chart.ts'
import type { Chart } from '../../../engine/drawing/records.ts'
import type { Cell } from '../../../engine/workbook/cell.ts'
import { copyOf } from '../../../engine/workbook/plain-data.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend, extendLater } from '../../compose.ts'
import { keepTrue, toast, toastOfChange } from '../../widgets/index.ts'
import { OCCUPIED } from '../../window/messages.ts'
import { drawingsOf, type Scope, SHEETS, WORKBOOK } from '../../window/undo/index.ts'
import { noteUnmended, tellSummedTexts } from '../notices/index.ts'
import { formulasThat } from '../rows-columns/lines.ts'
import { installPivotAreas } from './areas.ts'
import { installPivotMenu } from './cell-menu.ts'
import { installPivotCells } from './cells.ts'
import { installPivotDialogs } from './create-dialog.ts'
import { endOldNotice, installOldPivots, tellOutOfDate } from './out-of-date.ts'
import { installPivotPane } from './pane.ts'
import { installPivotSettings } from './settings.ts'

/** Where a new pivot table goes; without a sheet onto the active one. */
export interface PivotPlace {
  r: number
  c: number
  sheet?: Sheet
}

interface NewPivotOptions {
  /** Areas and settings that it begins with. */
  fields?: Partial<PivotLayout>
  /** A chart that shows it is added as well, with these settings. */
  chart?: Partial<Chart> | undefined
}

/**
 * Has the active cell stay in its pivot table when that gets smaller: the pane and the ribbon go on showing what it
 * has.
 */
function keepInside(app: App): () => void {
  const id = app.pivotHere()?.id
  return () => {
    const pivot = id === undefined || app.pivotHere() ? undefined : findPivot(app.wb, id)?.pv
    const body = pivot && shownRects(pivot).at(-1)
    if (!body) return
    const { r, c } = app.sel.active
    const at = { r: Math.min(body.r2, Math.max(body.r1, r)), c: Math.min(body.c2, Math.max(body.c1, c)) }
    app.sel = { ranges: [{ r1: at.r, c1: at.c, r2: at.r, c2: at.c }], active: at, anchor: at }
  }
}

/** Adds a chart that follows a pivot table beside it, inside the caller's step. */
function drawPivotChart(app: App, sheet: Sheet, pivot: Pivot, { type = 'column', ...options }: Partial<Chart>): Chart {
  // Below the box of a report without fields the chart would be out of sight, and far from the report later.
  const hasFields = [pivot.rows, pivot.cols, pivot.vals, pivot.filters].some(({ length }) => length > 0)
  const page = hasFields ? undefined : { w: Infinity, h: Infinity }
  const anchor = app.placeBeside(pivot.out ?? null, CHART_WIDTH, CHART_HEIGHT, sheet, page)
  const chart = newPivotChart(sheet, pivot, type, { anchor, ...options })
  sheet.charts.push(chart)
  followPivot(sheet, pivot, computePivot(sheet.wb, pivot))
  return chart
}

/** Has the window go to a new pivot table; of a long one to its beginning. */
function showPivot({ grid }: App, { anchor, out }: Pivot): void {
  if (out) grid.scrollIntoView(out.r2, out.c2)
  grid.scrollIntoView(anchor.r, anchor.c)
}

/** Gives a record everything that another one has, and nothing else. */
function become(record: Pivot, next: Pivot): void {
  for (const name of Object.keys(record)) if (!(name in next)) Reflect.deleteProperty(record, name)
  Object.assign(record, next)
}

/** What a change of a pivot table touches. */
function scopeOf({ sheet, pivot, before, out, beside }: PivotPlan): Scope {
  const changes = [{ type: 'pivots' as const, sheet }]
  // Charts on other sheets follow it, too.
  const isSeenElsewhere = chartsOf(sheet, pivot).some(({ home }) => home !== sheet)
  return isSeenElsewhere
    ? { ...WORKBOOK, changes }
    : { type: 'cells', sheet, rects: [...before, out, ...(beside ? [beside.area] : [])], changes }
}

/** Whether a pivot table may be written: where it would cover plain data, the user decides. */
export async function mayWrite(app: App, { pivot, problem }: PivotPlan): Promise<boolean> {
  if (!problem) return true
  if (problem.kind === 'data' || problem.kind === 'array') return app.dialogs.confirm(OCCUPIED)
  await app.dialogs.alert(noRoomFor(pivot, problem))
  return false
}

/** Tells of pivot tables that stayed as they were. */
function tellLeft(app: App, left: readonly LeftPivot[]): void {
  if (left.length > 0) void app.dialogs.alert(left.map(({ pv, problem }) => noRoomFor(pv, problem)).join('\n'))
}

/** What each window said last of what pivot tables leave out: the next refresh knows better. */
const toldLeftOut = new WeakMap<App, readonly HTMLElement[]>()

/**
 * Notes what stands beside pivot tables that are refreshed. The answer says then what of their data they no longer
 * show, and what the user typed beside rows that are elsewhere now.
 */
function beforeRefresh(app: App, pivots: readonly PivotOnSheet[]): () => void {
  const remarks = pivots.map(({ sheet, pv }) => ({ name: pv.name, countStrayed: noteRemarks(sheet, pv) }))
  return () => {
    for (const notice of toldLeftOut.get(app) ?? []) notice.remove()
    const ids = new Set(pivots.map(({ pv }) => pv.id))
    const leftOut = (): string[] =>
      leftOutOf(
        app.wb,
        app.allPivots().filter(({ pv }) => ids.has(pv.id)),
      )
    const strayed = remarks.flatMap(({ name, countStrayed }) => strayedText(name, countStrayed()) ?? [])
    const missing = leftOut().map(text => tellWhile(text, () => leftOut().includes(text)))
    const told = [...missing, ...strayed.map(text => toastOfChange(text, 8000, undefined, null))]
    toldLeftOut.set(
      app,
      told.filter(notice => notice !== null),
    )
  }
}

function strayedText(name: string, count: number): string | null {
  if (count === 0) return null
  const entries =
    count === 1
      ? '1 entry stands beside another row now, or has none'
      : `${count} entries stand beside other rows now, or have none`
  return `The rows of ${name} have moved, but what you typed beside them has not: ${entries}. Undo brings the earlier rows back.`
}

/** New items that are named one by one. */
const MOST_NAMED = 3

/** Says which new items of a field a pivot table counts beside those that were chosen. */
function newItemsOf(pivot: Pivot, [field, labels]: [string, string[]]): string {
  const names = labels.slice(0, MOST_NAMED).map(label => `"${itemNameOf(pivot, field, label) ?? label}"`)
  const more = labels.length > MOST_NAMED ? ` and ${labels.length - MOST_NAMED} more` : ''
  const [are, count, them] = labels.length > 1 ? ['are', 'count', 'them'] : ['is', 'counts', 'it']
  return `${names.join(', ')}${more} ${are} new in ${nameOf(pivot, field)} and ${count}, too. Choose again to leave ${them} out.`
}

/**
 * What users can't see of a pivot table: months that add up several years, new items beside those that they chose, and
 * formulas whose figures it no longer shows.
 */
function unseenOf({ sheet, pv }: PivotOnSheet): string[] {
  const months = (pv.mixedYears ?? []).map(field => {
    const period = groupOf(pv, field) === 'quarters' ? 'quarter' : 'month'
    return `each ${period} adds up all years of ${nameOf(pv, field)}. For years, right-click a ${period}: PivotTable → Group Dates.`
  })
  const added = Object.entries(pv.added ?? {}).map(items => newItemsOf(pv, items))
  return [...months, ...added, readInVain(sheet, pv) ?? []].flat()
}
type Unseen = ReadonlyMap<string, readonly string[]>

/** The same of all pivot tables that were laid out here before. */
const unseenIn = (app: App): Unseen => {
  const known = app.allPivots().filter(({ pv }) => pv.mixedYears)
  return new Map(known.map(pivot => [pivot.pv.id, unseenOf(pivot)]))
}

/** Says something of a changed pivot table for as long as it is so. */
function tellWhile(text: string, isTrue: () => boolean): HTMLElement | null {
  const notice = toastOfChange(text, 8000, undefined, null)
  keepTrue(notice, () => (isTrue() ? text : null))
  return notice
}

/**
 * Says what a change has brought of that, and which amounts the totals of the pivot tables that it laid out leave out.
 */
function tellUnseen(app: App, before: Unseen, laidOut: readonly Pivot[]): void {
  endOldNotice(app, laidOut)
  tellSummedTexts(
    app,
    laidOut.flatMap(pivot => summedColumns(app.wb, pivot)),
  )
  const saysStill = (id: string, text: string): boolean => {
    const now = app.findPivot(id)
    return now !== null && unseenOf(now).includes(text)
  }
  for (const pivot of app.allPivots()) {
    const { id, name } = pivot.pv
    const known = before.get(id)
    const news = known ? unseenOf(pivot).filter(text => !known.includes(text)) : []
    for (const text of news) tellWhile(`${name}: ${text}`, () => saysStill(id, text))
  }
}

/** Tells of formulas that read another column of a pivot table than before. */
function tellMisled(app: App, misled: readonly Cell[]): void {
  const which = formulasThat('read', misled, app.sheet)
  const text = `${which} another column of a PivotTable than before. Change the column there, or undo this.`
  const unmended = noteUnmended(misled)
  if (which !== null) tellWhile(text, () => unmended().some(isMisled))
}

const operations = {
  // ---- finding ----

  allPivots(this: App): PivotOnSheet[] {
    return allPivots(this.wb)
  },
  findPivot(this: App, id: string): PivotOnSheet | null {
    return findPivot(this.wb, id)
  },
  /** The pivot table that shows a cell. */
  pivotAt(this: App, r: number, c: number, sheet?: Sheet): Pivot | null {
    return pivotAt(sheet ?? this.sheet, r, c)
  },
  /** The pivot table at the active cell. */
  pivotHere(this: App): Pivot | null {
    const { r, c } = this.sel.active
    return pivotAt(this.sheet, r, c)
  },
  /** The report filter whose value a cell of the active sheet shows. */
  pivotFilterCell(this: App, r: number, c: number): { pv: Pivot; f: string } | null {
    return filterAt(this.sheet, r, c)
  },
  /** What a typed text names as a source; null when that is nothing a pivot table can read. */
  parsePivotSource(this: App, text: string): PivotSrc | null {
    return parsePivotSource(this.wb, text, this.sheet)
  },

  // ---- making ----

  /**
   * Makes a pivot table as one step, at a place that is free or on a new sheet, and goes there; null when it can't be
   * made.
   */
  createPivot(
    this: App,
    src: PivotSrc,
    place: PivotPlace | null = null,
    { fields, chart }: NewPivotOptions = {},
  ): Pivot | null {
    const { wb, sheet: active } = this
    const on = place && (place.sheet ?? active)
    const scope: Scope = on ? { ...WORKBOOK, changes: [{ type: 'pivots', sheet: on }] } : SHEETS
    const made = this.act('Insert PivotTable', scope, () => {
      const sheet = on ?? wb.addSheet(undefined, wb.sheets.indexOf(active))
      const pivot = newPivot(wb, src, place ? { r: place.r, c: place.c } : { r: 2, c: 0 }, fields)
      sheet.pivots.push(pivot)
      const plan = planPivot(sheet, pivot)
      const { problem } = plan
      if (problem && problem.kind !== 'data' && problem.kind !== 'array') throw new Error(noRoomFor(pivot, problem))
      writePivot(plan)
      return { sheet, pivot }
    })
    if (!made) return null
    const { sheet, pivot } = made
    this.activateSheet(sheet)
    this.selectCell(pivot.anchor.r, pivot.anchor.c)
    this.openPivotPane()
    this.refreshPivotTabs(true)
    showPivot(this, pivot)
    tellUnseen(this, new Map([[pivot.id, []]]), [pivot])
    if (chart) {
      // It finds its place in sight, which is around the pivot table only now.
      const first = this.undo.undos.at(-1)
      this.addPivotChart(pivot, chart.type, chart)
      this.undo.join(first)
      showPivot(this, pivot)
    }
    return pivot
  },

  // ---- changing ----

  /**
   * Writes pivot tables with their present fields onto their sheets, inside the caller's step. Those that have no room
   * stay as they were, and one message tells the user.
   */
  layoutPivots(this: App, pivots: readonly PivotOnSheet[]): void {
    const before = unseenIn(this)
    const stay = keepInside(this)
    const misled = new Set<Cell>()
    const left = refreshPivots(pivots, ({ sheet, pivot, result }, others) => {
      for (const cell of others) misled.add(cell)
      this.updatePivotCharts(sheet, pivot, result)
    })
    stay()
    tellLeft(this, left)
    tellMisled(this, [...misled])
    tellUnseen(
      this,
      before,
      pivots.map(({ pv }) => pv),
    )
  },

  /**
   * Changes a pivot table and lays it out again, as one step; with no change it is only refreshed. `pivot` may be a
   * record from before an undo: the one on the sheet is changed. Where the new cells would cover data, the user is
   * asked first, and the change happens after the answer.
   */
  updatePivot(this: App, pivot: Pivot, label = 'PivotTable', change?: (pivot: Pivot) => void): void {
    const found = findPivot(this.wb, pivot.id)
    if (!found) return
    const { sheet, pv } = found
    const next = copyOf(pv)
    const values = [...next.vals]
    change?.(next)
    followValues(next, values)
    const plan = planPivot(sheet, next, pv)
    const repeat = (): void => {
      const here = this.pivotHere()
      if (here) this.updatePivot(here, label, change)
    }
    const write = (): void => {
      const write = (): boolean => {
        const stored = findPivot(this.wb, pivot.id)
        if (!stored) return false
        const stay = keepInside(this)
        become(stored.pv, next)
        misled = writePivot({ ...plan, pivot: stored.pv })
        stay()
        this.updatePivotCharts(sheet, stored.pv, plan.result)
        return true
      }
      const before = unseenIn(this)
      let misled: Cell[] = []
      if (this.act(label, scopeOf(plan), write, repeat)) {
        tellMisled(this, misled)
        tellUnseen(this, before, [next])
      }
      this.renderPivotPane()
    }
    if (!plan.problem) write()
    else if (!this.refusesChange(scopeOf(plan))) void mayWrite(this, plan).then(may => may && write())
  },
  /** Tells of a pivot table on the active sheet that shows older figures than its data has now. */
  tellOldPivots(this: App): void {
    tellOutOfDate(this)
  },
  /** Lays a pivot table out again from what its source holds now; without one that at the active cell. */
  refreshPivot(this: App, pivot?: Pivot): void {
    const own = pivot ?? this.pivotHere()
    if (!own) return
    const tell = beforeRefresh(
      this,
      this.allPivots().filter(({ pv }) => pv.id === own.id),
    )
    this.updatePivot(own, 'Refresh')
    tell()
  },
  /** The same for all of the workbook as one step; false when it has none. */
  refreshAllPivots(this: App): boolean {
    const pivots = this.allPivots()
    const left = leftAsSaved(this.wb)
    if (left) toast(left, 8000)
    if (pivots.length === 0) return left !== null
    const changes = [...new Set(pivots.map(({ sheet }) => sheet))].map(sheet => ({ type: 'pivots' as const, sheet }))
    const tell = beforeRefresh(this, pivots)
    this.act('Refresh All', { ...WORKBOOK, changes }, () => this.layoutPivots(this.allPivots()))
    this.renderPivotPane()
    tell()
    return true
  },
  /** Takes all fields out of the pivot table at the active cell. */
  clearPivot(this: App): void {
    const pivot = this.pivotHere()
    if (!pivot) return
    this.updatePivot(pivot, 'Clear PivotTable', changed => {
      Object.assign(changed, { rows: [], cols: [], vals: [], filters: [], hidden: {} })
    })
  },
  /** Deletes the pivot table at the active cell, with its cells and the charts that show it. */
  deletePivot(this: App): void {
    const pivot = this.pivotHere()
    const { sheet } = this
    if (!pivot) return
    const scope: Scope = { type: 'cells', sheet, rects: shownRects(pivot), changes: [{ type: 'pivots', sheet }] }
    this.act(
      'Delete PivotTable',
      scope,
      () => removePivot(sheet, pivot),
      () => this.deletePivot(),
    )
    this.renderPivotPane()
    this.refreshPivotTabs(true)
  },
  // ---- charts ----

  /** Adds a chart that follows a pivot table, and selects it. */
  addPivotChart(this: App, pivot: Pivot, type: Chart['type'] = 'column', options: Partial<Chart> = {}): void {
    const found = findPivot(this.wb, pivot.id)
    if (!found) return
    const { sheet, pv } = found
    const chart = this.act('Insert PivotChart', drawingsOf(sheet), () =>
      drawPivotChart(this, sheet, pv, { ...options, type }),
    )
    if (!chart) return
    this.showWhole(chart)
    this.selectChart(chart.id)
  },
  /** Has the charts of a pivot table follow what was laid out, inside the caller's step. */
  updatePivotCharts(sheet: Sheet, pivot: Pivot, result: PivotResult | { error: string }): void {
    followPivot(sheet, pivot, result)
  },
  /** Adds a chart for the pivot table at the active cell; without one, asks for a new pivot table first. */
  insertPivotChart(this: App): void {
    const pivot = this.pivotHere()
    if (pivot) this.addPivotChart(pivot)
    else void this.insertPivot({ chart: true })
  },
}
type PivotTables = typeof operations
declare module '../../app.ts' {
  interface App extends PivotTables {}
}

export function installPivots(app: typeof App): void {
  extend(app, operations)
  installPivotDialogs(app)
  installPivotCells(app)
  installPivotMenu(app)
  installPivotSettings(app)
  installPivotAreas(app)
  installPivotPane(app)
  installOldPivots(app)
  extendLater(
    app,
    ['pivotFieldSettings', 'pivotFilterMenu', 'pivotItemFilter', 'pivotItemOrder', 'valueFieldSettings'],
    async () => (await import('./field-dialogs.ts')).installPivotFieldDialogs(app),
  )
  extendLater(app, ['recommendedPivots'], async () => (await import('./recommended.ts')).installRecommendedPivots(app))
}
