// Treemaps: areas in proportion to values, those of one category together.
import { mix } from '../../core/colors.ts'
import { valueText } from './axis-numbers.ts'
import type { ChartData } from './data.ts'
import type { LegendEntry, Sketch } from './frame.ts'
import { amountsIn } from './label-text.ts'
import { textOver } from './palettes.ts'
import { type Box, LINE_HEIGHT, type Measure, TEXT } from './scene.ts'
import { tellLeftOut } from './shares.ts'
import { broken, fitted } from './texts.ts'
import { type Branch, treeOf } from './tree.ts'

const LINE = TEXT * LINE_HEIGHT
const INSET = 5
/** Sides of an area that has a border of its own are longer than this. */
const SMALLEST_FRAMED = 6

/** The legend of charts whose colours stand for the outermost categories. */
export function treeEntries(data: ChartData): LegendEntry[] {
  const place = data.series[0]?.place ?? 0
  return treeOf(data).map(({ name, top, point }) => ({
    text: name,
    color: data.chart.colors[top % data.chart.colors.length]!,
    sign: 'box',
    of: { kind: 'legend', series: place, point },
  }))
}

/** How far from square the areas of a row would be at worst. */
function worst(areas: readonly number[], side: number): number {
  const sum = areas.reduce((total, area) => total + area, 0)
  const depth = sum / side
  return areas.reduce((most, area) => Math.max(most, depth / (area / depth), area / depth / depth), 0)
}

/** Divides a rectangle among branches in proportion to their values, as square as can be. */
export function divided(branches: readonly Branch[], room: Box): { branch: Branch; box: Box }[] {
  const whole = branches.reduce((sum, { value }) => sum + value, 0)
  const perValue = (room.w * room.h) / (whole || 1)
  const placed: { branch: Branch; box: Box }[] = []
  let { x, y, w, h } = room
  for (let start = 0; start < branches.length; ) {
    const side = Math.max(1e-6, Math.min(w, h))
    const areas: number[] = []
    let end = start
    while (end < branches.length) {
      const next = Math.max(1e-9, branches[end]!.value * perValue)
      if (areas.length > 0 && worst([...areas, next], side) > worst(areas, side)) break
      areas.push(next)
      end++
    }
    const depth = areas.reduce((sum, area) => sum + area, 0) / side
    let at = 0
    for (const [i, area] of areas.entries()) {
      const length = area / depth
      const box = w >= h ? { x, y: y + at, w: depth, h: length } : { x: x + at, y, w: length, h: depth }
      placed.push({ branch: branches[start + i]!, box })
      at += length
    }
    if (w >= h) {
      x += depth
      w -= depth
    } else {
      y += depth
      h -= depth
    }
    start = end
  }
  return placed
}

export function layTreemap(sketch: Sketch, data: ChartData, all: Box): Box {
  const { marks, look, measure } = sketch
  const { chart } = data
  const [series] = data.series
  const place = series?.place ?? 0
  const text = { t: 'text', size: TEXT, align: 'left' } as const
  const room = tellLeftOut(sketch, data, data.series.slice(0, 1), all)
  const areas = areasOf(treeOf(data), room)
  const amountOf = amountsIn(
    areas.filter(({ isLeaf }) => isLeaf),
    series?.format,
    ({ box }, amount) => measure(amount, TEXT) <= box.w - 2 * INSET && box.h >= 2 * LINE + 4,
  )
  for (const area of areas) {
    const { name, value, point, top, box, isLeaf, isInner } = area
    const color = chart.colors[top % chart.colors.length]!
    const width = box.w - 2 * INSET
    if (!isLeaf) {
      // Borders within a category are thin, those between categories wide.
      marks.push({ t: 'path', points: around(box), line: look.area, width: 4 })
      const label = fitted(name, TEXT + 1, width, measure)
      if (!label || box.h <= LINE + 4) continue
      const behind = { x: box.x + 2, y: box.y + 2, w: measure(label, TEXT + 1) + 2 * INSET, h: LINE + 3 }
      marks.push({ t: 'box', ...behind, fill: mix(color, '#000000', 0.3) })
      const at = { x: behind.x + INSET, y: behind.y + behind.h / 2 }
      marks.push({ ...text, ...at, size: TEXT + 1, text: label, color: '#ffffff' })
      continue
    }
    const of = { kind: 'series', series: place, point, says: `${name}: ${valueText(value, series?.format)}` } as const
    // Borders would cover the smallest areas.
    const line = Math.min(box.w, box.h) > SMALLEST_FRAMED ? { line: look.area } : {}
    marks.push({ t: 'box', ...box, fill: color, ...line, of })
    const amount = chart.labels === 'none' ? '' : amountOf(area)
    const most = Math.floor((box.h - 4) / LINE) - Number(amount !== '')
    if (most < 1) continue
    const lines = nameIn(name, width, most, measure)
    const shown = amount ? [...lines, amount] : lines
    // The name of the category around may stand in the first corner: leaves write into the last one.
    const first = isInner ? box.y + box.h - shown.length * LINE - 2 : box.y + 4
    for (const [i, line] of shown.entries()) {
      marks.push({ ...text, x: box.x + INSET, y: first + (i + 0.5) * LINE, text: line, color: textOver(color), of })
    }
  }
  return room
}

/** A name in the lines that it needs, none where hardly a letter has room. */
function nameIn(name: string, width: number, most: number, measure: Measure): readonly string[] {
  const lines = broken(name, TEXT, width, most, measure)
  // Words that are cut in several lines say nothing.
  if (lines.length > 1 && !lines.some(line => line.endsWith('…'))) return lines
  const line = fitted(name, TEXT, width, measure)
  return line.length < Math.min(name.length, 3) ? [] : [line]
}

interface Area extends Branch {
  readonly box: Box
  readonly isLeaf: boolean
  /** Within the area of another branch. */
  readonly isInner: boolean
}

/** The areas of branches, each after those within it. */
const areasOf = (branches: readonly Branch[], within: Box, isInner = false): Area[] =>
  divided(branches, within).flatMap(({ branch, box }) => [
    ...areasOf(branch.branches, box, true),
    { ...branch, box, isInner, isLeaf: branch.branches.length === 0 },
  ])

const around = ({ x, y, w, h }: Box): number[] => [x, y, x + w, y, x + w, y + h, x, y + h, x, y]
