// What other sheets read of some sheets: it shows nothing, or the wrong thing, once those are gone.
import { isSameName } from '../../core/letter-case.ts'
import { counted } from '../../core/texts.ts'
import { deleteSheetInAst, someNode } from '../../parser/index.ts'
import type { Node, SheetRef } from '../../types.ts'
import { sheetOf } from '../../workbook/formula-references.ts'
import type { PivotValue } from '../../workbook/pivot-records.ts'
import { mapConditionFormulas, mapObjectCells, mapValidationFormulas } from '../../workbook/rule-formulas.ts'
import type { Sheet } from '../../workbook/sheet.ts'

/** How much on other sheets reads these, one phrase for each kind, such as "7 formulas". */
export function countReaders(sheets: readonly Sheet[]): string[] {
  const [first] = sheets
  if (!first) return []
  const { wb } = first
  const uids = new Set(sheets.map(({ uid }) => uid))
  const tables = new Set(sheets.flatMap(({ tables }) => tables.map(({ name }) => name.toLowerCase())))
  const isTable = (name: string | undefined): boolean => name !== undefined && tables.has(name.toLowerCase())
  const reads = (tree: Node): boolean =>
    sheets.some(({ name }) => deleteSheetInAst(tree, name) !== tree) ||
    someNode(tree, node => node.t === 'sref' && isTable(node.table))
  const names = new Set([...wb.names.values()].filter(({ ast }) => reads(ast)))
  /** Whether a formula of a sheet means one of these names, and not one of the same spelling that is its own. */
  const isNamed = (tree: Node, sheet: Sheet): boolean =>
    someNode(tree, node => {
      if (node.t !== 'name') return false
      const defined = wb.getName(node.name, sheetOf(node, sheet))
      return defined !== null && names.has(defined)
    })

  const needs = (tree: Node, sheet: Sheet): boolean => reads(tree) || (names.size > 0 && isNamed(tree, sheet))

  let formulas = 0
  wb.forEachFormula(({ sheet, f }) => {
    if (f && !uids.has(sheet.uid) && needs(f, sheet)) formulas++
  })
  /** Whether one of the formulas of a sheet that a function passes on needs the sheets. */
  const isAmong = (sheet: Sheet, pass: (visit: (tree: Node) => Node) => void): boolean => {
    let isFound = false
    pass(tree => {
      isFound ||= needs(tree, sheet)
      return tree
    })
    return isFound
  }
  const others = wb.sheets.filter(({ uid }) => !uids.has(uid))
  const isThere = (ref: SheetRef | null | undefined): boolean => typeof ref?.s === 'number' && uids.has(ref.s)
  const charts = others.flatMap(({ charts }) => charts.filter(({ series }) => series.some(({ val }) => isThere(val))))
  // Fields of the data model are called like Sales[Amount]; measures belong to a table, too.
  const isMeasure = (field: string): boolean =>
    isTable(wb.model?.measures.find(({ name }) => isSameName(name, field))?.table)
  const isOfTable = (field: string): boolean => (field.includes('[') ? isTable(field.split('[')[0]) : isMeasure(field))
  const isSummed = ({ f, measure }: PivotValue): boolean => (measure ? isMeasure(f) : isOfTable(f))
  const pivots = others.flatMap(({ pivots }) =>
    pivots.filter(({ src, rows, cols, filters, vals }) =>
      src.model
        ? [...rows, ...cols, ...filters].some(isOfTable) || vals.some(isSummed)
        : isTable(src.table) || (src.s !== undefined && uids.has(src.s)),
    ),
  )
  const sparklines = others.flatMap(({ sparklines }) => sparklines.filter(({ src }) => isThere(src)))
  const queries = wb.queries.filter(({ source, load }) => {
    const item = source.kind === 'table' ? source.item : undefined
    if (!item || (load?.to === 'table' && isTable(load.table))) return false
    return 'table' in item ? isTable(item.table) : sheets.some(({ name }) => isSameName(name, item.sheet))
  })
  const rules = others.flatMap(sheet =>
    sheet.validations.filter(rule => isAmong(sheet, visit => mapValidationFormulas(rule, visit))),
  )
  const lists = rules.filter(({ type }) => type === 'list')
  const formats = others.flatMap(sheet =>
    sheet.condFormats.filter(rule => isAmong(sheet, visit => mapConditionFormulas(rule, visit))),
  )
  const controls = others.flatMap(sheet =>
    sheet.objects.filter(object => isAmong(sheet, visit => mapObjectCells([object], visit))),
  )
  const counts: readonly [count: number, one: string, several?: string][] = [
    [formulas, 'formula'],
    [charts.length, 'chart'],
    [pivots.length, 'PivotTable'],
    [sparklines.length, 'sparkline'],
    [queries.length, 'query', 'queries'],
    [lists.length, 'drop-down list'],
    [rules.length - lists.length, 'validation rule'],
    [formats.length, 'conditional format'],
    [controls.length, 'control'],
  ]
  return counts.flatMap(([count, one, several]) => (count > 0 ? [counted(count, one, several)] : []))
}
