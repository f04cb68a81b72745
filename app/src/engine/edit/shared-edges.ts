// The line between two cells can stand at both of them. Who changes the edge of a range means this line, so what the
// neighbours say of it must not show in the place of the change.
import { MAX_COLS, MAX_ROWS } from '../core/index.ts'
import type { BorderEdge, Borders, Rect, Style } from '../types.ts'
import type { Sheet } from '../workbook/sheet.ts'
import { mergeStyle } from '../workbook/style.ts'
import { Formatter } from './formatter.ts'

export type Side = 't' | 'b' | 'l' | 'r'

interface Beside {
  /** The side by which the neighbours face the range. */
  facing: Side
  /** From the range to them. */
  dr: number
  dc: number
  cells(range: Rect): Rect
}
const BESIDE: { readonly [side in Side]: Beside } = {
  t: { facing: 'b', dr: -1, dc: 0, cells: ({ r1, c1, c2 }) => ({ r1: r1 - 1, c1, r2: r1 - 1, c2 }) },
  b: { facing: 't', dr: 1, dc: 0, cells: ({ r2, c1, c2 }) => ({ r1: r2 + 1, c1, r2: r2 + 1, c2 }) },
  l: { facing: 'r', dr: 0, dc: -1, cells: ({ r1, c1, r2 }) => ({ r1, c1: c1 - 1, r2, c2: c1 - 1 }) },
  r: { facing: 'l', dr: 0, dc: 1, cells: ({ r1, r2, c2 }) => ({ r1, c1: c2 + 1, r2, c2: c2 + 1 }) },
}
const isOnSheet = ({ r1, c1, r2, c2 }: Rect): boolean => r1 >= 0 && c1 >= 0 && r2 < MAX_ROWS && c2 < MAX_COLS

/** The cells beside some sides of a range that are on the sheet. */
export const cellsBeside = (range: Rect, sides: Iterable<Side>): Rect[] =>
  [...sides].map(side => BESIDE[side].cells(range)).filter(isOnSheet)

/** The border that is seen at a side of a cell, its neighbour's where it has none. */
export function edgeAt(sheet: Sheet, r: number, c: number, side: Side): BorderEdge | undefined {
  const own = sheet.getStyle(r, c).borders?.[side]
  const { facing, dr, dc } = BESIDE[side]
  const isThere = isOnSheet({ r1: r + dr, c1: c + dc, r2: r + dr, c2: c + dc })
  return own ?? (isThere ? sheet.getStyle(r + dr, c + dc).borders?.[facing] : undefined)
}

/** Format of a cell, or of a row or column as such where the other index is -1. */
const formatAt = (sheet: Sheet, r: number, c: number): Style | undefined =>
  r < 0 ? (sheet.colStyles.get(c) ?? sheet.allStyle) : c < 0 ? sheet.rowStyles.get(r) : sheet.getStyle(r, c)

const isSame = (a: BorderEdge | undefined, b: BorderEdge | undefined): boolean =>
  a?.style === b?.style && a?.color === b?.color

/** After the borders of a range were changed at some sides: takes away what its neighbours there say otherwise. */
export function settleEdges(sheet: Sheet, range: Rect, sides: Iterable<Side>): void {
  for (const side of sides) {
    const { facing, dr, dc } = BESIDE[side]
    const without = new Map<Style, Style | undefined>()
    const withoutEdge = (style: Style): Style | undefined => {
      if (!without.has(style)) without.set(style, mergeStyle(style, { borders: { [facing]: null } satisfies NoEdge }))
      return without.get(style)
    }
    const settle = (style: Style | undefined, r: number, c: number): Style | undefined => {
      const edge = style?.borders?.[facing]
      if (!style || !edge) return style
      const changed = formatAt(sheet, r < 0 ? r : r - dr, c < 0 ? c : c - dc)
      return isSame(edge, changed?.borders?.[side]) ? style : withoutEdge(style)
    }
    for (const cells of cellsBeside(range, [side])) new Formatter(sheet, settle).format(cells)
  }
}
type NoEdge = { [side in keyof Borders]?: null }
