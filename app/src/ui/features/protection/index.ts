// What keeps a workbook from readers and from changes, as its author wants it.
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { showMenu } from '../../widgets/index.ts'
import { installPasswords } from './passwords.ts'

const NOTHING = 'Control what types of changes people can make to this workbook.'

/** How many of the sheets are protected, as a sentence; null for none. */
function sheetsSentence({ wb }: App): string | null {
  const count = wb.sheets.filter(({ protection }) => protection).length
  if (count === 0) return null
  const some = count === 1 ? 'One sheet is' : `${count} sheets are`
  return `${count === wb.sheets.length ? 'Every sheet is' : some} protected.`
}

const operations = {
  /** What protects the workbook, in a few sentences. */
  protectInfoText(this: App): string {
    const sentences = [
      this.filePassword !== null && 'A password is required to open this workbook.',
      this.wb.protection && 'The workbook structure is protected.',
      sheetsSentence(this),
    ]
    return sentences.filter(Boolean).join(' ') || NOTHING
  },
  /** The ways to protect the workbook, as a menu at a point of the window. */
  protectWorkbookMenu(this: App, x: number, y: number): void {
    const { dialogs, sheet, wb } = this
    const thenShow = (does: () => Promise<void>) => () => void does().then(() => this.refreshProtectInfo?.())
    const protectSheet = (): void => {
      this.backstage.close()
      if (sheet.protection) void dialogs.unprotectSheet()
      else void dialogs.protectSheet()
    }
    const items = [
      {
        label: this.filePassword === null ? 'Encrypt with Password...' : 'Change or Remove Password...',
        icon: 'protectWb',
        run: thenShow(() => this.encryptWithPassword()),
      },
      { sep: true },
      {
        label: sheet.protection ? 'Unprotect Current Sheet...' : 'Protect Current Sheet...',
        icon: 'protectSheet',
        run: protectSheet,
      },
      {
        label: wb.protection ? 'Unprotect Workbook Structure...' : 'Protect Workbook Structure...',
        icon: 'protectWorkbook',
        run: thenShow(() => dialogs.protectWorkbook()),
      },
    ]
    showMenu(items, x, y)
  },
}
type Protection = typeof operations
declare module '../../app.ts' {
  interface App extends Protection {}
}

export function installProtect(app: typeof App): void {
  extend(app, operations)
  installPasswords(app)
}
