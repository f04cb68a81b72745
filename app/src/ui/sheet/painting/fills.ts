// Cell fills on a canvas and in a page's style sheet.
import { patternBit, shownPattern } from '../../../engine/styles/fills.ts'
import type { GradientFill, Style } from '../../../engine/types.ts'
import type { PaintContext } from './context.ts'

/** Canvas patterns kept for the life of the page, by name and colours. */
export const patternCache = new Map<string, CanvasPattern | null>()
const MOST_PATTERNS = 400

/** One tile of a pattern; without a background its unset cells stay transparent. */
function tile(type: string, color: string, background: string | null | undefined): HTMLCanvasElement {
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = 8
  const ctx = canvas.getContext('2d')!
  if (background) {
    ctx.fillStyle = background
    ctx.fillRect(0, 0, 8, 8)
  }
  ctx.fillStyle = color
  for (let y = 0; y < 8; y++) for (let x = 0; x < 8; x++) if (patternBit(type, x, y)) ctx.fillRect(x, y, 1, 1)
  return canvas
}

/** The repeating pattern of a name, a colour (black unless given) and a background, made once. */
export function canvasPattern(
  ctx: PaintContext,
  type: string,
  color?: string | null,
  background?: string | null,
): CanvasPattern | null {
  const foreground = color || '#000000'
  const key = `${type}|${foreground}|${background ?? ''}`
  const known = patternCache.get(key)
  if (known !== undefined) return known
  const pattern = ctx.createPattern(tile(type, foreground, background), 'repeat')
  patternCache.set(key, pattern)
  if (patternCache.size > MOST_PATTERNS) patternCache.delete(patternCache.keys().next().value!)
  return pattern
}

/**
 * A colour that is "#" and digits; a file may have called anything one, and it would stop the canvas or get into
 * markup.
 */
const safeColor = (color: string | null | undefined, other: string): string =>
  color && /^#[\da-f]{3,8}$/i.test(color) ? color : other

/** Where a path gradient spreads from, as parts of the width and height. */
const middleOf = ({ left = 0.5, right = 0.5, top = 0.5, bottom = 0.5 }: GradientFill): { x: number; y: number } => ({
  x: (left + right) / 2,
  y: (top + bottom) / 2,
})

function canvasGradient(ctx: PaintContext, gradient: GradientFill, x: number, y: number, w: number, h: number) {
  let colors: CanvasGradient
  if (gradient.type === 'path') {
    const middle = middleOf(gradient)
    const cx = x + w * middle.x
    const cy = y + h * middle.y
    const radius = Math.hypot(Math.max(cx - x, x + w - cx), Math.max(cy - y, y + h - cy)) || 1
    colors = ctx.createRadialGradient(cx, cy, 0, cx, cy, radius)
  } else {
    const angle = (((gradient.degree ?? 0) % 360) * Math.PI) / 180
    const dx = Math.cos(angle)
    const dy = Math.sin(angle)
    const half = (Math.abs(dx) * w + Math.abs(dy) * h) / 2
    const cx = x + w / 2
    const cy = y + h / 2
    colors = ctx.createLinearGradient(cx - dx * half, cy - dy * half, cx + dx * half, cy + dy * half)
  }
  for (const { pos, color } of gradient.stops) {
    colors.addColorStop(Math.min(1, Math.max(0, pos)) || 0, safeColor(color, '#ffffff'))
  }
  return colors
}

/**
 * Paints a style's fill over a rectangle; false when it has none. A background given apart, as
 * conditional formats do, takes the place of the style's own, also behind a pattern.
 */
export function paintFill(
  ctx: PaintContext,
  style: Style,
  x: number,
  y: number,
  w: number,
  h: number,
  background: string | null | undefined = undefined,
): boolean {
  if (style.gradient?.stops.length) {
    ctx.fillStyle = canvasGradient(ctx, style.gradient, x, y, w, h)
    ctx.fillRect(x, y, w, h)
    return true
  }
  const fill = background || style.fill
  const pattern = shownPattern(style)
  if (pattern) {
    const left = Math.round(x)
    const top = Math.round(y)
    ctx.save()
    ctx.translate(left, top)
    ctx.imageSmoothingEnabled = false
    ctx.fillStyle = canvasPattern(ctx, pattern.type, pattern.color, fill || '#ffffff') ?? (fill || '#ffffff')
    ctx.fillRect(x - left, y - top, w, h)
    ctx.restore()
    return true
  }
  if (!fill) return false
  ctx.fillStyle = fill
  ctx.fillRect(x, y, w, h)
  return true
}

/** A style's fill as declarations of a page's style sheet; empty without a fill. */
export function fillCss(style: Style, background: string | null | undefined = undefined): string {
  const { gradient } = style
  if (gradient?.stops.length) {
    const stops = gradient.stops
      .map(({ pos, color }) => `${safeColor(color, '#ffffff')} ${Math.round(pos * 100)}%`)
      .join(',')
    if (gradient.type !== 'path')
      return `background:linear-gradient(${((gradient.degree ?? 0) + 90) % 360}deg,${stops});`
    const { x, y } = middleOf(gradient)
    return `background:radial-gradient(circle at ${Math.round(x * 100)}% ${Math.round(y * 100)}%,${stops});`
  }
  const fill = background || style.fill
  const pattern = shownPattern(style)
  if (pattern && typeof document !== 'undefined') {
    const behind = safeColor(fill, '#ffffff')
    const picture = tile(pattern.type, safeColor(pattern.color, '#000000'), behind).toDataURL()
    return `background-color:${behind};background-image:url(${picture});`
  }
  return fill ? `background:${safeColor(fill, '#ffffff')};` : ''
}
