// Data tables: what formulas give when other values stand in a cell or two. The results are plain values. They are
// found again when something changes that the formulas at the table's edge read, also where it tells only for the
// values that are tried; a table whose results are typed over ends.
import { ERR, isErr } from '../../core/index.ts'
import { readValues, writeValues } from '../../edit/blocks/block-values.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { CellValue, Rect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { resultsOf } from '../../workbook/moves.ts'
import type { DataTable } from '../../workbook/records.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { type TrialCell, Trials } from '../../workbook/trials.ts'
import type { Workbook } from '../../workbook/workbook.ts'

/** The values and formulas at the edge, the first row and the first column. */
const edgeOf = (sheet: Sheet, { r1, c1, r2, c2 }: Rect): { top: CellValue[]; left: CellValue[] } => ({
  top: readValues(sheet, { r1, c1, r2: r1, c2 }),
  left: readValues(sheet, { r1, c1, r2, c2: c1 }),
})

/** The formulas at the edge. */
const formulasAt = (sheet: Sheet, { r1, c1, r2, c2 }: Rect): Cell[] =>
  [
    { r1, c1, r2: r1, c2 },
    { r1, c1, r2, c2: c1 },
  ]
    .flatMap(side => cellsIn(sheet, side))
    .filter(({ isFormula }) => isFormula)

/** Whether an input cell of a table was deleted. */
const isLost = ({ row, col }: Pick<DataTable, 'row' | 'col'>): boolean => !row && !col

/** What the formulas of a table give for its values, row after row. */
function compute(sheet: Sheet, { r1, c1, r2, c2, row, col }: DataTable): CellValue[] {
  const { top, left } = edgeOf(sheet, { r1, c1, r2, c2 })
  const width = c2 - c1
  const results = new Array<CellValue>(width * (r2 - r1)).fill(ERR.REF)
  if (isLost({ row, col })) return results
  const inputs: TrialCell[] = [row, col].filter(input => input !== null).map(input => ({ sheet, ...input }))
  const { wb } = sheet
  wb.finishResults(true)
  // What trials compute was no change of the workbook, and other tables hold on.
  const { settled } = wb
  wb.settled = null
  const trials = new Trials(wb, inputs)
  const read = (r: number, c: number): void => {
    const formula = row && col ? { r: r1, c: c1 } : col ? { r: r1, c } : { r, c: c1 }
    results[(r - r1 - 1) * width + c - c1 - 1] = sheet.getValue(formula.r, formula.c)
  }
  try {
    if (!row) {
      for (let r = r1 + 1; r <= r2; r++) {
        trials.write([left[r - r1]!])
        for (let c = c1 + 1; c <= c2; c++) read(r, c)
      }
      return results
    }
    for (let c = c1 + 1; c <= c2; c++) {
      if (!col) trials.write([top[c - c1]!])
      for (let r = r1 + 1; r <= r2; r++) {
        if (col) trials.write([top[c - c1]!, left[r - r1]!])
        read(r, c)
      }
    }
    return results
  } finally {
    trials.end()
    wb.settled = settled
  }
}

// ---- what is known of tables that were filled ----

interface Filled {
  /** What the edge said when the table was filled last. */
  edge: string
  /** All results that were written, row by row as texts, the latest first: undo may bring any of them back. */
  results: (readonly (readonly string[])[])[]
  /** Milliseconds that it took. */
  ms: number
}
/** As many as there are steps to undo. */
const MOST_KEPT = 100

const known = new WeakMap<Workbook, Map<string, Filled>>()
const tablesOf = (wb: Workbook): Map<string, Filled> => {
  const tables = known.get(wb) ?? new Map<string, Filled>()
  known.set(wb, tables)
  return tables
}

/** Names a table so that it is known again wherever it moves. */
function keyOf(sheet: Sheet, table: DataTable): string {
  const others = new Set(sheet.dataTables.map(other => other !== table && other.id))
  const tables = tablesOf(sheet.wb)
  for (let n = 1; table.id === undefined || others.has(table.id); n++) {
    if (!others.has(String(n)) && !tables.has(`${sheet.uid} ${n}`)) table.id = String(n)
  }
  return `${sheet.uid} ${table.id}`
}

const textOf = (value: CellValue): string => `${typeof value}${isErr(value) ? value.code : value}`
const edgeText = (sheet: Sheet, table: DataTable): string => {
  const { top, left } = edgeOf(sheet, table)
  // A formula may be typed over with its own result.
  return [formulasAt(sheet, table).length, ...[...top, ...left].map(textOf)].join('\n')
}

/** Values of a table's results as texts, row by row. */
function rowsOf({ c1, c2 }: Rect, values: readonly CellValue[]): string[][] {
  const texts = values.map(textOf)
  const width = c2 - c1
  return Array.from({ length: texts.length / width }, (_, r) => texts.slice(r * width, (r + 1) * width))
}

function remember(sheet: Sheet, table: DataTable, results: readonly CellValue[], ms: number): void {
  const tables = tablesOf(sheet.wb)
  const key = keyOf(sheet, table)
  const earlier = tables.get(key)?.results ?? []
  sheet.wb.settled ??= new WeakSet()
  for (const formula of formulasAt(sheet, table)) sheet.wb.settled.add(formula)
  tables.set(key, {
    edge: edgeText(sheet, table),
    results: [rowsOf(table, results), ...earlier].slice(0, MOST_KEPT),
    ms,
  })
}

/**
 * Whether a table shows its latest results, and nothing has changed that it reads. Undo may have brought back earlier
 * ones. Results that were left for later are found first.
 */
const holds = (sheet: Sheet, table: DataTable, filled: Filled): boolean =>
  filled.edge === edgeText(sheet, table) &&
  String(rowsOf(table, readValues(sheet, resultsOf(table)))) === String(filled.results[0]) &&
  formulasAt(sheet, table).every(formula => sheet.wb.settled?.has(formula) === true)

const BLANK = textOf(null)
const isWritten = (now: readonly string[], row: readonly string[]): boolean =>
  now.length === row.length && now.every((text, i) => text === BLANK || text === row[i])

/** Whether rows are left of others, in their order. */
function areLeftOf(now: readonly (readonly string[])[], rows: readonly (readonly string[])[]): boolean {
  let found = 0
  for (const row of rows) if (found < now.length && isWritten(now[found]!, row)) found++
  return found === now.length
}

/**
 * Whether the results of a table are as they were written, in rows of any order, some of them deleted perhaps. Rows and
 * columns that came or went since were no change of the results, and neither was what undo brought back with them.
 */
function isUntouched(sheet: Sheet, table: DataTable): boolean {
  const filled = tablesOf(sheet.wb).get(keyOf(sheet, table))
  if (!filled) return true
  const now = rowsOf(table, readValues(sheet, resultsOf(table)))
  const isAlike = (rows: readonly (readonly string[])[]): boolean =>
    rows.length === now.length && rows[0]?.length === now[0]?.length
  if (!isAlike(filled.results[0]!)) return true
  const left = now.filter(row => row.some(text => text !== BLANK))
  // Who deletes all of them deletes the table. Without its formula it had none, and waits for another one.
  if (left.length === 0) return filled.results[0]!.flat().every(text => text === BLANK)
  return filled.results.some(
    rows =>
      areLeftOf(left, rows) || (isAlike(rows) && now.map(String).sort().join() === rows.map(String).sort().join()),
  )
}

// ---- filling ----

/** Computes a table and writes its results. */
export function fillDataTable(sheet: Sheet, table: DataTable): void {
  const start = Date.now()
  const results = compute(sheet, table)
  const { r1: r, c1: c } = resultsOf(table)
  writeValues(sheet, { r, c }, table.c2 - table.c1, results)
  remember(sheet, table, results, Date.now() - start)
}

/** Ends the tables whose results were typed over, and gives the others. */
function untouchedTables(wb: Workbook): { sheet: Sheet; table: DataTable }[] {
  return wb.sheets.flatMap(sheet => {
    if (sheet.dataTables.length === 0) return []
    const left = sheet.dataTables.filter(table => isUntouched(sheet, table))
    if (left.length < sheet.dataTables.length) sheet.dataTables = left
    return left.map(table => ({ sheet, table }))
  })
}

/** Fills all data tables of a workbook; false when it has none. */
export function refreshDataTables(wb: Workbook): boolean {
  const tables = untouchedTables(wb)
  for (const { sheet, table } of tables) fillDataTable(sheet, table)
  return tables.length > 0
}

/**
 * Fills the tables again whose formulas read something that changed. Those that last took longer than some milliseconds
 * are left as they are, and the workbook needs calculation then; those that lost an input cell never keep their
 * results. True when any was filled.
 */
export function followDataTables(wb: Workbook, longest = Number.POSITIVE_INFINITY): boolean {
  let isFilled = false
  for (const { sheet, table } of untouchedTables(wb)) {
    const filled = tablesOf(wb).get(keyOf(sheet, table))
    // A file has the results of its last calculation.
    if (!filled) remember(sheet, table, readValues(sheet, resultsOf(table)), 0)
    else if (holds(sheet, table, filled)) continue
    else if (filled.ms > longest && !isLost(table)) wb.needsCalc = true
    else {
      fillDataTable(sheet, table)
      isFilled = true
    }
  }
  return isFilled
}
