// The desktop as the host uses it: windows, dialogs, printers and pictures.
export { Desktop, type DesktopOptions, ORIGIN } from './desktop.ts'
export { type Dialogs, endDialogOf, type FileQuestion, type FileType, type Question, systemDialogs } from './dialogs.ts'
export type { Paper } from './documents.ts'
export { findBrowser, MISSING_BROWSER } from './find-browser.mjs'
export type { Link } from './link.ts'
export { scriptArgs } from './powershell.ts'
export { CAN_PRINT_FILES, listPrinters, type PrintJob, printFile } from './printers.ts'
export { isThere, openWithSystem, showInFolder, useUnicodeNames } from './system.ts'
export type {
  Bounds,
  ClipboardContent,
  DesktopWindow,
  PageFile,
  Placement,
  WindowEvents,
  WindowOwner,
} from './window.ts'
