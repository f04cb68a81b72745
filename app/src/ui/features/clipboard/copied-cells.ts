// What was copied in a window. It is found again after rows, columns or cells moved; once something else was written
// over it, it is pasted as it was.
import { KEY } from '../../../engine/core/index.ts'
import { areaOf, holdsCell, overlaps, sameRect } from '../../../engine/core/rects.ts'
import type { Picked } from '../../../engine/edit/blocks/index.ts'
import { eachSaved, type SavedCells } from '../../../engine/snapshot/cells.ts'
import type { Rect } from '../../../engine/types.ts'
import { Formula } from '../../../engine/workbook/formula.ts'
import type { CellPos } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { cellFollowers, followers } from '../../../engine/workbook/structure.ts'
import type { Workbook } from '../../../engine/workbook/workbook.ts'
import type { App } from '../../app.ts'
import { changeFollowers, type UndoStep } from '../../window/undo/index.ts'

/** What was copied in this window. The sheet is named by number, because undo replaces sheets. */
export interface ClipRecord {
  uid: number
  range: Rect
  /** Whole rows, or whole columns, were selected; `range` is their used part. */
  areRows?: boolean
  areCols?: boolean
  /** The cell that was active in them. */
  at?: CellPos
  /** What was copied of it, when that isn't all: what shows, or what was marked. */
  picked: Picked | null
  cut: boolean
  /** The moving border is drawn around the range. */
  active: boolean
  /** The cells went elsewhere since, and it with them: undoing that brings them back. */
  hasMoved?: boolean
  /** The copied cells were taken apart since: they are pasted as they were when they were copied. */
  isApart?: boolean
  /** The change that is being made moves cells: what stands there afterwards wasn't written over. */
  isMoving?: boolean
  /** The step that wrote over the copied cells. */
  overwritten?: UndoStep | undefined
}

/** What was copied last from each workbook. */
const copied = new WeakMap<Workbook, ClipRecord>()

/** Finds copied cells again after they moved, and gives them up where they are no longer whole. */
function followCopied(sheet: Sheet, now: (range: Rect) => Rect | null): void {
  const clip = copied.get(sheet.wb)
  if (clip?.uid !== sheet.uid || !clip.active) return
  clip.isMoving = true
  const range = now(clip.range)
  if (range && areaOf(range) === areaOf(clip.range)) {
    clip.hasMoved ||= !sameRect(range, clip.range)
    clip.range = range
  } else Object.assign(clip, { active: false, isApart: !clip.cut })
}

/** What some saved cells hold within a range, by their keys; all formulas count as the same. */
function contentsIn(saved: SavedCells, range: Rect): Map<number, unknown> {
  const contents = new Map<number, unknown>()
  eachSaved(saved, (r, c, content) => {
    if (content !== null && holdsCell(range, r, c)) contents.set(KEY(r, c), content instanceof Formula || content)
  })
  return contents
}

/**
 * Who copies cells and then empties them, or types or pastes over them, means what stood there. Formulas that are
 * corrected, or that became values by pasting them where they are, are pasted as they are now.
 */
function noteOverwritten({ clip }: App, step: UndoStep | null, how: 'made' | 'undone' | 'redone'): void {
  if (!clip) return
  const { isMoving } = clip
  clip.isMoving = false
  if (clip.cut || !step) return
  if (how === 'undone') {
    if (clip.overwritten === step) Object.assign(clip, { active: true, isApart: false, overwritten: undefined })
    return
  }
  const { label, before, after } = step
  if (!clip.active || isMoving) return
  if (before.type !== 'cells' || after.type !== 'cells' || before.uid !== clip.uid) return
  if (!before.rects.some(rect => overlaps(rect, clip.range))) return
  const now = contentsIn(after.cells, clip.range)
  const isKept = [...contentsIn(before.cells, clip.range)].every(
    ([key, content]) => now.get(key) === content || (label === 'Paste' && content === true),
  )
  if (!isKept) Object.assign(clip, { active: false, isApart: true, overwritten: step })
}

/** Remembers what was copied last from a workbook, wherever it goes from then on. */
export const rememberCopied = (wb: Workbook, clip: ClipRecord): void => void copied.set(wb, clip)

/** Has copied cells be found again after rows, columns or cells moved. Called once in a window. */
export function followCopies(): void {
  followers.push(shift => followCopied(shift.sheet, range => shift.rect(range)))
  cellFollowers.push(followCopied)
  changeFollowers.push({ end: noteOverwritten })
}
