// The text of a shape in a file, as the program has it: one look for the whole text, taken from its first part.

import { kid, kids, textOf, type XmlNode } from '../../../core/xml.ts'
import type { ShapeFont, ShapeObject } from '../../../drawing/records.ts'
import { automaticTextColor, fontSaid, WORDART, type WordArt } from '../../../drawing/shape/index.ts'
import { isOn } from '../reading.ts'
import { colorOf } from './units.ts'

type Colors = ReadonlyMap<string, string>

const ANCHORS: ReadonlyMap<string, ShapeObject['valign']> = new Map([
  ['t', 't'],
  ['ctr', 'm'],
  ['b', 'b'],
])
const ALIGNMENTS: ReadonlyMap<string, ShapeObject['align']> = new Map([
  ['ctr', 'c'],
  ['r', 'r'],
])

const partOf = (part: XmlNode): string => (part.name === 'br' ? '\n' : isLooked(part) ? textOf(kid(part, 't')) : '')
const lineOf = (paragraph: XmlNode): string => paragraph.children.map(partOf).join('')

/** Where the text of the cell that a shape is tied to stands in its own; null where it has only words of its own. */
function placeOfCell(paragraphs: readonly XmlNode[]): ShapeObject['textPlace'] {
  let at = 0
  for (const { children } of paragraphs) {
    for (const part of children) {
      const end = at + partOf(part).length
      if (part.name === 'fld' && part.attrs.get('type') === 'TxLink') return [at, end]
      at = end
    }
    at++
  }
  return null
}

/** What a run says of its letters besides their colour, as text styles have it. */
function effectsOf(run: XmlNode | undefined, colors: Colors): string {
  const effects = kid(run, 'effectLst')
  const stops = kids(kid(kid(run, 'gradFill'), 'gsLst'), 'gs').map(stop => colorOf(stop, colors))
  const outline = colorOf(kid(kid(run, 'ln'), 'solidFill'), colors)
  const has = (name: string): boolean => kid(effects, name) !== undefined
  return saidOf(stops, outline, has('outerShdw'), colorOf(kid(effects, 'glow'), colors), has('reflection'))
}
const saidOf = (...said: unknown[]): string => JSON.stringify(said)
const PLAIN = saidOf([], null, false, null, false)
const STYLES = WORDART.map(art => {
  const { gradient = [], outline = null, shadow = false, glow = null, reflection = false } = art
  return { art, said: saidOf(gradient, outline, shadow, glow, reflection) }
})

/** The text style that a run's looks come from, or the one that is nearest to them; null for plain text. */
function wordArtFrom(run: XmlNode | undefined, color: string | null, colors: Colors): WordArt | null {
  const said = effectsOf(run, colors)
  if (said === PLAIN) return null
  const alike = STYLES.filter(style => style.said === said).map(({ art }) => art)
  const isColored = ({ fill }: WordArt): boolean => (fill ?? '') === (color ?? '')
  const own = alike.find(isColored) ?? alike[0]
  if (own) return own
  if (kid(run, 'gradFill')) return WORDART.find(({ gradient }) => gradient) ?? null
  if (!kid(kid(run, 'ln'), 'solidFill')) return null
  return WORDART.find(isColored) ?? WORDART.find(style => style.outline) ?? null
}

function fontFrom(run: XmlNode | undefined, color: string | null): ShapeFont {
  const attrs = run?.attrs
  const size = Number(attrs?.get('sz')) / 100
  const name = kid(run, 'latin')?.attrs.get('typeface')
  const line = attrs?.get('u')
  return {
    ...(size > 0 && { size }),
    ...(isOn(attrs?.get('b')) && { bold: true }),
    ...(isOn(attrs?.get('i')) && { italic: true }),
    ...(line !== undefined && line !== 'none' && { underline: true }),
    ...(name && !name.startsWith('+') && { name }),
    ...(color !== null && { color }),
  }
}

const isLooked = ({ name }: XmlNode): boolean => name === 'r' || name === 'fld'

/** The font of each line that the text has, when they differ. */
function lineFontsOf(
  paragraphs: readonly XmlNode[],
  count: number,
  font: ShapeFont | undefined,
  colors: Colors,
  plainColor: string | null,
): ShapeObject['lineFonts'] {
  const fonts = paragraphs
    .flatMap(paragraph => {
      const run = kid(paragraph.children.find(isLooked), 'rPr') ?? kid(paragraph, 'endParaRPr')
      const own = run ? fontFrom(run, colorOf(kid(run, 'solidFill'), colors) ?? plainColor) : { ...font }
      return lineOf(paragraph)
        .split('\n')
        .map(() => own)
    })
    .slice(0, count)
  return fonts.some(own => fontSaid(own) !== fontSaid(fonts[0])) ? { said: fontSaid(font), fonts } : undefined
}

/** Gives a shape its text and how it looks; `plainColor` is the colour of text that names none. */
export function readTxBody(
  body: XmlNode | undefined,
  shape: ShapeObject,
  colors: Colors,
  plainColor: string | null,
): void {
  if (!body) return
  const properties = kid(body, 'bodyPr')?.attrs
  if (properties) {
    shape.valign = ANCHORS.get(properties.get('anchor') ?? '') ?? (shape.textBox ? 't' : 'm')
    if (properties.get('wrap') === 'none') shape.wrap = false
    if (properties.get('horzOverflow') === 'overflow') shape.overflow = true
  }
  const paragraphs = kids(body, 'p')
  const text = paragraphs.map(lineOf).join('\n').replace(/\n+$/, '')
  if (text === '') return
  const place = shape.textCell && placeOfCell(paragraphs)
  const isWhole = place && place[0] === 0 && place[1] >= text.length
  if (place !== undefined && !isWhole) shape.textPlace = place
  const run = paragraphs
    .flatMap(({ children }) => children)
    .filter(isLooked)
    .map(part => kid(part, 'rPr'))
    .find(Boolean)
  const algn = paragraphs.map(own => kid(own, 'pPr')?.attrs.get('algn')).find(Boolean)
  shape.text = text
  if (algn) shape.align = ALIGNMENTS.get(algn) ?? 'l'
  const color = colorOf(kid(run, 'solidFill'), colors)
  const art = wordArtFrom(run, color, colors)
  const font = fontFrom(run, color)
  if (art) {
    shape.wordart = art.id
    delete shape.overflow
    if (art.fill === null || art.fill === color) delete font.color
  } else {
    font.color ??= plainColor ?? undefined
    if (font.color === undefined || font.color === automaticTextColor(shape.fill)) delete font.color
  }
  if (Object.keys(font).length > 0) shape.font = font
  const lineFonts = art ? undefined : lineFontsOf(paragraphs, text.split('\n').length, shape.font, colors, plainColor)
  if (lineFonts) shape.lineFonts = lineFonts
}
