// Shapes, pictures and groups of a file as the program's drawing objects. What has no counterpart becomes the
// nearest thing, and the person is told once.

import { kid, kids, type XmlNode } from '../../../core/xml.ts'
import type {
  DrawingObject,
  LineDash,
  PathCommand,
  PictureObject,
  ShapeGeometry,
  ShapeObject,
} from '../../../drawing/records.ts'
import { KEEPS_SHAPE } from '../../../drawing/rich/payload.ts'
import { ALL_SHAPES, isLine, PHOTO_FILL } from '../../../drawing/shape/index.ts'
import type { KeptElement } from '../../../workbook/kept.ts'
import { isRecord } from '../../../workbook/plain-data.ts'
import { unescapedAddress } from '../opened-parts.ts'
import { pictureUrl } from '../pictures.ts'
import type { PackageReading, Relationships } from '../reading.ts'
import { isOff, isOn } from '../reading.ts'
import { parseRef } from './chart-references.ts'
import { readTxBody } from './read-text.ts'
import { ANGLE, colorElement, colorOf, EMU_POINT, findDeep, pixelsIn, SHARE } from './units.ts'
import { FILE_FIELDS, RICH_URI } from './write-objects.ts'

/** What the readers of one drawing part share. */
export interface DrawingReading extends PackageReading {
  rels: Relationships
  /** The file was saved by this program. */
  own?: boolean
  /** What the sheet's drawing of the older format has of a shape, by its number. */
  shapeOf(number: number): KeptElement | undefined
}

/** Place and size in pixels, and the space that a group gives its members. */
export interface Transform {
  x: number
  y: number
  w: number
  h: number
  rot: number
  flipH: boolean
  flipV: boolean
  chx: number
  chy: number
  chw: number
  chh: number
}

/** An object before its anchor gives it a place. */
export interface ReadObject {
  o: DrawingObject
  xf: Transform
}

const NO_PICTURE = 'A picture could not be read and was left out.'
const LINKED_PICTURE =
  "Some pictures are files of their own, which Quintabel doesn't open. The workbook keeps its links to them."
export const FOREIGN_PICTURE =
  "Some pictures use a format Quintabel can't show yet (EMF, WMF or TIFF). The file keeps them."
const NO_OUTLINE = "Some freeform shapes use drawing formulas Quintabel can't follow and were opened as rectangles."
const PICTURED_CELLS =
  "Some pictures show cells. They stay as they were saved, as Quintabel can't bring them up to date. The file keeps their links."
const STRAIGHTENED = 'Elbow and curved connectors were opened as straight lines.'
const NEAREST = 'Some shapes were drawn as the nearest shape Quintabel has.'

/** Where each kind of element keeps its names. */
const NAMES: ReadonlyMap<string, string> = new Map([
  ['sp', 'nvSpPr'],
  ['cxnSp', 'nvCxnSpPr'],
  ['pic', 'nvPicPr'],
  ['grpSp', 'nvGrpSpPr'],
])

const DASHES: ReadonlyMap<string, LineDash> = new Map([
  ['dash', 'dash'],
  ['sysDash', 'dash'],
  ['dot', 'dot'],
  ['sysDot', 'dot'],
  ['dashDot', 'dashDot'],
  ['sysDashDot', 'dashDot'],
  ['lgDash', 'longDash'],
  ['lgDashDot', 'longDash'],
])

/** Says that an object keeps its proportions. */
const LOCK = 'noChangeAspect'

const rounded = (value: number): number => Math.round(value * 100) / 100
export function xfrmOf(properties: XmlNode | undefined): Transform {
  const own = kid(properties, 'xfrm')
  const [off, ext, chOff, chExt] = ['off', 'ext', 'chOff', 'chExt'].map(name => kid(own, name))
  return {
    x: pixelsIn(off, 'x'),
    y: pixelsIn(off, 'y'),
    w: pixelsIn(ext, 'cx'),
    h: pixelsIn(ext, 'cy'),
    rot: rounded((Number(own?.attrs.get('rot')) || 0) / ANGLE),
    flipH: isOn(own?.attrs.get('flipH')),
    flipV: isOn(own?.attrs.get('flipV')),
    chx: pixelsIn(chOff, 'x'),
    chy: pixelsIn(chOff, 'y'),
    chw: pixelsIn(chExt, 'cx'),
    chh: pixelsIn(chExt, 'cy'),
  }
}

// ---- outlines ----

const PLAIN_NUMBER = /^-?\d+(?:\.\d+)?$/

/** The numbers of some attributes; null when one is a name or a formula. */
function numbersOf(node: XmlNode, names: readonly string[]): number[] | null {
  const texts = names.map(name => node.attrs.get(name) ?? '')
  return texts.every(text => PLAIN_NUMBER.test(text)) ? texts.map(Number) : null
}

const POINTS: ReadonlyMap<string, readonly [letter: 'M' | 'L' | 'C' | 'Q', points: number]> = new Map([
  ['moveTo', ['M', 1]],
  ['lnTo', ['L', 1]],
  ['cubicBezTo', ['C', 3]],
  ['quadBezTo', ['Q', 2]],
])

/** One command of a path; undefined for one to pass by, null when the whole outline can't be followed. */
function commandFrom(node: XmlNode, w: number, h: number): PathCommand | undefined | null {
  if (node.name === 'close') return ['Z']
  if (node.name === 'arcTo') {
    const found = numbersOf(node, ['wR', 'hR', 'stAng', 'swAng'])
    if (!found) return null
    const [wR, hR, start, sweep] = found as [number, number, number, number]
    return ['A', wR / w, hR / h, start / ANGLE, sweep / ANGLE]
  }
  const [letter, count] = POINTS.get(node.name) ?? []
  const points = kids(node, 'pt').slice(0, count)
  if (!letter || points.length < count!) return undefined
  const places = points.map(own => numbersOf(own, ['x', 'y']))
  if (!places.every(place => place !== null)) return null
  return [letter, ...places.flatMap(([x, y]) => [x! / w, y! / h])] as PathCommand
}

function readCustGeom(outline: XmlNode | undefined): ShapeGeometry | null {
  const paths: ShapeGeometry['paths'] = []
  for (const path of kids(kid(outline, 'pathLst'), 'path')) {
    const w = Number(path.attrs.get('w')) || 0
    const h = Number(path.attrs.get('h')) || 0
    if (w === 0 || h === 0) return null
    const cmds: PathCommand[] = []
    for (const node of path.children) {
      const command = commandFrom(node, w, h)
      if (command === null) return null
      if (command) cmds.push(command)
    }
    const stroke = path.attrs.get('stroke')
    paths.push({
      cmds,
      ...(path.attrs.get('fill') === 'none' && { fill: false }),
      ...(stroke !== undefined && !isOn(stroke) && { stroke: false }),
    })
  }
  return paths.length > 0 ? { paths } : null
}

// ---- looks ----

type Line = Pick<ShapeObject, 'line' | 'lineW' | 'dash'>

/** The colour that a reference to the theme's styles brings; it counts when it refers to one. */
function styleColor(node: XmlNode, name: string, { themeMap }: DrawingReading): string | null {
  const reference = kid(kid(node, 'style'), name)
  const counts = name === 'fontRef' || Number(reference?.attrs.get('idx')) > 0
  return counts ? colorOf(reference, themeMap) : null
}

function lineOf(node: XmlNode, properties: XmlNode | undefined, reading: DrawingReading): Line {
  const own = kid(properties, 'ln')
  const width = Number(own?.attrs.get('w'))
  const dash = DASHES.get(kid(own, 'prstDash')?.attrs.get('val') ?? '')
  const color = colorOf(kid(own, 'solidFill'), reading.themeMap) ?? styleColor(node, 'lnRef', reading)
  return {
    line: kid(own, 'noFill') ? null : color,
    ...(own?.attrs.has('w') && width >= 0 && { lineW: rounded(width / EMU_POINT) }),
    ...(dash && { dash }),
  }
}

function effectsOf(properties: XmlNode | undefined, { themeMap }: DrawingReading): Pick<ShapeObject, 'effects'> {
  const list = kid(properties, 'effectLst')
  const shadow = kid(list, 'outerShdw') !== undefined
  const halo = kid(list, 'glow')
  const glow = halo && (colorOf(halo, themeMap) ?? '#f6b26b')
  const isNone = list?.children.length === 0
  return shadow || glow || isNone ? { effects: { ...(shadow && { shadow }), ...(glow && { glow }) } } : {}
}

function fillOf(
  node: XmlNode,
  properties: XmlNode | undefined,
  reading: DrawingReading,
): Pick<ShapeObject, 'fill' | 'fillAlpha' | 'photo'> {
  const { themeMap } = reading
  const solid = kid(properties, 'solidFill')
  if (solid) {
    const alpha = Number(kid(colorElement(solid), 'alpha')?.attrs.get('val') ?? SHARE) / SHARE
    return { fill: colorOf(solid, themeMap) ?? '#ffffff', ...(alpha < 1 && { fillAlpha: alpha }) }
  }
  if (kid(properties, 'noFill')) return { fill: null }
  const gradient = kid(properties, 'gradFill')
  if (gradient) return { fill: colorOf(kid(kid(gradient, 'gsLst'), 'gs'), themeMap) ?? '#e8772e' }
  if (kid(properties, 'pattFill')) return { fill: PHOTO_FILL }
  const photo = kid(properties, 'blipFill')
  if (photo) {
    const path = reading.rels.get(kid(photo, 'blip')?.attrs.get('embed') ?? '')?.target ?? ''
    const bytes = reading.getBin(path)
    const url = bytes && pictureUrl(path, bytes)
    return { fill: PHOTO_FILL, ...(url && { photo: url }) }
  }
  return { fill: styleColor(node, 'fillRef', reading) }
}

// ---- objects ----

type Common = Pick<
  DrawingObject,
  'id' | 'name' | 'alt' | 'hidden' | 'macro' | 'link' | 'linkTip' | 'pictured' | 'rot' | 'flipH' | 'flipV'
> & {
  rich?: unknown
}

/** What this program says of an object beyond what other programs know. */
const ownPart = (names: XmlNode | undefined, part: string): XmlNode | undefined =>
  kids(kid(names, 'extLst'), 'ext')
    .find(({ attrs }) => attrs.get('uri') === RICH_URI)
    ?.children.find(({ name }) => name.endsWith(part))

/** What a picture was made from, with the file that lies beside the drawing. */
function richOf(names: XmlNode | undefined, reading: DrawingReading): unknown {
  const attributes = ownPart(names, 'rich')?.attrs
  const data = attributes?.get('data')
  try {
    const rich: unknown = data === undefined ? undefined : JSON.parse(data)
    if (!isRecord(rich) || !('type' in rich)) return undefined
    const path = reading.rels.get(attributes?.get('id') ?? '')?.target
    const field = FILE_FIELDS.get(String(rich.type))
    if (path === undefined || !field || !isRecord(rich.data)) return rich
    const bytes = reading.getBin(path)
    if (!bytes)
      reading.warnings.add('A file in the workbook is damaged: its icon or picture stays, but it cannot be opened.')
    return { ...rich, data: { ...rich.data, ...(bytes && { [field]: bytes.toBase64() }) } }
  } catch {
    return undefined
  }
}

/** Where a click on an object leads. Places in the workbook may be written as parts of web addresses. */
export const linkOf = (target: string): string => (target.startsWith('#') ? unescapedAddress(target) : target)

/** What a click on the object of an element does. */
export function clickIn(
  { attrs }: XmlNode,
  names: XmlNode | undefined,
  { rels }: DrawingReading,
): Pick<DrawingObject, 'macro' | 'link' | 'linkTip'> {
  const macro = (attrs.get('macro') ?? '').replace(/^\[\d+\]!/, '').replace(/^(?:'[^'!]*'|[^'!]*)!/, '')
  const click = kid(names, 'hlinkClick')?.attrs
  const rel = rels.get(click?.get('id') ?? '')
  const linkTip = click?.get('tooltip')
  return {
    ...(macro && { macro }),
    ...(rel?.external && rel.target && { link: linkOf(rel.target), ...(linkTip && { linkTip }) }),
  }
}

/** Whether an element only stands for a control or document, which the drawing of the older format has. */
export function isCopy(node: XmlNode): boolean {
  const shape = node.name === 'sp' ? node : kid(kid(node, 'Choice'), 'sp')
  return findDeep(kid(shape, 'nvSpPr'), 'compatExt') !== undefined
}

/** The cells that a picture shows. */
export function picturedIn(node: XmlNode, { shapeOf, remarks }: DrawingReading): Pick<DrawingObject, 'pictured'> {
  const said = findDeep(kid(node, 'nvPicPr'), 'cameraTool')?.attrs
  const cells = said?.get('cellRange')
  const shape = cells && shapeOf(Number(/\d+$/.exec(said?.get('spid') ?? '')?.[0]))
  if (!shape) return {}
  remarks.add(PICTURED_CELLS)
  return { pictured: { cells, shape } }
}

/** How an object is turned and mirrored. */
export const turnIn = ({ rot, flipH, flipV }: Transform): Pick<Common, 'rot' | 'flipH' | 'flipV'> => ({
  ...(rot !== 0 && { rot }),
  ...(flipH && { flipH }),
  ...(flipV && { flipV }),
})

function commonOf(node: XmlNode, xf: Transform, reading: DrawingReading): Common {
  const names = kid(kid(node, NAMES.get(node.name)!), 'cNvPr')
  const name = names?.attrs.get('name')
  const alt = names?.attrs.get('descr')
  const rich = richOf(names, reading)
  return {
    // Until all objects are read: lines name others by these numbers.
    id: names?.attrs.get('id') ?? '',
    ...(name && { name }),
    ...(alt && { alt }),
    ...(isOn(names?.attrs.get('hidden')) && { hidden: true }),
    ...clickIn(node, names, reading),
    ...picturedIn(node, reading),
    ...(rich !== undefined && { rich }),
    ...turnIn(xf),
  }
}

/** What anchors fill in. */
const UNPLACED = { id: '', anchor: { r: 0, c: 0, dx: 0, dy: 0 }, w: 0, h: 0 }

function groupFrom(node: XmlNode, xf: Transform, common: Common, reading: DrawingReading): DrawingObject | null {
  const children = node.children.flatMap(child => {
    const found = readNode(child, reading)
    if (!found) return []
    const { x, y, w, h } = found.xf
    return [{ ...found.o, gx: x - xf.chx, gy: y - xf.chy, gw: w, gh: h }]
  })
  if (children.length === 0) return null
  return { ...UNPLACED, ...common, kind: 'group', children, cw: xf.chw || xf.w, ch: xf.chh || xf.h }
}

/** What the frame of a picture doesn't show of it. Room around the picture has no counterpart: it is left out. */
function cropFrom(fill: XmlNode | undefined): Pick<PictureObject, 'crop'> {
  const cut = kid(fill, 'srcRect')?.attrs
  const share = (name: string): number => {
    const text = cut?.get(name) ?? ''
    const value = text.endsWith('%') ? Number(text.slice(0, -1)) / 100 : Number(text) / SHARE
    return Math.max(0, value || 0)
  }
  const crop = { left: share('l'), top: share('t'), right: share('r'), bottom: share('b') }
  return Object.values(crop).some(side => side > 0) ? { crop } : {}
}

/** An icon or ink that was written as a picture; null for all others. */
function drawnFrom({ rich, ...common }: Common & { rich?: unknown }): DrawingObject | null {
  if (!isRecord(rich) || !isRecord(rich.data)) return null
  const { type, data } = rich
  const isWhole = type === 'icon' ? typeof data.icon === 'string' : type === 'ink' && Array.isArray(data.strokes)
  return isWhole ? ({ ...data, ...UNPLACED, ...common, kind: type } as DrawingObject) : null
}

function pictureFrom(node: XmlNode, common: Common, reading: DrawingReading): DrawingObject | null {
  const drawn = drawnFrom(common)
  if (drawn) return drawn
  const properties = kid(node, 'spPr')
  const locks = kid(kid(kid(node, 'nvPicPr'), 'cNvPicPr'), 'picLocks')
  const blip = kid(kid(node, 'blipFill'), 'blip')?.attrs
  const rel = blip?.get('embed')
  const path = reading.rels.get(rel ?? '')?.target
  if (path && /\.(?:emf|wmf|tiff?)$/i.test(path)) {
    reading.remarks.add(FOREIGN_PICTURE)
    return null
  }
  const bytes = path ? reading.getBin(path) : null
  if (!path || !bytes) {
    if (!rel && blip?.has('link')) reading.remarks.add(LINKED_PICTURE)
    else reading.warnings.add(NO_PICTURE)
    return null
  }
  const { line, lineW } = kid(properties, 'ln') ? lineOf(node, properties, reading) : {}
  const src = pictureUrl(path, bytes) ?? pictureUrl('.png', bytes)!
  return {
    ...UNPLACED,
    ...common,
    kind: 'pic',
    src,
    ...cropFrom(kid(node, 'blipFill')),
    // Diagrams, maps and the like are laid out again in every size.
    lockAspect: isRecord(common.rich) ? KEEPS_SHAPE.has(String(common.rich.type)) : !isOff(locks?.attrs.get(LOCK)),
    ...(kid(properties, 'prstGeom')?.attrs.get('prst') === 'roundRect' && { rounded: true }),
    ...(line && { line, ...(lineW !== undefined && { lineW }) }),
    ...effectsOf(properties, reading),
  } as DrawingObject
}

/** What the ends of a line hold on to, by the file's numbers. */
function tiesOf(node: XmlNode): Pick<ShapeObject, 'from' | 'to'> {
  const holder = kid(kid(node, 'nvCxnSpPr'), 'cNvCxnSpPr')
  const [from, to] = ['stCxn', 'endCxn'].map(name => {
    const attributes = kid(holder, name)?.attrs
    const id = attributes?.get('id')
    return id ? { id, point: Number(attributes?.get('idx')) || 0 } : undefined
  })
  return { ...(from && { from }), ...(to && { to }) }
}

const isEnd = (end: XmlNode | undefined): boolean => (end?.attrs.get('type') ?? 'none') !== 'none'

function connectorFrom(node: XmlNode, preset: string, common: Common, reading: DrawingReading): DrawingObject {
  const properties = kid(node, 'spPr')
  const head = isEnd(kid(kid(properties, 'ln'), 'headEnd'))
  const tail = isEnd(kid(kid(properties, 'ln'), 'tailEnd'))
  if (/(?:bent|curved)Connector/.test(preset)) reading.remarks.add(STRAIGHTENED)
  const look = lineOf(node, properties, reading)
  // The program's arrows point to the end of a line.
  const turns = head && !tail
  const turned = turns ? { flipH: !common.flipH, flipV: !common.flipV } : {}
  const { from, to } = tiesOf(node)
  const [first, last] = turns ? [to, from] : [from, to]
  return {
    ...UNPLACED,
    ...common,
    ...turned,
    ...(first && { from: first }),
    ...(last && { to: last }),
    kind: 'shape',
    shape: head && tail ? 'doubleArrow' : head || tail ? 'arrow' : 'line',
    fill: null,
    ...look,
    line: look.line ?? '#2f6fb5',
    ...effectsOf(properties, reading),
  }
}

const nearest = (preset: string): string =>
  /ellipse|circle|oval/i.test(preset) ? 'ellipse' : /round/i.test(preset) ? 'roundRect' : 'rect'

function shapeFrom(node: XmlNode, preset: string, common: Common, reading: DrawingReading): DrawingObject {
  const properties = kid(node, 'spPr')
  const outline = kid(properties, 'prstGeom') ? undefined : kid(properties, 'custGeom')
  const geom = outline && readCustGeom(outline)
  if (geom === null) reading.remarks.add(NO_OUTLINE)
  const isKnown = (ALL_SHAPES as readonly string[]).includes(preset) && !isLine(preset)
  if (!isKnown) reading.remarks.add(NEAREST)
  const textCell = parseRef(node.attrs.get('textlink'))
  const own = kid(kid(node, 'nvSpPr'), 'cNvSpPr')
  const shape: ShapeObject = {
    ...UNPLACED,
    ...common,
    kind: 'shape',
    shape: geom ? 'freeform' : isKnown ? preset : nearest(preset),
    ...(geom && { geom }),
    ...(textCell && { textCell }),
    ...(!isKnown && { prst: preset }),
    ...fillOf(node, properties, reading),
    ...lineOf(node, properties, reading),
    ...(isOn(own?.attrs.get('txBox')) && { textBox: true }),
    ...(isOn(kid(own, 'spLocks')?.attrs.get(LOCK)) && { lockAspect: true }),
    ...(ownPart(kid(kid(node, 'nvSpPr'), 'cNvPr'), 'button') && { button: true }),
    ...effectsOf(properties, reading),
  }
  readTxBody(kid(node, 'txBody'), shape, reading.themeMap, styleColor(node, 'fontRef', reading))
  return shape
}

/** The object of an element, and its place in the file; null for what is none or can't be shown. */
export function readNode(node: XmlNode, reading: DrawingReading): ReadObject | null {
  if (!NAMES.has(node.name) || isCopy(node)) return null
  const properties = kid(node, node.name === 'grpSp' ? 'grpSpPr' : 'spPr')
  const xf = xfrmOf(properties)
  const common = commonOf(node, xf, reading)
  const preset = kid(properties, 'prstGeom')?.attrs.get('prst') ?? 'rect'
  const isConnector =
    node.name === 'cxnSp' ||
    preset === 'line' ||
    (preset.includes('Connector') && !(ALL_SHAPES as readonly string[]).includes(preset))
  const o =
    node.name === 'grpSp'
      ? groupFrom(node, xf, common, reading)
      : node.name === 'pic'
        ? pictureFrom(node, common, reading)
        : isConnector
          ? connectorFrom(node, preset, common, reading)
          : shapeFrom(node, preset, common, reading)
  return o && { o, xf }
}
