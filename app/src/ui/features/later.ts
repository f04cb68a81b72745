// What the window can do from its start but loads later, so that there is soon a sheet to type in.
//
// How a feature leaves its big part for later:
//
// - An operation that may wait imports what only it needs, where it needs it:
//
//     async exportPdf(this: Printer): Promise<void> {
//       const { pagesOf } = await import('./document.ts')
//       …
//
//   Nothing that the start imports may import that file too, else it loads with the start: types may be imported
//   everywhere. What belongs together comes with one `import()` of one file.
// - A dialog is named in the list here, and its installer in `dialogs.ts`. The same way a feature leaves all its
//   operations for later with an `extendLater` of its own.
// - What answers at once, such as the value of a cell or whether a command is offered, can't wait. It loads with the
//   start, or before the workbook shows that needs it: a reader of files imports it while it reads.
import { extendLater } from '../compose.ts'
import { Dialogs } from '../widgets/dialogs.ts'
import { Backstage } from './backstage/index.ts'
import { Printer } from './printing/index.ts'

export function installLater(): void {
  extendLater(
    Dialogs,
    [
      'cfFormatPicker',
      'cfManager',
      'cfNewRule',
      'cfQuick',
      'colWidth',
      'createNamesFromSelection',
      'customFilter',
      'dataValidation',
      'defaultWidth',
      'defineName',
      'deleteCells',
      'fillEffects',
      'findReplace',
      'formatCells',
      'functionArgs',
      'goalSeek',
      'goTo',
      'goToSpecial',
      'help',
      'hyperlink',
      'insertCells',
      'insertFunction',
      'nameManager',
      'newCellStyle',
      'options',
      'pageSetup',
      'pasteNames',
      'pasteSpecial',
      'protectSheet',
      'protectWorkbook',
      'removeDuplicates',
      'rowHeight',
      'series',
      'sort',
      'symbol',
      'textToColumns',
      'unprotectSheet',
      'zoom',
    ],
    async () => (await import('./dialogs.ts')).installDialogs(),
  )
  extendLater(Printer, ['exportPdf', 'htmlForSheet', 'print'], async () =>
    (await import('./printing/printing.ts')).installPrinting(),
  )
  extendLater(Backstage, ['open', 'recoverView'], async () => (await import('./backstage/view.ts')).installFileView())
}
