// Commands that write records: a table that they come below, or are too many for, takes them in as part of the same
// step.

import { continuingRules } from '../../../engine/edit/lists/continued-rules.ts'
import { planRecords, type RecordsPlan, type Writing } from '../../../engine/edit/lists/written-records.ts'
import type { WriteRecords } from '../../../engine/edit/tables/growing.ts'
import { tableHabits } from '../../../engine/review/autocorrect.ts'
import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import type { Done } from '../../window/act.ts'
import { cellsOf, type Scope, WORKBOOK } from '../../window/undo/index.ts'
import { watchWriting } from '../notices/index.ts'

/** Records that a command writes, and the command itself, for Repeat. */
interface Command extends Writing {
  repeat?: () => void
}

/** What a change touches that writes into an area, with the rows and columns that a table gets. */
function scopeOf(sheet: Sheet, area: Rect, { from }: Writing, { taking, widened }: RecordsPlan): Scope {
  const emptied = from?.isCopied ? undefined : from
  const isHere = !emptied || emptied.sheet === sheet
  const { changes = [] } = cellsOf(sheet, emptied && isHere ? [emptied.rect, area] : [area])
  if (!isHere || widened || (taking && (taking.moves || taking.cols > 0))) return { ...WORKBOOK, changes }
  const { rects } = changes[0] as { rects: readonly Rect[] }
  if (!taking) return { type: 'cells', sheet, rects, changes }
  // The last record may go on from new ones.
  const { r2, c1, c2 } = taking.table
  return { type: 'cells', sheet, rects: [...rects, { r1: r2, c1, r2: r2 + taking.rows, c2 }], changes }
}

const operations = {
  /**
   * Runs a change that writes records into an area of a sheet, as `act` does. A table takes them in where they belong
   * to it, unless AutoCorrect is told to leave tables alone; `write` is told the area where they go then. For other
   * lists the user is asked afterwards.
   */
  writeRecords<T>(
    this: App,
    label: string,
    sheet: Sheet,
    area: Rect,
    write: WriteRecords<T>,
    writing: Command = {},
  ): Done<T> | undefined {
    const plan = planRecords(sheet, area, writing, tableHabits(this.autoCorrectOptions()))
    const { taking, widened, others } = plan
    const tell = widened ? undefined : watchWriting(this, sheet, area, writing)
    const scope = scopeOf(sheet, area, writing, plan)
    const whole = scope.type === 'cells' ? { ...scope, rects: [...scope.rects, ...others] } : scope
    const goingOn: WriteRecords<T> = (place, moved) => continuingRules(sheet, place, () => write(place, moved))
    const done = this.act(label, whole, () => plan.run(goingOn), writing.repeat)
    if (done !== undefined) tell?.(taking?.area ?? null)
    return done
  },
}
type Growing = typeof operations
declare module '../../app.ts' {
  interface App extends Growing {}
}

export function installTableGrowing(app: typeof App): void {
  extend(app, operations)
}
