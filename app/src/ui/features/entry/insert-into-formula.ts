// Functions and other texts that menus and dialogs put into a formula.
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'

declare module '../../window/options.ts' {
  interface Settings {
    /** Functions inserted last, the latest first. */
    recentFns?: string[]
  }
}

/** Functions remembered. */
const MOST_RECENT = 10

/** Functions offered before any was used. */
const USUAL = ['SUM', 'AVERAGE', 'IF', 'HYPERLINK', 'COUNT', 'MAX', 'SIN', 'SUMIF', 'PMT', 'STDEV']

/** Names of the functions used last, the latest first. */
export function recentFunctions({ settings }: App): readonly string[] {
  const stored: unknown = settings.recentFns
  const names = Array.isArray(stored) ? stored.filter(name => typeof name === 'string') : []
  return names.length > 0 ? names : USUAL
}

const operations = {
  /** Puts a function into the formula that is being edited; without one, asks for its arguments. */
  insertFunctionByName(this: App, name: string): void {
    const others = (this.settings.recentFns ?? []).filter(own => own !== name)
    this.settings.recentFns = [name, ...others].slice(0, MOST_RECENT)
    void this.saveSettings()
    if (this.editor.active) this.insertText(`${name}(`)
    else this.dialogs.functionArgs(name)
  },
  /** Puts a text in at the caret, or begins a formula with it. */
  insertText(this: App, text: string): void {
    const { editor } = this
    if (editor.active) editor.replaceSelection(editor.input, text)
    else editor.begin({ mode: 'edit', initial: `=${text}` })
  },
}
type FunctionInserting = typeof operations
declare module '../../app.ts' {
  interface App extends FunctionInserting {}
}

export function installFunctionInserting(app: typeof App): void {
  extend(app, operations)
}
