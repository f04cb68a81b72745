// The Worksheet object.
import type { Sheet } from '../../../workbook/sheet.ts'
import { OF_WORKSHEET } from '../attached.ts'
import { type Members, ModelObject, members } from '../model-object.ts'
import type { ExcelOM } from '../root.ts'

const MEMBERS = members<XWorksheet>({
  name: { read: s => s.sheet.name },
})

export class XWorksheet extends ModelObject {
  readonly sheet: Sheet
  constructor(om: ExcelOM, sheet: Sheet) {
    super(om)
    this.sheet = sheet
  }
  override get typeName(): string {
    return 'Worksheet'
  }
  override get members(): Members<ModelObject> {
    return MEMBERS
  }
  override get attached(): Members<ModelObject> {
    return OF_WORKSHEET
  }
}
