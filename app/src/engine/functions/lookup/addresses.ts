// Rows, columns and addresses of references, and what a cell's formula or link says.

import { addr, ERR, isErr, Matrix, quoteSheet, RangeRef, toBool, wholePart } from '../../core/index.ts'
import { hidesFormula } from '../../edit/locked.ts'
import { def, deref1, eachCell, num, optNum, sizeOf, str, toMatrix } from '../../evaluate/services.ts'
import type { Value } from '../../types.ts'

def(
  'ROW',
  ([v], ctx) => {
    if (v === undefined) return (ctx.row ?? 0) + 1
    if (!(v instanceof RangeRef)) return isErr(v) ? v : ERR.VALUE
    return v.rows === 1 ? v.r1 + 1 : Matrix.fill(v.rows, 1, r => v.r1 + r + 1)
  },
  { max: 1 },
)
def(
  'COLUMN',
  ([v], ctx) => {
    if (v === undefined) return (ctx.col ?? 0) + 1
    if (!(v instanceof RangeRef)) return isErr(v) ? v : ERR.VALUE
    return v.cols === 1 ? v.c1 + 1 : Matrix.fill(1, v.cols, (_, c) => v.c1 + c + 1)
  },
  { max: 1 },
)

/** ROWS and COLUMNS: a size, whatever it is the size of. */
function defSize(name: string, size: (area: { rows: number; cols: number }) => number): void {
  def(
    name,
    ([v]) => {
      if (v instanceof RangeRef || v instanceof Matrix) return size(v instanceof Matrix ? sizeOf(v) : v)
      return isErr(v) ? v : 1
    },
    { min: 1, max: 1 },
  )
}
defSize('ROWS', area => area.rows)
defSize('COLUMNS', area => area.cols)

def('AREAS', ([v]) => {
  if (v instanceof RangeRef) return 1
  return isErr(v) ? v : ERR.VALUE
})

def(
  'ADDRESS',
  ([rowNumber, colNumber, kind, style, sheet]) => {
    const row = num(rowNumber)
    const col = num(colNumber)
    const absolute = optNum(kind, 1)
    if (isErr(row) || isErr(col) || isErr(absolute) || row < 1 || col < 1) return ERR.VALUE
    const name = sheet === undefined ? '' : str(sheet)
    if (isErr(name)) return name
    const prefix = sheet === undefined ? '' : `${quoteSheet(name)}!`
    const r = wholePart(row)
    const c = wholePart(col)
    const absRow = absolute === 1 || absolute === 2
    const absCol = absolute === 1 || absolute === 3
    if (style !== undefined && toBool(deref1(style)) === false) {
      return `${prefix}R${absRow ? r : `[${r}]`}C${absCol ? c : `[${c}]`}`
    }
    return prefix + addr(r - 1, c - 1, absRow, absCol)
  },
  { min: 2, max: 5, lift: 'all' },
)

def(
  'TRANSPOSE',
  ([v]) => {
    const m = toMatrix(v)
    return Matrix.fill(m.cols, m.rows, (r, c) => m.get(c, r))
  },
  { min: 1, max: 1 },
)

def('HYPERLINK', ([link, text]: Value[]) => (text === undefined ? link : text), { min: 1, max: 2, lift: 'all' })

def(
  'FORMULATEXT',
  ([v]) => {
    if (!(v instanceof RangeRef)) return ERR.NA
    return eachCell(v, (r, c) => {
      const cell = v.sheet.getCell(r, c)
      return cell?.isFormula && !hidesFormula(v.sheet, r, c) ? cell.input : ERR.NA
    })
  },
  // A sheet can become protected without an edit of the cell.
  { min: 1, max: 1, volatile: true },
)
