// Which macros may run. Those of a workbook that comes from elsewhere wait until its user allows them; the file is
// remembered then.
import type { App } from '../../app.ts'
import { extend, wrap } from '../../compose.ts'
import { button, group, radios, remark, stack } from '../../widgets/fields.ts'
import type { MacroSetting } from './index.ts'
import { renewTrust, trust, trustedFiles } from './trusted.ts'

const SETTINGS: readonly (readonly [MacroSetting, string])[] = [
  ['disableAll', 'Disable all macros without notification'],
  ['notify', 'Disable macros with notification (recommended)'],
  ['enable', "Enable all macros (not recommended; any workbook's code can run)"],
]

const operations = {
  /** Has formulas and events reach the workbook's macros, which may run. */
  async connectMacros(this: App): Promise<void> {
    this.connectUdfs()
  },
  /** Allows the workbook's macros and runs those that are meant to run when it opens. */
  async enableMacros(this: App): Promise<void> {
    this.macrosEnabled = true
    this.showMacroBar(false)
    if (this.filePath) trust(this, this.filePath)
    this.connectUdfs()
    this.refreshUI()
    await this.runOpenMacros()
  },
  /** Lets the user say which macros may run in workbooks that are opened from now on. */
  async macroSecurityDialog(this: App): Promise<void> {
    const { settings } = this
    const choices = radios(SETTINGS, this.macroSetting())
    const count = trustedFiles(this).length
    const clear = button('Clear All Trusted Documents', () => {
      settings.trustedDocs = []
      void this.saveSettings()
      clear.textContent = 'Cleared'
      clear.disabled = true
    })
    const body = stack(
      group('Macro Settings', choices.element),
      group('Trusted Documents', remark(`${count} workbook(s) are trusted because you clicked Enable Content.`), clear),
    )
    if (!(await this.dialogs.form('Trust Center', body, { width: 440 }))) return
    settings.macroSetting = choices.value
    await this.saveSettings()
  },
}
type Security = typeof operations
declare module '../../app.ts' {
  interface App extends Security {}
}

export function installMacroSecurity(app: typeof App): void {
  extend(app, operations)
  wrap(
    app,
    'documentSaved',
    'macros',
    previous =>
      function (path, request) {
        previous.call(this, path, request)
        renewTrust(this, path)
      },
  )
}
