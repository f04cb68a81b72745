// What a window does once it stands: reads the user's settings, opens what it was started for, and
// sets the clocks for saving.
import type { App } from '../app.ts'
import { extend, loadRest } from '../compose.ts'
import { toast } from '../widgets/index.ts'
import { watchFields } from './open-texts.ts'

const LEGAL_NOTICE_AFTER = 600
const LEARN_HINT_AFTER = 2500
const RECOVERY_CHECK = 60_000
const AUTOSAVE_CHECK = 5000
const DAY_CHECK = 20_000

/** Shows the legal notice once for each version of the terms, and says what version was just installed. */
async function showFirstNotices(app: App): Promise<void> {
  const { version, platform } = await app.api.info()
  if (platform === 'web') return
  const { settings, dialogs } = app
  const { legalSeen, lastVersion } = settings
  if (dialogs.legalDate && legalSeen !== dialogs.legalDate) {
    settings.legalSeen = dialogs.legalDate
    setTimeout(() => dialogs.legalNotice(), LEGAL_NOTICE_AFTER)
  }
  if (version && lastVersion !== version) {
    settings.lastVersion = version
    if (lastVersion) toast(`Quintabel ${version} is installed.`, 6000)
  }
  if (legalSeen !== settings.legalSeen || lastVersion !== settings.lastVersion) await app.saveSettings()
}

function hintAtLessons(app: App): void {
  if (app.settings.learnTip || app.learn.isOpen) return
  // The user is reading and would not see it behind that.
  if (app.dialogs.anyOpen) {
    setTimeout(() => hintAtLessons(app), LEARN_HINT_AFTER)
    return
  }
  app.settings.learnTip = true
  void app.saveSettings()
  toast('New to Quintabel? Help → Learn has short lessons and videos.', 7000)
}

/** Hears what the host has to say, beginning with where updates stand. */
async function listenToHost(app: App): Promise<void> {
  const { api } = app
  api.onCloseRequest(atOnce => void app.requestClose(atOnce))
  api.onUpdateStatus(state => app.onUpdateStatus(state))
  api.onUpdatePrepare(() => app.prepareForUpdate())
  const state = await api.updateState()
  if (state && !app.updaterState) app.onUpdateStatus({ ...state, prompt: false })
}

/**
 * Whether AutoSave has something to save, now that the user isn't typing. Only the program's own files
 * can be written every few seconds.
 */
function autoSaveDue(app: App): boolean {
  if (!app.options.autoSave || !/\.quinta$/i.test(app.filePath ?? '') || app.isTyping()) return false
  app.keepTexts(true)
  return app.dirty
}

/** Saves when it is due, one save at a time; after a failure only once something changed again. */
function autoSaver(app: App): () => Promise<void> {
  let saving = false
  let failedAt = -1
  return async () => {
    const { edits } = app
    if (saving || edits === failedAt || !autoSaveDue(app)) return
    saving = true
    const saved = await app.save({ quiet: true }).catch(() => false)
    failedAt = saved ? -1 : edits
    saving = false
  }
}

const ignore = (): void => {}

const operations = {
  /** Everything at start that waits for the host. */
  async init(this: App): Promise<void> {
    const started = this.startUp()
    if (this.start.open) this.shortcutsWaitFor(started)
    await started
  },
  async startUp(this: App): Promise<void> {
    // Without the stored settings it isn't known what the user has seen, and nothing may be written.
    if (await this.loadSettings()) {
      showFirstNotices(this).catch(ignore)
      setTimeout(() => hintAtLessons(this), LEARN_HINT_AFTER)
    }
    this.applyOptions()
    listenToHost(this).catch(ignore)
    addEventListener('keydown', () => (this.lastKey = performance.now()), true)
    // Who comes from another window looks for its file here.
    addEventListener('focus', () => void this.knowRecentFiles())
    watchFields()
    this.initWindowLinks()
    if (this.start.open) await this.openPath(this.start.open)
    else await this.startBlank()
    setInterval(() => void this.autoRecover(), RECOVERY_CHECK)
    setInterval(autoSaver(this), AUTOSAVE_CHECK)
    setInterval(() => this.keepUpWithDay(), DAY_CHECK)
    // While a large file was read, a dialog may have come up.
    if (!this.dialogs.anyOpen) this.grid.canvas.focus()
    requestIdleCallback(() => void this.loadRest())
  },
  /** Loads the parts that were not needed yet, so that dialogs open at once. */
  loadRest(this: App): Promise<void> {
    return loadRest()
  },
}
type Start = typeof operations
declare module '../app.ts' {
  interface App extends Start {}
}

export function installStart(app: typeof App): void {
  extend(app, operations)
}
