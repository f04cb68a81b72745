// The Workbook object: the workbook of the macro's window.
import { OF_WORKBOOK } from '../attached.ts'
import { type Members, ModelObject, members } from '../model-object.ts'

const MEMBERS = members<XWorkbook>({
  name: { read: book => book.om.env.workbookName() },
})

export class XWorkbook extends ModelObject {
  override get typeName(): string {
    return 'Workbook'
  }
  override get members(): Members<ModelObject> {
    return MEMBERS
  }
  override get attached(): Members<ModelObject> {
    return OF_WORKBOOK
  }
}
