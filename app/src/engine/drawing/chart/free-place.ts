// Finds room for a text among the points of a chart: where it covers least of them, and near to what it is about.
import type { Box, Mark } from './scene.ts'

/** Pixels of a square that is either free or taken. */
const SQUARE = 6
/** Pixels of distance that are as bad as one square of a text over something else. */
const COST = 60

type Take = (x: number, y: number, w: number, h: number) => void

function takeLine(points: ArrayLike<number>, take: Take): void {
  for (let i = 2; i < points.length; i += 2) {
    const [x1, y1, x2, y2] = [points[i - 2]!, points[i - 1]!, points[i]!, points[i + 1]!]
    const steps = Math.ceil(Math.hypot(x2 - x1, y2 - y1) / SQUARE)
    // Lines to places far outside of the chart are drawn only in part.
    if (!(steps < 5000)) continue
    for (let k = 0; k <= steps; k++)
      take(x1 + ((x2 - x1) * k) / (steps || 1), y1 + ((y2 - y1) * k) / (steps || 1), 0, 0)
  }
}

/** Takes what lies inside a closed path, one row of squares after the other. */
function takeInside(points: ArrayLike<number>, room: Box, take: Take): void {
  for (let y = room.y + SQUARE / 2; y < room.y + room.h; y += SQUARE) {
    const crossed: number[] = []
    for (let i = 0, j = points.length - 2; i < points.length; j = i, i += 2) {
      const [x1, y1, x2, y2] = [points[i]!, points[i + 1]!, points[j]!, points[j + 1]!]
      if (y1 > y !== y2 > y) crossed.push(x1 + ((x2 - x1) * (y - y1)) / (y2 - y1))
    }
    crossed.sort((a, b) => a - b)
    for (let i = 1; i < crossed.length; i += 2) take(crossed[i - 1]!, y, crossed[i]! - crossed[i - 1]!, 0)
  }
}

function takeMark(mark: Mark, room: Box, take: Take): void {
  // Gridlines and axes belong to no part of the chart, and texts stand over them.
  if (!mark.of) return
  if (mark.t === 'box') take(mark.x, mark.y, mark.w, mark.h)
  else if (mark.t === 'path' && mark.fill) takeInside(mark.points, room, take)
  else if (mark.t === 'path') takeLine(mark.points, take)
  else if (mark.t === 'dots') {
    const { points, size } = mark
    for (let i = 0; i < points.length; i += 2) take(points[i]! - size / 2, points[i + 1]! - size / 2, size, size)
  } else if (mark.t === 'text') {
    const w = mark.text.length * mark.size * 0.55
    const x = mark.align === 'left' ? mark.x : mark.align === 'right' ? mark.x - w : mark.x - w / 2
    take(x, mark.y - mark.size / 2, w, mark.size)
  }
}

/** The place of a text of a size in a room, best near a point. Null when it is larger than the room. */
export function freePlace(
  marks: readonly Mark[],
  room: Box,
  w: number,
  h: number,
  nearX: number,
  nearY: number,
): Box | null {
  if (w > room.w || h > room.h) return null
  const cols = Math.ceil(room.w / SQUARE) + 1
  const rows = Math.ceil(room.h / SQUARE) + 1
  const taken = new Uint8Array(cols * rows)
  const take: Take = (x, y, width, height) => {
    const first = Math.max(0, Math.floor((x - room.x) / SQUARE))
    const last = Math.min(cols - 1, Math.floor((x + width - room.x) / SQUARE))
    const bottom = Math.min(rows - 1, Math.floor((y + height - room.y) / SQUARE))
    for (let row = Math.max(0, Math.floor((y - room.y) / SQUARE)); row <= bottom; row++) {
      for (let col = first; col <= last; col++) taken[row * cols + col] = 1
    }
  }
  for (const mark of marks) takeMark(mark, room, take)
  // Squares taken above and at the left of each, so that any block of them is counted at once.
  const sums = new Uint32Array((cols + 1) * (rows + 1))
  for (let row = 0; row < rows; row++) {
    for (let col = 0; col < cols; col++) {
      const at = (row + 1) * (cols + 1) + col + 1
      sums[at] = taken[row * cols + col]! + sums[at - 1]! + sums[at - cols - 1]! - sums[at - cols - 2]!
    }
  }
  const covered = (x: number, y: number): number => {
    const left = Math.floor(x / SQUARE)
    const top = Math.floor(y / SQUARE)
    const right = Math.min(cols, Math.floor((x + w) / SQUARE) + 1)
    const bottom = Math.min(rows, Math.floor((y + h) / SQUARE) + 1)
    const sum = (row: number, col: number): number => sums[row * (cols + 1) + col]!
    return sum(bottom, right) - sum(top, right) - sum(bottom, left) + sum(top, left)
  }
  let best: Box | null = null
  let least = Number.POSITIVE_INFINITY
  for (let y = 0; y <= room.h - h; y += SQUARE) {
    for (let x = 0; x <= room.w - w; x += SQUARE) {
      const away = Math.hypot(room.x + x + w / 2 - nearX, room.y + y + h / 2 - nearY)
      const cost = covered(x, y) * COST + (Number.isFinite(away) ? away : 0)
      if (cost >= least) continue
      least = cost
      best = { x: room.x + x, y: room.y + y, w, h }
    }
  }
  return best
}
