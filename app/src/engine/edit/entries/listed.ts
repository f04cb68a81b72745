// Entries of cells that offer a list: they are what the list names, also where the same text would be a number or a
// day.
import { isSameText, parseInput } from '../../core/index.ts'
import { type EntryRule, offeredItems } from '../../rules/validation.ts'
import type { CellPos } from '../../workbook/selection.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { ListedColumns } from './columns.ts'

/**
 * Whether a text is an entry of a rule's list that names something, though typed elsewhere it would be a number or a
 * day: the code 0815, or ages 3-5.
 */
export function isListedName(sheet: Sheet, rule: EntryRule, text: string, at: CellPos): boolean {
  const read = parseInput(text)
  if (rule.type !== 'list' || typeof read.value !== 'number') return false
  const items = offeredItems(sheet, rule, at)
  const wanted = text.trim()
  const item = items.find(one => isSameText(one.text, wanted))
  if (!item) return false
  if (item.value !== undefined) return typeof item.value === 'string'
  const columns = new ListedColumns()
  // They have no heading, which the first text of a column may be.
  columns.add(0, 'List')
  for (const one of items) columns.add(0, one.text)
  return columns.typed(0, item.text) === null
}
