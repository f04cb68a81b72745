// Has the data model follow tables, columns and measures that get another name: relationships, formulas, and the pivot
// tables, slicers and timelines over the model. Formulas are changed word by word; texts and comments stay.
import { isSameName } from '../../core/index.ts'
import { inApostrophes } from '../../core/texts.ts'
import { modelField } from '../../workbook/pivot-records.ts'
import { forEachSlicer, modelNames, renamePivotFields } from '../../workbook/table-followers.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import type { Token } from './tokens.ts'
import { isKeyword, isVariable, KEYWORDS, namesColumn, namesMeasure, tableBefore, tokensOf } from './uses.ts'

// ---- formulas ----

/** Gives the new text of a token, or null to leave it; `at` is its place among all. */
type Rewrite = (token: Token, at: number, all: readonly Token[]) => string | null

/** A formula with some of its words replaced. One that can't be parsed stays as it is. */
function rewritten(text: string, rewrite: Rewrite): string {
  const all = tokensOf(text)
  let result = ''
  let end = 0
  all.forEach((token, at) => {
    const changed = rewrite(token, at, all)
    if (changed === null) return
    result += text.slice(end, token.from) + changed
    end = token.to
  })
  return result + text.slice(end)
}

/** The name of a table as formulas of the model hold it, in apostrophes where it needs them. */
export const writtenTable = (name: string): string =>
  /^[A-Z_]\w*$/i.test(name) && !KEYWORDS.has(name.toUpperCase()) ? name : inApostrophes(name)
const bracketed = (name: string): string => `[${name.replaceAll(']', ']]')}]`

/** A formula after tables got other names; `renamed` gives the new name of a table, or null where it keeps its own. */
export function renameTablesIn(text: string, renamed: (name: string) => string | null): string {
  return rewritten(text, (token, at, all) => {
    const name = token.kind === 'tab' || token.kind === 'id' ? renamed(token.text) : null
    if (name === null) return null
    const next = all[at + 1]
    const namesColumn = next?.kind === 'br'
    if (token.kind === 'id' && !namesColumn) {
      if (isKeyword(token) || next?.text === '(' || isVariable(token.text, all)) return null
    }
    return writtenTable(name)
  })
}

/** A formula after a table got another name. */
export const renameInExpr = (text: string, oldName: string, newName: string): string =>
  renameTablesIn(text, name => (isSameName(name, oldName) ? newName : null))

/** A formula in which columns of one table stand with the table's name; `isColumn` tells them by their names. */
export function qualifyColumns(text: string, table: string, isColumn: (name: string) => boolean): string {
  return rewritten(text, (token, at, all) => {
    const isIt = token.kind === 'br' && tableBefore(at, all) === null && isColumn(token.text.trim())
    return isIt ? `${inApostrophes(table)}${text.slice(token.from, token.to)}` : null
  })
}

// ---- pivot tables and what filters them ----

/** Gives the fields of all pivot tables over the model new names, and those of their slicers and timelines. */
function renameFields(wb: Workbook, renamed: (field: string) => string): void {
  const ids = new Set<unknown>()
  for (const { pivots } of wb.sheets) {
    for (const pivot of pivots) {
      if (!pivot.src.model) continue
      ids.add(pivot.id)
      renamePivotFields(pivot, renamed)
    }
  }
  forEachSlicer(wb, ({ src }) => {
    if (typeof src === 'object' && ids.has(src.pivot) && typeof src.field === 'string') src.field = renamed(src.field)
  })
}

// ---- names ----

export function renameModelTable(wb: Workbook, oldName: string, newName: string): void {
  const { model } = wb
  if (!model) return
  const renamed = (name: string): string => (isSameName(name, oldName) ? newName : name)
  model.tables = model.tables.map(renamed)
  for (const rel of model.rels) Object.assign(rel, { ft: renamed(rel.ft), tt: renamed(rel.tt) })
  for (const formula of [...model.measures, ...model.cols]) {
    formula.table = renamed(formula.table)
    formula.expr = renameInExpr(formula.expr, oldName, newName)
  }
  renameFields(wb, field => {
    const parts = modelField(field)
    return parts && isSameName(parts.table, oldName) ? `${newName}[${parts.column}]` : field
  })
}

/** Also for calculated columns; their own record is the caller's to rename. */
export function renameModelColumn(wb: Workbook, table: string, oldName: string, newName: string): void {
  const { model } = wb
  if (!model?.tables.some(name => isSameName(name, table))) return
  for (const rel of model.rels) {
    if (isSameName(rel.ft, table) && isSameName(rel.fc, oldName)) rel.fc = newName
    if (isSameName(rel.tt, table) && isSameName(rel.tc, oldName)) rel.tc = newName
  }
  for (const formula of [...model.measures, ...model.cols]) {
    const which = { table, column: oldName, home: formula.table }
    formula.expr = rewritten(formula.expr, (_, at, all) =>
      namesColumn(wb, which, at, all) ? bracketed(newName) : null,
    )
  }
  renameFields(wb, field => {
    const parts = modelField(field)
    const isIt = parts && isSameName(parts.table, table) && isSameName(parts.column, oldName)
    return isIt ? `${table}[${newName}]` : field
  })
}

/** Has formulas and pivot tables follow a measure's new name; its own record is the caller's to rename. */
export function renameModelMeasure(wb: Workbook, oldName: string, newName: string): void {
  for (const formula of [...(wb.model?.measures ?? []), ...(wb.model?.cols ?? [])]) {
    formula.expr = rewritten(formula.expr, (_, at, all) =>
      namesMeasure(wb, oldName, at, all) ? bracketed(newName) : null,
    )
  }
  for (const { pivots } of wb.sheets) {
    for (const { src, vals } of pivots) {
      if (src.model) for (const value of vals) if (value.measure && isSameName(value.f, oldName)) value.f = newName
    }
  }
}
modelNames.renameTable = renameModelTable
modelNames.renameColumn = renameModelColumn
