// Where a formula is evaluated, and how deep evaluation may go.
import { ERR } from '../core/index.ts'
import { WorkTime } from '../core/work-time.ts'
import type { EvalContext, Scope, Value } from '../types.ts'
import type { Cell } from '../workbook/cell.ts'
import type { Sheet } from '../workbook/sheet.ts'
import type { Workbook } from '../workbook/workbook.ts'
import { FUNCS } from './registry.ts'

/**
 * Calls a registered function directly with evaluated arguments: no argument count, no lifting. A
 * name that is not registered is #NAME?.
 */
export function callByName(name: string, args: Value[], ctx: EvalContext): Value {
  const entry = FUNCS.get(name)
  return entry && !entry.lazy ? entry.f(args, ctx) : ERR.NAME
}

function callInContext(this: EvalContext, name: string, args: Value[]): Value {
  return callByName(name, args, this)
}

/** The context of a cell's formula. A copy with a changed member is made with `{ ...ctx, member }`. */
export class CellContext implements EvalContext {
  readonly wb: Workbook
  readonly sheet: Sheet
  readonly row: number
  readonly col: number
  readonly scope: Scope | undefined = undefined
  readonly down: number
  readonly nameDepth: number | undefined = undefined
  readonly calls: EvalContext['calls'] = undefined
  // An own property, so that copies made with `{ ...ctx }` have it, too.
  readonly callByName: EvalContext['callByName'] = callInContext

  constructor(wb: Workbook, sheet: Sheet, row: number, col: number, down = 0) {
    this.down = down
    this.wb = wb
    this.sheet = sheet
    this.row = row
    this.col = col
  }
}

/** The context of a formula cell, for a tree that is written `down` rows above it. */
export const contextOf = (cell: Cell, down = 0): CellContext =>
  new CellContext(cell.sheet.wb, cell.sheet, cell.r, cell.c, down)

/** Names whose formulas use names whose formulas … : more levels than this are #CALC!. */
export const MAX_NAME_DEPTH = 50

/** Thrown when a formula nests deeper than evaluation can follow; the cell becomes #CALC!. */
export class Exhausted {}

/** Thrown when a formula calls functions of its own without end, or for too long; the cell becomes #CALC!. */
export class Endless {}

/**
 * Calls of names and LAMBDA functions that one formula may make. Lists of a million entries need a few
 * million; a function that calls itself twice soon needs more than any computer can do.
 */
const MOST_CALLS = 10_000_000
let calls = 0
/**
 * Milliseconds for them, far more than honest work takes: each call may go through long lists. The clock is looked at
 * after some calls, and begins again when another formula had to be computed meanwhile.
 */
const LONGEST = 30_000
const CALLS_BETWEEN_LOOKS = 16
let time: WorkTime | null = null

export function countCall(): void {
  if (++calls > MOST_CALLS) throw new Endless()
  if (calls % CALLS_BETWEEN_LOOKS !== 0) return
  time ??= new WorkTime(LONGEST)
  if (time.isOver()) throw new Endless()
}
/** Begins to count for another formula, and gives the count so far, to go on with afterwards. */
export function countFrom(count: number): number {
  const before = calls
  calls = count
  time = null
  return before
}
