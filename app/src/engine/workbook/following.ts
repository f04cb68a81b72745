// Has everything that refers to cells follow a movement of them: formulas, defined names, what sheets keep beside their
// cells and what the workbook keeps.
import type { Rect } from '../types.ts'
import { followInBook } from './book-fields.ts'
import { formulasReading } from './indexing.ts'
import type { Movement } from './movement.ts'
import { namesChanged, rewriteNames } from './names.ts'
import { followInSheets } from './sheet-fields.ts'

/** Has the formulas follow that read cells of a rectangle, which holds all that moved. */
export function followInFormulas(movement: Movement, moved: Rect): void {
  const { wb, sheet } = movement
  for (const cell of formulasReading(sheet, moved)) {
    const tree = cell.f && movement.formula(cell.f, cell.sheet)
    if (!tree || tree === cell.f) continue
    // Who takes back that cells went elsewhere wants the old formula, too.
    wb.overwritten?.note(cell)
    wb.rewriteFormula(cell, tree)
    wb.pendingDirty(cell)
  }
}

/** Has defined names follow, and what sheets and the workbook keep beside cells. */
export function followInRecords(movement: Movement): void {
  const { wb } = movement
  // Formulas that go by a name which changed read other cells now.
  if (rewriteNames(wb, (tree, { sheet: home }) => movement.name(tree, home))) namesChanged(wb)
  followInSheets(movement)
  followInBook(movement)
}

/** Has everything follow a movement of some of a sheet's cells; `moved` holds them where they were. */
export function followCells(movement: Movement, moved: Rect): void {
  followInFormulas(movement, moved)
  followInRecords(movement)
}
