// Sunbursts: categories within categories as rings, the outermost category in the middle.
import { mix } from '../../core/colors.ts'
import { valueText } from './axis-numbers.ts'
import type { ChartData } from './data.ts'
import type { Sketch } from './frame.ts'
import { amountsIn } from './label-text.ts'
import { textOver } from './palettes.ts'
import { type Box, type Part, TEXT } from './scene.ts'
import { tellLeftOut } from './shares.ts'
import { fitted } from './texts.ts'
import { type Branch, together, treeOf } from './tree.ts'

const TURN = 2 * Math.PI
/** Radius of the free middle, as a part of the whole. */
const HOLE = 0.1
const SMALLEST = 9.5
/** Width that a slice needs for letters. */
const LETTERS = TEXT * 0.9

/** Slices thinner than this, in radians, can't be seen one by one. */
const THINNEST = 0.005

/** Branches in a ring of which the thinnest are together. */
function shownIn(branches: readonly Branch[], perValue: number): readonly Branch[] {
  const first = branches.findIndex(({ value }) => value * perValue < THINNEST)
  return first < 0 || first === branches.length - 1
    ? branches
    : [...branches.slice(0, first), together(branches.slice(first))]
}

const levelsOf = (branches: readonly Branch[]): number =>
  branches.reduce((most, branch) => Math.max(most, 1 + levelsOf(branch.branches)), 0)

interface Slice {
  readonly name: string
  readonly value: number
  readonly color: string
  readonly angle: number
  /** Distance of its text from the middle, and how long that may be. */
  readonly away: number
  readonly room: number
  readonly of: Part
}

/** Where a text stands along a slice: from where that is wide enough for it to the edge. */
function along({ inner, outer }: { inner: number; outer: number }, width: number): Pick<Slice, 'away' | 'room'> {
  const from = Math.max(inner, LETTERS / width)
  return { away: (from + outer) / 2, room: Math.max(0, outer - from - 6) }
}

export function laySunburst(sketch: Sketch, data: ChartData, all: Box): Box {
  const { marks, look, measure } = sketch
  const { chart, series } = data
  const roots = treeOf(data)
  const room = tellLeftOut(sketch, data, series.slice(0, 1), all)
  const radius = Math.max(4, Math.min(room.w, room.h) / 2 - 2)
  const x = room.x + room.w / 2
  const y = room.y + room.h / 2
  const thickness = (radius * (1 - HOLE)) / Math.max(1, levelsOf(roots))
  const whole = roots.reduce((sum, { value }) => sum + value, 0)
  const place = series[0]?.place ?? 0
  const slices: Slice[] = []
  const fill = (branches: readonly Branch[], start: number, depth: number): void => {
    let from = start
    for (const { name, value, branches: inner, top, point } of shownIn(branches, TURN / whole)) {
      const to = from + (value / whole) * TURN
      const color = mix(chart.colors[top % chart.colors.length]!, look.area, Math.min(0.45, depth * 0.18))
      const ring = { x, y, inner: radius * HOLE + depth * thickness, outer: radius * HOLE + (depth + 1) * thickness }
      const amount = valueText(value, series[0]?.format)
      const of = { kind: 'series', series: place, point, says: `${name}: ${amount}` } as const
      marks.push({ t: 'slice', ...ring, from, to, fill: color, line: look.area, of })
      slices.push({ name, value, color, ...along(ring, to - from), angle: (from + to) / 2, of })
      fill(inner, from, depth + 1)
      from = to
    }
  }
  fill(roots, 0, 0)
  const amountOf = amountsIn(
    slices,
    series[0]?.format,
    ({ name, room }, amount) => measure(`${name} ${amount}`, SMALLEST) <= room,
  )
  for (const slice of slices) {
    const { name, color, angle, away, room, of } = slice
    const amount = chart.labels === 'none' ? '' : amountOf(slice)
    const whole = amount ? `${name} ${amount}` : name
    // A name that is a little too long is written smaller rather than cut.
    const size = Math.max(SMALLEST, Math.min(TEXT, (TEXT * room) / measure(whole, TEXT)))
    const text = fitted(whole, size, room + 1, measure)
    if (text.length < Math.min(whole.length, 3)) continue
    const degrees = (angle * 360) / TURN - 90
    const turn = degrees > 90 ? degrees - 180 : degrees
    const at = { x: x + Math.sin(angle) * away, y: y - Math.cos(angle) * away }
    marks.push({ t: 'text', text, ...at, size, color: textOver(color), align: 'center', turn, of })
  }
  return { x: x - radius, y: y - radius, w: 2 * radius, h: 2 * radius }
}
