// Pivot tables as files of other programs have them. One that the program can lay out itself keeps its definition until
// it does; one that it can't build again is kept with its cells until these are edited.

import type { Rect } from '../types.ts'
import { isKeptPart, type KeptPart } from './kept.ts'
import type { PivotSrc } from './pivot-records.ts'
import { isRecord, isRect } from './plain-data.ts'
import type { Sheet } from './sheet.ts'

/** Rows of headings, whether the last row is a total, and a table style. */
export interface PivotDress {
  head: number
  total: boolean
  style?: string | null
}

/** What the numbers in a kept text stand for: formats have others in the next file. */
export interface KeptNumbers {
  /** Number formats. */
  formats: { [id: string]: string }
  /** Differential formats, as XML. */
  dxfs: { [id: string]: string }
}

/** The definition of a pivot table. */
export interface KeptTable extends KeptNumbers {
  text: string
  /** The path of its cache, by which the workbook has it. */
  cache: string
}

/** What reads a cache that no pivot table of a sheet does: workbooks list such caches apart. */
export type CacheReader = 'slicers' | 'timelines' | 'charts'

/** The records behind kept pivot tables, with their definition as text. */
export interface KeptCache extends KeptNumbers {
  part: KeptPart
  reader?: CacheReader
}

/** A pivot table that stands on no sheet: a chart shows it. */
export interface ChartPivot {
  id: string
  name: string
  src: PivotSrc
  table: KeptTable
}

/** A pivot table that the program can't build again. */
export interface KeptPivot {
  id: string
  name: string
  src: PivotSrc
  /** Its cells, report filters included, and the rows at the top that hold those. */
  out: Rect
  top: number
  table: KeptTable
  /** How its cells show headings and totals that have no format of their own. */
  dress?: PivotDress
  /** What its cells held when it was read; it goes back only while they do. */
  cells: string
}

const isNumbers = (data: { [field: string]: unknown }): boolean => isRecord(data.formats) && isRecord(data.dxfs)
const isKeptTable = (data: unknown): data is KeptTable =>
  isRecord(data) && typeof data.text === 'string' && typeof data.cache === 'string' && isNumbers(data)
export const isKeptCache = (data: unknown): data is KeptCache =>
  isRecord(data) && isKeptPart(data.part) && isNumbers(data)
export const isChartPivot = (data: unknown): data is ChartPivot =>
  isRecord(data) &&
  typeof data.id === 'string' &&
  typeof data.name === 'string' &&
  isRecord(data.src) &&
  isKeptTable(data.table)
export const isKeptPivot = (data: unknown): data is KeptPivot =>
  isRecord(data) &&
  typeof data.id === 'string' &&
  typeof data.name === 'string' &&
  typeof data.cells === 'string' &&
  typeof data.top === 'number' &&
  isRecord(data.src) &&
  isRect(data.out) &&
  isKeptTable(data.table)

/** A short text that is another one when a value of some cells is. */
export function cellsDigest(sheet: Sheet, rect: Rect): string {
  let hash = 0
  sheet.eachValue(rect, (value, r, c) => {
    const text = `${r - rect.r1},${c - rect.c1},${typeof value}${String(value)}`
    for (let i = 0; i < text.length; i++) hash = (Math.imul(hash, 31) + text.charCodeAt(i)) | 0
    return undefined
  })
  return (hash >>> 0).toString(36)
}
