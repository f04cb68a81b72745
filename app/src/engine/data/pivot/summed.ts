// The columns of the data that a pivot table adds up or the like, in which a text counts for nothing.
import { isSameName } from '../../core/index.ts'
import { dataR1 } from '../../tables/index.ts'
import type { CellValue } from '../../types.ts'
import { modelField, type PivotLayout, type PivotValue } from '../../workbook/pivot-records.ts'
import type { CellPos } from '../../workbook/selection.ts'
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

/**
 * The first cell of a field's column in the sheet; null when it has none there, as a calculated column of the data
 * model.
 */
function firstCell(wb: Workbook, { range, model, fields }: PivotSource, field: string): CellPos | null {
  // Rows of a sheet are counted from its top, those of the data model from the first record.
  if (range) return { r: 0, c: range.c1 + fields.indexOf(field) }
  const named = modelField(field)
  const found = named && model && isSameName(named.table, model.base) ? wb.getTable(named.table) : null
  const at = found?.t.columns.findIndex(({ name }) => isSameName(name, named!.column)) ?? -1
  return found && at >= 0 ? { r: dataR1(found.t), c: found.t.c1 + at } : null
}

/** The columns whose numbers a pivot table shows in its totals. */
export function summedColumns(wb: Workbook, layout: PivotLayout): SummedColumn[] {
  const source = pivotSource(wb, layout)
  const { sheet, fields } = source ?? {}
  if (!source || !sheet || !fields) return []
  const isSummed = ({ f, fn, measure }: PivotValue): boolean => !measure && !COUNTING.has(fn) && fields.includes(f)
  const summed = new Set(layout.vals.filter(isSummed).map(({ f }) => f))
  return [...summed].flatMap(field => {
    const first = firstCell(wb, source, field)
    const values = source.values(fields.indexOf(field))
    return first ? [{ sheet, c: first.c, values, rowOf: at => first.r + source.rowOf(at) }] : []
  })
}
