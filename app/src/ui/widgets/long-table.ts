// A table of any length: only the rows and columns in view are there, so a million rows cost what a screen of
// them costs. The caller says how many rows there are and is asked for each cell when it comes into view.
//
//   const table = new LongTable({ label: 'Preview', selects: 'columns', numbers: true, onSelect })
//   table.show(columns, rows.length, (r, c) => rows[r][c])
//
// Rows and columns count from 0.
import { clamp } from '../../engine/core/numbers.ts'
import { type Child, el } from './elements.ts'
import { ownKeys } from './fields.ts'
import { icon } from './icons/index.ts'
import { followPress } from './press.ts'

export interface TableColumn {
  name: string
  /** Shown before the name; with `onBadge` it is a button. */
  badge?: Child
  badgeTip?: string
  /** Name of the icon on the button at the end of the header; there is none without `onMenu`. */
  menuIcon?: string
  menuTip?: string
  align?: 'left' | 'center' | 'right'
  /** Class of the header and of all cells. */
  class?: string
  /** Pixels; as wide as the first rows need when absent. */
  width?: number
}

export interface TableCell {
  text: string
  class?: string
  align?: 'left' | 'center' | 'right'
  /** The text of the cell when absent. */
  tip?: string
}
export type CellSource = (row: number, column: number) => string | TableCell

export interface LongTableOptions {
  /** What screen readers call it. */
  label: string
  /** What a click selects: the cell, its row, or the column of a header. */
  selects: 'cell' | 'rows' | 'columns'
  /** Shows the numbers of rows, from 1. */
  numbers?: boolean
  /** Class of the names in the header. */
  nameClass?: string
  /** The selection changed. */
  onSelect?: () => void
  onBadge?: (column: number, button: HTMLElement) => void
  onMenu?: (column: number, button: HTMLElement) => void
  /** Right click; the row is null on a header. */
  onContextMenu?: (row: number | null, column: number, event: MouseEvent) => void
  /** Double click, or Enter; the row is null on a header. */
  onOpen?: (row: number | null, column: number) => void
}

/** Pixels; the style sheet says the same. */
const ROW_HEIGHT = 24
const HEAD_HEIGHT = 30
const NUMBER_WIDTH = 64
const [NARROWEST, WIDEST] = [48, 280]
/** Browsers can't make elements of any height: the rows of longer tables slide under the scroll bar. */
const TALLEST = 8_000_000
/** Rows that say how wide a column has to be. */
const MEASURED = 60
/** With more columns than these, not all of them are measured. */
const MOST_MEASURED = 400
/** Rows painted beyond the visible ones, for scrolling. */
const BEYOND = 4

interface PaintedRow {
  element: HTMLElement
  cells: string
}

const cellOf = (value: string | TableCell): TableCell => (typeof value === 'string' ? { text: value } : value)

/** What a click makes of a selection: with Ctrl it adds or takes away, with Shift it goes on from the last one. */
function selectedBy(event: MouseEvent | KeyboardEvent, before: readonly number[], index: number): number[] {
  const last = before.at(-1)
  if (event.ctrlKey || event.metaKey) {
    return before.includes(index) ? before.filter(one => one !== index) : [...before, index]
  }
  if (!event.shiftKey || last === undefined) return [index]
  const from = Math.min(last, index)
  return Array.from({ length: Math.abs(last - index) + 1 }, (_, i) => from + i)
}

export class LongTable {
  readonly element: HTMLElement
  private readonly options: LongTableOptions
  private readonly sheet = el('div', { class: 'tableSheet' })
  private readonly head = el('div', { class: 'tableHead', role: 'row' })
  private readonly body = el('div', { class: 'tableRows', role: 'presentation' })
  private columns: readonly TableColumn[] = []
  private rows = 0
  private cell: CellSource = () => ''
  /** Left edges of the columns, and the right edge of the last one. */
  private edges: number[] = [0]
  /** Widths that the user gave columns, by their names. */
  private readonly widths = new Map<string, number>()
  /** The widest that each column has needed so far, by its name: columns don't jump when their values change. */
  private readonly needed = new Map<string, number>()
  private readonly painted = new Map<number, PaintedRow>()
  /** The columns whose headers are there. */
  private headed = ''
  private chosen: ReadonlySet<number> = new Set()
  /** The cell that the keyboard is on. */
  private at = { row: 0, column: 0 }
  /** Where the first visible row stands, and the place of the scroll bar that says so. */
  private top = { rows: 0, bar: 0 }

  constructor(options: LongTableOptions) {
    this.options = options
    this.sheet.append(this.head, this.body)
    this.element = el('div', { class: 'longTable', role: 'grid', tabindex: 0, 'aria-label': options.label }, this.sheet)
    this.listen()
  }

  /** Shows other columns and rows. Widths that the user chose stay with the columns' names. */
  show(columns: readonly TableColumn[], rows: number, cell: CellSource): void {
    Object.assign(this, { columns, rows, cell })
    this.at = {
      row: clamp(this.at.row, 0, Math.max(0, rows - 1)),
      column: clamp(this.at.column, 0, Math.max(0, columns.length - 1)),
    }
    const count = this.options.selects === 'columns' ? columns.length : rows
    this.chosen = new Set([...this.chosen].filter(index => index < count))
    this.element.ariaRowCount = String(rows + 1)
    this.element.ariaColCount = String(columns.length)
    for (const [i, { name, width }] of columns.entries()) {
      if (width === undefined) this.needed.set(name, Math.max(this.needed.get(name) ?? 0, this.fitted(i)))
    }
    this.sheet.style.height = `${HEAD_HEIGHT + Math.min(rows * ROW_HEIGHT, TALLEST)}px`
    this.layOut()
  }
  /** Asks for the cells in view again. */
  refresh(): void {
    this.painted.clear()
    this.body.replaceChildren()
    this.paint()
  }

  // ---- selection ----

  /** Selected rows or columns in the order in which they were selected. */
  get selection(): readonly number[] {
    return [...this.chosen]
  }
  set selection(selection: readonly number[]) {
    this.chosen = new Set(selection)
    this.layOut()
  }
  /** The cell that was clicked last, or that the arrow keys went to. */
  get current(): { readonly row: number; readonly column: number } {
    return this.at
  }
  /** Goes to a cell and scrolls there. */
  goTo(row: number, column: number): void {
    this.at = {
      row: clamp(row, 0, Math.max(0, this.rows - 1)),
      column: clamp(column, 0, Math.max(0, this.columns.length - 1)),
    }
    this.reveal()
    this.refresh()
  }
  private select(event: MouseEvent | KeyboardEvent, index: number): void {
    this.chosen = new Set(selectedBy(event, this.selection, index))
    this.paintHead()
    this.refresh()
    this.options.onSelect?.()
  }
  private choose(event: MouseEvent | KeyboardEvent, row: number, column: number): void {
    const { selects } = this.options
    this.goTo(row, column)
    if (selects === 'cell') this.options.onSelect?.()
    else if (selects === 'rows') this.select(event, this.at.row)
  }
  private isSelected(row: number, column: number): boolean {
    const { selects } = this.options
    if (selects === 'cell') return row === this.at.row && column === this.at.column
    return this.chosen.has(selects === 'rows' ? row : column)
  }

  // ---- columns ----

  private get start(): number {
    return this.options.numbers ? NUMBER_WIDTH : 0
  }
  /** Finds out how wide the columns are, and paints everything. */
  private layOut(): void {
    let edge = this.start
    this.edges = [edge]
    for (const column of this.columns) {
      edge += this.widths.get(column.name) ?? column.width ?? this.needed.get(column.name) ?? NARROWEST
      this.edges.push(edge)
    }
    this.sheet.style.width = `${edge}px`
    this.paintHead()
    this.refresh()
  }
  /** The width that a column needs for its name and its first rows. */
  private fitted(column: number): number {
    const { name, badge } = this.columns[column]!
    if (this.columns.length > MOST_MEASURED) return WIDEST / 2
    const context = document.createElement('canvas').getContext('2d')
    if (!context) return WIDEST / 2
    // A table that isn't in the window yet has no font of its own.
    const { font } = getComputedStyle(this.element.isConnected ? this.element : document.body)
    context.font = font
    const widthOf = (text: string): number => context.measureText(text.slice(0, 200)).width
    const badgeWidth = badge
      ? Math.max(36, 18 + widthOf(badge instanceof Node ? (badge.textContent ?? '') : '') * 0.8)
      : 0
    let width = widthOf(name) * 1.08 + badgeWidth + (this.options.onMenu ? 26 : 0)
    for (let row = 0; row < Math.min(this.rows, MEASURED); row++) {
      width = Math.max(width, widthOf(cellOf(this.cell(row, column)).text))
    }
    return Math.ceil(clamp(width + 20, NARROWEST, WIDEST))
  }
  private resize(column: number, press: PointerEvent): void {
    press.preventDefault()
    press.stopPropagation()
    const { name } = this.columns[column]!
    const from = this.edges[column + 1]! - this.edges[column]!
    const move = ({ clientX }: PointerEvent): void => {
      this.widths.set(name, Math.max(NARROWEST / 2, from + clientX - press.clientX))
      this.layOut()
    }
    followPress({ move })
  }
  private columnsInView(): [first: number, last: number] {
    const { scrollLeft, clientWidth } = this.element
    const { edges } = this
    const right = edges.findIndex(edge => edge >= scrollLeft + clientWidth)
    const left = edges.findLastIndex(edge => edge <= scrollLeft + this.start)
    return [Math.max(0, left), right < 0 ? this.columns.length : Math.min(this.columns.length, right)]
  }

  // ---- painting ----

  private paintHead(): void {
    const { options } = this
    const [first, last] = this.columnsInView()
    this.headed = `${first},${last}`
    const cells = this.columns.slice(first, last).map((column, at) => {
      const i = first + at
      const { name, badge, badgeTip, menuIcon = 'chevDown', menuTip, class: own = '' } = column
      const place = { left: `${this.edges[i]}px`, width: `${this.edges[i + 1]! - this.edges[i]!}px` }
      const isSelected = options.selects === 'columns' && this.chosen.has(i)
      const aside = (kind: string, tip: string | undefined, content: Child, does?: typeof options.onMenu): Child =>
        el(
          does ? 'button' : 'span',
          { class: kind, title: tip, tabindex: -1, 'aria-label': tip, ...(does && { type: 'button' }) },
          content,
        )
      const menu = options.onMenu && aside('columnMenu', menuTip, el('span', { html: icon(menuIcon) }), options.onMenu)
      return el(
        'div',
        {
          class: `tableName ${own}${isSelected ? ' sel' : ''}`,
          role: 'columnheader',
          'data-i': i,
          'aria-colindex': i + 1,
          'aria-selected': isSelected && 'true',
          style: place,
        },
        badge !== undefined && aside('columnBadge', badgeTip, badge, options.onBadge),
        el('span', { class: `columnName ${options.nameClass ?? ''}`, title: name }, name),
        menu,
        el('span', {
          class: 'columnEdge',
          onPointerdown: (event: PointerEvent) => this.resize(i, event),
          onDblclick: (event: MouseEvent) => {
            event.stopPropagation()
            this.widths.set(name, this.fitted(i))
            this.layOut()
          },
        }),
      )
    })
    this.head.replaceChildren(...(options.numbers ? [el('div', { class: 'tableNumber' })] : []), ...cells)
  }

  /** Pixels that all rows take, and those that fit below the header. */
  private get sizes(): { all: number; view: number; bar: number } {
    const view = Math.max(ROW_HEIGHT, this.element.clientHeight - HEAD_HEIGHT)
    const all = this.rows * ROW_HEIGHT
    return { all, view, bar: Math.min(all, TALLEST) }
  }
  /** Scrolls to a place among all rows, in pixels. */
  private scrollRows(to: number): void {
    const { all, view, bar } = this.sizes
    const rows = clamp(to, 0, Math.max(0, all - view))
    this.element.scrollTop = all > bar ? (rows / (all - view)) * (bar - view) : rows
    this.top = { rows, bar: this.element.scrollTop }
    this.paint()
  }
  private onScroll(): void {
    const { scrollTop } = this.element
    const { all, view, bar } = this.sizes
    if (scrollTop !== this.top.bar) {
      const rows = all > bar ? (scrollTop / (bar - view)) * (all - view) : scrollTop
      this.top = { rows, bar: scrollTop }
    }
    this.paint()
  }

  private paint(): void {
    const { painted, top, rows } = this
    const first = Math.max(0, Math.floor(top.rows / ROW_HEIGHT) - BEYOND)
    const last = Math.min(rows, Math.ceil((top.rows + this.sizes.view) / ROW_HEIGHT) + BEYOND)
    const columns = this.columnsInView()
    const cells = columns.join()
    if (cells !== this.headed) this.paintHead()
    for (const [row, { element }] of painted) {
      if (row >= first && row < last) continue
      element.remove()
      painted.delete(row)
    }
    const shift = top.bar - top.rows
    for (let row = first; row < last; row++) {
      const before = painted.get(row)
      const element = before?.cells === cells ? before.element : this.paintRow(row, columns)
      if (element !== before?.element) {
        if (before) before.element.replaceWith(element)
        else this.body.append(element)
        painted.set(row, { element, cells })
      }
      element.style.top = `${row * ROW_HEIGHT + shift}px`
    }
  }
  private paintRow(row: number, [first, last]: readonly [number, number]): HTMLElement {
    const element = el('div', { class: 'tableRow', role: 'row', 'aria-rowindex': row + 2 })
    if (this.options.numbers) element.append(el('div', { class: 'tableNumber', role: 'rowheader' }, row + 1))
    for (let column = first; column < last; column++) element.append(this.paintCell(row, column))
    return element
  }
  private paintCell(row: number, column: number): HTMLElement {
    const { align, class: ofColumn = '' } = this.columns[column]!
    const cell = cellOf(this.cell(row, column))
    const isSelected = this.isSelected(row, column)
    const element = document.createElement('div')
    element.className = `tableCell ${ofColumn} ${cell.class ?? ''}${isSelected ? ' sel' : ''}`
    element.role = 'gridcell'
    element.textContent = cell.text
    element.title = cell.tip ?? cell.text
    element.dataset['c'] = String(column)
    const { style } = element
    style.left = `${this.edges[column]}px`
    style.width = `${this.edges[column + 1]! - this.edges[column]!}px`
    style.textAlign = cell.align ?? align ?? ''
    if (isSelected) element.ariaSelected = 'true'
    return element
  }

  private reveal(): void {
    const { element, edges, start } = this
    const { row, column } = this.at
    const { view } = this.sizes
    const top = row * ROW_HEIGHT
    if (top < this.top.rows) this.scrollRows(top)
    else if (top + ROW_HEIGHT > this.top.rows + view) this.scrollRows(top + ROW_HEIGHT - view)
    const [left, right] = [edges[column] ?? 0, edges[column + 1] ?? 0]
    if (left < element.scrollLeft + start) element.scrollLeft = left - start
    else if (right > element.scrollLeft + element.clientWidth) element.scrollLeft = right - element.clientWidth
  }

  // ---- mouse and keyboard ----

  /** The row and column of an element; the row is null in the header. */
  private placeOf(target: EventTarget | null): { row: number | null; column: number } | null {
    if (!(target instanceof Element)) return null
    const name = target.closest<HTMLElement>('.tableName')
    if (name) return { row: null, column: Number(name.dataset['i']) }
    const element = target.closest('.tableRow')
    if (!element) return null
    const row = Number(element.ariaRowIndex) - 2
    const cell = target.closest<HTMLElement>('.tableCell')
    return { row, column: cell ? Number(cell.dataset['c']) : this.at.column }
  }

  private listen(): void {
    const { element, options } = this
    element.addEventListener('scroll', () => this.onScroll())
    element.addEventListener(
      'wheel',
      event => {
        const { all, bar } = this.sizes
        if (all <= bar || event.ctrlKey || event.shiftKey || event.deltaY === 0) return
        event.preventDefault()
        this.scrollRows(this.top.rows + event.deltaY * (event.deltaMode === WheelEvent.DOM_DELTA_LINE ? ROW_HEIGHT : 1))
      },
      { passive: false },
    )
    element.addEventListener('click', event => {
      const { target, detail } = event
      const place = this.placeOf(target)
      const isButton = target instanceof Element && target.closest('button') !== null
      this.onClick(event)
      // A click paints the cell again, and no double click comes to one that is gone.
      if (place && !isButton && detail === 2) options.onOpen?.(place.row, place.column)
    })
    element.addEventListener('contextmenu', event => {
      const place = this.placeOf(event.target)
      if (!place) return
      event.preventDefault()
      const { row, column } = place
      const index = options.selects === 'columns' ? column : row
      if (options.selects === 'cell' && row !== null) this.goTo(row, column)
      else if (index !== null && options.selects !== 'cell' && !this.chosen.has(index)) {
        this.selection = [index]
        options.onSelect?.()
      }
      options.onContextMenu?.(row, column, event)
    })
    ownKeys(element, event => {
      const does = this.keyDoes(event)
      does?.()
      return Boolean(does)
    })
    new ResizeObserver(() => this.onScroll()).observe(element)
  }

  private onClick(event: MouseEvent): void {
    const { target } = event
    const place = this.placeOf(target)
    if (!place || !(target instanceof Element) || target.closest('.columnEdge')) return
    const { row, column } = place
    const { options } = this
    if (row !== null) {
      this.choose(event, row, column)
      return
    }
    const kind = target.closest('button')?.className
    const does = kind === 'columnMenu' ? options.onMenu : kind === 'columnBadge' ? options.onBadge : null
    this.at = { ...this.at, column }
    if (options.selects === 'columns') {
      if (does) this.selection = [column]
      else this.select(event, column)
      if (does) options.onSelect?.()
    }
    // The header was painted again: the button that was pressed is the one in its place.
    const button = kind && this.head.querySelector<HTMLElement>(`[data-i="${column}"] .${kind}`)
    if (does && button) does(column, button)
  }

  private keyDoes(event: KeyboardEvent): (() => void) | null {
    const { key, altKey } = event
    if (altKey || this.columns.length === 0) return null
    const { row, column } = this.at
    const withCtrl = event.ctrlKey || event.metaKey
    const page = Math.max(1, Math.floor(this.sizes.view / ROW_HEIGHT) - 1)
    const to = (nextRow: number, nextColumn: number) => () => this.walk(event, nextRow, nextColumn)
    switch (key) {
      case 'ArrowDown':
        return to(withCtrl ? this.rows : row + 1, column)
      case 'ArrowUp':
        return to(withCtrl ? 0 : row - 1, column)
      case 'ArrowRight':
        return to(row, withCtrl ? this.columns.length : column + 1)
      case 'ArrowLeft':
        return to(row, withCtrl ? 0 : column - 1)
      case 'PageDown':
        return to(row + page, column)
      case 'PageUp':
        return to(row - page, column)
      case 'Home':
        return to(withCtrl ? 0 : row, 0)
      case 'End':
        return to(withCtrl ? this.rows : row, this.columns.length)
      case 'Enter':
        return this.options.onOpen ? () => this.options.onOpen?.(row, column) : null
      default:
        return null
    }
  }
  /** Goes to a cell by key; what is selected goes along, and grows with Shift. */
  private walk(event: KeyboardEvent, row: number, column: number): void {
    const before = this.at
    this.goTo(row, column)
    const { selects } = this.options
    const { shiftKey } = event
    if (selects === 'cell') this.options.onSelect?.()
    else if (selects === 'rows' && (before.row !== this.at.row || this.chosen.size === 0))
      this.grow(shiftKey, this.at.row)
    else if (selects === 'columns' && before.column !== this.at.column) this.grow(shiftKey, this.at.column)
  }
  private grow(extends_: boolean, index: number): void {
    const from = extends_ ? ([...this.chosen][0] ?? index) : index
    const step = index < from ? -1 : 1
    this.selection = Array.from({ length: Math.abs(index - from) + 1 }, (_, i) => from + i * step)
    this.options.onSelect?.()
  }
}
