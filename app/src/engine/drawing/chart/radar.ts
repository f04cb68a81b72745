// Radar charts: an axis for each category, all from one middle.

import { boxesOverlap } from '../shape/boxes.ts'
import { axisTexts } from './axis-numbers.ts'
import type { ChartData } from './data.ts'
import { onScale, scaleWith, shareOf, spaced } from './fixed-scale.ts'
import type { Sketch } from './frame.ts'
import { labelTexts, shortText } from './label-text.ts'
import { placeLabels } from './point-labels.ts'
import { type Box, LINE_HEIGHT, type Measure, TEXT, type TextMark } from './scene.ts'
import { extentOf, formatOf, leastAboveZero } from './stacks.ts'
import { toldApart } from './texts.ts'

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

export function layRadar(sketch: Sketch, data: ChartData, room: Box): Box {
  const { marks, look, measure } = sketch
  const { chart, series, categories } = data
  const count = Math.max(3, data.count)
  const { low, high } = extentOf(series.map(({ values }) => values))
  const step = Math.ceil(count / MOST_NAMES)
  const widestName = room.w * 0.24
  const all = Array.from({ length: Math.ceil(data.count / step) }, (_, n) => categories.text(n * step))
  const names = toldApart(all, TEXT, widestName, measure).map((name, n) => ({ i: n * step, name }))
  const widest = names.reduce((width, { name }) => Math.max(width, measure(name, TEXT)), 0)
  const radius = Math.max(8, Math.min(room.h / 2 - LINE - 6, room.w / 2 - widest - 8))
  const x = room.x + room.w / 2
  const y = room.y + room.h / 2
  const rules = chart.axes.value
  const most = Math.max(USUAL_LEAST, Math.min(5, Math.floor(radius / 16)))
  const scale = scaleWith(rules, low, high, { most, fromZero: true }, () =>
    leastAboveZero(series.map(own => own.values)),
  )
  const distance = (value: number): number => shareOf(scale, onScale(scale, value)) * radius
  const place = (i: number, away: number): [number, number] => [
    x + Math.sin((i / count) * TURN) * away,
    y - Math.cos((i / count) * TURN) * away,
  ]
  const stride = Math.ceil(count / MOST_AXES)
  /** The axes that are drawn, back to the first one. */
  const corners = [...Array.from({ length: Math.ceil(count / stride) }, (_, n) => n * stride), 0]
  const around = (away: (i: number) => number): number[] => corners.flatMap(i => place(i, away(i)))

  for (const tick of scale.ticks) {
    if (distance(tick) > 0) marks.push({ t: 'path', points: around(() => distance(tick)), line: look.grid, width: 1 })
  }
  if (count <= MOST_NAMES) {
    for (let i = 0; i < count; i++)
      marks.push({ t: 'path', points: [x, y, ...place(i, radius)], line: look.grid, width: 1 })
  }
  const texts = names.flatMap(({ i, name }): TextMark[] => {
    const [nx, ny] = place(i, radius + 10)
    const side = Math.sin((i / count) * TURN)
    const align = Math.abs(side) < 0.05 ? 'center' : side > 0 ? 'left' : 'right'
    const up = Math.cos((i / count) * TURN)
    return name ? [{ t: 'text', text: name, x: nx, y: ny - up * 5, size: TEXT, color: look.text, align }] : []
  })
  const shownNames = apart(texts, measure)
  marks.push(...shownNames)
  const isFilled = chart.sub === 'filled'
  for (const { values, color, place: at } of series) {
    const of = { kind: 'series', series: at } as const
    const points: number[] = []
    const places: number[] = []
    for (const i of corners) {
      const value = values[i] ?? Number.NaN
      // A blank leaves a gap in a line; an area reaches the middle there.
      const isBlank = Number.isNaN(value)
      const [px, py] = place(i, distance(isBlank ? scale.from : value))
      if (isBlank && !isFilled) points.push(Number.NaN, Number.NaN)
      else points.push(px, py)
      places.push(isBlank && !isFilled ? -1 : i)
    }
    if (isFilled) marks.push({ t: 'path', points, places, fill: color, alpha: series.length > 1 ? 0.25 : 0.5, of })
    marks.push({ t: 'path', points, places, line: color, width: isFilled ? 2 : LINE_WIDTH, of })
    if (!isFilled && chart.sub !== 'plain' && count <= 60) {
      marks.push({ t: 'dots', points, places, size: MARKER, fill: color, of })
    }
  }
  // The points' own numbers would stand among those of the axis.
  if (chart.labels === 'none') {
    const taken = shownNames.map(name => boxOf(name, measure))
    const format = formatOf(series)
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
    marks.push(...(isTight ? written(i => shortText(scale.ticks[i]!, format)) : full).filter(isFree))
  }
  if (chart.labels !== 'none') {
    const wanted = series.flatMap(one =>
      Array.from(one.values, (value, i) => ({ value, i }))
        .filter(({ value }) => !Number.isNaN(value))
        .map(({ value, i }) => ({
          series: one.place,
          ...labelTexts(one, i),
          // Outside of the line, inside, or farther out.
          spots: () =>
            [12, -12, 24].map(off => {
              const [px, py] = place(i, Math.max(0, distance(value) + off))
              return { x: px, y: py, isOver: true }
            }),
        })),
    )
    placeLabels(sketch, wanted, {
      room,
      area: Math.PI * radius ** 2,
      texts: shownNames.map(name => boxOf(name, measure)),
    })
  }
  return { x: x - radius, y: y - radius, w: 2 * radius, h: 2 * radius }
}
