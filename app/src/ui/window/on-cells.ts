// Commands that work on the selected cells, by the operation or dialog that they call. While charts or objects are
// selected they can't be meant. Formats are not among them: texts of shapes have some, too.
import type { App } from '../app.ts'
import type { Dialogs } from '../widgets/dialogs.ts'

const OPERATIONS: ReadonlySet<string> = new Set<keyof App>([
  'advancedFilterDialog',
  'autofitCols',
  'autofitRows',
  'autoSum',
  'clearAll',
  'clearContents',
  'clearFormats',
  'clearNotes',
  'consolidateDialog',
  'copyFromAbove',
  'createTable',
  'dataTableDialog',
  'deleteCols',
  'deleteRows',
  'detail',
  'fillAcross',
  'fillDir',
  'flashFill',
  'formatAsTableMenu',
  'formatPainter',
  'groupSel',
  'hideCols',
  'hideRows',
  'insertCols',
  'insertNow',
  'insertRows',
  'justifyFill',
  'merge',
  'openValidationList',
  'pickFromList',
  'removeLinks',
  'sortByColor',
  'sortQuick',
  'subtotalDialog',
  'thesaurus',
  'toggleFilter',
  'unhideCols',
  'unhideRows',
])

const DIALOGS: ReadonlySet<string> = new Set<keyof Dialogs>([
  'cfNewRule',
  'colWidth',
  'createNamesFromSelection',
  'dataValidation',
  'deleteCells',
  'formatCells',
  'functionArgs',
  'hyperlink',
  'insertCells',
  'insertFunction',
  'pasteSpecial',
  'removeDuplicates',
  'rowHeight',
  'series',
  'sort',
  'textToColumns',
])

/** Those that change what the selected cells hold, and so don't run while all of these are hidden. */
const CONTENTS: ReadonlySet<string> = new Set<keyof App | keyof Dialogs>([
  'autoSum',
  'clearAll',
  'clearContents',
  'clearNotes',
  'copyFromAbove',
  'fillAcross',
  'fillDir',
  'flashFill',
  'functionArgs',
  'hyperlink',
  'insertNow',
  'justifyFill',
  'removeLinks',
  'series',
  'textToColumns',
])

/** Whether an operation or a dialog changes what the selected cells hold. */
export const isOnContents = (name: string): boolean => CONTENTS.has(name)

/** Whether an operation of the window, or one of its dialogs, works on the selected cells. */
export const isOnCells = (of: string, name: string): boolean =>
  of === 'window' ? OPERATIONS.has(name) : of === 'dialogs' && DIALOGS.has(name)
