// Values that records make of one another, and which stay their own: the day a week after another one, or the next
// number of an invoice. They don't change when records come between them, go, or are sorted. A balance does, which goes
// on from whatever stands above it, and so do numbers that count the places.
import { WHOLE_SHEET } from '../../core/rects.ts'
import { showsDays } from '../../format/index.ts'
import { isComparison, someNode } from '../../parser/index.ts'
import type { Node, Rect } from '../../types.ts'
import type { Formula } from '../../workbook/formula.ts'
import type { Sheet } from '../../workbook/sheet.ts'

const isBlankText = (node: Node): boolean => node.t === 'str' && node.v === ''

/** A formula without the question whether there is a record, as in =IF(B3="","",A2+1). */
function withoutQuestion(tree: Node): Node {
  if (tree.t !== 'fn' || tree.name !== 'IF') return tree
  const [asked, ...values] = tree.args
  const isQuestion = asked && isComparison(asked) && (isBlankText(asked.a) || isBlankText(asked.b))
  return isQuestion ? { ...tree, args: values } : tree
}

/** What a formula reads of the records. */
export interface Reading {
  /** The first record that has it: many cells share a formula, which is written as a row reads it that may be none. */
  r: number
  /** Cells in other rows, which are others in each record. */
  others: boolean
  /** Cells beside it. */
  own: boolean
}

/** Whether a part of a formula in some row reads other rows by OFFSET, as balances do that outlive deleted records. */
function isOffset(node: Node, r: number): boolean {
  const [from, rows] = node.t === 'fn' && node.name === 'OFFSET' ? node.args : []
  if (from?.t !== 'ref' || from.sheet !== undefined || from.ar1 || from.r1 !== r) return false
  const distance = rows?.t === 'neg' ? rows.a : rows
  return distance?.t === 'num' && distance.v !== 0
}

function readingOf({ tree, r, c }: Formula, first: number): Reading {
  const reading = { r: first, others: false, own: false }
  someNode(withoutQuestion(tree), node => {
    if (isOffset(node, r)) reading.others = true
    if (node.t !== 'ref' || node.deleted || node.sheet !== undefined || node.kind === 'cols') return false
    const isOther = (!node.ar1 && node.r1 !== r) || (!node.ar2 && node.r2 !== r)
    if (isOther) reading.others = true
    else if (!node.ar1 && !node.ar2 && node.c1 !== c) reading.own = true
    return false
  })
  return reading
}

/** A formula as it stands in a cell. */
type Reader = Pick<Formula, 'tree' | 'r' | 'c'>
type Rows = Pick<Rect, 'r1' | 'r2'>

/** Whether a formula makes its value of another one in its column, and of nothing else among the records. */
export function isLink({ tree, r, c }: Reader, { r1, r2 }: Rows): boolean {
  const isElse = (node: Node): boolean => {
    if (node.t === 'sref' || isOffset(node, r)) return true
    if (node.t !== 'ref' || node.deleted || node.sheet !== undefined || node.kind === 'cols') return false
    if ((node.ar1 && node.ar2) || node.r2 < r1 || node.r1 > r2) return false
    return node.kind !== 'cell' || node.c1 !== c || node.r1 === r
  }
  return !someNode(withoutQuestion(tree), isElse)
}

/** A cell that is read, also with N around it, which takes the text of the headings as 0. */
const isReference = (node: Node): boolean =>
  node.t === 'ref' || (node.t === 'fn' && node.name === 'N' && node.args[0]?.t === 'ref')
const isOne = (node: Node): boolean => node.t === 'num' && node.v === 1

/** What a part of a formula adds up: two values in =A2+1 and =SUM(A2,1). */
function summandsOf(node: Node): readonly Node[] {
  if (node.t === 'bin' && node.op === '+') return [node.a, node.b]
  return node.t === 'fn' && node.name === 'SUM' && node.args.length === 2 ? node.args : []
}

/** Whether a formula counts on from another record. */
const countsOn = ({ tree }: Reader): boolean =>
  someNode(tree, node => {
    const summands = summandsOf(node)
    return summands.some(isOne) && summands.some(isReference)
  })

/** Whether the numbers of a column can be those of the places. */
const countsFromOne = (sheet: Sheet, c: number, { r1 }: Rows): boolean => Number(sheet.getValue(r1, c)) <= 1

/** Whether a formula numbers the places of a list, whichever records stand there. */
export const isPlace = (sheet: Sheet, formula: Reader, records: Rows): boolean =>
  isLink(formula, records) && countsOn(formula) && countsFromOne(sheet, formula.c, records)

/**
 * Whether a formula that reads another record makes a value of its own one, which stays what it is whatever becomes of
 * the other: a date, or the number of an invoice.
 */
export const isOwnValue = (sheet: Sheet, formula: Reader, records: Rows): boolean =>
  isLink(formula, records) && !isPlace(sheet, formula, records)

/**
 * Whether a formula makes the day of its own record from that of another one, as each Sunday is a week after the one
 * before. Other records that come between them don't change it.
 */
export const isOwnDay = (sheet: Sheet, formula: Reader): boolean =>
  showsDays(sheet.getStyle(formula.r, formula.c).numFmt) && isLink(formula, WHOLE_SHEET)

/** The same of a number that is one more than another one, as those of invoices are. */
export const isOwnNumber = (sheet: Sheet, formula: Reader, records: Rows): boolean =>
  countsOn(formula) && isOwnValue(sheet, formula, records)

/** The formulas of a column that read other records, and what they read. */
export type Readers = ReadonlyMap<Formula, Reading>

export function readersIn(sheet: Sheet, c: number, { r1, r2 }: Rows): Readers {
  const known = new Map<Formula, Reading>()
  sheet.cells.eachDown(c, r1, r2, ({ r, formula }) => {
    if (formula && !known.has(formula)) known.set(formula, readingOf(formula, r))
  })
  for (const [formula, { others }] of known) if (!others) known.delete(formula)
  return known
}

/** Whether the numbers of a column rise from 1 on, most of them by formulas, as those of the places do. */
function numbersPlaces(sheet: Sheet, c: number, { r1, r2 }: Rows): boolean {
  let rises = countsFromOne(sheet, c, { r1, r2 })
  let last = 0
  let count = 0
  sheet.eachValue({ r1, c1: c, r2: rises ? r2 : r1, c2: c }, (value, r) => {
    if (typeof value !== 'number') return false
    rises &&= value >= last
    last = value
    if (sheet.getCell(r, c)?.isFormula) count++
    return !rises
  })
  return rises && count * 2 >= r2 - r1
}

/**
 * Whether the formulas of a column that read other records make values which belong to their own ones, as dates do that
 * are a week after another one. Numbers that count from 1 belong to the places, unless the list is sorted by them: from
 * then on they go with their records.
 */
export function areOwnValues(sheet: Sheet, c: number, records: Rows, readers: Readers, isKey: boolean): boolean {
  const formulas = [...readers].map(([formula, { r }]) => ({ tree: formula.treeAt(r), r, c }))
  if (formulas.length === 0 || !formulas.every(formula => isLink(formula, records))) return false
  return isKey || !formulas.every(countsOn) || !numbersPlaces(sheet, c, records)
}
