// Steps and sources in words, as the formula bar of the query editor and the panes show them.

import { counted } from '../../core/texts.ts'
import type {
  FilterOp,
  QuerySource,
  QueryStep,
  SourceKind,
  SourceOf,
  StepOf,
  StepType,
} from '../../workbook/query-records.ts'
import { DELIMS, FILTER_OPS, JOINS, STEP_NAMES } from './labels.ts'
import { typeLabel } from './query-values.ts'

/** The caption of a step: its own, or that of its type. */
export const stepName = ({ type, name }: Pick<QueryStep, 'type' | 'name'>): string =>
  name || (Object.hasOwn(STEP_NAMES, type) ? STEP_NAMES[type] : type)

const list = (names: readonly string[] = []): string => names.join(', ')
const listOrAll = (names: readonly string[] = []): string => list(names) || 'all columns'
const pairs = (map: { readonly [name: string]: string }, text = (value: string): string => value): string =>
  list(Object.entries(map ?? {}).map(([name, value]) => `${name} to ${text(value)}`))
const quoted = (text = ''): string => `"${text}"`

const delimiterLabel = (delim: string): string => DELIMS.find(([sign]) => sign === delim)?.[1] ?? delim

function condition(op: FilterOp | undefined, value: string | number = ''): string {
  if (op === undefined) return ''
  const label = Object.hasOwn(FILTER_OPS, op) ? FILTER_OPS[op] : op
  return op === 'null' || op === 'notNull' ? label : `${label} ${JSON.stringify(value)}`
}

/** Values that are named; of more, only their number is told. */
const MOST_NAMED = 3

function filterText({ col, values, except, blanks, op, value, join = 'and', op2, value2 }: StepOf<'filter'>): string {
  if (values) return `Filtered Rows: ${col} is one of ${counted(values.length, 'value')}${blanks ? ' or null' : ''}`
  if (except) {
    const gone = except.length > MOST_NAMED ? [`one of ${counted(except.length, 'value')}`] : except
    return `Filtered Rows: ${col} is not ${[...gone, ...(blanks ? [] : ['null'])].join(' or ')}`
  }
  const more = op2 === undefined ? '' : ` ${join} ${condition(op2, value2)}`
  return `Filtered Rows: ${col} ${condition(op, value)}${more}`
}

const withCount = ({ type, n }: { type: StepType; n: number }): string => `${STEP_NAMES[type]}: ${n}`
const named = (step: QueryStep & { cols: string[] }): string => `${stepName(step)}: ${list(step.cols)}`

const TEXTS: { readonly [T in StepType]?: (step: StepOf<T>) => string } = {
  changeType: ({ cols }) => `Changed Type: ${pairs(cols, typeLabel)}`,
  removeCols: ({ cols }) => `Removed Columns: ${list(cols)}`,
  keepCols: ({ cols }) => `Kept Columns: ${list(cols)}`,
  rename: ({ cols }) => `Renamed Columns: ${pairs(cols)}`,
  filter: filterText,
  sort: ({ keys }) =>
    `Sorted Rows: ${list(keys.map(({ col, dir }) => `${col} ${dir === 'desc' ? 'descending' : 'ascending'}`))}`,
  removeTop: withCount,
  removeBottom: withCount,
  keepTop: withCount,
  keepBottom: withCount,
  removeDup: ({ cols }) => `Removed Duplicates in ${listOrAll(cols)}`,
  keepDup: ({ cols }) => `Kept Duplicates in ${listOrAll(cols)}`,
  removeErrors: ({ cols }) => `Removed Errors in ${listOrAll(cols)}`,
  replace: ({ find, replace, cols }) => `Replaced Value: ${quoted(find)} with ${quoted(replace)} in ${list(cols)}`,
  split: ({ col, delim = ',' }) => `Split ${col} by ${delim === '\t' ? 'Tab' : quoted(delim)}`,
  merge: ({ cols, as }) => `Merged ${list(cols)} into ${as || 'Merged'}`,
  text: named,
  fillDown: named,
  fillUp: named,
  group: ({ keys, aggs }) => `Grouped Rows by ${list(keys)}: ${list(aggs.map(({ name }) => name))}`,
  custom: ({ as, expr }) => `Added Custom: ${as || 'Custom'} = ${expr.trim().replace(/^=/, '')}`,
  index: ({ start = 1, step = 1 }) => `Added Index from ${start}, step ${step}`,
  append: ({ queries }) => `Appended ${list(queries)}`,
  join: ({ query, left, right, kind = 'left' }) => {
    const label = Object.hasOwn(JOINS, kind) ? JOINS[kind].split(' (')[0] : ''
    return `Merged with ${query} on ${list(left)} = ${list(right)} (${label})`
  },
  unpivot: ({ cols }) => `Unpivoted ${list(cols)}`,
  unpivotOther: ({ cols }) => `Unpivoted all but ${list(cols)}`,
  reorder: () => 'Reordered Columns',
  duplicate: ({ col }) => `Duplicated Column: ${col}`,
}

/** What a step does, in a line. */
export function describe<T extends StepType>(step: StepOf<T> & QueryStep): string {
  const text = Object.hasOwn(TEXTS, step.type) ? TEXTS[step.type as T] : undefined
  return text ? text(step) : stepName(step)
}

// ---- sources ----

/** A file's name without its folder. */
export const baseName = (path: string): string =>
  path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1)
/** The same without what follows the last point. */
export const stem = (path: string): string => baseName(path).replace(/\.[^.]+$/, '')

const behind = (text: string | undefined): string => (text ? ` > ${text}` : '')
const partName = (item: SourceOf<'table'>['item']): string => {
  if (!item) return ''
  return 'table' in item ? item.table : item.sheet
}

const SOURCES: { readonly [K in SourceKind]: (source: SourceOf<K>) => string } = {
  text: ({ path, delim = 'auto' }) => baseName(path) + (delim === 'auto' ? '' : ` (${delimiterLabel(delim)})`),
  json: ({ path, item }) => baseName(path) + behind(item?.json),
  workbook: ({ path, item }) => baseName(path) + behind(partName(item)),
  table: ({ item }) => `This workbook > ${partName(item)}`,
  web: ({ url, item }) => {
    if (item && 'table' in item) return `${url} > Table ${item.table + 1}`
    return url + (item && 'json' in item ? behind(item.json) : '')
  },
  sqlite: ({ path, item, sql }) => `${baseName(path)} > ${sql ? 'SQL statement' : (item ?? '')}`,
  query: ({ query }) => `The query ${query}`,
  blank: () => 'Data typed in (Enter Data)',
}

/** Where the data of a query comes from, in a line. */
export function sourceText(source: QuerySource | undefined): string {
  if (!source) return ''
  const text = <K extends SourceKind>(kind: K, known: SourceOf<K>): string => SOURCES[kind](known)
  return Object.hasOwn(SOURCES, source.kind) ? text(source.kind, source) : source.kind
}
