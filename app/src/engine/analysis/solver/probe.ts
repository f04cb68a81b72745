// Tries points on the sheet: what would objective and constraints be if the variable cells held these numbers? The
// workbook is back as it was whenever the probe rests, so that a window can live between two trials.
import type { CellValue } from '../../types.ts'
import { Trials } from '../../workbook/trials.ts'
import type { SolverProblem } from './problem.ts'

/** What the sheet shows at a point. What is no number is NaN; an empty cell is 0. */
export interface Shown {
  readonly obj: number
  /** Both sides of each row of the problem. */
  readonly left: readonly number[]
  readonly right: readonly number[]
}

const asNumber = (value: CellValue): number => (typeof value === 'number' ? value : value === null ? 0 : Number.NaN)

const isSame = (a: readonly number[], b: readonly number[]): boolean => a.every((value, j) => value === b[j])

export class Probe {
  private readonly problem: SolverProblem
  private trials: Trials | null = null
  private last: { x: readonly number[]; shown: Shown } | null = null
  /** Different points tried so far. */
  count = 0

  constructor(problem: SolverProblem) {
    this.problem = problem
  }

  /** Has the cells hold a point and reads something; the next trial takes the place of this one. */
  reading<T>(x: readonly number[], read: () => T): T {
    const { sheet, vars } = this.problem
    this.trials ??= new Trials(sheet.wb, vars)
    this.trials.write(x)
    return read()
  }

  at(x: readonly number[]): Shown {
    if (this.last && isSame(this.last.x, x)) return this.last.shown
    const { obj, rows } = this.problem
    this.count++
    const shown = this.reading(x, () => ({
      obj: asNumber(obj.sheet.getValue(obj.r, obj.c)),
      left: rows.map(({ lhs }) => asNumber(lhs.sheet.getValue(lhs.r, lhs.c))),
      right: rows.map(({ rhs }) => asNumber(rhs())),
    }))
    this.last = { x: [...x], shown }
    return shown
  }

  /** Puts the workbook back as it was, until the next trial. */
  rest(): void {
    this.trials?.end()
    this.trials = null
  }
}
