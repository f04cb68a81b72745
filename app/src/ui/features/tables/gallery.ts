// The gallery of table styles: a small picture of each, drawn from what the style really does to cells.

import type { BorderEdge } from '../../../engine/types.ts'
import { followTheme, STYLE_GROUPS, type TableLook, tableOverlay } from '../../../engine/workbook/table-look.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { closeMenus, el, showMenuBelow } from '../../widgets/index.ts'

const ROWS = 5
const COLS = 4
const CELL_W = 14
const CELL_H = 8

/** Lines and areas that look the same are one element: the gallery shows thousands of them. */
class Shapes {
  private readonly paths = new Map<string, string>()

  add(attributes: string, path: string): void {
    this.paths.set(attributes, (this.paths.get(attributes) ?? '') + path)
  }
  edge(edge: BorderEdge | undefined, path: string): void {
    if (edge) this.add(`stroke="${edge.color}" stroke-width="${edge.style === 'medium' ? 1.5 : 0.8}"`, path)
  }
  get markup(): string {
    return [...this.paths].map(([attributes, path]) => `<path ${attributes} d="${path}"/>`).join('')
  }
}

/** A small table in a style, as SVG; grey lines of text on white without one. */
export function swatch(style: string | null): string {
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
  const [fills, texts, lines] = [new Shapes(), new Shapes(), new Shapes()]
  for (let r = 0; r < ROWS; r++) {
    for (let c = 0; c < COLS; c++) {
      const { fill, color = '#7f7f7f', borders = {} } = tableOverlay(table, r, c) ?? {}
      const x = c * CELL_W
      const y = r * CELL_H
      const [right, bottom] = [x + CELL_W, y + CELL_H]
      if (fill) fills.add(`fill="${fill}"`, `M${x} ${y}H${right}V${bottom}H${x}`)
      texts.add(`stroke="${color}" stroke-width="1.3" opacity="${r === 0 ? 0.9 : 0.45}"`, `M${x + 3} ${y + 4}h8`)
      lines.edge(borders.t, `M${x} ${y}H${right}`)
      lines.edge(borders.b, `M${x} ${bottom}H${right}`)
      lines.edge(borders.l, `M${x} ${y}V${bottom}`)
      lines.edge(borders.r, `M${right} ${y}V${bottom}`)
    }
  }
  const box = `viewBox="0 0 56 40" width="56" height="40"`
  const paper = '<rect width="56" height="40" fill="#fff"/>'
  return `<svg ${box} aria-hidden="true">${paper}${fills.markup}${texts.markup}${lines.markup}</svg>`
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
        role: 'menuitemradio',
        'aria-checked': String(style === current),
        html: swatch(style),
        onClick: () => {
          closeMenus()
          onPick(style)
        },
      })
    const section = (title: string, choices: HTMLElement[]): HTMLElement[] => [
      el('h3', { role: 'none' }, title),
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
    showMenuBelow(gallery, anchor, { x: 300, label: 'Table Styles' })
  },
}
type Gallery = typeof operations
declare module '../../app.ts' {
  interface App extends Gallery {}
}

export function installTableGallery(app: typeof App): void {
  extend(app, operations)
}
