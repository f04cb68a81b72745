// Dialogs that commands open. A dialog that is built adds itself to `Dialogs` and deletes its row here.
import type { DefinedName } from '../../../engine/workbook/names.ts'

export const dialogs = {
  textToColumns(): void {},
  removeDuplicates(): void {},
  dataValidation(): void {},
  goalSeek(): void {},
  symbol(): void {},
  pageSetup(tab?: 'page' | 'margins' | 'header' | 'sheet'): void {},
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
