// Texts of charts and shapes as people type them: a text of their own, or "=Sheet1!$A$1" for what a cell says.
import { quoteSheet } from '../../../engine/core/index.ts'
import type { SheetRef } from '../../../engine/types.ts'
import type { App } from '../../app.ts'
import { absoluteText } from '../../widgets/reference-field.ts'

/** The cell that a typed text names after "=", null for one that names none; any other text is itself. */
export function textIn(app: App, typed: string): string | SheetRef | null {
  if (!typed.trim().startsWith('=')) return typed
  const cells = app.parseRefText(typed.trim().slice(1))
  if (!cells) return null
  const { sheet, r1, c1 } = cells
  return { s: sheet === app.sheet ? null : sheet.uid, r1, c1, r2: r1, c2: c1 }
}

/** The same the other way round: what is typed for a cell of the workbook, empty when its sheet is gone. */
export function typedLink(app: App, cell: SheetRef): string {
  const sheet = cell.s === null || cell.s === undefined ? app.sheet : app.wb.sheetByUid(cell.s)
  return sheet ? `=${quoteSheet(sheet.name)}!${absoluteText(cell)}` : ''
}
