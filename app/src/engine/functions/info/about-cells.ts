// Where a value comes from: references, cells and what they look like, sheets, and the program itself.
import { addr, ERR, isErr, RangeRef } from '../../core/index.ts'
import { evaluate } from '../../evaluate/index.ts'
import { def, eachCell, str, takes } from '../../evaluate/services.ts'
import type { EvalContext, Value } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { keyword } from '../text/characters.ts'

def('ISREF', ([node], ctx) => node !== undefined && evaluate(node, ctx) instanceof RangeRef, { lazy: true })

def('ISFORMULA', ([reference]) =>
  reference instanceof RangeRef
    ? eachCell(reference, (r, c) => reference.sheet.getCell(r, c)?.isFormula ?? false)
    : ERR.VALUE,
)

function sheetOf(value: Value, ctx: EvalContext): Sheet | null {
  if (value === undefined) return ctx.sheet
  if (value instanceof RangeRef) return value.sheet
  const name = str(value)
  return isErr(name) ? null : ctx.wb.getSheet(name)
}

def(
  'SHEET',
  ([value], ctx) => {
    const sheet = sheetOf(value, ctx)
    return sheet ? ctx.wb.sheets.indexOf(sheet) + 1 : ERR.NA
  },
  { min: 0, max: 1 },
)
def('SHEETS', ([reference], ctx) => (reference instanceof RangeRef ? 1 : ctx.wb.sheets.length), { min: 0, max: 1 })

interface Place {
  sheet: Sheet
  r: number
  c: number
}

function kindOfCell({ sheet, r, c }: Place): string {
  const value = sheet.getValue(r, c)
  return value === null ? 'b' : typeof value === 'string' ? 'l' : 'v'
}

/** The file and sheet of a cell, as in C:\Ann\[Budget.xlsx]May: formulas cut the sheet's name out behind the "]". */
function fileAndSheet({ sheet }: Place): string {
  const { filePath } = sheet.wb
  const name = Math.max(filePath.lastIndexOf('/'), filePath.lastIndexOf('\\')) + 1
  return filePath && `${filePath.slice(0, name)}[${filePath.slice(name)}]${sheet.name}`
}

/** Pixels of one character of a column's width. */
const CHARACTER_WIDTH = 7

/** What CELL tells, by its info_type. */
const CELL_INFO: ReadonlyMap<string, (at: Place) => Value> = new Map<string, (at: Place) => Value>([
  ['address', ({ r, c }) => addr(r, c, true, true)],
  ['row', ({ r }) => r + 1],
  ['col', ({ c }) => c + 1],
  ['contents', ({ sheet, r, c }) => sheet.getValue(r, c)],
  ['type', kindOfCell],
  ['filename', fileAndSheet],
  ['sheetname', ({ sheet }) => sheet.name],
  ['format', ({ sheet, r, c }) => sheet.getStyle(r, c).numFmt ?? 'G'],
  ['width', ({ sheet, c }) => Math.round(sheet.colWidth(c) / CHARACTER_WIDTH)],
])

/** The top-left cell of a reference; without one the formula's own cell. */
function placeOf(reference: Value, { sheet, row = -1, col = -1 }: EvalContext): Place | null {
  if (reference instanceof RangeRef) return { sheet: reference.sheet, r: reference.r1, c: reference.c1 }
  return row >= 0 && col >= 0 ? { sheet, r: row, c: col } : null
}

def(
  'CELL',
  ([infoType, reference], ctx) => {
    const type = keyword(infoType)
    if (isErr(type)) return type
    const tell = CELL_INFO.get(type)
    const place = placeOf(reference, ctx)
    return tell && place ? tell(place) : ERR.VALUE
  },
  { min: 1, max: 2, volatile: true },
)

/** What INFO tells, by its type_text. */
const SYSTEM_INFO: ReadonlyMap<string, Value> = new Map<string, Value>([
  ['osversion', 'Windows'],
  ['system', 'pcdos'],
  ['release', 'Quintabel 1.0'],
  ['recalc', 'Automatic'],
  ['numfile', 1],
])
def(
  'INFO',
  takes([keyword], ([type]) => SYSTEM_INFO.get(type) ?? ERR.VALUE),
  { volatile: true },
)
