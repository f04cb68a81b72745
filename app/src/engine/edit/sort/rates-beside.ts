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

interface Table extends Rect {
  /** What is looked up there is the step that a value reaches. */
  readonly hasSteps: boolean
}

/** The cells ending with some column that a formula, or a part of one, means wherever it stands. */
function fixedCells(sheet: Sheet, tree: Node, c2: number): Rect[] {
  const found: Rect[] = []
  someNode(tree, node => {
    const ref = node.t === 'name' ? sheet.wb.getName(node.name, sheet)?.ast : node
    if (ref?.t !== 'ref' || !((ref.ar1 && ref.ar2) || ref.kind === 'cols')) return false
    const area = cellsMeant(ref, sheet)
    if (area?.sheet === sheet && area.c2 === c2) found.push(area)
    return false
  })
  return found
}

/** The tables ending with some column, on its right, in which a formula looks something up. */
function lookedUp(sheet: Sheet, { tree, c }: Formula, c2: number): Table[] {
  const hasSteps = someNode(tree, findsStep)
  const found: Table[] = []
  someNode(tree, node => {
    const areas = node.t === 'fn' && LOOKUPS.has(node.name) ? fixedCells(sheet, node, c2) : []
    for (const area of areas) if (area.c1 > c && area.r1 < area.r2) found.push({ ...area, hasSteps })
    return false
  })
  return found
}

/** The formulas of some records before their last column, with the first and the last row of each. */
function formulasIn(sheet: Sheet, { r1, c1, r2, c2 }: Rect): Map<Formula, { first: number; last: number }> {
  const found = new Map<Formula, { first: number; last: number }>()
  for (const column of numbersFrom(c1, c2 - 1)) {
    sheet.cells.eachDown(column, r1, r2, ({ formula, r }) => {
      const known = formula && found.get(formula)
      if (known) known.last = r
      else if (formula) found.set(formula, { first: r, last: r })
    })
  }
  return found
}

/** What the formulas of some records read, the same for all of them, that ends with the column on their right. */
interface Fixed {
  /** The rows of single cells there, read from other rows. */
  readonly rows: ReadonlySet<number>
  /** Where they look something up, beside the first records only. */
  readonly tables: readonly Table[]
}

/**
 * What the formulas of some records read at their end. Null where they read the last column in their own rows: it belongs
 * to the records, though some lack it.
 */
function fixedIn(sheet: Sheet, records: Rect): Fixed | null {
  const { c2 } = records
  const formulas = formulasIn(sheet, records)
  const isOfRecords = (c: number): boolean => formulas.keys().some(formula => readsOwn(formula, c))
  if (isOfRecords(c2)) return null
  const rows = new Set<number>()
  const tables: Table[] = []
  for (const [formula, { first, last }] of formulas) {
    for (const { r1, c1, r2 } of fixedCells(sheet, formula.tree, c2)) {
      if (c1 === c2 && r1 === r2 && (r1 !== first || r1 !== last)) rows.add(r1)
    }
    for (const table of lookedUp(sheet, formula, c2)) {
      if (!tables.some(other => sameRect(other, table) && other.hasSteps === table.hasSteps)) tables.push(table)
    }
  }
  const isBeside = (table: Table): boolean =>
    isBesideFirst(sheet, table, records) && !numbersFrom(table.c1, c2).some(isOfRecords)
  return { rows, tables: tables.filter(isBeside) }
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
  if (own < c2 || last.length > r2 - r1) return own
  // The unit of a rate, or a remark on it, may stand beside the headings.
  const rates = fewCells(sheet, c2 - 1, records)
  const areRemarks = last.every(({ r, isFormula }) => !isFormula && rates?.some(rate => rate.r === r))
  const beforeRates = rates && areRemarks ? lastOwn(sheet, { ...records, c2: c2 - 1 }) : c2
  return beforeRates < c2 - 1 ? beforeRates : c2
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
