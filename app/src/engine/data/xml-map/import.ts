// Importing a document through a map. It is worked out first what goes where and what would be covered; only then
// anything is written. What people added to the tables of lists comes along: columns, total rows, titles and filters.
import { addr } from '../../core/index.ts'
import { overlaps, without } from '../../core/rects.ts'
import type { XmlNode } from '../../core/xml.ts'
import { areaProblem } from '../../edit/area-problem.ts'
import { type Contents, putStyle, readCell, wipe, writeInput, writeValues } from '../../edit/blocks/index.ts'
import { refilter } from '../../edit/filter/refilter.ts'
import type { Known } from '../../edit/lists/shared-formulas.ts'
import { hasLockedCell } from '../../edit/locked.ts'
import { touchesPivot } from '../../edit/obstacles.ts'
import { shiftAst } from '../../parser/index.ts'
import type { CellValue, Rect, Style, Table } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { mergeStyle } from '../../workbook/style.ts'
import { writeHeader } from '../../workbook/table-operations.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { type XmlMap, XmlMapError } from '../../workbook/xml-map-records.ts'
import { goingOn } from '../query/load.ts'
import { nodesAt, readDocument, relValue, textOfNode } from './document.ts'
import { areaFor, listsOf, type PlacedList } from './mapped-lists.ts'

// ---- values ----

const NUMBER = /^-?(\d+)(?:\.\d+)?(?:e[+-]?\d+)?$/i
/** Whole numbers with more digits than this lose the last ones. */
const MOST_DIGITS = 15

/** The value of a text: a number or "true" and "false"; codes with leading zeros and long digit strings stay texts. */
export function typed(text: string): string | number | boolean {
  if (text === 'true' || text === 'false') return text === 'true'
  const whole = NUMBER.exec(text)?.[1]
  if (whole === undefined || /^0\d/.test(text) || whole.length > MOST_DIGITS) return text
  const value = Number(text)
  return Number.isFinite(value) ? value : text
}

// ---- planning ----

interface ListImport {
  readonly place: PlacedList
  /** Rows of data that stay above the new ones. */
  readonly start: number
  /** The new rows, row after row. */
  readonly values: readonly CellValue[]
  readonly count: number
  readonly area: Rect
}

/** What an import will write. */
export interface XmlImport {
  readonly wb: Workbook
  readonly map: XmlMap
  readonly cells: readonly { sheet: Sheet; r: number; c: number; value: CellValue }[]
  readonly lists: readonly ListImport[]
}

/** Where cells stand, for a sentence. */
const at = (sheet: Sheet, r: number, c: number): string => `${sheet.name}!${addr(r, c)}`

/** The last row of data that holds something people typed beside the list's own columns; 0 rows when none does. */
function rowsBeside({ sheet, table, columns, first, rows }: PlacedList): number {
  if (!table) return 0
  const own = new Set(columns)
  let last = 0
  for (const i of table.columns.keys()) {
    const c = table.c1 + i
    if (own.has(c)) continue
    const isCalculated = goingOn(sheet, table, i) !== null
    for (let row = rows; row > last; row--) {
      const cell = sheet.getCell(first + row - 1, c)
      if (cell?.hasInput && !(isCalculated && cell.isFormula)) last = row
    }
  }
  return last
}

function planList(place: PlacedList, root: XmlNode, isAppending: boolean): ListImport {
  const { list, sheet, table, rows } = place
  const items = nodesAt(root, list.rowPath).filter(item => typeof item !== 'string')
  const start = isAppending ? rows : 0
  const values = items.flatMap(item => list.cols.map(({ rel }) => typed(relValue(item, rel))))
  const height = Math.max(start + items.length, isAppending ? 0 : rowsBeside(place))
  const area = areaFor(place, height)
  if (sheet.protection) {
    throw new XmlMapError(
      `The sheet "${sheet.name}" is protected, so no rows can be imported there. Unprotect it first (Review > Unprotect Sheet).`,
    )
  }
  const problem = areaProblem(sheet, area, table)
  // Without a table, the rows of the last import are the list's own all the same.
  const own = areaFor(place, rows)
  const isInWay =
    problem?.kind === 'data' ? without(area, own).some(part => areaProblem(sheet, part, table)) : problem !== null
  if (problem && isInWay) {
    throw new XmlMapError(
      `The imported rows would cover ${problem.what} at the list that begins in ${at(sheet, list.r, list.c)}. Make room there, or import at an empty place.`,
    )
  }
  return { place, start, values, count: items.length, area }
}

/** Whether two parts of an import would write over each other. */
function checkEachOther({ cells, lists }: XmlImport): void {
  for (const [i, { place, area }] of lists.entries()) {
    const isMet = (sheet: Sheet, rect: Rect): boolean => sheet === place.sheet && overlaps(area, rect)
    const cell = cells.find(({ sheet, r, c }) => isMet(sheet, { r1: r, c1: c, r2: r, c2: c }))
    const other = lists.slice(i + 1).find(({ place, area }) => isMet(place.sheet, area))?.place.list
    const met = cell ?? other
    if (!met) continue
    const { list, sheet } = place
    throw new XmlMapError(
      `The rows of the list in ${at(sheet, list.r, list.c)} would cover ${at(sheet, met.r, met.c)}, where the same map shows something else. Make room there first.`,
    )
  }
}

/** Works out an import. Changes nothing; throws a sentence for the user when the document doesn't fit. */
export function planImport(wb: Workbook, map: XmlMap, root: XmlNode, isAppending = false): XmlImport {
  if (root.name !== map.schema.name) {
    throw new XmlMapError(
      `The XML file's root element <${root.name}> doesn't match the map's root <${map.schema.name}>.`,
    )
  }
  const cells = map.cells.flatMap(({ sheet: uid, r, c, path }) => {
    const sheet = wb.sheetByUid(uid)
    if (!sheet) return []
    const rects = [{ r1: r, c1: c, r2: r, c2: c }]
    if (hasLockedCell(sheet, rects) || touchesPivot(sheet, rects)) {
      const what = touchesPivot(sheet, rects) ? 'part of a PivotTable' : 'protected'
      throw new XmlMapError(`The cell ${at(sheet, r, c)} can't be filled: it is ${what}.`)
    }
    const [found] = nodesAt(root, path)
    return [{ sheet, r, c, value: found === undefined ? null : typed(textOfNode(found)) }]
  })
  const lists = listsOf(wb, map).map(place => planList(place, root, isAppending))
  const plan = { wb, map, cells, lists }
  checkEachOther(plan)
  return plan
}

// ---- writing ----

/** The formats of a list's cells: rows that are new look like the first one, and texts of several lines wrap. */
function styles({ place, start, values }: ListImport, map: XmlMap, i: number): (row: number) => Style | undefined {
  const { sheet, columns, first, rows, list } = place
  const c = columns[i]!
  const like = sheet.getCell(first, c)?.style
  const fit = (style: Style | undefined): Style | undefined =>
    map.props.keepFormat ? style : mergeStyle(style, { numFmt: null })
  return row => {
    const style = fit(start + row < rows ? sheet.getCell(first + start + row, c)?.style : like)
    const value = values[row * list.cols.length + i]
    return typeof value === 'string' && value.includes('\n') ? mergeStyle(style, { wrap: true }) : style
  }
}

/** A column that is calculated, and the formula that new rows go on with. */
type Calculated = readonly [c: number, formula: Known]

/** The calculated columns beside the list's own. */
function calculatedBeside({ sheet, table, columns }: PlacedList): Calculated[] {
  if (!table) return []
  return table.columns.flatMap((_, i): Calculated[] => {
    const c = table.c1 + i
    const formula = columns.includes(c) ? null : goingOn(sheet, table, i)
    return formula ? [[c, formula]] : []
  })
}

/** Fills formulas that fill whole columns down into new rows, and takes them out of rows that left the table. */
function followRows({ sheet, first, rows }: PlacedList, calculated: readonly Calculated[], now: number): void {
  for (const [c, { r, tree }] of calculated) {
    const style = sheet.getCell(r, c)?.style
    for (let row = first + Math.max(rows, 1); row < first + now; row++) {
      putStyle(sheet, row, c, style)
      sheet.wb.setFormulaAst(sheet, row, c, shiftAst(tree, row - r, 0), { recalc: false, keepFormat: true })
    }
    if (now < rows) wipe(sheet, { r1: first + now, c1: c, r2: first + rows - 1, c2: c })
  }
}

/** Takes the total row of a table away; what is returned writes it below the table's new end. */
function liftTotals(sheet: Sheet, table: Table | null): () => void {
  if (!table?.totals) return () => {}
  const { r2: before, c1, c2 } = table
  const totals: [number, Contents, Style | undefined][] = []
  for (let c = c1; c <= c2; c++) {
    const cell = sheet.getCell(before, c)
    if (cell) totals.push([c, readCell(sheet, before, c), cell.style])
  }
  wipe(sheet, { r1: before, c1, r2: before, c2 })
  return () => {
    for (const [c, contents, style] of totals) {
      putStyle(sheet, table.r2, c, style)
      writeInput(sheet, table.r2, c, contents, table.r2 - before, 0)
    }
  }
}

function writeList(wb: Workbook, map: XmlMap, plan: ListImport): void {
  const { place, start, values, count, area } = plan
  const { list, sheet, columns, first, rows } = place
  let { table } = place
  const calculated = calculatedBeside(place)
  const writeTotals = liftTotals(sheet, table)
  for (const [i, c] of columns.entries()) {
    const styleOf = styles(plan, map, i)
    const column = Array.from({ length: count }, (_, row) => values[row * columns.length + i]!)
    if (count > 0) writeValues(sheet, { r: first + start, c }, 1, column, styleOf)
    const rest = new Array<null>(Math.max(rows - start - count, 0)).fill(null)
    writeValues(sheet, { r: first + start + count, c }, 1, rest)
    // Titles that people gave the columns since stay.
    if (!table || table.header) {
      if (sheet.getValue(list.r, c) === null) writeHeader(sheet, list.r, c, list.cols[i]!.header)
    }
  }
  if (table) wb.resizeTable(sheet, table, area)
  else table = wb.addTable(sheet, area)
  followRows(place, calculated, area.r2 - first + 1 - Number(table.totals))
  writeTotals()
  list.table = table.name
  list.rows = start + count
  refilter(sheet)
}

/** How much an import wrote: mapped cells, filled or emptied, and rows of lists. */
export interface XmlImported {
  cells: number
  rows: number
}

/** Writes what was planned. The caller makes it a step. */
export function writeImport({ wb, map, cells, lists }: XmlImport): XmlImported {
  return wb.batch(() => {
    for (const { sheet, r, c, value } of cells) {
      wb.setValue(sheet, r, c, value === '' ? null : value, { recalc: false })
      if (typeof value === 'string' && value.includes('\n')) wb.setStyle(sheet, r, c, { wrap: true })
    }
    for (const list of lists) writeList(wb, map, list)
    return { cells: cells.length, rows: lists.reduce((sum, { count }) => sum + count, 0) }
  })
}

/** Imports an XML text through a map of the workbook. Throws a sentence for the user, before anything is written. */
export const importInto = (wb: Workbook, map: XmlMap, text: string, isAppending = false): XmlImported =>
  writeImport(planImport(wb, map, readDocument(text).root, isAppending))
