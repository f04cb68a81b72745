// What the keyboard works on now. Keys, input methods, the formula bar, the ribbon and the clipboard all ask here, and
// the grid shows it: either cells are selected or drawings, and whatever selects the one ends the other.
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { isBusy } from '../../widgets/busy.ts'
import { keepTrue, notices } from '../../widgets/index.ts'
import { isSurfaceOpen } from '../../widgets/surface.ts'

/**
 * - "window": something over the sheet, such as a dialog, has the keys to itself
 * - "text": the text of a cell, or the formula bar, is being edited
 * - "drawings": charts or objects are selected
 */
export type KeyTarget = 'window' | 'text' | 'drawings' | 'cells'

/** A box that is typed into. */
export type TextBox = HTMLInputElement | HTMLTextAreaElement

/** A text that someone has begun to type. */
export interface Typing {
  box: TextBox
  /** Closes it and leaves everything as it was. */
  cancel: () => void
}

const operations = {
  /** What a key that is pressed on the sheet means now. */
  keyTarget(this: App): KeyTarget {
    if (this.keysTaken()) return 'window'
    if (this.editor.active) return 'text'
    return this.hasSelectedDrawing() ? 'drawings' : 'cells'
  },
  /** Whether something over the window has the keyboard to itself. Features that open such a thing wrap it. */
  keysTaken(this: App): boolean {
    return this.dialogs.anyOpen || isSurfaceOpen() || isBusy()
  },
  /**
   * Starts to type what the keys mean: the active cell, the text of a shape, a chart's title. Null where nothing can be
   * typed.
   */
  beginTyping(this: App, text: string): Typing | null {
    const { editor } = this
    switch (this.keyTarget()) {
      case 'cells':
        this.leaveHidden()
        return editor.begin({ initial: text }) ? { box: editor.input, cancel: () => editor.cancel() } : null
      case 'drawings':
        return this.typeIntoDrawing(text)
      default:
        return null
    }
  },
  /**
   * Whether a command for the selected cells can't be meant, because drawings are selected. The user is told: the cells
   * may be out of sight.
   */
  refusesCells(this: App): boolean {
    const reason = (): string | null => {
      if (!this.hasSelectedDrawing()) return null
      const verb = this.selectedDrawings().length > 1 ? 'are' : 'is'
      return `${this.selectionName()} ${verb} selected. To change cells, click one first.`
    }
    const text = reason()
    if (text === null) return false
    keepTrue(notices.show(text, 6000), reason)
    return true
  },
}
type Target = typeof operations
declare module '../../app.ts' {
  interface App extends Target {}
}

export function installKeyTarget(app: typeof App): void {
  extend(app, operations)
}
