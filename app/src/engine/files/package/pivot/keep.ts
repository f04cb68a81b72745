// Takes the definitions of pivot tables and their caches along as they are, for saving them again.

import { kid, kids, parse, type XmlNode } from '../../../core/xml.ts'
import type { PivotSrc } from '../../../data/pivot/index.ts'
import type { Rect } from '../../../types.ts'
import {
  type CacheReader,
  cellsDigest,
  type KeptNumbers,
  type KeptPivot,
  type KeptTable,
  type PivotDress,
} from '../../../workbook/kept-pivots.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import { keepPart } from '../kept/carried-parts.ts'
import type { BookReading } from '../reading.ts'
import { decodeRange } from '../references.ts'
import { styleFromPivot } from './mappings.ts'
import { readsModel } from './model-fields.ts'

/** Number formats below this are the same in every file. */
const FIRST_CUSTOM_FORMAT = 164

const numbersIn = (text: string, attribute: string): Set<string> =>
  new Set(Array.from(text.matchAll(new RegExp(`\\s${attribute}="(\\d+)"`, 'g')), ([, id = '']) => id))

export class PivotKeeper {
  private readonly book: BookReading
  private readonly caches = new Set<string>()

  constructor(book: BookReading) {
    this.book = book
  }

  private numbers(text: string): KeptNumbers {
    const { formats } = this.book.st
    const custom = [...numbersIn(text, 'numFmtId')].filter(id => Number(id) >= FIRST_CUSTOM_FORMAT)
    const listed = (ids: Iterable<string>, of: (id: number) => string | undefined): { [id: string]: string } =>
      Object.fromEntries([...ids].flatMap(id => (of(Number(id)) === undefined ? [] : [[id, of(Number(id))!]])))
    return {
      formats: listed(custom, id => formats.get(id)),
      dxfs: listed(numbersIn(text, 'dxfId'), id => this.book.st.dxfText(id)),
    }
  }

  /** Keeps a cache; false when the file has none. `reader` tells what reads one that is listed apart. */
  cache(path: string, reader?: CacheReader): boolean {
    if (this.caches.has(path)) return true
    const part = keepPart(this.book, path, true)
    if (!part) return false
    this.caches.add(path)
    const { wb } = this.book
    wb.pivotCaches = [...wb.pivotCaches, { part, ...this.numbers(part.text ?? ''), ...(reader && { reader }) }]
    return true
  }

  /** Keeps a pivot table's definition and its cache; null when the file won't have all that it needs. */
  table(text: string, cachePath: string | undefined): KeptTable | null {
    if (cachePath === undefined) return null
    // The model may not be there again.
    if (!this.book.wb.keptModel && readsModel(this.book, parse(this.book.get(cachePath) ?? '<x/>'))) return null
    if (!this.cache(cachePath)) return null
    return { text, cache: cachePath, ...this.numbers(text) }
  }
}

/** Rows of a table that hold its report filters, the blank one below them included. */
const filterRows = (table: XmlNode): number => {
  const rows = Number(kid(table, 'location')?.attrs.get('rowPageCount') ?? 0)
  return rows > 0 ? rows + 1 : 0
}

/** A pivot table that can't be built again, with its cells; null when it has no place. */
export function keptPivotOf(
  sheet: Sheet,
  name: string,
  src: PivotSrc,
  root: XmlNode,
  table: KeptTable,
): KeptPivot | null {
  const area = decodeRange(kid(root, 'location')?.attrs.get('ref') ?? '')
  if (!area) return null
  const top = Math.min(filterRows(root), area.r1)
  const out: Rect = { ...area, r1: area.r1 - top }
  const id = `k${Math.random().toString(36).slice(2, 9)}`
  return { id, name, src, out, top, table, dress: dressOf(root), cells: cellsDigest(sheet, out) }
}

/** Which rows of a pivot table's cells are headings, and whether the last one is a total. */
export function dressOf(root: XmlNode): PivotDress {
  const location = kid(root, 'location')?.attrs
  const last = kids(kid(root, 'rowItems'), 'i').at(-1)
  const style = styleFromPivot(kid(root, 'pivotTableStyleInfo')?.attrs.get('name'))
  return { head: Number(location?.get('firstDataRow') ?? 1), total: last?.attrs.get('t') === 'grand', style }
}
