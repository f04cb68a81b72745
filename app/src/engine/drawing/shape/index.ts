// The shapes that can be drawn, by the names that workbook files use for them. One function for each gives its
// outline at a size; painting, finding the shape under the mouse and the gallery's pictures all follow it.
import type { ShapeObject } from '../records.ts'
import { arrows, signs } from './arrows.ts'
import { basic } from './basic.ts'
import { flowchart } from './flowchart.ts'
import { type Frame, freeform, type Outline, path, whole } from './outline.ts'
import { rectangles } from './rectangles.ts'
import { callouts, stars } from './stars.ts'

const across = ({ w, h }: Frame): Outline => ({
  paths: [{ ...whole(path().move(0, 0).line(w, h)), fill: false }],
  text: [0, 0, w, h],
})
/** Lines run from the frame's top-left to its bottom-right corner; mirrored frames give the other directions. */
const lines = { line: across, arrow: across, doubleArrow: across }

const OUTLINES = {
  ...lines,
  ...rectangles,
  ...basic,
  ...arrows,
  ...signs,
  ...flowchart,
  ...stars,
  ...callouts,
}
export type Preset = keyof typeof OUTLINES

const namesOf = <T extends object>(shapes: T): readonly (keyof T & Preset)[] =>
  Object.keys(shapes) as (keyof T & Preset)[]

/** The gallery of shapes: its groups and what stands in them, in their order. */
export const SHAPE_GROUPS: readonly { readonly label: string; readonly shapes: readonly Preset[] }[] = [
  { label: 'Lines', shapes: namesOf(lines) },
  { label: 'Rectangles', shapes: namesOf(rectangles) },
  { label: 'Basic Shapes', shapes: namesOf(basic) },
  { label: 'Block Arrows', shapes: namesOf(arrows) },
  { label: 'Equation Shapes', shapes: namesOf(signs) },
  { label: 'Flowchart', shapes: namesOf(flowchart) },
  { label: 'Stars and Banners', shapes: namesOf(stars) },
  { label: 'Callouts', shapes: namesOf(callouts) },
]

/** Every shape's name. */
export const ALL_SHAPES: readonly Preset[] = SHAPE_GROUPS.flatMap(({ shapes }) => shapes)

const isPreset = (name: string): name is Preset => Object.hasOwn(OUTLINES, name)

/** The fill under a picture that covers a shape. */
export const PHOTO_FILL = '#d9d9d9'
export const photoOf = ({ photo, fill }: ShapeObject): string | undefined => (fill === PHOTO_FILL ? photo : undefined)

/** Whether a shape is a line, with or without arrowheads. */
export const isLine = (name: string): boolean => Object.hasOwn(lines, name)

/** The outline of a shape at a size. Names that no shape has are drawn as rectangles. */
export function outlineOf(shape: Pick<ShapeObject, 'shape' | 'geom'>, w: number, h: number): Outline {
  const frame = { w, h, s: Math.min(w, h) }
  if (shape.shape === 'freeform' && shape.geom) return freeform(shape.geom, frame)
  return isPreset(shape.shape) ? OUTLINES[shape.shape](frame) : rectangles.rect(frame)
}

const LABELS: { readonly [name in Preset]?: string } = {
  doubleArrow: 'Double Arrow',
  rect: 'Rectangle',
  roundRect: 'Rounded Rectangle',
  snip1Rect: 'Rectangle: Single Corner Snipped',
  snip2SameRect: 'Rectangle: Top Corners Snipped',
  snip2DiagRect: 'Rectangle: Diagonal Corners Snipped',
  snipRoundRect: 'Rectangle: Top Corners, One Rounded and One Snipped',
  round1Rect: 'Rectangle: Single Corner Rounded',
  round2SameRect: 'Rectangle: Top Corners Rounded',
  round2DiagRect: 'Rectangle: Diagonal Corners Rounded',
  ellipse: 'Oval',
  rtTriangle: 'Right Triangle',
  plus: 'Cross',
  can: 'Cylinder',
  donut: 'Ring',
  noSmoking: '"Not Allowed" Symbol',
  homePlate: 'Arrow: Pentagon',
  chevron: 'Arrow: Chevron',
  uturnArrow: 'Arrow: U-Turn',
  mathPlus: 'Plus Sign',
  mathMinus: 'Minus Sign',
  mathMultiply: 'Multiplication Sign',
  mathDivide: 'Division Sign',
  mathEqual: 'Equals',
  mathNotEqual: 'Not Equal',
  flowChartInputOutput: 'Flowchart: Data',
  flowChartOffpageConnector: 'Flowchart: Off-page Connector',
  irregularSeal1: 'Explosion',
  ribbon2: 'Ribbon',
  wedgeRectCallout: 'Speech Bubble: Rectangle',
  wedgeRoundRectCallout: 'Speech Bubble: Rounded Rectangle',
  wedgeEllipseCallout: 'Speech Bubble: Oval',
  cloudCallout: 'Thought Bubble: Cloud',
}

/** What people call a shape: "Right Arrow", "Flowchart: Decision", "Star: 5 Points". */
export function shapeLabel(name: string): string {
  if (isPreset(name) && LABELS[name]) return LABELS[name]
  const points = /^star(\d+)$/.exec(name)
  if (points) return `Star: ${points[1]} Points`
  const words = name.replace(/([a-z])([A-Z])/g, '$1 $2').replace(/^./, letter => letter.toUpperCase())
  return words.replace(/^Flow Chart /, 'Flowchart: ')
}

const WIDE = new Set<string>(['leftRightArrow', 'ribbon2', 'flowChartTerminator', 'wave'])
const TALL = new Set<string>(['upDownArrow', 'can', 'moon'])

/** Size of a new shape that is placed with a click, in pixels at 100% zoom. */
export function usualSize(name: string): { w: number; h: number } {
  if (isLine(name)) return { w: 96, h: 0 }
  if (WIDE.has(name) || /^wedge|Callout$/.test(name)) return { w: 144, h: 72 }
  return TALL.has(name) ? { w: 72, h: 96 } : { w: 96, h: 96 }
}

export { arcEnd, arcFrom, type Outline, type OutlinePath } from './outline.ts'
export { automaticTextColor, fontSaid, fontsOfLines, WORDART, type WordArt, wordArtOf } from './text-styles.ts'
