// Macros of the workbook and of the user. A window without any pays nothing for them: here stands only what it must
// know from its start, whether a workbook brings macros and whether these may run. The language, the object model and
// all else load when a workbook with macros opens, or when someone asks for them.
import type { Workbook } from '../../../engine/index.ts'
import type { MacroModule, MacroProject } from '../../../engine/workbook/macro-project.ts'
import { isRecord } from '../../../engine/workbook/plain-data.ts'
import type { App } from '../../app.ts'
import { extend, extendOnDemand, wrap } from '../../compose.ts'
import { hideMessageBar, showMessageBar } from '../../widgets/message-bars.ts'
import { hearOfWorkbooks } from '../files/listeners.ts'
import { fileNameOf } from '../files/paths.ts'
import { installMacroPresses } from './pressing.ts'
import type { PersonalProject } from './programs.ts'
import { installRecordButton } from './record-button.ts'
import type { TrustedFile } from './trusted.ts'

export type MacroSetting = 'disableAll' | 'notify' | 'enable'

declare module '../../window/options.ts' {
  interface Settings {
    macroSetting?: MacroSetting
    /** Workbooks whose macros the user allowed, the latest first; earlier versions wrote only their paths. */
    trustedDocs?: (TrustedFile | string)[]
    /** The user's own macros, which every window has. */
    personalVba?: PersonalProject
  }
}

const BAR = 'macros'
/** Milliseconds between a workbook's first picture and its macros. */
const OPENED_AFTER = 50

const hasCode = ({ vba }: Workbook): boolean => vba?.modules.some(({ code }) => code.trim() !== '') ?? false

/** Whether a workbook holds what only files with macros keep: code, or forms that have none yet. */
const hasMacroWork = (wb: Workbook): boolean =>
  hasCode(wb) || (wb.vba?.modules.some(({ kind }) => kind === 'form') ?? false)

/** Whether the macros of a workbook from a path run without a question. */
async function mayRunAtOnce(app: App, wb: Workbook, path: string | null): Promise<boolean> {
  const setting = app.macroSetting()
  if (setting !== 'notify' || !path || !app.settings.trustedDocs?.length) return setting === 'enable'
  return (await import('./trusted.ts')).isTrusted(app, wb, path)
}

/** Projects, at one version, that the user lets go when the workbook is saved. */
const letGo = new WeakMap<MacroProject, number>()

/** Whether saving the workbook to its own file would lose macros without a question. */
const wouldLoseMacros = (app: App): boolean =>
  /\.xlsx$/i.test(app.filePath ?? '') && hasMacroWork(app.wb) && letGo.get(app.wb.vba!) !== (app.wb.vba!.version ?? 0)

/** Asks whether a file that can't hold the workbook's macros is what the user wants. */
async function askAboutMacros({ api, dialogs, wb }: App, path: string): Promise<string | null> {
  const text = [
    'The following features cannot be saved in macro-free workbooks:',
    '•  VBA project (your macros)',
    'To keep them, save the workbook as an Excel Macro-Enabled Workbook (.xlsm).',
  ].join('\n\n')
  const answer = await dialogs.choice(text, ['Save as .xlsm', 'Save without macros', 'Cancel'])
  if (answer === 'Save without macros') {
    if (wb.vba) letGo.set(wb.vba, wb.vba.version ?? 0)
    return path
  }
  if (answer !== 'Save as .xlsm') return null
  const other = path.replace(/x$/i, 'm')
  const isThere = await api.exists(other)
  return isThere && !(await dialogs.confirm(`"${fileNameOf(other)}" already exists. Replace it?`)) ? null : other
}

const state: {
  /** The workbook's macros may run. True as well for a workbook without any. */
  macrosEnabled: boolean
  macroRunning: boolean
  /** What a macro wrote into the status bar; null while that shows the window's own text. */
  macroStatus: string | null
  /** The security bar shows. */
  macroBar: boolean
  /** The workbook that is loaded was open before: what runs at its opening has run. */
  reopening: boolean
} = { macrosEnabled: true, macroRunning: false, macroStatus: null, macroBar: false, reopening: false }

const operations = {
  ...state,

  vbaModules(this: App): readonly MacroModule[] {
    return this.wb.vba?.modules ?? []
  },
  /** Whether the workbook holds any macro code. */
  hasMacroCode(this: App): boolean {
    return hasCode(this.wb)
  },
  macroSetting(this: App): MacroSetting {
    const { macroSetting } = this.settings
    return macroSetting === 'disableAll' || macroSetting === 'enable' ? macroSetting : 'notify'
  },
  /**
   * Decides whether the macros of the window's workbook may run. `opened` also runs those that are meant to run when it
   * opens.
   */
  async macroGate(this: App, opened: boolean): Promise<void> {
    this.showMacroBar(false)
    const { wb } = this
    this.macrosEnabled = !hasCode(wb)
    if (this.macrosEnabled) return
    if (await mayRunAtOnce(this, wb, this.filePath)) {
      this.macrosEnabled = true
      await this.connectMacros()
      if (opened) setTimeout(() => void (this.wb === wb && this.runOpenMacros()), OPENED_AFTER)
    } else if (this.macroSetting() === 'notify') this.showMacroBar(true)
  },
  /** Shows or removes the bar on which the user allows the workbook's macros. */
  showMacroBar(this: App, shown: boolean): void {
    if (shown) {
      showMessageBar(BAR, {
        title: 'SECURITY WARNING',
        text: 'Macros have been disabled.',
        button: 'Enable Content',
        run: () => void this.enableMacros(),
      })
    } else if (this.macroBar) hideMessageBar(BAR)
    this.macroBar = shown
  },
}
type Macros = typeof operations
declare module '../../app.ts' {
  interface App extends Macros {}
}

export function installVba(app: typeof App): void {
  extend(app, operations)
  const load = extendOnDemand(
    app,
    [
      'assignMacroDialog',
      'connectMacros',
      'enableMacros',
      'finishFunctions',
      'insertButtonMode',
      'macroOptionsDialog',
      'macroSecurityDialog',
      'macrosDialog',
      'openVbe',
      'runMacro',
      'runObjectMacro',
      'runOpenMacros',
      'showUserForm',
      'viewCodeForSheet',
    ],
    async () => (await import('./install.ts')).installMacroHost(app),
  )
  extendOnDemand(
    app,
    ['recordMacroDialog', 'startRecording', 'stopRecording', 'toggleRecording', 'toggleRelRefs'],
    async () => {
      await load()
      ;(await import('./recorder/index.ts')).installRecorder(app)
    },
  )
  installRecordButton(app)
  installMacroPresses(app)
  wrap(
    app,
    'loadRest',
    previous =>
      async function () {
        await previous.call(this)
        // The user's own macros have keys.
        if (this.settings.personalVba?.modules.length) await load()
      },
  )
  // Who comes from another window may have recorded a macro there, whose key works here, too.
  wrap(
    app,
    'knowRecentFiles',
    previous =>
      async function () {
        const stored = await previous.call(this)
        const personalVba = stored?.['personalVba']
        const { personalVba: known } = this.storedSettings
        if (isRecord(personalVba) && !(isRecord(known) && known.version === personalVba.version)) {
          await load()
          await this.refreshPersonal()
        }
        return stored
      },
  )
  hearOfWorkbooks('macros', {
    async before(app, wb, path) {
      // Before the workbook shows, so that the functions in its cells answer at once.
      if (hasCode(wb) && (await mayRunAtOnce(app, wb, path))) await load()
      app.macrosEnabled = !hasCode(wb)
      // Its buttons are there to be pressed.
      app.designMode = false
      if (app.macroStatus !== null) {
        app.macroStatus = null
        app.showMacroStatus()
      }
    },
    after: app => app.macroGate(!app.reopening),
  })
  // AutoSave asks nothing, so it leaves a file alone that can't hold the workbook's macros.
  wrap(
    app,
    'save',
    'macros',
    previous =>
      async function (request = {}) {
        if (!request.quiet || !wouldLoseMacros(this)) return previous.call(this, request)
        this.autoSaveWaits(`AutoSave waits until you save: "${this.fileName}" can't hold macros.`)
        return false
      },
  )
  wrap(
    app,
    'beforeWriting',
    'macros',
    previous =>
      async function (path) {
        // Files hold the results of formulas, too.
        if (this.macrosEnabled && this.hasMacroCode() && !(await this.finishFunctions())) return null
        const target = await previous.call(this, path)
        const isMacroFree = target !== null && /\.xlsx$/i.test(target)
        return isMacroFree && hasMacroWork(this.wb) ? askAboutMacros(this, target) : target
      },
  )
  wrap(
    app,
    'restoreCopy',
    previous =>
      async function (id, path, name) {
        this.reopening = true
        try {
          return await previous.call(this, id, path, name)
        } finally {
          this.reopening = false
        }
      },
  )
}
