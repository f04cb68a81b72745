// The one question whether something may change. `act` and typing ask it; a command asks it, too, before it
// shows a dialog whose result would be refused. The workbook's own reasons are rows of `obstacles.ts`.

import { type Change, type Drawn, type Obstacle, obstacleTo, touchesPivot } from '../../engine/edit/obstacles.ts'
import type { Rect } from '../../engine/types.ts'
import type { Sheet } from '../../engine/workbook/sheet.ts'
import type { App } from '../app.ts'
import { extend } from '../compose.ts'
import { drawingsOf, type Scope, SHEETS } from './undo/scope.ts'

const PIVOT = "You can't change this part of a PivotTable. To change what it shows, use the PivotTable Fields list."
const RESULT =
  "You can't change part of a data table. Change the values and formulas at its edge, or select all its results to delete them."
const STRUCTURE =
  "The workbook is protected, so sheets can't be added, deleted, renamed, moved, copied, hidden or unhidden. To change that, click Review → Protect Workbook and type the password if there is one."

/** What the user is told of each reason. */
const TELL: { readonly [name in Obstacle | 'readOnly']: (app: App) => void } = {
  readOnly: app => app.readOnlyNudge(),
  structure: app => void app.dialogs.alert(STRUCTURE),
  pivot: app => app.pivotWarning(),
  result: app => void app.dialogs.alert(RESULT),
  locked: app => app.protectedWarning(),
}

/** What a change in a scope does, as far as its command did not say. */
export function changesIn(app: App, scope: Scope): readonly Change[] {
  if (scope.changes) return scope.changes
  if (scope.type === 'workbook') return []
  const rects = scope.type === 'cells' ? scope.rects : app.sel.ranges
  return [{ type: 'contents', sheet: scope.sheet, rects }]
}

/** Why a change in a scope is refused: the window only shows its workbook, or the workbook itself forbids it. */
function reasonAgainst(app: App, scope: Scope): keyof typeof TELL | null {
  if (app.readOnly !== null && !app.allowReadOnly) return 'readOnly'
  const obstacle = obstacleTo(app.wb, changesIn(app, scope))
  return obstacle === 'locked' && app.allowProtected ? null : obstacle
}

const operations = {
  /** Lets a dialog change the protection of a protected sheet. */
  allowProtected: false,

  /** Whether something forbids a change in a scope; the user is told what. */
  refusesChange(this: App, scope: Scope): boolean {
    const reason = reasonAgainst(this, scope)
    if (reason) TELL[reason](this)
    return reason !== null
  },
  /** Whether sheets may not come, go, move or change their names; the user is told. */
  structureLocked(this: App): boolean {
    return this.refusesChange(SHEETS)
  },
  /** Whether some charts and objects of the active sheet may not be changed, or none be added; the user is told. */
  drawingsLocked(this: App, drawings: readonly Drawn[] = []): boolean {
    return this.refusesChange(drawingsOf(this.sheet, drawings))
  },
  /** Whether rectangles reach into what a pivot table shows. */
  pivotBlocks(sheet: Sheet, rects: readonly Rect[]): boolean {
    return touchesPivot(sheet, rects)
  },
  pivotWarning(this: App): void {
    void this.dialogs.alert(PIVOT)
  },
}
type Gate = typeof operations
declare module '../app.ts' {
  interface App extends Gate {}
}

export function installGate(app: typeof App): void {
  extend(app, operations)
}
