// Questions that the reader here doesn't understand can go to a language model on the same computer. It is told the
// names of the columns, never the records, and only says what is asked: the answer is worked out here.
import { isRecord } from '../../workbook/plain-data.ts'
import type { ColumnProfile, Scale, TableProfile } from './profile.ts'
import type { QuestionFilter, QuestionSpec } from './question-spec.ts'
import { AGG_WORD, type Aggregate } from './shown.ts'

const TYPES = { measure: 'number', date: 'date', id: 'id number', category: 'text', text: 'text' } as const
const MOST_EXAMPLES = 8

const KEYS: readonly (readonly [key: string, about: string])[] = [
  ['measure', '(a number column name, or null to count rows)'],
  ['agg', '("sum", "average", "count", "max" or "min")'],
  ['by', '(a column name to group by, or null)'],
  ['scale', '("days", "months", "quarters" or "years" when "by" is a date column, else null)'],
  [
    'filters',
    '(a list of {"field": column name, "value": text} or {"field": date column name, "year": number, "month": 1-12})',
  ],
  ['top', '(a number of groups to keep, or null)'],
  ['order', '("desc", "asc" or null)'],
]

/** What a language model is asked to make of a question. */
export function aiPrompt({ cols }: TableProfile, question: string): string {
  const columns = cols.flatMap(({ kind, name, values = [] }) => {
    if (kind === 'skip') return []
    const examples = values.slice(0, MOST_EXAMPLES).map(value => JSON.stringify(String(value)))
    return [`- "${name}": ${TYPES[kind]}${examples.length > 0 ? ` (for example: ${examples.join(', ')})` : ''}`]
  })
  const keys = KEYS.map(([key, about]) => `"${key}" ${about}`).join(', ')
  return [
    'A spreadsheet table has these columns:',
    ...columns,
    '',
    `Turn the question into JSON with these keys: ${keys}. Use only the column names above. Answer with the JSON only.`,
    '',
    `Question: ${question.trim()}`,
  ].join('\n')
}

const SCALES: ReadonlySet<unknown> = new Set<Scale>(['days', 'months', 'quarters', 'years'])
const isScale = (value: unknown): value is Scale => SCALES.has(value)
const isAggregate = (value: unknown): value is Aggregate => typeof value === 'string' && Object.hasOwn(AGG_WORD, value)
const isWhole = (value: unknown): value is number => Number.isInteger(value)

function parsed(reply: string): unknown {
  const [from, to] = [reply.indexOf('{'), reply.lastIndexOf('}')]
  try {
    return JSON.parse(from >= 0 && to > from ? reply.slice(from, to + 1) : reply)
  } catch {
    return null
  }
}

function filterOf(entry: unknown, find: (name: unknown) => ColumnProfile | null | undefined): QuestionFilter[] {
  if (!isRecord(entry)) return []
  const field = find(entry.field)?.name
  if (field === undefined) return []
  const { year, month, value } = entry
  if (isWhole(year) || isWhole(month)) {
    const isMonth = isWhole(month) && month >= 1 && month <= 12
    return isWhole(year) || isMonth ? [{ field, ...(isWhole(year) && { year }), ...(isMonth && { month }) }] : []
  }
  return typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean'
    ? [{ field, value: String(value) }]
    : []
}

/** Reads the reply of a language model; null when it makes no sense for the list. */
export function fromAi(reply: string, { cols }: TableProfile): QuestionSpec | null {
  const read = parsed(reply)
  if (!isRecord(read)) return null
  /** Null for no name, undefined for one that the list doesn't have. */
  const find = (name: unknown): ColumnProfile | null | undefined => {
    if (typeof name !== 'string' || !name) return null
    return cols.find(column => column.name.trim().toLowerCase() === name.trim().toLowerCase())
  }
  const [measure, by] = [find(read.measure), find(read.by)]
  if (measure === undefined || by === undefined) return null
  const top = isWhole(read.top) && read.top > 0 ? read.top : null
  return {
    measure: measure?.name ?? null,
    agg: isAggregate(read.agg) ? read.agg : 'sum',
    by: by?.name ?? null,
    scale: isScale(read.scale) ? read.scale : null,
    filters: Array.isArray(read.filters) ? read.filters.flatMap(entry => filterOf(entry, find)) : [],
    top,
    order: read.order === 'asc' || read.order === 'desc' ? read.order : null,
    which: by !== null && top === 1,
  }
}
