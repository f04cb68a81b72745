// The text of Debug.Print and Print #.
import { scalar, toNumber, toStr } from '../convert.ts'
import { type MacroValue, NULLV, VObject } from '../macro-values.ts'
import type { PrintItem } from '../parse/tree.ts'
import type { Frame } from '../run/frame.ts'
import { type Body, read } from './body.ts'
import { list } from './expressions.ts'

/** Makes the text of the items; with `framed`, numbers stand between blanks, where a minus takes the first. */
export function printed(b: Body, items: readonly PrintItem[], framed: boolean): (f: Frame) => string {
  const values = list(
    b,
    items.flatMap(item => ('e' in item && item.e ? [item.e] : [])),
  )
  const one = (given: MacroValue): string => {
    const v = given instanceof VObject ? scalar(given, b.m) : given
    const text = v === NULLV ? 'Null' : toStr(v, b.m)
    return framed && typeof v === 'number' ? `${v < 0 ? '' : ' '}${text} ` : text
  }
  return f => {
    let text = ''
    let next = 0
    for (const item of items) {
      if ('sep' in item) text += item.sep === ',' ? '\t' : ''
      else if (!('space' in item)) text += one(read(values[next++]!, f))
      else if (!item.e) text += '\t'
      else {
        const n = Math.max(0, toNumber(read(values[next++]!, f), b.m))
        const column = text.length - text.lastIndexOf('\n') - 1
        text += ' '.repeat(item.space === 'spc' ? n : Math.max(0, n - 1 - column))
      }
    }
    return text
  }
}
