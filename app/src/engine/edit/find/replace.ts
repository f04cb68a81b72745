// Replacing parts of what cells hold. What is left of a text is judged with the others of its column: without the town,
// 04109 and 80331 are postcodes still, and no numbers.
import { typedNumber } from '../../format/index.ts'
import type { Cell } from '../../workbook/cell.ts'
import { ListedColumns } from '../entries/columns.ts'
import { asTypedHere } from '../entries/signs.ts'
import { storeListed } from '../entries/store.ts'
import { hidesFormula } from '../locked.ts'
import { keepWords, wordsAt } from '../words.ts'

/**
 * The text that is searched and replaced in a cell: that of a text without the apostrophe in front, else what a person
 * would type, such as 4/14/2026. Formulas that protection keeps secret have none.
 */
export function searchedText(cell: Cell): string {
  const { formula, value, sheet, r, c } = cell
  if (formula) return hidesFormula(sheet, r, c) ? '' : formula.inputAt(r)
  // What would be typed for a text takes long to find out.
  if (typeof value === 'string') return value
  return typeof value === 'number' ? typedNumber(value, sheet.getStyle(r, c).numFmt) : (cell.input ?? '')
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

interface Change {
  cell: Cell
  text: string
  isText: boolean
}

/** What the new texts of some cells are typed as: each is judged with the others of its column. */
function typedTexts(changes: readonly Change[]): Map<Change, string | null> {
  const typed = new Map<Change, string | null>()
  for (const onSheet of Map.groupBy(changes, ({ cell }) => cell.sheet).values()) {
    const columns = new ListedColumns()
    const lists = Array.from(
      Map.groupBy(onSheet, ({ cell }) => cell.c),
      ([c, own]) => {
        const list = asTypedHere(own.map(({ text }) => [text]))
        for (const [text = ''] of list.read) columns.add(c, text)
        return { c, own, list }
      },
    )
    for (const { c, own, list } of lists) {
      for (const [i, change] of own.entries()) {
        const entry = list.typed[i]![0]!
        typed.set(change, entry === null ? null : columns.typed(c, entry))
      }
    }
  }
  return typed
}

/** Writes what a function makes of the contents of some cells; gives how many have changed. The caller recalculates. */
export function replaceIn(cells: readonly Cell[], replaced: (text: string) => string): number {
  const changes = cells.map((cell): Change => {
    const isText = !cell.formula && typeof cell.value === 'string'
    return { cell, text: replaced(searchedText(cell)), isText }
  })
  // Behind an apostrophe everything is text.
  const typed = typedTexts(changes.filter(({ cell, isText }) => isText && !cell.input?.startsWith("'")))
  return changes.filter(change => {
    const { cell, text, isText } = change
    const { sheet, r, c } = cell
    if (!isText) return typeAgain(cell, text)
    const words = wordsAt(sheet, r, c)
    storeListed(sheet, r, c, text, typed.get(change) ?? null)
    keepWords(sheet, r, c, words)
    return true
  }).length
}
