// Formulas, names and records that a change rewrote elsewhere, because something they refer to was renamed or
// moved. They lie outside what the step remembers, so each is noted as it read before.
import type { Workbook } from '../index.ts'
import { nameKey } from '../workbook/names.ts'
import { copyOfField } from '../workbook/sheet-fields.ts'
import { followColumnName } from '../workbook/table-followers.ts'
import type { FormulaChange } from '../workbook/workbook.ts'

/** Runs a change and notes what it rewrites, also when it fails. */
export function noteRewrites<T>(wb: Workbook, notes: FormulaChange[], change: () => T): T {
  const outer = wb.journal
  wb.journal = notes
  try {
    return change()
  } finally {
    wb.journal = outer
    if (outer) for (const note of notes) outer.push(note)
  }
}

/** Puts some members of a record back, and gives those that were there. */
function exchange<T extends object>(record: T, back: Partial<T>): Partial<T> {
  const names = Object.keys(back) as (keyof T)[]
  const now = Object.fromEntries(names.map(name => [name, record[name]])) as Partial<T>
  for (const name of names) record[name] = copyOfField(back[name]!)
  return now
}

/**
 * Takes the rewriting back, the last one first. Returns the changes that do the opposite when they are passed in turn.
 * Formulas of the sheet `except` are left to its own snapshot. The caller recalculates.
 */
export function revertRewrites(wb: Workbook, notes: readonly FormulaChange[], except?: number): FormulaChange[] {
  const opposite: FormulaChange[] = []
  let renamed = false
  for (const note of notes.toReversed()) {
    if ('name' in note) {
      const scope = note.scope === null ? null : wb.sheetByUid(note.scope)
      const defined = wb.names.get(nameKey(note.name, scope))
      if (!defined) continue
      opposite.push({ ...note, tree: defined.ast, formula: defined.formula })
      defined.ast = note.tree
      defined.formula = note.formula
      renamed = true
      continue
    }
    if ('props' in note) {
      opposite.push({ props: exchange(wb.props, note.props) })
      continue
    }
    if ('own' in note) {
      opposite.push({ own: exchange(wb, note.own) })
      continue
    }
    if ('table' in note) {
      const { table, column, now } = note
      opposite.push({ table, column: now, now: column })
      followColumnName(wb, table, now, column)
      continue
    }
    const sheet = note.uid === except ? null : wb.sheetByUid(note.uid)
    if ('records' in note) {
      if (!sheet) continue
      opposite.push({ uid: note.uid, records: exchange(sheet, note.records) })
      sheet.noteChange()
      continue
    }
    if ('numFmt' in note) {
      if (!sheet) continue
      const { r, c, numFmt } = note
      opposite.push({ ...note, numFmt: sheet.getStyle(r, c).numFmt ?? null })
      wb.setStyle(sheet, r, c, { numFmt })
      continue
    }
    const cell = sheet?.getCell(note.r, note.c)
    if (!sheet || !cell?.formula) {
      if (note.uid === except) opposite.push(note)
      continue
    }
    opposite.push({ ...note, was: cell.formula })
    const { formula } = wb.setFormulaAst(sheet, note.r, note.c, note.was.treeAt(note.r), { recalc: false })
    if (note.was.hasGivenArray) formula!.hasGivenArray = true
  }
  if (renamed) wb.fullRecalc()
  return opposite
}
