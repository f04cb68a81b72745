// What the keys of the cell editor do. Keys that are not listed here edit the text as in any text box.
import { ARROWS, isDecimalKey, pressOf } from '../keys/press.ts'
import type { Editor } from './index.ts'

type Action = () => void

/** Keys of the open list of completions. Enter is not among them: it stores the text as typed. */
const listKeys = (editor: Editor): ReadonlyMap<string, Action> =>
  new Map([
    ['ArrowDown', () => editor.stepAC(1)],
    ['ArrowUp', () => editor.stepAC(-1)],
    // After a whole name it goes on to the next cell, as without the list.
    ...(editor.completesAC() ? [['Tab', () => editor.acceptAC()] as const] : []),
    [
      'Escape',
      () => {
        editor.hideAC()
        editor.hideTip()
      },
    ],
  ])

function onEnter(editor: Editor, event: KeyboardEvent, ctrl: boolean, box: HTMLTextAreaElement): void {
  if (event.altKey) {
    editor.ta.classList.add('wrap')
    editor.replaceSelection(box, '\n')
  } else if (ctrl) editor.commit(event.shiftKey ? { array: true } : { fillSelection: true })
  else editor.commitAndGo(() => editor.app.moveAfterEnter(event.shiftKey))
}

function onArrow(editor: Editor, event: KeyboardEvent, ctrl: boolean, box: HTMLTextAreaElement): Action | null {
  const [dr, dc] = ARROWS.get(event.key)!
  const isAway = editor.app.sheet.uid !== editor.home.uid
  if (editor.mode === 'edit' || (box === editor.fx && !(isAway && editor.canPoint()))) {
    editor.endPoint()
    return null
  }
  if (editor.canPoint()) {
    return () => (ctrl ? editor.pointEdge(dr, dc, event.shiftKey) : editor.pointMove(dr, dc, event.shiftKey))
  }
  return () => editor.commitAndGo(() => editor.app.moveActive(dr, dc), dc !== 0)
}

/** The function whose opening parenthesis stands right before the caret of a formula. */
const functionBefore = (box: HTMLTextAreaElement): string | undefined =>
  box.value.startsWith('=') ? /([A-Za-z_][\w.]*)\($/.exec(box.value.slice(0, box.selectionStart))?.[1] : undefined

/** With Ctrl, what they do to the marked letters. */
const LOOKS: ReadonlyMap<string, 'bold' | 'italic' | 'underline' | 'strike'> = new Map([
  ['b', 'bold'],
  ['2', 'bold'],
  ['i', 'italic'],
  ['3', 'italic'],
  ['u', 'underline'],
  ['4', 'underline'],
  ['5', 'strike'],
])

/** What a key pressed in a box does; null when it only edits the text. */
export function keyAction(editor: Editor, event: KeyboardEvent, box: HTMLTextAreaElement): Action | null {
  const { app } = editor
  const { key, shiftKey } = event
  // With AltGr some systems report Ctrl and Alt for a character that is typed.
  const typing = event.getModifierState('AltGraph')
  const ctrl = (event.ctrlKey || event.metaKey) && !typing
  if (!editor.active) return key === 'Enter' || key === 'Escape' ? () => app.grid.canvas.focus() : null

  const ofList = editor.ac.hidden ? undefined : listKeys(editor).get(key)
  if (ofList) return ofList
  if (ARROWS.has(key)) return onArrow(editor, event, ctrl, box)
  switch (key) {
    case 'Enter':
      return () => onEnter(editor, event, ctrl, box)
    case 'Tab':
      return () => editor.commitAndGo(() => app.moveActive(0, shiftKey ? -1 : 1, false, true), true)
    case 'Escape':
      return () => editor.cancel()
    case 'PageDown':
    case 'PageUp':
      // A formula goes on with cells of another sheet.
      return ctrl && editor.canPoint() ? () => app.cycleSheet(key === 'PageDown' ? 1 : -1, true) : null
    case 'F2':
      return () => editor.switchMode()
    case 'F3':
      return shiftKey ? () => app.dialogs.insertFunction() : null
    case 'F4':
      return () => editor.toggleAbsolute(box)
  }
  if (isDecimalKey(event) && !ctrl && !event.altKey) return () => editor.replaceSelection(box, '.')
  const press = pressOf(event)
  if (press.ctrl && press.key === 'z') return () => editor.stepHistory(shiftKey ? 1 : -1)
  if (press.ctrl && press.key === 'y') return () => editor.stepHistory(1)
  // With a blank between them they give this moment.
  if (press.ctrl && press.key === ';') return () => app.insertNow('date')
  if (press.ctrl && press.key === ':') return () => app.insertNow('time')
  const look = press.ctrl && !shiftKey && editor.marked() ? LOOKS.get(press.key) : undefined
  if (look) return () => app.toggleStyle(look)
  const name = press.ctrl && press.key === 'a' ? functionBefore(box) : undefined
  return name === undefined ? null : () => app.dialogs.functionArgs(name.toUpperCase())
}
