// The options of a Solver model: limits and tolerances of its methods.
import { DEFAULT_OPTS, type SolverModel, type SolverOptions } from '../../../../engine/analysis/solver/model.ts'
import { parseInput } from '../../../../engine/core/index.ts'
import type { App } from '../../../app.ts'
import { chk, field, fields, group, holdsNumber, inp, remark, stack } from '../../../widgets/dialogs.ts'

type NumberOption = { [K in keyof SolverOptions]: SolverOptions[K] extends number ? K : never }[keyof SolverOptions]
type SwitchOption = Exclude<keyof SolverOptions, NumberOption>

/** Numbers that only whole ones make sense for, and their least. */
const WHOLE: { readonly [K in NumberOption]?: number } = { population: 4, seed: Number.NEGATIVE_INFINITY }

/** Shows the options; OK changes them in the model. */
export async function askForOptions(app: App, { opts }: SolverModel): Promise<void> {
  const boxes = new Map<NumberOption, HTMLInputElement>()
  const switches = new Map<SwitchOption, HTMLInputElement>()
  const number = (label: string, option: NumberOption, unit = '', width = 90): HTMLElement => {
    const box = inp(opts[option], { style: { width: `${width}px`, flex: 'none' } })
    boxes.set(option, box)
    return field(label, box, unit)
  }
  const toggle = (label: string, option: SwitchOption): HTMLElement => {
    const [element, box] = chk(label, opts[option])
    switches.set(option, box)
    return element
  }
  const body = stack(
    group(
      'All Methods',
      fields(
        number('Constraint Precision:', 'precision'),
        toggle('Use Automatic Scaling', 'scaling'),
        toggle('Ignore Integer Constraints', 'ignoreInt'),
        number('Integer Optimality (%):', 'intTol', '', 60),
        number('Max Time (Seconds):', 'maxTime'),
        number('Iterations:', 'iterations'),
        number('Max Subproblems:', 'maxSubproblems'),
      ),
    ),
    group('GRG Nonlinear', fields(number('Convergence:', 'convergence'), toggle('Central derivatives', 'central'))),
    group(
      'Evolutionary',
      fields(
        field('Convergence:', remark('as above')),
        number('Population Size:', 'population'),
        number('Random Seed:', 'seed'),
        number('Mutation Rate:', 'mutation'),
        number('Maximum Time without improvement:', 'noImprove', 'seconds'),
        toggle('Require Bounds on Variables', 'requireBounds'),
      ),
    ),
  )
  body.classList.add('sv-options')
  const check = (): boolean => boxes.values().every(holdsNumber)
  if (!(await app.dialogs.form('Options', body, { width: 460, check }))) return
  for (const [option, box] of boxes) {
    const { value } = parseInput(box.value)
    const typed = typeof value === 'number' ? value : DEFAULT_OPTS[option]
    const least = WHOLE[option]
    opts[option] = least === undefined ? typed : Math.max(least, Math.trunc(typed))
  }
  for (const [option, box] of switches) opts[option] = box.checked
}
