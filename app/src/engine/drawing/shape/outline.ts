// Outlines of shapes: paths in pixels inside a frame whose top-left corner is (0, 0), made of the same
// commands as those that a freeform shape keeps, and the part of the frame that text has for itself.
import type { PathCommand, ShapeGeometry } from '../records.ts'

/** What a shape is drawn for: its size, and the shorter of both sides, which corners and arrowheads follow. */
export interface Frame {
  w: number
  h: number
  s: number
}

/** Left, top, right and bottom edge. */
export type Edges = readonly [left: number, top: number, right: number, bottom: number]

export interface OutlinePath {
  cmds: PathCommand[]
  /** Is filled. */
  fill: boolean
  /** Has a line along it. */
  stroke: boolean
  /** How much lighter (above 0) or darker its fill is than the shape's, up to 1. */
  tone: number
}

export interface Outline {
  paths: OutlinePath[]
  /** Where text goes, before its margins. */
  text: Edges
}

/** Collects the commands of one path; each step gives the path back. */
export class Path {
  readonly cmds: PathCommand[] = []

  move(x: number, y: number): this {
    this.cmds.push(['M', x, y])
    return this
  }
  /** Straight lines through points, given as x and y in turn. */
  line(...points: number[]): this {
    for (let i = 0; i < points.length; i += 2) this.cmds.push(['L', points[i]!, points[i + 1]!])
    return this
  }
  curve(x1: number, y1: number, x2: number, y2: number, x: number, y: number): this {
    this.cmds.push(['C', x1, y1, x2, y2, x, y])
    return this
  }
  bend(x1: number, y1: number, x: number, y: number): this {
    this.cmds.push(['Q', x1, y1, x, y])
    return this
  }
  /** Along an ellipse from the current point, which lies at the start angle; degrees clockwise from the right. */
  arc(wR: number, hR: number, start: number, sweep: number): this {
    this.cmds.push(['A', wR, hR, start, sweep])
    return this
  }
  close(): this {
    this.cmds.push(['Z'])
    return this
  }
}

export const path = (): Path => new Path()
/** A closed figure with straight sides through points, given as x and y in turn. */
export const polygon = (x: number, y: number, ...more: number[]): Path =>
  new Path()
    .move(x, y)
    .line(...more)
    .close()
export const ellipse = (x: number, y: number, wR: number, hR: number): Path =>
  new Path()
    .move(x - wR, y)
    .arc(wR, hR, 180, 360)
    .close()

const part = ({ cmds }: Path, fill: boolean, stroke: boolean, tone = 0): OutlinePath => ({ cmds, fill, stroke, tone })
/** Filled and with a line. */
export const whole = (drawn: Path): OutlinePath => part(drawn, true, true)
/** Only filled, lighter or darker than the shape's own colour by a share. */
export const area = (drawn: Path, tone = 0): OutlinePath => part(drawn, true, false, tone)
/** Only a line. */
export const edge = (drawn: Path): OutlinePath => part(drawn, false, true)

/** cos 45°: how far an ellipse reaches where a rectangle inside it touches it. */
export const DIAGONAL = Math.SQRT1_2
/** What a round corner takes from the text at both sides, for a radius of 1. */
export const CORNER = 1 - DIAGONAL

export const cos = (degrees: number): number => Math.cos((degrees * Math.PI) / 180)
export const sin = (degrees: number): number => Math.sin((degrees * Math.PI) / 180)

// ---- arcs ----

/** An arc as a canvas draws it: about a centre, with the angles of a circle that is stretched to the ellipse. */
export interface Arc {
  x: number
  y: number
  wR: number
  hR: number
  /** Radians. */
  from: number
  to: number
}

/** The angle of the stretched circle at which a ray of some degrees meets an ellipse; whole turns are kept. */
function circleAngle(wR: number, hR: number, degrees: number): number {
  const turns = Math.round(degrees / 360)
  const radians = ((degrees - turns * 360) * Math.PI) / 180
  return Math.atan2(wR * Math.sin(radians), hR * Math.cos(radians)) + turns * 2 * Math.PI
}

/** The arc that begins at a point, which lies at the start angle of its ellipse. */
export function arcFrom(x: number, y: number, wR: number, hR: number, start: number, sweep: number): Arc {
  const [a, b] = [Math.abs(wR), Math.abs(hR)]
  const from = circleAngle(a, b, start)
  const end = circleAngle(a, b, start + sweep)
  const to = Math.abs(sweep) >= 360 ? from + Math.sign(sweep) * 2 * Math.PI : end
  return { x: x - a * Math.cos(from), y: y - b * Math.sin(from), wR: a, hR: b, from, to }
}

export const arcEnd = ({ x, y, wR, hR, to }: Arc): [x: number, y: number] => [
  x + wR * Math.cos(to),
  y + hR * Math.sin(to),
]

/** An arc as curves, which can be stretched. */
export function curvesOf({ x, y, wR, hR, from, to }: Arc): PathCommand[] {
  const count = Math.max(1, Math.ceil(Math.abs(to - from) / (Math.PI / 2) - 1e-6))
  const step = (to - from) / count
  const pull = (4 / 3) * Math.tan(step / 4)
  return Array.from({ length: count }, (_, i) => {
    const [a, b] = [from + i * step, from + (i + 1) * step]
    return [
      'C',
      x + wR * (Math.cos(a) - pull * Math.sin(a)),
      y + hR * (Math.sin(a) + pull * Math.cos(a)),
      x + wR * (Math.cos(b) + pull * Math.sin(b)),
      y + hR * (Math.sin(b) - pull * Math.cos(b)),
      x + wR * Math.cos(b),
      y + hR * Math.sin(b),
    ]
  })
}

// ---- freeform shapes ----

export function scaled(command: PathCommand, w: number, h: number): PathCommand {
  switch (command[0]) {
    case 'M':
    case 'L':
      return [command[0], command[1] * w, command[2] * h]
    case 'Q':
      return ['Q', command[1] * w, command[2] * h, command[3] * w, command[4] * h]
    case 'C':
      return ['C', command[1] * w, command[2] * h, command[3] * w, command[4] * h, command[5] * w, command[6] * h]
    case 'A':
      return ['A', command[1] * w, command[2] * h, command[3], command[4]]
    default:
      return ['Z']
  }
}

/** Whether a command from a file has the numbers it needs. */
const isUsable = (command: unknown): command is PathCommand => {
  const counts: { readonly [letter: string]: number } = { M: 2, L: 2, Q: 4, C: 6, A: 4, Z: 0 }
  if (!Array.isArray(command)) return false
  const count = counts[String(command[0])]
  return count !== undefined && command.length > count && command.slice(1).every(Number.isFinite)
}

/** The outline of a freeform shape at a size. */
export function freeform(geometry: ShapeGeometry, { w, h }: Frame): Outline {
  const paths = Array.isArray(geometry.paths) ? geometry.paths : []
  return {
    paths: paths.map(({ cmds, fill, stroke }) => ({
      cmds: (Array.isArray(cmds) ? cmds : []).filter(isUsable).map(command => scaled(command, w, h)),
      fill: fill !== false,
      stroke: stroke !== false,
      tone: 0,
    })),
    text: [0, 0, w, h],
  }
}
