// Typing the current date or time.
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'

function timeText(now: Date): string {
  const hours = now.getHours()
  return `${hours % 12 || 12}:${String(now.getMinutes()).padStart(2, '0')} ${hours < 12 ? 'AM' : 'PM'}`
}
const dateText = (now: Date): string => `${now.getMonth() + 1}/${now.getDate()}/${now.getFullYear()}`

const operations = {
  /** Puts the date or time of this moment into the edited text, or begins an edit of the active cell with it. */
  insertNow(this: App, kind: 'date' | 'time'): void {
    const { editor } = this
    const text = kind === 'time' ? timeText(new Date()) : dateText(new Date())
    if (editor.active) editor.replaceSelection(editor.input, text)
    else editor.begin({ initial: text })
  },
}
type InsertNow = typeof operations
declare module '../../app.ts' {
  interface App extends InsertNow {}
}

export function installInsertNow(app: typeof App): void {
  extend(app, operations)
}
