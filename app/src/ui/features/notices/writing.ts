// What people are told of records that a command has written, each thing by the notice that knows it.
import { nameOfColumns } from '../../../engine/core/index.ts'
import { noteReadTogether } from '../../../engine/edit/readers/moved-columns.ts'
import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { tellWrong } from '../../widgets/index.ts'
import { tellBrokenRules } from './broken-rules.ts'
import { noteCopiedValues } from './copied-values.ts'
import { tellFilled } from './hints.ts'
import { tellLeftOut } from './left-out.ts'
import { noteOlderRows } from './older-rows.ts'
import { noteTotals } from './replaced-totals.ts'
import { tellStrayed } from './strayed.ts'
import { noteUnlisted } from './unlisted.ts'

/** Where written records come from. */
interface Source {
  from?: { sheet: Sheet; rect: Rect; isCopied?: boolean }
  isFill?: boolean
}

/** Whether cells go to other columns of their own rows, such as what formulas made of the entries that it replaces. */
const isOfSameRows = (sheet: Sheet, area: Rect, { from }: Source): boolean =>
  from?.sheet === sheet && from.rect.r1 === area.r1

/** Says that formulas leave some columns out since these stand before those that they read with them. */
function tellBeforeOthers(area: Rect, isBeforeOthers: (area: Rect) => boolean): void {
  const text = `Formulas that read these columns together don't include ${nameOfColumns(area.c1, area.c2)} any more. Click one and press F2 to change that.`
  tellWrong(() => (isBeforeOthers(area) ? text : null), 12_000)
}

/**
 * Notes what stands in an area that records will be written into. Call what this returns once they are there; `taken`
 * is where a table took them in, so that nothing leaves them out.
 */
export function watchWriting(app: App, sheet: Sheet, area: Rect, source: Source): (taken: Rect | null) => void {
  const { from, isFill = false } = source
  const tellTotals = noteTotals(app, sheet, area)
  const tellOlder = isFill || isOfSameRows(sheet, area, source) ? null : noteOlderRows(sheet, area)
  const tellValues = noteCopiedValues(sheet)
  const tellOthers = noteUnlisted(app, sheet, area)
  const isMoved = from && !from.isCopied && isOfSameRows(sheet, area, source)
  const isBeforeOthers = isMoved ? noteReadTogether(sheet, from.rect) : null
  return taken => {
    tellOlder?.()
    tellBrokenRules(sheet, area)
    tellValues()
    tellOthers()
    if (isBeforeOthers) tellBeforeOthers(area, isBeforeOthers)
    if (isFill) tellFilled(app, sheet, area)
    if (!taken) {
      tellLeftOut(app, sheet, area)
      tellTotals()
    }
    if (from && !from.isCopied && from.sheet !== sheet) tellStrayed(app, sheet, taken ?? area, from.sheet)
  }
}
