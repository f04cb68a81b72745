// Keys that run macros: Ctrl with a letter, before the window's own shortcuts.
import type { App } from '../../app.ts'
import { wrap } from '../../compose.ts'
import { gridShortcut } from '../../sheet/keys/grid.ts'
import { type Press, pressOf } from '../../sheet/keys/press.ts'
import { windowShortcut } from '../../sheet/keys/window.ts'
import { remark } from '../../widgets/fields.ts'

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

// ---- what else a key does ----

/** Keys whose commands have no button with their name. */
const UNNAMED: ReadonlyMap<string, string> = new Map([
  ['Ctrl+A', 'Select All'],
  ['Ctrl+L', 'Table'],
  ['Ctrl+W', 'Close'],
  ['Ctrl+Y', 'Redo'],
  ['Ctrl+Z', 'Undo'],
  ['Ctrl+Shift+S', 'Save As'],
  ['Ctrl+Shift+U', 'Expand Formula Bar'],
])

/** The command of the window that a key has; with Shift only one that it doesn't have without. */
function commandOf({ ribbon }: App, press: Press, shown: string): string | undefined {
  const commands = [...ribbon.cmds.values()]
  const named = commands.find(({ kbd }) => kbd?.split(/, | or /).includes(shown))?.label ?? UNNAMED.get(shown)
  if (named !== undefined || press.shift) return named
  const command = windowShortcut(press) ?? gridShortcut(press)
  return typeof command === 'string' ? commands.find(({ id }) => id === command)?.label : undefined
}

/** What a letter does with Ctrl now, a capital one with Shift, too; `own` is the macro that is to get it. */
export function keyUse(app: App, letter: string, own?: string): string {
  if (!/^[a-z]$/i.test(letter)) return ''
  const key = letter.toLowerCase()
  const shift = key !== letter
  const shown = `Ctrl+${shift ? 'Shift+' : ''}${key.toUpperCase()}`
  const combination = shown.toLowerCase()
  const macros = [app.vbaProgram(), app.personalProgram()].map(program => program?.shortcuts.get(combination))
  const macro = macros.find(name => name !== undefined && name.toLowerCase() !== own?.toLowerCase())
  if (macro) return `${shown} runs the macro "${macro}" now.`
  const command = commandOf(app, { key, ctrl: true, shift, alt: false }, shown)
  return command ? `${shown} is the key of ${command.replace(/\.+$/, '')}. The macro takes its place.` : ''
}

/** A line below a box for such a letter: it says what the key does now. */
export function keyRemark(app: App, box: HTMLInputElement, own?: string): HTMLElement {
  const line = remark('')
  line.role = 'status'
  const show = (): void => {
    line.textContent = keyUse(app, box.value.trim(), own)
    line.hidden = line.textContent === ''
  }
  box.addEventListener('input', show)
  show()
  return line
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
