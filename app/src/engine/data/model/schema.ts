// Changes of what the data model consists of: tables that leave it, relationships, measures and calculated columns.
// Each checks everything before it changes anything; a `DaxError` says what is wrong.
import { isSameName } from '../../core/index.ts'
import { messageOf } from '../../core/texts.ts'
import {
  type CalculatedColumn,
  DaxError,
  ensureModel,
  type Measure,
  type ModelRelationship,
} from '../../workbook/model-record.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { isFunction } from './functions.ts'
import { modelFor } from './model.ts'
import type { DaxValue } from './model-values.ts'
import { isBlank, joinKey, txt } from './model-values.ts'
import { parseDax, walk } from './parse.ts'
import { type Column, isUnique, type ModelTable, repeatedValue } from './table.ts'

/** Takes a table out of the model, with its relationships, measures and calculated columns. Its sheet table stays. */
export function removeFromModel(wb: Workbook, name: string): void {
  const model = ensureModel(wb)
  const isOther = (table: string): boolean => !isSameName(table, name)
  model.tables = model.tables.filter(isOther)
  model.rels = model.rels.filter(({ ft, tt }) => isOther(ft) && isOther(tt))
  model.measures = model.measures.filter(({ table }) => isOther(table))
  model.cols = model.cols.filter(({ table }) => isOther(table))
}

// ---- relationships ----

let lastTime = 0
/** An id that no other relationship has. */
const newRelationshipId = (): string => `r${((lastTime = Math.max(lastTime + 1, Date.now()))).toString(36)}`

const isUniqueKey = (column: Column): boolean => isUnique(column, joinKey)
const nameOf = ({ table, name }: Column): string => `${table.name}[${name}]`

/**
 * Relates the rows of a table to those of another. The sides change places when only the first column holds each value
 * once. A second relationship between two tables isn't active.
 */
export function addRelationship(wb: Workbook, ft: string, fc: string, tt: string, tc: string): ModelRelationship {
  const model = modelFor(wb)
  const [from, to] = [model.table(ft), model.table(tt)]
  if (!from || !to) throw new DaxError('Both tables have to be in the Data Model.')
  if (from === to) throw new DaxError("A table can't be related to itself.")
  const columnOf = (table: ModelTable, name: string): Column => {
    const column = table.column(name)
    if (!column) throw new DaxError(`${table.name} has no column named ${name}.`)
    return column
  }
  let [many, one] = [columnOf(from, fc), columnOf(to, tc)]
  if (!isUniqueKey(one)) {
    if (!isUniqueKey(many)) {
      throw new DaxError(
        `The relationship can't be made: both ${nameOf(many)} and ${nameOf(one)} have repeated values. One of the columns must have each value only once.`,
      )
    }
    ;[many, one] = [one, many]
  }
  const { rels } = ensureModel(wb)
  const ends = { ft: many.table.name, fc: many.name, tt: one.table.name, tc: one.name }
  const fields = ['ft', 'fc', 'tt', 'tc'] as const
  if (rels.some(rel => fields.every(field => isSameName(rel[field], ends[field])))) {
    throw new DaxError('That relationship is already there.')
  }
  const joins = (rel: ModelRelationship, a: string, b: string): boolean =>
    isSameName(rel.ft, a) && isSameName(rel.tt, b)
  const isTaken = rels.some(
    rel => rel.active !== false && (joins(rel, ends.ft, ends.tt) || joins(rel, ends.tt, ends.ft)),
  )
  const relationship = { id: newRelationshipId(), ...ends, active: !isTaken }
  rels.push(relationship)
  return relationship
}

/**
 * Relationships whose look-up table has a key more than once by now, each with a sentence that says so. Formulas and
 * pivot tables take the first row with that key for all.
 */
export function repeatedKeys(wb: Workbook): Map<ModelRelationship, string> {
  const found = new Map<ModelRelationship, string>()
  if (!wb.model?.rels.length) return found
  const model = modelFor(wb)
  for (const rel of wb.model.rels) {
    const column = model.table(rel.tt)?.column(rel.tc)
    const value = column ? repeatedValue(column, joinKey) : null
    if (column && value !== null) {
      found.set(
        rel,
        `${nameOf(column)} has ${txt(value)} more than once: all that belongs to it counts for the first row.`,
      )
    }
  }
  return found
}

const plainName = (name: string): string => name.toLowerCase().replace(/[^a-z\d]/g, '')

/** Whether a column seems to name the rows of another table, as CustomerID and Customers[ID] do. */
function namesMatch(many: Column, one: Column): boolean {
  const [a, b] = [plainName(many.name), plainName(one.name)]
  const table = one.table.name.toLowerCase().replace(/s$/, '')
  if (a === b || a === table + b) return true
  return b === 'id' && a.endsWith('id') && a.length > 3 && table.startsWith(a.slice(0, -2))
}

/** The keys of a column that may stand for the rows of its table; null when it can't. */
function rowKeys(column: Column): Set<DaxValue> | null {
  if (!isUniqueKey(column)) return null
  const keys = new Set(column.values.filter(value => !isBlank(value)).map(joinKey))
  return keys.size < 2 ? null : keys
}

/** Relationships that names and values suggest and the model doesn't have. Nothing changes. */
export function detectRelationships(wb: Workbook): Pick<ModelRelationship, 'ft' | 'fc' | 'tt' | 'tc'>[] {
  const tables = modelFor(wb).allTables
  const rels = wb.model?.rels ?? []
  const found: Pick<ModelRelationship, 'ft' | 'fc' | 'tt' | 'tc'>[] = []
  for (const table of tables) {
    for (const one of table.columns) {
      const candidates = tables
        .filter(other => other !== table)
        .flatMap(other => other.columns.filter(many => namesMatch(many, one)))
      const keys = candidates.length > 0 ? rowKeys(one) : null
      if (!keys) continue
      for (const many of candidates) {
        const ends = { ft: many.table.name, fc: many.name, tt: table.name, tc: one.name }
        const isThere = rels.some(
          ({ ft, fc, tt }) => isSameName(ft, ends.ft) && isSameName(fc, ends.fc) && isSameName(tt, ends.tt),
        )
        const values = many.items.values.filter(value => !isBlank(value))
        if (!isThere && values.length > 0 && values.every(value => keys.has(joinKey(value)))) found.push(ends)
      }
    }
  }
  return found
}

// ---- formulas ----

export type Checked = { ok: true } | { ok: false; error: string }

/** Tries a formula: a measure over all the data, a calculated column in the first row of its table. */
export function checkDax(
  wb: Workbook,
  text: string,
  { table, column = false }: { table?: string | null; column?: boolean } = {},
): Checked {
  try {
    parseDax(text)
    const model = modelFor(wb)
    if (!column) model.formulaValue(text)
    else {
      const home = model.table(table ?? '')
      if (!home) return { ok: false, error: 'Pick a table first.' }
      if (home.size > 0) model.columnStep(text, home)(0)
    }
    return { ok: true }
  } catch (error) {
    return { ok: false, error: messageOf(error) }
  }
}

/** Why a formula can never be worked out here; null when it may be. */
export function formulaProblem(text: string): string | null {
  try {
    let unknown: string | null = null
    walk(parseDax(text), node => {
      if (node.k === 'call' && !isFunction(node.fn)) unknown ??= node.fn
    })
    return unknown && `The function ${unknown} isn't supported by Quintabel's Data Model yet.`
  } catch (error) {
    return messageOf(error)
  }
}

/** A formula as the model keeps it; throws when it can't be read. */
function formulaOf(text: string): string {
  parseDax(text)
  return text.trim().replace(/^=/, '').trim()
}

/** What is wrong with the name of a measure; `own` is the one that has it now. */
export function measureNameError(wb: Workbook, name: string, own?: Measure): string | null {
  if (!name) return 'Give the measure a name.'
  if (/[[\]]/.test(name)) return "A measure name can't have [ or ] in it."
  const { measures } = ensureModel(wb)
  if (measures.some(measure => measure !== own && isSameName(measure.name, name))) {
    return `There is already a measure named ${name}.`
  }
  // Models of other programs may have a column of that name in another table.
  if (own && isSameName(own.name, name)) return null
  const isColumn = modelFor(wb).allTables.some(table => table.col(name) >= 0)
  return isColumn ? `${name} is already the name of a column in the Data Model.` : null
}

export function addMeasure(wb: Workbook, { name, table, expr, fmt }: Omit<Measure, 'fmt'> & { fmt?: string }): Measure {
  const trimmed = name.trim()
  const problem = measureNameError(wb, trimmed)
  if (problem) throw new DaxError(problem)
  const measure: Measure = { name: trimmed, table, expr: formulaOf(expr), fmt: fmt ?? '' }
  ensureModel(wb).measures.push(measure)
  return measure
}

/** What is wrong with the name of a calculated column; `own` is the one that has it now. */
export function columnNameError(wb: Workbook, table: string, name: string, own?: CalculatedColumn): string | null {
  if (!name) return 'Give the column a name.'
  const home = modelFor(wb).table(table)
  if (!home) return 'Pick a table in the Data Model.'
  const isTaken = home.columns.some(column => isSameName(column.name, name) && (!own || column.formula !== own))
  return isTaken ? `${home.name} already has a column named ${name}.` : null
}

export function addCalcColumn(
  wb: Workbook,
  { table, name, expr }: Pick<CalculatedColumn, 'table' | 'name' | 'expr'>,
): CalculatedColumn {
  const trimmed = name.trim()
  const problem = columnNameError(wb, table, trimmed)
  if (problem) throw new DaxError(problem)
  const column = { table: modelFor(wb).table(table)!.name, name: trimmed, expr: formulaOf(expr) }
  ensureModel(wb).cols.push(column)
  return column
}
