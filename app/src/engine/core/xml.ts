// XML as the program reads and writes it. The reader is tolerant and knows no namespaces: prefixes
// are dropped, unknown constructs skipped and broken markup read as far as it goes. It has no set-up
// cost, because worksheets are read one row element at a time.

/** An element as read. Names come without their namespace prefix. */
export interface XmlNode {
  readonly name: string
  readonly attrs: ReadonlyMap<string, string>
  readonly children: XmlNode[]
  /** The element's own text and CDATA, whitespace included, without the text of its children. */
  text: string
  /** How many characters of its parent's own text stand before this element. */
  readonly at: number
  /** Where the element begins in the text that was read, and the place behind its end. */
  readonly from: number
  to: number
}

/** The declaration that starts every XML part of a workbook package. */
export const HDR = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n'

/** The named entities that the reader decodes; others stay as written. */
export const ENT: ReadonlyMap<string, string> = new Map([
  ['amp', '&'],
  ['lt', '<'],
  ['gt', '>'],
  ['quot', '"'],
  ['apos', "'"],
])

const NO_ATTRIBUTES: ReadonlyMap<string, string> = new Map()

const isSpace = (code: number) => code <= 32 || code === 0xa0

/** A name without its namespace prefix. */
export const local = (name: string): string => name.slice(name.indexOf(':') + 1)

function reference(whole: string, hex?: string, decimal?: string, name?: string): string {
  if (hex) return String.fromCodePoint(Number.parseInt(hex, 16))
  if (decimal) return String.fromCodePoint(Number(decimal))
  return ENT.get(name ?? '') ?? whole
}

/** Text with its entity and character references decoded. Throws for a code beyond Unicode. */
export function unescapeXml(text: string): string {
  if (!text.includes('&')) return text
  return text.replace(/&(?:#x([0-9a-f]+)|#(\d+)|(\w+));/gi, reference)
}

/** The attributes in a start tag's content, from a position behind the element's name on. */
function readAttributes(tag: string, i: number): ReadonlyMap<string, string> {
  let attrs: Map<string, string> | undefined
  while (i < tag.length) {
    while (isSpace(tag.charCodeAt(i))) i++
    const start = i
    let code = tag.charCodeAt(i)
    while (i < tag.length && code !== 61 && !isSpace(code)) code = tag.charCodeAt(++i)
    const end = i
    while (isSpace(tag.charCodeAt(i))) i++
    if (tag[i] !== '=') continue
    i++
    while (isSpace(tag.charCodeAt(i))) i++
    const quote = tag[i]
    if (end === start || (quote !== '"' && quote !== "'")) continue
    const close = tag.indexOf(quote, i + 1)
    if (close < 0) break
    attrs ??= new Map()
    attrs.set(local(tag.slice(start, end)), unescapeXml(tag.slice(i + 1, close)))
    i = close + 1
  }
  return attrs ?? NO_ATTRIBUTES
}

/** Where the start tag that begins at `i` ends: its first ">" outside quotes, or the end of the text. */
export function tagEnd(text: string, i: number): number {
  for (;;) {
    const code = text.charCodeAt(i)
    if (code === 62) return i
    if (code === 34 || code === 39) {
      i = text.indexOf(code === 34 ? '"' : "'", i + 1)
      if (i < 0) return text.length
    } else if (i >= text.length) return i
    i++
  }
}

function readElement(tag: string, at: number, from: number, to: number): XmlNode {
  let i = 0
  while (i < tag.length && !isSpace(tag.charCodeAt(i))) i++
  const name = local(tag.slice(0, i))
  const attrs = i < tag.length ? readAttributes(tag, i) : NO_ATTRIBUTES
  return { name, attrs, children: [], text: '', at, from, to }
}

/** No document nests elements deeper; what lies deeper is left out, so that walks over a document may recurse. */
const MAX_DEPTH = 1000

/** Constructs that are skipped or taken as they stand, by how they begin and end. */
const SKIPPED: readonly [begin: string, end: string][] = [
  ['<?', '?>'],
  ['<!--', '-->'],
  ['<![CDATA[', ']]>'],
  ['<!', '>'],
]

/** Content behind the end of a document. */
class ContentBehindEnd extends Error {
  readonly at: number
  constructor(at: number) {
    super('The XML text goes on after its last element was closed.')
    this.at = at
  }
}

/** As much of a damaged XML text as `parse` can read. */
export function readableXml(text: string): string {
  try {
    parse(text)
    return text
  } catch (failure) {
    return failure instanceof ContentBehindEnd ? text.slice(0, failure.at) : ''
  }
}

/**
 * The document element of an XML text, or a node named "#root" when the text holds no element.
 * Throws only for content behind an end tag that closes nothing, and for a character reference
 * beyond Unicode. What follows an unfinished comment, CDATA section or tag is dropped.
 */
export function parse(text: string): XmlNode {
  const root: XmlNode = { name: '#root', attrs: NO_ATTRIBUTES, children: [], text: '', at: 0, from: 0, to: text.length }
  const open: XmlNode[] = [root]
  let i = text.charCodeAt(0) === 0xfeff ? 1 : 0
  const top = () => {
    const node = open.at(-1)
    if (!node) throw new ContentBehindEnd(i)
    return node
  }
  for (;;) {
    const lt = text.indexOf('<', i)
    if (lt < 0) break
    if (lt > i) top().text += unescapeXml(text.slice(i, lt))
    const next = text.charCodeAt(lt + 1)
    if (next === 47) {
      const node = top()
      open.pop()
      i = text.indexOf('>', lt) + 1
      if (i === 0) break
      node.to = i
    } else if (next === 33 || next === 63) {
      const [begin, end] = SKIPPED.find(kind => text.startsWith(kind[0], lt))!
      const start = lt + begin.length
      const stop = text.indexOf(end, start)
      if (stop < 0) break
      if (begin === '<![CDATA[') top().text += text.slice(start, stop)
      i = stop + end.length
    } else {
      const end = tagEnd(text, lt + 1)
      const closed = text.charCodeAt(end - 1) === 47
      const parent = top()
      const node = readElement(
        text.slice(lt + 1, closed ? end - 1 : end),
        parent.text.length,
        lt,
        closed ? end + 1 : text.length,
      )
      if (open.length <= MAX_DEPTH) parent.children.push(node)
      if (!closed) open.push(node)
      i = end + 1
    }
  }
  return root.children[0] ?? root
}

/** The first child of that name. */
export const kid = (node: XmlNode | undefined, name: string): XmlNode | undefined =>
  node?.children.find(child => child.name === name)

/** All children of that name, in document order. */
export const kids = (node: XmlNode | undefined, name: string): XmlNode[] =>
  node ? node.children.filter(child => child.name === name) : []

/** All text inside an element, that of its children included, in document order. */
export function textOf(node: XmlNode | undefined): string {
  if (!node) return ''
  let out = ''
  let done = 0
  for (const child of node.children) {
    out += node.text.slice(done, child.at) + textOf(child)
    done = child.at
  }
  return out + node.text.slice(done)
}

/** Text of a workbook package with its _xHHHH_ escapes decoded. */
export function unx(text: string): string {
  if (!text.includes('_x')) return text
  return text.replace(/_x([0-9a-f]{4})_/gi, (_, hex: string) => String.fromCharCode(Number.parseInt(hex, 16)))
}

const ESCAPES: ReadonlyMap<string, string> = new Map([
  ['&', '&amp;'],
  ['<', '&lt;'],
  ['>', '&gt;'],
  ['"', '&quot;'],
])

/** What XML gives a meaning of its own, and what it cannot hold: control characters and halves of pairs. */
const SPECIAL =
  /[&<>"\0-\x08\v\f\x0e-\x1f\ufffe\uffff]|[\ud800-\udbff](?![\udc00-\udfff])|(?<![\ud800-\udbff])[\udc00-\udfff]/g
const MAY_BE_SPECIAL = /[&<>"\0-\x08\v\f\x0e-\x1f\ud800-\udfff\ufffe\uffff]/

/** A value as XML text. */
export function esc(value: unknown): string {
  const text = String(value)
  if (!MAY_BE_SPECIAL.test(text)) return text
  return text.replace(
    SPECIAL,
    ch => ESCAPES.get(ch) ?? `_x${ch.charCodeAt(0).toString(16).toUpperCase().padStart(4, '0')}_`,
  )
}

/** A value as the inside of an element, where quotes mean nothing and need no escape. */
export function escInside(value: unknown): string {
  const text = esc(value)
  return text.includes('&quot;') ? text.replaceAll('&quot;', '"') : text
}

/** A value as the inside of a double-quoted attribute, where readers turn plain line feeds and tabs into blanks. */
export function escAttribute(value: unknown): string {
  const text = esc(value)
  return /[\t\n\r]/.test(text) ? text.replace(/[\t\n\r]/g, ch => `&#${ch.charCodeAt(0)};`) : text
}

/** Marks what looks like an escape in a text that is read back through `unx`. */
export const markEscapes = (text: string): string => text.replace(/_(?=x[0-9a-f]{4}_)/gi, '_x005F_')

/** The same for an attribute, in which line feeds and tabs are escapes too. */
export const markedText = (text: string): string =>
  markEscapes(text).replace(/[\r\n\t]/g, ch => `_x${ch.charCodeAt(0).toString(16).toUpperCase().padStart(4, '0')}_`)

/**
 * Like `esc`, for text that is read back through `unx` (cell strings, notes, table column names):
 * a name such as Unit_x0020_Price stays what the person wrote.
 */
export function escText(value: unknown): string {
  const text = String(value)
  // Readers take a plain carriage return for a line feed.
  const marked = /[_\r]/.test(text) ? markEscapes(text).replaceAll('\r', '_x000D_') : text
  return esc(marked)
}

/** Attributes to write, in their order; absent, null and false ones are left out, true becomes "1". */
export type XmlAttributes = Readonly<Record<string, string | number | boolean | null | undefined>>

/** One element as XML text. `inner` is XML already; without it the element is written as empty. */
export function tag(name: string, attributes: XmlAttributes = {}, inner = ''): string {
  let start = `<${name}`
  for (const key in attributes) {
    const value = attributes[key]
    if (value === undefined || value === null || value === false) continue
    start += ` ${key}="${value === true ? '1' : escAttribute(value)}"`
  }
  return inner ? `${start}>${inner}</${name}>` : `${start}/>`
}
