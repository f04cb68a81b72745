// Elements of a worksheet that no feature reads: they go back with the parts that they refer to, and the areas that
// they name follow their cells.
import type { Rect } from '../../../types.ts'
import type { KeptSheetElement } from '../../../workbook/kept.ts'
import type { ForeignRecord } from '../../../workbook/records.ts'
import { kid, type XmlNode } from '../../../xml.ts'
import type { SheetElement, SheetFeature, SheetReading, SheetWriting } from '../features.ts'
import { decodeRange, encodeRange } from '../references.ts'
import { keepElement } from './parts.ts'
import { cutOut, namespacesAt } from './text.ts'

/** Elements that only this module reads. */
const KEPT = [
  'sheetCalcPr',
  'scenarios',
  'dataConsolidate',
  'phoneticPr',
  'customProperties',
  'cellWatches',
  'ignoredErrors',
  'smartTags',
  'legacyDrawingHF',
  'webPublishItems',
] as const satisfies readonly SheetElement[]

/** What stands in the extensions that features read. */
const READ_EXTENSIONS = new Set([
  'conditionalFormattings',
  'dataValidations',
  'sparklineGroups',
  'slicerList',
  'timelineRefs',
])

const EMBEDDED = 'Objects of other programs that are embedded in sheets were left out.'

// ---- reading ----

const AREAS = /\s(?:sqref|ref|r)="([A-Za-z$]+\d+(?:[\s:]+[A-Za-z$]+\d+)*)"/g
const areasIn = (xml: string): (Rect | null)[][] =>
  Array.from(xml.matchAll(AREAS), ([, areas = '']) => areas.split(/\s+/).map(decodeRange))

/** What a sheet's headers and footers say, as far as the program has them. */
export const textsSaid = (setup: ForeignRecord | null | undefined): string =>
  JSON.stringify([setup?.header ?? '', setup?.footer ?? ''])

function read(sheet: SheetReading): void {
  const { part, source, rels, data, warnings } = sheet
  const keep = (name: string, node: XmlNode, path: readonly XmlNode[], said?: string): KeptSheetElement => {
    const xml = cutOut(source, node, namespacesAt(source, path))
    return { name, element: keepElement(sheet, xml, rels), areas: areasIn(xml), ...(said !== undefined && { said }) }
  }
  const elements = part.children.flatMap(node => {
    if (node.name === 'headerFooter') return [keep(node.name, node, [part], textsSaid(data.pageSetup))]
    return (KEPT as readonly string[]).includes(node.name) ? [keep(node.name, node, [part])] : []
  })
  const list = kid(part, 'extLst')
  for (const node of list?.children ?? []) {
    const [content] = node.children
    if (content && !READ_EXTENSIONS.has(content.name)) elements.push(keep('ext', node, [part, list!]))
  }
  if (kid(part, 'oleObjects')) warnings.add(EMBEDDED)
  if (elements.length > 0) data.kept = { elements }
}

// ---- writing ----

function elementXml({ out, rels, index }: SheetWriting, { element, areas }: KeptSheetElement): string {
  let at = 0
  let isEmpty = false
  const xml = element.xml.replace(AREAS, (whole, text: string) => {
    const own = areas[at++] ?? []
    const now = own.filter(area => area !== null).map(encodeRange)
    if (now.length === 0) isEmpty = true
    const before = text.split(/\s+/).map(area => decodeRange(area))
    const isSame = before.length === now.length && before.every((area, i) => area && encodeRange(area) === now[i])
    return isSame ? whole : whole.replace(text, now.join(' '))
  })
  // Nothing is left of some of its cells.
  if (isEmpty) return ''
  return out.kept.element({ ...element, xml }, `xl/worksheets/sheet${index + 1}.xml`, rels)
}

/** The kept elements of a name; `said` must be what the record of their feature said when they were read. */
export const keptXml = (writing: SheetWriting, name: string, said?: string): string =>
  (writing.sheet.kept?.elements ?? [])
    .filter(kept => kept.name === name && kept.said === said)
    .map(kept => elementXml(writing, kept))
    .join('')

export const keptElements: SheetFeature = {
  read,
  write: {
    ...Object.fromEntries(KEPT.map(name => [name, (writing: SheetWriting) => keptXml(writing, name)])),
    'x14:others': writing => keptXml(writing, 'ext'),
  },
}
