// Going to what a list of findings or changes names.
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { toast } from '../../widgets/index.ts'

/** Whether one can go to a sheet; the user is told when it is hidden. */
export function mayShow({ name, hidden }: Sheet): boolean {
  if (hidden) toast(`The sheet "${name}" is hidden. Unhide it to go there.`)
  return !hidden
}
