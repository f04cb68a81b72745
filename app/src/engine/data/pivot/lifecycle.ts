// Finding, making, refreshing and removing the pivot tables of a workbook.
import { parseArea, toStr } from '../../core/index.ts'
import { holdsCell, overlaps } from '../../core/rects.ts'
import type { AreaProblem } from '../../edit/area-problem.ts'
import type { Cell } from '../../workbook/cell.ts'
import { nameOf, type Pivot, type PivotLayout, type PivotSrc, shownRects } from '../../workbook/pivot-records.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { untieControls } from '../../workbook/table-followers.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { clearPivotCells, type PivotPlan, planPivot, writePivot } from './place.ts'
import { type PivotSource, pivotSource, sourceHead } from './source.ts'

/** A pivot table and the sheet that shows it. */
export interface PivotOnSheet {
  sheet: Sheet
  pv: Pivot
}

// ---- finding ----

/** Every pivot table of the workbook, sheets in tab order. */
export const allPivots = (wb: Workbook): PivotOnSheet[] =>
  wb.sheets.flatMap(sheet => sheet.pivots.map(pv => ({ sheet, pv })))

export const findPivot = (wb: Workbook, id: string | undefined): PivotOnSheet | null =>
  allPivots(wb).find(({ pv }) => pv.id === id) ?? null

/** The pivot table that shows a cell. */
export const pivotAt = (sheet: Sheet, r: number, c: number): Pivot | null =>
  sheet.pivots.find(pivot => shownRects(pivot).some(rect => holdsCell(rect, r, c))) ?? null

/** The report filter whose value a cell shows. */
export function filterAt(sheet: Sheet, r: number, c: number): { pv: Pivot; f: string } | null {
  const pv = pivotAt(sheet, r, c)
  if (!pv || pv.filters.length === 0 || c !== pv.anchor.c + 1) return null
  const fields = sourceHead(sheet.wb, pv)?.fields ?? []
  const held = pv.filters.filter(field => fields.includes(field))
  // Until it is refreshed, it also shows filters by columns that are gone from its source.
  const isAsShown = pv.top === undefined || pv.top === held.length + 1
  const label = toStr(sheet.getValue(r, pv.anchor.c))
  const f = isAsShown ? held[r - pv.anchor.r] : held.find(field => nameOf(pv, field) === label)
  return f === undefined ? null : { pv, f }
}

// ---- making ----

/** "PivotTable" with the first number that no pivot table of the workbook has. */
function uniquePivotName(wb: Workbook): string {
  const taken = new Set(allPivots(wb).map(({ pv }) => pv.name.toLowerCase()))
  let n = 1
  while (taken.has(`pivottable${n}`)) n++
  return `PivotTable${n}`
}

/**
 * What a typed text names as a source: a table, or a range with a header row and at least one row below it; on
 * `home` when it names no sheet. Null when it is neither.
 */
export function parsePivotSource(wb: Workbook, text: string, home: Sheet): PivotSrc | null {
  const named = text.trim().replace(/^=/, '').trim()
  if (!named) return null
  const table = wb.getTable(named)
  if (table) return { table: table.t.name }
  const mark = named.lastIndexOf('!')
  const sheetName = named
    .slice(0, Math.max(0, mark))
    .replace(/^'(.*)'$/, (_, inner: string) => inner.replaceAll("''", "'"))
  const sheet = mark < 0 ? home : wb.getSheet(sheetName)
  const range = parseArea(named.slice(mark + 1))
  return !sheet || !range || range.r1 === range.r2 ? null : { s: sheet.uid, ...range }
}

let lastTime = 0
/** An id that no other pivot table has. */
const newPivotId = (): string => `p${((lastTime = Math.max(lastTime + 1, Date.now()))).toString(36)}`

/** A pivot table that stands nowhere yet; `fields` are its areas and settings. */
export const newPivot = (
  wb: Workbook,
  src: PivotSrc,
  anchor: Pivot['anchor'],
  fields: Partial<PivotLayout> = {},
): Pivot => ({
  id: newPivotId(),
  name: uniquePivotName(wb),
  anchor,
  rows: [],
  cols: [],
  vals: [],
  hidden: {},
  group: {},
  layout: 'compact',
  subtotals: true,
  grandRows: true,
  grandCols: true,
  style: null,
  out: null,
  ...fields,
  src,
  filters: fields.filters ?? [],
})

// ---- refreshing ----

/** Those first that others read. */
function inReadingOrder(pivots: readonly PivotOnSheet[]): PivotOnSheet[] {
  const reads = ({ pv: { src } }: PivotOnSheet, { sheet, pv }: PivotOnSheet): boolean => {
    const table = src.table === undefined ? null : sheet.wb.getTable(src.table)
    const [s, range] = table ? [table.sheet.uid, table.t] : [src.s, src]
    const { r1, c1, r2, c2 } = range
    if (s !== sheet.uid || r1 === undefined || c1 === undefined || r2 === undefined || c2 === undefined) return false
    return shownRects(pv).some(rect => overlaps(rect, { r1, c1, r2, c2 }))
  }
  const ordered = new Set<PivotOnSheet>()
  const visit = (pivot: PivotOnSheet, path: readonly PivotOnSheet[]): void => {
    if (ordered.has(pivot) || path.includes(pivot)) return
    for (const other of pivots) if (other !== pivot && reads(pivot, other)) visit(other, [...path, pivot])
    ordered.add(pivot)
  }
  for (const pivot of pivots) visit(pivot, [])
  return [...ordered]
}

/** A pivot table that stayed as it was, and what stands in its way. */
export interface LeftPivot {
  pv: Pivot
  problem: AreaProblem
}

/**
 * Lays pivot tables out again without asking the user, and tells of each, with the formulas that read another column
 * of it than before; gives those that have no room. Formulas may carry what one of them shows into the source of
 * another, which is laid out once more then.
 */
export function refreshPivots(
  pivots: readonly PivotOnSheet[],
  written: (plan: PivotPlan, misled: Cell[]) => void = () => {},
): LeftPivot[] {
  const left: LeftPivot[] = []
  const read = new Map<PivotOnSheet, PivotSource | null>()
  let next = inReadingOrder(pivots)
  for (let round = 0; round < pivots.length && next.length > 0; round++) {
    for (const pivot of next) {
      const { sheet, pv } = pivot
      const plan = planPivot(sheet, pv)
      if (plan.problem) {
        read.delete(pivot)
        left.push({ pv, problem: plan.problem })
        continue
      }
      written(plan, writePivot(plan))
      read.set(pivot, 'src' in plan.result ? plan.result.src : null)
    }
    next = [...read].filter(([{ sheet, pv }, source]) => pivotSource(sheet.wb, pv) !== source).map(([pivot]) => pivot)
  }
  return left
}

/** Why a pivot table can't be laid out, as a sentence for the user. */
export function noRoomFor({ name }: Pick<Pivot, 'name'>, { kind, what }: AreaProblem): string {
  const ways = kind === 'edge' ? `it would reach past ${what}` : `it would cover ${what}`
  return `The PivotTable "${name}" has no room for what it shows now: ${ways}.`
}

// ---- removing ----

/** Takes a pivot table off its sheet, with its cells and the charts that show it. */
export function removePivot(sheet: Sheet, pivot: Pivot): void {
  clearPivotCells(sheet, pivot)
  sheet.pivots = sheet.pivots.filter(other => other !== pivot)
  sheet.charts = sheet.charts.filter(chart => chart.pivot !== pivot.id)
  untieControls(sheet.wb, pivot.id)
}
