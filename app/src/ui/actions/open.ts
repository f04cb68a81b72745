// Opening: from a path, a start form or a file that the user picks to the workbook in the window.
import type { OpenedFile } from '../../../bridge.ts'
import type { Workbook } from '../../engine/index.ts'
import type { App } from '../app.ts'
import { extend } from '../compose.ts'

const operations = {
  /** Lets the user choose a file and opens it. */
  async open(this: App): Promise<void> {},
  async openRecent(this: App, path: string): Promise<void> {},
  /** Opens a path or start form ("lesson:…", "template:…", "restore:…") in this window. */
  async openPath(this: App, path: string): Promise<void> {},
  /** A new book, or one from a template, here or in a window of its own. */
  async newWorkbook(this: App, template?: string): Promise<void> {},
  /** Whether the window holds nothing worth keeping. */
  isPristine(this: App): boolean {
    return !this.dirty && this.filePath === null
  },
  /** Reads a file into a workbook; throws a sentence for the user. */
  async workbookFromFile(this: App, file: OpenedFile): Promise<Workbook> {
    throw new Error('This file cannot be opened yet.')
  },
  /** Puts a workbook into the window as its document; undo starts afresh. */
  async loadWorkbook(this: App, wb: Workbook, path: string | null, name: string): Promise<void> {
    this.undo.clear()
    this.setWorkbook(wb)
    this.filePath = path
    this.fileName = name
    this.dirty = false
    this.refreshUI()
  },
}
type Opening = typeof operations
declare module '../app.ts' {
  interface App extends Opening {}
}

export function installOpening(app: typeof App): void {
  extend(app, operations)
}
