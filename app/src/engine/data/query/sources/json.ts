// Lists of records inside JSON documents.
import type { CellValue } from '../../../types.ts'
import { isRecord } from '../../../workbook/plain-data.ts'
import { QueryError, type QueryRow, type QueryTable } from '../../../workbook/query-records.ts'
import { checkSize } from './size.ts'

export interface JsonList {
  /** Names joined by points; "" for the document, "$record" for the document as one record. */
  path: string
  label: string
  count: number
}

const RECORD = '$record'
/** Names that a path may have, and lists that are looked for. */
const DEEPEST = 4
const MOST_LISTS = 50

const LONG_DIGITS = /\d{16}|\d[eE]\+?\d{3}/

/** Reads a JSON text. Whole numbers that a cell would round stay the text that they are. */
export function parseJson(text: string): unknown {
  if (!LONG_DIGITS.test(text)) return JSON.parse(text)
  return JSON.parse(text, (_, value: unknown, context?: { source?: string }) => {
    const isRounded = typeof value === 'number' && Math.abs(value) > Number.MAX_SAFE_INTEGER
    return isRounded && context?.source !== undefined && /^-?\d+$/.test(context.source) ? context.source : value
  })
}

/** The lists in a document that may hold records. */
export function jsonLists(document: unknown): JsonList[] {
  const lists = new Map<string, JsonList>()
  const add = (path: string, label: string, count: number): void => {
    if (!lists.has(path)) lists.set(path, { path, label, count })
  }
  const walk = (value: unknown, path: string, depth: number): void => {
    if (lists.size > MOST_LISTS) return
    if (Array.isArray(value)) add(path, path || 'Document', value.length)
    else if (isRecord(value) && depth < DEEPEST) {
      for (const [name, member] of Object.entries(value)) walk(member, path ? `${path}.${name}` : name, depth + 1)
    }
  }
  walk(document, '', 0)
  if (isRecord(document)) add(RECORD, 'Record', 1)
  return [...lists.values()]
}

const isHolder = (value: unknown): value is { [name: string]: unknown } => typeof value === 'object' && value !== null

/** The value at a path; undefined when the path leads nowhere. A member's own name may hold points. */
export function getPath(document: unknown, path = ''): unknown {
  if (path === '') return document
  if (path === RECORD) return [document]
  if (!isHolder(document)) return undefined
  if (Object.hasOwn(document, path)) return document[path]
  for (let point = path.lastIndexOf('.'); point >= 0; point = path.lastIndexOf('.', point - 1)) {
    const name = path.slice(0, point)
    if (Object.hasOwn(document, name)) return getPath(document[name], path.slice(point + 1))
    if (point === 0) break
  }
  return undefined
}

function jsonCell(value: unknown): CellValue {
  if (typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean') return value
  return value === null || value === undefined ? null : JSON.stringify(value)
}

/** A table with a row for each entry of a list. Entries that are no records stand in a column "Value". */
export function jsonTable(document: unknown, path = ''): QueryTable {
  const found = getPath(document, path)
  const entries = isRecord(found) ? [found] : found
  if (!Array.isArray(entries)) {
    throw new QueryError(
      path === ''
        ? 'There are no lists of records in this JSON.'
        : `The list '${path}' wasn't found in this JSON. It may have changed.`,
    )
  }
  const places = new Map<string, number>()
  const placeOf = (name: string): number => {
    const known = places.get(name)
    if (known !== undefined) return known
    places.set(name, places.size)
    checkSize(entries.length, places.size)
    return places.size - 1
  }
  const rows: CellValue[][] = entries.map((entry: unknown) => {
    const row: CellValue[] = new Array<CellValue>(places.size).fill(null)
    const members: [string, unknown][] = isRecord(entry) ? Object.entries(entry) : [['Value', entry]]
    for (const [name, value] of members) {
      const place = placeOf(name)
      while (row.length <= place) row.push(null)
      row[place] = jsonCell(value)
    }
    return row
  })
  for (const row of rows) while (row.length < places.size) row.push(null)
  return { cols: [...places.keys()].map(name => ({ name, type: 'any' })), rows: rows satisfies QueryRow[], named: true }
}
