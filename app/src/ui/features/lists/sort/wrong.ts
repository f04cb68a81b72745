// What a sort left wrong, in one notice. Records keep what they say, balances run in the new order: nothing is said of
// that. But formulas may have found their records by the places that these had, and what stands apart has stayed.
import { colToName } from '../../../../engine/core/index.ts'
import { gapBeside } from '../../../../engine/edit/lists/list.ts'
import { noteReadersByPlace } from '../../../../engine/edit/readers/by-place.ts'
import { outOfTime } from '../../../../engine/edit/sort/early-dates.ts'
import { noteGoingOn } from '../../../../engine/edit/sort/going-on.ts'
import { type Reading, readingByPlace } from '../../../../engine/edit/sort/other-sheets.ts'
import type { Sorted } from '../../../../engine/edit/sort/sort-block.ts'
import type { Rect } from '../../../../engine/types.ts'
import type { Sheet } from '../../../../engine/workbook/sheet.ts'
import { toastOfChange } from '../../../widgets/index.ts'
import { noLongerMatch } from '../../notices/index.ts'

const readsElsewhere = ({ moving, fixed }: Reading): string =>
  `Formulas with references such as ${moving} read other cells now that their rows have moved. Undo this, write ${fixed}, and sort again.`

const notInTime = (date: string): string =>
  `Dates before 1900, such as "${date}", are texts and sorted as such. To sort by time, put the years into a column of their own.`

const staysBeside = (column: number): string =>
  `What stands beyond the blank column ${colToName(column)} wasn't sorted. If it belongs to these records, undo this, and select all of it first.`

const othersSince = (column: number): string =>
  `The values in column ${colToName(column)} have changed, because formulas of this list go on from the records above. To have the old ones back, undo this.`

/** Notes how some records are read before they are sorted. What it returns says what is wrong since. */
function noteBefore(sheet: Sheet, records: Rect): (block: Rect, sorted: Sorted) => string {
  const others = noteReadersByPlace(sheet, records)
  const reading = readingByPlace(sheet, records)
  const goingOn = noteGoingOn(sheet, records)
  return (block, sorted) => {
    const gap = gapBeside(sheet, block)
    const moved = reading(sorted)
    const early = sorted.keys[0] ? outOfTime(sheet, records, sorted.keys[0]) : null
    const changed = goingOn(sorted)
    const wrong = [
      gap !== null && staysBeside(gap),
      noLongerMatch(others()),
      moved && readsElsewhere(moved),
      early && notInTime(early),
      changed !== null && othersSince(changed),
    ]
    return wrong.filter(Boolean).join(' ')
  }
}

/** What was said last on a sheet, of which list, and what was noted before that was sorted. */
const toldLast = new WeakMap<Sheet, { notice: HTMLElement; place: string; wrongSince: ReturnType<typeof noteBefore> }>()

/**
 * Call what this returns once some records were sorted: it tells what is wrong since. Who sorts once more while that is
 * shown hears it again, unless all is well then.
 */
export function noteSorting(sheet: Sheet, records: Rect): (block: Rect, sorted: Sorted) => void {
  const place = Object.values(records).join()
  const last = toldLast.get(sheet)
  const isAgain = last?.notice.isConnected && last.place === place
  const wrongSince = isAgain ? last.wrongSince : noteBefore(sheet, records)
  return (block, sorted) => {
    last?.notice.remove()
    const said = wrongSince(block, sorted)
    const notice = said ? toastOfChange(said, 12_000) : null
    if (notice) toldLast.set(sheet, { notice, place, wrongSince })
  }
}
