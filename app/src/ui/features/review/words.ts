// The words that the program knows, and those that its user has added to them.
import { dictionaryForm } from '../../../engine/review/spelling.ts'
import { WordList } from '../../../engine/review/word-list.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'

declare module '../../window/options.ts' {
  interface Settings {
    /** Words of the user's own dictionary, in small letters. */
    customDict?: string[]
  }
}

/** The list while it loads; a failure is forgotten, so that the next one who asks tries again. */
let loading: Promise<WordList | null> | null = null

const state: {
  /** Null until it is loaded. */
  words: WordList | null
} = { words: null }

const operations = {
  ...state,

  /** Loads the word list unless it is there; null when the host has none. */
  async loadWords(this: App): Promise<WordList | null> {
    if (this.words) return this.words
    loading ??= this.api.words().then(
      text => (text ? new WordList(text) : null),
      () => null,
    )
    this.words = await loading
    loading = null
    return this.words
  },
  /** The words that the user has added. */
  ownWords(this: App): string[] {
    const { customDict } = this.settings
    return Array.isArray(customDict) ? customDict.filter(word => typeof word === 'string') : []
  },
  addOwnWord(this: App, word: string): void {
    this.settings.customDict = [...new Set([...this.ownWords(), dictionaryForm(word)])]
    void this.saveSettings()
  },
}
type Words = typeof operations
declare module '../../app.ts' {
  interface App extends Words {}
}

export function installWords(app: typeof App): void {
  extend(app, operations)
}
