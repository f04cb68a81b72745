// Slicers and timelines in the window. A click filters tables and pivot tables as one step to undo, and the charts that
// show them follow.
import {
  allPivots,
  chartsOf,
  controlsAmong,
  isControl,
  type PivotOnSheet,
  pivotsOf,
  type Slicer,
  type Timeline,
} from '../../../engine/data/pivot/index.ts'
import {
  afterClick,
  afterDrag,
  type Chosen,
  criterionFor,
  type Days,
  hiddenFor,
  type SlicedColumn,
  type SlicerModel,
  slicedColumn,
} from '../../../engine/data/slicers/index.ts'
import type { DrawingObject } from '../../../engine/drawing/records.ts'
import { filterBottom } from '../../../engine/edit/filter/rows.ts'
import type { ObjectRecord } from '../../../engine/workbook/records.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend, wrap } from '../../compose.ts'
import { toast } from '../../widgets/index.ts'
import { besideCells, type Scope, settingOf, WORKBOOK } from '../../window/undo/index.ts'
import { unfoldFound } from '../lists/filter/index.ts'
import { tellWholeTotals } from '../lists/filter/whole-totals.ts'
import { installSlicerDialogs } from './dialogs.ts'
import { addSlicerKinds } from './kinds.ts'
import { installSlicerMenus } from './menus.ts'
import { installSlicerMouse } from './mouse.ts'
import { type SlicerState, slicerModelOf } from './state.ts'

const state: SlicerState = {
  _slicerScroll: new Map(),
  _tlScrolled: new Set(),
  _slicerPreview: null,
  _tlPreview: null,
  slicerFocus: null,
}

/** The object with an id among others and in their groups. */
function findDeep(objects: readonly ObjectRecord[], id: string): ObjectRecord | null {
  for (const object of objects) {
    const found = object.id === id ? object : findDeep(object.children ?? [], id)
    if (found) return found
  }
  return null
}

interface ControlOnSheet {
  home: Sheet
  control: Slicer | Timeline
}

/** A control and all others of its kind for the same field of the same pivot tables, which let the same through. */
function twinsOf({ wb }: App, { kind, src }: Slicer | Timeline): ControlOnSheet[] {
  const filtered = JSON.stringify(src)
  return wb.sheets.flatMap(home =>
    controlsAmong(home.objects)
      .filter(control => control.kind === kind && JSON.stringify(control.src) === filtered)
      .map(control => ({ home, control })),
  )
}

/** What a change of pivot tables touches when controls on some sheets make it. */
function scopeOf(host: Sheet, pivots: readonly PivotOnSheet[], controls: readonly ControlOnSheet[] = []): Scope {
  const sheets = [...new Set(pivots.map(({ sheet }) => sheet))]
  const changes = sheets.map(sheet => ({ type: 'pivots' as const, sheet }))
  const charts = pivots.flatMap(({ sheet, pv }) => chartsOf(sheet, pv))
  const isHere = [...sheets, ...[...charts, ...controls].map(({ home }) => home)].every(sheet => sheet === host)
  return isHere ? { type: 'sheet', sheet: host, changes } : { ...WORKBOOK, changes }
}

/** Filters a column of a table; with null all of it shows. */
function filterColumn(app: App, { sheet, t, c }: SlicedColumn, model: SlicerModel, labels: Chosen): void {
  // A table whose buttons are off filters nothing.
  if (!t.showFilter) Object.assign(t, { showFilter: true, criteria: {} })
  if (labels) t.criteria[c] = criterionFor(model, labels)
  else delete t.criteria[c]
  app.computeFilteredRows(sheet)
  if (labels) unfoldFound(sheet, t, filterBottom(sheet, t))
}

/** Slicers and timelines of which the user knows that some pivot tables don't follow them. */
const told = new Set<string>()

/** The pivot tables of a control that are only kept as their file has them. */
function keptOf({ wb }: App, o: Slicer | Timeline): { name: string }[] {
  const ids = pivotsOf(o)
  return [...wb.sheets.flatMap(({ keptPivots }) => keptPivots), ...wb.chartPivots].filter(({ id }) => ids.includes(id))
}

/** Names the pivot tables that a control can't filter, after the first click on it. */
function tellUnfollowed(app: App, o: Slicer | Timeline): void {
  if (told.has(o.id)) return
  told.add(o.id)
  const kept = keptOf(app, o)
  if (kept.length === 0) return
  const names = kept.map(({ name }) => `"${name}"`).join(', ')
  toast(`Still as the file has it, because it can't be used here: PivotTable ${names}.`, 8000)
}

const operations = {
  ...state,

  // ---- finding ----

  /** The first sheet that has an object with an id, also in a group. */
  sheetOfObjId(this: App, id: string): Sheet | null {
    return this.wb.sheets.find(({ objects }) => findDeep(objects, id)) ?? null
  },
  /** The sheet on which an object lies, by itself or by its id; the active one when it is gone. */
  sheetOfObj(this: App, o: ObjectRecord): Sheet {
    return this.wb.sheets.find(({ objects }) => objects.includes(o)) ?? this.sheetOfObjId(o.id) ?? this.sheet
  },
  /** An object by its id, also in a group; on the active sheet unless another is given. */
  findObjDeep(this: App, id: string, sheet?: Sheet): DrawingObject | null {
    return findDeep((sheet ?? this.sheet).objects, id) as DrawingObject | null
  },
  /** The pivot tables that slicers and timelines among some objects filter now. */
  pivotsFilteredBy(this: App, objects: readonly ObjectRecord[]): PivotOnSheet[] {
    const filtering = controlsAmong(objects).filter(o =>
      o.kind === 'timeline' ? o.sel : o.hiddenItems && o.hiddenItems.length > 0,
    )
    const ids = new Set(filtering.flatMap(pivotsOf))
    return allPivots(this.wb).filter(({ pv }) => ids.has(pv.id))
  },
  /** What a slicer shows. */
  slicerModel(this: App, o: Slicer): SlicerModel {
    return slicerModelOf(this, o)
  },

  // ---- filtering ----

  /** Has a slicer let only items with some labels through, or all with null. */
  slicerApply(this: App, o: Slicer, labels: Chosen, label = 'Slicer'): void {
    const model = slicerModelOf(this, o)
    if (o.src.table === undefined) {
      if (model.error) return
      this.controlAct(o, label, stored => {
        if (stored.kind === 'slicer') stored.hiddenItems = hiddenFor(model, labels)
      })
      return
    }
    const column = slicedColumn(this.wb, o)
    if (!column) return
    if (!column.t.header) {
      const { name } = column.t
      void this.dialogs.alert(
        `The table ${name} has no header row, and so it can't be filtered. Turn it on first: Table Design → Header Row.`,
      )
      return
    }
    const change = (): boolean => {
      const now = slicedColumn(this.wb, o)
      if (now) filterColumn(this, now, model, labels)
      return now !== null
    }
    const done = this.act(label, settingOf(column.sheet, 'filter'), change, () => this.slicerApply(o, labels, label))
    const { sheet, t } = column
    if (done && labels && sheet === this.sheet) tellWholeTotals(this, sheet, { ...t, r2: filterBottom(sheet, t) })
  },
  /** Changes a slicer or timeline of pivot tables and lays these out again, as one step. */
  controlAct(this: App, o: Slicer | Timeline, label: string, mutate: (stored: Slicer | Timeline) => void): void {
    const ids = pivotsOf(o)
    const pivots = (): PivotOnSheet[] => allPivots(this.wb).filter(({ pv }) => ids.includes(pv.id))
    if (pivots().length === 0 && o.saved) {
      // It would show what it doesn't do.
      told.delete(o.id)
      tellUnfollowed(this, o)
      return
    }
    const change = (): boolean => {
      const stored = this.findObjDeep(o.id, this.sheetOfObj(o))
      if (!stored || !isControl(stored)) return false
      const twins = twinsOf(this, stored)
      mutate(stored)
      for (const { control } of twins) {
        if (control.kind === 'timeline') control.sel = stored.kind === 'timeline' ? (stored.sel ?? null) : null
        else if (stored.kind === 'slicer') control.hiddenItems = [...(stored.hiddenItems ?? [])]
      }
      this.layoutPivots(pivots())
      return true
    }
    const repeat = (): void => this.controlAct(o, label, mutate)
    const done = this.act(label, scopeOf(this.sheetOfObj(o), pivots(), twinsOf(this, o)), change, repeat)
    if (done) tellUnfollowed(this, o)
    this.renderPivotPane()
  },
  /** Changes how one object looks or behaves, not what it filters, as one step. */
  objActOn<T extends Slicer | Timeline>(this: App, o: T, label: string, change: (stored: T) => void): void {
    const sheet = this.sheetOfObj(o)
    this.act(label, besideCells(sheet), () => {
      const stored = this.findObjDeep(o.id, sheet)
      if (stored?.kind !== o.kind) return false
      change(stored as T)
      return true
    })
  },

  /** A click on a button; one that `adds` selects it or not besides the others. */
  slicerClick(this: App, o: Slicer, at: number, adds: boolean): void {
    const labels = afterClick(slicerModelOf(this, o), at, adds || o.multi === true)
    if (labels !== undefined) this.slicerApply(o, labels)
  },
  /** A drag from one button to another. */
  slicerRange(this: App, o: Slicer, from: number, to: number, adds: boolean): void {
    this.slicerApply(o, afterDrag(slicerModelOf(this, o), from, to, adds))
  },
  /** Has a slicer or timeline let everything through. */
  slicerClear(this: App, o: DrawingObject): void {
    if (o.kind === 'timeline') this.timelineSet(o, null)
    else if (o.kind === 'slicer' && slicerModelOf(this, o).filtered) this.slicerApply(o, null, 'Clear Filter')
  },
  /** Has a timeline let only some days through, or all with null. */
  timelineSet(this: App, o: Timeline, days: Days | null): void {
    if (!days && !o.sel) return
    this.controlAct(o, days ? 'Timeline' : 'Clear Filter', stored => {
      if (stored.kind === 'timeline') stored.sel = days && { from: days.from, to: days.to }
    })
  },
}
type Slicers = typeof operations
declare module '../../app.ts' {
  interface App extends Slicers {}
}

export function installSlicers(app: typeof App): void {
  addSlicerKinds()
  extend(app, operations)
  installSlicerMouse(app)
  installSlicerMenus(app)
  installSlicerDialogs(app)
  // What a deleted slicer or timeline has hidden shows again.
  wrap(app, 'deleteObjs', remove => {
    return function () {
      const selected = this.selectedObjs()
      const pivots = this.pivotsFilteredBy(selected)
      if (pivots.length === 0) {
        remove.call(this)
        return
      }
      if (this.drawingsLocked(selected)) return
      const ids = new Set(selected.map(({ id }) => id))
      this.act(
        'Delete',
        scopeOf(this.sheet, pivots),
        () => {
          this.sheet.objects = this.sheet.objects.filter(({ id }) => !ids.has(id))
          this.layoutPivots(pivots)
        },
        () => this.deleteObjs(),
      )
      this.selectObjs([])
    }
  })
}
