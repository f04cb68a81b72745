// Tables from the window: made of a list, named, resized, styled, with a total row, and turned back into cells.
import { absRange, isSameName } from '../../../engine/core/index.ts'
import { areaOf, overlaps, WHOLE_SHEET } from '../../../engine/core/rects.ts'
import { withHiddenEnd } from '../../../engine/edit/filter/rows.ts'
import { areOnlyHeadings, detectHeader, type List, listAt } from '../../../engine/edit/lists/list.ts'
import { subtotalRows, totalsAmong } from '../../../engine/edit/lists/totals.ts'
import { hasRoomForRows } from '../../../engine/edit/room.ts'
import { dissolveTable, MERGED, nameProblem, OVERLAPS } from '../../../engine/edit/tables/making.ts'
import {
  headerNeedsRow,
  resize,
  resizeNeedsRow,
  switchHeader,
  switchTotals,
  totalNeedsRow,
  writeTotal,
} from '../../../engine/edit/tables/rows.ts'
import type { TableEditPlan } from '../../../engine/edit/tables/typing.ts'
import { followEntry, planEntry, syncHeaders } from '../../../engine/edit/tables/typing.ts'
import type { Rect, Style, Table } from '../../../engine/types.ts'
import type { CellAt } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { withTableStyle } from '../../../engine/workbook/table-look.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { widenForTexts } from '../../sheet/fitting/columns.ts'
import { chk, complain, field, fields, refPicker, remark, stack } from '../../widgets/dialogs.ts'
import { toast } from '../../widgets/index.ts'
import { whileCovered } from '../../window/lasting.ts'
import { placesOf, WORKBOOK } from '../../window/undo/index.ts'
import { isOneCell } from '../lists/data-area.ts'
import { tellNoRoom } from '../rows-columns/lines.ts'
import { installTableGallery } from './gallery.ts'
import { installTableGrowing } from './growing.ts'
import { createTable, parseRange, scopeFor } from './making.ts'
import { installTableRecords } from './records.ts'

export { parseRange } from './making.ts'

const HAS_SUBTOTALS = 'This list has subtotals. In a table they would count as records. What do you want to do?'
const WITH_SUBTOTALS = ['Remove Subtotals', 'Keep Them', 'Cancel'] as const
const HAS_TOTALS = 'Some of these rows sum up others. In a table they count as records, too.'

/**
 * The list that a new table is made of, without subtotals if the user wants that; undefined when they changed their
 * mind.
 */
async function listForTable(app: App): Promise<List | null | undefined> {
  const { sheet, sel } = app
  const { r, c } = sel.active
  const list = listAt(sheet, r, c)
  if (!list || subtotalRows(sheet, list).length === 0) return list
  const answer = await app.dialogs.choice(HAS_SUBTOTALS, WITH_SUBTOTALS)
  if (answer === 'Keep Them') return list
  if (answer !== 'Remove Subtotals') return undefined
  await app.removeSubtotals(list)
  // The active cell may have been that of a subtotal.
  return listAt(app.sheet, Math.min(r, list.r1 + 1), c)
}

const BAD_RANGE = "The reference isn't valid. Select the cells for the table, or type a range like A1:D20."
const BAD_SIZE =
  'The headers must remain in the same row, and the resulting table range must overlap the original table range.'

type Switch = 'bandRows' | 'bandCols' | 'firstCol' | 'lastCol' | 'showFilter'

/** The table at the active cell, or the one of a name after the selection went elsewhere. */
const again = (app: App, name: string): Table | undefined =>
  app.sheet.tables.find(table => table.name === name) ?? app.tableHere() ?? undefined

/**
 * Whether protection keeps a row of a table from coming or going; the user is told. An inserted one moves all below.
 */
function refusesRow(app: App, table: Table, r: number, isInserted: boolean): boolean {
  const { r1, c1, r2, c2 } = table
  const own = { r1: Math.min(r1, r), c1, r2: Math.max(r2, r), c2 }
  const rects = isInserted ? [own, { ...WHOLE_SHEET, r1: r }] : [own]
  return app.refusesChange(placesOf(app.sheet, rects))
}

const operations = {
  /** The table at the active cell. */
  tableHere(this: App): Table | null {
    const { r, c } = this.sel.active
    return this.wb.tableAt(this.sheet, r, c)
  },
  /**
   * Asks for the cells of a new table; in a table, gives that one the style instead. Returns the table,
   * true when it was not made after all, and null when the user changed their mind.
   */
  async createTable(this: App, style = 'TableStyleMedium2'): Promise<Table | true | null | undefined> {
    if (this.tableHere()) {
      this.setTableProp('style', style, 'Table Style')
      return undefined
    }
    if (this.sheet.protection) {
      this.protectedWarning()
      return undefined
    }
    const { r, c } = this.sel.active
    const list = isOneCell(this) ? await listForTable(this) : null
    if (list === undefined) return null
    const region = isOneCell(this) ? list : withHiddenEnd(this.sheet, this.clipRange(this.range))
    const area = region ?? { r1: r, c1: c, r2: r, c2: c }
    const [range, rangeBox] = refPicker(this, `=${absRange(area)}`, { formula: true })
    const isNamed = areOnlyHeadings(this.sheet, area) || (list?.hasHeader ?? detectHeader(this.sheet, area))
    const [headers, hasHeaders] = chk('My table has headers', isNamed)
    let made: Table | true = true
    const check = (): boolean => {
      const rect = parseRange(rangeBox.value)
      if (!rect) return complain(rangeBox, BAD_RANGE)
      const table = this.doCreateTable(rect, hasHeaders.checked, style)
      if (table) made = table
      return table !== false
    }
    const hasTotals = region !== null && totalsAmong(this.sheet, { ...region, r1: region.r1 + 1 }).length > 0
    const body = stack(
      fields(field('Where is the data for your table?', range), headers),
      hasTotals && remark(HAS_TOTALS),
    )
    return (await this.dialogs.form('Create Table', body, { check })) ? made : null
  },
  /** Asks for the cells of a new table; one that is there stays as it is. */
  newTable(this: App): void {
    if (!this.tableHere()) void this.createTable()
  },
  /** Makes a table of cells of the active sheet; false when they can't be one, which the user is told. */
  doCreateTable(this: App, area: Rect, hasHeaders: boolean, style: string | null): Table | false | undefined {
    return createTable(this, area, hasHeaders, style)
  },

  /** Changes a property of the table at the active cell. */
  setTableProp<K extends Switch | 'style'>(this: App, property: K, value: Table[K], label = 'Table'): void {
    if (!this.tableHere()) return
    const { sheet } = this
    this.act(
      label,
      { type: 'sheet', sheet },
      () => {
        const table = this.tableHere()
        if (!table) return
        table[property] = value
        if (property !== 'showFilter') return
        if (!value) table.criteria = {}
        this.computeFilteredRows(sheet)
      },
      () => this.setTableProp(property, value, label),
    )
  },
  toggleTableProp(this: App, property: Switch): void {
    const table = this.tableHere()
    if (table) this.setTableProp(property, !table[property])
  },
  /** Names the table at the active cell; false when the name is refused, which the user is told. */
  renameTableUI(this: App, typed: string): boolean {
    const table = this.tableHere()
    if (!table) return false
    const name = typed.trim()
    if (name === table.name) return true
    const problem = nameProblem(this.wb, table, name)
    if (problem) {
      void this.dialogs.alert(problem)
      return false
    }
    this.act('Rename Table', WORKBOOK, () => this.wb.renameTable(table, name))
    return true
  },
  /** Asks for the new cells of the table at the active cell. */
  async resizeTableUI(this: App): Promise<void> {
    const table = this.tableHere()
    if (!table) return
    const { sheet } = this
    const { name, r1, c1, c2 } = table
    const [range, rangeBox] = refPicker(this, `=${absRange(table)}`, { formula: true })
    let rect: Rect | null = null
    const check = (): boolean => {
      const own = parseRange(rangeBox.value)
      if (!own) return complain(rangeBox, "The reference isn't valid.")
      if (own.r1 !== r1 || own.c1 > c2 || own.c2 < c1) return complain(rangeBox, BAD_SIZE)
      if (sheet.tables.some(other => other.name !== name && overlaps(other, own))) return complain(rangeBox, OVERLAPS)
      if (sheet.merges.some(merged => overlaps(merged, own))) return complain(rangeBox, MERGED)
      rect = own
      return true
    }
    const body = fields(
      field('Select the new data range for your table:', range),
      remark('The headers must stay in the same row, and the new range must overlap the old one.'),
    )
    if (!(await this.dialogs.form('Resize Table', body, { check })) || !rect) return
    this.resizeTable(table, rect)
  },
  /** Gives a table of the active sheet other cells. */
  resizeTable(this: App, { name }: Table, area: Rect): void {
    const { sheet } = this
    const table = again(this, name)
    if (!table) return
    const needsRow = resizeNeedsRow(sheet, table, area)
    if (refusesRow(this, table, area.r2, needsRow) || this.refusesChange(placesOf(sheet, [area]))) return
    if (needsRow && !hasRoomForRows(sheet)) {
      tellNoRoom(this)
      return
    }
    this.act('Resize Table', WORKBOOK, () => {
      resize(sheet, table, area)
      this.computeFilteredRows(sheet)
    })
  },
  /** Turns the table at the active cell into plain cells that look the same, once the user agrees. */
  async convertTableToRange(this: App): Promise<void> {
    const here = this.tableHere()
    if (!here || refusesRow(this, here, here.r2, false)) return
    const { name } = here
    const isInModel = this.wb.model?.tables.some(table => isSameName(table, name))
    const loss = isInModel
      ? `\n\nThe Data Model reads ${name}: what it works out from this table will show errors.`
      : ''
    if (!(await this.dialogs.confirm(`Do you want to convert the table to a normal range?${loss}`))) return
    const change = (): void => {
      const table = again(this, name)
      if (!table) return
      dissolveTable(this.sheet, table)
      this.computeFilteredRows(this.sheet)
    }
    const run = (): unknown => this.act('Convert to Range', WORKBOOK, change)
    await whileCovered(this, 'Converting the table…', areaOf(here), run)
    this.refreshTableTab()
  },

  toggleHeaderRow(this: App): void {
    const table = this.tableHere()
    if (!table) return
    if (table.header && table.r1 === table.r2) {
      toast('A table needs at least one row besides its header.')
      return
    }
    const { sheet } = this
    const needsRow = headerNeedsRow(sheet, table)
    if (refusesRow(this, table, Math.max(0, table.r1 - Number(!table.header)), needsRow)) return
    if (needsRow && !hasRoomForRows(sheet)) {
      tellNoRoom(this)
      return
    }
    this.act(
      'Header Row',
      scopeFor(sheet, needsRow),
      () => {
        switchHeader(sheet, table)
        this.computeFilteredRows(sheet)
      },
      () => this.toggleHeaderRow(),
    )
  },
  toggleTotalRow(this: App): void {
    const table = this.tableHere()
    if (!table) return
    const { sheet } = this
    const needsRow = totalNeedsRow(sheet, table)
    if (refusesRow(this, table, table.r2 + Number(!table.totals), needsRow)) return
    if (needsRow && !hasRoomForRows(sheet)) {
      tellNoRoom(this)
      return
    }
    this.act(
      'Total Row',
      scopeFor(sheet, needsRow),
      () => {
        switchTotals(sheet, table)
        this.computeFilteredRows(sheet)
      },
      () => this.toggleTotalRow(),
    )
  },
  /** Chooses what the total row shows below a column. */
  setColumnTotal(this: App, table: Table, column: number, total: string): void {
    const { sheet } = this
    this.act('Total Row', { type: 'sheet', sheet }, () => {
      const own = sheet.tables.find(({ name }) => name === table.name)
      const chosen = own?.columns[column]
      if (!own || !chosen) return
      chosen.total = total
      if (column > 0 || total !== 'none') delete chosen.label
      writeTotal(sheet, own, column)
    })
  },
  /** The table and column whose total a cell of the active sheet shows. */
  totalsMenuFor(this: App, r: number, c: number): { t: Table; i: number } | null {
    const t = this.wb.tableAt(this.sheet, r, c)
    return t?.totals && r === t.r2 ? { t, i: c - t.c1 } : null
  },

  /** What typing a text into a cell does to a table; null when it does nothing. */
  tableEditPlan(this: App, home: CellAt, text: string): TableEditPlan | null {
    return planEntry(this.wb, home, text)
  },
  /** Carries a plan out, inside the step of the typed entry. */
  tableAfterEdit(this: App, plan: TableEditPlan, home: CellAt, _text: string): void {
    followEntry(this.wb, plan, home)
    const { uid, r, c } = home
    const table = this.sheet.uid === uid ? this.wb.tableAt(this.sheet, r, c) : null
    if (table?.header && table.r1 === r) {
      widenForTexts(this, this.sheet, { r1: r, c1: c, r2: r, c2: c })
    }
  },
  /** Makes header cells and column names of a sheet's tables agree. */
  syncTableHeaders(this: App, sheet: Sheet): void {
    syncHeaders(sheet)
  },

  /** Has the ribbon's tab for tables come and go with the active cell. */
  refreshTableTab(this: App): void {
    this.ribbon.followSelection()
  },
  openTableDesign(this: App): void {
    this.ribbon.openTab('tableDesign')
  },
  /** A cell's style over the look of the table around it. */
  tableStyled(this: App, sheet: Sheet, r: number, c: number, style: Style): Style {
    return withTableStyle(sheet, r, c, style)
  },
}
type Tables = typeof operations
declare module '../../app.ts' {
  interface App extends Tables {}
}

export function installTables(app: typeof App): void {
  extend(app, operations)
  installTableGallery(app)
  installTableGrowing(app)
  installTableRecords(app)
}
