// What all layouts of diagrams draw with. Words are kept back until all shapes are there: nothing may cover them.
import { mix } from '../../../core/colors.ts'
import { contrast, whiteOn } from '../../../styles/readable.ts'
import type { Corner } from '../paths.ts'
import { circle, polygon, polyline, roundRect } from '../paths.ts'
import type { Target } from '../target.ts'
import { type BoxedText, fitTexts, type TextBox } from './fit-text.ts'
import type { DiagramItem } from './outline.ts'

export type ShapeKind = 'ellipse' | 'rect' | 'round'

/** Lines and arrows between shapes. */
export const CONNECTOR = '#b4c2d8'

/** Share of a circle's width and height in which words are sure to lie on it. */
const IN_CIRCLE = 0.72

const within = ({ x, y, w, h }: TextBox, share: number): TextBox => ({
  x: x + (w * (1 - share)) / 2,
  y: y + (h * (1 - share)) / 2,
  w: w * share,
  h: h * share,
})

/** A colour for words on white: a light one gets darker. */
function onWhite(color: string): string {
  let shown = color
  for (let part = 0.1; part < 0.8 && contrast(shown, '#ffffff') < 3; part += 0.1) shown = mix(color, '#000000', part)
  return shown
}

export class DiagramPainter {
  readonly target: Target
  readonly items: readonly DiagramItem[]
  /** Entries of the first level. */
  readonly top: readonly DiagramItem[]
  /** The colour of a shape by its number. */
  readonly color: (i: number) => string
  readonly isOutlined: boolean
  private readonly words: (() => void)[] = []
  private readonly labels: BoxedText[] = []

  constructor(target: Target, items: readonly DiagramItem[], color: (i: number) => string, isOutlined: boolean) {
    this.target = target
    this.items = items
    this.top = items.filter(({ level }) => level === 0)
    this.color = color
    this.isOutlined = isOutlined
  }

  /** Fits a text into a box once all shapes are painted. All of them get the same size where that can be read. */
  write(label: BoxedText): void {
    this.labels.push(label)
  }
  /** Does something once all shapes are painted. */
  later(paint: () => void): void {
    this.words.push(paint)
  }
  writeAll(): void {
    for (const paint of this.words) paint()
    fitTexts(this.target, this.labels)
  }

  /** A shape with its text, in the diagram's style. */
  box(area: TextBox, i: number, text: string, kind: ShapeKind = 'rect'): void {
    const { target } = this
    const box = { ...area, w: Math.max(0, area.w), h: Math.max(0, area.h) }
    const { x, y, w, h } = box
    if (kind === 'ellipse') circle(target, x + w / 2, y + h / 2, Math.min(w, h) / 2)
    else roundRect(target, x, y, w, h, kind === 'round' ? Math.min(w, h) * 0.18 : 0)
    this.paint(i)
    const color = this.isOutlined ? onWhite(this.color(i)) : whiteOn(this.color(i))
    this.write({ text, box: kind === 'ellipse' ? within(box, IN_CIRCLE) : box, color })
  }
  private paint(i: number): void {
    const { target, isOutlined } = this
    target.fillStyle = isOutlined ? '#ffffff' : this.color(i)
    target.fill()
    target.strokeStyle = isOutlined ? this.color(i) : '#ffffff'
    target.lineWidth = isOutlined ? 2 : 1.5
    target.stroke()
  }

  /** A shape of one colour; `line` is the width of a white outline. */
  solid(corners: readonly Corner[], color: string, line = 0): void {
    const { target } = this
    polygon(target, corners)
    target.fillStyle = color
    target.fill()
    if (line === 0) return
    target.strokeStyle = '#ffffff'
    target.lineWidth = line
    target.stroke()
  }
  line(corners: readonly Corner[], color: string, width: number): void {
    const { target } = this
    target.strokeStyle = color
    target.lineWidth = width
    polyline(target, corners)
    target.stroke()
  }
}
