// Input methods on the grid. Japanese, Chinese and accents are composed of several
// keys, and people begin to do so on a selected cell, where there is no text box yet. The browser lets the grid's
// canvas take part in that: the composed text is shown in the cell's box, which gets the focus when the
// first word is done. Moving the focus earlier would cut the word off.
import type { App } from '../../app.ts'
import { doAfterKeptKeys, isTypingEarly, keysWaitFor } from '../../widgets/early-keys.ts'
import type { TextBox, Typing } from '../keys/target.ts'

/** The part of the browser's interface for it that is used here; not every browser has it. */
interface TextContext extends EventTarget {
  readonly text: string
  updateText(start: number, end: number, text: string): void
  updateSelection(start: number, end: number): void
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

/** The text that begins with the word that is being composed on the grid; its box gets the keyboard afterwards. */
const composed: { isOn: boolean; typing: Typing | null } = { isOn: false, typing: null }

/** Gives a text box the keyboard; while its first word is still being composed on the grid, once that is done. */
export function focusText(box: HTMLElement): void {
  if (!composed.isOn) box.focus({ preventScroll: true })
}

/** Ends what is being composed on the grid, because its text is closed. */
export function endComposing(canvas: HTMLCanvasElement): void {
  if (!composed.isOn) return
  composed.isOn = false
  composed.typing = null
  canvas.blur()
}

/** Lets input methods type what the keys mean: the active cell, the text of a shape, a chart's title. */
export function composeOnGrid(app: App): void {
  const { canvas } = app.grid
  if (!window.EditContext) return
  const context = new window.EditContext()
  canvas.editContext = context
  /** What the box held before the word. */
  let before = ''

  /** The next word starts with nothing before it. */
  const empty = (): void => {
    context.updateText(0, context.text.length, '')
    context.updateSelection(0, 0)
  }
  /** What keys wait for while a word is composed too early: it is entered in its turn, after those kept. */
  let early: PromiseWithResolvers<void> | null = null
  const enterInTurn = (text: string): void => {
    if (text === '') return
    doAfterKeptKeys(() => {
      if (document.activeElement === canvas) app.beginTyping(text)
      else document.execCommand('insertText', false, text)
    })
  }

  context.addEventListener('compositionstart', () => {
    composed.isOn = true
    if (isTypingEarly()) {
      early = Promise.withResolvers()
      void keysWaitFor(early.promise)
      return
    }
    composed.typing = app.beginTyping('')
    before = composed.typing?.box.value ?? ''
  })
  context.addEventListener('textupdate', () => {
    const { text } = context
    if (composed.isOn) {
      if (composed.typing) write(composed.typing.box, before + text)
      return
    }
    empty()
    // Emoji panels and on-screen keyboards hand over text without a press of a key.
    if (isTypingEarly()) enterInTurn(text)
    else if (text !== '') app.beginTyping(text)
  })
  // Where the input method shows its choice of words.
  context.addEventListener('characterboundsupdate', () => {
    const bounds = (composed.typing?.box ?? canvas).getBoundingClientRect()
    context.updateControlBounds(bounds)
    context.updateSelectionBounds(bounds)
    context.updateCharacterBounds(
      0,
      Array.from(context.text, () => bounds),
    )
  })
  context.addEventListener('compositionend', () => {
    const { text } = context
    const isNothing = text === ''
    const { typing } = composed
    empty()
    Object.assign(composed, { isOn: false, typing: null })
    if (early) {
      enterInTurn(text)
      early.resolve()
      early = null
    }
    if (!typing) return
    const { box, cancel } = typing
    if (isNothing) {
      cancel()
      return
    }
    box.focus({ preventScroll: true })
    box.setSelectionRange(box.value.length, box.value.length)
  })
}

function write(box: TextBox, text: string): void {
  box.value = text
  box.dispatchEvent(new Event('input', { bubbles: true }))
}
