// How a table looks. A table keeps only the name of a style; what it means is computed from seven colours of
// the document's theme and lies under each cell's own formatting.
import { whiteOn } from '../styles/readable.ts'
import { accents, shadeHex, type Theme } from '../styles/themes.ts'
import { dataR1, dataR2, tableAt } from '../tables/table.ts'
import type { BorderEdge, BorderSide, Borders, Rect, Style, Table } from '../types.ts'
import type { Sheet } from './sheet.ts'
import { countShownRows } from './shown.ts'
import { internStyle } from './style.ts'

/** How the header or total row looks: `b` is the line below a header, `t` the one above a total. */
interface EdgeRow {
  fill?: string
  color?: string
  bold?: boolean
  b?: BorderEdge
  t?: BorderEdge
}

export interface TableStyleSpec {
  header: EdgeRow
  total: EdgeRow
  /** Fill and font colour of every data cell. */
  body?: string
  bodyColor?: string
  /** Fill of the banded rows and columns. */
  band?: string
  outline?: BorderEdge
  /** Lines at the table's top and bottom only. */
  outlineTB?: BorderEdge
  /** Line below every data row but the last. */
  rowLine?: BorderEdge
  /** Line right of every column but the last. */
  colLine?: BorderEdge
}

/** The built-in styles in the order of the gallery: "TableStyle", the group and a number from 1. */
export const STYLE_GROUPS: readonly (readonly [group: string, count: number])[] = [
  ['Light', 21],
  ['Medium', 28],
  ['Dark', 11],
]

const WHITE = '#FFFFFF'
const BLACK = '#000000'

/** The theme's first dark colour and its six accents, in upper case. */
let colors: readonly string[] = [BLACK, '#4472C4', '#ED7D31', '#A5A5A5', '#FFC000', '#5B9BD5', '#70AD47']
let theme: Theme | null = null
const specs = new Map<string, TableStyleSpec | null>()

/** Takes the colours that table styles are made of; false when they are the same as before. */
export function setTableTheme(dark: string, six: readonly string[]): boolean {
  const next = [dark, ...six].map(color => color.toUpperCase())
  if (next.every((color, i) => color === colors[i])) return false
  colors = next
  specs.clear()
  return true
}

const tint = (color: string, by: number): string => shadeHex(color, by)
const shade = (color: string, by: number): string => shadeHex(color, -by)
const line = (color: string, style: BorderEdge['style'] = 'thin'): BorderEdge => ({ style, color })

/** A colour of the theme with the fills made from it. */
interface Family {
  isGray: boolean
  color: string
  band: string
  band2: string
  soft: string
}

function familyOf(n: number): Family {
  const i = (n - 1) % 7
  const color = colors[i]!
  return i === 0
    ? { isGray: true, color, band: '#D9D9D9', band2: '#BFBFBF', soft: '#808080' }
    : { isGray: false, color, band: tint(color, 0.8), band2: tint(color, 0.6), soft: tint(color, 0.4) }
}

const underTotal = (color: string): EdgeRow => ({ bold: true, t: line(color, 'double') })
const filled = (fill: string, more?: EdgeRow): EdgeRow => ({
  fill,
  color: whiteOn(fill).toUpperCase(),
  bold: true,
  ...more,
})

type Look = (family: Family, n: number) => TableStyleSpec

/** The looks of each group, with the last number that has them; later numbers look like the last. */
const LOOKS: ReadonlyMap<string, readonly (readonly [last: number, look: Look])[]> = new Map([
  [
    'Light',
    [
      [
        7,
        ({ color, band }) => ({
          header: { bold: true, b: line(color) },
          total: underTotal(color),
          band,
          outlineTB: line(color),
        }),
      ],
      [
        14,
        ({ color }) => ({
          header: filled(color),
          total: underTotal(color),
          outline: line(color),
          rowLine: line(color),
        }),
      ],
      [
        21,
        ({ color, band }) => ({
          header: { bold: true, b: line(color) },
          total: underTotal(color),
          outline: line(color),
          rowLine: line(color),
          colLine: line(color),
          band,
        }),
      ],
    ],
  ],
  [
    'Medium',
    [
      [
        7,
        ({ color, band, soft }) => ({
          header: filled(color),
          total: underTotal(color),
          outline: line(soft),
          rowLine: line(soft),
          band,
        }),
      ],
      [
        14,
        ({ color, band, band2 }) => ({
          header: filled(color, { b: line(WHITE, 'medium') }),
          total: filled(color, { t: line(WHITE, 'medium') }),
          body: band,
          band: band2,
          rowLine: line(WHITE),
          colLine: line(WHITE),
        }),
      ],
      [
        21,
        ({ isGray, color, band, soft }) => ({
          header: filled(isGray ? BLACK : color, { b: line(BLACK, 'medium') }),
          total: underTotal(BLACK),
          outline: line(isGray ? BLACK : color),
          rowLine: line(soft),
          band,
        }),
      ],
      [
        28,
        ({ color, band, band2, soft }) => ({
          header: { fill: band2, bold: true, b: line(color, 'medium') },
          total: { fill: band2, ...underTotal(color) },
          body: band,
          band: band2,
          outline: line(soft),
          rowLine: line(soft),
          colLine: line(soft),
        }),
      ],
    ],
  ],
  [
    'Dark',
    [
      [
        7,
        ({ isGray, color }) => ({
          header: filled(BLACK, { b: line(WHITE, 'medium') }),
          total: filled(isGray ? '#262626' : shade(color, 0.5), { t: line(WHITE, 'double') }),
          body: isGray ? '#737373' : color,
          bodyColor: isGray ? WHITE : whiteOn(color).toUpperCase(),
          band: isGray ? '#404040' : shade(color, 0.25),
        }),
      ],
      [
        11,
        (_family, n) => {
          const pair = (n - 8) % 4
          const [first, second] = pair === 0 ? [colors[0]!, '#808080'] : [colors[2 * pair - 1]!, colors[2 * pair]!]
          return { header: filled(first), total: filled(first), body: tint(second, 0.8), band: tint(second, 0.6) }
        },
      ],
    ],
  ],
])

function computeSpec(name: string): TableStyleSpec | null {
  const [, group = '', digits = ''] = /^TableStyle(Light|Medium|Dark)(\d+)$/.exec(name) ?? []
  const n = Number(digits)
  const looks = LOOKS.get(group)
  if (!looks || n === 0) return null
  const [, look] = looks.find(([last]) => n <= last) ?? looks.at(-1)!
  return look(familyOf(n), n)
}

/** What a style's name means, or null when it is no built-in style. */
export function styleSpec(name: string | null | undefined): TableStyleSpec | null {
  if (!name) return null
  let spec = specs.get(name)
  if (spec === undefined) {
    spec = computeSpec(name)
    specs.set(name, spec)
  }
  return spec
}

/** The parts of a table that decide how its cells look. */
export type TableLook = Rect &
  Pick<Table, 'header' | 'totals' | 'style' | 'bandRows' | 'bandCols' | 'firstCol' | 'lastCol'>

/**
 * What a table's style gives a cell of the table; null when it gives nothing. `above` is how many rows of data show
 * above it: only those make stripes.
 */
export function tableOverlay(table: TableLook, r: number, c: number, above = r - dataR1(table)): Style | null {
  const spec = styleSpec(table.style)
  if (!spec) return null
  const { r1, c1, r2, c2 } = table
  const first = dataR1(table)
  const last = dataR2(table)
  const borders: { [side in BorderSide]?: BorderEdge } = {}
  const overlay: { -readonly [K in keyof Style]: Style[K] } = {}
  const edgeRow = r < first ? spec.header : r > last ? spec.total : null
  if (edgeRow) {
    const { fill, color, bold, b, t } = edgeRow
    Object.assign(overlay, fill && { fill }, color && { color }, bold && { bold })
    Object.assign(borders, b && { b }, t && { t })
  } else {
    const isBanded = (table.bandRows && above % 2 === 0) || (table.bandCols && (c - c1) % 2 === 0)
    const fill = (isBanded && spec.band) || spec.body
    if (fill) overlay.fill = fill
    if (spec.bodyColor) overlay.color = spec.bodyColor
    if (spec.rowLine && r < last) borders.b = spec.rowLine
    if ((table.firstCol && c === c1) || (table.lastCol && c === c2)) overlay.bold = true
  }
  if (spec.colLine && c < c2) borders.r = spec.colLine
  const topAndBottom = spec.outline ?? spec.outlineTB
  if (topAndBottom && r === r1) borders.t = topAndBottom
  if (topAndBottom && r === r2) borders.b ??= topAndBottom
  if (spec.outline && c === c1) borders.l = spec.outline
  if (spec.outline && c === c2) borders.r = spec.outline
  if (Object.keys(borders).length > 0) overlay.borders = borders
  return overlay
}

/** Makes table styles of a document's theme. */
export function followTheme(next: Theme): void {
  if (next === theme) return
  theme = next
  setTableTheme(`#${next.colors.dk1}`, accents(next))
}

/** A style laid over another one, edge by edge. */
function over(own: Style, under: Style): Style {
  const borders: Borders | undefined = own.borders || under.borders ? { ...under.borders, ...own.borders } : undefined
  const given = Object.entries(own).filter(([, value]) => value !== undefined && value !== null)
  return { ...under, ...Object.fromEntries(given), ...(borders && { borders }) }
}

/**
 * Visits the cells of a table with the shared record of the style in which each shows, where that isn't its own. The
 * cells of a column look alike in every other row, so a style is put together once for all of them.
 */
export function eachStyled(sheet: Sheet, table: Table, visit: (r: number, c: number, shown: Style) => void): void {
  followTheme(sheet.wb.theme)
  const { r1, c1, r2, c2 } = table
  const first = dataR1(table)
  const last = dataR2(table)
  /** By what decides in which line of the table's style a row is: its stripe, or its own place. */
  const looks = new Map<string | number, Map<Style, Style>[]>()
  for (let r = r1; r <= r2; r++) {
    const above = countShownRows(sheet, first, r)
    const line = r === r1 || r < first || r >= last ? r : above % 2 === 0 ? 'banded' : 'plain'
    let columns = looks.get(line)
    if (!columns) looks.set(line, (columns = Array.from({ length: c2 - c1 + 1 }, () => new Map())))
    for (let c = c1; c <= c2; c++) {
      const own = sheet.getStyle(r, c)
      const known = columns[c - c1]!
      let shown = known.get(own)
      if (!shown) {
        const overlay = tableOverlay(table, r, c, above)
        shown = overlay ? (internStyle(over(own, overlay)) ?? own) : own
        known.set(own, shown)
      }
      if (shown !== own) visit(r, c, shown)
    }
  }
}

/** The style in which a cell shows: its own over that of the table around it. */
export function withTableStyle(sheet: Sheet, r: number, c: number, own: Style): Style {
  const table = tableAt(sheet, r, c)
  if (!table) return own
  followTheme(sheet.wb.theme)
  const overlay = tableOverlay(table, r, c, countShownRows(sheet, dataR1(table), r))
  return overlay ? over(own, overlay) : own
}
