// Lines between cells, thousands in a frame when all cells have borders. Those of one colour are collected and
// drawn together: what neighbours share is drawn once, and lines that go on from cell to cell become one.
import type { Painter } from './painter.ts'

const PLAIN: readonly number[] = []

interface Stretch {
  /** First edge and thickness, across the line. */
  at: number
  thick: number
  from: number
  to: number
}

/** Lines in one direction without dashes. */
class Stretches {
  /** The last one at each place, by thickness: its next cell usually goes on from it. */
  private readonly last = new Map<number, Stretch>()
  readonly all: Stretch[] = []

  add(at: number, thick: number, from: number, to: number): void {
    const key = at * 64 + thick
    const last = this.last.get(key)
    if (last && from >= last.from && from <= last.to) {
      if (to > last.to) last.to = to
      return
    }
    const stretch = { at, thick, from, to }
    this.last.set(key, stretch)
    this.all.push(stretch)
  }
  clear(): void {
    this.last.clear()
    this.all.length = 0
  }
}

interface Dashed {
  width: number
  dash: readonly number[]
  /** x1, y1, x2 and y2 of each line in turn. */
  points: number[]
}

/** Draws like the painter that it belongs to, but only when another colour comes, or at `paint`. */
export class Lines {
  private readonly painter: Painter
  private color = ''
  private readonly rows = new Stretches()
  private readonly columns = new Stretches()
  private readonly others: Dashed[] = []

  constructor(painter: Painter) {
    this.painter = painter
  }

  /** A line along the x axis; `y` is its middle. */
  across(x1: number, x2: number, y: number, width: number, color: string, dash = PLAIN): void {
    const { painter } = this
    const middle = painter.middle(y, width)
    if (dash.length > 0) {
      this.line(painter.pixel(x1), middle, painter.pixel(x2), middle, width, color, dash)
      return
    }
    this.use(color)
    const thick = painter.thickness(width)
    this.rows.add(middle - thick / 2, thick, painter.pixel(x1), painter.pixel(x2))
  }
  /** A line along the y axis; `x` is its middle. */
  down(y1: number, y2: number, x: number, width: number, color: string, dash = PLAIN): void {
    const { painter } = this
    const middle = painter.middle(x, width)
    if (dash.length > 0) {
      this.line(middle, painter.pixel(y1), middle, painter.pixel(y2), width, color, dash)
      return
    }
    this.use(color)
    const thick = painter.thickness(width)
    this.columns.add(middle - thick / 2, thick, painter.pixel(y1), painter.pixel(y2))
  }
  /** A line between two points as they are. */
  line(x1: number, y1: number, x2: number, y2: number, width: number, color: string, dash = PLAIN): void {
    this.use(color)
    let alike = this.others.find(other => other.width === width && other.dash === dash)
    if (!alike) {
      alike = { width, dash, points: [] }
      this.others.push(alike)
    }
    alike.points.push(x1, y1, x2, y2)
  }
  /** Draws what is still to be drawn. */
  paint(): void {
    const { painter, color, rows, columns, others } = this
    const { ctx } = painter
    if (rows.all.length + columns.all.length > 0) {
      painter.setColor(color)
      for (const { at, thick, from, to } of rows.all) ctx.fillRect(from, at, to - from, thick)
      for (const { at, thick, from, to } of columns.all) ctx.fillRect(at, from, thick, to - from)
      rows.clear()
      columns.clear()
    }
    for (const { width, dash, points } of others) painter.strokes(points, width, color, dash)
    others.length = 0
  }
  /** Colours keep their order: where borders of two cells lie on each other, the later one is seen. */
  private use(color: string): void {
    if (color === this.color) return
    this.paint()
    this.color = color
  }
}
