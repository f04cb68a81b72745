// What packages will hand to features that are not there yet: the data model.
import type { Workbook } from '../../workbook/workbook.ts'

/** Takes the data model of the package into the workbook. */
export const importDataModel = (_wb: Workbook, _bytes: Uint8Array, warnings: Set<string>): void => {
  warnings.add(
    "Quintabel couldn't read this workbook's Data Model; it opened its sheets and the last values of its PivotTables.",
  )
}
