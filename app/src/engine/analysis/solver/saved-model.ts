// Solver models as workbook packages keep them: in hidden names of their sheet, one for each setting.
import { DEFAULT_OPTS, newModel, type Relation, type SolverConstraint, type SolverModel } from './model.ts'

const RELATIONS: readonly Relation[] = ['<=', '=', '>=', 'int', 'bin', 'dif']
const METHODS = ['grg', 'simplex', 'evolutionary'] as const
/** Stands for no limit. */
const NO_LIMIT = 2_147_483_647
/** What older programs wrote when no limit was chosen; many models need more. */
const OLD_ITERATIONS = 100

/** References separated by commas; those inside a quoted sheet name separate nothing. */
export const splitRefs = (text: string): string[] => text.match(/(?:'(?:[^']|'')*'|[^,'])+/g) ?? []

export const withSheet = (text: string, quotedSheet: string): string =>
  splitRefs(text)
    .map(ref => (ref.includes('!') ? ref.trim() : `${quotedSheet}!${ref.trim()}`))
    .join(',')

export const noSheet = (text: string): string =>
  splitRefs(text)
    .map(ref => ref.slice(ref.lastIndexOf('!') + 1).trim())
    .join(',')

const withoutEquals = (text: string): string => text.replace(/^=/, '')

// ---- writing ----

const IS_REFERENCE = /^\$?[a-z]{1,3}\$?\d+(?::\$?[a-z]{1,3}\$?\d+)?$/i

function rightSide({ rel, rhs }: SolverConstraint, quotedSheet: string): string {
  if (rel === 'int') return '"integer"'
  if (rel === 'bin') return '"binary"'
  const text = rhs.trim()
  if (text !== '' && Number.isFinite(Number(text))) return String(Number(text))
  return IS_REFERENCE.test(text) ? withSheet(text, quotedSheet) : withoutEquals(rhs)
}

/** The names that keep a model, each with its formula. */
export function solverToNames(model: SolverModel, quotedSheet: string): [name: string, text: string][] {
  const { obj, goal, value, vars, cons, nonNeg, method, opts } = model
  const constraints = cons.flatMap((constraint, i): [string, string | number][] => [
    [`lhs${i + 1}`, withSheet(constraint.lhs, quotedSheet)],
    [`rel${i + 1}`, RELATIONS.indexOf(constraint.rel) + 1],
    [`rhs${i + 1}`, rightSide(constraint, quotedSheet)],
  ])
  const settings: [string, string | number][] = [
    ['adj', withSheet(vars, quotedSheet)],
    ['cvg', opts.convergence],
    ['drv', opts.central ? 2 : 1],
    ['eng', METHODS.indexOf(method) + 1],
    ['est', 1],
    ['itr', opts.iterations],
    ...constraints,
    ['mip', opts.maxSubproblems],
    ['mni', opts.noImprove],
    ['mrt', opts.mutation],
    ['msl', 2],
    ['neg', nonNeg ? 1 : 2],
    ['nod', opts.maxSubproblems],
    ['num', cons.length],
    ['nwt', 1],
    ['opt', withSheet(obj, quotedSheet)],
    ['pre', opts.precision],
    ['rbv', opts.requireBounds ? 1 : 2],
    ['rlx', opts.ignoreInt ? 1 : 2],
    ['rsd', opts.seed],
    ['scl', opts.scaling ? 1 : 2],
    ['sho', 2],
    ['ssz', opts.population],
    ['tim', opts.maxTime],
    ['tol', opts.intTol / 100],
    ['typ', goal === 'min' ? 2 : goal === 'value' ? 3 : 1],
    ['val', value],
    ['ver', 3],
  ]
  // A name without a formula is damage; the objective or the variables may still be missing.
  return settings.filter(([, text]) => text !== '').map(([name, text]) => [`solver_${name}`, String(text)])
}

// ---- reading ----

/** The model that a sheet's names describe, by lower-case name; null when they describe none. */
export function solverFromNames(names: ReadonlyMap<string, string>): SolverModel | null {
  const text = (name: string): string => withoutEquals(names.get(`solver_${name}`) ?? '')
  const number = (name: string, fallback: number): number => {
    const found = names.has(`solver_${name}`) ? Number(text(name)) : Number.NaN
    return Number.isFinite(found) ? found : fallback
  }
  const limit = (name: string, fallback: number, unset = NO_LIMIT): number => {
    const found = number(name, fallback)
    return found >= NO_LIMIT || found === unset ? fallback : found
  }
  if (!text('opt') && !text('adj')) return null
  const own = sheetIn(text('opt')) || sheetIn(text('adj'))

  const cons: SolverConstraint[] = []
  const count = Math.min(number('num', 0), names.size)
  for (let k = 1; k <= count; k++) {
    const lhs = text(`lhs${k}`)
    if (lhs)
      cons.push(constraintOf(noSheet(lhs), RELATIONS[number(`rel${k}`, 1) - 1] ?? '<=', text(`rhs${k}`).trim(), own))
  }
  const goal = number('typ', 1)
  const linear = number('lin', 2) === 1 ? 'simplex' : 'grg'
  return {
    ...newModel(),
    obj: noSheet(text('opt')),
    goal: goal === 2 ? 'min' : goal === 3 ? 'value' : 'max',
    value: number('val', 0),
    vars: noSheet(text('adj')),
    cons,
    nonNeg: number('neg', 1) !== 2,
    method: METHODS[number('eng', 0) - 1] ?? linear,
    opts: {
      ...DEFAULT_OPTS,
      precision: number('pre', DEFAULT_OPTS.precision),
      convergence: number('cvg', DEFAULT_OPTS.convergence),
      central: number('drv', 1) === 2,
      iterations: limit('itr', DEFAULT_OPTS.iterations, OLD_ITERATIONS),
      maxTime: limit('tim', DEFAULT_OPTS.maxTime),
      intTol: names.has('solver_tol')
        ? Number((number('tol', DEFAULT_OPTS.intTol / 100) * 100).toPrecision(12))
        : DEFAULT_OPTS.intTol,
      ignoreInt: number('rlx', 2) === 1,
      scaling: number('scl', 1) !== 2,
      population: number('ssz', DEFAULT_OPTS.population),
      seed: number('rsd', 0),
      mutation: number('mrt', DEFAULT_OPTS.mutation),
      noImprove: number('mni', DEFAULT_OPTS.noImprove),
      requireBounds: number('rbv', 1) !== 2,
      maxSubproblems: limit('nod', DEFAULT_OPTS.maxSubproblems),
    },
  }
}

/** The name in front of a text's first reference, as it is written there. */
const sheetIn = (text: string): string => {
  const first = splitRefs(text)[0] ?? ''
  return first.slice(0, Math.max(0, first.lastIndexOf('!'))).trim()
}

/** A model's own sheet goes unsaid; the name of another one belongs to the limit that stands there. */
function constraintOf(lhs: string, coded: Relation, right: string, own: string): SolverConstraint {
  const word = /^"?(integer|binary)"?$/i.exec(right)?.[1]?.toLowerCase()
  const rel = word === 'binary' ? 'bin' : word === 'integer' && coded !== 'bin' ? 'int' : coded
  if (rel === 'int') return { lhs, rel, rhs: 'integer' }
  if (rel === 'bin') return { lhs, rel, rhs: 'binary' }
  const isOwn = !/[()+*/^&]/.test(right) && splitRefs(right).every(ref => sheetIn(ref) === own)
  return { lhs, rel, rhs: isOwn && right.includes('!') ? noSheet(right) : right }
}
