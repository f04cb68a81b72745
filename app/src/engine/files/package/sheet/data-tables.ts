// What-if tables. The program keeps the whole table with its input cells; files write a formula into the first of the
// results, which names the area of the results.
import { addr, KEY } from '../../../core/index.ts'
import { tag } from '../../../core/xml.ts'
import type { DataTable } from '../../../workbook/records.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import { isOn } from '../reading.ts'
import { decodeRange, decodeRef, encodeRange } from '../references.ts'

/** The record of a table by the attributes of its formula; null when its input cells are gone. */
export function dataTableFrom(attrs: ReadonlyMap<string, string>): DataTable | null {
  if (isOn(attrs.get('del1')) || isOn(attrs.get('del2'))) return null
  const results = decodeRange(attrs.get('ref') ?? '')
  const [first, second] = ['r1', 'r2'].map(name => decodeRef(attrs.get(name) ?? ''))
  if (!results || !first || results.r1 === 0 || results.c1 === 0) return null
  const isBoth = isOn(attrs.get('dt2D'))
  const isRow = isBoth || isOn(attrs.get('dtr'))
  const col = isBoth ? second : isRow ? null : first
  if (isBoth && !col) return null
  return { ...results, r1: results.r1 - 1, c1: results.c1 - 1, row: isRow ? first : null, col: col ?? null }
}

const cellOf = (input: DataTable['row']): string | null => input && addr(input.r, input.c)

/** The formulas of a sheet's tables, by the key of the cell that holds them. */
export function dataTableFormulas({ dataTables }: Sheet): Map<number, string> {
  const formulas = new Map<number, string>()
  for (const table of dataTables) {
    const [row, col] = [cellOf(table.row), cellOf(table.col)]
    const ref = encodeRange({ ...table, r1: table.r1 + 1, c1: table.c1 + 1 })
    const isBoth = row !== null && col !== null
    const attributes = {
      t: 'dataTable',
      ref,
      dt2D: isBoth,
      dtr: row !== null,
      r1: row ?? col,
      r2: isBoth ? col : undefined,
    }
    if (row ?? col) formulas.set(KEY(table.r1 + 1, table.c1 + 1), tag('f', attributes))
  }
  return formulas
}
