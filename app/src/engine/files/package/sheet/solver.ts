// The Solver model of a sheet, which other programs keep among the defined names. They are read with the
// names of the workbook.
import { modelOf } from '../../../analysis/solver/model.ts'
import { solverToNames } from '../../../analysis/solver/saved-model.ts'
import { inApostrophes } from '../../../core/texts.ts'
import { esc, tag } from '../../../core/xml.ts'
import type { SheetFeature } from '../features.ts'

export const solver: SheetFeature = {
  writeNames({ sheet, index }) {
    const model = sheet.solver && modelOf(sheet.solver)
    if (!model || !(model.obj || model.vars)) return ''
    return solverToNames(model, inApostrophes(sheet.name))
      .map(([name, text]) => tag('definedName', { name, localSheetId: index, hidden: true }, esc(text)))
      .join('')
  },
}
