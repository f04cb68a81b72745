// Names that the program and the format give to the same settings of pivot tables.
import type { PivotGroup } from '../../../data/pivot/index.ts'

/** Ways to sum up that both know by one name. */
export const SUBTOTALS: ReadonlySet<string> = new Set(['sum', 'count', 'average', 'max', 'min', 'product', 'countNums'])

export const SHOW_DATA_AS: ReadonlyMap<string, string> = new Map([
  ['pctGrand', 'percentOfTotal'],
  ['pctCol', 'percentOfCol'],
  ['pctRow', 'percentOfRow'],
])
export const FROM_SHOW_DATA_AS: ReadonlyMap<string, string> = new Map([
  ['normal', 'normal'],
  ...[...SHOW_DATA_AS].map(([own, file]) => [file, own] as const),
])

const GROUPS: ReadonlySet<string> = new Set(['months', 'quarters', 'years'])
export const isGroup = (kind: unknown): kind is PivotGroup => typeof kind === 'string' && GROUPS.has(kind)

/** The plain style, by which files also say that there is none. */
const PLAIN = 'PivotStyleLight16'
const HIGHEST: Readonly<Record<string, number>> = { Light: 21, Medium: 28, Dark: 11 }

export function pivotStyleName(style: string | null | undefined): string {
  const parts = /^TableStyle(Light|Medium|Dark)(\d+)$/.exec(style ?? '')
  return parts ? `PivotStyle${parts[1]}${parts[2]}` : PLAIN
}

export function styleFromPivot(name: string | undefined): string | null {
  const parts = /^PivotStyle(Light|Medium|Dark)([1-9]\d*)$/.exec(name ?? '')
  if (!parts || name === PLAIN || Number(parts[2]) > HIGHEST[parts[1]!]!) return null
  return `TableStyle${parts[1]}${parts[2]}`
}

/** The program's own extension of pivot tables: groups that the format has no place for. */
export const OWN = 'urn:kestrelbayworkshops:quintabel:pivot'
export const OWN_GROUPS = '{8E2C6B0D-93A1-4F57-A6D8-1C5B7E90F3A4}'
