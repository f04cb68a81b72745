// The values that charts keep of the cells they show, for programs that paint them before calculating.
import { isErr } from '../../core/index.ts'
import { formatValue } from '../../format/index.ts'
import type { SheetRef } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { sheetOfRef } from './drawing/chart-references.ts'

/** Values after which no further row is taken. */
const MOST_VALUES = 5000

/** The cells of a reference, row by row; whole rows, until there are enough. */
function cellsOf({ r1, c1, r2, c2, cells }: SheetRef): [r: number, c: number][] {
  if (cells) return cells
  const found: [number, number][] = []
  for (let r = r1; r <= r2 && found.length < MOST_VALUES; r++) for (let c = c1; c <= c2; c++) found.push([r, c])
  return found
}

/** What each cell of a data reference gives, seen from a sheet; nothing when the cells' own sheet is gone. */
function eachCell<T>(
  home: Sheet,
  ref: SheetRef | null | undefined,
  read: (sheet: Sheet, r: number, c: number) => T,
): T[] {
  const sheet = ref && sheetOfRef(home, ref)
  return sheet ? cellsOf(ref).map(([r, c]) => read(sheet, r, c)) : []
}

/** The numbers of a data reference seen from a sheet; null for whatever is no number. */
export const numbersOf = (home: Sheet, ref: SheetRef | null | undefined): (number | null)[] =>
  eachCell(home, ref, (sheet, r, c) => {
    const value = sheet.getValue(r, c)
    return typeof value === 'number' ? value : null
  })

/** The texts of a data reference seen from a sheet, as the cells show them. */
export const textsOf = (home: Sheet, ref: SheetRef | null | undefined): string[] =>
  eachCell(home, ref, (sheet, r, c) => {
    const value = sheet.getValue(r, c)
    if (value === null) return ''
    return isErr(value) ? value.code : formatValue(value, sheet.getStyle(r, c).numFmt).text
  })

/** Whether a cell shows on its sheet. */
const isShown = (sheet: Sheet, r: number, c: number): boolean => !sheet.isRowHidden(r) && !sheet.hiddenCols.has(c)

const onlyShown = (home: Sheet, ref: SheetRef): SheetRef => {
  const sheet = sheetOfRef(home, ref)
  if (!sheet || sheet.hiddenRows.size + sheet.filteredRows.size + sheet.hiddenCols.size === 0) return ref
  return { ...ref, cells: cellsOf(ref).filter(([r, c]) => isShown(sheet, r, c)) }
}
/** The same without hidden cells, which charts leave out. */
export const shownNumbers = (home: Sheet, ref: SheetRef): (number | null)[] => numbersOf(home, onlyShown(home, ref))
export const shownTexts = (home: Sheet, ref: SheetRef): string[] => textsOf(home, onlyShown(home, ref))
