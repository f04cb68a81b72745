// Block arrows, and the signs of arithmetic.
import { cos, ellipse, type Frame, type Outline, path, polygon, sin, whole } from './outline.ts'

/** Swaps both axes of an outline drawn for a frame lying on its side. */
function turned(draw: (frame: Frame) => Outline, { w, h, s }: Frame): Outline {
  const { paths, text } = draw({ w: h, h: w, s })
  for (const { cmds } of paths) {
    for (const command of cmds) {
      if (command[0] === 'M' || command[0] === 'L') [command[1], command[2]] = [command[2], command[1]]
    }
  }
  return { paths, text: [text[1], text[0], text[3], text[2]] }
}

function rightArrow({ w, h, s }: Frame): Outline {
  const x = w - s / 2
  return {
    paths: [whole(polygon(0, h / 4, x, h / 4, x, 0, w, h / 2, x, h, x, (h * 3) / 4, 0, (h * 3) / 4))],
    text: [0, h / 4, x + s / 4, (h * 3) / 4],
  }
}
function leftArrow({ w, h, s }: Frame): Outline {
  const x = s / 2
  return {
    paths: [whole(polygon(w, h / 4, x, h / 4, x, 0, 0, h / 2, x, h, x, (h * 3) / 4, w, (h * 3) / 4))],
    text: [x / 2, h / 4, w, (h * 3) / 4],
  }
}
function leftRightArrow({ w, h, s }: Frame): Outline {
  const x = s / 2
  const [top, bottom] = [h / 4, (h * 3) / 4]
  const right = [w - x, top, w - x, 0, w, h / 2, w - x, h, w - x, bottom]
  return {
    paths: [whole(polygon(0, h / 2, x, 0, x, top, ...right, x, bottom, x, h))],
    text: [x / 2, top, w - x / 2, bottom],
  }
}

function quadArrow({ w, h, s }: Frame): Outline {
  const head = s * 0.225
  const shaft = s * 0.1125
  const [x, y] = [w / 2, h / 2]
  /** One arm of four: its corners from the inside out and back, given by how far they go along and aside. */
  const arm = (dx: number, dy: number, length: number): number[] =>
    [
      [shaft, -shaft],
      [length - head, -shaft],
      [length - head, -head],
      [length, 0],
      [length - head, head],
      [length - head, shaft],
    ].flatMap(([along, aside]) => [x + dx * along! - dy * aside!, y + dy * along! + dx * aside!])
  const [x0, y0, ...more] = [...arm(1, 0, x), ...arm(0, 1, y), ...arm(-1, 0, x), ...arm(0, -1, y)]
  return { paths: [whole(polygon(x0!, y0!, ...more))], text: [head / 2, y - shaft, w - head / 2, y + shaft] }
}

function bentArrow({ w, h, s }: Frame): Outline {
  const quarter = s / 4
  const half = quarter / 2
  const round = Math.min(s * 0.4375, w - quarter, h - half)
  const inner = Math.max(round - quarter, 0)
  const drawn = path()
    .move(0, h)
    .line(0, half + round)
    .arc(round, round, 180, 90)
    .line(w - quarter, half, w - quarter, 0, w, quarter, w - quarter, 2 * quarter)
    .line(w - quarter, half + quarter, quarter + inner, half + quarter)
  if (inner > 0) drawn.arc(inner, inner, 270, -90)
  return { paths: [whole(drawn.line(quarter, h).close())], text: [0, 0, w, h] }
}

function uturnArrow({ w, h, s }: Frame): Outline {
  const quarter = s / 4
  const half = quarter / 2
  const tip = Math.max(h * 0.75, 2 * quarter)
  const shoulder = tip - quarter
  const right = w - half
  const round = Math.min(s * 0.4375, right / 2, shoulder)
  const inner = Math.max(round - quarter, 0)
  const drawn = path()
    .move(0, h)
    .line(0, round)
    .arc(round, round, 180, 90)
    .line(right - round, 0)
    .arc(round, round, 270, 90)
    .line(right, shoulder, w, shoulder, w - quarter, tip, w - 2 * quarter, shoulder, right - quarter, shoulder)
    .line(right - quarter, quarter + inner)
  if (inner > 0) drawn.arc(inner, inner, 0, -90)
  drawn.line(quarter + inner, quarter)
  if (inner > 0) drawn.arc(inner, inner, 270, -90)
  return { paths: [whole(drawn.line(quarter, h).close())], text: [0, 0, w, h] }
}

export const arrows = {
  rightArrow,
  leftArrow,
  upArrow: (frame: Frame): Outline => turned(leftArrow, frame),
  downArrow: (frame: Frame): Outline => turned(rightArrow, frame),
  leftRightArrow,
  upDownArrow: (frame: Frame): Outline => turned(leftRightArrow, frame),
  quadArrow,
  bentArrow,
  uturnArrow,
  homePlate({ w, h, s }: Frame): Outline {
    const x = w - s / 2
    return { paths: [whole(polygon(0, 0, x, 0, w, h / 2, x, h, 0, h))], text: [0, 0, (x + w) / 2, h] }
  },
  chevron({ w, h, s }: Frame): Outline {
    const d = s / 2
    const isLong = w > 2 * d
    return {
      paths: [whole(polygon(0, 0, w - d, 0, w, h / 2, w - d, h, 0, h, d, h / 2))],
      text: [isLong ? d : 0, 0, isLong ? w - d : w, h],
    }
  },
}

// ---- signs ----

/** How far the bars of signs reach from the middle, and how thick they are, as shares of the frame. */
const REACH = 0.36745
const THICK = 0.2352

const bar = (w: number, y: number, bottom: number): number[] => {
  const [left, right] = [w * (0.5 - REACH), w * (0.5 + REACH)]
  return [left, y, right, y, right, bottom, left, bottom]
}

function mathMultiply({ w, h, s }: Frame): Outline {
  const thick = s * THICK
  const slope = (Math.atan2(h, w) * 180) / Math.PI
  const inset = (Math.hypot(w, h) * (1 - 0.51965)) / 2
  const [dx, dy] = [(sin(slope) * thick) / 2, (cos(slope) * thick) / 2]
  const a = [cos(slope) * inset - dx, sin(slope) * inset + dy] as const
  const b = [cos(slope) * inset + dx, sin(slope) * inset - dy] as const
  const notch = (w / 2 - b[0]) * (h / w) + b[1]
  const side = a[0] + ((h / 2 - a[1]) * w) / h
  const top = [...a, ...b, w / 2, notch, w - b[0], b[1], w - a[0], a[1], w - side, h / 2]
  const bottom = [w - a[0], h - a[1], w - b[0], h - b[1], w / 2, h - notch, b[0], h - b[1], a[0], h - a[1], side, h / 2]
  return {
    paths: [whole(polygon(top[0]!, top[1]!, ...top.slice(2), ...bottom))],
    text: [a[0], b[1], w - a[0], h - b[1]],
  }
}

function mathNotEqual({ w, h }: Frame): Outline {
  const thick = h * THICK
  const gap = h * 0.0588
  const [left, right] = [w * (0.5 - REACH), w * (0.5 + REACH)]
  const rows = [h / 2 - gap - thick, h / 2 - gap, h / 2 + gap, h / 2 + gap + thick] as const
  // The stroke through both bars leans at 110 degrees and is as thick as they are.
  const lean = (h / 2) * Math.tan((20 * Math.PI) / 180)
  const length = Math.hypot(lean, h / 2)
  const width = (length * thick) / (h / 2)
  const start = w / 2 + lean - width / 2
  const at = (y: number): number => start - (lean * y) / (h / 2)
  const [y1, y2, y3, y4] = rows
  const top = start + width - (thick * (h / 2)) / length
  const rise = (thick * lean) / length
  const drawn = polygon(
    ...([left, y1] as const),
    ...[at(y1), y1, top, 0, start + width, rise, at(y1) + width, y1, right, y1, right, y2],
    ...[at(y2) + width, y2, at(y3) + width, y3, right, y3, right, y4, at(y4) + width, y4],
    ...[w - top, h, w - start - width, h - rise, at(y4), y4, left, y4, left, y3, at(y3), y3, at(y2), y2, left, y2],
  )
  return { paths: [whole(drawn)], text: [left, y1, right, y4] }
}

export const signs = {
  mathPlus({ w, h, s }: Frame): Outline {
    const d = (s * THICK) / 2
    const [x, y] = [w / 2, h / 2]
    const [left, right, top, bottom] = [x - w * REACH, x + w * REACH, y - h * REACH, y + h * REACH]
    const upper = [left, y - d, x - d, y - d, x - d, top, x + d, top, x + d, y - d, right, y - d]
    const lower = [right, y + d, x + d, y + d, x + d, bottom, x - d, bottom, x - d, y + d, left, y + d]
    return {
      paths: [whole(polygon(upper[0]!, upper[1]!, ...upper.slice(2), ...lower))],
      text: [left, y - d, right, y + d],
    }
  },
  mathMinus({ w, h }: Frame): Outline {
    const d = (h * THICK) / 2
    const [x0, y0, ...more] = bar(w, h / 2 - d, h / 2 + d)
    return {
      paths: [whole(polygon(x0!, y0!, ...more))],
      text: [w * (0.5 - REACH), h / 2 - d, w * (0.5 + REACH), h / 2 + d],
    }
  },
  mathMultiply,
  mathDivide({ w, h }: Frame): Outline {
    const d = (h * THICK) / 2
    const r = Math.min(h * 0.1176, w * REACH)
    const out = d + h * 0.0588 + r
    const [x0, y0, ...more] = bar(w, h / 2 - d, h / 2 + d)
    return {
      paths: [
        whole(ellipse(w / 2, h / 2 - out, r, r)),
        whole(ellipse(w / 2, h / 2 + out, r, r)),
        whole(polygon(x0!, y0!, ...more)),
      ],
      text: [w * (0.5 - REACH), h / 2 - d, w * (0.5 + REACH), h / 2 + d],
    }
  },
  mathEqual({ w, h }: Frame): Outline {
    const [gap, thick] = [h * 0.0588, h * THICK]
    const bars = [h / 2 - gap - thick, h / 2 + gap].map(y => {
      const [x0, y0, ...more] = bar(w, y, y + thick)
      return whole(polygon(x0!, y0!, ...more))
    })
    return { paths: bars, text: [w * (0.5 - REACH), h / 2 - gap - thick, w * (0.5 + REACH), h / 2 + gap + thick] }
  },
  mathNotEqual,
}
