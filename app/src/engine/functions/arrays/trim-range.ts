// TRIMRANGE: a reference or array without the empty rows and columns at its edges.
import { ERR, isErr, Matrix, RangeRef } from '../../core/index.ts'
import { def, numberIfGiven, type Reader, toMatrix } from '../../evaluate/services.ts'
import type { Rect, Value } from '../../types.ts'

/** Which edges to trim, as bits. */
const LEADING = 1
const TRAILING = 2
const BOTH = 3

const isBlank = (v: Value): boolean => v === null || v === undefined || v === ''

/** A rectangle cut to what its non-blank values cover, at the edges asked for; null when nothing is left. */
function trimmed(whole: Rect, filled: Rect | null, rows: number, cols: number): Rect | null {
  if (rows === 0 && cols === 0) return whole
  return (
    filled && {
      r1: rows & LEADING ? filled.r1 : whole.r1,
      c1: cols & LEADING ? filled.c1 : whole.c1,
      r2: rows & TRAILING ? filled.r2 : whole.r2,
      c2: cols & TRAILING ? filled.c2 : whole.c2,
    }
  )
}

/** Grows around the non-blank values it is shown. */
class FilledPart {
  rect: Rect | null = null
  add(v: Value, r: number, c: number): void {
    if (isBlank(v)) return
    const { r1, c1, r2, c2 } = this.rect ?? { r1: r, c1: c, r2: r, c2: c }
    this.rect = { r1: Math.min(r1, r), c1: Math.min(c1, c), r2: Math.max(r2, r), c2: Math.max(c2, c) }
  }
}

function trimReference({ sheet, r1, c1, r2, c2 }: RangeRef, rows: number, cols: number): Value {
  const used = sheet.usedBounds()
  const inUse = new RangeRef(sheet, r1, c1, Math.min(r2, Math.max(used.r2, r1)), Math.min(c2, Math.max(used.c2, c1)))
  const filled = new FilledPart()
  inUse.each((v, r, c) => {
    filled.add(v, r, c)
    return undefined
  })
  const rest = trimmed(inUse, filled.rect, rows, cols)
  return rest ? new RangeRef(sheet, rest.r1, rest.c1, rest.r2, rest.c2) : ERR.CALC
}

function trimArray(array: Matrix, rows: number, cols: number): Value {
  const filled = new FilledPart()
  for (let r = 0; r < array.rows; r++) for (let c = 0; c < array.cols; c++) filled.add(array.get(r, c), r, c)
  const rest = trimmed({ r1: 0, c1: 0, r2: array.rows - 1, c2: array.cols - 1 }, filled.rect, rows, cols)
  if (!rest) return ERR.CALC
  return new Matrix(array.data.slice(rest.r1, rest.r2 + 1).map(line => line.slice(rest.c1, rest.c2 + 1)))
}

function trimRange(v: Value, rows: number, cols: number): Value {
  if (v instanceof RangeRef) return trimReference(v, rows, cols)
  return isErr(v) ? v : trimArray(toMatrix(v), rows, cols)
}

/** Edges to trim; both when left out. */
const edges: Reader<number> = v => {
  const mode = numberIfGiven(BOTH)(v)
  return isErr(mode) || [0, LEADING, TRAILING, BOTH].includes(mode) ? mode : ERR.VALUE
}

def(
  'TRIMRANGE',
  ([range, trimRows, trimCols]) => {
    if (isErr(range)) return range
    const rows = edges(trimRows)
    if (isErr(rows)) return rows
    const cols = edges(trimCols)
    return isErr(cols) ? cols : trimRange(range, rows, cols)
  },
  { min: 1, max: 3 },
)
def('_TRO_ALL', ([range]) => trimRange(range, BOTH, BOTH), { min: 1, max: 1 })
def('_TRO_LEADING', ([range]) => trimRange(range, LEADING, LEADING), { min: 1, max: 1 })
def('_TRO_TRAILING', ([range]) => trimRange(range, TRAILING, TRAILING), { min: 1, max: 1 })
