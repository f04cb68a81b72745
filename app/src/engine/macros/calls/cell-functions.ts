// Functions of a macro project in formulas: =TidyName(A2) calls TidyName with a Range over A2. They run
// during a recalculation, to their end and at once, and may read the workbook but not change it. A window
// stands still meanwhile: calls that take too long end with #VALUE!, and where many take their time, the
// window has the rest computed later.
import { ERR, isErr, Matrix, RangeRef, XLError } from '../../core/index.ts'
import type { CellValue, EvalContext, UserFunctionHook, Value } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { EndSignal } from '../language/errors.ts'
import {
  EMPTY,
  type FoundProcedure,
  type MacroValue,
  MISSING,
  MOST_AT_ONCE,
  NULLV,
  type Runtime,
  runSync,
  scalar,
  VArray,
  VbaError,
  type VbaProgram,
  VDate,
  VObject,
} from '../language/index.ts'
import { valueToMacro } from '../objects/function-values.ts'
import { type ExcelOM, XRange } from '../objects/index.ts'

// ---- values on their way ----

function toArgument(om: ExcelOM, value: Value): MacroValue {
  if (value === undefined) return MISSING
  if (value instanceof RangeRef) {
    const { sheet, r1, c1, r2, c2 } = value
    return om.range(sheet, [{ r1, c1, r2, c2 }])
  }
  if (value instanceof Matrix)
    return VArray.from2D(
      value.data.map(row => row.map(valueToMacro)),
      1,
    )
  return valueToMacro(value)
}

/** What an element of an array shows in its cell: arrays and references inside arrays have no place there. */
function elementFrom(value: MacroValue, rt: Runtime): CellValue {
  const v = fromVba(value, rt)
  return v instanceof Matrix || v instanceof RangeRef ? ERR.VALUE : v
}

function matrixFrom(array: VArray, rt: Runtime): Matrix | CellValue {
  const rows = array.rows2D()
  if (rows.length === 0 || rows[0]!.length === 0) return ERR.CALC
  return new Matrix(rows.map(row => row.map(element => elementFrom(element, rt))))
}

/** What a macro's value is in a formula. */
export function fromVba(value: MacroValue | undefined, rt: Runtime): CellValue | Matrix | RangeRef {
  if (typeof value === 'number') return Number.isFinite(value) ? value : ERR.NUM
  if (typeof value === 'string' || typeof value === 'boolean' || isErr(value)) return value
  if (value === undefined || value === EMPTY || value === MISSING) return 0
  if (value instanceof VDate) return value.v
  if (value instanceof VArray) return matrixFrom(value, rt)
  if (value instanceof XRange) {
    const { r1, c1, r2, c2 } = value.first
    return new RangeRef(value.sheet, r1, c1, r2, c2)
  }
  if (value === null || value === NULLV || !(value instanceof VObject)) return ERR.VALUE
  try {
    const inner = scalar(value, rt)
    return inner instanceof VObject ? ERR.VALUE : fromVba(inner, rt)
  } catch (failure) {
    if (failure instanceof VbaError) return ERR.VALUE
    throw failure
  }
}

// ---- calls ----

/** Functions by the names that formulas call them by; null for names that mean none. */
const known = new WeakMap<VbaProgram, Map<string, FoundProcedure | null>>()

function functionNamed(program: VbaProgram, name: string): FoundProcedure | null {
  let functions = known.get(program)
  if (!functions) known.set(program, (functions = new Map()))
  let found = functions.get(name)
  if (found === undefined) {
    found = program.findProc(name)
    if (found && (found.proc.kind !== 'function' || found.proc.priv || found.mod.kind !== 'std')) found = null
    functions.set(name, found)
  }
  return found
}

/** Arguments up to this many cells are computed before the function begins. */
const MOST_PREPARED = 1000

/**
 * Computes what a function is given. A long chain of formulas is computed in pieces: what is begun may be broken off
 * and begun again, which code that counts its calls would notice.
 */
function prepare(args: readonly Value[]): void {
  for (const arg of args) {
    if (arg instanceof RangeRef && arg.size <= MOST_PREPARED) arg.each(() => undefined)
  }
}

/** How many milliseconds the next call of a function may take, for functions that once took too long, and since when. */
const patience = new WeakMap<object, { most: number; since: number }>()
/** A function that took too long gets this part of the time the next time, and it back once it comes to its end. */
const PART = 4
const LEAST = 5
/** It gets more of it back as time passes, one millisecond in so many: what it is given may have been corrected. */
const REGAINED = 20

function timeFor(proc: object): number {
  const last = patience.get(proc)
  if (!last) return MOST_AT_ONCE
  return Math.min(MOST_AT_ONCE, last.most + Math.max(0, Date.now() - last.since) / REGAINED)
}
const setTimeFor = (proc: object, most: number): void => void patience.set(proc, { most, since: Date.now() })

/** Runs a function within its time. */
function runInTime(program: VbaProgram, { mod, proc }: FoundProcedure, args: readonly MacroValue[]): MacroValue {
  const most = timeFor(proc)
  const started = Date.now()
  const values = args.map(v => ({ v }))
  try {
    const result = runSync(program.callProc(mod, proc, values), most)
    if (most < MOST_AT_ONCE) setTimeFor(proc, most * PART)
    return result
  } catch (failure) {
    if (failure instanceof VbaError && Date.now() - started >= most) setTimeFor(proc, Math.max(LEAST, most / PART))
    throw failure
  }
}

/** Who has formulas computed later when functions in cells have worked for long enough. */
export interface FunctionTurns {
  /** There is no time left now. */
  readonly isOver: boolean
  /** Rises with each formula that is to be computed later. */
  readonly count: number
  /** Has a formula computed again later. */
  later(cell: Cell): void
  /** Functions have worked for some milliseconds. */
  worked(milliseconds: number): void
}

/** What a formula shows until its function has had its turn. */
const WAITING = new XLError('#GETTING_DATA')

function callForCell(om: ExcelOM, program: VbaProgram, fn: FoundProcedure, args: Value[], ctx: EvalContext): Value {
  prepare(args)
  const { sheet, row = 0, col = 0 } = ctx
  const { udfMode, caller, callerCell } = om
  const error = { ...program.err }
  om.udfMode = true
  om.caller = om.cellRange(sheet, row, col)
  om.callerCell = sheet.getCell(row, col) ?? null
  try {
    const values = args.map(arg => toArgument(om, arg))
    return fromVba(runInTime(program, fn, values), program)
  } catch (failure) {
    if (failure instanceof VbaError || failure instanceof EndSignal) return ERR.VALUE
    throw failure
  } finally {
    Object.assign(program.err, error)
    om.udfMode = udfMode
    om.caller = caller
    om.callerCell = callerCell
  }
}

/** The formula that is being computed, where it can be computed again later: not while other values are tried. */
function formulaIn({ sheet, row = 0, col = 0, wb }: EvalContext): Cell | null {
  const cell = wb.computed === null ? sheet.getCell(row, col) : undefined
  return cell?.computing ? cell : null
}

/** Answers the calls of formulas with the functions of a program, which may be another one each time. */
export const functionHook =
  (om: ExcelOM, programNow: () => VbaProgram | null, turns?: FunctionTurns): UserFunctionHook =>
  (name, args, ctx) => {
    const program = programNow()
    const fn = program && functionNamed(program, name)
    if (!fn) return undefined
    const formula = turns ? formulaIn(ctx) : null
    if (!turns || !formula) return callForCell(om, program, fn, args, ctx)
    if (turns.isOver) {
      turns.later(formula)
      return WAITING
    }
    const { count } = turns
    const isInside = om.udfMode
    const started = Date.now()
    const value = callForCell(om, program, fn, args, ctx)
    if (!isInside) turns.worked(Date.now() - started)
    // It has read a cell that is to be computed later.
    if (turns.count > count) turns.later(formula)
    return value
  }
