// Documents of other programs that stand on a sheet: here they are frames that can be moved, and go back with all
// that their file has of them. Their places are in the drawing of the older format, among the boxes of notes.

import { kid, parse, tag, textOf, type XmlNode } from '../../../core/xml.ts'
import { placesIn, placesOf } from '../../../drawing/pixel-places.ts'
import { isKeptElement, type KeptElement } from '../../../workbook/kept.ts'
import { isRecord } from '../../../workbook/plain-data.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import { placedControl } from '../drawing/anchors.ts'
import { anchorOf, controlsIn, placeOf } from '../drawing/control-shapes.ts'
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

/** The shapes of a drawing of the older format by their numbers. */
export function shapesIn(vml: string): Map<string, string> {
  const around = namespacesAt(vml, [parse(vml)])
  return new Map(
    Array.from(vml.matchAll(/<v:shape\s[\s\S]*?<\/v:shape>/g), found => {
      const [text] = found
      const number = /(?:\sid|\so:spid)="_x0000_s(\d+)"/.exec(text)?.[1] ?? ''
      return [number, cutOut(vml, { from: found.index, to: found.index + text.length }, around)]
    }),
  )
}

function read(sheet: SheetReading): void {
  const { part, rels, data, warnings } = sheet
  const list = kid(part, 'oleObjects')?.children ?? []
  const objects = list.flatMap(
    own => kid(own.name === 'oleObject' ? { ...own, children: [own] } : kid(own, 'Choice'), 'oleObject') ?? [],
  )
  if (objects.length === 0) return
  const path = rels.get(kid(part, 'legacyDrawing')?.attrs.get('id') ?? '')?.target ?? ''
  const shapes = shapesIn(sheet.get(path) ?? '<xml/>')
  const places = placesIn(data)
  const found = objects.flatMap((own: XmlNode, i) => {
    const shape = shapes.get(own.attrs.get('shapeId') ?? '')
    const place =
      shape &&
      (placedControl(kid(own, 'objectPr'), places) ??
        placeOf(textOf(kid(kid(parse(shape), 'ClientData'), 'Anchor')), places))
    const xml = tag('oleObject', {
      ...Object.fromEntries(ATTRIBUTES.map(name => [name, own.attrs.get(name)])),
      'r:id': own.attrs.get('id'),
    })
    if (!place) return []
    const element = keepElement(sheet, xml, rels)
    const embedded: Embedded = { element, shape: keepElement(sheet, shape, sheet.relsOf(path)) }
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

/** The numbers that the shapes of a sheet have: notes first, then controls, then embedded documents. */
export function shapeNumbers({ sheet, index }: SheetWriting): { notes: number; controls: number; embedded: number } {
  const notes = (index + 1) * SHAPES_A_SHEET + 1
  const controls = notes + sheet.comments.size
  return { notes, controls, embedded: controls + controlsIn(sheet.objects).length }
}

const PICTURE_TYPE =
  '<v:shapetype id="_x0000_t75" coordsize="21600,21600" o:spt="75" o:preferrelative="t" path="m@4@5l@4@11@9@11@9@5xe" filled="f" stroked="f"><v:stroke joinstyle="miter"/><v:path o:extrusionok="f" gradientshapeok="t" o:connecttype="rect"/><o:lock v:ext="edit" aspectratio="t"/></v:shapetype>'

/** The shapes of embedded documents in the drawing part at `path`, which gets what they refer to. */
export function embeddedShapes(writing: SheetWriting, path: string, rels: RelationshipList): string {
  const { sheet, out } = writing
  const first = shapeNumbers(writing).embedded
  const places = placesOf(sheet)
  const shapes = sheet.objects.filter(isEmbedded).map((o, i) =>
    out.kept
      .element(o.embedded.shape, path, rels)
      .replace(/\so:spid="[^"]*"/, '')
      .replace(/\sid="[^"]*"/, ` id="_x0000_s${first + i}"`)
      .replace(/\stype="[^"]*"/, ' type="#_x0000_t75"')
      .replace(/(<x:Anchor>)[^<]*/, `$1${anchorOf(o, places)}`),
  )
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
