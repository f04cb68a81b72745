// The window of the data model: the rows of its tables with the measures that live there, or a diagram of them all.
import { isSameName } from '../../../engine/core/index.ts'
import {
  addToModel,
  DaxError,
  type DaxValue,
  ensureModel,
  type Measure,
  type Model,
  modelFor,
  removeFromModel,
} from '../../../engine/data/model/index.ts'
import { cellsOf, listAt } from '../../../engine/edit/lists/list.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { button } from '../../widgets/dialogs.ts'
import { icon } from '../../widgets/icons/index.ts'
import { type Child, el, showMenuBelow, toast } from '../../widgets/index.ts'
import { LongTable, type TableColumn } from '../../widgets/long-table.ts'
import { Surface, tool, toolSeparator } from '../../widgets/surface.ts'
import { modelDiagram } from './diagram.ts'
import { show } from './formats.ts'
import { followModel } from './index.ts'

type View = 'data' | 'diagram'

const WIDTH = 1100
/** Rows of a table that show. */
const MOST_ROWS = 500
const ALL_IN = 'Every table in this workbook is in the Data Model. Make a table with Ctrl+T to add more.'
const EMPTY =
  'Click Add Table to bring in a table from this workbook, or click a cell in a table and choose Power Pivot → Add to Data Model. Then relate the tables and add measures.'
const NO_MEASURES =
  'No measures yet. A measure is a formula like Total Sales := SUM(Sales[Amount]) that a PivotTable works out for each row and column.'
const NO_LIST =
  'Click a cell in a table or a list with a header row first. Power Pivot adds it to the Data Model as a table.'

const addColumn = (): TableColumn => ({
  name: 'Add Column',
  badge: el('span', { html: icon('plus') }),
  badgeTip: 'Add a calculated column',
  class: 'opensColumn',
})

/** What the window showed last. */
const last: { view: View; table: string | null } = { view: 'data', table: null }

class ModelWindow {
  private readonly app: App
  private readonly surface: Surface
  private readonly tools = el('div', { class: 'modelTools' })
  private readonly body = el('div', { class: 'modelBody' })
  private readonly unfollow: () => void
  private readonly rows: LongTable
  /** The table that `rows` shows. */
  private shown = ''

  constructor(app: App) {
    this.app = app
    this.rows = new LongTable({
      label: 'Rows',
      selects: 'cell',
      numbers: true,
      onOpen: (row, column) => void (row !== null && this.openColumn(column)),
    })
    this.rows.element.addEventListener('click', ({ target }) => {
      const name = target instanceof Element && !target.closest('.columnEdge') && target.closest('.tableName')
      if (name instanceof HTMLElement) this.openColumn(Number(name.dataset['i']))
    })
    this.surface = new Surface(app, {
      name: 'dataModel',
      title: 'Power Pivot for Quintabel',
      icon: 'dataModel',
      tools: this.tools,
      body: this.body,
      maxWidth: WIDTH,
      onClose: () => this.close(),
    })
    this.unfollow = followModel(() => this.draw())
    this.surface.open()
    this.draw()
  }
  private close(): void {
    this.unfollow()
    this.surface.close()
  }

  private draw(): void {
    const model = modelFor(this.app.wb)
    const { names } = model
    if (last.table === null || !names.includes(last.table)) last.table = names[0] ?? null
    const pressed = [...this.tools.children].findIndex(tool => tool === document.activeElement)
    this.tools.replaceChildren(...this.toolsFor(names, last.table))
    const again = this.tools.children[pressed]
    if (again instanceof HTMLElement) again.focus()
    this.body.replaceChildren(...this.partsFor(model, last.table))
  }
  private partsFor(model: Model, name: string | null): HTMLElement[] {
    if (name === null) {
      return [el('div', { class: 'modelEmpty' }, el('b', null, 'The Data Model is empty.'), el('p', null, EMPTY))]
    }
    if (last.view === 'diagram') return [modelDiagram(this.app, model)]
    return [...this.dataOf(model, name), this.tabs(model.names, name)]
  }

  // ---- the bar ----

  private toolsFor(names: readonly string[], table: string | null): HTMLElement[] {
    const { app } = this
    const view = (name: View, picture: string, label: string): HTMLElement => {
      const turn = (): void => {
        last.view = name
        this.draw()
      }
      return tool(picture, label, turn, { 'aria-pressed': String(last.view === name) })
    }
    const has = (count: number) => ({ disabled: names.length < count })
    const add = tool('plus', 'Add Table', () => this.offerTables(add), {
      title: 'Add a table from this workbook to the Data Model.',
      'aria-haspopup': 'menu',
    })
    return [
      view('data', 'table', 'Data View'),
      view('diagram', 'relationships', 'Diagram View'),
      toolSeparator(),
      add,
      tool('fx', 'New Measure', () => void app.measureDialog(null, table ?? undefined), has(1)),
      tool('customCol', 'Calculated Column', () => void app.calcColumnDialog(table ?? undefined), has(1)),
      tool('relationships', 'Relationships', () => void app.relationshipsDialog(), has(2)),
      tool('delete', 'Remove Table', () => void this.removeTable(table), has(1)),
      toolSeparator(),
      tool('pivot', 'PivotTable', () => this.insertPivot(), {
        ...has(1),
        title: 'Insert a PivotTable that uses the Data Model.',
      }),
    ]
  }
  private offerTables(anchor: HTMLElement): void {
    const { app } = this
    const { tables } = ensureModel(app.wb)
    const others = app.wb.sheets
      .flatMap(sheet => sheet.tables.map(({ name }) => name))
      .filter(name => !tables.some(other => isSameName(other, name)))
    const add = (name: string): void => {
      last.table = name
      app.modelChanged('Add to Data Model', () => addToModel(app.wb, name))
    }
    const entries = others.map(name => ({ label: name, icon: 'table', run: () => add(name) }))
    showMenuBelow(entries.length > 0 ? entries : [{ label: ALL_IN, disabled: true }], anchor)
  }
  private async removeTable(name: string | null): Promise<void> {
    if (name === null) return
    const text = `Take ${name} out of the Data Model? Its measures, calculated columns and relationships go too. The table stays on its sheet.`
    if (!(await this.app.dialogs.confirm(text, 'Power Pivot', 'Remove'))) return
    last.table = null
    this.app.modelChanged('Remove from Data Model', () => removeFromModel(this.app.wb, name))
  }
  private insertPivot(): void {
    this.close()
    void this.app.insertPivot({ model: true })
  }

  // ---- the rows of a table, and its measures ----

  private dataOf(model: Model, name: string): HTMLElement[] {
    const { rows } = this
    const table = model.table(name)!
    const { cols, fmts, calc, size } = table
    const columns = cols.map((column, i) => {
      const values = table.values(i)
      const fmt = fmts[i] === 'General' ? '' : fmts[i]
      const cell = (row: number): { text: string; align?: 'right' } => {
        const value = values[row] ?? null
        if (value === null) return { text: '' }
        return { text: show(value, fmt), ...(typeof value === 'number' && { align: 'right' }) }
      }
      const problem = table.columns[i]?.formula?.error
      const badge = {
        badge: problem ? '⚠' : el('span', { html: icon('fx') }),
        badgeTip: problem ?? 'A calculated column. Click to change or delete it.',
        class: 'opensColumn',
      }
      return { column: { name: column, ...(calc.includes(column) && badge) }, cell }
    })
    const frame = el('div', { class: 'modelRows' }, rows.element)
    // Another table starts at its top.
    if (this.shown !== name) rows.element.scrollTo(0, 0)
    this.shown = name
    // Columns are as wide as their texts, which can be measured once they are on the page.
    queueMicrotask(() =>
      rows.show(
        [...columns.map(({ column }) => column), addColumn()],
        Math.min(size, MOST_ROWS),
        (r, c) => columns[c]?.cell(r) ?? '',
      ),
    )
    const note = `Showing the first ${MOST_ROWS.toLocaleString('en-US')} of ${size.toLocaleString('en-US')} rows.`
    return [
      frame,
      ...(size > MOST_ROWS ? [el('div', { class: 'muted modelNote' }, note)] : []),
      this.measuresOf(model, name),
    ]
  }
  private openColumn(at: number): void {
    const { app } = this
    const table = modelFor(app.wb).table(this.shown)
    if (!table) return
    const name = table.cols[at]
    const own = app.wb.model?.cols.find(
      column => name !== undefined && isSameName(column.table, table.name) && isSameName(column.name, name),
    )
    if (own || name === undefined) void app.calcColumnDialog(table.name, own)
  }
  private measuresOf(model: Model, name: string): HTMLElement {
    const { app } = this
    const own = ensureModel(app.wb).measures.filter(({ table }) => isSameName(table, name))
    const head = el(
      'div',
      { class: 'measuresHead' },
      el('b', null, `Measures in ${name}`),
      button('New Measure...', () => void app.measureDialog(null, name), { class: 'tool' }),
    )
    const rows: Child =
      own.length > 0 ? own.map(measure => this.measureRow(model, measure)) : el('p', { class: 'muted' }, NO_MEASURES)
    return el('div', { class: 'modelMeasures' }, head, rows)
  }
  private measureRow(model: Model, measure: Measure): HTMLElement {
    const { app } = this
    const { name, expr, fmt } = measure
    return el(
      'div',
      { class: 'measureRow' },
      el('span', { class: 'measureName' }, el('span', { html: icon('fx') }), name),
      el('span', { class: 'measureFormula', title: expr }, expr),
      resultOf(() => model.measureValue(name), fmt),
      tool('formatCells', '', () => void app.measureDialog(measure), {
        title: 'Change',
        'aria-label': `Change ${name}`,
      }),
      tool('delete', '', () => void app.deleteMeasure(name), { title: 'Delete', 'aria-label': `Delete ${name}` }),
    )
  }
  private tabs(names: readonly string[], current: string): HTMLElement {
    const tab = (name: string): HTMLElement => {
      const choose = (): void => {
        last.table = name
        this.draw()
      }
      return button(name, choose, { class: 'modelTab', 'aria-pressed': String(name === current) })
    }
    return el('div', { class: 'modelTabs' }, names.map(tab))
  }
}

/** The value of a measure for all the data, or why it has none. */
function resultOf(work: () => DaxValue, fmt: string): HTMLElement {
  try {
    return el('span', { class: 'measureValue', title: 'The value for all the data' }, show(work(), fmt))
  } catch (failure) {
    if (!(failure instanceof DaxError)) throw failure
    return el('span', { class: 'measureValue bad', title: failure.message }, `⚠ ${failure.message}`)
  }
}

const operations = {
  /** Opens the window of the data model, on a table and in a view if wanted. */
  async powerPivotWindow(this: App, table?: string, view?: View): Promise<void> {
    ensureModel(this.wb)
    if (table !== undefined) last.table = table
    if (view !== undefined) last.view = view
    new ModelWindow(this)
  },
  /** Takes the table at the active cell into the data model, a plain list as a new table, and shows it there. */
  async addToDataModel(this: App): Promise<void> {
    const { wb, sheet, dialogs } = this
    const { r, c } = this.sel.active
    const table = wb.tableAt(sheet, r, c)
    if (table && wb.model?.tables.some(name => isSameName(name, table.name))) {
      await this.powerPivotWindow(table.name)
      return
    }
    const list = table ? null : listAt(sheet, r, c)
    if (!table && (!list || list.r1 === list.r2)) {
      await dialogs.alert(NO_LIST, 'Power Pivot')
      return
    }
    const question = 'Power Pivot works with tables. Make this list a table and add it to the Data Model?'
    if (list && !(await dialogs.confirm(question, 'Create Table'))) return
    const name = this.tableForModel(table ? { table: table.name } : { s: sheet.uid, ...cellsOf(list!) })
    if (name === null) return
    toast(`${name} is in the Data Model.`)
    await this.powerPivotWindow(name)
  },
}
type ModelWindows = typeof operations
declare module '../../app.ts' {
  interface App extends ModelWindows {}
}

export function installModelWindow(app: typeof App): void {
  extend(app, operations)
}
