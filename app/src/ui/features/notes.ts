// Writing and removing the notes of cells.
import { KEY } from '../../engine/core/index.ts'
import type { App } from '../app.ts'
import { extend } from '../compose.ts'
import { besideCells } from '../window/undo/index.ts'
import { clearKeys } from './clear.ts'

const operations = {
  /** Asks for the text of a cell's note; an empty one removes the note. */
  async editNote(this: App, r: number, c: number): Promise<void> {
    const { sheet, sel } = this
    const key = KEY(r, c)
    const title = sheet.comments.has(key) ? 'Edit Note' : 'New Note'
    const text = await this.dialogs.prompt(title, '', sheet.comments.get(key)?.text, { multiline: true })
    if (text === null || !this.wb.sheets.includes(sheet)) return
    const write = (): void => {
      const author = sheet.comments.get(key)?.author ?? this.options.userName
      if (text.trim() === '') sheet.comments.delete(key)
      else sheet.comments.set(key, { text, author })
    }
    this.hideNote()
    this.act(title, besideCells(sheet), write, () => void this.editNote(sel.active.r, sel.active.c))
  },
  /** Removes the notes of the selected cells, but for those that a filter hides. */
  clearNotes(this: App): void {
    const { sheet } = this
    const clear = (): void => {
      for (const range of this.sel.ranges) clearKeys(sheet, sheet.comments, range)
    }
    this.act('Clear Notes', this.selScope(), clear, () => this.clearNotes())
  },
  deleteNote(this: App): void {
    this.clearNotes()
  },
}
type Notes = typeof operations
declare module '../app.ts' {
  interface App extends Notes {}
}

export function installNotes(app: typeof App): void {
  extend(app, operations)
}
