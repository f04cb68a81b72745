// A protected sheet keeps which of its cells are locked and which formulas are hidden: what is pasted into a field or
// cleared from it must not lock the field, and new formats must not unlock other cells.
import { KEY } from '../core/index.ts'
import { areaOf } from '../core/rects.ts'
import type { Rect, Style, StylePatch } from '../types.ts'
import { clipToUsed } from '../workbook/region.ts'
import type { Sheet } from '../workbook/sheet.ts'
import { EMPTY_STYLE, mergeStyle } from '../workbook/style.ts'

/** Larger areas are looked at where the sheet is used, and not at all when that is larger, too. */
const MOST_CELLS = 200_000

const guardOf = ({ locked, hidden }: Style): StylePatch => ({
  locked: locked === false ? false : null,
  hidden: hidden || null,
})
const isOpen = ({ locked, hidden }: Style): boolean => locked === false || hidden === true
const isAlike = (a: Style, b: Style): boolean =>
  (a.locked === false) === (b.locked === false) && !a.hidden === !b.hidden

/** The formats of whole rows or columns, to give them back what they had. */
function keepLayer(styles: Map<number, Style>): () => void {
  const before = new Map(styles)
  return () => {
    for (const i of new Set([...before.keys(), ...styles.keys()])) {
      const [was, now] = [before.get(i) ?? EMPTY_STYLE, styles.get(i) ?? EMPTY_STYLE]
      if (isAlike(was, now)) continue
      const kept = mergeStyle(now, guardOf(was))
      if (kept) styles.set(i, kept)
      else styles.delete(i)
    }
  }
}

/** Looks at the cells of some areas before a change; the operation that it returns puts their locks back after it. */
export function keepLocks(sheet: Sheet, rects: readonly Rect[]): () => void {
  const areas = rects
    .map(rect => (areaOf(rect) > MOST_CELLS ? clipToUsed(sheet, rect) : rect))
    .filter(area => areaOf(area) <= MOST_CELLS)
  const open = new Map<number, Style>()
  const eachCell = (look: (r: number, c: number) => void): void => {
    for (const { r1, c1, r2, c2 } of areas) for (let r = r1; r <= r2; r++) for (let c = c1; c <= c2; c++) look(r, c)
  }
  eachCell((r, c) => {
    const style = sheet.getStyle(r, c)
    if (isOpen(style)) open.set(KEY(r, c), style)
  })
  const layers = [sheet.colStyles, sheet.rowStyles].map(keepLayer)
  const whole = sheet.allStyle ?? EMPTY_STYLE
  return () => {
    for (const putBack of layers) putBack()
    const now = sheet.allStyle ?? EMPTY_STYLE
    if (!isAlike(whole, now)) sheet.allStyle = mergeStyle(now, guardOf(whole))
    eachCell((r, c) => {
      const was = open.get(KEY(r, c)) ?? EMPTY_STYLE
      if (!isAlike(was, sheet.getStyle(r, c))) sheet.wb.setStyle(sheet, r, c, guardOf(was))
    })
  }
}
