// What the ribbon calls of themes, proofing, protection, sharing and the windows of the program.

const state: {
  /** Has the Info page show what protects the workbook now; the page sets it. */
  refreshProtectInfo: (() => void) | null
} = { refreshProtectInfo: null }

export const review = { ...state }
