// Stars, banners and callouts. The tip of a callout lies outside its frame.
import { cloud, inEllipse, onGrid } from './basic.ts'
import {
  area,
  CORNER,
  cos,
  DIAGONAL,
  edge,
  ellipse,
  type Frame,
  type Outline,
  path,
  polygon,
  sin,
  whole,
} from './outline.ts'

/** A star whose inner corners lie on an ellipse of a share of the frame; `wide` and `tall` stretch it to the frame. */
function star(tips: number, inner: number, { w, h }: Frame, wide = 1, tall = 1, middle = h / 2): Outline {
  const points: number[] = []
  for (let i = 0; i < 2 * tips; i++) {
    const angle = (180 * i) / tips - 90
    const out = i % 2 === 0 ? 0.5 : inner
    points.push(w / 2 + w * wide * out * cos(angle), middle + h * tall * out * sin(angle))
  }
  const [dx, dy] = [w * wide * inner * DIAGONAL, h * tall * inner * DIAGONAL]
  return {
    paths: [whole(polygon(points[0]!, points[1]!, ...points.slice(2)))],
    text: [w / 2 - dx, middle - dy, w / 2 + dx, middle + dy],
  }
}

const BURST = [
  10800, 5800, 14522, 0, 14155, 5325, 18380, 4457, 16702, 7315, 21097, 8137, 17607, 10475, 21600, 13290, 16837, 12942,
  18145, 18095, 14020, 14457, 13247, 19737, 10532, 14935, 8485, 21600, 7715, 15627, 4762, 17617, 5667, 13937, 135,
  14587, 3722, 11775, 0, 8615, 4627, 7617, 370, 2295, 7312, 6320, 8352, 2295,
]

/** A ribbon seen from the front: a band before two tails, with the folds between them. */
function ribbon2({ w, h }: Frame): Outline {
  const [tail, bend] = [w / 8, w / 32]
  const r = h * 0.041667
  const [left, right] = [w / 4, (w * 3) / 4]
  const [foldL, foldR] = [left + tail, right - tail]
  const low = h - h * 0.083333
  const base = h - h * 0.16667
  const top = h * 0.16667
  const notch = (top + h) / 2
  const body = path()
    .move(0, h)
    .line(foldL - bend, h)
    .arc(bend, r, 90, -180)
    .line(left + bend, low)
    .arc(bend, r, 90, 180)
    .line(right - bend, base)
    .arc(bend, r, 270, 180)
    .line(foldR + bend, low)
    .arc(bend, r, 270, -180)
    .line(w, h, w - tail, notch, w, top, right, top, right, r)
    .arc(bend, r, 0, -90)
    .line(left + bend, 0)
    .arc(bend, r, 270, -90)
    .line(left, top, 0, top, tail, notch)
    .close()
  const folds = path()
    .move(foldL, h - r)
    .arc(bend, r, 0, -90)
    .line(left + bend, low)
    .arc(bend, r, 90, 180)
    .line(foldL, base)
    .close()
    .move(foldR, h - r)
    .arc(bend, r, 180, 90)
    .line(right - bend, low)
    .arc(bend, r, 90, -180)
    .line(foldR, base)
    .close()
  const lines = path()
    .move(0, h)
    .line(tail, notch, 0, top, left, top, left, r)
    .arc(bend, r, 180, 90)
    .line(right - bend, 0)
    .arc(bend, r, 270, 90)
    .line(right, top, w, top, w - tail, notch, w, h, foldR + bend, h)
    .arc(bend, r, 90, 180)
    .line(right - bend, low)
    .arc(bend, r, 90, -180)
    .line(left + bend, base)
    .arc(bend, r, 270, -180)
    .line(foldL - bend, low)
    .arc(bend, r, 270, 180)
    .close()
  for (const [x, from, to] of [
    [foldL, base, h - r],
    [foldR, base, h - r],
    [left, top, low - r],
    [right, top, low - r],
  ] as const)
    lines.move(x, from).line(x, to)
  return { paths: [area(body), area(folds, -0.2), edge(lines)], text: [left, 0, right, base] }
}

export const stars = {
  star4: (frame: Frame): Outline => star(4, 0.125, frame),
  star5: (frame: Frame): Outline => star(5, 0.19098, frame, 1.05146, 1.10557, frame.h * 0.552785),
  star6: (frame: Frame): Outline => star(6, 0.28868, frame, 1.1547),
  star8: (frame: Frame): Outline => star(8, 0.375, frame),
  star12: (frame: Frame): Outline => star(12, 0.375, frame),
  irregularSeal1: (frame: Frame): Outline => ({
    paths: onGrid(BURST, 21600, frame),
    text: [frame.w * 0.214, frame.h * 0.293, frame.w * 0.773, frame.h * 0.645],
  }),
  ribbon2,
  wave({ w, h }: Frame): Outline {
    const y = h / 8
    const swing = (y * 10) / 3
    const drawn = path()
      .move(0, y)
      .curve(w / 3, y - swing, (w * 2) / 3, y + swing, w, y)
      .line(w, h - y)
      .curve((w * 2) / 3, h - y + swing, w / 3, h - y - swing, 0, h - y)
      .close()
    return { paths: [whole(drawn)], text: [0, 2 * y, w, h - 2 * y] }
  },
}

// ---- callouts ----

/** Where the tip of a callout points, as shares of its frame. */
const tipOf = ({ w, h }: Frame): readonly [x: number, y: number] => [w * 0.29167, h * 1.125]

export const callouts = {
  wedgeRectCallout(frame: Frame): Outline {
    const { w, h } = frame
    const drawn = polygon(0, 0, w, 0, w, h, (w * 5) / 12, h, ...tipOf(frame), w / 6, h, 0, h)
    return { paths: [whole(drawn)], text: [0, 0, w, h] }
  },
  wedgeRoundRectCallout(frame: Frame): Outline {
    const { w, h, s } = frame
    const r = s * 0.16667
    const drawn = path()
      .move(0, r)
      .arc(r, r, 180, 90)
      .line(w - r, 0)
      .arc(r, r, 270, 90)
      .line(w, h - r)
      .arc(r, r, 0, 90)
      .line(Math.max((w * 5) / 12, r), h, ...tipOf(frame), Math.max(w / 6, r), h, r, h)
      .arc(r, r, 90, 90)
      .close()
    const inset = r * CORNER
    return { paths: [whole(drawn)], text: [inset, inset, w - inset, h - inset] }
  },
  wedgeEllipseCallout(frame: Frame): Outline {
    const { w, h } = frame
    const [x, y] = tipOf(frame)
    // On a circle stretched to the frame, the wedge is 22 degrees wide.
    const middle = (Math.atan2((y - h / 2) / h, (x - w / 2) / w) * 180) / Math.PI
    const at = (angle: number): readonly [number, number] => [
      w / 2 + (w / 2) * cos(angle),
      h / 2 + (h / 2) * sin(angle),
    ]
    const slope = ([px, py]: readonly [number, number]): number => (Math.atan2(py - h / 2, px - w / 2) * 180) / Math.PI
    const [from, to] = [at(middle + 11), at(middle - 11)]
    const start = slope(from)
    const drawn = path()
      .move(x, y)
      .line(...from)
      .arc(w / 2, h / 2, start, 360 - (start - slope(to)))
      .close()
    return { paths: [whole(drawn)], text: inEllipse(frame) }
  },
  cloudCallout(frame: Frame): Outline {
    const { w, h, s } = frame
    const { paths, text } = cloud(frame)
    const [x, y] = tipOf(frame)
    // Three bubbles between the tip and the edge of the cloud, growing towards it.
    const away = Math.atan2((y - h / 2) / h, (x - w / 2) / w)
    const rim = [w / 2 + (w / 2) * Math.cos(away), h / 2 + (h / 2) * Math.sin(away)] as const
    const distance = Math.hypot(rim[0] - x, rim[1] - y) || 1
    const free = Math.max(0, distance - s * 0.30556)
    const bubbles = [
      [0, s * 0.02778],
      [free / 3 + s * 0.08333, s * 0.05556],
      [(free * 2) / 3 + s * 0.22222, s * 0.08333],
    ] as const
    const drawn = bubbles.map(([along, r]) =>
      whole(ellipse(x + ((rim[0] - x) * along) / distance, y + ((rim[1] - y) * along) / distance, r, r)),
    )
    return { paths: [...paths, ...drawn], text }
  },
}
