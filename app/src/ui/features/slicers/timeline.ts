// A timeline on the canvas: where its parts are, how they look, and which one lies under a point. Lengths are those of
// slicers.

import { type Days, daysText, headingAt, type Periods, type TimelineModel } from '../../../engine/data/slicers/index.ts'
import type { Box } from '../../../engine/drawing/shape/boxes.ts'
import { shadeHex } from '../../../engine/styles/themes.ts'
import type { Timeline, TimelineLevel } from '../../../engine/workbook/pivot-records.ts'
import type { App } from '../../app.ts'
import type { Point } from '../../sheet/grid/index.ts'
import type { PaintContext } from '../../sheet/painting/context.ts'
import { fitted, fontAt, shownStyle, styleOf, surround, write } from './looks.ts'
import { funnel, ICON, isIn, MARGIN, paintBack, paintCaption } from './slicer-frame.ts'
import { timelineModelOf } from './state.ts'

export interface LevelRow {
  id: TimelineLevel
  label: string
  /** Pixels of a period. */
  width: number
}
/** The steps of time that a timeline can show, in the order of menus. */
export const LEVELS: readonly LevelRow[] = [
  { id: 'years', label: 'Years', width: 64 },
  { id: 'quarters', label: 'Quarters', width: 52 },
  { id: 'months', label: 'Months', width: 40 },
  { id: 'days', label: 'Days', width: 26 },
]
const MONTHS = LEVELS[2]!

/** The step that a timeline shows; months when its record names none. */
export const levelOf = ({ level }: Timeline): LevelRow => LEVELS.find(({ id }) => id === level) ?? MONTHS

const CAPTION = 26
const LINE = 22

export interface TimelineLayout {
  /** Width of a period. */
  pw: number
  /** Left edge of the first period that shows, and how many show. */
  x: number
  vis: number
  scroll: number
  maxScroll: number
  /** The rows of headings, labels and blocks. */
  topRow: Box
  labRow: Box
  blocks: Box
  track: Box | null
  thumb: Box | null
  clear: Box
  /** The line of the selection's text, and the link that changes the level. */
  line: Box
  level: Box
}

/** The first period that shows: where the user has scrolled to, else one before the selection. */
function scrollOf(app: App, o: Timeline, periods: Periods, most: number): number {
  let scroll = app._slicerScroll.get(o.id) ?? 0
  const { sel } = o
  if (scroll === 0 && sel && most > 0 && !app._tlScrolled.has(o.id)) {
    scroll = firstFrom(periods, sel.from) - 1
  }
  return Math.min(most, Math.max(0, scroll))
}

/** The first period that ends on or after a day. */
export function firstFrom(periods: Periods, day: number): number {
  let [low, high] = [0, periods.length]
  while (low < high) {
    const middle = (low + high) >>> 1
    if (periods.at(middle)!.to < day) low = middle + 1
    else high = middle
  }
  return low
}

function timelineLayout(app: App, o: Timeline, r: Box, z: number, periods: Periods): TimelineLayout {
  const n = periods.length
  const margin = MARGIN * z
  const pw = levelOf(o).width * z
  const strip = { x: r.x + margin, y: r.y + (CAPTION + LINE + 4) * z, w: Math.max(pw, r.w - 2 * margin) }
  const vis = Math.max(1, Math.floor(strip.w / pw + 1e-6))
  const maxScroll = Math.max(0, n - vis)
  const row = (from: number, h: number): Box => ({ x: strip.x, y: strip.y + from * z, w: strip.w, h })
  const room = r.y + r.h - (MARGIN + 14) * z - (strip.y + 31 * z)
  const blocks = row(31, Math.max(8 * z, Math.min(22 * z, room)))
  const scroll = scrollOf(app, o, periods, maxScroll)
  const track = maxScroll > 0 ? { x: strip.x, y: blocks.y + blocks.h + 5 * z, w: strip.w, h: 6 * z } : null
  const thumbW = Math.min(strip.w, Math.max(18 * z, (strip.w * vis) / Math.max(1, n)))
  const thumb = track && { ...track, x: track.x + ((track.w - thumbW) * scroll) / maxScroll, w: thumbW }
  const right = r.x + r.w - margin
  const line = { x: strip.x, y: r.y + CAPTION * z, w: strip.w, h: LINE * z }
  return {
    pw,
    x: strip.x,
    vis,
    scroll,
    maxScroll,
    topRow: row(0, 15 * z),
    labRow: row(15, 15 * z),
    blocks,
    track,
    thumb,
    clear: { x: right - ICON * z, y: r.y + 5 * z, w: ICON * z, h: ICON * z },
    line,
    level: { ...line, x: right - 90 * z, w: 90 * z },
  }
}

// ---- painting ----

const middleOf = ({ y, h }: Box): number => y + h / 2

function paintPeriods(
  context: PaintContext,
  { id }: LevelRow,
  { periods }: TimelineModel,
  sel: Days | null,
  bar: string,
  layout: TimelineLayout,
  z: number,
): void {
  const { pw, vis, scroll, topRow, labRow, blocks } = layout
  const { faint, text, block } = surround()
  context.font = fontAt(10.5 * z)
  for (const [k, period] of periods.slice(scroll, scroll + vis).entries()) {
    const x = layout.x + k * pw
    const heading = period.top || (k === 0 ? headingAt(period, id) : '')
    if (heading) {
      context.textAlign = 'left'
      context.fillStyle = faint
      write(context, heading, x + 2 * z, middleOf(topRow), 10.5 * z)
    }
    context.textAlign = 'center'
    context.fillStyle = text
    write(context, period.label, x + pw / 2, middleOf(labRow), 10.5 * z)
    context.fillStyle = sel && period.to >= sel.from && period.from <= sel.to ? bar : block
    context.fillRect(x + z, blocks.y, pw - 2 * z, blocks.h)
  }
}

/** Paints a timeline into a box where `z` pixels make one at 100% zoom. */
export function paintTimeline(context: PaintContext, app: App, o: Timeline, r: Box, z: number): void {
  const model = timelineModelOf(app, o)
  const layout = timelineLayout(app, o, r, z, model.periods)
  const { clear, line, level, track, thumb } = layout
  const style = shownStyle(styleOf(app.wb.theme, o.style))
  const colors = surround()
  const left = r.x + MARGIN * z
  paintBack(context, r)
  paintCaption(context, o.caption ?? '', left, r.y + (CAPTION / 2 + 1) * z, Math.max(10, r.w - 50 * z), z)
  funnel(context, clear, z, model.sel !== null)
  context.textAlign = 'left'
  if (model.error) {
    context.font = fontAt(12 * z)
    context.fillStyle = colors.faint
    write(context, fitted(context, model.error, r.w - 16 * z), left, middleOf(line), 12 * z)
    return
  }
  const sel = app._tlPreview?.id === o.id ? app._tlPreview : model.sel
  const row = levelOf(o)
  context.font = fontAt(12.5 * z)
  context.fillStyle = colors.text
  write(context, daysText(sel, row.id), left, middleOf(line), 12.5 * z)
  context.font = fontAt(10.5 * z, 600)
  context.textAlign = 'right'
  context.fillStyle = linkColor(style.bar, style.dark, colors.back)
  write(context, `${row.label.toUpperCase()} ▾`, level.x + level.w, middleOf(level), 10.5 * z)
  paintPeriods(context, row, model, sel, style.bar, layout, z)
  if (!track || !thumb) return
  context.fillStyle = colors.track
  context.fillRect(track.x, track.y, track.w, track.h)
  context.fillStyle = colors.thumb
  context.fillRect(thumb.x, thumb.y, thumb.w, thumb.h)
}

/** The style's colour so that a text in it can be read. */
function linkColor(bar: string, isDark: boolean, back: string): string {
  if (back !== '#ffffff') return shadeHex(bar, 0.3)
  return isDark ? bar : shadeHex(bar, -0.2)
}

// ---- what lies under a point ----

export type TimelinePart =
  { kind: 'clear' | 'level' | 'body' } | { kind: 'scroll'; dir: 1 | -1 } | { kind: 'period'; idx: number }

/** The layout of a timeline as it lies on the grid. */
export const shownTimeline = (app: App, o: Timeline): TimelineLayout =>
  timelineLayout(app, o, app.grid.chartRect(o), app.grid.z, timelineModelOf(app, o).periods)

export function timelinePart(app: App, o: Timeline, p: Point, r: Box, z: number): TimelinePart {
  const { periods, error } = timelineModelOf(app, o)
  const { clear, level, track, labRow, blocks, x, pw, vis, scroll } = timelineLayout(app, o, r, z, periods)
  if (isIn(clear, p)) return { kind: 'clear' }
  if (error) return { kind: 'body' }
  if (isIn(level, p)) return { kind: 'level' }
  if (track && isIn(track, p)) return { kind: 'scroll', dir: p.x < track.x + track.w / 2 ? -1 : 1 }
  const isOnPeriods = p.y >= labRow.y && p.y <= blocks.y + blocks.h && p.x >= x && p.x < x + vis * pw
  const idx = scroll + Math.floor((p.x - x) / pw)
  return isOnPeriods && idx < periods.length ? { kind: 'period', idx } : { kind: 'body' }
}

/** The period that shows below or above a point, or the nearest one beside it. */
export function periodNear(app: App, o: Timeline, p: Point): number {
  const { x, pw, vis, scroll } = shownTimeline(app, o)
  const { length } = timelineModelOf(app, o).periods
  const at = scroll + Math.min(vis - 1, Math.max(0, Math.floor((p.x - x) / pw)))
  return Math.max(0, Math.min(length - 1, at))
}
