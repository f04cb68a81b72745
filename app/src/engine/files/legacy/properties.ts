// What an .xls workbook says about itself: title, author and the like, in two streams of their own.

import { type CfbNode, cfbFind } from '../../core/compound-file.ts'
import { codePageText } from '../../core/platform.ts'
import type { WorkbookProps } from '../../workbook/records.ts'
import { fieldsOf } from './records.ts'

/** The streams with the fields of the workbook's properties by their numbers. */
const STREAMS: readonly (readonly [name: string, fields: ReadonlyMap<number, string>])[] = [
  [
    '\u0005SummaryInformation',
    new Map([
      [2, 'title'],
      [3, 'subject'],
      [4, 'author'],
      [5, 'keywords'],
      [6, 'comments'],
      [12, 'created'],
    ]),
  ],
  ['\u0005DocumentSummaryInformation', new Map([[2, 'category']])],
]

const CODE_PAGE = 1
const NUMBER = 2
const BYTES = 0x1e
const WIDE = 0x1f
const TIME = 0x40

/** Milliseconds between the start of the times in files, 1601, and that of others. */
const SINCE_1601 = 11_644_473_600_000

/** A property's value as text; empty for one of another kind. */
function valueAt(section: Uint8Array, at: number, codePage: number): string {
  const fields = fieldsOf(section).skip(at)
  const kind = fields.u32()
  if (kind === BYTES) return codePageText(fields.take(fields.u32()), codePage).replace(/\0[\s\S]*$/, '')
  if (kind === WIDE) return fields.characters(fields.u32(), true).replace(/\0[\s\S]*$/, '')
  if (kind === NUMBER) return String(fields.u16())
  if (kind !== TIME) return ''
  const [low, high] = [fields.u32(), fields.u32()]
  const time = (high * 2 ** 32 + low) / 10_000 - SINCE_1601
  return high > 0 && Math.abs(time) < 8e15 ? new Date(time).toISOString() : ''
}

function readSection(stream: Uint8Array, names: ReadonlyMap<number, string>, props: WorkbookProps): void {
  const section = stream.subarray(fieldsOf(stream).skip(44).u32())
  const fields = fieldsOf(section).skip(4)
  const places = new Map<number, number>()
  for (let count = Math.min(fields.u32(), 1000); count > 0; count--) places.set(fields.u32(), fields.u32())
  const codePage = places.has(CODE_PAGE) ? Number(valueAt(section, places.get(CODE_PAGE)!, 0)) : 1252
  for (const [id, name] of names) {
    const at = places.get(id)
    try {
      const value = at === undefined ? '' : valueAt(section, at, codePage)
      if (value) props[name] = value
    } catch {
      // The others still count.
    }
  }
}

/** Adds what a file says about itself; what is damaged of it is left out. */
export function readProperties(root: CfbNode, props: WorkbookProps): void {
  for (const [name, names] of STREAMS) {
    const stream = cfbFind(root, name)?.data
    try {
      if (stream) readSection(stream, names, props)
    } catch {
      // The workbook does without.
    }
  }
}
