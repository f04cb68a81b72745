// The texts that Address gives.
import { addr, colToName, isWholeCol, isWholeRow, quoteSheet } from '../../../core/index.ts'
import { inApostrophes } from '../../../core/texts.ts'
import type { Rect } from '../../../types.ts'
import type { MacroArgs, Runtime } from '../../language/index.ts'
import { arg, bool, num } from '../model-object.ts'
import type { XRange } from './range.ts'

const R1C1 = -4150

/** The A1 text of a rectangle. A single whole column is written as two, such as $B:$B. */
export function a1Text(rect: Readonly<Rect>, absRow = true, absCol = true): string {
  const { r1, c1, r2, c2 } = rect
  const col = absCol ? '$' : ''
  const row = absRow ? '$' : ''
  if (isWholeCol(rect)) return `${col}${colToName(c1)}:${col}${colToName(c2)}`
  if (isWholeRow(rect)) return `${row}${r1 + 1}:${row}${r2 + 1}`
  const first = addr(r1, c1, absRow, absCol)
  return r1 === r2 && c1 === c2 ? first : `${first}:${addr(r2, c2, absRow, absCol)}`
}

function r1c1Text(rect: Readonly<Rect>): string {
  const [r1, c1, r2, c2] = [rect.r1 + 1, rect.c1 + 1, rect.r2 + 1, rect.c2 + 1]
  if (isWholeCol(rect)) return c1 === c2 ? `C${c1}` : `C${c1}:C${c2}`
  if (isWholeRow(rect)) return r1 === r2 ? `R${r1}` : `R${r1}:R${r2}`
  return r1 === r2 && c1 === c2 ? `R${r1}C${c1}` : `R${r1}C${c1}:R${r2}C${c2}`
}

export function addressOf(range: XRange, args: MacroArgs, rt: Runtime): string {
  const flag = (place: number, name: string, otherwise: boolean): boolean => {
    const value = arg(args, place, name)
    return value === undefined ? otherwise : bool(value, rt)
  }
  const absRow = flag(0, 'rowabsolute', true)
  const absCol = flag(1, 'columnabsolute', true)
  const style = arg(args, 2, 'referencestyle')
  const text = range.areas
    .map(area => (style !== undefined && num(style, rt) === R1C1 ? r1c1Text(area) : a1Text(area, absRow, absCol)))
    .join(',')
  if (!flag(3, 'external', false)) return text
  const book = range.om.env.workbookName()
  const { name } = range.sheet
  const place = `[${book}]${name}`
  const isPlain = quoteSheet(name) === name && quoteSheet(book) === book
  return `${isPlain ? place : inApostrophes(place)}!${text}`
}
