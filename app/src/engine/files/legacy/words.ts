// Texts of cells in which words have fonts of their own: the file says at which letter which font begins.
import type { WordFormats } from '../../types.ts'
import { wordsOf } from '../package/styles/words.ts'
import { fieldsOf } from './records.ts'
import type { StyleTables } from './styles.ts'

/** The formats of a text's words; `changes` are pairs of a letter's place and the number of a font. */
export function readWords(text: string, changes: Uint8Array, tables: StyleTables): WordFormats | undefined {
  const fields = fieldsOf(changes)
  const runs: { n: number; look?: WordFormats['runs'][number]['look'] }[] = []
  let look: WordFormats['runs'][number]['look']
  let from = 0
  const endAt = (at: number): void => {
    if (at > from) runs.push({ n: at - from, ...(look && { look }) })
    from = Math.max(from, at)
  }
  while (fields.left >= 4) {
    endAt(Math.min(fields.u16(), text.length))
    const font = tables.fonts[fields.u16()]
    look = font && tables.lookOf(font)
  }
  endAt(text.length)
  return runs.some(run => run.look) ? wordsOf(text, runs, tables.defaultFont.name) : undefined
}
