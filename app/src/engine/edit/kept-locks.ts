// A protected sheet keeps which of its cells are locked and which formulas are hidden: what is pasted into a field or
// cleared from it must not lock the field, and new formats must not unlock other cells.
import { KC, KR } from '../core/index.ts'
import { cellsIn } from '../snapshot/cells.ts'
import type { Rect, Style, StylePatch } from '../types.ts'
import type { Formula } from '../workbook/formula.ts'
import type { Sheet } from '../workbook/sheet.ts'
import { EMPTY_STYLE, mergeStyle } from '../workbook/style.ts'
import { hidesFormula } from './locked.ts'

const guardOf = ({ locked, hidden }: Style): StylePatch => ({
  locked: locked === false ? false : null,
  hidden: hidden || null,
})
const isAlike = (a: Style, b: Style): boolean =>
  (a.locked === false) === (b.locked === false) && !a.hidden === !b.hidden

/** Gives whole rows or columns back what they had. */
function putLayerBack(before: ReadonlyMap<number, Style>, styles: Map<number, Style>): void {
  for (const i of new Set([...before.keys(), ...styles.keys()])) {
    const [was, now] = [before.get(i) ?? EMPTY_STYLE, styles.get(i) ?? EMPTY_STYLE]
    if (isAlike(was, now)) continue
    const kept = mergeStyle(now, guardOf(was))
    if (kept) styles.set(i, kept)
    else styles.delete(i)
  }
}

/** The formulas of some areas by place, if protection hides one of them; else null. */
function secretsIn(sheet: Sheet, rects: readonly Rect[]): { all: Map<number, Formula>; hidden: Set<number> } | null {
  const all = new Map<number, Formula>()
  const hidden = new Set<number>()
  for (const rect of rects) {
    for (const { key, r, c, formula } of cellsIn(sheet, rect)) {
      if (!formula) continue
      all.set(key, formula)
      if (hidesFormula(sheet, r, c)) hidden.add(key)
    }
  }
  return hidden.size > 0 ? { all, hidden } : null
}

/** Hides formulas that came to other places when hidden ones have left theirs. */
function hideMoved(
  sheet: Sheet,
  rects: readonly Rect[],
  { all, hidden }: NonNullable<ReturnType<typeof secretsIn>>,
): void {
  const isThere = (key: number): boolean => sheet.getCell(KR(key), KC(key))?.formula === all.get(key)
  if ([...hidden].every(isThere)) return
  for (const rect of rects) {
    for (const { key, r, c, formula } of cellsIn(sheet, rect)) {
      if (formula && formula !== all.get(key) && !hidesFormula(sheet, r, c))
        sheet.wb.setStyle(sheet, r, c, { hidden: true })
    }
  }
}

/** Looks at the cells of some areas before a change; the operation that it returns puts their locks back after it. */
export function keepLocks(sheet: Sheet, rects: readonly Rect[]): () => void {
  const [rows, cols, all] = [new Map(sheet.rowStyles), new Map(sheet.colStyles), sheet.allStyle ?? EMPTY_STYLE]
  const layerAt = (r: number, c: number): Style => rows.get(r) ?? cols.get(c) ?? all
  // Only those cells have to be known that differ from their row, column or sheet.
  const own = new Map<number, Style>()
  for (const rect of rects) {
    for (const { key, r, c, style } of cellsIn(sheet, rect)) {
      if (style && !isAlike(style, layerAt(r, c))) own.set(key, style)
    }
  }
  const secrets = secretsIn(sheet, rects)
  return () => {
    putLayerBack(rows, sheet.rowStyles)
    putLayerBack(cols, sheet.colStyles)
    const now = sheet.allStyle ?? EMPTY_STYLE
    if (!isAlike(all, now)) sheet.allStyle = mergeStyle(now, guardOf(all))
    const changed = new Set(own.keys())
    for (const rect of rects) for (const { key, style } of cellsIn(sheet, rect)) if (style) changed.add(key)
    for (const key of changed) {
      const [r, c] = [KR(key), KC(key)]
      const was = own.get(key) ?? layerAt(r, c)
      if (!isAlike(was, sheet.getStyle(r, c))) sheet.wb.setStyle(sheet, r, c, guardOf(was))
    }
    if (secrets) hideMoved(sheet, rects, secrets)
  }
}
