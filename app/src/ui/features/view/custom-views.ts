// Custom Views: keeps how the workbook is shown under a name, and shows it that way again.
import {
  applyView,
  captureView,
  removeView,
  sheetsOfView,
  storeView,
  type ViewOptions,
} from '../../../engine/edit/custom-views.ts'
import type { CustomView } from '../../../engine/workbook/records.ts'
import { copySelection } from '../../../engine/workbook/selection.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import {
  button,
  chk,
  complain,
  field,
  fields,
  group,
  inp,
  listBox,
  remark,
  stack,
  withButtons,
} from '../../widgets/dialogs.ts'
import { el, toast } from '../../widgets/index.ts'
import { WORKBOOK } from '../../window/undo/index.ts'

const NONE = 'No views yet. Set up the workbook the way you want to see it, then click Add.'

const operations = {
  /** Keeps how the workbook is shown now; a view of the same name is replaced. No step: undo leaves it alone. */
  async addView(this: App, name: string, options?: ViewOptions): Promise<void> {
    const { wb, sheet, selections } = this
    storeView(wb, captureView(wb, name, sheet, selections, options))
    this.markDirty()
  },
  /** Shows the workbook as a view remembers it, as one step. */
  async showView(this: App, view: CustomView): Promise<void> {
    const { wb } = this
    if (!this.act('Show View', WORKBOOK, () => applyView(wb, view))) return
    for (const [sheet, { sel }] of sheetsOfView(wb, view)) {
      if (sel) this.selections.set(sheet.uid, copySelection(sel))
    }
    const look = view.sheets.find(({ uid }) => uid === view.active)
    const active = sheetsOfView(wb, view).find(([, own]) => own === look)?.[0] ?? wb.sheetByUid(view.active)
    // The sheet that was active then may be gone, and the one that is active now hidden.
    const shown = active && !active.hidden ? active : this.sheet.hidden && wb.sheets.find(({ hidden }) => !hidden)
    if (shown) this.activateSheet(shown)
    this.refreshUI()
  },
  /** Asks for a name and keeps the view under it. */
  async addViewDialog(this: App): Promise<void> {
    const name = inp('')
    const [printLabel, print] = chk('Print settings', true)
    const [hiddenLabel, hidden] = chk('Hidden rows, columns and filter settings', true)
    const check = (): boolean => name.value.trim() !== '' || complain(name, 'Type a name for the view.')
    const body = stack(fields(field('Name:', name)), group('Include in view', printLabel, hiddenLabel))
    if (!(await this.dialogs.form('Add View', body, { width: 380, check }))) return
    const text = name.value.trim()
    await this.addView(text, { print: print.checked, hidden: hidden.checked })
    toast(`View "${text}" saved. Show it from View > Custom Views.`)
  },
  /** Lists the views, to show, add and delete them. */
  async customViewsDialog(this: App): Promise<void> {
    const { wb, dialogs } = this
    const list = listBox([], null, 8, { 'aria-label': 'Views' })
    const none = remark(NONE)
    const views = (): readonly CustomView[] => wb.props.customViews ?? []
    const show = (at: number): void => {
      list.replaceChildren(...views().map(({ name }, i) => el('option', { value: String(i) }, name)))
      list.selectedIndex = Math.min(Math.max(0, at), views().length - 1)
      none.hidden = views().length > 0
    }
    const remove = async (): Promise<void> => {
      const at = list.selectedIndex
      const view = views()[at]
      if (!view || !(await dialogs.confirm(`Delete the view "${view.name}"?`, 'Custom Views', 'Delete'))) return
      removeView(wb, view)
      this.markDirty()
      show(at - 1)
    }
    const add = (): void => close('add')
    const body = stack(
      group(
        'Views:',
        withButtons(
          list,
          button('Add...', add),
          button('Delete', () => void remove()),
        ),
      ),
      none,
    )
    show(0)
    const buttons = [
      { label: 'Show', primary: true, value: 'show', run: () => (views()[list.selectedIndex] ? undefined : false) },
      { label: 'Close', value: 'close' },
    ] as const
    const { close, promise } = dialogs.modal<string>('Custom Views', body, buttons, { width: 400 })
    list.addEventListener('dblclick', () => close('show'))
    const answer = await promise
    const view = views()[list.selectedIndex]
    if (answer === 'add') await this.addViewDialog()
    else if (answer === 'show' && view) await this.showView(view)
  },
}
type CustomViews = typeof operations
declare module '../../app.ts' {
  interface App extends CustomViews {}
}

export function installCustomViews(app: typeof App): void {
  extend(app, operations)
}
