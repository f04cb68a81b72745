// The Watch Window: a panel over the sheet that shows what some cells come to, whatever is being worked on.
import {
  addWatches,
  namesOfCells,
  removeWatches,
  type WatchedCell,
  watchedCell,
  watchesOf,
} from '../../../engine/analysis/watches.ts'
import { areaOf } from '../../../engine/core/rects.ts'
import type { WatchRecord } from '../../../engine/workbook/records.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { closeBox } from '../../widgets/buttons.ts'
import { el, toast } from '../../widgets/index.ts'
import { LongTable } from '../../widgets/long-table.ts'
import { followPress } from '../../widgets/press.ts'

const MOST_ADDED = 200
const NONE = 'Select cells and click Add Watch to keep an eye on them while you work anywhere in the workbook.'

/** With their widths in pixels: all of them show at once, whatever stands in them. */
const COLUMNS = [
  { name: 'Book', width: 104 },
  { name: 'Sheet', width: 96 },
  { name: 'Name', width: 76 },
  { name: 'Cell', width: 58 },
  { name: 'Value', width: 104 },
  { name: 'Formula', width: 200 },
]

/** The open panel. */
class WatchPanel {
  readonly element: HTMLElement
  private readonly app: App
  private readonly table: LongTable
  private readonly hint = el('div', { class: 'muted watchHint' }, NONE)
  private watches: readonly WatchRecord[] = []
  /** What the visible rows show, read once for each picture. */
  private readonly cells = new Map<number, WatchedCell | null>()
  private names: ReadonlyMap<string, string> = new Map()

  constructor(app: App) {
    this.app = app
    this.table = new LongTable({ label: 'Watched cells', selects: 'rows', onOpen: row => this.open(row) })
    const header = el('div', { class: 'panelTitle', onPointerdown: (press: PointerEvent) => this.drag(press) }, [
      el('b', null, 'Watch Window'),
      closeBox(() => app.watchWindow()),
    ])
    const tool = (label: string, does: () => void): HTMLElement =>
      el('button', { type: 'button', class: 'tool', onClick: does }, label)
    const tools = el('div', { class: 'panelTools' }, [
      tool('Add Watch...', () => app.addWatch()),
      tool('Delete Watch', () => app.deleteWatch()),
    ])
    this.element = el('div', { class: 'floatingPanel watchWindow', role: 'region', 'aria-label': 'Watch Window' }, [
      header,
      tools,
      el('div', { class: 'watchRows' }, this.table.element, this.hint),
    ])
    this.element.addEventListener('keydown', event => this.onKey(event))
  }

  /** The watches that are selected. */
  get picked(): WatchRecord[] {
    return this.table.selection.flatMap(row => this.watches[row] ?? [])
  }
  /** Shows the cells as they are now; `changed` after the list became another one. */
  render(changed = false): void {
    const { app, table } = this
    const watches = watchesOf(app.wb)
    this.cells.clear()
    this.names = namesOfCells(app.wb)
    const isSame = watches.length === this.watches.length && !changed
    this.watches = watches
    this.hint.hidden = watches.length > 0
    if (isSame) table.refresh()
    else table.show(COLUMNS, watches.length, (row, column) => this.textAt(row, column))
  }

  private cellAt(row: number): WatchedCell | null {
    const watch = this.watches[row]
    let cell = this.cells.get(row)
    if (cell === undefined) {
      cell = watch ? watchedCell(this.app.wb, watch, this.names) : null
      this.cells.set(row, cell)
    }
    return cell
  }
  private textAt(row: number, column: number): string {
    const cell = this.cellAt(row)
    if (!cell) return ''
    const { sheet, name, address, value, formula } = cell
    return [this.app.fileName, sheet.name, name, address, value, formula][column] ?? ''
  }
  private open(row: number | null): void {
    const cell = row === null ? null : this.cellAt(row)
    if (!cell) return
    const { sheet, watch } = cell
    if (sheet.hidden) toast(`The sheet "${sheet.name}" is hidden. Unhide it to go to this cell.`)
    else this.app.goToCell(sheet, watch.r, watch.c)
  }
  private onKey(event: KeyboardEvent): void {
    event.stopPropagation()
    if (event.key === 'Delete') this.app.deleteWatch()
    else if (event.key === 'Escape') this.app.grid.canvas.focus()
    else if (event.key === 'F6') this.app.nextArea(event.shiftKey ? -1 : 1)
    else return
    event.preventDefault()
  }
  private drag(press: PointerEvent): void {
    if (press.target instanceof Element && press.target.closest('button')) return
    press.preventDefault()
    const { element } = this
    const { left, top, width } = element.getBoundingClientRect()
    const move = ({ clientX, clientY }: PointerEvent): void => {
      // The title stays in the window, or it could not be dragged back.
      const x = Math.max(60 - width, Math.min(innerWidth - 60, left + clientX - press.clientX))
      const y = Math.max(0, Math.min(innerHeight - 30, top + clientY - press.clientY))
      Object.assign(element.style, { left: `${x}px`, top: `${y}px`, right: 'auto', bottom: 'auto' })
    }
    followPress({ move })
  }
}

let panel: WatchPanel | null = null

const operations = {
  /** Opens the panel, or closes it. */
  async watchWindow(this: App): Promise<void> {
    if (panel) {
      panel.element.remove()
      panel = null
      this.watching = null
      this.grid.canvas.focus()
      return
    }
    panel = new WatchPanel(this)
    const { element } = panel
    document.body.append(element)
    panel.render(true)
    this.watching = () => panel?.render()
  },
  /** Watches the cells of the current range, too. */
  async addWatch(this: App): Promise<void> {
    const { range, sheet, wb } = this
    if (areaOf(range) > MOST_ADDED) {
      await this.dialogs.alert(`Select up to ${MOST_ADDED} cells to watch.`)
      return
    }
    addWatches(wb, sheet, range)
    this.markDirty()
    panel?.render(true)
  },
  /** Takes the selected cells off the list. */
  async deleteWatch(this: App): Promise<void> {
    const picked = panel?.picked ?? []
    if (picked.length === 0) return
    removeWatches(this.wb, picked)
    this.markDirty()
    panel?.render(true)
  },
}
type Watching = typeof operations
declare module '../../app.ts' {
  interface App extends Watching {}
}

export function installWatching(app: typeof App): void {
  extend(app, operations)
}
