// A slicer on the canvas: where its parts are, how they look, and which one lies under a point. All lengths are pixels
// at 100% zoom times the zoom factor `z`; lines and a few least sizes are pixels of the canvas.

import type { Box } from '../../../engine/drawing/shape/boxes.ts'
import { shadeHex } from '../../../engine/styles/themes.ts'
import type { Slicer } from '../../../engine/workbook/pivot-records.ts'
import type { App } from '../../app.ts'
import type { Point } from '../../sheet/grid/index.ts'
import type { PaintContext } from '../../sheet/painting/context.ts'
import { fitted, fontAt, type SlicerStyle, shownStyle, styleOf, surround, write } from './looks.ts'
import { checklist, funnel, ICON, isIn, MARGIN, outline, paintBack, paintCaption, TEXT } from './slicer-frame.ts'
import { slicerModelOf } from './state.ts'

const HEAD = 30
const GAP = 4
const BUTTON = 26
const BAR = 7
const MOST_COLS = 20

export interface SlicerLayout {
  /** Height of the header; 0 without one. */
  head: number
  /** Where the buttons are. */
  inner: Box
  /** The buttons that show, with the places of their items. */
  cells: readonly (Box & { i: number })[]
  clear: Box | null
  multi: Box | null
  /** The scroll bar, and the part of it that moves; null when every button fits. */
  track: Box | null
  thumb: Box | null
  cols: number
  /** Rows of buttons: how many fit, the first that shows, and the last that can be first. */
  fit: number
  scroll: number
  maxScroll: number
}

export const columnsOf = ({ cols }: Slicer): number => Math.min(MOST_COLS, Math.max(1, Math.round(Number(cols) || 1)))

/** The parts of a slicer with `n` buttons in a box of the canvas. */
function slicerLayout(app: App, o: Slicer, r: Box, z: number, n: number): SlicerLayout {
  const head = o.noHeader ? 0 : HEAD * z
  const margin = MARGIN * z
  const gap = GAP * z
  const cols = columnsOf(o)
  const height = Math.max(1, Number(o.btnH) || BUTTON) * z
  const top = r.y + head + (o.noHeader ? margin : 2 * z)
  const inner = {
    x: r.x + margin,
    y: top,
    w: Math.max(10, r.w - 2 * margin),
    h: Math.max(height, r.y + r.h - margin - top),
  }
  const rows = Math.ceil(n / cols)
  // A length of pixels that nearly fits is taken as one that does.
  const fit = Math.max(1, Math.floor((inner.h + gap) / (height + gap) + 1e-6))
  const maxScroll = Math.max(0, rows - fit)
  const scroll = Math.min(maxScroll, Math.max(0, app._slicerScroll.get(o.id) ?? 0))
  const bar = maxScroll > 0 ? BAR * z : 0
  const width = Math.max(8, (inner.w - (bar && bar + gap) - (cols - 1) * gap) / cols)
  const cells = []
  for (let i = scroll * cols; i < Math.min(n, (scroll + fit) * cols); i++) {
    const row = Math.floor(i / cols) - scroll
    cells.push({ i, x: inner.x + (i % cols) * (width + gap), y: inner.y + row * (height + gap), w: width, h: height })
  }
  const side = ICON * z
  const iconY = r.y + (head - side) / 2
  const clear = o.noHeader ? null : { x: r.x + r.w - margin - side, y: iconY, w: side, h: side }
  const multi = clear && { ...clear, x: clear.x - 6 * z - side }
  const track = bar ? { x: inner.x + inner.w - bar, y: inner.y, w: bar, h: inner.h } : null
  const thumbH = Math.min(inner.h, Math.max(16 * z, (inner.h * fit) / Math.max(1, rows)))
  const thumb = track && {
    x: track.x + 1,
    y: track.y + ((track.h - thumbH) * scroll) / maxScroll,
    w: track.w - 2,
    h: thumbH,
  }
  return { head, inner, cells, clear, multi, track, thumb, cols, fit, scroll, maxScroll }
}

// ---- painting ----

interface ButtonState {
  isSelected: boolean
  hasData: boolean
}

function lookOf({ isSelected, hasData }: ButtonState, { sel, selLine, selText, dark }: SlicerStyle) {
  const { button, empty, selEmpty } = surround()
  if (!isSelected) return hasData ? button : empty
  return hasData ? { fill: sel, line: selLine, text: selText } : { fill: shadeHex(sel, dark ? 0.55 : 0.5), ...selEmpty }
}

function paintError(context: PaintContext, text: string, { x, y, w }: Box, z: number): void {
  context.font = fontAt(12 * z)
  context.textAlign = 'left'
  context.fillStyle = surround().faint
  let line = ''
  let middle = y + 10 * z
  const flush = (): void => {
    if (line) write(context, line, x, middle, 12 * z)
    middle += 16 * z
  }
  for (const word of text.split(' ')) {
    const longer = line ? `${line} ${word}` : word
    if (line && context.measureText(longer).width > w) {
      flush()
      line = word
    } else line = longer
  }
  flush()
}

/** Paints a slicer into a box where `z` pixels make one at 100% zoom. */
export function paintSlicer(context: PaintContext, app: App, o: Slicer, r: Box, z: number): void {
  const model = slicerModelOf(app, o)
  const style = shownStyle(styleOf(app.wb.theme, o.style))
  const colors = surround()
  const layout = slicerLayout(app, o, r, z, model.items.length)
  const { head, inner, cells, clear, multi, track, thumb } = layout
  const margin = MARGIN * z
  paintBack(context, r)
  if (clear && multi) {
    const room = Math.max(10, multi.x - r.x - 14 * z)
    paintCaption(context, o.caption ?? '', r.x + margin, r.y + head / 2, room, z)
    checklist(context, multi, z, o.multi === true, style)
    funnel(context, clear, z, model.filtered)
    context.fillStyle = colors.rule
    context.fillRect(r.x + margin, Math.round(r.y + head) - 1, r.w - 2 * margin, 1)
  }
  if (model.error) {
    paintError(context, model.error, inner, z)
    return
  }
  const preview = app._slicerPreview?.id === o.id ? app._slicerPreview.sel : null
  const { slicerFocus, selObjs, capturing } = app
  const hasFocus = slicerFocus?.id === o.id && slicerFocus.isShown && selObjs.includes(o.id) && !capturing
  const focus = hasFocus ? slicerFocus.at : -1
  context.font = fontAt(TEXT * z)
  context.textAlign = 'center'
  for (const cell of cells) {
    const item = model.items[cell.i]!
    const isSelected = preview ? preview.has(cell.i) : item.selected
    const look = lookOf({ isSelected, hasData: item.has || o.noDataLook === false }, style)
    context.fillStyle = look.fill
    context.fillRect(cell.x, cell.y, cell.w, cell.h)
    outline(context, cell, look.line)
    if (cell.i === focus) outline(context, { x: cell.x + 2, y: cell.y + 2, w: cell.w - 4, h: cell.h - 4 }, look.text)
    context.fillStyle = look.text
    write(
      context,
      fitted(context, item.name ?? item.label, cell.w - 10 * z),
      cell.x + cell.w / 2,
      cell.y + cell.h / 2,
      TEXT * z,
    )
  }
  if (track && thumb) {
    context.fillStyle = colors.track
    context.fillRect(track.x, track.y, track.w, track.h)
    context.fillStyle = colors.thumb
    context.fillRect(thumb.x, thumb.y, thumb.w, thumb.h)
  }
}

// ---- what lies under a point ----

export type SlicerPart =
  { kind: 'clear' | 'multi' | 'body' } | { kind: 'track'; up: boolean } | { kind: 'item'; idx: number }

/** The layout of a slicer as it lies on the grid. */
export function shownSlicer(app: App, o: Slicer): SlicerLayout {
  return slicerLayout(app, o, app.grid.chartRect(o), app.grid.z, slicerModelOf(app, o).items.length)
}

export function slicerPart(app: App, o: Slicer, p: Point): SlicerPart {
  const { clear, multi, track, cells } = shownSlicer(app, o)
  if (clear && isIn(clear, p)) return { kind: 'clear' }
  if (multi && isIn(multi, p)) return { kind: 'multi' }
  if (track && isIn(track, p)) return { kind: 'track', up: p.y < track.y + track.h / 2 }
  const cell = cells.find(cell => isIn(cell, p))
  return cell ? { kind: 'item', idx: cell.i } : { kind: 'body' }
}

/** The item of the button nearest to a point; null when none shows. */
export function itemNear(app: App, o: Slicer, p: Point): number | null {
  let nearest: number | null = null
  let least = Number.POSITIVE_INFINITY
  for (const { i, x, y, w, h } of shownSlicer(app, o).cells) {
    const distance = Math.hypot(Math.max(x - p.x, 0, p.x - x - w), Math.max(y - p.y, 0, p.y - y - h))
    if (distance >= least) continue
    least = distance
    nearest = i
  }
  return nearest
}
