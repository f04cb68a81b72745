// The lists that open below the active cell: what its validation rule allows, the functions of a table's total
// row, and the texts that its column holds already. What is picked is stored like a typed entry. The drop-down of a
// filter's button opens here too, for people without a mouse.

import { toStr } from '../../../engine/core/index.ts'
import { shownCell } from '../../../engine/core/rects.ts'
import { showsButton } from '../../../engine/edit/filter/rows.ts'
import { uncoloredText } from '../../../engine/format/index.ts'
import type { ListItem } from '../../../engine/rules/validation.ts'
import { TOTAL_FNS } from '../../../engine/tables/index.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { type MenuItem, type MenuOptions, showLongMenu, showMenu } from '../../widgets/index.ts'
import { call, dialog } from '../../window/calls.ts'
import type { Offer } from '../../window/commands.ts'
import { offered } from '../../window/menus.ts'

/** Narrowest list of total functions, in pixels. */
const TOTALS_WIDTH = 140
/** Where a list below the active cell begins on the page, and how wide the cell is. */
function belowCell(app: App): { x: number; y: number; width: number } {
  const { r, c } = app.sel.active
  // The sheet may have been scrolled away from it.
  app.grid.scrollIntoView(r, c)
  const { r1, c1, r2, c2 } = shownCell(app.sheet, r, c)
  const { x, y, w, h } = app.grid.rectOf(r1, c1, r2, c2)
  const canvas = app.grid.canvas.getBoundingClientRect()
  return { x: canvas.x + x, y: canvas.y + y + h, width: w }
}

/** Opens a list below the active cell; the keyboard begins at what the cell holds. What isn't in the list is typed. */
const optionsFor = (app: App, startAt: string | undefined, minWidth: number): MenuOptions => ({
  minWidth,
  startAt,
  onOther: text => void app.editor.begin({ initial: text }),
})

/** An entry as the cells of its list show it. */
const labelOf = ({ text, numFmt }: ListItem): string => (numFmt && uncoloredText(Number(text), numFmt).trim()) || text

/** Offers entries below the active cell, and enters the one that is picked. */
function offerItems(app: App, items: readonly ListItem[]): void {
  const { x, y, width } = belowCell(app)
  const { r, c } = app.sel.active
  const now = [app.editor.editText(r, c), String(toStr(app.sheet.getValue(r, c)))]
  const at = (i: number): MenuItem => ({
    label: labelOf(items[i]!),
    run: () => {
      const { text, numFmt } = items[i]!
      if (app.editor.begin({ initial: text })) app.editor.commit({ picked: true, numFmt })
    },
  })
  const current = items.findIndex(({ text }) => now.includes(text))
  const startAt = current < 0 ? now[0] : labelOf(items[current]!)
  showLongMenu({ length: items.length, at }, current, x, y, {
    ...optionsFor(app, startAt, width),
    onTab: isBack => app.moveActive(0, isBack ? -1 : 1, false, true),
  })
  // What is said about the cell makes room for the list.
  app.grid.invalidate()
}

/** The texts above and below the active cell up to the next blank ones, in alphabetical order. */
export function textsInColumn({ sheet, sel }: App): string[] {
  const { r, c } = sel.active
  const texts = new Set<string>()
  for (const step of [-1, 1]) {
    for (let row = r + step; row >= 0; row += step) {
      const value = sheet.getValue(row, c)
      if (value === null) break
      if (typeof value === 'string' && value !== '') texts.add(value)
    }
  }
  return [...texts].sort((a, b) => a.localeCompare(b))
}

/** Opens the drop-down of the filter button that the active cell shows, when it has one. */
function openFilter(app: App): void {
  const { r, c } = app.sel.active
  const target = app.filterTargets().find(own => showsButton(own, r, c))
  if (!target) return
  const { x, y } = belowCell(app)
  app.openFilterMenu(c, x, y, target)
}

const operations = {
  /** Opens the list of the active cell, or else the drop-down of its filter button. */
  openValidationList(this: App): void {
    const { r, c } = this.sel.active
    const rule = this.validationFor(r, c)
    if (rule?.type !== 'list') {
      openFilter(this)
      return
    }
    const pivotCell = this.pivotFilterCell(r, c)
    const total = this.totalsMenuFor(r, c)
    if (pivotCell) {
      const { x, y, width } = belowCell(this)
      this.pivotFilterMenu(pivotCell.pv, pivotCell.f, x, y, width)
    } else if (total) {
      const { t, i } = total
      const current = t.columns[i]!.total
      const functions = TOTAL_FNS.map(
        ({ id, label }): Offer => ({ label, checked: id === current, does: call('setColumnTotal', t, i, id) }),
      )
      const more: Offer = { label: 'More Functions...', does: dialog('insertFunction') }
      const { label } = TOTAL_FNS.find(({ id }) => id === current) ?? {}
      const { x, y, width } = belowCell(this)
      const items = offered(this, [...functions, { sep: true }, more])
      showMenu(items, x, y, optionsFor(this, label, Math.max(width, TOTALS_WIDTH)))
    } else offerItems(this, this.validationItems(rule))
  },
  /** Offers the texts that stand above and below the active cell. */
  pickFromList(this: App): void {
    const texts = textsInColumn(this)
    if (texts.length > 0) {
      offerItems(
        this,
        texts.map(text => ({ text })),
      )
      return
    }
    const { x, y, width } = belowCell(this)
    showMenu([{ label: '(nothing to pick)', disabled: true }], x, y, optionsFor(this, undefined, width))
  },
}
type CellLists = typeof operations
declare module '../../app.ts' {
  interface App extends CellLists {}
}

export function installCellLists(app: typeof App): void {
  extend(app, operations)
}
