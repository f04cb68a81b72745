// Which tables, columns and measures the formulas of the data model name.
import { isSameName } from '../../core/index.ts'
import { DaxError, type Measure } from '../../workbook/model-record.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { type Token, tokens } from './tokens.ts'

/** Words with a meaning of their own in formulas of the model. */
export const KEYWORDS: ReadonlySet<string> = new Set(['VAR', 'RETURN', 'NOT', 'IN', 'TRUE', 'FALSE'])
export const isKeyword = ({ kind, text }: Token): boolean => kind === 'id' && KEYWORDS.has(text.toUpperCase())

/** The tokens of a formula; none of one that can't be parsed. */
export function tokensOf(text: string): readonly Token[] {
  try {
    return tokens(text)
  } catch (error) {
    if (error instanceof DaxError) return []
    throw error
  }
}

/** Whether a formula gives this name to a variable. */
export const isVariable = (name: string, all: readonly Token[]): boolean =>
  all.some(
    (token, i) => token.text.toUpperCase() === 'VAR' && token.kind === 'id' && isSameName(all[i + 1]?.text ?? '', name),
  )

/** The table that a name in brackets belongs to; null when it stands alone. */
export function tableBefore(at: number, all: readonly Token[]): string | null {
  const before = all[at - 1]
  if (!before || (before.kind !== 'tab' && before.kind !== 'id') || isKeyword(before)) return null
  return before.text
}

function isColumn(wb: Workbook, table: string, name: string): boolean {
  const isCalculated = wb.model?.cols.some(column => isSameName(column.table, table) && isSameName(column.name, name))
  return isCalculated || !!wb.getTable(table)?.t.columns.some(column => isSameName(column.name, name))
}

/** Whether the token at a place names a measure. */
export function namesMeasure(wb: Workbook, measure: string, at: number, all: readonly Token[]): boolean {
  const { kind, text } = all[at]!
  if (kind !== 'br' || !isSameName(text.trim(), measure) || isVariable(text.trim(), all)) return false
  const table = tableBefore(at, all)
  return table === null || !isColumn(wb, table, measure)
}

/** The same for a column of a table; `home` is the table whose columns may stand without their table's name. */
export function namesColumn(
  wb: Workbook,
  { table, column, home }: { table: string; column: string; home: string },
  at: number,
  all: readonly Token[],
): boolean {
  const { kind, text } = all[at]!
  if (kind !== 'br' || !isSameName(text.trim(), column)) return false
  const owner = tableBefore(at, all)
  if (owner !== null) return isSameName(owner, table)
  return isSameName(home, table) && !wb.model?.measures.some(({ name }) => isSameName(name, column))
}

/** The names of the measures that can't be worked out without one, also through others. */
export function builtOnMeasure(wb: Workbook, name: string): string[] {
  const measures = wb.model?.measures ?? []
  const users = new Set<Measure>(measures.filter(measure => isSameName(measure.name, name)))
  for (const used of users) {
    for (const measure of measures) {
      const all = tokensOf(measure.expr)
      if (all.some((_, at) => namesMeasure(wb, used.name, at, all))) users.add(measure)
    }
  }
  return [...users].map(measure => measure.name).slice(1)
}

/** Whether relationships, measures or calculated columns of the data model read a column of a sheet table. */
export function isColumnInModel(wb: Workbook, table: string, column: string): boolean {
  const { tables = [], rels = [], measures = [], cols = [] } = wb.model ?? {}
  if (!tables.some(name => isSameName(name, table))) return false
  const isIt = (owner: string, name: string): boolean => isSameName(owner, table) && isSameName(name, column)
  if (rels.some(({ ft, fc, tt, tc }) => isIt(ft, fc) || isIt(tt, tc))) return true
  return [...measures, ...cols].some(({ table: home, expr }) => {
    const all = tokensOf(expr)
    return all.some((_, at) => namesColumn(wb, { table, column, home }, at, all))
  })
}
