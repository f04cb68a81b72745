// Parts that belong to the workbook as a whole and that no feature reads: other workbooks that formulas refer to,
// connections, queries, items of other programs.

import { escAttribute, HDR, kid, kids, parse, tag, type XmlNode } from '../../../core/xml.ts'
import type { Chart } from '../../../drawing/records.ts'
import { themeXml } from '../../../styles/themes.ts'
import type { KeptBook, KeptPart, KeptRelationship } from '../../../workbook/kept.ts'
import type { LinkRecord } from '../../../workbook/records.ts'
import type { Workbook } from '../../../workbook/workbook.ts'
import type { BookFeature, BookReading, PackageWriting } from '../features.ts'
import { MAIN, R } from '../namespaces.ts'
import { isOwnItem } from '../own-items.ts'
import { type Relationship, type Relationships, relationshipOf } from '../reading.ts'
import { addressOf, NO_ADDRESS, pathOfAddress, relativeTo } from '../relationships.ts'
import { stylesSaid } from '../styles/keep.ts'
import { StylePools } from '../styles/pools.ts'
import { keepPart, keepRelationships } from './carried-parts.ts'
import { keptMetadata } from './metadata.ts'
import { saidBy } from './said.ts'
import { cutOut, namespacesAt } from './text.ts'

/** The last words of the types of relationships that are carried on as they are. */
const OF_WORKBOOK = new Set(['connections', 'customXml', 'person', 'xmlMaps', 'customData', 'volatileDependencies'])
/** Those of the parts that describe pictures and data types in cells. */
const OF_VALUES = new Set([
  'rdRichValue',
  'rdRichValueStructure',
  'rdRichValueTypes',
  'rdArray',
  'rdSupportingPropertyBag',
  'rdSupportingPropertyBagStructure',
  'richStyles',
  'richValueRel',
  'rdRichValueWebImage',
])
const OF_PACKAGE = new Set(['classificationlabels', 'extensibility', 'customXml'])

/** Signatures vouch for the parts of a package as they are, so none outlives a change. */
const OF_SIGNATURES = '/digital-signature/'

const kindOf = ({ type }: Relationship): string => type.slice(type.lastIndexOf('/') + 1)

function keptOf(book: BookReading, rels: Relationships, kinds: ReadonlySet<string>): KeptRelationship[] {
  const found = [...rels].filter(([, rel]) => kinds.has(kindOf(rel)) && !rel.external)
  // Thousands may lead to one part, which is read once.
  const targets = new Set(found.map(([, { target }]) => target))
  for (const target of targets) if (isOwnItem(book.get(target) ?? '')) targets.delete(target)
  const wanted = found.filter(([, { target }]) => targets.has(target))
  return keepRelationships(book, rels, new Set(wanted.map(([id]) => id)))
}

/** What workbooks say that the program has no setting for. */
const SETTINGS: [element: string, path: string[], attributes: string[]][] = [
  [
    'workbookPr',
    ['workbookPr'],
    [
      'showObjects',
      'showBorderUnselectedTables',
      'filterPrivacy',
      'promptedSolutions',
      'showInkAnnotation',
      'backupFile',
      'saveExternalLinkValues',
      'updateLinks',
      'hidePivotFieldList',
      'showPivotChartFilter',
      'publishItems',
      'checkCompatibility',
      'autoCompressPictures',
    ],
  ],
  [
    'workbookView',
    ['bookViews', 'workbookView'],
    ['showHorizontalScroll', 'showVerticalScroll', 'showSheetTabs', 'tabRatio', 'autoFilterDateGrouping'],
  ],
  ['calcPr', ['calcPr'], ['refMode', 'calcCompleted', 'calcOnSave', 'concurrentCalc', 'concurrentManualCount']],
]

function settingsOf(part: XmlNode): KeptBook['settings'] {
  const found = SETTINGS.flatMap(([element, path, names]) => {
    const node = path.reduce<XmlNode | undefined>(kid, part)
    const own = names.filter(name => node?.attrs.has(name))
    return own.length > 0
      ? [[element, own.map(name => ` ${name}="${escAttribute(node!.attrs.get(name))}"`).join('')]]
      : []
  })
  return found.length > 0 ? Object.fromEntries(found) : undefined
}

/** An element of the workbook part with what its file said besides. */
export const withSettings = ({ kept }: Workbook, element: string, xml: string): string =>
  xml.replace('/>', `${kept?.settings?.[element] ?? ''}/>`)

/** The table styles that people made. */
function tableStylesOf(book: BookReading): KeptBook['tableStyles'] {
  const source = book.get(relationshipOf(book.rels, 'styles')?.target ?? '')
  const root = source === null ? undefined : parse(source)
  const list = kid(root, 'tableStyles')
  if (source === null || !root || !list || list.children.length === 0) return undefined
  const xml = cutOut(source, list, namespacesAt(source, [root]))
  const used = new Set(Array.from(xml.matchAll(/\sdxfId="(\d+)"/g), ([, id]) => Number(id)))
  return { xml, formats: Object.fromEntries([...used].map(id => [id, book.st.dxfText(id) ?? '<dxf/>'])) }
}

/** The element of table styles that people made; "" without any. */
export function tableStylesXml({ wb, styles }: PackageWriting): string {
  const { xml = '', formats = {} } = wb.kept?.tableStyles ?? {}
  return xml.replace(
    /(\sdxfId=")(\d+)"/g,
    (_, start: string, id: string) => `${start}${styles.keptDxf(formats[id] ?? '<dxf/>')}"`,
  )
}

/** Adds the theme's part as it was read, unless the workbook has another theme now. */
export function addKeptTheme({ wb, kept }: PackageWriting): boolean {
  const theme = wb.kept?.theme
  if (!theme || theme.said !== saidBy(wb.theme)) return false
  kept.add({ ...theme.part, path: 'xl/theme/theme1.xml' })
  return true
}

/** Connections travel with a data model, which some of them serve. */
const isOfModel = ({ wb }: BookReading, { part }: KeptRelationship): boolean =>
  part !== undefined && part.path === wb.keptModel?.connections?.part.path

function read(book: BookReading): void {
  const { part, rels } = book
  const references = kids(kid(part, 'externalReferences'), 'externalReference')
  const kept: KeptBook = {
    links: references.map(({ attrs }) => keepPart(book, rels.get(attrs.get('id') ?? '')?.target ?? '', true)),
    rels: keptOf(book, rels, OF_WORKBOOK).filter(rel => !isOfModel(book, rel)),
    packageRels: keptOf(book, book.relsOf(''), OF_PACKAGE),
  }
  if ([...book.relsOf('').values()].some(({ type }) => type.includes(OF_SIGNATURES))) {
    book.warnings.add('This workbook is signed. The signature ends when you save over the file.')
  }
  const metadata = keptMetadata(book.get(relationshipOf(rels, 'sheetMetadata')?.target ?? ''))
  if (metadata) {
    kept.metadata = metadata
    kept.rels.push(...keptOf(book, rels, OF_VALUES))
    book.remarks.add('Pictures and data types in cells are kept in the file, but show as errors here.')
  }
  const themePath = relationshipOf(rels, 'theme')?.target ?? ''
  // The program would write its own again.
  const theme = book.get(themePath) === HDR + themeXml(book.wb.theme) ? null : keepPart(book, themePath)
  if (theme) kept.theme = { part: theme, said: saidBy(book.wb.theme) }
  const styles = tableStylesOf(book)
  if (styles) kept.tableStyles = styles
  if (kept.rels.some(({ part: item }) => item && /DataMashup/.test((book.get(item.path) ?? '').slice(0, 2000)))) {
    book.remarks.add("This workbook's queries are kept in the file, but can't be refreshed here.")
  }
  const found = book.st.keep()
  const formats = found && !StylePools.areOwn(found, book.wb.theme.fonts.minor) ? found : undefined
  if (formats) kept.styles = { ...formats, said: stylesSaid(book.wb) }
  const macros = relationshipOf(rels, 'vbaProject')?.target
  const macroRels = macros === undefined ? [] : keepRelationships(book, book.relsOf(macros))
  if (macroRels.length > 0) kept.macroRels = macroRels
  const settings = settingsOf(part)
  if (settings) kept.settings = settings
  const readings = [...(book.readings ?? [])].filter(([, xml]) => xml !== '')
  if (readings.length > 0) kept.readings = readings
  if (book.date1904) kept.from1904 = true
  const hasLists = readings.length + kept.links.length + kept.rels.length + kept.packageRels.length > 0
  if (theme || styles || formats || settings || kept.metadata || kept.macroRels || kept.from1904 || hasLists) {
    book.wb.kept = kept
  }
}

/** The part of another workbook with the path that it has now; what was forgotten keeps only its number. */
function linkedPart(part: KeptPart, link: LinkRecord | undefined): KeptPart {
  const { rels = [] } = part
  if (!link) {
    const [rel] = rels
    const id = rel?.id ?? 'rId1'
    const book = tag('externalBook', { 'xmlns:r': R, 'r:id': id })
    const text = HDR + tag('externalLink', { xmlns: MAIN }, book)
    const type = `${R}/externalLinkPath`
    return { path: part.path, type: part.type, text, rels: [{ id, type, address: NO_ADDRESS }] }
  }
  // Some parts name other ways to the same workbook beside it.
  const isThere = rels.some(({ address }) => address !== undefined && pathOfAddress(address) === link.target)
  const moved = rels.map(rel =>
    isThere || rel.address === undefined ? rel : { ...rel, address: addressOf(link.target) },
  )
  return { ...part, rels: moved, ...(part.text !== undefined && { text: withValues(part.text, link.values) }) }
}

/** The part of another workbook with the values that it had when it was last read. */
const withValues = (text: string, values: string | undefined): string =>
  values === undefined
    ? text
    : text
        .replace(/<sheetDataSet(?:\s[^>]*)?(?:\/>|>.*?<\/sheetDataSet>)/s, '')
        .replace('</externalBook>', () => `${values}</externalBook>`)

/** Whether something besides cells still calls another workbook by its number. */
const isCalledElsewhere = ({ names, sheets }: Workbook): boolean =>
  [...names.values()].some(({ formula }) => /\[\d+\]/.test(formula)) ||
  sheets.some(({ charts }) => charts.some(hasKept))
const hasKept = ({ kept }: Chart): boolean => /\[\d+\]/.test(kept?.part.text ?? '')

/** The element that numbers the other workbooks which formulas read. */
export function linksXml({ wb, kept, rels }: PackageWriting): string {
  const parts = wb.kept?.links ?? []
  const known = wb.props.links ?? []
  // Records from before links had numbers say nothing about what was forgotten.
  const areNumbered = known.every(({ n }) => n !== undefined)
  if (known.length === 0 && !isCalledElsewhere(wb)) return ''
  const links = parts.flatMap((part, i) => {
    if (!part) return []
    const now = areNumbered
      ? linkedPart(
          part,
          known.find(({ n }) => n === i + 1),
        )
      : part
    const path = relativeTo('xl/workbook.xml', kept.add(now))
    return [tag('externalReference', { 'r:id': rels.add('externalLink', path) })]
  })
  return links.length > 0 ? tag('externalReferences', {}, links.join('')) : ''
}

export const keptParts: BookFeature = {
  read,
  addParts(out) {
    out.kept.relate('xl/workbook.xml', out.wb.kept?.rels ?? [], out.rels)
  },
}
