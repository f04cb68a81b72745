// Rows by a small number that each of them has: the item of a column, or the row of another table that it belongs to.
// A choice of such numbers becomes a choice of rows, without looking at all rows where only a few have them.

/** Some of the numbers from 0 up to, but not including, `count`. Never changes. */
export class Choice {
  readonly count: number
  /** How many there are. */
  readonly size: number
  private listed: Int32Array | null
  private marked: Uint8Array | null
  private name: string | null = null

  private constructor(count: number, size: number, list: Int32Array | null, mask: Uint8Array | null) {
    this.count = count
    this.size = size
    this.listed = list
    this.marked = mask
  }
  /** The numbers of a list in ascending order. */
  static of(count: number, list: Int32Array): Choice {
    return new Choice(count, list.length, list, null)
  }
  static one(count: number, number: number): Choice {
    return Choice.of(count, Int32Array.of(number))
  }
  /** Those that a mask marks with 1. */
  static marked(mask: Uint8Array): Choice {
    let size = 0
    for (let i = 0; i < mask.length; i++) size += mask[i]!
    return new Choice(mask.length, size, null, mask)
  }
  static all(count: number): Choice {
    const list = new Int32Array(count)
    for (let i = 0; i < count; i++) list[i] = i
    return Choice.of(count, list)
  }

  get isAll(): boolean {
    return this.size === this.count
  }
  /** In ascending order. */
  get list(): Int32Array {
    if (this.listed) return this.listed
    const list = new Int32Array(this.size)
    let at = 0
    for (let i = 0; i < this.count; i++) if (this.marked![i] === 1) list[at++] = i
    return (this.listed = list)
  }
  get mask(): Uint8Array {
    if (this.marked) return this.marked
    const mask = new Uint8Array(this.count)
    for (const number of this.listed!) mask[number] = 1
    return (this.marked = mask)
  }
  has(number: number): boolean {
    return this.marked
      ? this.marked[number] === 1
      : this.size < 8
        ? this.listed!.includes(number)
        : this.mask[number] === 1
  }
  and(other: Choice): Choice {
    if (this.isAll) return other
    if (other.isAll) return this
    const [few, many] = this.size <= other.size ? [this, other] : [other, this]
    return Choice.of(
      this.count,
      few.list.filter(number => many.has(number)),
    )
  }
  /** The same text for the same choice, as far as that is cheap to tell. */
  get id(): string {
    this.name ??= this.size <= MOST_NAMED ? this.list.join() : `#${++named}`
    return this.name
  }
}
const MOST_NAMED = 40
let named = 0

/** The number of each row, and the rows of each number. */
export class Groups {
  readonly codes: Int32Array
  readonly count: number
  private starts: Int32Array | null = null
  private rows: Int32Array | null = null
  private wanted = 0

  constructor(codes: Int32Array, count: number) {
    this.codes = codes
    this.count = count
  }

  /** The rows of a number in ascending order. */
  rowsOf(code: number): Int32Array {
    if (!this.starts || !this.rows) this.sort()
    return this.rows!.subarray(this.starts![code]!, this.starts![code + 1]!)
  }
  private sort(): void {
    const { codes, count } = this
    const starts = new Int32Array(count + 2)
    for (let i = 0; i < codes.length; i++) starts[codes[i]! + 2]!++
    for (let code = 2; code < starts.length; code++) starts[code]! += starts[code - 1]!
    const rows = new Int32Array(codes.length)
    for (let i = 0; i < codes.length; i++) rows[starts[codes[i]! + 1]!++] = i
    this.starts = starts
    this.rows = rows
  }

  /** The rows of some numbers when they are few enough to be collected; null when it is faster to look at all rows. */
  collected(choice: Choice): Int32Array | null {
    const few = this.codes.length / 8
    if (choice.size > Math.max(1, this.count / 8)) return null
    // Sorting the rows pays from the second question on.
    if (!this.starts && ++this.wanted < 2) return null
    let size = 0
    for (const code of choice.list) {
      size += this.rowsOf(code).length
      if (size > few && choice.size > 1) return null
    }
    if (choice.size === 1) return this.rowsOf(choice.list[0]!)
    const rows = new Int32Array(size)
    let at = 0
    for (const code of choice.list) {
      const group = this.rowsOf(code)
      rows.set(group, at)
      at += group.length
    }
    return rows.sort()
  }
}

/** A choice among the numbers that rows have; without groups the numbers are the rows themselves. */
export interface RowTest {
  groups: Groups | null
  choice: Choice
}

/** Keeps the rows of a list whose number is chosen. */
function kept(rows: Int32Array, { groups, choice }: RowTest): Int32Array {
  const left = new Int32Array(rows.length)
  let at = 0
  const codes = groups?.codes
  if (choice.size === 1 && codes) {
    const only = choice.list[0]!
    for (let i = 0; i < rows.length; i++) if (codes[rows[i]!] === only) left[at++] = rows[i]!
  } else {
    const { mask } = choice
    for (let i = 0; i < rows.length; i++) {
      const row = rows[i]!
      if (mask[codes ? codes[row]! : row] === 1) left[at++] = row
    }
  }
  return left.slice(0, at)
}

/** Keeps of all rows those whose number is chosen. */
function scanned(size: number, { groups, choice }: RowTest): Int32Array {
  const left = new Int32Array(size)
  let at = 0
  const codes = groups!.codes
  const { mask } = choice
  for (let i = 0; i < size; i++) if (mask[codes[i]!] === 1) left[at++] = i
  return left.slice(0, at)
}

/** The rows below `size` that pass all tests, in ascending order; at least one test is given. */
export function rowsPassing(size: number, tests: readonly RowTest[]): Int32Array {
  let rows: Int32Array | null = null
  let first: RowTest | null = null
  for (const test of tests) {
    const found = test.groups ? test.groups.collected(test.choice) : test.choice.list.filter(row => row < size)
    if (!found || (rows && rows.length <= found.length)) continue
    rows = found
    first = test
  }
  first ??= tests[0]!
  rows ??= scanned(size, first)
  for (const test of tests) if (test !== first && rows.length > 0) rows = kept(rows, test)
  return rows
}
