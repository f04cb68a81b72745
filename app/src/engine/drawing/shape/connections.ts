// The points of an object that lines can hold on to. Each shape numbers its own as workbook files do; all other
// objects have the middles of their four sides.
import type { DrawingObject } from '../records.ts'
import { basic, inEllipse } from './basic.ts'
import type { Point } from './boxes.ts'
import type { Frame, Outline } from './outline.ts'
import { stars } from './stars.ts'

/** x and y in turn, in pixels of the frame. */
type Numbers = readonly number[]

/** Top, left, bottom, right. */
const sides = ({ w, h }: Frame): Numbers => [w / 2, 0, 0, h / 2, w / 2, h, w, h / 2]

/** Eight points around an ellipse, against the clock from the top. */
function round(frame: Frame): Numbers {
  const { w, h } = frame
  const [left, top, right, bottom] = inEllipse(frame)
  return [w / 2, 0, left, top, 0, h / 2, left, bottom, w / 2, h, right, bottom, w, h / 2, right, top]
}

/** Some corners of a figure with straight sides, by their numbers in its outline. */
const corners =
  (draw: (frame: Frame) => Outline, ...which: readonly number[]) =>
  (frame: Frame): Numbers => {
    const cmds = draw(frame).paths[0]!.cmds
    return which.flatMap(i => cmds[i]!.slice(1, 3) as number[])
  }

const OWN: { readonly [shape: string]: (frame: Frame) => Numbers } = {
  ellipse: round,
  donut: round,
  noSmoking: round,
  smileyFace: round,
  flowChartConnector: round,
  teardrop(frame) {
    const { w, h } = frame
    const [left, top, right, bottom] = inEllipse(frame)
    return [w, h / 2, right, bottom, w / 2, h, left, bottom, 0, h / 2, left, top, w / 2, 0, w, 0]
  },
  triangle: ({ w, h }) => [w / 2, 0, w / 4, h / 2, 0, h, w / 2, h, w, h, (w * 3) / 4, h / 2],
  rtTriangle: ({ w, h }) => [0, 0, 0, h / 2, 0, h, w / 2, h, w, h, w / 2, h / 2],
  parallelogram({ w, h, s }) {
    const d = s / 4
    return [w / 2, 0, (w + d) / 2, 0, w - d / 2, h / 2, (w - d) / 2, h, w / 2, h, d / 2, h / 2]
  },
  trapezoid: ({ w, h, s }) => [w / 2, 0, s / 8, h / 2, w / 2, h, w - s / 8, h / 2],
  pentagon: corners(basic.pentagon, 0, 4, 3, 2, 1),
  hexagon: corners(basic.hexagon, 3, 4, 5, 0, 1, 2),
  heptagon: corners(basic.heptagon, 1, 2, 3, 4, 5, 6, 0),
  octagon: corners(basic.octagon, 2, 3, 4, 5, 6, 7, 0, 1),
  can: ({ w, h, s }) => [w / 2, s / 4, w / 2, 0, 0, h / 2, w / 2, h, w, h / 2],
  cube({ w, h, s }) {
    const d = s / 4
    return [(w + d) / 2, 0, (w - d) / 2, d, 0, (h + d) / 2, (w - d) / 2, h, w - d, (h + d) / 2, w, (h - d) / 2]
  },
  heart: ({ w, h }) => [w / 2, h / 4, w / 2, h],
  moon: ({ w, h }) => [w, 0, 0, h / 2, w, h, w / 2, h / 2],
  star5: corners(stars.star5, 0, 8, 6, 4, 2),
  star6: corners(stars.star6, 2, 4, 6, 8, 10, 0),
  star8: corners(stars.star8, 4, 6, 8, 10, 12, 14, 0, 2),
  star12: corners(stars.star12, 4, 6, 8, 10, 12, 14, 16, 18, 20, 22, 0, 2),
  rightArrow: ({ w, h, s }) => [w - s / 2, 0, 0, h / 2, w - s / 2, h, w, h / 2],
  leftArrow: ({ w, h, s }) => [s / 2, 0, 0, h / 2, s / 2, h, w, h / 2],
  upArrow: ({ w, h, s }) => [w / 2, 0, 0, s / 2, w / 2, h, w, s / 2],
  downArrow: ({ w, h, s }) => [w / 2, 0, 0, h - s / 2, w / 2, h, w, h - s / 2],
  leftRightArrow: ({ w, h, s }) => [w - s / 2, 0, s / 2, 0, 0, h / 2, s / 2, h, w - s / 2, h, w, h / 2],
  homePlate: ({ w, h, s }) => [(w - s / 2) / 2, 0, 0, h / 2, (w - s / 2) / 2, h, w, h / 2],
  chevron: ({ w, h, s }) => [w - s / 2, 0, s / 2, h / 2, w - s / 2, h, w, h / 2],
  flowChartInputOutput: ({ w, h }) => [w * 0.6, 0, w * 0.1, h / 2, w * 0.4, h, w * 0.9, h / 2],
  flowChartManualInput: ({ w, h }) => [w / 2, h / 10, 0, h / 2, w / 2, h, w, h / 2],
  flowChartDocument: ({ w, h }) => [w / 2, 0, 0, h / 2, w / 2, h * 0.9339, w, h / 2],
  wedgeEllipseCallout: round,
}

/** The points of an object whose frame has a size, in pixels of the frame. */
export function connectionsOf(o: DrawingObject, w: number, h: number): Point[] {
  const own = o.kind === 'shape' && Object.hasOwn(OWN, o.shape) ? OWN[o.shape]! : sides
  const numbers = own({ w, h, s: Math.min(w, h) })
  return Array.from({ length: numbers.length / 2 }, (_, i) => ({ x: numbers[2 * i]!, y: numbers[2 * i + 1]! }))
}
