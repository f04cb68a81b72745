// The kinds of value a formula can meet besides numbers, texts and booleans: error values, arrays,
// unread references and functions.
import type { CellValue, Node, Rect, Scope, Value } from '../types.ts'
import type { Sheet } from '../workbook/sheet.ts'
import { MAX_COLS, MAX_ROWS } from './address.ts'

/** An error value such as #N/A. One shared instance per code lives in ERR: compare by identity. */
export class XLError {
  readonly code: string
  constructor(code: string) {
    this.code = code
  }
  toString(): string {
    return this.code
  }
}

/** The ten error values. They are returned, never thrown. */
export const ERR = {
  NULL: new XLError('#NULL!'),
  DIV0: new XLError('#DIV/0!'),
  VALUE: new XLError('#VALUE!'),
  REF: new XLError('#REF!'),
  NAME: new XLError('#NAME?'),
  NUM: new XLError('#NUM!'),
  NA: new XLError('#N/A'),
  SPILL: new XLError('#SPILL!'),
  CALC: new XLError('#CALC!'),
  CIRC: new XLError('#CIRC!'),
} as const

/** Error value by its code text. */
export const ERROR_CODES: ReadonlyMap<string, XLError> = new Map(Object.values(ERR).map(e => [e.code, e]))

/** Whether a value is one of the error values. */
export const isErr = (v: unknown): v is XLError => v instanceof XLError

/** Whether the value of a cell counts as blank: nothing, or an empty text. */
export const isBlank = (value: CellValue): boolean => value === null || value === ''

/** The whole size of an array that was read only as far as its sheet is used, and what every place beyond holds. */
export interface Extent {
  rows: number
  cols: number
  rest: Value
  /** It comes from whole columns or rows: it is never needed whole. */
  isOpen: boolean
}

/** Arrays are never completed beyond this many elements. */
const MOST_COMPLETE = 5_000_000

/** A rectangular array of values, stored by rows, or as a plain list where it is one long column. */
export class Matrix {
  private stored: Value[][] | null
  /** The values of an array that was made as one column, which are quicker to go through; not to be changed. */
  readonly column: readonly Value[] | null
  /** Set for arrays of which only a part is stored: operations on several arrays need it. */
  readonly whole: Extent | undefined
  private completed: Matrix | null = null
  constructor(data: Value[][], whole?: Extent)
  constructor(data: null, whole: Extent | undefined, column: readonly Value[])
  constructor(data: Value[][] | null, whole?: Extent, column: readonly Value[] | null = null) {
    this.stored = data
    this.column = column
    this.whole = whole
  }
  /** An array of one column. The list belongs to it from now on. */
  static ofColumn(values: readonly Value[], whole?: Extent): Matrix {
    return new Matrix(null, whole, values)
  }
  /** Its rows. */
  get data(): Value[][] {
    this.stored ??= this.column!.map(v => [v])
    return this.stored
  }
  get rows(): number {
    return this.column ? this.column.length : this.data.length
  }
  get cols(): number {
    if (this.column) return this.column.length === 0 ? 0 : 1
    return this.data.length === 0 ? 0 : this.data[0]!.length
  }
  get(r: number, c: number): Value {
    return this.column && c === 0 ? this.column[r] : this.data[r]![c]
  }
  /** A new array whose element (r, c) is fn(r, c), built row by row. */
  static fill(rows: number, cols: number, fn: (r: number, c: number) => Value): Matrix {
    const data: Value[][] = []
    for (let r = 0; r < rows; r++) {
      // A row made with its first element takes no more room than it needs: most arrays are columns.
      const row: Value[] = cols > 0 ? [fn(r, 0)] : []
      for (let c = 1; c < cols; c++) row.push(fn(r, c))
      data.push(row)
    }
    return new Matrix(data)
  }
  map(fn: (v: Value, r: number, c: number) => Value): Matrix {
    const { whole, column } = this
    const wholeNow = (): Extent | undefined => whole && { ...whole, rest: fn(whole.rest, this.rows, 0) }
    if (column) {
      const values = column.map((v, r) => fn(v, r, 0))
      return Matrix.ofColumn(values, wholeNow())
    }
    const data = this.data.map((row, r) => row.map((v, c) => fn(v, r, c)))
    return new Matrix(data, wholeNow())
  }
  /** With all its elements; of whole columns and rows only as many as are stored. */
  complete(): Matrix {
    const { whole, column } = this
    if (!whole || whole.isOpen || whole.rows * whole.cols > MOST_COMPLETE) return this
    const { rows, cols, rest } = whole
    this.completed ??= column
      ? Matrix.ofColumn([...column, ...new Array<Value>(rows - column.length).fill(rest)])
      : Matrix.fill(rows, cols, (r, c) => (r < this.rows && c < this.cols ? this.get(r, c) : rest))
    return this.completed
  }
  /** All elements, row by row. */
  flat(): Value[] {
    return this.column ? [...this.column] : this.data.flat()
  }
}

/** References to more filled cells are never read as one array: the window's memory has no room for it. */
const MOST_READ = 30_000_000

/** Columns of at least this many rows are read as plain lists, which the formulas over them share. */
const LONG_COLUMN = 200
/** Larger references are cut where their cells end before they are read as an array. */
const CLIP_ABOVE = 100_000
/** Only along sides longer than this: the three columns of A:C stay three, whatever is in them. */
const LONG_SIDE = 256
/** Larger references are walked through stored cells only, blanks left out. */
const SPARSE_ABOVE = 5_000

/** A rectangle on one sheet that a formula refers to and has not read yet. */
export class RangeRef implements Rect {
  readonly sheet: Sheet
  readonly r1: number
  readonly c1: number
  readonly r2: number
  readonly c2: number

  /** Any two opposite corners. */
  constructor(sheet: Sheet, r1: number, c1: number, r2: number, c2: number) {
    this.sheet = sheet
    this.r1 = Math.min(r1, r2)
    this.r2 = Math.max(r1, r2)
    this.c1 = Math.min(c1, c2)
    this.c2 = Math.max(c1, c2)
  }
  get rows(): number {
    return this.r2 - this.r1 + 1
  }
  get cols(): number {
    return this.c2 - this.c1 + 1
  }
  get size(): number {
    return this.rows * this.cols
  }
  get isCell(): boolean {
    return this.r1 === this.r2 && this.c1 === this.c2
  }
  contains(r: number, c: number): boolean {
    return r >= this.r1 && r <= this.r2 && c >= this.c1 && c <= this.c2
  }
  /** The value at an offset from the top-left corner. Reading may compute a stale formula. */
  value(r: number, c: number): CellValue {
    return this.sheet.getValue(this.r1 + r, this.c1 + c)
  }
  /**
   * The part down to the last row that is filled, and across to the last column where the reference is
   * wide. Only its own cells count, so that nothing beside them changes a result. Null when all are blank.
   */
  clipped(): RangeRef | null {
    const end = this.sheet.filledEnd(this)
    if (!end) return null
    const r2 = this.rows > LONG_SIDE ? end.r : this.r2
    const c2 = this.cols > LONG_SIDE ? end.c : this.c2
    return r2 === this.r2 && c2 === this.c2 ? this : new RangeRef(this.sheet, this.r1, this.c1, r2, c2)
  }
  /** Whether it reaches the end of the sheet, as whole columns and rows do: its end was not chosen. */
  get isOpen(): boolean {
    return this.r2 === MAX_ROWS - 1 || this.c2 === MAX_COLS - 1
  }
  /** The values as an array; of whole columns and rows only the used part. */
  toMatrix(): Matrix {
    return this.toPart().complete()
  }
  /** The values as an array that may store only the used part of a large rectangle. */
  toPart(): Matrix {
    const part = this.size > CLIP_ABOVE ? this.clipped() : this
    const { isOpen } = this
    const whole = part === this ? undefined : { rows: this.rows, cols: this.cols, rest: null, isOpen }
    if (!part) return new Matrix([[null]], whole)
    if (part.size > MOST_READ) throw new RangeError('Too many cells for one array')
    const { sheet, r1, c1 } = part
    // Circles that go on step by step read their cells themselves.
    if (part.cols === 1 && part.rows >= LONG_COLUMN && !sheet.wb.iterative.enabled) {
      return Matrix.ofColumn(sheet.cache.list(c1, r1, part.r2), whole)
    }
    const { data } = Matrix.fill(part.rows, part.cols, (r, c) => sheet.getValue(r1 + r, c1 + c))
    return new Matrix(data, whole)
  }
  /**
   * Every value in row-major order; of a rectangle above 5,000 cells only the non-blank ones.
   * Visiting ends early when `visit` returns true.
   */
  each(visit: (v: CellValue, r: number, c: number) => boolean | undefined): void {
    const { sheet, r1, c1, r2, c2 } = this
    if (this.size <= SPARSE_ABOVE) {
      for (let r = r1; r <= r2; r++) for (let c = c1; c <= c2; c++) if (visit(sheet.getValue(r, c), r, c)) return
      return
    }
    for (const [r, c, v] of sheet.iterValues(this)) if (visit(v, r, c)) return
  }
  /** The values that `each` visits, as a list. */
  values(): CellValue[] {
    const out: CellValue[] = []
    this.each(v => {
      out.push(v)
      return undefined
    })
    return out
  }
}

/** A function as a value: a LAMBDA with the names it captured, or a worksheet function used by name. */
export class Lambda {
  readonly params: readonly string[]
  readonly body: Node | null
  readonly scope: Scope | undefined
  /** Upper-case name of the worksheet function that this value stands for. */
  readonly native: string | undefined
  constructor(params: readonly string[], body: Node | null, scope?: Scope, native?: string) {
    this.params = params
    this.body = body
    this.scope = scope
    this.native = native
  }
}
