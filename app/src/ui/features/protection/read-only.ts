// Workbooks that their author wants left alone: those marked as final, and those that are better only read. The
// window shows them and lets nothing change until its user says "Edit Anyway". The gate refuses the changes.
import { isFinal, setFinal } from '../../../engine/workbook/custom-properties.ts'
import type { App } from '../../app.ts'
import { extend, wrap } from '../../compose.ts'
import { toast } from '../../widgets/index.ts'
import { flashMessageBar, hideMessageBar, showMessageBar } from '../../widgets/message-bars.ts'
import { hearOfWorkbooks } from '../files/listeners.ts'
import { KEEPS_ALL } from '../files/save.ts'

/** Why the window only shows its workbook. */
type ReadOnlyReason = 'final' | 'open'

const state: {
  readOnly: ReadOnlyReason | null
  /** The file was opened to be read, and is edited anyway: saving asks for another name. */
  readOnlyFile: boolean
  /** Lets one step through although the window only shows its workbook. */
  allowReadOnly: boolean
  /** When the user was last told that nothing can be changed, as `performance.now()` counts: clocks are set back. */
  nudgedAt: number
} = { readOnly: null, readOnlyFile: false, allowReadOnly: false, nudgedAt: -Infinity }

const BAR = 'readonly'
/** Milliseconds between two notices. */
const NUDGE_PAUSE = 2000
const QUESTION_AFTER = 250

interface ReadOnlyLook {
  /** Of the bar. */
  title: string
  text: string
  /** What is said when something would change. */
  nudge: string
  editAnyway: (app: App) => void
}

const LOOKS: { readonly [reason in ReadOnlyReason]: ReadOnlyLook } = {
  final: {
    title: 'MARKED AS FINAL',
    text: 'An author has marked this workbook as final to discourage editing.',
    nudge: 'This workbook is marked as final. Click Edit Anyway to change it.',
    editAnyway(app) {
      const { dirty } = app
      app.unmarkFinal()
      // That alone is no reason to ask about saving.
      app.dirty = dirty
    },
  },
  open: {
    title: 'READ-ONLY',
    text: 'This workbook was opened read-only. Changes have to be saved under a new name.',
    nudge: 'This workbook is open read-only. Click Edit Anyway to change it.',
    editAnyway(app) {
      app.readOnlyFile = true
    },
  },
}

/** Asks whether a file is only to be read, as its author recommends. */
async function recommendReading(app: App): Promise<void> {
  const { wb, fileName } = app
  const question = `The author would like you to open '${fileName}' as read-only unless you need to make changes. Open as read-only?`
  const answer = await app.dialogs.choice(question, ['Yes', 'No', 'Cancel'])
  if (answer !== 'Yes' || app.wb !== wb) return
  if (!app.editor.active || app.editor.commit()) app.setReadOnly('open')
}

const operations = {
  ...state,

  /** Has the window only show its workbook, or lets it be changed again. */
  setReadOnly(this: App, reason: ReadOnlyReason | null = null): void {
    this.readOnly = reason
    hideMessageBar(BAR)
    if (reason) {
      const { title, text, editAnyway } = LOOKS[reason]
      const run = (): void => {
        this.readOnly = null
        editAnyway(this)
        this.updateTitle()
        this.refreshUI()
      }
      showMessageBar(BAR, { title, text, button: 'Edit Anyway', run })
    }
    this.updateTitle()
    this.refreshUI()
  },
  /** Says that the workbook can't be changed while the window only shows it. */
  readOnlyNudge(this: App): void {
    if (performance.now() - this.nudgedAt < NUDGE_PAUSE) return
    this.nudgedAt = performance.now()
    flashMessageBar(BAR)
    toast(LOOKS[this.readOnly ?? 'open'].nudge)
  },

  /** Marks the workbook as final and saves it, or takes the mark off. */
  async markAsFinal(this: App): Promise<void> {
    const { wb, dialogs } = this
    if (isFinal(wb)) {
      this.unmarkFinal()
      if (this.readOnly === 'final') this.setReadOnly()
      toast('This workbook is no longer marked as final.')
      return
    }
    if (!(await dialogs.confirm('This workbook will be marked as final and then saved.'))) return
    setFinal(wb, true)
    this.markDirty()
    const canKeepMark = (): boolean => KEEPS_ALL.test(this.filePath ?? '')
    const isSaved = canKeepMark() ? await this.save() : await this.saveAs()
    if (!isSaved || !canKeepMark()) {
      this.unmarkFinal()
      return
    }
    void dialogs.alert(
      'This workbook has been marked as final to show that editing is complete and that this is the final version of the workbook.\n\nWhen a workbook is marked as final, typing, editing commands and proofing marks are turned off, and the Marked as Final bar shows at the top. Click Edit Anyway on that bar to change it again.',
    )
    this.setReadOnly('final')
  },
  unmarkFinal(this: App): void {
    setFinal(this.wb, false)
    this.markDirty()
  },
  /** Has people asked, or not any more, to open the workbook read-only. */
  toggleReadOnlyRecommended(this: App): void {
    const { props } = this.wb
    const isRecommended = !props['readOnlyRecommended']
    if (isRecommended) props['readOnlyRecommended'] = true
    else {
      delete props['readOnlyRecommended']
      delete props['fileSharing']
    }
    this.markDirty()
    toast(
      isRecommended
        ? 'When this workbook opens, people are asked to open it read-only. Save to keep the change.'
        : 'This workbook no longer asks to be opened read-only.',
      5000,
    )
  },
}
type ReadOnly = typeof operations
declare module '../../app.ts' {
  interface App extends ReadOnly {}
}

/** What the title says of a window that only shows its workbook, or may not save it; null otherwise. */
export const readOnlyMark = ({ readOnly, readOnlyFile }: App): string | null =>
  readOnly === 'final' ? 'Marked as Final' : readOnly || readOnlyFile ? 'Read-Only' : null

export function installReadOnly(app: typeof App): void {
  extend(app, operations)
  hearOfWorkbooks('readOnly', {
    before(app) {
      app.readOnlyFile = false
      if (app.readOnly) app.setReadOnly()
    },
    after(app, wb, path) {
      if (isFinal(wb)) app.setReadOnly('final')
      else if (wb.props['readOnlyRecommended'] && path) {
        setTimeout(() => app.wb === wb && void recommendReading(app), QUESTION_AFTER)
      }
    },
  })
  wrap(
    app,
    'save',
    'readOnly',
    previous =>
      async function (request = {}) {
        if (this.readOnly) {
          this.readOnlyNudge()
          return false
        }
        if (!this.readOnlyFile) return previous.call(this, request)
        if (request.quiet) return false
        toast('This workbook was opened read-only. Save it under a new name.')
        return this.saveAs()
      },
  )
  // A file of one's own may be changed.
  wrap(
    app,
    'documentSaved',
    'readOnly',
    previous =>
      function (path, request) {
        const isNew = path !== this.filePath
        previous.call(this, path, request)
        if (!isNew) return
        this.readOnlyFile = false
        if (this.readOnly === 'open') this.setReadOnly()
      },
  )
  wrap(
    app,
    'isReadOnlyCell',
    previous =>
      function (r, c) {
        return this.readOnly !== null || previous.call(this, r, c)
      },
  )
  wrap(
    app,
    'protectedWarning',
    previous =>
      function (isTyped) {
        if (this.readOnly) this.readOnlyNudge()
        else previous.call(this, isTyped)
      },
  )
}
