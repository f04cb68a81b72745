// A canvas for paper: what is painted on it becomes markup of lines and letters, sharp at any size, in place
// of pixels. Points are kept as they lie on the page, so that nothing depends on the transform they came with.
import type { PaintContext } from '../../sheet/painting/context.ts'
import { esc } from '../../widgets/index.ts'

type Matrix = readonly [a: number, b: number, c: number, d: number, e: number, f: number]
const STILL: Matrix = [1, 0, 0, 1, 0, 0]

/** What `first` does to the result of `then`. */
const times = ([a, b, c, d, e, f]: Matrix, [g, h, i, j, k, l]: Matrix): Matrix => [
  a * g + c * h,
  b * g + d * h,
  a * i + c * j,
  b * i + d * j,
  a * k + c * l + e,
  b * k + d * l + f,
]

const fine = (value: number): string => String(Math.round(value * 10_000) / 10_000)
const short = (value: number): string => String(Math.round(value * 100) / 100)

/** A gradient. Its points lie on the page as the canvas stands when something is filled with it. */
class PaperGradient implements CanvasGradient {
  private readonly markup: (id: string, stops: string) => string
  private readonly stops: [offset: number, color: string][] = []
  constructor(markup: PaperGradient['markup']) {
    this.markup = markup
  }
  addColorStop(offset: number, color: string): void {
    this.stops.push([offset, color])
  }
  /** The gradient as it is printed; null when nothing is to be seen of it. */
  written(id: string, inks: Inks, use: 'area' | 'line'): string | null {
    const stops = this.stops.flatMap(([offset, color]) => {
      const printed = inks(color, use)
      return printed === null ? [] : [`<stop offset="${short(offset)}" stop-color="${esc(printed)}"/>`]
    })
    return stops.length === 0 ? null : this.markup(id, stops.join(''))
  }
}

interface State {
  matrix: Matrix
  fillStyle: string | CanvasGradient | CanvasPattern
  strokeStyle: string | CanvasGradient | CanvasPattern
  lineWidth: number
  lineCap: CanvasLineCap
  lineJoin: CanvasLineJoin
  lineDashOffset: number
  dash: readonly number[]
  globalAlpha: number
  font: string
  textAlign: CanvasTextAlign
  direction: CanvasDirection
  /** Groups that were opened since the state was saved. */
  groups: number
}

/** How a colour is printed; null leaves out what has it. */
export type Inks = (color: string, use: 'area' | 'line' | 'text') => string | null

/**
 * The getTransform of paper is that of a canvas with this many pixels to one of the page, so that nothing is coarse.
 */
const FINE = 8

/** Filled rectangles of at most this many pixels are lines: gridlines, underlines. */
const THIN = 2

const ANCHORS: { [align in CanvasTextAlign]: string } = {
  left: 'start',
  start: 'start',
  center: 'middle',
  right: 'end',
  end: 'end',
}

/** "start" and "end" are never asked for with a direction. */
const OTHER_SIDE: { readonly [align in CanvasTextAlign]: CanvasTextAlign } = {
  left: 'right',
  right: 'left',
  center: 'center',
  start: 'start',
  end: 'end',
}

export class PaperContext implements PaintContext {
  inks: Inks = color => color
  textBaseline: CanvasTextBaseline = 'alphabetic'
  imageSmoothingEnabled = true

  fillStyle: State['fillStyle'] = '#000000'
  strokeStyle: State['strokeStyle'] = '#000000'
  lineWidth = 1
  lineCap: CanvasLineCap = 'butt'
  lineJoin: CanvasLineJoin = 'miter'
  lineDashOffset = 0
  globalAlpha = 1
  font = '10px sans-serif'
  textAlign: CanvasTextAlign = 'left'
  direction: CanvasDirection = 'ltr'
  private dash: readonly number[] = []
  private matrix: Matrix = STILL
  private groups = 0

  private readonly start = this.state()
  private saved: State[] = []
  private out: string[] = []
  private path = ''
  private readonly prefix: string
  private lastId = 0
  /** Names of the text styles in use, by their declarations. */
  private readonly styles = new Map<string, string>()
  /** Fonts in the words of a style sheet, by size and the painter's words. */
  private readonly fonts = new Map<string, string>()
  private readonly ruler = document.createElement('canvas').getContext('2d')!

  /** Two documents on one page need different prefixes. */
  constructor(prefix: string) {
    this.prefix = prefix
  }

  /** Takes the markup that was painted since the last time. */
  take(): string {
    while (this.saved.length > 0) this.restore()
    const markup = this.out.join('')
    this.out = []
    Object.assign(this, this.start)
    return markup
  }
  /** The style sheet of all texts so far. */
  styleSheet(): string {
    return [...this.styles].map(([css, name]) => `.${name}{${css}}`).join('')
  }

  setLineDash(dash: number[]): void {
    this.dash = dash
  }

  private state(): State {
    const { matrix, fillStyle, strokeStyle, lineWidth, lineCap, lineJoin, lineDashOffset } = this
    const { dash, globalAlpha, font, textAlign, direction, groups } = this
    return {
      matrix,
      fillStyle,
      strokeStyle,
      lineWidth,
      lineCap,
      lineJoin,
      lineDashOffset,
      dash,
      globalAlpha,
      font,
      textAlign,
      direction,
      groups,
    }
  }
  save(): void {
    this.saved.push(this.state())
    this.groups = 0
  }
  restore(): void {
    const before = this.saved.pop()
    if (!before) return
    for (let i = 0; i < this.groups; i++) this.out.push('</g>')
    Object.assign(this, before)
  }

  // ---- where ----

  private turn(matrix: Matrix): void {
    this.matrix = times(this.matrix, matrix)
  }
  translate(x: number, y: number): void {
    this.turn([1, 0, 0, 1, x, y])
  }
  rotate(angle: number): void {
    this.turn([Math.cos(angle), Math.sin(angle), -Math.sin(angle), Math.cos(angle), 0, 0])
  }
  scale(x: number, y: number): void {
    this.turn([x, 0, 0, y, 0, 0])
  }
  /** Only for the first call of a painter, which sets the density of the display. */
  setTransform(): void {
    this.matrix = STILL
  }
  getTransform(): DOMMatrix {
    return new DOMMatrix(this.matrix.map(value => value * FINE))
  }
  private at(x: number, y: number): string {
    const [a, b, c, d, e, f] = this.matrix
    return `${short(a * x + c * y + e)} ${short(b * x + d * y + f)}`
  }
  /** Pixels of the page to one of the painter's. */
  private get size(): number {
    const [a, b, c, d] = this.matrix
    return Math.sqrt(Math.abs(a * d - b * c))
  }

  // ---- shapes ----

  beginPath(): void {
    this.path = ''
  }
  moveTo(x: number, y: number): void {
    this.path += `M${this.at(x, y)}`
  }
  lineTo(x: number, y: number): void {
    this.path += `${this.path === '' ? 'M' : 'L'}${this.at(x, y)}`
  }
  closePath(): void {
    if (this.path !== '') this.path += 'Z'
  }
  rect(x: number, y: number, w: number, h: number): void {
    this.path += this.boxPath(x, y, w, h)
  }
  private boxPath(x: number, y: number, w: number, h: number): string {
    return `M${this.at(x, y)}L${this.at(x + w, y)}L${this.at(x + w, y + h)}L${this.at(x, y + h)}Z`
  }
  arc(x: number, y: number, radius: number, from: number, to: number, isBack = false): void {
    const whole = Math.abs(to - from) >= 2 * Math.PI - 1e-9
    const sweep = whole ? 2 * Math.PI * (isBack ? -1 : 1) : this.sweepOf(from, to, isBack)
    const [a, b, c, d] = this.matrix
    const isClockwise = sweep > 0 === a * d - b * c > 0
    const r = short(radius * this.size)
    const point = (angle: number): string => this.at(x + radius * Math.cos(angle), y + radius * Math.sin(angle))
    // Two halves, because an arc back to its own start is none.
    this.path += `${this.path === '' || this.path.endsWith('Z') ? 'M' : 'L'}${point(from)}`
    for (const part of [0.5, 1]) this.path += `A${r} ${r} 0 0 ${isClockwise ? 1 : 0} ${point(from + sweep * part)}`
  }
  private sweepOf(from: number, to: number, isBack: boolean): number {
    const turn = 2 * Math.PI
    const forward = (((to - from) % turn) + turn) % turn
    return isBack ? forward - (forward > 0 ? turn : 0) : forward
  }

  private newId(): string {
    return `${this.prefix}${++this.lastId}`
  }
  /** The colour of a shape as an attribute; null when nothing is to be seen of it. */
  private paint(style: State['fillStyle'], use: 'area' | 'line'): string | null {
    if (typeof style === 'string') {
      const color = this.inks(style, use)
      return color === null ? null : esc(color)
    }
    if (!(style instanceof PaperGradient)) return null
    const id = this.newId()
    const gradient = style.written(id, this.inks, use)
    if (gradient === null) return null
    this.out.push(gradient)
    return `url(#${id})`
  }
  private alpha(): string {
    const { globalAlpha } = this
    return globalAlpha === 1 ? '' : ` opacity="${short(globalAlpha)}"`
  }
  private fillPath(path: string, use: 'area' | 'line' = 'area'): void {
    const color = path === '' ? null : this.paint(this.fillStyle, use)
    if (color !== null) this.out.push(`<path fill="${color}"${this.alpha()} d="${path}"/>`)
  }
  private strokePath(path: string): void {
    const { strokeStyle, lineWidth, lineCap, lineJoin, dash, lineDashOffset, size } = this
    const color = path === '' ? null : this.paint(strokeStyle, 'line')
    if (color === null) return
    const dashes = dash.map(length => short(length * size)).join(' ')
    const more = [
      lineCap === 'butt' ? '' : ` stroke-linecap="${lineCap}"`,
      lineJoin === 'miter' ? '' : ` stroke-linejoin="${lineJoin}"`,
      dashes && ` stroke-dasharray="${dashes}" stroke-dashoffset="${short(lineDashOffset * size)}"`,
    ].join('')
    const width = short(lineWidth * size)
    this.out.push(`<path fill="none" stroke="${color}" stroke-width="${width}"${more}${this.alpha()} d="${path}"/>`)
  }
  fill(): void {
    this.fillPath(this.path)
  }
  stroke(): void {
    this.strokePath(this.path)
  }
  fillRect(x: number, y: number, w: number, h: number): void {
    const { fillStyle } = this
    if (fillStyle instanceof CanvasPattern) this.tile(fillStyle, x, y, w, h)
    else this.fillPath(this.boxPath(x, y, w, h), Math.min(w, h) <= THIN ? 'line' : 'area')
  }
  strokeRect(x: number, y: number, w: number, h: number): void {
    this.strokePath(this.boxPath(x, y, w, h))
  }
  clip(): void {
    const id = this.newId()
    this.out.push(`<clipPath id="${id}"><path d="${this.path}"/></clipPath><g clip-path="url(#${id})">`)
    this.groups++
  }

  createLinearGradient(x1: number, y1: number, x2: number, y2: number): CanvasGradient {
    return new PaperGradient((id, stops) => {
      const [from, to] = [this.at(x1, y1).split(' '), this.at(x2, y2).split(' ')]
      const line = `gradientUnits="userSpaceOnUse" x1="${from[0]}" y1="${from[1]}" x2="${to[0]}" y2="${to[1]}"`
      return `<linearGradient id="${id}" ${line}>${stops}</linearGradient>`
    })
  }
  createRadialGradient(_x1: number, _y1: number, _r1: number, x: number, y: number, radius: number): CanvasGradient {
    return new PaperGradient((id, stops) => {
      const [cx, cy] = this.at(x, y).split(' ')
      const circle = `gradientUnits="userSpaceOnUse" cx="${cx}" cy="${cy}" r="${short(radius * this.size)}"`
      return `<radialGradient id="${id}" ${circle}>${stops}</radialGradient>`
    })
  }
  createPattern(image: CanvasImageSource, repetition: string | null): CanvasPattern | null {
    return this.ruler.createPattern(image, repetition)
  }
  /** A canvas does not tell what its patterns look like, so their area is printed as a picture of it. */
  private tile(pattern: CanvasPattern, x: number, y: number, w: number, h: number): void {
    if (this.inks('#000000', 'area') === null) return
    const canvas = document.createElement('canvas')
    canvas.width = Math.max(1, Math.ceil(w))
    canvas.height = Math.max(1, Math.ceil(h))
    const ctx = canvas.getContext('2d')!
    ctx.fillStyle = pattern
    ctx.fillRect(0, 0, canvas.width, canvas.height)
    this.save()
    this.beginPath()
    this.rect(x, y, w, h)
    this.clip()
    this.image(canvas.toDataURL(), x, y, canvas.width, canvas.height, 'image-rendering:pixelated')
    this.restore()
  }
  /** A picture by its source, stretched over a box. */
  image(source: string, x: number, y: number, w: number, h: number, css = ''): void {
    const matrix = this.matrix.map(fine).join(' ')
    const box = `x="${short(x)}" y="${short(y)}" width="${short(w)}" height="${short(h)}"`
    const style = css && ` style="${css}"`
    this.out.push(
      `<image transform="matrix(${matrix})" ${box} preserveAspectRatio="none" href="${esc(source)}"${style}${this.alpha()}/>`,
    )
  }
  /** Something that stands elsewhere in the document, by its id. */
  use(id: string, x: number, y: number): void {
    this.translate(x, y)
    this.out.push(`<use href="#${id}" transform="matrix(${this.matrix.map(fine).join(' ')})"/>`)
  }

  // ---- texts ----

  measureText(text: string): TextMetrics {
    this.ruler.font = this.font
    return this.ruler.measureText(text)
  }
  /** The style of texts with the font, colour and side of the current state; null when they are not printed. */
  private textStyle(scale: number): string | null {
    const { fillStyle, font, textAlign, direction } = this
    const color = this.inks(typeof fillStyle === 'string' ? fillStyle : '#000000', 'text')
    if (color === null) return null
    const css = this.cssFont(font, scale)
    const look = `font:${css};fill:${color};text-anchor:`
    // Anchors go by the reading direction.
    const key =
      direction === 'rtl' ? `${look}${ANCHORS[OTHER_SIDE[textAlign]]};direction:rtl` : `${look}${ANCHORS[textAlign]}`
    let name = this.styles.get(key)
    if (!name) this.styles.set(key, (name = `${this.prefix}t${this.styles.size}`))
    return name
  }
  /** A font at its size on the page, as the canvas itself writes it down: file and user may have named any font. */
  private cssFont(font: string, scale: number): string {
    const key = `${scale} ${font}`
    let css = this.fonts.get(key)
    if (css === undefined) this.fonts.set(key, (css = this.writtenFont(font, scale)))
    return css
  }
  private writtenFont(font: string, scale: number): string {
    this.ruler.font = '10px sans-serif'
    this.ruler.font = font
    const sized = this.ruler.font.replace(/([\d.]+)px/, (_, px: string) => `${short(Number(px) * scale)}px`)
    return sized.replaceAll('<', '\\3c ')
  }
  fillText(text: string, x: number, y: number, most?: number): void {
    this.write(text, x, y, most)
  }
  /** The outlines of letters, which set texts off from what lies behind them. */
  strokeText(text: string, x: number, y: number, most?: number): void {
    const color = typeof this.strokeStyle === 'string' ? this.inks(this.strokeStyle, 'line') : null
    if (color === null) return
    const width = short(this.lineWidth * this.size)
    const look = `fill:none;stroke:${color};stroke-width:${width};stroke-linejoin:${this.lineJoin}`
    this.write(text, x, y, most, ` style="${esc(look)}"`)
  }
  private write(text: string, x: number, y: number, most?: number, look = ''): void {
    if (text.trim() === '') return
    const [a, b, c, d] = this.matrix
    const isLevel = b === 0 && c === 0 && a === d
    const style = this.textStyle(isLevel ? a : 1)
    if (style === null) return
    let place: string
    if (isLevel) {
      const [left, top] = this.at(x, y).split(' ')
      place = `x="${left}" y="${top}"`
    } else {
      const matrix = this.matrix.map(fine).join(' ')
      place = `transform="matrix(${matrix})" x="${short(x)}" y="${short(y)}"`
    }
    const isSqueezed = most !== undefined && this.measureText(text).width > most
    const width = isSqueezed ? ` textLength="${short(most * (isLevel ? a : 1))}" lengthAdjust="spacingAndGlyphs"` : ''
    this.out.push(`<text class="${style}" ${place}${width}${look}${this.alpha()}>${esc(text)}</text>`)
  }
}
