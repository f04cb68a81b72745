// Arrays cut, extended, stacked and rearranged. Elements travel as they are, errors and blanks included.
import { ERR, isErr, Matrix, toNum, wholePart } from '../../core/index.ts'
import { def, MAX_ENTRIES, toMatrices, toMatrix, whole } from '../../evaluate/services.ts'
import type { Value } from '../../types.ts'
import { flag, padding } from './shape.ts'

const MIN_MAX = { min: 2, max: 3 }

/** A number of lines from the start of a list, or with a negative number from its end. */
const takeFrom = <T>(list: T[], n: number): T[] => (n >= 0 ? list.slice(0, n) : list.slice(n))
const dropFrom = <T>(list: T[], n: number): T[] => (n >= 0 ? list.slice(n) : list.slice(0, n))

def(
  'TAKE',
  ([array, rows, cols]) => {
    if (isErr(array)) return array
    const m = toMatrix(array)
    const height = whole(rows, m.rows)
    const width = whole(cols, m.cols)
    if (isErr(height)) return height
    if (isErr(width)) return width
    if (height === 0 || width === 0) return ERR.CALC
    return new Matrix(takeFrom(m.data, height).map(row => takeFrom(row, width)))
  },
  MIN_MAX,
)
def(
  'DROP',
  ([array, rows, cols]) => {
    if (isErr(array)) return array
    const m = toMatrix(array)
    const height = whole(rows)
    const width = whole(cols)
    if (isErr(height)) return height
    if (isErr(width)) return width
    const left = dropFrom(m.data, height).map(row => dropFrom(row, width))
    return left.length === 0 || left[0]!.length === 0 ? ERR.CALC : new Matrix(left)
  },
  MIN_MAX,
)

/** 0-based places that positions from the start (1, 2, …) or the end (-1, -2, …) mean; null when one means none. */
function places(positions: readonly Value[], length: number): number[] | null {
  const out: number[] = []
  for (const position of positions) {
    for (const v of toMatrix(position).flat()) {
      const n = toNum(v)
      if (isErr(n)) return null
      const k = wholePart(n)
      if (k === 0 || Math.abs(k) > length) return null
      out.push(k > 0 ? k - 1 : length + k)
    }
  }
  return out
}
def(
  'CHOOSEROWS',
  ([array, ...positions]) => {
    if (isErr(array)) return array
    const m = toMatrix(array)
    const rows = places(positions, m.rows)
    return rows ? new Matrix(rows.map(r => m.data[r]!)) : ERR.VALUE
  },
  { min: 2 },
)
def(
  'CHOOSECOLS',
  ([array, ...positions]) => {
    if (isErr(array)) return array
    const m = toMatrix(array)
    const cols = places(positions, m.cols)
    return cols ? new Matrix(m.data.map(row => cols.map(c => row[c]))) : ERR.VALUE
  },
  { min: 2 },
)

/** A list brought to a length with #N/A behind it. */
const filledUp = (row: Value[], length: number): Value[] =>
  row.length === length ? row : [...row, ...new Array<Value>(length - row.length).fill(ERR.NA)]

def(
  'VSTACK',
  args => {
    const arrays = args.map(toMatrix)
    const width = Math.max(...arrays.map(m => m.cols))
    if (arrays.reduce((rows, m) => rows + m.rows, 0) * width > MAX_ENTRIES) return ERR.NUM
    return new Matrix(arrays.flatMap(m => m.data.map(row => filledUp(row, width))))
  },
  { min: 1 },
)
def(
  'HSTACK',
  args => {
    const arrays = toMatrices(args)
    const height = Math.max(...arrays.map(m => m.rows))
    if (arrays.reduce((cols, m) => cols + m.cols, 0) * height > MAX_ENTRIES) return ERR.NUM
    const data: Value[][] = []
    for (let r = 0; r < height; r++) data.push(arrays.flatMap(m => m.data[r] ?? filledUp([], m.cols)))
    return new Matrix(data)
  },
  { min: 1 },
)

/** The elements of an array in one list, as TOCOL and TOROW keep them. */
function elements(array: Value, ignore: number, byColumn: boolean): Value[] {
  const m = toMatrix(array)
  const all = byColumn ? Array.from({ length: m.cols }, (_, c) => m.data.map(row => row[c])).flat() : m.flat()
  const withoutBlanks = ignore === 1 || ignore === 3
  const withoutErrors = ignore === 2 || ignore === 3
  if (!withoutBlanks && !withoutErrors) return all
  return all.filter(v => !(withoutBlanks && (v === null || v === undefined)) && !(withoutErrors && isErr(v)))
}
def(
  'TOCOL',
  ([array, ignore, byColumn]) => {
    const kind = whole(ignore)
    return isErr(kind) ? kind : new Matrix(elements(array, kind, flag(byColumn)).map(v => [v]))
  },
  { min: 1, max: 3 },
)
def(
  'TOROW',
  ([array, ignore, byColumn]) => {
    const kind = whole(ignore)
    if (isErr(kind)) return kind
    const list = elements(array, kind, flag(byColumn))
    return new Matrix(list.length > 0 ? [list] : [])
  },
  { min: 1, max: 3 },
)

/** WRAPROWS and WRAPCOLS: a list broken into lines of one length. */
function defWrap(name: string, down: boolean): void {
  def(
    name,
    ([array, size, pad]) => {
      if (isErr(array)) return array
      const length = whole(size)
      if (isErr(length) || length < 1) return ERR.VALUE
      const list = toMatrix(array).flat()
      const lines = Math.ceil(list.length / length)
      if (lines * length > MAX_ENTRIES) return ERR.NUM
      const rest = padding(pad)
      const at = (i: number) => (i < list.length ? list[i] : rest)
      return down
        ? Matrix.fill(length, lines, (r, c) => at(c * length + r))
        : Matrix.fill(lines, length, (r, c) => at(r * length + c))
    },
    MIN_MAX,
  )
}
defWrap('WRAPROWS', false)
defWrap('WRAPCOLS', true)

def(
  'EXPAND',
  ([array, rows, cols, pad]) => {
    if (isErr(array)) return array
    const m = toMatrix(array)
    const height = whole(rows, m.rows)
    const width = whole(cols, m.cols)
    if (isErr(height)) return height
    if (isErr(width)) return width
    if (height < m.rows || width < m.cols) return ERR.VALUE
    if (height * width > MAX_ENTRIES) return ERR.NUM
    const rest = padding(pad)
    return Matrix.fill(height, width, (r, c) => (r < m.rows && c < m.cols ? m.get(r, c) : rest))
  },
  { min: 2, max: 4 },
)
