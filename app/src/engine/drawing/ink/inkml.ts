// Handwriting as other programs exchange it: InkML, a published format. Written strokes lie in the pixels of
// their object. Read ones may come in any unit, with pressure or without, and as differences from point to point.
import { kid, kids, parse, tag, textOf, type XmlNode } from '../../core/xml.ts'
import type { InkObject, InkStroke } from '../records.ts'
import { boundsOf } from './strokes.ts'

const PX_PER_CM = 96 / 2.54
/** Units of written points in a centimetre. */
const RESOLUTION = 1000
/** The largest pressure written. */
const PRESSURE = 32767
const NAMESPACE = 'http://www.w3.org/2003/InkML'

// ---- writing ----

const property = (name: string, value: string | number, units?: string): string =>
  tag('inkml:brushProperty', { name, value, units })

/** Strokes with one brush share its description. */
const brushOf = ({ tool, color, width }: InkStroke): string => {
  const size = (width / PX_PER_CM).toFixed(4)
  const marks = {
    pen: '',
    pencil: property('inkEffects', 'pencil'),
    highlighter: property('tip', 'rectangle') + property('rasterOp', 'maskPen'),
  }
  const thickness = property('width', size, 'cm') + property('height', size, 'cm')
  return thickness + property('color', color.toUpperCase()) + (marks[tool] ?? '')
}

/** The InkML document of an ink object's strokes, at the size that it has on the sheet. */
export function inkToInkml(ink: Pick<InkObject, 'strokes' | 'iw' | 'ih' | 'w' | 'h'>): string {
  const across = ink.iw > 0 ? ink.w / ink.iw : 1
  const down = ink.ih > 0 ? ink.h / ink.ih : 1
  const unit = RESOLUTION / PX_PER_CM
  const brushes = [...new Set(ink.strokes.map(brushOf))]
  const traces = ink.strokes.map(stroke => {
    const points: string[] = []
    for (let i = 0; i + 1 < stroke.points.length; i += 2) {
      const x = Math.round(stroke.points[i]! * across * unit)
      const y = Math.round(stroke.points[i + 1]! * down * unit)
      points.push(`${x} ${y} ${Math.round((stroke.pressures?.[i / 2] ?? 0.5) * PRESSURE)}`)
    }
    return tag(
      'inkml:trace',
      { contextRef: '#ctx0', brushRef: `#br${brushes.indexOf(brushOf(stroke))}` },
      points.join(', '),
    )
  })
  const channel = (name: string, attributes: Parameters<typeof tag>[1]): string =>
    tag('inkml:channel', { name, type: 'integer', ...attributes })
  const resolution = (name: string): string =>
    tag('inkml:channelProperty', { channel: name, name: 'resolution', value: RESOLUTION, units: '1/cm' })
  const source = tag(
    'inkml:inkSource',
    { 'xml:id': 'inkSrc0' },
    tag(
      'inkml:traceFormat',
      {},
      channel('X', { units: 'cm' }) + channel('Y', { units: 'cm' }) + channel('F', { max: PRESSURE, units: 'dev' }),
    ) + tag('inkml:channelProperties', {}, resolution('X') + resolution('Y')),
  )
  const definitions = tag(
    'inkml:definitions',
    {},
    tag('inkml:context', { 'xml:id': 'ctx0' }, source) +
      brushes.map((brush, i) => tag('inkml:brush', { 'xml:id': `br${i}` }, brush)).join(''),
  )
  return tag('inkml:ink', { 'xmlns:inkml': NAMESPACE }, definitions + traces.join(''))
}

// ---- reading ----

/** Every element of a name, at any depth. */
function all(node: XmlNode, name: string, found: XmlNode[] = []): XmlNode[] {
  for (const child of node.children) {
    if (child.name === name) found.push(child)
    all(child, name, found)
  }
  return found
}

/** Pixels that one unit of a channel is wide. */
function pixelsPer(root: XmlNode, channel: string): number {
  const property = all(root, 'channelProperty').find(
    ({ attrs }) => attrs.get('channel') === channel && attrs.get('name') === 'resolution',
  )
  const perUnit = Number(property?.attrs.get('value'))
  const unit = /^1\/(cm|mm|in|pt|m)$/.exec(property?.attrs.get('units') ?? '')?.[1]
  const sizes = { m: 100 * PX_PER_CM, cm: PX_PER_CM, mm: PX_PER_CM / 10, in: 96, pt: 96 / 72 }
  if (!unit || !(perUnit > 0)) return PX_PER_CM / RESOLUTION
  return sizes[unit as keyof typeof sizes] / perUnit
}

/**
 * The numbers of a trace, point by point. A value after ' is how far the channel moved since the last point, one
 * after " how much that changed; a sign holds until another one comes.
 */
function pointsOf(text: string, channels: number): number[][] {
  const points: number[][] = []
  const order = new Array<number>(channels).fill(0)
  const last = new Array<number>(channels).fill(0)
  const speed = new Array<number>(channels).fill(0)
  for (const point of text.split(',')) {
    const values = point.match(/[!'"]?\s*(?:-?#[0-9a-f]+|-?\d*\.?\d+(?:e[-+]?\d+)?|[*?TF])/gi) ?? []
    if (values.length === 0) continue
    for (let i = 0; i < Math.min(channels, values.length); i++) {
      const written = values[i]!
      const sign = written[0]!
      if ('!\'"'.includes(sign)) order[i] = '!\'"'.indexOf(sign)
      const digits = written.replace(/^[!'"]\s*/, '')
      if (/^[*?TF]$/i.test(digits)) {
        if (digits === '*' && order[i]! > 0) last[i]! += speed[i]!
        continue
      }
      const value = digits.includes('#') ? Number.parseInt(digits.replace('#', ''), 16) : Number(digits)
      const before = last[i]!
      if (order[i] === 0) last[i] = value
      else if (order[i] === 1) last[i] = before + value
      else last[i] = before + speed[i]! + value
      speed[i] = points.length > 0 ? last[i]! - before : 0
    }
    points.push([...last])
  }
  return points
}

type Brush = Pick<InkStroke, 'tool' | 'color' | 'width'>

function brushFrom(node: XmlNode | undefined): Brush {
  const value = (name: string): XmlNode | undefined =>
    kids(node, 'brushProperty').find(property => property.attrs.get('name') === name)
  const width = value('width')
  const size = Number(width?.attrs.get('value'))
  const units = { cm: PX_PER_CM, mm: PX_PER_CM / 10, in: 96, pt: 96 / 72, himetric: PX_PER_CM / 1000 }
  const factor = units[(width?.attrs.get('units') ?? 'cm') as keyof typeof units] ?? PX_PER_CM
  const color = /^#[0-9a-f]{6}$/i.exec(value('color')?.attrs.get('value') ?? '')?.[0].toLowerCase() ?? '#000000'
  const isMarker = value('rasterOp')?.attrs.get('value') === 'maskPen'
  const isPencil = value('inkEffects')?.attrs.get('value') === 'pencil'
  const tool = isMarker ? 'highlighter' : isPencil ? 'pencil' : 'pen'
  return { tool, color, width: size > 0 ? Math.round(size * factor * 100) / 100 : 2 }
}

/** Moves and shrinks strokes into a box when they don't lie in it. */
function fitInto(strokes: readonly InkStroke[], w: number, h: number): void {
  const bounds = boundsOf(strokes)
  const isInside = bounds.x >= -1 && bounds.y >= -1 && bounds.x + bounds.w <= w + 1 && bounds.y + bounds.h <= h + 1
  if (isInside) return
  const across = bounds.w > 0 ? w / bounds.w : 1
  const down = bounds.h > 0 ? h / bounds.h : 1
  for (const { points } of strokes) {
    for (let i = 0; i + 1 < points.length; i += 2) {
      points[i] = (points[i]! - bounds.x) * across
      points[i + 1] = (points[i + 1]! - bounds.y) * down
    }
  }
}

/** The strokes of an InkML document, in a box of w × h pixels; none when it has no traces. */
export function inkmlToStrokes(text: string, w: number, h: number): InkStroke[] {
  const root = parse(text)
  const names = all(root, 'channel').map(({ attrs }) => attrs.get('name') ?? '')
  const channels = names.length > 0 ? names : ['X', 'Y']
  const [atX, atY, atF] = [channels.indexOf('X'), channels.indexOf('Y'), channels.indexOf('F')]
  if (atX < 0 || atY < 0) return []
  const [perX, perY] = [pixelsPer(root, 'X'), pixelsPer(root, 'Y')]
  const most = Number(all(root, 'channel')[atF]?.attrs.get('max')) || PRESSURE
  const brushes = new Map(all(root, 'brush').map(node => [node.attrs.get('id') ?? '', brushFrom(node)]))
  const usual = brushFrom(kid(root, 'brush'))
  const strokes: InkStroke[] = []
  for (const trace of all(root, 'trace')) {
    const points = pointsOf(textOf(trace), channels.length)
    if (points.length === 0) continue
    const brush = brushes.get((trace.attrs.get('brushRef') ?? '').replace(/^#/, '')) ?? usual
    const stroke: InkStroke = { ...brush, points: points.flatMap(at => [at[atX]! * perX, at[atY]! * perY]) }
    const pressures = atF < 0 ? [] : points.map(at => Math.min(1, Math.max(0, at[atF]! / most)))
    if (pressures.some(pressure => Math.abs(pressure - pressures[0]!) > 0.001)) stroke.pressures = pressures
    strokes.push(stroke)
  }
  if (strokes.length > 0) fitInto(strokes, w, h)
  return strokes
}
