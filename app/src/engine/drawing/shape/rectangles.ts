// Rectangles with corners that are cut or rounded.
import { CORNER, type Frame, type Outline, path, polygon, whole } from './outline.ts'

/** Share of the shorter side that a corner takes. */
const CUT = 0.16667

export const rect = ({ w, h }: Frame): Outline => ({
  paths: [whole(polygon(0, 0, w, 0, w, h, 0, h))],
  text: [0, 0, w, h],
})

/** A rectangle whose corners have radii of their own, clockwise from the top left. */
function rounded({ w, h }: Frame, a: number, b: number, c: number, d: number): Outline['paths'] {
  const drawn = path()
    .move(a, 0)
    .line(w - b, 0)
  if (b > 0) drawn.arc(b, b, 270, 90)
  drawn.line(w, h - c)
  if (c > 0) drawn.arc(c, c, 0, 90)
  drawn.line(d, h)
  if (d > 0) drawn.arc(d, d, 90, 90)
  drawn.line(0, a)
  if (a > 0) drawn.arc(a, a, 180, 90)
  return [whole(drawn.close())]
}

export const rectangles = {
  rect,
  roundRect(frame: Frame): Outline {
    const { w, h, s } = frame
    const r = s * CUT
    const inset = r * CORNER
    return { paths: rounded(frame, r, r, r, r), text: [inset, inset, w - inset, h - inset] }
  },
  snip1Rect({ w, h, s }: Frame): Outline {
    const d = s * CUT
    return { paths: [whole(polygon(0, 0, w - d, 0, w, d, w, h, 0, h))], text: [0, d / 2, w - d / 2, h] }
  },
  snip2SameRect({ w, h, s }: Frame): Outline {
    const d = s * CUT
    return { paths: [whole(polygon(d, 0, w - d, 0, w, d, w, h, 0, h, 0, d))], text: [d / 2, d / 2, w - d / 2, h] }
  },
  snip2DiagRect({ w, h, s }: Frame): Outline {
    const d = s * CUT
    const inset = d / 2
    const drawn = polygon(0, 0, w - d, 0, w, d, w, h, d, h, 0, h - d)
    return { paths: [whole(drawn)], text: [inset, inset, w - inset, h - inset] }
  },
  snipRoundRect({ w, h, s }: Frame): Outline {
    const d = s * CUT
    const drawn = path()
      .move(d, 0)
      .line(w - d, 0, w, d, w, h, 0, h, 0, d)
      .arc(d, d, 180, 90)
      .close()
    return { paths: [whole(drawn)], text: [d * CORNER, d * CORNER, w - d / 2, h] }
  },
  round1Rect(frame: Frame): Outline {
    const { w, h, s } = frame
    const r = s * CUT
    return { paths: rounded(frame, 0, r, 0, 0), text: [0, 0, w - r * CORNER, h] }
  },
  round2SameRect(frame: Frame): Outline {
    const { w, h, s } = frame
    const r = s * CUT
    return { paths: rounded(frame, r, r, 0, 0), text: [r * CORNER, r * CORNER, w - r * CORNER, h] }
  },
  round2DiagRect(frame: Frame): Outline {
    const { w, h, s } = frame
    const r = s * CUT
    const inset = r * CORNER
    return { paths: rounded(frame, r, 0, r, 0), text: [inset, inset, w - inset, h - inset] }
  },
}
