// Columns worked out by a worksheet formula, in which [Price] is the row's value of that column.
import { ERR, Matrix } from '../../../core/index.ts'
import { CellContext, evaluate, finalize } from '../../../evaluate/index.ts'
import { type FormatKind, kindOfFormat } from '../../../format/index.ts'
import { parse } from '../../../parser/index.ts'
import type { CellValue, Node, Value } from '../../../types.ts'
import {
  type ColumnType,
  QueryError,
  type QueryRow,
  type QueryTable,
  type StepOf,
} from '../../../workbook/query-records.ts'
import { formatWithNames } from '../../../workbook/result-format.ts'
import type { Workbook } from '../../../workbook/workbook.ts'
import type { StepContext, Work } from '../environment.ts'
import { TYPES } from '../labels.ts'
import { converter } from '../query-values.ts'
import { addColumn, placeOf, uniqueName } from './table.ts'

/** The end of a bracketed name that begins here; names may hold brackets in pairs. -1 when it never ends. */
function endOfName(formula: string, start: number): number {
  let depth = 0
  for (let i = start; i < formula.length; i++) {
    if (formula[i] === '[') depth++
    else if (formula[i] === ']' && --depth === 0) return i
  }
  return -1
}

/** The formula with a local name for each column, and the places of these columns by their local names. */
function withLocals(formula: string, table: QueryTable): { text: string; places: Map<string, number> } {
  const places = new Map<string, number>()
  const locals = new Map<string, string>()
  let text = ''
  let isQuoted = false
  for (let i = 0; i < formula.length; i++) {
    const sign = formula[i]!
    if (sign === '"') isQuoted = !isQuoted
    const end = sign === '[' && !isQuoted ? endOfName(formula, i) : -1
    if (end < 0) {
      text += sign
      continue
    }
    const written = formula.slice(i + 1, end)
    const isName = table.cols.some(({ name }) => name === written)
    const column = isName ? written : written.trim().replace(/^@/, '')
    let local = locals.get(column)
    if (local === undefined) {
      local = `_qcol${locals.size}_`
      locals.set(column, local)
      places.set(local, placeOf(table, column))
    }
    text += local
    i = end
  }
  return { text, places }
}

function treeOf(text: string): Node {
  try {
    return parse(`=${text}`)
  } catch (failure) {
    const message = failure instanceof Error ? failure.message.replace(/\.$/, '') : ''
    throw new QueryError(`The formula has a mistake: ${message || 'check it'}.`)
  }
}

/** Types of results that are numbers but say nothing as such. */
const MOMENTS: { readonly [kind in FormatKind]?: ColumnType } = {
  day: 'date',
  moment: 'datetime',
  clock: 'time',
  time: 'duration',
}

interface CustomColumn {
  /** The value for a row; #VALUE! where the formula fails. */
  valueFor(row: QueryRow): CellValue
  /** The type of results that are dates or times, as far as the formula tells; null for others. */
  moment: ColumnType | null
}

/** Prepares a formula for the rows of a table. */
function customColumn(formula: string, table: QueryTable, wb: Workbook): CustomColumn {
  const written = String(formula ?? '')
    .trim()
    .replace(/^=/, '')
  if (written.trim() === '') throw new QueryError('Type a formula for the custom column.')
  const { text, places } = withLocals(written, table)
  const tree = treeOf(text)
  wb.finishResults()
  const scope = new Map<string, Value>()
  const context = { ...new CellContext(wb, wb.sheets[0]!, -1, -1), scope }
  const valueFor = (row: QueryRow): CellValue => {
    for (const [local, c] of places) scope.set(local, row[c] ?? null)
    try {
      const result = finalize(evaluate(tree, context))
      return result instanceof Matrix ? finalizeOne(result.get(0, 0)) : result
    } catch {
      return ERR.VALUE
    }
  }
  const formats = [...places].map(([local, c]) => [local, TYPES[table.cols[c]!.type].fmt ?? ''] as const)
  const format = formatWithNames(wb.sheets[0]!, tree, new Map(formats.filter(([, fmt]) => fmt !== '')))
  return { valueFor, moment: MOMENTS[kindOfFormat(format)] ?? null }
}

function finalizeOne(value: Value): CellValue {
  const result = finalize(value)
  return result instanceof Matrix ? ERR.VALUE : result
}

const typeOfValue = (value: CellValue): ColumnType => {
  if (typeof value === 'number') return 'number'
  return typeof value === 'boolean' ? 'bool' : 'text'
}

export function* custom(table: QueryTable, step: StepOf<'custom'>, { wb }: StepContext): Work<QueryTable> {
  const { as, expr, colType } = step
  const { valueFor, moment } = customColumn(expr, table, wb)
  const name = uniqueName(table.cols, as || 'Custom')
  if (colType) {
    const change = converter(colType)
    return yield* addColumn(table, { name, type: colType }, row => change(valueFor(row)))
  }
  const types = new Set<ColumnType>()
  const { cols, rows } = yield* addColumn(table, { name, type: 'any' }, row => {
    const value = valueFor(row)
    if (value !== null && typeof value !== 'object') types.add(typeOfValue(value))
    return value
  })
  const [first = 'any'] = types
  // Texts beside dates, such as one for rows without any, leave them dates.
  const type = moment && types.has('number') ? moment : types.size === 1 ? first : 'any'
  return { cols: cols.with(-1, { name, type }), rows }
}
