// Values that records make of one another, and which stay their own: the day a week after another one, or the next number
// of an invoice. They don't change when records come between them, go, or are sorted. A balance does, which goes on from
// whatever stands above it, and so do numbers that count the places.
import { WHOLE_SHEET } from '../../core/rects.ts'
import { isDateFormat, isTimeFormat } from '../../format/index.ts'
import { isComparison, someNode } from '../../parser/index.ts'
import type { Node, Rect } from '../../types.ts'
import type { Formula } from '../../workbook/formula.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { formulaColumns } from './totals.ts'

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

/** What a formula of a column reads of the records around it, and of its own one. */
export function readingOf({ tree, r, c }: Formula): Reading {
  const reading = { others: false, own: false }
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
function isLink({ tree, r, c }: Reader, { r1, r2 }: Rows): boolean {
  const isElse = (node: Node): boolean => {
    if (node.t === 'sref' || isOffset(node, r)) return true
    if (node.t !== 'ref' || node.deleted || node.sheet !== undefined || node.kind === 'cols') return false
    if ((node.ar1 && node.ar2) || node.r2 < r1 || node.r1 > r2) return false
    return node.kind !== 'cell' || node.c1 !== c || node.r1 === r
  }
  return !someNode(withoutQuestion(tree), isElse)
}

const isReference = (node: Node): boolean => node.t === 'ref'
const isOne = (node: Node): boolean => node.t === 'num' && node.v === 1

/** Whether a formula counts on from another record. */
const countsOn = ({ tree }: Reader): boolean =>
  someNode(
    tree,
    node => node.t === 'bin' && node.op === '+' && [node.a, node.b].some(isOne) && [node.a, node.b].some(isReference),
  )

/** Whether the numbers of a column can be those of the places. */
const countsFromOne = (sheet: Sheet, c: number, { r1 }: Rows): boolean => Number(sheet.getValue(r1, c)) <= 1

/**
 * Whether a formula that reads another record makes a value of its own one, which stays what it is whatever becomes of
 * the other: a date, or the number of an invoice.
 */
export const isOwnValue = (sheet: Sheet, formula: Reader, records: Rows): boolean =>
  isLink(formula, records) && !(countsOn(formula) && countsFromOne(sheet, formula.c, records))

/**
 * Whether a formula makes the day of its own record from that of another one, as each Sunday is a week after the one
 * before. Other records that come between them don't change it.
 */
export function isOwnDay(sheet: Sheet, formula: Reader): boolean {
  const code = sheet.getStyle(formula.r, formula.c).numFmt
  return isDateFormat(code) && !isTimeFormat(code) && isLink(formula, WHOLE_SHEET)
}

/** The same of a number that is one more than another one, as those of invoices are. */
export const isOwnNumber = (sheet: Sheet, formula: Reader, records: Rows): boolean =>
  countsOn(formula) && isOwnValue(sheet, formula, records)

/**
 * Whether the formulas of a column that read other records make values which belong to their own ones, as dates do that
 * are a week after another one. Numbers that count from 1 belong to the places, unless the list is sorted by them.
 */
export function isLinked(sheet: Sheet, c: number, records: Rect, isKey: boolean): boolean {
  const { r1, r2 } = records
  const known = new Map<Formula, boolean>()
  let isCount = !isKey && countsFromOne(sheet, c, records)
  sheet.cells.eachDown(c, r1, r2, ({ formula }) => {
    if (!formula || known.has(formula) || !readingOf(formula).others) return
    known.set(formula, isLink(formula, records))
    isCount &&= countsOn(formula)
  })
  return known.size > 0 && !isCount && [...known.values()].every(Boolean)
}

/** Whether a list has dates or numbers that several records make of those of others. */
export const hasSeries = (sheet: Sheet, records: Rect): boolean =>
  formulaColumns(sheet, records).some(c => {
    let count = 0
    sheet.cells.eachDown(c, records.r1, records.r2, ({ isFormula }) => {
      if (isFormula) count++
    })
    return count > 1 && isLinked(sheet, c, records, false)
  })
