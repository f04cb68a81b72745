// The window's side of newer versions: the question that waits until no one is typing, the card that shows the
// download, and the button that stays in the status bar. The host finds, downloads and installs.
import type { UpdateState } from '../../../../bridge.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { icon } from '../../widgets/icons/index.ts'
import { $, byId, el, toast } from '../../widgets/index.ts'
import { openUpdateCard, type UpdateCard } from './card.ts'

/** Milliseconds before the first try to ask, between two tries, and without a key before it counts as a pause. */
const FIRST_TRY = 400
const NEXT_TRY = 1000
const PAUSE = 2000

/** How long it says why the program did not restart. */
const RESTART_REFUSED = 15_000

const NOT_INSTALLED =
  'Updates work in the installed version of Quintabel. This copy was not installed with the setup file.'

const UNDER_WAY: ReadonlySet<UpdateState['status']> = new Set(['available', 'downloading', 'ready'])

const state: {
  updateCard: UpdateCard | null
  /** The version that the user was asked about. */
  updateAsked: string | null
  /** The question waits for a pause. */
  updateQueued: boolean
} = { updateCard: null, updateAsked: null, updateQueued: false }

/** Whether the user asked for a restart that would have cost work. The message says so. */
const heldBack = ({ status, message }: UpdateState): boolean => status === 'ready' && Boolean(message)

const isOccupied = (app: App): boolean =>
  app.editor.active || app.keysTaken() || performance.now() - app.lastKey < PAUSE

/** True for Update Now, false for Later. */
const askToUpdate = ({ dialogs }: App, title: string, body: HTMLElement, width: number): Promise<boolean> =>
  dialogs.form(title, body, { ok: 'Update Now', cancel: 'Later', width })

const operations = {
  ...state,

  /** Takes note of where the program stands with newer versions. */
  onUpdateStatus(this: App, state: UpdateState): void {
    if (!state) return
    this.updaterState = state
    const { status, wanted, prompt, message } = state
    if (heldBack(state)) toast(message ?? '', RESTART_REFUSED)
    if (this.updateCard) {
      if (wanted || status === 'error') this.updateCard.refresh(state)
      else this.updateCard.close()
    } else if (wanted && UNDER_WAY.has(status)) this.showUpdateProgress(state)
    this.showUpdatePill()
    if (prompt && this.updateAsked === null) this.queueUpdatePrompt()
  },

  /** Asks about the update as soon as the user pauses. */
  queueUpdatePrompt(this: App): void {
    if (this.updateQueued) return
    this.updateQueued = true
    const ask = (): void => {
      if (isOccupied(this)) {
        setTimeout(ask, NEXT_TRY)
        return
      }
      this.updateQueued = false
      void this.updatePrompt()
    }
    setTimeout(ask, FIRST_TRY)
  },
  async updatePrompt(this: App): Promise<void> {
    const version = this.updaterState?.version ?? ''
    if (this.updateAsked === version && this.updateCard) return
    this.updateAsked = version
    const what = version ? `Quintabel ${version}` : 'A new version of Quintabel'
    const body = el(
      'div',
      { class: 'updateQuestion' },
      el('span', { html: icon('logo') }),
      el(
        'div',
        null,
        el('b', null, `${what} is available.`),
        el(
          'p',
          null,
          'Update now? Quintabel downloads it while you keep working, then closes for a few seconds, installs it, and opens again by itself, with your workbooks just as they are. Work you haven’t saved is kept.',
        ),
        el('p', { class: 'muted' }, 'Later: it installs the next time you close Quintabel.'),
      ),
    )
    if (await askToUpdate(this, 'Update Available', body, 440)) await this.updateNow()
    else this.showUpdatePill()
  },
  /** Asks about the update once more. */
  updatePromptAgain(this: App): void {
    this.updateAsked = null
    void this.updatePrompt()
  },

  /** Has the host install the update as soon as it is downloaded. */
  async updateNow(this: App): Promise<void> {
    if (this.editor.active) this.editor.commit()
    const state = await this.api.updateNow()
    if (!state || state.status === 'unsupported') {
      void this.dialogs.alert(NOT_INSTALLED, 'Update')
    } else if (state.status === 'none') {
      this.updateCard?.close()
      void this.dialogs.alert('You’re up to date.', 'Update')
    } else if (!heldBack(state)) this.showUpdateProgress(state)
  },
  /** Shows the download in a card, or brings the card up to date. */
  showUpdateProgress(this: App, state: UpdateState): void {
    if (this.updateCard) {
      this.updateCard.refresh(state)
      return
    }
    this.updateCard = openUpdateCard({
      again: () => void this.updateNow(),
      closed: () => {
        this.updateCard = null
        this.showUpdatePill()
      },
    })
    this.updateCard.refresh(state)
    this.showUpdatePill()
  },
  /** Shows the button for a downloaded update in the status bar, or takes it away. */
  showUpdatePill(this: App): void {
    const shown = $('#updatePill')
    if (this.updaterState?.status !== 'ready' || this.updateCard) {
      shown?.remove()
      return
    }
    const { version } = this.updaterState
    const pill =
      shown ??
      el('button', {
        type: 'button',
        id: 'updatePill',
        title: 'Install the update now',
        onClick: () => this.updatePromptAgain(),
      })
    pill.textContent = version ? `Update to ${version}` : 'Update to the new version'
    if (!shown) byId('statusStats').before(pill)
  },

  async checkForUpdates(this: App): Promise<void> {
    const title = 'Check for Updates'
    const state = await this.api.updateCheck()
    const { status, version, wanted, percent, message } = state
    if (status === 'unsupported') void this.dialogs.alert(NOT_INSTALLED, title)
    else if (wanted && UNDER_WAY.has(status)) this.showUpdateProgress(state)
    else if (status === 'ready') {
      this.updaterState = state
      this.updatePromptAgain()
    } else if (status === 'available' || status === 'downloading') {
      const progress = percent ? ` (${percent}%)` : ''
      const text = `Quintabel ${version ?? 'update'} is downloading${progress}. Install it as soon as it’s downloaded? Quintabel closes for a few seconds and opens again by itself, with your workbooks.`
      if (await askToUpdate(this, title, el('div', { class: 'dialogMessage' }, text), 420)) await this.updateNow()
    } else if (status === 'error') {
      void this.dialogs.alert(`Quintabel could not check for updates right now.\n\n${message ?? ''}`, title)
    } else {
      const info = await this.api.info()
      void this.dialogs.alert(`You're up to date. Quintabel ${info.version} is the newest version.`, title)
    }
  },
}
type Updating = typeof operations
declare module '../../app.ts' {
  interface App extends Updating {}
}

export function installUpdating(app: typeof App): void {
  extend(app, operations)
}
