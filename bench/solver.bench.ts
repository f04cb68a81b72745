// Solver pays for the points that it tries on the sheet, one for each variable, and little more: a linear model takes
// less than 300 edits of one of its cells, however many formulas stand beside it.
import { newModel, type SolverModel } from '../app/src/engine/analysis/solver/model.ts'
import { solveModel } from '../app/src/engine/analysis/solver/run.ts'
import { colToName } from '../app/src/engine/core/index.ts'
import { Workbook } from '../app/src/engine/index.ts'
import { expect, time } from './measure.ts'

/** Numbers that look random and are the same in every run. */
let seed = 1
const random = (): number => {
  seed = (seed * 48271) % 2147483647
  return seed / 2147483647
}

/** A plan for as many products as there are materials. */
function plan(size: number): { wb: Workbook; model: SolverModel } {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const last = colToName(size - 1)
  const sum = (r: number): string => `=SUMPRODUCT(A$1:${last}$1,A${r + 1}:${last}${r + 1})`
  wb.batch(() => {
    for (let r = 1; r <= size + 1; r++) {
      for (let c = 0; c < size; c++) wb.setInput(sheet, r, c, Math.round(1 + random() * 99))
      wb.setInput(sheet, r, size, sum(r))
      if (r > 1) wb.setInput(sheet, r, size + 1, Math.round(5_000 + random() * 5_000))
    }
  })
  const [used, available] = [colToName(size), colToName(size + 1)]
  const model: SolverModel = {
    ...newModel(),
    obj: `${used}2`,
    vars: `A1:${last}1`,
    method: 'simplex',
    cons: [{ lhs: `${used}3:${used}${size + 2}`, rel: '<=', rhs: `${available}3:${available}${size + 2}` }],
  }
  return { wb, model }
}

/** How much longer solving takes than edits of a variable cell. */
function against(edits: number, { wb, model }: ReturnType<typeof plan>): number {
  const sheet = wb.sheets[0]!
  const editing = time(() => {
    for (let i = 0; i < edits; i++) wb.setInput(sheet, 0, 0, i % 7)
  })
  const solving = time(() => {
    const { isGood, message } = solveModel(model, sheet)
    if (!isGood) throw new Error(message)
  })
  return solving / editing
}

expect('a model of 200 variables and 200 constraints, against 300 edits', against(300, plan(200)), 1)

const beside = plan(80)
const alone = time(() => void solveModel(beside.model, beside.wb.sheets[0]!))
const other = beside.wb.addSheet('Other')
beside.wb.batch(() => {
  for (let r = 0; r < 100_000; r++) beside.wb.setInput(other, r, 0, `=ROW()*${r}`)
})
const among = time(() => void solveModel(beside.model, beside.wb.sheets[0]!))
expect('a small model beside 100,000 other formulas, against the model alone', among / alone, 2)
