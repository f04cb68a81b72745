// The Goal Seek dialog: which formula is to give which number, by changing which cell.
import { addr, numToText, parseInput } from '../../../engine/core/index.ts'
import { formatValue } from '../../../engine/format/index.ts'
import type { SheetRect } from '../../../engine/types.ts'
import { extend } from '../../compose.ts'
import { complain, complainOfNumber, Dialogs, field, fields, inp, refPicker } from '../../widgets/dialogs.ts'

const INCOMPLETE = 'Enter a cell, a number to reach, and the cell to change.'

/** A number as a cell would read it; NaN for what is none as a whole, and for 1/2, which is a day there. */
function numberIn(text: string): number {
  const { value, fmt } = parseInput(text)
  return typeof value === 'number' && fmt !== 'd-mmm' ? value : Number.NaN
}

/** Whether a cell is computed, by its own formula or by that of another one. */
export const isComputed = ({ sheet, r1, c1 }: Pick<SheetRect, 'sheet' | 'r1' | 'c1'>): boolean =>
  !!sheet.getCell(r1, c1)?.f || sheet.spillOwnerAt(r1, c1) !== null

const operations = {
  /** Finds the value of a cell for which a formula gives a wanted number. */
  async goalSeek(this: Dialogs): Promise<void> {
    const { app } = this
    const { r, c } = app.sel.active
    const [targetField, targetBox] = refPicker(app, addr(r, c), { single: true })
    const goal = inp('')
    const [changingField, changingBox] = refPicker(app, '', { single: true })
    const body = fields(
      field('Set cell:', targetField),
      field('To value:', goal),
      field('By changing cell:', changingField),
    )

    /** What to seek; false while a field is wrong. */
    const read = (): { target: SheetRect; changing: SheetRect; wanted: number } | false => {
      const target = app.parseRefText(targetBox.value)
      const changing = app.parseRefText(changingBox.value)
      const wanted = numberIn(goal.value)
      if (!target) return complain(targetBox, INCOMPLETE)
      if (goal.value.trim() === '') return complain(goal, INCOMPLETE)
      if (Number.isNaN(wanted)) return complainOfNumber(goal)
      if (!changing) return complain(changingBox, INCOMPLETE)
      if (!isComputed(target)) return complain(targetBox, 'Cell must contain a formula.')
      if (isComputed(changing)) return complain(changingBox, 'Cell must contain a value.')
      return { target, changing, wanted }
    }
    if (!(await this.form('Goal Seek', body, { width: 340, check: read }))) return
    const asked = read()
    if (!asked) return
    const { target: cell, changing: by, wanted } = asked
    const place = { r1: by.r1, c1: by.c1, r2: by.r1, c2: by.c1 }
    if (app.refusesChange({ type: 'cells', sheet: by.sheet, rects: [place] })) return
    const { ok, value } = app.goalSeek(cell, by, wanted)
    const name = addr(cell.r1, cell.c1)
    const current = `Current value: ${formatValue(value, 'General').text}`
    const told = ok
      ? `Goal Seeking with Cell ${name} found a solution.\n\nTarget value: ${numToText(wanted)}\n${current}`
      : `Goal Seeking with Cell ${name} may not have found a solution.\n\n${current}`
    void this.alert(told, 'Goal Seek Status')
  },
}
type GoalSeekDialog = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends GoalSeekDialog {}
}

export function installGoalSeekDialog(): void {
  extend(Dialogs, operations)
}
