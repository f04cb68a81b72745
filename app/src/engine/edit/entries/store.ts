// Stores the texts of a list that arrives, each as what it means: see `columns.ts`.
import { formatCategory, isDateFormat } from '../../format/index.ts'
import { parse, someNode } from '../../parser/index.ts'
import { bindTableNames } from '../../tables/index.ts'
import type { Cell } from '../../workbook/cell.ts'
import { isFormulaText } from '../../workbook/input.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { addNames, namesAbove } from './beside.ts'
import { ListedColumns } from './columns.ts'

const AS_READ = { recalc: false, keepText: true }

/** Whether a text that looks like a formula is one: it can be read, and the names in it stand for something. */
function isFormula(sheet: Sheet, text: string): boolean {
  const { wb } = sheet
  try {
    const tree = bindTableNames(parse(text), wb, sheet)
    const hasVariables = someNode(tree, node => node.t === 'fn' && /^(?:LET|LAMBDA)$/.test(node.name))
    return hasVariables || !someNode(tree, node => node.t === 'name' && !wb.getName(node.name, sheet))
  } catch {
    return false
  }
}

const PAIR = /^\d+[-/]\d+$/

/** Whether a cell says by its format what two numbers are: a day, or a fraction. */
function wantsPair(sheet: Sheet, r: number, c: number): boolean {
  const { numFmt } = sheet.getStyle(r, c)
  return isDateFormat(numFmt) || formatCategory(numFmt) === 'Fraction'
}

/**
 * Stores a text of a list: `typed` is how it is typed, or null for one that stays as it is. The caller recalculates.
 */
export function storeListed(sheet: Sheet, r: number, c: number, text: string, typed: string | null): Cell {
  const { wb } = sheet
  const entry = typed ?? (PAIR.test(text) && wantsPair(sheet, r, c) ? text : null)
  const isTyped = entry !== null && !entry.startsWith("'") && (!isFormulaText(entry) || isFormula(sheet, entry))
  const cell = isTyped ? wb.setInput(sheet, r, c, entry, AS_READ) : wb.setValue(sheet, r, c, text, AS_READ)
  // Without it the row would only show the last line.
  if (text.includes('\n')) wb.setStyle(sheet, r, c, { wrap: true })
  if (entry === text || !isTyped) return cell
  // No number after all, such as an amount in a currency that cells don't know.
  if (typeof cell.value === 'string') return wb.setValue(sheet, r, c, text, AS_READ)
  // The fraction 3/4 was typed as 0 3/4.
  if (text.includes('/') && entry.endsWith(text)) cell.input = text
  return cell
}

/**
 * What the columns of a list tell that is to be stored from a cell on, below codes that it may go on with. `haveCommas`
 * says that its numbers have decimal commas.
 */
export function columnsOf(
  sheet: Sheet,
  { r, c }: { r: number; c: number },
  rows: readonly (readonly string[])[],
  haveCommas = false,
): ListedColumns {
  const columns = new ListedColumns(haveCommas)
  for (const row of rows) for (const [j, text] of row.entries()) columns.add(j, text)
  for (const j of (rows[0] ?? []).keys()) {
    addNames(columns, j, namesAbove(sheet, r, c + j))
    // A year alone may be a heading.
    if (r > 1 && [r - 1, r - 2].every(row => typeof sheet.getValue(row, c + j) === 'number')) columns.knowNumbers(j)
  }
  return columns
}
