// The number format of a formula's result, told from the formula and from the formats of the cells that it takes its
// values from: =A1+14 of a date is a date, the sum of prices is money, the sum of hours goes on past 24.
import { isErr } from '../core/index.ts'
import { countsHours, showsTimes, withHours } from '../format/index.ts'
import { someNode } from '../parser/index.ts'
import { resolveSref } from '../tables/index.ts'
import type { Node } from '../types.ts'
import type { Cell } from './cell.ts'
import { atColumn, type Formats, GENERAL, withoutPlain } from './formats-of-cells.ts'
import type { Formula } from './formula.ts'
import { formatsOf } from './formula-formats.ts'
import type { CellPos } from './selection.ts'
import type { Sheet } from './sheet.ts'

/** The array whose columns a formula's result has as rows: that of TRANSPOSE. Null for other formulas. */
const turnedArray = (formula: Node): Node | null =>
  (formula.t === 'fn' && formula.name === 'TRANSPOSE' && formula.args[0]) || null

/**
 * The number format that a formula's result asks for in a cell; null when General shows it well. For a formula that
 * was just typed: look-ups tell which cell they find.
 */
export function resultFormat(sheet: Sheet, formula: Node | null | undefined, { r, c }: CellPos): string | null {
  if (!formula) return null
  const place = { sheet, r, c, names: new Map(), depth: 0, looksUp: true }
  return withoutPlain(formatsOf(turnedArray(formula) ?? formula, place)[0]!)
}

/**
 * The same for a formula that stands in no cell and reads values by names; `formats` has the format of
 * each, by its name in small letters.
 */
export const formatWithNames = (sheet: Sheet, formula: Node, formats: ReadonlyMap<string, string>): string | null => {
  const names = new Map([...formats].map(([name, format]) => [name, [format]]))
  return withoutPlain(formatsOf(formula, { sheet, r: 0, c: 0, names, depth: 0, looksUp: false })[0]!)
}

/**
 * The number format of a cell that has one already and gets a new formula: the same, but it goes on past 24 hours where
 * the result does.
 */
export function formatKept(sheet: Sheet, formula: Node, numFmt: string, at: CellPos): string {
  if (!showsTimes(numFmt)) return numFmt
  const goesPastDay = (node: Node): boolean => countsHours(resultFormat(sheet, node, at))
  // Eight hours after 22:00 it may as well be six in the morning.
  const mayTellTime = (node: Node): boolean =>
    node.t === 'bin' && node.op === '+' && !(goesPastDay(node.a) && goesPastDay(node.b))
  return someNode(formula, mayTellTime) ? numFmt : withHours(numFmt, resultFormat(sheet, formula, at))
}

/**
 * Gives the cell of a new formula the number format that its result asks for, unless it has one. The format that came
 * with the formula before goes with that.
 */
export function adoptFormat(sheet: Sheet, r: number, c: number, before: Node | null = null): void {
  const formula = sheet.getCell(r, c)?.f
  // Columns of a table that is yet to take the cell in are unknown: without them today less a day would be a day.
  const isUnknown = (node: Node): boolean => node.t === 'sref' && isErr(resolveSref(sheet.wb, node, sheet, r, c))
  if (!formula || someNode(formula, isUnknown)) return
  const { numFmt = 'General' } = sheet.getStyle(r, c)
  const isOpen = numFmt === 'General' || numFmt === resultFormat(sheet, before, { r, c })
  const format = isOpen ? resultFormat(sheet, formula, { r, c }) : formatKept(sheet, formula, numFmt, { r, c })
  if (numFmt !== (format ?? 'General')) sheet.wb.setStyle(sheet, r, c, { numFmt: format })
}

/** Takes back the number format that a cell got for a formula which is gone. */
export function dropFormat(sheet: Sheet, r: number, c: number, before: Node): void {
  const { numFmt } = sheet.getStyle(r, c)
  if (numFmt && numFmt === resultFormat(sheet, before, { r, c })) sheet.wb.setStyle(sheet, r, c, { numFmt: null })
}

/** The groups that PIVOTBY names above its columns, one row for each field of theirs. Null for other formulas. */
const groupsAcross = (formula: Node): Node | null =>
  (formula.t === 'fn' && formula.name === 'PIVOTBY' && formula.args[1]) || null

/** Formats of the columns that a formula fills, or the rows, as long as no cell of its sheet gets another format. */
interface Filled {
  stamp: number
  r: number
  formats: Formats
  byRows: boolean
  /** Those of its first rows, where these name the columns. */
  above: Formats
}
const known = new WeakMap<Formula, Filled>()

/**
 * The number format of a cell that a formula's array covers, as far as the formula says it; null for General. The
 * format of the formula's own cell is that of its column, or of its row in a list that is turned on its side.
 */
export function spilledFormat({ sheet, r, c, formula }: Cell, row: number, column: number): string | null {
  if (!formula) return null
  let found = known.get(formula)
  if (found?.stamp !== sheet.formatStamp || found.r !== r) {
    const tree = formula.treeAt(r)
    const turned = turnedArray(tree)
    // While it is being read, its own cells have no format.
    found = { stamp: sheet.formatStamp, r, formats: GENERAL, byRows: turned !== null, above: [] }
    known.set(formula, found)
    const place = { sheet, r, c, names: new Map(), depth: 0, looksUp: false }
    const groups = groupsAcross(tree)
    found.formats = formatsOf(turned ?? tree, place)
    if (groups) found.above = formatsOf(groups, place)
  }
  if (row - r < found.above.length) return withoutPlain(found.above[row - r]!)
  const at = found.byRows ? row - r : column - c
  return (at === 0 && sheet.getStyle(r, c).numFmt) || withoutPlain(atColumn(found.formats, at))
}
