// Paints handwriting: round pens whose lines grow with the pressure, pencils with a grain, see-through markers.
import { strokesOf } from '../../../engine/drawing/ink/strokes.ts'
import type { InkObject, InkStroke } from '../../../engine/drawing/records.ts'
import { seen } from '../drawing/paint/theme.ts'

type Context = CanvasRenderingContext2D

/** Thicknesses that a stroke with pressure is drawn in. */
const STEPS = 8
const MARKER_ALPHA = 0.4

/** Lines of a stroke by their thickness; a stroke without pressure has one. */
type Lines = { path: Path2D; width: number }[]
const known = new WeakMap<readonly number[], { count: number; width: number; lines: Lines }>()

/** The smooth line through points: it passes the middle of each two, bent towards the points themselves. */
function smooth(path: Path2D, points: readonly number[], from: number, to: number): void {
  const middle = (i: number): [number, number] => [
    (points[2 * i]! + points[2 * i + 2]!) / 2,
    (points[2 * i + 1]! + points[2 * i + 3]!) / 2,
  ]
  const last = points.length / 2 - 1
  path.moveTo(...(from === 0 ? ([points[0]!, points[1]!] as const) : middle(from - 1)))
  for (let i = from; i < to; i++) path.quadraticCurveTo(points[2 * i]!, points[2 * i + 1]!, ...middle(i))
  if (to === last) path.lineTo(points[2 * last]!, points[2 * last + 1]!)
}

function linesOf({ points, pressures, width, tool }: InkStroke): Lines {
  const cached = known.get(points)
  if (cached?.count === points.length && cached.width === width) return cached.lines
  const last = points.length / 2 - 1
  const lines: Lines = []
  if (last === 0) {
    const path = new Path2D()
    path.moveTo(points[0]!, points[1]!)
    path.lineTo(points[0]! + 0.01, points[1]!)
    lines.push({ path, width })
  } else if (!pressures || tool === 'highlighter') {
    const path = new Path2D()
    smooth(path, points, 0, last)
    lines.push({ path, width })
  } else {
    const stepAt = (i: number): number => Math.round(Math.min(1, Math.max(0, pressures[i] ?? 0.5)) * STEPS)
    const byStep = new Map<number, Path2D>()
    for (let i = 0; i < last; ) {
      let to = i + 1
      while (to < last && stepAt(to) === stepAt(i)) to++
      const path = byStep.get(stepAt(i)) ?? new Path2D()
      byStep.set(stepAt(i), path)
      smooth(path, points, i, to)
      i = to
    }
    for (const [step, path] of byStep) lines.push({ path, width: width * (0.35 + (1.3 * step) / STEPS) })
  }
  known.set(points, { count: points.length, width, lines })
  return lines
}

const grains = new Map<string, CanvasPattern | null>()
/** A colour with the grain of paper in it. */
function grainOf(ctx: Context, color: string): CanvasPattern | string {
  let grain = grains.get(color)
  if (grain === undefined) {
    const tile = document.createElement('canvas')
    tile.width = tile.height = 32
    const dots = tile.getContext('2d')!
    dots.fillStyle = color
    // The same dots each time: a plain sequence of numbers is random enough.
    let seed = 7
    for (let i = 0; i < 32 * 32; i++) {
      seed = (seed * 1103515245 + 12345) % 2147483648
      dots.globalAlpha = 0.62 + (0.38 * seed) / 2147483648
      dots.fillRect(i % 32, Math.floor(i / 32), 1, 1)
    }
    if (grains.size > 50) grains.clear()
    grain = ctx.createPattern(tile, 'repeat')
    grains.set(color, grain)
  }
  return grain ?? color
}

export function paintStroke(ctx: Context, stroke: InkStroke): void {
  ctx.lineCap = stroke.tool === 'highlighter' ? 'butt' : 'round'
  ctx.lineJoin = 'round'
  ctx.globalAlpha = stroke.tool === 'highlighter' ? MARKER_ALPHA : 1
  const color = seen(stroke.color)
  ctx.strokeStyle = stroke.tool === 'pencil' ? grainOf(ctx, color) : color
  for (const { path, width } of linesOf(stroke)) {
    ctx.lineWidth = width
    ctx.stroke(path)
  }
  ctx.globalAlpha = 1
}

/** Paints an ink object into a frame of a size; its lines keep their thickness. */
export function paintInk(ctx: Context, ink: InkObject, w: number, h: number): void {
  const { iw, ih } = ink
  const across = iw > 0 ? w / iw : 1
  const down = ih > 0 ? h / ih : 1
  ctx.scale(across || 1, down || 1)
  for (const stroke of strokesOf(ink)) paintStroke(ctx, stroke)
}
