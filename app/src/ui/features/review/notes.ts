// Writing and removing the notes of cells.
import { KC, KEY, KR } from '../../../engine/core/index.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { toast } from '../../widgets/index.ts'
import { askForText } from '../../window/open-texts.ts'
import { cellsOf } from '../../window/undo/index.ts'
import { clearKeys } from '../entry/clear.ts'

const state: {
  /** Every note of the sheet is shown. */
  showNotes: boolean
} = { showNotes: false }

const operations = {
  ...state,

  /** Asks for the text of a cell's note; an empty one removes the note. */
  async editNote(this: App, r: number, c: number): Promise<void> {
    const { sheet, sel } = this
    const scope = cellsOf(sheet, [{ r1: r, c1: c, r2: r, c2: c }], 'notes')
    if (this.refusesChange(scope)) return
    const key = KEY(r, c)
    const title = sheet.comments.has(key) ? 'Edit Note' : 'New Note'
    await askForText(this, title, '', sheet.comments.get(key)?.text ?? '', text => {
      if (!this.wb.sheets.includes(sheet)) return
      const write = (): void => {
        const author = sheet.comments.get(key)?.author ?? this.options.userName
        if (text.trim() === '') sheet.comments.delete(key)
        else sheet.comments.set(key, { text, author })
      }
      this.hideNote()
      this.act(title, scope, write, () => void this.editNote(sel.active.r, sel.active.c))
    })
  },
  /** Removes the notes of the selected cells, except for those that a filter hides. */
  clearNotes(this: App): void {
    const { sheet } = this
    const clear = (): void => {
      for (const range of this.sel.ranges) clearKeys(sheet, sheet.comments, range)
    }
    this.act('Clear Notes', this.selScope('notes'), clear, () => this.clearNotes())
  },
  deleteNote(this: App): void {
    this.clearNotes()
  },
  /** Goes to the next or previous note of the workbook and shows it. */
  stepNote(this: App, direction: 1 | -1): void {
    const { wb, sheet } = this
    const notes = wb.sheets.flatMap((each, i) =>
      [...each.comments.keys()].sort((a, b) => a - b).map(key => ({ sheet: each, i, key })),
    )
    if (notes.length === 0) {
      toast('There are no notes in this workbook.')
      return
    }
    const here = { i: wb.sheets.indexOf(sheet), key: KEY(this.sel.active.r, this.sel.active.c) }
    const isBeyond = (note: { i: number; key: number }): boolean =>
      (note.i - here.i || note.key - here.key) * direction > 0
    const next = direction > 0 ? (notes.find(isBeyond) ?? notes[0]!) : (notes.findLast(isBeyond) ?? notes.at(-1)!)
    const r = KR(next.key)
    const c = KC(next.key)
    this.goToCell(next.sheet, r, c)
    this.hideNote()
    this.hoverCell(r, c)
  },
  toggleShowNotes(this: App): void {
    this.showNotes = !this.showNotes
    this.grid.invalidate()
    this.ribbon.update()
  },
}
type Notes = typeof operations
declare module '../../app.ts' {
  interface App extends Notes {}
}

export function installNotes(app: typeof App): void {
  extend(app, operations)
}
