// Formulas that calculate, but another thing than they seem to say: 10<A1<20, A1>"50", 1/5/2027 for a day, 100+19%, a
// list that moved along with a copy. And those without a result, because one of their words isn't defined.
import {
  addr,
  isYear,
  numberOfText,
  numToText,
  parseDate,
  parseTime,
  SECONDS_A_DAY,
  serialToDate,
} from '../../core/index.ts'
import { isTotalRow, repeats } from '../../edit/lists/totals.ts'
import { FUNCS } from '../../evaluate/registry.ts'
import { kindOfFormat, showsDays } from '../../format/index.ts'
import { type BinaryNode, isComparison, print, someNode } from '../../parser/index.ts'
import type { Node, RefNode } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { resultFormat } from '../../workbook/result-format.ts'
import { areaOf, type Check, isAsked, knownValue, MOST_ENTRIES } from './formula-parts.ts'
import { missedEntry, repeatedEntry } from './lookups.ts'
import type { TypingHint } from './typed.ts'
import { asTextHint, isNumberAsText } from './uncounted.ts'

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
  if (year.t !== 'str' || !isYear(Number(year.v)) || !area) return null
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
  const day = isYear(year) ? (parseDate(`${first}/${second}/${year}`) ?? parseDate(`${second}/${first}/${year}`)) : null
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

// ---- lists that move along ----

/** Columns of a list that are looked at. */
const MOST_COLUMNS = 64

/** The number of cells right above one that have its formula. */
function copiesAbove({ sheet, r, c }: Cell): number {
  let count = 0
  for (let cell = sheet.getCell(r, c); cell && repeats(cell, -1); cell = sheet.getCell(r - count, c)) count++
  return count
}

/**
 * Says that a formula that was filled down to a cell has taken a whole list along, so that the copies miss its
 * first rows; null for all others.
 */
export function movedList(cell: Cell): TypingHint | null {
  const { f } = cell
  const moves = (node: Node): node is RefNode =>
    node.t === 'ref' && node.kind === 'range' && !node.ar1 && !node.ar2 && node.r1 !== node.r2
  // Few formulas have such a range, and there may be very many copies.
  const count = f && someNode(f, moves) ? copiesAbove(cell) : 0
  // The sum or the present value of a list from each row on is that of what is yet to come.
  if (!f || count === 0 || (f.t === 'fn' && (f.name === 'SUM' || f.name === 'NPV'))) return null
  const lists = new Map<string, string>()
  someNode(f, node => {
    if (!moves(node)) return false
    const area = areaOf(node, cell)
    const [r1, r2] = area ? [area.r1 - count, area.r2 - count] : [0, 0]
    if (!area || r1 < 0) return false
    const { sheet, c1, c2 } = area
    // What begins further down in the list looks back over its last rows, such as a moving average.
    const start = cell.r - count
    if (sheet === cell.sheet && start > r1 && start <= r2) return false
    const valuesIn = (r: number) =>
      Array.from({ length: Math.min(c2 - c1 + 1, MOST_COLUMNS) }, (_, i) => sheet.getValue(r, c1 + i))
    const isFirst = r1 === 0 || !valuesIn(r1 - 1).some(value => typeof value === 'number')
    const endsAt = (r: number): boolean => valuesIn(r).every(value => value === null) || isTotalRow(sheet, r, area)
    if (!isFirst || !endsAt(r2 + 1) || endsAt(r2)) return false
    const written = (isFixed: boolean): string =>
      [addr(r1, c1, isFixed, isFixed), addr(r2, c2, isFixed, isFixed)].join(':')
    lists.set(written(false), written(true))
    return false
  })
  if (lists.size === 0) return null
  // Of several lists, such as those of SUMIF, all have to stay.
  const [moving, kept] = [lists.keys(), lists.values()].map(names =>
    new Intl.ListFormat('en').format([...names].sort()),
  )
  const [move, their, them] = lists.size === 1 ? ['moves', 'its', 'it'] : ['move', 'their', 'them']
  const text = `${moving} ${move} down with each copy of this formula, so that the copies miss ${their} first rows. To keep ${them}, write ${kept}.`
  return { kind: `movedList ${kept}`, text }
}

// ---- unknown words ----

/** They name things that only their formula knows. */
const NAMING: ReadonlySet<string> = new Set(['LET', 'LAMBDA'])

const isCall = (node: Node, names: { has(name: string): boolean }): boolean => node.t === 'fn' && names.has(node.name)

/** Names the function or name that a formula has no result for; null when there is none. */
export function unknownWord({ f, sheet }: Cell): TypingHint | null {
  if (!f || someNode(f, node => isCall(node, NAMING))) return null
  const { wb } = sheet
  let hint: TypingHint | null = null
  someNode(f, node => {
    if (node.t === 'fn' && !FUNCS.has(node.name) && !wb.getName(node.name, sheet)) {
      const text = `There is no function ${node.name}. The fx button beside the formula bar finds the right one.`
      hint = { kind: `function ${node.name}`, text }
    } else if (node.t === 'name' && node.sheet === undefined && !wb.getName(node.name, sheet)) {
      const text = `This workbook has no name "${node.name}". If you mean the word itself, put it in quotes: "${node.name}".`
      hint = { kind: `name ${node.name}`, text }
    }
    return hint !== null
  })
  return hint
}

/** Functions of what meets a condition. */
const CONDITIONAL = /^(SUM|AVERAGE|COUNT|MAX|MIN)IFS?$/

/** The same for a word without quotes that is a condition: no cell meets it, and the result is 0 without an error. */
export function unknownCondition(cell: Cell): TypingHint | null {
  const isMeant = (node: Node): boolean =>
    node.t === 'fn' && CONDITIONAL.test(node.name) && node.args.some(({ t }) => t === 'name')
  return cell.f && someNode(cell.f, isMeant) ? unknownWord(cell) : null
}
