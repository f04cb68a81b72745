// A model as its sheet holds it: which cells change, between which limits, and what must be compared.
import { addr, RangeRef } from '../../core/index.ts'
import { CellContext, evaluate } from '../../evaluate/index.ts'
import { parse } from '../../parser/index.ts'
import type { CellValue, Node } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { readRef, valueOfText } from '../references.ts'
import type { Comparison } from './linear-program.ts'
import { relText, type SolverConstraint, type SolverModel } from './model.ts'
import { splitRefs } from './saved-model.ts'

/** A cell of a model, in the form that trial runs take. */
export interface ModelCell {
  readonly sheet: Sheet
  readonly r: number
  readonly c: number
}

/** One comparison of two numbers. */
export interface ProblemRow {
  readonly lhs: ModelCell
  /** What the right side is now. */
  readonly rhs: () => CellValue
  readonly rel: Comparison
  /** The constraint that it comes from, and the place of its cell there. */
  readonly src: SolverConstraint
  readonly i: number
}

export interface SolverProblem {
  readonly sheet: Sheet
  readonly obj: ModelCell
  readonly vars: readonly ModelCell[]
  /** Limits of the variables, infinite where there are none. */
  readonly lb: number[]
  readonly ub: number[]
  /** Places of the variables that must be whole, in the order of the constraints. */
  readonly ints: ReadonlySet<number>
  readonly rows: readonly ProblemRow[]
  readonly maximize: boolean
  /** What the objective should be; null when it should be large or small. */
  readonly target: number | null
}

const MOST_VARIABLES = 2_000

/** A model that can't be solved as it stands; the message tells its user what to change. */
export class ModelError extends Error {}

const NOT_A_LIMIT = 'Constraint must be a number, a simple reference, or a formula with a numeric value.'

// ---- texts ----

/** The areas of a list of references; null when one of them is none. */
export function solverRefs(text: string, sheet: Sheet): RangeRef[] | null {
  const refs = splitRefs(text)
    .filter(part => part.trim() !== '')
    .map(part => readRef(part, sheet))
  return refs.every(ref => ref instanceof RangeRef) ? refs : null
}

/** The cells of areas, row by row. */
export function cellsOf(refs: readonly RangeRef[]): ModelCell[] {
  const cells: ModelCell[] = []
  for (const { sheet, r1, c1, r2, c2 } of refs)
    for (let r = r1; r <= r2; r++) for (let c = c1; c <= c2; c++) cells.push({ sheet, r, c })
  return cells
}

const sizeOf = (refs: readonly RangeRef[]): number => refs.reduce((sum, { size }) => sum + size, 0)

export const cellName = ({ r, c }: Pick<ModelCell, 'r' | 'c'>): string => addr(r, c, true, true)

export type RightSide =
  | { readonly type: 'number'; readonly value: number }
  | { readonly type: 'cells'; readonly area: RangeRef }
  | { readonly type: 'formula'; readonly tree: Node }

/** What stands on the right of a constraint; null when it can't be compared. */
export function solverRhs(text: string, sheet: Sheet): RightSide | null {
  const plain = text.trim()
  if (plain !== '' && Number.isFinite(Number(plain))) return { type: 'number', value: Number(plain) }
  const formula = plain.replace(/^=/, '')
  const [area, ...more] = solverRefs(formula, sheet) ?? []
  if (area && more.length === 0) return { type: 'cells', area }
  const value = valueOfText(formula, sheet)
  if (typeof value !== 'number' && !(value instanceof RangeRef)) return null
  return { type: 'formula', tree: parse(`=${formula}`) }
}

// ---- checking ----

function problemWith(
  constraint: SolverConstraint,
  sheet: Sheet,
  isVariable: (cell: ModelCell) => boolean,
): string | null {
  const refs = solverRefs(constraint.lhs, sheet)
  const text = `"${relText(constraint)}"`
  if (!refs || refs.length === 0) return `The constraint ${text} doesn't refer to cells.`
  if (constraint.rel === 'dif') {
    return `The constraint ${text} asks for numbers that are all different, which Solver can't do. Delete or change it.`
  }
  if (constraint.rel !== 'int' && constraint.rel !== 'bin') return null
  const kind = constraint.rel === 'int' ? 'integer' : 'binary'
  return cellsOf(refs).every(isVariable) ? null : `The ${kind} constraint ${text} must use variable cells.`
}

const keyOf = ({ sheet, r, c }: ModelCell): string => `${sheet.uid} ${r} ${c}`

/** What its user must change before a model can be solved, or null. */
export function solverCheck(model: SolverModel, sheet: Sheet): string | null {
  const objective = solverRefs(model.obj, sheet)
  if (objective?.length !== 1 || !objective[0]!.isCell) {
    return 'Objective Cell must be a single cell on the active sheet.'
  }
  if (objective[0]!.sheet !== sheet) return 'Objective Cell must be on the active sheet.'
  const { r1, c1 } = objective[0]!
  if (!sheet.getCell(r1, c1)?.f && sheet.spillOwnerAt(r1, c1) === null) {
    return `Objective Cell ${cellName({ r: r1, c: c1 })} has no formula. It must be computed from the variable cells.`
  }
  const vars = solverRefs(model.vars, sheet)
  if (!vars || vars.length === 0) return 'By Changing Variable Cells must be a reference to cells on the active sheet.'
  if (vars.some(ref => ref.sheet !== sheet)) return 'Variable cells must be on the active sheet.'
  if (sizeOf(vars) > MOST_VARIABLES) return `There are too many variable cells (the limit is ${MOST_VARIABLES}).`
  const cells = cellsOf(vars)
  const computed = cells.find(({ r, c }) => sheet.getCell(r, c)?.f || sheet.spillOwnerAt(r, c) !== null)
  if (computed) {
    return `Variable cell ${cellName(computed)} has a formula. Variable cells must be cells you type numbers into.`
  }
  const known = new Set(cells.map(keyOf))
  for (const constraint of model.cons) {
    const trouble = problemWith(constraint, sheet, cell => known.has(keyOf(cell)))
    if (trouble) return trouble
  }
  return null
}

// ---- building ----

/** What each cell on the left is compared with. `fixed` is a number that no trial changes. */
interface Limit {
  read: () => CellValue
  fixed: number | null
}

function limitsOf(
  constraint: SolverConstraint,
  count: number,
  sheet: Sheet,
  isVariable: (cell: ModelCell) => boolean,
): (i: number) => Limit {
  const right = solverRhs(constraint.rhs, sheet)
  if (!right) throw new ModelError(NOT_A_LIMIT)
  if (right.type === 'number') return () => ({ read: () => right.value, fixed: right.value })
  if (right.type === 'formula') {
    const context = new CellContext(sheet.wb, sheet, 0, 0)
    const read = (): CellValue => {
      const value = evaluate(right.tree, context)
      if (value instanceof RangeRef) return value.value(0, 0)
      return typeof value === 'number' ? value : null
    }
    return () => ({ read, fixed: null })
  }
  const cells = cellsOf([right.area])
  if (cells.length !== 1 && cells.length !== count) {
    throw new ModelError(`In "${relText(constraint)}" the two sides have different numbers of cells.`)
  }
  return i => {
    const cell = cells.length === 1 ? cells[0]! : cells[i]!
    const { sheet: own, r, c } = cell
    const value = own.getValue(r, c)
    const isTyped = !own.getCell(r, c)?.f && own.spillOwnerAt(r, c) === null && !isVariable(cell)
    const isNumber = typeof value === 'number' || value === null
    return { read: () => own.getValue(r, c), fixed: isTyped && isNumber ? (value ?? 0) : null }
  }
}

/** The numeric problem of a model that `solverCheck` has nothing against. Throws a `ModelError`. */
export function buildSolverProblem(model: SolverModel, sheet: Sheet): SolverProblem {
  const trouble = solverCheck(model, sheet)
  if (trouble) throw new ModelError(trouble)
  const objective = solverRefs(model.obj, sheet)![0]!
  // A cell that is named twice is one variable.
  const vars = [...new Map(cellsOf(solverRefs(model.vars, sheet)!).map(cell => [keyOf(cell), cell])).values()]
  const places = new Map(vars.map((cell, j) => [keyOf(cell), j]))
  const isVariable = (cell: ModelCell): boolean => places.has(keyOf(cell))
  const lb = vars.map(() => Number.NEGATIVE_INFINITY)
  const ub = vars.map(() => Number.POSITIVE_INFINITY)
  const ints = new Set<number>()
  const rows: ProblemRow[] = []
  const narrow = (j: number, low: number, high: number): void => {
    lb[j] = Math.max(lb[j]!, low)
    ub[j] = Math.min(ub[j]!, high)
  }
  for (const constraint of model.cons) {
    const cells = cellsOf(solverRefs(constraint.lhs, sheet)!)
    const { rel } = constraint
    if (rel === 'int' || rel === 'bin' || rel === 'dif') {
      if (model.opts.ignoreInt) continue
      for (const cell of cells) {
        const j = places.get(keyOf(cell))!
        ints.add(j)
        if (rel === 'bin') narrow(j, 0, 1)
      }
      continue
    }
    const limitOf = limitsOf(constraint, cells.length, sheet, isVariable)
    for (const [i, lhs] of cells.entries()) {
      const { read, fixed } = limitOf(i)
      const j = places.get(keyOf(lhs))
      if (j === undefined || fixed === null) rows.push({ lhs, rhs: read, rel, src: constraint, i })
      else narrow(j, rel === '<=' ? Number.NEGATIVE_INFINITY : fixed, rel === '>=' ? Number.POSITIVE_INFINITY : fixed)
    }
  }
  if (model.nonNeg) for (const [j, low] of lb.entries()) if (low === Number.NEGATIVE_INFINITY) lb[j] = 0
  return {
    sheet,
    obj: { sheet, r: objective.r1, c: objective.c1 },
    vars,
    lb,
    ub,
    ints,
    rows,
    maximize: model.goal === 'max',
    target: model.goal === 'value' ? (Number.isFinite(model.value) ? model.value : 0) : null,
  }
}
