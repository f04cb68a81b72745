// Dictation: talking instead of typing. The host listens; the page types what it hears. It loads when it is first used.
import type { App } from '../../app.ts'
import { extend, extendLater } from '../../compose.ts'

const state: {
  /** While dictation is on: whether the computer listens already, and whether it has heard anything. */
  dictating: { isReady: boolean; hasHeard: boolean } | null
} = { dictating: null }

type DictationState = typeof state
declare module '../../app.ts' {
  interface App extends DictationState {}
}
declare module '../../window/options.ts' {
  interface Settings {
    /** Language that is spoken, such as "en-US"; the page's when absent. */
    dictateLanguage?: string
  }
}

export function installVoice(app: typeof App): void {
  extend(app, { ...state })
  extendLater(app, ['startDictate', 'stopDictate', 'toggleDictate'], async () => {
    const { installDictation } = await import('./dictation.ts')
    installDictation(app)
  })
}
