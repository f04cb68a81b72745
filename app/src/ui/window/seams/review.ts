// What the ribbon calls of themes, proofing, protection, sharing and the windows of the program.
import { DEFAULT_THEME, type Theme } from '../../../engine/themes.ts'
import type { Style } from '../../../engine/types.ts'
import type { MenuItems } from '../../widgets/index.ts'

const state: {
  /** The window that this one is compared with. */
  winPair: { sync: boolean } | null
  /** Speech is being written into cells. */
  dictating: boolean
} = { winPair: null, dictating: false }

export const review = {
  ...state,

  // themes
  themeMenuItems(menu: string): MenuItems | null {
    return null
  },
  /** A format of the default theme in the colours and fonts of the workbook's. */
  themedPreset(style: Style): Style {
    return style
  },
  theme(): Theme {
    return DEFAULT_THEME
  },
  setTheme(theme: Theme, label: string): void {},
  sheetBackground(): void {},

  // proofing and language
  spelling(): void {},
  thesaurus(word?: string): void {},
  checkAccessibility(): void {},
  smartLookup(): void {},
  translatePane(): void {},
  languageDialog(): void {},
  reviewPaneClose(): void {},

  // formulas
  evaluateFormulaDialog(): void {},
  watchWindow(): void {},
  editLinks(): void {},

  // protection and sharing
  allowEditRanges(): void {},
  trackChangesMenu(anchor: HTMLElement | null): void {},
  /** Changes are being tracked. */
  tracking(): boolean {
    return false
  },
  shareWorkbookDialog(): void {},
  protectShareDialog(): void {},
  sensitivityMenuItems(): MenuItems {
    return []
  },

  // cells
  toggleClipPane(): void {},
  /** Copies the selected cells to the same place on other sheets. */
  fillAcross(): void {},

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
