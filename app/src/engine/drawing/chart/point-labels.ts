// Numbers beside the points. One that would cover another, or a bar beside its own, is left out.
import { boxesOverlap } from '../shape/boxes.ts'
import type { Sketch } from './frame.ts'
import { type Box, TEXT } from './scene.ts'

/** More labels than this can't be read. */
const MOST = 400
/** Height of digits and a little room around them. */
const HEIGHT = TEXT * 0.8
/** Pixels below the plot that are free above the names of an axis. */
const BELOW = 6
/** Labels may touch the edge of a bar beside their own by so much. */
const TOUCH = 0.5

export interface LabelOptions {
  readonly align?: 'left' | 'right'
  readonly color?: string
  /** The label must fit into it. */
  readonly within?: Box
  /** Written upwards; the point is its middle. */
  readonly isUpright?: boolean
  /** What it must not cover, besides other labels and bars. */
  readonly clearOf?: readonly Box[]
  /** Lines may run behind it: an edge in the colour of the background keeps it readable. */
  readonly isOverLines?: boolean
}

export class PointLabels {
  private readonly sketch: Sketch
  private readonly taken: Box[]
  private readonly room: Box
  private count = 0
  /** `room` is where labels may stand, and `bars` what they must not cover. */
  constructor(sketch: Sketch, room: Box, bars: readonly Box[] = []) {
    this.sketch = sketch
    this.room = room
    this.taken = bars.slice(0, MOST).map(({ x, y, w, h }) => ({
      x: x + TOUCH,
      y: y + TOUCH,
      w: Math.max(0, w - 2 * TOUCH),
      h: Math.max(0, h - 2 * TOUCH),
    }))
  }

  /** Writes a text whose middle, or left or right end, is at a point; false when there is no room. */
  add(text: string, x: number, y: number, options: LabelOptions = {}): boolean {
    const { marks, measure, look } = this.sketch
    const { align = 'center', color = look.text, within, clearOf = [] } = options
    const { isUpright = false, isOverLines = false } = options
    if (text === '' || this.count >= MOST) return false
    const width = measure(text, TEXT)
    const [w, h] = isUpright ? [HEIGHT, width] : [width, HEIGHT]
    const box = { x: align === 'left' ? x : align === 'right' ? x - w : x - w / 2, y: y - h / 2, w, h }
    const { room } = this
    if (within) {
      if (w > within.w - 2 || h > within.h) return false
    } else if (box.x < room.x - 2 || box.x + w > room.x + room.w + 2) return false
    else if (box.y < room.y - 2 || box.y + h > room.y + room.h + BELOW) return false
    else if ([this.taken, clearOf].some(boxes => boxes.some(other => boxesOverlap(box, other)))) return false
    this.taken.push(box)
    this.count++
    marks.push({
      t: 'text',
      text,
      x,
      y,
      size: TEXT,
      color,
      align,
      ...(isUpright && { turn: -90 }),
      ...(isOverLines && { halo: look.area }),
      of: { kind: 'labels' },
    })
    return true
  }
}
