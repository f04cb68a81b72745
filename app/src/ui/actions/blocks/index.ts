// Moving and copying blocks of cells within a workbook. None of this knows the window.
export { clearCell, moveBlock } from './move.ts'
export { type Block, isTransposed, pasteAt, pasteBlock, readBlock, sizeOf } from './paste.ts'
