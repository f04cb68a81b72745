// What is selected on a sheet, as plain data: undo steps copy it and files save it.
import type { Rect } from '../types.ts'
import { isCol, isRecord, isRect, isRow } from './plain-data.ts'
import type { Sheet } from './sheet.ts'

/** A cell of the active sheet. */
export interface CellPos {
  r: number
  c: number
}

/** A cell of any sheet. The sheet is named by its number, because undo replaces sheet objects. */
export interface CellAt extends CellPos {
  uid: number
}

export interface Selection {
  /** Selected rectangles in the order of selecting; never empty. The last is the current one. */
  ranges: Rect[]
  /** The cell that typing goes into. */
  active: CellPos
  /** Fixed end of an extension by mouse. */
  anchor: CellPos
  /** Moving end of the last extension, from which the keyboard goes on. */
  cursor?: CellPos | undefined
  /** The column, or the row, in which the keyboard came into a merged area, and in which it goes on. */
  lane?: { r: number } | { c: number } | undefined
  /** The user went to this hidden cell by name or by a search, and so may change it. */
  isSought?: true
}

/** The selection a sheet starts with: A1, or the merged area there. */
export const firstSelection = (sheet: Sheet): Selection => ({
  ranges: [{ ...(sheet.mergeAt(0, 0) ?? { r1: 0, c1: 0, r2: 0, c2: 0 }) }],
  active: { r: 0, c: 0 },
  anchor: { r: 0, c: 0 },
})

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

export const copySelection = ({ ranges, active, anchor, cursor, isSought }: Selection): Selection => ({
  ranges: ranges.map(range => ({ ...range })),
  active: { ...active },
  anchor: { ...anchor },
  ...(cursor && { cursor: { ...cursor } }),
  ...(isSought && { isSought }),
})
