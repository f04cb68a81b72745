// The simplex method for linear programs: two phases over one dense table. Variables become columns that are never
// negative, and constraints that the start breaks get a column of their own, which the first phase drives out.
import { dot, type LinearProgram } from './linear-program.ts'
import { rangeOf } from './numbers.ts'
import { endedBy, FREE, finish, type Steps, type Watch } from './steps.ts'

export interface LinearResult {
  status: 'optimal' | 'infeasible' | 'unbounded' | 'iters' | 'nodes' | 'time' | 'stopped'
  iterations: number
  /** Only with a solution. */
  x?: number[]
  obj?: number
}

export interface SimplexOptions {
  maxIter?: number
  watch?: Watch
}

/** Smaller entries count as 0. */
const EPS = 1e-9
const MARGIN = 1e-12
/** From this iteration on the first column that improves enters: then no table comes back. */
const CAREFUL_FROM = 5_000
/** What may be missing of a constraint, relative to its right side. */
const MISSING = 1e-7

// ---- scaling ----

/** Entries within these are as people write them; a program with others is solved in better units. */
const USUAL = { least: 1e-5, most: 1e7 }

interface Units {
  /** A row is multiplied by its unit, a variable divided by its own. */
  readonly rows: readonly number[]
  readonly vars: readonly number[]
  readonly aim: number
}

const powerOfTwo = (value: number): number => 2 ** Math.round(Math.log2(value))

/** Units in which no entry is very large or small. */
function unitsOf({ c, rows }: LinearProgram): Units {
  let least = Number.POSITIVE_INFINITY
  let most = 0
  const look = (value: number): void => {
    const size = Math.abs(value)
    if (size === 0) return
    if (size < least) least = size
    if (size > most) most = size
  }
  for (const { a } of rows) for (const entry of a) look(entry)
  const [leastEntry, mostEntry] = [least, most]
  least = Number.POSITIVE_INFINITY
  most = 0
  c.forEach(look)
  const aim = most > 0 && (most < 1e-3 || most > USUAL.most) ? powerOfTwo(1 / most) : 1
  const scaled = { rows: rows.map(() => 1), vars: c.map(() => 1), aim }
  if (leastEntry >= USUAL.least && mostEntry <= USUAL.most) return scaled

  const middle = (entries: Iterable<number>): number => {
    least = Number.POSITIVE_INFINITY
    most = 0
    for (const entry of entries) look(entry)
    return most > 0 ? powerOfTwo(1 / Math.sqrt(least * most)) : 1
  }
  for (let round = 0; round < 4; round++) {
    scaled.rows = rows.map(({ a }) => middle(c.map((_, j) => (a[j] ?? 0) * scaled.vars[j]!)))
    scaled.vars = c.map((_, j) => middle(rows.map(({ a }, i) => (a[j] ?? 0) * scaled.rows[i]!)))
  }
  const costs = Math.max(...c.map((cost, j) => Math.abs(cost * scaled.vars[j]!)))
  return { ...scaled, aim: costs > 0 ? powerOfTwo(1 / costs) : 1 }
}

// ---- the table ----

/** How a variable is read from its column: up from the lower limit, down from the upper one, or as two columns. */
interface Column {
  readonly at: number
  readonly sign: 1 | -1
  readonly from: number
  readonly isFree: boolean
}

class Table {
  readonly height: number
  readonly width: number
  readonly cells: Float64Array
  readonly right: Float64Array
  /** The basic column of each row. */
  readonly basis: Int32Array
  readonly isBasic: Uint8Array
  /** What each column would change the cost by. */
  readonly costs: Float64Array
  /** Columns from here on are no longer kept up to date. */
  used: number
  iterations = 0

  constructor(height: number, width: number) {
    this.height = height
    this.width = width
    this.used = width
    this.cells = new Float64Array(height * width)
    this.right = new Float64Array(height)
    this.basis = new Int32Array(height)
    this.isBasic = new Uint8Array(width)
    this.costs = new Float64Array(width)
  }

  enter(r: number, c: number): void {
    this.basis[r] = c
    this.isBasic[c] = 1
  }

  pivot(r: number, c: number): void {
    const { cells, right, width, used, height, costs } = this
    const start = r * width
    const value = cells[start + c]!
    const filled: number[] = []
    for (let j = 0; j < used; j++) {
      const entry = cells[start + j]!
      if (entry === 0) continue
      cells[start + j] = entry / value
      filled.push(j)
    }
    cells[start + c] = 1
    right[r]! /= value
    const isDense = filled.length > used / 3
    const subtract = (target: Float64Array, at: number, factor: number): void => {
      if (isDense) for (let j = 0; j < used; j++) target[at + j]! -= factor * cells[start + j]!
      else for (let k = 0; k < filled.length; k++) target[at + filled[k]!]! -= factor * cells[start + filled[k]!]!
      target[at + c] = 0
    }
    for (let i = 0; i < height; i++) {
      const factor = cells[i * width + c]!
      if (i === r || factor === 0) continue
      subtract(cells, i * width, factor)
      right[i]! -= factor * right[r]!
    }
    if (costs[c] !== 0) subtract(costs, 0, costs[c]!)
    this.isBasic[this.basis[r]!] = 0
    this.enter(r, c)
  }

  /** Works out what columns cost from the table itself. */
  price(cost: Float64Array): void {
    const { cells, costs, width, used, basis, height } = this
    costs.set(cost)
    for (let i = 0; i < height; i++) {
      const own = cost[basis[i]!]!
      if (own !== 0) for (let j = 0; j < used; j++) costs[j]! -= own * cells[i * width + j]!
    }
  }

  private entering(): number {
    const { costs, isBasic, used } = this
    const isCareful = this.iterations > CAREFUL_FROM
    let best = -EPS
    let column = -1
    for (let j = 0; j < used; j++) {
      if (isBasic[j] === 1 || costs[j]! >= best - MARGIN) continue
      best = costs[j]!
      column = j
      if (isCareful) break
    }
    return column
  }

  private leaving(c: number): number {
    const { cells, right, basis, width, height } = this
    let best = Number.POSITIVE_INFINITY
    let row = -1
    for (let i = 0; i < height; i++) {
      const entry = cells[i * width + c]!
      if (entry <= EPS) continue
      const ratio = right[i]! / entry
      const isTie = row >= 0 && Math.abs(ratio - best) <= MARGIN
      if (isTie ? basis[i]! < basis[row]! : ratio < best) {
        best = ratio
        row = i
      }
    }
    return row
  }

  /** Improves until nothing does, for costs of all columns. */
  *run(cost: Float64Array, maxIter: number, watch: Watch): Steps<LinearResult['status']> {
    this.price(cost)
    let isFresh = true
    for (;;) {
      if (++this.iterations > maxIter) return 'iters'
      const ended = endedBy(watch)
      if (ended) return ended
      let c = this.entering()
      if (c < 0 && !isFresh) {
        // Costs that are carried along lose digits.
        this.price(cost)
        isFresh = true
        c = this.entering()
      }
      if (c < 0) return 'optimal'
      const r = this.leaving(c)
      if (r < 0) return 'unbounded'
      this.pivot(r, c)
      isFresh = false
      yield
    }
  }
}

// ---- a program as a table ----

interface Built {
  table: Table
  columns: readonly Column[]
  /** Columns of variables and slacks; those behind them only serve the first phase. */
  real: number
  /** What the column of the first phase may still hold, by row. */
  missing: Float64Array
  cost: Float64Array
}

function build({ c, rows, lb, ub, maximize }: LinearProgram, units: Units): Built {
  let next = 0
  const columns = c.map((_, j): Column => {
    const unit = units.vars[j]!
    const [low, high] = [lb[j]! / unit, ub[j]! / unit]
    const at = next++
    if (Number.isFinite(low)) return { at, sign: 1, from: low, isFree: false }
    if (Number.isFinite(high)) return { at, sign: -1, from: high, isFree: false }
    next++
    return { at, sign: 1, from: 0, isFree: true }
  })
  const structural = next
  const ranged = columns.flatMap((column, j) => {
    const room = (ub[j]! - lb[j]!) / units.vars[j]!
    return Number.isFinite(room) ? [{ at: column.at, room }] : []
  })

  // What each row says about the columns, with a right side that is not negative.
  const rights = rows.map(({ a, b }, i) => {
    let right = b * units.rows[i]!
    for (const [j, { from }] of columns.entries()) {
      if (from !== 0) right -= (a[j] ?? 0) * units.rows[i]! * units.vars[j]! * from
    }
    return right
  })
  const relations = rows.map(({ rel }) => rel)
  for (const { room } of ranged) {
    rights.push(room)
    relations.push('<=')
  }
  const height = rights.length
  const slacks = relations.filter(rel => rel !== '=').length
  const needsStart = relations.map((rel, i) => rel === '=' || (rel === '<=') === rights[i]! < 0)
  const real = structural + slacks
  const table = new Table(height, real + needsStart.filter(Boolean).length)
  const missing = new Float64Array(height)
  const { cells, width } = table
  let slack = structural
  let start = real
  for (let i = 0; i < height; i++) {
    const sign = rights[i]! < 0 ? -1 : 1
    const at = i * width
    const unit = i < rows.length ? units.rows[i]! : 1
    const row = rows[i]
    if (row) {
      for (const [j, column] of columns.entries()) {
        const entry = (row.a[j] ?? 0) * unit * units.vars[j]!
        if (entry === 0) continue
        cells[at + column.at] = sign * column.sign * entry
        if (column.isFree) cells[at + column.at + 1] = -sign * entry
      }
    } else cells[at + ranged[i - rows.length]!.at] = sign
    table.right[i] = sign * rights[i]!
    missing[i] = MISSING * Math.max(unit, table.right[i]!)
    const ownSlack = relations[i] === '=' ? -1 : slack++
    if (ownSlack >= 0) cells[at + ownSlack] = relations[i] === '<=' ? sign : -sign
    if (needsStart[i]) cells[at + start] = 1
    table.enter(i, needsStart[i] ? start++ : ownSlack)
  }
  const cost = new Float64Array(width)
  for (const [j, column] of columns.entries()) {
    const own = c[j]! * units.vars[j]! * units.aim * (maximize ? -1 : 1)
    cost[column.at] = column.sign * own
    if (column.isFree) cost[column.at + 1] = -own
  }
  return { table, columns, real, missing, cost }
}

/** Solves a linear program, with a step for each exchange of columns. */
export function* simplexSteps(program: LinearProgram, options: SimplexOptions = {}): Steps<LinearResult> {
  const { maxIter = 50_000, watch = FREE } = options
  const units = unitsOf(program)
  const { table, columns, real, missing, cost } = build(program, units)
  const { basis, cells, width, right, height } = table
  const result = (status: LinearResult['status']): LinearResult => ({ status, iterations: table.iterations })

  if (width > real) {
    const first = new Float64Array(width).fill(1, real)
    const status = yield* table.run(first, maxIter, watch)
    if (status !== 'optimal') return result(status === 'unbounded' ? 'infeasible' : status)
    for (let i = 0; i < height; i++) if (basis[i]! >= real && right[i]! > missing[i]!) return result('infeasible')
    table.used = real
    for (let i = 0; i < height; i++) {
      if (basis[i]! < real) continue
      for (let j = 0; j < real; j++) {
        if (Math.abs(cells[i * width + j]!) <= EPS) continue
        table.pivot(i, j)
        break
      }
    }
  }
  const status = yield* table.run(cost, maxIter, watch)
  if (status !== 'optimal') return result(status)

  const values = new Float64Array(width)
  for (let i = 0; i < height; i++) values[basis[i]!] = right[i]!
  const x = rangeOf(columns.length, j => {
    const { at, sign, from, isFree } = columns[j]!
    return (from + sign * (values[at]! - (isFree ? values[at + 1]! : 0))) * units.vars[j]!
  })
  return { ...result('optimal'), x, obj: dot(program.c, x) }
}

/** Solves a linear program at once. */
export const simplex = (program: LinearProgram, options?: SimplexOptions): LinearResult =>
  finish(simplexSteps(program, options))
