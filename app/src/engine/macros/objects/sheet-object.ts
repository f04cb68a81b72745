// Objects that belong to a sheet.
import type { Sheet } from '../../workbook/sheet.ts'
import { ModelObject } from './model-object.ts'
import type { ExcelOM } from './root.ts'

export abstract class SheetObject extends ModelObject {
  readonly #sheet: Sheet
  constructor(om: ExcelOM, sheet: Sheet) {
    super(om)
    this.#sheet = sheet
  }
  /** The sheet as it is now; an error when it was deleted. */
  get sheet(): Sheet {
    return this.om.living(this.#sheet)
  }
}
