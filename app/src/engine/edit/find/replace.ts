// Replacing parts of what cells hold. What is left of a text is judged with the others of its column: without the town,
// 04109 and 80331 are postcodes still, and no numbers.
import type { Cell } from '../../workbook/cell.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { ListedColumns } from '../entries/columns.ts'
import { storeListed } from '../entries/store.ts'
import { hidesFormula } from '../locked.ts'
import { keepWords, wordsAt } from '../words.ts'

/**
 * The text that is searched and replaced in a cell: that of a text without the apostrophe in front, else what was typed.
 * Formulas that protection keeps secret have none.
 */
export function searchedText(cell: Cell): string {
  const { formula, value, sheet, r, c } = cell
  if (formula) return hidesFormula(sheet, r, c) ? '' : formula.inputAt(r)
  // What would be typed for a text takes long to find out.
  return typeof value === 'string' ? value : (cell.input ?? '')
}

/** Formulas and numbers are typed again; a formula that would be none stays as it was. */
function typeAgain({ sheet, r, c }: Cell, input: string): boolean {
  try {
    sheet.wb.setInput(sheet, r, c, input, { recalc: false })
    return true
  } catch {
    return false
  }
}

/** Writes what a function makes of the contents of some cells; gives how many have changed. The caller recalculates. */
export function replaceIn(cells: readonly Cell[], replaced: (text: string) => string): number {
  const columns = new Map<Sheet, ListedColumns>()
  const changes = cells.map(cell => {
    const isText = !cell.formula && typeof cell.value === 'string'
    const text = replaced(searchedText(cell))
    // Behind an apostrophe everything is text.
    const mayChange = isText && !cell.input?.startsWith("'")
    if (mayChange) {
      const own = columns.get(cell.sheet) ?? new ListedColumns()
      columns.set(cell.sheet, own)
      own.add(cell.c, text)
    }
    return { cell, text, isText, mayChange }
  })
  return changes.filter(({ cell, text, isText, mayChange }) => {
    const { sheet, r, c } = cell
    if (!isText) return typeAgain(cell, text)
    const words = wordsAt(sheet, r, c)
    storeListed(sheet, r, c, text, mayChange ? columns.get(sheet)!.typed(c, text) : null)
    keepWords(sheet, r, c, words)
    return true
  }).length
}
