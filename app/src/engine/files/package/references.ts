// A1 texts as package parts write them: the `ref` and `sqref` of elements, and the formulas of names
// that stand for areas.
import { addr, MAX_COLS, MAX_ROWS, nameToCol, rangeToString } from '../../core/index.ts'
import { inApostrophes } from '../../core/texts.ts'
import type { Rect, SheetRect } from '../../types.ts'
import type { Workbook } from '../../workbook/workbook.ts'

/** The cell of an A1 text such as B7 or $B$7; null for any other text, and for cells beyond the sheet. */
export function decodeRef(text: string): { r: number; c: number } | null {
  const found = /^\$?([A-Za-z]{1,3})\$?(\d{1,7})$/.exec(text)
  if (!found) return null
  const r = Number(found[2]) - 1
  const c = nameToCol(found[1]!)
  return r >= 0 && r < MAX_ROWS && c < MAX_COLS ? { r, c } : null
}

const isColumns = /^\$?([A-Za-z]{1,3}):\$?([A-Za-z]{1,3})$/
const isRows = /^\$?(\d{1,7}):\$?(\d{1,7})$/

/** The rectangle of an A1 text without a sheet, cut to the sheet; null for anything else. */
export function decodeRange(text: string): Rect | null {
  const [first = '', second = first] = text.split(':')
  const a = corner(first)
  const b = corner(second)
  if (a && b) return cut(Math.min(a.r, b.r), Math.min(a.c, b.c), Math.max(a.r, b.r), Math.max(a.c, b.c))
  const columns = isColumns.exec(text)
  if (columns) return cut(0, nameToCol(columns[1]!), MAX_ROWS - 1, nameToCol(columns[2]!))
  const rows = isRows.exec(text)
  return rows ? cut(Number(rows[1]) - 1, 0, Number(rows[2]) - 1, MAX_COLS - 1) : null
}

/** A corner as written, which may lie beyond the sheet. */
function corner(text: string): { r: number; c: number } | null {
  const found = /^\$?([A-Za-z]{1,3})\$?(\d{1,10})$/.exec(text)
  return found && { r: Number(found[2]) - 1, c: nameToCol(found[1]!) }
}

/** The areas of a `sqref`; those that can't be read are left out. */
export const areasOf = (sqref: string | undefined): Rect[] =>
  (sqref ?? '')
    .trim()
    .split(/\s+/)
    .map(decodeRange)
    .filter(area => area !== null)

/** The cell for which the formulas of a rule are written in files: the top left corner of all its areas together. */
export const cornerOf = (areas: readonly Rect[]): { r: number; c: number } => ({
  r: areas.reduce((least, { r1 }) => Math.min(least, r1), MAX_ROWS),
  c: areas.reduce((least, { c1 }) => Math.min(least, c1), MAX_COLS),
})

function cut(r1: number, c1: number, r2: number, c2: number): Rect | null {
  const rect = { r1, c1, r2: Math.min(r2, MAX_ROWS - 1), c2: Math.min(c2, MAX_COLS - 1) }
  return r1 >= 0 && c1 >= 0 && r1 <= rect.r2 && c1 <= rect.c2 ? rect : null
}

export const encodeRange = ({ r1, c1, r2, c2 }: Rect): string => rangeToString(r1, c1, r2, c2)

/** An area in a name's formula: the sheet in quotes, and "$" before every row and column. */
export function absoluteArea(sheet: string, { r1, c1, r2, c2 }: Rect): string {
  const start = addr(r1, c1, true, true)
  return `${inApostrophes(sheet)}!${r1 === r2 && c1 === c2 ? start : `${start}:${addr(r2, c2, true, true)}`}`
}

/** The areas of a list such as 'Sales, EU'!$A$1,Sheet2!$B$2: cut at commas outside quotes and brackets. */
export function splitAreas(list: string): string[] {
  const text = list.trim()
  const inner = text.startsWith('(') && text.endsWith(')') ? text.slice(1, -1) : text
  return (inner.match(/(?:'(?:[^']|'')*'|\([^()]*\)|[^,'])+/g) ?? []).map(area => area.trim())
}

/** An area with its sheet as written: the name without its quotes, undefined where none is named. */
export function splitSheet(area: string): { sheet: string | undefined; range: string } {
  const bang = area.lastIndexOf('!')
  if (bang < 0) return { sheet: undefined, range: area }
  const name = area.slice(0, bang)
  const sheet = /^'.*'$/s.test(name) ? name.slice(1, -1).replaceAll("''", "'") : name
  return { sheet, range: area.slice(bang + 1) }
}

/** Whether files can hold a defined name: it must not read as a cell in either notation. */
export const canBeName = (name: string): boolean =>
  name.length <= 255 && !decodeRef(name) && !/^(?:R\d*C\d*|R\d*|C\d*)$/i.test(name)

/** The range that a name of the workbook stands for, when it is exactly that. */
export function nameRange(wb: Workbook, name: string): SheetRect | null {
  const formula = wb.getName(name)?.formula.replace(/^=/, '')
  if (!formula || !/^(?:'(?:[^']|'')+'|[^!'\s]+)![^!:]+:[^!:]+$/.test(formula)) return null
  const { sheet: sheetName = '', range } = splitSheet(formula)
  const sheet = wb.getSheet(sheetName)
  const corners = range.split(':').every(text => decodeRef(text))
  const rect = corners ? decodeRange(range) : null
  return sheet && rect ? { sheet, ...rect } : null
}
