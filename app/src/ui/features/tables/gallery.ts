// The gallery of table styles: a small picture of each, drawn from what the style really does to cells.
import { followTheme, STYLE_GROUPS, type TableLook, tableOverlay } from '../../../engine/tables/look.ts'
import type { BorderEdge } from '../../../engine/types.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { closeMenus, el, showMenuBelow } from '../../widgets/index.ts'

const ROWS = 5
const COLS = 4
const CELL_W = 14
const CELL_H = 8

const line = (edge: BorderEdge | undefined, x1: number, y1: number, x2: number, y2: number): string =>
  edge
    ? `<path d="M${x1} ${y1}L${x2} ${y2}" stroke="${edge.color}" stroke-width="${edge.style === 'medium' ? 1.5 : 0.8}"/>`
    : ''

/** A small table in a style, as SVG; grey lines of text on white without one. */
export function swatch(style: string | null, size = 1): string {
  const table: TableLook = {
    r1: 0,
    c1: 0,
    r2: ROWS - 1,
    c2: COLS - 1,
    header: true,
    totals: false,
    style,
    bandRows: true,
    bandCols: false,
    firstCol: false,
    lastCol: false,
  }
  const parts = ['<rect width="56" height="40" fill="#fff"/>']
  const lines: string[] = []
  for (let r = 0; r < ROWS; r++) {
    for (let c = 0; c < COLS; c++) {
      const { fill, color = '#7f7f7f', borders = {} } = tableOverlay(table, r, c) ?? {}
      const x = c * CELL_W
      const y = r * CELL_H
      const [right, bottom] = [x + CELL_W, y + CELL_H]
      if (fill) parts.push(`<rect x="${x}" y="${y}" width="${CELL_W}" height="${CELL_H}" fill="${fill}"/>`)
      const bar = `x="${x + CELL_W * 0.22}" y="${y + CELL_H * 0.42}" width="${CELL_W * 0.56}" height="${CELL_H * 0.16}"`
      parts.push(`<rect ${bar} fill="${color}" opacity="${r === 0 ? 0.9 : 0.45}"/>`)
      lines.push(line(borders.t, x, y, right, y), line(borders.b, x, bottom, right, bottom))
      lines.push(line(borders.l, x, y, x, bottom), line(borders.r, right, y, right, bottom))
    }
  }
  const box = `viewBox="0 0 56 40" width="${56 * size}" height="${40 * size}"`
  return `<svg ${box} aria-hidden="true">${parts.join('')}${lines.join('')}</svg>`
}

const operations = {
  /** The panel of all table styles; it closes the menus and tells which one was picked, null for none. */
  tableStyleGallery(this: App, onPick: (style: string | null) => void, current?: string | null): HTMLElement {
    followTheme(this.wb.theme)
    const choice = (style: string | null, title: string): HTMLElement =>
      el('button', {
        type: 'button',
        class: 'tableStyle',
        title,
        'aria-label': title,
        'aria-pressed': String(style === current),
        html: swatch(style),
        onClick: () => {
          closeMenus()
          onPick(style)
        },
      })
    const section = (title: string, choices: HTMLElement[]): HTMLElement[] => [
      el('h3', null, title),
      el('div', { class: 'tableStyles' }, choices),
    ]
    const groups = STYLE_GROUPS.flatMap(([group, count]) =>
      section(
        group,
        Array.from({ length: count }, (_, i) => choice(`TableStyle${group}${i + 1}`, `${group} ${i + 1}`)),
      ),
    )
    return el('div', { class: 'tableStyleGallery' }, section('None', [choice(null, 'None')]), groups)
  },
  /** Offers the styles under an element: for the table at the active cell, or for a new one. */
  formatAsTableMenu(this: App, anchor: HTMLElement | null): void {
    const table = this.tableHere()
    const pick = (style: string | null): void => {
      if (table) this.setTableProp('style', style, 'Table Style')
      else void this.createTable(style ?? undefined)
    }
    const gallery = this.tableStyleGallery(pick, table ? table.style : undefined)
    showMenuBelow(gallery, anchor, { x: 300 })
  },
}
type Gallery = typeof operations
declare module '../../app.ts' {
  interface App extends Gallery {}
}

export function installTableGallery(app: typeof App): void {
  extend(app, operations)
}
