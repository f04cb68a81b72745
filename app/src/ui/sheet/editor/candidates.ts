// What formula autocomplete offers: tables, defined names and functions for a word, columns and parts of
// a table inside its brackets.
import { FUNCS } from '../../../engine/evaluate/registry.ts'
import { escapeName } from '../../../engine/parser/index.ts'
import { ITEMS, tableAt } from '../../../engine/tables/index.ts'
import type { Table } from '../../../engine/types.ts'
import { nameSeenFrom, shownNames } from '../../../engine/workbook/names.ts'
import type { CellAt } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { Workbook } from '../../../engine/workbook/workbook.ts'
import type { TableFragment } from './formula-text.ts'

export interface Candidate {
  name: string
  /** A function, a defined name, a table, a table's column, or a special part of a table such as #Totals. */
  kind: 'fn' | 'name' | 'table' | 'col' | 'item'
}

/** At most this many functions are offered at once. */
const MOST_FUNCTIONS = 40

/** Tables, names and functions that begin with a word, in this order; names as a formula of the sheet calls them. */
export function wordCandidates(wb: Workbook, word: string, home: Sheet): Candidate[] {
  const begin = word.toUpperCase()
  const isMeant = (name: string): boolean => name.toUpperCase().startsWith(begin)
  const named = (names: readonly string[], kind: Candidate['kind']): Candidate[] =>
    names.filter(isMeant).map(name => ({ name, kind }))
  const tables = wb.allTables().map(({ t }) => t.name)
  const names = shownNames(wb)
    .filter(({ name }) => isMeant(name))
    .map((defined): Candidate => ({ name: nameSeenFrom(home, defined), kind: 'name' }))
  // Names that begin with "_" are functions which only stored formulas call.
  const functions = Array.from(FUNCS.keys()).filter(name => !name.startsWith('_'))
  return [...named(tables, 'table'), ...names, ...named(functions.sort(), 'fn').slice(0, MOST_FUNCTIONS)]
}

/** The table that a reference being typed means, seen from the cell that is edited. */
export function fragmentTable(wb: Workbook, fragment: TableFragment, home: CellAt): Table | null {
  if (fragment.table) return wb.getTable(fragment.table)?.t ?? null
  const sheet = wb.sheetByUid(home.uid)
  return sheet && tableAt(sheet, home.r, home.c)
}

/** Columns and parts of a table that begin with what is typed in its brackets. */
export function tableCandidates(table: Table, { at, part }: TableFragment): Candidate[] {
  const columns = table.columns.map(({ name }): Candidate => ({ name, kind: 'col' }))
  const items = at ? [] : Array.from(ITEMS.values(), (name): Candidate => ({ name, kind: 'item' }))
  const begin = part.toLowerCase()
  return [...columns, ...items].filter(({ name }) => name.toLowerCase().startsWith(begin))
}

/** Characters that a column's name may not hold without brackets of its own. */
const NEEDS_BRACKETS = /[\s'[\]#@,:.$&*+=\-></!()%?^{}"`;~]/

function columnText(name: string): string {
  const escaped = escapeName(name)
  return NEEDS_BRACKETS.test(escaped) ? `[${escaped}]` : escaped
}

const ENDINGS: { readonly [kind in Candidate['kind']]: string } = { fn: '(', table: '[', name: '', col: ']', item: ']' }

/** What accepting a candidate writes; the fragment is the table reference that it completes. */
export function acceptedText({ name, kind }: Candidate, fragment: TableFragment | null): string {
  const text = kind === 'col' ? columnText(name) : name
  return `${fragment ? `${fragment.table}[${fragment.at}` : ''}${text}${ENDINGS[kind]}`
}
