// Whether anything reads a single column of a table, and would show an error or other data without it.
import { isSameName } from '../../core/index.ts'
import { contains } from '../../core/rects.ts'
import { columnsByNumber } from '../../edit/readers/by-number.ts'
import { mapRefs } from '../../parser/index.ts'
import type { Node, Rect, Table } from '../../types.ts'
import { shownReferences } from '../../workbook/chart-references.ts'
import { isOfColumns } from '../../workbook/columns-move.ts'
import { cellsMeant } from '../../workbook/formula-references.ts'
import { formulasReading } from '../../workbook/indexing.ts'
import { modelField, type Pivot } from '../../workbook/pivot-records.ts'
import { isRect } from '../../workbook/plain-data.ts'
import { mapConditionFormulas, mapObjectCells, mapValidationFormulas } from '../../workbook/rule-formulas.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { forEachSlicer } from '../../workbook/table-followers.ts'
import { refersTo, rewriteSrefs } from '../../workbook/table-operations.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { isColumnInModel } from '../model/uses.ts'

/**
 * The columns that formulas, names and rules go by, in small letters. Formulas in a column itself go with it, except
 * for its total: that would not come back with the column.
 */
function namedColumns(wb: Workbook, sheet: Sheet, table: Table): Set<string> {
  const named = new Set<string>()
  const last = table.r2 - Number(table.totals)
  rewriteSrefs(wb, (sref, cell) => {
    if (!refersTo(table, sref, cell)) return sref
    const isInside = cell?.sheet === sheet && cell.r >= table.r1 && cell.r <= last
    const own = isInside ? table.columns[cell.c - table.c1]?.name.toLowerCase() : undefined
    for (const name of [sref.c1, sref.c2]) {
      if (name !== undefined && name.toLowerCase() !== own) named.add(name.toLowerCase())
    }
    return sref
  })
  return named
}

/** Whether rules read what `reads` looks for, except for those that stand in the area alone and go with it. */
function areRulesReading(wb: Workbook, sheet: Sheet, area: Rect, reads: (tree: Node, host: Sheet) => boolean): boolean {
  let found = false
  for (const own of wb.sheets) {
    const look = (tree: Node): Node => {
      found ||= reads(tree, own)
      return tree
    }
    const isOutside = (range: Rect): boolean => own !== sheet || !contains(area, range)
    for (const rule of own.condFormats) if (rule.ranges.some(isOutside)) mapConditionFormulas(rule, look)
    for (const rule of own.validations) if (isOutside(rule.range)) mapValidationFormulas(rule, look)
    mapObjectCells(own.objects, look)
  }
  return found
}

/** Whether formulas elsewhere, names, rules, charts or sparklines read cells of a rectangle and no others. */
function areCellsRead(wb: Workbook, sheet: Sheet, area: Rect): boolean {
  const reads = (tree: Node, host: Sheet): boolean => {
    let found = false
    mapRefs(tree, ref => {
      const read = cellsMeant(ref, host)
      found ||= read?.sheet === sheet && isOfColumns(area, read)
      return ref
    })
    return found
  }
  for (const cell of formulasReading(sheet, area)) {
    const isOwn =
      cell.sheet === sheet && cell.c >= area.c1 && cell.c <= area.c2 && cell.r >= area.r1 && cell.r <= area.r2
    if (!isOwn && cell.f && reads(cell.f, cell.sheet)) return true
  }
  if ([...wb.names.values()].some(({ ast }) => reads(ast, sheet)) || areRulesReading(wb, sheet, area, reads))
    return true
  return wb.sheets.some(own =>
    shownReferences(own).some(ref => {
      if (!isRect(ref)) return false
      const uid = 's' in ref ? ref.s : own.uid
      return uid === sheet.uid && isOfColumns(area, ref)
    }),
  )
}

/** The fields that pivot tables and what filters them show of a table, in small letters. */
function shownFields(wb: Workbook, table: string): Set<string> {
  const fields = new Set<string>()
  const fieldsOf = ({ rows, cols, filters, vals }: Pivot): string[] => [
    ...rows,
    ...cols,
    ...filters,
    ...vals.flatMap(({ f, measure }) => (measure ? [] : [f])),
  ]
  for (const { pivots } of wb.sheets) {
    for (const pivot of pivots) {
      const isOver = isSameName(pivot.src.table ?? '', table)
      for (const field of fieldsOf(pivot)) {
        const parts = pivot.src.model ? modelField(field) : null
        if (isOver) fields.add(field.toLowerCase())
        else if (parts && isSameName(parts.table, table)) fields.add(parts.column.toLowerCase())
      }
    }
  }
  forEachSlicer(wb, ({ src }) => {
    if (typeof src === 'object' && isSameName(src.table ?? '', table)) fields.add(String(src.col).toLowerCase())
  })
  return fields
}

/** Those of some columns of a table that anything reads. */
export function readColumns(wb: Workbook, sheet: Sheet, table: Table, names: readonly string[]): string[] {
  if (names.length === 0) return []
  const named = namedColumns(wb, sheet, table)
  const shown = shownFields(wb, table.name)
  const numbered = columnsByNumber(sheet, table)
  return names.filter(name => {
    const key = name.toLowerCase()
    const c = table.c1 + table.columns.findIndex(column => column.name === name)
    const { r1, r2 } = table
    return (
      named.has(key) ||
      shown.has(key) ||
      numbered.has(c) ||
      isColumnInModel(wb, table.name, name) ||
      areCellsRead(wb, sheet, { r1, c1: c, r2, c2: c })
    )
  })
}
