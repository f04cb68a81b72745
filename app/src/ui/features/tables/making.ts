// Making tables of cells, and cells of tables.
import { addr, parseAddr } from '../../../engine/core/index.ts'
import { areaOf, overlaps, rectBetween } from '../../../engine/edit/rects.ts'
import { cellsIn } from '../../../engine/snapshot/cells.ts'
import { withTableStyle } from '../../../engine/tables/look.ts'
import type { Rect, Table } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { writeHeader } from '../../../engine/workbook/table-operations.ts'
import type { App } from '../../app.ts'
import type { Scope } from '../../window/undo/index.ts'
import { WORKBOOK } from '../../window/undo/index.ts'
import { hasRoomForRow, tellNoRoom } from '../rows-columns/lines.ts'

export const OVERLAPS = "A table can't overlap another table."
export const MERGED = "A table can't have merged cells. Unmerge them first (Home > Merge & Center)."
const SPILLS =
  "A table can't contain a spilling formula (like SORT or FILTER). Copy the results and paste them as values first."

/** The rectangle of a typed reference on the active sheet, such as =$A$1:$D$20; null when it is none. */
export function parseRange(text: string): Rect | null {
  const reference = text.trim().replace(/^=/, '')
  const [from = '', to] = reference
    .slice(reference.lastIndexOf('!') + 1)
    .replaceAll('$', '')
    .split(':')
  const first = parseAddr(from)
  const second = to ? parseAddr(to) : first
  return first && second ? rectBetween(first, second) : null
}

/** A rectangle as $A$1:$D$20, with both corners also for one cell. */
export const absRange = ({ r1, c1, r2, c2 }: Rect): string => `${addr(r1, c1, true, true)}:${addr(r2, c2, true, true)}`

/** Whether a row has no room for one of a table: it holds something, or is part of another table or a merged area. */
export function isTaken(sheet: Sheet, r: number, { c1, c2 }: Pick<Rect, 'c1' | 'c2'>, table?: Table): boolean {
  const row = { r1: r, c1, r2: r, c2 }
  const isInWay = (area: Rect): boolean => overlaps(area, row)
  return (
    sheet.iterValues(row).length > 0 ||
    cellsIn(sheet, row).some(cell => cell.hasInput) ||
    sheet.tables.some(other => other !== table && isInWay(other)) ||
    sheet.merges.some(isInWay)
  )
}

/** Why cells can't become a table, as a sentence; null when they can. */
function refusal(sheet: Sheet, g: Rect, hasHeaders: boolean): string | null {
  // A header alone takes the row below it. Without headers a row is made for them, which would push a table
  // right below into this one.
  const reach = { ...g, r2: hasHeaders ? Math.max(g.r2, g.r1 + 1) : g.r2 + 1 }
  const own = hasHeaders ? reach : g
  if (sheet.tables.some(t => overlaps(t, reach))) return OVERLAPS
  if (sheet.merges.some(area => overlaps(area, own))) return MERGED
  return [...sheet.spills.values()].some(area => areaOf(area) > 1 && overlaps(area, own)) ? SPILLS : null
}

/** Inserting a row moves what refers to the sheet everywhere; the other changes stay on it. */
export const scopeFor = (sheet: Sheet, insertsRow: boolean): Scope => (insertsRow ? WORKBOOK : { type: 'sheet', sheet })

/** Makes a header row above some cells, in a free row or in an inserted one, and gives the cells with it. */
function addHeaders(sheet: Sheet, g: Rect, insertsRow: boolean): Rect {
  if (insertsRow) sheet.wb.insertRows(sheet, g.r1, 1)
  const area = insertsRow ? { ...g, r2: g.r2 + 1 } : { ...g, r1: g.r1 - 1 }
  for (let c = area.c1; c <= area.c2; c++) writeHeader(sheet, area.r1, c, `Column${c - area.c1 + 1}`)
  return area
}

/** Takes off the formats of headers that would hide the table's style. */
function plainHeaders(sheet: Sheet, { r1, c1, c2 }: Rect): void {
  for (let c = c1; c <= c2; c++) {
    const own = sheet.getCell(r1, c)?.style
    if (own?.fill || own?.color || own?.borders) {
      sheet.wb.setStyle(sheet, r1, c, { fill: null, color: null, borders: null })
    }
  }
}

/** Makes a table of cells of the active sheet; false when they can't be one, which the user is told. */
export function makeTable(app: App, g: Rect, hasHeaders: boolean, style: string | null): Table | false | undefined {
  const { sheet, wb } = app
  const problem = refusal(sheet, g, hasHeaders)
  if (problem) {
    void app.dialogs.alert(problem)
    return false
  }
  const insertsRow = !hasHeaders && (g.r1 === 0 || isTaken(sheet, g.r1 - 1, g))
  if (insertsRow && !hasRoomForRow(sheet)) {
    tellNoRoom(app)
    return false
  }
  const scope = scopeFor(sheet, insertsRow)
  if (app.refusesChange({ type: 'cells', sheet, rects: [g] })) return undefined
  const table = app.act('Create Table', scope, () => {
    const area = hasHeaders ? { ...g } : addHeaders(sheet, g, insertsRow)
    area.r2 = Math.max(area.r2, area.r1 + 1)
    if (sheet.filter && overlaps(sheet.filter, area)) sheet.filter = null
    const made = wb.addTable(sheet, area, { style })
    plainHeaders(sheet, area)
    app.computeFilteredRows(sheet)
    return made
  })
  app.refreshTableTab()
  return table
}

/** Turns a table into cells that look as they did in it. */
export function dissolveTable(app: App, sheet: Sheet, table: Table): void {
  const { wb } = sheet
  for (let r = table.r1; r <= table.r2; r++) {
    for (let c = table.c1; c <= table.c2; c++) {
      const own = sheet.getStyle(r, c)
      const shown = withTableStyle(sheet, r, c, own)
      if (shown !== own) wb.setStyleObj(sheet, r, c, shown)
    }
  }
  wb.removeTable(sheet, table)
  app.computeFilteredRows(sheet)
}
