// What macro code leaves in the workbook: columns and rows that fit what it wrote, and a step to undo it.
import { cellFollowers, followers } from '../../../engine/workbook/structure.ts'
import type { App } from '../../app.ts'
import { widenForNumbers, widenForTexts } from '../../sheet/fitting/columns.ts'
import { type Snapshot, WORKBOOK } from '../../window/undo/index.ts'
import { runStateOf } from './state.ts'

/** Larger areas are not fitted to what macros wrote. */
const MOST_FITTED_CELLS = 200_000
/** Workbooks with more cells are not remembered each time that another cell is selected. */
const MANY_CELLS = 150_000

/** Gives what was written room, as typing it does: numbers, and headings of tables. */
export function fitWritten(app: App): void {
  const { written, headings } = runStateOf(app)
  for (const [sheet, rect] of headings.splice(0)) {
    if (app.wb.sheets.includes(sheet)) widenForTexts(app, sheet, rect)
  }
  for (const [sheet, area] of written) {
    if (!app.wb.sheets.includes(sheet)) continue
    const used = sheet.usedBounds()
    const rect = { ...area, r2: Math.min(area.r2, used.r2), c2: Math.min(area.c2, used.c2) }
    const size = (rect.r2 - rect.r1 + 1) * (rect.c2 - rect.c1 + 1)
    if (rect.r2 < rect.r1 || rect.c2 < rect.c1 || size > MOST_FITTED_CELLS) continue
    widenForNumbers(app, sheet, rect)
  }
  written.clear()
}

const samePart = (a: object, b: object): boolean => {
  const now = new Map(Object.entries(b))
  return Object.entries(a).every(([name, part]) => now.get(name) === part)
}

/** Whether two snapshots of the workbook hold the same: what didn't change is shared. */
function isSame(before: Snapshot, after: Snapshot): boolean {
  if (before.type !== 'workbook' || after.type !== 'workbook') return false
  const { sheets, ...others } = before.book
  return (
    samePart(others, after.book) && sheets.length === after.book.sheets.length && samePart(sheets, after.book.sheets)
  )
}

/** Tells later whether rows, columns or cells came or went since, or were sorted. */
function watchShifts(): () => boolean {
  let hasMoved = false
  const note = (): void => {
    hasMoved = true
  }
  followers.push(note)
  cellFollowers.push(note)
  return () => {
    followers.splice(followers.indexOf(note), 1)
    cellFollowers.splice(cellFollowers.indexOf(note), 1)
    return hasMoved
  }
}

/**
 * Call it before macro code runs; what it returns makes what the code changed one step. Code that runs `aside`, such as
 * for selecting or saving, has no step of its own: its user would undo that first, again and again. Only when it moved
 * cells does it need one, because the steps before it name places. Large workbooks aren't remembered for what runs
 * `often`: there it ends the list of steps.
 */
export function noteRun(app: App, aside = false, often = false): () => void {
  const { undo, wb } = app
  const isRemembered = !often || wb.sheets.reduce((sum, { cells }) => sum + cells.size, 0) <= MANY_CELLS
  const before = isRemembered ? undo.capture(WORKBOOK) : null
  if (!before) undo.announce(null)
  const hasMoved = watchShifts()
  return () => {
    const isStep = hasMoved() || !aside
    if (!runStateOf(app).changed || app.wb !== wb) return
    // The changes themselves are counted already. What the code saved after them stays saved.
    const { dirty, edits } = app
    const after = before && isStep ? undo.capture(WORKBOOK, before) : null
    if (before && after) {
      if (!isSame(before, after)) undo.record('Macro', before, after)
    } else {
      if (isStep) undo.clear()
      undo.settle()
    }
    Object.assign(app, { dirty, edits })
    app.lastAction = null
  }
}
