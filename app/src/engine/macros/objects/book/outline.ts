// The outline of a sheet, which shows rows and columns down to a level.
import { foldOutline, type OutlineAxis, type OutlineGroup, outlineGroups } from '../../../workbook/outline.ts'
import type { MacroArgs, Runtime } from '../../language/index.ts'
import { arg, type Member, type Members, type ModelObject, members, num } from '../model-object.ts'
import { SheetObject } from '../sheet-object.ts'

function showLevels({ om, sheet }: XOutline, args: MacroArgs, rt: Runtime): void {
  const fold = (axis: OutlineAxis, place: number, name: string): void => {
    const shown = Math.round(num(arg(args, place, name) ?? 0, rt))
    if (shown > 0) foldOutline(sheet, axis, ({ level }) => level >= shown)
  }
  fold('row', 0, 'rowlevels')
  fold('col', 1, 'columnlevels')
  om.noteChange()
  om.changed(sheet, 'outline')
}

/** On which side of a group its sum stands. Groups that are folded stay so. */
const side = (
  field: 'summaryAbove' | 'summaryLeft',
  axis: OutlineAxis,
  [before, after]: readonly [number, number],
): Member<XOutline> => ({
  read: ({ sheet }) => (sheet[field] ? before : after),
  write({ om, sheet }, v, rt) {
    const nameOf = ({ level, a }: OutlineGroup): string => `${level} ${a}`
    const folded = outlineGroups(sheet, axis).filter(({ collapsed }) => collapsed)
    const names = new Set(folded.map(nameOf))
    sheet[field] = num(v, rt) === before
    foldOutline(sheet, axis, group => names.has(nameOf(group)))
    om.changed(sheet, 'outline')
  },
})

const MEMBERS = members<XOutline>({
  showlevels: { call: showLevels },
  summaryrow: side('summaryAbove', 'row', [0, 1]),
  summarycolumn: side('summaryLeft', 'col', [-4131, -4152]),
  automaticstyles: { read: () => false, write: () => undefined },
})

export class XOutline extends SheetObject {
  override get typeName(): string {
    return 'Outline'
  }
  override get members(): Members<ModelObject> {
    return MEMBERS
  }
}
