// Making a table of cells of the active sheet, and how dialogs name its cells.
import { addr, parseAddr } from '../../../engine/core/index.ts'
import { rectBetween } from '../../../engine/core/rects.ts'
import { hasRoomForRows } from '../../../engine/edit/room.ts'
import { headersNeedRow, makeTable, noteHeadingReaders, tableProblem } from '../../../engine/edit/tables/making.ts'
import { sheetPrefix } from '../../../engine/parser/index.ts'
import type { Rect, Table } from '../../../engine/types.ts'
import type { Cell } from '../../../engine/workbook/cell.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { widenForTexts } from '../../sheet/fitting/columns.ts'
import { toast } from '../../widgets/index.ts'
import { placesOf, type Scope, WORKBOOK } from '../../window/undo/index.ts'
import { tellNoRoom } from '../rows-columns/lines.ts'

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

/** Inserting a row moves what refers to the sheet everywhere; the other changes stay on it. */
export const scopeFor = (sheet: Sheet, insertsRow: boolean): Scope => (insertsRow ? WORKBOOK : { type: 'sheet', sheet })

/** Says that a formula has read a number among the headings of a new table, which are texts. */
function tellOfTexts(sheet: Sheet, { sheet: own, r, c }: Cell): void {
  const place = sheetPrefix(own === sheet ? undefined : own.name) + addr(r, c)
  toast(
    `Headings of a table are texts. Formulas such as ${place} read numbers there, and show other results now. To bring these back, undo this.`,
    12_000,
  )
}

/** Makes a table of cells of the active sheet; false when they can't be one, which the user is told. */
export function createTable(
  app: App,
  area: Rect,
  hasHeaders: boolean,
  style: string | null,
): Table | false | undefined {
  const { sheet } = app
  const problem = tableProblem(sheet, area, hasHeaders)
  if (problem) {
    void app.dialogs.alert(problem)
    return false
  }
  const insertsRow = headersNeedRow(sheet, area, hasHeaders)
  if (insertsRow && !hasRoomForRows(sheet)) {
    tellNoRoom(app)
    return false
  }
  if (app.refusesChange(placesOf(sheet, [area]))) return undefined
  const readers = hasHeaders ? noteHeadingReaders(sheet, area) : null
  const table = app.act('Create Table', scopeFor(sheet, insertsRow), () => {
    const made = makeTable(sheet, area, hasHeaders, style)
    app.computeFilteredRows(sheet)
    widenForTexts(app, sheet, { ...made, r2: made.r1 })
    return made
  })
  app.refreshTableTab()
  const misled = readers?.()
  if (misled) tellOfTexts(sheet, misled)
  return table
}
