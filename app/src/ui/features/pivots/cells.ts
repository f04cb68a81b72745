// What people do right on the cells of a pivot table: open the records behind a number, fold items, type other
// captions and sort.
import { foldCase } from '../../../engine/core/index.ts'
import { contains, overlaps } from '../../../engine/core/rects.ts'
import {
  captionAt,
  dressAt,
  drillRows,
  fieldItems,
  itemAt,
  itemNameOf,
  itemsInOrder,
  namedValueAt,
  orderItems,
  type Pivot,
  type PivotPart,
  partAt,
  sortAt,
  valuesAmong,
  withFolded,
  writeDetails,
} from '../../../engine/data/pivot/index.ts'
import { isChartType } from '../../../engine/drawing/chart/index.ts'
import type { ChartType } from '../../../engine/drawing/records.ts'
import type { App } from '../../app.ts'
import { extend, wrap } from '../../compose.ts'
import { Dialogs } from '../../widgets/dialogs.ts'
import { SHEETS } from '../../window/undo/index.ts'
import type { StyleChange } from '../format/formats.ts'
import { isOneCell } from '../lists/data-area.ts'

/** Kinds of charts that show each row of a pivot table as a point. */
const FOLLOWING: ReadonlySet<ChartType> = new Set(['column', 'bar', 'line', 'area', 'pie', 'doughnut', 'radar'])

/**
 * The cell of a pivot table as it is now. One that is out of date is laid out first, so that the user sees what is
 * meant.
 */
function freshPart(app: App, pivot: Pivot, r: number, c: number): PivotPart | null {
  const part = partAt(app.sheet, pivot, r, c)
  if (!part?.isOld) return part
  app.refreshPivot(pivot)
  return null
}

/** The field that a filter at the active cell means: that of its item or total, else the first one that has items. */
function fieldHere(app: App, pivot: Pivot): string | undefined {
  const { r, c } = app.sel.active
  const part = partAt(app.sheet, pivot, r, c)
  return (part && sortAt(pivot, part, false)?.field) ?? [...pivot.rows, ...pivot.cols, ...pivot.filters][0]
}

/** Puts an item where another one stands whose label was typed over; false when the text names no other item. */
function typeItem(app: App, pivot: Pivot, part: PivotPart, text: string): boolean {
  const here = itemAt(part)
  if (!here) return false
  const { field, label } = here
  const items = itemsInOrder(app.wb, pivot, field)
  const isTyped = (item: string): boolean => foldCase(itemNameOf(pivot, field, item) ?? item) === foldCase(text.trim())
  const typed = items.find(isTyped)
  if (typed === undefined) return false
  const others = items.filter(item => item !== typed)
  const at = others.findIndex(item => foldCase(item) === foldCase(label))
  if (at >= 0) {
    app.updatePivot(pivot, 'Typing', changed => orderItems(changed, field, others.toSpliced(at, 0, typed)))
  }
  return true
}

/** Takes a text typed into a pivot table's cell as that caption or item; false when it can be neither. */
function typeCaption(app: App, { uid, r, c }: { uid: number; r: number; c: number }, text: string): boolean {
  const sheet = app.wb.sheetByUid(uid)
  const pivot = sheet && app.pivotAt(r, c, sheet)
  const part = pivot && partAt(sheet, pivot, r, c)
  if (!part) return false
  if (typeItem(app, pivot, part, text)) return true
  const name = captionAt(pivot, part)
  const vi = namedValueAt(pivot, part)
  if (!name && vi === null) return false
  if (text === sheet.getValue(r, c)) return true
  // Without a text of its own a caption is the usual one again.
  const typed = text.trim() || undefined
  app.updatePivot(pivot, 'Typing', changed => {
    if (name) changed.captions = { ...changed.captions, [name]: typed }
    else if (typed) changed.vals[vi!]!.name = typed
    else delete changed.vals[vi!]!.name
  })
  return true
}

// Each of these does a command of the sheet on the pivot table at the active cell; false where there is none.

/** Gives whole value fields a number format. It belongs to them: a refresh would take it from the cells. */
function formatValues(app: App, change: StyleChange, label?: string): boolean {
  const { sheet, sel } = app
  if (typeof change !== 'object' || Object.keys(change).join() !== 'numFmt') return false
  const pivot = sheet.pivots.find(({ out }) => out && sel.ranges.some(range => overlaps(out, range)))
  const fields = pivot && !pivot.kept ? valuesAmong(sheet, pivot, sel.ranges) : null
  if (!pivot || !fields) return false
  app.updatePivot(pivot, label, changed => {
    for (const vi of fields) changed.vals[vi]!.fmt = change.numFmt || 'General'
  })
  return true
}

/** Sorts items. The table does it itself, and its cells never move. */
function sortItems(app: App, direction: number): boolean {
  const { r, c } = app.sel.active
  const pivot = app.pivotHere()
  if (!pivot) return false
  const part = partAt(app.sheet, pivot, r, c)
  const how = part && sortAt(pivot, part, direction < 0)
  if (!how) app.pivotWarning()
  else {
    app.updatePivot(pivot, 'Sort', changed => {
      changed.sort = { ...changed.sort, [how.field]: how.sort }
    })
  }
  return true
}

// Filters of the sheet would go on hiding the same rows when others stand there. Those of the table go with its items.

function filterItems(app: App): boolean {
  const pivot = app.sheet.filter ? null : app.pivotHere()
  if (!pivot) return false
  const field = fieldHere(app, pivot)
  if (field === undefined) app.pivotWarning()
  else void app.pivotItemFilter(pivot, field)
  return true
}

/** Asks for another order of the items at the active cell; false outside of pivot tables. */
function orderHere(app: App): boolean {
  const pivot = app.pivotHere()
  if (!pivot) return false
  const field = fieldHere(app, pivot)
  if (field === undefined) app.pivotWarning()
  else void app.pivotItemOrder(pivot, field)
  return true
}

/** Shows only the item at the active cell of its field. */
function filterByItem(app: App): boolean {
  const { r, c } = app.sel.active
  const pivot = app.pivotHere()
  if (!pivot) return false
  const part = partAt(app.sheet, pivot, r, c)
  const item = part && itemAt(part)
  if (!item) {
    app.pivotWarning()
    return true
  }
  const { field, label } = item
  const others = fieldItems(app.wb, pivot, field).filter(other => foldCase(other) !== foldCase(label))
  app.updatePivot(pivot, 'Filter', changed => {
    changed.hidden = { ...changed.hidden, [field]: others }
  })
  return true
}

const operations = {
  /**
   * What a double-click on a pivot table does: a number shows its records on a new sheet, an item folds away what is
   * inside it. False for other cells.
   */
  pivotDrill(this: App, r: number, c: number): boolean {
    const { wb, sheet } = this
    const pivot = this.pivotAt(r, c)
    const part = pivot && freshPart(this, pivot, r, c)
    if (!part) return false
    const folded = withFolded(pivot, part)
    if (folded) {
      this.updatePivot(pivot, 'Expand or Collapse', changed => {
        changed.folded = folded
      })
      return true
    }
    const hit = part.result.hitAt(part.cell.r, part.cell.c)
    const found = hit && drillRows(wb, pivot, hit)
    if (!found) return false
    const details = this.act('Show Details', SHEETS, () => writeDetails(wb, wb.sheets.indexOf(sheet), found))
    if (details) this.activateSheet(details)
    return details !== undefined
  },
}
type PivotCells = typeof operations
declare module '../../app.ts' {
  interface App extends PivotCells {}
}

export function installPivotCells(app: typeof App): void {
  extend(app, operations)
  wrap(app, 'tableStyled', styled => {
    return function (sheet, r, c, style) {
      const shown = styled.call(this, sheet, r, c, style)
      const dress = dressAt(sheet, r, c)
      return dress ? { ...dress, ...shown } : shown
    }
  })
  wrap(app, 'commitEdit', 'pivots', commit => {
    return function (home, typed, options) {
      return typeCaption(this, home, typed) || commit.call(this, home, typed, options)
    }
  })
  wrap(app, 'applyStyle', 'pivots', apply => {
    return function (change, label) {
      if (!formatValues(this, change, label)) apply.call(this, change, label)
    }
  })
  // A chart of the whole table follows it, and has no bar for the grand total.
  wrap(app, 'insertChart', insert => {
    return function (type, sub = '') {
      const pivot = this.pivotHere()
      const kind = type === 'recommended' ? 'column' : type
      const isWhole = pivot?.out && (isOneCell(this) || contains(this.range, pivot.out))
      if (isWhole && isChartType(kind) && FOLLOWING.has(kind)) this.addPivotChart(pivot, kind, sub ? { sub } : {})
      else insert.call(this, type, sub)
    }
  })
  wrap(app, 'sortQuick', sort => {
    return function (direction) {
      if (!sortItems(this, direction)) sort.call(this, direction)
    }
  })
  wrap(Dialogs, 'sort', sort => {
    return async function () {
      if (!orderHere(this.app)) await sort.call(this)
    }
  })
  wrap(app, 'toggleFilter', toggle => {
    return function () {
      if (!filterItems(this)) toggle.call(this)
    }
  })
  wrap(app, 'filterBySelected', filter => {
    return function () {
      if (!filterByItem(this)) filter.call(this)
    }
  })
}
