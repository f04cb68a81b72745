// The data bars of conditional formats. All bars that fade from one colour to another share one gradient, a pixel
// long: each bar stretches it to its own length, which costs much less than a gradient for each.
import type { ConditionalResult, DataBar } from '../../../engine/rules/conditional-formats.ts'
import type { Style } from '../../../engine/types.ts'
import type { Box } from './drag.ts'
import type { CellView } from './view.ts'

/** What a conditional format draws behind the text of a cell. */
export interface Decoration {
  box: Box
  result: ConditionalResult
  /** Colour of the cell, where it has one. */
  ground: string | undefined
  /** The cell's format. */
  style: Style
  /** Pixels that an icon is high and wide which has a text beside it. */
  iconSide?: number
}

/** Where the bar of a cell ends. */
const endOf = ({ x, w }: Box, { pct }: DataBar): number => x + 2 + (w - 4) * pct

/** The colour that a bar gives to its cell at a place; none where it ends before or fades. */
export const barAt = (box: Box, bar: DataBar, x: number): string | undefined =>
  !bar.gradient && x < endOf(box, bar) ? bar.color : undefined

interface Bars {
  color: string
  /** What they fade to: the colour of their cells. */
  ground: string
  shaded: Box[]
  all: Box[]
}

/** Bars by their colours. */
function barsOf(decorations: readonly Decoration[], paper: string): Iterable<Bars> {
  const colors = new Map<string, Bars>()
  for (const { box, result, ground = paper } of decorations) {
    const { bar } = result
    if (!bar || bar.pct <= 0 || box.w <= 4 || box.h <= 4) continue
    const { color } = bar
    let bars = colors.get(color + ground)
    if (!bars) {
      bars = { color, ground, shaded: [], all: [] }
      colors.set(color + ground, bars)
    }
    const inner = { x: box.x + 2, y: box.y + 2, w: endOf(box, bar) - box.x - 2, h: box.h - 4 }
    bars.all.push(inner)
    if (bar.gradient) bars.shaded.push(inner)
  }
  return colors.values()
}

/** Draws the bars of cells, which never reach into other cells. */
export function drawDataBars({ painter, theme }: CellView, decorations: readonly Decoration[]): void {
  const { ctx } = painter
  for (const { color, ground, shaded, all } of barsOf(decorations, theme.bg)) {
    if (shaded.length > 0) {
      painter.apart(() => {
        const colors = ctx.createLinearGradient(0, 0, 1, 0)
        colors.addColorStop(0, color)
        colors.addColorStop(1, ground)
        ctx.fillStyle = colors
        // What was drawn last is still the path, and every new transform would change all of it.
        ctx.beginPath()
        for (const { x, y, w, h } of shaded) {
          // Whole pixels, like the frame around it: half covered ones cost more.
          const left = painter.pixel(x)
          const top = painter.pixel(y)
          const width = painter.pixel(x + w) - left
          if (width <= 0) continue
          ctx.translate(left, top)
          ctx.scale(width, 1)
          ctx.fillRect(0, 0, 1, painter.pixel(y + h) - top)
          ctx.scale(1 / width, 1)
          ctx.translate(-left, -top)
        }
      })
    }
    if (shaded.length < all.length) {
      const isShaded = new Set(shaded)
      for (const bar of all) if (!isShaded.has(bar)) painter.fill(bar.x, bar.y, bar.w, bar.h, color)
    }
    const frames = all.map(({ x, y, w, h }) => ({ x: x + 0.5, y: y + 0.5, w: Math.max(0, w - 1), h: h - 1 }))
    painter.frames(frames, 1, color)
  }
}
