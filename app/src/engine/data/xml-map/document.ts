// XML files as documents. The XML reader takes any text and reads as far as it goes, which would import half of a file
// that was cut off; so a text is looked through first, and what is wrong with it is said in a sentence.
import { parse, unescapeXml, type XmlNode } from '../../core/xml.ts'
import { XmlMapError } from '../../workbook/xml-map-records.ts'
import { decodeText } from '../query/sources/text.ts'

export interface XmlDocument {
  readonly text: string
  readonly root: XmlNode
}

// ---- bytes as text ----

const DECLARATION = /^\s*<\?xml\s[^>]*?\bencoding\s*=\s*["']([\w.:-]+)["']/
const DECLARATION_LENGTH = 300

/**
 * The encoding that an XML declaration names. It could be read byte by byte, so it isn't one of the wide encodings:
 * databases name those in files that were converted since.
 */
function declaredEncoding(bytes: Uint8Array): string | undefined {
  const start = String.fromCharCode(...bytes.subarray(0, DECLARATION_LENGTH))
  const name = DECLARATION.exec(start)?.[1]
  return name && !/^(?:utf-?(?:16|32)|ucs|iso-10646)/i.test(name) ? name : undefined
}

/** The text of an XML file: by its mark, else in the encoding that it names, else UTF-8. Line ends are line feeds. */
export function xmlFileText(bytes: Uint8Array): string {
  const text = decodeText(bytes, declaredEncoding(bytes))
  const start = text.charCodeAt(0) === 0xfeff ? 1 : 0
  return (start ? text.slice(start) : text).replace(/\r\n?/g, '\n')
}

// ---- looking through ----

/** No file that people exchange nests deeper; saved schemas can't. */
const MAX_DEPTH = 64

const SKIPPED: readonly [begin: string, end: string][] = [
  ['<!--', '-->'],
  ['<![CDATA[', ']]>'],
  ['<?', '?>'],
]
const CUT_OFF = 'The XML file ends in the middle. It may not have been downloaded or saved completely.'
const ENTITIES =
  'This XML file defines abbreviations of its own (entities). Quintabel does not expand them, because such files can fill the memory.'
const TOO_DEEP = `This XML file nests its elements more than ${MAX_DEPTH} levels deep. Quintabel can't read such files.`

const NAME = /[^\s/>]+/y

const lineOf = (text: string, at: number): number => text.slice(0, at).split('\n').length
const broken = (text: string, at: number, what: string): XmlMapError =>
  new XmlMapError(`This isn't a correct XML file: line ${lineOf(text, at).toLocaleString('en-US')} ${what}.`)

/** The place of the ">" that ends a tag; a ">" between quotes doesn't. */
function endOfTag(text: string, from: number): number {
  const tag = /"[^"]*"|'[^']*'|>/g
  tag.lastIndex = from
  for (let part = tag.exec(text); part; part = tag.exec(text)) if (part[0] === '>') return part.index
  return -1
}

/** Where a document type declaration ends, its own declarations in brackets included. */
function endOfDoctype(text: string, from: number): number {
  const end = endOfTag(text, from)
  const bracket = text.indexOf('[', from)
  if (bracket < 0 || bracket > end) return end
  const close = /\]\s*>/g
  close.lastIndex = bracket
  const found = close.exec(text)
  if (/<!ENTITY\s/.test(text.slice(bracket, found?.index))) throw new XmlMapError(ENTITIES)
  return found ? found.index + found[0].length - 1 : -1
}

/** Throws a sentence for a text that isn't whole, or that can't be read as it is meant. */
function checkText(text: string): void {
  const open: string[] = []
  /** Whether the document's element has begun; it is the only one at the top. */
  let hasBegun = false
  let at = text.indexOf('<')
  while (at >= 0) {
    const skipped = SKIPPED.find(([begin]) => text.startsWith(begin, at))
    let end: number
    if (skipped) {
      end = text.indexOf(skipped[1], at + skipped[0].length)
      if (end >= 0) end += skipped[1].length - 1
    } else if (text.startsWith('<!', at)) end = endOfDoctype(text, at + 2)
    else if (text[at + 1] === '/') {
      end = text.indexOf('>', at)
      const name = text.slice(at + 2, end < 0 ? undefined : end).trimEnd()
      const opened = open.pop()
      if (end >= 0 && opened === undefined) throw broken(text, at, `ends <${name}>, which never began`)
      if (end >= 0 && opened !== name) throw broken(text, at, `ends <${name}> where <${opened}> is still open`)
    } else {
      end = endOfTag(text, at + 1)
      NAME.lastIndex = at + 1
      const name = NAME.exec(text)?.[0]
      if (name === undefined) throw broken(text, at, 'holds a "<" that begins no element')
      if (open.length === 0 && hasBegun) throw broken(text, at, `begins <${name}> behind the end of the document`)
      hasBegun = true
      if (end >= 0 && text[end - 1] !== '/') open.push(name)
      if (open.length > MAX_DEPTH) throw new XmlMapError(TOO_DEEP)
    }
    if (end < 0) throw new XmlMapError(CUT_OFF)
    at = text.indexOf('<', end + 1)
  }
  if (open.length > 0) throw new XmlMapError(CUT_OFF)
}

/** The document of an XML text; throws a sentence for the user when it can't be read whole. */
export function readDocument(text: string): XmlDocument {
  checkText(text)
  try {
    return { text, root: parse(text) }
  } catch (failure) {
    // A character that doesn't exist.
    if (failure instanceof RangeError) throw new XmlMapError('This XML file names a character that does not exist.')
    throw failure
  }
}

// ---- finding one's way ----

/** An element, or the value of an attribute. */
export type XmlFound = XmlNode | string

/** What lies at the end of a way from some elements, in document order. A piece that begins with "@" ends the way. */
export function follow(elements: readonly XmlNode[], pieces: readonly string[]): XmlFound[] {
  let current = elements
  for (const piece of pieces) {
    if (piece.startsWith('@')) return current.flatMap(({ attrs }) => attrs.get(piece.slice(1)) ?? [])
    const next: XmlNode[] = []
    for (const { children } of current) for (const child of children) if (child.name === piece) next.push(child)
    current = next
  }
  return [...current]
}

export const piecesOf = (path: string): string[] => path.split('/').filter(Boolean)

/** What a document holds at a path of its map. */
export function nodesAt(root: XmlNode, path: string): XmlFound[] {
  const [first, ...pieces] = piecesOf(path)
  return root.name === first ? follow([root], pieces) : []
}

/** The text of an element with that of its children behind it, or the value of an attribute as it stands. */
export function textOfNode(found: XmlFound): string {
  if (typeof found === 'string') return found
  const { text, children } = found
  return (children.length > 0 ? text + children.map(textOfNode).join('') : text).trim()
}

/** The text that a list's column shows of a row's element; empty when there is none. */
export function relValue(element: XmlNode, rel: string): string {
  const [found] = rel === '.' ? [element] : follow([element], piecesOf(rel))
  return found === undefined ? '' : textOfNode(found)
}

/** The prefixes that an element declares. The reader gives them as attributes of these names. */
export function declaredPrefixes({ text }: XmlDocument, { from }: XmlNode): ReadonlySet<string> {
  const tag = text.slice(from, endOfTag(text, from + 1))
  return new Set([...tag.matchAll(/\sxmlns:([^\s=]+)/g)].map(([, prefix]) => unescapeXml(prefix!)))
}
