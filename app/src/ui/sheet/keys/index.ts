// The keyboard. A press goes to the shortcuts of the window first, then to the element with the focus; on the
// grid that means the shortcuts of the grid, and typing, which begins an edit of the active cell.

import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { catchEarlyKeys, keepEntryKey, keepKey, keysWaitWhile } from '../../widgets/early-keys.ts'
import { menuOpen } from '../../widgets/index.ts'
import { call } from '../../window/calls.ts'
import { takeBack } from '../editor/input-method.ts'
import { gridShortcut } from './grid.ts'
import { onObjectKey } from './objects.ts'
import { isDecimalKey, isTaken, type KeyCommand, type Press, pressOf, run, typedCharacter } from './press.ts'
import { isBrowserKey, leave, startsDictation, windowShortcut } from './window.ts'

const TEXTS = 'textarea, [contenteditable], input:not([type=checkbox], [type=radio], [type=range], [type=color])'

const take = (event: Event): void => {
  event.preventDefault()
  event.stopPropagation()
}

/** Fields of dialogs, panes and the ribbon take numbers with a point, as cells do. One for a single sign takes any. */
function typePoint(event: KeyboardEvent): void {
  const { target } = event
  const isField = target instanceof HTMLInputElement && target.type !== 'password' && target.maxLength !== 1
  if (!isField || !isDecimalKey(event) || event.ctrlKey || event.altKey || event.metaKey) return
  take(event)
  document.execCommand('insertText', false, '.')
}

/** A press beside everything that takes the keyboard, such as a click on the title, leaves it to the cells. */
function giveToCells(app: App, event: KeyboardEvent): void {
  const { grid, editor } = app
  // An open edit takes the focus on.
  grid.canvas.focus()
  if (editor.active) editor.onKey(event, editor.input)
  else app.onGridKey(event)
}

/** What a press does while the focus is neither on the cells nor in a text: there is only the workbook to undo in. */
function shortcutBeside(app: App, press: Press, target: EventTarget | null): KeyCommand | undefined {
  const isUndo = press.ctrl && !press.alt && (press.key === 'z' || press.key === 'y')
  if (!isUndo || target === app.grid.canvas || app.backstage.isOpen || menuOpen()) return undefined
  return target instanceof Element && target.matches(TEXTS) ? undefined : gridShortcut(press)
}

const operations = {
  /** Starts to listen to the keyboard; once per window. */
  bindKeys(this: App): void {
    const { canvas } = this.grid
    catchEarlyKeys()
    addEventListener('keydown', event => this.onGlobalKey(event), true)
    addEventListener('keydown', typePoint, true)
    canvas.addEventListener('keydown', event => this.onGridKey(event))
    canvas.addEventListener('keypress', event => {
      const character = this.editor.active || this.keysTaken() ? null : typedCharacter(event)
      if (character === null) return
      event.preventDefault()
      if (!this.beginTyping(character)) this.refusesCells()
    })
    // Pasting is a command, which reads the clipboard itself.
    canvas.addEventListener('paste', event => event.preventDefault())
    // The browser has one list of what was typed anywhere on the page. Who undoes in one field means no other.
    addEventListener(
      'beforeinput',
      event => {
        if (event.inputType.startsWith('history') && event.target !== document.activeElement) event.preventDefault()
      },
      true,
    )
  },
  /**
   * Has shortcuts such as F12 wait for a file that is on its way: they would save the blank workbook that the window
   * still shows.
   */
  shortcutsWaitFor(this: App, opening: Promise<unknown>): void {
    void keysWaitWhile(event => event !== undefined && !this.dialogs.anyOpen && this.isShortcut(event), opening)
  },
  /** Whether a key is a shortcut that works wherever the focus is. */
  isShortcut(event: KeyboardEvent): boolean {
    return windowShortcut(pressOf(event)) !== undefined
  },
  /**
   * Keeps such a shortcut while a file is on its way, and what is typed on in the blank workbook: it stays then. All
   * other keys are lost.
   */
  keepWhileOpening(this: App, event: KeyboardEvent): void {
    if (this.isTyping() || !this.isPristine()) keepEntryKey(event)
    else if (this.isShortcut(event)) keepKey(event)
  },
  /** Shortcuts that work wherever the focus is. */
  onGlobalKey(this: App, event: KeyboardEvent): void {
    const press = pressOf(event)
    if (isBrowserKey(event)) event.preventDefault()
    if (this.keysTaken()) return
    const { canvas } = this.grid
    // Linux enters characters by their number with Ctrl+Shift+U: that is welcome where there is text.
    const isText = isTaken(event) && event.target !== canvas
    const command = startsDictation(event)
      ? call('toggleDictate')
      : isText
        ? undefined
        : (windowShortcut(press) ?? shortcutBeside(this, press, event.target))
    if (command) {
      take(event)
      if (isTaken(event)) takeBack(canvas)
      run(this, command, press)
    } else if (press.key === 'Escape' && leave(this)) {
      // A dialog that comes back from under the File view must not close with it.
      event.stopImmediatePropagation()
      event.preventDefault()
    } else if (event.target === document.body && !this.backstage.isOpen) giveToCells(this, event)
  },
  /** Keys pressed on the grid. */
  onGridKey(this: App, event: KeyboardEvent): void {
    // Keys that an input method is using belong to it.
    if (this.editor.active || event.isComposing || event.keyCode === 229) return
    if (this.keysTaken()) {
      event.preventDefault()
      return
    }
    const press = pressOf(event)
    if (onObjectKey(this, press, event)) {
      take(event)
      return
    }
    const command = gridShortcut(press)
    if (!command) return
    take(event)
    run(this, command, press)
  },
}
type Keys = typeof operations
declare module '../../app.ts' {
  interface App extends Keys {}
}

export function installKeys(app: typeof App): void {
  extend(app, operations)
}
