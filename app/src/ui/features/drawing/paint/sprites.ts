// Scrolling repaints everything at every frame, and a shape with its text costs far more than a copy of its pixels.
// So copies are made of what shows, at the size it has on the display: while the program has nothing else to do,
// since making one takes longer than painting the object. Until then, objects are painted themselves.
import type { Drawn } from '../../../../engine/drawing/records.ts'
import { around, type Box } from '../../../../engine/drawing/shape/boxes.ts'
import { turnOf, type Viewer } from '../kinds.ts'
import { reachOf } from '../scene.ts'
import { drawObject } from './index.ts'
import { isOnDark, lookStamp, paintOnDark } from './theme.ts'

interface Sprite {
  canvas: HTMLCanvasElement
  /** From the object's frame to the left and top edge, in pixels of the display. */
  dx: number
  dy: number
  from: readonly unknown[]
  version: number
}

/** Pixels of the display that one copy, and all of them, may have. */
const MOST_PIXELS = 1_000_000
const MOST_IN_ALL = 16_000_000

/** In the order of their last use. */
const sprites = new Map<Drawn, Sprite>()
let pixels = 0

const sizeOf = ({ canvas }: Sprite): number => canvas.width * canvas.height

function forget(o: Drawn): void {
  const sprite = sprites.get(o)
  if (sprite && sprites.delete(o)) pixels -= sizeOf(sprite)
}

/** Fields that don't change what an object looks like. */
const UNSEEN = new Set(['id', 'anchor', 'z', 'name', 'alt', 'tip', 'macro', 'placement', 'locked', 'print'])

/** Everything that a record's look depends on, one by one. Long lists of points are replaced when they change. */
function collect(data: unknown, values: unknown[]): void {
  if (typeof data !== 'object' || data === null || (Array.isArray(data) && typeof data[0] === 'number')) {
    values.push(data)
    return
  }
  for (const [field, value] of Object.entries(data)) {
    if (UNSEEN.has(field)) continue
    values.push(field)
    collect(value, values)
  }
}

/** Painted since the last idle moment, with what is needed to paint them again. */
const wanted = new Map<Drawn, Wish>()
interface Wish {
  w: number
  h: number
  /** Size of the frame, without its place. */
  frame: Box
  scale: number
  density: number
  isOnDark: boolean
  viewer: Viewer
}

function keep(o: Drawn, { w, h, frame, scale, density, isOnDark, viewer }: Wish): void {
  forget(o)
  paintOnDark(isOnDark)
  const from = valuesOf(o, scale, density)
  const canvas = document.createElement('canvas')
  canvas.width = w
  canvas.height = h
  const cover = around(frame, turnOf(o))
  const rim = reachOf(o) * scale
  const dx = Math.round((frame.x - cover.x + rim) * density)
  const dy = Math.round((frame.y - cover.y + rim) * density)
  const own = canvas.getContext('2d')!
  own.scale(density, density)
  drawObject(own, o, { ...frame, x: dx / density, y: dy / density }, scale, viewer)
  paintOnDark(false)
  sprites.set(o, { canvas, dx, dy, from, version: viewer.app.version })
  pixels += w * h
}

/** Forgets all copies, and those still to be made. */
export function forgetCopies(): void {
  wanted.clear()
  sprites.clear()
  pixels = 0
}

/** Makes copies as long as there is time, and goes on at the next idle moment. */
function keepWanted(deadline: IdleDeadline): void {
  for (const [o, wish] of wanted) {
    if (deadline.timeRemaining() < 2) break
    wanted.delete(o)
    keep(o, wish)
  }
  for (const oldest of sprites.keys()) {
    if (pixels <= MOST_IN_ALL) break
    forget(oldest)
  }
  if (wanted.size > 0) requestIdleCallback(keepWanted)
}

const valuesOf = (o: Drawn, scale: number, density: number): unknown[] => {
  const values: unknown[] = [scale, density, lookStamp()]
  collect(o, values)
  return values
}

/** The copy of an object, when it still looks like it. */
function kept(o: Drawn, { w, h, scale, density, viewer }: Wish): Sprite | null {
  const { version } = viewer.app
  const sprite = sprites.get(o)
  if (!sprite || sprite.canvas.width !== w || sprite.canvas.height !== h) return null
  if (sprite.version !== version) {
    const now = valuesOf(o, scale, density)
    if (now.length !== sprite.from.length || now.some((value, i) => value !== sprite.from[i])) return null
    sprite.version = version
  }
  return sprite
}

/**
 * Paints an object that is still like `drawObject` does, from its copy when there is one. `density` is how many pixels
 * of the display make one of the context.
 */
export function drawKept(
  ctx: CanvasRenderingContext2D,
  o: Drawn,
  box: Box,
  scale: number,
  density: number,
  viewer: Viewer,
): void {
  // Objects begin at whole pixels of the display, copied or not: then nothing moves when a copy takes over.
  const left = Math.round(box.x * density)
  const top = Math.round(box.y * density)
  const frame = { ...box, x: left / density, y: top / density }
  const rim = reachOf(o) * scale
  const cover = around(frame, turnOf(o))
  const w = Math.ceil((cover.w + 2 * rim) * density)
  const h = Math.ceil((cover.h + 2 * rim) * density)
  if (w * h > MOST_PIXELS) {
    drawObject(ctx, o, frame, scale, viewer)
    return
  }
  const wish = { w, h, frame: { ...frame, x: 0, y: 0 }, scale, density, isOnDark: isOnDark(), viewer }
  const sprite = kept(o, wish)
  if (!sprite) {
    drawObject(ctx, o, frame, scale, viewer)
    if (wanted.size === 0) requestIdleCallback(keepWanted)
    wanted.set(o, wish)
    return
  }
  // Used last, thrown away last.
  sprites.delete(o)
  sprites.set(o, sprite)
  ctx.drawImage(sprite.canvas, (left - sprite.dx) / density, (top - sprite.dy) / density, w / density, h / density)
}
