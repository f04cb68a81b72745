// Macros, rich objects, review, protection, themes and windows, as menus and the file workflow call them.
import type { Workbook, WorkbookData } from '../../engine/index.ts'
import type { Theme } from '../../engine/themes.ts'
import type { Rect, Style } from '../../engine/types.ts'
import type { Sheet } from '../../engine/workbook/sheet.ts'
import type { MenuItems } from '../dom/index.ts'

const state: {
  /** Open password of the document. */
  filePassword: string | null
  /** The running macro recorder. */
  recorder: object | null
  /** The window scrolls side by side with another. */
  winPair: { sync: boolean } | null
  /** Takes the addresses of clicked cells while a dialog asks for a reference. */
  onRefPick: ((address: string) => void) | null
} = { filePassword: null, recorder: null, winPair: null, onRefPick: null }

export const tools = {
  ...state,

  // macros and controls
  recRelative: false,
  macrosDialog(options?: { pick?: boolean; title?: string; current?: string }): void {},
  openVbe(options?: { module?: string }): void {},
  toggleRecording(): void {},
  toggleRelRefs(): void {},
  macroSecurityDialog(): void {},
  viewCodeForSheet(): void {},
  runDialog(): void {},
  insertButtonMode(): void {},
  controlsMenu(): MenuItems {
    return []
  },
  devPropsDialog(): void {},
  toggleDocPanel(shown?: boolean): void {},

  // rich objects
  equationDialog(): void {},
  smartArtDialog(): void {},
  insertMapChart(): void {},
  insertObjectDialog(): void {},
  insertSignatureLine(): void {},
  insert3DModel(): void {},
  screenshotMenu(anchor?: HTMLElement): void {},

  // protection and encryption
  readOnly: false,
  /** Lets a dialog change the protection of a protected sheet. */
  allowProtected: false,
  allowEditRanges(): void {},
  async askOpenPassword<T>(
    file: string,
    check: (password: string) => Promise<T | null>,
  ): Promise<{ pw: string; out: T }> {
    throw Object.assign(new Error('This file needs a password.'), { code: 'cancel' })
  },
  /** Null when the bytes are not encrypted. */
  async openEncryptedXlsx(bytes: Uint8Array, path: string): Promise<{ bytes: Uint8Array; password: string } | null> {
    return null
  },
  async openEncryptedQuinta(record: unknown, path: string): Promise<{ data: unknown; password: string } | null> {
    return null
  },
  /** The text of a native file, encrypted when the document has a password. */
  async quintaText(record: WorkbookData): Promise<string> {
    return JSON.stringify(record)
  },
  async encryptXlsxBytes(bytes: Uint8Array): Promise<Uint8Array> {
    return bytes
  },

  // starter templates
  /** A new workbook from a template; null when there is none of that name. */
  buildTemplate(template: string): Workbook | null {
    return null
  },

  // themes
  theme(): Theme | null {
    return null
  },
  setTheme(theme: Theme, label?: string): void {},
  /** Gives palettes, table styles and the grid the workbook's theme. */
  applyThemeToUI(force?: boolean): void {},
  themeMenuItems(id: string): MenuItems | HTMLElement | null {
    return null
  },
  themedPreset(style: Style): Style {
    return style
  },
  sheetBackground(): void {},

  // review
  spelling(): void {},
  thesaurus(word?: string): void {},
  smartLookup(): void {},
  translatePane(): void {},
  languageDialog(): void {},
  checkAccessibility(): void {},
  evaluateFormulaDialog(): void {},
  watchWindow(): void {},
  /** Refreshes the Watch Window when it is open. */
  renderWatch(): void {},
  reviewPaneClose(): void {},
  shareWorkbookDialog(): void {},
  protectShareDialog(): void {},
  trackChangesMenu(anchor: HTMLElement): void {},
  tracking(): boolean {
    return false
  },
  sensitivityMenuItems(): MenuItems {
    return []
  },
  dictating: false,
  toggleDictate(): void {},

  // windows and views
  initWindowLinks(): void {},
  afterRenderSync(): void {},
  arrangeAllDialog(): void {},
  hideWindow(): void {},
  unhideWindowDialog(): void {},
  switchWindowsMenu(anchor?: HTMLElement): void {},
  toggleSideBySide(): void {},
  toggleSyncScroll(): void {},
  resetWindowPos(): void {},
  customViewsDialog(): void {},
  editLinks(): void {},
  fillAcross(): void {},
  toggleClipPane(): void {},
  clipFromCells(sheet: Sheet, range: Rect, text: string): void {},
}
