// Zooming with the wheel and by pinching a touch pad, which browsers report as the wheel with Ctrl. What lies under the
// pointer stays there, as far as whole rows and columns allow.
import { clamp } from '../../../engine/core/numbers.ts'
import type { Axis } from '../../../engine/parser/index.ts'
import type { Point } from './drag.ts'
import type { Grid } from './grid.ts'
import { linesOf, scrollTo } from './scrolled.ts'

/** Milliseconds without an event after which a turn of the wheel is a new one. A sheet rolls on after a swipe. */
const PAUSE = 150
/** Pixels of one notch of the wheel at least. */
const NOTCH = 33

/** What an event of the wheel belongs to. */
type Turn = 'scroll' | 'notches' | 'pinch'

interface State {
  turn: Turn
  /** Time of the turn's last event. */
  at: number
  /** The zoom that a pinch has reached, in percent with its fractions. */
  zoom: number
  held: Held | null
}
/** What lies under the pointer, and how the sheet stood when that was last made sure of. */
interface Held extends Point {
  view: string
  row: Place | null
  col: Place | null
}
/** A row or column, and how far into it, from 0 to 1. */
interface Place {
  line: number
  part: number
}

const states = new WeakMap<Grid, State>()

/**
 * Whether the wheel was turned by notches. What a touch pad sends is smaller, or no whole number once it is added up.
 */
function isByNotches({ deltaMode, deltaY }: WheelEvent): boolean {
  if (deltaMode !== WheelEvent.DOM_DELTA_PIXEL) return true
  const pixels = deltaY * devicePixelRatio
  return Math.abs(deltaY) >= NOTCH && Math.abs(pixels - Math.round(pixels)) < 0.01
}

/** What an event belongs to: scrolling stays scrolling when Ctrl is pressed while the sheet still rolls on. */
function turnOf(grid: Grid, event: WheelEvent): Turn {
  const { timeStamp, ctrlKey } = event
  const last = states.get(grid)
  let turn: Turn = !ctrlKey ? 'scroll' : isByNotches(event) ? 'notches' : 'pinch'
  if (last && ctrlKey && last.turn !== 'notches' && timeStamp - last.at < PAUSE) turn = last.turn
  states.set(grid, { zoom: 0, held: null, ...last, turn, at: timeStamp })
  return turn
}

const viewOf = ({ sheet, view }: Grid): string => [sheet.uid, sheet.zoom, view.top, view.left].join()

/** The row or column of the main pane under a point; null beside it. */
function placeAt(grid: Grid, axis: Axis, at: number): Place | null {
  const { hdrH, frozenH, hdrW, frozenW, rows, cols } = grid.computeLayout()
  if (at < (axis === 'row' ? hdrH + frozenH : hdrW + frozenW)) return null
  const lines =
    axis === 'row'
      ? rows.map(({ r, y, h, frozen }) => ({ line: r, from: y, size: h, frozen }))
      : cols.map(({ c, x, w, frozen }) => ({ line: c, from: x, size: w, frozen }))
  const found = lines.findLast(({ from, size, frozen }) => !frozen && size > 0 && from <= at)
  return found ? { line: found.line, part: clamp((at - found.from) / found.size, 0, 1) } : null
}

/** Scrolls so that a place lies as near as it can to a distance in pixels from the beginning of the canvas. */
function bringTo(grid: Grid, axis: Axis, { line, part }: Place, at: number): void {
  const { hdrH, frozenH, hdrW, frozenW } = grid.computeLayout()
  const { z } = grid
  const { room, part: step, frozen, sizeOf, previous } = linesOf(grid, axis)
  const gap = (i: number): number => (axis === 'row' ? grid.plPreRow(i) : grid.plPreCol(i)) / z
  const wanted = (at - (axis === 'row' ? hdrH + frozenH : hdrW + frozenW)) / z
  let first = line
  let reached = part * sizeOf(line) + gap(line)
  if (reached > wanted && sizeOf(line) > room) {
    scrollTo(grid, axis, line, Math.round((reached - wanted) / step) * step)
    return
  }
  while (first > frozen) {
    const before = previous(first - 1)
    const next = reached + sizeOf(before) + gap(before)
    if (Math.abs(next - wanted) >= Math.abs(reached - wanted)) break
    first = before
    reached = next
  }
  scrollTo(grid, axis, first)
}

/** Zooms and has what is under a point of the canvas stay there. */
function zoomAt(grid: Grid, state: State, { x, y }: Point, percent: number): void {
  const { held } = state
  // Taken again at each step it would move on by what whole rows and columns are off.
  const isHeld = held && held.view === viewOf(grid) && Math.hypot(held.x - x, held.y - y) < 2
  const kept = isHeld ? held : { x, y, view: '', row: placeAt(grid, 'row', y), col: placeAt(grid, 'col', x) }
  grid.app.setZoom(percent)
  if (kept.row) bringTo(grid, 'row', kept.row, y)
  if (kept.col) bringTo(grid, 'col', kept.col, x)
  state.held = { ...kept, view: viewOf(grid) }
}

/** Zooms when an event of the wheel means that; false when it scrolls. */
export function zoomWithWheel(grid: Grid, event: WheelEvent): boolean {
  const turn = turnOf(grid, event)
  if (turn === 'scroll') return false
  const state = states.get(grid)!
  const { zoom } = grid.sheet
  const point = grid.pos(event)
  if (turn === 'notches') {
    if (event.deltaY !== 0) zoomAt(grid, state, point, zoom - 10 * Math.sign(event.deltaY))
    return true
  }
  // Browsers send 100 × the logarithm of how much further apart the fingers are.
  const from = Math.round(state.zoom) === zoom ? state.zoom : zoom
  state.zoom = clamp(from * Math.exp(-event.deltaY / 100), 10, 400)
  if (Math.round(state.zoom) !== zoom) zoomAt(grid, state, point, state.zoom)
  return true
}
