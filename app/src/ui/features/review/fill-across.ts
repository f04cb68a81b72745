// Fill Across Worksheets: copies the selected cells to the same place on other sheets.
import { counted } from '../../../engine/core/texts.ts'
import { type PasteMode, pasteBlock } from '../../../engine/edit/blocks/index.ts'
import type { Change } from '../../../engine/edit/obstacles.ts'
import { showsData } from '../../../engine/edit/room.ts'
import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { chk, chosenIn, field, sel, stack } from '../../widgets/dialogs.ts'
import { el, toast } from '../../widgets/index.ts'
import { relativeText } from '../../widgets/reference-field.ts'
import { type Scope, WORKBOOK } from '../../window/undo/index.ts'

const ALONE =
  'Add another sheet first. Fill Across Worksheets copies the selected cells to the same place on other sheets.'

/** The question before data on other sheets is replaced, which the user may not see. */
function replaces(block: Rect, sheets: readonly Sheet[]): string {
  const names = sheets.map(({ name }) => `"${name}"`).join(', ')
  return `There's already data in ${relativeText(block)} on ${names}. Do you want to replace it?`
}

const PARTS: readonly (readonly [PasteMode, string])[] = [
  ['all', 'All'],
  ['formulas', 'Contents'],
  ['formats', 'Formats'],
]

const operations = {
  /** Copies the current range to the same place on sheets that the user chooses. */
  async fillAcross(this: App): Promise<void> {
    if (this.refusesChange(WORKBOOK)) return
    const { sheet, wb, dialogs } = this
    const block = this.clipRange(this.range)
    const others = wb.sheets.filter(other => other !== sheet)
    if (others.length === 0) {
      await dialogs.alert(ALONE)
      return
    }
    // Who has grouped sheets means those. What is written on a hidden one can't be seen, so the user must ask for it.
    const meant = this.groupSheets()
    const boxes = others.map(other => chk(other.name, meant ? meant.includes(other) : !other.hidden))
    const what = sel(PARTS)
    const chosen = () => others.filter((_, i) => boxes[i]![1].checked)
    const body = stack(
      el('div', null, `Copy ${relativeText(block)} to the same place on:`),
      el(
        'div',
        { class: 'sheetChecks' },
        boxes.map(([label]) => label),
      ),
      field('Fill:', what),
    )
    const check = (): boolean => chosen().length > 0
    if (!(await dialogs.form('Fill Across Worksheets', body, { width: 340, check }))) return
    const targets = chosen()
    const mode = chosenIn(what, PARTS)
    const changes: Change[] = targets.map(target => ({
      type: mode === 'formats' ? 'formats' : 'contents',
      sheet: target,
      rects: [block],
    }))
    const scope: Scope = { type: 'workbook', changes }
    if (this.refusesChange(scope)) return
    const filled = mode === 'formats' ? [] : targets.filter(target => showsData(target, block))
    if (filled.length > 0 && !(await dialogs.confirm(replaces(block, filled)))) return
    // The workbook may have been replaced while the question stood.
    if (this.wb !== wb) return
    const isFilled = this.act('Fill Across Worksheets', scope, () => {
      for (const target of targets) pasteBlock(sheet, block, target, block.r1, block.c1, mode)
    })
    if (isFilled) toast(`Filled ${counted(targets.length, 'sheet')}.`)
  },
}
type FillingAcross = typeof operations
declare module '../../app.ts' {
  interface App extends FillingAcross {}
}

export function installFillAcross(app: typeof App): void {
  extend(app, operations)
}
