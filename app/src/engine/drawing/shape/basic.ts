// Basic shapes: circles, polygons, solids and small pictures.
import type { PathCommand, ShapeGeometry } from '../records.ts'
import {
  arcEnd,
  arcFrom,
  area,
  cos,
  curvesOf,
  DIAGONAL,
  type Edges,
  edge,
  ellipse,
  type Frame,
  freeform,
  type Outline,
  path,
  polygon,
  scaled,
  sin,
  whole,
} from './outline.ts'

/** The rectangle inside the ellipse of a frame. */
export const inEllipse = ({ w, h }: Frame): Edges => {
  const dx = (w / 2) * (1 - DIAGONAL)
  const dy = (h / 2) * (1 - DIAGONAL)
  return [dx, dy, w - dx, h - dy]
}

const round = (frame: Frame): Outline => ({
  paths: [whole(ellipse(frame.w / 2, frame.h / 2, frame.w / 2, frame.h / 2))],
  text: inEllipse(frame),
})

/** A path from points given in a grid of its own. */
export function onGrid(points: readonly number[], size: number, { w, h }: Frame): Outline['paths'] {
  const placed = points.map((at, i) => (at * (i % 2 === 0 ? w : h)) / size)
  return [whole(polygon(placed[0]!, placed[1]!, ...placed.slice(2)))]
}

const BOLT = [
  8472, 0, 12860, 6080, 11050, 6797, 16577, 12007, 14767, 12877, 21600, 21600, 10012, 14915, 12222, 13987, 5022, 9705,
  7602, 8382, 0, 3890,
]

type CloudArc = readonly [wR: number, hR: number, start: number, sweep: number]
/** The bumps of a cloud in a grid of 43,200, angles in 60,000ths of a degree. */
const BUMPS: readonly CloudArc[] = [
  [6753, 9190, -11429249, 7426832],
  [5333, 7267, -8646143, 5396714],
  [4365, 5945, -8748475, 5983381],
  [4857, 6595, -7859164, 7034504],
  [5333, 7273, -4722533, 6541615],
  [6775, 9220, -2776035, 7816140],
  [5785, 7867, 37501, 6842000],
  [6752, 9215, 1347096, 6910353],
  [7720, 10543, 3974558, 4542661],
  [4360, 5918, -16496525, 8804134],
  [4345, 5945, -14809710, 9151131],
]
/** Short lines where the bumps meet. */
const FOLDS: readonly (readonly [x: number, y: number, ...CloudArc])[] = [
  [4693, 26177, 4345, 5945, 5204520, 1585770],
  [6928, 34899, 4360, 5918, 4416628, 686848],
  [16478, 39090, 6752, 9215, 8257449, 844866],
  [28827, 34751, 6752, 9215, 387196, 959901],
  [34129, 22954, 5785, 7867, -4217541, 4255042],
  [41798, 15354, 5333, 7273, 1819082, 1665090],
  [38324, 5426, 4857, 6595, -824660, 891534],
  [29078, 3952, 4857, 6595, -8950887, 1091722],
  [22141, 4720, 4365, 5945, -9809656, 1061181],
  [14000, 5192, 6753, 9190, -4002417, 739161],
  [4127, 15789, 6753, 9190, 9459261, 711490],
]

/** Both lists of arcs as curves, in shares of the frame: their angles count in the grid's own proportions. */
const CLOUD = ((): ShapeGeometry => {
  const outline: PathCommand[] = [['M', 3900, 14370]]
  let at: readonly [number, number] = [3900, 14370]
  for (const [wR, hR, start, sweep] of BUMPS) {
    const arc = arcFrom(...at, wR, hR, start / 60000, sweep / 60000)
    outline.push(...curvesOf(arc))
    at = arcEnd(arc)
  }
  outline.push(['Z'])
  const folds = FOLDS.flatMap(([x, y, wR, hR, start, sweep]): PathCommand[] => [
    ['M', x, y],
    ...curvesOf(arcFrom(x, y, wR, hR, start / 60000, sweep / 60000)),
  ])
  const share = (cmds: PathCommand[]): PathCommand[] => cmds.map(command => scaled(command, 1 / 43200, 1 / 43200))
  return { paths: [{ cmds: share(outline) }, { cmds: share(folds), fill: false }] }
})()

export function cloud(frame: Frame): Outline {
  const { w, h } = frame
  return { ...freeform(CLOUD, frame), text: [w * 0.1378, h * 0.151, w * 0.791, h * 0.8026] }
}

function sun({ w, h }: Frame): Outline {
  const rays = path()
  // Eight triangles, each with its tip on the frame's ellipse or edge.
  const [near, far, half] = [0.298, 0.0718, 0.25]
  for (let i = 0; i < 8; i++) {
    const angle = i * 45
    const at = (out: number, aside: number): [number, number] => [
      w / 2 + w * (out * cos(angle) - aside * sin(angle)),
      h / 2 + h * (out * sin(angle) + aside * cos(angle)),
    ]
    rays
      .move(...at(0.5, 0))
      .line(...at(near, far), ...at(near, -far))
      .close()
  }
  const core = ellipse(w / 2, h / 2, w * half, h * half)
  const inset = 0.5 - half * DIAGONAL
  return { paths: [whole(rays), whole(core)], text: [w * inset, h * inset, w * (1 - inset), h * (1 - inset)] }
}

/** A circle in the way, with a bar from the upper left to the lower right. */
function noSmoking({ w, h, s }: Frame): Outline {
  const ring = s * 0.1875
  const [wR, hR] = [w / 2 - ring, h / 2 - ring]
  const slope = (Math.atan2(h, w) * 180) / Math.PI
  /** Distance from the centre to the inner ellipse along an angle. */
  const reach = (angle: number): number => (wR * hR) / Math.hypot(hR * cos(angle), wR * sin(angle))
  const half = (Math.atan2(ring / 2, reach(slope)) * 180) / Math.PI
  const drawn = ellipse(w / 2, h / 2, w / 2, h / 2)
  for (const start of [slope - half, slope - half - 180]) {
    const out = reach(start)
    drawn
      .move(w / 2 + out * cos(start), h / 2 + out * sin(start))
      .arc(wR, hR, start, 2 * half - 180)
      .close()
  }
  return { paths: [whole(drawn)], text: inEllipse({ w, h, s }) }
}

function moon({ w, h }: Frame): Outline {
  // The inner edge is a part of a larger ellipse through the tips and the middle of the frame.
  const [wR, hR] = [1.25 * w, 0.625 * h]
  const start = (Math.atan2(-h / 2, -0.75 * w) * 180) / Math.PI
  const drawn = path()
    .move(w, h)
    .arc(w, h / 2, 90, 180)
    .arc(wR, hR, start, -360 - 2 * start)
    .close()
  return { paths: [whole(drawn)], text: [w * 0.146, h * 0.24, w * 0.5, h * 0.76] }
}

/** A regular polygon with a tip at the top that fills its frame, from its angles' places on a circle. */
function regular(sides: number, { w, h }: Frame): number[] {
  const points = Array.from({ length: sides }, (_, i) => (360 * i) / sides - 90)
  const right = Math.max(...points.map(cos))
  const bottom = Math.max(...points.map(sin))
  return points.flatMap(angle => [(w / 2) * (1 + cos(angle) / right), (h * (sin(angle) + 1)) / (bottom + 1)])
}

export const basic = {
  ellipse: round,
  triangle: ({ w, h }: Frame): Outline => ({
    paths: [whole(polygon(w / 2, 0, w, h, 0, h))],
    text: [w / 4, h / 2, (w * 3) / 4, h],
  }),
  rtTriangle: ({ w, h }: Frame): Outline => ({
    paths: [whole(polygon(0, 0, w, h, 0, h))],
    text: [w / 12, (h * 7) / 12, (w * 7) / 12, (h * 11) / 12],
  }),
  parallelogram({ w, h, s }: Frame): Outline {
    const d = s / 4
    const share = (1 + (5 * d) / w) / 12
    return {
      paths: [whole(polygon(d, 0, w, 0, w - d, h, 0, h))],
      text: [share * w, share * h, w - share * w, h - share * h],
    }
  },
  trapezoid({ w, h, s }: Frame): Outline {
    const d = s / 4
    const share = (2 * d) / w / 3
    return { paths: [whole(polygon(d, 0, w - d, 0, w, h, 0, h))], text: [share * w, share * h, w - share * w, h] }
  },
  diamond: ({ w, h }: Frame): Outline => ({
    paths: [whole(polygon(w / 2, 0, w, h / 2, w / 2, h, 0, h / 2))],
    text: [w / 4, h / 4, (w * 3) / 4, (h * 3) / 4],
  }),
  pentagon(frame: Frame): Outline {
    const [x0, y0, ...more] = regular(5, frame)
    const { w, h } = frame
    return { paths: [whole(polygon(x0!, y0!, ...more))], text: [w * 0.191, h * 0.236, w * 0.809, h] }
  },
  hexagon({ w, h, s }: Frame): Outline {
    const d = s / 4
    const inset = (1 + (4 * d) / w) / 12
    return {
      paths: [whole(polygon(0, h / 2, d, 0, w - d, 0, w, h / 2, w - d, h, d, h))],
      text: [w * inset, h * inset, w * (1 - inset), h * (1 - inset)],
    }
  },
  heptagon(frame: Frame): Outline {
    const [x0, y0, ...more] = regular(7, frame)
    const { w, h } = frame
    return { paths: [whole(polygon(x0!, y0!, ...more))], text: [w * 0.1, h * 0.2, w * 0.9, h * 0.8] }
  },
  octagon({ w, h, s }: Frame): Outline {
    const d = s * 0.29289
    return {
      paths: [whole(polygon(d, 0, w - d, 0, w, d, w, h - d, w - d, h, d, h, 0, h - d, 0, d))],
      text: [d / 2, d / 2, w - d / 2, h - d / 2],
    }
  },
  teardrop(frame: Frame): Outline {
    const { w, h } = frame
    const drawn = path()
      .move(0, h / 2)
      .arc(w / 2, h / 2, 180, 90)
      .bend((w * 3) / 4, 0, w, 0)
      .bend(w, h / 4, w, h / 2)
      .arc(w / 2, h / 2, 0, 180)
      .close()
    return { paths: [whole(drawn)], text: inEllipse(frame) }
  },
  frame({ w, h, s }: Frame): Outline {
    const d = s / 8
    const drawn = polygon(0, 0, w, 0, w, h, 0, h)
      .move(d, d)
      .line(d, h - d, w - d, h - d, w - d, d)
      .close()
    return { paths: [whole(drawn)], text: [d, d, w - d, h - d] }
  },
  plus({ w, h, s }: Frame): Outline {
    const d = s / 4
    const drawn = polygon(
      d,
      0,
      w - d,
      0,
      w - d,
      d,
      w,
      d,
      w,
      h - d,
      w - d,
      h - d,
      w - d,
      h,
      d,
      h,
      d,
      h - d,
      0,
      h - d,
      0,
      d,
      d,
      d,
    )
    return { paths: [whole(drawn)], text: w > h ? [0, d, w, h - d] : [d, 0, w - d, h] }
  },
  can({ w, h, s }: Frame): Outline {
    const y = s / 8
    const body = path()
      .move(0, y)
      .arc(w / 2, y, 180, -180)
      .line(w, h - y)
      .arc(w / 2, y, 0, 180)
      .close()
    const outline = path()
      .move(w, y)
      .arc(w / 2, y, 0, 360)
      .line(w, h - y)
      .arc(w / 2, y, 0, 180)
      .line(0, y)
    return { paths: [area(body), area(ellipse(w / 2, y, w / 2, y), 0.4), edge(outline)], text: [0, 2 * y, w, h - y] }
  },
  cube({ w, h, s }: Frame): Outline {
    const d = s / 4
    const lines = polygon(0, d, d, 0, w, 0, w, h - d, w - d, h, 0, h)
      .move(0, d)
      .line(w - d, d, w, 0)
      .move(w - d, d)
      .line(w - d, h)
    return {
      paths: [
        area(polygon(0, d, w - d, d, w - d, h, 0, h)),
        area(polygon(w - d, d, w, 0, w, h - d, w - d, h), -0.2),
        area(polygon(0, d, d, 0, w, 0, w - d, d), 0.2),
        edge(lines),
      ],
      text: [0, d, w - d, h],
    }
  },
  bevel({ w, h, s }: Frame): Outline {
    const d = s / 8
    const [r, b] = [w - d, h - d]
    const lines = polygon(0, 0, w, 0, w, h, 0, h).move(d, d).line(r, d, r, b, d, b).close()
    for (const [x, y, toX, toY] of [
      [0, 0, d, d],
      [0, h, d, b],
      [w, 0, r, d],
      [w, h, r, b],
    ] as const)
      lines.move(x, y).line(toX, toY)
    return {
      paths: [
        area(polygon(d, d, r, d, r, b, d, b)),
        area(polygon(0, 0, w, 0, r, d, d, d), 0.2),
        area(polygon(0, h, d, b, r, b, w, h), -0.2),
        area(polygon(0, 0, d, d, d, b, 0, h), 0.4),
        area(polygon(w, 0, w, h, r, b, r, d), -0.4),
        edge(lines),
      ],
      text: [d, d, r, b],
    }
  },
  donut(frame: Frame): Outline {
    const { w, h, s } = frame
    const d = s / 4
    const drawn = ellipse(w / 2, h / 2, w / 2, h / 2)
      .move(d, h / 2)
      .arc(w / 2 - d, h / 2 - d, 180, -360)
      .close()
    return { paths: [whole(drawn)], text: inEllipse(frame) }
  },
  noSmoking,
  foldedCorner({ w, h, s }: Frame): Outline {
    const d = s * 0.16667
    const [x, y] = [w - d, h - d]
    const fold = [x, h, x + d / 5, y + d / 5, w, y] as const
    const lines = path()
      .move(...([fold[0], fold[1]] as const))
      .line(...fold.slice(2), x, h, 0, h, 0, 0, w, 0, w, y)
    return {
      paths: [area(polygon(0, 0, w, 0, w, y, x, h, 0, h)), area(polygon(...fold), -0.2), edge(lines)],
      text: [0, 0, w, y],
    }
  },
  smileyFace(frame: Frame): Outline {
    const { w, h } = frame
    const [wR, hR] = [w * 0.0521, h * 0.0521]
    const eyes = ellipse(w * 0.34, h * 0.35, wR, hR)
      .move(w * 0.6081, h * 0.35)
      .arc(wR, hR, 180, 360)
      .close()
    const mouth = path()
      .move(w * 0.23, h * 0.718)
      .bend(w / 2, h * 0.904, w * 0.77, h * 0.718)
    const face = ellipse(w / 2, h / 2, w / 2, h / 2)
    return { paths: [whole(face), { ...whole(eyes), tone: -0.2 }, edge(mouth)], text: inEllipse(frame) }
  },
  heart({ w, h }: Frame): Outline {
    const drawn = path()
      .move(w / 2, h / 4)
      .curve((w * 17) / 24, -h / 3, (w * 73) / 48, h / 4, w / 2, h)
      .curve((w * -25) / 48, h / 4, (w * 7) / 24, -h / 3, w / 2, h / 4)
      .close()
    return { paths: [whole(drawn)], text: [w / 6, h / 4, (w * 5) / 6, (h * 2) / 3] }
  },
  lightningBolt(frame: Frame): Outline {
    const { w, h } = frame
    return { paths: onGrid(BOLT, 21600, frame), text: [w * 0.405, h * 0.344, w * 0.644, h * 0.661] }
  },
  sun,
  moon,
  cloud,
}
