// What the ribbon calls of themes, proofing, protection, sharing and the windows of the program.
import type { MenuItems } from '../../widgets/index.ts'

const state: {
  /** The window that this one is compared with. */
  winPair: { sync: boolean } | null
  /** Has the Info page show what protects the workbook now; the page sets it. */
  refreshProtectInfo: (() => void) | null
  /** Speech is being written into cells. */
  dictating: boolean
} = { winPair: null, refreshProtectInfo: null, dictating: false }

export const review = {
  ...state,

  // pages
  sheetBackground(): void {},

  // proofing and language
  thesaurus(word?: string): void {},
  smartLookup(): void {},
  translatePane(): void {},
  languageDialog(): void {},
  reviewPaneClose(): void {},

  // formulas
  editLinks(): void {},

  // protection and sharing
  /** Which label the workbook has and who gave it, in a sentence; empty without a label. */
  sensitivityInfoText(): string {
    return ''
  },
  /** The rules for labels as a section of the Options dialog; storing may refuse with false. */
  sensitivityOptionsSection(): { element: HTMLElement; save: () => unknown } {
    return { element: document.createElement('div'), save: () => undefined }
  },
  sensitivityMenuItems(): MenuItems {
    return []
  },

  // cells
  toggleClipPane(): void {},

  // windows
  customViewsDialog(): void {},
  arrangeAllDialog(): void {},
  hideWindow(): void {},
  unhideWindowDialog(): void {},
  toggleSideBySide(): void {},
  toggleSyncScroll(): void {},
  resetWindowPos(): void {},
  switchWindowsMenu(anchor: HTMLElement | null): void {},
}
