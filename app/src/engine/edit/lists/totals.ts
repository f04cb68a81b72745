// Rows that sum up others of their list: below its records, and among them, as chapters do and what Data > Subtotal
// makes.
import { isErr, MAX_COLS, MAX_ROWS, numbersFrom } from '../../core/index.ts'
import { overlaps, rectAround, WHOLE_SHEET } from '../../core/rects.ts'
import { inOrder, print, shiftAst, someNode } from '../../parser/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import { resolveSref } from '../../tables/index.ts'
import type { CellValue, Node, Rect, RefNode } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { cellsMeant, sheetOf } from '../../workbook/formula-references.ts'
import { rectsRead, subtotalCellsIn } from '../../workbook/indexing.ts'
import type { OutlineAxis } from '../../workbook/outline.ts'
import { currentRegion } from '../../workbook/region.ts'
import type { Sheet } from '../../workbook/sheet.ts'

type Columns = Pick<Rect, 'c1' | 'c2'>

/** Whether a formula in some column reads more than one row of that column: itself, or by a name or a table. */
export function readsOwnColumn(sheet: Sheet, c: number, formula: Node): boolean {
  const { wb } = sheet
  let rows = 0
  const visit = (tree: Node): boolean =>
    someNode(tree, node => {
      if (node.t === 'name') {
        const named = tree === formula ? wb.getName(node.name, sheet)?.ast : undefined
        return named !== undefined && visit(named)
      }
      if (node.t === 'sref') {
        const area = resolveSref(wb, node, sheet, -1, -1)
        return !isErr(area) && area.sheet === sheet && area.c1 <= c && c <= area.c2
      }
      if (node.t !== 'ref' || node.deleted) return false
      const { r1, c1, r2, c2 } = inOrder(node)
      if (c1 <= c && c <= c2 && sheetOf(node, sheet) === sheet) rows += r2 - r1 + 1
      return rows > 1
    })
  return visit(formula)
}

/** Whether a formula is that of the cell some rows further down, filled. Records are numbered and added up that way. */
export function repeats({ sheet, r, c, formula }: Cell, down: 1 | -1): boolean {
  const other = sheet.getCell(r + down, c)?.formula
  return !!other && !!formula && (other === formula || other.isAt(r, formula.treeAt(r)))
}

/** Whether no cell above or below has the same formula, filled. */
export const isSingle = (cell: Cell): boolean => !repeats(cell, -1) && !repeats(cell, 1)

/** Functions that sum up what they read. */
const SUMS: ReadonlySet<string> = new Set(
  'SUM SUBTOTAL AGGREGATE SUMIF SUMIFS SUMPRODUCT AVERAGE AVERAGEIF AVERAGEIFS COUNT COUNTA COUNTIF COUNTIFS'.split(
    ' ',
  ),
)

/** The same with those that tell of many numbers by one of them: people call what they give the totals of a list. */
export const TOTALS: ReadonlySet<string> = new Set([...SUMS, 'MAX', 'MIN', 'MEDIAN'])

/** Whether a formula only sums up what it reads: a tenth of it, or what is left of 100%, is a value of its own. */
export function isSum(tree: Node): boolean {
  if (tree.t === 'paren' || tree.t === 'plus') return isSum(tree.a)
  if (tree.t === 'bin') return tree.op === '+' && isSum(tree.a) && isSum(tree.b)
  if (tree.t === 'fn' && tree.name === 'ROUND') return tree.args[0] !== undefined && isSum(tree.args[0])
  return tree.t === 'ref' || (tree.t === 'fn' && SUMS.has(tree.name))
}

/** Whether a formula sums up what it reads, or tells of it by one of its numbers, such as the highest. */
export const tellsOfMany = (tree: Node): boolean => isSum(tree) || (tree.t === 'fn' && TOTALS.has(tree.name))

/** Whether a formula reads cells of its own column, and no others. */
export const readsOnlyOwn = ({ c, f }: Cell): boolean =>
  f !== null &&
  someNode(f, node => node.t === 'ref') &&
  !someNode(f, node => node.t === 'ref' && (node.sheet !== undefined || node.c1 !== c || node.c2 !== c))

/** Whether a cell sums up a group of its column that has one record yet, as =SUBTOTAL(9,B5:B5) does. */
export const sumsUpOne = (cell: Cell): boolean =>
  cell.f !== null &&
  isSum(cell.f) &&
  someNode(cell.f, node => node.t === 'ref' && node.kind === 'range' && node.r1 === node.r2) &&
  readsOnlyOwn(cell) &&
  !repeats(cell, 1)

// ---- below records ----

/** Whether a row sums up those above it: one of its formulas reads rows of its own column. */
const isTotal = (sheet: Sheet, r: number, { c1, c2 }: Columns): boolean =>
  cellsIn(sheet, { r1: r, c1, r2: r, c2 }).some(
    cell => cell.f !== null && (readsOwnColumn(sheet, cell.c, cell.f) || sumsUpOne(cell)) && !repeats(cell, -1),
  )

/**
 * What a row begins with that has the total of a list, though no formula adds it up. Companies have such names, too.
 */
const TOTAL = /^\s*(grand\s+)?total\b/i
/** What names nothing else. */
const ONLY_TOTAL = /^\s*((grand\s+|sub[-\s]?)?totals?|sum)[^\p{L}]*$/iu

/** Whether a text says that something is a total, and of nothing in particular. */
export const saysOnlyTotal = (text: CellValue): boolean => typeof text === 'string' && ONLY_TOTAL.test(text)

/** Whether a number is about the sum of those above it in its list. */
function isSumOfAbove(sheet: Sheet, r: number, c: number, value: number): boolean {
  const top = currentRegion(sheet, r, c)?.r1 ?? r
  let sum = 0
  sheet.eachValue({ r1: top, c1: c, r2: r - 1, c2: c }, above => {
    if (typeof above === 'number') sum += above
    return false
  })
  return Math.abs(value - sum) <= Math.abs(sum) / 10
}

/** Whether a row sums up the rows of a list above it, or at least says so. */
export function isTotalRow(sheet: Sheet, r: number, { c1, c2 }: Columns): boolean {
  if (isTotal(sheet, r, { c1, c2 })) return true
  const [first, ...others] = sheet.iterValues({ r1: r, c1, r2: r, c2 })
  if (typeof first?.[2] !== 'string' || !(TOTAL.test(first[2]) || ONLY_TOTAL.test(first[2]))) return false
  const numbers = others.filter(([, , value]) => typeof value === 'number')
  return (
    numbers.length === 0 ||
    ONLY_TOTAL.test(first[2]) ||
    numbers.some(([, c, value]) => isSumOfAbove(sheet, r, c, value as number))
  )
}

/** What a formula reads of its own sheet. */
export const readHere = (cell: Cell): Rect[] => rectsRead(cell).filter(area => area.sheet === cell.sheet)

/**
 * What a formula adds up of its own row. One that adds up columns, here or elsewhere, as SUMIFS does, reads the cells
 * beside it only to know which records are meant.
 */
export function addedOfRow(cell: Cell): Rect[] {
  const read = rectsRead(cell)
  const columns = read.filter(({ r1, r2 }) => r1 < r2)
  return (columns.length > 0 ? columns : read).filter(
    area => area.sheet === cell.sheet && area.r1 <= cell.r && cell.r <= area.r2,
  )
}

/**
 * Whether a row has only texts and what formulas make of rows above. Records have numbers, or formulas that read them.
 */
const isResult = (sheet: Sheet, r: number, { c1, c2 }: Columns): boolean =>
  cellsIn(sheet, { r1: r, c1, r2: r, c2 }).every(cell =>
    cell.isFormula ? readHere(cell).every(area => area.r2 < r) : typeof sheet.getValue(r, cell.c) !== 'number',
  )

/**
 * Whether a row is no record itself, but has a formula of its own that tells of records above it, such as one's share.
 */
export const tellsOfRecords = (sheet: Sheet, r: number, { r1, c1, c2 }: Rect): boolean =>
  isResult(sheet, r, { c1, c2 }) &&
  cellsIn(sheet, { r1: r, c1, r2: r, c2 }).some(
    cell => cell.isFormula && isSingle(cell) && readHere(cell).some(area => area.r1 >= r1),
  )

/** Rows that go on from a total at most: tax, a discount, what is left to pay. */
const MOST_FURTHER = 8

/** Whether a row holds nothing but one text, and records have more: "Prices without VAT". */
function isRemark(sheet: Sheet, r: number, { c1, c2 }: Columns): boolean {
  const [first, ...others] = sheet.iterValues({ r1: r, c1, r2: r, c2 })
  return c1 < c2 && typeof first?.[2] === 'string' && others.length === 0
}

/**
 * Whether all rows below a total go on from it, or are read by those that do; a row may also tell of the records, or
 * be a remark.
 */
function allGoOn(sheet: Sheet, records: Rect, total: number, formulas: (r: number) => Cell[]): boolean {
  const below = numbersFrom(total + 1, records.r2)
  const going = new Set([total])
  const read = new Set<number>()
  for (const r of below) {
    const rows = formulas(r).flatMap(cell => readHere(cell).filter(area => area.r1 >= total && area.r2 < r))
    const goesOn = rows.some(area => [...going].some(own => own >= area.r1 && own <= area.r2))
    if (goesOn || tellsOfRecords(sheet, r, records)) going.add(r)
    for (const { r1, r2 } of goesOn ? rows : []) for (const row of numbersFrom(r1, r2)) read.add(row)
  }
  return below.every(r => going.has(r) || read.has(r) || isRemark(sheet, r, records))
}

/**
 * The total below some records from which all further rows go on, as tax and the amount to pay do on a bill, or tell of
 * the records, too; null without one. Below the total of a chapter there are records.
 */
export function totalGoingOn(sheet: Sheet, records: Rect): number | null {
  const { r1, r2, c1, c2 } = records
  // Results may look filled by chance, as the costs per child and per day do: =B9/D1 and =B10/D2.
  const formulas = (r: number): Cell[] =>
    cellsIn(sheet, { r1: r, c1, r2: r, c2 }).filter(cell => cell.f && (isSingle(cell) || isResult(sheet, r, records)))
  const sumsUpAll = (cell: Cell): boolean =>
    readHere(cell).some(area => area.c1 === cell.c && area.c2 === cell.c && area.r1 <= r1 && area.r2 === cell.r - 1)
  for (let total = r2 - 1; total > r1 && total >= r2 - MOST_FURTHER; total--) {
    if (!formulas(total).some(cell => isSum(cell.f!) && sumsUpAll(cell))) continue
    return allGoOn(sheet, records, total, formulas) ? total : null
  }
  return null
}

/** The last of the totals right below a rectangle; its own last row without any. */
export function lastTotal(sheet: Sheet, { r2, ...columns }: Rect): number {
  let last = r2
  while (last < MAX_ROWS - 1 && isTotal(sheet, last + 1, columns)) last++
  return last
}

/**
 * Whether a formula reads its own row, and gives the same wherever that goes: the total of a voucher in whole columns.
 */
export function goesWithRecord({ r, f }: Cell): boolean {
  if (f === null) return false
  const readsOwn = (node: Node): boolean => node.t === 'ref' && node.r1 === r && node.r2 === r && !node.ar1
  const staysBehind = (node: Node): boolean =>
    node.t === 'ref' && !node.deleted && node.kind !== 'cols' && !readsOwn(node) && !(node.ar1 && node.ar2)
  return someNode(f, readsOwn) && !someNode(f, staysBehind)
}

// ---- among records ----

/**
 * The cells above it that a row sums up with SUBTOTAL in one of some columns, which is their own; null for other rows.
 * Lists number rows by that function, too.
 */
export function summedUpIn(sheet: Sheet, r: number, { c1, c2 }: Columns): Rect | null {
  for (let c = c1; c <= c2; c++) {
    const tree = sheet.getCell(r, c)?.f
    if (tree?.t !== 'fn' || tree.name !== 'SUBTOTAL') continue
    const isAbove = (node: Node): node is RefNode =>
      node.t === 'ref' && node.sheet === undefined && node.c1 <= c && c <= node.c2 && node.r2 < r
    const above = tree.args.slice(1).filter(isAbove)
    if (above.length > 0) return rectAround(above)
  }
  return null
}
export const isSubtotalRow = (sheet: Sheet, r: number, columns: Columns): boolean =>
  summedUpIn(sheet, r, columns) !== null

/** The rows of a list that hold subtotals of those above them, ascending. */
export function subtotalRows(sheet: Sheet, list: Rect): number[] {
  const rows = new Set(subtotalCellsIn(sheet, { ...list, r1: list.r1 + 1 }).map(({ r }) => r))
  return [...rows].filter(r => isSubtotalRow(sheet, r, list)).sort((a, b) => a - b)
}

/** What stands in some cells, of which most are no formulas. */
interface Formulas {
  /** The columns that have any. */
  readonly columns: ReadonlySet<number>
  /** Those that only sum up others, and are not those of each record. */
  readonly sums: readonly Cell[]
}

/** What was found last: commands ask several times about a list of a million cells. */
const known = new WeakMap<Sheet, { asked: string; found: Formulas }>()

function formulasIn(sheet: Sheet, { r1, c1, r2, c2 }: Rect): Formulas {
  const asked = [sheet.stamp, r1, c1, r2, c2].join()
  const last = known.get(sheet)
  if (last?.asked === asked) return last.found
  const columns = new Set<number>()
  const sums: Cell[] = []
  for (const c of sheet.filled().columnsIn({ r1, c1, r2, c2 })) {
    sheet.cells.eachDown(c, r1, r2, cell => {
      const { formula } = cell
      if (!formula) return
      columns.add(c)
      if (tellsOfMany(formula.tree) && isSingle(cell)) sums.push(cell)
    })
  }
  const found = { columns, sums }
  known.set(sheet, { asked, found })
  return found
}
const sumsIn = (sheet: Sheet, area: Rect): readonly Cell[] => formulasIn(sheet, area).sums

/** The columns of some cells that have formulas, ascending. */
export const formulaColumns = (sheet: Sheet, area: Rect): number[] => [...formulasIn(sheet, area).columns]

/** The rows among some records that add up others of them, ascending: counted like records, these would count twice. */
export function totalsAmong(sheet: Sheet, records: Rect): number[] {
  const sums = sumsIn(sheet, records)
  // Of a chapter with one item the total reads one cell.
  const totals = sums.filter(cell => {
    const { c, f } = cell
    return f !== null && (readsOwnColumn(sheet, c, f) || (f.t === 'fn' && readsOnlyOwn(cell)))
  })
  const columns = new Set(totals.map(({ c }) => c))
  const others = columns.size > 0 ? sums.filter(cell => columns.has(cell.c) && readsOnlyOwn(cell)) : []
  return [...new Set([...totals, ...others].map(({ r }) => r))].sort((a, b) => a - b)
}

/** Whether the cell beside another one has its formula, filled to the right. */
const repeatsAcross = ({ sheet, r, c, f }: Cell, right: 1 | -1): boolean => {
  const other = sheet.getCell(r, c + right)?.f
  return !!f && !!other && print(shiftAst(f, 0, right)) === print(other)
}

/** The columns among some numbers of a row that add up others of them, as quarters do months; ascending. */
export function totalsAcross(sheet: Sheet, numbers: Rect): number[] {
  const readsOwnRow = (cell: Cell): boolean =>
    addedOfRow(cell).reduce((cells, { c1, c2 }) => cells + c2 - c1 + 1, 0) > 1
  return cellsIn(sheet, numbers)
    .filter(
      cell => cell.f && tellsOfMany(cell.f) && !repeatsAcross(cell, 1) && !repeatsAcross(cell, -1) && readsOwnRow(cell),
    )
    .map(({ c }) => c)
    .sort((a, b) => a - b)
}

/** Whether a row, or a column, has formulas that add up cells between two others. */
function addsUp(sheet: Sheet, axis: OutlineAxis, line: number, a: number, b: number): boolean {
  const isRow = axis === 'row'
  const cells = isRow ? { ...WHOLE_SHEET, r1: line, r2: line } : { ...WHOLE_SHEET, c1: line, c2: line }
  return cellsIn(sheet, cells).some(
    cell =>
      cell.f !== null &&
      isSum(cell.f) &&
      rectsRead(cell).some(({ sheet: own, r1, c1, r2, c2 }) => {
        const [first, last] = isRow ? [r1, r2] : [c1, c2]
        return own === sheet && first <= b && last >= a && (first !== line || last !== line)
      }),
  )
}

/**
 * Whether the row right before some others sums them up, and not the one after them; null where neither does, or both.
 */
export function isSummedUpBefore(sheet: Sheet, axis: OutlineAxis, a: number, b: number): boolean | null {
  const before = a > 0 && addsUp(sheet, axis, a - 1, a, b)
  const after = b < (axis === 'row' ? MAX_ROWS : MAX_COLS) - 1 && addsUp(sheet, axis, b + 1, a, b)
  return before === after ? null : before
}

/**
 * The rows among some records whose formulas sum up others of them, in whatever column, ascending. They can't change
 * places with records: they would sum up others.
 */
export function summaryRows(sheet: Sheet, records: Rect): number[] {
  const readsOthers = ({ f }: Cell): boolean =>
    f !== null &&
    someNode(f, node => {
      const read = node.t === 'ref' ? cellsMeant(node, sheet) : null
      return read !== null && read.sheet === sheet && read.r1 < read.r2 && overlaps(read, records)
    })
  const summaries = sumsIn(sheet, records).filter(cell => readsOthers(cell) && !goesWithRecord(cell))
  return [...new Set([...totalsAmong(sheet, records), ...summaries.map(({ r }) => r)])].sort((a, b) => a - b)
}

/**
 * Whether some columns of a row hold a number that no formula there makes. Headings and rows of totals have none,
 * unless a sum was put beside a record.
 */
export const hasTypedNumber = (sheet: Sheet, r: number, { c1, c2 }: Columns = WHOLE_SHEET): boolean =>
  sheet
    .iterValues({ r1: r, c1, r2: r, c2 })
    .some(([, c, value]) => typeof value === 'number' && !sheet.getCell(r, c)?.isFormula)
