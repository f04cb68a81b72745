// The function catalogue: what each worksheet function is for, for tips, menus and the Insert
// Function dialog. What a formula can call is decided by the engine's registry, not here.
import '../index.ts'
import { FUNCS } from '../../evaluate/registry.ts'
import { COMPATIBILITY } from './compatibility.ts'
import { DATE } from './date.ts'
import { ENGINEERING } from './engineering.ts'
import { FINANCIAL } from './financial.ts'
import { INFORMATION } from './information.ts'
import { LOGICAL } from './logical.ts'
import { LOOKUP } from './lookup.ts'
import { MATH } from './math.ts'
import { STATISTICAL } from './statistical.ts'
import { TEXT } from './text.ts'
import { WEB } from './web.ts'

export interface CatalogEntry {
  /** Upper-case function name. */
  name: string
  /** Category as shown, one of CATEGORIES; "More" for functions without a description. */
  cat: string
  /** Argument names, optional ones in square brackets; "..." for more of the same kind. */
  args: string
  /** One sentence for people. */
  desc: string
}

/** Functions by category, in the order in which the categories are shown. */
const TABLES: readonly [category: string, table: string][] = [
  ['Financial', FINANCIAL],
  ['Logical', LOGICAL],
  ['Text', TEXT],
  ['Date & Time', DATE],
  ['Lookup & Reference', LOOKUP],
  ['Math & Trig', MATH],
  ['Statistical', STATISTICAL],
  ['Engineering', ENGINEERING],
  ['Information', INFORMATION],
  ['Web', WEB],
  ['Compatibility', COMPATIBILITY],
]

/** Names of the categories in the order in which they are shown. */
export const CATEGORIES: readonly string[] = TABLES.map(([category]) => category)

function readTables(): Map<string, CatalogEntry> {
  const catalog = new Map<string, CatalogEntry>()
  for (const [cat, table] of TABLES) {
    for (const line of table.trim().split('\n')) {
      const [name = '', args = '', desc = ''] = line.split('|')
      catalog.set(name, { name, cat, args, desc })
    }
  }
  // A function without a description can still be found; names with "_" in front are internal.
  for (const name of FUNCS.keys()) {
    if (!catalog.has(name) && !name.startsWith('_')) catalog.set(name, { name, cat: 'More', args: '...', desc: '' })
  }
  return catalog
}

/** Catalogue entries by upper-case function name. */
export const CATALOG: ReadonlyMap<string, CatalogEntry> = readTables()

interface ArgumentCount {
  least: number
  most: number
}

function countsOf({ args }: CatalogEntry): ArgumentCount {
  const names = args === '' ? [] : args.split(/, */)
  const least = names.filter(argument => !argument.includes('...') && !argument.startsWith('[')).length
  return { least, most: args.includes('...') ? Infinity : names.length }
}

const COUNTS = new Map(Array.from(CATALOG.values(), entry => [entry.name, countsOf(entry)]))

/** How many arguments a function takes; undefined for one that the catalogue lacks. */
export const argumentsOf = (name: string): ArgumentCount | undefined => COUNTS.get(name)

/** Names of a category's functions, sorted. */
export const fnsIn = (category: string): string[] =>
  Array.from(CATALOG.values())
    .filter(entry => entry.cat === category)
    .map(entry => entry.name)
    .sort()

/**
 * A function's name and arguments as HTML, the argument with that index (from 0) in bold; null for
 * a function that the catalogue lacks. Further arguments of a "..." show there.
 */
export function sigOf(name: string, argIndex = -1): string | null {
  const entry = CATALOG.get(name)
  return entry ? signature(name, entry.args === '' ? [] : entry.args.split(/, */), argIndex) : null
}

/** The same for a function with these arguments, such as one that people defined. */
export function signature(name: string, args: readonly string[], argIndex = -1): string {
  const shown = args.map((arg, i) => (i === argIndex || (arg === '...' && argIndex >= i) ? `<b>${arg}</b>` : arg))
  return `${name}(${shown.join(', ')})`
}
