// In which order features take part in one operation of the window, for each operation that several of them change.
//
// What a person gets must not depend on what loaded first: a part that loads late, such as the recorder of macros,
// takes its place here too. `wrap` in `compose.ts` asks for a name of these lists.
import type { App } from './app.ts'

/** Who changes an operation, the first first: each decides whether and with what the next one runs. */
export const ORDER = {
  // Text that was typed, on its way into its cell. All others see what AutoCorrect made of it.
  commitEdit: ['autoCorrect', 'recorder', 'sheetGroup', 'r1c1', 'pivots'],
  // Letters that are marked in an open edit are no command yet. A recording names a command once, also when it runs on
  // several grouped sheets.
  applyStyle: ['markedLetters', 'recorder', 'sheetGroup', 'shapes', 'pivots'],
  autofitCols: ['recorder', 'sheetGroup'],
  autofitRows: ['recorder', 'sheetGroup'],
  fillDir: ['recorder', 'sheetGroup'],
  fillDownDoubleClick: ['recorder', 'sheetGroup'],
  fillDrag: ['recorder', 'sheetGroup'],
  insertTableRows: ['recorder', 'sheetGroup'],
  shiftCells: ['recorder', 'sheetGroup'],
  // Macros that run when a sheet is shown may refresh its pivot tables.
  activateSheet: ['pivots', 'recorder', 'events', 'sheetGroup'],
  moveActive: ['recorder', 'tables'],
  afterSelect: ['events', 'translator', 'referenceBoxes'],
  setMode: ['macroStatus', 'autoCorrect'],

  save: ['runningMacro', 'readOnly', 'labels', 'macros'],
  readyToLeave: ['dataTables', 'personalMacros'],
  documentSaved: ['macros', 'readOnly'],
  beforeWriting: ['events', 'macros'],
  requestClose: ['clipboard', 'events', 'queries'],

  // Pens and the ruler lie over everything on the sheet.
  objMouseDown: ['ink', 'macros'],
  objHover: ['ink', 'macros'],
  drawDrawings: ['richObjects', 'ink'],
  afterRender: ['slicers', 'drawing'],
  bindKeys: ['ink', 'drawing'],
} as const satisfies { readonly [operation in keyof App]?: readonly string[] }
