// Moving and copying blocks of cells within a workbook. None of this knows the window.
export {
  areaOf,
  type Contents,
  contains,
  holdsKey,
  LATER,
  movedBy,
  overlaps,
  putStyle,
  readCell,
  WHOLE_SHEET,
  writeInput,
} from './contents.ts'
export { clearCell, moveBlock } from './move.ts'
export { type Block, isTransposed, pasteAt, pasteBlock, readBlock, sizeOf } from './paste.ts'
