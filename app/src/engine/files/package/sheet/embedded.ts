// Documents of other programs that stand on a sheet: here they are frames that can be moved, and go back with all
// that their file has of them. Their places are in the drawing of the older format, among the boxes of notes. So are
// pictures of cells, which other programs keep up to date.

import { esc, kid, parse, tag, textOf, type XmlNode } from '../../../core/xml.ts'
import { placesIn, placesOf } from '../../../drawing/pixel-places.ts'
import type { DrawingObject, PicturedCells } from '../../../drawing/records.ts'
import { isKeptElement, type KeptElement } from '../../../workbook/kept.ts'
import { withMembers } from '../../../workbook/object-moves.ts'
import { isRecord } from '../../../workbook/plain-data.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import { placedControl } from '../drawing/anchors.ts'
import { anchorOf, type ControlObject, controlsIn, placeOf } from '../drawing/control-shapes.ts'
import type { SheetFeature, SheetReading, SheetWriting } from '../features.ts'
import { keepElement } from '../kept/carried-parts.ts'
import { cutOut, namespacesAt } from '../kept/text.ts'
import type { RelationshipList } from '../relationships.ts'

/** An embedded document: its element on the sheet, and its shape. */
interface Embedded {
  element: KeptElement
  shape: KeptElement
}
type EmbeddedObject = Sheet['objects'][number] & { embedded: Embedded; w: number; h: number }

const isEmbedded = (o: Sheet['objects'][number]): o is EmbeddedObject =>
  typeof o.w === 'number' &&
  typeof o.h === 'number' &&
  isRecord(o.embedded) &&
  isKeptElement(o.embedded.element) &&
  isKeptElement(o.embedded.shape)

const LOST = 'Objects of other programs that are embedded in sheets were left out.'
const ATTRIBUTES = ['progId', 'dvAspect', 'link', 'oleUpdate', 'autoLoad'] as const

// ---- reading ----

const SHAPE = /<v:shape\s/g
const SHAPE_END = '</v:shape>'

/** Where the shapes of a drawing of the older format stand in its text. */
export function shapePlaces(vml: string): { from: number; to: number }[] {
  const places: { from: number; to: number }[] = []
  let at = 0
  for (const { index } of vml.matchAll(SHAPE)) {
    if (index < at) continue
    const end = vml.indexOf(SHAPE_END, index)
    if (end < 0) break
    at = end + SHAPE_END.length
    places.push({ from: index, to: at })
  }
  return places
}

/** The shapes of a drawing of the older format by their numbers. */
function shapesIn(vml: string): Map<string, string> {
  const around = namespacesAt(vml, [parse(vml)])
  return new Map(
    shapePlaces(vml).map(place => {
      const number = /(?:\sid|\so:spid)="_x0000_s(\d+)"/.exec(vml.slice(place.from, place.to))?.[1] ?? ''
      return [number, cutOut(vml, place, around)]
    }),
  )
}

/** Finds what a sheet's drawing of the older format has of a shape, by its number. */
export function olderShapes(sheet: SheetReading): (number: number) => KeptElement | undefined {
  const path = sheet.rels.get(kid(sheet.part, 'legacyDrawing')?.attrs.get('id') ?? '')?.target ?? ''
  let shapes: Map<string, string> | null = null
  return number => {
    shapes ??= shapesIn(sheet.get(path) ?? '<xml/>')
    const shape = shapes.get(String(number))
    return shape === undefined ? undefined : keepElement(sheet, shape, sheet.relsOf(path))
  }
}

function read(sheet: SheetReading): void {
  const { part, rels, data, warnings } = sheet
  const list = kid(part, 'oleObjects')?.children ?? []
  const objects = list.flatMap(
    own => kid(own.name === 'oleObject' ? { ...own, children: [own] } : kid(own, 'Choice'), 'oleObject') ?? [],
  )
  if (objects.length === 0) return
  const shapeOf = olderShapes(sheet)
  const places = placesIn(data)
  const found = objects.flatMap((own: XmlNode, i) => {
    const shape = shapeOf(Number(own.attrs.get('shapeId')))
    const place =
      shape &&
      (placedControl(kid(own, 'objectPr'), places) ??
        placeOf(textOf(kid(kid(parse(shape.xml), 'ClientData'), 'Anchor')), places))
    const xml = tag('oleObject', {
      ...Object.fromEntries(ATTRIBUTES.map(name => [name, own.attrs.get(name)])),
      'r:id': own.attrs.get('id'),
    })
    if (!place) return []
    const element = keepElement(sheet, xml, rels)
    const embedded: Embedded = { element, shape }
    const program = own.attrs.get('progId')
    const name = program ? `Embedded object (${program})` : 'Embedded object'
    return [{ ...place, kind: 'kept', id: `ole${sheet.extra.sheetId}-${i}`, name, embedded }]
  })
  if (found.length < objects.length) warnings.add(LOST)
  data.objects = [...(data.objects ?? []), ...(found as NonNullable<typeof data.objects>)]
}

// ---- writing ----

/** Numbers of a sheet's shapes begin behind this many times its own number. */
const SHAPES_A_SHEET = 1024

/** The first number of each kind of shapes on a sheet, in their order: pictures are those of cells. */
export function shapeNumbers({ sheet, index }: SheetWriting) {
  const notes = (index + 1) * SHAPES_A_SHEET + 1
  const controls = notes + sheet.comments.size
  const embedded = controls + controlsIn(sheet.objects).length
  return { notes, controls, embedded, pictures: embedded + sheet.objects.filter(isEmbedded).length }
}

interface CellPicture {
  o: DrawingObject
  pictured: PicturedCells
  /** The object of the sheet that it is, or is in. */
  on: ControlObject
}

/** The pictures of cells on a sheet, those in groups included. */
export const cellPictures = ({ objects }: Sheet): CellPicture[] =>
  (objects as DrawingObject[]).flatMap(on =>
    Array.from(withMembers([on])).flatMap(o => {
      const { pictured } = o
      const isWhole = isRecord(pictured) && typeof pictured.cells === 'string' && isKeptElement(pictured.shape)
      return isWhole ? [{ o, pictured, on: on as ControlObject }] : []
    }),
  )

const PICTURE_TYPE =
  '<v:shapetype id="_x0000_t75" coordsize="21600,21600" o:spt="75" o:preferrelative="t" path="m@4@5l@4@11@9@11@9@5xe" filled="f" stroked="f"><v:stroke joinstyle="miter"/><v:path o:extrusionok="f" gradientshapeok="t" o:connecttype="rect"/><o:lock v:ext="edit" aspectratio="t"/></v:shapetype>'

/**
 * The shapes of embedded documents and pictures of cells in the drawing part at `path`, which gets what they refer to.
 */
export function embeddedShapes(writing: SheetWriting, path: string, rels: RelationshipList): string {
  const { sheet, out } = writing
  const first = shapeNumbers(writing).embedded
  const places = placesOf(sheet)
  const shapeXml = (shape: KeptElement, o: Parameters<typeof anchorOf>[0], i: number): string =>
    out.kept
      .element(shape, path, rels)
      .replace(/\so:spid="[^"]*"/, '')
      .replace(/\sid="[^"]*"/, ` id="_x0000_s${first + i}"`)
      .replace(/\stype="[^"]*"/, ' type="#_x0000_t75"')
      .replace(/(<x:Anchor>)[^<]*/, `$1${anchorOf(o, places)}`)
  const documents = sheet.objects.filter(isEmbedded)
  const shapes = documents.map((o, i) => shapeXml(o.embedded.shape, o, i))
  for (const { pictured, on } of cellPictures(sheet)) {
    const xml = shapeXml(pictured.shape, on, shapes.length)
    shapes.push(xml.replace(/(<x:FmlaPict>)[^<]*/, (_, start: string) => start + esc(pictured.cells)))
  }
  return shapes.length > 0 ? PICTURE_TYPE + shapes.join('') : ''
}

function write(writing: SheetWriting): string {
  const { sheet, out, rels, index } = writing
  const first = shapeNumbers(writing).embedded
  const objects = sheet.objects
    .filter(isEmbedded)
    .map(({ embedded }, i) =>
      out.kept
        .element(embedded.element, `xl/worksheets/sheet${index + 1}.xml`, rels)
        .replace(' r:id=', ` shapeId="${first + i}" r:id=`),
    )
  return objects.length > 0 ? tag('oleObjects', {}, objects.join('')) : ''
}

export const embedded: SheetFeature = { read, write: { oleObjects: write } }
