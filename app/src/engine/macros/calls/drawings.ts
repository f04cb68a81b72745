// Charts and objects follow their cells through a run: what the macro did to rows and columns moves and sizes them, and
// what it moved itself stays where it is.
import { followChange } from '../../snapshot/drawings.ts'
import { sideDataOf } from '../../snapshot/side-data.ts'
import type { Shift } from '../../workbook/shift.ts'
import { followers } from '../../workbook/structure.ts'
import type { Workbook } from '../../workbook/workbook.ts'

/** Call it before a run; what it returns is called after it, with whether the run changed anything. */
export function watchDrawings(wb: Workbook): (hasChanged: boolean) => void {
  const drawn = wb.sheets.filter(({ charts, objects }) => charts.length + objects.length > 0)
  if (drawn.length === 0) return () => {}
  const before = drawn.map(sheet => [sheet, sideDataOf(sheet)] as const)
  const shifts: Shift[] = []
  const note = (shift: Shift): void => void shifts.push(shift)
  followers.push(note)
  return hasChanged => {
    followers.splice(followers.indexOf(note), 1)
    if (!hasChanged) return
    for (const [sheet, side] of before) {
      const own = shifts.filter(shift => shift.sheet === sheet)
      if (wb.sheets.includes(sheet)) followChange(sheet, side, sideDataOf(sheet, side), own)
    }
  }
}
