// Exporting: a document of what the mapped cells and lists hold now. Only what is mapped is written.
import { isErr, SECONDS_A_DAY, serialToDate } from '../../core/index.ts'
import { esc, escAttribute, HDR } from '../../core/xml.ts'
import { isDateFormat, isTimeFormat } from '../../format/index.ts'
import type { CellValue } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import type { XmlMap, XmlSchemaNode } from '../../workbook/xml-map-records.ts'
import { piecesOf } from './document.ts'
import { listsOf, type PlacedList } from './mapped-lists.ts'

// ---- values as texts ----

const twoDigits = (n: number): string => String(n).padStart(2, '0')

/** A date or time as XML writes them, such as 2024-01-15 or 2024-01-15T08:30:00. */
function dateText(value: number, format: string): string | null {
  const day = Math.floor(value)
  const seconds = Math.round((value - day) * SECONDS_A_DAY)
  if (value < 0 || seconds === SECONDS_A_DAY) return null
  const time = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60].map(twoDigits).join(':')
  if (isTimeFormat(format)) return day === 0 ? time : null
  if (day < 1) return null
  const { y, m, d } = serialToDate(day)
  const date = `${String(y).padStart(4, '0')}-${twoDigits(m)}-${twoDigits(d)}`
  return seconds === 0 ? date : `${date}T${time}`
}

/** What a document says of a value that a cell shows in some number format. */
export function valueText(value: CellValue, format?: string): string {
  if (value === null) return ''
  if (isErr(value)) return value.code
  if (typeof value !== 'number') return String(value)
  return (format && isDateFormat(format) && dateText(value, format)) || String(value)
}

const textAt = (sheet: Sheet, r: number, c: number): string => {
  const value = sheet.getValue(r, c)
  return valueText(value, typeof value === 'number' ? sheet.getStyle(r, c).numFmt : undefined)
}

// ---- the document ----

/** An element to be written. Most hold only a text: there are as many as values. */
class Output {
  text = ''
  attributes: Map<string, string> | null = null
  children: Map<string, Output[]> | null = null

  /** The first child of a name, made when it is missing. */
  child(name: string): Output {
    this.children ??= new Map()
    const first = this.children.get(name)?.[0]
    if (first) return first
    const made = new Output()
    this.children.set(name, [made])
    return made
  }

  /** Sets the text or attribute at the end of a way from here. */
  set(pieces: readonly string[], text: string): void {
    let element: Output = this
    for (const piece of pieces) {
      if (piece.startsWith('@')) {
        element.attributes ??= new Map()
        element.attributes.set(piece.slice(1), text)
        return
      }
      element = element.child(piece)
    }
    element.text = text
  }
}

/** Puts the rows of a list into the document; those of another list of the same element are filled up. */
function addList(top: Output, place: PlacedList, instances: Map<string, (Output | undefined)[]>): void {
  const { list, sheet, columns, first, rows } = place
  const ways = list.cols.map(({ rel }) => (rel === '.' ? [] : piecesOf(rel)))
  const elements = instances.get(list.rowPath) ?? []
  instances.set(list.rowPath, elements)
  for (let row = 0; row < rows; row++) {
    const texts = columns.map(c => textAt(sheet, first + row, c))
    if (texts.every(text => text === '')) continue
    const element = (elements[row] ??= new Output())
    for (const [i, way] of ways.entries()) element.set(way, texts[i]!)
  }
  const pieces = piecesOf(list.rowPath)
  const name = pieces.pop()!
  let parent = top
  for (const piece of pieces) parent = parent.child(piece)
  parent.children ??= new Map()
  parent.children.set(
    name,
    elements.filter(element => element !== undefined),
  )
}

/** Writes an element with what is in it, in the order of the schema. */
function write(
  lines: string[],
  name: string,
  element: Output,
  schema: XmlSchemaNode | undefined,
  indent: string,
): void {
  const { text, attributes, children } = element
  let start = `${indent}<${name}`
  for (const [own, value] of attributes ?? []) start += ` ${own}="${escAttribute(value)}"`
  if (!children) {
    lines.push(`${start}>${esc(text)}</${name}>`)
    return
  }
  lines.push(`${start}>`)
  const inside = `${indent}  `
  const kids = schema?.kids ?? []
  let known = 0
  for (const kid of kids) {
    const group = children.get(kid.name)
    if (!group) continue
    known++
    for (const child of group) write(lines, kid.name, child, kid, inside)
  }
  for (const [own, group] of known < children.size ? children : []) {
    if (kids.some(kid => kid.name === own)) continue
    for (const child of group) write(lines, own, child, undefined, inside)
  }
  lines.push(`${indent}</${name}>`)
}

/** The document of a map, as XML text. */
export function exportFrom(wb: Workbook, map: XmlMap): string {
  wb.finishResults()
  const top = new Output()
  for (const { sheet: uid, r, c, path } of map.cells) {
    const sheet = wb.sheetByUid(uid)
    if (sheet) top.set(piecesOf(path), textAt(sheet, r, c))
  }
  const instances = new Map<string, (Output | undefined)[]>()
  for (const place of listsOf(wb, map)) addList(top, place, instances)
  const { schema } = map
  const lines: string[] = []
  write(lines, schema.name, top.child(schema.name), schema, '')
  return `${HDR}${lines.join('\n')}\n`
}

/** Whether anything of a workbook is mapped. */
export const isMapped = ({ cells, lists }: XmlMap): boolean => cells.length > 0 || lists.length > 0

/** Why a map can't be exported, as a sentence; null when it can. */
export function exportProblem(map: XmlMap): string | null {
  if (!isMapped(map)) return 'Nothing is mapped yet: map elements to cells first.'
  const paths = map.lists.map(({ rowPath }) => rowPath)
  const isNested = paths.some(path => paths.some(other => path.startsWith(`${other}/`)))
  return isNested ? "The map has a list inside another list, which can't be exported." : null
}
