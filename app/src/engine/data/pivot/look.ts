// How the cells of a pivot table look: like a table in its style, with several rows of headings, or plain.

import { COLOR_SETS, roleHex, sameColors, type Theme } from '../../styles/themes.ts'
import type { BorderEdge, Rect, Style } from '../../types.ts'
import type { PivotDress } from '../../workbook/kept-pivots.ts'
import type { Pivot } from '../../workbook/pivot-records.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { EMPTY_STYLE, internStyle } from '../../workbook/style.ts'
import { followTheme, styleSpec, type TableLook, tableOverlay } from '../../workbook/table-look.ts'
import type { PivotCell, PivotCellKind } from './layout.ts'

const thin = (color: string): BorderEdge => ({ style: 'thin', color })

/** What headings and totals look like without a style. */
function plainSpec(theme: Theme): {
  header: { fill: string; bold: true; b: BorderEdge }
  total: { fill: string; t: BorderEdge }
} {
  // Other programs take the first accent: in the themes that they bring along, the fifth may be a glaring one.
  const role = COLOR_SETS.some(({ colors }) => sameColors(colors, theme.colors)) ? 'accent5' : 'accent1'
  const fill = roleHex(theme, role, 0.8).toUpperCase()
  const line = thin(roleHex(theme, role, 0.4).toUpperCase())
  return { header: { fill, bold: true, b: line }, total: { fill, t: line } }
}

type Part = 'header' | 'total' | 'totalColumn' | 'bold' | 'filterLabel' | 'filterValue' | 'plain'
const PARTS: Readonly<Record<PivotCellKind, Part>> = {
  filterLabel: 'filterLabel',
  filterValue: 'filterValue',
  corner: 'header',
  colCaption: 'header',
  rowCaption: 'header',
  colHead: 'header',
  grandHead: 'header',
  parentLabel: 'bold',
  rowLabel: 'plain',
  subLabel: 'bold',
  grandLabel: 'total',
  value: 'plain',
  subtotal: 'bold',
  grand: 'total',
}

const LABELS: ReadonlySet<string> = new Set(['parentLabel', 'rowLabel', 'subLabel', 'filterValue'])

export const isHeading = (kind: PivotCellKind): boolean => PARTS[kind] === 'header'
/** Whether texts of a cell are wider than plain ones. */
export const isStrong = (kind: PivotCellKind): boolean => PARTS[kind] !== 'plain'

/** The cells that a style lies over: all below the report filters. */
export interface PivotFrame extends Rect {
  /** The first row below the headings. */
  body: number
  /** The last row is a total. */
  hasTotal: boolean
}

/** The styles of a pivot table's cells on a sheet; few different ones, however many cells there are. */
export class PivotLook {
  private readonly sheet: Sheet
  private readonly parts: Readonly<Record<Part, Style>>
  private readonly known = new Map<string, Style | undefined>()
  private readonly frame: PivotFrame | null
  private readonly table: TableLook

  /** Without a frame only headings and totals have the colours of the style. */
  constructor(sheet: Sheet, { style }: Pick<Pivot, 'style'>, frame: PivotFrame | null = null) {
    this.sheet = sheet
    followTheme(sheet.wb.theme)
    this.frame = styleSpec(style) && frame
    const { r1, c1, r2, c2, body, hasTotal } = frame ?? { r1: 0, c1: 0, r2: 0, c2: 0, body: 1, hasTotal: false }
    this.table = {
      ...{ r1: Math.max(r1, body - 1), c1, r2, c2, style: style ?? null },
      ...{ header: true, totals: hasTotal, bandRows: true, bandCols: false, firstCol: false, lastCol: false },
    }
    const { header, total } = styleSpec(style) ?? plainSpec(sheet.wb.theme)
    const { fill, color, bold, b } = { color: undefined, ...header }
    const { fill: totalFill, color: totalColor, t } = { color: undefined, ...total }
    const line = { borders: { b: thin('#BFBFBF') } }
    const totals = {
      ...(totalFill && { fill: totalFill }),
      ...(totalColor && { color: totalColor }),
      bold: true,
    }
    this.parts = {
      header: { ...(fill && { fill }), ...(color && { color }), ...(bold && { bold }), ...(b && { borders: { b } }) },
      total: { ...totals, ...(t && { borders: { t } }) },
      totalColumn: totals,
      bold: { bold: true },
      filterLabel: { bold: true, ...line },
      filterValue: line,
      plain: {},
    }
  }

  /**
   * The style of a cell; a plain one hides what its row or column would bring. Totals beside other rows have no line
   * above them. `isCut` tells that its column is too narrow.
   */
  of(
    r: number,
    c: number,
    kind: PivotCellKind | 'grandColumn',
    { fmt = 'General', indent = 0, v }: Partial<PivotCell> = {},
    isCut = false,
  ): Style | undefined {
    // Years and codes in a column of labels stand in line with its texts. Of headings that are
    // cut people read the beginning.
    const isLeft = (typeof v === 'number' && LABELS.has(kind)) || isCut
    const name = `${kind} ${indent} ${fmt} ${isLeft} ${this.zoneOf(r, c)}`
    if (!this.known.has(name)) this.known.set(name, this.make(this.part(r, c, kind), kind, fmt, indent, isLeft))
    return this.known.get(name) ?? this.hiding(r, c)
  }
  /** The style of a cell that shows nothing. */
  plain(r: number, c: number): Style | undefined {
    return this.frame && r >= this.frame.r1 ? this.of(r, c, 'value') : this.hiding(r, c)
  }
  private hiding(r: number, c: number): Style | undefined {
    return this.sheet.layerStyle(r, c) && EMPTY_STYLE
  }

  /** Cells of one zone look alike: stripes alternate, and cells at the edges have lines. */
  private zoneOf(r: number, c: number): string {
    const { frame } = this
    if (!frame || r < frame.r1) return ''
    const { r1, r2, c1, c2, body } = frame
    const edges = Number(r === r1) + 2 * Number(c === c1) + 4 * Number(c === c2)
    const row = r < body - 1 ? 'head' : r < body ? 'last head' : r > r2 - 2 ? r2 - r : ''
    return `${edges} ${row} ${(r - body) % 2}`
  }
  /** What the style gives to a cell. */
  private part(r: number, c: number, kind: PivotCellKind | 'grandColumn'): Style {
    const part = kind === 'grandColumn' ? 'totalColumn' : PARTS[kind]
    const { frame, table } = this
    if (!frame || r < frame.r1) return this.parts[part]
    const isHead = r < frame.body
    const { borders, ...look } = tableOverlay(table, isHead ? table.r1 : r, c) ?? {}
    // All rows of headings are one: a line only stands above the first and below the last, and none cuts texts that run
    // on.
    const { t, b, l, r: right } = borders ?? {}
    const edges = {
      ...(l && { l }),
      ...(right && (r >= frame.body - 1 || c === frame.c2) && { r: right }),
      ...(t && (!isHead || r === frame.r1) && { t }),
      ...(b && (!isHead || r === frame.body - 1) && { b }),
    }
    const isBold = part !== 'plain' && part !== 'header'
    return { ...look, ...(isBold && { bold: true }), ...(Object.keys(edges).length > 0 && { borders: edges }) }
  }
  private make(
    part: Style,
    kind: PivotCellKind | 'grandColumn',
    fmt: string,
    indent: number,
    isLeft: boolean,
  ): Style | undefined {
    const isOverValues = kind === 'colHead' || kind === 'grandHead'
    return internStyle({
      ...part,
      ...(indent > 0 && { indent }),
      ...(fmt !== 'General' && { numFmt: fmt }),
      ...(isOverValues && { hAlign: 'right' }),
      ...(isLeft && { hAlign: 'left' }),
    })
  }
}

// ---- tables that other programs have laid out ----

const looks = new WeakMap<PivotDress, { theme: Theme; look: PivotLook }>()

/**
 * What a cell shows below its own format in a pivot table whose cells are those of its file: files only say which rows
 * are headings and totals, and leave their look to the program. Null for all other cells.
 */
export function dressAt(sheet: Sheet, r: number, c: number): Style | null {
  for (const pivot of [...sheet.pivots, ...sheet.keptPivots]) {
    const { dress, out, top = 0 } = pivot
    if (!dress || !out || r < out.r1 + top || r > out.r2 || c < out.c1 || c > out.c2) continue
    const isHead = r < out.r1 + top + dress.head
    if (!isHead && !(dress.total && r === out.r2)) return null
    const { theme } = sheet.wb
    let known = looks.get(dress)
    if (known?.theme !== theme) looks.set(dress, (known = { theme, look: new PivotLook(sheet, dress) }))
    return known.look.of(r, c, isHead ? 'colCaption' : 'grand') ?? null
  }
  return null
}
