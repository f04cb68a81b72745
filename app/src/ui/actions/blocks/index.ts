// Moving and copying blocks of cells within a workbook. None of this knows the window.
export { areaOf, contains, holdsKey, movedBy, overlaps, WHOLE_SHEET } from './contents.ts'
export { clearCell, moveBlock } from './move.ts'
export { type Block, isTransposed, pasteAt, pasteBlock, readBlock, sizeOf } from './paste.ts'
