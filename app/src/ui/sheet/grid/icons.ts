// The icons that conditional formats put into cells, at the left of their numbers.
import { iconSetOf } from '../../../engine/rules/icon-sets.ts'
import type { Style } from '../../../engine/types.ts'
import { drawCfIcon } from '../painting/iconsets.ts'
import { textColor } from './colors.ts'
import type { Decoration } from './data-bars.ts'
import type { Box } from './drag.ts'
import type { CellView } from './view.ts'

/** Pixels at 100% zoom that an icon is high and wide, and at least where its cell is narrow. */
const SIDE = 14
const SMALLEST = 8
/** Pixels between an icon and the edge of its cell. */
const EDGE = 3

/** Pixels that an icon takes of a cell's width, with its text beside it. */
export const ICON_ROOM = EDGE + SIDE

const sideIn = ({ h }: Box, z: number): number => Math.min(h - 4, SIDE * z)

/** The side of an icon that leaves a text of some width its room, or as much of it as an icon can leave. */
export const iconBeside = (box: Box, z: number, textWidth: number): number =>
  Math.min(sideIn(box, z), Math.max(SMALLEST * z, box.w - textWidth - EDGE))

/** What an icon leaves of its cell. */
export function boxBeside({ x, y, w, h }: Box, side: number): Box {
  const taken = EDGE + side
  return { x: x + taken, y, w: w - taken, h }
}

/** The left edge of an icon: beside a text at the left, and alone where the cell has its contents. */
export function iconLeft({ x, w }: Box, size: number, align: Style['hAlign']): number {
  if (align === 'center' || align === 'centerAcross') return x + (w - size) / 2
  return align === 'right' ? x + w - size - EDGE : x + EDGE
}

export function drawIcon(
  { painter, z, theme }: CellView,
  { box, result: { icon }, ground, style, iconSide }: Decoration,
): void {
  if (!icon || icon.idx < 0) return
  const size = iconSide ?? sideIn(box, z)
  const left = iconLeft(box, size, icon.only ? style.hAlign : undefined)
  const { icons } = iconSetOf(icon.set)
  const { shape, color } = icons[Math.min(icons.length - 1, Math.max(0, icon.idx))]!
  // Dark icons were chosen for white paper, as dark texts were.
  const shown = textColor(theme, color, ground)
  painter.apart(() => drawCfIcon(painter.ctx, shape, shown, left + size / 2, box.y + box.h / 2, size))
}
