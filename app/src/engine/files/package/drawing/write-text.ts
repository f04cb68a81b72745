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

function effectsXml(art: WordArt | undefined): string {
  if (art?.shadow) {
    const shadow = { blurRad: '38100', dist: '38100', dir: '2700000', algn: 'tl' }
    return tag('a:effectLst', {}, tag('a:outerShdw', shadow, faint('000000', 43_137)))
  }
  return art?.glow ? tag('a:effectLst', {}, tag('a:glow', { rad: '63500' }, faint(art.glow, 60_000))) : ''
}

/** The text body of a shape; "" without text. */
export function txXml(shape: ShapeObject): string {
  const { text, textBox, wordart, wrap } = shape
  if (!text) return ''
  const art = wordArtOf(wordart)
  const anchor = { t: 't', m: 'ctr', b: 'b' }[shape.valign ?? (textBox ? 't' : 'm')]
  const algn = { l: 'l', c: 'ctr', r: 'r' }[shape.align ?? (textBox ? 'l' : 'c')]
  const outline = art?.outline
    ? tag('a:ln', { w: String(Math.round((art.outlineW ?? 1) * EMU_POINT)) }, solid(art.outline))
    : ''
  const fonts = fontsOfLines(shape)
  const paragraphs = text.split('\n').map((line, i) => {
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
    const run = line ? tag('a:r', {}, tag('a:rPr', attributes, look) + tag('a:t', {}, esc(line))) : ''
    return tag('a:p', {}, tag('a:pPr', { algn }) + run + tag('a:endParaRPr', attributes, look))
  })
  const overflow = wordart === undefined ? 'clip' : 'overflow'
  const body = tag('a:bodyPr', {
    vertOverflow: overflow,
    horzOverflow: overflow,
    wrap: wrap === false ? 'none' : 'square',
    rtlCol: '0',
    anchor,
  })
  return tag('xdr:txBody', {}, body + tag('a:lstStyle') + paragraphs.join(''))
}
