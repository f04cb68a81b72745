// Shapes, pictures, icons, groups and ink as elements of a drawing part.

import { esc, tag, type XmlAttributes } from '../../../core/xml.ts'
import { inkToInkml } from '../../../drawing/ink/inkml.ts'
import type {
  DrawingObject,
  GroupObject,
  InkObject,
  LineDash,
  PathCommand,
  PictureObject,
  ShapeGeometry,
  ShapeObject,
  Tie,
} from '../../../drawing/records.ts'
import { cropOf } from '../../../drawing/shape/crop.ts'
import { isLine, photoOf } from '../../../drawing/shape/index.ts'
import type { SheetRef } from '../../../types.ts'
import { isKeptObject } from '../../../workbook/kept.ts'
import { isRecord } from '../../../workbook/plain-data.ts'
import { MC, R } from '../namespaces.ts'
import { mediaOf } from '../pictures.ts'
import type { Media } from '../writing.ts'
import { ANGLE, EMU_POINT, emu, hex6, SHARE } from './units.ts'
import { txXml } from './write-text.ts'

/** What the objects of one drawing part share while they are written. */
export interface DrawingWriting {
  /** The next number of an element. */
  nextId: number
  /** Numbers that are given already: of objects by id that lines hold on to. */
  readonly numbers: ReadonlyMap<string, number>
  /** Renders an object as a picture, given as a data address. */
  iconPng(object: DrawingObject): string | null
  /** The text of a reference to a cell, seen from the drawing's sheet. */
  cellRef(ref: SheetRef): string
  /** A shape with the text that it shows now. */
  withText(shape: ShapeObject): ShapeObject
  /** Stores a picture or an ink drawing and gives the id by which the part refers to it. */
  addMedia(media: Media): string
  addInk(xml: string): string
  /** Stores a file that an object holds, likewise. */
  addFile(bytes: Uint8Array): string
  /** The same for where a link leads. */
  addLink(target: string): string
  /** The element that says which cells a picture shows; "" for others. */
  pictured(object: DrawingObject): string
}

export interface Box {
  x: number
  y: number
  w: number
  h: number
}

/** Where editable contents of pictures stand. */
export const RICH_URI = '{4E6F7A2B-3C1D-4B8E-9F21-1A2B3C4D5E6F}'
const RICH_NAMESPACE = 'urn:quintabel:rich'
/** Which field of a picture's contents is a whole file, by their type. */
export const FILE_FIELDS: ReadonlyMap<string, string> = new Map([
  ['model3d', 'file'],
  ['embed', 'base64'],
])
/** Size of the space in which outlines are written. */
const PATH_SIZE = 21_600

const DASHES: { readonly [dash in LineDash]: string } = {
  dash: 'dash',
  dot: 'sysDot',
  dashDot: 'dashDot',
  longDash: 'lgDash',
}

type Common = Pick<DrawingObject, 'rot' | 'flipH' | 'flipV'>

/** Place, size and turn; a group also names the space of its members. */
function transformXml({ rot, flipH, flipV }: Common, { x, y, w, h }: Box, inner = '', name = 'a:xfrm'): string {
  const turn = rot ? String(Math.round(rot * ANGLE)) : undefined
  const place = tag('a:off', { x: emu(x), y: emu(y) }) + tag('a:ext', { cx: emu(w), cy: emu(h) })
  return tag(name, { rot: turn, flipH: flipH === true, flipV: flipV === true }, place + inner)
}

const preset = (name: string): string => tag('a:prstGeom', { prst: name }, tag('a:avLst'))

// ---- outlines ----

const scaled = (share: number): string => String(Math.round(share * PATH_SIZE))
const point = (x: number, y: number): string => tag('a:pt', { x: scaled(x), y: scaled(y) })

function commandXml(command: PathCommand): string {
  switch (command[0]) {
    case 'M':
      return tag('a:moveTo', {}, point(command[1], command[2]))
    case 'L':
      return tag('a:lnTo', {}, point(command[1], command[2]))
    case 'C':
      return tag(
        'a:cubicBezTo',
        {},
        point(command[1], command[2]) + point(command[3], command[4]) + point(command[5], command[6]),
      )
    case 'Q':
      return tag('a:quadBezTo', {}, point(command[1], command[2]) + point(command[3], command[4]))
    case 'A': {
      const [, wR, hR, start, sweep] = command
      const angle = (degrees: number): string => String(Math.round(degrees * ANGLE))
      return tag('a:arcTo', { wR: scaled(wR), hR: scaled(hR), stAng: angle(start), swAng: angle(sweep) })
    }
    case 'Z':
      return tag('a:close')
    default:
      return ''
  }
}

/** A freeform outline. */
function custGeomXml({ paths }: ShapeGeometry): string {
  const size = String(PATH_SIZE)
  const elements = paths.map(({ cmds, fill, stroke }) =>
    tag(
      'a:path',
      { w: size, h: size, fill: fill === false ? 'none' : undefined, stroke: stroke === false ? '0' : undefined },
      cmds.map(commandXml).join(''),
    ),
  )
  const lists = ['a:avLst', 'a:gdLst', 'a:ahLst', 'a:cxnLst'].map(name => tag(name)).join('')
  const frame = tag('a:rect', { l: '0', t: '0', r: 'r', b: 'b' })
  return tag('a:custGeom', {}, lists + frame + tag('a:pathLst', {}, elements.join('')))
}

// ---- looks ----

interface Outlined {
  shape?: string
  line?: string | null
  lineW?: number
  dash?: LineDash
}

function lineXml({ shape, line, lineW = 1, dash }: Outlined): string {
  if (!line) return tag('a:ln', {}, tag('a:noFill'))
  const end = { type: 'triangle' }
  return tag(
    'a:ln',
    { w: String(Math.round(lineW * EMU_POINT)) },
    tag('a:solidFill', {}, tag('a:srgbClr', { val: hex6(line) })) +
      (dash ? tag('a:prstDash', { val: DASHES[dash] ?? 'dash' }) : '') +
      (shape === 'doubleArrow' ? tag('a:headEnd', end) : '') +
      (shape === 'doubleArrow' || shape === 'arrow' ? tag('a:tailEnd', end) : ''),
  )
}

function effectsXml({ effects }: Pick<ShapeObject, 'effects'>): string {
  if (effects?.shadow) {
    const shadow = { blurRad: '57150', dist: '38100', dir: '2700000', algn: 'tl', rotWithShape: '0' }
    const color = tag('a:prstClr', { val: 'black' }, tag('a:alpha', { val: '40000' }))
    return tag('a:effectLst', {}, tag('a:outerShdw', shadow, color))
  }
  // An empty list is no effect at all, where the theme would have one.
  if (!effects?.glow) return effects ? tag('a:effectLst') : ''
  const color = tag('a:srgbClr', { val: hex6(effects.glow) }, tag('a:alpha', { val: '60000' }))
  return tag('a:effectLst', {}, tag('a:glow', { rad: '101600' }, color))
}

function fillXml(o: ShapeObject, out: DrawingWriting): string {
  const { fill, fillAlpha } = o
  const media = mediaOf(photoOf(o) ?? '')
  if (media) return blip(out.addMedia(media)).replaceAll('xdr:blipFill', 'a:blipFill')
  if (!fill) return tag('a:noFill')
  const alpha = fillAlpha === undefined ? '' : tag('a:alpha', { val: String(Math.round(fillAlpha * SHARE)) })
  return tag('a:solidFill', {}, tag('a:srgbClr', { val: hex6(fill) }, alpha))
}

// ---- objects ----

function bytesOf(base64: string): Uint8Array | null {
  try {
    return Uint8Array.fromBase64(base64)
  } catch {
    return null
  }
}

/** What the picture of an object was made from; icons, and ink in groups, are pictures for other programs. */
function sourceOf(o: DrawingObject): PictureObject['rich'] {
  if (o.kind === 'pic') return o.rich
  if (o.kind === 'icon') return { type: 'icon', data: { icon: o.icon, fill: o.fill } }
  return o.kind === 'ink' ? { type: 'ink', data: { iw: o.iw, ih: o.ih, strokes: o.strokes } } : undefined
}

/**
 * What a picture was made from. A file in it is a part of its own, which the element names: other programs refuse
 * drawings with attributes of many megabytes.
 */
function richXml(o: DrawingObject, out: DrawingWriting | null): string {
  const rich = sourceOf(o)
  if (!rich) return ''
  const field = FILE_FIELDS.get(rich.type)
  const file = field && isRecord(rich.data) ? rich.data[field] : undefined
  const own = { 'xmlns:q': RICH_NAMESPACE }
  const bytes = typeof file === 'string' ? bytesOf(file) : null
  if (!out || !field || !bytes) return tag('q:rich', { ...own, data: JSON.stringify(rich) })
  const rel = out.addFile(bytes)
  const data = JSON.stringify({ ...rich, data: { ...(rich.data as object), [field]: undefined } })
  return tag('q:rich', { ...own, 'xmlns:r': R, data, 'r:id': rel })
}

function namesXml(o: DrawingObject, id: number, out: DrawingWriting | null): string {
  // Macros find buttons among the buttons of their sheet.
  const isButton = o.kind === 'shape' && o.button === true
  const payload = isButton ? tag('q:button', { 'xmlns:q': RICH_NAMESPACE }) : richXml(o, out)
  const click = { 'xmlns:r': R, 'r:id': o.link && out?.addLink(o.link), tooltip: o.linkTip }
  return tag(
    'xdr:cNvPr',
    { id: String(id), name: o.name || `Shape ${id}`, descr: o.alt || undefined, hidden: o.hidden === true },
    (click['r:id'] ? tag('a:hlinkClick', click) : '') +
      (payload && tag('a:extLst', {}, tag('a:ext', { uri: RICH_URI }, payload))),
  )
}

/** What a picture's frame doesn't show of it. */
function cropXml(o: DrawingObject): string {
  const crop = cropOf(o)
  if (!crop) return ''
  const cut = (share: number): string | undefined => (share > 0 ? String(Math.round(share * SHARE)) : undefined)
  return tag('a:srcRect', { l: cut(crop.left), t: cut(crop.top), r: cut(crop.right), b: cut(crop.bottom) })
}

/** How the file of a picture recoloured it, such as to greys. What refers to other parts is left out. */
function recoloring({ kept }: DrawingObject): string {
  const xml = isKeptObject(kept) ? kept.element.xml : ''
  const [, inside = ''] = /^<xdr:pic\b[\s\S]*?<a:blip\b(?:"[^"]*"|[^">])*(?<!\/)>([\s\S]*?)<\/a:blip>/.exec(xml) ?? []
  const effects = inside.replace(/<a:extLst\b[\s\S]*$/, '')
  return /<\/?(?!\/?a:)|\s\w+:\w+=/.test(effects) ? '' : effects.trim()
}

const blip = (rel: string, crop = '', effects = ''): string =>
  tag(
    'xdr:blipFill',
    {},
    tag('a:blip', { 'xmlns:r': R, 'r:embed': rel }, effects) + crop + tag('a:stretch', {}, tag('a:fillRect')),
  )

function groupXml(o: GroupObject, box: Box, names: string, out: DrawingWriting): string {
  const [cw, ch] = [o.cw || box.w, o.ch || box.h]
  const members = o.children
    .map(own => {
      const { gx: x = 0, gy: y = 0, gw: w = own.w, gh: h = own.h } = own
      // Groups have no macro in files: their members run it.
      const pressed = o.macro && !own.macro && !own.link ? { ...own, macro: o.macro } : own
      return objXml(pressed, { x, y, w, h }, out)
    })
    .join('')
  if (!members) return ''
  const space = tag('a:chOff', { x: '0', y: '0' }) + tag('a:chExt', { cx: emu(cw), cy: emu(ch) })
  const properties = tag('xdr:grpSpPr', {}, transformXml(o, box, space))
  return tag('xdr:grpSp', {}, tag('xdr:nvGrpSpPr', {}, names + tag('xdr:cNvGrpSpPr')) + properties + members)
}

function pictureXml(
  o: Extract<DrawingObject, { kind: 'pic' | 'icon' }>,
  box: Box,
  names: string,
  out: DrawingWriting,
): string {
  const src = o.kind === 'pic' ? o.src : out.iconPng(o)
  const media = src ? mediaOf(src) : null
  return media ? pictureElement(o, box, names, out.addMedia(media), out.pictured(o)) : ''
}

const CAMERA_URI = '{84589F7E-364E-4C9E-8A38-B11213B215E9}'

/** `rel` is the id by which the drawing refers to the picture's own part. */
function pictureElement(
  o: Extract<DrawingObject, { kind: 'pic' | 'icon' }>,
  box: Box,
  names: string,
  rel: string,
  pictured = '',
): string {
  const isRounded = o.kind === 'pic' && o.rounded === true
  const look = o.kind === 'pic' ? (o.line ? lineXml(o) : '') + effectsXml(o) : ''
  const cells = pictured && tag('a:extLst', {}, tag('a:ext', { uri: CAMERA_URI }, pictured))
  const isFree = o.kind === 'pic' && !o.rich && o.lockAspect === false
  const locks = tag('xdr:cNvPicPr', {}, tag('a:picLocks', { noChangeAspect: isFree ? 0 : 1 }) + cells)
  const properties = transformXml(o, box) + preset(isRounded ? 'roundRect' : 'rect') + look
  return tag(
    'xdr:pic',
    { macro: o.macro ? `[0]!${o.macro}` : undefined },
    tag('xdr:nvPicPr', {}, names + locks) + blip(rel, cropXml(o), recoloring(o)) + tag('xdr:spPr', {}, properties),
  )
}

/** A picture whose part has a format that the program can't show, as an element to keep. */
export const foreignPictureXml = (o: PictureObject, rel: string): string =>
  pictureElement(o, { x: 0, y: 0, w: o.w, h: o.h }, namesXml(o, 2, null), rel)

/** What the ends of a line hold on to. */
function tiesXml({ from, to }: ShapeObject, { numbers }: DrawingWriting): string {
  const end = (name: string, tie: Tie | undefined): string => {
    const id = tie && numbers.get(tie.id)
    return tie && id !== undefined ? tag(name, { id: String(id), idx: String(tie.point) }) : ''
  }
  return end('a:stCxn', from) + end('a:endCxn', to)
}

/** The macro that a click on an object runs, as the value of an attribute. */
const macroXml = ({ macro }: DrawingObject): string => (macro ? `[0]!${esc(macro)}` : '')

function lineObjectXml(o: ShapeObject, box: Box, names: string, out: DrawingWriting): string {
  const outline = preset(o.shape === 'line' ? 'line' : 'straightConnector1')
  const look = lineXml({ ...o, line: o.line || '#2f6fb5' }) + effectsXml(o)
  const properties = tag('xdr:spPr', {}, transformXml(o, box) + outline + look)
  return `<xdr:cxnSp macro="${macroXml(o)}">${tag('xdr:nvCxnSpPr', {}, names + tag('xdr:cNvCxnSpPr', {}, tiesXml(o, out)))}${properties}</xdr:cxnSp>`
}

function shapeXml(o: ShapeObject, box: Box, names: string, out: DrawingWriting): string {
  const outline = o.shape === 'freeform' && o.geom ? custGeomXml(o.geom) : preset(o.prst || o.shape || 'rect')
  const properties = transformXml(o, box) + outline + fillXml(o, out) + lineXml(o) + effectsXml(o)
  const locks = o.lockAspect ? tag('a:spLocks', { noChangeAspect: 1 }) : ''
  const own = tag('xdr:nvSpPr', {}, names + tag('xdr:cNvSpPr', { txBox: o.textBox === true }, locks))
  return `<xdr:sp macro="${macroXml(o)}" textlink="${o.textCell ? esc(out.cellRef(o.textCell)) : ''}">${own}${tag('xdr:spPr', {}, properties)}${txXml(out.withText(o))}</xdr:sp>`
}

/** The element of one object at its place; "" for what drawings don't hold. */
export function objXml(o: DrawingObject, box: Box, out: DrawingWriting): string {
  if (o.kind === 'slicer' || o.kind === 'timeline') return ''
  const reserved = out.numbers.get(o.id)
  const id = reserved ?? out.nextId++
  const names = namesXml(o, id, out)
  if (o.kind === 'group') return groupXml(o, box, names, out)
  if (o.kind === 'pic' || o.kind === 'icon') {
    const xml = pictureXml(o, box, names, out)
    if (!xml && reserved === undefined) out.nextId = id
    return xml
  }
  if (o.kind === 'ink') {
    // Inside a group there is no place for ink: its picture stands there.
    const src = out.iconPng(o)
    return src ? pictureXml({ ...o, kind: 'pic', src }, box, names, out) : ''
  }
  const shape: ShapeObject = o.kind === 'shape' ? o : { ...o, kind: 'shape', shape: 'rect' }
  return isLine(shape.shape) ? lineObjectXml(shape, box, names, out) : shapeXml(shape, box, names, out)
}

/** What stands inside an ink object's anchor: the ink itself, and a picture for programs that don't know ink. */
export function inkXml(o: InkObject, box: Box, out: DrawingWriting): string {
  if (o.strokes.length === 0) return ''
  const id = out.nextId++
  const ink = out.addInk(inkToInkml(o))
  const src = out.iconPng(o)
  const media = src ? mediaOf(src) : null
  const name = o.name || `Ink ${id}`
  const attributes: XmlAttributes = { id: String(id), name }
  const own = tag(
    'xdr14:nvContentPartPr',
    {},
    tag('xdr14:cNvPr', { ...attributes, descr: o.alt || undefined, hidden: o.hidden === true }) +
      tag('xdr14:cNvContentPartPr'),
  )
  const content = `${own}<xdr14:nvPr macro=""/>${transformXml(o, box, '', 'xdr14:xfrm')}`
  const choice = tag(
    'mc:Choice',
    { 'xmlns:xdr14': 'http://schemas.microsoft.com/office/excel/2010/spreadsheetDrawing', Requires: 'xdr14' },
    tag('xdr:contentPart', { 'xmlns:r': R, 'r:id': ink }, content),
  )
  const place = transformXml(o, box) + preset('rect')
  const fallback = media
    ? tag(
        'xdr:pic',
        {},
        tag('xdr:nvPicPr', {}, tag('xdr:cNvPr', attributes) + tag('xdr:cNvPicPr')) +
          blip(out.addMedia(media)) +
          tag('xdr:spPr', {}, place),
      )
    : `<xdr:sp macro="" textlink="">${tag('xdr:nvSpPr', {}, tag('xdr:cNvPr', attributes) + tag('xdr:cNvSpPr'))}${tag(
        'xdr:spPr',
        {},
        place + tag('a:noFill') + tag('a:ln', {}, tag('a:noFill')),
      )}</xdr:sp>`
  return tag('mc:AlternateContent', { 'xmlns:mc': MC }, choice + tag('mc:Fallback', {}, fallback))
}
