// Rates that stand right beside a list, such as a price per hour or a table of fees by length, with no blank column
// between. The formulas of all records read them with "$", or by a name: they would read another cell if a rate went
// along with the record that happens to stand next to it.
import { numbersFrom } from '../../core/index.ts'
import { sameRect } from '../../core/rects.ts'
import { someNode } from '../../parser/index.ts'
import type { Node, Rect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import type { Formula } from '../../workbook/formula.ts'
import { cellsMeant, readsOwn } from '../../workbook/formula-references.ts'
import type { Sheet } from '../../workbook/sheet.ts'

/** Rates that people keep beside a list at most: a column with more entries belongs to the records. */
const MOST_RATES = 100
/**
 * Functions that look something up in a table, or go through its steps. Most can find the step that a value reaches:
 * `mode` is the argument that says so, and `isUsual` whether they do it without that one.
 */
const LOOKUPS: ReadonlyMap<string, { mode: number; isUsual: boolean } | null> = new Map([
  ['VLOOKUP', { mode: 3, isUsual: true }],
  ['LOOKUP', { mode: Infinity, isUsual: true }],
  ['XLOOKUP', { mode: 4, isUsual: false }],
  ['MATCH', { mode: 2, isUsual: true }],
  ['XMATCH', { mode: 2, isUsual: false }],
  ['INDEX', null],
  ['SUMPRODUCT', null],
])

/** Whether a part of a formula finds the step of a table that a value reaches: the steps have to stay in order. */
function findsStep(node: Node): boolean {
  const lookup = node.t === 'fn' && LOOKUPS.get(node.name)
  if (!lookup) return false
  const mode = node.args[lookup.mode]
  if (!mode) return lookup.isUsual
  return mode.t !== 'empty' && !((mode.t === 'num' || mode.t === 'bool') && !mode.v)
}

/** The cells of a column among some records that hold something; null when they are more than anyone's rates. */
function fewCells(sheet: Sheet, c: number, { r1, r2 }: Rect): Cell[] | null {
  const found: (Cell | undefined)[] = []
  sheet.eachValue({ r1, c1: c, r2, c2: c }, (_, r) => found.push(sheet.getCell(r, c)) > MOST_RATES)
  const cells = found.filter(cell => cell !== undefined)
  // What spills down from one formula has no cells of its own.
  return cells.length === found.length && found.length <= MOST_RATES ? cells : null
}

/** What the formulas of some records read, the same for all of them, that ends with the column on their right. */
interface Fixed {
  /** The rows of single cells there, read from other rows. */
  readonly rows: Set<number>
  /** Where they look something up, beside the first records only. */
  readonly tables: Table[]
}

interface Table extends Rect {
  /** What is looked up there is the step that a value reaches. */
  hasSteps: boolean
}

/**
 * What the formulas of some records read in the last column, the same for all of them. Null where they read it in their
 * own rows: it belongs to the records, though some lack it.
 */
function fixedIn(sheet: Sheet, records: Rect): Fixed | null {
  const { r1, c1, r2, c2 } = records
  const fixed: Fixed = { rows: new Set(), tables: [] }
  const known = new Map<Formula, readonly number[]>()
  let isOfRecords = false
  const read = (node: Node): Rect | null => {
    const ref = node.t === 'name' ? sheet.wb.getName(node.name, sheet)?.ast : node
    if (ref?.t !== 'ref' || !((ref.ar1 && ref.ar2) || ref.kind === 'cols')) return null
    const area = cellsMeant(ref, sheet)
    return area?.sheet === sheet && area.c2 === c2 ? area : null
  }
  const rowsRead = ({ tree, c }: Formula): number[] => {
    const rows: number[] = []
    const hasSteps = someNode(tree, findsStep)
    const lookUp = (node: Node): boolean => {
      const table = read(node)
      const isNew = table && !fixed.tables.some(other => sameRect(other, table) && other.hasSteps === hasSteps)
      if (isNew && table.c1 > c && table.r1 < table.r2) fixed.tables.push({ ...table, hasSteps })
      return false
    }
    someNode(tree, node => {
      const area = read(node)
      if (area && area.c1 === c2 && area.r1 === area.r2) rows.push(area.r1)
      if (node.t === 'fn' && LOOKUPS.has(node.name)) someNode(node, lookUp)
      return false
    })
    return rows
  }
  for (const column of numbersFrom(c1, c2 - 1)) {
    sheet.cells.eachDown(column, r1, r2, ({ formula, r }) => {
      if (!formula || isOfRecords) return
      const rows = known.get(formula) ?? rowsRead(formula)
      if (!known.has(formula)) isOfRecords = readsOwn(formula, c2)
      known.set(formula, rows)
      for (const row of rows) if (row !== r) fixed.rows.add(row)
    })
  }
  if (isOfRecords) return null
  const isOwn = ({ c1: first }: Rect): boolean =>
    [...known.keys()].some(formula => numbersFrom(first, c2).some(c => readsOwn(formula, c)))
  return {
    rows: fixed.rows,
    tables: fixed.tables.filter(table => isBesideFirst(sheet, table, records) && !isOwn(table)),
  }
}

/**
 * Whether a table that is looked up stands beside the first records only, and nothing below it. One with steps may be as
 * long as the list, and its formulas may read blank rows below it.
 */
function isBesideFirst(sheet: Sheet, { hasSteps, r1, c1, r2, c2 }: Table, records: Rect): boolean {
  const last = hasSteps ? Math.min(r2, fewCells(sheet, c2, records)?.at(-1)?.r ?? -1) : r2
  if (c1 <= records.c1 || (last >= records.r2 && !hasSteps)) return false
  const rows = numbersFrom(Math.max(r1, records.r1), last)
  return numbersFrom(c1, c2).every(c => {
    const cells = fewCells(sheet, c, records)
    return cells?.length === rows.length && cells.every(({ r }, i) => r === rows[i])
  })
}

/**
 * Whether the cells of a column are rates that formulas read in some rows, with what people write next to them: the name
 * above a rate, or since when it holds below it.
 */
function areLabelled(cells: readonly Cell[], rows: ReadonlySet<number>): boolean {
  const isRate = ({ r, value }: Cell): boolean => rows.has(r) && typeof value === 'number'
  const rates = new Set(cells.filter(isRate).map(({ r }) => r))
  return cells.every(
    ({ r, value, isFormula }) =>
      rates.has(r) || (!isFormula && typeof value === 'string' && (rates.has(r + 1) || rates.has(r - 1))),
  )
}

/** The last column of some records without the rates on their right, and without the names and remarks of these. */
function lastOwn(sheet: Sheet, records: Rect): number {
  const { r1, c1, r2, c2 } = records
  const last = c2 - c1 < 2 ? null : fewCells(sheet, c2, records)
  if (!last) return c2
  const own = last.length > 0 ? lastBeforeRates(sheet, records, last) : c2
  const before = own === c2 && last.length <= r2 - r1 ? fewCells(sheet, c2 - 1, records) : null
  // Such as the unit of a rate, or a remark on it, which may stand beside the headings.
  const areRemarks = before && last.every(({ r, isFormula }) => !isFormula && before.some(rate => rate.r === r))
  const beforeRemarks = areRemarks ? lastOwn(sheet, { ...records, c2: c2 - 1 }) : c2
  return beforeRemarks < c2 - 1 ? beforeRemarks : own
}

/** The last column before the rates that `rates`, the cells of the last one, may be; that one if they are none. */
function lastBeforeRates(sheet: Sheet, records: Rect, rates: readonly Cell[]): number {
  const { r1, r2, c2 } = records
  const fixed = fixedIn(sheet, records)
  if (!fixed) return c2
  const { rows, tables } = fixed
  if (tables[0]) return tables[0].c1 - 1
  const names = fewCells(sheet, c2 - 1, records)
  const isBeside =
    names?.length === rates.length && names.every(({ r, isFormula }, i) => !isFormula && r === rates[i]!.r)
  // Instead of a name there may be the amount from which a rate counts.
  const areLimits = (): boolean => !!fixedIn(sheet, { ...records, c2: c2 - 1 })?.rows.size
  const areNamed = isBeside && (names.every(({ value }) => typeof value === 'string') || areLimits())
  const areAllRead = rates.every(({ r }) => rows.has(r)) || (rates.length <= r2 - r1 && areLabelled(rates, rows))
  // One that no formula reads so far stands among the others.
  const isAmongOthers = areNamed && rates.length <= r2 - r1 && rates.some(({ r }) => rows.has(r))
  if (!areAllRead && !isAmongOthers) return c2
  return areNamed ? c2 - 2 : c2 - 1
}

/** The columns of some records without the rates on their right. */
export function withoutRates(sheet: Sheet, records: Rect): Rect {
  const c2 = lastOwn(sheet, records)
  return c2 === records.c2 ? records : withoutRates(sheet, { ...records, c2 })
}
