// How macros write down what they work with: texts, colours and cells.
import { addr, colToName, isWholeCol, isWholeRow } from '../../../../engine/core/index.ts'
import { inQuotes } from '../../../../engine/core/texts.ts'
import type { Rect } from '../../../../engine/types.ts'
import type { CellPos } from '../../../../engine/workbook/selection.ts'

/** A text as a literal. Line breaks can't stand in one: they are joined to its parts. */
export function textLiteral(text: string): string {
  const parts = text.split(/\r\n|\r|\n/).map(part => (part === '' ? '' : inQuotes(part)))
  return parts.map((part, i) => (i === 0 ? part : `vbLf${part && ` & ${part}`}`)).reduce(joined) || '""'
}
const joined = (before: string, next: string): string => (before === '' ? next : `${before} & ${next}`)

/** A colour such as #0070c0. */
export function colorText(color = '#000000'): string {
  const [r, g, b] = [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16) || 0)
  return `RGB(${r}, ${g}, ${b})`
}

export const trueOrFalse = (value: unknown): string => (value ? 'True' : 'False')

export const rowsText = (first: number, last: number): string => `${first + 1}:${last + 1}`
export const colsText = (first: number, last: number): string => `${colToName(first)}:${colToName(last)}`

/** The address of a rectangle: A1, B2:C4, 2:5 or B:C; `fixed` with dollar signs. */
export function addressOf(area: Readonly<Rect>, fixed = false): string {
  const { r1, c1, r2, c2 } = area
  if (!fixed && isWholeRow(area)) return rowsText(r1, r2)
  if (!fixed && isWholeCol(area)) return colsText(c1, c2)
  const first = addr(r1, c1, fixed, fixed)
  return r1 === r2 && c1 === c2 ? first : `${first}:${addr(r2, c2, fixed, fixed)}`
}
export const addressesOf = (areas: readonly Readonly<Rect>[]): string => areas.map(area => addressOf(area)).join(',')

/** Cells counted from the active one: the recording works wherever it stands. */
export function relativeRange(areas: readonly Readonly<Rect>[], from: Readonly<CellPos>): string {
  const r = Math.min(...areas.map(({ r1 }) => r1))
  const c = Math.min(...areas.map(({ c1 }) => c1))
  const moved = areas.map(({ r1, c1, r2, c2 }) => ({ r1: r1 - r, c1: c1 - c, r2: r2 - r, c2: c2 - c }))
  const [first] = areas
  if (first && areas.every(isWholeCol)) {
    return `ActiveCell.Offset(0, ${c - from.c}).Range("${moved.map(area => addressOf({ ...area, r2: 0 })).join(',')}").EntireColumn`
  }
  if (first && areas.every(isWholeRow)) {
    return `ActiveCell.Offset(${r - from.r}, 0).Range("${moved.map(area => addressOf({ ...area, c2: 0 })).join(',')}").EntireRow`
  }
  return `ActiveCell.Offset(${r - from.r}, ${c - from.c}).Range("${addressesOf(moved)}")`
}
