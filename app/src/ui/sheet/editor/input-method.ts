// Input methods on the grid. Whoever writes Japanese, Chinese or accents composes characters from several
// keys, and begins to do so on a selected cell, where there is no text box yet. The browser lets the grid's
// canvas take part in that: the composed text is shown in the cell's box, which gets the focus when the
// first word is done. Moving the focus earlier would cut the word off.
import type { Editor } from './index.ts'

/** The part of the browser's interface for it that is used here; not every browser has it. */
interface TextContext extends EventTarget {
  readonly text: string
  updateText(start: number, end: number, text: string): void
  updateControlBounds(bounds: DOMRect): void
  updateSelectionBounds(bounds: DOMRect): void
  updateCharacterBounds(start: number, bounds: DOMRect[]): void
}
declare global {
  interface Window {
    EditContext?: new () => TextContext
  }
  interface HTMLElement {
    editContext?: TextContext | null
  }
}

/** Ends at once what an input method begins with a press on the grid that is a shortcut. */
export function takeBack(canvas: HTMLCanvasElement): void {
  const context = canvas.editContext
  if (!context) return
  canvas.editContext = null
  setTimeout(() => {
    canvas.editContext = context
  })
}

/** Lets input methods begin an edit of the active cell. */
export function composeOnGrid(editor: Editor): void {
  const { ta } = editor
  const { canvas } = editor.app.grid
  if (!window.EditContext) return
  const context = new window.EditContext()
  canvas.editContext = context

  context.addEventListener('compositionstart', () => {
    if (editor.active || editor.app.keysTaken()) return
    editor.composing = true
    editor.composing = editor.begin({ initial: '' })
  })
  context.addEventListener('textupdate', () => {
    const { text } = context
    if (editor.composing) {
      ta.value = text
      editor.onInput(ta)
      return
    }
    // The next word starts with nothing before it.
    context.updateText(0, text.length, '')
    // Emoji panels and on-screen keyboards hand over text without a press of a key.
    if (text !== '' && !editor.active && !editor.app.keysTaken()) editor.begin({ initial: text })
  })
  // Where the input method shows its choice of words.
  context.addEventListener('characterboundsupdate', () => {
    const bounds = ta.getBoundingClientRect()
    context.updateControlBounds(bounds)
    context.updateSelectionBounds(bounds)
    context.updateCharacterBounds(
      0,
      Array.from(context.text, () => bounds),
    )
  })
  context.addEventListener('compositionend', () => {
    context.updateText(0, context.text.length, '')
    if (!editor.composing) return
    editor.composing = false
    editor.focus()
    ta.setSelectionRange(ta.value.length, ta.value.length)
  })
}
