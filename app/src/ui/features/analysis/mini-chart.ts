// The small charts of Analyze Data's cards: pictures that show the figures behind a sentence at a glance, with what
// the sentence names in the accent colour.
import { type CardChart, formatShown, pct } from '../../../engine/analysis/insights/index.ts'
import { esc } from '../../widgets/elements.ts'

const ACCENT = 'var(--accent)'
const PLAIN = '#5b6170'
const PALETTE = [ACCENT, '#4f8cc9', '#7fb069', '#c9a14f', '#a46fc9', '#4fb3b0']
/** Of a chart, in pixels. */
const WIDTH = 268
const TINY = 1e-12
const MOST_BARS = 6
const MOST_SLICES = 4

const short = (text: string, most: number): string => esc(text.length > most ? `${text.slice(0, most - 1)}…` : text)
const at = (n: number): string => n.toFixed(1)
const colour = (place: number): string => PALETTE[place % PALETTE.length]!

/** The largest magnitude, never 0. */
const scaleOf = (values: readonly number[]): number =>
  values.reduce((most, value) => Math.max(most, Math.abs(value)), TINY)

interface Drawing {
  h: number
  marks: string
}

type Painter = (chart: CardChart) => Drawing

const textAt = (x: number, y: number, content: string, kind = 'label', anchor = 'start'): string =>
  `<text class="${kind}" x="${at(x)}" y="${at(y)}" text-anchor="${anchor}">${content}</text>`

const tip = (text: string): string => `<title>${esc(text)}</title>`

const bars: Painter = ({ labels, values, highlight = [], fmt }) => {
  const shown = values.slice(0, MOST_BARS)
  const [scale, x0] = [scaleOf(shown), 84]
  const texts = shown.map(value => formatShown(value, fmt))
  // Millions with cents need more room beside their bars.
  const beside = Math.max(58, ...texts.map(text => 10 + 5.2 * text.length))
  const room = Math.max(30, WIDTH - x0 - beside)
  const marks = shown.map((value, k) => {
    const y = 2 + 18 * k
    const length = Math.max(1, (Math.abs(value) / scale) * room)
    const fill = highlight.includes(k) ? ACCENT : PLAIN
    return (
      textAt(x0 - 6, y + 12, short(labels[k]!, 13), 'label', 'end') +
      `<rect x="${x0}" y="${at(y + 3)}" width="${at(length)}" height="12" rx="2" fill="${fill}">${tip(`${labels[k]}: ${texts[k]}`)}</rect>` +
      textAt(x0 + length + 5, y + 12, esc(texts[k]!), 'value')
    )
  })
  return { h: 18 * shown.length + 4, marks: marks.join('') }
}

const columns: Painter = ({ labels, values, highlight = [], fmt }) => {
  const [h, scale] = [92, scaleOf(values)]
  const slot = Math.max(1, (WIDTH - 8) / values.length)
  const marks = values.map((value, k) => {
    const high = Math.max(1, (Math.abs(value) / scale) * (h - 18))
    const fill = highlight.includes(k) ? ACCENT : PLAIN
    return `<rect x="${at(4 + k * slot + 0.12 * slot)}" y="${at(h - 4 - high)}" width="${at(0.76 * slot)}" height="${at(high)}" fill="${fill}">${tip(`${labels[k]}: ${formatShown(value, fmt)}`)}</rect>`
  })
  return { h, marks: marks.join('') }
}

const line: Painter = ({ labels, values, highlight = [], fmt }) => {
  const h = 96
  let [least, most] = [0, -Infinity]
  for (const value of values) [least, most] = [Math.min(least, value), Math.max(most, value)]
  const span = most - least || 1
  const points = values.map((value, k) => {
    const x = values.length === 1 ? 10 : 10 + (k * (WIDTH - 20)) / (values.length - 1)
    return [x, 8 + (1 - (value - least) / span) * (h - 30)] as const
  })
  const path = points.map(([x, y]) => `${at(x)},${at(y)}`).join(' ')
  const dots = points.map(([x, y], k) => {
    const isNamed = highlight.includes(k)
    return `<circle cx="${at(x)}" cy="${at(y)}" r="${isNamed ? 4 : 2.2}" fill="${isNamed ? ACCENT : 'var(--surface)'}" stroke="${ACCENT}" stroke-width="1.5">${tip(`${labels[k]}: ${formatShown(values[k]!, fmt)}`)}</circle>`
  })
  const ends = values.length > 1 ? textAt(WIDTH - 10, h - 4, short(labels.at(-1)!, 10), 'label', 'end') : ''
  return {
    h,
    marks: `<polyline points="${path}" fill="none" stroke="${ACCENT}" stroke-width="2" stroke-linejoin="round"/>${dots.join('')}${textAt(10, h - 4, short(labels[0] ?? '', 10))}${ends}`,
  }
}

/** A point of the ring. */
const around = (radius: number, turn: number): string => {
  const angle = 2 * Math.PI * turn - Math.PI / 2
  return `${(48 + radius * Math.cos(angle)).toFixed(2)} ${(48 + radius * Math.sin(angle)).toFixed(2)}`
}

const ring: Painter = ({ labels, values }) => {
  const parts = values.map(value => Math.max(0, value))
  const sumOf = (numbers: readonly number[]): number => numbers.reduce((sum, n) => sum + n, 0)
  const total = sumOf(parts) || 1
  const slices = parts.slice(0, MOST_SLICES).map((value, k) => ({ label: labels[k]!, value }))
  const rest = sumOf(parts.slice(MOST_SLICES))
  if (rest > 0) slices.push({ label: 'Other', value: rest })
  let from = 0
  const marks = slices.map(({ label, value }, k) => {
    const share = value / total
    const to = from + share
    const [fill, large] = [colour(k), share > 0.5 ? 1 : 0]
    const slice =
      share > 0.999
        ? `<circle cx="48" cy="48" r="31" fill="none" stroke="${fill}" stroke-width="18"/>`
        : `<path fill="${fill}" d="M${around(40, from)}A40 40 0 ${large} 1 ${around(40, to)}L${around(22, to)}A22 22 0 ${large} 0 ${around(22, from)}Z"/>`
    from = to
    const y = 10 + 16 * k
    return `${slice}<rect x="104" y="${y}" width="9" height="9" rx="2" fill="${fill}"/>${textAt(118, y + 8, `${short(label, 16)} ${share > 0 && share < 0.005 ? pct(share) : `${Math.round(share * 100)}%`}`)}`
  })
  return { h: 96, marks: marks.join('') }
}

const scatter: Painter = ({ points = [] }) => {
  const h = 104
  const rangeOf = (numbers: readonly number[]): [least: number, span: number] => {
    const least = Math.min(...numbers)
    return [least, Math.max(...numbers) - least || 1]
  }
  const [[x0, xs], [y0, ys]] = [rangeOf(points.map(([x]) => x)), rangeOf(points.map(([, y]) => y))]
  const dots = points.map(([x, y]) => {
    const [left, top] = [12 + ((x - x0) / xs) * (WIDTH - 24), h - 10 - ((y - y0) / ys) * (h - 20)]
    return `<circle cx="${at(left)}" cy="${at(top)}" r="2.6" fill="${ACCENT}" opacity="0.75"/>`
  })
  return { h, marks: `<path d="M10 4V${h - 8}H${WIDTH - 6}" fill="none" stroke="var(--line)"/>${dots.join('')}` }
}

const stacked: Painter = ({ labels, series = [], fmt }) => {
  const h = 100
  const high = (k: number): number => series.reduce((sum, { values }) => sum + Math.max(0, values[k]!), 0)
  const scale = scaleOf(labels.map((_, k) => high(k)))
  const slot = (WIDTH - 8) / labels.length
  const marks = labels.map((label, k) => {
    const x = 4 + k * slot
    let y = h - 16
    const blocks = series.map(({ name, values }, j) => {
      const block = (Math.max(0, values[k]!) / scale) * (h - 24)
      y -= block
      return `<rect x="${at(x + 0.15 * slot)}" y="${at(y)}" width="${at(0.7 * slot)}" height="${at(block)}" fill="${colour(j)}">${tip(`${label}, ${name}: ${formatShown(values[k]!, fmt)}`)}</rect>`
    })
    return (
      blocks.join('') + textAt(x + slot / 2, h - 4, short(label, Math.max(3, Math.floor(slot / 6))), 'label', 'middle')
    )
  })
  return { h, marks: marks.join('') }
}

const PAINTERS: { readonly [type in CardChart['type']]: Painter } = {
  bar: bars,
  column: columns,
  line,
  pie: ring,
  scatter,
  stacked,
}

/** What a chart shows, for who can't see it. */
function figuresIn({ labels, values, series = [], points, fmt }: CardChart): string {
  if (points) return `${points.length} points`
  const shown = series.length > 0 ? series : [{ name: '', values }]
  return shown
    .map(
      own => `${own.name} ${labels.map((label, i) => `${label}: ${formatShown(own.values[i] ?? 0, fmt)}`).join(', ')}`,
    )
    .join('; ')
    .trim()
}

/** The picture of a card's chart, as markup. */
export function miniChart(chart: CardChart): string {
  const { h, marks } = PAINTERS[chart.type](chart)
  return `<svg class="az-chart" width="${WIDTH}" height="${h}" viewBox="0 0 ${WIDTH} ${h}" role="img" aria-label="${esc(figuresIn(chart))}">${marks}</svg>`
}
