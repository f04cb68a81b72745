// Controls on sheets. Form controls stand in the drawing of the older format; those of the newer kind have a part each,
// which goes back as it came. What the program itself keeps of them is in an item of its own.

import { kid, tag, type XmlNode } from '../../../core/xml.ts'
import { isControlObject, withCellValue } from '../../../drawing/controls.ts'
import { placesIn, placesOf } from '../../../drawing/pixel-places.ts'
import { isKeptElement, type KeptElement, type KeptPart } from '../../../workbook/kept.ts'
import { isRecord } from '../../../workbook/plain-data.ts'
import { changedBytes, controlElements, readActiveX } from '../drawing/activex.ts'
import {
  anchorOf,
  asInFile,
  type ControlObject,
  controlsIn,
  controlsVml,
  readVmlControls,
} from '../drawing/control-shapes.ts'
import type { SheetFeature, SheetReading, SheetWriting } from '../features.ts'
import { keepElement } from '../kept/carried-parts.ts'
import { XDR } from '../namespaces.ts'
import type { RelationshipList } from '../relationships.ts'
import { olderShapes, shapeNumbers } from './embedded.ts'

const UNREADABLE = 'Some form controls could not be read and were left out.'
const EMU = 9525

type Ocx = NonNullable<ControlObject['ocx']>
const ocxOf = ({ ocx }: ControlObject): Ocx | null =>
  isRecord(ocx) && isKeptElement(ocx.element) && isKeptElement(ocx.shape) ? ocx : null

/** Counts what is read, so that no two controls get one id. */
let read = 0
const idOf = (kind: 'vml-' | 'ax'): string => `${kind}${Date.now().toString(36)}${(read++).toString(36)}`

// ---- reading ----

/** How to keep the shapes of controls, by their numbers, and elements together with their shapes. */
function keeperOf(sheet: SheetReading) {
  const shapeOf = olderShapes(sheet)
  const elementOf = (element: XmlNode): Ocx | undefined => {
    const shape = shapeOf(Number(element.attrs.get('shapeId')))
    const properties = kid(element, 'controlPr')
    if (!shape || !properties) return undefined
    const { id, linkedCell: _, listFillRange: __, macro: ___, ...own } = Object.fromEntries(properties.attrs)
    const xml = tag('control', { 'r:id': element.attrs.get('id') }, tag('controlPr', { ...own, 'r:id': id }))
    return { element: keepElement(sheet, xml, sheet.rels), shape }
  }
  return { shapeOf, elementOf }
}

function readControls(sheet: SheetReading): void {
  const { part, rels, get, data, warnings } = sheet
  const places = placesIn(data)
  const path = rels.get(kid(part, 'legacyDrawing')?.attrs.get('id') ?? '')?.target
  const vml = path === undefined ? null : get(path)
  const elements = new Map(controlElements(sheet).map(own => [Number(own.attrs.get('shapeId')), own]))
  const { shapeOf, elementOf } = keeperOf(sheet)
  const found: object[] = []
  try {
    const said = { elements, keep: shapeOf }
    if (vml !== null) found.push(...readVmlControls(vml, places, said).map(own => ({ ...own, id: idOf('vml-') })))
  } catch (failure) {
    warnings.add(UNREADABLE, failure)
  }
  found.push(...readActiveX(sheet, places, elementOf).map(own => ({ ...own, id: idOf('ax') })))
  if (found.length > 0) data.objects = [...(data.objects ?? []), ...(found as NonNullable<typeof data.objects>)]
}

// ---- writing ----

/** The shapes of a sheet's controls in the drawing part at `path`, which gets what they refer to; "" without any. */
export function controlShapes(writing: SheetWriting, path: string, rels: RelationshipList): string {
  const { sheet, out } = writing
  const places = placesOf(sheet)
  const objects = sheet.objects.map(o => (isControlObject(o) ? withCellValue(o, sheet) : o))
  return controlsVml(objects, places, shapeNumbers(writing).controls, (made, o, id) => {
    const ocx = ocxOf(o)
    if (!ocx) return isKeptElement(o.vml) ? asInFile(out.kept.element(o.vml, path, rels), made) : made
    return out.kept
      .element(ocx.shape, path, rels)
      .replace(/\so:spid="[^"]*"/, '')
      .replace(/\sid="[^"]*"/, ` id="_x0000_s${id}"`)
      .replace(/\stype="[^"]*"/, ' type="#_x0000_t201"')
      .replace(/(<x:Anchor>)[^<]*/, `$1${anchorOf(o, places)}`)
  })
}

/** What a control's element refers to, with the value that the control has now. */
function elementNow({ control }: ControlObject, { element, bytes: saved }: Ocx): KeptElement {
  const bytes = saved === undefined ? null : changedBytes(control, saved)
  if (!bytes) return element
  const changed = (part: KeptPart): KeptPart => ({ path: part.path, type: part.type, bytes })
  const rels = element.rels.map(rel => {
    const own = rel.part?.rels
    if (!rel.part || !own) return rel
    return { ...rel, part: { ...rel.part, rels: own.map(r => (r.part ? { ...r, part: changed(r.part) } : r)) } }
  })
  return { ...element, rels }
}

/** The element of a control whose part goes back. */
function controlXml(writing: SheetWriting, o: ControlObject, ocx: Ocx, shape: number): string {
  const { sheet, out, rels, index } = writing
  const { linked, items } = o.control
  const [c1, x1, r1, y1, c2, x2, r2, y2] = anchorOf(o, placesOf(sheet)).split(', ').map(Number)
  const corner = (name: string, c = 0, x = 0, r = 0, y = 0): string =>
    `<${name}><xdr:col>${c}</xdr:col><xdr:colOff>${x * EMU}</xdr:colOff><xdr:row>${r}</xdr:row><xdr:rowOff>${y * EMU}</xdr:rowOff></${name}>`
  const anchor = tag('anchor', { moveWithCells: 1 }, corner('from', c1, x1, r1, y1) + corner('to', c2, x2, r2, y2))
  const kept = out.kept.element(elementNow(o, ocx), `xl/worksheets/sheet${index + 1}.xml`, rels)
  const [, id = '', properties = ''] = /^<control r:id="([^"]*)"><controlPr([^>]*?)\/?>/.exec(kept) ?? []
  const cells = tag('c', { linkedCell: linked || undefined, listFillRange: items || undefined }).slice(2, -2)
  const attributes = { shapeId: shape, 'r:id': id, name: o.name || undefined }
  const whole = tag('control', attributes, `<controlPr${properties}${cells}>${anchor}</controlPr>`)
  return (
    '<mc:AlternateContent xmlns:mc="http://schemas.openxmlformats.org/markup-compatibility/2006">' +
    '<mc:Choice xmlns:x14="http://schemas.microsoft.com/office/spreadsheetml/2009/9/main" Requires="x14">' +
    `${whole}</mc:Choice><mc:Fallback>${tag('control', attributes)}</mc:Fallback></mc:AlternateContent>`
  )
}

function write(writing: SheetWriting): string {
  const first = shapeNumbers(writing).controls
  const elements = controlsIn(writing.sheet.objects).map((o, i) => {
    const ocx = ocxOf(o)
    return ocx ? controlXml(writing, o, ocx, first + i) : ''
  })
  return elements.some(Boolean) ? tag('controls', { 'xmlns:xdr': XDR }, elements.join('')) : ''
}

export const controls: SheetFeature = { read: readControls, write: { controls: write } }
