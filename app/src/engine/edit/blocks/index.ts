// Moving and copying blocks of cells within a workbook. None of this knows the window.

export { readColumns, readValues, wipe, writeValues } from './block-values.ts'
export {
  type Contents,
  copiedFrom,
  lastCopiedValue,
  putStyle,
  readCell,
  showNumber,
  WITHOUT_RECALC,
  writeInput,
} from './contents.ts'
export { copyLineStyles, putLines, readLines } from './lines.ts'
export { keepMergedInCols, keepMergedInRows } from './merged-texts.ts'
export { addMerges, blocksToMerge, losesValues, mayMerge, mergeBlocks, unmergeWhere } from './merges.ts'
export { clearCell, moveBlock, moveContents } from './move.ts'
export {
  type Block,
  isTransposed,
  keepsEntries,
  type PasteMode,
  type PasteOptions,
  pasteBlock,
  pasteInto,
  readBlock,
  shownParts,
  sizeOf,
} from './paste.ts'
export { closeUp, hasDrawingsOverRows, movePicked, type Picked, pickedOf, shownIn } from './picked.ts'
export { reachOf } from './reach.ts'
export { closeRows, type Gaps, shiftCells, tablesWouldMeet, tornMerges, tornTable } from './shift-cells.ts'
export { tableInWay } from './tables.ts'
