// What stands in a cell, as it travels to another one: inputs together with their values and formulas as
// trees, so that a text never turns into a number on its way.
import { KC, KEY, KR } from '../../core/index.ts'
import { holdsKey } from '../../core/rects.ts'
import { countsHours, withHours } from '../../format/index.ts'
import { follows, isKept, keptFormula, print, shiftAst } from '../../parser/index.ts'
import type { CellValue, Node, Rect, Style } from '../../types.ts'
import { canFollow } from '../../workbook/known-sources.ts'
import type { CellNote } from '../../workbook/records.ts'
import type { CellPos } from '../../workbook/selection.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { EMPTY_STYLE } from '../../workbook/style.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { hidesFormula } from '../locked.ts'

/** Recalculation waits for the caller, and no input changes a format. */
export const WITHOUT_RECALC = { recalc: false, keepFormat: true }

/** A cell as it was read. */
export interface Contents {
  r: number
  c: number
  f: Node | null
  /** The formula whose result comes alone. */
  was?: Node
  input: string | null
  /** What it shows; of a part of a spilled array there is no more than that. */
  value: CellValue
  /** It is such a part, and the array's formula is among the cells that are read: that one fills it again. */
  isFilled: boolean
  /** The format that shows. */
  style: Style | undefined
  note: CellNote | undefined
  link: string | undefined
}

/** What is read of a blank cell, except for its place. */
export const BLANK: Omit<Contents, 'r' | 'c'> = {
  f: null,
  input: null,
  value: null,
  isFilled: false,
  style: undefined,
  note: undefined,
  link: undefined,
}

/** Reads one of some cells; `isRead` tells which ones are read. */
export function readCell(sheet: Sheet, r: number, c: number, isRead = (_key: number): boolean => false): Contents {
  const cell = sheet.getCell(r, c)
  const style = sheet.getStyle(r, c)
  const key = KEY(r, c)
  const array = cell?.hasInput ? undefined : sheet.spillCells.get(key)
  return {
    r,
    c,
    f: cell?.f ?? null,
    input: cell?.f ? null : (cell?.input ?? null),
    value: sheet.getValue(r, c),
    isFilled: array !== undefined && isRead(array),
    style: style === EMPTY_STYLE ? undefined : style,
    note: sheet.comments.get(key),
    link: sheet.links.get(key),
  }
}

/** Reads the cells of a rectangle as they are copied: of formulas that protection keeps secret only the values. */
export function copiedFrom(sheet: Sheet, rect: Rect): (key: number) => Contents {
  const isHere = (key: number): boolean => holdsKey(rect, key)
  if (!sheet.protection) return key => readCell(sheet, KR(key), KC(key), isHere)
  const isShown = (key: number): boolean => !hidesFormula(sheet, KR(key), KC(key))
  return key => {
    const cell = readCell(sheet, KR(key), KC(key), other => isHere(other) && isShown(other))
    return cell.f && !isShown(key) ? { ...cell, f: null } : cell
  }
}

/** Gives a cell a format of its own, or none. Comes before its contents: the format decides how a text is written. */
export function putStyle(sheet: Sheet, r: number, c: number, style: Style | undefined): void {
  if (sheet.getCell(r, c)?.style !== style) sheet.wb.setStyleObj(sheet, r, c, style)
}

/**
 * Has a number show as what it is where formats are kept: a cell without a number format takes the one that the number
 * comes with, as when it is typed there. A date would be any number else.
 */
export function showNumber(sheet: Sheet, r: number, c: number, { value, style }: Shown): void {
  const numFmt = style?.numFmt
  if (typeof value !== 'number' || !numFmt || numFmt === '@') return
  if ((sheet.getStyle(r, c).numFmt ?? 'General') === 'General') sheet.wb.setStyle(sheet, r, c, { numFmt })
}

/** Has hours go on past 24 in a cell that keeps its format, where they did so before. */
export function keepHours(sheet: Sheet, r: number, c: number, { style }: Shown): void {
  if (!countsHours(style?.numFmt)) return
  const { numFmt = 'General' } = sheet.getStyle(r, c)
  const kept = withHours(numFmt, style!.numFmt)
  if (kept !== numFmt) sheet.wb.setStyle(sheet, r, c, { numFmt: kept })
}
type Shown = Pick<Contents, 'value' | 'style'>

/** Whether a cell holds a formula already that can't be calculated, and is written the same. */
function holdsKept(sheet: Sheet, r: number, c: number, formula: Node): boolean {
  const own = sheet.getCell(r, c)?.f
  return !!own && isKept(own) && print(keptFormula(own)) === print(keptFormula(formula))
}

const copiedValues = new WeakMap<Workbook, CellPos>()
/**
 * The cell whose formula was copied last as its value into a workbook, because it can't be
 * calculated; a new record each time.
 */
export const lastCopiedValue = (wb: Workbook): CellPos | undefined => copiedValues.get(wb)

/** Stores the input of a cell in another one, relative references moved by some rows and columns. */
export function writeInput(sheet: Sheet, r: number, c: number, from: Contents, dr: number, dc: number): void {
  const { wb } = sheet
  const { f, input, value, isFilled } = from
  if (f && isKept(f)) {
    // It holds the value of its own cell only. Filled again over its like, each keeps what it has.
    const copy = shiftAst(f, dr, dc)
    if (holdsKept(sheet, r, c, copy)) return
    if (follows(f) && canFollow(copy, sheet)) {
      wb.setFormulaAst(sheet, r, c, copy, WITHOUT_RECALC)
      return
    }
    wb.setValue(sheet, r, c, value, WITHOUT_RECALC)
    copiedValues.set(wb, { r: from.r, c: from.c })
  } else if (f) wb.setFormulaAst(sheet, r, c, shiftAst(f, dr, dc), WITHOUT_RECALC)
  else if (isFilled) wb.setLiteral(sheet, r, c, null, null, WITHOUT_RECALC)
  // The format of the new place may read a text as something else.
  else if (input === null || typeof value === 'string') wb.setValue(sheet, r, c, value, WITHOUT_RECALC)
  else wb.setLiteral(sheet, r, c, input, value, WITHOUT_RECALC)
}
