// Workbook packages: .xlsx and .xlsm files, and the templates .xltx and .xltm.
export type { PartReader } from './arriving-part.ts'
export { readXlsx } from './read.ts'
export type { ReadingOptions, ReadingProgress } from './reading.ts'
export { writeXlsx } from './write.ts'
export type { WritingOptions } from './writing.ts'
