// How unsaved work is kept when its window closes: the question at closing, and recovery copies, which stay when the
// program crashes and are offered at the next start.
import type { PreparedWindow, RecoveryEntry } from '../../../../bridge.ts'
import { pause } from '../../../engine/core/platform.ts'
import type { App } from '../../app.ts'
import { extend, wrap } from '../../compose.ts'
import { keptKeysPressed } from '../../widgets/early-keys.ts'
import { toast } from '../../widgets/index.ts'
import { hideMessageBar, showMessageBar } from '../../widgets/message-bars.ts'
import { installUpdating } from '../updates/index.ts'
import { sendDocument, typedIn } from './document-text.ts'
import { codeOf } from './file-error.ts'
import { watchTyping } from './load.ts'
import { notesOf, type OpenEdit } from './load-notes.ts'
import { keepLinks } from './moved-links.ts'
import { readNative } from './native.ts'
import { openingBox } from './opening-box.ts'
import { askBeforeClosing, lastFileWritten, ownFormat } from './save.ts'

const MINUTE = 60_000
/**
 * Windows that open together have claimed their copies by then. The pointer rests for as long: the offer moves the cells
 * down, and who is about to click one would hit another.
 */
const OFFER_AFTER = 2000
const BAR = 'recovered'

/** Copies made between the regular ones take at most one part in this many of the window's time. */
const REST = 20

/** Milliseconds that closing waits at most for keys which were pressed while a part of the program loads. */
const KEYS_COME = 5000

/** A time that no file has. */
const NEVER = -1

const DIALOG_WRITTEN = "What you typed in the open dialog isn't in the workbook yet."

const NOT_KEPT =
  "Quintabel can't keep a recovery copy of your unsaved work: its disk may be full, or the workbook too large for one. Save your workbook to be safe."

const state: {
  /** When the last recovery copy was stored. */
  lastRecover: number
  /** Recovery copies cannot be written, and the user knows. */
  recoverFailed: boolean
  /** The count of changes up to which the recovery copy holds the document; -1 without one. */
  copiedEdits: number
  /** Milliseconds that the last recovery copy took; Infinity while one is made. */
  copyTook: number
  /** The question at closing is being asked. */
  asksToClose: boolean
} = { lastRecover: 0, recoverFailed: false, copiedEdits: -1, copyTook: 0, asksToClose: false }

/** Calls something once the pointer has neither moved nor clicked for some milliseconds. */
function whenPointerRests(ms: number, run: () => void): void {
  const ended = new AbortController()
  const end = (): void => {
    ended.abort()
    run()
  }
  let timer = setTimeout(end, ms)
  const wait = (): void => {
    clearTimeout(timer)
    timer = setTimeout(end, ms)
  }
  for (const type of ['mousemove', 'mousedown']) addEventListener(type, wait, { capture: true, signal: ended.signal })
}

// ---- whose copies are left over ----

/** What an open window can say of a recovery copy: that it is its own, or that it has offered it. */
type Claim = 'recovery' | 'offer'
const lockOf = (claim: Claim, id: string): string => `quintabel-${claim}-${id}`

/** Tells the other windows something of a recovery copy, for as long as the page lives. */
function claimCopy(claim: Claim, id: string): void {
  navigator.locks?.request(lockOf(claim, id), () => new Promise(() => {})).catch(() => {})
}

/** Makes a copy the window's own. Should this window crash, too, the copy is offered again. */
function takeCopy(id: string): void {
  claimCopy('recovery', id)
  navigator.locks?.request(lockOf('offer', id), { steal: true }, () => {}).catch(() => {})
}

/** Recovery copies of which no open window says any of these things, the newest first. */
async function unclaimed(app: App, ...claims: Claim[]): Promise<RecoveryEntry[]> {
  if (!navigator.locks) return []
  const copies = await app.api.recoverList()
  const { held = [], pending = [] } = await navigator.locks.query()
  const locks = new Set([...held, ...pending].map(lock => lock.name))
  return copies.filter(({ id }) => !claims.some(claim => locks.has(lockOf(claim, id))))
}

/** Recovery copies of work that no open window holds, the newest first. */
export const leftCopies = (app: App): Promise<RecoveryEntry[]> => unclaimed(app, 'recovery')

/** Takes the offer of recovered work back once nothing is left of it. */
export async function endOffer(app: App): Promise<void> {
  if ((await leftCopies(app)).length === 0) hideMessageBar(BAR)
}

/** The name under which work goes on that was recovered, perhaps for the second time. */
export const recoveredName = (name: string): string => `${name.replace(/ \(Recovered\)$/, '')} (Recovered)`

/** Whether this many milliseconds have passed since a time; true also when the clock was set back. */
function isOver(ms: number, since: number): boolean {
  const passed = Date.now() - since
  return passed < 0 || passed >= ms
}

/** Whether the window may close with the dialog that is open: a longer text typed there would be lost. */
const mayLeaveDialog = async (app: App): Promise<boolean> =>
  !app.isDialogWritten() || (await app.dialogs.choice(DIALOG_WRITTEN, ['Go Back', 'Close Anyway'])) === 'Close Anyway'

/** Stores the recovery copy of the window; a `plain` one is without what the window adds to the workbook. */
async function storeCopy(app: App, plain: boolean): Promise<boolean> {
  const { recoverId: id, fileName: name, filePath, fileTime, wb } = app
  // Saving the copy over its file takes away the same as saving the document.
  const more = {
    ...(wb.importWarnings.length > 0 && { lost: wb.importWarnings }),
    ...(fileTime !== null && { fileTime }),
    ...(filePath !== null && { filePath }),
    ...(wb.calcModeDetail !== undefined && { calcModeDetail: wb.calcModeDetail }),
  }
  try {
    return await sendDocument(app, plain, pieces => app.api.recoverSave({ id, name, pieces }), more)
  } catch (failure) {
    console.error(failure)
    return false
  }
}

/**
 * When a file was changed last that a copy of that time was made of, as far as its window can have known. A file that
 * was changed later holds what the window has never seen.
 */
async function timeSeen({ api }: App, path: string, saved: number): Promise<number | null> {
  const mtime = (await api.stat(path))?.mtime
  return mtime === undefined ? null : mtime > saved ? NEVER : mtime
}

/** Opens the edit of a cell again in which something was typed: what the cell held before is still below it. */
function typeOn(app: App, { sheet: number, r, c, text }: OpenEdit): void {
  const sheet = app.wb.sheets[number]
  if (!sheet) return
  app.activateSheet(sheet)
  app.selectCell(r, c)
  if (!app.editor.begin({ mode: 'edit', initial: text })) app.wb.setInput(sheet, r, c, text)
}

const operations = {
  ...state,

  /**
   * Answers the host's wish to close the window: unsaved work is asked about until it is safe or given up.
   * With `atOnce` it is kept first, because the program may end before the answer.
   */
  async requestClose(this: App, atOnce = false): Promise<void> {
    if (atOnce) {
      await this.readyToLeave()
      if (this.dirty || typedIn(this.editor) !== null) await this.keepCopy()
    }
    if (this.asksToClose) return
    this.asksToClose = true
    // A file dialog that is open makes room for the question.
    void this.api.endDialog?.()
    try {
      await keptKeysPressed(KEYS_COME)
      if (!(await mayLeaveDialog(this)) || !(await this.readyToLeave())) return
      // A PDF that is still on its way would be lost with the window, and so would the message that there is none.
      const wasOpen = this.dialogs.anyOpen
      if (!(await lastFileWritten(this, 'Close Anyway')) || (this.dialogs.anyOpen && !wasOpen)) return
      // Who saves and closes at once has no unsaved work once the window knows that the file is written.
      if (this.dirty) await pause()
      // Saving takes a while, or ends in a copy: what is still unsaved then is asked about again.
      while (this.dirty) {
        const answer = await askBeforeClosing(this)
        if (answer === "Don't Save") break
        const saving = answer === 'Save as Quintabel' ? this.saveAs('.quinta') : answer !== 'Cancel' && this.save()
        if (!(await saving)) return
        if (answer === 'Use That Format' && this.lastWritten?.edits === this.edits) break
      }
      await this.api.recoverDelete(this.recoverId).catch(() => {})
      await this.settingsSaved()
      this.api.closeOk()
    } finally {
      this.asksToClose = false
    }
  },

  /** Keeps a recovery copy when one is due; asked every minute. */
  async autoRecover(this: App): Promise<void> {
    const { autoRecoverMinutes } = this.options
    // Half a minute early: the clock that asks is never exact.
    if (autoRecoverMinutes === 0 || !isOver((autoRecoverMinutes - 0.5) * MINUTE, this.lastRecover)) return
    this.keepTexts(true)
    if (this.dirty || typedIn(this.editor) !== null) await this.keepCopy()
  },
  /**
   * Keeps a recovery copy of new work when its user turns to something else: logging out and shutting down begin
   * like that, and often end the window before it can be asked.
   */
  async keepBehind(this: App): Promise<void> {
    const isNew = this.edits !== this.copiedEdits || typedIn(this.editor) !== null
    if (!isNew || !isOver(REST * this.copyTook, this.lastRecover)) return
    this.lastRecover = 0
    await this.autoRecover()
  },
  /** Keeps a recovery copy of unsaved work now; a failure is told once. */
  async keepCopy(this: App): Promise<void> {
    const since = performance.now()
    const { edits } = this
    this.lastRecover = Date.now()
    this.copyTook = Infinity
    const kept = await storeCopy(this, true)
    this.copyTook = performance.now() - since
    this.copiedEdits = kept ? edits : -1
    if (!kept && !this.recoverFailed) toast(NOT_KEPT, 10_000)
    this.recoverFailed = !kept
  },

  /**
   * Keeps the open work before an update restarts the program, and says how to open it again; null when
   * there is nothing worth opening. Work that could not be kept holds the restart back.
   */
  async prepareForUpdate(this: App): Promise<PreparedWindow | null> {
    const shown = { path: this.filePath, recover: null, name: this.fileName }
    if (!(await this.readyToLeave())) return { ...shown, notKept: true }
    if (this.isPristine()) return null
    if (!this.dirty && this.filePath !== null) return shown
    return (await storeCopy(this, false)) ? { ...shown, recover: this.recoverId } : { ...shown, notKept: true }
  },

  /**
   * Makes a recovery copy the window's document, as unsaved work under a path and name. The copy becomes
   * the window's own. False when there is no such copy; throws when it cannot be read.
   */
  async restoreCopy(this: App, id: string, path?: string | null, name?: string): Promise<boolean> {
    const typedSince = watchTyping(this)
    const copy = id ? await this.api.recoverLoad(id) : null
    if (!copy) return false
    const shown = name || copy.name
    const box = await openingBox(this, { kind: 'quinta', path: shown, text: copy.text })
    const wb = await readNative(this, copy.text, shown, box).finally(() => box?.close())
    if (typedSince()) {
      await this.api.newWindow(`restore:${id}|${path ?? ''}|${shown}`)
      return true
    }
    // What is left of a damaged copy must not replace the file.
    const place = wb.isDamaged ? null : path || null
    const { filePath = null } = notesOf(wb)
    keepLinks(wb, filePath, place)
    await this.loadWorkbook(wb, place, shown)
    if (place === null) this.saveAsExt = ownFormat(filePath)
    if (path) this.fileTime = notesOf(wb).fileTime ?? (await timeSeen(this, path, copy.saved))
    this.recoverId = id
    takeCopy(id)
    this.markDirty()
    const { typing } = notesOf(wb)
    if (typing) typeOn(this, typing)
    return true
  },
  /**
   * Offers the unsaved work of windows that crashed, unless another window has done so. An offer that comes later
   * takes the place of the one before, and speaks of all that it opens.
   */
  async offerRecovered(this: App): Promise<void> {
    const latest = await unclaimed(this, 'recovery', 'offer')
    if (latest.length === 0) return
    for (const { id } of latest) claimCopy('offer', id)
    const copies = await leftCopies(this)
    const [newest] = copies
    if (!newest) return
    const text =
      copies.length === 1
        ? `Quintabel ended before "${newest.name}" was saved.`
        : `Quintabel ended before ${copies.length} workbooks were saved.`
    const run = (): void => void this.openRecovered()
    showMessageBar(BAR, { title: 'RECOVERED WORK', text, button: 'Open', run })
  },
  /** Opens the copies that are left over: here when the window is free, the others in windows of their own. */
  async openRecovered(this: App): Promise<void> {
    hideMessageBar(BAR)
    for (const { id, name } of await unclaimed(this, 'recovery')) {
      const recovered = recoveredName(name)
      if (!this.isPristine()) {
        await this.api.newWindow(`restore:${id}||${recovered}`)
        continue
      }
      await this.restoreCopy(id, null, recovered).catch(failure => {
        // Who gave up finds the copy again under File → Info.
        if (codeOf(failure) === 'cancel') return
        return this.dialogs.alert(`Quintabel couldn't open the recovered copy of "${name}".`)
      })
    }
  },
}
type Closing = typeof operations
declare module '../../app.ts' {
  interface App extends Closing {}
}

export function installClosing(app: typeof App): void {
  extend(app, operations)
  installUpdating(app)
  wrap(
    app,
    'init',
    previous =>
      async function () {
        claimCopy('recovery', this.recoverId)
        await previous.call(this)
        addEventListener('blur', () => void this.keepBehind())
        let isWaiting = false
        const offerSoon = (): void => {
          if (isWaiting) return
          isWaiting = true
          whenPointerRests(OFFER_AFTER, () => {
            isWaiting = false
            void this.offerRecovered().catch(() => {})
          })
        }
        offerSoon()
        // A window that crashes leaves the focus to another one.
        addEventListener('focus', offerSoon)
      },
  )
}
