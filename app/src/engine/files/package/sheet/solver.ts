// The Solver model of a sheet, which other programs keep among the defined names. They are read with the
// names of the workbook.
import { modelOf, type SolverModel } from '../../../analysis/solver/model.ts'
import { solverRefs, solverRhs } from '../../../analysis/solver/problem.ts'
import { solverToNames } from '../../../analysis/solver/saved-model.ts'
import { inApostrophes } from '../../../core/texts.ts'
import { esc, tag } from '../../../core/xml.ts'
import { mapRefs } from '../../../parser/index.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import type { SheetFeature } from '../features.ts'
import { toExcelFormula } from '../formula.ts'
import { absoluteArea } from '../references.ts'

/**
 * References as absolute addresses: other programs count relative ones from their active cell, and can't read a table's
 * column behind the name of a sheet. What names no cells stays.
 */
function fixed(text: string, sheet: Sheet): string {
  const areas = solverRefs(text, sheet) ?? []
  return areas.map(area => absoluteArea(area.sheet.name, area)).join(',') || text
}

/** The same for the right side of a constraint, which may be a formula. */
function fixedLimit(text: string, sheet: Sheet): string {
  const limit = solverRhs(text, sheet)
  if (limit?.type !== 'formula') return fixed(text, sheet)
  const absolute = { ar1: true, ac1: true, ar2: true, ac2: true }
  return toExcelFormula(mapRefs(limit.tree, ref => ({ ...ref, ...absolute, sheet: ref.sheet ?? sheet.name })))
}

const withFixedCells = (model: SolverModel, sheet: Sheet): SolverModel => ({
  ...model,
  obj: fixed(model.obj, sheet),
  vars: fixed(model.vars, sheet),
  cons: model.cons.map(({ lhs, rel, rhs }) => ({ lhs: fixed(lhs, sheet), rel, rhs: fixedLimit(rhs, sheet) })),
})

export const solver: SheetFeature = {
  writeNames({ sheet, index }) {
    const model = sheet.solver && modelOf(sheet.solver)
    if (!model || !(model.obj || model.vars)) return ''
    return solverToNames(withFixedCells(model, sheet), inApostrophes(sheet.name))
      .map(([name, text]) => tag('definedName', { name, localSheetId: index, hidden: true }, esc(text)))
      .join('')
  },
}
