// Allow Edit Ranges: cells of a sheet that people may still change when it is protected.
import type { Rect } from '../../../engine/types.ts'
import type { AllowRange } from '../../../engine/workbook/records.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import {
  absoluteText,
  button,
  complain,
  field,
  fields,
  inp,
  labelOf,
  refPicker,
  remark,
  rowList,
  stack,
  withButtons,
} from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import { besideCells, WORKBOOK } from '../../window/undo/index.ts'

const NONE = 'No ranges yet. Click New to let people edit some cells while the sheet is protected.'
const NOW = 'The sheet is protected now; these ranges can still be edited.'
const LATER = 'These ranges stay editable after you protect the sheet (Review > Protect Sheet).'

const titleOf = ({ title }: AllowRange): string => (typeof title === 'string' && title) || 'Range'

/** The cells that a text means on the active sheet; a range always belongs to its own sheet, whichever is named. */
function rectIn(app: App, text: string): Rect | null {
  const found = app.parseRefText(text.trim().replace(/^=/, '').replace(/^.*!/, '').replaceAll('$', ''))
  if (found?.sheet !== app.sheet) return null
  const { r1, c1, r2, c2 } = found
  return { r1, c1, r2, c2 }
}

/** Asks for a new range, or for changes to one; what is stored now, or null. */
async function edit(app: App, known: AllowRange | null): Promise<AllowRange | null> {
  const { sheet } = app
  const label = known ? 'Modify Range' : 'New Range'
  const title = inp(known ? titleOf(known) : `Range${sheet.allowRanges.length + 1}`)
  const [cells, box] = refPicker(app, absoluteText(known?.range ?? app.clipRange(app.range)))
  const check = (): boolean => rectIn(app, box.value) !== null || complain(box, "That reference isn't valid.")
  const body = fields(field('Title:', title), field('Refers to cells:', cells))
  if (!(await app.dialogs.form(label, body, { width: 400, check }))) return null
  const range = rectIn(app, box.value)
  if (!range) return null
  const stored: AllowRange = { ...known, title: title.value.trim() || 'Range', range }
  const isStored = app.act(label, besideCells(sheet), () => {
    const list = sheet.allowRanges
    sheet.allowRanges = known ? list.map(one => (one === known ? stored : one)) : [...list, stored]
  })
  return isStored ? stored : null
}

const operations = {
  /** Lists the ranges of the active sheet that protection leaves free, to add, change and delete them. */
  async allowEditRanges(this: App): Promise<void> {
    const { sheet, dialogs } = this
    const list = rowList<AllowRange>([], undefined, () => {}, { class: 'allowRanges', 'aria-label': 'Ranges' })
    const none = el('div', { class: 'muted remark' }, NONE)
    const show = (chosen: AllowRange | undefined): void => {
      list.value = chosen
      list.show(
        sheet.allowRanges.map(one => [
          one,
          [el('span', null, titleOf(one)), el('span', { class: 'cells' }, absoluteText(one.range))],
        ]),
      )
      none.hidden = sheet.allowRanges.length > 0
      if (sheet.allowRanges.length === 0) list.element.append(none)
    }
    const isRefused = (): boolean => {
      if (this.refusesChange(WORKBOOK)) return true
      if (sheet.protection) this.protectedWarning()
      return sheet.protection !== null
    }
    const change = async (known: AllowRange | null): Promise<void> => {
      if (!isRefused()) show((await edit(this, known)) ?? known ?? list.value)
    }
    const remove = (): void => {
      const { value } = list
      if (!value || isRefused()) return
      this.act('Delete Range', besideCells(sheet), () => {
        sheet.allowRanges = sheet.allowRanges.filter(one => one !== value)
      })
      show(undefined)
    }
    show(sheet.allowRanges[0])
    const body = stack(
      labelOf(list.element, 'Ranges people can edit when the sheet is protected:'),
      withButtons(
        list.element,
        button('New...', () => void change(null)),
        button('Modify...', () => void (list.value && change(list.value))),
        button('Delete', remove),
      ),
      remark(sheet.protection ? NOW : LATER),
    )
    const buttons = [
      { label: 'Protect Sheet...', value: 'protect' },
      { label: 'OK', primary: true },
    ]
    const answer = await dialogs.modal('Allow Edit Ranges', body, buttons, { width: 460 }).promise
    if (answer === 'protect' && !sheet.protection) await dialogs.protectSheet()
  },
}
type AllowingRanges = typeof operations
declare module '../../app.ts' {
  interface App extends AllowingRanges {}
}

export function installAllowingRanges(app: typeof App): void {
  extend(app, operations)
}
