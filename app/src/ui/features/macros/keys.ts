// Keys that run macros: Ctrl with a letter, before the window's own shortcuts.
import type { App } from '../../app.ts'
import { wrap } from '../../compose.ts'
import { pressOf } from '../../sheet/keys/press.ts'

/** The macro that a key runs, by the name that runs it. */
function macroFor(app: App, event: KeyboardEvent): string | null {
  const { key, ctrl, shift, alt } = pressOf(event)
  if (!ctrl || alt || !/^[a-z]$/.test(key)) return null
  const combination = `ctrl+${shift ? 'shift+' : ''}${key}`
  const own = app.macrosEnabled ? app.vbaProgram()?.shortcuts.get(combination) : undefined
  if (own !== undefined) return own
  const personal = app.personalProgram()?.shortcuts.get(combination)
  return personal === undefined ? null : `PERSONAL!${personal}`
}

export function installMacroKeys(app: typeof App): void {
  wrap(
    app,
    'onGlobalKey',
    previous =>
      function (event) {
        const name = this.keysTaken() || this.editor.active ? null : macroFor(this, event)
        if (name === null) {
          previous.call(this, event)
          return
        }
        event.preventDefault()
        event.stopImmediatePropagation()
        void this.runMacro(name)
      },
  )
}
