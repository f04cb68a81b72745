// Texts in which single words have a font of their own.
import type { WordFormats } from '../../../types.ts'
import { kid, kids, parse } from '../../../xml.ts'
import { stringOf } from '../strings.ts'
import { type ColorResolver, fontOf } from './read.ts'

/** The formats in the element of a text; `xml` is its inside. */
export function readWords(xml: string, text: string, color: ColorResolver): WordFormats {
  const runs = kids(parse(`<si>${xml}</si>`), 'r').map(run => {
    const own = kid(run, 'rPr')
    const n = stringOf(run).length
    return own ? { n, look: fontOf(own, color) } : { n }
  })
  return { text, runs, xml }
}
