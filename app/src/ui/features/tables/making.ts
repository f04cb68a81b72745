// Making a table of cells of the active sheet, and how dialogs name its cells.
import { addr, parseAddr } from '../../../engine/core/index.ts'
import { rectBetween } from '../../../engine/core/rects.ts'
import { hasRoomForRows } from '../../../engine/edit/room.ts'
import { headersNeedRow, makeTable, noteHeadingReaders, tableProblem } from '../../../engine/edit/tables/making.ts'
import { sheetPrefix } from '../../../engine/parser/index.ts'
import { cellsIn } from '../../../engine/snapshot/cells.ts'
import type { Rect, Table } from '../../../engine/types.ts'
import type { Cell } from '../../../engine/workbook/cell.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { widenForTexts } from '../../sheet/fitting/columns.ts'
import { toastOfChange } from '../../widgets/index.ts'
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

/**
 * Says what a new table has done to formulas: `own` stood in a heading, which is a text now, and `reader` has read a
 * number there.
 */
function tellOfTexts(sheet: Sheet, own: Cell | undefined, reader: Cell | null): void {
  const placeOf = ({ sheet: at, r, c }: Cell): string => sheetPrefix(at === sheet ? undefined : at.name) + addr(r, c)
  const texts = [
    own && `The formula in ${placeOf(own)} was replaced by what it showed.`,
    reader && `Formulas such as ${placeOf(reader)} read numbers there, and show other results now.`,
  ].filter(Boolean)
  if (texts.length === 0) return
  toastOfChange(`Headings of a table are texts. ${texts.join(' ')} To bring the earlier ones back, undo this.`, 12_000)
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
  const own = hasHeaders ? cellsIn(sheet, { ...area, r2: area.r1 }).find(cell => cell.isFormula) : undefined
  const table = app.act('Create Table', scopeFor(sheet, insertsRow), () => {
    const made = makeTable(sheet, area, hasHeaders, style)
    app.computeFilteredRows(sheet)
    widenForTexts(app, sheet, { ...made, r2: made.r1 })
    return made
  })
  app.refreshTableTab()
  if (table) tellOfTexts(sheet, own, readers?.() ?? null)
  return table
}
