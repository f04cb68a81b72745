// Radar charts: an axis for each category, all from one middle.

import { boxesOverlap } from '../shape/boxes.ts'
import { axisTexts } from './axis-numbers.ts'
import type { ChartData } from './data.ts'
import { onScale, scaleWith, shareOf, spaced } from './fixed-scale.ts'
import type { Sketch } from './frame.ts'
import { labelTexts, shortText } from './label-text.ts'
import { placeLabels, type WantedLabel } from './point-labels.ts'
import { type Box, LINE_HEIGHT, type Measure, TEXT, type TextMark } from './scene.ts'
import { extentOf, formatOf, leastAboveZero } from './stacks.ts'
import { toldApart } from './texts.ts'
import type { Scale } from './ticks.ts'

const TURN = 2 * Math.PI
const LINE = TEXT * LINE_HEIGHT
const USUAL_LEAST = 4
const LINE_WIDTH = 3
const MARKER = 7
/** Names stand at every n-th axis when there are more. */
const MOST_NAMES = 36
/** Of more axes only every n-th is drawn: they can't be told apart. */
const MOST_AXES = 720

function boxOf({ text, x, y, align, size }: TextMark, measure: Measure): Box {
  const w = measure(text, size)
  return { x: align === 'left' ? x : align === 'right' ? x - w : x - w / 2, y: y - size / 2, w, h: size }
}

/** Names around a circle, every n-th of them where all would lie on each other. */
function apart(names: readonly TextMark[], measure: Measure): readonly TextMark[] {
  const boxes = names.map(name => boxOf(name, measure))
  for (let step = 1; step < names.length; step++) {
    const kept = names.filter((_, i) => i % step === 0 && (i === 0 || names.length - i >= step))
    const own = kept.map(name => boxes[names.indexOf(name)]!)
    if (own.every((box, i) => i === 0 || !boxesOverlap(box, own[i - 1]!)) && !boxesOverlap(own[0]!, own.at(-1)!))
      return kept
    if (kept.length < 3) break
  }
  return names.slice(0, 1)
}

/** The axes around the middle, and where numbers stand on them. */
interface Circle {
  x: number
  y: number
  radius: number
  /** How many axes there are; fewer than three would be a line. */
  count: number
  scale: Scale
  /** How far from the middle a number stands. */
  distance(value: number): number
  /** The place on an axis that is so far from the middle. */
  place(i: number, away: number): [x: number, y: number]
  /** The axes that are drawn, back to the first one. */
  corners: readonly number[]
}

function circleIn(room: Box, { chart, series, count: points }: ChartData, radius: number): Circle {
  const count = Math.max(3, points)
  const [x, y] = [room.x + room.w / 2, room.y + room.h / 2]
  const { low, high } = extentOf(series.map(({ values }) => values))
  const most = Math.max(USUAL_LEAST, Math.min(5, Math.floor(radius / 16)))
  const scale = scaleWith(chart.axes.value, low, high, { most, fromZero: true }, () =>
    leastAboveZero(series.map(own => own.values)),
  )
  const stride = Math.ceil(count / MOST_AXES)
  return {
    ...{ x, y, radius, count, scale },
    distance: value => shareOf(scale, onScale(scale, value)) * radius,
    place: (i, away) => [x + Math.sin((i / count) * TURN) * away, y - Math.cos((i / count) * TURN) * away],
    corners: [...Array.from({ length: Math.ceil(count / stride) }, (_, n) => n * stride), 0],
  }
}

function drawGrid({ marks, look }: Sketch, { x, y, radius, count, scale, corners, distance, place }: Circle): void {
  const line = { t: 'path', line: look.grid, width: 1 } as const
  for (const away of scale.ticks.map(distance)) {
    if (away > 0) marks.push({ ...line, points: corners.flatMap(i => place(i, away)) })
  }
  if (count > MOST_NAMES) return
  for (let i = 0; i < count; i++) marks.push({ ...line, points: [x, y, ...place(i, radius)] })
}

function nameMark({ look }: Sketch, { count, radius, place }: Circle, i: number, text: string): TextMark {
  const [x, y] = place(i, radius + 10)
  const [side, up] = [Math.sin((i / count) * TURN), Math.cos((i / count) * TURN)]
  const align = Math.abs(side) < 0.05 ? 'center' : side > 0 ? 'left' : 'right'
  return { t: 'text', text, x, y: y - up * 5, size: TEXT, color: look.text, align }
}

function drawSeries({ marks }: Sketch, { chart, series }: ChartData, circle: Circle): void {
  const { count, scale, corners, distance, place } = circle
  const isFilled = chart.sub === 'filled'
  for (const { values, color, place: at } of series) {
    const of = { kind: 'series', series: at } as const
    const points: number[] = []
    const places: number[] = []
    for (const i of corners) {
      const value = values[i] ?? Number.NaN
      // A blank leaves a gap in a line; an area reaches the middle there.
      const isGap = Number.isNaN(value) && !isFilled
      points.push(...(isGap ? [Number.NaN, Number.NaN] : place(i, distance(Number.isNaN(value) ? scale.from : value))))
      places.push(isGap ? -1 : i)
    }
    if (isFilled) marks.push({ t: 'path', points, places, fill: color, alpha: series.length > 1 ? 0.25 : 0.5, of })
    marks.push({ t: 'path', points, places, line: color, width: isFilled ? 2 : LINE_WIDTH, of })
    if (!isFilled && chart.sub !== 'plain' && count <= 60) {
      marks.push({ t: 'dots', points, places, size: MARKER, fill: color, of })
    }
  }
}

/** The numbers of the axis that leads up, as far as they stand free of some boxes. */
function axisNumbers({ look, measure }: Sketch, data: ChartData, circle: Circle, taken: readonly Box[]): TextMark[] {
  const { x, y, radius, scale, distance } = circle
  const rules = data.chart.axes.value
  const format = formatOf(data.series)
  const numbers = spaced(scale, axisTexts(scale, rules, format), radius, TEXT)
  const written = (say: (i: number) => string): TextMark[] =>
    scale.ticks.flatMap((tick, i) => {
      const at = { x: x - 5, y: y - distance(tick), size: TEXT - 1.5 }
      if (i === 0 || !numbers[i]) return []
      return { t: 'text', text: say(i), ...at, color: look.text, align: 'right', halo: look.area }
    })
  const isFree = (number: TextMark): boolean => !taken.some(name => boxesOverlap(name, boxOf(number, measure)))
  const full = written(i => numbers[i]!)
  const isTight = rules.format === null && !full.every(isFree)
  return (isTight ? written(i => shortText(scale.ticks[i]!, format)) : full).filter(isFree)
}

function labelsOf({ series }: ChartData, { place, distance }: Circle): WantedLabel[] {
  return series.flatMap(one =>
    Array.from(one.values, (value, i) => ({ value, i }))
      .filter(({ value }) => !Number.isNaN(value))
      .map(({ value, i }) => ({
        series: one.place,
        ...labelTexts(one, i),
        // Outside of the line, inside, or farther out.
        spots: () =>
          [12, -12, 24].map(off => {
            const [x, y] = place(i, Math.max(0, distance(value) + off))
            return { x, y, isOver: true }
          }),
      })),
  )
}

export function layRadar(sketch: Sketch, data: ChartData, room: Box): Box {
  const { marks, measure } = sketch
  const step = Math.ceil(Math.max(3, data.count) / MOST_NAMES)
  const all = Array.from({ length: Math.ceil(data.count / step) }, (_, n) => data.categories.text(n * step))
  const names = toldApart(all, TEXT, room.w * 0.24, measure)
  const widest = names.reduce((width, name) => Math.max(width, measure(name, TEXT)), 0)
  const radius = Math.max(8, Math.min(room.h / 2 - LINE - 6, room.w / 2 - widest - 8))
  const circle = circleIn(room, data, radius)

  drawGrid(sketch, circle)
  const texts = names.flatMap((name, n) => (name ? nameMark(sketch, circle, n * step, name) : []))
  const shownNames = apart(texts, measure)
  marks.push(...shownNames)
  drawSeries(sketch, data, circle)
  const taken = shownNames.map(name => boxOf(name, measure))
  // The points' own numbers would stand among those of the axis.
  if (data.chart.labels === 'none') marks.push(...axisNumbers(sketch, data, circle, taken))
  else placeLabels(sketch, labelsOf(data, circle), { room, area: Math.PI * radius ** 2, texts: taken })
  return { x: circle.x - radius, y: circle.y - radius, w: 2 * radius, h: 2 * radius }
}
