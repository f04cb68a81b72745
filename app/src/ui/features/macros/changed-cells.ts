// Which cells a step changed. Most steps say so themselves; of the others, what was there before is
// compared with what is there now.
import { KC, KEY, KR } from '../../../engine/core/index.ts'
import { type CellGroup, eachSaved, type SavedCells } from '../../../engine/snapshot/cells.ts'
import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { Workbook } from '../../../engine/workbook/workbook.ts'
import type { Scope, Snapshot, UndoStep } from '../../window/undo/index.ts'

export interface ChangedCells {
  readonly sheet: Sheet
  readonly rects: readonly Rect[]
}

/** Steps that move the cells below or beside: what was selected tells where. */
const MOVING = /^(?:Insert|Delete) (?:Rows|Columns|Cells)$/
/** At most this many areas; more are told as the one around them. */
const MOST_AREAS = 1000

type Contents = Map<number, unknown>

/** What stands in the groups of cells that the other side doesn't share. */
function ownContents(cells: SavedCells, other: SavedCells): Contents {
  const shared = new Set<CellGroup>(other)
  const contents: Contents = new Map()
  eachSaved(
    cells.filter(group => !shared.has(group)),
    (r, c, content, typed) => {
      if (content !== null || typed !== null) contents.set(KEY(r, c), content)
    },
  )
  return contents
}

/** Cells as areas: those below each other belong together. */
function areasOf(keys: readonly number[]): Rect[] {
  const areas: Rect[] = []
  for (const key of keys.toSorted((a, b) => KC(a) - KC(b) || a - b)) {
    const [r, c] = [KR(key), KC(key)]
    const last = areas.at(-1)
    if (last?.c1 === c && last.r2 + 1 === r) last.r2 = r
    else areas.push({ r1: r, c1: c, r2: r, c2: c })
  }
  if (areas.length <= MOST_AREAS) return areas
  return [
    {
      r1: Math.min(...areas.map(({ r1 }) => r1)),
      c1: areas[0]!.c1,
      r2: Math.max(...areas.map(({ r2 }) => r2)),
      c2: areas.at(-1)!.c2,
    },
  ]
}

const sheetsOf = (snapshot: Snapshot): readonly { readonly uid: number; readonly cells: SavedCells }[] => {
  if (snapshot.type === 'workbook') return snapshot.book.sheets
  return [snapshot.type === 'sheet' ? snapshot.sheet : snapshot]
}

/** The cells whose contents differ between the sides of a step, by sheet. */
export function differences(wb: Workbook, { before, after }: UndoStep): ChangedCells[] {
  const earlier = new Map(sheetsOf(before).map(({ uid, cells }) => [uid, cells]))
  return sheetsOf(after).flatMap(({ uid, cells }) => {
    const was = earlier.get(uid)
    const sheet = wb.sheetByUid(uid)
    if (!sheet || !was || was === cells) return []
    const [old, now] = [ownContents(was, cells), ownContents(cells, was)]
    const keys = new Set([...old.keys(), ...now.keys()])
    const changed = [...keys].filter(key => old.get(key) !== now.get(key))
    return changed.length > 0 ? [{ sheet, rects: areasOf(changed) }] : []
  })
}

/** The cells that a step changed. `selected` is what was selected when it began. */
export function changedIn(wb: Workbook, scope: Scope, step: UndoStep, selected: ChangedCells): ChangedCells[] {
  // An entry may fill more of its table than it changes.
  const isEntry = step.label === 'Typing'
  if (scope.type === 'cells' && !isEntry) return [{ sheet: scope.sheet, rects: scope.rects }]
  if (MOVING.test(step.label)) return [selected]
  const changed = differences(wb, step)
  return changed.length === 0 && scope.type === 'cells' ? [{ sheet: scope.sheet, rects: scope.rects }] : changed
}
