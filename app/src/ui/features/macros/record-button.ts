// The button on the status bar that begins and ends a recording.
import type { App } from '../../app.ts'
import { extend, wrap } from '../../compose.ts'
import { iconButton } from '../../widgets/buttons.ts'
import { icon } from '../../widgets/icons/index.ts'
import { byId } from '../../widgets/index.ts'
import type { Recorder } from './recorder/recorder.ts'

const state: {
  /** The recording that is under way. */
  recorder: Recorder | null
  /** Recorded references are relative to the active cell. */
  recRelative: boolean
  /** Shows on the status bar whether a macro is being recorded. */
  recordButton: HTMLButtonElement | null
} = { recorder: null, recRelative: false, recordButton: null }

const operations = {
  ...state,

  updateRecButton(this: App): void {
    const { recordButton: button } = this
    if (!button) return
    const title = this.recorder ? `Stop Recording (${this.recorder.name})` : 'Record Macro'
    button.title = title
    button.setAttribute('aria-label', title)
    button.setAttribute('aria-pressed', String(this.recorder !== null))
    button.innerHTML = icon(this.recorder ? 'stopRecording' : 'record')
  },
}
type RecordButton = typeof operations
declare module '../../app.ts' {
  interface App extends RecordButton {}
}

export function installRecordButton(app: typeof App): void {
  extend(app, operations)
  wrap(
    app,
    'buildChrome',
    previous =>
      function () {
        previous.call(this)
        this.recordButton = iconButton('record', 'Record Macro', () => void this.toggleRecording())
        byId('statusMode').after(this.recordButton)
      },
  )
}
