// The axes of charts with places along one side and values along the other: their scales, their lines and
// texts, and where a place and a value meet. Columns run upwards; bars are the same thing lying down.
import { isDateFormat } from '../../format/index.ts'
import { axisNumbers } from './axis-numbers.ts'
import { type CategoryLabels, namesBelow, namesBeside, writeBelow, writeBeside } from './category-labels.ts'
import type { Sketch } from './frame.ts'
import { outerDepth, writeOuterNames } from './outer-names.ts'
import { type Box, LINE_HEIGHT, TEXT } from './scene.ts'
import type { Slots } from './slots.ts'
import { alignedTo, percentScale, type Scale, scaleFor } from './ticks.ts'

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
  /** Pixels kept free beyond the values, for their labels. */
  readonly beyond?: number
  /** Without numbers and gridlines. */
  readonly bare?: boolean
}

export interface Axes {
  readonly plot: Box
  readonly lying: boolean
  /** Pixels from one place to the next. */
  readonly each: number
  /** Middle of a place, in pixels along the axis. */
  at(slot: number): number
  /** Pixels of a value along its axis. */
  value(value: number, second?: boolean): number
  /** The rectangle between two pixels along the places and two values. */
  box(from: number, to: number, low: number, high: number, second?: boolean): Box
  readonly scale: Scale
}

const LINE = TEXT * LINE_HEIGHT
const OFF_AXIS = 7
/** Pixels between two gridlines, upwards and to the right. */
const CLOSEST = 30
const CLOSEST_ACROSS = 64
const MOST_STEPS = 8

function scaleOf(range: ValueRange, length: number, closest: number, beyond: number): Scale {
  const most = Math.max(2, Math.min(MOST_STEPS, Math.floor(length / closest)))
  if (range.isPercent) return percentScale(most, range.low < 0)
  const { fromZero, whole = false, narrow } = range
  const isTime = isDateFormat(range.format)
  const size = Math.max(0, range.high, -range.low) - Math.min(0, ...(fromZero ? [] : [range.low]))
  const spare = length > 0 ? (size * beyond) / length : 0
  const high = range.high > 0 ? range.high + spare : range.high
  const low = range.low < 0 ? range.low - spare : range.low
  return scaleFor(low, high, { most, fromZero, isTime, whole, ...(narrow !== undefined && { narrow }) })
}

const textsOf = (scale: Scale, { format, isPercent }: ValueRange): string[] =>
  axisNumbers(scale.ticks, scale.step, isPercent ? '0%' : format)

const widest = (texts: readonly string[], { measure }: Sketch): number =>
  texts.reduce((most, text) => Math.max(most, measure(text, TEXT)), 0)

/** Draws gridlines, axis and texts, and gives what the points need to find their places. */
export function addAxes(sketch: Sketch, room: Box, plan: AxesPlan): Axes {
  return plan.lying ? lyingAxes(sketch, room, plan) : standingAxes(sketch, room, plan)
}

function standingAxes(sketch: Sketch, room: Box, plan: AxesPlan): Axes {
  const { slots, values, second, onEdges = false, beyond = 0, bare = false } = plan
  const { marks, look } = sketch
  const top = room.y + LINE / 2
  const outer = outerDepth(slots, room.w)
  const mostDepth = room.h * 0.36 - outer
  let width = Math.max(1, room.w - 40)
  let names: CategoryLabels = namesBelow(sketch, slots, width, mostDepth)
  let scale = scaleOf(values, room.h - names.depth - outer - LINE / 2, CLOSEST, beyond)
  let texts = textsOf(scale, values)
  let secondScale: Scale | null = null
  let secondTexts: string[] = []
  let left = 0
  let right = 0
  // The names' room depends on the numbers' width, and the numbers on the height that the names leave.
  for (let pass = 0; pass < 2; pass++) {
    const height = room.h - names.depth - outer - LINE / 2
    scale = scaleOf(values, height, CLOSEST, beyond)
    texts = bare ? [] : textsOf(scale, values)
    if (second) {
      secondScale = second.isPercent
        ? alignedPercent(scale)
        : alignedTo(scale, second.low, second.high + (second.high * beyond) / Math.max(1, height))
      secondTexts = textsOf(secondScale, second)
    }
    left = texts.length > 0 ? widest(texts, sketch) + OFF_AXIS : 0
    right = secondTexts.length > 0 ? widest(secondTexts, sketch) + OFF_AXIS : onEdges ? 12 : 0
    width = Math.max(1, room.w - left - right)
    names = namesBelow(sketch, slots, width, mostDepth)
  }
  const plot: Box = { x: room.x + left, y: top, w: width, h: Math.max(1, room.h - names.depth - outer - LINE / 2) }
  const bottom = plot.y + plot.h
  const each = onEdges ? plot.w / Math.max(1, slots.count - 1) : plot.w / slots.count
  const start = onEdges ? (slots.count === 1 ? plot.w / 2 : 0) : each / 2
  const at = (slot: number): number => plot.x + start + slot * each
  const upTo = ({ from, to }: Scale, value: number): number => bottom - ((value - from) / (to - from)) * plot.h
  const value = (v: number, onSecond = false): number => upTo(onSecond && secondScale ? secondScale : scale, v)

  const text = { t: 'text', size: TEXT, color: look.text } as const
  if (!bare) {
    for (const tick of scale.ticks) {
      const y = value(tick)
      marks.push({ t: 'path', points: [plot.x, y, plot.x + plot.w, y], line: look.grid, width: 1 })
    }
    for (const [i, label] of texts.entries()) {
      marks.push({ ...text, text: label, x: plot.x - OFF_AXIS, y: value(scale.ticks[i]!), align: 'right' })
    }
    for (const [i, label] of secondTexts.entries()) {
      const y = value(secondScale!.ticks[i]!, true)
      marks.push({ ...text, text: label, x: plot.x + plot.w + OFF_AXIS, y, align: 'left' })
    }
  }
  writeBelow(sketch, names, bottom, at)
  writeOuterNames(sketch, slots, false, { axis: bottom, start: bottom + names.depth, length: room.w, at, each })
  return {
    plot,
    lying: false,
    each,
    at,
    value,
    scale,
    box: (from, to, low, high, onSecond) => {
      const y1 = value(high, onSecond)
      const y2 = value(low, onSecond)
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
  const { slots, values, beyond = 0, bare = false } = plan
  const { marks, look } = sketch
  const bottom = bare ? 0 : LINE + OFF_AXIS
  const height = Math.max(1, room.h - bottom)
  const names = namesBeside(sketch, slots, height, room.w * 0.4)
  const outer = outerDepth(slots, height)
  const rough = room.w - names.depth - outer
  let scale = scaleOf(values, rough, CLOSEST_ACROSS, beyond)
  let texts = textsOf(scale, values)
  // Long numbers need more room than usual between two lines.
  const wide = widest(texts, sketch) + 16
  if (wide > CLOSEST_ACROSS) {
    scale = scaleOf(values, rough, wide, beyond)
    texts = textsOf(scale, values)
  }
  const last = bare ? 0 : sketch.measure(texts.at(-1) ?? '', TEXT) / 2
  const plot: Box = { x: room.x + names.depth + outer, y: room.y, w: Math.max(1, rough - last), h: height }
  const each = plot.h / slots.count
  const at = (slot: number): number => plot.y + (slot + 0.5) * each
  const value = (v: number): number => plot.x + ((v - scale.from) / (scale.to - scale.from)) * plot.w
  if (!bare) {
    for (const [i, tick] of scale.ticks.entries()) {
      const x = value(tick)
      marks.push({ t: 'path', points: [x, plot.y, x, plot.y + plot.h], line: look.grid, width: 1 })
      const y = plot.y + plot.h + OFF_AXIS + LINE / 2
      marks.push({ t: 'text', text: texts[i]!, x, y, size: TEXT, color: look.text, align: 'center' })
    }
  }
  writeBeside(sketch, names, plot.x, at)
  writeOuterNames(sketch, slots, true, { axis: plot.x, start: plot.x - names.depth, length: height, at, each })
  return {
    plot,
    lying: true,
    each,
    at,
    value,
    scale,
    box: (from, to, low, high) => {
      const x1 = value(low)
      const x2 = value(high)
      return { x: Math.min(x1, x2), y: from, w: Math.abs(x2 - x1), h: to - from }
    },
  }
}

/** The line on which bars stand, drawn over them. */
export function addBaseline({ marks, look }: Sketch, { plot, lying, value, scale }: Axes): void {
  const zero = value(Math.min(scale.to, Math.max(scale.from, 0)))
  const points = lying ? [zero, plot.y, zero, plot.y + plot.h] : [plot.x, zero, plot.x + plot.w, zero]
  marks.push({ t: 'path', points, line: look.axis, width: 1 })
}
