// Themes, review, passwords and windows, as the window itself and the file workflow call them.
import type { Chart, DrawingObject } from '../../../engine/drawing/records.ts'
import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'

/** What was copied that is not cells, with a small picture of it. */
export type CopiedDrawing = { label: string; thumb: string | null } & (
  | { kind: 'objects'; objs: readonly DrawingObject[] }
  | { kind: 'chart'; chart: Chart }
  | { kind: 'picture'; src: string }
)

export const tools = {
  // protection and encryption
  /** Lets a dialog change the protection of a protected sheet. */
  allowProtected: false,

  toggleDictate(): void {},

  // windows and panes
  initWindowLinks(): void {},
  afterRenderSync(): void {},
  /** Keeps a copied object, chart or picture for the Clipboard pane. */
  clipAdd(item: CopiedDrawing): void {},
  clipFromCells(sheet: Sheet, range: Rect, text: string): void {},
}
