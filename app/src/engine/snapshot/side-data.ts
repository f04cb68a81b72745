// Everything a sheet keeps beside its cells, as undo remembers it. Which fields that are, and which steps
// remember them, says the table of a sheet's fields.
import type { Workbook } from '../index.ts'
import { RowSet } from '../workbook/row-set.ts'
import type { Sheet } from '../workbook/sheet.ts'
import { FIELD_NAMES, SHEET_FIELDS, type SheetField, type UndoneWith } from '../workbook/sheet-fields.ts'
import { fresh, share } from './share.ts'

/** Fields at one moment, as copies. Snapshots of moments between which nothing changed are one object. */
export type SideData = { readonly [field in SheetField]?: unknown }

/** A map's entries in order. */
class MapCopy {
  readonly keys: readonly number[]
  readonly values: readonly unknown[]
  constructor(keys: readonly number[], values: readonly unknown[]) {
    this.keys = keys
    this.values = values
  }

  static of(live: ReadonlyMap<number, unknown>, earlier: unknown): MapCopy {
    const { keys, values } = earlier instanceof MapCopy ? earlier : NO_ENTRIES
    if (live.size === keys.length) {
      let i = 0
      for (const [key, value] of live) {
        if (keys[i] !== key || share(value, values[i]) !== values[i]) break
        i++
      }
      if (i === keys.length && earlier instanceof MapCopy) return earlier
    }
    return new MapCopy(
      [...live.keys()],
      [...live.values()].map((value, at) => share(value, values[at])),
    )
  }
}
const NO_ENTRIES = new MapCopy([], [])

/** The members of a set, or the runs of a set of rows. */
class SetCopy {
  readonly items: readonly number[]
  readonly areRuns: boolean
  constructor(items: readonly number[], areRuns: boolean) {
    this.items = items
    this.areRuns = areRuns
  }

  static of(live: ReadonlySet<number> | RowSet, earlier: unknown): SetCopy {
    const areRuns = live instanceof RowSet
    const before = earlier instanceof SetCopy ? earlier.items : null
    const count = areRuns ? live.runs.length : live.size
    if (before?.length === count) {
      let i = 0
      for (const item of areRuns ? live.runs : live) if (before[i] === item) i++
      if (i === count) return earlier as SetCopy
    }
    return new SetCopy([...(areRuns ? live.runs : live)], areRuns)
  }
}

/** A copy that shares with an earlier one whatever reads the same. */
function copyOf(live: unknown, earlier: unknown): unknown {
  if (live instanceof Map) return MapCopy.of(live, earlier)
  return live instanceof Set || live instanceof RowSet ? SetCopy.of(live, earlier) : share(live, earlier)
}

/** A value to put on a sheet. */
function revived(copy: unknown): unknown {
  if (copy instanceof MapCopy) return new Map(copy.keys.map((key, i) => [key, fresh(copy.values[i])]))
  if (!(copy instanceof SetCopy)) return fresh(copy)
  return copy.areRuns ? RowSet.ofRuns(copy.items) : new Set(copy.items)
}

/** Some fields as they were, to read. */
export const fieldsOf = <K extends SheetField>(side: SideData, names: readonly K[]): Pick<Sheet, K> =>
  Object.fromEntries(names.map(name => [name, revived(side[name])])) as Pick<Sheet, K>

const namesOf = (which: UndoneWith): readonly SheetField[] =>
  FIELD_NAMES.filter(name => SHEET_FIELDS[name].undo === which)
const REMEMBERED = { cells: namesOf('cells'), sheet: namesOf('sheet'), view: namesOf('view') }

/** The fields that some steps remember, as they are now, sharing with an earlier snapshot what reads the same. */
export function sideDataOf(sheet: Sheet, earlier?: SideData, which: keyof typeof REMEMBERED = 'cells'): SideData {
  const copies: { [field in SheetField]?: unknown } = {}
  let differs = earlier === undefined
  for (const name of REMEMBERED[which]) {
    copies[name] = copyOf(sheet[name], earlier?.[name])
    differs ||= copies[name] !== earlier?.[name]
  }
  return differs ? copies : earlier!
}

/** What ends by itself after the steps that type over it, and comes back with them. */
const ENDED: SheetField = 'dataTables'

/**
 * Heights of rows are also fitted beside the steps. Those that a step changed come back with the rows that still
 * waited.
 */
const HEIGHTS: readonly SheetField[] = ['rowHeights', 'autoRows', 'unfitted']

/**
 * Puts fields back; those that did not change stay the objects they are. Gives the names of those that did.
 * `from` is the other side of a step: what the step left alone stays as it is now, because some fields are
 * also changed beside the steps.
 */
export function restoreFields(
  sheet: Sheet,
  saved: SideData,
  which: keyof typeof REMEMBERED,
  from?: SideData,
): Set<SheetField> {
  const now = sideDataOf(sheet, saved, which)
  const isSame = (name: SheetField): boolean => from?.[name] === saved[name]
  const wasLeft = (name: SheetField): boolean =>
    name !== ENDED && from !== undefined && (HEIGHTS.includes(name) ? HEIGHTS.every(isSame) : isSame(name))
  const changed = REMEMBERED[which].filter(name => now[name] !== saved[name] && !wasLeft(name))
  Object.assign(sheet, Object.fromEntries(changed.map(name => [name, revived(saved[name])])))
  return new Set(changed)
}

/**
 * Puts back what every step remembers. Queues the formulas that read hidden rows and merged areas. True when
 * tables changed: `tablesChanged` must follow once all is back.
 */
export function restoreSideData(wb: Workbook, sheet: Sheet, saved: SideData, from?: SideData): boolean {
  const changed = restoreFields(sheet, saved, 'cells', from)
  // Rows that waited on either side got their height after the step, from what stood in them then.
  for (const side of [saved, from ?? saved]) {
    const { runs } = fieldsOf(side, ['unfitted']).unfitted
    for (let i = 0; i < runs.length; i += 2) sheet.unfit(runs[i]!, runs[i + 1]! - 1)
  }
  if (changed.has('hiddenRows') || changed.has('filteredRows')) wb.rowsHiddenChanged(sheet)
  if (changed.has('merges')) {
    // A merged area takes the room of a spilled array, and gives it back.
    for (const key of sheet.spills.keys()) wb.pendingDirty(sheet.cells.get(key)!)
    for (const cell of sheet.blockedSpills) wb.pendingDirty(cell)
  }
  return changed.has('tables')
}
