// What pivot tables leave out because their data has changed: columns with another heading, and records below a range.
import { addr, isBlank, quoteSheet } from '../../core/index.ts'
import { contains } from '../../core/rects.ts'
import { counted } from '../../core/texts.ts'
import type { Chart } from '../../drawing/records.ts'
import { listIn } from '../../edit/lists/list.ts'
import { inOrder, someNode } from '../../parser/index.ts'
import type { Rect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { sheetOf } from '../../workbook/formula-references.ts'
import { formulasReading } from '../../workbook/indexing.ts'
import { isKeptChart } from '../../workbook/kept.ts'
import { fieldCaption, type Pivot } from '../../workbook/pivot-records.ts'
import { isRect } from '../../workbook/plain-data.ts'
import { currentRegion } from '../../workbook/region.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import type { PivotOnSheet } from './lifecycle.ts'
import { type PivotHead, sourceHead } from './source.ts'

/** The fields of a pivot table that its data no longer has. */
export function lostFields({ rows, cols, filters, vals }: Pivot, { fields }: PivotHead): string[] {
  const used = [...filters, ...cols, ...rows, ...vals.filter(({ measure }) => !measure).map(({ f }) => f)]
  return [...new Set(used)].filter(field => !fields.includes(field))
}

/** How many records have come below the range that a pivot table reads. A remark in one cell is none. */
export function recordsBelow(wb: Workbook, { src }: Pivot): number {
  const sheet = src.s === undefined ? null : wb.sheetByUid(src.s)
  if (!sheet || !isRect(src)) return 0
  const { r1, c1, r2, c2 } = src
  let filled = 0
  for (let c = c1; c <= c2; c++) if (!isBlank(sheet.getValue(r2 + 1, c))) filled++
  const region = filled > 1 || (filled === 1 && c1 === c2) ? currentRegion(sheet, r2, c1) : null
  return region && region.r2 > r2 ? listIn(sheet, { r1, c1, r2: region.r2, c2 }).r2 - r2 : 0
}

/** Formulas that are named one by one. */
const MOST_NAMED = 3

/** Whether a formula refers to some cells alone, and not to a whole column that they are in. */
const readsOnly = (cell: Cell, home: Sheet, rect: Rect): boolean =>
  someNode(
    cell.f!,
    node => node.t === 'ref' && !node.deleted && sheetOf(node, cell.sheet) === home && contains(rect, inOrder(node)),
  )

/** Says which formulas read figures of a pivot table that it has no place for any more; null when none do. */
export function readInVain(sheet: Sheet, { reads = [] }: Pivot): string | null {
  const gone = reads.filter(({ isGone }) => isGone)
  if (gone.length === 0) return null
  const cells = [
    ...new Set(gone.flatMap(rect => [...formulasReading(sheet, rect)].filter(cell => readsOnly(cell, sheet, rect)))),
  ]
  const names = cells.slice(0, MOST_NAMED).map(({ sheet, r, c }) => `${quoteSheet(sheet.name)}!${addr(r, c)}`)
  const more = cells.length - names.length
  const readers = [...names, ...(more > 0 ? [counted(more, 'other formula')] : [])]
  const who =
    readers.length > 1 ? `${readers.slice(0, -1).join(', ')} and ${readers.at(-1)}` : (readers[0] ?? 'a chart')
  return `it no longer shows what ${who} ${readers.length > 1 ? 'read' : 'reads'}, which counts as blank until it does.`
}

/** A chart that shows what its file keeps of a pivot table which no refresh lays out. */
const isAsSaved = ({ pivot, kept }: Chart): boolean =>
  pivot === undefined && isKeptChart(kept) && kept.part.text?.includes('pivotSource') === true

/** Says what a refresh of all pivot tables leaves as the file has it; null when that is nothing. */
export function leftAsSaved({ sheets }: Workbook): string | null {
  const names = sheets.flatMap(({ keptPivots }) => keptPivots.map(({ name }) => `"${name}"`))
  const charts = sheets.reduce((count, sheet) => count + sheet.charts.filter(isAsSaved).length, 0)
  const parts = [
    ...(names.length > 0 ? [`PivotTable${names.length > 1 ? 's' : ''} ${names.join(', ')}`] : []),
    ...(charts > 0 ? [counted(charts, 'PivotChart')] : []),
  ]
  return parts.length > 0 ? `Not refreshed, because Quintabel can't lay them out: ${parts.join(' and ')}.` : null
}

/** Says what pivot tables leave out, each thing once with the names of all that do. */
export function leftOutOf(wb: Workbook, pivots: readonly PivotOnSheet[]): string[] {
  const found = new Map<string, string[]>()
  const add = (what: string, { name }: Pivot): void => void found.set(what, [...(found.get(what) ?? []), name])
  for (const { sheet, pv } of pivots) {
    const inVain = readInVain(sheet, pv)
    if (inVain) add(inVain, pv)
    const head = sourceHead(wb, pv)
    if (!head) continue
    for (const field of lostFields(pv, head))
      add(`the data has no column "${fieldCaption(pv.src, field)}" any more.`, pv)
    const count = recordsBelow(wb, pv)
    if (count > 0) {
      const rows =
        count === 1 ? "1 row below the data isn't" : `${count.toLocaleString('en-US')} rows below the data aren't`
      add(`${rows} counted. Take in all rows with Change Data Source.`, pv)
    }
  }
  return Array.from(found, ([what, names]) => `${names.join(', ')}: ${what}`)
}
