// Diagrams that are one figure: circles around a middle, overlapping circles, a square, a pyramid, a balance.
import { whiteOn } from '../../../styles/readable.ts'
import { type Corner, circle } from '../paths.ts'
import { fitText } from './fit-text.ts'
import type { PaintLayout } from './lists.ts'
import { CONNECTOR } from './painter.ts'

/** The angle of an entry on a ring: the first at the top, going clockwise. */
const angleOf = (i: number, count: number): number => -Math.PI / 2 + (i * 2 * Math.PI) / count
const toward = (x: number, y: number, angle: number, distance: number): Corner => [
  x + distance * Math.cos(angle),
  y + distance * Math.sin(angle),
]
const around = ([x, y]: Corner, r: number): { x: number; y: number; w: number; h: number } => ({
  x: x - r,
  y: y - r,
  w: 2 * r,
  h: 2 * r,
})

export const cycle: PaintLayout = (painter, w, h) => {
  const { top, target } = painter
  const n = Math.max(1, top.length)
  const size = Math.min(w, h)
  const [x, y, ring] = [w / 2, h / 2, 0.33 * size]
  const r = n > 1 ? Math.min(0.16 * size, 0.75 * ring * Math.sin(Math.PI / n)) : 0.16 * size
  const edge = 2 * Math.asin(r / (2 * ring))
  if (n > 1) {
    top.forEach((_, i) => {
      const start = angleOf(i, n) + edge
      const end = angleOf(i + 1, n) - edge - 8 / ring
      const tip = toward(x, y, end, ring)
      const ahead = end + Math.PI / 2
      if (end > start) {
        target.strokeStyle = CONNECTOR
        target.lineWidth = 3
        target.beginPath()
        target.arc(x, y, ring, start, end)
        target.stroke()
      }
      const corner = (turn: number, distance: number): Corner => toward(...tip, ahead + turn, distance)
      painter.solid([corner(0, 7), corner(2.3, 6), corner(-2.3, 6)], CONNECTOR)
    })
  }
  top.forEach(({ text }, i) => {
    painter.box(around(toward(x, y, angleOf(i, n), ring), r), i, text, 'ellipse')
  })
}

export const radial: PaintLayout = (painter, w, h) => {
  const [center, ...others] = painter.top
  const size = Math.min(w, h)
  const [x, y, ring, inner] = [w / 2, h / 2, 0.34 * size, 1.1 * 0.16 * size]
  const n = others.length
  const r = n > 1 ? Math.min(0.13 * size, 0.9 * ring * Math.sin(Math.PI / n)) : 0.13 * size
  others.forEach((_, i) => {
    const angle = angleOf(i, n)
    painter.line([toward(x, y, angle, inner), toward(x, y, angle, ring - r)], CONNECTOR, 3)
  })
  painter.box(around([x, y], inner), 0, center?.text ?? '', 'ellipse')
  others.forEach(({ text }, i) => {
    painter.box(around(toward(x, y, angleOf(i, n), ring), r), i + 1, text, 'ellipse')
  })
}

const VENN_BLUES = ['#4472c4', '#5b9bd5', '#2f5597', '#8faadc']

/** Overlapping circles; `isColorful` gives them the colours of the theme. */
export const venn =
  (isColorful: boolean): PaintLayout =>
  (painter, w, h) => {
    const { target } = painter
    const circles = painter.top.slice(0, 4)
    const n = circles.length
    const r = Math.min(w, h) * (n <= 2 ? 0.32 : 0.28)
    const away = n === 1 ? 0 : 0.62 * r
    circles.forEach(({ text }, i) => {
      const angle = n === 2 ? Math.PI * (1 - i) : angleOf(i, n)
      const [x, y] = toward(w / 2, h / 2, angle, away)
      target.save()
      target.globalAlpha = 0.6
      target.fillStyle = isColorful ? painter.color(i) : VENN_BLUES[i]!
      circle(target, x, y, r)
      target.fill()
      target.restore()
      const [tx, ty] = toward(x, y, angle, n === 1 ? 0 : 0.25 * r)
      const box = { x: tx - 0.6 * r, y: ty - 0.35 * r, w: 1.2 * r, h: 0.7 * r }
      // The circles are so light that white can't be read on them.
      painter.write({ text, box, color: '#1f2a3c', maxSize: 18, bold: true })
    })
  }

export const matrix: PaintLayout = (painter, w, h) => {
  const half = (Math.min(w, h) - 16) / 2
  for (let i = 0; i < 4; i++) {
    const x = w / 2 - half + (i % 2) * half + 3
    const y = h / 2 - half + Math.floor(i / 2) * half + 3
    painter.box({ x, y, w: half - 6, h: half - 6 }, i, painter.top[i]?.text ?? '', 'round')
  }
}

export const pyramid: PaintLayout = (painter, w, h) => {
  const { top } = painter
  const height = (h - 16) / Math.max(1, top.length)
  top.forEach(({ text }, i) => {
    const [over, under] = [i, i + 1].map(part => ((w - 16) * part) / top.length) as [number, number]
    const y = 8 + i * height
    const band: Corner[] = [
      [w / 2 - over / 2, y],
      [w / 2 + over / 2, y],
      [w / 2 + under / 2, y + height],
      [w / 2 - under / 2, y + height],
    ]
    painter.solid(band, painter.color(i), 2)
    const isTip = i === 0
    const [width, room] = [under * (isTip ? 0.54 : 0.7), height * (isTip ? 0.56 : 1)]
    const box = { x: w / 2 - width / 2, y: y + height - room, w: width, h: room }
    // Each band has more room than the one above it, and larger words.
    painter.later(() => fitText(painter.target, { text, box, color: whiteOn(painter.color(i)) }))
  })
}

export const balance: PaintLayout = (painter, w, h) => {
  const gray = '#8a97ad'
  const [x, y] = [w / 2, 0.55 * h]
  const fulcrum: Corner[] = [
    [x, y],
    [x - 18, 0.85 * h],
    [x + 18, 0.85 * h],
  ]
  painter.solid(fulcrum, gray)
  const { target } = painter
  target.save()
  target.translate(x, y)
  target.rotate(-0.12)
  target.fillStyle = gray
  target.fillRect(-0.4 * w, -4, 0.8 * w, 8)
  target.restore()
  const [first, second] = painter.top
  painter.box({ x: 0.08 * w, y: 0.18 * h, w: 0.34 * w, h: 0.28 * h }, 0, first?.text ?? '', 'round')
  painter.box({ x: 0.58 * w, y: 0.08 * h, w: 0.34 * w, h: 0.28 * h }, 1, second?.text ?? '', 'round')
}
