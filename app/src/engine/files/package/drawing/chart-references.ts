// References of charts to the cells that they show, as texts of a file.
import { addr, colToName, isWholeCol, quoteSheetInFile } from '../../../core/index.ts'
import { sameRect } from '../../../core/rects.ts'
import type { OwnValues } from '../../../drawing/records.ts'
import type { Rect, SheetRef } from '../../../types.ts'
import { areaNamed, cellsNamed } from '../../../workbook/named-references.ts'
import { validName } from '../../../workbook/names.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import { decodeRange, splitAreas, splitSheet } from '../references.ts'

/** A reference as it is read: it names its sheet, which has a number only when all sheets are there (`keptRef`). */
export type NamedRef = SheetRef & {
  sheetName: string
  /** What a title showed when it was saved; it stays where there is no such sheet. */
  shown?: string
  /** What a series showed when it was saved, for cells of other workbooks. */
  saved?: OwnValues
  /** What stands for the cells, where that is no plain rectangle: it is looked up when the workbook is there. */
  lookup?: string
}

/** The sheet of a reference; null when it is gone. */
export function sheetOfRef(home: Sheet, { s }: SheetRef): Sheet | null {
  return s === null || s === undefined || s === home.uid ? home : home.wb.sheetByUid(s)
}

function areaText(sheet: string, ref: SheetRef): string {
  const { r1, c1, r2, c2 } = ref
  const first = addr(r1, c1, true, true)
  const area = isWholeCol(ref) ? `$${colToName(c1)}:$${colToName(c2)}` : `${first}:${addr(r2, c2, true, true)}`
  return `${quoteSheetInFile(sheet)}!${r1 === r2 && c1 === c2 ? first : area}`
}

/** Single cells as areas: those that follow each other down a column or along a row are one. */
function joined(cells: readonly [r: number, c: number][]): Rect[] {
  const areas: Rect[] = []
  for (const [r, c] of cells) {
    const last = areas.at(-1)
    if (last && r === last.r2 + 1 && c === last.c1 && last.c1 === last.c2) last.r2 = r
    else if (last && c === last.c2 + 1 && r === last.r1 && last.r1 === last.r2) last.c2 = c
    else areas.push({ r1: r, c1: c, r2: r, c2: c })
  }
  return areas
}

/** The text of a reference on a sheet. */
export function refText(sheet: string, ref: SheetRef): string {
  if (!ref.cells) return areaText(sheet, ref)
  const areas = joined(ref.cells).map(area => areaText(sheet, area))
  return areas.length === 1 ? areas[0]! : `(${areas.join(',')})`
}

/** The sheet from which the name of a reference to cells of `sheet` is seen. */
export const nameHome = (sheet: Sheet, { namedOn }: SheetRef): Sheet =>
  (namedOn === undefined ? null : sheet.wb.sheetByUid(namedOn)) ?? sheet

/** The same for the points of a chart: the name of their cells, as long as it stands for them. */
export function pointsText(sheet: Sheet, ref: SheetRef): string {
  const area = cellsNamed(sheet.wb, ref)
  const isNamed = area?.sheet === sheet && sameRect(area, ref)
  return isNamed ? `${quoteSheetInFile(nameHome(sheet, ref).name)}!${ref.name}` : refText(sheet.name, ref)
}

/** The cells of a text: one rectangle, whole columns, or what can only be looked up in the finished workbook. */
export function parseRef(text: string | undefined): NamedRef | null {
  const areas = splitAreas(text ?? '').map(splitSheet)
  const [first] = areas
  const later: NamedRef = { r1: 0, c1: 0, r2: 0, c2: 0, sheetName: '', lookup: text ?? '' }
  if (!first) return null
  if (
    areas.length > 1 ||
    !/^\$?[A-Z]{1,3}\$?\d+(?::\$?[A-Z]{1,3}\$?\d+)?$|^\$?[A-Z]{1,3}:\$?[A-Z]{1,3}$/i.test(first.range)
  )
    return later
  const rect = decodeRange(first.range)
  return rect ? { ...rect, sheetName: first.sheet ?? '' } : later
}

/** Cells of several areas are listed one by one; of more than these only the first area is taken. */
const MOST_CELLS = 20_000

/** The cells that a text of a chart stands for in a workbook; null when they are not there. */
export function cellsOfText(home: Sheet, text: string): SheetRef | null {
  const areas = splitAreas(text).map(area => areaNamed(home, area))
  const [first] = areas
  if (!first || !areas.every(area => area?.sheet === first.sheet)) return null
  const { sheet, r1, c1, r2, c2 } = first
  const ref: SheetRef = { r1, c1, r2, c2, s: sheet === home ? null : sheet.uid }
  if (areas.length === 1) return ref
  const count = areas.reduce((sum, area) => sum + (area!.r2 - area!.r1 + 1) * (area!.c2 - area!.c1 + 1), 0)
  if (count > MOST_CELLS) return ref
  const cells: [number, number][] = []
  for (const area of areas) {
    for (let r = area!.r1; r <= area!.r2; r++) for (let c = area!.c1; c <= area!.c2; c++) cells.push([r, c])
  }
  return { ...ref, cells }
}

/** Whether something that shows cells still names their sheet, as it was read. */
export const isNamed = (ref: object): ref is NamedRef => 'sheetName' in ref

/** A reference as the workbook keeps it, seen from a sheet; null when its cells are not there. */
export function keptRef<T extends object>(home: Sheet, ref: T): T | SheetRef | null {
  if (!isNamed(ref)) return ref
  const { sheetName, lookup, shown, saved, ...cells } = ref
  if (lookup !== undefined) {
    const found = cellsOfText(home, lookup)
    const { sheet: from = '', range: name } = splitSheet(lookup)
    return found && validName(name) ? { ...found, name, namedOn: (home.wb.getSheet(from) ?? home).uid } : found
  }
  const sheet = sheetName ? home.wb.getSheet(sheetName) : home
  return sheet && { ...cells, s: sheet === home ? null : sheet.uid }
}
