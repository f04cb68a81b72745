// Lookups that find another entry than the one that is meant, or none: in lists that aren't sorted, that have an entry
// twice, or have it with other blanks or as a text.
import { addr, compareValues, foldCase, isSameText, MAX_ROWS, numberOfText, withPlainBlanks } from '../../core/index.ts'
import { CellContext, deref1, evaluate } from '../../evaluate/index.ts'
import { formatValue } from '../../format/index.ts'
import { print, someNode } from '../../parser/index.ts'
import type { CellValue, Node, Rect, SheetRect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import type { Formula } from '../../workbook/formula.ts'
import { formulasReadingRows } from '../../workbook/indexing.ts'
import type { CellPos } from '../../workbook/selection.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { areaOf, type Check, isAsked, knownValue, MOST_ENTRIES, MOST_ROWS, placeOf } from './formula-parts.ts'
import type { TypingHint } from './typed.ts'

type Call = Extract<Node, { t: 'fn' }>

interface Lookup {
  /** Position of the argument that tells whether the entry itself is looked for, or the nearest one. */
  readonly how: number
  /** What it says for the entry itself; null for functions that look for it unless told otherwise. */
  readonly exact: Node | null
}
const LOOKUPS: ReadonlyMap<string, Lookup> = new Map([
  ['VLOOKUP', { how: 3, exact: { t: 'bool', v: false } }],
  ['HLOOKUP', { how: 3, exact: { t: 'bool', v: false } }],
  ['MATCH', { how: 2, exact: { t: 'num', v: 0 } }],
  ['XLOOKUP', { how: 4, exact: null }],
  ['XMATCH', { how: 2, exact: null }],
])

/** Where a lookup looks for entries: in the first column or row of a table. */
function keysOf({ name, args }: Call, cell: Cell): SheetRect | null {
  const area = areaOf(args[1], cell)
  if (area && name === 'VLOOKUP') return { ...area, c2: area.c1 }
  return area && name === 'HLOOKUP' ? { ...area, r2: area.r1 } : area
}

// ---- the nearest entry ----

/** Who looks for more than there is wants the last entry, in whatever order they stand: "zzz", 99999, MAX(A:A)+1. */
const isBeyondAll = (node: Node | undefined): boolean =>
  (node?.t === 'num' && (node.v >= 1e9 || /^9{4,}$/.test(String(node.v)))) ||
  (node?.t === 'str' && /^(.)\1*$/u.test(node.v)) ||
  (node?.t === 'fn' && node.name === 'REPT') ||
  (node?.t === 'bin' && node.op === '+' && node.a.t === 'fn' && node.a.name === 'MAX')

/**
 * Whether the entries of a list rise. Headings are passed over: texts among numbers, and the first text of a whole
 * column.
 */
function areSorted({ sheet, ...rect }: SheetRect): boolean {
  const values: CellValue[] = []
  sheet.eachValue({ ...rect, r2: Math.min(rect.r2, rect.r1 + MOST_ROWS - 1) }, value => {
    if (typeof value === 'number' || typeof value === 'string') values.push(value)
    return false
  })
  const numbers = values.filter(value => typeof value === 'number')
  const isWhole = rect.r2 === MAX_ROWS - 1
  const entries = numbers.length > 0 ? numbers : values.slice(isWhole ? 1 : 0)
  return entries.every((value, i) => i === 0 || compareValues(entries[i - 1]!, value) <= 0)
}

/** The entries of which a call takes the nearest one, so that they have to rise; null for all other nodes. */
function risingOf(node: Node, cell: Cell): SheetRect | null {
  if (node.t !== 'fn' || isBeyondAll(node.args[0])) return null
  if (node.name === 'LOOKUP') return node.args[2] ? areaOf(node.args[1], cell) : null
  const lookup = LOOKUPS.get(node.name)
  if (!lookup?.exact) return null
  const kind = node.args[lookup.how]
  const isNearest = !kind || (kind.t === 'bool' && kind.v) || (kind.t === 'num' && kind.v > 0)
  return isNearest ? keysOf(node, cell) : null
}

/** Says that a lookup takes the nearest entry of a list that isn't sorted; null for all others. */
export function unsortedLookup(cell: Cell): TypingHint | null {
  let hint: TypingHint | null = null
  const look = (node: Node): boolean => {
    const keys = risingOf(node, cell)
    const lookup = node.t === 'fn' ? LOOKUPS.get(node.name) : undefined
    if (node.t !== 'fn' || !lookup?.exact || !keys || areSorted(keys)) return false
    const meant = print({ ...node, gaps: undefined, args: [...node.args.slice(0, lookup.how), lookup.exact] })
    const text = `${node.name} takes the nearest entry of a sorted list here, but this list isn't sorted. To find the entry itself: ${meant}.`
    hint = { kind: `unsortedLookup ${placeOf(keys)}`, text }
    return true
  }
  if (cell.f) someNode(cell.f, look)
  return hint
}

/** Formulas that are looked at before a list changes. */
const MOST_FORMULAS = 200

/**
 * Notes which formulas take the nearest entry of a list, by one of its records. Call what this returns once the list
 * has changed: it gives the first of them that finds wrong ones since, because the entries no longer rise.
 */
export function watchNearest(sheet: Sheet, { r1, c1, c2 }: Rect): () => Cell | null {
  const isRight = (cell: Cell): boolean =>
    !cell.f ||
    !someNode(cell.f, node => {
      const keys = risingOf(node, cell)
      return keys !== null && !areSorted(keys)
    })
  const formulas = new Map<Formula | null, Cell>()
  for (const cell of formulasReadingRows(sheet, { r1, c1, r2: r1, c2 })) {
    if (!formulas.has(cell.formula)) formulas.set(cell.formula, cell)
    if (formulas.size === MOST_FORMULAS) break
  }
  const right = [...formulas.values()].filter(isRight)
  return () => right.find(cell => !isRight(cell)) ?? null
}

// ---- the entry itself ----

/** Whether two values read the same, though lookups tell them apart: by their blanks, or as a text and a number. */
function readsAs(a: string | number, b: CellValue): b is string | number {
  if (typeof a === 'string' && typeof b === 'string')
    return isSameText(withPlainBlanks(a).trim(), withPlainBlanks(b).trim())
  if (typeof a === 'string') return typeof b === 'number' && numberOfText(a) === b
  return typeof b === 'string' && numberOfText(b) === a
}

/**
 * Says of the first entry that reads like a key why lookups don't take it for that; null when there is
 * none, or they find the key itself.
 */
function nearMiss({ sheet, ...entries }: SheetRect, key: string | number): string | null {
  let near: string | null = null
  let isFound = false
  let left = MOST_ENTRIES
  sheet.eachValue(entries, (value, r, c) => {
    const isText = typeof value === 'string'
    isFound = isText && typeof key === 'string' ? isSameText(value, key) : value === key
    if (near === null && readsAs(key, value)) {
      const why = typeof value === typeof key ? 'has other blanks' : `is a ${isText ? 'text' : 'number'}`
      near = `${isText ? `"${value}"` : value} in ${addr(r, c)} ${why}`
    }
    return isFound || --left === 0
  })
  return isFound || left === 0 ? null : near
}

/** The entries among which a call looks for exactly one; null for all other nodes. */
function entriesOf(node: Node, cell: Cell): SheetRect | null {
  const lookup = node.t === 'fn' ? LOOKUPS.get(node.name) : undefined
  if (node.t !== 'fn' || !lookup) return null
  const how = node.args[lookup.how]
  const isExact = how ? (how.t === 'num' && how.v === 0) || (how.t === 'bool' && !how.v) : lookup.exact === null
  return isExact ? keysOf(node, cell) : null
}

/** An entry as its cell shows it: 10:30 and 1/5/2027 aren't known by their numbers. */
const entryAt = (sheet: Sheet, r: number, c: number, entry: string | number): string =>
  typeof entry === 'string' ? `"${entry}"` : formatValue(entry, sheet.getStyle(r, c).numFmt).text.trim()

const shown = (entry: string | number): string => (typeof entry === 'string' ? `"${entry}"` : String(entry))

/** A lookup that misses an entry because of a blank behind it, or because one is a text and the other a number. */
export const missedEntry: Check = (node, cell) => {
  const entries = entriesOf(node, cell)
  const sought = node.t === 'fn' ? node.args[0] : undefined
  const key = sought?.t === 'str' ? sought.v : sought && knownValue(sought, cell)
  if (!entries || key === '' || (typeof key !== 'string' && typeof key !== 'number')) return null
  const near = nearMiss(entries, key)
  if (near === null) return null
  return { kind: 'missedEntry', text: `${shown(key)} isn't found, because ${near}. Lookups need both to be the same.` }
}

/** Where a lookup finds the result for the first of its entries; null when it only looks for their places. */
function firstResult(node: Node, cell: Cell): (CellPos & { sheet: Sheet }) | null {
  if (node.t !== 'fn') return null
  const at = (list: Node | undefined, down: Node | undefined, across: Node | undefined) => {
    const area = areaOf(list, cell)
    const [r, c] = [down, across].map(part => Number((part && knownValue(part, cell)) || 1) - 1) as [number, number]
    return area && { sheet: area.sheet, r: area.r1 + r, c: area.c1 + c }
  }
  const [, list, place] = node.args
  if (node.name === 'VLOOKUP') return at(list, undefined, place)
  if (node.name === 'HLOOKUP') return at(list, place, undefined)
  if (node.name === 'XLOOKUP') return at(place, undefined, undefined)
  let found: ReturnType<typeof at> = null
  const isIndex = (other: Node): boolean => {
    if (other.t !== 'fn' || other.name !== 'INDEX' || !other.args.slice(1).includes(node)) return false
    const [from, down, across] = other.args
    found = at(from, down, across)
    return true
  }
  if (cell.f) someNode(cell.f, isIndex)
  return found
}

/** What a lookup looks for in all copies of its formula; undefined when each has its own. */
function onlyKey(key: Node | undefined, { sheet, r, c }: Cell): CellValue | undefined {
  const varies = (part: Node): boolean =>
    part.t === 'name' || part.t === 'sref' || (part.t === 'ref' && part.kind === 'cell')
  if (!key || someNode(key, varies)) return undefined
  try {
    const value = deref1(evaluate(key, new CellContext(sheet.wb, sheet, r, c)))
    return typeof value === 'string' || typeof value === 'number' ? value : undefined
  } catch {
    // Not calculated yet.
    return undefined
  }
}

const asEntry = (value: CellValue): CellValue => (typeof value === 'string' ? foldCase(value) : value)

/** A lookup in a list that has an entry twice with different results, such as two customers of one name. */
export const repeatedEntry: Check = (node, cell) => {
  const entries = entriesOf(node, cell)
  // Who says where to begin knows that there are several.
  if (!entries || node.t !== 'fn' || (node.name === 'XLOOKUP' ? node.args[5] : node.name === 'XMATCH' && node.args[3]))
    return null
  const first = isAsked(cell, node) ? null : firstResult(node, cell)
  if (!first) return null
  const { sheet, ...rect } = entries
  const resultOf = (r: number, c: number): CellValue =>
    first.sheet.getValue(first.r + r - rect.r1, first.c + c - rect.c1)
  const only = onlyKey(node.args[0], cell)
  const [sought] = node.args
  const own = asEntry((sought && knownValue(sought, cell)) ?? null)
  // Amounts that are calculated, such as balances, are no keys: they only matter where one of them is looked for.
  const isKey = (value: CellValue, r: number, c: number): boolean =>
    typeof value === 'string' || !sheet.getCell(r, c)?.f
  const seen = new Map<CellValue, CellPos>()
  let again: string | null = null
  let isOwn = false
  let left = MOST_ENTRIES
  sheet.eachValue(rect, (value, r, c) => {
    const entry = asEntry(value)
    const isSought = only === undefined || asEntry(only) === entry
    if (isSought && (typeof value === 'number' || (typeof value === 'string' && /[\p{L}\p{N}]/u.test(value)))) {
      const before = seen.get(entry)
      if (!before) seen.set(entry, { r, c })
      else if (
        (entry === own || (again === null && isKey(value, r, c))) &&
        asEntry(resultOf(before.r, before.c)) !== asEntry(resultOf(r, c))
      ) {
        again = entryAt(sheet, r, c, value)
        // The one that is looked for here tells more than any other.
        isOwn = entry === own
      }
    }
    return isOwn || --left === 0
  })
  if (again === null) return null
  const list = print(node.args[1]!)
  return {
    kind: `repeatedEntry ${placeOf(entries)}`,
    text: `${again} stands more than once in ${list}. Lookups take the first one.`,
  }
}
