// Shapes of .xls files as the program draws them.
import { viewOf } from '../../../core/bytes.ts'
import type { PathCommand, PictureObject, ShapeGeometry, ShapeObject } from '../../../drawing/records.ts'
import { inCircle } from '../../../drawing/shape/boxes.ts'
import { type ArtShape, numberOf, type Properties } from './art.ts'

/** Presets by their numbers in files. */
const PRESETS: ReadonlyMap<number, string> = new Map(
  Object.entries({
    1: 'rect roundRect ellipse diamond triangle rtTriangle parallelogram trapezoid hexagon octagon plus star5 rightArrow',
    15: 'homePlate cube',
    20: 'line',
    22: 'can donut',
    32: 'line line line line line line line line line',
    54: 'ribbon2',
    55: 'chevron pentagon noSmoking star8',
    61: 'wedgeRectCallout wedgeRoundRectCallout wedgeEllipseCallout wave foldedCorner leftArrow downArrow upArrow',
    69: 'leftRightArrow upDownArrow irregularSeal1',
    73: 'lightningBolt heart',
    76: 'quadArrow',
    84: 'bevel',
    91: 'bentArrow',
    96: 'smileyFace',
    101: 'uturnArrow',
    106: 'cloudCallout',
    109: 'flowChartProcess flowChartDecision flowChartInputOutput flowChartPredefinedProcess',
    114: 'flowChartDocument',
    116: 'flowChartTerminator flowChartPreparation flowChartManualInput',
    120: 'flowChartConnector',
    135: 'flowChartDelay',
    176: 'flowChartAlternateProcess flowChartOffpageConnector',
    183: 'sun moon',
    187: 'star4',
    202: 'rect',
  }).flatMap(([first, names]) => names.split(' ').map((name, i): [number, string] => [Number(first) + i, name])),
)

/** Kinds of object records, where the preset says nothing. */
const LINE = 1
const TEXT_BOX = 6
const BUTTON = 7
const BY_KIND: readonly (string | undefined)[] = [
  undefined,
  'line',
  'rect',
  'ellipse',
  'ellipse',
  undefined,
  'rect',
  'roundRect',
]
const TEXT_PRESET = 202

const ID = {
  rotation: 4,
  cut: [258, 256, 259, 257],
  left: 320,
  top: 321,
  right: 322,
  bottom: 323,
  vertices: 325,
  segments: 326,
  fillColor: 385,
  fillOpacity: 386,
  fillFlags: 447,
  lineColor: 448,
  lineWidth: 459,
  lineDash: 462,
  startArrow: 464,
  endArrow: 465,
  lineFlags: 511,
  shadowFlags: 575,
}

/** A colour: of the palette, of the system (none here), or plain. */
function artColor(value: number, palette: readonly string[]): string | undefined {
  const flags = value >>> 24
  if (flags & 8) {
    const color = palette[value & 0xffff]
    return color && `#${color.toLowerCase()}`
  }
  if (flags & 16) return undefined
  return `#${Uint8Array.of(value, value >> 8, value >> 16).toHex()}`
}

const DASHES: readonly ShapeObject['dash'][] = [
  undefined,
  'dash',
  'dot',
  'dashDot',
  'dashDot',
  'dot',
  'dash',
  'longDash',
  'dashDot',
  'longDash',
  'longDash',
]

const EMU_POINT = 12_700
const USUAL_LINE = 9525
/** A flag, if the shape says something of it. */
const flagOf = (flags: number | undefined, used: number, on: number): boolean | undefined =>
  flags !== undefined && (flags >>> used) & 1 ? ((flags >>> on) & 1) === 1 : undefined

/** Fractions are counted in these. */
const WHOLE = 65_536

/** How a shape is turned; lines are not. */
export function turnOf({ properties, flipH, flipV }: ArtShape): Pick<ShapeObject, 'rot' | 'flipH' | 'flipV'> {
  const rot = inCircle(Math.round((100 * (numberOf(properties, ID.rotation) ?? 0)) / WHOLE) / 100)
  return { ...(rot !== 0 && { rot }), ...(flipH && { flipH }), ...(flipV && { flipV }) }
}

const effectsOf = (properties: Properties): Pick<ShapeObject, 'effects'> =>
  flagOf(numberOf(properties, ID.shadowFlags), 17, 1) ? { effects: { shadow: true } } : {}

/** What a picture has around it, and what its frame doesn't show. */
export function pictureLook(
  { properties }: ArtShape,
  palette: readonly string[],
): Pick<PictureObject, 'crop' | 'line' | 'lineW' | 'effects'> {
  const [left, top, right, bottom] = ID.cut.map(id => Math.max(0, (numberOf(properties, id) ?? 0) / WHOLE)) as [
    number,
    number,
    number,
    number,
  ]
  const isCut = left + top + right + bottom > 0 && left + right < 1 && top + bottom < 1
  const hasLine = flagOf(numberOf(properties, ID.lineFlags), 19, 3)
  const color = artColor(numberOf(properties, ID.lineColor) ?? 0, palette) ?? '#000000'
  const width = (numberOf(properties, ID.lineWidth) ?? USUAL_LINE) / EMU_POINT
  return {
    ...(isCut && { crop: { left, top, right, bottom } }),
    ...(hasLine && { line: color, lineW: width }),
    ...effectsOf(properties),
  }
}

/** What a shape looks like; place, size, names and text come from elsewhere. */
export type ShapeLook = Pick<
  ShapeObject,
  | 'kind'
  | 'shape'
  | 'geom'
  | 'fill'
  | 'fillAlpha'
  | 'effects'
  | 'line'
  | 'lineW'
  | 'dash'
  | 'rot'
  | 'flipH'
  | 'flipV'
  | 'textBox'
  | 'button'
  | 'align'
  | 'valign'
>

/** Reads a shape. `isKnown` is false where a rectangle stands in for it. */
export function shapeFromArt(
  shape: ArtShape,
  kind: number,
  palette: readonly string[],
): { look: ShapeLook; isKnown: boolean } {
  const { preset, properties, flipH, flipV } = shape
  const own = (id: number): number | undefined => numberOf(properties, id)
  const colorAt = (id: number, usual: string): string => {
    const value = own(id)
    return (value !== undefined && artColor(value, palette)) || usual
  }
  const named = PRESETS.get(preset) ?? BY_KIND[kind]
  const geom = freeformOf(properties)
  const isLine = kind === LINE || named === 'line'
  const hasLine = flagOf(own(ID.lineFlags), 19, 3) !== false
  const hasFill = !isLine && flagOf(own(ID.fillFlags), 20, 4) !== false
  const width = own(ID.lineWidth)
  const fillAlpha = (own(ID.fillOpacity) ?? WHOLE) / WHOLE
  const dash = DASHES[own(ID.lineDash) ?? 0]
  const look: ShapeLook = {
    kind: 'shape',
    shape: isLine ? lineShape(own) : (named ?? 'rect'),
    fill: hasFill ? colorAt(ID.fillColor, '#ffffff') : null,
    ...(hasFill && fillAlpha >= 0 && fillAlpha < 1 && { fillAlpha }),
    line: hasLine ? colorAt(ID.lineColor, '#000000') : null,
    lineW: width ? Math.max(0.25, width / EMU_POINT) : 0.75,
    ...(dash && { dash }),
    ...effectsOf(properties),
    ...(!isLine && turnOf(shape)),
  }
  if (isLine) {
    // The program's arrows point to the end of a line.
    const turns = !own(ID.endArrow) && Boolean(own(ID.startArrow))
    if (flipH !== turns) look.flipH = true
    if (flipV !== turns) look.flipV = true
  }
  if (kind === TEXT_BOX || preset === TEXT_PRESET) Object.assign(look, { textBox: true, align: 'l', valign: 't' })
  if (kind === BUTTON) {
    const face = { fill: look.fill ?? '#e1e1e1', line: look.line ?? '#adadad' }
    Object.assign(look, { button: true, shape: 'roundRect', align: 'c', valign: 'm', ...face })
  }
  if (geom) {
    look.shape = 'freeform'
    look.geom = geom
    if (isLine) look.line ??= '#000000'
  }
  return { look, isKnown: geom !== null || named !== undefined }
}

function lineShape(own: (id: number) => number | undefined): string {
  const ends = [ID.startArrow, ID.endArrow].filter(own).length
  return ['line', 'arrow', 'doubleArrow'][ends]!
}

// ---- freeforms ----

type Point = [x: number, y: number]

/** The items of an array property behind their number, room and size. */
function itemsOf(bytes: Uint8Array | number | undefined): { view: DataView; count: number; size: number } | null {
  if (typeof bytes !== 'object' || bytes.length < 6) return null
  const view = viewOf(bytes)
  const size = view.getUint16(4, true)
  const own = size === 0xfff0 ? 4 : size
  return own > 0
    ? { view, size: own, count: Math.min(view.getUint16(0, true), Math.floor((bytes.length - 6) / own)) }
    : null
}

function verticesOf(properties: Properties): Point[] {
  const items = itemsOf(properties.get(ID.vertices))
  if (!items || items.size < 4) return []
  const { view, size, count } = items
  const edge = (id: number, usual: number): number => numberOf(properties, id) ?? usual
  const [left, top] = [edge(ID.left, 0), edge(ID.top, 0)]
  const width = edge(ID.right, 21_600) - left || 1
  const height = edge(ID.bottom, 21_600) - top || 1
  return Array.from({ length: count }, (_, i) => {
    const at = 6 + i * size
    const [x, y] =
      size === 8
        ? [view.getInt32(at, true), view.getInt32(at + 4, true)]
        : [view.getInt16(at, true), view.getInt16(at + 2, true)]
    return [(x - left) / width, (y - top) / height]
  })
}

const LINES = 0
const CURVES = 1
const MOVE = 2
const CLOSE = 3
const END = 4
/** Escapes, which pass over the number of points in their lower byte. */
const ESCAPES = [5, 6]

/** The outline of a shape that was drawn by hand; null for another shape. */
export function freeformOf(properties: Properties): ShapeGeometry | null {
  const points = verticesOf(properties)
  if (points.length === 0) return null
  const segments = itemsOf(properties.get(ID.segments))
  const cmds: PathCommand[] = []
  let next = 0
  const take = (): Point | undefined => points[next++]
  const drawLines = (count: number): void => {
    for (let i = 0; i < count && next < points.length; i++) cmds.push(['L', ...take()!])
  }
  const drawCurves = (count: number): void => {
    for (let i = 0; i < count && next + 3 <= points.length; i++) cmds.push(['C', ...take()!, ...take()!, ...take()!])
  }
  if (!segments) {
    cmds.push(['M', ...take()!])
    drawLines(points.length)
  }
  for (let i = 0; segments && i < segments.count; i++) {
    const segment = segments.view.getUint16(6 + i * segments.size, true)
    const kind = segment >> 13
    const count = Math.max(1, segment & 0x1fff)
    if (kind === END) break
    if (kind === LINES) drawLines(count)
    else if (kind === CURVES) drawCurves(count)
    else if (kind === MOVE && next < points.length) cmds.push(['M', ...take()!])
    else if (kind === CLOSE) cmds.push(['Z'])
    else if (ESCAPES.includes(kind)) next += segment & 0xff
  }
  if (cmds.length < 2) return null
  const isClosed = cmds.some(([letter]) => letter === 'Z')
  return { paths: [isClosed ? { cmds } : { cmds, fill: false }] }
}
