// The borders of cells. A cell's left and top borders lie on the last pixels of the cells before it,
// its right and bottom ones on its own.
import { BORDER_LINES, type BorderLine } from '../../../engine/styles/border-lines.ts'
import type { BorderEdge, Borders } from '../../../engine/types.ts'
import type { Box } from './drag.ts'
import type { Lines } from './lines.ts'

const lineOf = (edge: BorderEdge): BorderLine => BORDER_LINES[edge.style]
const isDouble = (edge: BorderEdge | undefined): boolean => edge?.style === 'double'

/** Draws the edges of a border record around a box, in `automatic` where an edge has no colour of its own. */
export function drawBorders(lines: Lines, { x, y, w, h }: Box, borders: Borders, automatic: string): void {
  const colorOf = (edge: BorderEdge): string => edge.color || automatic
  const left = Math.round(x) - 1
  const right = Math.round(x + w) - 1
  const top = Math.round(y) - 1
  const bottom = Math.round(y + h) - 1
  const { t, b, l, r, dd, du } = borders

  /** Middle of a line on the pixel that begins at an edge: lines of even width reach one pixel further back. */
  const on = (edge: number, width: number): number => edge + (width % 2) / 2

  /** Draws one side. `outward` is where the outside of the box is from there. */
  const side = (way: 'across' | 'down', edge: BorderEdge | undefined, at: number, outward: 1 | -1): void => {
    if (!edge) return
    const [start, end, first, last] = way === 'across' ? [left, right, l, r] : [top, bottom, t, b]
    const color = colorOf(edge)
    if (!isDouble(edge)) {
      const { width, dash } = lineOf(edge)
      const half = width === 3 ? 1 : 0
      lines[way](start - half, end + 1 + half, on(at, width), width, color, dash)
      return
    }
    // Each of the two lines meets its like of the sides that it ends at.
    for (const by of [1, -1]) {
      const before = isDouble(first) ? by : 0
      const after = isDouble(last) ? by : 0
      lines[way](start - before, end + 1 + after, at + 0.5 + outward * by, 1, color)
    }
  }
  side('across', t, top, -1)
  side('across', b, bottom, 1)
  side('down', l, left, -1)
  side('down', r, right, 1)
  for (const [edge, from, to] of [
    [dd, top, bottom],
    [du, bottom, top],
  ] as const) {
    if (!edge) continue
    const { width, dash } = lineOf(edge)
    lines.line(on(left, width), on(from, width), on(right, width), on(to, width), width, colorOf(edge), dash)
  }
}
