// What the ribbon calls of themes, proofing, protection, sharing and the windows of the program.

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
