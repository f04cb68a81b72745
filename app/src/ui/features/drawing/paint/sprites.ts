// Scrolling repaints everything at every frame, and a shape with its text costs far more than a copy of its pixels.
// So copies are made of what shows, at the size it has on the display: while the program has nothing else to do,
// since making one takes longer than painting the object. Until then, objects are painted themselves.
import type { DrawingObject } from '../../../../engine/drawing/records.ts'
import { around, type Box } from '../../../../engine/drawing/shape/boxes.ts'
import { isLine } from '../../../../engine/drawing/shape/index.ts'
import { drawObject } from './index.ts'
import { lookStamp, themeEffects } from './theme.ts'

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
const sprites = new Map<DrawingObject, Sprite>()
let pixels = 0

const sizeOf = ({ canvas }: Sprite): number => canvas.width * canvas.height

function forget(o: DrawingObject): void {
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

/** Whether an object's pixels lie near its frame and stay the same until the workbook changes. */
function canKeep(o: DrawingObject): boolean {
  if (o.kind === 'group') return Array.isArray(o.children) && o.children.every(canKeep)
  if (o.kind === 'shape') return !o.wordart
  return o.kind === 'icon' || o.kind === 'ink'
}

/** How far an object reaches beyond its frame, in pixels at 100% zoom. */
function rimOf(o: DrawingObject): number {
  if (o.kind === 'group') return 60
  if (o.kind !== 'shape') return 12
  const tip = String(o.shape).endsWith('Callout') ? o.h * 0.14 : isLine(o.shape) ? 4 : 0
  return 2 + 1.5 * (o.lineW ?? 1) + tip + (o.effects || themeEffects ? 32 : 0)
}

/** Painted since the last idle moment, with what is needed to paint them again. */
const wanted = new Map<DrawingObject, Wish>()
interface Wish {
  w: number
  h: number
  /** Size of the frame, without its place. */
  frame: Box
  scale: number
  density: number
  version: number
}

function keep(o: DrawingObject, { w, h, frame, scale, density, version }: Wish): void {
  forget(o)
  const from = valuesOf(o, scale, density)
  const canvas = document.createElement('canvas')
  canvas.width = w
  canvas.height = h
  const cover = around(frame, o.rot)
  const rim = rimOf(o) * scale
  const dx = Math.round((frame.x - cover.x + rim) * density)
  const dy = Math.round((frame.y - cover.y + rim) * density)
  const own = canvas.getContext('2d')!
  own.scale(density, density)
  drawObject(own, o, { ...frame, x: dx / density, y: dy / density }, scale)
  sprites.set(o, { canvas, dx, dy, from, version })
  pixels += w * h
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

const valuesOf = (o: DrawingObject, scale: number, density: number): unknown[] => {
  const values: unknown[] = [scale, density, lookStamp()]
  collect(o, values)
  return values
}

/** The copy of an object, when it still looks like it. */
function kept(o: DrawingObject, { w, h, scale, density, version }: Wish): Sprite | null {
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
 * Paints an object like `drawObject`, from its copy when there is one. `density` is how many pixels of the display
 * make one of the context; `version` changes whenever a record may have changed.
 */
export function drawKept(
  ctx: CanvasRenderingContext2D,
  o: DrawingObject,
  box: Box,
  scale: number,
  density: number,
  version: number,
  loaded?: () => void,
): void {
  // Objects begin at whole pixels of the display, copied or not: then nothing moves when a copy takes over.
  const left = Math.round(box.x * density)
  const top = Math.round(box.y * density)
  const frame = { ...box, x: left / density, y: top / density }
  const rim = rimOf(o) * scale
  const cover = around(frame, o.rot)
  const w = Math.ceil((cover.w + 2 * rim) * density)
  const h = Math.ceil((cover.h + 2 * rim) * density)
  if (!canKeep(o) || w * h > MOST_PIXELS) {
    drawObject(ctx, o, frame, scale, loaded)
    return
  }
  const wish = { w, h, frame: { ...frame, x: 0, y: 0 }, scale, density, version }
  const sprite = kept(o, wish)
  if (!sprite) {
    drawObject(ctx, o, frame, scale, loaded)
    if (wanted.size === 0) requestIdleCallback(keepWanted)
    wanted.set(o, wish)
    return
  }
  // Used last, thrown away last.
  sprites.delete(o)
  sprites.set(o, sprite)
  ctx.drawImage(sprite.canvas, (left - sprite.dx) / density, (top - sprite.dy) / density, w / density, h / density)
}
