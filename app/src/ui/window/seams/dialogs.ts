// Dialogs that commands open. A dialog that is built adds itself to `Dialogs` and deletes its row here.

export const dialogs = {
  symbol(): void {},
  pageSetup(tab?: 'page' | 'margins' | 'header' | 'sheet'): void {},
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
