// Shapes that show the text of a cell, as cards on dashboards do.
import { isErr } from '../core/index.ts'
import type { DrawingObject, ShapeObject } from '../drawing/records.ts'
import { uncoloredText } from '../format/index.ts'
import type { SheetRef } from '../types.ts'
import type { Sheet } from './sheet.ts'

/** What the first cell of a reference shows, seen from a sheet; null when its sheet is gone. */
export function cellText(home: Sheet, { s, r1, c1 }: SheetRef): string | null {
  const sheet = s === null || s === undefined ? home : home.wb.sheetByUid(s)
  if (!sheet) return null
  const value = sheet.getValue(r1, c1)
  if (value === null) return ''
  return isErr(value) ? value.code : uncoloredText(value, sheet.getStyle(r1, c1).numFmt)
}

const shown = new WeakMap<ShapeObject, ShapeObject>()

/** A shape with the text that it shows; the same record until that changes. */
export function withCellText(o: ShapeObject, home: Sheet): ShapeObject {
  const { textCell, textPlace, text: own = '' } = o
  const said = textCell && textPlace !== null ? cellText(home, textCell) : null
  if (said === null) return o
  const [from, to] = textPlace ?? [0, own.length]
  const text = own.slice(0, from) + said + own.slice(to)
  if (text === own) return o
  const known = shown.get(o)
  if (known?.text === text) return known
  const now: ShapeObject = { ...o, text, ...(textPlace && { textPlace: [from, from + said.length] }) }
  shown.set(o, now)
  return now
}

/** Unties a shape whose cell was deleted. It says what a formula would: another cell is in that place now. */
export function loseCell(o: ShapeObject): void {
  const { textPlace, text = '' } = o
  const [from, to] = textPlace ?? [0, text.length]
  if (textPlace !== null) o.text = `${text.slice(0, from)}#REF!${text.slice(to)}`
  delete o.textCell
  delete o.textPlace
}

/** The shapes among some objects and their members that are tied to cells, in the order of the file. */
export function* cellShapes(objects: readonly DrawingObject[]): Generator<ShapeObject & { textCell: SheetRef }> {
  for (const o of objects) {
    if (o.kind === 'group') yield* cellShapes(o.children)
    else if (o.kind === 'shape' && o.textCell) yield o as ShapeObject & { textCell: SheetRef }
  }
}
