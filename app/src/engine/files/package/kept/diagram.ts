// Diagrams of other programs. Their data name a further part of the drawing, by an id of the drawing's own: it has the
// diagram as it was last laid out.
import type { KeptElement } from '../../../workbook/kept.ts'
import type { PackageReading, Relationships } from '../reading.ts'
import { keepPart, keepRelationships } from './carried-parts.ts'

const PICTURE = /(<[\w.-]+:dataModelExt\s[^>]*?\brelId=")([^"]*)"/

/** An element of a drawing with the pictures of the diagrams in it. They go back under `id`, which is no other's. */
export function withDiagrams(element: KeptElement, book: PackageReading, rels: Relationships, id: string): KeptElement {
  const kept = element.rels.flatMap((rel, i) => {
    const data = rel.type.endsWith('/diagramData') && rel.part ? keepPart(book, rel.part.path, true) : null
    const own = PICTURE.exec(data?.text ?? '')?.[2]
    const [picture] = own === undefined ? [] : keepRelationships(book, rels, new Set([own]))
    if (!data?.text || !picture) return [rel]
    const name = `${id}${i}`
    const text = data.text.replace(PICTURE, (_, start: string) => `${start}${name}"`)
    return [{ ...rel, part: { ...data, text } }, { ...picture, id: name, isFixed: true } as const]
  })
  return { ...element, rels: kept }
}
