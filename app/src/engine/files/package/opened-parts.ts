// The parts of an opened package. Only those are unpacked that others refer to, each once; whatever is not as it was
// packed is noted, so that a damaged file is not taken for a whole one.

import { utf8Part, utf8Text, xmlText } from '../../core/platform.ts'
import { readableXml } from '../../core/xml.ts'
import { ArrivingPart, type UnpackBeside } from './arriving-part.ts'
import { contentTypes } from './content-types.ts'
import type { PackageReading, Relationships } from './reading.ts'
import { readRelationships, relsPath } from './relationships.ts'
import { isStrict, usualForm } from './usual-form.ts'
import { Archive, type PackedData } from './zip.ts'

export interface PackageParts extends Pick<PackageReading, 'get' | 'getBin' | 'packed' | 'typeOf' | 'relsOf'> {
  /** What is wrong with the file, each as the end of "This file is damaged: …". */
  damage: Set<string>
  /** A worksheet. The bytes of a large one may come while it is read. */
  sheet(path: string): ArrivingPart | null
  /**
   * Waits for all worksheets. When one of them is spoilt, what was read so far may be wrong: the package must be read
   * again, with every part unpacked beforehand.
   */
  areSheetsSound(): Promise<boolean>
  /** Gives the memory of large worksheets back, once they have been read. */
  releaseSheets(): void
}

/** Unpacked bytes of a worksheet that is worth another thread: some 20,000 rows. */
const LARGE = 2 ** 23

/** Parts that are asked for by name, also where nothing refers to them. */
const ALWAYS = [
  '[Content_Types].xml',
  'xl/workbook.xml',
  'xl/styles.xml',
  'xl/model/item.data',
  'docProps/app.xml',
  'docProps/core.xml',
  'docProps/custom.xml',
]

/** Some writers name parts in other letter cases than their relationships do, with "\\" for "/", or escaped. */
const plain = (name: string): string => name.replaceAll('\\', '/').replace(/^\//, '').toLowerCase()

/** An address with its "%20" and the like as characters; one that is damaged stays as it is. */
export function unescapedAddress(address: string): string {
  try {
    return decodeURIComponent(address)
  } catch {
    return address
  }
}

/** The beginning of a part, as far as it tells what kind of text it is. */
const headOf = (bytes: Uint8Array | null): string => (bytes ? utf8Text(bytes.subarray(0, 4000)) : '')

const LT = 60

const isXml = (name: string): boolean => /\.(?:xml|rels)$/i.test(name)

/** Whether an XML text goes on to the end of its outermost element. */
function isFinished(bytes: Uint8Array): boolean {
  // Remarks before the first element may hold anything.
  const head = headOf(bytes).replace(/<!--.*?-->/gs, remark => ' '.repeat(remark.length))
  const start = /<([\p{L}_][^\s/>]*)/u.exec(head)
  const last = bytes.lastIndexOf(LT)
  const end = utf8Text(bytes.subarray(last)).replaceAll('\0', ' ').trimEnd()
  if (!start || /^<[!?]|(?:--|\?)>$/.test(end)) return true
  if (end.startsWith('</')) return end.endsWith('>') && end.slice(2, -1).trim() === start[1]
  // An element without content ends with its own tag, which is then the last one.
  return end.endsWith('/>') && end.startsWith(start[0]) && last === bytes.indexOf(LT, start.index)
}

/**
 * Unpacks the parts of a package. Throws a sentence for the user when it is none. Large worksheets may be unpacked
 * beside the others.
 */
export async function partsOf(bytes: Uint8Array | ArrayBuffer, unpackBeside?: UnpackBeside): Promise<PackageParts> {
  const archive = new Archive(bytes)
  const damage = new Set<string>()
  if (!archive.isWhole) damage.add('its list of parts is not whole')
  const names = new Set(archive.names)
  const byPlainName = new Map([...names].map(name => [plain(name), name]))
  const nameOf = (path: string): string | undefined =>
    names.has(path) ? path : (byPlainName.get(plain(path)) ?? byPlainName.get(plain(unescapedAddress(path))))

  const unpacked = new Map<string, Uint8Array>()
  const large = new Map<string, ArrivingPart>()
  /** How many relationships lead to a part. */
  const references = new Map<string | undefined, number>()
  const getBin = (path: string): Uint8Array | null => {
    const name = nameOf(path) ?? ''
    const part = large.get(name)
    if (part && !part.isWhole) part.spoil()
    return part?.bytes ?? unpacked.get(name) ?? null
  }
  const broken = new Set<Uint8Array>()
  /** The last part that was read as text: thousands of references may lead to one. */
  let last: { bytes: Uint8Array; text: string } | undefined
  const get = (path: string): string | null => {
    const found = getBin(path)
    if (!found) return null
    if (last?.bytes === found) return last.text
    const text = xmlText(utf8Part(found))
    last = { bytes: found, text: usualForm(broken.has(found) ? readableXml(text) : text) }
    return last.text
  }
  const relationships = new Map<string, Relationships>()
  const relsOf = (path: string): Relationships => {
    let rels = relationships.get(path)
    if (!rels) relationships.set(path, (rels = readRelationships(path, get(relsPath(path)))))
    return rels
  }
  const unpack = async (path: string): Promise<void> => {
    const name = nameOf(path)
    if (name === undefined || unpacked.has(name) || large.has(name)) return
    const part = await archive.unpack(name)
    unpacked.set(name, part.bytes)
    if (part.isWhole && (!isXml(name) || isFinished(utf8Part(part.bytes)))) return
    broken.add(part.bytes)
    damage.add(`its part ${name} can't be read whole`)
  }

  const beginLarge = (path: string, unpack: UnpackBeside): void => {
    const name = nameOf(path)
    if (name === undefined || !isXml(name) || unpacked.has(name) || large.has(name)) return
    const packed = archive.takeLarge(name, LARGE)
    if (!packed) return
    const bytes = new Uint8Array(packed.size)
    large.set(name, new ArrivingPart(bytes, unpack(packed), all => isFinished(utf8Part(all))))
  }

  const waiting = ['', ...ALWAYS]
  const seen = new Set(waiting)
  for (let path = waiting.pop(); path !== undefined; path = waiting.pop()) {
    await unpack(path)
    await unpack(relsPath(path))
    for (const { target, type, external } of relsOf(path).values()) {
      if (external) continue
      const name = nameOf(target)
      references.set(name, (references.get(name) ?? 0) + 1)
      if (seen.has(target)) continue
      seen.add(target)
      waiting.push(target)
      if (unpackBeside && type.endsWith('/worksheet')) beginLarge(target, unpackBeside)
    }
  }
  const sheet = (path: string): ArrivingPart | null => {
    const arriving = large.get(nameOf(path) ?? '')
    if (arriving) return arriving
    const whole = getBin(path)
    return whole && new ArrivingPart(whole)
  }
  const areSheetsSound = async (): Promise<boolean> => {
    for (const part of large.values()) if (!part.isSpoilt) await part.whole().catch(() => {})
    return !large.values().some(part => part.isSpoilt)
  }
  // In a damaged file a worksheet may be something else as well.
  const releaseSheets = (): void => {
    for (const [name, part] of large) if (references.get(name) === 1) part.release()
  }
  const packedParts = new Map<string, PackedData | null>()
  const packed = (path: string): PackedData | null => {
    const name = nameOf(path) ?? ''
    let part = packedParts.get(name)
    // What isn't as it is written here is carried as text.
    if (part === undefined) packedParts.set(name, (part = isStrict(headOf(getBin(path))) ? null : archive.packed(name)))
    return part
  }
  return {
    get,
    getBin,
    packed,
    typeOf: contentTypes(get('[Content_Types].xml')),
    relsOf,
    damage,
    sheet,
    areSheetsSound,
    releaseSheets,
  }
}
