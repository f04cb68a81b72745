// Relationships: how one part of a package points to others, by ids that its elements name.
import { HDR, parse, tag } from '../../core/xml.ts'
import { unescapedAddress } from './opened-parts.ts'
import type { Relationship, Relationships } from './reading.ts'

const MAIN = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/'

/** Path of the part that holds another one's relationships; "" stands for the package itself. */
export function relsPath(path: string): string {
  const slash = path.lastIndexOf('/') + 1
  return `${path.slice(0, slash)}_rels/${path.slice(slash)}.rels`
}

/** A target as a path inside the package, seen from the part at `path`. */
function resolveTarget(path: string, target: string): string {
  if (target.startsWith('/')) return target.slice(1)
  const steps: string[] = []
  for (const step of (path.slice(0, path.lastIndexOf('/') + 1) + target).split('/')) {
    if (step === '..') steps.pop()
    else if (step !== '' && step !== '.') steps.push(step)
  }
  return steps.join('/')
}

/** The path from one part to another, as relationships give it. */
export function relativeTo(from: string, to: string): string {
  const [a, b] = [from.split('/').slice(0, -1), to.split('/')]
  let shared = 0
  while (shared < a.length && a[shared] === b[shared]) shared++
  return '../'.repeat(a.length - shared) + b.slice(shared).join('/')
}

/** Whether a target is a place in the workbook itself, as links of shapes name it. */
const isPlace = (target: string): boolean => target.startsWith('#')

/** Reads the relationships part of the part at `path`. */
export function readRelationships(path: string, xml: string | null): Relationships {
  const rels = new Map<string, Relationship>()
  if (xml === null) return rels
  for (const { attrs } of parse(xml).children) {
    const target = attrs.get('Target') ?? ''
    const external = attrs.get('TargetMode') === 'External' || isPlace(target)
    rels.set(attrs.get('Id') ?? '', {
      target: external ? target : resolveTarget(path, target),
      type: attrs.get('Type') ?? '',
      external,
    })
  }
  return rels
}

// ---- addresses of other workbooks ----

/** What stands in files for the address of a workbook that was forgotten while others behind it are not. */
export const NO_ADDRESS = 'removed'

/** A path as an address. */
export function addressOf(path: string): string {
  const slashed = path.replaceAll('\\', '/')
  const start = slashed.startsWith('//') ? 'file:' : /^[a-z]:/i.test(slashed) ? 'file:///' : ''
  return start + encodeURI(slashed)
}

/** The path of another workbook, as people write it. */
export const pathOfAddress = (address: string): string =>
  unescapedAddress(address.replace(/^file:(?:\/\/\/(?=[a-z]:|[\\/])|\/\/(?=\/)|(?=\/\/))/i, '')).replaceAll('/', '\\')

// ---- written relationships ----

const ESCAPES: { readonly [sign: string]: string } = { '%': '%25', '#': '%23', '[': '%5B', ']': '%5D' }
/** Scheme and host of an address, or the sign that begins a place in the workbook. */
const START = /^(?:#|[a-z][a-z\d+.-]*:\/\/[^/?#]*)/i

/**
 * An address or place without signs that would make a file invalid: a percent sign that encodes nothing, a second "#",
 * and brackets. Names of sheets have these signs as they are, so each percent sign of a place is one.
 */
export function validAddress(target: string): string {
  const start = START.exec(target)?.[0] ?? ''
  const rest = target.slice(start.length)
  const end = isPlace(target) ? -1 : rest.indexOf('#')
  const signs = isPlace(target) ? /[%#[\]]/g : /%(?![\dA-F]{2})|[#[\]]/gi
  return start + rest.replace(signs, (sign, at: number) => (at === end ? sign : ESCAPES[sign]!))
}

interface Written {
  id: string
  type: string
  target: string
  external: boolean
}

/** Relationships of a part that is being written, numbered in the order they are made. */
export class RelationshipList {
  readonly list: Written[] = []

  /**
   * Adds one and gives its id. `kind` is a word of the main schema, or a whole address. `external`: the target is no
   * part, but an address or, with "#", a place in the workbook.
   */
  add(kind: string, target: string, external = false): string {
    const id = `rId${this.list.length + 1}`
    this.list.push({ id, type: kind.includes(':') ? kind : MAIN + kind, target, external })
    return id
  }

  /** Adds one to where a link leads, as people wrote it: an address, or with "#" a place in the workbook. */
  addLink(target: string): string {
    return this.add('hyperlink', validAddress(target), true)
  }

  /** Adds one under the id that a part already names it by, unless it is there. */
  keep(id: string, type: string, target: string, external: boolean): void {
    if (this.list.some(own => own.id === id)) return
    this.list.push({ id, type, target, external })
  }

  toXml(): string {
    const inner = this.list.map(({ id, type, target, external }) => {
      const mode = external && !isPlace(target) ? 'External' : undefined
      return tag('Relationship', { Id: id, Type: type, Target: target, TargetMode: mode })
    })
    return HDR + tag('Relationships', { xmlns: RELATIONSHIPS }, inner.join(''))
  }
}
const RELATIONSHIPS = 'http://schemas.openxmlformats.org/package/2006/relationships'
