// The records that are analysed: those of a list without the subtotals between them, which would count them twice.
import type { PivotSource } from '../../data/pivot/index.ts'
import { isSubtotalRow } from '../../edit/lists.ts'
import type { CellValue } from '../../types.ts'

class WithoutSubtotals implements PivotSource {
  readonly sheet: PivotSource['sheet']
  readonly fields: PivotSource['fields']
  readonly fmts: PivotSource['fmts']
  readonly range: PivotSource['range']
  readonly size: number
  private readonly source: PivotSource
  private readonly kept: readonly number[]
  private readonly columns = new Map<number, readonly CellValue[]>()

  constructor(source: PivotSource, kept: readonly number[]) {
    this.sheet = source.sheet
    this.fields = source.fields
    this.fmts = source.fmts
    this.range = source.range
    this.size = kept.length
    this.source = source
    this.kept = kept
  }
  values(at: number): readonly CellValue[] {
    let column = this.columns.get(at)
    if (!column) {
      const values = this.source.values(at)
      column = this.kept.map(record => values[record]!)
      this.columns.set(at, column)
    }
    return column
  }
  rowOf(record: number): number {
    return this.source.rowOf(this.kept[record]!)
  }
}

const known = new WeakMap<PivotSource, PivotSource>()

/** The source without subtotals: itself when it has none, and always the same one for the same source. */
export function recordsOf(source: PivotSource): PivotSource {
  let records = known.get(source)
  if (!records) {
    const { sheet, range, size } = source
    const all = Array.from({ length: size }, (_, record) => record)
    const kept = sheet && range ? all.filter(record => !isSubtotalRow(sheet, source.rowOf(record), range)) : all
    records = kept.length === size ? source : new WithoutSubtotals(source, kept)
    known.set(source, records)
  }
  return records
}

/** Whether pivot tables, which read every row of a list, would count more than these records. */
export const isPartOfList = (source: PivotSource): boolean => source instanceof WithoutSubtotals
