// Changes that would replace what stands in hidden columns: the user would not see it go, so they ask first.
import { hidesData } from '../../engine/edit/room.ts'
import type { Rect } from '../../engine/types.ts'
import type { Sheet } from '../../engine/workbook/sheet.ts'
import type { App } from '../app.ts'

const QUESTION = 'There is data in hidden columns here. Do you want to replace it, too?'

/** Makes a change that writes into all cells of an area but its `own`; where hidden columns hold data, only if the user agrees. */
export function replacing(app: App, sheet: Sheet, area: Rect, own: Rect | undefined, change: () => void): unknown {
  if (!hidesData(sheet, area, own)) return change()
  return app.dialogs.confirm(QUESTION).then(agrees => {
    if (agrees && app.sheet === sheet) change()
  })
}
