// Names of tables and of their columns.
import { isErr } from '../core/index.ts'
import type { CellValue } from '../types.ts'

const RULES: readonly [(name: string) => boolean, string][] = [
  [name => name === '', 'Enter a name for the table.'],
  [name => name.length > 255, 'Table names can be up to 255 characters.'],
  [
    name => !/^[A-Za-z_\\][A-Za-z0-9_.]*$/.test(name),
    'Table names must start with a letter or underscore and use only letters, numbers, periods and underscores (no spaces).',
  ],
  [name => /^(?:[a-z]{1,3}\d+|[rc]\d*|r\d+c\d+)$/i.test(name), 'A table name cannot look like a cell address.'],
]

/** Why a text cannot name a table, as a sentence for the user; null when it can. */
export function tableNameError(name: string): string | null {
  return RULES.find(([broken]) => broken(name))?.[1] ?? null
}

/**
 * A column name for each header value: blanks are named by their place, repeated names numbered. Give
 * numbers and dates as the text that their cell shows, or the column gets the bare number as its name.
 */
export function uniqueColumnNames(values: readonly CellValue[]): string[] {
  const taken = new Set<string>()
  /** Last number put behind a name, so that a thousand equal headers are not counted from 2 each time. */
  const numbered = new Map<string, number>()
  return values.map((value, i) => {
    const text = isErr(value) ? value.code : String(value ?? '')
    const base = text.trim() === '' ? `Column${i + 1}` : text
    let name = base
    let n = numbered.get(base.toLowerCase()) ?? 1
    while (taken.has(name.toLowerCase())) name = base + ++n
    numbered.set(base.toLowerCase(), n)
    taken.add(name.toLowerCase())
    return name
  })
}
