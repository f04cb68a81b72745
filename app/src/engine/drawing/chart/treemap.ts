// Treemaps: areas in proportion to values, those of one category together.
import { mix } from '../../core/colors.ts'
import { valueText } from './axis-numbers.ts'
import type { ChartData } from './data.ts'
import type { LegendEntry, Sketch } from './frame.ts'
import { textOver } from './palettes.ts'
import { type Box, LINE_HEIGHT, TEXT } from './scene.ts'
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
  const fill = (branches: readonly Branch[], within: Box, isInner: boolean): void => {
    for (const { branch, box } of divided(branches, within)) {
      const { name, value, point, top, branches: inner } = branch
      const color = chart.colors[top % chart.colors.length]!
      if (inner.length > 0) {
        fill(inner, box, true)
        // Borders within a category are thin, those between categories wide.
        marks.push({ t: 'path', points: around(box), line: look.area, width: 4 })
        const label = fitted(name, TEXT + 1, box.w - 2 * INSET, measure)
        if (label && box.h > LINE + 4) {
          const width = measure(label, TEXT + 1) + 2 * INSET
          marks.push({
            t: 'box',
            x: box.x + 2,
            y: box.y + 2,
            w: width,
            h: LINE + 3,
            fill: mix(color, '#000000', 0.3),
          })
          const at = { x: box.x + 2 + INSET, y: box.y + 2 + (LINE + 3) / 2 }
          marks.push({ ...text, ...at, size: TEXT + 1, text: label, color: '#ffffff' })
        }
        continue
      }
      const amount = valueText(value, series?.format)
      const of = { kind: 'series', series: place, point, says: `${name}: ${amount}` } as const
      // Borders would cover the smallest areas.
      const line = Math.min(box.w, box.h) > SMALLEST_FRAMED ? { line: look.area } : {}
      marks.push({ t: 'box', ...box, fill: color, ...line, of })
      // The name of the category around may stand in the first corner: leaves write into the last one.
      let lines = broken(name, TEXT, box.w - 2 * INSET, Math.max(1, Math.floor(box.h / LINE) - 1), measure)
      // Words that are cut in several lines say nothing.
      if (lines.length > 1 && lines.some(line => line.endsWith('…')))
        lines = [fitted(name, TEXT, box.w - 2 * INSET, measure)]
      const shown = chart.labels === 'none' ? lines : [...lines, fitted(amount, TEXT, box.w - 2 * INSET, measure)]
      if (box.h < shown.length * LINE + 4 || shown.some(line => line === '')) continue
      const first = isInner ? box.y + box.h - shown.length * LINE - 2 : box.y + 4
      for (const [i, line] of shown.entries()) {
        marks.push({ ...text, x: box.x + INSET, y: first + (i + 0.5) * LINE, text: line, color: textOver(color), of })
      }
    }
  }
  const room = tellLeftOut(sketch, data, data.series.slice(0, 1), all)
  fill(treeOf(data), room, false)
  return room
}

const around = ({ x, y, w, h }: Box): number[] => [x, y, x + w, y, x + w, y + h, x, y + h, x, y]
