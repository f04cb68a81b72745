// Formulas that calculate, but another thing than they seem to say: 10<A1<20, A1>"50", 1/5/2027 for a day, 100+19%.
import {
  addr,
  isSameText,
  numberOfText,
  numToText,
  parseDate,
  parseTime,
  SECONDS_A_DAY,
  serialToDate,
} from '../../../engine/core/index.ts'
import { CellContext, deref1, evaluate } from '../../../engine/evaluate/index.ts'
import { formatValue, kindOfFormat, showsDays } from '../../../engine/format/index.ts'
import { type BinaryNode, isComparison, print, someNode } from '../../../engine/parser/index.ts'
import type { CellValue, Node, SheetRect } from '../../../engine/types.ts'
import type { Cell } from '../../../engine/workbook/cell.ts'
import { resultFormat } from '../../../engine/workbook/result-format.ts'
import type { CellPos } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { areaOf, asTextHint, isNumberAsText, placeOf } from './result-hints.ts'
import type { TypingHint } from './typed-text.ts'

type Check = (node: Node, cell: Cell) => TypingHint | null

/** Functions that only ask what kind of result there is. */
const ASKING: ReadonlySet<string> = new Set([
  'ISNUMBER',
  'ISNA',
  'ISERROR',
  'ISERR',
  'ISTEXT',
  'NOT',
  'AND',
  'OR',
  'COUNT',
])

/** Whether a formula only asks for a part: IF(COUNT(A1:B1),…), ISNUMBER(MATCH(…)). */
const isAsked = ({ f }: Cell, part: Node): boolean =>
  f !== null &&
  someNode(f, node => {
    if (node.t !== 'fn') return isComparison(node) && (node.a === part || node.b === part)
    return node.name === 'IF' ? node.args[0] === part : ASKING.has(node.name) && node.args.includes(part)
  })

/** Entries that are looked at. */
const MOST_ENTRIES = 5000

/** The value of a part that is a number or a single cell; undefined for all that has to be calculated. */
function knownValue(node: Node, cell: Cell): CellValue | undefined {
  if (node.t === 'num') return node.v
  const area = areaOf(node, cell)
  return area && area.r1 === area.r2 && area.c1 === area.c2 ? area.sheet.getValue(area.r1, area.c1) : undefined
}

const dateCall = (y: number, m: number, d: number): string => `DATE(${y},${m},${d})`

/** A time of day as a formula writes it; null for other texts. */
function timeCall(text: string): string | null {
  const time = parseTime(text)
  const seconds = Math.round((time?.v ?? 1) * SECONDS_A_DAY)
  if (seconds >= SECONDS_A_DAY) return null
  return `TIME(${Math.floor(seconds / 3600)},${Math.floor(seconds / 60) % 60},${seconds % 60})`
}

/** 10<A1<20 */
const chained: Check = node => {
  if (!isComparison(node) || !isComparison(node.a) || node.b.t === 'bool') return null
  const text = `${print(node)} compares TRUE or FALSE with ${print(node.b)}. For two conditions, write AND, such as AND(A1>10,A1<20).`
  return { kind: 'chained', text }
}

/** How to compare the day in a cell with a year; null for all other texts and cells. */
function yearCompared(node: BinaryNode, year: Node, day: Node, cell: Cell): string | null {
  const area = areaOf(day, cell)
  if (year.t !== 'str' || !/^(?:19|20)\d\d$/.test(year.v) || !area) return null
  if (!showsDays(area.sheet.getStyle(area.r1, area.c1).numFmt)) return null
  const yearOf: Node = { t: 'fn', name: 'YEAR', args: [day] }
  const number: Node = { t: 'num', v: Number(year.v) }
  return print(node.a === year ? { ...node, a: number, b: yearOf } : { ...node, a: yearOf, b: number })
}

/** A1>"50", or A1>50 where the cell holds the text 50. */
const comparedText: Check = (node, cell) => {
  if (!isComparison(node)) return null
  for (const [one, other] of [
    [node.a, node.b],
    [node.b, node.a],
  ] as const) {
    if (typeof knownValue(other, cell) !== 'number') continue
    const value = one.t === 'str' ? one.v : knownValue(one, cell)
    if (value === undefined || !isNumberAsText(value)) continue
    if (one.t !== 'str') {
      const area = areaOf(one, cell)
      const formula = area?.sheet.getCell(area.r1, area.c1)?.f
      return asTextHint(`"${value}" in ${print(one)}`, 'is more than any number', formula)
    }
    const day = parseDate(value)
    const { y, m, d } = serialToDate(day?.v ?? 1)
    const meant = day
      ? dateCall(y, m, d)
      : (timeCall(value) ?? yearCompared(node, one, other, cell) ?? numToText(numberOfText(value)!))
    const text = `"${value}" in quotes is a text, which is more than any number or date. Write ${meant}.`
    return { kind: 'quotedNumber', text }
  }
  return null
}

/** 1/5/2027, which divides. */
const dividedDate: Check = node => {
  if (node.t !== 'bin' || node.op !== '/' || node.a.t !== 'bin' || node.a.op !== '/') return null
  const [first, second, year] = [node.a.a, node.a.b, node.b].map(part => (part.t === 'num' ? part.v : 0)) as [
    number,
    number,
    number,
  ]
  const day =
    year >= 1900 && year < 2200
      ? (parseDate(`${first}/${second}/${year}`) ?? parseDate(`${second}/${first}/${year}`))
      : null
  if (!day) return null
  const { y, m, d } = serialToDate(day.v)
  return {
    kind: 'dividedDate',
    text: `${print(node)} divides these numbers. For the date, write ${dateCall(y, m, d)}.`,
  }
}

/** Numbers up to this may be factors themselves, such as 1.05 or 2, unless they are prices. */
const MOST_FACTOR = 2

/** 100+19%, which is 100.19. */
const addedShare: Check = (node, cell) => {
  if (node.t !== 'bin' || (node.op !== '+' && node.op !== '-')) return null
  const kindOf = (part: Node) => kindOfFormat(resultFormat(cell.sheet, part, cell))
  const isShare = (part: Node): boolean => part.t === 'pct' || kindOf(part) === 'share'
  const whole = knownValue(node.a, cell)
  if (typeof whole !== 'number' || !isShare(node.b) || isShare(node.a)) return null
  if (whole <= (kindOf(node.a) === 'money' ? 0 : MOST_FACTOR)) return null
  const [a, b] = [print(node.a), print(node.b)]
  const text = `${a}${node.op}${b} ${node.op === '+' ? 'adds' : 'takes off'} less than 1. For that share of ${a}, write ${a}*(1${node.op}${b}).`
  return { kind: 'addedShare', text }
}

/** COUNT of names, which is 0. */
const countedNames: Check = (node, cell) => {
  if (node.t !== 'fn' || node.name !== 'COUNT' || node.args.length !== 1 || isAsked(cell, node)) return null
  // Who calls both knows what they count, as in COUNTA(A1:A9)-COUNT(A1:A9).
  const isBoth = cell.f !== null && someNode(cell.f, other => other.t === 'fn' && other.name === 'COUNTA')
  const area = isBoth ? null : areaOf(node.args[0], cell)
  if (!area) return null
  let hasNumber = false
  let hasText = false
  let left = MOST_ENTRIES
  area.sheet.eachValue(area, (value, r) => {
    // The first one may be the heading of numbers to come.
    hasText ||= typeof value === 'string' && value !== '' && (r > area.r1 || area.r1 === area.r2)
    hasNumber = typeof value === 'number'
    return hasNumber || --left === 0
  })
  if (hasNumber || !hasText || left === 0) return null
  const text = `COUNT only counts numbers. To count these entries, write ${print({ ...node, name: 'COUNTA' })}.`
  return { kind: 'countedNames', text }
}

/** Functions that look for an entry: the position of the argument that says how, and whether they need it to be exact. */
const LOOKUPS: ReadonlyMap<string, readonly [position: number, isExact: boolean]> = new Map([
  ['VLOOKUP', [3, false]],
  ['HLOOKUP', [3, false]],
  ['MATCH', [2, false]],
  ['XLOOKUP', [4, true]],
  ['XMATCH', [2, true]],
])

/** Whether two values read the same, though lookups tell them apart: by their blanks, or as a text and a number. */
function readsAs(a: string | number, b: CellValue): b is string | number {
  if (typeof a === 'string' && typeof b === 'string') return isSameText(a.trim(), b.trim())
  if (typeof a === 'string') return typeof b === 'number' && numberOfText(a) === b
  return typeof b === 'string' && numberOfText(b) === a
}

/**
 * Says of the first entry that reads like a key why lookups don't take it for that; null when there is none, or they find
 * the key itself.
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
  const [position, isExact] = (node.t === 'fn' && LOOKUPS.get(node.name)) || [0, false]
  if (node.t !== 'fn' || position === 0) return null
  const how = node.args[position]
  const needsExact = how ? (how.t === 'num' && how.v === 0) || (how.t === 'bool' && !how.v) : isExact
  const area = needsExact ? areaOf(node.args[1], cell) : null
  if (!area) return null
  const { c1, r1 } = area
  return { ...area, ...(node.name === 'VLOOKUP' && { c2: c1 }), ...(node.name === 'HLOOKUP' && { r2: r1 }) }
}

/** An entry as its cell shows it: 10:30 and 1/5/2027 aren't known by their numbers. */
const entryAt = (sheet: Sheet, r: number, c: number, entry: string | number): string =>
  typeof entry === 'string' ? `"${entry}"` : formatValue(entry, sheet.getStyle(r, c).numFmt).text.trim()

const shown = (entry: string | number): string => (typeof entry === 'string' ? `"${entry}"` : String(entry))

/** A lookup that misses an entry because of a blank behind it, or because one is a text and the other a number. */
const missedEntry: Check = (node, cell) => {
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

const asEntry = (value: CellValue): CellValue => (typeof value === 'string' ? value.toLowerCase() : value)

/** A lookup in a list that has an entry twice with different results, such as two customers of one name. */
const repeatedEntry: Check = (node, cell) => {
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
      else if ((again === null || entry === own) && asEntry(resultOf(before.r, before.c)) !== asEntry(resultOf(r, c))) {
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

const CHECKS: readonly Check[] = [
  chained,
  comparedText,
  dividedDate,
  addedShare,
  countedNames,
  missedEntry,
  repeatedEntry,
]

/** Says what the first part of a formula does that seems to say another thing; null when none does. */
export function mistakenPart(cell: Cell): TypingHint | null {
  let hint: TypingHint | null = null
  const look = (node: Node): boolean => {
    for (const check of CHECKS) if ((hint = check(node, cell))) return true
    return false
  }
  if (cell.f) someNode(cell.f, look)
  return hint
}
