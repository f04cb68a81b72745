// Records that were moved from a list of another sheet still read that list. A notice says so and offers to have them
// read the one where they are now.
import { MAX_ROWS, nameOfRows } from '../../../engine/core/index.ts'
import { bringHome, strayedFormulas } from '../../../engine/edit/readers/strayed.ts'
import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { tellWrong } from '../../widgets/index.ts'

/** Milliseconds: long enough to look at the record and to go to the button. */
const SHOWN = 15_000

/** Says which rows among some moved cells still read the sheet that they came from, and offers to change that. */
export function tellStrayed(app: App, sheet: Sheet, cells: Rect, from: Sheet): void {
  const strayed = (): string | null => {
    const rows = strayedFormulas(sheet, cells, from).map(({ r }) => r)
    if (rows.length === 0) return null
    return `Formulas in ${nameOfRows(Math.min(...rows), Math.max(...rows))} still read the sheet "${from.name}".`
  }
  const run = (): void => {
    const [now, before] = [app.wb.sheetByUid(sheet.uid), app.wb.sheetByUid(from.uid)]
    if (!now || !before) return
    // The records around them may go on from these then.
    const around = { ...cells, r1: Math.max(0, cells.r1 - 1), r2: Math.min(MAX_ROWS - 1, cells.r2 + 1) }
    app.act('Read This Sheet', { type: 'cells', sheet: now, rects: [around] }, () => bringHome(now, cells, before))
  }
  tellWrong(strayed, SHOWN, sheet.protection ? undefined : { label: 'Read this sheet', run })
}
