// The columns of the data that a pivot table adds up or the like, in which a text counts for nothing.
import { isSameName } from '../../core/index.ts'
import type { CellValue } from '../../types.ts'
import { modelField, type PivotLayout, type PivotValue } from '../../workbook/pivot-records.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { type PivotSource, pivotSource } from './source.ts'

/** Values of a sheet's column that a command reads as numbers. */
export interface SummedColumn {
  sheet: Sheet
  c: number
  values: readonly CellValue[]
  /** The row of a value, by its place among them. */
  rowOf(at: number): number
}

/** They count texts, too, or count nothing else than numbers on purpose. */
const COUNTING: ReadonlySet<unknown> = new Set(['count', 'countNums', 'distinct'])

/** The column of the sheet that has the values of a field; -1 when none has, as in a calculated column of the data model. */
function columnOf(wb: Workbook, { range, model, fields }: PivotSource, field: string): number {
  if (range) return range.c1 + fields.indexOf(field)
  const named = modelField(field)
  const found = named && model && isSameName(named.table, model.base) ? wb.getTable(named.table) : null
  const at = found?.t.columns.findIndex(({ name }) => isSameName(name, named!.column)) ?? -1
  return found && at >= 0 ? found.t.c1 + at : -1
}

/** The columns whose numbers a pivot table shows in its totals. */
export function summedColumns(wb: Workbook, layout: PivotLayout): SummedColumn[] {
  const source = pivotSource(wb, layout)
  const { sheet, fields } = source ?? {}
  if (!source || !sheet || !fields) return []
  const isSummed = ({ f, fn, measure }: PivotValue): boolean => !measure && !COUNTING.has(fn) && fields.includes(f)
  const summed = new Set(layout.vals.filter(isSummed).map(({ f }) => f))
  return [...summed].flatMap(field => {
    const c = columnOf(wb, source, field)
    return c < 0 ? [] : [{ sheet, c, values: source.values(fields.indexOf(field)), rowOf: at => source.rowOf(at) }]
  })
}
