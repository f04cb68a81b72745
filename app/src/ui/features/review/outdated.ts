// Formulas that can't be worked out here keep the results that they had. When a cell changes that one of them reads, a
// notice says so at once: the old result would pass for the new one.
import { addr, quoteSheet } from '../../../engine/core/index.ts'
import { counted } from '../../../engine/core/texts.ts'
import { isKept, keptFormula } from '../../../engine/parser/index.ts'
import type { CellValue } from '../../../engine/types.ts'
import type { Cell } from '../../../engine/workbook/cell.ts'
import { partsElsewhere } from '../../../engine/workbook/known-sources.ts'
import type { Workbook } from '../../../engine/workbook/workbook.ts'
import type { App } from '../../app.ts'
import { keepTrue, type NoticeAction, toastOfChange } from '../../widgets/index.ts'
import { type ChangeFollower, changeFollowers } from '../../window/undo/index.ts'
import { noteUnmended } from '../notices/index.ts'

const SHOWN = 15_000

/** Milliseconds for which people remember that a formula has an old result. */
const REMEMBERED = 10 * 60_000

/** Formulas that were named, or counted, by a notice: when, and with which result. */
const told = new WeakMap<Cell, { at: number; value: CellValue }>()

/** Whether people know that a formula has the result that it shows since before. */
const isKnown = (cell: Cell): boolean => {
  const last = told.get(cell)
  return last !== undefined && last.value === cell.value && Date.now() - last.at < REMEMBERED
}

/** Whether some cells change with every edit, so that it can't be told whether their readers had a reason to. */
const changesByItself = (wb: Workbook): boolean => wb.volatileCells.values().some(cell => cell.volatile === true)

const isLinked = ({ sheet, f }: Cell): boolean =>
  isKept(f) && partsElsewhere(sheet.wb, keptFormula(f!), sheet).length > 0

/** Names the first of some cells, if there are any, and says how many more there are. */
function beginning(app: App, cells: readonly Cell[]): string | null {
  const first = cells.find(({ sheet }) => sheet === app.sheet) ?? cells[0]
  if (!first) return null
  const name = (first.sheet === app.sheet ? '' : `${quoteSheet(first.sheet.name)}!`) + addr(first.r, first.c)
  const others = cells.length - 1
  return others === 0
    ? `${name} still shows its old result`
    : `${name} and ${counted(others, 'more cell')} still show their old results`
}

/** Notices about results that wait until another workbook is read. */
const waiting = new Set<HTMLElement>()

/** Takes these notices away; call it when the other workbook was read: they would be untrue then. */
export function endWaitingNotices(): void {
  for (const notice of waiting) notice.remove()
  waiting.clear()
}

/** Says something of some formulas until all of them are replaced. */
function tellOf(app: App, cells: readonly Cell[], why: string, action?: NoticeAction): HTMLElement | null {
  const which = beginning(app, cells)
  if (which === null) return null
  const text = `${which}: ${why}`
  const notice = toastOfChange(text, SHOWN, action)
  const unmended = noteUnmended(cells)
  keepTrue(notice, () => (unmended().length > 0 ? text : null))
  return notice
}

const UNREAD = 'not all that is needed from another workbook is known here. Update Values in Edit Links reads it again.'

function tell(app: App, cells: readonly Cell[]): void {
  const [linked, others] = [cells.filter(isLinked), cells.filter(cell => !isLinked(cell))]
  const notice = tellOf(app, linked, UNREAD, { label: 'Edit Links', run: () => app.editLinks() })
  if (notice) waiting.add(notice)
  tellOf(app, others, "a function there isn't available.")
}

/** Calls something as soon as no formula waits for its result. */
function onceComputed(wb: Workbook, then: () => void): void {
  if (!wb.left) {
    then()
    return
  }
  const stop = wb.onChange(() => {
    if (wb.left) return
    stop()
    then()
  })
}

const tellWhenComputed: ChangeFollower = {
  begin() {},
  end(app, _step, how) {
    const { wb } = app
    if (!wb.left && !wb.outdated?.size) return
    onceComputed(wb, () => {
      const cells = [...(wb.outdated ?? [])]
      wb.outdated?.clear()
      // What is undone brings back what the results were made of, and takes the notice away: the next change tells it
      // again.
      if (how !== 'made') for (const cell of cells) told.delete(cell)
      if (how !== 'made' || cells.length === 0 || wb !== app.wb) return
      if (cells.every(isKnown) || (cells.every(cell => told.has(cell)) && changesByItself(wb))) return
      for (const cell of cells) told.set(cell, { at: Date.now(), value: cell.value })
      tell(app, cells)
    })
  },
}

/** Has people told when a change leaves old results. */
export function installOldResults(): void {
  changeFollowers.push(tellWhenComputed)
}
