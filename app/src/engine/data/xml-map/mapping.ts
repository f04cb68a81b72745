// Tying elements to places: at the active cell, for a whole document without a map, and taking it back.
import { addr, MAX_COLS, MAX_ROWS } from '../../core/index.ts'
import { areaProblem } from '../../edit/area-problem.ts'
import type { CellPos } from '../../workbook/selection.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { writeHeader } from '../../workbook/table-operations.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import {
  columnOf,
  newMapName,
  newOptions,
  type XmlList,
  type XmlListColumn,
  type XmlMap,
  XmlMapError,
  type XmlMappedCell,
  type XmlSchemaNode,
} from '../../workbook/xml-map-records.ts'
import { findNode, hasValue, plainName, repeatingAncestor, rowColumns, rowElement, schemaNodes } from './schema.ts'

/** A new map of documents with this schema; nothing is mapped yet, and the workbook doesn't have it. */
export const newMap = (maps: readonly XmlMap[], schema: XmlSchemaNode, path: string): XmlMap => ({
  name: newMapName(maps, schema.name),
  schema,
  cells: [],
  lists: [],
  source: path.split(/[\\/]/).at(-1)!,
  props: newOptions(),
})

/** The XML maps of a workbook. */
export const xmlMapsOf = ({ props }: Workbook): XmlMap[] => (props.xmlMaps ??= [])

// ---- what is mapped ----

/** Where an element shows; a list's own row element has no place of its own. */
export interface XmlPlace {
  sheet: number
  r: number
  c: number
}

/** The paths that a map shows, with their places. */
export function mappedPaths({ cells, lists }: XmlMap): ReadonlyMap<string, XmlPlace | null> {
  const places = new Map<string, XmlPlace | null>()
  for (const { path, sheet, r, c } of cells) places.set(path, { sheet, r, c })
  for (const list of lists) {
    places.set(list.rowPath, null)
    for (const [i, { rel }] of list.cols.entries()) {
      const place = { sheet: list.sheet, r: list.r, c: columnOf(list, i) }
      places.set(rel === '.' ? list.rowPath : `${list.rowPath}/${rel}`, place)
    }
  }
  return places
}

/** How many values of its documents a map shows nowhere. */
export function unmappedLeaves(map: XmlMap): number {
  const places = mappedPaths(map)
  return schemaNodes(map.schema).filter(({ node }) => hasValue(node) && !places.has(node.path)).length
}

// ---- mapping ----

/** What mapping an element adds to its map, and the texts that it writes. */
export interface XmlMapping {
  readonly map: XmlMap
  readonly sheet: Sheet
  readonly cells: readonly XmlMappedCell[]
  readonly list: XmlList | null
  /** The list that gets another column. */
  readonly joined: { list: XmlList; column: XmlListColumn } | null
  readonly texts: readonly { r: number; c: number; text: string }[]
}

const TAKEN = 'That element is already mapped. An element can be mapped only once.'
const NO_ROOM = 'There is not enough room here: the elements would reach past the edge of the sheet.'

const newList = (sheet: Sheet, { r, c }: CellPos, rowPath: string, cols: XmlListColumn[]): XmlList => ({
  sheet: sheet.uid,
  r,
  c,
  rowPath,
  cols,
  rows: 0,
})

/** A leaf of a repeating element: it joins the list that ends left of the cell, or begins one. */
function leafOfRow(map: XmlMap, sheet: Sheet, { r, c }: CellPos, node: XmlSchemaNode, row: XmlSchemaNode): XmlMapping {
  const column = { rel: node.path.slice(row.path.length + 1), header: plainName(node), c }
  const isBeside = (list: XmlList): boolean =>
    list.sheet === sheet.uid &&
    list.rowPath === row.path &&
    list.r === r &&
    columnOf(list, list.cols.length - 1) === c - 1
  const list = map.lists.find(isBeside)
  return {
    map,
    sheet,
    cells: [],
    list: list ? null : newList(sheet, { r, c }, row.path, [column]),
    joined: list ? { list, column } : null,
    texts: [{ r, c, text: column.header }],
  }
}

function wholeRow(map: XmlMap, sheet: Sheet, at: CellPos, node: XmlSchemaNode): XmlMapping {
  const cols = rowColumns(node)
  if (cols.length === 0) {
    throw new XmlMapError(
      `<${node.name}> has no values of its own: all of them repeat inside it. Map the repeating elements below it.`,
    )
  }
  const texts = cols.map(({ header }, i) => ({ r: at.r, c: at.c + i, text: header }))
  return { map, sheet, cells: [], list: newList(sheet, at, node.path, cols), joined: null, texts }
}

/** Leaves below each other. */
const column = (sheet: Sheet, { r, c }: CellPos, leaves: readonly XmlSchemaNode[]): XmlMappedCell[] =>
  leaves.map(({ path }, i) => ({ sheet: sheet.uid, r: r + i, c, path }))

function groupOf(map: XmlMap, sheet: Sheet, at: CellPos, node: XmlSchemaNode): XmlMapping {
  const places = mappedPaths(map)
  const leaves = schemaNodes(node)
    .map(below => below.node)
    .filter(leaf => hasValue(leaf) && !places.has(leaf.path) && !repeatingAncestor(map.schema, leaf.path))
  if (leaves.length === 0)
    throw new XmlMapError(
      `<${node.name}> has nothing to map here: its values are mapped already, or they repeat. Map the repeating element (⋮).`,
    )
  const texts = leaves
    .map((leaf, i) => ({ r: at.r + i, c: at.c - 1, text: plainName(leaf) }))
    .filter(({ r, c }) => c >= 0 && r < MAX_ROWS && sheet.getValue(r, c) === null)
  return { map, sheet, cells: column(sheet, at, leaves), list: null, joined: null, texts }
}

/** Refuses what would lie outside the sheet, in other people's way, or over another element. */
function checkPlace(maps: readonly XmlMap[], { sheet, cells, texts, map }: XmlMapping): void {
  const places = [...cells, ...texts]
  if (places.some(({ r, c }) => r >= MAX_ROWS || c >= MAX_COLS)) throw new XmlMapError(NO_ROOM)
  const taken = new Map<string, string>()
  for (const other of maps) {
    for (const [path, place] of mappedPaths(other)) {
      if (place?.sheet === sheet.uid)
        taken.set(`${place.r} ${place.c}`, other === map ? path : `${path} of ${other.name}`)
    }
  }
  for (const { r, c } of places) {
    const path = taken.get(`${r} ${c}`)
    if (path) throw new XmlMapError(`${addr(r, c)} already shows ${path}. Pick another cell.`)
    const table = sheet.tables.find(own => own.r1 <= r && r <= own.r2 && own.c1 <= c && c <= own.c2) ?? null
    const problem = areaProblem(sheet, { r1: r, c1: c, r2: r, c2: c }, table)
    if (problem && problem.kind !== 'data') {
      throw new XmlMapError(`${addr(r, c)} can't be mapped, because there are ${problem.what}. Pick another cell.`)
    }
  }
}

/** What mapping an element at a cell will do. Changes nothing; throws a sentence for the user when it can't be done. */
export function planMapping(wb: Workbook, map: XmlMap, path: string, sheet: Sheet, at: CellPos): XmlMapping | null {
  const node = findNode(map.schema, path)
  if (!node) return null
  if (mappedPaths(map).has(path)) throw new XmlMapError(TAKEN)
  const row = repeatingAncestor(map.schema, path)
  let mapping: XmlMapping
  if (node.repeats && !node.attr) mapping = wholeRow(map, sheet, at, node)
  else if (!hasValue(node)) mapping = groupOf(map, sheet, at, node)
  else if (row) mapping = leafOfRow(map, sheet, at, node, row)
  else mapping = { map, sheet, cells: column(sheet, at, [node]), list: null, joined: null, texts: [] }
  checkPlace(xmlMapsOf(wb), mapping)
  return mapping
}

/** Whether a mapping would write over other texts. */
export const coversTexts = ({ sheet, texts }: XmlMapping): boolean =>
  texts.some(({ r, c, text }) => {
    const value = sheet.getValue(r, c)
    return value !== null && value !== text
  })

/** Carries a mapping out; the caller makes it a step. */
export function mapElement({ map, sheet, cells, list, joined, texts }: XmlMapping): void {
  map.cells.push(...cells)
  if (list) map.lists.push(list)
  joined?.list.cols.push(joined.column)
  for (const { r, c, text } of texts) writeHeader(sheet, r, c, text)
}

/** Takes an element out of a map; its cells keep what they show. */
export function unmapElement(map: XmlMap, path: string): void {
  const pathOf = ({ rowPath }: XmlList, { rel }: XmlListColumn): string => (rel === '.' ? rowPath : `${rowPath}/${rel}`)
  map.cells = map.cells.filter(cell => cell.path !== path)
  map.lists = map.lists.flatMap(list => {
    if (list.rowPath === path) return []
    // Each column knows its place before the first one may go.
    const placed = list.cols.map((col, i) => ({ ...col, c: columnOf(list, i) }))
    const cols = placed.filter(col => pathOf(list, col) !== path)
    return cols.length > 0 ? [{ ...list, c: cols[0]!.c, cols }] : []
  })
}

/** The element that a fresh map makes a list of. */
const listElement = (schema: XmlSchemaNode): XmlSchemaNode | null =>
  rowElement(schema) ??
  schemaNodes(schema).find(({ node }) => node.repeats && !node.attr && rowColumns(node).length > 0)?.node ??
  null

/**
 * Maps what a document holds from a cell on: its records as a list, or its values below each other with their names
 * beside them. Gives the names, which an import writes first. Throws a sentence for the user where it is not empty.
 */
export function layOut(map: XmlMap, sheet: Sheet, at: CellPos): XmlMapping['texts'] {
  const row = listElement(map.schema)
  if (row) {
    map.lists = [newList(sheet, at, row.path, rowColumns(row))]
    return []
  }
  const leaves = schemaNodes(map.schema).flatMap(({ node }) => (hasValue(node) ? [node] : []))
  const problem = areaProblem(sheet, { r1: at.r, c1: at.c, r2: at.r + leaves.length - 1, c2: at.c + 1 }, null)
  if (problem) {
    const place = addr(at.r, at.c)
    throw new XmlMapError(`The imported values would cover ${problem.what} at ${place}. Select an empty place first.`)
  }
  map.cells = column(sheet, { r: at.r, c: at.c + 1 }, leaves)
  return leaves.map((leaf, i) => ({ r: at.r + i, c: at.c, text: plainName(leaf) }))
}
