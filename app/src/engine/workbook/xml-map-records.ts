// An XML map ties the elements of one shape of XML document to places in the workbook: what occurs once goes to a
// cell, what repeats goes to a list with a column for each value. The shape comes from a sample document.
import { copyOf, isCol, isRecord, isRow, listOf } from './plain-data.ts'
import type { ForeignRecord } from './records.ts'

/** An element or attribute that documents of a map may hold. */
export interface XmlSchemaNode {
  /** An attribute's name begins with "@". */
  name: string
  /** The names from the root down: "/orders/order/@id". */
  path: string
  /** It occurred twice or more within one parent element. */
  repeats: boolean
  /** It has a text and nothing below it; always so for attributes. */
  leaf: boolean
  /** It has attributes and yet a text of its own, such as <price currency="EUR">12.50</price>. */
  hasText?: true
  attr: boolean
  kids: XmlSchemaNode[]
}

/** The cell that shows a leaf. */
export interface XmlMappedCell extends ForeignRecord {
  /** The uid of its sheet, which may be gone. */
  sheet: number
  r: number
  c: number
  path: string
}

export interface XmlListColumn extends ForeignRecord {
  /** The way from the row's element to the value, such as "address/city"; "." is the element's own text. */
  rel: string
  header: string
  /** The column of the sheet; without it, it stands right beside the column before. */
  c?: number
}

/** Where the occurrences of a repeating element go, one in a row. */
export interface XmlList extends ForeignRecord {
  sheet: number
  /** The header row, and the first column. */
  r: number
  c: number
  rowPath: string
  cols: XmlListColumn[]
  /** How many rows the last import left. While there is a sheet table, its rows count. */
  rows: number
  table?: string
}

/** How an import writes. */
export interface XmlMapOptions extends ForeignRecord {
  adjustWidth: boolean
  keepFormat: boolean
  /** New rows go below those of the last import. */
  append: boolean
  validate: boolean
}

export interface XmlMap extends ForeignRecord {
  name: string
  schema: XmlSchemaNode
  cells: XmlMappedCell[]
  lists: XmlList[]
  /** Name of the file that the schema comes from; may be empty. */
  source: string
  props: XmlMapOptions
}

/** Why something can't be done with an XML file or map, as a sentence for the user. */
export class XmlMapError extends Error {}

export const newOptions = (): XmlMapOptions => ({ adjustWidth: true, keepFormat: true, append: false, validate: false })

/** A free name for a map of documents with this root element. */
export function newMapName(maps: readonly Pick<XmlMap, 'name'>[], root: string): string {
  const taken = new Set(maps.map(({ name }) => name))
  let name = `${root}_Map`
  for (let n = 2; taken.has(name); n++) name = `${root}_Map${n}`
  return name
}

/** The column of the sheet in which a column of a list stands. */
export const columnOf = (list: XmlList, i: number): number => list.cols[i]!.c ?? list.c + i

// ---- saved maps ----

const isText = (data: unknown): data is string => typeof data === 'string'

function schemaNode(saved: unknown, parent = ''): XmlSchemaNode | null {
  if (!isRecord(saved) || !isText(saved.name) || saved.name === '') return null
  const { name } = saved
  const path = `${parent}/${name}`
  const kids = Array.isArray(saved.kids) ? saved.kids.flatMap(kid => schemaNode(kid, path) ?? []) : []
  const attr = name.startsWith('@')
  return {
    name,
    path,
    repeats: saved.repeats === true,
    leaf: attr || kids.length === 0,
    ...(saved.hasText === true && { hasText: true }),
    attr,
    kids,
  }
}

const isPlace = (data: unknown): data is ForeignRecord & { sheet: number; r: number; c: number } =>
  isRecord(data) && typeof data.sheet === 'number' && isRow(data.r) && isCol(data.c)
const isCell = (data: unknown): data is XmlMappedCell => isPlace(data) && isText(data.path)
const isColumn = (data: unknown): data is XmlListColumn =>
  isRecord(data) && isText(data.rel) && isText(data.header) && (data.c === undefined || isCol(data.c))

function listRecord(data: unknown): XmlList | null {
  if (!isPlace(data) || !isText(data.rowPath)) return null
  const cols = listOf(data.cols, isColumn)
  if (cols.length === 0 || !isCol(data.c + cols.length - 1)) return null
  const { table, ...list } = copyOf(data)
  const rows = isRow(data.rows) ? data.rows : 0
  return { ...list, rowPath: data.rowPath, cols, rows, ...(isText(table) && { table }) }
}

/** The map that a saved record describes; null for what is none. */
export function xmlMapRecord(saved: unknown): XmlMap | null {
  if (!isRecord(saved) || !isText(saved.name)) return null
  const schema = schemaNode(saved.schema)
  if (!schema) return null
  const props = isRecord(saved.props) ? copyOf(saved.props) : {}
  return {
    ...copyOf(saved),
    name: saved.name,
    schema,
    cells: listOf(saved.cells, isCell),
    lists: Array.isArray(saved.lists) ? saved.lists.flatMap(list => listRecord(list) ?? []) : [],
    source: isText(saved.source) ? saved.source : '',
    props: {
      ...props,
      adjustWidth: props.adjustWidth !== false,
      keepFormat: props.keepFormat !== false,
      append: props.append === true,
      validate: props.validate === true,
    },
  }
}
