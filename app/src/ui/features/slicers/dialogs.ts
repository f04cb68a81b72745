// The dialogs that insert slicers and timelines, and the settings of a slicer.
import {
  addControls,
  dateFieldsOf,
  fieldsOf,
  type SlicerTarget,
  slicedColumn,
  slicedPivot,
} from '../../../engine/data/slicers/index.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { chk, field, group, inp, radios, remark, stack } from '../../widgets/dialogs.ts'
import { el, toast } from '../../widgets/index.ts'
import { drawingsOf } from '../../window/undo/index.ts'

const NO_SOURCE = "The PivotTable's source data is gone."
const NO_TARGET =
  'Click a cell in a table or a PivotTable first, then click Slicer.\n\nTo make a table from a list, select it and press Ctrl+T.'
const NO_PIVOT = 'Click a cell in a PivotTable first, then click Timeline.'
const ONLY_TABLE =
  'Timelines work with PivotTables. Make a PivotTable from this table (Insert > PivotTable), then add a timeline to it.'
const NO_DATES =
  'This PivotTable has no field formatted as a date. Format the date column as a date (Home > Number Format > Short Date), refresh the PivotTable, and try again.'

/** Asks for some of a list of fields; null when cancelled. */
async function askFields(
  app: App,
  title: string,
  text: string,
  fields: readonly string[],
  isOn = false,
): Promise<string[] | null> {
  const checks = fields.map(name => chk(name, isOn))
  checks[0]?.[1].toggleAttribute('autofocus', true)
  const list = el(
    'div',
    { class: 'checkList fieldChoice' },
    checks.map(([label]) => label),
  )
  if (!(await app.dialogs.form(title, stack(el('div', null, text), list), { width: 280 }))) return null
  return fields.filter((_, i) => checks[i]![1].checked)
}

function insert(app: App, kind: 'slicer' | 'timeline', target: SlicerTarget, fields: readonly string[]): void {
  if (fields.length === 0) return
  const { sheet } = app
  const label = kind === 'slicer' ? 'Insert Slicer' : 'Insert Timeline'
  const added = app.act(
    label,
    drawingsOf(sheet),
    () => addControls(kind, sheet, target, fields, (cells, w, h) => app.placeBeside(cells, w, h)),
    () => (kind === 'slicer' ? app.insertSlicerDialog() : app.insertTimelineDialog()),
  )
  if (!added) return
  app.selectObjs(added.map(({ id }) => id))
  app.showWhole(added[0]!)
  if (kind === 'timeline') {
    toast('Timeline added. Click a month, or drag across months, to filter the PivotTable.')
  } else {
    toast(
      added.length > 1
        ? 'Slicers added. Click the buttons to filter.'
        : 'Slicer added. Click its buttons to filter; Ctrl+click picks more than one.',
    )
  }
}

const operations = {
  /**
   * What new slicers and timelines filter: the table or pivot table at the active cell, or that of a selected slicer.
   */
  slicerTarget(this: App): SlicerTarget | null {
    const { wb, sheet } = this
    const { r, c } = this.sel.active
    const table = wb.tableAt(sheet, r, c)
    if (table) return { sheet, table }
    const pivot = this.pivotAt(r, c)
    if (pivot) return { sheet, pivot }
    for (const o of this.selectedObjs()) {
      if (o.kind !== 'slicer' && o.kind !== 'timeline') continue
      const column = o.kind === 'slicer' ? slicedColumn(wb, o) : null
      if (column) return { sheet: column.sheet, table: column.t }
      const found = slicedPivot(wb, o)
      if (found) return { sheet: found.sheet, pivot: found.pv }
    }
    return null
  },

  async insertSlicerDialog(this: App): Promise<void> {
    const title = 'Insert Slicers'
    const target = this.slicerTarget()
    if (!target) {
      await this.dialogs.alert(NO_TARGET, title)
      return
    }
    if (this.drawingsLocked()) return
    const fields = fieldsOf(target)
    if (!fields) {
      await this.dialogs.alert(NO_SOURCE)
      return
    }
    const { table, pivot } = target
    const text = table
      ? `Pick the columns of ${table.name} to filter with:`
      : `Pick the fields of ${pivot.name} to filter with:`
    const chosen = await askFields(this, title, text, fields)
    if (chosen) this.insertSlicers(target, chosen)
  },
  async insertTimelineDialog(this: App): Promise<void> {
    const title = 'Insert Timelines'
    const target = this.slicerTarget()
    if (!target?.pivot) {
      await this.dialogs.alert(target ? ONLY_TABLE : NO_PIVOT, title)
      return
    }
    if (this.drawingsLocked()) return
    const fields = dateFieldsOf(this.wb, target.pivot)
    if (!fields) {
      await this.dialogs.alert(NO_SOURCE)
      return
    }
    if (fields.length === 0) {
      await this.dialogs.alert(NO_DATES, title)
      return
    }
    const text = `Pick the date fields of ${target.pivot.name} to filter with:`
    const chosen = await askFields(this, title, text, fields, fields.length === 1)
    if (chosen) this.insertTimelines(target, chosen)
  },
  /** Adds a slicer for each field to the active sheet, as one step, and selects them. */
  insertSlicers(this: App, target: SlicerTarget, fields: readonly string[]): void {
    insert(this, 'slicer', target, fields)
  },
  /** The same for timelines. */
  insertTimelines(this: App, target: SlicerTarget, fields: readonly string[]): void {
    insert(this, 'timeline', target, fields)
  },

  /** The settings of the first selected slicer. */
  async slicerSettingsDialog(this: App): Promise<void> {
    const o = this.selectedObjs().find(({ kind }) => kind === 'slicer')
    if (o?.kind !== 'slicer' || this.drawingsLocked([o])) return
    const { src } = o
    const source = src.table === undefined ? `PivotTable field ${src.field}` : `${src.table} [${src.col}]`
    const caption = inp(o.caption ?? '')
    const [header, hasHeader] = chk('Display header', !o.noHeader)
    const order = radios(
      [
        ['asc', 'Ascending (A to Z)'],
        ['desc', 'Descending (Z to A)'],
      ],
      o.sort === 'desc' ? 'desc' : 'asc',
    )
    const [hide, hides] = chk('Hide items with no data', o.hideNoData === true)
    const [look, shows] = chk('Visually indicate items with no data', o.noDataLook !== false)
    const [last, isLast] = chk('Show items with no data last', o.noDataLast !== false)
    const body = stack(
      remark(`Source: ${source}`),
      field('Caption:', caption),
      header,
      group('Item sorting and filtering', order.element, hide, look, last),
    )
    if (!(await this.dialogs.form('Slicer Settings', body, { width: 330 }))) return
    this.objActOn(o, 'Slicer Settings', stored => {
      const settings = {
        noHeader: hasHeader.checked ? undefined : true,
        sort: order.value === 'desc' ? order.value : undefined,
        hideNoData: hides.checked ? true : undefined,
        noDataLook: shows.checked ? undefined : false,
        noDataLast: isLast.checked ? undefined : false,
      }
      stored.caption = caption.value
      for (const [name, value] of Object.entries(settings)) {
        if (value === undefined) delete stored[name]
        else stored[name] = value
      }
    })
  },
}
type SlicerDialogs = typeof operations
declare module '../../app.ts' {
  interface App extends SlicerDialogs {}
}

export function installSlicerDialogs(app: typeof App): void {
  extend(app, operations)
}
