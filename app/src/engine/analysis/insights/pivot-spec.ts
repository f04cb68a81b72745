// The pivot table that shows what an insight or an answer says.
import { labeler, type PivotGroup, type PivotLayout, type PivotSource } from '../../data/pivot/index.ts'
import type { CellValue } from '../../types.ts'
import type { ColumnProfile, Scale } from './profile.ts'
import type { Aggregate } from './shown.ts'

/** The fields of a pivot table and what they hide. */
export type PivotSpec = Required<Pick<PivotLayout, 'rows' | 'cols' | 'vals' | 'filters' | 'hidden' | 'group'>>

export interface SpecFilter {
  col: ColumnProfile
  test: (value: CellValue) => boolean
  group?: PivotGroup
}

export interface SpecOptions {
  by?: ColumnProfile | null
  cols?: ColumnProfile | null
  /** Without a measure the records are counted. */
  m?: ColumnProfile | null
  agg: Aggregate
  scale?: Scale | null
  /** Which records are in the groups that are shown. */
  keepRow?: ((record: number) => boolean) | null
  filters?: readonly SpecFilter[]
}

/** The labels of a field that no passing record has; null when some label has both kinds. */
function labelsToHide(
  source: PivotSource,
  { i }: ColumnProfile,
  group: PivotGroup | null,
  passes: (record: number, value: CellValue) => boolean,
): string[] | null {
  const itemOf = labeler(source, source.fields[i]!, group)
  const seen = new Map<string, boolean>()
  for (const [record, value] of source.values(i).entries()) {
    const { label } = itemOf(value)
    const isShown = passes(record, value)
    if ((seen.get(label) ?? isShown) !== isShown) return null
    seen.set(label, isShown)
  }
  return [...seen].filter(([, isShown]) => !isShown).map(([label]) => label)
}

/** Lays out a pivot table; null when it would show other figures than what it stands for. */
export function pivotSpec(source: PivotSource, options: SpecOptions): PivotSpec | null {
  const { by = null, cols = null, m = null, agg, scale = null, keepRow = null, filters = [] } = options
  const used = [by, cols, m, ...filters.map(({ col }) => col)].filter(column => column !== null)
  // Of two fields with one name, the name means the first.
  if (used.some(({ i }) => source.fields.indexOf(source.fields[i]!) !== i)) return null
  const nameOf = ({ i }: ColumnProfile): string => source.fields[i]!
  const spec: PivotSpec = {
    rows: by ? [nameOf(by)] : [],
    cols: cols ? [nameOf(cols)] : [],
    vals: [m ? { f: nameOf(m), fn: agg } : { f: by ? nameOf(by) : source.fields[0]!, fn: 'count' }],
    filters: [],
    hidden: {},
    group: {},
  }
  const rowGroup = by?.kind === 'date' && scale && scale !== 'days' ? scale : null
  if (by && rowGroup) spec.group[nameOf(by)] = rowGroup
  const own = filters.filter(({ col }) => col === by)
  if (by && (keepRow || own.length > 0)) {
    const isKept = (record: number, value: CellValue): boolean =>
      (!keepRow || keepRow(record)) && own.every(({ test }) => test(value))
    const hidden = labelsToHide(source, by, rowGroup, isKept)
    if (!hidden) return null
    if (hidden.length > 0) spec.hidden[nameOf(by)] = hidden
  }
  for (const { col, test, group = null } of filters) {
    if (col === by) continue
    const hidden = labelsToHide(source, col, group, (_, value) => test(value))
    if (!hidden) return null
    const name = nameOf(col)
    spec.filters.push(name)
    spec.hidden[name] = hidden
    if (group) spec.group[name] = group
  }
  return spec
}
