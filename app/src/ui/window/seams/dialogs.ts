// Dialogs that commands open. A dialog that is built adds itself to `Dialogs` and deletes its row here.
import type { DefinedName } from '../../../engine/workbook/names.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'

/** Conditional formats that have a short dialog of their own. */
export type QuickRule =
  | 'gt'
  | 'lt'
  | 'between'
  | 'eq'
  | 'contains'
  | 'date'
  | 'dup'
  | 'top'
  | 'topPct'
  | 'bottom'
  | 'bottomPct'
  | 'aboveAvg'
  | 'belowAvg'

export const dialogs = {
  pasteSpecial(): void {},
  findReplace(tab?: 'find' | 'replace'): void {},
  goTo(): void {},
  goToSpecial(): void {},
  textToColumns(): void {},
  removeDuplicates(): void {},
  dataValidation(): void {},
  goalSeek(): void {},
  symbol(): void {},
  newCellStyle(): void {},
  pageSetup(tab?: 'page' | 'margins' | 'header' | 'sheet'): void {},
  moveCopySheet(sheet: Sheet): void {},
  protectSheet(): void {},
  unprotectSheet(): void {},
  protectWorkbook(): void {},
  hyperlink(): void {},
  sort(): void {},
  insertFunction(): void {},
  functionArgs(name: string): void {},
  defineName(name?: DefinedName): void {},
  nameManager(): void {},
  pasteNames(): void {},
  createNamesFromSelection(): void {},
  customFilter(column: number, numeric?: boolean): void {},
  top10Filter(column: number): void {},
  series(): void {},
  options(page?: string): void {},
  zoom(): void {},
  help(tab?: 'start' | 'keys'): void {},
  about(): void {},
  contactSupport(): void {},
  legal(text?: 'terms' | 'privacy'): void {},
  /** Date of the legal texts; empty while the program has none. */
  legalDate: '',
  legalNotice(): void {},
}
