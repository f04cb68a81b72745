// Rows that are found by a value instead of one after the other. The running total of each customer looks for the
// customer's rows once for every row: with all rows tried each time, its cost would grow with their square.

import type { DaxValue } from './model-values.ts'
import type { DaxNode } from './parse.ts'
import type { Env, Rows, Scope } from './scope.ts'
import type { Column } from './table.ts'

/** Conditions that all must hold. */
const together = (node: DaxNode): DaxNode[] =>
  node.k === 'bin' && node.op === '&&' ? [...together(node.a), ...together(node.b)] : [node]

/** The column of a table that a part of a formula reads in each row; null for anything else. */
function columnOf(node: DaxNode, { table }: Rows, scope: Scope): Column | null {
  if (node.k !== 'col' || scope.model.table(node.t) !== table) return null
  return table.column(node.c) ?? null
}

/** Whether a part of a formula is the same for every row. */
const isFixed = (node: DaxNode, { vars }: Scope): boolean =>
  node.k === 'num' ||
  node.k === 'str' ||
  ((node.k === 'tab' || node.k === 'ref') && vars.includes(node.name.toLowerCase()))

/** Whether a value of this column equals another only when it is the same. */
function isPlain(column: Column, value: DaxValue): boolean {
  if (typeof value === 'number') return value !== 0 && Number.isInteger(value) && column.numbers !== null
  return typeof value === 'string' && value !== '' && column.areTexts
}

/**
 * Gives those rows of a whole table that may meet a condition, because one part of it asks for a certain value; null
 * where all rows must be tried.
 */
export function rowsByValue(condition: DaxNode, source: Rows, scope: Scope) {
  for (const part of together(condition)) {
    if (part.k !== 'bin' || part.op !== '=') continue
    for (const [node, other] of [
      [part.a, part.b],
      [part.b, part.a],
    ] as const) {
      const column = source.column ? null : columnOf(node, source, scope)
      if (!column || !isFixed(other, scope)) continue
      const wanted = scope.value(other)
      return (env: Env, rows: Int32Array): Int32Array => {
        if (rows !== source.table.rows) return rows
        const value = wanted(env)
        if (!isPlain(column, value)) return rows
        const code = column.items.codeOf(value)
        return code === undefined ? rows.subarray(0, 0) : column.items.groups.rowsOf(code)
      }
    }
  }
  return null
}
