// Pivot tables over the same cells share a cache: their records stand in the file once, and a slicer can filter
// several.
import {
  groupOf,
  type Pivot,
  type PivotGroup,
  type PivotSource,
  type Slicer,
  type Timeline,
} from '../../../data/pivot/index.ts'
import { cacheXml, recordsXml } from './cache-xml.ts'
import { type FieldProfile, profilesOf } from './fields.ts'

export class PivotCache {
  /** Counts the caches of the package, from 1. */
  readonly n: number
  /** The number by which slicers know it. */
  readonly id: number
  readonly source: PivotSource
  /** Name of the table behind it, when it is one. */
  private readonly table: string | undefined
  /** How the fields are grouped that some pivot table shows or a slicer filters. */
  private readonly used = new Map<string, PivotGroup | null>()
  private known: FieldProfile[] | null = null

  constructor(n: number, id: number, source: PivotSource, table: string | undefined) {
    this.n = n
    this.id = id
    this.source = source
    this.table = table
  }

  /** Takes a pivot table in; false when its source is another one, or when it groups a field in another way. */
  take(pivot: Pivot, source: PivotSource, controls: readonly (Slicer | Timeline)[]): boolean {
    if (source !== this.source || pivot.src.table !== this.table) return false
    const sliced = controls.map(({ src }) => src.field ?? '')
    const fields = [...pivot.rows, ...pivot.cols, ...pivot.filters, ...sliced].filter(name =>
      source.fields.includes(name),
    )
    const groups = fields.map(name => [name, groupOf(pivot, name)] as const)
    if (groups.some(([name, group]) => this.used.has(name) && this.used.get(name) !== group)) return false
    for (const [name, group] of groups) this.used.set(name, group)
    return true
  }

  /** Its fields. Ask when all pivot tables are in. */
  get profiles(): readonly FieldProfile[] {
    this.known ??= profilesOf(this.source, name => ({
      isListed: this.used.has(name),
      group: this.used.get(name) ?? null,
    }))
    return this.known
  }

  xml(refreshed: string, numFmtId: (code: string) => number): string {
    return cacheXml(this.source, this.profiles, { pivotCacheId: this.id, refreshed, numFmtId, table: this.table })
  }
  records(): string[] {
    return recordsXml(this.source, this.profiles)
  }
}
