// Elements of a worksheet that no feature reads: they go back with the parts that they refer to, and the areas that
// they name follow their cells.
import { KEY } from '../../../core/index.ts'
import { escAttribute, kid, kids, parse, type XmlNode } from '../../../core/xml.ts'
import type { Rect } from '../../../types.ts'
import type { KeptSheet, KeptSheetElement } from '../../../workbook/kept.ts'
import type { ForeignRecord } from '../../../workbook/records.ts'
import type { SheetElement, SheetFeature, SheetReading, SheetWriting } from '../features.ts'
import { decodeRange, encodeRange } from '../references.ts'
import { linkedArea } from '../sheet/link-areas.ts'
import { keptNote } from '../sheet/notes.ts'
import { isLockedRange } from '../sheet/protection.ts'
import { exactSizes } from '../sheet/sizes.ts'
import { aboveFrozen, areasSaid } from '../sheet/view.ts'
import { keepElement, keepPart, keepRelationships } from './carried-parts.ts'
import { cutOut, namespacesAt, TextEdits } from './text.ts'

/** Elements that only this module reads. */
const KEPT = [
  'sheetCalcPr',
  'dataConsolidate',
  'phoneticPr',
  'customProperties',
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

// ---- reading ----

const AREAS = /\s(?:sqref|ref|r)="([A-Za-z$]+\d+(?:[\s:]+[A-Za-z$]+\d+)*)"/g
const areasIn = (xml: string): (Rect | null)[][] =>
  Array.from(xml.matchAll(AREAS), ([, areas = '']) => areas.split(/\s+/).map(decodeRange))

/** What a sheet's headers and footers say, as far as the program has them. */
export const textsSaid = (setup: ForeignRecord | null | undefined): string =>
  JSON.stringify([setup?.header ?? '', setup?.footer ?? ''])

const OF_PAGE = ['landscape', 'paper', 'scale', 'fitWide', 'fitTall', 'order', 'firstPage', 'blackWhite']

/** What a sheet's page setup says, as far as these elements have it. */
export function pageSaid(name: 'pageSetup' | 'pageMargins', setup: ForeignRecord | null | undefined): string {
  if (name === 'pageMargins') return JSON.stringify(setup?.margins ?? null)
  return JSON.stringify(OF_PAGE.map(field => setup?.[field]))
}

/** The page setup that said so; null when that can't be read. */
export function setupBefore(said = ''): ForeignRecord | null {
  try {
    const values: unknown = JSON.parse(said)
    if (!Array.isArray(values)) return null
    return Object.fromEntries(OF_PAGE.flatMap((field, i) => (values[i] === null ? [] : [[field, values[i]]])))
  } catch {
    return null
  }
}

/** Parts of a sheet that no element names. */
const OF_SHEET = /\/queryTable$/

/** What views say that the program has no setting for. */
const OF_VIEW = [
  'view',
  'showFormulas',
  'showZeros',
  'rightToLeft',
  'showRuler',
  'showOutlineSymbols',
  'showWhiteSpace',
]
/** The same of the sizes that rows have without content. */
const OF_SIZES = ['baseColWidth', 'customHeight', 'thickTop', 'thickBottom']
const attributesOf = (node: XmlNode | undefined, names: readonly string[]): string =>
  names.flatMap(name => (node?.attrs.has(name) ? [` ${name}="${escAttribute(node.attrs.get(name))}"`] : [])).join('')

/** The conversations about a sheet's cells: notes stand for them, which say where they came from. */
function threadsOf(sheet: SheetReading): KeptSheet['threads'] {
  const [id, rel] = [...sheet.rels].find(([, { type }]) => type.endsWith('/threadedComment')) ?? []
  const part = rel && keepPart(sheet, rel.target, true)
  if (!id || !part) return undefined
  const cells = parse(part.text ?? '').children.map(({ attrs }) => decodeRange(attrs.get('ref') ?? ''))
  return { rel: { id, type: rel.type, part }, cells }
}

/** Adds them again, at the cells of their notes; those whose notes were edited or deleted are left out. */
function writeThreads({ sheet, out, rels }: SheetWriting): void {
  const { rel, cells } = sheet.kept?.threads ?? {}
  const source = rel?.part?.text
  if (!rel?.part || source === undefined) return
  const edits = new TextEdits()
  let left = 0
  for (const [i, { from, to }] of parse(source).children.entries()) {
    const cell = cells?.[i]
    const note = cell && sheet.comments.get(KEY(cell.r1, cell.c1))
    const isThere = note && /^tc=/.test(keptNote(note)?.author ?? '')
    if (isThere) left++
    const xml = source.slice(from, to)
    edits.replace(from, to, isThere ? xml.replace(/(\sref=")[^"]*/, `$1${encodeRange(cell)}`) : '')
  }
  if (left === 0) return
  const text = edits.apply(source)
  out.kept.relate('xl/worksheets/sheet.xml', [{ ...rel, part: { ...rel.part, text } }], rels)
}

/** Keeps an element of the sheet with all that it needs by itself; `path` are those around it. */
function keep(
  sheet: SheetReading,
  node: XmlNode,
  path: readonly (XmlNode | undefined)[],
  said?: string,
): KeptSheetElement {
  const { source, rels } = sheet
  const around = path.filter(element => element !== undefined)
  let xml = cutOut(source, node, namespacesAt(source, [sheet.part, ...around]))
  // Some programs leave out what a printer said of a page, but still name it.
  const id = node.name === 'pageSetup' ? node.attrs.get('id') : undefined
  if (id !== undefined && !rels.has(id)) xml = xml.replace(/\s[\w.-]+:id="[^"]*"/, '')
  const name = path.at(-1)?.name === 'extLst' ? 'ext' : node.name
  return { name, element: keepElement(sheet, xml, rels), areas: areasIn(xml), ...(said !== undefined && { said }) }
}

/** What the sheet says of its pages. Without these elements, programs have margins and paper of their own. */
function pageElements(sheet: SheetReading): KeptSheetElement[] {
  const { pageSetup } = sheet.data
  return (['pageMargins', 'pageSetup'] as const).flatMap(name => {
    const node = kid(sheet.part, name)
    const said = pageSaid(name, pageSetup)
    const isPlain = !pageSetup && (name === 'pageMargins') === (node !== undefined)
    if (isPlain) return []
    return node ? keep(sheet, node, [], said) : { name, element: { xml: '', rels: [] }, areas: [], said }
  })
}

/** What links say besides their target: their tip, what they showed, and that several cells are one link. */
function linkElements(sheet: SheetReading): KeptSheetElement[] {
  const { part, data } = sheet
  const hyperlinks = kid(part, 'hyperlinks')
  const targets = new Map(data.links)
  return kids(hyperlinks, 'hyperlink').flatMap((node): KeptSheetElement[] => {
    const range = decodeRange(node.attrs.get('ref') ?? '')
    if (!range) return []
    const { r1, c1 } = range
    const target = targets.get(KEY(r1, c1)) ?? ''
    const isPlain =
      !node.attrs.has('tooltip') &&
      (node.attrs.get('display') ?? '') === (node.attrs.get('location') ?? '') &&
      r1 === range.r2 &&
      c1 === range.c2 &&
      // Two links beside or on each other would become one.
      ![KEY(r1, c1 - 1), KEY(r1, c1 + 1), KEY(r1 - 1, c1), KEY(r1 + 1, c1)].some(key => targets.get(key) === target)
    if (isPlain) return []
    const kept = keep(sheet, node, [hyperlinks], target)
    const { r2, c2 } = linkedArea(range, data)
    const isWhole = targets.get(KEY(r2, c2)) === target
    return [{ ...kept, areas: [...kept.areas, [isWhole ? { r1, c1, r2, c2 } : { r1, c1, r2: r1, c2: c1 }]] }]
  })
}

function read(sheet: SheetReading): void {
  const { part, source, rels, data } = sheet
  const ranges = kid(part, 'protectedRanges')
  const list = kid(part, 'extLst')
  const elements = [
    ...part.children.flatMap(node => {
      if (node.name === 'headerFooter') return keep(sheet, node, [], textsSaid(data.pageSetup))
      return (KEPT as readonly string[]).includes(node.name) ? keep(sheet, node, []) : []
    }),
    ...pageElements(sheet),
    ...linkElements(sheet),
    ...kids(ranges, 'protectedRange')
      .filter(isLockedRange)
      .map(node => keep(sheet, node, [ranges])),
    ...(list?.children ?? []).flatMap(node => {
      const [content] = node.children
      return content && !READ_EXTENSIONS.has(content.name) ? keep(sheet, node, [list]) : []
    }),
  ]
  const wanted = [...rels].filter(([, { type, external }]) => !external && OF_SHEET.test(type)).map(([id]) => id)
  const others = keepRelationships(sheet, rels, new Set(wanted))
  const threads = threadsOf(sheet)
  const view = attributesOf(kid(kid(part, 'sheetViews'), 'sheetView'), OF_VIEW)
  const sizes = attributesOf(kid(part, 'sheetFormatPr'), OF_SIZES)
  const outline = kid(kid(part, 'sheetPr'), 'outlinePr')
  const properties = outline ? cutOut(source, outline, new Map()) : ''
  const exact = exactSizes(data, sheet.st.digit)
  const selection = areasSaid(data.sel)
  const above = aboveFrozen(part)
  const said = {
    ...(others.length > 0 && { rels: others }),
    ...(threads && { threads }),
    ...(view && { view }),
    ...(selection && { selection }),
    ...(above && { above }),
    ...(sizes && { sizes }),
    ...(exact && { exact }),
    ...(properties && { properties }),
  }
  delete data.kept
  if (elements.length > 0 || Object.keys(said).length > 0) data.kept = { elements, ...said }
}

// ---- writing ----

export function elementXml({ out, rels, index }: SheetWriting, { element, areas }: KeptSheetElement): string {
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

export const keptElementsOf = ({ sheet }: SheetWriting, name: string): KeptSheetElement[] =>
  (sheet.kept?.elements ?? []).filter(kept => kept.name === name)

/** The kept elements of a name as text; `said` must be what the record of their feature said when they were read. */
export const keptXml = (writing: SheetWriting, name: string, said?: string): string =>
  keptElementsOf(writing, name)
    .filter(kept => kept.said === said)
    .map(kept => elementXml(writing, kept))
    .join('')

export const keptElements: SheetFeature = {
  read,
  write: {
    ...Object.fromEntries(KEPT.map(name => [name, (writing: SheetWriting) => keptXml(writing, name)])),
    'x14:others'(writing) {
      const { sheet, out, rels } = writing
      out.kept.relate('xl/worksheets/sheet.xml', sheet.kept?.rels ?? [], rels)
      writeThreads(writing)
      return keptXml(writing, 'ext')
    },
  },
}
