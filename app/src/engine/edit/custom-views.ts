// Custom views: named ways of looking at a workbook. A view remembers how every sheet was shown, and if wanted what was
// hidden and how the pages were set up. Showing it brings all that back.
import { isSameName } from '../core/index.ts'
import { markHidden } from '../workbook/outline.ts'
import { copyOf } from '../workbook/plain-data.ts'
import type { CustomView, SheetLook } from '../workbook/records.ts'
import type { Selection } from '../workbook/selection.ts'
import type { Sheet } from '../workbook/sheet.ts'
import { SHEET_FIELDS } from '../workbook/sheet-fields.ts'
import { isLastVisible } from '../workbook/sheets.ts'
import type { Workbook } from '../workbook/workbook.ts'
import { refilter } from './filter/refilter.ts'
import { newId } from './objects/adding.ts'
import { isStructureProtected } from './obstacles.ts'

export interface ViewOptions {
  /** Page setup and print areas are part of it. */
  print?: boolean
  /** Hidden rows and columns and filters are part of it. */
  hidden?: boolean
}

function lookOf(sheet: Sheet, selection: Selection | undefined, { print, hidden }: Required<ViewOptions>): SheetLook {
  const { uid, name, zoom, view, freeze, split, showGrid, showHeadings } = sheet
  const look: SheetLook = {
    uid,
    name,
    zoom,
    view: view ? copyOf(view) : null,
    sel: selection ? copyOf(selection) : null,
    freeze: copyOf(freeze),
    split: split ? copyOf(split) : null,
    showGrid,
    showHeadings,
    hidden: sheet.hidden,
  }
  if (hidden) {
    look.hiddenRows = [...sheet.hiddenRows]
    look.hiddenCols = [...sheet.hiddenCols]
    look.filter = copyOf(sheet.filter)
    look.tables = sheet.tables.map(table => ({ name: table.name, criteria: copyOf(table.criteria) }))
  }
  if (print) {
    look.pageSetup = copyOf(sheet.pageSetup)
    look.printArea = copyOf(sheet.printArea)
  }
  return look
}

/** The workbook as it is shown now; `selections` are those of its sheets, by their numbers. */
export function captureView(
  wb: Workbook,
  name: string,
  active: Sheet,
  selections: ReadonlyMap<number, Selection>,
  { print = true, hidden = true }: ViewOptions = {},
): CustomView {
  const sheets = wb.sheets.map(sheet => lookOf(sheet, selections.get(sheet.uid), { print, hidden }))
  return { id: newId(), name, active: active.uid, print, hidden, sheets }
}

const isNamed = (name: string, view: CustomView): boolean => isSameName(view.name, name)

/** Keeps a view; one of the same name gives its place to it. */
export function storeView({ props }: Workbook, view: CustomView): void {
  const views = props.customViews ?? []
  const at = views.findIndex(other => isNamed(view.name, other))
  props.customViews = at < 0 ? [...views, view] : views.with(at, view)
}
export function removeView({ props }: Workbook, view: CustomView): void {
  props.customViews = props.customViews?.filter(other => other !== view) ?? []
}

/** The sheets of a view that are still there. */
export const sheetsOfView = (wb: Workbook, view: CustomView): [Sheet, SheetLook][] =>
  view.sheets.flatMap(look => {
    const sheet = wb.sheetByUid(look.uid) ?? wb.getSheet(look.name)
    return sheet ? [[sheet, look]] : []
  })

/** Hides and filters what a view did. */
function showHidden(sheet: Sheet, look: SheetLook): void {
  if (!Array.isArray(look.hiddenRows)) return
  sheet.hiddenRows = SHEET_FIELDS.hiddenRows.read(look.hiddenRows, [])!
  sheet.hiddenCols = SHEET_FIELDS.hiddenCols.read(look.hiddenCols, [])!
  sheet.filter = SHEET_FIELDS.filter.read(look.filter, []) ?? null
  const filters = Array.isArray(look.tables) ? look.tables : []
  for (const table of sheet.tables) {
    const own = filters.find(({ name }) => name === table.name)
    if (own) table.criteria = copyOf(own.criteria ?? {})
  }
  markHidden(sheet)
  sheet.wb.rowsHiddenChanged(sheet)
  refilter(sheet)
}

function showLook(sheet: Sheet, look: SheetLook, view: CustomView): void {
  const { wb } = sheet
  sheet.zoom = SHEET_FIELDS.zoom.read(look.zoom, []) ?? 100
  sheet.freeze = SHEET_FIELDS.freeze.read(look.freeze, []) ?? { rows: 0, cols: 0 }
  sheet.split = SHEET_FIELDS.split.read(look.split, [])
  sheet.view = SHEET_FIELDS.view.read(look.view, []) ?? sheet.view
  if (typeof look.showGrid === 'boolean') sheet.showGrid = look.showGrid
  if (typeof look.showHeadings === 'boolean') sheet.showHeadings = look.showHeadings
  if (typeof look.hidden === 'boolean' && !isStructureProtected(wb) && !(look.hidden && isLastVisible(sheet))) {
    sheet.hidden = look.hidden
    if (!look.hidden) sheet.veryHidden = false
  }
  // What a protected sheet hides was hidden for a reason.
  if (view.hidden !== false && !sheet.protection) showHidden(sheet, look)
  if (view.print !== false && look.pageSetup !== undefined) {
    sheet.pageSetup = SHEET_FIELDS.pageSetup.read(look.pageSetup, []) ?? null
    sheet.printArea = SHEET_FIELDS.printArea.read(look.printArea, []) ?? null
  }
}

/** Shows the workbook as a view remembers it. Selections are the window's. */
export function applyView(wb: Workbook, view: CustomView): void {
  const looks = sheetsOfView(wb, view)
  // Sheets that show come first: one that is hidden then is not the last.
  for (const [sheet, look] of looks.toSorted(([, a], [, b]) => Number(a.hidden) - Number(b.hidden))) {
    showLook(sheet, look, view)
  }
}
