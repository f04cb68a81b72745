// Paints shapes: shadow or glow, fill, line, arrowheads and text, in the frame's own pixels.
import { directionOf } from '../../../../engine/core/direction.ts'
import type { ObjectEffects, ShapeObject } from '../../../../engine/drawing/records.ts'
import { automaticTextColor, isLine, type WordArt, wordArtOf } from '../../../../engine/drawing/shape/index.ts'
import { shadeHex } from '../../../../engine/styles/themes.ts'
import { type Look, lookOf, type TextLine, textPlace } from './look.ts'
import { seen, themeEffects } from './theme.ts'

type Context = CanvasRenderingContext2D

const POINT = 96 / 72

/** Lengths of dashes and gaps, in thicknesses of their line. */
const DASHES: { readonly [dash: string]: readonly number[] } = {
  dash: [4, 3],
  dot: [1, 1.4],
  dashDot: [4, 3, 1, 3],
  longDash: [8, 3],
}

export const lineWidth = (points: number | undefined): number =>
  (typeof points === 'number' && points >= 0 ? points : 1) * POINT

/** Sets colour, thickness and dashes of the next lines; false when there is no line to draw. */
export function useLine(ctx: Context, { line, lineW, dash }: Pick<ShapeObject, 'line' | 'lineW' | 'dash'>): boolean {
  if (!line) return false
  const width = lineWidth(lineW)
  ctx.strokeStyle = line
  ctx.lineWidth = width
  ctx.lineJoin = 'round'
  ctx.setLineDash((DASHES[dash ?? ''] ?? []).map(part => part * width))
  return true
}

// ---- shadows ----

interface Shadow {
  blur: number
  dx: number
  dy: number
  color: string
}
const shade = (blur: number, dx: number, dy: number, alpha: number): Shadow => ({
  blur,
  dx,
  dy,
  color: `rgb(0 0 0 / ${alpha}%)`,
})
const OWN_SHADOW = shade(6, 2.83, 2.83, 40)
const THEME_SHADOWS = {
  soft: shade(6, 0, 2, 63),
  top: shade(4.2, 0, 2.4, 35),
  far: shade(16, 7.57, 7.57, 60),
  hard: shade(0, 2.83, 2.83, 50),
}

const glowing = (color: string, reach = 11): Shadow => ({ blur: reach * 1.6, dx: 0, dy: 0, color })

/** The shadows of an object, its own or else those of the theme, the lowest first. */
function shadowsOf(effects: ObjectEffects | undefined): Shadow[] {
  const own: Shadow[] = []
  if (effects?.glow) own.push(glowing(effects.glow))
  if (effects?.shadow) own.push(OWN_SHADOW)
  if (effects || !themeEffects) return own
  if (themeEffects.glow) own.push(glowing(themeEffects.glow, themeEffects.glowSoft ? 7 : 11))
  if (themeEffects.shadow) own.push(THEME_SHADOWS[themeEffects.shadow])
  return own
}

/** Draws something with a shadow under it. Shadows don't follow the canvas's own scale, so it is found here. */
function withShadow(ctx: Context, { blur, dx, dy, color }: Shadow, draw: () => void): void {
  const { a, b } = ctx.getTransform()
  const scale = Math.hypot(a, b)
  ctx.save()
  ctx.shadowColor = color
  ctx.shadowBlur = blur * scale
  ctx.shadowOffsetX = dx * scale
  ctx.shadowOffsetY = dy * scale
  draw()
  ctx.restore()
}

/** Draws the effects of an object under it; `draw` paints what casts them. */
export function underlay(ctx: Context, effects: ObjectEffects | undefined, draw: () => void): void {
  for (const shadow of shadowsOf(effects)) {
    withShadow(ctx, shadow, draw)
    // A glow is as strong at the edge as the colour itself.
    if (shadow.dx === 0 && shadow.dy === 0) withShadow(ctx, shadow, draw)
  }
}

// ---- lines ----

/** Size of an arrowhead for a line's thickness. */
const headSize = (width: number): number => 3.2 * Math.max(width, 2.2)

function paintLine(ctx: Context, o: ShapeObject, w: number, h: number): void {
  useLine(ctx, { ...o, line: seen(o.line ?? '#2f6fb5') })
  const length = Math.hypot(w, h)
  const size = Math.min(headSize(ctx.lineWidth), length / (o.shape === 'doubleArrow' ? 2 : 1))
  const [ux, uy] = length > 0 ? [w / length, h / length] : [1, 0]
  const atStart = o.shape === 'doubleArrow'
  const atEnd = o.shape !== 'line'
  /** The line ends inside the arrowhead, so that its tip stays sharp. */
  const short = size * 0.8
  const draw = (): void => {
    ctx.beginPath()
    ctx.moveTo(atStart ? ux * short : 0, atStart ? uy * short : 0)
    ctx.lineTo(w - (atEnd ? ux * short : 0), h - (atEnd ? uy * short : 0))
    ctx.stroke()
    ctx.fillStyle = ctx.strokeStyle
    const head = (x: number, y: number, dx: number, dy: number): void => {
      const [backX, backY] = [x - dx * size, y - dy * size]
      ctx.beginPath()
      ctx.moveTo(x, y)
      ctx.lineTo(backX - dy * size * 0.45, backY + dx * size * 0.45)
      ctx.lineTo(backX + dy * size * 0.45, backY - dx * size * 0.45)
      ctx.fill()
    }
    if (atStart) head(0, 0, -ux, -uy)
    if (atEnd) head(w, h, ux, uy)
  }
  underlay(ctx, o.effects, draw)
  draw()
}

// ---- text ----

/** Paints the letters; `inkOf` is the colour of a line, null for letters that are only an outline. */
function letters(
  ctx: Context,
  lines: readonly TextLine[],
  style: WordArt | undefined,
  inkOf: (line: TextLine) => string | null,
): void {
  const [first] = lines
  const fill = first ? inkOf(first) : null
  const pixels = first?.pixels ?? 0
  const write = (paint: (line: TextLine) => void): void => {
    for (const line of lines) {
      if (line.text === '') continue
      ctx.font = line.font
      ctx.direction = directionOf(line.text)
      paint(line)
    }
  }
  if (style?.outline) {
    ctx.strokeStyle = style.outline
    // Half of the line lies under the letters.
    ctx.lineWidth = (style.outlineW ?? 1) * POINT * (fill || style.gradient ? 2 : 1)
    ctx.lineJoin = 'round'
    write(({ text, x, y }) => ctx.strokeText(text, x, y))
  }
  if (style?.gradient) {
    const [top, bottom] = style.gradient
    write(({ text, x, y }) => {
      const colors = ctx.createLinearGradient(0, y - pixels * 0.75, 0, y + pixels * 0.1)
      colors.addColorStop(0, top)
      colors.addColorStop(1, bottom)
      ctx.fillStyle = colors
      ctx.fillText(text, x, y)
    })
  } else if (fill) {
    write(line => {
      ctx.fillStyle = inkOf(line) ?? fill
      ctx.fillText(line.text, line.x, line.y)
    })
  }
  if (!style?.reflection || !fill) return
  // The letters again, upside down below their last line and fading.
  const axis = (lines.at(-1)?.y ?? 0) + pixels * 0.06
  ctx.save()
  ctx.translate(0, 2 * axis)
  ctx.scale(1, -1)
  const fading = ctx.createLinearGradient(0, axis, 0, axis - pixels * 0.6)
  fading.addColorStop(0, `${fill}70`)
  fading.addColorStop(1, `${fill}00`)
  ctx.fillStyle = fading
  write(({ text, x, y }) => ctx.fillText(text, x, y))
  ctx.restore()
}

function paintText(ctx: Context, o: ShapeObject, look: Look, w: number, h: number): void {
  if (look.lines.length === 0) return
  const style = wordArtOf(o.wordart)
  ctx.save()
  // Clipping costs more than the text itself, and most texts fit.
  const first = look.lines[0]!.y - look.lineHeight
  const last = look.lines.at(-1)!.y + look.lineHeight * 0.3
  const isCut = !o.wordart && o.overflow !== true
  if (isCut && (first < 0 || last > h || look.lines.some(({ x, width }) => x < 0 || x + width > w))) {
    ctx.beginPath()
    ctx.rect(0, 0, w, h)
    ctx.clip()
  }
  ctx.setLineDash([])
  ctx.textAlign = 'left'
  ctx.textBaseline = 'alphabetic'
  const inkOf = ({ look: font }: TextLine): string | null => {
    const wanted = style ? style.fill && (font?.color ?? style.fill) : (font?.color ?? automaticTextColor(o.fill))
    return wanted && !o.fill ? seen(wanted) : wanted
  }
  const draw = (): void => letters(ctx, look.lines, style, inkOf)
  if (style?.shadow) withShadow(ctx, shade(4, 2.8, 2.8, 43), draw)
  if (style?.glow) for (let i = 0; i < 3; i++) withShadow(ctx, glowing(style.glow, 6), draw)
  // An object without fill and line is its text, and so are its shadows.
  if (!o.fill && !o.line && o.effects) underlay(ctx, o.effects, draw)
  draw()
  for (const line of look.lines) {
    const ink = line.look?.underline ? inkOf(line) : null
    if (!ink) continue
    ctx.fillStyle = ink
    ctx.fillRect(line.x, line.y + line.pixels * 0.12, line.width, Math.max(1, line.pixels / 16))
  }
  ctx.restore()
}

// ---- shapes ----

/** Light from above on the edges of a shape. */
function paintBevel(ctx: Context, { body }: Look): void {
  ctx.save()
  ctx.clip(body)
  ctx.setLineDash([])
  ctx.lineWidth = 5
  for (const [shift, color] of [
    [1.5, 'rgb(255 255 255 / 45%)'],
    [-1.5, 'rgb(0 0 0 / 25%)'],
  ] as const) {
    ctx.save()
    ctx.translate(shift, shift)
    ctx.strokeStyle = color
    ctx.stroke(body)
    ctx.restore()
  }
  ctx.restore()
}

function paintBody(
  ctx: Context,
  o: ShapeObject,
  { parts, body }: Look,
  w: number,
  h: number,
  photo: CanvasImageSource | null,
): void {
  const { fill, fillAlpha } = o
  const hasLine = useLine(ctx, fill ? o : { ...o, line: o.line && seen(o.line) })
  if (fill || hasLine) {
    underlay(ctx, o.effects, () => {
      if (fill) {
        ctx.fillStyle = fill
        ctx.fill(body)
      } else for (const { path, stroke } of parts) if (stroke) ctx.stroke(path)
    })
  }
  if (photo) {
    ctx.save()
    ctx.clip(body)
    ctx.drawImage(photo, 0, 0, w, h)
    ctx.restore()
  }
  for (const { path, fill: isFilled, stroke, tone } of parts) {
    if (fill && isFilled && !photo) {
      ctx.globalAlpha = typeof fillAlpha === 'number' ? Math.min(1, Math.max(0, fillAlpha)) : 1
      ctx.fillStyle = tone === 0 ? fill : shadeHex(fill, tone)
      ctx.fill(path)
      ctx.globalAlpha = 1
    }
    if (hasLine && stroke) ctx.stroke(path)
  }
  if (fill && !o.effects && themeEffects?.bevel) paintBevel(ctx, { parts, body } as Look)
}

/**
 * Has text read from left to right in a mirrored shape or group, at the mirrored place. Upside down, it turns with it.
 */
function unmirror(ctx: Context, o: ShapeObject, w: number, h: number): void {
  const { a, b, c, d } = ctx.getTransform()
  if (a * d >= b * c) return
  const place = textPlace(o, w, h)
  ctx.translate(2 * place.x + place.w, 0)
  ctx.scale(-1, 1)
}

/** Paints a shape into a frame whose top-left corner is (0, 0), covered by a picture if there is one. */
export function paintShape(
  ctx: Context,
  o: ShapeObject,
  w: number,
  h: number,
  photo: CanvasImageSource | null = null,
): void {
  if (isLine(o.shape)) {
    paintLine(ctx, o, w, h)
    return
  }
  const look = lookOf(o, w, h)
  paintBody(ctx, o, look, w, h, photo)
  unmirror(ctx, o, w, h)
  paintText(ctx, o, look, w, h)
}
