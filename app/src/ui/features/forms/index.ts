// User forms in the window: what macros ask of it to show them.
import { CLOSE, formOf, type XUserForm } from '../../../engine/macros/objects/forms/user-form.ts'
import type { App } from '../../app.ts'
import { extend, wrap } from '../../compose.ts'
import { hearOfWorkbooks } from '../files/listeners.ts'
import { runStateOf } from '../macros/state.ts'
import { runFormCode, waitForForm } from './events.ts'
import { FormWindow } from './window.ts'

/** Open windows by their forms. */
const windows = new Map<XUserForm, FormWindow>()
/** Forms whose closing has failed: they are not asked again. */
const failed = new WeakSet<XUserForm>()

const operations = {
  /** Opens the window of a form, or brings it up to date; resolves when it has closed and its procedures are over. */
  async showForm(this: App, form: XUserForm, modal: boolean): Promise<void> {
    let shown = windows.get(form)
    if (!shown) {
      shown = new FormWindow(this, form, () => void this.formUnload(form, CLOSE.byBox))
      windows.set(form, shown)
    }
    const { onStop } = runStateOf(this)
    // A user who stops the macro doesn't want to answer either.
    const end = (): void => form.drop()
    if (!modal) return shown.show(modal)
    onStop.add(end)
    const goOn = waitForForm()
    await shown.show(modal)
    onStop.delete(end)
    await goOn()
  },
  closeForm(this: App, form: XUserForm): void {
    windows.get(form)?.close()
    windows.delete(form)
  },
  formChanged(this: App, form: XUserForm): void {
    windows.get(form)?.repaint()
  },
  /** Gives a control of a form the focus; with `marks`, its text is marked as the macro said. */
  focusControl(this: App, form: XUserForm, name: string, marks = false): void {
    setTimeout(() => {
      const control = form.state?.controls.get(name.toLowerCase())
      if (control) windows.get(form)?.focusOn(control, marks)
    }, 0)
  },
  /** Unloads a form as its close box does: it may refuse. */
  async formUnload(this: App, form: XUserForm, mode: number = CLOSE.byBox): Promise<void> {
    if (failed.has(form)) {
      form.drop()
      return
    }
    const done = await runFormCode(this, `Unload ${form.typeName}`, () => form.unloadGen(mode)).done
    if (!done) failed.add(form)
  },
  /** Shows a UserForm of the workbook, and waits until it closes. */
  async showUserForm(this: App, name: string): Promise<void> {
    const program = this.macrosBlocked(name) ? null : this.vbaProgram()
    const module = program?.modules.find(({ low, kind }) => low === name.toLowerCase() && kind === 'form')
    if (!program || !module) return
    await this.macroRun(`${module.name}.Show`, () => formOf(this.vbaOM(), program, module).showGen())
  },
}
type Forms = typeof operations
declare module '../../app.ts' {
  interface App extends Forms {}
}

export function installForms(app: typeof App): void {
  extend(app, operations)
  hearOfWorkbooks('forms', {
    before() {
      for (const form of [...windows.keys()]) form.drop()
    },
  })
  wrap(
    app,
    'keysTaken',
    previous =>
      function () {
        return previous.call(this) || document.activeElement?.closest('.userForm') != null
      },
  )
}
