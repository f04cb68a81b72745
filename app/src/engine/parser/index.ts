// The formula language: text to tree, tree to text, and trees rewritten when cells move.
export { gapBefore, withGapBefore } from './gaps.ts'
export {
  canGoOn,
  following,
  follows,
  isElsewhere,
  isKept,
  KEPT,
  keep,
  keptFormula,
  keptValue,
  readingOf,
} from './kept.ts'
export { type Axis, type EditedPlace, LineEdit } from './line-edit.ts'
export { ParseError } from './parse-error.ts'
export { parse, parseSaved } from './parser.ts'
export {
  constToString,
  type Notation,
  print,
  printAs,
  printFile,
  printSaved,
  refToString,
  sheetPrefix,
} from './printer.ts'
export { deletedRef, tryRef } from './references.ts'
export {
  adjustAst,
  around,
  deleteSheetInAst,
  followEdit,
  followEditInName,
  followEditInRule,
  inOrder,
  mayBeList,
  moveNameAst,
  renameSheetInAst,
  renameSheetsInAst,
  shiftAst,
  shiftHere,
  type Transposed,
  transposeAst,
} from './rewrite.ts'
export { isSameDown } from './same.ts'
export { escapeName } from './structured-reference.ts'
export { isWorksheetFunction, type Token, tokenize, WORKSHEET_FUNCTIONS } from './tokenizer.ts'
export {
  type BinaryNode,
  isBroken,
  isComparison,
  joinsValue,
  mapAst,
  mapRefs,
  mapSrefs,
  someNode,
  spansSheets,
} from './walk.ts'
