// The text of a shape as files keep it: paragraphs of runs, each with its whole look.

import { esc, tag } from '../../../core/xml.ts'
import type { ShapeFont, ShapeObject } from '../../../drawing/records.ts'
import { automaticTextColor, fontsOfLines, type WordArt, wordArtOf } from '../../../drawing/shape/index.ts'
import { solid } from './chart-parts.ts'
import { EMU_POINT, hex6 } from './units.ts'

const faint = (color: string, alpha: number): string =>
  tag('a:srgbClr', { val: hex6(color) }, tag('a:alpha', { val: String(alpha) }))

function fillXml({ fill }: ShapeObject, font: ShapeFont, art: WordArt | undefined): string {
  if (art?.gradient) {
    const stops = art.gradient.map((color, i) =>
      tag('a:gs', { pos: String(i * 100_000) }, tag('a:srgbClr', { val: hex6(color) })),
    )
    return tag('a:gradFill', {}, tag('a:gsLst', {}, stops.join('')) + tag('a:lin', { ang: '5400000', scaled: '0' }))
  }
  if (art) return art.fill === null ? tag('a:noFill') : solid(font.color ?? art.fill)
  return solid(font.color ?? automaticTextColor(fill))
}

/** The letters upside down below themselves, fading. */
const REFLECTION = {
  ...{ blurRad: '6350', stA: '44000', endA: '300', endPos: '60000' },
  ...{ dir: '5400000', sy: '-100000', algn: 'bl', rotWithShape: '0' },
}
const SHADOW = { blurRad: '38100', dist: '38100', dir: '2700000', algn: 'tl' }

function effectsXml({ glow, shadow, reflection }: Partial<WordArt> = {}): string {
  const effects =
    (glow ? tag('a:glow', { rad: '63500' }, faint(glow, 60_000)) : '') +
    (shadow ? tag('a:outerShdw', SHADOW, faint('000000', 43_137)) : '') +
    (reflection ? tag('a:reflection', REFLECTION) : '')
  return effects && tag('a:effectLst', {}, effects)
}

/** Stands for the text of the cell that a shape shows, which may have several lines. */
const FIELD = '\0'
const FIELD_ID = '{6E0C3F52-8B1D-4A97-9C24-D5F1A7B80E36}'

/** The lines of a shape's text, with the mark in place of what a cell says. */
function linesOf({ text = '', textCell, textPlace }: ShapeObject): string[] {
  if (!textCell || textPlace === null) return text.split('\n')
  const [from, to] = textPlace ?? [0, text.length]
  return (text.slice(0, from) + FIELD + text.slice(to)).split('\n')
}

/** The text body of a shape; "" without text. */
export function txXml(shape: ShapeObject): string {
  const { text = '', textBox, textPlace, wordart, wrap } = shape
  const lines = linesOf(shape)
  if (lines.join('') === '') return ''
  const art = wordArtOf(wordart)
  const anchor = { t: 't', m: 'ctr', b: 'b' }[shape.valign ?? (textBox ? 't' : 'm')]
  const algn = { l: 'l', c: 'ctr', r: 'r' }[shape.align ?? (textBox ? 'l' : 'c')]
  const outline = art?.outline
    ? tag('a:ln', { w: String(Math.round((art.outlineW ?? 1) * EMU_POINT)) }, solid(art.outline))
    : ''
  const fonts = fontsOfLines({ ...shape, text: lines.join('\n') })
  const said = esc(text.slice(...(textPlace ?? [0])))
  const paragraphs = lines.map((line, i) => {
    const font = fonts[i] ?? {}
    const attributes = {
      lang: 'en-US',
      sz: String(Math.round((font.size ?? 11) * 100)),
      b: font.bold,
      i: font.italic,
      u: font.underline ? 'sng' : undefined,
    }
    const look =
      outline + fillXml(shape, font, art) + effectsXml(art) + (font.name ? tag('a:latin', { typeface: font.name }) : '')
    const runLook = tag('a:rPr', attributes, look)
    const runs = line.split(FIELD).map(words => (words ? tag('a:r', {}, runLook + tag('a:t', {}, esc(words))) : ''))
    const field = tag('a:fld', { id: FIELD_ID, type: 'TxLink' }, `${runLook}<a:t>${said}</a:t>`)
    return tag('a:p', {}, tag('a:pPr', { algn }) + runs.join(field) + tag('a:endParaRPr', attributes, look))
  })
  const overflow = wordart === undefined && !shape.overflow ? 'clip' : 'overflow'
  const body = tag('a:bodyPr', {
    vertOverflow: overflow,
    horzOverflow: overflow,
    wrap: wrap === false ? 'none' : 'square',
    rtlCol: '0',
    anchor,
  })
  return tag('xdr:txBody', {}, body + tag('a:lstStyle') + paragraphs.join(''))
}
