// Parts that belong to the workbook as a whole and that no feature reads: other workbooks that formulas refer to,
// connections, queries, items of other programs.
import type { KeptBook, KeptRelationship } from '../../../workbook/kept.ts'
import { kid, kids, tag } from '../../../xml.ts'
import type { BookFeature, BookReading, PackageWriting } from '../features.ts'
import { isOwnItem } from '../own-items.ts'
import type { Relationship, Relationships } from '../reading.ts'
import type { RelationshipList } from '../relationships.ts'
import { keepPart, keepRelationships } from './parts.ts'

/** The last words of the types of relationships that are carried on as they are. */
const OF_WORKBOOK = new Set(['connections', 'customXml', 'person', 'xmlMaps', 'customData', 'volatileDependencies'])
const OF_PACKAGE = new Set(['classificationlabels', 'extensibility', 'customXml'])

const kindOf = ({ type }: Relationship): string => type.slice(type.lastIndexOf('/') + 1)

function keptOf(book: BookReading, rels: Relationships, kinds: ReadonlySet<string>): KeptRelationship[] {
  const wanted = [...rels].filter(
    ([, rel]) => kinds.has(kindOf(rel)) && !rel.external && !isOwnItem(book.get(rel.target) ?? ''),
  )
  return keepRelationships(book, rels, new Set(wanted.map(([id]) => id)))
}

function read(book: BookReading): void {
  const { part, rels } = book
  const references = kids(kid(part, 'externalReferences'), 'externalReference')
  const kept: KeptBook = {
    links: references.map(({ attrs }) => keepPart(book, rels.get(attrs.get('id') ?? '')?.target ?? '')),
    rels: keptOf(book, rels, OF_WORKBOOK),
    packageRels: keptOf(book, book.relsOf(''), OF_PACKAGE),
  }
  if (kept.rels.some(({ part: item }) => item && /DataMashup/.test((book.get(item.path) ?? '').slice(0, 2000)))) {
    book.remarks.add("This workbook's queries are kept in the file, but can't be refreshed here.")
  }
  if (Object.values(kept).some(list => list.length > 0)) book.wb.kept = kept
}

/** Adds kept parts to those that a part at `folder` refers to. */
export function addKept(
  { kept }: PackageWriting,
  list: readonly KeptRelationship[],
  rels: RelationshipList,
  folder: string,
): void {
  for (const { type, part } of list) {
    if (!part) continue
    const path = kept.add(part)
    rels.add(type, path.startsWith(folder) ? path.slice(folder.length) : `../${path}`)
  }
}

/** The element that numbers the other workbooks which formulas read. */
export function linksXml({ wb, kept, rels }: PackageWriting): string {
  const links = (wb.kept?.links ?? []).flatMap(part => {
    if (!part) return []
    const path = kept.add(part).slice('xl/'.length)
    return [tag('externalReference', { 'r:id': rels.add('externalLink', path) })]
  })
  return links.length > 0 ? tag('externalReferences', {}, links.join('')) : ''
}

export const keptParts: BookFeature = {
  read,
  addParts(out) {
    addKept(out, out.wb.kept?.rels ?? [], out.rels, 'xl/')
  },
}
