// What packages will hand to features that are not there yet: macros and the data model.
// Until then nothing of it is lost that a workbook can keep without understanding it.
import type { MacroProject } from '../../workbook/macro-project.ts'
import type { ForeignRecord } from '../../workbook/records.ts'
import type { Workbook } from '../../workbook/workbook.ts'

type ReadProject = Pick<MacroProject, 'name' | 'id' | 'modules' | 'locked'>

/** The modules of a macro project's bytes. */
export const readVbaProject = (_bytes: Uint8Array): ReadProject => ({
  name: 'VBAProject',
  id: null,
  modules: [],
  locked: false,
})

/** The bytes of a changed macro project; null while only unchanged ones can be written. */
export const writeVbaProject = (_project: MacroProject): Uint8Array | null => null

/** Brings the document modules of a macro project into line with the sheets. */
export const reconcileVba = (_wb: Workbook): void => {}

/** Takes the data model of the package into the workbook. */
export const importDataModel = (_wb: Workbook, _bytes: Uint8Array, warnings: Set<string>): void => {
  warnings.add(
    "Quintabel couldn't read this workbook's Data Model; it opened its sheets and the last values of its PivotTables.",
  )
}

/** The properties of a control that its saved bytes describe. */
export const readOcxData = (_type: string, _bytes: Uint8Array): ForeignRecord => ({})
