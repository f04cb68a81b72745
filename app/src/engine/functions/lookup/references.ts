// Functions that return a reference, which is read only where its value is needed: INDEX, OFFSET,
// INDIRECT and CHOOSE.
import { addr, ERR, isErr, MAX_COLS, MAX_ROWS, Matrix, RangeRef, toBool, toNum, wholePart } from '../../core/index.ts'
import { evaluate } from '../../evaluate/index.ts'
import { bget, def, deref, deref1, findEach, liftN, sizeOf, str, toMatrix, whole } from '../../evaluate/services.ts'
import { parse } from '../../parser/index.ts'
import { bindTableNames } from '../../tables/index.ts'
import type { EvalContext, Node, Value } from '../../types.ts'

const isArray = (v: Value): boolean => v instanceof Matrix || (v instanceof RangeRef && !v.isCell)

/** The part of a table at 1-based positions; 0 stands for all rows or all columns. */
function partAt(table: RangeRef | Matrix, row: number, col: number): Value {
  const { rows, cols } = table instanceof Matrix ? sizeOf(table) : table
  if (row < 0 || col < 0 || row > rows || col > cols) return ERR.REF
  if (table instanceof RangeRef) {
    const { sheet, r1, c1, r2, c2 } = table
    const top = row > 0 ? r1 + row - 1 : r1
    const left = col > 0 ? c1 + col - 1 : c1
    return new RangeRef(sheet, top, left, row > 0 ? top : r2, col > 0 ? left : c2)
  }
  if (row > 0 && col > 0) return bget(table, row - 1, col - 1)
  if (row > 0) return Matrix.fill(1, table.cols, (_, c) => bget(table, row - 1, c))
  return col > 0 && table.cols > 1 ? new Matrix(table.data.map(line => [line[col - 1]])) : table
}

def(
  'INDEX',
  args => {
    const [source, first, second] = args
    if (isErr(source)) return source
    const table = source instanceof RangeRef ? source : toMatrix(source)
    const at = (a: Value, b: Value): Value => {
      const row = whole(a)
      if (isErr(row)) return row
      const col = whole(b)
      if (isErr(col)) return col
      // A single position counts along a table of one row.
      const along = args.length === 2 && table.rows === 1 && table.cols > 1
      return along ? partAt(table, 1, row) : partAt(table, row, args.length === 2 && table.cols === 1 ? 1 : col)
    }
    return isArray(first) || isArray(second) ? liftN([first, second], at) : at(first, second)
  },
  { min: 1, max: 4 },
)

/** The area that lies so far from another one, of its size or another. */
function areaFrom(base: RangeRef, [down, right, height, width]: readonly Value[]): Value {
  const numbers = [
    whole(down),
    whole(right),
    whole(height ?? undefined, base.rows),
    whole(width ?? undefined, base.cols),
  ]
  const failed = numbers.find(isErr)
  if (failed) return failed
  const [dr, dc, rows, cols] = numbers as [number, number, number, number]
  if (rows === 0 || cols === 0) return ERR.REF
  const r1 = base.r1 + dr
  const c1 = base.c1 + dc
  const r2 = r1 + rows - Math.sign(rows)
  const c2 = c1 + cols - Math.sign(cols)
  const onSheet = [r1, r2].every(r => r >= 0 && r < MAX_ROWS) && [c1, c2].every(c => c >= 0 && c < MAX_COLS)
  return onSheet ? new RangeRef(base.sheet, r1, c1, r2, c2) : ERR.REF
}

def(
  'OFFSET',
  ([base, ...places]) => {
    if (!(base instanceof RangeRef)) return isErr(base) ? base : ERR.VALUE
    return findEach(places, (...at) => areaFrom(base, at))
  },
  { min: 3, max: 5, volatile: true },
)

const R1C1 = /^(.*!)?R(\d+)C(\d+)(?::R(\d+)C(\d+))?$/is

/** The A1 text of an absolute R1C1 reference, or null for any other text. */
function fromR1C1(text: string): string | null {
  const m = R1C1.exec(text)
  if (!m) return null
  const cell = (r: string, c: string) => addr(Number(r) - 1, Number(c) - 1)
  return `${m[1] ?? ''}${cell(m[2]!, m[3]!)}${m[4] ? `:${cell(m[4], m[5]!)}` : ''}`
}

/** What INDIRECT takes: addresses, names, parts of tables and spilled results such as A1#. */
const REFERENCES: ReadonlySet<Node['t']> = new Set(['ref', 'name', 'sref', 'spill'])

/** The reference that a text stands for: one of these, or two of them joined by ":". */
function referenceTo(text: string, ctx: EvalContext): Value {
  let tree: Node
  try {
    tree = parse(text)
  } catch {
    return ERR.REF
  }
  const named = bindTableNames(tree, ctx.wb, ctx.sheet)
  const isReference = REFERENCES.has(named.t) || (named.t === 'bin' && named.op === ':')
  const value = isReference ? evaluate(named, { ...ctx, down: 0 }) : ERR.REF
  return value instanceof RangeRef ? value : ERR.REF
}

def(
  'INDIRECT',
  ([text, style], ctx) => {
    const r1c1 = style !== undefined && toBool(deref1(style)) === false
    return findEach([text], one => {
      const written = str(one)
      if (isErr(written)) return written
      const address = r1c1 ? fromR1C1(written.trim()) : written.trim()
      return address ? referenceTo(address, ctx) : ERR.REF
    })
  },
  { min: 1, max: 2, volatile: true, emptyIsZero: true },
)

def(
  'CHOOSE',
  ([index, ...options], ctx) => {
    const chosen = deref(evaluate(index!, ctx))
    const option = (v: Value): number => {
      const n = toNum(v)
      return isErr(n) ? -1 : wholePart(n) - 1
    }
    if (chosen instanceof Matrix) {
      // CHOOSE({1,2},B1:B9,A1:A9) puts two columns side by side.
      const values = options.map(node => evaluate(node, ctx))
      return liftN([chosen, ...values], (i, ...row) => {
        const at = option(i)
        return at in row ? row[at] : ERR.VALUE
      })
    }
    const node = options[option(chosen)]
    return node ? evaluate(node, ctx) : ERR.VALUE
  },
  { min: 2, lazy: true },
)
