// Parts of a package that the program doesn't read are carried with what refers to them, packed as they came, and
// get a free name when the workbook is saved.
import type { KeptElement, KeptPart, KeptRelationship } from '../../../workbook/kept.ts'
import type { PackageReading, Relationships } from '../reading.ts'
import { RelationshipList, relativeTo } from '../relationships.ts'
import type { PackageWriting } from '../writing.ts'
import type { PackedData } from '../zip.ts'

// ---- reading ----

/** Parts nested deeper, or in circles, are left out. */
const DEEPEST = 8

export function keepRelationships(
  book: PackageReading,
  rels: Relationships,
  ids?: ReadonlySet<string>,
  above: readonly string[] = [],
): KeptRelationship[] {
  return [...(ids ?? rels.keys())].flatMap((id): KeptRelationship[] => {
    const rel = rels.get(id)
    if (!rel) return []
    const { type, target, external } = rel
    if (external) return [{ id, type, address: target }]
    const part = above.includes(target) || above.length > DEEPEST ? null : keepPart(book, target, false, above)
    return part ? [{ id, type, part }] : []
  })
}

/** Packed parts as texts: all who keep one share its text, which can be very long. */
const packedTexts = new WeakMap<PackedData, string>()
function packedText(packed: PackedData): string {
  let text = packedTexts.get(packed)
  if (text === undefined) packedTexts.set(packed, (text = packed.data.toBase64()))
  return text
}

/** A part with all that it refers to; null when the package lacks it. `asText` keeps it so that it can be changed. */
export function keepPart(
  book: PackageReading,
  path: string,
  asText = false,
  above: readonly string[] = [],
): KeptPart | null {
  const packed = asText ? null : book.packed(path)
  const text = packed ? null : book.get(path)
  if (!packed && text === null) return null
  const rels = keepRelationships(book, book.relsOf(path), undefined, [...above, path])
  return {
    path,
    type: book.typeOf(path),
    ...(packed && { packed: { ...packed, data: packedText(packed) } }),
    ...(text !== null && { text }),
    ...(rels.length > 0 && { rels }),
  }
}

const RELATION = /\s([\w.-]+):[\w.-]+="([^"]*)"/g

/** An element with the parts that it names. */
export function keepElement(book: PackageReading, xml: string, rels: Relationships): KeptElement {
  const ids = new Set(Array.from(xml.matchAll(RELATION), ([, , id = '']) => id))
  return { xml, rels: rels.size === 0 ? [] : keepRelationships(book, rels, ids) }
}

// ---- writing ----

/** Adds kept parts to a package that is written, each once however many refer to it. */
export class KeptParts {
  private readonly out: PackageWriting
  private readonly known = new Map<string, string>()

  constructor(out: PackageWriting) {
    this.out = out
  }

  /** Adds a part and gives its path; `text` takes the place of its own. */
  add(part: KeptPart, text = part.text): string {
    const { out } = this
    const { path, type, packed, bytes, rels = [] } = part
    const isShared = packed && !rels.some(({ part }) => part?.bytes)
    const key = isShared && `${path}|${packed.crc}|${packed.size}`
    const known = key && this.known.get(key)
    if (known) return known
    const name = out.freeName(path)
    if (key) this.known.set(key, name)
    out.addPart(name, packed ? { ...packed, data: Uint8Array.fromBase64(packed.data) } : (bytes ?? text ?? ''), type)
    const own = new RelationshipList()
    for (const rel of rels) own.keep(rel.id, rel.type, ...this.target(name, rel))
    out.addRelationships(name, own)
    return name
  }

  private target(from: string, { part, address = '' }: KeptRelationship): [target: string, external: boolean] {
    return part ? [relativeTo(from, this.add(part)), false] : [address, true]
  }

  /** Has the part at `path` refer to kept parts that it doesn't name. */
  relate(path: string, kept: readonly KeptRelationship[], list: RelationshipList): void {
    for (const rel of kept) list.add(rel.type, ...this.target(path, rel))
  }

  /** The text of an element that becomes part of the one at `path`, whose relationships it joins. */
  element({ xml, rels }: KeptElement, path: string, list: RelationshipList): string {
    if (rels.length === 0) return xml
    const ids = new Map<string, string>()
    for (const rel of rels) {
      const target = this.target(path, rel)
      if (rel.isFixed) list.keep(rel.id, rel.type, ...target)
      else ids.set(rel.id, list.add(rel.type, ...target))
    }
    return xml.replace(RELATION, (whole, prefix: string, id: string) => {
      const now = prefix === 'xmlns' ? undefined : ids.get(id)
      return now === undefined ? whole : `${whole.slice(0, whole.length - id.length - 1)}${now}"`
    })
  }
}
