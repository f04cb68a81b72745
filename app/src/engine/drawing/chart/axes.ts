// The axes of charts with places along one side and values along the other: their scales, their lines and
// texts, and where a place and a value meet. Columns run upwards; bars are the same thing lying down.
import { isDateFormat } from '../../format/index.ts'
import { axisTexts } from './axis-numbers.ts'
import { type CategoryLabels, namesBelow, namesBeside, widest, writeBelow, writeBeside } from './category-labels.ts'
import { type AxisRules, FREE_AXIS } from './checked-axes.ts'
import { directed, isCut, isFixed, onScale, scaleWith, shareOf, spaced } from './fixed-scale.ts'
import { PADDING, type Sketch } from './frame.ts'
import { outerDepth, writeOuterNames } from './outer-names.ts'
import { type Box, LINE_HEIGHT, TEXT } from './scene.ts'
import type { Slots } from './slots.ts'
import { alignedTo, percentScale, type Scale } from './ticks.ts'

/** What the values along an axis are. */
export interface ValueRange {
  readonly low: number
  readonly high: number
  readonly fromZero: boolean
  readonly format?: string | undefined
  /** Shares of a whole, 0 to 1. */
  readonly isPercent?: boolean
  readonly whole?: boolean
  /** Zero is left out while the values span less than this part of the largest one. */
  readonly narrow?: number
  /** What is fixed about the axis. */
  readonly rules?: AxisRules
  /** The smallest value above zero, for logarithmic scales. */
  readonly least?: () => number
  /** Pixels kept free beyond the values, for their labels. */
  readonly beyond?: number
}

export interface AxesPlan {
  readonly slots: Slots
  /** Places run downwards and values to the right. */
  readonly lying?: boolean
  /** The first and the last place lie on the plot's edges. */
  readonly onEdges?: boolean
  readonly values: ValueRange
  /** Values of a second axis at the right. */
  readonly second?: ValueRange | null
  /** Without numbers and gridlines. */
  readonly bare?: boolean
  /** Without the names of the places. */
  readonly unnamed?: boolean
}

export interface Axes {
  readonly plot: Box
  readonly lying: boolean
  /** Pixels from one place to the next. */
  readonly each: number
  /** Middle of a place, in pixels along the axis. */
  at(slot: number): number
  /** Pixels of a value along its axis, or beyond its ends. */
  value(value: number, second?: boolean): number
  /** The rectangle between two pixels along the places and two values, as far as it lies on the axis. */
  box(from: number, to: number, low: number, high: number, second?: boolean): Box
  readonly scale: Scale
  readonly secondScale: Scale | null
  /** Where lines must end whose values lie beyond an axis; undefined when none do. */
  clip(second?: boolean): Box | undefined
}

const LINE = TEXT * LINE_HEIGHT
const OFF_AXIS = 7
/** Pixels between two gridlines, upwards and to the right. */
const CLOSEST = 30
const CLOSEST_ACROSS = 64
const MOST_STEPS = 8
/** Short axes have this many even closer together: with fewer steps they would go far beyond their values. */
const USUAL_LEAST = 4
const CLOSER = 0.6
/** Part of the width that slanted names may take at the left. */
const MOST_BEFORE = 0.2
/** Areas beside the plot that are smaller hold no texts. */
const LEAST_AREA = 8

/** By which part of itself an axis must be longer to leave some pixels free; at most half of it is for them. */
const moreFor = (beyond: number, length: number): number =>
  length > 0 ? beyond / Math.max(length - beyond, length / 2) : 0

function scaleOf(range: ValueRange, length: number, closest: number): Scale {
  const closer = Math.min(USUAL_LEAST, Math.floor(length / closest / CLOSER))
  const most = Math.max(2, closer, Math.min(MOST_STEPS, Math.floor(length / closest)))
  const { fromZero, whole = false, narrow, rules = FREE_AXIS, least, beyond = 0 } = range
  if (range.isPercent && !isFixed(rules)) return directed(percentScale(most, range.low, range.high), rules)
  const isTime = isDateFormat(range.format)
  const size = Math.max(0, range.high, -range.low) - Math.min(0, ...(fromZero ? [] : [range.low]))
  // Where there are values on both sides of zero, the larger ones rarely have long labels on both.
  const more = range.low < 0 ? beyond / Math.max(1, length) : moreFor(beyond, length)
  const spare = size * more
  const lowest = rules.logBase === null ? 0 : range.low > 0 ? range.low : (least?.() ?? 0)
  const isLog = lowest > 0 && lowest < range.high && length > 0
  const higher = isLog ? range.high * (range.high / lowest) ** more : range.high + spare
  const high = range.high > 0 ? higher : range.high
  const low = range.low < 0 ? range.low - spare : range.low
  const options = { most, fromZero, isTime, whole, ...(narrow !== undefined && { narrow }) }
  return scaleWith(rules, low, range.isPercent ? 1 : high, options, least)
}

const textsOf = (scale: Scale, { format, isPercent, rules }: ValueRange): readonly string[] =>
  axisTexts(scale, rules ?? FREE_AXIS, isPercent ? '0%' : format)

/** The number at the end of the other axis needs some room even so. */
const NO_NAMES: CategoryLabels = { labels: [], size: TEXT, turn: 0, depth: LINE / 2, before: 0 }

/** The scale of the second axis; its lines stand on those of the first unless something is fixed about either. */
function secondScaleOf(first: Scale, values: ValueRange, second: ValueRange, height: number): Scale {
  const { rules = FREE_AXIS, low, high, beyond = 0 } = second
  if (isFixed(rules) || isFixed(values.rules ?? FREE_AXIS)) return scaleOf(second, height, CLOSEST)
  const aligned = second.isPercent ? alignedPercent(first) : alignedTo(first, low, high * (1 + moreFor(beyond, height)))
  return directed(aligned, rules)
}

/** Draws gridlines, axis and texts, and gives what the points need to find their places. */
export function addAxes(sketch: Sketch, room: Box, plan: AxesPlan): Axes {
  return plan.lying ? lyingAxes(sketch, room, plan) : standingAxes(sketch, room, plan)
}

function standingAxes(sketch: Sketch, room: Box, plan: AxesPlan): Axes {
  const { slots, values, second, onEdges = false, bare = false, unnamed = false } = plan
  const { marks, look } = sketch
  const top = room.y + LINE / 2
  const outer = unnamed ? 0 : outerDepth(slots, room.w)
  // Small charts give their names a larger part.
  const mostDepth = Math.max(room.h * 0.36, Math.min(56, room.h * 0.45)) - outer
  const namesIn = (length: number): CategoryLabels =>
    unnamed
      ? NO_NAMES
      : namesBelow(sketch, slots, length, mostDepth, length / Math.max(1, slots.count - Number(onEdges)), right)
  let right = 0
  let width = Math.max(1, room.w - 40)
  let names = namesIn(width)
  let scale = scaleOf(values, room.h - names.depth - outer - LINE / 2, CLOSEST)
  let texts = textsOf(scale, values)
  let secondScale: Scale | null = null
  let secondTexts: readonly string[] = []
  let left = 0
  /** How far the first and the last name reach beyond the plot where points stand on its edges. */
  const overEdge = { 0: 0, [-1]: onEdges ? PADDING : 0 }
  // The names' room depends on the numbers' width, and the numbers on the height that the names leave.
  for (let pass = 0; pass < 2; pass++) {
    const height = room.h - names.depth - outer - LINE / 2
    scale = scaleOf(values, height, CLOSEST)
    texts = bare ? [] : spaced(scale, textsOf(scale, values), height, LINE)
    if (second) {
      secondScale = secondScaleOf(scale, values, second, height)
      secondTexts = spaced(secondScale, textsOf(secondScale, second), height, LINE)
    }
    if (onEdges && names.turn === 0) {
      for (const end of [0, -1] as const) {
        const half = widest(names.labels.at(end)?.lines ?? [], sketch) / 2
        overEdge[end] = Math.max(overEdge[end], half - PADDING / 2)
      }
    }
    const slanted = Math.min(names.before - PADDING / 2, room.w * MOST_BEFORE)
    left = Math.max(overEdge[0], slanted, texts.length > 0 ? widest(texts, sketch) + OFF_AXIS : 0)
    right = Math.max(
      overEdge[-1],
      names.after ?? 0,
      secondTexts.length > 0 ? widest(secondTexts, sketch) + OFF_AXIS : 0,
    )
    width = Math.max(1, room.w - left - right)
    names = namesIn(width)
  }
  const plot: Box = { x: room.x + left, y: top, w: width, h: Math.max(1, room.h - names.depth - outer - LINE / 2) }
  const bottom = plot.y + plot.h
  const each = onEdges ? plot.w / Math.max(1, slots.count - 1) : plot.w / slots.count
  const start = onEdges ? (slots.count === 1 ? plot.w / 2 : 0) : each / 2
  const at = (slot: number): number => plot.x + start + slot * each
  const on = (onSecond = false): Scale => (onSecond && secondScale ? secondScale : scale)
  const value = (v: number, onSecond?: boolean): number => bottom - shareOf(on(onSecond), v) * plot.h

  const text = { t: 'text', size: TEXT, color: look.text } as const
  if (!bare) {
    for (const tick of values.rules?.lineless ? [] : scale.ticks) {
      const y = value(tick)
      marks.push({ t: 'path', points: [plot.x, y, plot.x + plot.w, y], line: look.grid, width: 1 })
    }
    for (const [i, label] of texts.entries()) {
      const y = value(scale.ticks[i]!)
      if (label) marks.push({ ...text, text: label, x: plot.x - OFF_AXIS, y, align: 'right' })
    }
    for (const [i, label] of secondTexts.entries()) {
      const y = value(secondScale!.ticks[i]!, true)
      if (label) marks.push({ ...text, text: label, x: plot.x + plot.w + OFF_AXIS, y, align: 'left' })
    }
  }
  writeBelow(sketch, names, bottom, at)
  if (!unnamed)
    writeOuterNames(sketch, slots, false, { axis: bottom, start: bottom + names.depth, length: room.w, at, each })
  return {
    plot,
    lying: false,
    each,
    at,
    value,
    scale,
    secondScale,
    clip: onSecond => {
      const range = onSecond && second ? second : values
      return isCut(on(onSecond), range.low, range.high) ? plot : undefined
    },
    box: (from, to, low, high, onSecond) => {
      const y1 = value(onScale(on(onSecond), high), onSecond)
      const y2 = value(onScale(on(onSecond), low), onSecond)
      return { x: from, y: Math.min(y1, y2), w: to - from, h: Math.abs(y2 - y1) }
    },
  }
}

/** Shares from 0 to 100% on the lines of another scale. */
function alignedPercent({ ticks }: Scale): Scale {
  const steps = ticks.length - 1
  // Fifths, quarters and tenths read well; thirds don't.
  const count = [10, 5, 4, 2].find(candidate => steps % candidate === 0 || candidate <= steps) ?? 1
  const shares = Array.from({ length: count + 1 }, (_, i) => i / count)
  return { from: 0, to: 1, step: 1 / count, ticks: shares }
}

function lyingAxes(sketch: Sketch, room: Box, plan: AxesPlan): Axes {
  const { slots, values, bare = false, unnamed = false } = plan
  const { marks, look } = sketch
  const bottom = bare || values.rules?.hidden ? 0 : LINE + OFF_AXIS
  const height = Math.max(1, room.h - bottom)
  const names = unnamed ? NO_NAMES : namesBeside(sketch, slots, height, room.w * 0.4)
  const outer = unnamed ? 0 : outerDepth(slots, height)
  const rough = room.w - names.depth - outer
  let scale = scaleOf(values, rough, CLOSEST_ACROSS)
  let texts = textsOf(scale, values)
  // Long numbers need more room than usual between two lines.
  const wide = widest(texts, sketch) + 16
  if (wide > CLOSEST_ACROSS) {
    scale = scaleOf(values, rough, wide)
    texts = textsOf(scale, values)
  }
  const last = bare ? 0 : sketch.measure((scale.reversed ? texts[0] : texts.at(-1)) ?? '', TEXT) / 2
  const plot: Box = { x: room.x + names.depth + outer, y: room.y, w: Math.max(1, rough - last), h: height }
  const each = plot.h / slots.count
  const at = (slot: number): number => plot.y + (slot + 0.5) * each
  const value = (v: number): number => plot.x + shareOf(scale, v) * plot.w
  const shown = spaced(scale, texts, plot.w, wide)
  if (!bare) {
    for (const [i, tick] of scale.ticks.entries()) {
      const x = value(tick)
      if (!values.rules?.lineless) {
        marks.push({ t: 'path', points: [x, plot.y, x, plot.y + plot.h], line: look.grid, width: 1 })
      }
      const y = plot.y + plot.h + OFF_AXIS + LINE / 2
      if (shown[i]) marks.push({ t: 'text', text: shown[i], x, y, size: TEXT, color: look.text, align: 'center' })
    }
  }
  writeBeside(sketch, names, plot.x, at)
  if (!unnamed)
    writeOuterNames(sketch, slots, true, { axis: plot.x, start: plot.x - names.depth, length: height, at, each })
  return {
    plot,
    lying: true,
    each,
    at,
    value,
    scale,
    secondScale: null,
    clip: () => (isCut(scale, values.low, values.high) ? plot : undefined),
    box: (from, to, low, high) => {
      const x1 = value(onScale(scale, low))
      const x2 = value(onScale(scale, high))
      return { x: Math.min(x1, x2), y: from, w: Math.abs(x2 - x1), h: to - from }
    },
  }
}

/** The areas beside the plot where the numbers and names of the axes stand, to be pressed. */
export function addAxisAreas(
  { marks }: Sketch,
  { x, y, w, h }: Box,
  plot: Box,
  lying = false,
  hasSecond = false,
): void {
  const [left, under] = lying ? (['categoryAxis', 'valueAxis'] as const) : (['valueAxis', 'categoryAxis'] as const)
  const [right, bottom] = [plot.x + plot.w, plot.y + plot.h]
  const areas = [
    { x, y: plot.y, w: plot.x - x, h: plot.h, of: { kind: left } },
    { x: plot.x, y: bottom, w: plot.w, h: y + h - bottom, of: { kind: under } },
    { x: right, y: plot.y, w: x + w - right, h: plot.h, of: { kind: 'secondAxis' } },
  ] as const
  for (const area of hasSecond ? areas : areas.slice(0, 2))
    if (area.w >= LEAST_AREA && area.h >= LEAST_AREA) marks.push({ t: 'box', ...area })
}

/** The line on which bars stand, drawn over them. */
export function addBaseline({ marks, look }: Sketch, { plot, lying, value, scale }: Axes): void {
  const zero = value(onScale(scale, 0))
  const points = lying ? [zero, plot.y, zero, plot.y + plot.h] : [plot.x, zero, plot.x + plot.w, zero]
  marks.push({ t: 'path', points, line: look.axis, width: 1 })
}
