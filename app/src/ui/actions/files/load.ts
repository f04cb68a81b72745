// What a workbook needs when a window takes it over: its saved selections, and rows that fit their text.
import type { Sheet } from '../../../engine/index.ts'
import { isCol, isRecord, isRect, isRow } from '../../../engine/workbook/plain-data.ts'
import type { App } from '../../app.ts'
import { tellingColumns } from '../../entry/row-height.ts'
import type { CellPos, Selection } from '../../selection/record.ts'

/** Stored cells that are looked at, and rows that are measured, per sheet. */
const MOST_CELLS = 200_000
const MOST_ROWS = 5000
/** Text up to this size, in points, fits the rows of a new sheet. */
const FITTING_SIZE = 12

const isCellPos = (data: unknown): data is CellPos => isRecord(data) && isRow(data['r']) && isCol(data['c'])

/** The selection that was saved with a sheet; null when there is none that can be used. */
export function savedSelection({ savedSel }: Sheet): Selection | null {
  if (!savedSel || !Array.isArray(savedSel['ranges'])) return null
  const { active, anchor } = savedSel
  const ranges = savedSel['ranges'].filter(isRect).map(({ r1, c1, r2, c2 }) => ({ r1, c1, r2, c2 }))
  if (ranges.length === 0 || !isCellPos(active)) return null
  const { r, c } = active
  return { ranges, active: { r, c }, anchor: isCellPos(anchor) ? { r: anchor.r, c: anchor.c } : { r, c } }
}

/** Gives rows with large or wrapped text the height that it needs, where they have none of their own. */
export function fitRows(app: App, sheet: Sheet): void {
  const rows = new Set<number>()
  let seen = 0
  for (const { r, style, hasInput } of sheet.cells.values()) {
    if (++seen > MOST_CELLS || rows.size === MOST_ROWS) break
    if (!style || !hasInput || sheet.rowHeights.has(r)) continue
    if (style.wrap || (style.size ?? 0) > FITTING_SIZE) rows.add(r)
  }
  const columns = tellingColumns(sheet)
  for (const r of rows) {
    const height = app.measureRowHeight(sheet, r, columns)
    if (height <= sheet.defaultRowH) continue
    sheet.rowHeights.set(r, height)
    sheet.autoRows.add(r)
  }
}

/** Tells later whether someone began to type since: that work must not make room for a file. */
export function watchTyping(app: App): () => boolean {
  const { edits } = app
  return () => app.edits !== edits || app.editor.active
}
