// Diagrams that are lists, steps and trees: entries beside or below each other.
import { whiteOn } from '../../../styles/readable.ts'
import type { Corner } from '../paths.ts'
import { MIDDLE } from '../target.ts'
import { type DiagramNode, treesOf } from './outline.ts'
import { CONNECTOR, type DiagramPainter, type ShapeKind } from './painter.ts'

export type PaintLayout = (painter: DiagramPainter, w: number, h: number) => void

export const blockList: PaintLayout = (painter, w, h) => {
  const { top } = painter
  const n = Math.max(1, top.length)
  const columns = Math.min(n, Math.ceil(Math.sqrt((n * w) / h)))
  const rows = Math.ceil(n / columns)
  const width = (w - 8 * (columns + 1)) / columns
  const height = Math.min((h - 8 * (rows + 1)) / rows, 0.7 * width)
  const start = (h - rows * height - (rows - 1) * 8) / 2
  top.forEach(({ text }, i) => {
    const [column, row] = [i % columns, Math.floor(i / columns)]
    painter.box({ x: 8 + column * (width + 8), y: start + row * (height + 8), w: width, h: height }, i, text)
  })
}

/** Bands, each with its further entries below it. */
const bandList =
  (kind: ShapeKind): PaintLayout =>
  (painter, w, h) => {
    const { items, top, target } = painter
    const total =
      top.length +
      0.8 * items.slice(items.findIndex(({ level }) => level === 0)).filter(({ level }) => level > 0).length
    const gap = Math.min(8, (0.2 * h) / (top.length + 1))
    const gaps = gap * (top.length + 1)
    // A few lines don't have to fill all of the height.
    const unit = Math.max(0, Math.min(0.24 * h, (h - gaps) / Math.max(1, total)))
    let y = (h - gaps - unit * total) / 2 + gap
    top.forEach((band, i) => {
      const start = items.indexOf(band) + 1
      const end = items.findIndex(({ level }, k) => k >= start && level === 0)
      const below = items.slice(start, end < 0 ? items.length : end)
      target.fillStyle = '#eef2f8'
      if (below.length > 0) target.fillRect(20, y + unit, w - 40, 0.8 * unit * below.length)
      painter.box({ x: 8, y, w: w - 16, h: unit }, i, band.text, kind)
      y += unit
      for (const { text, level } of below) {
        const middle = y + 0.4 * unit
        painter.later(() =>
          writeBullet(painter, text, 28 + (level - 1) * 14, middle, w - 24, Math.min(16, 0.45 * unit)),
        )
        y += 0.8 * unit
      }
      y += gap
    })
  }
export const bulletList = bandList('round')
export const boxList = bandList('rect')

/** One line that ends before the right edge. */
function writeBullet(
  { target }: DiagramPainter,
  entry: string,
  x: number,
  y: number,
  right: number,
  most: number,
): void {
  const text = `• ${entry}`
  const font = (size: number): string => `${size}px Calibri, Carlito, sans-serif`
  target.font = font(100)
  const size = Math.min(most, ((right - x) / Math.max(1, target.measureText(text).width)) * 100)
  if (size <= 0) return
  target.font = font(size)
  target.fillStyle = '#333'
  target.textAlign = 'left'
  target.textBaseline = 'alphabetic'
  target.fillText(text, x, y + size * MIDDLE)
}

export const process: PaintLayout = (painter, w, h) => {
  const { top } = painter
  const n = Math.max(1, top.length)
  const gap = Math.min(0.06 * w, (0.3 * w) / n)
  const width = (w - 16 - gap * (n - 1)) / n
  const height = Math.min(0.6 * h, 0.75 * width)
  top.forEach(({ text }, i) => {
    const x = 8 + i * (width + gap)
    painter.box({ x, y: (h - height) / 2, w: width, h: height }, i, text, 'round')
    if (i === n - 1) return
    const [start, length] = [x + width + 0.2 * gap, 0.6 * gap]
    const corners = ARROW.map(([ax, ay]): Corner => [start + ax * length, h / 2 + ay * length])
    painter.solid(corners, CONNECTOR)
  })
}
const ARROW: readonly Corner[] = [
  [0, -0.35],
  [0.55, -0.35],
  [0.55, -0.6],
  [1, 0],
  [0.55, 0.6],
  [0.55, 0.35],
  [0, 0.35],
]

export const chevrons: PaintLayout = (painter, w, h) => {
  const { top } = painter
  const n = Math.max(1, top.length)
  const gap = -0.02 * w
  const width = (w - 16 - gap * (n - 1)) / n
  const height = Math.min(0.6 * h, 0.75 * width)
  const tip = 0.35 * height
  const y = (h - height) / 2
  top.forEach(({ text }, i) => {
    const x = 8 + i * (width + gap)
    const outline: Corner[] = [
      [x, y],
      [x + width - tip, y],
      [x + width, y + height / 2],
      [x + width - tip, y + height],
      [x, y + height],
    ]
    if (i > 0) outline.push([x + tip, y + height / 2])
    painter.solid(outline, painter.color(i), 1.5)
    const start = i > 0 ? tip : 4
    const box = { x: x + start, y, w: width - tip - start, h: height }
    painter.write({ text, box, color: whiteOn(painter.color(i)) })
  })
}

export const steps: PaintLayout = (painter, w, h) => {
  const { top } = painter
  const n = Math.max(1, top.length)
  const [width, rise] = [(w - 16) / n, (h - 16) / (n + 1)]
  top.forEach(({ text }, i) => {
    const area = { x: 8 + i * width + 2, y: h - 8 - rise * (i + 1.6), w: width - 4, h: 1.4 * rise }
    painter.box(area, i, text, 'round')
  })
}

// ---- organization charts ----

const leavesOf = (node: DiagramNode): number =>
  node.children.length === 0 ? 1 : node.children.reduce((sum, child) => sum + leavesOf(child), 0)

export const orgChart: PaintLayout = (painter, w, h) => {
  const roots = treesOf(painter.items)
  const depth = Math.max(...painter.items.map(({ level }) => level)) + 1
  const leaf = (w - 16) / roots.reduce((sum, root) => sum + leavesOf(root), 0)
  const row = (h - 16) / depth
  const [width, height] = [Math.min(0.86 * leaf, 150), Math.min(0.62 * row, 60)]
  const boxes: (() => void)[] = []
  const place = (node: DiagramNode, left: number): number => {
    const span = leavesOf(node) * leaf
    const [middle, top] = [left + span / 2, 8 + node.level * row]
    const half = top + height + (row - height) / 2
    let x = left
    for (const child of node.children) {
      const below = place(child, x)
      x += leavesOf(child) * leaf
      const path: Corner[] = [
        [middle, top + height],
        [middle, half],
        [below, half],
        [below, 8 + child.level * row],
      ]
      painter.line(path, '#8a97ad', 1.5)
    }
    const area = { x: middle - width / 2, y: top, w: width, h: height }
    boxes.push(() => painter.box(area, node.level, node.text))
    return middle
  }
  let x = 8
  for (const root of roots) {
    place(root, x)
    x += leavesOf(root) * leaf
  }
  for (const paint of boxes) paint()
}
