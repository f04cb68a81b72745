// What a window must know when it takes a workbook over: the saved selections, and whether its user went on.
import type { Sheet } from '../../../engine/index.ts'
import { isCol, isRecord, isRect, isRow } from '../../../engine/workbook/plain-data.ts'
import type { CellPos, Selection } from '../../../engine/workbook/selection.ts'
import type { App } from '../../app.ts'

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

/** Tells later whether someone began to type since: that work must not make room for a file. */
export function watchTyping(app: App): () => boolean {
  const { edits } = app
  return () => app.edits !== edits || app.editor.active
}
