// Texts in which single words have a font of their own.

import { kid, kids, parse } from '../../../core/xml.ts'
import type { Style, WordFormats } from '../../../types.ts'
import { stringOf, tString } from '../strings.ts'
import { StylePools } from './pools.ts'
import { type ColorResolver, fontOf } from './read.ts'

/** The formats in the element of a text; `xml` is its inside. */
export function readWords(xml: string, text: string, color: ColorResolver): WordFormats {
  const runs = kids(parse(`<si>${xml}</si>`), 'r').map(run => {
    const own = kid(run, 'rPr')
    const n = stringOf(run).length
    return own ? { n, look: fontOf(own, color) } : { n }
  })
  return { text, runs: runs.length > 0 ? runs : [{ n: text.length }], xml }
}

/** The same formats where no file has them as elements yet. `font` is that of cells which name none. */
export function wordsOf(text: string, runs: WordFormats['runs'], font: string): WordFormats {
  const pools = new StylePools(font)
  let at = 0
  const elements = runs.map(({ n, look }) => {
    const part = tString(text.slice(at, at + n))
    at += n
    return `<r>${look ? runFont(pools, look) : ''}${part}</r>`
  })
  return { text, runs, xml: elements.join('') }
}

/** The inside of a text's element with the formats of its words; texts that were changed have none from a file. */
export const xmlOf = ({ text, runs, xml }: WordFormats, font: string): string => xml || wordsOf(text, runs, font).xml

/** In texts the element of a font and that of its name are called otherwise. */
const runFont = (pools: StylePools, look: Style): string =>
  pools
    .fontXml(look)
    .replace(/^<font>/, '<rPr>')
    .replace(/<\/font>$/, '</rPr>')
    .replace('<name ', '<rFont ')
