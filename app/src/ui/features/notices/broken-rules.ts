// Rules for entries hold for what is typed. What is pasted or filled in passes them, so a notice
// says what they would have refused.
import { addr } from '../../../engine/core/index.ts'
import { areaOf } from '../../../engine/core/rects.ts'
import { cellsAgainstRules } from '../../../engine/rules/validation.ts'
import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { tellWrong } from '../../widgets/index.ts'

/** Rules may calculate with each entry: of larger areas only the first rows are looked at. */
const MOST_CELLS = 5000

/** Tells of entries in an area that its rules don't allow. */
export function tellBrokenRules(sheet: Sheet, area: Rect): void {
  if (sheet.validations.length === 0) return
  const rows = Math.max(1, Math.floor(MOST_CELLS / (area.c2 - area.c1 + 1)))
  const part = areaOf(area) > MOST_CELLS ? { ...area, r2: area.r1 + rows - 1 } : area
  const broken = (): string | null => {
    const [first, ...others] = cellsAgainstRules(sheet, part)
    if (!first) return null
    const which = others.length === 0 ? 'holds' : `and ${others.length} more hold`
    return `${addr(first.r, first.c)} ${which} what may not be typed there. Data > Data Validation > Circle Invalid Data shows them.`
  }
  tellWrong(broken, 12_000)
}
