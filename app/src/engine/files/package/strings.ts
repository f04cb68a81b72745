// The shared-string table: every text of a cell stands in it once, and cells refer to its place.
import { escText, HDR, kid, kids, parse, textOf, unescapeXml, unx, type XmlNode } from '../../core/xml.ts'
import { LONGEST_TEXT } from '../long-texts.ts'
import { MAIN } from './namespaces.ts'

/**
 * The same text in memory of its own. A piece cut out of a long text keeps all of that text in memory for as
 * long as it is there itself.
 */
export function detached(text: string): string {
  const copy = `${text} `
  // Joined texts become one when a character of them is read.
  copy.charCodeAt(0)
  return copy.slice(0, -1)
}

/** The text of a string element: its own, or that of its differently formatted runs joined. */
export function stringOf(element: XmlNode | undefined): string {
  const runs = kids(element, 'r')
  const own = kid(element, 't')
  return unx(own && runs.length === 0 ? textOf(own) : runs.map(run => textOf(kid(run, 't'))).join(''))
}

/** The `t` element of a text, which says when blanks at its ends count. */
export const tString = (text: string): string =>
  /^\s|\s$|\n/.test(text) ? `<t xml:space="preserve">${escText(text)}</t>` : `<t>${escText(text)}</t>`

const PLAIN_START = /<si><t(?: xml:space="preserve")?>/y

/**
 * The texts of cells, and by their places those in which words have formats or readings of their own, as the file has
 * them.
 */
export interface SharedTexts {
  texts: string[]
  formatted: Map<number, string>
  /**
   * How plain texts are read aloud, as Japanese names need it: the inside of their elements by text; "" where it
   * differs.
   */
  readings?: Map<string, string>
}

/** Reads the table. A million plain texts are taken as they stand, without a tree of elements. */
export function readStrings(xml: string | null): SharedTexts {
  if (xml === null) return { texts: [], formatted: new Map() }
  try {
    return stringsIn(xml)
  } catch {
    // A damaged table is read as far as its elements can be told apart.
    return { texts: parse(xml).children.map(stringOf), formatted: new Map() }
  }
}

const RUN = '<r>'

/** An element without the runs beyond the letters that a cell of a package holds: they would only take memory. */
export function withFewRuns(element: string): string {
  if (element.length < RUN.length * LONGEST_TEXT) return element
  let at = 0
  for (let runs = 0; runs <= LONGEST_TEXT; runs++) {
    at = element.indexOf(RUN, at + 1)
    if (at < 0) return element
  }
  return element.slice(0, at) + element.slice(element.lastIndexOf('</'))
}

function stringsIn(xml: string): SharedTexts {
  const texts: string[] = []
  const formatted = new Map<number, string>()
  const readings = new Map<string, string>()
  const places = new Map<string, number>()
  let at = xml.indexOf('<si')
  // Prefixed elements are rare.
  if (at < 0) return { texts: parse(xml).children.map(stringOf), formatted }
  while (at >= 0) {
    PLAIN_START.lastIndex = at
    const start = PLAIN_START.test(xml) ? PLAIN_START.lastIndex : -1
    const end = start < 0 ? -1 : xml.indexOf('<', start)
    if (end >= 0 && xml.startsWith('</t></si>', end)) {
      texts.push(detached(unx(unescapeXml(xml.slice(start, end)))))
      at = xml.indexOf('<si', end + 9)
      continue
    }
    const tag = xml.indexOf('>', at)
    const isEmpty = xml[tag - 1] === '/'
    const close = isEmpty ? tag : xml.indexOf('</si>', at)
    const element = withFewRuns(xml.slice(at, close < 0 ? undefined : close + 5))
    const text = detached(stringOf(parse(element)))
    const inside = (): string => detached(element.slice(tag + 1 - at, -5))
    if (element.includes('<rPr>')) formatted.set(texts.length, inside())
    else if (element.includes('<rPh ')) {
      const own = inside()
      const first = readings.get(text)
      if (first === undefined) {
        readings.set(text, own)
        places.set(text, texts.length)
      } else if (first !== own) {
        // Names that are written alike: each cell keeps its own reading.
        if (first !== '') formatted.set(places.get(text)!, first)
        formatted.set(texts.length, own)
        readings.set(text, '')
      }
    }
    texts.push(text)
    at = close < 0 ? -1 : xml.indexOf('<si', close)
  }
  return { texts, formatted, ...(readings.size > 0 && { readings }) }
}

/** A text as long as a cell of a file may have it. */
export const fittingText = (text: string): string => (text.length > LONGEST_TEXT ? text.slice(0, LONGEST_TEXT) : text)

/** Begins the key of a text that is an element already. No cell holds these characters. */
const FORMATTED = '\0\uffff'

/** Texts of cells that are being written. */
export class StringPool {
  private readonly places = new Map<string, number>()
  private uses = 0
  private readonly readings: ReadonlyMap<string, string>

  /** `readings` are the insides of the elements of some plain texts. */
  constructor(readings: readonly (readonly [text: string, xml: string])[] = []) {
    this.readings = new Map(readings)
  }

  /** The place of a text in the table; `xml` is the inside of its element, when words in it have formats. */
  sIdx(text: string, xml = this.readings.get(text)): number {
    this.uses++
    const key = xml === undefined ? text : FORMATTED + xml
    let place = this.places.get(key)
    if (place === undefined) {
      place = this.places.size
      this.places.set(key, place)
    }
    return place
  }

  toXml(): string[] {
    const pieces = [`${HDR}<sst xmlns="${MAIN}" count="${this.uses}" uniqueCount="${this.places.size}">`]
    for (const text of this.places.keys()) {
      pieces.push(`<si>${text.startsWith(FORMATTED) ? text.slice(FORMATTED.length) : tString(text)}</si>`)
    }
    pieces.push('</sst>')
    return pieces
  }
}
