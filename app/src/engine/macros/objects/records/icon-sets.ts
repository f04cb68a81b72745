// The icon sets that conditional formats choose from.
import { ICON_SETS } from '../../../rules/icon-sets.ts'
import type { MacroValue } from '../../language/index.ts'
import { XListOf } from '../list.ts'
import { type Members, ModelObject, members } from '../model-object.ts'
import type { ExcelOM } from '../root.ts'

/** Names of icon sets by their numbers, from 1. */
export const ICONS: readonly string[] = (
  '3Arrows 3ArrowsGray 3Flags 3TrafficLights1 3TrafficLights2 3Signs 3Symbols 3Symbols2 4Arrows 4ArrowsGray ' +
  '4RedToBlack 4Rating 4TrafficLights 5Arrows 5ArrowsGray 5Rating 5Quarters 3Stars 3Triangles 5Boxes'
).split(' ')

const ICON_SET = members<XIconSet>({
  id: { read: ({ name }) => ICONS.indexOf(name) + 1 },
  count: { read: ({ name }) => ICON_SETS.get(name)?.icons.length ?? 3 },
})

export class XIconSet extends ModelObject {
  readonly name: string
  constructor(om: ExcelOM, name: string) {
    super(om)
    this.name = name
  }
  override get typeName(): string {
    return 'IconSet'
  }
  override get members(): Members<ModelObject> {
    return ICON_SET
  }
  override defaultGet(): MacroValue {
    return ICONS.indexOf(this.name) + 1
  }
}
/** All icon sets, as Workbook.IconSets has them. */
export const iconSets = (om: ExcelOM): XListOf =>
  new XListOf(
    'IconSets',
    ICONS.map(name => new XIconSet(om, name)),
  )
