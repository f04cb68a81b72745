// What a sheet's Solver model says: the cell to improve, the cells that may change, and what must hold.
import { isRecord } from '../../workbook/plain-data.ts'

export interface SolverOptions {
  /** How far a constraint may be missed. */
  precision: number
  scaling: boolean
  /** How near whole-number solutions must come to the best, in percent. */
  intTol: number
  ignoreInt: boolean
  /** Seconds. */
  maxTime: number
  iterations: number
  maxSubproblems: number
  convergence: number
  /** Derivatives from both sides of a point. */
  central: boolean
  population: number
  /** 0 begins with the clock. */
  seed: number
  mutation: number
  /** Seconds without improvement after which the evolutionary method stops. */
  noImprove: number
  requireBounds: boolean
}

export const DEFAULT_OPTS: Readonly<SolverOptions> = {
  precision: 1e-6,
  scaling: true,
  intTol: 1,
  ignoreInt: false,
  maxTime: 100,
  iterations: 1_000_000,
  maxSubproblems: 1_000_000,
  convergence: 1e-4,
  central: false,
  population: 100,
  seed: 0,
  mutation: 0.075,
  noImprove: 30,
  requireBounds: true,
}

/** Relations that people choose from; files may also ask for "dif", all different. */
export const RELS = ['<=', '=', '>=', 'int', 'bin'] as const
export type Relation = (typeof RELS)[number] | 'dif'

export const METHODS = [
  ['grg', 'GRG Nonlinear'],
  ['simplex', 'Simplex LP'],
  ['evolutionary', 'Evolutionary'],
] as const
export type SolvingMethod = (typeof METHODS)[number][0]

export interface SolverConstraint {
  /** References without a sheet, separated by commas. */
  lhs: string
  rel: Relation
  /** A number, reference or formula; "integer" and "binary" for those relations. */
  rhs: string
}

export interface SolverModel {
  obj: string
  goal: 'max' | 'min' | 'value'
  /** What the objective should be when the goal is a value. */
  value: number
  vars: string
  cons: SolverConstraint[]
  /** Variables without a lower limit of their own are not negative. */
  nonNeg: boolean
  method: SolvingMethod
  opts: SolverOptions
}

export const newModel = (): SolverModel => ({
  obj: '',
  goal: 'max',
  value: 0,
  vars: '',
  cons: [],
  nonNeg: true,
  method: 'grg',
  opts: { ...DEFAULT_OPTS },
})

/** A constraint as the list of them shows it. */
export function relText({ lhs, rel, rhs }: SolverConstraint): string {
  if (rel === 'int') return `${lhs} = integer`
  return rel === 'bin' ? `${lhs} = binary` : `${lhs} ${rel} ${rhs}`
}

/** A sheet's record as a model: what is missing or damaged in it has its default. */
export function modelOf(record: { readonly [field: string]: unknown }): SolverModel {
  const model = newModel()
  const take = (target: object, source: { readonly [field: string]: unknown }): void => {
    for (const [field, value] of Object.entries(target)) {
      if (typeof value !== 'object' && typeof source[field] === typeof value)
        Object.assign(target, { [field]: source[field] })
    }
  }
  take(model, record)
  if (isRecord(record.opts)) take(model.opts, record.opts)
  const cons: unknown[] = Array.isArray(record.cons) ? record.cons : []
  model.cons = cons.filter(isRecord).map(({ lhs, rel, rhs }) => ({
    lhs: String(lhs ?? ''),
    rel: RELS.find(known => known === rel) ?? (rel === 'dif' ? 'dif' : '<='),
    rhs: String(rhs ?? ''),
  }))
  return model
}
