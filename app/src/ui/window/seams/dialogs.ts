// Dialogs that commands open. A dialog that is built adds itself to `Dialogs` and deletes its row here.
import type { DefinedName } from '../../../engine/workbook/names.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'

export const dialogs = {
  formatCells(tab?: 'number' | 'alignment' | 'font' | 'border' | 'fill' | 'protection'): void {},
  pasteSpecial(): void {},
  findReplace(tab?: 'find' | 'replace'): void {},
  goTo(): void {},
  moveCopySheet(sheet: Sheet): void {},
  protectSheet(): void {},
  hyperlink(): void {},
  sort(): void {},
  insertFunction(): void {},
  functionArgs(name: string): void {},
  defineName(name?: DefinedName): void {},
  nameManager(): void {},
  createNamesFromSelection(): void {},
  customFilter(column: number, numeric?: boolean): void {},
  top10Filter(column: number): void {},
  series(): void {},
  formatChart(tab?: 'chart' | 'data'): void {},
  options(page?: string): void {},
  zoom(): void {},
  help(tab?: 'start' | 'keys'): void {},
  /** Date of the legal texts; empty while the program has none. */
  legalDate: '',
  legalNotice(): void {},
}
