// The editor of one cell's text, over the cell or in the formula bar. It decides what text a cell
// offers for editing and hands the finished text to the window, which may refuse it.
import type { Rect } from '../../engine/types.ts'
import type { Sheet } from '../../engine/workbook/sheet.ts'
import type { App } from '../app.ts'
import type { CellAt } from '../selection/record.ts'

export interface BeginOptions {
  /** In "enter" mode arrow keys leave the cell, in "edit" mode they move the caret. */
  mode?: 'enter' | 'edit'
  /** Text to start with instead of the cell's own. */
  initial?: string
  /** Edits in the formula bar. */
  inBar?: boolean
}

export interface CommitOptions {
  /** Ctrl+Shift+Enter. */
  array?: boolean
  /** Ctrl+Enter: the text goes into every selected cell. */
  fillSelection?: boolean
}

/** A reference of the formula being edited. */
export interface EditedReference extends Rect {
  sheet: Sheet
}

export class Editor {
  readonly app: App
  /** An edit is open. */
  active = false
  /** The cell being edited. Its sheet is named by number, because undo replaces sheets. */
  home: CellAt = { uid: 0, r: 0, c: 0 }
  /** The text the edit started from. */
  original = ''
  /** References of the formula text in order of appearance; null when it is no formula. */
  refs: EditedReference[] | null = null

  constructor(app: App) {
    this.app = app
  }

  /** The box being typed into; null while no edit is open. */
  get input(): HTMLTextAreaElement | null {
    return null
  }
  /** The text that editing a cell of the active sheet starts from. */
  editText(r: number, c: number): string {
    return this.app.sheet.getCell(r, c)?.input ?? ''
  }
  /** The reference that pointing at cells inserts. */
  refText(r1: number, c1: number, r2: number, c2: number, sheet: Sheet): string {
    return ''
  }
  /** Opens an edit of the active cell; false when the cell may not be changed. */
  begin(options?: BeginOptions): boolean {
    return false
  }
  /** Hands the text over; false when it was refused and the edit stays open. */
  commit(options?: CommitOptions): boolean {
    return true
  }
  /** Ends the edit without storing. */
  cancel(): void {}
  /** Takes note of a changed text. */
  onInput(box: HTMLTextAreaElement): void {}
  /** Whether a click on a cell or an arrow key inserts a reference now. */
  canPoint(): boolean {
    return false
  }
  /** Places the box over its cell; the grid calls it after every paint. */
  reposition(): void {}
}
