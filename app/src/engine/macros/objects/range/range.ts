// The Range object: cells of one sheet, in one or more rectangles.
import type { Rect } from '../../../types.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import { OF_RANGE } from '../attached.ts'
import { type Members, ModelObject, members } from '../model-object.ts'
import type { ExcelOM } from '../root.ts'

/** What the items of a range are: cells, whole columns of it, or whole rows of it. */
export type RangeMode = 'cells' | 'rows' | 'columns'

const MEMBERS = members<XRange>({
  row: { read: range => range.first.r1 + 1 },
  column: { read: range => range.first.c1 + 1 },
})

export class XRange extends ModelObject {
  readonly sheet: Sheet
  readonly areas: readonly Readonly<Rect>[]
  readonly mode: RangeMode

  constructor(om: ExcelOM, sheet: Sheet, areas: readonly Readonly<Rect>[], mode: RangeMode = 'cells') {
    super(om)
    this.sheet = sheet
    this.areas = areas
    this.mode = mode
  }
  override get typeName(): string {
    return 'Range'
  }
  override get members(): Members<ModelObject> {
    return MEMBERS
  }
  override get attached(): Members<ModelObject> {
    return OF_RANGE
  }
  /** The first rectangle. */
  get first(): Readonly<Rect> {
    return this.areas[0]!
  }
}
