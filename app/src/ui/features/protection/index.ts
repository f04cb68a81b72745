// What keeps a workbook from readers and from changes, as its author wants it.
import { isStructureProtected } from '../../../engine/edit/obstacles.ts'
import { isFinal } from '../../../engine/workbook/custom-properties.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { addTitleMark, muted } from '../../frame/title-bar.ts'
import { icon } from '../../widgets/icons/index.ts'
import { el, showMenu } from '../../widgets/index.ts'
import { installPasswords } from './passwords.ts'
import { installReadOnly, readOnlyMark } from './read-only.ts'
import { installProtectedUndo } from './undoing.ts'

const NOTHING = 'Control what types of changes people can make to this workbook.'

/** How many of the sheets are protected, as a sentence; null for none. */
function sheetsSentence({ wb }: App): string | null {
  const count = wb.sheets.filter(({ protection }) => protection).length
  if (count === 0) return null
  const some = count === 1 ? 'One sheet is' : `${count} sheets are`
  return `${count === wb.sheets.length ? 'Every sheet is' : some} protected.`
}

const state: {
  /** Has the Info page show what protects the workbook now; the page sets it. */
  refreshProtectInfo: (() => void) | null
} = { refreshProtectInfo: null }

const operations = {
  ...state,

  /** What protects the workbook, in a few sentences. */
  protectInfoText(this: App): string {
    const sentences = [
      this.filePassword !== null && 'A password is required to open this workbook.',
      isFinal(this.wb) && 'This workbook has been marked as final to discourage editing.',
      this.wb.props['readOnlyRecommended'] && 'People are asked to open it read-only.',
      isStructureProtected(this.wb) && 'The workbook structure is protected.',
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
      {
        label: 'Always Open Read-Only',
        checked: Boolean(wb.props['readOnlyRecommended']),
        run: thenShow(async () => this.toggleReadOnlyRecommended()),
      },
      { label: isFinal(wb) ? 'Unmark as Final' : 'Mark as Final', run: thenShow(() => this.markAsFinal()) },
      { sep: true },
      {
        label: sheet.protection ? 'Unprotect Current Sheet...' : 'Protect Current Sheet...',
        icon: 'protectSheet',
        run: protectSheet,
      },
      {
        label: isStructureProtected(wb) ? 'Unprotect Workbook Structure...' : 'Protect Workbook Structure...',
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

/** Says in the title what keeps the workbook from changes and from readers. */
function titleMark(app: App): (string | Node)[] {
  const mark = readOnlyMark(app)
  const title = 'A password is needed to open this workbook'
  return [
    ...(mark ? [muted(` · ${mark}`)] : []),
    ...(app.filePassword === null ? [] : [' ', el('span', { class: 'lock', title, html: icon('protectWb') })]),
  ]
}

export function installProtect(app: typeof App): void {
  extend(app, operations)
  installPasswords(app)
  installReadOnly(app)
  installProtectedUndo(app)
  addTitleMark(titleMark)
}
